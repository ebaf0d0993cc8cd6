/*
 * Passes the contents of several kinds of linkage through a filer, with one method for reading and
 * writing. Lists go as a count and then their values: on writing the count comes from the list, on
 * reading from the data. The order of the calls is therefore the stored layout.
 */
#include "dgn/source/elements/OdDgByteArrayLinkage.h"

ODRX_DEFINE(OdDgByteArrayLinkage)
ODRX_DEFINE(OdDgDoubleArrayLinkage)
ODRX_DEFINE(OdDgBitMaskLinkage)
ODRX_DEFINE(OdDgTextWhiteSpaceLinkage)
ODRX_DEFINE(OdDgTextIndentationLinkage)
ODRX_DEFINE(OdDgFilterMemberLinkage)

void OdDgByteArrayLinkage::fields(OdDgFiler& f) {
  f.u16(arrayType);
  f.u16(carried_);
  uint64_t count = byteArray.size();
  f.u32(count);
  f.bytes(byteArray, count);
}

void OdDgDoubleArrayLinkage::fields(OdDgFiler& f) {
  f.u32(arrayType);
  uint64_t count = values.size();
  f.u32(count);
  f.list(values, count, 8, [&f](double& v) { f.real(v); });
  // Four zero bytes close the data on writing; reading doesn't ask for them.
  uint32_t end = 0;
  if (!f.reading()) f.u32(end);
}

void OdDgBitMaskLinkage::fields(OdDgFiler& f) {
  f.u32(maskType);
  f.u32(bitCount);
  // The mask is stored in 16-bit words, so 5 bytes count as 3 words and are padded to 6 before
  // writing.
  uint64_t words = (mask.size() + 1) / 2;
  f.u32(words);
  if (!f.reading()) mask.resize(words * 2);
  f.bytes(mask, words * 2);
}

void OdDgTextWhiteSpaceLinkage::fields(OdDgFiler& f) {
  uint32_t type = 6;
  // Two bits for each code, four codes to a byte from the lowest bits up: 5 codes take 10 bits,
  // which fill one word.
  uint64_t bits = codes.size() * 2, words = (bits + 15) / 16;
  f.u32(type);
  f.u32(bits);
  f.u32(words);
  std::vector<uint8_t> packed(f.reading() ? 0 : words * 2);
  if (!f.reading())
    for (size_t i = 0; i < codes.size(); ++i)
      if (codes[i] <= kLineBreak) packed[i / 4] |= uint8_t(codes[i] << i % 4 * 2);
  f.bytes(packed, words * 2);
  if (!f.reading()) return;
  // Bits and words are read separately and may disagree, so the smaller decides: 100 bits but one
  // word give 8 codes.
  codes.resize(size_t(std::min(bits / 2, words * 8)));
  for (size_t i = 0; i < codes.size(); ++i) codes[i] = Code(packed[i / 4] >> i % 4 * 2 & 3);
}

OdString OdDgTextWhiteSpaceLinkage::getWhiteSpaceString() const {
  OdString text;
  for (Code code : codes)
    if (code <= kLineBreak) text += OdString('\\') + "tpn"[code];
  return text;
}

void OdDgTextIndentationLinkage::fields(OdDgFiler& f) {
  f.u32(carried1_);
  f.real(firstIndent);
  f.real(secondIndent);
  uint64_t count = tabStops.size();
  f.u32(count);
  f.u32(carried2_);
  f.list(tabStops, count, 8, [&f](double& stop) { f.real(stop); });
  if (!count && !endsBefore(f, 8)) f.real(withoutStops_);
}

void OdDgFilterMemberLinkage::fields(OdDgFiler& f) {
  f.u32(memberId);
  f.i16(memberType);
  uint16_t reserved = 0;
  f.u16(reserved);
  std::vector<uint8_t> name, second;
  if (!f.reading()) {
    name = encodeDgnTextBytes(memberName);
    second = encodeDgnTextBytes(secondString);
  }
  // The sizes count encoded bytes, not characters, so both texts are encoded before this. The
  // total is only passed over on reading.
  uint64_t nameSize = name.size(), secondSize = second.size(), total = nameSize + secondSize;
  f.u32(nameSize);
  f.u32(secondSize);
  f.u32(total);
  f.bytes(name, nameSize);
  f.bytes(second, secondSize);
  if (!f.reading()) return;
  memberName = decodeDgnTextBytes(name.data(), name.size());
  secondString = decodeDgnTextBytes(second.data(), second.size());
}
