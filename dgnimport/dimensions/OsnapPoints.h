// Points on elements of a design as the same points on the entities that those have become.
#pragma once

#include <optional>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgAssociation.h"
#include "kit/database/OdDbDimAssoc.h"

namespace TD_DGN_IMPORT {

class OsnapPoints {
 public:
  using Ref = std::optional<OdDbOsnapPointRef>;
  // For the points of a dimension that lies within these block references.
  OsnapPoints(OdDgDatabase& design, std::vector<OdDbObjectId> around)
      : design_(&design), around_(std::move(around)) {}

  // The point is the dimension's own. None without an association, for an element that hasn't
  // arrived or has become something without such points, and for a place that it doesn't have.
  Ref assocToPointRef(const OdDgAssocPointRootPtr& association, const OdGePoint3d& point) const;
  // The dimension's point on an arc, whichever of the arc's points the association names.
  Ref arcPointToPointRef(const OdDgAssocPointRootPtr& association, const OdGePoint3d& point) const;

  struct Target;

 private:
  std::optional<Target> findTarget(uint64_t element, uint64_t attachment) const;
  OdGePoint3d pointAt(const Target& target, const OdGePoint3d& ofDimension) const;

  OdDgDatabasePtr design_;
  std::vector<OdDbObjectId> around_;
};

}  // namespace TD_DGN_IMPORT
