// What every view says, named ones, those on the screen and those on sheets.
#pragma once

#include "kit/database/OdDbObject.h"
#include "kit/graphics/OdCmColor.h"

struct OdDbViewSettings {
  double lensLength = 50, frontClipDistance = 0, backClipDistance = 0;
  int renderMode = 0;
  OdGePoint3d ucsOrigin;
  OdGeVector3d ucsXAxis{1, 0, 0}, ucsYAxis{0, 1, 0};
  double elevation = 0;
  int ucsOrthographicType = 0;
  OdDbObjectId namedUcs, baseUcs, visualStyle, background, sun;
  bool defaultLighting = true;
  int defaultLightingType = 1;
  double brightness = 0, contrast = 0;
  OdCmColor ambientColor = OdCmColor::index(250);

 protected:
  void lensFields(OdDbFields& f);
  void ucsAxisFields(OdDbFields& f);
  void ucsHeightFields(OdDbFields& f);
  void lightFields(OdDbFields& f);
};
