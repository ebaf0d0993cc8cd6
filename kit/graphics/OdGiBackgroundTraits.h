// What backgrounds tell a renderer, which hands them the traits that fit their drawable type.
#pragma once

#include "kit/graphics/OdGiTraits.h"

// A colour that the background doesn't set stays by layer, for which rgbValue answers black.
class OdGiSolidBackgroundTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiSolidBackgroundTraits, OdGiSubEntityTraits)
  OdCmColor color;
};

class OdGiGradientBackgroundTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiGradientBackgroundTraits, OdGiSubEntityTraits)
  OdCmColor top, middle, bottom;
  double horizon = 0, height = 0, rotation = 0;
};

class OdGiImageBackgroundTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiImageBackgroundTraits, OdGiSubEntityTraits)
  OdString fileName;
  // Independent of one another: nothing here keeps isTiled and fitsToScreen from both being set.
  bool fitsToScreen = false, keepsAspectRatio = false, isTiled = false;
  OdGeVector2d offset, scale;
};

// Each of the six colours starts by layer, so one left unset reads as black beside the others.
class OdGiGroundPlaneBackgroundTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiGroundPlaneBackgroundTraits, OdGiSubEntityTraits)
  OdCmColor skyZenith, skyHorizon, undergroundHorizon, undergroundNadir, groundNear, groundFar;
};
