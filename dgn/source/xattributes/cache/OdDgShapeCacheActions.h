// The steps of a recorded drawing that show curves, surfaces and bodies. Places beyond the end of
// their lists hold zeros and can't be changed.
#pragma once

#include <array>
#include <optional>

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheAction.h"

// Mixed into actions that own a list of points. Editing goes through the index methods, while
// decodePoints replaces the whole list.
template <class Point>
class OdDgGeometryCachePoints {
 public:
  size_t getPointCount() const { return points_.size(); }
  Point getPoint(size_t index) const { return points_.getAt(index); }
  void setPoint(size_t index, const Point& point) { points_.setAt(index, point); }
  void addPoint(const Point& point) { points_.push_back(point); }
  void deletePoint(size_t index) { points_.removeAt(index); }

 protected:
  void decodePoints(OdDgFiler& f);  // behind their count; keeps those that are there when it raises
  OdDgValueList<Point> points_;
};

// The record is just a count and the points.
class OdDgPolyline3dGeometryCacheAction : public OdDgGeometryCacheAction,
                                          public OdDgGeometryCachePoints<OdGePoint3d> {
  ODDG_CACHE_ACTION(OdDgPolyline3dGeometryCacheAction, 1)

 protected:
  void decode(OdDgFiler& f) override;
};

// As the polyline, but with a byte of 1 before the count.
class OdDgPolygon3dGeometryCacheAction : public OdDgGeometryCacheAction,
                                         public OdDgGeometryCachePoints<OdGePoint3d> {
  ODDG_CACHE_ACTION(OdDgPolygon3dGeometryCacheAction, 9)

 protected:
  void decode(OdDgFiler& f) override;
};

// One elevation serves all the points, which are stored flat. Both kinds share this decode, which
// asks getType whether to expect the leading byte of a polygon.
class OdDgFlatGeometryCacheAction : public OdDgGeometryCacheAction,
                                    public OdDgGeometryCachePoints<OdGePoint2d> {
 public:
  ODDG_PLAIN(double, Elevation, elevation_)

 protected:
  void decode(OdDgFiler& f) override;

 private:
  double elevation_ = 0;
};

// Adds nothing but its type code, and that code picks the layout in the shared decode.
class OdDgPolyline2dGeometryCacheAction : public OdDgFlatGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgPolyline2dGeometryCacheAction, 2)
};

class OdDgPolygon2dGeometryCacheAction : public OdDgFlatGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgPolygon2dGeometryCacheAction, 10)
};

// The defaults give a full turn with both radii 1. Ellipses depend on the default angles, since
// their records have none.
struct OdDgCachedArc {
  OdGePoint3d center;
  OdGeMatrix3d rotation;
  double primaryRadius = 1, secondaryRadius = 1, startAngle = 0, sweepAngle = 2 * kPi;
};

// Arcs and ellipses share the struct and the decode. getArc gives both in one form, so a caller
// can draw an ellipse as an arc that closes.
class OdDgRoundGeometryCacheAction : public OdDgGeometryCacheActionOf<OdDgCachedArc> {
 public:
  const OdDgCachedArc& getArc() const { return v_; }
  ODDG_PLAIN(OdGePoint3d, Center, v_.center)
  ODDG_PLAIN(OdGeMatrix3d, Rotation, v_.rotation)
  ODDG_PLAIN(double, PrimaryRadius, v_.primaryRadius)
  ODDG_PLAIN(double, SecondaryRadius, v_.secondaryRadius)

 protected:
  void decode(OdDgFiler& f) override;
};

// Opens the two angles to callers; for an ellipse they can be seen through getArc alone.
class OdDgArc3dGeometryCacheAction : public OdDgRoundGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgArc3dGeometryCacheAction, 5)
  ODDG_PLAIN(double, StartAngle, v_.startAngle)
  ODDG_PLAIN(double, SweepAngle, v_.sweepAngle)
};

class OdDgEllipse3dGeometryCacheAction : public OdDgRoundGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgEllipse3dGeometryCacheAction, 7)
};

// By default a cylinder of radius 1 and height 1 along z. With two different radii it is a cone.
struct OdDgCachedCylinder {
  OdGeVector3d xAxis{1, 0, 0}, zAxis{0, 0, 1};
  OdGePoint3d baseOrigin, topOrigin{0, 0, 1};
  double baseRadius = 1, topRadius = 1;
};

class OdDgCylinderGeometryCacheAction : public OdDgGeometryCacheActionOf<OdDgCachedCylinder> {
  ODDG_CACHE_ACTION(OdDgCylinderGeometryCacheAction, 11)
  ODDG_PLAIN(OdGeVector3d, XAxis, v_.xAxis)
  ODDG_PLAIN(OdGeVector3d, ZAxis, v_.zAxis)
  ODDG_PLAIN(OdGePoint3d, BaseOrigin, v_.baseOrigin)
  ODDG_PLAIN(OdGePoint3d, TopOrigin, v_.topOrigin)
  ODDG_PLAIN(double, BaseRadius, v_.baseRadius)
  ODDG_PLAIN(double, TopRadius, v_.topRadius)

 protected:
  void decode(OdDgFiler& f) override;
};

// Three states: the vector alone, the vector with an orientation, or a matrix. When a matrix is
// there, getPlacement uses nothing else.
struct OdDgCachedExtrusion {
  OdGeVector3d vector;
  std::array<double, 4> orientation{1, 0, 0, 0};  // w, x, y, z
  bool hasOrientation = false;
  std::optional<OdGeMatrix3d> matrix;
};

// The recording of another element stands here, moved and turned, or under a matrix.
class OdDgExtrusionGeometryCacheAction : public OdDgGeometryCacheActionOf<OdDgCachedExtrusion> {
  ODDG_CACHE_ACTION(OdDgExtrusionGeometryCacheAction, 34)
  ODDG_PLAIN(OdGeVector3d, ExtrusionVector, v_.vector)
  const std::array<double, 4>& getOrientation() const { return v_.orientation; }
  void setOrientation(const std::array<double, 4>& orientation) {
    // Rebuilds the struct with the same vector and no matrix, as getPlacement would otherwise go
    // on returning the matrix and ignore the new orientation.
    v_ = {v_.vector, orientation, true, {}};
  }
  bool hasOrientation() const { return v_.hasOrientation; }
  // The quaternion itself stays, so it counts again when the flag is set back.
  void setHasOrientation(bool has) { v_.hasOrientation = has; }
  OdGeMatrix3d getPlacement() const;

 protected:
  void decode(OdDgFiler& f) override;
};

// The body is kept as plain bytes; decode takes them over without looking inside.
struct OdDgCachedBody {
  OdGeMatrix3d transform;
  std::vector<uint8_t> data;
};

class OdDgBrepGeometryCacheAction : public OdDgGeometryCacheActionOf<OdDgCachedBody> {
  ODDG_CACHE_ACTION(OdDgBrepGeometryCacheAction, 24)
  ODDG_PLAIN(OdGeMatrix3d, Transform, v_.transform)
  ODDG_PLAIN(std::vector<uint8_t>, BodyData, v_.data)

 protected:
  void decode(OdDgFiler& f) override;
};

// The two lists run in parallel: entry i of edgeVisibility belongs to entry i of vertexIndices.
struct OdDgGeometryCacheMeshFace {
  // The value that the 0 of a record turns into once 1 is subtracted.
  static constexpr uint32_t kNoVertex = UINT32_MAX;
  std::vector<uint32_t> vertexIndices;  // from 0
  std::vector<bool> edgeVisibility;
};

// Faces with fewer vertices than the others are filled up with kNoVertex. Where there are 0 or 1
// per face, a face goes on up to the next kNoVertex.
class OdDgMeshGeometryCacheAction : public OdDgGeometryCacheAction,
                                    public OdDgGeometryCachePoints<OdGePoint3d> {
  ODDG_CACHE_ACTION(OdDgMeshGeometryCacheAction, 25)
  using Face = OdDgGeometryCacheMeshFace;
  // New faces are measured against this number by checked, but those already in the list aren't
  // measured again. Set it before adding faces.
  ODDG_PLAIN(uint32_t, VerticesPerFace, verticesPerFace_)
  size_t getFaceCount() const { return faces_.size(); }
  // A copy, so changes to it have to go back through setFace.
  Face getFace(size_t index) const { return faces_.getAt(index); }
  // eInvalidInput for a face with another number of vertices.
  void setFace(size_t index, const Face& face) { faces_.setAt(index, checked(face)); }
  void addFace(const Face& face) { faces_.push_back(checked(face)); }
  void deleteFace(size_t index) { faces_.removeAt(index); }

 protected:
  void decode(OdDgFiler& f) override;
  // Needed because the base isn't OdDgGeometryCacheActionOf, whose reset would clear a struct.
  void reset() override;

 private:
  const Face& checked(const Face& face) const;
  uint32_t verticesPerFace_ = 4;
  OdDgValueList<Face> faces_;
};

// rational is a flag of its own here, apart from the weights. When a record is read there is one
// weight per pole, or none if the curve isn't rational.
struct OdDgCachedSpline {
  bool rational = true, curveFlag = false;
  uint32_t order = 3;
  OdGePoint3dArray poles;
  OdGeKnotVector knots;
  OdArray<double> weights;
};

class OdDgBSplineCurve3dGeometryCacheAction : public OdDgGeometryCacheActionOf<OdDgCachedSpline> {
  ODDG_CACHE_ACTION(OdDgBSplineCurve3dGeometryCacheAction, 26)
  bool isRational() const { return v_.rational; }
  // Changes the flag and leaves the weights as they are.
  void setRational(bool rational) { v_.rational = rational; }
  ODDG_PLAIN(bool, CurveFlag, v_.curveFlag)
  ODDG_PLAIN(uint32_t, Order, v_.order)
  ODDG_PLAIN(OdGePoint3dArray, Poles, v_.poles)
  ODDG_PLAIN(OdGeKnotVector, Knots, v_.knots)
  ODDG_PLAIN(OdArray<double>, Weights, v_.weights)

 protected:
  void decode(OdDgFiler& f) override;
  // Differs from the inherited one in that it clears rational, which the struct sets by default.
  void reset() override;
};

// Has no flag for rational: an empty list of weights says it. Whoever fills one must give as many
// weights as poles.
struct OdDgCachedSplineSurface {
  struct Direction {
    // The number of poles along this direction. The common list below holds u.poles * v.poles of
    // them, so 4 by 5 makes 20.
    uint32_t order = 0, poles = 0;
    bool closed = false;
    OdGeKnotVector knots;
  };
  Direction u, v;
  OdGePoint3dArray poles;
  OdArray<double> weights;  // none: not rational
  bool trimmed = false;     // by boundaries that aren't read
};

// Values come from decode alone; there is a getter for the whole struct and no setter.
class OdDgBSplineSurfaceGeometryCacheAction
    : public OdDgGeometryCacheActionOf<OdDgCachedSplineSurface> {
  ODDG_CACHE_ACTION(OdDgBSplineSurfaceGeometryCacheAction, 27)
  const OdDgCachedSplineSurface& getSurface() const { return v_; }

 protected:
  void decode(OdDgFiler& f) override;
};
