// Where the areas lie that a pattern found by flooding fills.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgSeedPointsLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgSeedPointsLinkage, OdDgAttributeLinkage, 0x56DA)
  // Beyond the last point there is the origin, and nothing is changed.
  size_t getPointCount() const { return points_.size(); }
  OdGePoint3d getPoint(size_t index) const { return points_.getAt(index); }
  void setPoint(size_t index, const OdGePoint3d& point) { points_.setAt(index, point); }
  void addPoint(const OdGePoint3d& point) { points_.push_back(point); }
  void removePoint(size_t index) { points_.removeAt(index); }
  void fields(OdDgFiler& f) override;

 private:
  OdDgValueList<OdGePoint3d> points_;
};
