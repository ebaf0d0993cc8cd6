// Between the host's shapes and the curves of drawings.
#include <QDebug>
#include <algorithm>

#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RSpline.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbSpline.h"
#include "plugin/services/RDwgServices.h"

void RDwgServices::initOdLine(OdDbLine& line, const RLine& shape) {
  line.setStartPoint(toOdGePoint3d(shape.getStartPoint()));
  line.setEndPoint(toOdGePoint3d(shape.getEndPoint()));
}

// Drawings only know counter-clockwise arcs.
void RDwgServices::initOdArc(OdDbArc& arc, const RArc& shape) {
  arc.setCenter(toOdGePoint3d(shape.getCenter()));
  arc.setRadius(shape.getRadius());
  // A clockwise arc from 90 to 0 degrees covers the same points as a counter-clockwise one from 0
  // to 90. Swapping the angles therefore keeps the shape and loses only its direction.
  arc.setStartAngle(shape.isReversed() ? shape.getEndAngle() : shape.getStartAngle());
  arc.setEndAngle(shape.isReversed() ? shape.getStartAngle() : shape.getEndAngle());
}

void RDwgServices::initOdCircle(OdDbCircle& circle, const RCircle& shape) {
  circle.setCenter(toOdGePoint3d(shape.getCenter()));
  circle.setRadius(shape.getRadius());
}

void RDwgServices::initOdEllipse(OdDbEllipse& ellipse, const REllipse& shape) {
  double start = shape.getStartParam(), end = shape.getEndParam();
  if (shape.isReversed()) std::swap(start, end);
  // Comes after the swap and overrides it, so a full ellipse spans 0 to 2π whatever its own
  // parameters and direction are.
  if (shape.isFullEllipse()) start = 0, end = k2Pi;
  ellipse.set(toOdGePoint3d(shape.getCenter()), OdGeVector3d::kZAxis,
              toOdGeVector3d(shape.getMajorPoint()), shape.getRatio(), start, end);
}

OdGeKnotVector RDwgServices::toOdGeKnotVector(const RSpline& spline) {
  const QList<double> inner = spline.getActualKnotVector();
  // Repeats the first and the last knot. A cubic with four control points has 0 0 0 1 1 1 in the
  // host and gets 0 0 0 0 1 1 1 1 here: 4 + 3 + 1 = 8 knots.
  return toOdGeKnotVector(inner.mid(0, 1) + inner + inner.mid(inner.size() - 1));
}

void RDwgServices::initOdSpline(OdDbSpline& spline, const RSpline& shape) {
  OdDbSpline::NurbsData data;
  data.degree = shape.getDegree();
  data.rational = true;
  data.closed = data.periodic = shape.isClosed();
  // Points, degree and knots must fit together: as many knots as points plus degree plus one,
  // which initSpline also demands on the way back.
  data.controlPoints = toOdGePoint3dArray(shape.getControlPointsWrapped());
  data.knots = toOdGeKnotVector(shape);
  data.controlPointTolerance = 0.001;
  spline.setNurbsData(data);
}

bool RDwgServices::initSpline(RSpline& spline, const OdDbSpline& entity, bool flat) {
  try {
    // Errors of the platform, from reading the curve or from converting it, end here as false, so
    // callers have one kind of failure to handle.
    return initSpline(spline, entity.curve(), flat);
  } catch (const OdError& e) {
    qDebug() << "OdError caught:" << toQString(e.description());
    return false;
  }
}

bool RDwgServices::initSpline(RSpline& spline, const OdGeNurbCurve3d& curve, bool flat) {
  // The iterators are dereferenced only for a rational curve, as a curve without weights may have
  // an empty list. Equal weights, such as 2 2 2 2, cancel out, so such a curve can keep its
  // control points and knots.
  const auto [least, most] = std::minmax_element(curve.weights().begin(), curve.weights().end());
  if (!curve.isRational() || *most - *least <= 1e-9 * *most)
    return initSpline(spline, curve.degree(), toRVectorList(curve.controlPoints(), flat),
                      curve.knots());

  // The host knows no weights, and without them the shape would be another one. So the spline
  // passes through points of the curve.
  OdGePoint3dArray points;
  curve.samplePoints(0, points);
  OdGeVector3d start, end;
  curve.evalPoint(curve.interval().lower, &start);
  curve.evalPoint(curve.interval().upper, &end);
  // Where control points coincide with an end, the curve leads to the next one that doesn't.
  const OdGePoint3dArray& controls = curve.controlPoints();
  const int last = controls.size() - 1;
  // Keeps a derivative that has a length. Otherwise it walks inwards from the end's control point;
  // the first difference is zero and fails, which moves it on. At the far end the step of -1 also
  // flips the difference, so that the tangent points along the curve. False if all control points
  // coincide.
  const auto lead = [&](OdGeVector3d& tangent, int from, int step) {
    for (int i = from; i >= 0 && i <= last && !tangent.normalizeSafe(); i += step)
      tangent = (controls[i] - controls[from]) * step;
    return tangent.normalizeSafe();
  };
  // Leaves before the first setter, so the host spline stays unchanged.
  if (points.size() < 2 || !lead(start, 0, 1) || !lead(end, last, -1)) return false;
  QList<RVector> fit = toRVectorList(points, flat);
  // Meeting ends alone don't make a ring: a drop with a corner at its tip stays open, because its
  // tangents differ there.
  const bool ring = fit.first().equalsFuzzy(fit.last()) && start.isEqualTo(end, 1e-6);
  // A periodic spline returns to its first point by itself; the last would be a duplicate.
  if (ring) fit.removeLast();
  spline.setPeriodic(ring);
  spline.setFitPoints(fit);
  spline.setTangents(toRVector(start, flat), toRVector(end, flat));
  return true;
}

bool RDwgServices::initSpline(RSpline& spline, int degree, const QList<RVector>& controlPoints,
                              const OdGeDoubleArray& knots) {
  const int count = controlPoints.size();
  // Degree 3 with four points needs exactly 8 knots. This also turns away an empty list, and it
  // guarantees at least two inner knots, so the division below is never by zero.
  if (degree < 1 || count <= degree || knots.size() != count + degree + 1) return false;
  bool wrapped = count - degree >= 2;  // one point alone makes no ring
  // A ring repeats its first points at the end, as many as the degree. With degree 3 and seven
  // points, 0 1 2 must equal 4 5 6, and the host gets points 0 to 3.
  for (int i = 0; i < degree && wrapped; ++i)
    wrapped = controlPoints[i].equalsFuzzy(controlPoints[count - degree + i]);
  const QList<double> inner = toDoubleList(knots).mid(1, knots.size() - 2);
  const double step = (inner.last() - inner.first()) / (inner.size() - 1);
  bool even = true;
  // Compares each gap with the average one, relative to its size. 0 1 2 3 is even; 0 0 0 1 1 1 has
  // an average of 0.2 and fails at the first gap.
  for (int i = 1; i < inner.size() && even; ++i)
    even = std::fabs(inner[i] - inner[i - 1] - step) <= 1e-9 * step;
  spline.setDegree(degree);
  spline.setControlPoints(wrapped ? controlPoints.mid(0, count - degree) : controlPoints);
  if (wrapped) spline.setPeriodic(true);
  // A periodic spline without knots has even ones.
  spline.setKnotVector(wrapped && even ? QList<double>() : inner);
  return true;
}

OdDbEntityPtr RDwgServices::getOdEntity(const RShape& shape) {
  // Fills a new entity through the matching initOd function and returns it as the base type. An
  // error from a setter passes through to the caller.
  const auto make = [&](auto entity, auto init, const auto* as) -> OdDbEntityPtr {
    init(*entity, *as);
    return entity;
  };
  if (auto* line = dynamic_cast<const RLine*>(&shape)) {
    qDebug() << "RDwgServices::getOdEntity: line";
    return make(odNew<OdDbLine>(), initOdLine, line);
  }
  if (auto* arc = dynamic_cast<const RArc*>(&shape)) return make(odNew<OdDbArc>(), initOdArc, arc);
  if (auto* circle = dynamic_cast<const RCircle*>(&shape))
    return make(odNew<OdDbCircle>(), initOdCircle, circle);
  if (auto* ellipse = dynamic_cast<const REllipse*>(&shape))
    return make(odNew<OdDbEllipse>(), initOdEllipse, ellipse);
  if (auto* spline = dynamic_cast<const RSpline*>(&shape))
    return make(odNew<OdDbSpline>(), initOdSpline, spline);
  return nullptr;
}
