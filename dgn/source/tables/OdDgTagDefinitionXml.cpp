/*
 * Turns a text with some bytes beside it into one stored block and back, packed or plain. Reading
 * keeps the block as it came, and writing returns just that until a setter clears it. After that
 * the block is built anew from the fields.
 */
#include "dgn/source/tables/OdDgTagDefinitionXml.h"

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/io/DgZlib.h"
#include "dgn/source/io/OdDgFiler.h"

ODRX_DEFINE(OdDgTagDefinitionXml)

void OdDgTagDefinitionXml::setXmlString(const OdString& text) {
  xmlString_ = text;
  asRead_.clear();
}

void OdDgTagDefinitionXml::setBinaryData(const std::vector<uint8_t>& bytes) {
  binaryData_ = bytes;
  asRead_.clear();
}

void OdDgTagDefinitionXml::setCompressedFlag(bool on) {
  compressed_ = on;
  asRead_.clear();
}

// The sizes within the data count what they stand before.

namespace {
enum Form : uint32_t { kPlain = 1, kCompressed = 2 };
}  // namespace

void OdDgTagDefinitionXml::readFromBytes(const std::vector<uint8_t>& bytes) {
  OdByteReader in(bytes);
  const uint32_t form = in.u32();
  in.skip(4);
  std::vector<uint8_t> inflated;
  if (form == kCompressed) {
    inflated = uncompressToString(in.part(in.left()), OdDgLimits::kUnpackedXml);
    in = OdByteReader(inflated);
  }
  // Another form is read like a plain one and leaves the flag as it was.
  if (form == kPlain || form == kCompressed) compressed_ = form == kCompressed;
  in.skip(4);
  const uint32_t size = in.u32();
  const uint8_t* data = in.take(size);
  binaryData_.assign(data, data + size);
  const uint32_t textSize = in.u32();
  OdDgFiler(in.part(textSize)).text(xmlString_, int(textSize / 2));
  asRead_ = bytes;
}

std::vector<uint8_t> OdDgTagDefinitionXml::writeToBytes() const {
  if (!asRead_.empty()) return asRead_;
  const auto textSize = uint32_t(xmlString_.size() + 1) * 2, size = uint32_t(binaryData_.size());
  OdByteWriter inner, out;
  // With 3 characters and 5 bytes, textSize is 8 and this size is 8 + 5 + 12 = 25, its own 4 bytes
  // included. The outer one is 33, as the form and that size itself come on top, and it is the
  // same when the content is packed.
  inner.u32(textSize + size + 12);
  inner.u32(size);
  inner.put(binaryData_.data(), size);
  inner.u32(textSize);
  inner.put(xmlString_.utf16(), textSize);  // with the zero behind it
  out.u32(compressed_ ? kCompressed : kPlain);
  out.u32(textSize + size + 20);
  const std::vector<uint8_t> content =
      compressed_ ? compressToString(inner.bytes.data(), inner.bytes.size()) : inner.bytes;
  out.put(content.data(), content.size());
  return out.bytes;
}
