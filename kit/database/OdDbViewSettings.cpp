/*
 * Passes the groups of values that views share through an OdDbFields, one function for reading and
 * writing, so the order of the calls is the order in the file.
 */
#include "kit/database/OdDbViewSettings.h"

#include "kit/database/OdDbFields.h"

void OdDbViewSettings::lensFields(OdDbFields& f) {
  f.real(42, lensLength);
  f.real(43, frontClipDistance);
  f.real(44, backClipDistance);
}

void OdDbViewSettings::ucsAxisFields(OdDbFields& f) {
  f.point(110, ucsOrigin);
  f.vector(111, ucsXAxis);
  f.vector(112, ucsYAxis);
}

void OdDbViewSettings::ucsHeightFields(OdDbFields& f) {
  // The elevation stands before the type in DWG and behind it in DXF.
  if (f.dwg()) f.real(146, elevation);
  f.int16(79, ucsOrthographicType);
  if (f.dxf()) f.real(146, elevation);
}

void OdDbViewSettings::lightFields(OdDbFields& f) {
  f.flag(292, defaultLighting);
  f.byte(282, defaultLightingType);
  f.real(141, brightness);
  f.real(142, contrast);
  f.color(63, ambientColor);
}
