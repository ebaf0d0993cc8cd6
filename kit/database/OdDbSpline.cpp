/*
 * Keeps a spline as fit points, as control points with knots, or as both, and turns fit points
 * into control points on demand. Control points win wherever they exist; curve() interpolates the
 * fit points when there are none. setFitData() and setNurbsData() each empty the other form, so
 * that an old one can't contradict the new. fields() serves both file formats, using mend() for
 * incomplete DXF data and followsFitPoints() to choose which form counts.
 */
#include "kit/database/OdDbSpline.h"

#include <algorithm>

#include "kit/database/OdDbWeightedPoints.h"

ODRX_DEFINE(OdDbSpline)
ODRX_DEFINE(OdDbHelix)

void OdDbSpline::setFitData(const FitData& data) {
  if (data.points.size() < 2) throw OdError(eInvalidInput);
  fit_ = data;
  nurbs_ = {};
}

OdDbSpline::NurbsData OdDbSpline::nurbsData() const {
  if (!nurbs_.controlPoints.isEmpty() || !hasFitData()) return nurbs_;
  const OdGeNurbCurve3d c = curve();
  NurbsData data;
  data.degree = c.degree();
  data.controlPoints = c.controlPoints();
  data.knots = c.knots();
  data.weights = c.weights();
  data.closed = c.isClosed();
  return data;
}

OdGeNurbCurve3d OdDbSpline::curve() const {
  if (!nurbs_.controlPoints.isEmpty())
    return {nurbs_.degree, nurbs_.knots, nurbs_.controlPoints, nurbs_.weights, nurbs_.periodic};
  OdGeNurbCurve3d::FitData fit;
  fit.points = fit_.points;
  fit.startTangent = fit_.startTangent;
  fit.endTangent = fit_.endTangent;
  if (knotParameterization_ <= OdGe::kUniform)
    fit.knots = OdGe::KnotParameterization(knotParameterization_);
  return OdGeNurbCurve3d(fit);
}

void OdDbSpline::setCurve(const OdGeNurbCurve3d& c) {
  NurbsData data;
  data.degree = c.degree();
  data.rational = c.isRational();
  data.periodic = c.isPeriodic();
  data.closed = c.isClosed();
  data.controlPoints = c.controlPoints();
  data.knots = c.knots();
  data.weights = c.weights();
  // Must come before the fit points are copied, since setNurbsData() empties fit_.
  setNurbsData(data);
  if (!c.fitData()) return;
  fit_.points = c.fitData()->points;
  fit_.startTangent = c.fitData()->startTangent;
  fit_.endTangent = c.fitData()->endTangent;
}

void OdDbSpline::setNurbsData(const NurbsData& data) {
  // A curve of degree 3 needs four control points: three are refused. The knots aren't checked
  // here.
  if (data.degree < 1 || data.controlPoints.size() <= data.degree) throw OdError(eInvalidInput);
  if (!data.weights.isEmpty() && data.weights.size() != data.controlPoints.size())
    throw OdError(eInvalidInput);
  nurbs_ = data;
  fit_ = {};
}

// Builds a second spline from the fit points and compares the control points of both. When a list
// is empty there is nothing to compare: fit points alone give true, control points alone or
// nothing at all give false.
bool OdDbSpline::followsFitPoints() const {
  if (fit_.points.isEmpty() || nurbs_.controlPoints.isEmpty()) return !fit_.points.isEmpty();
  OdGePoint3dArray theirs;
  try {
    OdDbSpline made;
    made.setFitData(fit_);
    theirs = made.nurbsData().controlPoints;
  } catch (const OdError&) {
    return false;  // no curve goes through a single point
  }
  const OdGePoint3dArray& own = nurbs_.controlPoints;
  const double tolerance = 1e-6 * (1 + own.first().distanceTo(own.last()));
  return own.size() == theirs.size() &&
         std::equal(own.begin(), own.end(), theirs.begin(),
                    [&](auto& a, auto& b) { return a.isEqualTo(b, tolerance); });
}

// A file may leave it to the flag "closed" to say that the curve returns to its first fit point.
static void returnToStart(OdGePoint3dArray& points) {
  if (points.size() > 2 && !points.first().isEqualTo(points.last()))
    points.append(OdGePoint3d(points.first()));
}

OdGeKnotVector odMendedKnots(const OdGeKnotVector& knots, int degree, int controlPoints) {
  // Degree 3 with 4 control points takes 8 knots. A list of 6, such as 0 0 0 1 1 1, gets its ends
  // repeated and becomes 0 0 0 0 1 1 1 1.
  const int due = controlPoints + degree + 1;
  OdGeKnotVector whole(knots);
  if (!knots.isEmpty() && knots.size() == due - 2) {
    whole.insertAt(0, double(knots.first()));
    whole.append(double(knots.last()));
  }
  // is_sorted passes the later knot first, so a step back within the tolerance still counts as
  // sorted.
  const auto falls = [&](double next, double k) { return next < k - knots.tolerance(); };
  const bool isSorted = std::is_sorted(whole.begin(), whole.end(), falls);
  return isSorted && whole.size() == due ? whole : OdGeKnotVector();
}

// What other programs leave out of a DXF file, or say wrong.
static void mend(OdDbSpline::NurbsData& d) {
  if (d.weights.size() != d.controlPoints.size()) d.weights.clear();
  if (d.controlPoints.size() < 2) d.controlPoints.clear();
  if (d.controlPoints.isEmpty()) return;
  // At least two points are left here, so the upper limit is 1 or more, as clamp requires. Degree
  // 3 with three points becomes 2.
  d.degree = std::clamp(d.degree, 1, d.controlPoints.size() - 1);
  d.knots = odMendedKnots(d.knots, d.degree, d.controlPoints.size());
  if (!d.knots.isEmpty()) return;
  if (d.closed && !d.controlPoints.first().isEqualTo(d.controlPoints.last())) {
    // A ring: even knots, and as many points again as a span of the curve has.
    for (int i = 0; i < d.degree; ++i) d.controlPoints.append(OdGePoint3d(d.controlPoints[i]));
    for (int i = 0; i < d.degree && !d.weights.isEmpty(); ++i)
      d.weights.append(double(d.weights[i]));
    // Five points of degree 3 have become eight by now, and the knots run from 0 to 11: twelve, as
    // 8 + 3 + 1 demands.
    for (int i = 0; i <= d.controlPoints.size() + d.degree; ++i) d.knots.append(i);
    return;
  }
  d.knots = OdGeNurbCurve3d(d.degree, {}, d.controlPoints).knots();
}

void OdDbSpline::fields(OdDbFields& f) {
  // A copy gets the control points, so the spline itself stays unchanged and the second call
  // doesn't come back here. Being a plain OdDbSpline, the copy writes the spline's part alone; a
  // helix adds its own afterwards.
  if (f.dxf() && !f.reading() && nurbs_.controlPoints.isEmpty()) {
    // Readers of DXF files count on control points.
    OdDbSpline whole(*this);
    whole.nurbs_ = nurbsData();
    if (!whole.nurbs_.controlPoints.isEmpty()) return whole.fields(f);
  }
  f.subclass("AcDbSpline");
  int64_t knots = nurbs_.knots.size(), controls = nurbs_.controlPoints.size(),
          fits = fit_.points.size();
  int64_t weights = nurbs_.weights.size();
  if (f.dxf()) {
    // Group 70 read as 11 means closed and periodic, and leaves 8 in otherFlags_, which goes out
    // again on writing.
    int flags = nurbs_.closed | nurbs_.periodic << 1 | nurbs_.rational << 2 | otherFlags_;
    f.int16(70, flags);
    nurbs_.closed = flags & 1;
    nurbs_.periodic = flags & 2;
    nurbs_.rational = flags & 4;
    otherFlags_ = flags & ~7;
    f.int16(71, nurbs_.degree);
    f.int16(72, knots);
    f.int16(73, controls);
    f.int16(74, fits);
    f.real(42, knotTolerance_);
    f.real(43, nurbs_.controlPointTolerance);
    f.real(44, fit_.tolerance);
    if (f.reading() || fit_.hasTangents()) {
      f.vector(12, fit_.startTangent);
      f.vector(13, fit_.endTangent);
    }
    // The counts are ignored: some programs write wrong ones.
    const int64_t any = OdDbFields::kAnyCount;
    f.listItems(40, any, nurbs_.knots, [&](double& k) { f.real(40, k); });
    f.listItems(41, any, nurbs_.weights, [&](double& w) { f.real(41, w); });
    f.listItems(10, any, nurbs_.controlPoints, [&](OdGePoint3d& p) { f.point(10, p); });
    f.listItems(11, any, fit_.points, [&](OdGePoint3d& p) { f.point(11, p); });
    if (f.reading()) {
      // The order matters: followsFitPoints() compares lists that returnToStart() and mend() have
      // completed.
      if (nurbs_.closed) returnToStart(fit_.points);
      fit_.degree = nurbs_.degree;
      mend(nurbs_);
      // The control points are the curve. Other programs find another one for the same fit points.
      if (!nurbs_.controlPoints.isEmpty() && !followsFitPoints()) fit_ = {};
    }
    return;
  }
  enum { kByControlPoints = 1, kByFitPoints = 2 };
  if (f.reading()) {
    nurbs_ = {};
    fit_ = {};
  }
  // Fit points are written when they give back the control points; otherwise the control points go
  // out and the fit points don't.
  int scenario = !f.reading() && followsFitPoints() ? kByFitPoints : kByControlPoints;
  int stated =
      f.since(OdDb::kR2013) ? int(kByControlPoints) : scenario;  // since then flags tell it
  f.int32(0, stated);
  scenario = f.reading() ? stated : scenario;
  if (f.since(OdDb::kR2013)) {
    constexpr int kFitMethod = 1, kClosed = 4, kUsesKnotRule = 8, kCustomKnots = 15;
    const bool byFit = scenario == kByFitPoints;
    if (!f.reading())
      methodFlags_ = (byFit ? kFitMethod | kUsesKnotRule : 0) | (nurbs_.closed ? kClosed : 0);
    int knotRule = byFit ? knotParameterization_ : kCustomKnots;
    f.int32(0, methodFlags_);
    f.int32(0, knotRule);
    if (f.reading()) {
      const bool saysFit = methodFlags_ & (kFitMethod | kUsesKnotRule) && knotRule != kCustomKnots;
      // Flags 9 with knot rule 0 speak for fit points. When f.variant(2) isn't 0, the same flags
      // are taken the other way round.
      const bool hasFit = saysFit == (f.variant(2) == 0);
      scenario = hasFit ? kByFitPoints : kByControlPoints;
      if (hasFit) knotParameterization_ = knotRule;
      // The branch for fit points reads no closed flag of its own and relies on this one.
      nurbs_.closed = methodFlags_ & kClosed;
    }
  }
  f.int32(71, nurbs_.degree);
  if (scenario == kByFitPoints) {
    f.real(44, fit_.tolerance);
    f.vector(12, fit_.startTangent);
    f.vector(13, fit_.endTangent);
    f.int32(74, fits);
    f.listItems(11, fits, fit_.points, [&](OdGePoint3d& p) { f.point(11, p); });
    if (f.reading() && nurbs_.closed) returnToStart(fit_.points);
    fit_.degree = nurbs_.degree;
    return;
  }
  bool rational = f.reading() ? nurbs_.rational : weights > 0;
  f.flag(0, rational);
  nurbs_.rational = rational;
  f.flag(0, nurbs_.closed);
  f.flag(0, nurbs_.periodic);
  f.real(42, knotTolerance_);
  f.real(43, nurbs_.controlPointTolerance);
  f.int32(72, knots);
  f.int32(73, controls);
  bool weighted = weights > 0;
  f.flag(0, weighted);
  f.listItems(40, knots, nurbs_.knots, [&](double& k) { f.real(40, k); });
  odDbWeightedPointFields(f, controls, nurbs_.controlPoints, 41, nurbs_.weights, weighted,
                          [&f](OdGePoint3d& p) { f.point(10, p); });
}

// Knots and weights stay: moving the control points moves the curve with them. The tangents are
// transformed as vectors, which have no position to move.
OdResult OdDbSpline::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : nurbs_.controlPoints) p = m * p;
  for (OdGePoint3d& p : fit_.points) p = m * p;
  fit_.startTangent = m * fit_.startTangent;
  fit_.endTangent = m * fit_.endTangent;
  return eOk;
}

// Groups 10 to 12 and 40 to 42 recur here with other meanings, so the spline's part has to be
// complete before the helix's begins.
void OdDbHelix::fields(OdDbFields& f) {
  OdDbSpline::fields(f);
  f.details();
  f.subclass("AcDbHelix");
  f.int32(90, release_);
  f.int32(91, maintenance_);
  f.point(10, axisBase);
  f.point(11, start);
  f.vector(12, axis);
  f.real(40, radius);
  f.real(41, turns);
  f.real(42, turnHeight);
  f.flag(290, counterClockwise);
  f.byte(280, constraint);
}
