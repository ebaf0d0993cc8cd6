// Smaller entities: a sign of a shape file, an embedded document.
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

class OdDbOle2Frame : public OdDbEntity {
  ODDB_DECLARE(OdDbOle2Frame, OdDbEntity)
  int type = 2;  // 1 link, 2 embedded, 3 static
  OdGePoint3d upperLeft, lowerRight;
  OdString description;
  OdBinaryData data;

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;

 private:
  int version_ = 2, mode_ = 0;
  bool lockAspect_ = false;
};
