/*
 * Holds a list of clipping shapes and finds out what all of them together leave of boxes, points,
 * lines and hatches. The list grows when with adds the clip of a reference, and inside carries it
 * over into a nested block; both return a new object and leave the old one alone. When cutting,
 * each shape works on what the one before has left, so the result is what they have in common. An
 * empty list cuts nothing.
 */
#include "plugin/entities/RDwgClip.h"

#include <algorithm>
#include <utility>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbSpatialFilter.h"

namespace {

OdGiClipper::Location locateIn(const OdGiClipper& clipper, const OdGeExtents3d& box) {
  if (!box.isValidExtents()) return OdGiClipper::kInside;
  OdGePoint3d corners[8];
  // The three bits of the number pick the larger or the smaller side: corner 5, binary 101, has
  // the largest x, the smallest y and the largest z.
  for (int i = 0; i < 8; ++i)
    corners[i] = {(i & 1 ? box.max : box.min).x, (i & 2 ? box.max : box.min).y,
                  (i & 4 ? box.max : box.min).z};
  return clipper.locate(8, corners);
}

}  // namespace

RDwgClip RDwgClip::with(const OdDbBlockReference& reference) const {
  RDwgClip all = *this;
  const OdDbSpatialFilter* filter = OdDbSpatialFilter::of(reference);
  OdGeMatrix3d fromClipSpace;
  // A filter that is switched off, has fewer than two points or can't be mapped back out of its
  // clip space is passed over, and the reference counts as unclipped. The last condition also
  // fills fromClipSpace.
  if (!filter || !filter->enabled || filter->boundary.size() < 2 ||
      !filter->clipSpaceTransform.inverse(fromClipSpace))
    return all;
  OdGiClipBoundary shape;
  shape.points = filter->boundary;
  shape.clippingFront = filter->clipsFront;
  shape.clippingBack = filter->clipsBack;
  shape.frontClip = filter->frontDistance;
  shape.backClip = filter->backDistance;
  // Read from the right: out of clip space, back through the placement stored with the clip into
  // the block, then out through the present placement. So the clip follows a reference that was
  // moved later.
  all.boundaries_.push_back(
      {shape, reference.blockTransform() * filter->inverseBlockTransform * fromClipSpace});
  return all;
}

RDwgClip RDwgClip::inside(const OdGeMatrix3d& placement, const OdGeExtents3d& box) const {
  RDwgClip inner;
  OdGeMatrix3d toInner;
  // A placement that flattens the block has no way back, and the block is then shown without
  // clips.
  if (isEmpty() || !placement.inverse(toInner)) return inner;
  for (const Boundary& outer : boundaries_) {
    // Built anew, because the clipper is made from the shape and the matrix once, when the
    // boundary is created.
    Boundary boundary{outer.shape, toInner * outer.toBlock};
    if (locateIn(boundary.clipper, box) != OdGiClipper::kInside)
      inner.boundaries_.push_back(std::move(boundary));
  }
  return inner;
}

OdGiClipper::Location RDwgClip::locate(const OdGeExtents3d& box) const {
  OdGiClipper::Location all = OdGiClipper::kInside;
  for (const Boundary& boundary : boundaries_) {
    const OdGiClipper::Location own = locateIn(boundary.clipper, box);
    if (own == OdGiClipper::kOutside) return own;
    // The search goes on, since a later boundary may still leave the box outside.
    if (own == OdGiClipper::kAcross) all = own;
  }
  return all;
}

bool RDwgClip::shows(const OdGePoint3d& point) const {
  return std::all_of(boundaries_.begin(), boundaries_.end(), [&point](const Boundary& boundary) {
    return boundary.clipper.locate(1, &point) == OdGiClipper::kInside;
  });
}

RDwgLines RDwgClip::cut(RDwgLines lines) const {
  // For each boundary the list is emptied and filled again with the parts that remain.
  for (const Boundary& boundary : boundaries_)
    for (const OdGePoint3dArray& line : std::exchange(lines, {}))
      for (OdGePoint3dArray& part : boundary.clipper.clipLine(line.size(), line.getPtr()))
        lines.push_back(std::move(part));
  return lines;
}

OdSmartPtr<OdDbHatch> RDwgClip::cut(const OdDbHatch& hatch) const {
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(hatch.normal());
  std::vector<OdGiClipper::Loop> area;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    OdGePoint2dArray points;
    for (const OdGeCurve2dPtr& edge : hatch.getLoopAt(i).curves()) edge->samplePoints(0, points);
    area.emplace_back();
    for (const OdGePoint2d& p : points)
      area.back().points.append(toWorld * OdGePoint3d(p, hatch.elevation()));
  }
  for (const Boundary& boundary : boundaries_) area = boundary.clipper.clipArea(area);
  if (area.empty()) return nullptr;

  // The clone keeps the fill. Its loops go from the last to the first, so that the numbers of the
  // others hold.
  const OdSmartPtr<OdDbHatch> part = hatch.clone();
  while (part->numLoops()) part->removeLoopAt(part->numLoops() - 1);
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(hatch.normal());
  for (const OdGiClipper::Loop& outline : area) {
    OdDbHatch::Loop loop;
    loop.type = OdDbHatch::kPolyline;
    for (const OdGePoint3d& p : outline.points)
      loop.vertices.push_back({(toPlane * p).convert2d(), 0});
    part->appendLoop(std::move(loop));
  }
  return part;
}
