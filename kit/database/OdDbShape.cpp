#include "kit/database/OdDbShape.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbShape)
ODRX_DEFINE(OdDbOle2Frame)

void OdDbShape::fields(OdDbFields& f) {
  f.subclass("AcDbShape");
  if (f.dxf()) {
    f.thickness(thickness);
    f.point(10, position);
    f.real(40, size);
    f.text(2, name);
    f.angle(50, rotation, 0);
    f.real(41, widthFactor, 1);
    f.angle(51, oblique, 0);
    f.normal(extrusion);
    return;
  }
  f.point(10, position);
  f.real(40, size);
  f.real(50, rotation);
  f.real(41, widthFactor);
  f.real(51, oblique);
  f.real(39, thickness);
  f.int16(2, number);
  f.vector(210, extrusion);
  f.ref(0, style, OdDbFields::kHardPointer);
}

void OdDbOle2Frame::fields(OdDbFields& f) {
  f.subclass("AcDbOle2Frame");
  f.int16(70, version_);
  if (f.dxf()) {
    f.text(3, description, "");
    f.point(10, upperLeft);
    f.point(11, lowerRight);
    f.int16(71, type);
    f.int16(72, mode_);
    f.bytes(90, 310, data);
    OdString end = QStringLiteral("OLE");
    f.text(1, end);
    return;
  }
  if (f.since(OdDb::kR2000)) f.int16(72, mode_);
  f.bytes(90, 310, data);
  if (f.since(OdDb::kR2000)) f.byte(0, lockAspect_);
}

OdResult OdDbOle2Frame::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  e.addPoint(upperLeft);
  e.addPoint(lowerRight);
  return eOk;
}
