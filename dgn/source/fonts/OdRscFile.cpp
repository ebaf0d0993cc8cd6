/*
 * Reads the table of resource types once, on construction, and later finds each resource through
 * the 32-byte entries of its type's directory.
 */
#include "dgn/source/fonts/OdRscFile.h"

OdRscFile::OdRscFile(OdByteReader bytes) : bytes_(bytes) {
  bytes.seek(76);
  const uint32_t start = bytes.u32(), types = bytes.u32();
  version_ = bytes.u32();
  bytes.seek(start);
  for (uint32_t i = 0; i < types; ++i) {
    OdByteReader entry = bytes.part(24);
    entry.skip(4);
    const uint32_t type = entry.u32();
    // Braces evaluate from left to right, so the count is read before the start, as the struct has
    // them.
    directories_[type] = {entry.u32(), entry.u32()};
  }
}

uint32_t OdRscFile::count(uint32_t type) const {
  const auto it = directories_.find(type);
  return it == directories_.end() ? 0 : it->second.count;
}

uint32_t OdRscFile::word(uint32_t type, uint32_t index, int place) const {
  if (index >= count(type)) throw OdError(eEndOfFile);
  // Entry 3, word 2 lies 3 * 32 + 4 * 2 = 104 bytes after the directory's start. The 64-bit
  // product can't overflow.
  return bytes_.slice(directories_.at(type).start + uint64_t(index) * 32 + 4u * place, 4).u32();
}

OdByteReader OdRscFile::resource(uint32_t type, uint32_t index) const {
  return startOf(type, index).part(word(type, index, 3));
}

OdByteReader OdRscFile::startOf(uint32_t type, uint32_t index) const {
  OdByteReader rest = bytes_;
  rest.seek(word(type, index, 2));
  return rest.part(rest.left());
}
