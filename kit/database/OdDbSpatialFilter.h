// Cuts a block reference off at a boundary. It lies in the reference's extension dictionary, as
// "SPATIAL" in "ACAD_FILTER".
#pragma once

#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"

class OdDbBlockReference;

class OdDbSpatialFilter : public OdDbObject {
  ODDB_DECLARE(OdDbSpatialFilter, OdDbObject)
  OdGePoint2dArray boundary;  // in clip space; two points are corners of a rectangle
  OdGeVector3d normal{0, 0, 1};
  OdGePoint3d origin;
  bool enabled = true;
  // Distances along the normal; unset: nothing is cut off in front or behind.
  bool clipsFront = false, clipsBack = false;
  double frontDistance = 0, backDistance = 0;
  // From the block's coordinates, before and after the reference was placed, to clip space.
  OdGeMatrix3d inverseBlockTransform, clipSpaceTransform;

  // The filter of an entity; null when it has none, unless it is to be made.
  static OdDbSpatialFilter* of(OdDbObject* reference, bool create = false);
  static const OdDbSpatialFilter* of(const OdDbObject& reference);

  void fields(OdDbFields& f) override;
};
