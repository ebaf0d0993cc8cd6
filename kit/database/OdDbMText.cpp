#include "kit/database/OdDbMText.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/graphics/OdFont.h"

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
    if (!f.reading()) style_ = textStyle();
    f.record(7, style_, OdDbFields::kTextStyles);
  }
  if (f.reading()) {
    if (attachment_ < kTopLeft || attachment_ > kBottomRight) attachment_ = kTopLeft;
    if (!direction_.normalizeSafe()) direction_ = OdGeVector3d::kXAxis;
  }
  f.details();
  if (f.since(OdDb::kR2000)) {
    f.int16(73, spacingStyle_);
    f.real(44, spacingFactor_);
    if (f.dwg()) {
      f.unusedFlag();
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
  OdDbObjectId application;
  f.constant(0, 4);
  f.constant(0, 1, OdDbFields::kBit);
  f.ref(0, application, OdDbFields::kHardPointer);
  int attachment = attachment_;  // once more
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

// --- lines

namespace {

// Contents without their codes; line breaks are "\n".
OdString withoutCodes(const OdString& s) {
  OdString plain;
  for (int i = 0; i < s.size(); ++i) {
    const QChar c = s[i];
    if (c == '{' || c == '}') continue;
    if (c == '^' && i + 1 < s.size()) {
      const QChar control = s[++i];
      plain += control == 'J'   ? QChar('\n')
               : control == 'I' ? QChar(' ')
               : control == 'M' ? QChar()
               : control == ' ' ? QChar('^')
                                : control;
      continue;
    }
    if (c != '\\' || i + 1 == s.size()) {
      plain += c;
      continue;
    }
    const QChar code = s[++i];
    if (code == 'P' || code == 'X' || code == 'N') {
      plain += '\n';
    } else if (code == '~') {
      plain += QChar(0xA0);
    } else if (code == '\\' || code == '{' || code == '}') {
      plain += code;
    } else if (code == 'U' && s.mid(i + 1, 1) == "+") {
      plain += QChar(s.mid(i + 2, 4).toInt(nullptr, 16));
      i += 5;
    } else if (code == 'S') {  // a fraction: its parts stand one above the other
      const int end = s.indexOf(';', i);
      OdString parts = s.mid(i + 1, end < 0 ? -1 : end - i - 1);
      plain += parts.replace('#', '/').replace('^', ' ').trimmed();
      i = end < 0 ? s.size() : end;
    } else if (OdString("ACcFfHQTWp").contains(code)) {  // these have a value up to a semicolon
      const int end = s.indexOf(';', i);
      if (end < 0) break;
      i = end;
    }  // the others switch something on or off
  }
  return plain;
}

double widthFactorOf(const OdDbMText& text) {
  const auto* style = text.textStyle().get<OdDbTextStyleTableRecord>();
  return style ? style->xScale() : 1;
}

double widthOf(const OdString& line, const OdDbMText& text) {
  return OdFont::textExtents(OdFont::withSigns(line), text.textHeight()).max.x *
         widthFactorOf(text);
}

}  // namespace

std::vector<OdString> OdDbMText::lines() const {
  std::vector<OdString> all;
  const auto wide = [&](const OdString& s) { return width_ > 0 && widthOf(s, *this) > width_; };
  for (const OdString& paragraph : withoutCodes(contents_).split('\n')) {
    OdString line;
    for (const OdString& word : paragraph.split(' ')) {
      const OdString longer = line.isEmpty() ? word : line + ' ' + word;
      if (!line.isEmpty() && wide(longer)) {
        all.push_back(line);
        line = word;
      } else {
        line = longer;
      }
    }
    all.push_back(line);
  }
  return all;
}

std::vector<OdDbMText::Place> OdDbMText::layOut() const {
  std::vector<Place> places;
  const double pitch = textHeight_ * spacingFactor_ * 5 / 3;  // from base line to base line
  for (const OdString& line : lines()) {
    const double width = widthOf(line, *this);
    places.push_back(
        {line, -width * ((attachment_ - 1) % 3) / 2, -pitch * double(places.size()), width});
  }
  // So far from the first base line; the block of lines begins a text height above it.
  const double total = textHeight_ + pitch * double(places.size() - 1);
  const double up = (attachment_ - 1) / 3 * total / 2 - textHeight_;
  for (Place& p : places) p.y += up;
  return places;
}

OdResult OdDbMText::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  const OdGeVector3d up = normal_.cross(direction_);
  for (const Place& p : layOut()) {
    if (p.text.isEmpty()) continue;
    e.addPoint(location_ + direction_ * p.x + up * p.y);
    e.addPoint(location_ + direction_ * (p.x + p.width) + up * p.y);
    e.addPoint(location_ + direction_ * p.x + up * (p.y + textHeight_));
    e.addPoint(location_ + direction_ * (p.x + p.width) + up * (p.y + textHeight_));
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbMText::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d along = m * direction_, up = m * normal_.cross(direction_);
  OdGeVector3d normal = along.cross(up);
  if (!normal.normalizeSafe(1e-100)) return eDegenerateGeometry;
  const double height = along.cross(up).length() / along.length();
  location_ = m * location_;
  direction_ = along / along.length();
  normal_ = normal;
  textHeight_ *= height;
  for (double* d : {&width_, &actualWidth, &columns.width, &columns.gutter}) *d *= along.length();
  for (double* d : {&height_, &actualHeight}) *d *= height;
  return eOk;
}

OdResult OdDbMText::explode(std::vector<OdDbEntityPtr>& into) const {
  const OdGeVector3d up = normal_.cross(direction_);
  for (const Place& p : layOut()) {
    if (p.text.trimmed().isEmpty()) continue;
    OdSmartPtr<OdDbText> text = odNew<OdDbText>();
    text->setPropertiesFrom(this);
    text->setTextString(OdString(p.text).replace(QChar::Nbsp, ' '));  // old fonts have none
    text->setNormal(normal_);
    text->setPosition(location_ + direction_ * p.x + up * p.y);
    text->setHeight(textHeight_);
    text->setRotation(rotation());
    text->setTextStyle(style_);
    text->setWidthFactor(widthFactorOf(*this));
    into.push_back(text);
  }
  return eOk;
}

OdString escapeMText(const OdString& text) {
  OdString escaped;
  for (QChar c : text) {
    if (c == '\\' || c == '{' || c == '}') escaped += '\\';
    escaped += c;
    if (c == '^') escaped += ' ';  // else it makes the next letter a control character
  }
  return escaped;
}
