// A source of light for rendered pictures. It draws nothing itself.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbLight : public OdDbEntity {
  ODDB_DECLARE(OdDbLight, OdDbEntity)
  enum Type : int { kDistant = 1, kPoint = 2, kSpot = 3 };
  struct Attenuation {
    enum Type : int { kNone = 0, kInverseLinear = 1, kInverseSquare = 2 };
    Type type = kNone;
    bool useLimits = false;
    double startLimit = 1, endLimit = 10;
  };
  struct Shadows {
    enum Type : int { kRayTraced = 0, kMaps = 1 };
    bool on = true;
    Type type = kRayTraced;
    int mapSize = 256, softness = 1;
  };
  // What only photometric rendering knows; files don't get it.
  struct Lamp {
    enum Kind { kSimple = 0, kArea = 2 };
    enum Shape { kRectangle = 1, kSphere = 4 };
    Kind kind = kSimple;
    Shape shape = kSphere;
    double width = 0, length = 0;  // of a rectangle
    int shadowSamples = 16;
    bool hasTarget = false;
  };

  OdString name;
  Type type = kPoint;
  bool isOn = true, plotGlyph = false;
  OdCmColor lightColor = OdCmColor::rgb(255, 255, 255);
  double intensity = 1;
  OdGePoint3d position,
      target{0, 0, -1};  // a distant light shines in the direction from one to the other
  double hotspot = kPi, falloff = kPi;  // whole angles of a spot's inner and outer cone
  Attenuation attenuation;
  Shadows shadows;
  Lamp lamp;

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
};
