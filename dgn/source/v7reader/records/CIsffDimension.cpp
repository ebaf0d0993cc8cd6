#include "dgn/source/v7reader/records/CIsffDimension.h"

namespace {
// Where the flags of a dimension lie in its words: bits [to, to + count) are bits [from, ...) of
// the word.
enum Word { kWord3, kLong1, kLong2, kByte6 };
struct Bits {
  int to;
  Word word;
  int from, count;
};
const Bits kFlagBits[] = {
    {0, kWord3, 0, 2},   {2, kWord3, 5, 4},   {6, kWord3, 12, 4},   {10, kLong1, 16, 1},
    {11, kLong1, 19, 6}, {17, kLong1, 27, 5}, {22, kLong1, 0, 1},   {23, kLong1, 3, 1},
    {25, kLong1, 6, 3},  {28, kLong1, 13, 1}, {29, kLong2, 16, 15}, {44, kLong2, 0, 3},
    {47, kLong2, 31, 1}, {48, kLong2, 3, 1},  {49, kLong2, 6, 2},   {51, kLong2, 10, 1},
    {52, kLong1, 1, 1},  {53, kLong2, 11, 2}, {55, kLong2, 14, 2},  {57, kLong1, 4, 1},
};
const Bits kTextBits[] = {
    {0, kLong1, 17, 2}, {2, kLong1, 25, 2}, {4, kLong1, 2, 1},  {5, kByte6, 0, 4},
    {9, kByte6, 5, 2},  {11, kLong1, 4, 1}, {12, kLong2, 8, 2},
};
using Words = std::array<uint32_t, 4>;

template <size_t N>
uint64_t gather(const Bits (&table)[N], const Words& words) {
  uint64_t flags = 0;
  for (const Bits& b : table)
    flags |= uint64_t(words[b.word] >> b.from & ((1u << b.count) - 1)) << b.to;
  return flags;
}
template <size_t N>
void scatter(const Bits (&table)[N], uint64_t flags, Words& words) {
  for (const Bits& b : table) {
    const uint32_t mask = ((1u << b.count) - 1) << b.from;
    words[b.word] = (words[b.word] & ~mask) | (uint32_t(flags >> b.to << b.from) & mask);
  }
}
constexpr uint64_t kTurnedOver = uint64_t(1) << 47;

// The groups of options by their bit in the flags: the kind that marks their block, its size in
// words where only that one counts, and its fields behind the size and the kind.
struct OptionBlock {
  uint8_t kind, words;
  void (*layout)(CIsffStream& s, DimensionOptionData& o);
};
void skipWord(CIsffStream& s) {
  uint16_t unused = 0;
  s.word(unused);
}
const OptionBlock kOptionBlocks[] = {
    {1, 16,
     [](CIsffStream& s, DimensionOptionData& o) {
       skipWord(s);
       for (double& v : o.values) s.nativeScaledLong(v);
       uint8_t unused = 0;
       s.byte(o.bytes[0]);
       s.byte(unused);
       s.byte(o.bytes[1]);
       s.byte(o.bytes[2]);
     }},
    {3, 2, [](CIsffStream& s, DimensionOptionData& o) { s.raw(o.block3); }},
    {4, 2, [](CIsffStream& s, DimensionOptionData& o) { s.raw(o.block4); }},
    {5, 4, [](CIsffStream& s, DimensionOptionData& o) { skipWord(s), s.radix50(o.name5); }},
    {6, 4, [](CIsffStream& s, DimensionOptionData& o) { skipWord(s), s.radix50(o.name6); }},
    {7, 2, [](CIsffStream& s, DimensionOptionData& o) { s.raw(o.block7); }},
    {8, 4,
     [](CIsffStream& s, DimensionOptionData& o) { skipWord(s), s.raw(o.prefixesAndSuffixes); }},
    {11, 0,
     [](CIsffStream& s, DimensionOptionData& o) {
       s.word(o.word11), s.flippedLong(o.terminatorSymbology);
     }},
    {2, 0,
     [](CIsffStream& s, DimensionOptionData& o) {
       uint16_t kinds = 0;
       for (size_t i = 0; i < 4; ++i) kinds |= uint16_t((o.terminators[i].kind & 7) << 3 * i);
       s.word(kinds);
       for (size_t i = 0; i < 4; ++i) {
         DimensionTerminator& t = o.terminators[i];
         t.kind = kinds >> 3 * i & 7;
         t.kind == 2 ? s.radix50(t.cellName) : s.raw(t.bytes);
       }
     }},
    {9, 0,
     [](CIsffStream& s, DimensionOptionData& o) {
       for (uint32_t& v : o.unitCounts) s.longInt(v);
       skipWord(s);
       for (OdString& v : o.unitNames) s.fixedString(v, 2);
     }},
};
}  // namespace

uint32_t CIsffDimension::getPointFlags(int i) const {
  const uint16_t f = points_[i].flags;
  const uint32_t place = f >> 6 & 3;
  const uint32_t alignment = f & 0x4000 ? (place == 2 ? 3 : 2) : place == 3 ? 4 : place;
  return (f & 3u) | (f >> 8 & 0x3Fu) << 2 | (f >> 5 & 1u) << 8 | (f >> 4 & 1u) << 9 |
         alignment << 10;
}

void CIsffDimension::setPoint(int i, const AssocPointData& place, uint32_t flags) {
  Point& p = points_[i];
  uint32_t f = (p.flags & ~0x3F33u) | (flags & 3) | (flags >> 2 & 0x3F) << 8 |
               (flags >> 8 & 1) << 5 | (flags >> 9 & 1) << 4;
  const uint16_t alignments[] = {0, 0x0040, 0x0080, 0x4080, 0x00C0};
  if (const uint32_t k = flags >> 10 & 7; k < 5) f = (f & ~0x40C0u) | alignments[k];
  p.flags = uint16_t(f);
  p.place = place;
}

CIsffDimension::Texts CIsffDimension::getPointTexts(int i) const {
  Texts texts = points_[i].texts;
  for (size_t j = 0; j < texts.size(); ++j)
    if (!(points_[i].flags >> (8 + j) & 1)) texts[j].clear();
  return texts;
}

DimensionTextInfo CIsffDimension::getTextInfo() const {
  const uint64_t flags = gather(kTextBits, {word3_, long1_, long2_, byte6_});
  return {textWidth_, textHeight_, font_, textColor_, uint32_t(flags)};
}

void CIsffDimension::setTextInfo(const DimensionTextInfo& info) {
  Words words{word3_, long1_, long2_, byte6_};
  scatter(kTextBits, info.flags, words);
  long1_ = words[kLong1];
  long2_ = words[kLong2];
  byte6_ = uint8_t(words[kByte6]);
  textWidth_ = info.width;
  textHeight_ = info.height;
  font_ = info.font;
  textColor_ = info.color;
}

std::array<uint32_t, 2> CIsffDimension::getFlags() const {
  const uint64_t flags = gather(kFlagBits, {word3_, long1_, long2_, byte6_}) ^ kTurnedOver;
  return {uint32_t(flags), uint32_t(flags >> 32)};
}

void CIsffDimension::setFlags(const std::array<uint32_t, 2>& flags) {
  Words words{word3_, long1_, long2_, byte6_};
  scatter(kFlagBits, (uint64_t(flags[1]) << 32 | flags[0]) ^ kTurnedOver, words);
  word3_ = uint16_t(words[kWord3]);
  long1_ = words[kLong1];
  // Bit 13 says the same as bit 14.
  long2_ = (words[kLong2] & ~0x2000u) | (words[kLong2] >> 1 & 0x2000u);
}

DimensionOptionData CIsffDimension::getOptions() const {
  DimensionOptionData options;
  for (const OdBinaryData& bytes : optionBlocks_)
    for (size_t bit = 0; bit < std::size(kOptionBlocks); ++bit) {
      const OptionBlock& block = kOptionBlocks[bit];
      if (bytes.size() < 2 || bytes[1] != block.kind || (block.words && bytes[0] != block.words))
        continue;
      CIsffInStream s({bytes.getPtr() + 2, uint64_t(bytes.size()) - 2});
      DimensionOptionData read = options;
      try {
        block.layout(s, read);
      } catch (const OdError&) {
        continue;
      }
      options = read;
      options.flags |= uint16_t(1 << bit);
    }
  return options;
}

void CIsffDimension::setOptions(const DimensionOptionData& options) {
  optionBlocks_.clear();
  DimensionOptionData o = options;
  for (size_t bit = 0; bit < std::size(kOptionBlocks); ++bit) {
    if (!(o.flags >> bit & 1)) continue;
    CIsffOutStream s;
    s.bytes.u8(0);
    s.bytes.u8(kOptionBlocks[bit].kind);
    kOptionBlocks[bit].layout(s, o);
    s.bytes.patch(0, uint8_t(s.bytes.tell() / 2));
    OdBinaryData block;
    for (uint8_t b : s.bytes.bytes) block.append(b);
    optionBlocks_.append(block);
  }
}

void CIsffDimension::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.vaxDouble(scale_);
  s.word(word1_);
  s.byte(byte1_);
  s.byte(type_);
  s.byte(byte3_);
  s.count<uint8_t>(points_, 20);
  uint16_t optionBlocks = uint16_t(optionBlocks_.size());
  s.word(optionBlocks);
  s.word(altSymbology_);
  s.fixedString(name_, 2);
  s.nativeScaledLong(textWidth_);
  s.nativeScaledLong(textHeight_);
  for (uint8_t* b : {&font_, &textColor_, &byte6_, &byte7_, &primaryAccuracy_, &secondaryAccuracy_})
    s.byte(*b);
  s.word(word3_);
  for (double& v : geometry_) s.nativeScaledLong(v);
  s.flippedLong(long1_);
  s.flippedLong(long2_);
  s.longInt(associationId_);
  s.nativeOrientation(rotation_);
  is3d_ = s.is3d;

  OdBinaryData texts = packTexts(s.codePage);
  const OdGeVector3dArray fractions = vertexFractions(points_.size(), true);
  for (int i = 0; i < points_.size(); ++i) {
    Point& p = points_[i];
    if (s.isReading()) p.flags = static_cast<CIsffInStream&>(s).peekWord(18);
    p.place.layout(s, (p.flags & 3) == 1, pointFraction(fractions, i, p.flags));
    s.nativeScaledLong(p.offset);
    s.word(p.textIndex);
    s.word(p.flags);
  }

  for (int i = 0; i < optionBlocks; ++i) {
    uint64_t size = 0;
    if (s.isReading()) {
      size = s.bytesLeft() ? 2 * uint64_t(static_cast<CIsffInStream&>(s).peekByte(0)) : 0;
      if (!size || size > s.bytesLeft()) break;
      optionBlocks_.append(OdBinaryData());
    }
    s.bytes(optionBlocks_[i], size);
  }
  s.rest(texts);
  if (s.isReading() && !texts.isEmpty()) unpackTexts(texts, s.codePage);
}

OdBinaryData CIsffDimension::packTexts(OdCodePageId codePage) {
  OdBinaryData texts;
  for (Point& p : points_) {
    if (!(p.flags >> 8 & 0x3F)) continue;
    if (texts.size() >= 0xFFFF) throw OdError(eInvalidInput);
    p.textIndex = uint16_t(texts.size());
    for (size_t j = 0; j < 6; ++j) {
      if (!(p.flags >> (8 + j) & 1)) continue;
      for (char c : odEncode(p.texts[j], codePage)) texts.append(uint8_t(c));
      texts.append(0);
    }
  }
  return texts;
}

void CIsffDimension::unpackTexts(const OdBinaryData& texts, OdCodePageId codePage) {
  int total = 0;  // points may share a text, but not without limit; what isn't there is empty
  for (Point& p : points_) {
    if (p.textIndex == 0xFFFF) continue;
    int at = p.textIndex;
    for (size_t j = 0; j < 6; ++j) {
      if (!(p.flags >> (8 + j) & 1)) continue;
      QByteArray text;
      for (; at < texts.size() && texts[at]; ++at) {
        if (++total > 0xFFFF) throw OdError(eInvalidInput);
        text += char(texts[at]);
      }
      p.texts[j] = odDecode(text, codePage);
      ++at;
    }
  }
}
