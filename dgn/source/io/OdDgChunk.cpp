/*
 * Picks the class of a chunk by the name of its stream, and converts packed streams between their
 * two forms. A packed chunk holds either form in the same bytes, and isPacked_ tells which.
 * Reading and changing go through edit(), which unpacks first; writing to a file packs again.
 */
#include "dgn/source/io/OdDgChunk.h"

#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/io/DgZlib.h"
#include "dgn/source/io/OdDgElementList.h"

ODRX_DEFINE(OdDgChunk)
ODRX_DEFINE(OdDgZipChunk)

OdDgChunkPtr OdDgChunk::createByName(const OdString& name) {
  if (name.startsWith('$')) return odNew<OdDgElementChunk>(name);
  if (odEqualNoCase(name, "Dgn~H")) return odNew<OdDgZipChunk>(name, 20);
  for (const char* packed : {"Dgn~Mf", "Dgn~Mh", "Dgn~Mix"})
    if (odEqualNoCase(name, packed)) return odNew<OdDgZipChunk>(name);
  return odNew<OdDgChunk>(name);
}

uint8_t* OdDgChunk::room(uint64_t at, uint64_t count) {
  std::vector<uint8_t>& all = edit();
  // Only ever grows the content, and fills a gap before the new bytes with zeros. The pointer
  // holds until the next change of size.
  all.resize(std::max<uint64_t>(all.size(), at + count));
  return all.data() + at;
}

void OdDgChunk::writeBytesAt(uint64_t at, const void* bytes, uint64_t count) {
  std::copy_n(static_cast<const uint8_t*>(bytes), count, room(at, count));
}

void OdDgChunk::readBytesAt(uint64_t at, OdStreamBuf& from, uint64_t count) {
  from.getBytes(room(at, count), count);
}

void OdDgZipChunk::readChunk(const OdDgOle2Stream& from) {
  OdDgChunk::readChunk(from);
  isPacked_ = true;
}

void OdDgZipChunk::writeChunk(OdDgOle2Stream& into) {
  pack();
  OdDgChunk::writeChunk(into);
}

void OdDgZipChunk::pack() {
  if (!isPacked_) bytes_ = packStream(bytes_, plainSize_);
  isPacked_ = true;
}

std::vector<uint8_t>& OdDgZipChunk::edit() {
  // If unpacking raises, the flag and the bytes stay as they were, so a later call raises again
  // rather than taking packed bytes for content.
  if (isPacked_) bytes_ = unpackStream(bytes_, plainSize_);
  isPacked_ = false;
  return bytes_;
}

std::vector<uint8_t> unpackStream(const std::vector<uint8_t>& stored, uint64_t plainSize) {
  // Nothing is packed behind so short a stream, just as packStream adds nothing to it.
  if (stored.size() <= plainSize) return stored;
  const OdByteReader all(stored);
  const std::vector<uint8_t> rest =
      uncompressToString(all.slice(plainSize, all.size() - plainSize), OdDgLimits::kUnpackedStream);
  std::vector<uint8_t> content(stored.begin(), stored.begin() + long(plainSize));
  content.insert(content.end(), rest.begin(), rest.end());
  return content;
}

std::vector<uint8_t> packStream(const std::vector<uint8_t>& content, uint64_t plainSize) {
  std::vector<uint8_t> stored(
      content.begin(), content.begin() + long(std::min<uint64_t>(plainSize, content.size())));
  // With a plain size of 20, content of 50 bytes is stored as its first 20 and a zlib stream of
  // the other 30.
  if (content.size() > plainSize) {
    const std::vector<uint8_t> rest =
        compressToString(content.data() + plainSize, content.size() - plainSize);
    stored.insert(stored.end(), rest.begin(), rest.end());
  }
  return stored;
}
