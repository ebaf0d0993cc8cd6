#pragma once

#include <vector>

#include "host/shapes/RShape.h"

class RPolyline;

// Operations that a plug-in provides. Distances count along the polyline from its start.
class RPolylineProxy {
 public:
  virtual ~RPolylineProxy() = default;
  virtual KV::Ending getTrimEnd(const RPolyline& polyline, const RVector& trimPoint,
                                const RVector& clickPoint) = 0;
  virtual bool trimStartPoint(RPolyline& polyline, double distance) = 0;
  virtual bool trimStartPoint(RPolyline& polyline, const RVector& trimPoint,
                              const RVector& clickPoint, bool extend) = 0;
  virtual bool trimEndPoint(RPolyline& polyline, double distance) = 0;
  virtual bool trimEndPoint(RPolyline& polyline, const RVector& trimPoint,
                            const RVector& clickPoint, bool extend) = 0;
  virtual bool relocateStartPoint(RPolyline& polyline, double distance) = 0;
  virtual bool relocateStartPoint(RPolyline& polyline, const RVector& point) = 0;
  virtual int getSegmentAtDistance(const RPolyline& polyline, double distance) = 0;
  virtual QList<RPolyline> getOutline(const RPolyline& polyline) = 0;
  virtual QList<RVector> getCornerPoints(const RPolyline& polyline, double minAngle,
                                         double maxAngle) = 0;
  virtual double getArea(const RPolyline& polyline, double segmentLength) = 0;
  virtual RVector getPointInside(const RPolyline& polyline) = 0;
  virtual QList<RPolyline> splitAtCorners(const RPolyline& polyline, double tolerance) = 0;
};

// Vertices; each with the bulge and the start and end width of the segment that begins there. A
// closed polyline has one segment more, back to its first vertex.
class RPolyline : public RShapeOf<RPolyline, RShape::Polyline> {
 public:
  RPolyline() = default;
  explicit RPolyline(const QList<RVector>& vertices, bool closed = false);

  bool isEmpty() const { return vertices_.empty(); }
  void clear() { *this = RPolyline(); }
  void reserve(int vertices) { vertices_.reserve(vertices); }
  void appendVertex(const RVector& vertex, double bulge = 0, double startWidth = 0,
                    double endWidth = 0);
  void removeFirstVertex();
  void removeLastVertex();
  void removeVerticesBefore(int index);  // the vertex at index becomes the first
  void removeVerticesAfter(int index);   // the vertex at index becomes the last

  int countVertices() const { return int(vertices_.size()); }
  QList<RVector> getVertices() const;
  // Invalid, or 0, where there is no such vertex.
  RVector getVertexAt(int index) const;
  double getBulgeAt(int index) const;
  double getStartWidthAt(int index) const;
  double getEndWidthAt(int index) const;
  void setVertexAt(int index, const RVector& vertex) { vertices_.at(index) = vertex; }
  void setBulgeAt(int index, double bulge);
  void setStartWidthAt(int index, double width);
  void setEndWidthAt(int index, double width);
  bool hasWidths() const;
  bool hasArcSegments() const;
  static bool isStraight(double bulge);

  bool isClosed() const { return closed_; }
  void setClosed(bool on) { closed_ = on; }
  // Closed, or ending where it starts.
  bool isGeometricallyClosed(double tolerance = KV::PointTolerance) const;
  // One that ends where it starts loses the last vertex and becomes closed.
  void toLogicallyClosed(double tolerance = KV::PointTolerance);
  void normalize(double tolerance = KV::PointTolerance);  // drops segments without length

  // Segments are lines and arcs.
  int countSegments() const;
  QSharedPointer<RShape> getSegmentAt(int index) const;  // null where there is none
  QSharedPointer<RShape> getFirstSegment() const { return getSegmentAt(0); }
  QList<QSharedPointer<RShape>> getExploded() const;
  int getClosestSegment(const RVector& point) const;  // -1 without segments
  double getSegmentsLength(int from, int to) const;   // of the segments from, …, to - 1

  // Goes on with a shape; a gap before it is bridged by a line. Ellipses and splines are
  // approximated, a full circle becomes two arcs, and the segments of a polyline keep their widths.
  void appendShape(const RShape& shape);

  // An open polyline counts as if it were closed by a line.
  bool contains(const RVector& point, bool borderIsInside = false,
                double tolerance = KV::PointTolerance) const;
  KV::Orientation getOrientation(bool implicitlyClosed = false) const;  // unknown for open ones

  RBox getBoundingBox() const override;
  double getLength() const override;
  RVector getStartPoint() const override { return getVertexAt(0); }
  RVector getEndPoint() const override { return getVertexAt(closed_ ? 0 : countVertices() - 1); }
  RVector getMiddlePoint() const override;
  double getDirection1() const override;
  double getDirection2() const override;
  RVector getClosestPointOnShape(const RVector& point, bool limited = true,
                                 double strictRange = 1e300) const override;
  QList<RVector> getPointsWithDistanceToEnd(double distance,
                                            int from = KV::FromAny |
                                                       KV::AlongPolyline) const override;
  bool reverse() override;
  void move(const RVector& offset) override;
  void rotate(double angle, const RVector& center = RVector()) override;
  void scale(const RVector& factors, const RVector& center = RVector()) override;
  void mirror(const RLine& axis) override;
  QSharedPointer<RShape> getTransformed(const QTransform& transform) const override;

  // Through the proxy; without one nothing changes and the results are false, -1, 0 or empty.
  bool trimStartPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                      bool extend = false) override;
  bool trimEndPoint(const RVector& trimPoint, const RVector& clickPoint = RVector::invalid,
                    bool extend = false) override;
  bool trimStartPoint(double distance) override;
  bool trimEndPoint(double distance) override;
  KV::Ending getTrimEnd(const RVector& trimPoint, const RVector& clickPoint) const override;
  bool relocateStartPoint(double distance);
  bool relocateStartPoint(const RVector& point);
  int getSegmentAtDistance(double distance) const;
  QList<RPolyline> getOutline() const;
  QList<RVector> getCornerPoints(double minAngle, double maxAngle) const;
  double getArea(double segmentLength) const;
  RVector getPointInside() const;
  QList<RPolyline> splitAtCorners(double tolerance) const;
  static void setPolylineProxy(RPolylineProxy* proxy);  // takes it over; null removes it

 private:
  QSharedPointer<RShape> getBent(const QTransform& transform) const;  // arcs become many
  bool isArcAt(int segment) const { return !isStraight(getBulgeAt(segment)); }

  std::vector<RVector> vertices_;
  std::vector<double> bulges_;  // empty while all segments are straight
  std::vector<double> widths_;  // start and end width of each vertex; empty while all are 0
  bool closed_ = false;
};
