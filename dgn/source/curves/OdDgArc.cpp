/*
 * Keeps ellipses and arcs as an origin, an orientation and two radii, to which an arc adds a start
 * angle and a signed sweep. Questions about the shape go through getEllipArc(), which builds a
 * library curve from these fields; new shapes come back through setEllipArc(), which takes it
 * apart again. An arc's parameters are its own angles, and toCurveParameter() and
 * fromCurveParameter() translate between them and the library curve. Flat elements have no normal
 * to turn, so their direction lies in the signs of sweep or radius.
 */
#include "dgn/source/curves/OdDgArc.h"

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"

ODRX_DEFINE(OdDgEllipticCurve)
ODDG_DEFINE_2D_AND_3D(OdDgEllipse)
ODDG_DEFINE_2D_AND_3D(OdDgArc)

static OdGeVector3d upwards(const OdGeVector3d& normal) {
  // A normal that lies level keeps its sign; only one that clearly points down is turned.
  return normal.z < -kGeTol ? -normal : normal;
}

void OdDgEllipticCurve::setOrigin(const OdGePoint3d& origin) {
  prepareWrite();
  origin_ = inOwnForm(origin);
}

void OdDgEllipticCurve::setRotationAngle(double angle) {
  prepareWrite();
  orientation_.setAngle(angle, is3dForm());
}

void OdDgEllipticCurve::setRotation(const OdGeQuaternion& rotation) {
  prepareWrite();
  orientation_.setQuaternion(rotation, is3dForm());
}

void OdDgEllipticCurve::setAxes(const OdGeMatrix3d& axes) {
  prepareWrite();
  orientation_.setAxes(axes, is3dForm());
}

void OdDgEllipticCurve::fields(OdDgFiler& f) {
  // The order of these calls is the order of the values in the record. An arc puts its two angles
  // before them.
  f.real(primary_);
  f.real(secondary_);
  orientation_.fields(f, is3dForm());
  point(f, origin_);
}

OdResult OdDgEllipticCurve::transformByOwn(const OdGeMatrix3d& m) {
  OdGeEllipArc3d arc = getEllipArc();
  // The projection is applied after the matrix, so a flat curve that is tilted out of its plane is
  // seen from above.
  arc.transformBy(is3dForm() ? m : OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis) * m);
  (void)arc.orthogonalizeAxes();  // one without area keeps its axes
  // A mirrored arc is the one that runs the other way, from its end.
  const bool isMirrored = !is3dForm() && !isClosed() && arc.normal().z < 0;
  if (isMirrored) arc.reverseParam();
  setEllipArc(arc);
  // This must follow setEllipArc(), which sets a range of its own with a positive sweep, beginning
  // at the old end. A quarter arc that is mirrored thus keeps its start and gets a sweep of -90
  // degrees.
  if (isMirrored) setRange(arc.endAng(), -arc.interval().length());
  return eOk;
}

void OdDgEllipticCurve::scaleOwn(double factor) {
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
  primary_ *= factor;
  secondary_ *= factor;
}

bool OdDgEllipticCurve::getElementNormal(OdGeVector3d& normal) const {
  normal = is3dForm() ? getEllipArc().normal() : OdGeVector3d::kZAxis;
  // False when the axes span no plane, so that there is no normal.
  return !normal.isZeroLength();
}

OdResult OdDgEllipticCurve::makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const {
  const OdGeEllipArc3d arc = getEllipArc();
  const double p = arc.majorRadius(), s = arc.minorRadius();
  if (std::max(std::fabs(p), std::fabs(s)) <= kGeTol || arc.interval().length() <= kGeTol)
    return eDegenerateGeometry;
  // A closed curve counts as a circle only when its radii are equal within kGeTol; for an open one
  // the caller's tolerance decides. The signs count: radii of 5 and -5 differ by 10 and stay an
  // ellipse. Without a normal no circle can be made.
  if (std::fabs(p - s) > (isClosed() ? kGeTol : tolerance) || arc.normal().isZeroLength())
    curve = std::make_shared<OdGeEllipArc3d>(arc);
  else
    curve = std::make_shared<OdGeCircArc3d>(arc.center(), arc.normal(), arc.majorAxis(), p,
                                            arc.startAng(), arc.endAng());
  return eOk;
}

void OdDgEllipticCurve::setEllipArc(const OdGeEllipArc3d& arc) {
  prepareWrite();
  // Seen from below, a flat curve runs the other way round.
  const double side = !is3dForm() && arc.normal().z < 0 ? -1 : 1;
  setAxes(rotationFromAxes(arc.majorAxis(), arc.minorAxis() * side));
  setOrigin(arc.center());
  primary_ = arc.majorRadius();
  secondary_ = arc.minorRadius();
  // A flat curve seen from below had its minor axis turned above, so its angles change sign too:
  // 30 to 90 degrees becomes a start of -30 with a sweep of -60.
  setRange(arc.startAng() * side, arc.interval().length() * side);
}

OdResult OdDgEllipticCurve::setFromGeCurve(const OdGeCurve3d& curve, double) {
  prepareWrite();
  if (curve.type() != OdGe::kCircArc3d && curve.type() != OdGe::kEllipArc3d)
    return eWrongObjectType;
  // Circular arcs pass through the same cast, which requires OdGeCircArc3d to derive from
  // OdGeEllipArc3d.
  setEllipArc(static_cast<const OdGeEllipArc3d&>(curve));
  return eOk;
}

OdResult OdDgEllipticCurve::getStartPoint(OdGePoint3d& point) const {
  // getEllipArc() has already reversed a clockwise arc, so start and end need no exchange here.
  point = getEllipArc().startPoint();
  return eOk;
}

OdResult OdDgEllipticCurve::getEndPoint(OdGePoint3d& point) const {
  point = getEllipArc().endPoint();
  return eOk;
}

bool OdDgEllipticCurve::getStrokePoints(OdGePoint3dArray& points, double deviation) const {
  getEllipArc().samplePoints(deviation, points);
  return true;
}

OdDgElementPtr OdDgEllipticCurve::convertTo(bool is3d) const {
  // Only the way from 3D to flat needs work of its own, because a tilted curve changes its radii
  // and may shrink to a line.
  if (is3d || !is3dForm()) return OdDgElement::convertTo(is3d);
  OdGeEllipArc3d flat = getEllipArc();
  flat.transformBy(OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis));
  const double least = isClosed() ? 1e-10 : 1e-5, parallel = isClosed() ? 1e-6 : 1e-5;
  const auto hasWidth = [least](double radius) {
    return std::fabs(radius) > least && std::fabs(radius) <= 1e25;
  };
  // orthogonalizeAxes() stands last as it changes the curve; it is reached only when both radii
  // have width and the axes aren't parallel. Whatever fails becomes a line.
  if (!hasWidth(flat.majorRadius()) || !hasWidth(flat.minorRadius()) ||
      flat.majorAxis().isParallelTo(flat.minorAxis(), parallel) || !flat.orthogonalizeAxes())
    return edge(flat);
  const OdSmartPtr<OdDgEllipticCurve> inPlane = OdDgElement::convertTo(false);
  // The converted element still has to take over the projected shape, axes and range included.
  inPlane->setEllipArc(flat);
  if (const auto arc = OdDgArc::cast(inPlane)) {
    // Its start lies within one turn; where it runs clockwise, that is never 0.
    double start = normalizeAngle(arc->getStartAngle());
    // A start of -90 degrees becomes 270. A start of 0 stays for a counterclockwise arc and
    // becomes 360 for a clockwise one.
    if (start < -kGeTol || (arc->getSweepAngle() < 0 && start <= kGeTol)) start += k2Pi;
    arc->setStartAngle(start);
  }
  return inPlane;
}

OdDgElementPtr OdDgEllipticCurve::edge(const OdGeEllipArc3d& flat) const {
  const OdGeExtents3d box = flat.extents();
  const OdGeVector3d major = flat.majorAxis() * flat.majorRadius(),
                     minor = flat.minorAxis() * flat.minorRadius(),
                     along = major.length() >= minor.length() ? major : minor;
  // Seen edge-on the curve fills a diagonal of its box, and the longer half axis tells which. With
  // (3, -1) it falls, so the line runs from the lower right corner to the upper left.
  const bool falls = along.x * along.y < 0;
  const auto line = OdDgLine2d::createObject();
  line->copySymbologyFrom(*this);
  line->setElementClass(getElementClass());
  line->setEndPoint({box.min.x, falls ? box.max.y : box.min.y, 0});
  line->setStartPoint({box.max.x, falls ? box.min.y : box.max.y, 0});
  line->removeLinkages(OdDgLineStyleModificationLinkage::kPrimaryId);  // it comes with the others
  // Pattern, thickness and fill belong to the area or body of the curve and are not handed to the
  // line.
  for (const OdDgAttributeLinkagePtr& l : getAllLinkages())
    if (!l->isKindOf(OdDgPatternLinkage::rxClass()) &&
        !l->isKindOf(OdDgThicknessLinkage::rxClass()) &&
        !l->isKindOf(OdDgFillColorLinkage::rxClass()))
      line->addLinkage(l.get());
  if (xAttributes()) line->loadXAttributes(*xAttributes());
  return line;
}

// --- ellipses

OdGeEllipArc3d OdDgEllipse::getEllipArc() const {
  const OdGeMatrix3d axes = getAxes();
  return {getOrigin(), axes.axis(0), axes.axis(1), primary_, secondary_};
}

OdResult OdDgEllipse::setFromGeCurve(const OdGeCurve3d& curve, double) {
  // An ellipse keeps no range of angles, so an open arc would lose its ends.
  return curve.isClosed() ? OdDgEllipticCurve::setFromGeCurve(curve) : eWrongObjectType;
}

void OdDgEllipse::reverse() {
  prepareWrite();
  const OdGeMatrix3d axes = getAxes();
  if (is3dForm()) return setAxes(rotationFromAxes(axes.axis(0), -axes.axis(1)));
  // Turning by half a circle and negating the primary radius leaves the point at angle 0 in place,
  // while the other axis now points the opposite way. The ellipse runs backwards though its plane
  // can't be turned over.
  primary_ = -primary_;
  setRotationAngle(getRotationAngle() + kPi);
}

OdResult OdDgEllipse::getStartParam(double& param) const {
  param = 0;
  return eOk;
}

OdResult OdDgEllipse::getEndParam(double& param) const {
  param = k2Pi;
  return eOk;
}

OdResult OdDgEllipse::evaluate(double param, Wanted, Place& place) const {
  place = placeOn(getEllipArc(), wrapped(param, k2Pi));
  return eOk;
}

OdResult OdDgEllipse::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  param = getEllipArc().paramOf(point);
  return eOk;
}

OdResult OdDgEllipse::getDistAtParam(double param, double& distance) const {
  const OdGeEllipArc3d all = getEllipArc();
  // Whole turns and the rest are measured apart: 450 degrees gives one circumference plus the
  // length of the first 90 degrees. Rounding removes the error of the division.
  const double rest = wrapped(param, k2Pi);
  distance =
      std::fabs(std::round((param - rest) / k2Pi) * all.length(0, k2Pi) + all.length(0, rest));
  return eOk;
}

OdResult OdDgEllipse::getParamAtDist(double distance, double& param) const {
  // The negation rejects a distance that is not a number as well as a negative one.
  if (!(distance >= 0)) return eInvalidInput;
  const OdGeEllipArc3d all = getEllipArc();
  const double length = all.length(0, k2Pi);
  if (length <= kGeTol) return eDegenerateGeometry;
  // Distances beyond one turn go round again: with a circumference of 10, a distance of 25 leads
  // to the point at 5.
  param = all.paramAtLength(0, wrapped(distance, length));
  return eOk;
}

OdResult OdDgEllipse::getArea(double& area) const {
  area = kPi * primary_ * secondary_;
  return eOk;
}

uint32_t OdDgEllipse::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  return OdDgEllipticCurve::setAttributesOwn(traits) | kDependsOnRegenType;
}

// An image lies on it from the corner of its box, and is seen from above.
static OdDgMaterialMapperInput frameOf(const OdDgEllipse& e) {
  OdDgMaterialMapperInput frame;
  frame.origin = e.getOrigin();
  frame.xAxis = e.getAxes().axis(0);
  frame.zAxis = upwards(e.getNormal());
  frame.yAxis = frame.zAxis.cross(frame.xAxis);
  // With the centre at the origin and radii 3 and 2 along x and y, the image starts at (-3, -2).
  frame.basePoint =
      frame.origin - frame.xAxis * e.getPrimaryAxis() - frame.yAxis * e.getSecondaryAxis();
  return frame;
}

bool OdDgEllipse::worldDrawOwn(OdGiWorldDraw& draw) const {
  const double thickness = is3dForm() ? std::fabs(getThickness()) : 0;
  // drawArea() is handed this as the way to draw the boundary. It sets the mapper before any
  // geometry goes out.
  const auto outline = [&] {
    if (is3dForm()) setElementMapper(*this, draw, frameOf(*this));
    if (thickness > kGeTol && std::fabs(primary_ - secondary_) <= kGeTol)
      return draw.geometry().circle(getOrigin(), std::fabs(primary_), getNormal());
    OdGiSubEntityTraits& traits = draw.subEntityTraits();
    // The points are samples of one smooth curve, so the line pattern should run on across them.
    traits.set(&OdGiTraits::drawFlags,
               traits.get().drawFlags | OdGiTraits::kOneLinetypeForPolyline);
    OdGePoint3dArray points;
    getStrokePoints(points, scaledDrawDeviation(draw, kOdGiCurveDeviation, getOrigin()));
    if (thickness <= kGeTol) return draw.geometry().polygon(points.size(), points.getPtr());
    // polygon() is given no normal; a thick ellipse goes through polyline() to pass on the
    // direction of its thickness.
    const OdGeVector3d normal = upwards(getNormal());
    draw.geometry().polyline(points.size(), points.getPtr(), &normal);
  };
  drawArea(draw, outline, std::fabs(getThickness()) <= kGeTol);
  return true;
}

// --- arcs

void OdDgArc::fields(OdDgFiler& f) {
  f.real(start_);
  f.real(sweep_);
  OdDgEllipticCurve::fields(f);
}

void OdDgArc::setRange(double start, double sweep) {
  // prepareWrite() isn't called here; reverse() and setEllipArc() call it before they come to
  // this.
  start_ = start;
  sweep_ = sweep;
}

OdGeEllipArc3d OdDgArc::getEllipArc() const {
  const OdGeMatrix3d axes = getAxes();
  // Files may hold any angles; more than once around is once around.
  const double start = normalizeAngle(start_), end = start + std::clamp(sweep_, -k2Pi, k2Pi);
  // The library curve gets ascending angles and is reversed afterwards. A start of 90 degrees with
  // a sweep of -60 gives 30 to 90, then runs from 90 down to 30. A sweep of 500 is cut to 360.
  OdGeEllipArc3d arc(getOrigin(), axes.axis(0), axes.axis(1), primary_, secondary_,
                     std::min(start, end), std::max(start, end));
  if (sweep_ < 0) arc.reverseParam();
  return arc;
}

void OdDgArc::reverse() {
  prepareWrite();
  // A start of 30 degrees with a sweep of 60 becomes a start of 90 with a sweep of -60.
  setRange(start_ + sweep_, -sweep_);
}

double OdDgArc::toCurveParameter(double angle) const {
  const OdGeInterval range = getEllipArc().interval();
  // Only the distance from start_ is used, so it doesn't matter that start_ may lie turns away
  // from the curve's interval. For a start of 90 degrees and a clockwise sweep, the angle 60 lies
  // 30 degrees along the curve.
  return range.lower + (sweep_ < 0 ? start_ - angle : angle - start_);
}

double OdDgArc::fromCurveParameter(double param) const {
  const double along = param - getEllipArc().interval().lower;
  return sweep_ < 0 ? start_ - along : start_ + along;
}

OdResult OdDgArc::getStartParam(double& param) const {
  param = start_;
  return eOk;
}

OdResult OdDgArc::getEndParam(double& param) const {
  // For a clockwise arc the end parameter is less than the start parameter.
  param = start_ + sweep_;
  return eOk;
}

OdResult OdDgArc::evaluate(double param, Wanted, Place& place) const {
  place = placeOn(getEllipArc(), toCurveParameter(param));
  return eOk;
}

OdResult OdDgArc::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  constexpr double kOnArc = 1.5e-8;
  if (std::fabs(primary_) <= kGeTol || std::fabs(secondary_) <= kGeTol) return eInvalidInput;
  const OdGeEllipArc3d arc = getEllipArc();
  const double at = arc.paramOf(point);
  param = fromCurveParameter(at);
  // The parameter found is turned back into a point and compared, so a point off the arc is
  // refused. `param` has been written even then.
  return arc.evalPoint(at).isEqualTo(point, toleranceAt(point, kOnArc)) ? eOk : eInvalidInput;
}

OdResult OdDgArc::getDistAtParam(double param, double& distance) const {
  const OdGeEllipArc3d arc = getEllipArc();
  distance = arc.length(arc.startAng(), toCurveParameter(param));
  return eOk;
}

OdResult OdDgArc::getParamAtDist(double distance, double& param) const {
  // One radius of zero is accepted here, since the curve still has a length; getParamAtPoint()
  // refuses it.
  if (std::max(std::fabs(primary_), std::fabs(secondary_)) <= kGeTol) return eDegenerateGeometry;
  const OdGeEllipArc3d arc = getEllipArc();
  param = fromCurveParameter(arc.paramAtLength(arc.startAng(), distance));
  return eOk;
}

bool OdDgArc::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdGeEllipArc3d arc = getEllipArc();
  if (!is3dForm() || std::fabs(getThickness()) <= kGeTol) {
    draw.geometry().ellipArc(arc);
    return true;
  }
  const OdGeVector3d normal = upwards(arc.normal());
  if (arc.isCircular()) {
    // The arc is drawn about the upward normal. Where its own normal points down, it runs the
    // other way round, so drawing begins at its end to cover the same piece.
    const OdGePoint3d from = normal.dot(arc.normal()) < 0 ? arc.endPoint() : arc.startPoint();
    draw.geometry().circularArc(arc.center(), std::fabs(arc.majorRadius()), normal,
                                from - arc.center(), arc.interval().length());
    return true;
  }
  // A thick arc that isn't circular is drawn as sampled points, because ellipArc() above is given
  // no separate normal for the thickness.
  OdGePoint3dArray points;
  getStrokePoints(points, scaledDrawDeviation(draw, kOdGiCurveDeviation, getOrigin()));
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  traits.set(&OdGiTraits::drawFlags, traits.get().drawFlags | OdGiTraits::kOneLinetypeForPolyline);
  draw.geometry().polyline(points.size(), points.getPtr(), &normal);
  return true;
}
