// An area whose outline is drawn in the entity's colour, and whose fill has a colour of its own.
// Few programs know the class, so files get its hatch and its outlines in its place.
#pragma once

#include "kit/database/OdDbHatch.h"

class OdDbBlockTableRecord;

class OdDbMPolygon : public OdDbEntity {
  ODDB_DECLARE(OdDbMPolygon, OdDbEntity)
  OdDbMPolygon() = default;
  OdDbMPolygon(const OdDbMPolygon& other) : OdDbEntity(other), hatch_(other.hatch_->clone()) {}

  // Free-standing: plane, loops, pattern and the colour of the fill.
  const OdDbHatch& hatch() const { return *hatch_; }
  void setHatch(const OdDbHatch& hatch) { hatch_ = hatch.clone(); }

  OdGeVector3d normal() const override { return hatch_->normal(); }
  OdResult getGeomExtents(OdGeExtents3d& e) const override { return hatch_->getGeomExtents(e); }
  OdResult transformBy(const OdGeMatrix3d& m) override { return hatch_->transformBy(m); }
  // The hatch, then a polyline for each loop.
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  OdSmartPtr<OdDbHatch> hatch_ = odNew<OdDbHatch>();
};

// While it lives, the blocks of a drawing hold the pieces of their polygons in place of those.
class OdDbExplodedMPolygons {
 public:
  explicit OdDbExplodedMPolygons(OdDbDatabase& drawing);
  ~OdDbExplodedMPolygons();
  OdDbExplodedMPolygons(const OdDbExplodedMPolygons&) = delete;

 private:
  void explodeIn(OdDbBlockTableRecord& block);

  OdDbDatabase& drawing_;
  std::vector<std::pair<OdDbBlockTableRecord*, std::vector<OdDbObjectId>>> ownLists_;
  std::vector<OdDbEntityPtr> polygons_;
  std::vector<OdDbObjectId> pieces_;
};
