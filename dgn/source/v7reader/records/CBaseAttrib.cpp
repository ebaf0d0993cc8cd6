/*
 * Reads, measures and writes an element's linkages, with one layout() per class that serves both
 * directions. read() takes the four bytes at the front, picks a class by the id and hands it the
 * data; what layout() leaves goes to rest_. write() has getSizeInWords() run the same layout()
 * against a counting stream first, then puts out the front, the fields, rest_ and zeros. So
 * layout() runs twice for one write and must leave the fields fit for the second run.
 */
#include "dgn/source/v7reader/records/CBaseAttrib.h"

// Sizes of texts count 0.006 of a unit.
static constexpr double kTextUnits = 1 / 0.006;

std::unique_ptr<CBaseAttrib> CBaseAttrib::make(uint16_t id, bool dmrs) {
  // The flag decides before the id does: in a database linkage that word is data and may happen to
  // equal 65.
  if (dmrs) return std::make_unique<CDMRSAttrib>();
  switch (id) {
    case kIsffFill:
      return std::make_unique<CFillAttrib>();
    case kIsffVertex:
      return std::make_unique<CVertexAttrib>();
    case kIsffLineStyle:
      return std::make_unique<CCustStyleAttrib>();
    case kIsffPattern:
      return std::make_unique<CPatternAttrib>();
    case kIsffAssociation:
      return std::make_unique<CAssocAttrib>();
    case kIsffText:
      return std::make_unique<CTextAttrib>();
    default:
      return std::make_unique<CUnknownAttrib>(id);
  }
}

std::unique_ptr<CBaseAttrib> CBaseAttrib::read(CIsffInStream& s) {
  uint8_t words = 0, flags = 0;
  uint16_t id = 0;
  s.byte(words);
  s.byte(flags);
  s.word(id);
  // Without the flag it is a database linkage, which is 8 bytes long whatever its first byte says.
  const bool dmrs = !(flags & 0x10);
  // The first byte counts the words behind the first one, and two words are read by now: 7 stands
  // for 16 bytes in all, of which 2 * 7 - 2 = 12 are left.
  const uint64_t length = dmrs ? 4 : words ? 2 * uint64_t(words) - 2 : 6;
  CIsffInStream::Stretch stretch(s, length);
  const auto filled = [&](std::unique_ptr<CBaseAttrib> attrib) {
    attrib->id_ = id;
    attrib->flags_ = flags;
    attrib->words_ = words;
    attrib->layout(s);
    s.rest(attrib->rest_);
    return attrib;
  };
  try {
    return filled(make(id, dmrs));
  } catch (const OdError&) {
    // The half-filled object is dropped and the data read again from its start. An error in this
    // second go reaches the caller.
    stretch.restart();
    return filled(std::make_unique<CUnknownAttrib>(id));
  }
}

uint64_t CBaseAttrib::getSizeInWords() {
  CIsffOutStream s(CIsffOutStream::kLengthCounter);
  layout(s);
  s.rest(rest_);
  return 2 + (s.bytes.tell() + 1) / 2;
}

void CBaseAttrib::write(CIsffOutStream& s) {
  const uint64_t start = s.bytes.tell();
  // A new fill linkage needs 2 + 3 = 5 words and grows to 8, so its first byte is 7 and 6 zero
  // bytes end it. One read with 12 words stays at 12 even if its fields now need fewer.
  uint64_t words = getSizeInWords();
  // As long as it was, else a multiple of four words.
  if (words != words_ + 1u) words = std::max<uint64_t>((words + 3) / 4 * 4, words_ + 1u);
  // The byte holds the count less one, hence the limit. Nothing has gone to s yet when this
  // throws.
  if (words > 256) throw OdError(eInvalidInput);
  uint8_t wordsBehind = isDmrs() ? words_ : uint8_t(words - 1);
  s.byte(wordsBehind);
  s.byte(flags_);
  s.word(id_);
  layout(s);
  s.rest(rest_);
  if (!isDmrs()) s.bytes.zeros(size_t(start + 2 * words - s.bytes.tell()));
}

void CVertexAttrib::layout(CIsffStream& s) {
  if (s.isReading()) is3d_ = s.is3d;
  int16_t n = int16_t(values_.size());
  s.word(n);
  s.word(reserved_);
  if (s.isReading()) s.resize(values_, n < 0 ? 0 : uint64_t(n), 2);
  for (int16_t& v : values_) s.word(v);
}

OdGeVector3dArray CVertexAttrib::fractions(int n, bool anyCount) const {
  int dimension = is3d_ ? 3 : 2;
  // With 12 values for 4 points in a 2D file, 12 / 2 = 6 is more than 4 and 6 * 2 / 3 is 4, so a
  // point has three values.
  if (anyCount && values_.size() / 2 > n && values_.size() / 2 * 2 / 3 == n) dimension = 3;
  const int count = values_.size() / dimension;
  OdGeVector3dArray fractions;
  if (count != n && !anyCount) return fractions;
  for (int i = 0; i < std::min(n, count); ++i) {
    const int16_t* v = values_.getPtr() + i * dimension;
    fractions.append(OdGeVector3d(v[0], v[1], dimension == 3 ? v[2] : 0) / 32767);
  }
  return fractions;
}

void CTextAttrib::layout(CIsffStream& s) {
  DG_TEXT_OPTIONS& o = options;
  // Linkages of less than eight words don't give the underline's distance.
  const bool isShort = s.isReading() && s.bytesLeft() < 12;
  s.word(o.flags);
  // Without its bit the underline's distance isn't read below. Vertical text has none in any case,
  // so there the bit can stay.
  if (isShort && !(o.flags & 0x10)) o.flags &= ~4;
  if (o.flags & 1)
    s.nativeScaledLong(o.flags & 2 ? o.fixedWidthSpacing : o.interCharacterSpacing, kTextUnits);
  // Writing -30 stores 330, and the loop then brings the field back to -30.
  if (o.flags & 8) {
    // Stored from 0 to 360 degrees, for us -270 to 90.
    if (o.slantAngle < 0 && o.slantAngle > -270) o.slantAngle += 360;
    s.nativeScaledLong(o.slantAngle, 360000);
    while (o.slantAngle > 90) o.slantAngle -= 360;
  }
  if ((o.flags & 0x14) == 4) s.nativeScaledLong(o.underlineSpacing, kTextUnits);
}

void CCustStyleAttrib::layout(CIsffStream& s) {
  styleNumberLayout(s);
  if (s.isReading()) hasFlags_ = s.bytesLeft() >= 4;
  if (hasFlags_ || modifiers_) modifiersLayout(s, true);
}

// The file has two words of flags, the second one for distances instead of factors.
void CCustStyleAttrib::modifiersLayout(CIsffStream& s, bool withDistances) {
  // Bit 17 of the modifiers travels as bit 3 of the second word: 0x20000 >> 14 is 8, and 8 << 14
  // restores it.
  uint16_t factors = uint16_t(modifiers_ & 0xF9);
  uint16_t distances =
      uint16_t((modifiers_ >> 16 & 0x01) | (modifiers_ >> 14 & 0x78) | (modifiers_ >> 16 & 0xC000));
  s.word(factors);
  // Cleared before the call so that zero is written, and after it so that a word read is ignored.
  if (!withDistances) distances = 0;
  s.word(distances);
  if (!withDistances) distances = 0;
  modifiers_ = (factors & 0xF9u) | (distances & 0x01u) << 16 | (distances & 0x78u) << 14 |
               (distances & 0xC000u) << 16;
  const uint16_t bits[] = {0x01, 0x08, 0x10, 0x60};
  double* const values[] = {&scale_, &modifierValue3_, &modifierValue4_, &modifierValue5_};
  for (int i = 0; i < 4; ++i)
    if (factors & bits[i]) s.vaxDouble(*values[i]);
  for (int i = 0; i < 4; ++i)
    if (distances & bits[i]) s.scaledLong(distances_[size_t(i)]);
}

void CPatternAttrib::layout(CIsffStream& s) {
  s.word(options_);
  s.word(secondOptions_);
  // Values follow one another in the order of their bits, without gaps: options 0x11 give
  // spacing1_ and then scale_.
  double* const doubles[] = {&spacing1_, &angle1_, &spacing2_, &angle2_, &scale_};
  for (int bit = 0; bit < 5; ++bit)
    if (options_ & 1 << bit) s.vaxDouble(*doubles[bit]);
  if (options_ & 0x0020) s.longInt(cellName_);
  if (options_ & 0x0040) s.nativeScaledLong(tolerance_);
  if (options_ & 0x0380) s.word(symbology_);
  if (options_ & 0x0800) {
    s.nativeOrientation(matrix_);
    if (s.isReading() && !s.is3d) matrix_(2, 2) = 0;
  }
  if (options_ & 0x1000) s.nativePoint3d(offset_);
  if (options_ & 0x2000) s.word(bit13Word_);
  if (secondOptions_ & 2) s.vaxDouble(secondDouble_);
  if (secondOptions_ & 4) s.word(secondWord_);
}
