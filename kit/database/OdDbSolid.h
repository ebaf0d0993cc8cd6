// Areas with three or four corners.
#pragma once

#include "kit/database/OdDbEntity.h"

// Filled; the corners follow each other in a zigzag: 0, 1, 3, 2 goes around.
class OdDbSolid : public OdDbEntity {
  ODDB_DECLARE(OdDbSolid, OdDbEntity)
  OdGePoint3d getPointAt(int index) const;
  void setPointAt(int index, const OdGePoint3d& p);  // eInvalidIndex outside of 0 to 3
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n);  // the corners stay where they are in the world

  void fields(OdDbFields& f) override { cornerFields(f, "AcDbTrace"); }  // files call both so
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 protected:
  void cornerFields(OdDbFields& f, const char* marker);

 private:
  OdGePoint3d corners_[4];  // in the area's own coordinate system
  OdGeVector3d normal_{0, 0, 1};
  double thickness_ = 0;
};

// The same under the name of a wide line.
class OdDbTrace : public OdDbSolid {
  ODDB_DECLARE(OdDbTrace, OdDbSolid)
};

// A face in space, whose corners go around and whose edges may be hidden.
class OdDbFace : public OdDbEntity {
  ODDB_DECLARE(OdDbFace, OdDbEntity)
  const OdGePoint3d& getVertexAt(int index) const;
  void setVertexAt(int index, const OdGePoint3d& p);
  void makeEdgeVisibleAt(int index, bool visible = true) {
    hidden_ = visible ? hidden_ & ~(1 << index) : hidden_ | 1 << index;
  }

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdGePoint3d corners_[4];
  int hidden_ = 0;
};
