/*
 * Reads, writes and copies a dimension's text items and its own set of text style settings. The
 * same calls in fields serve both directions and branch on f.reading() where text or an inner
 * linkage has to be converted. A text item carries its extended properties as a linkage within its
 * own. The style linkage stores just the settings whose bits are in its mask: setFromTextStyle
 * fills the mask, fields and references go by it, and createTextStyle turns the settings back into
 * a style.
 */
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/TextStyleSettings.h"

ODRX_DEFINE(OdDgDimensionTextItemLinkage)
ODRX_DEFINE(OdDgDimensionTextStyleDataLinkage)

void OdDgDimensionTextItemLinkage::setTextColor(uint32_t index) {
  properties_.color = index;
  setColorFlag(true);
}

void OdDgDimensionTextItemLinkage::setTextStyleId(uint32_t entryId) {
  properties_.textStyleId = entryId;
  setTextStyleFlag(entryId);
}

void OdDgDimensionTextItemLinkage::fields(OdDgFiler& f) {
  begin(f);
  uint16_t before = 0;
  f.u16(before);
  f.u32(segmentNumber_);
  f.u32(value2_);
  std::vector<uint8_t> bytes;
  if (!f.reading()) bytes = encodeDgnTextBytes(text_);
  // The size is stored in bits, in a 16-bit word: 8191 bytes make 65528, which leaves room for the
  // low bits, while 8192 would overflow.
  if (bytes.size() * 8 > UINT16_MAX) throw OdError(eInvalidInput);
  uint64_t bits = bytes.size() * 8 + lowBits_;
  f.u16(bits);
  // 5 bytes with low bits 3 are stored as 43; reading gets 43 % 8 = 3 back here and 43 / 8 = 5
  // bytes below.
  lowBits_ = uint8_t(bits % 8);
  f.u32(fontNumber_);
  for (double* v : {&point_.x, &point_.y, &double1_, &double2_, &textWidth_, &textHeight_})
    f.real(*v);
  f.bytes(bytes, bits / 8);
  if (f.reading()) text_ = decodeDgnTextBytes(bytes.data(), bytes.size());

  // The properties form a whole linkage within this one, behind its size.
  if (f.reading()) {
    f.in().skip(2);
    const OdDgAttributeLinkageHeader header(f.in().u32());
    // The 4 bytes of the header are already read. max keeps a smaller size from wrapping round to
    // a huge one.
    properties_.read(f.in().part(std::max<uint64_t>(header.getDataSize(), 4) - 4));
  } else {
    LinkageMap map;
    properties_.save(map);
    // Reading expects a header here in any case, so properties that save nothing are written as 8
    // zero bytes.
    if (map.isEmpty()) map.insert(properties_.kPrimaryId, std::vector<uint8_t>(8));
    OdByteWriter whole;
    map.serialize(whole);
    f.out().u16(uint16_t(whole.bytes.size()));
    f.out().put(whole.bytes.data(), whole.bytes.size());
  }
  f.u16(justification_);
}

void OdDgDimensionTextItemLinkage::references(OdDgReferenceVisitor& v) {
  if (fontNumber_) v.font(fontNumber_);
  properties_.references(v);
}

void OdDgDimensionTextItemLinkage::copyFrom(const OdRxObject* source) {
  if (!source) throw OdError(eNullObjectPointer);
  if (!source->isKindOf(rxClass())) throw OdError_NotThatKindOfClass(source->isA(), rxClass());
  *this = static_cast<const OdDgDimensionTextItemLinkage&>(*source);
}

// --- a text style in parts

OdDgDimensionTextStyleDataLinkage::OdDgDimensionTextStyleDataLinkage() {
  data.backgroundBorder = data.underline = data.overline = {0, 0, 0};
  data.reservedDoubleA = 1;
}

void OdDgDimensionTextStyleDataLinkage::fields(OdDgFiler& f) {
  uint32_t reserved = 0;
  f.u32(reserved);
  f.u32(mask);
  f.u32(reserved);
  // The mask has to be known before this loop, as it decides which settings follow: a mask of 5
  // moves those of bits 0 and 2.
  eachSetting(data, [&](int bit, auto& v) {
    if (mask >> bit & 1) settingField(f, v);
  });
}

void OdDgDimensionTextStyleDataLinkage::references(OdDgReferenceVisitor& v) {
  const auto has = [this](int bit) { return mask >> bit & 1; };
  // A line style, a weight and a colour follow each other in the mask.
  const auto symbology = [&](uint32_t flag, int bit, SymbologyRecord& s) {
    // For bit 15, the line style goes by bit 15 and the colour by bit 17. Without its flag in
    // textFlags neither is reported, whatever the mask says.
    if (!(data.textFlags & flag)) return;
    if (has(bit)) v.lineStyle(s.lineStyle);
    if (has(bit + 2)) v.color(s.color);
  };
  if (has(0)) v.font(data.fontEntryId);
  if (has(1)) v.font(data.bigFontEntryId);
  symbology(data.kBackground, 15, data.backgroundBorder);
  if (has(18) && data.textFlags & data.kBackground) v.color(data.backgroundFillColor);
  symbology(data.kUnderlineSymbology, 20, data.underline);
  symbology(data.kOverlineSymbology, 23, data.overline);
  if (has(29) && data.textFlags & data.kColorFlag) v.color(data.color);
}

void OdDgDimensionTextStyleDataLinkage::setFromTextStyle(const OdDgTextStyleTableRecord& style,
                                                         bool restricted) {
  constexpr int kAlways = 9;
  constexpr uint32_t kOfDimension =
      1 << 0 | 1 << 2 | 1 << 3 | 1 << kAlways | 1 << 26 | 1 << 28 | 1 << 29;
  data = style.getSettings();
  if (restricted) data.textFlags &= ~(data.kUnderline | data.kStackedFractions);
  mask = 0;
  eachSetting(data, [&](int bit, auto& v) {
    const bool left = restricted && kOfDimension >> bit & 1;
    // A setting that is left out gets its type's default and no bit. Bit 9 is stored even when
    // usual, except in the restricted case, where kOfDimension leaves it out.
    if (left || (isUsualSetting(v) && bit != kAlways))
      v = std::decay_t<decltype(v)>();
    else
      mask |= 1u << bit;
  });
  if (restricted) data.reservedDoubleA = 1;
}

OdSmartPtr<OdDgTextStyleTableRecord> OdDgDimensionTextStyleDataLinkage::takeTextStyle(
    OdDgElement& element, uint32_t entryId) {
  OdDgDatabase* const database = element.database();
  const auto style =
      database && entryId ? database->getTextStyleTable()->openRecord(entryId) : nullptr;
  OdDgDimensionTextStyleDataLinkage settings;
  if (style) settings.setFromTextStyle(*style, true);
  // With no style, or none of its settings worth storing, the mask is 0 and no empty linkage is
  // put on the element.
  element.replaceLinkage(settings.hasData() ? &settings : nullptr);
  return style;
}

OdSmartPtr<OdDgTextStyleTableRecord> OdDgDimensionTextStyleDataLinkage::createTextStyle(
    OdDgDatabase* database) const {
  const auto style = OdDgTextStyleTableRecord::createObject();
  TextStyleData settings = data;
  if (isUsualSetting(settings.reservedDoubleA)) settings.reservedDoubleA = 1;
  // Without a parent the new style rests on these settings alone.
  settings.parentTextStyleEntryId = 0;
  style->setOwnSettings(settings);
  style->setName("DimensionTextStyle");
  style->setDatabase(database);
  return style;
}
