/*
 * Keeps a flat polyline as 2D vertices in the coordinate system of its normal, at one elevation,
 * and turns them into world geometry on request. getGeCurve() and explode() both build on
 * getSegmentAt(), while transformBy() rewrites the stored values through OdDbOwnPlane. fields()
 * knows two layouts: DXF groups with each vertex complete, and otherwise a flag word that tells
 * which values and which separate lists follow.
 */
#include "kit/database/OdDbPolyline.h"

#include <algorithm>

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/geometry/OdGeCompositeCurve3d.h"
#include "kit/geometry/OdGeCurve2d.h"

ODRX_DEFINE(OdDbPolyline)

const OdDbPolyline::Vertex& OdDbPolyline::at(int index) const {
  if (index < 0 || index >= numVerts()) throw OdError_InvalidIndex();
  return vertices_[size_t(index)];
}

OdGePoint3d OdDbPolyline::getPointAt(int index) const {
  const OdGePoint3d own(at(index).point, elevation_);
  return normal_ == OdGeVector3d::kZAxis ? own : OdGeMatrix3d::planeToWorld(normal_) * own;
}

void OdDbPolyline::getWidthsAt(int index, double& start, double& end) const {
  const Vertex& v = at(index);
  // Only a negative width falls back to the common one; 0 is a real width and stays.
  start = v.startWidth < 0 ? width_ : v.startWidth;
  end = v.endWidth < 0 ? width_ : v.endWidth;
}

void OdDbPolyline::addVertexAt(int index, const OdGePoint2d& point, double bulge, double startWidth,
                               double endWidth) {
  // An index equal to the count is allowed and appends.
  if (index < 0 || index > numVerts()) throw OdError_InvalidIndex();
  vertices_.insert(vertices_.begin() + index, {point, bulge, startWidth, endWidth, 0});
}

void OdDbPolyline::removeVertexAt(int index) {
  // Called for its range check alone: erasing at a bad position would be undefined behaviour.
  at(index);
  vertices_.erase(vertices_.begin() + index);
}

bool OdDbPolyline::hasBulges() const {
  return std::any_of(vertices_.begin(), vertices_.end(),
                     [](const Vertex& v) { return v.bulge != 0; });
}

// Whether some vertex has widths other than the whole polyline's.
bool OdDbPolyline::hasOwnWidths() const {
  // With a common width of 2, vertex widths of -1 or 2 don't count as own, but 0 does.
  return std::any_of(vertices_.begin(), vertices_.end(), [this](const Vertex& v) {
    return (v.startWidth >= 0 && v.startWidth != width_) ||
           (v.endWidth >= 0 && v.endWidth != width_);
  });
}

void OdDbPolyline::fields(OdDbFields& f) {
  f.subclass("AcDbPolyline");
  int64_t n = numVerts();
  if (f.dxf()) {
    f.int32(90, n);
    f.switches(70, {{&closed_, 1}, {&plinegen_, 128}});
    // Either one width for all or two for each vertex.
    const bool ownWidths = f.reading() || hasOwnWidths();
    if (f.reading() || !ownWidths) f.real(43, width_, 0);
    f.real(38, elevation_, 0);
    f.thickness(thickness_);
    // The count is only a hint: some programs write a wrong one.
    constexpr int64_t kBelieved = 1000;
    // A count of -3 reserves nothing and one of five million reserves 1000; the vector still grows
    // as vertices arrive. Without the lower bound a negative count would become a huge size.
    if (f.reading()) vertices_.reserve(size_t(std::clamp<int64_t>(n, 0, kBelieved)));
    f.listItems(10, OdDbFields::kAnyCount, vertices_, [&](Vertex& v) {
      f.rawPoint2d(10, v.point);
      if (ownWidths) {
        // Negative widths are resolved in copies, so after a save the vertex still follows the
        // common width.
        double start = v.startWidth, end = v.endWidth;
        if (!f.reading()) {
          if (start < 0) start = width_;
          if (end < 0) end = width_;
        }
        f.real(40, start);
        f.real(41, end);
        if (f.reading()) v.startWidth = start, v.endWidth = end;
      }
      f.real(42, v.bulge, 0);
    });
    f.normal(normal_);
    return;
  }
  auto any = [&](auto test) { return std::any_of(vertices_.begin(), vertices_.end(), test); };
  enum {
    kNormal = 1,
    kThickness = 2,
    kWidth = 4,
    kElevation = 8,
    kBulges = 16,
    kWidths = 32,
    kPlinegen = 256,
    kClosed = 512,
    kIds = 1024
  };
  int flags = 0;
  if (!f.reading()) {
    if (normal_ != OdGeVector3d::kZAxis) flags |= kNormal;
    if (thickness_ != 0) flags |= kThickness;
    if (width_ != 0) flags |= kWidth;
    if (elevation_ != 0) flags |= kElevation;
    if (hasBulges()) flags |= kBulges;
    if (hasOwnWidths()) flags |= kWidths;
    if (f.since(OdDb::kR2010) && any([](const Vertex& v) { return v.id != 0; })) flags |= kIds;
    flags |= plinegen_ ? kPlinegen : 0;
    flags |= closed_ ? kClosed : 0;
  }
  f.int16(70, flags);
  // Older releases have no vertex ids; clearing the bit keeps the code below from expecting their
  // count and list.
  if (!f.since(OdDb::kR2010)) flags &= ~kIds;
  closed_ = flags & kClosed;
  plinegen_ = flags & kPlinegen;
  if (flags & kWidth) f.real(43, width_);
  if (flags & kElevation) f.real(38, elevation_);
  if (flags & kThickness) f.real(39, thickness_);
  if (flags & kNormal) f.vector(210, normal_);
  f.int32(90, n);
  // All the counts stand before the first list, so they are gathered here and used further down.
  // When writing, a list that is present has one value for each vertex.
  int64_t bulges = flags & kBulges ? n : 0, ids = flags & kIds ? n : 0,
          widths = flags & kWidths ? n : 0;
  if (flags & kBulges) f.int32(0, bulges);
  if (flags & kIds) f.int32(0, ids);
  if (flags & kWidths) f.int32(0, widths);
  OdGePoint2d previous;
  bool first = true;
  f.listItems(10, n, vertices_, [&](Vertex& v) {
    if (first || !f.since(OdDb::kR2000)) {
      f.rawPoint2d(10, v.point);
    } else {
      // Later vertices are given the previous one's coordinates as defaults: after (0,0), the
      // point (10,0) differs from its default in x only. So the order of the vertices matters, and
      // previous must be updated after each one.
      f.realDefault(10, v.point.x, previous.x);
      f.realDefault(20, v.point.y, previous.y);
    }
    previous = v.point;
    first = false;
  });
  auto each = [&](int64_t count, auto field) {
    Vertex spare;  // a file may hold more values than vertices
    // Surplus values must still be read, or the lists after them would start at the wrong place.
    // With 4 vertices and 6 bulges, the last two go to the spare vertex.
    for (int64_t i = 0; i < count; ++i) field(i < n ? vertices_[size_t(i)] : spare);
  };
  each(bulges, [&](Vertex& v) { f.real(42, v.bulge); });
  each(ids, [&](Vertex& v) { f.int32(91, v.id); });
  each(widths, [&](Vertex& v) {
    double start = v.startWidth < 0 ? width_ : v.startWidth,
           end = v.endWidth < 0 ? width_ : v.endWidth;
    f.real(40, start);
    f.real(41, end);
    if (f.reading()) v.startWidth = start, v.endWidth = end;
  });
}

std::unique_ptr<OdGeCurve3d> OdDbPolyline::getSegmentAt(int index) const {
  // The remainder leads from the last vertex back to the first: of 4 vertices, index 3 ends at 0.
  // In an empty polyline the first at() throws before the division by zero is reached.
  const Vertex &a = at(index), &b = at((index + 1) % numVerts());
  std::unique_ptr<OdGeCurve3d> segment = odGeSegment(a.point, b.point, a.bulge)->in3d().clone();
  // The right-hand matrix acts first: the segment is lifted to the elevation in its own system,
  // then turned into the world.
  segment->transformBy(OdGeMatrix3d::planeToWorld(normal_) *
                       OdGeMatrix3d::translation({0, 0, elevation_}));
  return segment;
}

std::unique_ptr<OdGeCurve3d> OdDbPolyline::getGeCurve() const {
  // Four vertices give 4 segments when closed and 3 when open; an empty polyline or a single open
  // vertex has no curve.
  const int segments = numVerts() - (closed_ ? 0 : 1);
  if (segments < 1) return nullptr;
  std::vector<OdGeCurve3dPtr> all;
  for (int i = 0; i < segments; ++i) all.push_back(getSegmentAt(i));
  return std::make_unique<OdGeCompositeCurve3d>(std::move(all));
}

OdResult OdDbPolyline::explode(std::vector<OdDbEntityPtr>& into) const {
  // A segment for which no entity results is left out, so there may be fewer entities than
  // segments.
  for (int i = 0; i < numVerts() - (closed_ ? 0 : 1); ++i)
    if (const OdDbEntityPtr segment = odDbCurveOf(*getSegmentAt(i))) {
      segment->setPropertiesFrom(this);
      into.push_back(segment);
    }
  return eOk;
}

OdResult OdDbPolyline::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  // Both refusals come before any member changes, so a failed call leaves the polyline as it was.
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  if (hasBulges() && !plane.isUniform()) return eNotApplicable;  // arcs would become ellipses
  // Collected aside because every vertex must be transformed with the old elevation. The vertices
  // share a plane, so they agree on the new value; without vertices the old one stays.
  double elevation = elevation_;
  for (Vertex& v : vertices_) {
    const OdGePoint3d p = plane.toOwn * OdGePoint3d(v.point, elevation_);
    v.point = p.convert2d();
    elevation = p.z;
    // Negative widths are marks, not lengths, and must not be scaled.
    if (v.startWidth > 0) v.startWidth *= plane.scale;
    if (v.endWidth > 0) v.endWidth *= plane.scale;
  }
  elevation_ = elevation;
  thickness_ *= plane.thickness;
  width_ *= plane.scale;
  normal_ = plane.normal;
  return eOk;
}
