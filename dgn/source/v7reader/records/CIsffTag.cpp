/*
 * Moves tags and tag sets between memory and the stream, one layout per class serving both
 * directions. valueLayout does the typed part for both and relies on type_, so definitions and
 * tags pass the type first. A set holds a list of definitions with defaults, while a tag holds its
 * own value, its place and its text settings.
 */
#include "dgn/source/v7reader/records/CIsffTag.h"

void IsffTagValue::valueLayout(CIsffStream& s, bool isTag, uint64_t binarySize) {
  // Reading puts an empty value of the wanted type into the variant first, so std::get finds it.
  // Writing needs the variant to hold what type_ says already, which set() ensures.
  const auto value = [&](auto empty) -> decltype(empty)& {
    if (s.isReading()) value_ = empty;
    return std::get<decltype(empty)>(value_);
  };
  switch (type_) {
    case 1:
      return s.zeroTerminatedString(value(OdString()));
    case 2:
      return s.word(value(int16_t()));
    case 3:
      return isTag ? s.nativeLong(value(int32_t())) : s.longInt(value(int32_t()));
    case 4:
      return s.vaxDouble(value(double()));
    case 5:
      return s.bytes(value(OdBinaryData()), binarySize);
  }
}

void TagDefinition::layout(CIsffStream& s) {
  s.zeroTerminatedString(name_);
  s.word(id_);
  s.zeroTerminatedString(prompt_);
  s.word(type_);
  // Ends the reading of a set at this definition, since the size of an unknown value can't be
  // told.
  if (type_ < 1 || type_ > 5) throw OdError(eInvalidInput);
  s.raw(reserved_);
  if (type_ != 5 || s.isReading()) valueLayout(s, false, 0);  // bytes have no default
}

void CIsffTagSet::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.raw(words_);
  uint16_t count = uint16_t(definitions_.size());
  s.word(count);
  s.word(word5_);
  s.zeroTerminatedString(name_);
  s.zeroTerminatedString(secondName_);
  if (!s.isReading()) {
    for (TagDefinition& d : definitions_) d.layout(s);
    return;
  }
  try {
    while (definitions_.size() < count) {
      // Two terminators, id, type and five reserved bytes: 1 + 1 + 2 + 2 + 5.
      if (s.bytesLeft() < 11) throw OdError(eEndOfFile);  // the shortest definition
      TagDefinition d;
      d.layout(s);
      definitions_.append(d);
    }
  } catch (const OdError& e) {
    qWarning("CIsffTagSet: %d definitions of %s are left out: %s", count - definitions_.size(),
             qPrintable(name_), e.what());
  }
}

DG_TEXT_OPTIONS CIsffTag::getTextAttributes() const {
  DG_TEXT_OPTIONS options = textAttributes_;
  // The stream fills slant_ only, so the angle inside textAttributes_ is replaced here.
  options.slantAngle = slant_ / kPi * 180;
  return options;
}

void CIsffTag::setTextAttributes(const DG_TEXT_OPTIONS& options) {
  textAttributes_ = options;
  slant_ = options.slantAngle * kPi / 180;
}

void CIsffTag::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.nativeLong(leadingLong_);
  s.word(word_);
  s.byte(flags_);
  s.byte(byte_);
  // Needs the linkages, which CDispHeader::layout has read by now.
  const OdGeVector3dArray fractions = vertexFractions(1);
  association_.layout(s, true, fractions.isEmpty() ? OdGeVector3d() : fractions[0]);
  s.nativePoint3d(origin_);
  s.nativeLong(tagSetSignature_);
  s.word(tagId_);
  s.word(type_);
  s.raw(reserved_);
  s.word(textAttributes_.flags);
  s.vaxDouble(slant_);
  s.vaxDouble(textAttributes_.interCharacterSpacing);
  s.vaxDouble(textAttributes_.underlineSpacing);
  s.nativeScaledLong(textLength_, 1 / 0.006);
  s.nativeScaledLong(textHeight_, 1 / 0.006);
  s.nativeRotation(rotation_);
  if (!s.is3d) s.raw(angleRest_);
  s.raw(reserved2_);
  s.byte(fontNumber_);
  s.byte(justification_);
  s.raw(reserved3_);
  // Of bytes there are as many as the byte says, or when that is 0, the word.
  if (!s.isReading() && type_ == 5) {
    const int size = getBinaryValue().size();
    if (size > 0xFFFF) throw OdError(eInvalidInput);
    // 200 bytes give 200 in both fields, 300 give 0 here and 300 in the word.
    binaryLength_ = uint8_t(size < 256 ? size : 0);
    lengthWord_ = uint16_t(size);
  }
  s.byte(binaryLength_);
  s.byte(byte5_);
  s.word(lengthWord_);
  valueLayout(s, true, binaryLength_ ? binaryLength_ : lengthWord_);
}
