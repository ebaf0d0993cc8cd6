// What faces are made of, and how they are rendered. Materials stand in the dictionary
// "ACAD_MATERIAL", visual styles in "ACAD_VISUALSTYLE".
#pragma once

#include <array>

#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"
#include "kit/graphics/OdCmColor.h"

class OdDbMaterial : public OdDbObject {
  ODDB_DECLARE(OdDbMaterial, OdDbObject)
  struct Color {
    bool isOwn = false;  // else that of the object
    double factor = 1;
    OdCmColor color{OdCmColor::kByColor};
  };
  // An image that is laid onto the faces.
  struct Map {
    enum Source { kScene = 0, kFile = 1, kProcedural = 2 };
    enum Projection { kPlanar = 1, kBox = 2, kCylinder = 3, kSphere = 4 };
    enum Tiling { kTile = 1, kCrop = 2, kClamp = 3, kMirror = 4 };
    int source = kFile;
    OdString fileName;
    double blendFactor = 1;
    int projection = kPlanar, tiling = kTile, autoTransform = 1;
    OdGeMatrix3d transform;
  };

  OdString name, description;
  Color ambient, diffuse, specular;
  Map diffuseMap, specularMap, reflectionMap, opacityMap, bumpMap, refractionMap;
  double gloss = 0.5, opacity = 1, refractionIndex = 1;
  double translucence = 0, selfIllumination = 0, reflectivity = 0;  // since 2007
  int illuminationModel = 0, channels = 63, mode = 0;

  // Kept in the extension dictionary, as drawings do: to set it, the material must be in a
  // database.
  struct Advanced {
    enum GlobalIllumination : int { kNone = 0, kCast = 1, kReceive = 2, kCastAndReceive = 3 };
    GlobalIllumination globalIllumination = kCastAndReceive;
    double reflectanceScale = 1;
    bool twoSided = true;
  };
  Advanced advanced() const;
  void setAdvanced(const Advanced& advanced);

  // In DWG files a procedure in place of an image raises eNotImplementedYet: its length is unknown.
  void fields(OdDbFields& f) override;
};

// For new ones: those that a file holds are carried as they are (OdDbProxyObject). The settings are
// many; each has a number and says whether it counts.
class OdDbVisualStyle : public OdDbObject {
  ODDB_DECLARE(OdDbVisualStyle, OdDbObject)
  OdDbVisualStyle();
  enum Property {
    kFaceLightingModel,
    kFaceLightingQuality,
    kFaceColorMode,
    kFaceModifiers,
    kFaceOpacity,
    kFaceSpecular,
    kFaceMonoColor,
    kEdgeModel,
    kEdgeStyles,
    kEdgeIntersectionColor,
    kEdgeObscuredColor,
    kEdgeObscuredLinetype,
    kEdgeIntersectionLinetype,
    kEdgeCreaseAngle,
    kEdgeModifiers,
    kEdgeColor,
    kEdgeOpacity,
    kEdgeWidth,
    kEdgeOverhang,
    kEdgeJitter,
    kEdgeSilhouetteColor,
    kEdgeSilhouetteWidth,
    kEdgeHaloGap,
    kEdgeIsolines,
    kEdgeHidesPrecision,
    kDisplaySettings,
    kDisplayBrightness,
    kDisplayShadowType,
    kEffects,  // the rest came with release 2013
    kCount = 58
  };
  struct Value {
    double number = 0;
    OdCmColor color;
    OdString text;
    int operation = 1;  // 0: it doesn't count
  };

  OdString description;
  int type = 10;  // a custom one
  bool internalUse = false;
  std::array<Value, kCount> values;

  void fields(OdDbFields& f) override;
  // DXF files leave new ones out: no two releases agree on the groups.
  const OdRxClass* saveAs(const OdDbFields& f) const override;

 private:
  void valueField(OdDbFields& f, int property);
  void fieldsBefore2010(OdDbFields& f);
};
