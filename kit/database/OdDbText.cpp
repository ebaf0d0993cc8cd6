/*
 * Reads, writes, measures and moves single lines of text and the attributes built on them.
 * Position and alignment point are kept in the plane given by the normal, and go through the world
 * only at the public interface. One set of field calls serves both reading and writing, so their
 * order must match the file format, and DXF and DWG take separate branches. textFields() is the
 * common part, which fields() and attributeFields() complete in their own ways. Text that isn't
 * left on its base line depends on adjustAlignment() to derive its position from the alignment
 * point.
 */
#include "kit/database/OdDbText.h"

#include <QStringList>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbRecords.h"
#include "kit/graphics/OdTextIterator.h"

ODRX_DEFINE(OdDbText)
ODRX_DEFINE(OdDbAttributeBase)
ODRX_DEFINE(OdDbAttribute)
ODRX_DEFINE(OdDbAttributeDefinition)

// Codes such as "%%u" take no room.
static OdGeExtents2d extentsOfLetters(const OdString& text, double height) {
  // The box is that of upright letters with a width factor of 1; callers apply factor, slant and
  // rotation themselves.
  OdString letters;
  OdTextIterator i(text, false, nullptr, {});
  while (const char32_t c = i.nextChar()) letters += OdString::fromUcs4(&c, 1);
  return OdFont::textExtents(letters, height);
}

void OdDbText::setHeight(double height) {
  if (!(height > 0)) throw OdError(eInvalidInput);
  height_ = height;
}

OdDbObjectId OdDbText::textStyle() const {
  // Null remains possible: for a text without a style that is in no database.
  return style_ || !database() ? style_ : database()->getTextStyleStandardId();
}

void OdDbText::setNormal(const OdGeVector3d& n) {
  // Both points are stored relative to the normal, so they are fetched in world coordinates before
  // it changes and stored again after.
  const OdGePoint3d position = this->position(), alignment = alignmentPoint();
  normal_ = n.normal();
  setPosition(position);
  setAlignmentPoint(alignment);
}

// In DXF the vertical mode is missing here, because plain texts and attributes write it in
// different groups after this; DWG has it in place.
void OdDbText::textFields(OdDbFields& f) {
  f.subclass("AcDbText");
  if (f.dxf()) {
    f.thickness(thickness_);
    f.point(10, position_);
    f.real(40, height_);
    f.text(1, text_);
    f.angle(50, rotation_, 0);
    f.real(41, widthFactor_, 1);
    f.angle(51, oblique_, 0);
    f.record(7, style_, OdDbFields::kTextStyles, "Standard");
    // A height that is missing or not above 0 is replaced by the fixed size of the style, or else
    // by the drawing's TEXTSIZE. The style must have been read by then.
    if (f.reading() && !(height_ > 0)) {
      const auto* style = style_.get<OdDbTextStyleTableRecord>();
      const bool isFixed = style && style->textSize() > 0;
      height_ = isFixed ? style->textSize() : f.database()->header().TEXTSIZE;
    }
    f.int16(71, generation_, 0);
    f.int16(72, horizontal_, 0);
    if (f.reading()) alignment_ = position_;  // some programs write one point for all texts
    if (f.reading() || !isDefaultAlignment()) f.point(11, alignment_);
    f.normal(normal_);
    return;
  }
  // DWG keeps flat points and one elevation for both. The elevation is a reference into position_,
  // so reading fills it directly.
  OdGePoint2d position = position_.convert2d(), alignment = alignment_.convert2d();
  double& elevation = position_.z;
  if (f.since(OdDb::kR2000)) {
    // Each bit says that a value is left out because it is the usual one.
    int usual = 0;
    if (!f.reading())
      usual = (elevation == 0) | (alignment == OdGePoint2d()) << 1 | (oblique_ == 0) << 2 |
              (rotation_ == 0) << 3 | (widthFactor_ == 1) << 4 | (generation_ == 0) << 5 |
              (horizontal_ == 0) << 6 | (vertical_ == 0) << 7;
    f.byte(0, usual);
    if (!(usual & 1)) f.rawReal(30, elevation);
    f.rawPoint2d(10, position);
    // The alignment is stored relative to the position, which therefore has to be read first.
    if (!(usual & 2)) {
      f.realDefault(11, alignment.x, position.x);
      f.realDefault(21, alignment.y, position.y);
    }
    f.normal(normal_);
    f.thickness(thickness_);
    if (!(usual & 4)) f.rawReal(51, oblique_);
    if (!(usual & 8)) f.rawReal(50, rotation_);
    f.rawReal(40, height_);
    if (!(usual & 16)) f.rawReal(41, widthFactor_);
    f.text(1, text_);
    if (!(usual & 32)) f.int16(71, generation_);
    if (!(usual & 64)) f.int16(72, horizontal_);
    if (!(usual & 128)) f.int16(73, vertical_);
  } else {
    f.real(30, elevation);
    f.rawPoint2d(10, position);
    f.rawPoint2d(11, alignment);
    f.vector(210, normal_);
    f.real(39, thickness_);
    f.real(51, oblique_);
    f.real(50, rotation_);
    f.real(40, height_);
    f.real(41, widthFactor_);
    f.text(1, text_);
    f.int16(71, generation_);
    f.int16(72, horizontal_);
    f.int16(73, vertical_);
  }
  // DWG refers to the style by its record and has no default name as DXF does, so a missing style
  // is filled in, and stays set in the object after saving.
  if (!f.reading()) style_ = textStyle();
  f.record(7, style_, OdDbFields::kTextStyles);
  if (f.reading()) {
    position_ = OdGePoint3d(position, elevation);
    alignment_ = OdGePoint3d(alignment, elevation);
  }
}

void OdDbText::corners(OdGePoint3d (&points)[4]) const {
  const OdGeExtents2d box = extentsOfLetters(text_, height_);
  const double lean = std::tan(oblique_), c = std::cos(rotation_), s = std::sin(rotation_);
  const OdGePoint2d at[] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
  for (int i = 0; i < 4; ++i) {
    // Width factor and slant come first, then mirroring, then rotation. With a factor of 0.5 and a
    // slant of 45 degrees, the corner (4, 2) lies 4 * 0.5 + 2 * 1 = 4 along the base line.
    const double along = (at[i].x * widthFactor_ + at[i].y * lean) * (isMirroredInX() ? -1 : 1);
    const double up = isMirroredInY() ? -at[i].y : at[i].y;
    points[i] = position_ + OdGeVector3d(c * along - s * up, s * along + c * up, 0);
  }
}

OdResult OdDbText::getGeomExtents(OdGeExtents3d& e) const {
  // Blank text has no extents, and e is left as it was.
  if (text_.trimmed().isEmpty()) return eInvalidExtents;
  OdGePoint3d points[4];
  corners(points);
  e = {};
  for (const OdGePoint3d& p : points) e.addPoint(odPlaneToWorld(normal_, p));
  return eOk;
}

void OdDbText::adjustAlignment() {
  if (isDefaultAlignment()) return;
  const OdGeExtents2d box = extentsOfLetters(text_, height_);
  if (horizontal_ == OdDb::kTextAlign || horizontal_ == OdDb::kTextFit) {
    // Between two points: the text's width follows from them.
    const OdGeVector2d line = alignment_.convert2d() - position_.convert2d();
    const double width = box.max.x * widthFactor_;
    // Without a distance or a width there is nothing to scale by, and the division below would
    // fail.
    if (line.isZeroLength() || !(width > 0)) return;
    rotation_ = line.angle();
    // If the text is 4 wide and the points are 6 apart, fit turns a width factor of 1 into 1.5,
    // while align makes a height of 0.2 into 0.3 and keeps the proportions. The position is the
    // first of the two points and stays.
    if (horizontal_ == OdDb::kTextFit)
      widthFactor_ *= line.length() / width;
    else
      height_ *= line.length() / width;
    return;
  }
  const double share = horizontal_ == OdDb::kTextRight                                     ? 1
                       : horizontal_ == OdDb::kTextCenter || horizontal_ == OdDb::kTextMid ? 0.5
                                                                                           : 0;
  // The middle mode takes half the height whatever the vertical mode says. The bottom is the
  // lowest edge of the letters, which is below the base line if some reach down.
  double up = horizontal_ == OdDb::kTextMid || vertical_ == OdDb::kTextVertMid ? height_ / 2
              : vertical_ == OdDb::kTextTop                                    ? height_
              : vertical_ == OdDb::kTextBottom                                 ? box.min.y
                                                                               : 0;
  double along = box.max.x * widthFactor_ * share;
  if (isMirroredInX()) along = -along;
  if (isMirroredInY()) up = -up;
  const double c = std::cos(rotation_), s = std::sin(rotation_);
  // Steps back from the alignment point along the turned text: right-aligned, 4 wide and unrotated
  // at (10, 0), it starts at (6, 0); turned by 90 degrees, at (10, -4).
  position_ = alignment_ - OdGeVector3d(c * along - s * up, s * along + c * up, 0);
}

OdResult OdDbText::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  // Fails before any member is changed.
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  position_ = plane.toOwn * position_;
  alignment_ = plane.toOwn * alignment_;
  // The height grows as what stands upright on the base line does.
  const OdGeVector3d along =
      plane.toOwn * OdGeVector3d(std::cos(rotation_), std::sin(rotation_), 0);
  const OdGeVector3d up = plane.toOwn * OdGeVector3d(-std::sin(rotation_), std::cos(rotation_), 0);
  // The cross product over the base gives the height perpendicular to the base line. Scaling by 2
  // along and 3 upwards gives 6 / 2 = 3, and the width factor is multiplied by 2 / 3, so the text
  // grows by 2 in length. Both vectors need the old rotation, so this precedes its change.
  const double height = along.cross(up).length() / along.length();
  rotation_ = plane.turned(rotation_);
  height_ *= height;
  widthFactor_ *= along.length() / height;
  thickness_ *= plane.thickness;
  normal_ = plane.normal;
  return eOk;
}

void OdDbText::fields(OdDbFields& f) {
  textFields(f);
  if (!f.dxf()) return;
  f.subclass("AcDbText");  // a second section of the same name
  f.int16(73, vertical_, 0);
}

// The text of an attribute of several lines is no more than the first of them in files: the whole
// of it stands in the multi-line text within.
static OdString inOneLine(OdDbMText text) {
  // The text is a copy, so the caller's keeps its width. With width 0 nothing is wrapped, and only
  // the breaks in the text itself part the lines: "Door" above "Oak" becomes "Door Oak".
  text.setWidth(0);
  QStringList lines;
  for (const OdString& line : text.lines()) lines << line;
  return lines.join(' ');
}

// The prompt also tells the kinds apart: it is null for attributes and set for definitions.
void OdDbAttributeBase::attributeFields(OdDbFields& f, const char* marker, OdString* prompt) {
  textFields(f);
  f.details();
  f.subclass(marker);
  if (f.dxf()) {
    if (f.since(OdDb::kR2010)) f.constant(280, 0, OdDbFields::kByte);
    if (prompt) f.text(3, *prompt);
    f.text(2, tag_);
    f.int16(70, flags_);
    f.int16(73, fieldLength_, 0);
    // In attributes 73 is the field length, so the vertical mode is in 74 and not in 73 as for
    // plain texts.
    f.int16(74, vertical_, 0);
    if (f.since(OdDb::kR2007)) f.byte(280, locked_);
    if (f.reading() && f.since(OdDb::kR2018)) {
      OdDbMText within;
      f.embedded(within);
      if (!within.contents().isEmpty()) setTextString(inOneLine(within));
    }
    return;
  }
  if (f.since(OdDb::kR2010)) f.constant(280, 0, OdDbFields::kByte);
  if (f.since(OdDb::kR2018)) {
    // 1 is a single line, 2 an attribute of several lines, 4 such a definition. When reading, the
    // file's value replaces this, and above 1 the multi-line text must be created before it can be
    // filled.
    int type = !lines_ ? 1 : prompt ? 4 : 2;
    f.byte(0, type);
    if (type > 1) {
      if (f.reading()) lines_ = odNew<OdDbMText>();
      f.embedded(*lines_);
      if (f.reading() && !lines_->contents().isEmpty()) setTextString(inOneLine(*lines_));
      // Written as 0, so nothing follows. When reading, a larger size brings bytes, a reference
      // and another number, which are consumed and dropped to reach the tag at the right place.
      int annotationSize = 0;
      f.int16(0, annotationSize);
      OdBinaryData annotation;
      if (annotationSize > 0) {
        f.fixedBytes(annotationSize, annotation);
        OdDbObjectId application;
        f.ref(0, application, OdDbFields::kHardPointer);
        f.int16(0, annotationSize);
      }
    }
  }
  f.text(2, tag_);
  f.int16(73, fieldLength_);
  f.byte(70, flags_);
  if (f.since(OdDb::kR2007)) f.flag(280, locked_);
  if (!prompt) return;
  if (f.since(OdDb::kR2010)) f.constant(280, 0, OdDbFields::kByte);
  f.text(3, *prompt);
}
