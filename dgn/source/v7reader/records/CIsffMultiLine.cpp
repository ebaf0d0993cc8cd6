/*
 * Reads and writes the multiline: a fixed part, the lines, the points, their breaks, and last the
 * blocks with patterns and line styles. On writing, the blocks are built first in a stream of
 * their own, since their number stands in the fixed part. The breaks lie apart from the points,
 * sorted by the order byte of each, so their counts are gathered with the points and used
 * afterwards.
 */
#include "dgn/source/v7reader/records/CIsffMultiLine.h"

#include <numeric>

// Only the mode in bits 0 and 1 changes; the other flags of the point stay.
void CIsffMultiLine::setPoint(int i, const AssocPointData& place, int mode) {
  points_[i].place = place;
  points_[i].flags = uint16_t((points_[i].flags & ~3) | (mode & 3));
}

CCustStyleAttrib& CIsffMultiLine::createLineStyleAttribute(int k) {
  std::unique_ptr<CCustStyleAttrib>& style = lineStyles_[inside(k)];
  if (!style) style = std::make_unique<CCustStyleAttrib>();
  return *style;
}

void CIsffMultiLine::setFillColor(int color) {
  setFlagBit1(color >= 0);
  fillColor_ = uint8_t(color < 0 ? 0 : color);
}

void CIsffMultiLine::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  CIsffOutStream blocks;
  blocks.is3d = s.is3d;
  uint8_t blockCount = s.isReading() ? 0 : writeDatas(blocks);

  s.vaxDouble(originCapAngle_);
  s.vaxDouble(endCapAngle_);
  s.raw(bytes_);
  s.count<uint8_t>(profiles_, 8);
  s.count<uint8_t>(points_, 16);
  s.byte(blockCount);
  s.byte(reserved_);
  s.byte(fillColor_);
  s.word(flags_);
  s.raw(words_);
  for (uint32_t* v : {&originCap_, &endCap_, &middleCap_}) s.nativeLong(*v);
  s.raw(moreWords_);
  s.longInt(long4_);
  s.nativeLong(associationId_);

  for (Profile& p : profiles_) {
    s.nativeScaledLong(p.offset);
    s.nativeLong(p.symbology);
  }
  const OdGeVector3dArray fractions = vertexFractions(points_.size(), true);
  OdArray<uint8_t> breakCounts;
  for (int i = 0; i < points_.size(); ++i) {
    Point& p = points_[i];
    // The flags lie behind the 12 bytes of the place but decide its layout, so they are read
    // ahead.
    if (s.isReading()) p.flags = static_cast<CIsffInStream&>(s).peekWord(12);
    p.place.layout(s, (p.flags & 3) == 1, pointFraction(fractions, i, p.flags));
    s.word(p.flags);
    if (p.breaks.size() > 255) throw OdError(eInvalidInput);
    // On reading the point has no breaks yet, and the count comes from the stream; breaks() makes
    // room for them later.
    uint8_t count = uint8_t(p.breaks.size());
    s.byte(count);
    s.byte(p.order);
    breakCounts.append(count);
  }
  breaks(s, breakCounts);

  if (!s.isReading()) {
    s.raw(blocks.bytes.bytes.data(), blocks.bytes.tell());
  } else {
    auto& in = static_cast<CIsffInStream&>(s);
    for (int i = 0; i < blockCount && in.bytesLeft() >= 4; ++i) try {
        readData(in);
      } catch (const OdError& e) {
        qWarning("CIsffMultiLine::readData: A line style or pattern is left out: %s", e.what());
      }
  }
}

void CIsffMultiLine::breaks(CIsffStream& s, const OdArray<uint8_t>& counts) {
  std::vector<int> order(size_t(points_.size()));
  std::iota(order.begin(), order.end(), 0);
  // Orders 2, 0, 1 store the breaks of point 1 first, then of 2 and 0. The sort is stable, so
  // points with equal order bytes keep their own sequence.
  std::stable_sort(order.begin(), order.end(),
                   [this](int a, int b) { return points_.at(a).order < points_.at(b).order; });
  for (int i : order) {
    s.resize(points_[i].breaks, counts[i], s.isReading() ? 12 : 0);
    for (MultiLineBreak& b : points_[i].breaks) {
      s.word(b.word1);
      s.word(b.word2);
      s.nativeScaledLong(b.from);
      s.nativeScaledLong(b.length);
    }
  }
}

// Behind the breaks lie blocks: a size in words, a kind, and a mask that says for which lines or
// caps they are. Kind 1 is a pattern, 2 and 4 the numbers of line styles, 3 and 5 changes to them.
void CIsffMultiLine::readData(CIsffInStream& s) {
  const uint64_t size = 2 * uint64_t(s.peekByte(0));
  // At least the 4 bytes of the block's header, even if its size says 0, and at most what is left.
  // The caller makes sure of 4 bytes, without which the bounds of clamp would cross.
  CIsffInStream::Stretch stretch(s, std::clamp<uint64_t>(size, 4, s.bytesLeft()));
  uint8_t words = 0, kind = 0;
  uint16_t mask = 0;
  s.byte(words);
  s.byte(kind);
  s.word(mask);
  kind &= 15;
  if (kind == 1) {
    CPatternAttrib pattern;
    // For a pattern this word is no mask but its id.
    pattern.setIdWord(mask);
    pattern.layout(s);
    patterns_.push_back(pattern);
  }
  if (kind < 2 || kind > 5) return;
  const bool caps = kind > 3;
  for (int i = caps ? 16 : 0; i < (caps ? 19 : std::min(16, profiles_.size())); ++i) {
    if (!(mask >> (caps ? i - 15 : i) & 1)) continue;
    if (kind % 2 == 0)
      createLineStyleAttribute(i).styleNumberLayout(s);
    else if (CCustStyleAttrib* style = getLineStyleAttribute(i))
      style->modifiersLayout(s, false);
  }
}

int CIsffMultiLine::writeDatas(CIsffOutStream& s) {
  int count = 0;
  const auto block = [&](int kind, uint16_t mask, auto content) {
    const uint64_t start = s.bytes.tell();
    s.bytes.u8(0);
    s.bytes.u8(uint8_t(kind));
    s.bytes.u16(mask);
    content();
    // The size counts the header too, in words.
    s.bytes.patch(start, uint8_t((s.bytes.tell() - start) / 2));
    if (++count > 255) throw OdError(eInvalidInput);
  };
  for (CPatternAttrib& p : patterns_) {
    const auto id = p.getIdBytes();
    block(1, uint16_t(id[0] << 8 | id[1]), [&] { p.layout(s); });
  }
  // Each style gets blocks of its own with a single bit in the mask. The number goes before the
  // changes, because readData needs the style to exist by then.
  for (int i = 0; i < 19; ++i) {
    CCustStyleAttrib* const style = lineStyles_[size_t(i)].get();
    if (!style) continue;
    const uint16_t mask = uint16_t(1 << (i < 16 ? i : i - 15));
    block(i < 16 ? 2 : 4, mask, [&] { style->styleNumberLayout(s); });
    if (style->getModifiers())
      block(i < 16 ? 3 : 5, mask, [&] { style->modifiersLayout(s, false); });
  }
  return count;
}
