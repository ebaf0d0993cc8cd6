#include "dgn/source/tables/OdDgTextStyleTable.h"

#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgTextStyleTableRecord)
ODRX_DEFINE(OdDgTextStyleTable)

void OdDgTextStyleTableRecord::fields(OdDgFiler& f) {
  f.u32(entryId_);
  f.u32(linkedStyleEntryId_);
  data_.fields(f);
  std::vector<uint8_t> name;
  if (!f.reading()) name = encodeDgnTextBytes(name_);
  size_t size = name.size();
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  f.u16(size);
  f.bytes(name, size);
  if (f.reading())
    name_ = decodeDgnTextBytes(name.data(), name.size());
  else
    f.out().zeros((8 - (CDGDispHeader::kSize + 202 + size) % 8) % 8);
}

// --- inheritance

std::vector<OdDgTextStyleTableRecord::Ptr> OdDgTextStyleTableRecord::line() const {
  std::vector<Ptr> all{Ptr(this)};
  if (!database() || !getParentTextStyleEntryId()) return all;
  const auto table = database()->getTextStyleTable();
  for (;;) {
    const Ptr parent = table->openRecord(all.back()->getParentTextStyleEntryId());
    if (!parent || std::find(all.begin(), all.end(), parent) != all.end()) return all;
    all.push_back(parent);
  }
}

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
  const auto isOwn = [&own](int property) { return own.overrideFlags >> property & 1; };
  const auto take = [&](int property, auto Data::*member) {
    if (!isOwn(property)) own.*member = parent.*member;
  };
  const auto takeFlag = [&](int property, uint32_t flag) {
    if (!isOwn(property)) own.textFlags = (own.textFlags & ~flag) | (parent.textFlags & flag);
  };
  const auto takeColor = [&](int property, uint32_t& color, uint32_t from) {
    const bool taken = !isOwn(property) && from < 256;
    if (taken) color = from;
    return taken;
  };
  take(0, &Data::fontEntryId);
  take(1, &Data::bigFontEntryId);
  take(2, &Data::width);
  take(3, &Data::height);
  take(4, &Data::slant);
  take(5, &Data::lineSpacing);
  take(6, &Data::characterSpacing);
  take(7, &Data::underlineOffset);
  take(8, &Data::overlineOffset);
  if (!isOwn(8)) own.textFlags |= Data::kOverlineSymbology;
  take(9, &Data::justification);
  take(10, &Data::auxiliaryShort);
  take(11, &Data::textNodeShort);
  take(12, &Data::textDirection);
  for (int i = 0; i < 6; ++i) takeFlag(13 + i, 1u << i);
  takeFlag(19, Data::kFixedWidthSpacing);
  takeFlag(20, Data::kBackground);
  if (!isOwn(22)) own.backgroundBorder.lineWeight = parent.backgroundBorder.lineWeight;
  takeColor(23, own.backgroundBorder.color, parent.backgroundBorder.color);
  takeColor(24, own.backgroundFillColor, parent.backgroundFillColor);
  take(25, &Data::backgroundBorderPadding);
  if (!isOwn(21)) own.backgroundBorder.lineStyle = parent.backgroundBorder.lineStyle;

  if (!(own.textFlags & Data::kUnderlineSymbology)) {
    own.underline.lineStyle = parent.underline.lineStyle;
    own.textFlags |= Data::kUnderlineSymbology;
  }
  if (!isOwn(27)) {
    own.underline.lineWeight = parent.underline.lineWeight;
    own.textFlags |= Data::kUnderlineSymbology;
  }
  if (takeColor(28, own.underline.color, parent.underline.color))
    own.textFlags |= Data::kUnderlineSymbology;
  if (!(own.textFlags & Data::kOverlineSymbology))
    own.overline.lineStyle = parent.overline.lineStyle;
  if (!isOwn(30)) {
    own.overline.lineWeight = parent.overline.lineWeight;
    own.textFlags |= Data::kOverlineSymbology;
  }
  takeColor(31, own.overline.color, parent.overline.color);

  take(32, &Data::textOffset);
  takeFlag(33, Data::kTextFlag10);
  takeFlag(34, Data::kOverlineSymbology);
  takeFlag(35, Data::kUnderlineSymbology);
  take(36, &Data::color);
  takeFlag(38, Data::kColorFlag);
  takeFlag(40, Data::kLineSpacingTypeMask);
}

TextStyleData OdDgTextStyleTableRecord::getSettings() const {
  const auto all = line();
  TextStyleData settings = all.back()->data_;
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
  const uint64_t bit = uint64_t(1) << property;
  data_.overrideFlags = on ? data_.overrideFlags | bit : data_.overrideFlags & ~bit;
}

void OdDgTextStyleTableRecord::markAsOwn(int property) {
  if (getParentTextStyleEntryId() && property != kNotOverridden) setOverride(property, true);
}

void OdDgTextStyleTableRecord::storeFlag(uint32_t flag, bool on, int property) {
  store(data_.textFlags, on ? data_.textFlags | flag : data_.textFlags & ~flag, property, 0);
}

void OdDgTextStyleTableRecord::setSlant(double angle) {
  setItalic(true);
  store(data_.slant, angle, kSlant, 0);
}

void OdDgTextStyleTableRecord::setColor(uint32_t index) {
  setColorFlag(true);
  store(data_.color, index, kColorFlag, 0);
}

int OdDgTextStyleTableRecord::getLineSpacingType() const {
  return int(shown(kLineSpacingType).lineSpacingType());
}

void OdDgTextStyleTableRecord::setLineSpacingType(int type) {
  const uint32_t others = data_.textFlags & ~Data::kLineSpacingTypeMask;
  store(data_.textFlags, others | uint32_t(type & 3) << 14, kLineSpacingType, 0);
}

void OdDgTextStyleTableRecord::setParentTextStyleEntryId(uint32_t entryId) {
  prepareWrite();
  if (database()) {
    const Ptr parent = database()->getTextStyleTable()->openRecord(entryId);
    if (!parent) throw OdError(eInvalidInput);
    for (const Ptr& ancestor : parent->line())
      if (ancestor.get() == this) throw OdError(eInvalidInput);
  }
  data_.parentTextStyleEntryId = entryId;
}

void OdDgTextStyleTableRecord::setOwnSettings(const TextStyleData& settings) {
  prepareWrite();
  data_ = settings;
}

void OdDgTextStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  v.textStyle(linkedStyleEntryId_);
  if (data_.parentTextStyleEntryId) v.textStyle(data_.parentTextStyleEntryId);
  v.font(data_.fontEntryId);
  if (data_.bigFontEntryId) v.font(data_.bigFontEntryId);
  const auto symbology = [&](uint32_t flag, int property, SymbologyRecord& s) {
    const bool used =
        data_.textFlags & flag && (!data_.parentTextStyleEntryId || getOverride(property));
    if (used) v.lineStyle(s.lineStyle), v.color(s.color);
    return used;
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
  if (!font) return style;
  const uint32_t big = getBigFontEntryId();
  if (big >= 512 && big < 1024)
    if (const OdDgFontTableRecordPtr bigFont = fonts->getFontByNumber(big))
      style.bigFontFileName = bigFont->getName();
  font->setFontOf(style, getBold(), getItalic());
  style.textSize = getHeight();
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

// --- the table

void OdDgTextStyleTable::add(OdDgTableRecord* record) {
  if (record && record->isKindOf(OdDgTextStyleTableRecord::rxClass()) && database()) {
    const auto& style = static_cast<OdDgTextStyleTableRecord&>(*record);
    const uint32_t parent = style.getParentTextStyleEntryId();
    const uint32_t font = style.getOwnSettings().fontEntryId;
    if ((parent && getAt(parent).isNull()) ||
        (font > 255 && !database()->getFontTable()->getFontByNumber(font)))
      throw OdError(eInvalidInput);
  }
  OdDgTable::add(record);
}

OdDgTextStyleTableRecordPtr OdDgTextStyleTable::getActiveTextStyle() const {
  const OdDgTextStyleTableRecordPtr style = OdDgTextStyleTableRecord::createObject();
  style->setDatabase(database());
  if (database()) style->setOwnSettings(database()->openDesignFileHeader()->getTextSettings());
  return style;
}

void OdDgTextStyleTable::setActiveTextStyle(const OdDgTextStyleTableRecord* style) {
  if (style && database())
    database()->openDesignFileHeader(kOdDgForWrite)->setTextSettings(style->getOwnSettings());
}

OdGiTextStyle OdDgTextStyleTable::getGiTextStyle(uint32_t entryId, uint32_t fontNumber, bool bold,
                                                 bool italic) const {
  OdDgTextStyleTableRecordPtr record;
  if (int32_t(entryId) > 0) record = openRecord(entryId);
  OdGiTextStyle style = (record ? record : getActiveTextStyle())->getGiTextStyle();
  if (database())
    if (const auto font = database()->getFontTable()->getFontOrDefault(fontNumber))
      font->setFontOf(style, bold, italic);
  return style;
}
