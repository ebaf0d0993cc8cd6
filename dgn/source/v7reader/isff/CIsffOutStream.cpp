/*
 * Puts elements into memory and fills in lengths and counts once they are known. Fields that must
 * wait are stored as zeros and their positions remembered; endBody, endElement and endComponents
 * patch them.
 */
#include "dgn/source/v7reader/isff/CIsffOutStream.h"

#include "dgn/source/v7reader/isff/CIsffInStream.h"

void CIsffOutStream::beginElement(uint16_t header) {
  if (isMarkedAsComponent(isffType(header)))
    header = uint16_t(complexDepth ? header | kIsffComplex : header & ~kIsffComplex);
  bytes.u16(header);
  bytes.u16(0);
  elementStart_ = bytes.tell();
  attributeIndexAt_ = 0;
  description_ = {};
  ++elementCount_;
}

void CIsffOutStream::endBody() {
  // Attribute data and lengths are counted in words, so an odd body gets a zero byte.
  if (bytes.tell() % 2) bytes.u8(0);
  if (attributeIndexAt_) patchWords(attributeIndexAt_, attributeIndexAt_ + 2, 2);
}

void CIsffOutStream::endElement() {
  if (bytes.tell() % 2) bytes.u8(0);
  patchWords(elementStart_ - 2, elementStart_, 2);
}

CIsffOutStream::Description CIsffOutStream::takeDescription() {
  // Must be taken before the first component, as beginElement clears description_. If five
  // elements are written by now and eight at endComponents, the count is 3; components of
  // components are included.
  description_.firstComponent = elementCount_;
  return description_;
}

void CIsffOutStream::endComponents(const Description& d) {
  if (d.lengthAt)
    patchWords(d.lengthAt, d.lengthAt + uint64_t(d.lengthBytes), d.lengthBytes, d.countAt);
  if (!d.countAt) return;
  const int64_t count = elementCount_ - d.firstComponent;
  if (count > UINT16_MAX && purpose_ == kFile) throw OdError(eInvalidInput);
  bytes.patch(d.countAt, uint16_t(count));
}

void CIsffOutStream::patchWords(uint64_t at, uint64_t from, int bytesOfField, bool mayBeCut) {
  const uint64_t words = (bytes.tell() - from) / 2;
  // A length that may be cut keeps its low bits: 70000 words are stored as 4464, and the reader
  // then goes by the count.
  if (words > (bytesOfField == 2 ? UINT16_MAX : UINT32_MAX) && purpose_ == kFile && !mayBeCut)
    throw OdError(eInvalidInput);
  if (bytesOfField == 2)
    bytes.patch(at, uint16_t(words));
  else
    bytes.patch(at, uint32_t(words << 16 | words >> 16));
}

void CIsffOutStream::writeEndOfDesign(const std::vector<uint8_t>& trailer) {
  bytes.u16(0xFFFF);
  bytes.put(trailer.data(), trailer.size());
  // At 1000 bytes 24 zeros follow; at 1024 none.
  if (const uint64_t over = bytes.tell() % 512) bytes.zeros(512 - over);
}

void CIsffOutStream::attributeIndex() {
  attributeIndexAt_ = bytes.tell();
  bytes.u16(0);
}

void CIsffOutStream::descriptionLength(int bytesOfField) {
  description_.lengthAt = bytes.tell();
  description_.lengthBytes = bytesOfField;
  bytes.zeros(size_t(bytesOfField));
}

void CIsffOutStream::componentCount() {
  description_.countAt = bytes.tell();
  bytes.u16(0);
}
