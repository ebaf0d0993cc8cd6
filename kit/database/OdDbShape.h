// A sign of a shape file.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbShape : public OdDbEntity {
  ODDB_DECLARE(OdDbShape, OdDbEntity)
  OdGePoint3d position;
  // DXF files name the sign, DWG files number it; which belong together tells the shape file alone.
  OdString name;
  int number = 0;
  OdDbObjectId style;  // a text style that stands for a shape file
  double size = 1, rotation = 0, widthFactor = 1, oblique = 0, thickness = 0;
  OdGeVector3d extrusion{0, 0, 1};

  OdGeVector3d normal() const override { return extrusion; }
  void fields(OdDbFields& f) override;
};
