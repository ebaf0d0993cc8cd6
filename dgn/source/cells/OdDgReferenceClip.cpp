/*
 * Works out which part of a reference is shown and hands it over as a clip boundary. Both builders
 * start with outlineOf(), which collects closed loops in one plane: those of a clip element, then
 * the stored points; next a V7 outline without bounds is dropped, and masks left alone get a
 * surrounding rectangle. The order matters, since the later steps judge the loops that the earlier
 * ones left. store() turns the result into points, signed counts and matrices, and no loops means
 * no clipping. For the polygon, several loops are first merged into one.
 */
#include "dgn/source/cells/OdDgReferenceClip.h"

#include <algorithm>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/geometry/OdGePolygon.h"

ODRX_DEFINE(OdDgReferenceAttachClipBoundaryPE)

namespace {

using Attachment = OdDgReferenceAttachmentHeader;

// Closed loops in a plane of the attachment's model.
struct Outline {
  OdGeMatrix3d plane;
  std::vector<OdGeArea::Contour> loops;
  struct Depths {
    double front, back;
  };
  std::optional<Depths> depths = std::nullopt;  // in place of the attachment's

  // Closes a loop whose ends are apart and drops what encloses nothing. A closed loop needs four
  // points: A, B, C becomes A, B, C, A, while A, B, A has three and is dropped.
  void add(OdGePoint2dArray points, bool isHole) {
    if (points.size() < 3) return;
    if ((points.first() - points.last()).length() > kGeTol) points.append(points.first());
    if (points.size() > 3) loops.push_back({points, isHole});
  }
};

// The way from one end of an extruded solid to the other, with the first end in its place. The
// sides are open lines.
std::optional<OdGeVector3d> findExtrusion(OdDgGraphicsElementPtr& solid, double deviation) {
  std::vector<OdDgGraphicsElementPtr> ends;
  if (solid->getElementType() == OdDgType::kSolid)
    solid->components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
      if (e.isClosedElement()) ends.push_back(&e);
    });
  if (ends.size() != 2) return {};
  OdDgBoundaryLoopSet first, second;
  first.collectLoops(*ends[0], deviation);
  second.collectLoops(*ends[1], deviation);
  if (first.loops.size() != 1 || second.loops.size() != 1) return {};
  const OdGePoint3dArray &a = first.loops[0].points, &b = second.loops[0].points;
  if (a.size() < 3 || a.size() != b.size()) return {};
  // Every point of the second end must lie the same way from its partner in the first, so both
  // have to start at matching corners. The tolerance grows with the distance: 0.001 for 1000.
  const OdGeVector3d way = b[0] - a[0], normal = computePointsNormal(a, true);
  const double tolerance = 1e-6 * way.length();
  for (int i = 0; i < a.size(); ++i)
    if ((b[i] - a[i] - way).length() > tolerance) return {};
  // What remains of the way without its part along the normal is the slant. A leaning solid can't
  // be told by a front and a back depth.
  if ((way - normal * way.dot(normal)).length() > tolerance) return {};
  solid = ends[0];
  return way;
}

void addElementLoops(const Attachment& attachment, double deviation, Outline& outline) {
  OdDgGraphicsElementPtr element;
  OdGeMatrix3d toModel;
  if (!getClipElement(attachment, element, toModel)) return;
  // Has to come before the test for a closed element, as it may put one end of the solid in place
  // of the solid.
  const std::optional<OdGeVector3d> extrusion = findExtrusion(element, deviation);
  if (!element->isClosedElement()) return;
  // A flat box of 300 by 400 has a diagonal of 500, which allows a deviation of 0.5.
  if (OdGeExtents3d box; deviation <= 0 && element->getGeomExtents(box) == eOk)
    deviation = box.min.distanceTo(box.max) / 1000;
  OdDgBoundaryLoopSet area;
  area.collectLoops(*element, deviation);
  if (area.loops.empty()) return;

  OdGePoint3dArray all;
  for (OdDgBoundaryLoop& loop : area.loops) {
    for (OdGePoint3d& p : loop.points) p = toModel * p;
    all.append(loop.points);
  }
  // The front is where the clip's rotation has it, whichever way round the element was drawn.
  OdGeVector3d normal = computePointsNormal(all, true);
  if (normal.dot(outline.plane.axis(2)) < 0) normal = -normal;
  outline.plane = OdGeMatrix3d::translation(all[0].asVector()) * OdGeMatrix3d::planeToWorld(normal);
  const OdGeMatrix3d toPlane = outline.plane.inverse();
  if (extrusion) {
    const double depth = (toModel * *extrusion).dot(normal);
    // The plane goes through the first end, so that end has depth 0 and the other its signed
    // distance along the normal: 5 gives front 5 and back 0, -5 gives front 0 and back -5.
    outline.depths = {std::max(depth, 0.0), std::min(depth, 0.0)};
  }
  for (const OdDgBoundaryLoop& loop : area.loops) {
    OdGePoint2dArray flat;
    for (const OdGePoint3d& p : loop.points) flat.append((toPlane * p).convert2d());
    outline.add(flat, loop.isHole);
  }
}

// Beside an element they count only when they are nothing but masks.
void addStoredLoops(const Attachment& attachment, const OdGeMatrix3d& stored, Outline& outline) {
  const int count = attachment.getClipPointsCount();
  const auto isSeparator = [&](int i) {
    return attachment.getClipPoint(i).x > Attachment::kSeparator;
  };
  if (!count || (!outline.loops.empty() && !isSeparator(0))) return;
  const OdGeMatrix3d toPlane =
      outline.loops.empty() ? OdGeMatrix3d() : outline.plane.inverse() * stored;
  bool isMask = false;
  OdGePoint2dArray loop;
  // The extra round with i equal to count acts as a closing separator and flushes the last loop.
  // Points a, b, c, separator, d, e, f give the outline a, b, c and the mask d, e, f. A separator
  // in front flushes an empty loop, which add() drops, and makes masks of all that follow.
  for (int i = 0; i <= count; ++i) {
    if (i < count && !isSeparator(i)) {
      loop.append((toPlane * OdGePoint3d(attachment.getClipPoint(i))).convert2d());
      continue;
    }
    outline.add(loop, isMask);
    loop.clear();
    isMask = true;
  }
}

// V7 files say with the largest of their numbers that there is no outline.
void dropWholePlane(const Attachment& attachment, Outline& outline) {
  if (outline.loops.empty() || !attachment.database() ||
      attachment.database()->getFileVersion() >= 8)
    return;
  const OdDgModelPtr owner = odDgModelOf(attachment);
  const double unit = owner ? owner->convertUORsToWorkingUnits(1) : 1;
  const auto isLargest = [unit](double value) {
    // Dividing by the size of one UOR gives the file's integers back. The tolerance of 1 lets both
    // 2147483647 and -2147483648 pass.
    return std::fabs(std::fabs(value) / unit - INT32_MAX) <= 1;
  };
  const OdGePoint2dArray& points = outline.loops.front().points;
  if (std::all_of(points.begin(), points.end(),
                  [&isLargest](const OdGePoint2d& p) { return isLargest(p.x) && isLargest(p.y); }))
    outline.loops.erase(outline.loops.begin());
}

// Masks without an outline are cut out of all that there is.
void surroundLoneMasks(const Attachment& attachment, Outline& outline) {
  const auto isHole = [](const OdGeArea::Contour& loop) { return loop.isHole; };
  if (outline.loops.empty() || !std::all_of(outline.loops.begin(), outline.loops.end(), isHole))
    return;
  // These extents ignore clipping, so asking for them doesn't lead back here. If they stay
  // invalid, as for a hidden reference, the mask points alone make the box.
  OdGeExtents3d box;
  attachment.getGeomExtents(box);
  if (box.isValidExtents()) box.transformBy(outline.plane.inverse());
  for (const OdGeArea::Contour& loop : outline.loops)
    for (const OdGePoint2d& p : loop.points) box.addPoint(OdGePoint3d(p));
  // Keeps the rectangle's edges well away from what is shown: a flat box from (0, 0) to (30, 40)
  // has a margin of 50 and becomes (-50, -50) to (80, 90).
  const double margin = box.min.distanceTo(box.max);
  const OdGePoint2d low(box.min.x - margin, box.min.y - margin);
  const OdGePoint2d high(box.max.x + margin, box.max.y + margin);
  outline.loops.insert(outline.loops.begin(), {{low, {high.x, low.y}, high, {low.x, high.y}, low}});
}

Outline outlineOf(const Attachment& attachment, const OdDgReferenceClipOptions& options) {
  // A rotation stored in a linkage wins over the view's, and the view's over the attachment's own.
  OdGeMatrix3d rotation = options.viewRotation.value_or(attachment.getRotation());
  getClipRotation(attachment, rotation);
  if (rotation.isSingular(kGeTol)) return {};
  const OdGeMatrix3d stored =
      OdGeMatrix3d::translation(attachment.getMasterOrigin().asVector()) * rotation;
  Outline outline{stored, {}};
  try {
    addElementLoops(attachment, options.deviation, outline);
  } catch (const OdError&) {
    // An element that raises an error leaves the reference unclipped, even if there are stored
    // points.
    return {};
  }
  addStoredLoops(attachment, stored, outline);
  dropWholePlane(attachment, outline);
  surroundLoneMasks(attachment, outline);
  return outline;
}

bool store(const Outline& outline, const Attachment& attachment, const OdGeMatrix3d& placement,
           OdGiClipBoundary& clip) {
  OdGeMatrix3d toReference;
  if (outline.loops.empty() || !placement.inverse(toReference)) return false;
  clip = {};
  for (const OdGeArea::Contour& loop : outline.loops) {
    clip.points.append(loop.points);
    // The sign tells masks from outlines: a closed square with a triangular mask gives the counts
    // 5 and -4 over nine points.
    clip.loops.push_back(loop.isHole ? -loop.points.size() : loop.points.size());
  }
  clip.normal = outline.plane.axis(2).normal();
  clip.point = outline.plane.origin();
  // Read from right to left: out of the plane into the attachment's model, then back through the
  // placement into the referenced one.
  clip.inverseBlockTransform = toReference * outline.plane;
  clip.frontClip = outline.depths ? outline.depths->front : attachment.getClipDepth1();
  clip.backClip = outline.depths ? outline.depths->back : attachment.getClipDepth2();
  clip.clippingFront = outline.depths || attachment.getClipFrontFlag();
  clip.clippingBack = outline.depths || attachment.getClipBackFlag();
  return true;
}

// What lies in any of the outlines and in none of the masks.
OdGeArea shownArea(const Outline& outline) {
  OdGeExtents2d box;
  for (const OdGeArea::Contour& loop : outline.loops)
    for (const OdGePoint2d& p : loop.points) box.addPoint(p);
  const auto areaOf = [](const OdGePoint2dArray& loop) {
    return OdGeArea(OdArray<OdGePoint2dArray>{loop});
  };
  const OdGeArea all = areaOf({box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}});
  // The union is made from differences: the box less every outline is the outside, and the box
  // less the outside is what the outlines cover together. Overlapping outlines thus count once.
  OdGeArea outside = all;
  for (const OdGeArea::Contour& loop : outline.loops)
    if (!loop.isHole) outside = outside.difference(areaOf(loop.points));
  OdGeArea shown = all.difference(outside);
  for (const OdGeArea::Contour& loop : outline.loops)
    if (loop.isHole) shown = shown.difference(areaOf(loop.points));
  return shown;
}

// Adds a hole or another part: there and back again, from the nearest corner of the polygon to the
// first of the loop.
void joinLoop(const OdGePoint2dArray& loop, OdGePoint2dArray& polygon) {
  if (polygon.isEmpty()) {
    polygon = loop;
    return;
  }
  const auto nearest = std::min_element(
      polygon.begin(), polygon.end(), [&](const OdGePoint2d& a, const OdGePoint2d& b) {
        return (a - loop.first()).length() < (b - loop.first()).length();
      });
  // From a, b, c, d with c nearest and the loop p, q, r comes a, b, c, p, q, r, p, c, d. Iterators
  // are compared, not points, so a corner that occurs twice still takes the loop once.
  OdGePoint2dArray joined;
  for (auto p = polygon.begin(); p != polygon.end(); ++p) {
    joined.append(*p);
    if (p != nearest) continue;
    joined.append(loop);
    joined.append(loop.first());
    joined.append(*p);
  }
  polygon = joined;
}

}  // namespace

bool getClipRotation(const Attachment& attachment, OdGeMatrix3d& rotation) {
  const std::vector<double> values = attachment.getValues(Attachment::kClipRotation, 9);
  if (values.empty()) return false;
  rotation = {};
  // The values are stored row by row: the sixth goes to (1, 2).
  for (int i = 0; i < 9; ++i) rotation(i / 3, i % 3) = values[size_t(i)];
  return true;
}

bool getClipElement(const Attachment& attachment, OdDgGraphicsElementPtr& element,
                    OdGeMatrix3d& toModel) {
  // The target is the first root of the first primary dependency linkage, looked up in the
  // attachment's own design.
  const auto linkages = attachment.getLinkages(OdDgDependencyLinkage::kPrimaryId);
  const auto link = linkages.empty() ? nullptr : OdDgDepLinkageElementId::cast(linkages.front());
  if (!link || !link->getRootCount() || !attachment.database()) return false;
  const OdDgElementPtr target = attachment.database()->getElementId(link->getRoot(0)).openElement();
  if (!target) return false;
  if (target->getElementType() == OdDgType::kApplicationData)
    return getElementPathTransform(*target, element, toModel);
  if (!target->isKindOf(OdDgGraphicsElement::rxClass())) return false;
  element = target;
  toModel = {};
  return true;
}

// The element comes first in a path, then what holds it, from the innermost on.
bool getElementPathTransform(const OdDgElement& path, OdDgGraphicsElementPtr& element,
                             OdGeMatrix3d& toModel) {
  const auto link = path.peekLinkage<OdDgDepLinkagePath>();
  OdDgDatabase* design = path.database();
  if (!link || !link->getRootCount() || link->getRoot(0).elementIds.empty() || !design)
    return false;
  const std::vector<uint64_t>& handles = link->getRoot(0).elementIds;
  OdGeMatrix3d all;
  // Runs from the outermost holder inwards. For the handles e, c, r, the attachment r is opened in
  // the path's design, the shared cell c and then the element e in the design that r shows. The
  // matrix becomes r * c, so a point goes through c's placement first.
  for (size_t i = handles.size() - 1; i > 0; --i) {
    const OdDgElementId id = design->getElementId(handles[i]);
    if (const auto cell = id.open<OdDgSharedCellReference>()) {
      all = all * cell->getPlacement();
      continue;
    }
    const auto attachment = id.open<Attachment>();
    const OdDgModelPtr model = attachment ? attachment->getReferencedModel() : nullptr;
    // The elements of older files have no lasting handles.
    if (!model || model->database()->getFileVersion() < 8) return false;
    design = model->database();
    all = all * attachment->getPlacement();
  }
  const auto found = design->getElementId(handles.front()).open<OdDgGraphicsElement>();
  if (!found) return false;
  element = found;
  toModel = all;
  return true;
}

bool buildReferenceClip(const Attachment& attachment, OdGiClipBoundary& clip,
                        const OdDgReferenceClipOptions& options, const OdGeMatrix3d& placement) {
  return store(outlineOf(attachment, options), attachment, placement, clip);
}

bool buildReferenceClipPolygon(const Attachment& attachment, OdGiClipBoundary& clip,
                               const OdDgReferenceClipOptions& options,
                               const OdGeMatrix3d& placement) {
  Outline outline = outlineOf(attachment, options);
  // A single loop is an outline by now, since a lone mask has got its rectangle, and is stored as
  // it is. Merging stays within the plane, so plane and depths still hold.
  if (outline.loops.size() > 1) {
    OdGePoint2dArray polygon;
    for (const OdGeArea::Contour& contour : shownArea(outline).contours())
      joinLoop(contour.points, polygon);
    outline.loops.clear();
    outline.add(polygon, false);
  }
  return store(outline, attachment, placement, clip);
}
