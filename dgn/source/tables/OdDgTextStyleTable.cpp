/*
 * Stores text styles that can inherit from a parent, works out what they show, and turns them into
 * the form that drawing takes. A style and its ancestors make up a line: shown looks along it for
 * one property, while getSettings merges whole settings from the root down. The override marks
 * tell a style's own values from inherited ones. The table tests new styles for missing parents
 * and fonts, and makes a loose record for the active style, whose settings are in the design file
 * header.
 */
#include "dgn/source/tables/OdDgTextStyleTable.h"

#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/TextExtendedPropertiesData.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "kit/graphics/OdGiViewTraits.h"

ODRX_DEFINE(OdDgTextStyleTableRecord)
ODRX_DEFINE(OdDgTextStyleTable)

void TextStyleData::applyTo(TextExtendedPropertiesData& text) const {
  using Text = TextExtendedPropertiesData;
  // Fixed width goes before the factor: with both flags set, the text gets just the fixed width.
  const bool hasFixedWidth = textFlags & kFixedWidthSpacing;
  text.set(Text::kAbsoluteSpacing, false);
  text.set(Text::kFixedWidthSpacing, hasFixedWidth);
  text.set(Text::kSpacingFactor, !hasFixedWidth && textFlags & kSpacingIsFactor);
  text.set(Text::kOffset, true);
  text.set(Text::kFullJustification, textFlags & kFullJustification);
  text.set(Text::kSlanted, textFlags & kItalic);
  text.set(Text::kBold, textFlags & kBold);
  text.set(Text::kSubscript, textFlags & kSubscript);
  text.set(Text::kSuperscript, textFlags & kSuperscript);
  text.set(Text::kColor, textFlags & kColorFlag);
  text.set(Text::kBackground, textFlags & kBackground);
  text.set(Text::kUnderline, textFlags & kUnderline);
  text.set(Text::kUnderlineStyle, textFlags & kUnderlineSymbology);
  text.set(Text::kOverline, textFlags & kOverline);
  text.set(Text::kOverlineStyle, textFlags & kOverlineSymbology);
  text.set(Text::kVertical, textDirection & kVertical);
  text.set(Text::kBackwards, textDirection & kBackwards);
  text.set(Text::kUpsideDown, textDirection & kUpsideDown);
  text.characterSpacing = characterSpacing;
  text.slant = slant;
  text.offset = textOffset;
  text.backgroundBorder = backgroundBorder;
  text.backgroundFillColor = backgroundFillColor;
  text.backgroundPaddingX = backgroundBorderPadding.x;
  text.backgroundPaddingY = backgroundBorderPadding.y;
  text.underlineOffset = underlineOffset;
  text.overlineOffset = overlineOffset;
  text.underline = underline;
  text.overline = overline;
}

void OdDgTextStyleTableRecord::fields(OdDgFiler& f) {
  f.u32(entryId_);
  f.u32(linkedStyleEntryId_);
  data_.fields(f);
  std::vector<uint8_t> name;
  if (!f.reading()) name = encodeDgnTextBytes(name_);
  size_t size = name.size();
  // The length has to fit into 16 bits. In reading, size is still 0 here.
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  f.u16(size);
  f.bytes(name, size);
  // Zeros fill the written length up to a multiple of 8: a remainder of 3 needs 5 of them, and the
  // outer % 8 turns the 8 for a remainder of 0 into none.
  if (f.reading())
    name_ = decodeDgnTextBytes(name.data(), name.size());
  else
    f.out().zeros((8 - (CDGDispHeader::kSize + 202 + size) % 8) % 8);
}

// --- inheritance

std::vector<OdDgTextStyleTableRecord::Ptr> OdDgTextStyleTableRecord::line() const {
  // The line begins with the style itself, so it has at least one member and back() is valid for
  // the callers.
  std::vector<Ptr> all{Ptr(this)};
  if (!database() || !getParentTextStyleEntryId()) return all;
  const auto table = database()->getTextStyleTable();
  while (const uint32_t parentId = all.back()->getParentTextStyleEntryId()) {
    const Ptr parent = table->openRecord(parentId);
    // Ends at a parent that is missing or already in the line. Reading doesn't test for loops, and
    // A with parent B with parent A would otherwise go on without end; here it gives A, B.
    if (!parent || std::find(all.begin(), all.end(), parent) != all.end()) return all;
    all.push_back(parent);
  }
  return all;
}

// Returns the whole block of the nearest style that overrides the property, or of the last
// ancestor if none does. Callers may use just the property they asked for, since others may come
// from elsewhere in the line. If A inherits the slant and its parent B overrides it, B's block is
// the answer and B's parent doesn't count.
TextStyleData OdDgTextStyleTableRecord::shown(int property) const {
  if (!getParentTextStyleEntryId() || getOverride(property)) return data_;
  const auto all = line();
  for (const Ptr& style : all)
    if (style->getOverride(property)) return style->data_;
  return all.back()->data_;
}

// Some properties go by other marks here than in the getters: what texts have taken over since
// styles exist depends on it.
static void inherit(TextStyleData& own, const TextStyleData& parent) {
  using Data = TextStyleData;
  using Style = OdDgTextStyleTableRecord;
  const auto isOwn = [&own](int property) { return own.overrideFlags >> property & 1; };
  const auto take = [&](int property, auto Data::*member) {
    if (!isOwn(property)) own.*member = parent.*member;
  };
  const auto takeFlag = [&](int property, uint32_t flag) {
    if (!isOwn(property)) own.textFlags = (own.textFlags & ~flag) | (parent.textFlags & flag);
  };
  const auto takeColor = [&](int property, uint32_t& color, uint32_t from) {
    // A parent's color from 256 on isn't taken, so the style keeps its own.
    const bool taken = !isOwn(property) && from < 256;
    if (taken) color = from;
    return taken;
  };
  take(Style::kFont, &Data::fontEntryId);
  take(Style::kBigFont, &Data::bigFontEntryId);
  take(Style::kLengthMultiplier, &Data::width);
  take(Style::kHeightMultiplier, &Data::height);
  take(Style::kSlant, &Data::slant);
  take(Style::kLineSpacing, &Data::lineSpacing);
  take(Style::kInheritedSpacing, &Data::characterSpacing);
  take(Style::kUnderlineOffset, &Data::underlineOffset);
  take(Style::kOverlineOffset, &Data::overlineOffset);
  // Comes before the test of this flag below: a style that inherits the overline offset keeps its
  // own overline line style there.
  if (!isOwn(Style::kOverlineOffset)) own.textFlags |= Data::kOverlineSymbology;
  take(Style::kJustification, &Data::justification);
  take(Style::kAuxiliaryShort, &Data::auxiliaryShort);
  take(Style::kMaxLength, &Data::textNodeShort);
  take(Style::kDirection, &Data::textDirection);
  takeFlag(Style::kUnderline, Data::kUnderline);
  takeFlag(Style::kOverline, Data::kOverline);
  takeFlag(Style::kSlantFlag, Data::kItalic);
  takeFlag(Style::kBold, Data::kBold);
  takeFlag(Style::kSuperscript, Data::kSuperscript);
  takeFlag(Style::kSubscript, Data::kSubscript);
  takeFlag(Style::kFixedWidthSpacing, Data::kFixedWidthSpacing);
  takeFlag(Style::kBackground, Data::kBackground);
  if (!isOwn(Style::kBackgroundWeight))
    own.backgroundBorder.lineWeight = parent.backgroundBorder.lineWeight;
  takeColor(Style::kBackgroundBorderColor, own.backgroundBorder.color,
            parent.backgroundBorder.color);
  takeColor(Style::kBackgroundFillColor, own.backgroundFillColor, parent.backgroundFillColor);
  take(Style::kBackgroundPadding, &Data::backgroundBorderPadding);
  if (!isOwn(Style::kBackgroundLineStyle))
    own.backgroundBorder.lineStyle = parent.backgroundBorder.lineStyle;

  // The flag decides here, not the override mark: without it the parent's line style is taken and
  // the flag goes on.
  if (!(own.textFlags & Data::kUnderlineSymbology)) {
    own.underline.lineStyle = parent.underline.lineStyle;
    own.textFlags |= Data::kUnderlineSymbology;
  }
  if (!isOwn(Style::kUnderlineWeight)) {
    own.underline.lineWeight = parent.underline.lineWeight;
    own.textFlags |= Data::kUnderlineSymbology;
  }
  if (takeColor(Style::kUnderlineColor, own.underline.color, parent.underline.color))
    own.textFlags |= Data::kUnderlineSymbology;
  if (!(own.textFlags & Data::kOverlineSymbology))
    own.overline.lineStyle = parent.overline.lineStyle;
  if (!isOwn(Style::kOverlineWeight)) {
    own.overline.lineWeight = parent.overline.lineWeight;
    own.textFlags |= Data::kOverlineSymbology;
  }
  takeColor(Style::kOverlineColor, own.overline.color, parent.overline.color);

  take(Style::kOffset, &Data::textOffset);
  takeFlag(Style::kStackedFractions, Data::kStackedFractions);
  // Where the line style isn't marked as own, this and the next line set the flags to the
  // parent's, whatever became of them above. The values taken above stay.
  takeFlag(Style::kOverlineLineStyle, Data::kOverlineSymbology);
  takeFlag(Style::kUnderlineLineStyle, Data::kUnderlineSymbology);
  take(Style::kColorValue, &Data::color);
  takeFlag(Style::kColorSwitch, Data::kColorFlag);
  takeFlag(Style::kLineSpacingType, Data::kLineSpacingTypeMask);
}

TextStyleData OdDgTextStyleTableRecord::getSettings() const {
  const auto all = line();
  TextStyleData settings = all.back()->data_;
  // Goes from the root down, so that each style inherits from a parent that is already merged.
  // With the line A, B, C it starts with C, merges B with that, then A with the result. The
  // override marks in the result are those of the style itself.
  for (auto style = all.rbegin() + 1; style != all.rend(); ++style) {
    const TextStyleData parent = settings;
    settings = (*style)->data_;
    inherit(settings, parent);
  }
  return settings;
}

// --- changes

void OdDgTextStyleTableRecord::setOverride(int property, bool on) {
  prepareWrite();
  // The bit is made in 64 bits, so property has to be from 0 to 63.
  const uint64_t bit = uint64_t(1) << property;
  data_.overrideFlags = on ? data_.overrideFlags | bit : data_.overrideFlags & ~bit;
}

void OdDgTextStyleTableRecord::markAsOwn(int property) {
  // Without a parent no mark is set here, so a value from that time counts as inherited once the
  // style gets a parent, unless setOverride marks it.
  if (getParentTextStyleEntryId() && property != kNotOverridden) setOverride(property, true);
}

void OdDgTextStyleTableRecord::storeFlag(uint32_t flag, bool on, int property) {
  store(data_.textFlags, on ? data_.textFlags | flag : data_.textFlags & ~flag, property, 0);
}

void OdDgTextStyleTableRecord::setSlant(double angle) {
  // getGiTextStyle uses the angle only with the italic flag, so setting it turns the flag on, even
  // for 0.
  setItalic(true);
  store(data_.slant, angle, kSlant, 0);
}

void OdDgTextStyleTableRecord::setColor(uint32_t index) {
  setColorFlag(true);
  store(data_.color, index, kColorValue, 0);
}

int OdDgTextStyleTableRecord::getLineSpacingType() const {
  return int(shown(kLineSpacingType).lineSpacingType());
}

void OdDgTextStyleTableRecord::setLineSpacingType(int type) {
  const uint32_t others = data_.textFlags & ~Data::kLineSpacingTypeMask;
  // The type fills bits 14 and 15: 2 becomes 0x8000, and 6 does too, since just its two lowest
  // bits count.
  store(data_.textFlags, others | uint32_t(type & 3) << 14, kLineSpacingType, 0);
}

void OdDgTextStyleTableRecord::setParentTextStyleEntryId(uint32_t entryId) {
  prepareWrite();
  if (database()) {
    const Ptr parent = database()->getTextStyleTable()->openRecord(entryId);
    if (!parent) throw OdError(eInvalidInput);
    // The parent's line begins with the parent itself, so a style can't become its own parent
    // either. Outside of a design the entry id is taken untested.
    for (const Ptr& ancestor : parent->line())
      if (ancestor.get() == this) throw OdError(eInvalidInput);
  }
  data_.parentTextStyleEntryId = entryId;
}

void OdDgTextStyleTableRecord::setOwnSettings(const TextStyleData& settings) {
  prepareWrite();
  // This replaces the parent's entry id and the override marks too, without the tests of
  // setParentTextStyleEntryId.
  data_ = settings;
}

void OdDgTextStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  v.textStyle(linkedStyleEntryId_);
  if (data_.parentTextStyleEntryId) v.textStyle(data_.parentTextStyleEntryId);
  v.font(data_.fontEntryId);
  if (data_.bigFontEntryId) v.font(data_.bigFontEntryId);
  // A symbology counts only where its flag is on and the style has no parent or overrides the
  // property. The result tells whether it did, so that the fill color goes along with the
  // background.
  const auto symbology = [&](uint32_t flag, int property, SymbologyRecord& s) {
    const bool used =
        data_.textFlags & flag && (!data_.parentTextStyleEntryId || getOverride(property));
    if (!used) return false;
    v.lineStyle(s.lineStyle);
    v.color(s.color);
    return true;
  };
  if (symbology(Data::kBackground, kBackground, data_.backgroundBorder))
    v.color(data_.backgroundFillColor);
  symbology(Data::kOverlineSymbology, kOverlineStyle, data_.overline);
  symbology(Data::kUnderlineSymbology, kUnderlineStyle, data_.underline);
  if (getColorFlag()) v.color(data_.color);
}

OdGiTextStyle OdDgTextStyleTableRecord::getGiTextStyle() const {
  OdGiTextStyle style;
  if (!database()) return style;
  const auto fonts = database()->getFontTable();
  const OdDgFontTableRecordPtr font = fonts->getFontOrDefault(getFontEntryId());
  // Without a font the result is the context's default as a whole, and not even the name of this
  // style goes into it.
  if (!font) return OdGiContextForDgDatabase().getDefaultTextStyle();
  font->setFontOf(style, getBold(), getItalic());
  const uint32_t big = getBigFontEntryId();
  if (big >= 512 && big < 1024)
    if (const OdDgFontTableRecordPtr bigFont = fonts->getFontByNumber(big))
      style.bigFontFileName = bigFont->getName();
  style.textSize = getHeight();
  // Width 3 and height 2 give a factor of 1.5. With a height of about 0 there is no division, and
  // the factor stays as it was.
  if (std::fabs(style.textSize) > kGeTol) style.widthFactor = getWidth() / style.textSize;
  style.underlined = getUnderline();
  style.overlined = getOverline();
  if (getItalic()) style.obliquingAngle = getSlant();
  const int direction = getTextDirection();
  style.backwards = direction == TextStyleData::kBackwards;
  style.upsideDown = direction == TextStyleData::kUpsideDown;
  style.vertical = direction == TextStyleData::kVertical;
  style.name = getName();
  return style;
}

uint32_t OdDgTextStyleTableRecord::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  if (const auto textTraits = OdGiTextStyleTraits::cast(&traits))
    textTraits->textStyle = getGiTextStyle();
  return kNone;
}

// --- the table

void OdDgTextStyleTable::add(OdDgTableRecord* record, bool checkReferences) {
  if (checkReferences && record && record->isKindOf(OdDgTextStyleTableRecord::rxClass()) &&
      database()) {
    const auto& style = static_cast<OdDgTextStyleTableRecord&>(*record);
    const uint32_t parent = style.getParentTextStyleEntryId();
    const OdDgTextStyleTableRecordPtr from = parent ? openRecord(parent) : nullptr;
    // The font that will show is tested: a style that inherits its font is judged by the parent's.
    // Numbers up to 255 pass without a look at the font table, while 300 has to be in it.
    const uint32_t font = from && !style.getOverride(style.kFont)
                              ? from->getFontEntryId()
                              : style.getOwnSettings().fontEntryId;
    if ((parent && !from) || (font > 255 && !database()->getFontTable()->getFontByNumber(font)))
      throw OdError(eInvalidInput);
  }
  OdDgTable::add(record);
}

OdDgTextStyleTableRecordPtr OdDgTextStyleTable::getActiveTextStyle() const {
  // The record is made anew at each call and isn't in the table, so changes to it reach the design
  // through setActiveTextStyle. It needs the database to find parents and fonts.
  const OdDgTextStyleTableRecordPtr style = OdDgTextStyleTableRecord::createObject();
  style->setDatabase(database());
  if (database()) style->setOwnSettings(database()->openDesignFileHeader()->getTextSettings());
  return style;
}

void OdDgTextStyleTable::setActiveTextStyle(const OdDgTextStyleTableRecord* style) {
  // Just the settings are kept, not the style's name or entry id.
  if (style && database())
    database()->openDesignFileHeader(kOdDgForWrite)->setTextSettings(style->getOwnSettings());
}

OdGiTextStyle OdDgTextStyleTable::getGiTextStyle(uint32_t entryId, uint32_t fontNumber, bool bold,
                                                 bool italic) const {
  OdDgTextStyleTableRecordPtr record;
  // For 0, for ids from 0x80000000 on, such as 0xFFFFFFFF, and for ids without a record, the
  // active style is used.
  if (int32_t(entryId) > 0) record = openRecord(entryId);
  OdGiTextStyle style = (record ? record : getActiveTextStyle())->getGiTextStyle();
  // Comes last, so that the given font, bold and italic go before those of the style.
  if (database())
    if (const auto font = database()->getFontTable()->getFontOrDefault(fontNumber))
      font->setFontOf(style, bold, italic);
  return style;
}
