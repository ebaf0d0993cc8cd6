/*
 * Measures, stores, moves and draws the kinds of dimension. Their fields methods start with the
 * common part in dimensionFields and then add their own points in the order of the format. The
 * visible picture is a block: drawBlock empties it and has the kind's draw fill it through a
 * painter, in the coordinates of the dimension's plane. transformBy moves the definition points
 * and the placement of that block together, so the picture follows without being drawn again;
 * settleBlock works the placement into the block's entities.
 */
#include "kit/database/OdDbDimension.h"

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimensionPainter.h"

ODRX_DEFINE(OdDbDimension)
ODRX_DEFINE(OdDbAlignedDimension)
ODRX_DEFINE(OdDbRotatedDimension)
ODRX_DEFINE(OdDb2LineAngularDimension)
ODRX_DEFINE(OdDb3PointAngularDimension)
ODRX_DEFINE(OdDbArcDimension)
ODRX_DEFINE(OdDbRadialDimension)
ODRX_DEFINE(OdDbRadialDimensionLarge)
ODRX_DEFINE(OdDbDiametricDimension)
ODRX_DEFINE(OdDbOrdinateDimension)

void OdDbDimension::setNormal(const OdGeVector3d& n) {
  // The text position is kept relative to the plane, so it is taken before the normal changes and
  // set again afterwards.
  const OdGePoint3d text = textPosition();
  normal_ = n.normal();
  setTextPosition(text);
}

// Applied from right to left: scale, then rotate, then move within the plane. The height is left
// to blockTransform.
OdGeMatrix3d OdDbDimension::blockPlacement() const {
  return OdGeMatrix3d::translation({insertion_.x, insertion_.y, 0}) *
         OdGeMatrix3d::rotation(blockRotation_, OdGeVector3d::kZAxis) *
         OdGeMatrix3d::scaling(blockScale_);
}

OdGeMatrix3d OdDbDimension::blockTransform() const {
  return OdGeMatrix3d::planeToWorld(normal_) * OdGeMatrix3d::translation({0, 0, elevation()}) *
         blockPlacement();
}

void OdDbDimension::resetBlockPlacement() {
  insertion_ = {};
  blockRotation_ = 0;
  blockScale_ = {};
}

// Moves the entities themselves and then resets the placement, which would otherwise be applied to
// them twice.
void OdDbDimension::settleBlock() {
  const OdGeMatrix3d m = blockPlacement();
  if (const auto* block = block_.get<OdDbBlockTableRecord>(); block && !m.isIdentity())
    block->forEachEntity([&m](OdDbEntity& e) { e.transformBy(m); });
  resetBlockPlacement();
}

void OdDbDimension::measurementField(OdDbFields& f) {
  if (!f.reading()) {
    const bool isAngle = type_ == k2LineAngular || type_ == k3PointAngular;
    // A length of 50 with DIMLFAC -2 counts as 100; angles aren't scaled. The tolerance is
    // relative, so a saved 100 stays until the difference exceeds 1e-7. The negated comparison
    // also replaces a saved value that is NaN.
    const double now = measurement() * (isAngle ? 1 : std::fabs(dimVars().DIMLFAC));
    // What another program measured stays while the dimension does.
    if (!(std::fabs(now - savedMeasurement_) <= 1e-9 * std::fabs(now))) savedMeasurement_ = now;
  }
  f.real(42, savedMeasurement_);
}

void OdDbDimension::dimensionFields(OdDbFields& f) {
  // Changes the entity itself and not just what is written.
  if (!f.reading() && !f.holds(dimStyle_)) dimStyle_ = f.database()->getDimStyleStandardId();
  f.subclass("AcDbDimension");
  enum { kOwnsBlock = 32, kXType = 64, kUserPosition = 128 };
  if (f.dxf()) {
    if (f.since(OdDb::kR2010)) f.constant(280, 0, OdDbFields::kByte);
    f.record(2, block_, OdDbFields::kBlocks);
    f.point(10, definition_);
    f.point(11, textPosition_);
    // The low bits hold the kind: 1 with an own block and a placed text gives 1 + 32 + 128 = 161.
    // An arc length goes out as a three-point angle, and its subclass marker tells them apart. On
    // reading, the kind's bits are ignored.
    int flags = (type_ == kArcLength ? k3PointAngular : type_) | (ownsBlock_ ? kOwnsBlock : 0) |
                (xType_ ? kXType : 0) | (userPosition_ ? kUserPosition : 0);
    f.int16(70, flags);
    ownsBlock_ = flags & kOwnsBlock;
    xType_ = flags & kXType;
    userPosition_ = flags & kUserPosition;
    f.text(1, text_, "");
    if (f.since(OdDb::kR2000)) {
      f.int16(71, attachment_);
      f.int16(72, spacingStyle_, OdDb::kAtLeast);
      f.real(41, spacingFactor_, 1);
      measurementField(f);
    }
    if (f.since(OdDb::kR2007)) {
      f.flag(74, flipArrow1_, 0);
      f.flag(75, flipArrow2_, 0);
    }
    f.angle(53, textRotation_, 0);
    f.angle(51, horizontalRotation_, 0);
    f.normal(normal_);
    // Read wherever it occurs, but written only from R12 on.
    if (f.reading() || f.since(OdDb::kR12)) f.record(3, dimStyle_, OdDbFields::kDimStyles);
    return;
  }
  if (f.since(OdDb::kR2010)) f.constant(280, 0, OdDbFields::kByte);
  f.vector(210, normal_);
  // DWG stores the text point as two coordinates and a separate height; they are joined again
  // after reading.
  OdGePoint2d text = textPosition_.convert2d();
  f.rawPoint2d(11, text);
  f.real(31, textPosition_.z);
  // The first bit says the opposite of the DXF flag.
  int flags = (userPosition_ ? 0 : 1) | (ownsBlock_ ? 2 : 0) | otherDwgFlags_;
  f.byte(70, flags);
  f.text(1, text_);
  f.real(53, textRotation_);
  f.real(51, horizontalRotation_);
  // The DXF branch carries neither scale, rotation nor insertion point, so a placement counts
  // there only once settleBlock has worked it into the block.
  f.real(41, blockScale_.sx);
  f.real(42, blockScale_.sy);
  f.real(43, blockScale_.sz);
  f.real(54, blockRotation_);
  if (f.since(OdDb::kR2000)) {
    f.int16(71, attachment_);
    f.int16(72, spacingStyle_);
    f.real(41, spacingFactor_);
    measurementField(f);
  }
  if (f.since(OdDb::kR2007)) {
    f.unusedFlag(73);
    f.flag(74, flipArrow1_);
    f.flag(75, flipArrow2_);
  }
  f.rawPoint2d(12, insertion_);
  if (f.reading()) {
    userPosition_ = !(flags & 1);
    ownsBlock_ = flags & 2;
    // Bits without a meaning here are kept, so that they are written back as they were read.
    otherDwgFlags_ = flags & ~3;
    textPosition_ = OdGePoint3d(text, textPosition_.z);
  }
  f.record(3, dimStyle_, OdDbFields::kDimStyles);
  f.ref(2, block_, OdDbFields::kHardPointer);
}

OdResult OdDbDimension::getGeomExtents(OdGeExtents3d& e) const {
  if (const auto* block = block_.get<OdDbBlockTableRecord>();
      block && block->getGeomExtents(e) == eOk) {
    e.transformBy(blockTransform());
    return eOk;
  }
  // Without a block that has extents, the bare definition points have to do.
  e = {};
  // points() hands out pointers through which transformBy writes, hence the cast; here they are
  // only read.
  for (const OdGePoint3d* p : const_cast<OdDbDimension*>(this)->points()) e.addPoint(*p);
  return eOk;
}

OdResult OdDbDimension::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d x = normal_.perpVector(), turnedX = m * x;
  // The normal comes from the images of two axes in the plane, as an uneven scaling would tilt the
  // image of the old normal out of square. Mirroring x to -x turns the normal (0, 0, 1) into (0,
  // 0, -1).
  OdGeVector3d normal = turnedX.cross(m * normal_.cross(x));
  // The plane has collapsed to a line or a point. Nothing has been changed yet.
  if (!normal.normalizeSafe()) return eDegenerateGeometry;
  // The text and the block's transform still depend on the old normal, so both are taken before it
  // is replaced.
  const OdGePoint3d text = m * textPosition();
  const OdGeMatrix3d block = OdGeMatrix3d::worldToPlane(normal) * m * blockTransform();
  // Only position, angle and axis lengths can be kept; a skew between the axes is lost.
  insertion_ = block.origin().convert2d();
  blockRotation_ = block.axis(0).convert2d().angle();
  blockScale_ = {block.axis(0).length(), block.axis(1).length(), block.axis(2).length()};
  normal_ = normal;
  setTextPosition(text);
  for (OdGePoint3d* p : points()) *p = m * *p;
  // The kinds' angles count from the plane's own x axis, which follows from the normal alone. A
  // turn by 30 degrees about the normal leaves that axis in place, so turnBy gets the 30 degrees.
  turnBy(normal_.perpVector().angleTo(turnedX, normal_));
  return eOk;
}

OdResult OdDbDimension::explode(std::vector<OdDbEntityPtr>& into) const {
  const auto* block = block_.get<OdDbBlockTableRecord>();
  if (!block) return eCannotExplodeEntity;
  const OdGeMatrix3d m = blockTransform();
  block->forEachEntity([&](const OdDbEntity& e) {
    // The block keeps its entities; an entity that yields no copy is left out.
    if (const OdDbEntityPtr piece = e.getTransformedCopy(m)) into.push_back(piece);
  });
  return eOk;
}

// --- the kinds

// In the plane that it is drawn in; the points may lie at other heights.
double OdDbAlignedDimension::measurement() const {
  // The cross product with the unit normal drops the height: from (0, 0, 0) to (3, 4, 12) with
  // normal z it gives 5.
  return normal().cross(xLine2_ - xLine1_).length();
}

void OdDbAlignedDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDbAlignedDimension");
  f.point(13, xLine1_);
  f.point(14, xLine2_);
  // In DXF dimensionFields has already handled point 10. In DWG its place differs from kind to
  // kind, so the order of these calls matters.
  if (f.dwg()) f.point(10, definition_);
  f.angle(52, oblique_, 0);
}

double OdDbRotatedDimension::measurement() const {
  const OdGeVector3d direction = normal().perpVector().rotateBy(rotation_, normal());
  // Only the share along the rotated direction counts: an offset of (3, 4) at rotation 0 measures
  // 3.
  return std::fabs((xLine2_ - xLine1_).dot(direction));
}

void OdDbRotatedDimension::fields(OdDbFields& f) {
  OdDbAlignedDimension::fields(f);
  f.angle(50, rotation_, 0);
  f.subclass("AcDbRotatedDimension");
}

bool OdDb2LineAngularDimension::center(OdGePoint3d& p) const {
  const OdGeVector3d a = xLine1End_ - xLine1Start_, b = definition_ - xLine2Start_, n = a.cross(b);
  // Relative to both lengths, so only the angle matters: the lines count as parallel when its sine
  // is at most 1e-10. A line of no length fails here too.
  if (n.lengthSqrd() <= 1e-20 * a.lengthSqrd() * b.lengthSqrd()) return false;
  // With a line from (0, 0) to (4, 0) and one from (2, -1) to (2, 3), the factor is 8 * 16 / 256 =
  // 0.5 and the point (2, 0).
  p = xLine1Start_ + a * ((xLine2Start_ - xLine1Start_).cross(b).dot(n) / n.lengthSqrd());
  return true;
}

// The lines cross in four angles; the arc point lies in the one that is meant.
double OdDb2LineAngularDimension::measurement() const {
  OdGePoint3d c;
  if (!center(c)) return 0;
  const OdGeVector3d a = xLine1End_ - xLine1Start_, b = definition_ - xLine2Start_, n = a.cross(b),
                     to = arcPoint_ - c;
  // sa and sb have the signs of the arc point's shares along a and b. Equal signs mean the angle
  // between a and b or the one opposite; otherwise it is the neighbour, 120 degrees for lines at
  // 60.
  const double angle = a.angleTo(b), sa = to.cross(b).dot(n), sb = a.cross(to).dot(n);
  return (sa >= 0) == (sb >= 0) ? angle : kPi - angle;
}

void OdDb2LineAngularDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDb2LineAngularDimension");
  // Unlike the others it lies in the dimension's own coordinate system.
  OdGePoint3d arc = odWorldToPlane(normal(), arcPoint_);
  if (f.dwg()) {
    OdGePoint2d flat = arc.convert2d();
    f.rawPoint2d(16, flat);
    // DWG leaves out the height. It and the normal used below are known by now because
    // dimensionFields has run first.
    if (f.reading()) arc = OdGePoint3d(flat, elevation());
  }
  f.point(13, xLine1Start_);
  f.point(14, xLine1End_);
  f.point(15, xLine2Start_);
  if (f.dwg())
    f.point(10, definition_);
  else
    f.point(16, arc);
  if (f.reading()) arcPoint_ = odPlaneToWorld(normal(), arc);
}

double OdDb3PointAngularDimension::measurement() const {
  const OdGeVector3d a = xLine1_ - center_, b = xLine2_ - center_, arc = definition_ - center_;
  const double angle = a.angleTo(b, normal());
  // Angles run counterclockwise about the normal from the first line. With the second at 90
  // degrees and the arc point at 200, the arc goes the other way round and measures 270.
  return a.angleTo(arc, normal()) <= angle ? angle : k2Pi - angle;
}

void OdDb3PointAngularDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDb3PointAngularDimension");
  if (f.dwg()) f.point(10, definition_);
  f.point(13, xLine1_);
  f.point(14, xLine2_);
  f.point(15, center_);
}

double OdDbArcDimension::measurement() const {
  // Angle times radius. The call names the base class, as a plain one would come back here without
  // end.
  return OdDb3PointAngularDimension::measurement() * center_.distanceTo(xLine1_);
}

void OdDbArcDimension::fields(OdDbFields& f) {
  // Doesn't go through the base class's fields, which would add the marker of the three-point
  // kind.
  dimensionFields(f);
  f.subclass("AcDbArcDimension");
  if (f.dwg()) f.point(10, definition_);
  f.point(13, xLine1_);
  f.point(14, xLine2_);
  f.point(15, center_);
  f.flag(70, isPartial);
  f.real(40, arcStartParam);
  f.real(41, arcEndParam);
  f.flag(71, hasLeader);
  f.point(16, leader1Point);
  f.point(17, leader2Point);
}

void OdDbRadialDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDbRadialDimension");
  if (f.dwg()) f.point(10, definition_);
  f.point(15, chord_);
  f.real(40, leaderLength_);
}

void OdDbRadialDimensionLarge::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDbRadialDimensionLarge");
  if (f.dwg()) f.point(10, definition_);
  f.point(13, chord_);
  // The jog angle stands between the points in DWG but after them in DXF.
  if (f.dwg()) f.real(40, jogAngle);
  f.point(14, overrideCenter);
  f.point(15, jogPoint);
  if (f.dxf()) f.real(40, jogAngle);
}

void OdDbDiametricDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDbDiametricDimension");
  f.point(15, chord_);
  if (f.dwg()) f.point(10, definition_);
  f.real(40, leaderLength_);
}

double OdDbOrdinateDimension::measurement() const {
  const OdGeVector3d x = normal().perpVector().rotateBy(-horizontalRotation(), normal());
  // From an origin (2, 1) without rotation, the feature (7, 5) measures 5 for the x type and 4
  // otherwise.
  return std::fabs((feature_ - definition_).dot(xType_ ? x : normal().cross(x)));
}

void OdDbOrdinateDimension::fields(OdDbFields& f) {
  dimensionFields(f);
  f.subclass("AcDbOrdinateDimension");
  if (f.dwg()) f.point(10, definition_);
  f.point(13, feature_);
  f.point(14, leaderEnd_);
  // In DXF this is the flag 64 of the common part.
  if (f.dwg()) f.byte(70, xType_);
}

// --- what they show

void OdDbDimension::drawBlock(bool keepsText) {
  if (!database()) throw OdError(eNoDatabase);
  auto* block = block_.get<OdDbBlockTableRecord>();
  if (!block) {
    block_ = database()->recordNamed(OdDbFields::kBlocks, "*D");
    block = block_.get<OdDbBlockTableRecord>();
    block->setBlockFlags(OdDbBlockTableRecord::kAnonymous);
  }
  for (OdDbObjectId id : block->entities()) id.openObject()->erase();
  // The new entities are drawn in the plane's own coordinates, where an old placement would shift
  // them.
  resetBlockPlacement();
  OdDbDimensionPainter painter(*this, *block, keepsText);
  draw(painter);
  for (const OdGePoint3d* p : points()) painter.definitionPoint(*p);
  if (isUsingDefaultTextPosition() && !keepsText) {
    // The height stays, since the painter works in the plane.
    textPosition_.x = painter.textPosition().x;
    textPosition_.y = painter.textPosition().y;
  }
}

double OdDbAlignedDimension::lineAngle() const {
  return normal().perpVector().angleTo(xLine2_ - xLine1_, normal());
}

void OdDbAlignedDimension::draw(OdDbDimensionPainter& to) const {
  // An oblique angle of 0 stands for upright extension lines.
  const double angle = lineAngle(), slant = oblique_ != 0 ? oblique_ : kPi / 2;
  const OdGeVector2d along(std::cos(angle), std::sin(angle)), across = along.perpVector();
  const OdGeVector2d extension(std::cos(angle + slant), std::sin(angle + slant));
  const OdGePoint2d through = to.own(definition_);
  OdGePoint2d ends[2] = {to.own(xLine1_), to.own(xLine2_)};
  for (OdGePoint2d& p : ends) {
    const OdGePoint2d measured = p;
    // Slides the point along the extension direction onto the dimension line. For (0, 0) and a
    // line at height 3 this gives (0, 3) when upright and (3, 3) at a slant of 45 degrees; both
    // ends shift alike, so the length stays.
    p = measured + extension * ((through - measured).dot(across) / extension.dot(across));
    to.extensionLine(measured, p, extension, &p != ends);
  }
  to.dimensionLine(ends[0], ends[1], to.completeLength(measurement()));
}

// From the angle of one direction to that of another, the way that leads past a third.
static void arcBetween(const OdGeVector2d& a, const OdGeVector2d& b, const OdGeVector2d& past,
                       double& from, double& to) {
  // Keeps the sweep counterclockwise: 20 degrees after a start at 350 counts as 380.
  const auto behind = [](double angle, double start) {
    return angle < start ? angle + k2Pi : angle;
  };
  // Tries the way from a to b first and takes the rest of the circle if past isn't on it: 0, 90
  // and past 200 give 90 to 360.
  from = a.angle();
  to = behind(b.angle(), from);
  if (behind(past.angle(), from) <= to) return;
  from = b.angle();
  to = behind(a.angle(), from);
}

void OdDb2LineAngularDimension::draw(OdDbDimensionPainter& to) const {
  OdGePoint3d meeting;
  // Parallel lines have no arc, so nothing is drawn.
  if (!center(meeting)) return;
  const OdGePoint2d c = to.own(meeting);
  const OdGeVector2d past = to.own(arcPoint_) - c;
  const OdGePoint2d lines[2][2] = {{to.own(xLine1Start_), to.own(xLine1End_)},
                                   {to.own(xLine2Start_), to.own(definition_)}};
  // Each line runs to both sides of the meeting point; the side of the arc counts.
  OdGeVector2d sides[2];
  for (int i = 0; i < 2; ++i)
    sides[i] = (lines[i][1] - lines[i][0]) / (lines[i][1] - lines[i][0]).length();
  // The product is negative when the arc point lies on the other side of the centre along this
  // line. For sides (1, 0) and (0, 1) and an arc point at (-1, 1) it is -1, and the first side
  // becomes (-1, 0). The second test isn't upset by that, as the first side stands in both its
  // factors.
  if (past.cross(sides[1]) * sides[0].cross(sides[1]) < 0) sides[0] = -sides[0];
  if (past.cross(sides[0]) * sides[1].cross(sides[0]) < 0) sides[1] = -sides[1];
  for (int i = 0; i < 2; ++i) {
    const OdGePoint2d end = c + sides[i] * past.length();
    // Finds how far the measured line itself goes on the arc's side. If it ends at 5 and the
    // radius is 8, an extension line covers 5 to 8; a line that reaches the arc needs none.
    double reach = -1e100;
    for (const OdGePoint2d& p : lines[i]) reach = std::max(reach, (p - c).dot(sides[i]));
    if (reach < past.length()) to.extensionLine(c + sides[i] * reach, end, sides[i], i);
  }
  double start, stop;
  arcBetween(sides[0], sides[1], past, start, stop);
  to.dimensionArc(c, past.length(), start, stop, to.completeAngle(stop - start));
}

void OdDb3PointAngularDimension::draw(OdDbDimensionPainter& to) const {
  const OdGePoint2d c = to.own(center_), ends[2] = {to.own(xLine1_), to.own(xLine2_)};
  const OdGeVector2d past = to.own(definition_) - c;
  const double radius = past.length();
  for (const OdGePoint2d& p : ends) {
    const OdGeVector2d side = p - c;
    // A point on the centre gives no direction for an extension line.
    if (side.isZeroLength()) continue;
    const OdGeVector2d out = side / side.length();
    to.extensionLine(p, c + out * radius, out, &p != ends);
  }
  double start, stop;
  arcBetween(ends[0] - c, ends[1] - c, past, start, stop);
  // The arc length dimension is drawn by this method too and differs only in its label.
  const bool isLength = isKindOf(OdDbArcDimension::rxClass());
  to.dimensionArc(c, radius, start, stop,
                  isLength ? to.completeLength(measurement()) : to.completeAngle(stop - start));
}

void OdDbRadialDimension::draw(OdDbDimensionPainter& to) const {
  to.circleLeader(to.own(definition_), to.own(chord_), to.completeLength(measurement(), "R"));
}

void OdDbDiametricDimension::draw(OdDbDimensionPainter& to) const {
  const OdGePoint2d a = to.own(definition_), b = to.own(chord_);
  const OdString label = to.completeLength(measurement(), "%%c");
  // Either variable asks for a line across the whole circle. Otherwise a leader starts from the
  // centre, halfway between the two points.
  if (to.vars.DIMTOFL || to.vars.DIMTIX)
    to.dimensionLine(a, b, label, true);
  else
    to.circleLeader(a + (b - a) / 2, b, label);
}

void OdDbOrdinateDimension::draw(OdDbDimensionPainter& to) const {
  const OdGePoint2d feature = to.own(feature_), end = to.own(leaderEnd_);
  const double turn = -horizontalRotation();
  // The leader runs across the measured direction: along y for an x ordinate.
  const OdGeVector2d x(std::cos(turn), std::sin(turn)), axis = xType_ ? x.perpVector() : x;
  const double length = (end - feature).dot(axis), side = length < 0 ? -1 : 1;
  const double offset = to.vars.DIMEXO * to.scale;
  const OdGePoint2d start = feature + axis * (side * offset);
  // As axis is a unit vector, this is the distance of the end from the straight line through the
  // feature.
  if (std::fabs((end - feature).cross(axis)) < kGeTol) {
    to.line(start, end);
  } else {
    // The line steps sideways near its end.
    const OdGePoint2d second = end - axis * (side * to.arrowSize);
    // With an arrow size of 1, a feature at (0, 0) and an end at (2, 10) along y, the line goes
    // through (0, 8) and (2, 9).
    const OdGePoint2d first = feature + axis * (length - side * 2 * to.arrowSize);
    to.line(start, first);
    to.line(first, second);
    to.line(second, end);
  }
  to.textBehind(end, axis * side, to.completeLength(measurement()));
}
