#include "kit/database/OdDbPolyline.h"

#include <algorithm>

#include "kit/database/OdDbFields.h"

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
  start = v.startWidth < 0 ? width_ : v.startWidth;
  end = v.endWidth < 0 ? width_ : v.endWidth;
}

void OdDbPolyline::addVertexAt(int index, const OdGePoint2d& point, double bulge, double startWidth,
                               double endWidth) {
  if (index < 0 || index > numVerts()) throw OdError_InvalidIndex();
  vertices_.insert(vertices_.begin() + index, {point, bulge, startWidth, endWidth, 0});
}

void OdDbPolyline::removeVertexAt(int index) {
  at(index);
  vertices_.erase(vertices_.begin() + index);
}

bool OdDbPolyline::hasBulges() const {
  return std::any_of(vertices_.begin(), vertices_.end(),
                     [](const Vertex& v) { return v.bulge != 0; });
}

void OdDbPolyline::fields(OdDbFields& f) {
  f.subclass("AcDbPolyline");
  int64_t n = numVerts();
  if (f.dxf()) {
    f.int32(90, n);
    int flags = closed_ | plinegen_ << 7;
    f.int16(70, flags);
    closed_ = flags & 1;
    plinegen_ = flags & 128;
    f.real(43, width_, 0);
    f.real(38, elevation_, 0);
    f.thickness(thickness_);
    f.listItems(10, n, vertices_, [&](Vertex& v) {
      f.rawPoint2d(10, v.point);
      f.real(40, v.startWidth, -1);
      f.real(41, v.endWidth, -1);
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
    if (any([](const Vertex& v) { return v.startWidth >= 0 || v.endWidth >= 0; })) flags |= kWidths;
    if (f.since(OdDb::kR2010) && any([](const Vertex& v) { return v.id != 0; })) flags |= kIds;
    flags |= plinegen_ ? kPlinegen : 0;
    flags |= closed_ ? kClosed : 0;
  }
  f.int16(70, flags);
  closed_ = flags & kClosed;
  plinegen_ = flags & kPlinegen;
  if (flags & kWidth) f.real(43, width_);
  if (flags & kElevation) f.real(38, elevation_);
  if (flags & kThickness) f.real(39, thickness_);
  if (flags & kNormal) f.vector(210, normal_);
  f.int32(90, n);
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
      f.realDefault(10, v.point.x, previous.x);
      f.realDefault(20, v.point.y, previous.y);
    }
    previous = v.point;
    first = false;
  });
  auto each = [&](int64_t count, auto field) {
    if (f.reading() && count > n) throw OdError(eDwgObjectImproperlyRead);
    for (int64_t i = 0; i < count; ++i) field(vertices_[size_t(i)]);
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

OdResult OdDbPolyline::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  const int n = numVerts();
  for (int i = 0; i < n; ++i) {
    const Vertex &a = at(i), &b = at((i + 1) % n);
    e.addPoint(getPointAt(i));
    if (a.bulge == 0 || (i + 1 == n && !closed_)) continue;
    const OdGeVector2d chord = b.point - a.point;
    const double sweep = 4 * std::atan(a.bulge);
    const OdGeVector2d toCenter =
        chord / 2 + chord.perpVector() * ((1 - a.bulge * a.bulge) / (4 * a.bulge));
    const double from = std::atan2(-toCenter.y, -toCenter.x);
    OdDbArc arc;
    arc.setNormal(normal_);
    arc.setCenter(OdGeMatrix3d::planeToWorld(normal_) *
                  OdGePoint3d(a.point + toCenter, elevation_));
    arc.setRadius(toCenter.length());
    arc.setStartAngle(sweep > 0 ? from : from + sweep);
    arc.setEndAngle(sweep > 0 ? from + sweep : from);
    OdGeExtents3d own;
    arc.getGeomExtents(own);
    e.addExt(own);
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbPolyline::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d x = normal_.perpVector(), y = normal_.cross(x);
  const double scale = (m * x).length();
  if (hasBulges() && (std::fabs(scale - (m * y).length()) > 1e-9 * scale ||
                      !(m * x).isPerpendicularTo(m * y, 1e-9)))
    return eNotApplicable;  // arcs would become ellipses
  OdGeVector3d turned = (m * x).cross(m * y);
  if (!turned.normalizeSafe()) return eDegenerateGeometry;
  const OdGeMatrix3d toOwn =
      OdGeMatrix3d::worldToPlane(turned) * m * OdGeMatrix3d::planeToWorld(normal_);
  double elevation = elevation_;
  for (Vertex& v : vertices_) {
    const OdGePoint3d p = toOwn * OdGePoint3d(v.point, elevation_);
    v.point = p.convert2d();
    elevation = p.z;
    if (v.startWidth > 0) v.startWidth *= scale;
    if (v.endWidth > 0) v.endWidth *= scale;
  }
  thickness_ *= (m * normal_).length();
  elevation_ = elevation;
  width_ *= scale;
  normal_ = turned;
  return eOk;
}
