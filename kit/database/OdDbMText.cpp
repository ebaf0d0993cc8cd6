/*
 * Reads and writes formatted text, and turns its coded contents into placed pieces of uniform
 * look. The contents pass three stages: paragraphs() resolves the codes into runs, brokenLines()
 * wraps those at the text's width, and layOut() gives them positions relative to the location.
 * Extents and explode() build on the last stage, lines() on the second. No stage keeps its result,
 * so a change of height, width or contents shows at the next call, at the price of running the
 * chain again.
 */
#include "kit/database/OdDbMText.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/graphics/OdFont.h"

ODRX_DEFINE(OdDbMText)

void OdDbMText::setTextHeight(double height) {
  // Put as a negation so that NaN is refused too, which a test for height <= 0 would let through.
  if (!(height > 0)) throw OdError(eInvalidInput);
  textHeight_ = height;
}

void OdDbMText::setLineSpacingFactor(double factor) {
  if (!(factor >= 0.25 && factor <= 4)) throw OdError(eInvalidInput);
  spacingFactor_ = factor;
}

OdDb::TextVertMode OdDbMText::verticalMode() const {
  // Attachments count row by row, three to a row, so comparing with the last of a row tells top,
  // middle and bottom apart.
  return attachment_ <= kTopRight      ? OdDb::kTextTop
         : attachment_ <= kMiddleRight ? OdDb::kTextVertMid
                                       : OdDb::kTextBottom;
}

OdDbObjectId OdDbMText::textStyle() const {
  // Without a style of its own the text takes the drawing's standard one; outside a drawing the
  // result stays null.
  return style_ || !database() ? style_ : database()->getTextStyleStandardId();
}

// Measured from the normal's perpendicular vector, the same zero from which setRotation() turns.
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
      // The normal has to be read before this, as setRotation() turns about it.
      f.angle(50, angle);
      setRotation(angle);
    }
    f.vector(11, direction_);
    f.real(42, actualWidth, 0);
    f.real(43, actualHeight, 0);
  } else {
    // DWG stores values by position and not by group code, so the order of these calls is the
    // format itself.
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
    // A null style is replaced in the object itself, so that the file refers to the standard one.
    if (!f.reading()) style_ = textStyle();
    f.record(7, style_, OdDbFields::kTextStyles);
  }
  if (f.reading()) {
    // layOut() computes row and column from the attachment, so a value out of range must not get
    // that far.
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
    // With flags of 16, a 2018 file holds the three values below, since 16 & 17 is not zero; an
    // older one does not, since 16 & 1 is.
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
  // From here to the extents, copies are written from the members, but what is read into them is
  // dropped: the values read earlier stand.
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
  // When reading, the count from the file replaces this start value. When writing, type 2 without
  // automatic height counts its list of heights, and other columns use their count.
  int64_t heights =
      columns.type == 2 && !columns.autoHeight ? columns.heights.size() : columns.count;
  f.int32(72, heights);
  columns.count = int(heights);
  f.real(44, columns.width);
  f.real(45, columns.gutter);
  f.flag(73, columns.autoHeight);
  f.flag(74, columns.reversed);
  // Tested afresh, because type and autoHeight may have just been read.
  if (columns.type == 2 && !columns.autoHeight)
    f.listItems(46, heights, columns.heights, [&](double& h) { f.real(46, h); });
}

// --- lines

// A number, or one with an "x" for so many times the value before.
static double changed(double before, OdString value) {
  const bool isFactor = value.endsWith('x', Qt::CaseInsensitive);
  if (isFactor) value.chop(1);
  const double number = value.toDouble();
  return number > 0 ? number * (isFactor ? before : 1) : before;
}

// A stretch of letters that share one look. Height and column have no default, so whoever makes a
// run must set them, as paragraphs() does.
struct OdDbMText::Run {
  OdString text;
  double height, widthFactor = 1, oblique = 0;
  OdCmColor color;
  bool underlined = false, overlined = false;
  int column;           // of its paragraph: 0 left, 1 centred, 2 right
  double x = 0, y = 0;  // of its start, from the location

  // As a part of the last run where that looks the same.
  void addTo(Runs& line) const {
    // Column and position are not compared: a joined run keeps those of its first part.
    const auto isSame = [this](const Run& r) {
      return r.height == height && r.widthFactor == widthFactor && r.oblique == oblique &&
             r.color == color && r.underlined == underlined && r.overlined == overlined;
    };
    if (!line.empty() && isSame(line.back()))
      line.back().text += text;
    else
      line.push_back(*this);
  }
  double width() const {
    return OdFont::textExtents(OdFont::withSigns(text), height).max.x * widthFactor;
  }
  static double widthOf(const Runs& line) {
    double width = 0;
    for (const Run& run : line) width += run.width();
    return width;
  }
  void follow(QChar code, const OdString& value);
};

// What a code says of the look of the letters behind it. Typefaces and tabs are passed over.
void OdDbMText::Run::follow(QChar code, const OdString& value) {
  switch (code.toLatin1()) {
    case 'H':
      height = changed(height, value);
      break;
    case 'W':
      widthFactor = changed(widthFactor, value);
      break;
    case 'Q':
      oblique = value.toDouble() * kPi / 180;
      break;
    case 'C':
      color = OdCmColor::index(value.toInt());
      break;
    case 'c':
      color = OdCmColor::bgr(uint32_t(value.toInt()));
      break;
    case 'L':
    case 'l':
      underlined = code == 'L';
      break;
    case 'O':
    case 'o':
      overlined = code == 'O';
      break;
    case 'p':
      // The letter behind the q decides: "i0,qc" gives 1, and an unknown letter gives 0. Without a
      // q the column stays.
      if (const int at = value.indexOf('q'); at >= 0)
        column = std::max(0, OdString("lcr").indexOf(value.mid(at + 1, 1)));
      break;
  }
}

// The contents without their codes, which say where a run begins.
std::vector<OdDbMText::Runs> OdDbMText::paragraphs() const {
  const OdString& s = contents_;
  Run look;    // of the letters that follow
  Runs outer;  // what a closing brace brings back
  look.height = textHeight_;
  look.color = color();
  look.column = (attachment_ - 1) % 3;
  if (const auto* style = textStyle().get<OdDbTextStyleTableRecord>()) {
    look.widthFactor = style->xScale();
    look.oblique = style->obliquingAngle();
  }
  std::vector<Runs> all(1);
  const auto add = [&](const OdString& text) {
    look.text = text;
    look.addTo(all.back());
  };
  const auto endParagraph = [&] {
    if (all.back().empty()) add({});  // a blank line is as high as its letters would be
    all.emplace_back();
  };
  for (int i = 0; i < s.size(); ++i) {
    const QChar c = s[i];
    if (c == '\n') {
      endParagraph();
      continue;
    }
    if (c == '{') {
      outer.push_back(look);
      continue;
    }
    if (c == '}') {
      // A closing brace without an opening one is skipped and changes nothing.
      if (!outer.empty()) look = outer.back(), outer.pop_back();
      continue;
    }
    if (c == '^' && i + 1 < s.size()) {
      const QChar control = s[++i];
      if (control == 'J')
        endParagraph();
      else if (control != 'M')
        add(control == 'I' ? QChar(' ') : control == ' ' ? QChar('^') : control);
      continue;
    }
    if (c != '\\' || i + 1 == s.size()) {
      add(c);
      continue;
    }
    const QChar code = s[++i];
    // Leaves i on the semicolon, which the loop then steps over. Without one, the rest of the
    // contents is the value and the loop ends.
    const auto value = [&] {  // up to a semicolon
      const int start = i + 1, end = s.indexOf(';', i);
      i = end < 0 ? s.size() : end;
      return s.mid(start, i - start);
    };
    switch (code.toLatin1()) {
      case 'P':
      case 'X':
      case 'N':
        endParagraph();
        break;
      case '~':
        // Differs from a plain blank, so brokenLines() does not break the line here.
        add(QChar(QChar::Nbsp));
        break;
      case '\\':
      case '{':
      case '}':
        add(code);
        break;
      case 'U':
        if (s.mid(i + 1, 1) != "+") break;
        add(QChar(s.mid(i + 2, 4).toInt(nullptr, 16)));
        // Moves from the U over the plus sign to the last of four hex digits.
        i += 5;
        break;
      case 'S':  // a fraction: its parts stand one above the other
        add(value().replace('#', '/').replace('^', ' ').trimmed());
        break;
      default: {
        // Codes such as \L have no value; looking for a semicolon there would swallow the letters
        // behind them.
        const bool hasValue = OdString("HWQCcpAFfT").contains(code);
        look.follow(code, hasValue ? value() : OdString());
      }
    }
  }
  if (all.back().empty()) add({});
  return all;
}

std::vector<OdDbMText::Runs> OdDbMText::brokenLines() const {
  std::vector<Runs> lines;
  for (const Runs& paragraph : paragraphs()) {
    lines.emplace_back();
    double width = 0;  // of the line
    Runs word;         // with the blank before it
    const auto endWord = [&] {
      // With a width of 10, a line of 7 and a word of 4 make 11, so the word moves down. The first
      // word of a line stays even if it is too wide, which avoids an empty line before it.
      if (width_ > 0 && width > 0 && width + Run::widthOf(word) > width_) {
        lines.emplace_back();
        width = 0;
        // The blank at the break goes. If that empties the first piece, it is removed too, unless
        // it is the sole one, so that the line keeps a run.
        word.front().text.remove(0, 1);
        if (word.size() > 1 && word.front().text.isEmpty()) word.erase(word.begin());
      }
      width += Run::widthOf(word);
      for (const Run& piece : word) piece.addTo(lines.back());
      word.clear();
    };
    for (const Run& run : paragraph) {
      int at = 0;
      // Passes once even for empty text, so the run of a blank line survives.
      do {
        // Searching from at + 1 leaves the blank with the word behind it: "a bc d" gives "a", "
        // bc" and " d". A piece without a leading blank continues the word before it, so a change
        // of look is no place to break.
        const int blank = run.text.indexOf(' ', at + 1), end = blank < 0 ? run.text.size() : blank;
        const OdString text = run.text.mid(at, end - at);
        if (text.startsWith(' ')) endWord();
        word.push_back(run);
        word.back().text = text;
        at = end;
      } while (at < run.text.size());
    }
    endWord();
  }
  return lines;
}

std::vector<OdString> OdDbMText::lines() const {
  std::vector<OdString> all;
  for (const Runs& line : brokenLines()) {
    all.emplace_back();
    for (const Run& run : line) all.back() += run.text;
  }
  return all;
}

OdDbMText::Runs OdDbMText::layOut() const {
  constexpr double kPitch = 5 / 3.0;  // from base line to base line, in heights of a letter
  const std::vector<Runs> lines = brokenLines();
  double room = width_;
  // Without a width, the widest line sets the room in which the others are aligned.
  if (!(room > 0))
    for (const Runs& line : lines) room = std::max(room, Run::widthOf(line));
  const int column = (attachment_ - 1) % 3, row = (attachment_ - 1) / 3;
  Runs placed;
  double y = 0;
  for (const Runs& line : lines) {
    if (line.empty()) continue;
    double height = 0;
    for (const Run& run : line) height = std::max(height, run.height);
    const double pitch = spacingStyle_ == OdDb::kExactly ? textHeight_ : height;
    // The first base line lies one letter height below the top. Later ones follow by the pitch,
    // taken from the text's height for exact spacing, else from the line's tallest run.
    y -= &line == &lines.front() ? height : pitch * spacingFactor_ * kPitch;
    // In a room of 10, a centred line of 4 starts at 3 if the text hangs from its left, and at -2
    // if from its centre.
    double x = (line.front().column * (room - Run::widthOf(line)) - column * room) / 2;
    for (const Run& run : line) {
      placed.push_back(run);
      placed.back().x = x;
      placed.back().y = y;
      // Runs sharing a line are placed by their left ends, so explode() must not align them by
      // middle or end.
      if (line.size() > 1) placed.back().column = 0;
      x += run.width();
    }
  }
  // y is now the last base line, below zero. The middle row moves up by half of it, and the bottom
  // row by the whole, which puts the last base line at the location.
  for (Run& run : placed) run.y -= row * y / 2;
  return placed;
}

OdResult OdDbMText::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  const OdGeVector3d up = normal_.cross(direction_);
  for (const Run& run : layOut()) {
    if (run.text.isEmpty()) continue;
    // The corners are taken in the text's own directions, since a rotated text does not lie along
    // the axes.
    for (double x : {run.x, run.x + run.width()})
      for (double y : {run.y, run.y + run.height}) e.addPoint(location_ + direction_ * x + up * y);
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbMText::transformBy(const OdGeMatrix3d& m) {
  const OdGeVector3d along = m * direction_, up = m * normal_.cross(direction_);
  OdGeVector3d normal = along.cross(up);
  // Nothing has been changed up to here, so a matrix that flattens the text leaves it as it was.
  if (!normal.normalizeSafe(1e-100)) return eDegenerateGeometry;
  // The part of the transformed up vector square to the base line: scaling by 2 along and 3
  // upwards gives 6 / 2 = 3. Skewing therefore doesn't count as height.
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
  for (const Run& run : layOut()) {
    if (run.text.trimmed().isEmpty()) continue;
    OdSmartPtr<OdDbText> text = odNew<OdDbText>();
    text->setPropertiesFrom(this);
    text->setColor(run.color);
    // Single-line text has no flags for these lines but switches them on by codes at its start.
    const OdString lines = OdString(run.underlined ? "%%u" : "") + (run.overlined ? "%%o" : "");
    text->setTextString(lines +
                        OdString(run.text).replace(QChar::Nbsp, ' '));  // old fonts have none
    text->setNormal(normal_);
    const OdGePoint3d start = location_ + direction_ * run.x + up * run.y;
    text->setPosition(start);
    // Whatever the font, the middle or the end of a line stays in its place.
    if (run.column) {
      text->setHorizontalMode(OdDb::TextHorzMode(run.column));
      // For a run 4 wide, this is 2 from the start when centred, and 4 when right-aligned.
      text->setAlignmentPoint(start + direction_ * (run.width() * run.column / 2));
    }
    text->setHeight(run.height);
    text->setRotation(rotation());
    text->setTextStyle(style_);
    text->setWidthFactor(run.widthFactor);
    text->setOblique(run.oblique);
    into.push_back(text);
  }
  return eOk;
}

// Makes plain text safe to put into contents, so that paragraphs() gives back the same letters: a
// brace gets a backslash, and "a^b" becomes "a^ b". Line feeds pass unchanged and still end a
// paragraph.
OdString escapeMText(const OdString& text) {
  OdString escaped;
  for (QChar c : text) {
    if (c == '\\' || c == '{' || c == '}') escaped += '\\';
    escaped += c;
    if (c == '^') escaped += ' ';  // else it makes the next letter a control character
  }
  return escaped;
}
