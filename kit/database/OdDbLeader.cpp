/*
 * Stores, transforms and takes apart leaders and tolerance frames, which both get sizes and
 * colours from a dimension style. The field functions handle DXF first and return, then go through
 * the DWG order, where older releases also want sizes worked out from the style. explode() turns a
 * leader into a curve with an arrow, and a frame into a single text. Both transformBy() functions
 * derive the new normal from two transformed directions in the plane.
 */
#include "kit/database/OdDbLeader.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimensionPainter.h"
#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbMText.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

ODRX_DEFINE(OdDbLeader)
ODRX_DEFINE(OdDbFcf)

OdCmColor OdDbLeader::lineColor() const {
  // The style's colour wins unless it is ByBlock; then the leader's stored colour counts, and if
  // that is ByBlock too, the entity's own.
  const OdCmColor ofStyle = dimVars().DIMCLRD;
  return !ofStyle.isByBlock() ? ofStyle : !color_.isByBlock() ? color_ : color();
}

void OdDbLeader::fields(OdDbFields& f) {
  // Files have a separate place for this colour, so the entity's colour is copied there before
  // writing. Reading must not do so, as the value comes from the file.
  if (!f.reading()) color_ = color();
  f.subclass("AcDbLeader");
  if (f.dxf()) {
    f.record(3, dimStyle_, OdDbFields::kDimStyles);
    f.flag(71, arrow_);
    f.int16(72, spline_);
    f.int16(73, annotationType_);
    f.flag(74, hookLineAlongX_);
    f.flag(75, hookLine_);
    f.real(40, textHeight_);
    f.real(41, textWidth_);
    f.list(76, 10, vertices_, [&](OdGePoint3d& p) { f.point(10, p); });
    f.indexColor(77, color_);
    f.ref(340, annotation_, OdDbFields::kHardPointer);
    f.vector(210, normal_);
    f.vector(211, xDirection_);
    f.vector(212, blockOffset_);
    if (f.since(OdDb::kR14)) f.vector(213, textOffset_);
    return;
  }
  f.unusedFlag();
  f.int16(73, annotationType_);
  f.int16(72, spline_);
  f.list(76, 10, vertices_, [&](OdGePoint3d& p) { f.point(10, p); });
  f.details();
  // Written from the first vertex, but dropped after reading, since the vertices already hold it.
  OdGePoint3d origin = vertices_.isEmpty() ? OdGePoint3d() : vertices_.first();  // of its plane
  f.point(0, origin);
  f.vector(210, normal_);
  f.vector(211, xDirection_);
  f.vector(212, blockOffset_);
  // Since 2010 they may have the text's size like earlier ones, and lack its offset.
  const int variant = f.since(OdDb::kR2010) ? f.variant(4) : 1;
  // Bit 1 of the variant means that the text's size follows, bit 2 that its offset is absent. Thus
  // 3 has the size only, 0 the offset only, and the 1 assumed for earlier releases has both.
  if (f.since(OdDb::kR14) && !(variant & 2)) f.vector(213, textOffset_);
  // While reading, the style isn't known yet, because its reference comes last. Defaults do, as
  // the sizes read below go into locals and are dropped.
  const OdDbDimVars vars = f.reading() || f.since(OdDb::kR2000) ? OdDbDimVars() : dimVars();
  if (!f.since(OdDb::kR2000)) {
    double gap = vars.DIMGAP * vars.DIMSCALE;
    f.real(0, gap);
  }
  if (variant & 1) {
    f.real(40, textHeight_);
    f.real(41, textWidth_);
  }
  f.flag(74, hookLineAlongX_);
  f.flag(71, arrow_);
  if (!f.since(OdDb::kR2000)) {
    f.constant(0, 0);
    double arrowSize = vars.DIMASZ * vars.DIMSCALE;
    f.real(0, arrowSize);
    f.unusedFlag();
    f.unusedFlag();
    f.constant(0, 0);
    int color = color_.colorIndex();
    f.int16(77, color);
    f.unusedFlag();
    f.unusedFlag();
  } else {
    f.constant(0, 0);
    f.unusedFlag();
    f.unusedFlag();
  }
  f.ref(340, annotation_, OdDbFields::kSoftPointer);
  f.record(3, dimStyle_, OdDbFields::kDimStyles);
}

OdResult OdDbLeader::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  // Only the vertices count, not the arrow. A leader without vertices has no extents and reports
  // eInvalidExtents.
  for (const OdGePoint3d& p : vertices_) e.addPoint(p);
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbLeader::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : vertices_) p = m * p;
  for (OdGeVector3d* v : {&xDirection_, &blockOffset_, &textOffset_}) *v = m * *v;
  xDirection_.normalizeSafe();
  // The cross product of two transformed directions stays perpendicular to the plane under uneven
  // scaling, which m * normal_ would not. Mirroring in x turns (0, 0, 1) into (0, 0, -1). If the
  // plane collapses, the old normal stays.
  const OdGeVector3d x = normal_.perpVector();
  OdGeVector3d normal = (m * x).cross(m * normal_.cross(x));
  if (normal.normalizeSafe()) normal_ = normal;
  return eOk;
}

void OdDbFcf::fields(OdDbFields& f) {
  f.subclass("AcDbFcf");
  if (f.dxf()) f.record(3, dimStyle_, OdDbFields::kDimStyles);
  if (f.dwg() && !f.since(OdDb::kR2000)) {
    const OdDbDimVars vars = f.reading() ? OdDbDimVars() : dimVars();
    // Worked out from the style for writing only; what is read here is dropped.
    double height = vars.DIMTXT * vars.DIMSCALE, gap = vars.DIMGAP * vars.DIMSCALE;
    f.constant(0, 0);
    f.real(0, height);
    f.real(0, gap);
  }
  f.point(10, location_);
  if (f.dxf()) {
    f.text(1, text_);
    f.normal(normal_);
    f.vector(11, direction_);
    return;
  }
  f.vector(11, direction_);
  f.vector(210, normal_);
  f.text(1, text_);
  f.record(3, dimStyle_, OdDbFields::kDimStyles);
}

OdResult OdDbFcf::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d y = normal_.cross(direction_);
  OdGeVector3d direction = m * direction_, normal = direction.cross(m * y);
  // Both are checked before any member changes, so a failure leaves the frame as it was.
  if (!direction.normalizeSafe() || !normal.normalizeSafe()) return eDegenerateGeometry;
  location_ = m * location_;
  direction_ = direction;
  normal_ = normal;
  return eOk;
}

OdResult OdDbLeader::explode(std::vector<OdDbEntityPtr>& into) const {
  if (vertices_.size() < 2) return eCannotExplodeEntity;
  OdDbEntityPtr line;
  // Two vertices make a straight line even for a spline leader.
  if (spline_ && vertices_.size() > 2) {
    OdGeNurbCurve3d::FitData fit;
    fit.points = vertices_;
    line = odDbCurveOf(OdGeNurbCurve3d(fit));
  } else {
    line = odDbCurveOf(OdGePolyline3d(vertices_));
  }
  const OdDbDimVars vars = dimVars();
  const double scale = vars.DIMSCALE > 0 ? vars.DIMSCALE : 1;
  std::vector<OdDbEntityPtr> pieces{line};
  // Points from the second vertex to the tip, the way the arrow looks: from (0, 0) and (10, 0)
  // comes (-1, 0) after normalizing. Where the two coincide there is no direction and no arrow is
  // made.
  const OdGeVector3d back = vertices_[0] - vertices_[1];
  if (arrow_ && !back.isZeroLength())
    pieces.push_back(
        odDbArrow(vars.DIMLDRBLK, vertices_[0], back.normal(), normal_, vars.DIMASZ * scale));
  for (const OdDbEntityPtr& piece : pieces) {
    piece->setPropertiesFrom(this);
    // Has to follow setPropertiesFrom(), or the leader's general colour would replace the line's.
    piece->setColor(lineColor());
    into.push_back(piece);
  }
  return eOk;
}

OdResult OdDbFcf::explode(std::vector<OdDbEntityPtr>& into) const {
  const OdDbDimVars vars = dimVars();
  OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setPropertiesFrom(this);
  // Works on a copy, as replace() changes the string it is called on: "a%%vb" becomes "a | b".
  text->setContents(OdString(text_).replace("%%v", " | "));
  text->setNormal(normal_);
  text->setDirection(direction_);
  text->setLocation(location_);
  text->setAttachment(OdDbMText::kMiddleLeft);
  const double height = vars.DIMTXT * (vars.DIMSCALE > 0 ? vars.DIMSCALE : 1);
  // Without a usable height from the style, the text keeps its default one.
  if (height > 0) text->setTextHeight(height);
  into.push_back(text);
  return eOk;
}
