#include "kit/database/OdDbMText.h"

#include "kit/database/OdDbDatabase.h"

ODRX_DEFINE(OdDbMText)

void OdDbMText::setTextHeight(double height) {
  if (!(height > 0)) throw OdError(eInvalidInput);
  textHeight_ = height;
}

void OdDbMText::setLineSpacingFactor(double factor) {
  if (!(factor >= 0.25 && factor <= 4)) throw OdError(eInvalidInput);
  spacingFactor_ = factor;
}

OdDb::TextVertMode OdDbMText::verticalMode() const {
  return attachment_ <= kTopRight      ? OdDb::kTextTop
         : attachment_ <= kMiddleRight ? OdDb::kTextVertMid
                                       : OdDb::kTextBottom;
}

OdDbObjectId OdDbMText::textStyle() const {
  return style_ || !database() ? style_ : database()->getTextStyleStandardId();
}

double OdDbMText::rotation() const { return normal_.perpVector().angleTo(direction_, normal_); }

void OdDbMText::setRotation(double angle) {
  direction_ = normal_.perpVector().rotateBy(angle, normal_);
}

void OdDbMText::fields(OdDbFields& f) {
  f.subclass("AcDbMText");
  f.point(10, location_);
  if (f.dxf()) {
    f.real(40, textHeight_);
    f.real(41, width_);
    if (f.since(OdDb::kR2007)) f.real(46, height_, 0);
    f.int16(71, attachment_);
    f.int16(72, flow_);
    f.longText(3, 1, contents_);
    f.record(7, style_, OdDbFields::kTextStyles, "Standard");
    f.normal(normal_);
    // The direction, or the angle in its place; a file that has both means the direction.
    double angle = 0;
    if (f.reading()) {
      f.angle(50, angle);
      setRotation(angle);
    }
    f.vector(11, direction_);
    f.real(42, actualWidth, 0);
    f.real(43, actualHeight, 0);
  } else {
    f.vector(210, normal_);
    f.vector(11, direction_);
    f.real(41, width_);
    if (f.since(OdDb::kR2007)) f.real(46, height_);
    f.real(40, textHeight_);
    f.int16(71, attachment_);
    f.int16(72, flow_);
    f.real(43, actualHeight);
    f.real(42, actualWidth);
    f.text(1, contents_);
    f.record(7, style_, OdDbFields::kTextStyles);
  }
  if (f.reading()) {
    if (attachment_ < kTopLeft || attachment_ > kBottomRight) attachment_ = kTopLeft;
    if (!direction_.normalizeSafe()) direction_ = OdGeVector3d::kXAxis;
  }
  if (f.since(OdDb::kR2000)) {
    f.int16(73, spacingStyle_);
    f.real(44, spacingFactor_);
    if (f.dwg()) {
      bool unused = false;
      f.flag(0, unused);
    }
  }
  if (f.since(OdDb::kR2004)) {
    f.int32(90, backgroundFlags, 0);
    if (backgroundFlags & (f.since(OdDb::kR2018) ? 1 | 16 : 1)) {
      f.real(45, backgroundScale);
      f.color(63, backgroundColor);
      f.int32(441, backgroundTransparency);
    }
  }
  if (f.dwg() && f.since(OdDb::kR2018)) newerFields(f);
}

// Since 2018 columns stand in the text itself; before, they were extended data.
void OdDbMText::newerFields(OdDbFields& f) {
  bool notAnnotative = true;
  f.flag(0, notAnnotative);
  if (!notAnnotative) return;
  int version = 0;
  bool isDefault = true;
  OdDbObjectId application;
  f.int16(0, version);
  f.flag(0, isDefault);
  f.ref(0, application, OdDbFields::kHardPointer);
  int attachment = attachment_;
  f.int32(71, attachment);
  OdGeVector3d direction = direction_;
  OdGePoint3d location = location_;
  f.vector(10, direction);
  f.point(11, location);
  double width = width_, height = height_, extentsWidth = actualWidth, extentsHeight = actualHeight;
  f.real(40, width);
  f.real(41, height);
  f.real(42, extentsWidth);
  f.real(43, extentsHeight);
  f.int16(71, columns.type);
  if (columns.type == 0) return;
  int64_t heights =
      columns.type == 2 && !columns.autoHeight ? columns.heights.size() : columns.count;
  f.int32(72, heights);
  columns.count = int(heights);
  f.real(44, columns.width);
  f.real(45, columns.gutter);
  f.flag(73, columns.autoHeight);
  f.flag(74, columns.reversed);
  if (columns.type == 2 && !columns.autoHeight)
    f.listItems(46, heights, columns.heights, [&](double& h) { f.real(46, h); });
}
