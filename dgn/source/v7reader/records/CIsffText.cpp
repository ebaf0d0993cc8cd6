/*
 * Lays out texts and text nodes and converts strings to and from the bytes of a file. A text is
 * encoded before its length is written and decoded once its bytes are in. The node uses the same
 * encoding to measure its component texts, so both agree on length.
 */
#include "dgn/source/v7reader/records/CIsffText.h"

DG_TEXT_OPTIONS CIsffTextBase::getTextAttributes() const {
  const auto* linkage = findAttribute<CTextAttrib>();
  return linkage ? linkage->options : DG_TEXT_OPTIONS();
}

void CIsffTextBase::setTextAttributes(const DG_TEXT_OPTIONS& options) {
  // With zero flags a linkage that exists is still updated, so old options don't linger.
  if (options.flags || findAttribute<CTextAttrib>())
    ensureAttribute<CTextAttrib>().options = options;
}

void CIsffTextBase::placement(CIsffStream& s) {
  s.scaledLong(lengthMultiplier_);
  s.scaledLong(heightMultiplier_);
  s.rotation(rotation_);
  s.point(origin_);
}

// Texts begin with FF FE when they are UTF-16, and with FF FD when each pair of bytes has changed
// places.
static OdString decodeText(QByteArray bytes, OdCodePageId codePage) {
  // A mark with nothing behind it is decoded as ordinary characters.
  const bool isMarked = bytes.size() > 2 && bytes[0] == '\xFF';
  if (isMarked && bytes[1] == '\xFE')
    return OdString(reinterpret_cast<const QChar*>(bytes.constData() + 2), (bytes.size() - 2) / 2);
  if (isMarked && bytes[1] == '\xFD') {
    bytes.remove(0, 2);
    // The bytes 00 41 become 41 00, and without the zero just 41. An odd last byte stays where it
    // is.
    for (int i = 1; i < bytes.size(); i += 2) std::swap(bytes.data()[i - 1], bytes.data()[i]);
    bytes.replace('\0', "");  // what fills the pairs of single-byte characters
  }
  return odDecode(bytes, codePage);
}

static QByteArray encodeText(const OdString& text, OdCodePageId codePage) {
  const QByteArray bytes = odEncode(text, codePage);
  const QByteArray wide = "\xFF\xFE" + odEncode(text, kCodePageUtf16);
  // Escaped characters are for texts that have no room for wide ones.
  const bool isEscaped = bytes.contains("\\U+") && wide.size() <= UINT8_MAX;
  // Decoding again shows whether the code page loses characters, or whether its bytes would pass
  // for a mark. Wide text fits 255 bytes up to 126 units: 2 + 252 = 254.
  return decodeText(bytes, codePage) == text && !isEscaped ? bytes : wide;
}

bool CIsffText::setEnterDataFieldCount(int n) {
  if (n < 0) return false;
  enterDataFields_.resize(n);
  return true;
}

bool CIsffText::getEnterDataField(int i, EnterDataField& field) const {
  if (i < 0 || i >= getEnterDataFieldCount()) return false;
  field = enterDataFields_[i];
  return true;
}

bool CIsffText::setEnterDataField(int i, const EnterDataField& field) {
  if (i < 0 || i >= getEnterDataFieldCount()) return false;
  enterDataFields_[i] = field;
  return true;
}

void CIsffText::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.byte(fontNumber_);
  s.byte(justification_);
  placement(s);
  QByteArray bytes = s.isReading() ? QByteArray() : encodeText(text_, s.codePage);
  // Both counts precede the data, so they come before the loops that depend on the sizes. A field
  // takes 3 bytes.
  s.count<uint8_t>(bytes, 1);
  s.count<uint8_t>(enterDataFields_, 3);
  s.raw(bytes.data(), uint64_t(bytes.size()));
  for (EnterDataField& f : enterDataFields_)
    for (uint8_t* v : {&f.start, &f.length, &f.justification}) s.byte(*v);
  if (s.isReading()) text_ = decodeText(bytes, s.codePage);
}

void CIsffTextNode::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength();
  s.componentCount();
  s.word(nodeNumber_);
  s.byte(maxLength_);
  // Worked out afresh for writing. In reading the components come after this layout, and the
  // stored number is read but not kept.
  uint8_t used = getMaxUsedLength(s.codePage);
  s.byte(used);
  s.byte(fontNumber_);
  s.byte(justification_);
  s.longInt(lineSpacing_);
  placement(s);
}

uint8_t CIsffTextNode::getMaxUsedLength(OdCodePageId codePage) const {
  uint8_t longest = 0;
  // Counts encoded bytes, not characters: a wide text of 3 units counts 8, mark included.
  // Components that aren't texts are passed over.
  for (const auto& r : components_)
    if (const auto* text = dynamic_cast<const CIsffText*>(r.get()))
      longest = std::max(longest, uint8_t(encodeText(text->getText(), codePage).size()));
  return longest;
}
