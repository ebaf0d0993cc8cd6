/*
 * Packs and unpacks zlib streams in memory, and raises OdError on failure.
 */
#include "dgn/source/io/DgZlib.h"

#include <zlib.h>

#include <memory>

std::vector<uint8_t> compressToString(const void* data, size_t size) {
  uLongf length = compressBound(uLong(size));
  std::vector<uint8_t> out(length);
  if (compress(out.data(), &length, static_cast<const Bytef*>(data), uLong(size)) != Z_OK)
    throw OdError(eOutOfMemory);
  out.resize(length);
  return out;
}

std::vector<uint8_t> uncompressToString(OdByteReader packed, uint64_t limit) {
  z_stream z{};
  if (inflateInit(&z) != Z_OK) throw OdError(eOutOfMemory);
  // Frees the state of zlib on every way out, the throws below included.
  const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&z, inflateEnd);
  std::vector<uint8_t> out;
  uint8_t block[65536];
  int status = Z_OK;
  while (status == Z_OK) {
    if (!z.avail_in) {
      // At most 1 GiB goes in at once, since avail_in has 32 bits. When the data ends too early,
      // inflate gets no input and reports Z_BUF_ERROR, which leaves the loop without Z_STREAM_END.
      const uint64_t n = std::min<uint64_t>(packed.left(), 1u << 30);
      z.next_in = const_cast<Bytef*>(packed.take(n));
      z.avail_in = uInt(n);
    }
    z.next_out = block;
    z.avail_out = sizeof block;
    status = inflate(&z, Z_NO_FLUSH);
    out.insert(out.end(), block, block + (sizeof block - z.avail_out));
    if (out.size() > limit) throw OdError(eInvalidInput);
  }
  if (status != Z_STREAM_END) throw OdError(eInvalidInput);
  return out;
}
