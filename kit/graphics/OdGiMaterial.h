// What materials tell a renderer.
#pragma once

#include "kit/graphics/OdGiTraits.h"

// A factor, and the colour that it applies to.
struct MaterialColorValue {
  bool isOwn = false;  // else the object's
  double factor = 0;
  OdCmColor color;
};

// How an image is laid onto faces.
struct MaterialMapperValue {
  enum Projection {
    kPlanar = 1,
    kBox = 2,
    kCylinder = 3,
    kSphere = 4,
    kDgnParametric = 50,
    kDgnPlanar = 51,
    kDgnCylinder = 52,
    kDgnCappedCylinder = 53,
    kDgnSphere = 54
  };
  enum Tiling { kTile = 1, kDecal = 2, kMirror = 4 };
  enum AutoTransform { kInherited = 0, kNone = 1, kToObject = 2 };
  int projection = kPlanar, uTiling = kTile, vTiling = kTile, autoTransform = kNone;
  OdGeMatrix3d transform;
};

// As OdGiTraits::mapper holds it.
class OdGiMapper : public OdRxObject {
  ODRX_DECLARE(OdGiMapper, OdRxObject)
  explicit OdGiMapper(const MaterialMapperValue& given = {}) : value(given) {}
  const MaterialMapperValue value;
};

// A procedure in place of an image.
class OdGiGenericTexture : public OdRxObject {
  ODRX_DECLARE(OdGiGenericTexture, OdRxObject)
  OdString definition;
};

struct MaterialMapValue {
  enum Source { kScene = 0, kFile = 1, kProcedural = 2 };
  int source = kFile;
  OdString fileName;
  double blendFactor = 1;
  MaterialMapperValue mapper;
  OdSmartPtr<OdGiGenericTexture> texture;
};

class OdGiMaterialTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiMaterialTraits, OdGiSubEntityTraits)
  enum Channels { kDiffuseChannel = 1, kAllChannels = 127 };
  int channels = 0;
  MaterialColorValue ambient, diffuse, specular;
  MaterialMapValue diffuseMap, specularMap, opacityMap, reflectionMap, refractionMap, bumpMap;
  double gloss = 0, opacity = 1, refractionIndex = 1, translucence = 0, selfIllumination = 0;
};
