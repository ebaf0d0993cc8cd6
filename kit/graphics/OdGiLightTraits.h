// What lights tell a renderer, which hands them the traits that fit their drawable type.
#pragma once

#include "kit/graphics/OdGiTraits.h"

struct OdGiShadowParameters {
  bool isOn = false, areObjectsVisible = true, isShapeVisible = false;
  int type = 1;  // from a map of `mapSize` pixels to the side
  int mapSize = 256, samples = 16;
  int shape = 4;  // of the light's source, with its measures
  double length = 0, width = 0, radius = 0;
};

struct OdGiLightAttenuation {
  int type = 0;  // 0 none, 1 inverse linear
  bool usesLimits = false;
  double startLimit = 1, endLimit = 10;
};

class OdGiStandardLightTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiStandardLightTraits, OdGiSubEntityTraits)
  bool isOn = false;
  OdCmColor lightColor;
  double intensity = 0;
  OdGiShadowParameters shadows;
};

class OdGiDistantLightTraits : public OdGiStandardLightTraits {
  ODRX_DECLARE(OdGiDistantLightTraits, OdGiStandardLightTraits)
  OdGeVector3d direction;
  bool isSunlight = false;
};

class OdGiPointLightTraits : public OdGiStandardLightTraits {
  ODRX_DECLARE(OdGiPointLightTraits, OdGiStandardLightTraits)
  OdGePoint3d position;
  OdGiLightAttenuation attenuation;
};

class OdGiSpotLightTraits : public OdGiStandardLightTraits {
  ODRX_DECLARE(OdGiSpotLightTraits, OdGiStandardLightTraits)
  OdGePoint3d position, target;
  OdGiLightAttenuation attenuation;
  double hotspot = 0, falloff = 0;  // the whole angles of two cones
};
