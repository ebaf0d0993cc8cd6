// Entities whose data is a shape: points, lines, arcs, curves, polylines and filled corners.
#pragma once

#include "host/document/REntity.h"
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

// Joins an entity's data and a shape in one object by inheriting from both, so the shape's own
// methods work directly on the data. The classes below differ in which shape they plug in and what
// they keep beside it.
template <class Shape>
class RShapeData : public REntityData, public Shape {
 public:
  RShapeData() = default;
  // Copies the shape in. As it is explicit, a bare shape never turns into entity data unnoticed in
  // a call.
  explicit RShapeData(const Shape& shape) : Shape(shape) {}
  // The qualified name matters: a plain getBoundingBox() would find this override again and
  // recurse without end.
  RBox getBoundingBox() const override { return Shape::getBoundingBox(); }
};

class RPointData : public RShapeData<RPoint> {
 public:
  explicit RPointData(const RVector& position) : RShapeData(RPoint(position)) {}
};
// Passes itself, its data and its type to REntityOf and inherits the constructors; the other
// entities here follow the same pattern.
class RPointEntity : public REntityOf<RPointEntity, RPointData, RObject::Point> {
 public:
  using REntityOf::REntityOf;
};

class RLineData : public RShapeData<RLine> {
 public:
  using RShapeData::RShapeData;
  RLineData(const RVector& start, const RVector& end) : RShapeData(RLine(start, end)) {}
  // Gives this very object seen as its RLine base, not a copy, so the reference lasts only as long
  // as the data and shows later changes to it.
  const RLine& getLine() const { return *this; }
};
class RLineEntity : public REntityOf<RLineEntity, RLineData, RObject::Line> {
 public:
  using REntityOf::REntityOf;
};

// Construction lines and rays.
template <class Shape>
class REndlessData : public RShapeData<Shape> {
 public:
  using RShapeData<Shape>::RShapeData;
  // The second argument is a direction, not another point on the line: to run through a and b,
  // pass b - a.
  REndlessData(const RVector& basePoint, const RVector& direction)
      : RShapeData<Shape>(Shape(basePoint, direction)) {}
  // The line keeps its angle while it is edited.
  bool isFixedAngle() const { return fixedAngle_; }
  void setFixedAngle(bool on) { fixedAngle_ = on; }

 private:
  // Kept beside the shape, not in it, so data built anew from a bare shape starts with false
  // again.
  bool fixedAngle_ = false;
};

class RXLineData : public REndlessData<RXLine> {
 public:
  using REndlessData::REndlessData;
};
class RXLineEntity : public REntityOf<RXLineEntity, RXLineData, RObject::XLine> {
 public:
  using REntityOf::REntityOf;
};

class RRayData : public REndlessData<RRay> {
 public:
  using REndlessData::REndlessData;
};
class RRayEntity : public REntityOf<RRayEntity, RRayData, RObject::Ray> {
 public:
  using REntityOf::REntityOf;
};

class RCircleData : public RShapeData<RCircle> {
 public:
  using RShapeData::RShapeData;
  RCircleData(const RVector& center, double radius) : RShapeData(RCircle(center, radius)) {}
  const RCircle& getCircle() const { return *this; }
};
class RCircleEntity : public REntityOf<RCircleEntity, RCircleData, RObject::Circle> {
 public:
  using REntityOf::REntityOf;
};

// The arc has to be built first and then handed over whole, since no constructor here takes its
// parts.
class RArcData : public RShapeData<RArc> {
 public:
  using RShapeData::RShapeData;
  const RArc& getArc() const { return *this; }
};
class RArcEntity : public REntityOf<RArcEntity, RArcData, RObject::Arc> {
 public:
  using REntityOf::REntityOf;
};

class REllipseData : public RShapeData<REllipse> {
 public:
  using RShapeData::RShapeData;
  const REllipse& getEllipse() const { return *this; }
};
class REllipseEntity : public REntityOf<REllipseEntity, REllipseData, RObject::Ellipse> {
 public:
  using REntityOf::REntityOf;
};

class RSplineData : public RShapeData<RSpline> {
 public:
  using RShapeData::RShapeData;
};
class RSplineEntity : public REntityOf<RSplineEntity, RSplineData, RObject::Spline> {
 public:
  using REntityOf::REntityOf;
};

class RPolylineData : public RShapeData<RPolyline> {
 public:
  using RShapeData::RShapeData;
  // Whether the line type runs on over the vertices.
  bool getPolylineGen() const { return polylineGen_; }
  void setPolylineGen(bool on) { polylineGen_ = on; }

 private:
  // Not part of RPolyline: whoever takes the shape out, changes it and makes new data from it has
  // to carry this over.
  bool polylineGen_ = false;
};
class RPolylineEntity : public REntityOf<RPolylineEntity, RPolylineData, RObject::Polyline> {
 public:
  using REntityOf::REntityOf;
};

// Corners in the order of drawings: the third and the fourth lie opposite the first and the second,
// so that a square reads 1 2 4 3 around its border.
class RSolidData : public RShapeData<RPolyline> {
 public:
  // A triangle keeps three vertices, without repeating the third as a fourth, so readers have to
  // go by the vertex count.
  RSolidData(const RVector& c1, const RVector& c2, const RVector& c3)
      : RShapeData(RPolyline({c1, c2, c3})) {}
  // Stores the corners as given, unswapped. A square passed as (0,0), (1,0), (0,1), (1,1) lies
  // zigzag in the polyline, and its outline visits the vertices 0, 1, 3, 2.
  RSolidData(const RVector& c1, const RVector& c2, const RVector& c3, const RVector& c4)
      : RShapeData(RPolyline({c1, c2, c3, c4})) {}
};
class RSolidEntity : public REntityOf<RSolidEntity, RSolidData, RObject::Solid> {
 public:
  using REntityOf::REntityOf;
};

class RTraceData : public RSolidData {
 public:
  using RSolidData::RSolidData;
};
class RTraceEntity : public REntityOf<RTraceEntity, RTraceData, RObject::Trace> {
 public:
  using REntityOf::REntityOf;
};

// The corners of a face follow its border.
class RFaceData : public RSolidData {
 public:
  using RSolidData::RSolidData;
};
// Its data is also an RSolidData, so code that swaps the last two corners of solids has to tell
// faces apart first.
class RFaceEntity : public REntityOf<RFaceEntity, RFaceData, RObject::Face> {
 public:
  using REntityOf::REntityOf;
};
