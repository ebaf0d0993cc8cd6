/*
 * Gives a ZIP file a new central directory by walking through its local headers. Each header found
 * is copied into a directory entry, and the directory with its closing record goes behind the
 * untouched bytes, so that the offsets count from the file's start.
 */
#include "kit/dwf/DWFRecovery.h"

#include <algorithm>

#include "kit/runtime/OdBytes.h"

namespace {

constexpr uint8_t kPart[] = {'P', 'K', 3, 4}, kSizesFollow[] = {'P', 'K', 7, 8};
constexpr uint16_t kHasSizesBehind = 8;

}  // namespace

std::vector<uint8_t> dwfWithNewDirectory(std::vector<uint8_t> file) {
  const OdByteReader all(file);
  const auto find = [&](const uint8_t* mark, uint64_t from) {
    return uint64_t(std::search(file.begin() + long(from), file.end(), mark, mark + 4) -
                    file.begin());
  };
  OdByteWriter directory;
  uint16_t parts = 0;
  for (uint64_t at = find(kPart, 0); at < file.size() && parts < 0xFFFF;) {
    OdByteReader r = all.slice(at, file.size() - at);
    // A local header has 30 fixed bytes; one that is cut off ends the walk.
    if (r.left() < 30) break;
    r.skip(4);
    // Version, flags, method, time and date stand in the same order in both kinds of record.
    const uint8_t* versionToDate = r.take(10);
    const uint16_t flags = uint16_t(versionToDate[2] | versionToDate[3] << 8);
    const uint32_t checksum = r.u32();
    uint32_t packed = r.u32();
    const uint32_t unpacked = r.u32();
    const uint16_t nameLength = r.u16(), extraLength = r.u16();
    if (r.left() < uint64_t(nameLength) + extraLength) break;
    const uint8_t* name = r.take(nameLength);
    r.skip(extraLength);
    const uint64_t content = at + r.tell();
    // The part then reaches to the next mark: content at 100 and a mark at 350 give 250. Without a
    // mark, find returns the file's size.
    if (flags & kHasSizesBehind && !packed)
      packed = uint32_t(std::min(find(kSizesFollow, content), find(kPart, content)) - content);
    packed = uint32_t(std::min<uint64_t>(packed, file.size() - content));

    directory.put("PK\1\2", 4);
    directory.u16(20);
    directory.put(versionToDate, 10);
    for (uint32_t v : {checksum, packed, unpacked}) directory.u32(v);
    directory.u16(nameLength);
    directory.zeros(12);
    directory.u32(uint32_t(at));
    directory.put(name, nameLength);
    ++parts;
    // Skips the content, so that marks inside it don't count as parts.
    at = find(kPart, content + packed);
  }
  if (!parts) return {};
  // Both are taken before the closing record is written, as it is no part of the size.
  const uint32_t start = uint32_t(file.size()), size = uint32_t(directory.tell());
  directory.put("PK\5\6", 4);
  directory.zeros(4);
  directory.u16(parts);
  directory.u16(parts);
  directory.u32(size);
  directory.u32(start);
  directory.u16(0);
  file.insert(file.end(), directory.bytes.begin(), directory.bytes.end());
  return file;
}
