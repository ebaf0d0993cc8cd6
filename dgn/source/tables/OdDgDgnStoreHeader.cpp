#include "dgn/source/tables/OdDgDgnStoreHeader.h"

#include <algorithm>
#include <map>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/DgZlib.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"

ODRX_DEFINE(OdDgDgnStoreHeader)

void OdDgDgnStoreHeader::fields(OdDgFiler& f) {
  auto size = uint32_t(first_.size());
  for (uint32_t* word : {&word_, &kind_, &subKind_, &checksum_, &totalSize_, &size}) f.u32(*word);
  f.bytes(first_, size);
}

std::vector<uint8_t> OdDgDgnStoreHeader::getData() const {
  std::multimap<uint32_t, OdSmartPtr<OdDgDgnStoreComponent>> pieces;
  components()->forEach(kOdDgForRead, [&pieces](OdDgElement& e) {
    if (const auto piece = OdDgDgnStoreComponent::cast(&e))
      pieces.emplace(piece->getPieceIndex(), piece);
  });
  std::vector<uint8_t> data = first_;
  for (const auto& [index, piece] : pieces)
    data.insert(data.end(), piece->getData().begin(), piece->getData().end());
  return data;
}

void OdDgDgnStoreHeader::setData(const std::vector<uint8_t>& data) {
  prepareWrite();
  components()->eraseAll(OdDgDgnStoreComponent::rxClass());
  first_.assign(data.begin(), data.begin() + long(std::min(kPieceSize, data.size())));
  for (size_t from = kPieceSize; from < data.size(); from += kPieceSize) {
    const auto piece = OdDgDgnStoreComponent::createObject();
    piece->setPieceIndex(uint32_t(from / kPieceSize));
    piece->setData(data.data() + from, std::min(kPieceSize, data.size() - from));
    components()->append(piece);
  }
  totalSize_ = uint32_t(data.size());
  checksum_ = dgnStoreChecksum(data.data(), data.size());
}

// --- XML. The sizes within the data count what they stand before.

namespace {
enum Form : uint32_t { kPlain = 1, kCompressed = 2 };
}

void OdDgTagDefinitionXml::readFromBytes(const std::vector<uint8_t>& bytes) {
  OdByteReader in(bytes);
  const uint32_t form = in.u32();
  in.skip(4);
  std::vector<uint8_t> inflated;
  if (form == kCompressed) {
    inflated = uncompressToString(in.part(in.left()));
    in = OdByteReader(inflated);
  }
  if (form == kPlain || form == kCompressed) compressed = form == kCompressed;
  in.skip(4);
  const uint32_t size = in.u32();
  const uint8_t* data = in.take(size);
  binaryData.assign(data, data + size);
  const uint32_t textSize = in.u32();
  OdDgFiler(in.part(textSize)).text(xmlString, int(textSize / 2));
}

std::vector<uint8_t> OdDgTagDefinitionXml::writeToBytes() const {
  const auto textSize = uint32_t(xmlString.size() + 1) * 2, size = uint32_t(binaryData.size());
  OdByteWriter inner, out;
  inner.u32(textSize + size + 12);
  inner.u32(size);
  inner.put(binaryData.data(), size);
  inner.u32(textSize);
  inner.put(xmlString.utf16(), textSize);  // with the zero behind it
  out.u32(compressed ? kCompressed : kPlain);
  out.u32(textSize + size + 20);
  const std::vector<uint8_t> content =
      compressed ? compressToString(inner.bytes.data(), inner.bytes.size()) : inner.bytes;
  out.put(content.data(), content.size());
  return out.bytes;
}
