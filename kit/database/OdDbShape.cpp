/*
 * Moves a shape's fields to or from a file with one method for both directions: DXF carries the
 * sign's name, DWG its number and style in an order that the format fixes.
 */
#include "kit/database/OdDbShape.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbShape)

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
