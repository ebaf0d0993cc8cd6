/*
 * Stores, decodes and measures the letters of a text element. Reading keeps the letters as bytes,
 * getText decodes them when they are first asked for, and writing encodes them so that decoding
 * gives the same letters again, except where a text is too long for its 16-bit size. Font and code
 * page decide both ways, so they go through the database's font table. Measures come from the
 * fonts where there is a database, and otherwise from the multipliers and the stored width.
 */
#include "dgn/source/text/OdDgText.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "kit/graphics/OdBigFont.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

ODDG_DEFINE_2D_AND_3D(OdDgText)

OdDgText::OdDgText() {
  fontEntryId_ = 127;
  lengthMultiplier_ = heightMultiplier_ = 25400000;
}

// Mirrored text stands where it stood, with its letters upright.
void OdDgText::layFlat() {
  OdDgTextBase::layFlat();
  const OdGeMatrix3d axes = getAxes();
  OdGeVector3d x(axes(0, 0), axes(1, 0), 0);
  // A z axis that points down means the letters hang below the origin in plan. With x along (1, 0,
  // 0) and a height of 10 the origin moves by (0, -10, 0), and upright letters then fill the same
  // place.
  if (axes.axis(2).z < -kGeTol && x.normalizeSafe())
    origin_ += x.cross(OdGeVector3d::kZAxis) * getHeightMultiplier();
}

// The same calls read and write, so their order is the layout of the element.
void OdDgText::fields(OdDgFiler& f) {
  std::vector<uint8_t> text;
  if (!f.reading()) text = encodeText();
  // When writing, the count is cut to what its 16 bits hold. When reading, both values are zero
  // here and are replaced below.
  uint64_t size = text.size(), count = std::min<size_t>(fields_.size(), 0xFFFF);
  f.u32(fontEntryId_);
  f.u16(justification_);
  f.u16(size);
  f.real(lengthMultiplier_);
  f.real(heightMultiplier_);
  f.real(textWidth_);
  f.real(textHeight_);
  orientation_.fields(f, is3dForm());
  point(f, origin_);
  f.u16(count);
  f.bytes(text, size);
  if (f.reading()) {
    text_.clear();
    // Decoding is left to getText. The old letters are cleared, as they belong to what the element
    // held before.
    unread_ = std::move(text);
    // A field takes three bytes. A count that needs more than is left is taken as none, before the
    // list is sized by it.
    if (count * 3 > f.left()) count = 0;
    fields_.resize(count);
  }
  for (size_t i = 0; i < count; ++i) {
    f.u8(fields_[i].start);
    f.u8(fields_[i].length);
    f.u8(fields_[i].justification);
  }
}

// Some files tell the length of a text by its range alone. Other fonts can be measured.
void OdDgText::onLoaded() {
  if (textWidth_ || fontEntryId_ >= OdDgFontTable::kFirstOtherFont) return;
  OdGeExtents3d range = header_.display.range();
  // The range of the header is in the model's storage units, the origin in working units, so the
  // range is scaled before the two are compared.
  if (const OdDgModelPtr model = odDgModelOf(*this))
    range.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(model->convertUORsToWorkingUnits(1))));
  // An unlikely range gives zero, and the width then stays unknown.
  textWidth_ = lengthIn(range, uint64_t(getText().size()));
}

// The letters go along as they are: the copy may come into a design with other fonts.
void OdDgText::copyFrom(const OdRxObject* source) {
  OdDgTextBase::copyFrom(source);
  // The source decodes with its own fonts and code page. Setting the result also drops any
  // undecoded bytes here, which this element might read differently.
  setText(static_cast<const OdDgText*>(source)->getText());
}

void OdDgText::setColorIndex(uint32_t index) {
  const bool hasStyle = getTextStyleId() && getTextStyleId() != UINT32_MAX;
  // With a text style, or with a colour that already departs from it, the new colour is also
  // recorded as an override, so that the style and the element agree on it.
  if (hasStyle || getColorFlag()) {
    change({OdDgTextStyleOverrideFlags::kColor}).color = index;
    setColorFlag(true);
  }
  OdDgTextBase::setColorIndex(index);
}

// --- the letters

const OdString& OdDgText::getText() const {
  // Bytes that are left mean that decoding is still to be done. It happens once, and even in a
  // const text, so the first call changes the members.
  if (!unread_.empty()) {
    text_ = decodeTextBytes(unread_);
    unread_.clear();
  }
  return text_;
}

void OdDgText::setText(const OdString& text) {
  prepareWrite();
  text_ = text;
  // If the bytes stayed, the next getText would put the old letters back over the new ones.
  unread_.clear();
}

bool OdDgText::showsAnything() const {
  const OdString& text = getText();
  // Blanks alone count as visible when a line runs along them or when there are fields to fill in.
  return !text.trimmed().isEmpty() ||
         (!text.isEmpty() && (isUnderlined() || isOverlined() || getEnterDataFieldCount()));
}

// Its own, else that which its font's name tells. Where its own is Unicode, each letter up to 0xFF
// is a byte.
OdCodePageId OdDgText::resolveCodePage() const {
  // A code page that isn't recognised comes back as zero and is passed over like a missing one;
  // then the font is asked, and Western is the last resort.
  if (const OdCodePageId own = getCodePageFlag() ? odCodePageFromWindows(int(getCodePage())) : 0)
    return own == kCodePageUtf16 ? kCodePage1252 : own;
  const auto font = database() && fontEntryId_
                        ? database()->getFontTable()->getFontByNumber(fontEntryId_)
                        : nullptr;
  const OdCodePageId ofFont = font ? odBigFontCodePage(font->getName()) : kCodePageUndefined;
  return ofFont ? ofFont : kCodePage1252;
}

// The big font that goes with a shape font, where its file is at hand.
std::shared_ptr<const OdBigFont> OdDgText::bigFont() const {
  const auto font =
      database() ? database()->getFontTable()->getFontByNumber(fontEntryId_) : nullptr;
  if (!font || font->getType() != font->kShape) return nullptr;
  return database()->getHostAppServices().getBigFont(getGiTextStyle().bigFontFileName, *database());
}

// Behind FF FE 01 00 stands 8-bit text in the element's code page, behind FF FE UTF-16, and behind
// FF FD either that or the codes of a big font. Text without a mark is always Western.
OdString OdDgText::decodeTextBytes(const std::vector<uint8_t>& bytes) const {
  if (bytes.empty()) return {};
  const auto narrow = [&bytes](size_t from, OdCodePageId codePage) {
    if (from == bytes.size()) return OdString();
    const char* text = reinterpret_cast<const char*>(bytes.data()) + from;
    // The text ends at the first zero byte or at the end of the bytes, so no terminator is needed.
    return odDecode(text, qsizetype(strnlen(text, bytes.size() - from)), codePage);
  };
  const bool marked =
      bytes.size() > 1 && bytes[0] == 0xFF && (bytes[1] == 0xFE || bytes[1] == 0xFD);
  if (!marked) return narrow(0, kCodePage1252);
  if (bytes.size() > 3 && bytes[1] == 0xFE && bytes[2] == 1 && bytes[3] == 0)
    return narrow(4, resolveCodePage());
  // Without a big font the units behind FF FD are taken as UTF-16 too.
  const auto codes = bytes[1] == 0xFD ? bigFont() : nullptr;
  OdString text;
  // The low byte comes first: FF FE 41 00 42 00 gives AB. A zero unit ends the text, and a single
  // byte left over is ignored.
  for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
    const auto unit = ushort(bytes[i] | bytes[i + 1] << 8);
    if (!unit) break;
    text += codes ? codes->letterOf(unit) : QChar(unit);
  }
  return text;
}

std::vector<uint8_t> OdDgText::encodeText() const {
  constexpr uint32_t kFirstTypeface = 1024;
  const bool typeface = fontEntryId_ >= kFirstTypeface;
  const OdString& text = getText();
  // The mark FF FD is for fonts without a big font. Where there is one, its codes would be looked
  // up behind that mark, so UTF-16 goes behind FF FE.
  std::vector<uint8_t> narrow, wide{0xFF, uint8_t(typeface || bigFont() ? 0xFE : 0xFD)};
  if (typeface) {
    narrow = {0xFF, 0xFE, 1, 0};
    // Only the low byte is kept here. U+0416 becomes 0x16, which doesn't decode to the same
    // letter, and the comparison below then turns to the wide form.
    for (QChar c : text) narrow.push_back(uint8_t(c.unicode()));
  } else {
    const QByteArray western = odEncode(text, kCodePage1252);
    narrow.assign(western.begin(), western.end());
  }
  const size_t mark = typeface ? 4 : 0;
  // The narrow form is used only if each letter took one byte, the size fits into 16 bits and
  // decoding returns the same text. The last test also catches Western letters that happen to
  // begin like a mark.
  if (narrow.size() == size_t(text.size()) + mark && narrow.size() < 0x10000 &&
      decodeTextBytes(narrow) == text)
    return narrow;

  // The mark takes two bytes and each unit two more, so (65535 - 2) / 2 = 32766 units fit. A
  // longer text is cut there, and one unit earlier if a surrogate pair would be split.
  int length = std::min(text.size(), (0xFFFF - 2) / 2);
  if (length < text.size() && text[length - 1].isHighSurrogate()) --length;
  for (int i = 0; i < length; ++i) {
    wide.push_back(uint8_t(text[i].unicode()));
    wide.push_back(uint8_t(text[i].unicode() >> 8));
  }
  // A text may look like the other mark.
  if (wide.size() > 3 && wide[2] == 1 && wide[3] == 0) wide[1] = 0xFD;
  return wide;
}

// --- fields to fill in

OdDgText::EnterDataField OdDgText::getEnterDataField(int index) const {
  // An index outside the list gives an empty field here, and changes no field in the two setters
  // below.
  return index >= 0 && index < getEnterDataFieldCount() ? fields_[size_t(index)] : EnterDataField();
}

void OdDgText::addEnterDataField(const EnterDataField& field) {
  prepareWrite();
  // The list may grow beyond 0xFFFF fields, but only that many are written.
  fields_.push_back(field);
}

void OdDgText::setEnterDataField(int index, const EnterDataField& field) {
  prepareWrite();
  if (index >= 0 && index < getEnterDataFieldCount()) fields_[size_t(index)] = field;
}

void OdDgText::removeEnterDataField(int index) {
  prepareWrite();
  if (index >= 0 && index < getEnterDataFieldCount()) fields_.erase(fields_.begin() + index);
}

// --- measures

OdString OdDgText::substituteFor(const OdString& letters) const {
  return database() ? database()->getFontTable()->lettersInOtherFonts(fontEntryId_, letters)
                    : letters;
}

// A single letter is as wide as it is. Blanks at the end count, and are as wide as the letters: in
// other fonts they are much narrower.
double OdDgText::getSubstituteStretch() const {
  const OdString& text = getText();
  int letters = text.size();
  while (letters > 0 && text[letters - 1] == ' ') --letters;
  const bool isLine = letters > 1 && !getVerticalFlag() && !isScript() && textWidth_ > 0;
  // A font that the table knows needs no stretching. This is for letters shown in a substitute.
  if (!isLine || !database() || database()->getFontTable()->getFontByNumber(fontEntryId_)) return 1;
  const OdString shown = substituteFor(text.left(letters));
  const double width = OdFont::textExtents(shown, getGiTextStyle()).ink.max.x;
  // The stored width includes the blanks at the end, so the letters get their share of it: 4
  // letters out of 6 in a width of 12 should take 8, and a substitute 10 wide is stretched by 0.8.
  // A measured width of zero gives infinity, which the limits below turn into 1.
  const double stretch = textWidth_ * letters / text.size() / width;
  constexpr double kMost = 10;  // more, and less than a tenth, can't be meant
  return stretch >= 1 / kMost && stretch <= kMost ? stretch : 1;
}

double OdDgText::lengthIn(const OdGeExtents3d& range, uint64_t letters) const {
  // The text starts at its origin, so the middle of its range is half its length away, however it
  // is turned. A middle 4 along the text means a length of 8.
  const OdGeVector3d toMiddle = range.min + (range.max - range.min) / 2 - origin_;
  const double length = std::fabs(2 * toMiddle.dot(getAxes().axis(0)));
  // A length counts as likely up to four multipliers a letter, with the middle no more than two
  // heights off the baseline.
  const bool isLikely =
      length <= 4 * std::fabs(getLengthMultiplier()) * double(letters) &&
      std::fabs(toMiddle.dot(getAxes().axis(1))) <= 2 * std::fabs(getHeightMultiplier());
  return isLikely ? length : 0;
}

void OdDgText::scaleLengths(double along, double across) {
  OdDgTextBase::scaleLengths(along, across);
  textWidth_ *= along;
  textHeight_ *= across;
}

bool OdDgText::hasSize() const {
  return std::fabs(lengthMultiplier_) > kGeTol && std::fabs(heightMultiplier_) > kGeTol;
}

OdGiTextStyle OdDgText::styleOfLetters(bool vertical) const {
  OdGiTextStyle style = getGiTextStyle(vertical);
  style.textSize *= getScriptSize();
  // The spacing shrinks with the letters, so that subscripts and superscripts keep their
  // proportions.
  style.characterSpacing *= getScriptSize();
  return style;
}

OdDgText::Measures OdDgText::measureText() const {
  Measures m;
  const double width = std::fabs(getLengthMultiplier());
  m.advance = getText().size() * width;
  // This estimate prefers the stored width to the number of letters, and is what remains without a
  // database.
  m.width = std::fabs(textWidth_) > kGeTol ? std::fabs(textWidth_) : m.advance;
  m.height = m.cellHeight = std::fabs(getHeightMultiplier());
  if (!database()) return m;

  const OdFont::TextBox box = OdFont::textExtents(getText(), styleOfLetters(false));
  m.width = std::fabs(box.ink.max.x);
  m.advance = std::fabs(box.end.x);
  // The cell also takes in what hangs below the baseline, while the height stays that of the
  // capitals.
  m.cellHeight = m.height * (OdFont::kCapital + OdFont::kDescent) / OdFont::kCapital;
  return m;
}

OdDgText::Measures OdDgText::measureVerticalText() const {
  Measures m;
  m.width = m.advance = std::fabs(getLengthMultiplier());
  m.height = m.cellHeight = std::fabs(getHeightMultiplier());
  m.lineFactor = 0;
  if (!database()) return m;

  const OdGiTextStyle style = styleOfLetters(true);
  const OdFont::TextBox box = OdFont::textExtents(getText(), style);
  m.width = m.advance = box.ink.max.x - box.ink.min.x;
  // A column runs down from its origin, so its lowest ink is negative: -30 gives a height of 30.
  m.height = m.cellHeight = -box.ink.min.y;
  m.lineFactor = style.textSize * OdFont::kDescent / OdFont::kHeight;
  return m;
}

// Gives the way from the origin to the point the justification names, along the axes of the text.
// A length of 10, a height of 2, half way along and at level 1 give 5 along x and 2 along y. Where
// the justification isn't known or a multiplier is zero, there is no shift.
OdGeVector3d OdDgText::toPosition() const {
  const double width = getLengthMultiplier(), height = getHeightMultiplier();
  const OdDgTextAnchor anchor(justification_);
  if (!anchor.isKnown || std::fabs(width) <= kGeTol || std::fabs(height) <= kGeTol) return {};
  const bool vertical = getVerticalFlag();
  double length = std::fabs(textWidth_), up = std::fabs(height);
  if (!database()) {
    if (length <= kGeTol) length = getText().size() * std::fabs(width);
  } else if (length <= kGeTol || vertical) {
    const OdFont::TextBox box = OdFont::textExtents(getText(), getGiTextStyle());
    length = vertical ? 0 : box.ink.max.x;  // a column stands under its position
    if (vertical) up = -box.ink.min.y;
  }

  double level = anchor.level();
  const auto font = anchor.isBaseline && database()
                        ? database()->getFontTable()->getFontByNumber(fontEntryId_)
                        : nullptr;
  if (font && font->getType() == font->kTrueType) level = -OdFont::kDescent / OdFont::kCapital;
  // Level 1 is the top of a line and becomes 0, and the bottom at 0 becomes -1, a full height
  // below.
  if (vertical) --level;  // its origin is at the top
  const OdGeMatrix3d axes = getAxes();
  OdGeVector3d x = axes.axis(0), y = axes.axis(1);
  // Letters that run backwards or stand on their heads reach the other way from the origin, so the
  // shift is turned with them.
  if (isBackwards()) x = -x;
  if (isUpsideDown()) y = -y;
  return x * (anchor.along * length) + y * (level * up);
}

OdResult OdDgText::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  // The extents of the base class come first. If they can't be had, a box is made from the stored
  // width, or from one multiplier for each letter.
  if (OdDgGraphicsElement::getGeomExtentsOwn(extents) == eOk) return eOk;
  const double width =
      std::fabs(textWidth_) > kGeTol ? textWidth_ : getLengthMultiplier() * getText().size();
  const OdGeMatrix3d axes = getAxes();
  // The text may be turned, so two opposite corners wouldn't do: the four together give the range.
  for (double x : {0.0, width})
    for (double y : {0.0, getHeightMultiplier()})
      extents.addPoint(origin_ + axes.axis(0) * x + axes.axis(1) * y);
  return eOk;
}

OdResult OdDgText::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  // Exploding is done by an extension registered for the class, and without one the text can't be
  // exploded.
  const auto extension = OdDgExplodeGeometryPE::cast(this);
  return extension ? extension->explode(*this, into) : eCannotExplodeEntity;
}
