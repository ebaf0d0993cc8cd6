/*
 * Reads the records of curves, surfaces and bodies into the members of their actions. setRawData
 * of the base class calls each decode with a filer at the start of the data, and the reads must
 * follow the layout of the record exactly. Fields with a fixed value go through constant, which
 * holds no value for the action. Lists come behind their counts, and points shared by several
 * actions are read by decodePoints.
 */
#include "dgn/source/xattributes/cache/OdDgShapeCacheActions.h"

#include <algorithm>
#include <cstdlib>

// Two overloads let decodePoints serve flat and spatial points with one body.
static void pointField(OdDgFiler& f, OdGePoint2d& point) { f.point2d(point); }
static void pointField(OdDgFiler& f, OdGePoint3d& point) { f.point3d(point); }

template <class Point>
void OdDgGeometryCachePoints<Point>::decodePoints(OdDgFiler& f) {
  points_.clear();
  // Points are added one by one as they are read and nothing is reserved for the count, so a false
  // count costs no memory by itself.
  for (uint32_t count = f.in().u32(); count; --count) {
    Point point;
    pointField(f, point);
    points_.push_back(point);
  }
}

void OdDgPolyline3dGeometryCacheAction::decode(OdDgFiler& f) { decodePoints(f); }

void OdDgPolygon3dGeometryCacheAction::decode(OdDgFiler& f) {
  // This class has no reset of its own. If the next read raises, decodePoints never gets to clear
  // the points of an earlier record.
  points_.clear();
  f.constant<uint8_t>(1);
  decodePoints(f);
}

void OdDgFlatGeometryCacheAction::decode(OdDgFiler& f) {
  points_.clear();
  // Polygons have a leading byte that polylines lack; the rest of the two records is the same.
  if (getType() == OdDgPolygon2dGeometryCacheAction::kType) f.constant<uint8_t>(1);
  f.real(elevation_);
  decodePoints(f);
}

void OdDgRoundGeometryCacheAction::decode(OdDgFiler& f) {
  OdGeQuaternion rotation;
  f.point3d(v_.center);
  f.quaternion(rotation);
  v_.rotation = quaternionToMatrix3d(rotation);
  f.real(v_.primaryRadius);
  f.real(v_.secondaryRadius);
  // The record of an ellipse ends here. Its angles stay as reset left them, 0 and 2 * kPi, which
  // is a full turn.
  if (getType() != OdDgArc3dGeometryCacheAction::kType) return;
  f.real(v_.startAngle);
  f.real(v_.sweepAngle);
}

void OdDgCylinderGeometryCacheAction::decode(OdDgFiler& f) {
  f.vector3d(v_.xAxis);
  f.vector3d(v_.zAxis);
  f.point3d(v_.baseOrigin);
  f.point3d(v_.topOrigin);
  f.real(v_.baseRadius);
  f.real(v_.topRadius);
  f.constant<uint8_t>(0);
}

void OdDgExtrusionGeometryCacheAction::decode(OdDgFiler& f) {
  // Three rows of four doubles: 3 * 4 * 8 = 96.
  constexpr uint64_t kMatrixSize = 96;
  f.constant<uint32_t>(0);
  // The length tells the form. Behind the leading zero stand 96 bytes for a matrix, 24 for a
  // vector alone, or 24 + 32 = 56 for a vector and a quaternion.
  if (f.left() == kMatrixSize) {
    f.transformRows(v_.matrix.emplace());
    // The translation is copied out, so the extrusion vector can be asked for in either form.
    v_.vector = v_.matrix->origin().asVector();
    return;
  }
  f.vector3d(v_.vector);
  v_.hasOrientation = f.left();
  if (!v_.hasOrientation) return;
  for (double& part : v_.orientation) f.real(part);
}

// The quaternions of arcs have the other sense.
OdGeMatrix3d OdDgExtrusionGeometryCacheAction::getPlacement() const {
  // A matrix already holds both turn and move. Otherwise the turn applies first and the move
  // second, and the negated x, y and z reverse the turn of a unit quaternion.
  if (v_.matrix) return *v_.matrix;
  const OdGeMatrix3d offset = OdGeMatrix3d::translation(v_.vector);
  const auto& [w, x, y, z] = v_.orientation;
  return v_.hasOrientation ? offset * quaternionToMatrix3d({w, -x, -y, -z}) : offset;
}

void OdDgBrepGeometryCacheAction::decode(OdDgFiler& f) {
  f.transformRows(v_.transform);
  f.constant<uint32_t>(0);
  f.bytes(v_.data, f.in().u32());
  f.constant(0.0);
}

const OdDgGeometryCacheMeshFace& OdDgMeshGeometryCacheAction::checked(const Face& face) const {
  // Raised before setFace or addFace touches the list, so a refused face changes nothing.
  if (face.vertexIndices.size() != verticesPerFace_) throw OdError(eInvalidInput);
  return face;
}

// The values aren't in a struct v_ here, so each member is put back by hand.
void OdDgMeshGeometryCacheAction::reset() {
  verticesPerFace_ = 4;
  faces_.clear();
  points_.clear();
}

// Vertices count from 1; the edge behind a negative one is hidden, and 0 is none.
void OdDgMeshGeometryCacheAction::decode(OdDgFiler& f) {
  f.u32(verticesPerFace_);
  f.constant<uint32_t>(0);
  // The count is of indices, not faces: 8 with 4 per face makes 2 faces. With 0 per face the row
  // becomes 1, which avoids a division by zero and makes a face of each index.
  const uint32_t count = f.in().u32(), row = std::max(verticesPerFace_, 1u);
  if (count % row) throw OdError(eInvalidInput);
  f.list(faces_, count / row, uint64_t(row) * 4, [&](Face& face) {
    for (uint32_t i = 0; i < row; ++i) {
      // In 64 bits even the lowest 32-bit number has an absolute value.
      const int64_t vertex = f.in().i32();
      // 5 and -5 both become 4, and the sign goes to the visibility. 0 becomes -1, which as
      // uint32_t is kNoVertex.
      face.vertexIndices.push_back(uint32_t(std::abs(vertex) - 1));
      face.edgeVisibility.push_back(vertex > 0);
    }
  });
  f.constant(0.0);
  decodePoints(f);
  f.constant(0.0);
  f.constant(0.0);
  f.constant<uint32_t>(0);
}

// Of a whole vector. Files tell the number of the inner knots, but 0 where they are even.
static uint64_t knotCount(uint32_t order, uint32_t poles, bool isClosed, uint32_t innerKnots) {
  // Order 4 with 7 poles needs 7 - 4 = 3 inner knots when open, 11 in all, and 6 when closed, 14
  // in all. It is signed because fewer poles than the order give a negative number, which max then
  // lifts to innerKnots.
  const int64_t needed = int64_t(poles) - (isClosed ? 1 : order);
  return uint64_t(std::max<int64_t>(needed, innerKnots)) + 2 * uint64_t(order);
}

void OdDgBSplineCurve3dGeometryCacheAction::reset() {
  v_ = {};
  // The struct starts out rational; a record that fails to decode should leave a curve that isn't.
  v_.rational = false;
}

void OdDgBSplineCurve3dGeometryCacheAction::decode(OdDgFiler& f) {
  f.constant<uint8_t>(0);
  f.constant<uint32_t>(3);
  v_.rational = f.in().i16() > 0;
  f.constant<uint16_t>(1);
  f.u32(v_.order);
  f.u8(v_.curveFlag);
  // Both counts precede the lists, and knotCount needs the two together with the order.
  const uint32_t poles = f.in().u32(), innerKnots = f.in().u32();
  f.constant<uint32_t>(0);
  const auto number = [&f](double& value) { f.real(value); };
  f.list(v_.poles, poles, 24, [&f](OdGePoint3d& pole) { f.point3d(pole); });
  f.list(v_.knots, knotCount(v_.order, poles, v_.curveFlag, innerKnots), 8, number);
  if (v_.rational) f.list(v_.weights, poles, 8, number);
}

void OdDgBSplineSurfaceGeometryCacheAction::decode(OdDgFiler& f) {
  f.constant<uint32_t>(0);
  const bool isRational = f.in().u16();
  f.constant<uint16_t>(1);
  // The knots of both directions stand behind the poles, so their counts are kept until then.
  uint64_t knots[2], next = 0;
  for (auto* way : {&v_.u, &v_.v}) {
    f.u32(way->order);
    f.u8(way->closed);
    f.u32(way->poles);
    const uint32_t innerKnots = f.in().u32();
    f.constant<uint32_t>(0);  // rules
    knots[next++] = knotCount(way->order, way->poles, way->closed, innerKnots);
  }
  // Widened before multiplying: 70000 by 70000 poles is 4900000000, more than 32 bits hold.
  const uint64_t poles = uint64_t(v_.u.poles) * v_.v.poles;
  const auto number = [&f](double& value) { f.real(value); };
  f.list(v_.poles, poles, 24, [&f](OdGePoint3d& pole) { f.point3d(pole); });
  f.list(v_.u.knots, knots[0], 8, number);
  f.list(v_.v.knots, knots[1], 8, number);
  if (isRational) f.list(v_.weights, poles, 8, number);
  v_.trimmed = f.in().u32();
}
