/*
 * Stores a light and moves it with the drawing. A single sequence of fields serves reading and
 * writing of DXF and DWG alike, so the order of the calls is the order in the file. The lamp is
 * left out there, but still scales with the light.
 */
#include "kit/database/OdDbLight.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbLight)

void OdDbLight::fields(OdDbFields& f) {
  f.subclass("AcDbLight");
  f.constant(90, 1, OdDbFields::kBitInt32);
  f.text(1, name);
  f.int32(70, type);
  f.flag(290, isOn);
  f.color(63, lightColor);
  f.flag(291, plotGlyph);
  f.real(40, intensity);
  f.point(10, position);
  f.point(11, target);
  f.int32(72, attenuation.type);
  f.flag(292, attenuation.useLimits);
  f.real(41, attenuation.startLimit);
  f.real(42, attenuation.endLimit);
  f.angle(50, hotspot);
  f.angle(51, falloff);
  f.flag(293, shadows.on);
  f.int32(73, shadows.type);
  f.int16(91, shadows.mapSize);
  f.byte(280, shadows.softness);
}

OdResult OdDbLight::getGeomExtents(OdGeExtents3d& e) const {
  // An empty box at the light's position; the target doesn't count.
  e = {position, position};
  return eOk;
}

OdResult OdDbLight::transformBy(const OdGeMatrix3d& m) {
  position = m * position;
  target = m * target;
  // Lengths follow the scale while angles and intensity stay: at scale 2 an end limit of 10
  // becomes 20.
  for (double* length : {&attenuation.startLimit, &attenuation.endLimit, &lamp.width, &lamp.length})
    *length *= m.scale();
  return eOk;
}
