/*
 * Stores the texts of dimension segments and the text style settings that a dimension overrides.
 * The text item has a fixed head, then the encoded text, then a complete nested linkage with the
 * extended properties; the style data is a mask followed by just the values whose bits are set.
 */
#include "dgn/source/elements/OdDgDimensionTextLinkage.h"

ODRX_DEFINE(OdDgDimensionTextItemLinkage)
ODRX_DEFINE(OdDgDimensionTextStyleDataLinkage)

void OdDgDimensionTextItemLinkage::fields(OdDgFiler& f) {
  begin(f);
  uint16_t before = 0, after = 24;
  f.u16(before);
  f.u32(segmentNumber);
  f.u32(value2);
  std::vector<uint8_t> bytes;
  if (!f.reading()) {
    bytes = encodeDgnTextBytes(text);
    // The length is stored in bits in 16 bits: 8191 * 8 = 65528 fits, 8192 * 8 would not. Dropping
    // characters and encoding again, 16 at a time, avoids cutting through an encoded character.
    for (int n = text.size(); bytes.size() > 8191; n -= 16)
      bytes = encodeDgnTextBytes(text.left(n));
  }
  uint64_t bits = bytes.size() * 8;
  f.u16(bits);
  f.u32(fontNumber);
  for (double* v : {&point.x, &point.y, &double1, &double2, &double3, &heightFactor}) f.real(*v);
  f.bytes(bytes, bits / 8);
  if (f.reading()) text = decodeDgnTextBytes(bytes.data(), bytes.size());
  f.u16(after);

  // The properties form a whole linkage within this one.
  if (f.reading()) {
    const OdDgAttributeLinkageHeader header(f.in().u32());
    // The 4 header bytes are already read. The max keeps a size below 4 from wrapping around: 2
    // gives an empty part.
    OdDgFiler inner(f.in().part(std::max<uint64_t>(header.getDataSize(), 4) - 4));
    properties.fields(inner);
  } else {
    LinkageMap map;
    properties.save(map);
    // Reading expects a header here, so without properties a linkage of 8 zero bytes holds the
    // place.
    if (map.isEmpty()) map.insert(properties.kPrimaryId, std::vector<uint8_t>(8));
    map.serialize(f.out());
  }
  f.u16(value4);
}

void OdDgDimensionTextStyleDataLinkage::fields(OdDgFiler& f) {
  uint32_t reserved = 0;
  f.u32(reserved);
  f.u32(mask);
  f.u32(reserved);
  int bit = 0;
  // Has to be called once for each value, set or not, since the call order gives the bit number.
  // Mask 0x0C skips both fonts and takes width and height.
  auto next = [this, &bit] { return mask >> bit++ & 1; };
  TextStyleData& d = data;
  for (uint32_t* v : {&d.fontEntryId, &d.bigFontEntryId})
    if (next()) f.u32(*v);
  for (double* v : {&d.width, &d.height, &d.slant, &d.lineSpacing, &d.characterSpacing,
                    &d.underlineOffset, &d.overlineOffset, &d.reservedDoubleA})
    if (next()) f.real(*v);
  if (next()) f.real(d.textOffset.x), f.real(d.textOffset.y);
  for (uint16_t* v : {&d.justification, &d.auxiliaryShort, &d.textNodeShort, &d.textDirection})
    if (next()) f.u16(*v);
  for (uint32_t* v : {&d.backgroundBorder.lineStyle, &d.backgroundBorder.lineWeight,
                      &d.backgroundBorder.color, &d.backgroundFillColor})
    if (next()) f.u32(*v);
  if (next()) f.real(d.backgroundBorderPadding.x), f.real(d.backgroundBorderPadding.y);
  for (uint32_t* v :
       {&d.underline.lineStyle, &d.underline.lineWeight, &d.underline.color, &d.overline.lineStyle,
        &d.overline.lineWeight, &d.overline.color, &d.parentTextStyleEntryId, &d.textFlags})
    if (next()) f.u32(*v);
  if (next()) f.u64(d.overrideFlags);
  if (next()) f.u32(d.color);
}
