/*
 * Reads and writes the dimension element through one layout for both directions: the stream
 * decides whether a call fills a member or stores it. The fixed part comes first, then the points,
 * the option blocks and the texts. Option blocks stay in the element as raw bytes, and getOptions
 * and setOptions translate them by one table of layouts. The texts of all points form one run of
 * bytes: packTexts builds it before the points are written, because it also sets the indexes they
 * store, and unpackTexts takes it apart when all else is read.
 */
#include "dgn/source/v7reader/records/CIsffDimension.h"

namespace {
// The groups of options by their bit in the flags: the kind that marks their block, its size in
// words where only that one counts, and its fields behind the size and the kind.
struct OptionBlock {
  uint8_t kind, words;
  void (*layout)(CIsffStream& s, DimensionOptionData& o);
};
// Writes a zero word, or reads one and drops it.
void skipWord(CIsffStream& s) {
  uint16_t unused = 0;
  s.word(unused);
}
// The place in the table is the bit in the flags, so the rows must keep their order: kind 2 stands
// at index 8, which is kTerminators, 0x100. The words include the two bytes of size and kind: for
// kind 1 these are 2 + 2 + 6 * 4 + 4 = 32 bytes, or 16 words.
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
       // Three bits for each terminator: kinds 1, 2, 0, 0 give 1 | 2 << 3 = 17. On reading, the
       // word from the stream replaces this value, and the loop below takes the kinds from it.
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

// Clears only in the copy, so a text set without its flag stays in the point and shows once the
// flag is set.
CIsffDimension::Texts CIsffDimension::getPointTexts(int i) const {
  Texts texts = points_[i].texts;
  for (size_t j = 0; j < texts.size(); ++j)
    if (!(points_[i].flags >> (8 + j) & 1)) texts[j].clear();
  return texts;
}

DimensionOptionData CIsffDimension::getOptions() const {
  DimensionOptionData options;
  for (const OdBinaryData& bytes : optionBlocks_)
    for (size_t bit = 0; bit < std::size(kOptionBlocks); ++bit) {
      const OptionBlock& block = kOptionBlocks[bit];
      if (bytes.size() < 2 || bytes[1] != block.kind || (block.words && bytes[0] != block.words))
        continue;
      CIsffInStream s({bytes.getPtr() + 2, uint64_t(bytes.size()) - 2});
      // Read into a copy, so that a block that ends too early leaves no half-filled group behind.
      // Of two good blocks of one kind the later wins.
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
  // All blocks are built anew from the flags, so blocks of kinds that the table lacks are dropped
  // here.
  optionBlocks_.clear();
  DimensionOptionData o = options;
  for (size_t bit = 0; bit < std::size(kOptionBlocks); ++bit) {
    if (!(o.flags >> bit & 1)) continue;
    CIsffOutStream s;
    // Holds the place of the size, which is known only after the layout: two bytes of block3
    // behind this header make 4 bytes, so 2 is patched in.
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
  s.nativeScaledLong(text_.width);
  s.nativeScaledLong(text_.height);
  for (uint8_t* b :
       {&text_.font, &text_.color, &text_.flags, &byte7_, &primaryAccuracy_, &secondaryAccuracy_})
    s.byte(*b);
  s.word(textFormat_);
  for (double& v : geometry_) s.nativeScaledLong(v);
  s.raw(flags_);
  s.longInt(associationId_);
  s.nativeOrientation(rotation_);
  is3d_ = s.is3d;

  // Must come before the points, whose textIndex it sets. Points just made by reading have flags
  // 0x80, which name no text, and add nothing.
  OdBinaryData texts = packTexts(s.codePage);
  const OdGeVector3dArray fractions = vertexFractions(points_.size(), true);
  for (int i = 0; i < points_.size(); ++i) {
    Point& p = points_[i];
    // The flags are the last word of a point's 20 bytes, but their mode decides how the place at
    // its start is laid out, so reading has to look ahead.
    if (s.isReading()) p.flags = static_cast<CIsffInStream&>(s).peekWord(18);
    p.place.layout(s, (p.flags & 3) == 1, pointFraction(fractions, i, p.flags));
    s.nativeScaledLong(p.offset);
    s.word(p.textIndex);
    s.word(p.flags);
  }

  // Reading appends, so the array must start out empty for i to mean the block just added.
  for (int i = 0; i < optionBlocks; ++i) {
    uint64_t size = 0;
    if (s.isReading()) {
      size = s.bytesLeft() ? 2 * uint64_t(static_cast<CIsffInStream&>(s).peekByte(0)) : 0;
      // A size of 0 or one beyond the end stops the blocks, and what remains is taken as texts.
      if (!size || size > s.bytesLeft()) break;
      optionBlocks_.append(OdBinaryData());
    }
    s.bytes(optionBlocks_[i], size);
  }
  s.rest(texts);
  if (s.isReading() && !texts.isEmpty()) unpackTexts(texts, s.codePage);
}

// Each text that bits 8 to 13 name ends with a zero, even an empty one. If the first point has
// "12" and "ft", they take 6 bytes, and the next point with texts gets index 6.
OdBinaryData CIsffDimension::packTexts(OdCodePageId codePage) {
  OdBinaryData texts;
  for (Point& p : points_) {
    if (!(p.flags >> 8 & 0x3F)) continue;
    // An index has 16 bits and 0xFFFF means none, so the last possible start is 0xFFFE.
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
      // Steps over the zero to the next text of the same point.
      ++at;
    }
  }
}
