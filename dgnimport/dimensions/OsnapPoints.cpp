/*
 * Turns the association of a dimension's point with a design element into an object snap reference
 * on the entity that the element has become. assocToPointRef() first has findTarget() look up that
 * entity and the block references leading to it, then casts the association to one kind after
 * another and leaves the rest to the function for that kind. Arcs and crossings also need the
 * dimension's own point, which pointAt() brings into the target's coordinates beforehand. An empty
 * result at any step means that the point has no reference.
 */
#include "dgnimport/dimensions/OsnapPoints.h"

#include <cmath>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportContext.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"

namespace TD_DGN_IMPORT {

// What an element has become.
struct OsnapPoints::Target {
  // Kept beside the entity because the same kind of entity can come from several kinds of element,
  // and some associations hold for certain elements only.
  int elementType;
  ImportedObjects objects;  // with the references to a design in front

  template <class Entity>
  const Entity* as() const {
    // The entity itself is last in the path. findTarget() lets no empty list through, so back() is
    // valid here; the result is null for an entity of another class.
    return objects.ids.back().get<Entity>();
  }
  // Of a polyline, for a vertex as the element counts them.
  int vertex(int ofElement) const {
    // An element joined into a longer polyline owns only a run of its vertices. If that run begins
    // at 5, the element's vertex 2 is vertex 7. The range isn't checked here, so callers ask
    // hasSegment() first.
    return ofElement + (objects.vertices ? objects.vertices->first : 0);
  }
  OdDbOsnapPointRef::Entity whole() const {
    return {objects.ids, OdDbOsnapPointRef::Entity::kVertex, 0, {}};
  }
  // Edges are numbered from 1 but segments from 0: segment 0 is edge 1.
  OdDbOsnapPointRef::Entity edge(int segment) const {
    return {objects.ids, OdDbOsnapPointRef::Entity::kEdge, segment + 1, {}};
  }
};

namespace {

using Ref = OsnapPoints::Ref;
using Target = OsnapPoints::Target;
using Snap = OdDbOsnapPointRef;

constexpr double kSameFraction = 1e-6;

// From the innermost block to the space where the path begins.
OdGeMatrix3d placementOf(const std::vector<OdDbObjectId>& path, size_t count) {
  // The outermost reference is multiplied in first, so a point is moved by the innermost one
  // first. Ids of anything but block references are passed over, and a count of 0 gives the
  // identity.
  OdGeMatrix3d placement;
  for (size_t i = 0; i < count; ++i)
    if (const auto* reference = path[i].get<OdDbBlockReference>())
      placement = placement * reference->blockTransform();
  return placement;
}

Snap::Osnap snapAt(double fraction, double atEnds = kGeTol) {
  // Fractions beyond the ends are allowed and count as nearest points: 0.5 is the middle, 1 the
  // end, 1.2 just a place on the extended line.
  if (std::fabs(fraction - 0.5) <= kSameFraction) return Snap::kMiddle;
  if (std::fabs(fraction) <= atEnds) return Snap::kStart;
  return std::fabs(fraction - 1) <= atEnds ? Snap::kEnd : Snap::kNearest;
}

bool hasSegment(const OdDbPolyline& polyline, int index) {
  // Four vertices make segments 0 to 2 when open and 0 to 3 when closed, the last one leading back
  // to vertex 0.
  return index >= 0 && index < polyline.numVerts() - !polyline.isClosed();
}

// A curve of its own, or a segment of a polyline.
struct Piece {
  std::unique_ptr<OdGeCurve3d> curve;  // null when there is no such piece
  Snap::Entity entity;
};
// In a polyline the vertex picks the segment that begins there; for other curves it is ignored.
// When an arc is required, a straight segment is refused, while an OdDbArc passes as the
// OdDbCircle it derives from.
Piece pieceOf(const Target& target, int vertex, bool mustBeArc) {
  if (const auto* polyline = target.as<OdDbPolyline>()) {
    const int segment = target.vertex(vertex);
    if (!hasSegment(*polyline, segment) ||
        (mustBeArc && std::fabs(polyline->getBulgeAt(segment)) <= kGeTol))
      return {};
    return {polyline->getSegmentAt(segment), target.edge(segment)};
  }
  const auto* curve = target.as<OdDbCurve>();
  if (!curve || (mustBeArc && !target.as<OdDbCircle>() && !target.as<OdDbEllipse>())) return {};
  return {curve->getGeCurve(), target.whole()};
}

// The point that is stored is where the segment begins.
Ref linearAssocToPointRef(const Target& target, int vertex, double fraction) {
  // NaN would fail each comparison in snapAt() and come out as a nearest point.
  if (!std::isfinite(fraction)) return {};
  if (const auto* line = target.as<OdDbLine>())
    return Snap{snapAt(fraction), line->startPoint(), fraction, target.whole(), {}};
  const auto* polyline = target.as<OdDbPolyline>();
  if (!polyline) return {};
  // The last vertex is the end of the segment before it.
  int segment = target.vertex(vertex);
  // In an open polyline of three vertices, vertex 2 with fraction 0 begins no segment. It becomes
  // segment 1 with fraction 1, which is the same place.
  if (!hasSegment(*polyline, segment) && std::fabs(fraction) <= kGeTol) {
    --segment;
    fraction = 1;
  }
  if (!hasSegment(*polyline, segment)) return {};
  return Snap{snapAt(fraction), polyline->getPointAt(segment), fraction, target.edge(segment), {}};
}

Ref bsplineAssocToPointRef(const Target& target, double fraction) {
  // Written as a negation so that NaN is refused too.
  if (!(fraction >= 0 && fraction <= 1)) return {};
  const Snap::Osnap snap = snapAt(fraction);
  if (const auto* spline = target.as<OdDbSpline>()) {
    const OdGeNurbCurve3d curve = spline->curve();
    // A spline is stored with its own parameter, not the fraction: over an interval from 0 to 8, a
    // fraction of 0.25 becomes 2.
    const double param = curve.interval().lower + curve.interval().length() * fraction;
    return Snap{snap, curve.evalPoint(param), param, target.whole(), {}};
  }
  // Within a chain only its ends are left.
  const auto* polyline = target.as<OdDbPolyline>();
  const auto& own = target.objects.vertices;
  if (!polyline || !own || (snap != Snap::kStart && snap != Snap::kEnd)) return {};
  // The run's last number is a vertex, so the segment that ends there is one less.
  const int segment = snap == Snap::kStart ? own->first : own->last - 1;
  if (!hasSegment(*polyline, segment)) return {};
  // In a closed polyline the run may end at the vertex it began with. With six vertices, last may
  // be 6, which is vertex 0 again, while its segment is 5.
  const int vertex = (snap == Snap::kStart ? own->first : own->last) % polyline->numVerts();
  return Snap{snap, polyline->getPointAt(vertex), fraction, target.edge(segment), {}};
}

Ref originAssocToPointRef(const Target& target, int option) {
  const auto at = [&target](const OdGePoint3d& point) {
    return Snap{Snap::kInsertion, point, 0, target.whole(), {}};
  };
  // A block reference answers to any option; texts below only to option 0.
  if (const auto* reference = target.as<OdDbBlockReference>()) return at(reference->position());
  if (option != 0) return {};
  if (const auto* text = target.as<OdDbText>()) return at(text->position());
  const auto* lines = target.as<OdDbMText>();
  if (lines && target.elementType == OdDgType::kText) return at(lines->location());
  return {};
}

// The point must already be in the coordinates of the target. A centre is stored as given, while a
// point on the arc is replaced by the curve's own point at the nearest parameter.
Ref arcAssocToPointRef(const Target& target, const OdGePoint3d& point, bool isCenter) {
  if (target.elementType != OdDgType::kArc && target.elementType != OdDgType::kEllipse) return {};
  const Piece arc = pieceOf(target, 0, true);
  if (!arc.curve) return {};
  if (isCenter) return Snap{Snap::kCenter, point, 0, arc.entity, {}};
  const OdGeInterval range = arc.curve->interval();
  const double param = arc.curve->paramOf(point);
  Snap::Osnap snap = snapAt((param - range.lower) / range.length(), kSameFraction);
  // Halfway round a full circle or ellipse is no midpoint, only where the parameter happens to be
  // half.
  if (snap == Snap::kMiddle && range.length() >= k2Pi - kGeTol) snap = Snap::kNearest;
  // Circles count from the X axis of their plane, wherever the curve begins.
  const auto* circle = target.as<OdDbCircle>();
  const double near =
      circle ? circle->normal().perpVector().angleTo(point - circle->center(), circle->normal())
             : param;
  return Snap{snap, arc.curve->evalPoint(param), near, arc.entity, {}};
}

// A curve or B-spline that has become a polyline is refused, as the association's value isn't
// taken for the number of one of its segments. An arc must still be an arc.
Piece crossingPieceOf(const Target& target, int vertex) {
  const int type = target.elementType;
  if (target.as<OdDbPolyline>() && (type == OdDgType::kCurve || type == OdDgType::kBSplineCurve))
    return {};
  return pieceOf(target, vertex, type == OdDgType::kArc);
}

Ref intersect2AssocToPointRef(const OdDgIntersect2Association& association, const Target& first,
                              const Target& second, const OdGePoint3d& point) {
  const Piece main = crossingPieceOf(first, association.value1),
              other = crossingPieceOf(second, association.value2);
  if (!main.curve || !other.curve) return {};
  // Lines want a fraction and other curves their parameter: on a line with the range 0 to 8,
  // parameter 2 becomes 0.25. The test for length keeps a line without extent from dividing by
  // zero.
  double near = main.curve->paramOf(point);
  if (const OdGeInterval range = main.curve->interval(); first.as<OdDbLine>() && range.length() > 0)
    near = (near - range.lower) / range.length();
  return Snap{Snap::kIntersection, point, near, main.entity, other.entity};
}

}  // namespace

// Without an attachment the element is sought in the dimension's own design. With one, it is
// sought in the attached design, and among the imported objects the copy in that attachment's
// block is taken, since each block may have its own. Fails when the attachment has not become a
// block reference or the element has left no entity.
std::optional<Target> OsnapPoints::findTarget(uint64_t handle, uint64_t attachmentHandle) const {
  const DgnImporter& importer = *OdDgnImportContext::current().importer;
  OdDgDatabasePtr design = design_;
  std::vector<OdDbObjectId> path;
  OdDbObjectId block;  // that the attachment shows
  if (attachmentHandle) {
    const OdDgElementId id = design_->getElementId(attachmentHandle);
    const auto attachment = OdDgReferenceAttachmentHeader::cast(id.openElement());
    const auto* reference = importer.lookupObjectId(id).get<OdDbBlockReference>();
    if (!attachment || !reference) return {};
    design = attachment->getReferencedDatabase();
    path = importer.getImportedObjects(id)->ids;
    block = reference->blockTableRecord();
  }
  const OdDgElementPtr element = design ? design->getElementId(handle).openElement() : nullptr;
  if (!element) return {};
  const ImportedObjects* objects = block ? importer.getImportedObjects(element->elementId(), block)
                                         : importer.getImportedObjects(element->elementId());
  if (!objects || objects->ids.empty() || !objects->ids.back().get<OdDbEntity>()) return {};
  // Outermost first: the references of the attachment, then the element's own ids with the entity
  // at the end. placementOf() and Target::as() rely on this order.
  path.insert(path.end(), objects->ids.begin(), objects->ids.end());
  return Target{element->getElementType(), {path, objects->vertices}};
}

OdGePoint3d OsnapPoints::pointAt(const Target& target, const OdGePoint3d& ofDimension) const {
  const std::vector<OdDbObjectId>& path = target.objects.ids;
  // Up from the dimension's block to the common space, then down into the target's. A dimension
  // point at x = 1 in a block shifted by 10 is at 11; in a target block shifted by 4 it is at 7.
  // The last id is left out because it is the entity, not a step on the way.
  return placementOf(path, path.size() - 1).inverse() *
         (placementOf(around_, around_.size()) * ofDimension);
}

Ref OsnapPoints::assocToPointRef(const OdDgAssocPointRootPtr& association,
                                 const OdGePoint3d& point) const {
  if (!association) return {};
  const auto target = findTarget(association->getElementId(), association->getRefAttachmentId());
  if (!target) return {};
  // The fraction is numerator over divisor, 1 and 4 giving 0.25; a divisor of zero gives no
  // reference.
  if (const auto a = OdDgLinearAssociation::cast(association))
    return a->divisor ? linearAssocToPointRef(*target, a->vertex, double(a->numerator) / a->divisor)
                      : Ref();
  if (const auto a = OdDgProjectionAssociation::cast(association))
    return linearAssocToPointRef(*target, a->vertex, a->parameter);
  if (const auto a = OdDgBSplineCurveAssociation::cast(association))
    return bsplineAssocToPointRef(*target, a->parameter);
  if (const auto a = OdDgOriginAssociation::cast(association))
    return originAssocToPointRef(*target, a->option);
  if (const auto a = OdDgArcAssociation::cast(association))
    return arcAssocToPointRef(*target, pointAt(*target, point), a->arcMode == a->kCenter);
  // Both elements must be found. The point is put in the coordinates of the first, whose curve
  // alone is measured.
  if (const auto a = OdDgIntersect2Association::cast(association))
    if (const auto second = findTarget(a->secondElementId, a->secondRefAttachmentId))
      return intersect2AssocToPointRef(*a, *target, *second, pointAt(*target, point));
  return {};
}

Ref OsnapPoints::arcPointToPointRef(const OdDgAssocPointRootPtr& association,
                                    const OdGePoint3d& point) const {
  if (!OdDgArcAssociation::cast(association)) return {};
  const auto target = findTarget(association->getElementId(), association->getRefAttachmentId());
  // Passing false makes an association with the centre give a place on the curve as well.
  return target ? arcAssocToPointRef(*target, pointAt(*target, point), false) : Ref();
}

}  // namespace TD_DGN_IMPORT
