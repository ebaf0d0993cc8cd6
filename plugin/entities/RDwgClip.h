// What the clips of block references, one inside the other, leave of a block. Everything is in the
// coordinates of that block.
#pragma once

#include "kit/database/OdDbHatch.h"
#include "kit/graphics/OdGiClipper.h"
#include "plugin/entities/RDwgMeshLines.h"

class OdDbBlockReference;

class RDwgClip {
 public:
  bool isEmpty() const { return boundaries_.empty(); }  // all is seen

  // With the clip of a reference that lies in the block.
  RDwgClip with(const OdDbBlockReference& reference) const;
  // For a block that is placed in this one, with its box: without the clips that leave it whole.
  RDwgClip inside(const OdGeMatrix3d& placement, const OdGeExtents3d& box) const;

  // What has no box is inside.
  OdGiClipper::Location locate(const OdGeExtents3d& box) const;
  bool shows(const OdGePoint3d& point) const;
  RDwgLines cut(RDwgLines lines) const;
  // A free-standing hatch with the same fill and straight edges; null when nothing is left.
  OdSmartPtr<OdDbHatch> cut(const OdDbHatch& hatch) const;

 private:
  struct Boundary {
    OdGiClipBoundary shape;
    OdGeMatrix3d toBlock;
    OdGiClipper clipper{shape, toBlock};
  };
  std::vector<Boundary> boundaries_;
};
