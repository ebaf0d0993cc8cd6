#include "kit/dwg/OdDwgDataStore.h"

// A file within the file: a header, then segments, one of which lists where the others stand. An
// index names the records: their data segment and their place in its list of entries.

namespace {

constexpr uint32_t kSignature = 0x6472616A, kElsewhere = 0xBB106BB1;
constexpr uint64_t kSegmentHeader = 0x30;

struct Segment {
  uint64_t at = 0;
  uint32_t size = 0;
};

class Store {
 public:
  explicit Store(const OdByteReader& bytes) : all_(bytes) {
    OdByteReader in = bytes;
    if (in.u32() != kSignature) throw OdError(eDwgObjectImproperlyRead);
    in.seek(0x18);
    const uint32_t listAt = in.u32();
    in.u32();
    const uint32_t count = in.u32();
    in.seek(0x28);
    index_ = in.u32();
    in.seek(listAt + kSegmentHeader);
    for (uint64_t n = in.checkedCount(count, 12); n--;) {
      Segment s;
      s.at = in.u64();
      s.size = in.u32();
      segments_.push_back(s);
    }
  }

  OdByteReader index() const { return content(index_); }
  // The record whose entry stands there, under its object's handle.
  std::vector<uint8_t> record(uint32_t segment, uint32_t entryAt, OdDbHandle& handle) const {
    OdByteReader entry = content(segment);
    entry.seek(entryAt);
    entry.skip(8);
    handle = entry.u64();
    const uint64_t offset = entry.u32();
    OdByteReader data = whole(segment);
    data.seek(0x24);
    data.seek(uint64_t(data.u32()) * 16 + offset);
    const uint32_t size = data.u32();
    if (size != kElsewhere) {
      const uint8_t* p = data.take(size);
      return {p, p + size};
    }
    // Long data are cut into pages, each in a segment of its own.
    data.skip(8);
    const uint32_t pages = data.u32();
    data.skip(20);
    std::vector<uint8_t> joined;
    for (uint64_t n = data.checkedCount(pages, 8); n--;) {
      OdByteReader page = content(data.u32());
      data.u32();
      page.skip(24);
      const uint64_t part = page.u64();
      const uint8_t* p = page.take(part);
      if (joined.size() + part > all_.size()) throw OdError(eDwgObjectImproperlyRead);
      joined.insert(joined.end(), p, p + part);
    }
    return joined;
  }

 private:
  OdByteReader whole(uint32_t segment) const {
    if (segment >= segments_.size() || !segments_[segment].at)
      throw OdError(eDwgObjectImproperlyRead);
    return all_.slice(segments_[segment].at, segments_[segment].size);
  }
  OdByteReader content(uint32_t segment) const {
    const OdByteReader s = whole(segment);
    if (s.size() < kSegmentHeader) throw OdError(eEndOfFile);
    return s.slice(kSegmentHeader, s.size() - kSegmentHeader);
  }

  OdByteReader all_;
  uint32_t index_ = 0;
  std::vector<Segment> segments_;
};

}  // namespace

std::unordered_map<OdDbHandle, std::vector<uint8_t>> odReadDwgDataStore(const OdDwgFile& file) {
  std::unordered_map<OdDbHandle, std::vector<uint8_t>> found;
  const OdByteReader section = file.section(OdDwgSection::kAcDs);
  if (!section.size()) return found;
  try {
    const Store store(section);
    OdByteReader index = store.index();
    const uint32_t count = index.u32();
    index.u32();
    uint64_t total = 0;
    for (uint64_t n = index.checkedCount(count, 12); n--;) {
      const uint32_t segment = index.u32(), entryAt = index.u32();
      index.u32();
      if (!segment) continue;  // an unused entry
      OdDbHandle handle = 0;
      std::vector<uint8_t> data;
      try {
        data = store.record(segment, entryAt, handle);
      } catch (const OdError&) {
        continue;
      }
      // No two records share their data.
      if ((total += data.size()) > section.size()) throw OdError(eDwgObjectImproperlyRead);
      found[handle] = std::move(data);
    }
  } catch (const OdError&) {
  }
  return found;
}
