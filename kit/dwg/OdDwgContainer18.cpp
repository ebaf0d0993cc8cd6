#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgContainer.h"
#include "kit/runtime/OdLimits.h"

// Behind the plain start of the file and a masked header stand pages, each a multiple of 32 bytes:
// data pages with a masked header of 32 bytes, then a page that lists the sections, then one that
// lists all pages. The last two have a plain header of 20 bytes.

namespace {

constexpr uint32_t kFileHeaderSize = 0x6C, kFirstPage = 0x100;
constexpr uint32_t kPageMapType = 0x41630E3B, kSectionMapType = 0x4163003B, kDataType = 0x4163043B;
constexpr uint32_t kDataPageSize = 0x7400;
constexpr char kFileId[12] = "AcFssFcAJMB";

// The masked file header, in field order.
struct FileHeader {
  uint32_t zero = 0, size = kFileHeaderSize, four = 4, rootGap = 0, leftGap = 0, rightGap = 0,
           one = 1;
  uint32_t lastPage = 0;
  uint64_t pagesEnd = 0, copyAt = 0;
  uint32_t gaps = 0, pages = 0, x20 = 0x20, x80 = 0x80, x40 = 0x40, pageMap = 0;
  uint64_t pageMapAt = 0;
  uint32_t sectionMap = 0, pageIds = 0, gapIds = 0, crc = 0;

  template <class F>
  void fields(F&& f) {
    f(zero), f(size), f(four), f(rootGap), f(leftGap), f(rightGap), f(one), f(lastPage),
        f(pagesEnd);
    f(copyAt), f(gaps), f(pages), f(x20), f(x80), f(x40), f(pageMap), f(pageMapAt), f(sectionMap);
    f(pageIds), f(gapIds), f(crc);
  }
};

// The sequence that masks the file header and fills pages up.
const std::array<uint8_t, 256>& filler() {
  static const std::array<uint8_t, 256> bytes = [] {
    std::array<uint8_t, 256> all{};
    uint32_t seed = 1;
    for (uint8_t& b : all) {
      seed = seed * 0x343FD + 0x269EC3;
      b = uint8_t(seed >> 16);
    }
    return all;
  }();
  return bytes;
}

std::optional<FileHeader> readFileHeader(OdByteReader in, bool evenDamaged = false) {
  if (in.size() < kFileHeaderSize) return {};
  std::array<uint8_t, kFileHeaderSize> plain;
  for (size_t i = 0; i < plain.size(); ++i) plain[i] = in.u8() ^ filler()[i];
  if (std::memcmp(plain.data(), kFileId, sizeof kFileId) != 0) return {};
  FileHeader header;
  OdByteReader fields(plain.data(), plain.size());
  fields.skip(sizeof kFileId);
  header.fields([&](auto& v) {
    if constexpr (sizeof v == 8) {
      v = fields.u64();
    } else {
      v = fields.u32();
    }
  });
  std::memset(plain.data() + kFileHeaderSize - 4, 0, 4);
  if (odDwgCrc32(0, plain.data(), plain.size()) != header.crc && !evenDamaged) return {};
  return header;
}

struct PageHeader {
  uint32_t type, section, packedSize, pageSize;
  uint64_t start;
  uint32_t headerSum, dataSum;
};

PageHeader readPageHeader(OdByteReader in, uint64_t at) {
  const uint32_t mask = 0x4164536B ^ uint32_t(at);
  PageHeader h;
  h.type = in.u32() ^ mask;
  h.section = in.u32() ^ mask;
  h.packedSize = in.u32() ^ mask;
  h.pageSize = in.u32() ^ mask;
  h.start = in.u32() ^ mask;
  h.start |= uint64_t(in.u32() ^ mask) << 32;
  h.headerSum = in.u32() ^ mask;
  h.dataSum = in.u32() ^ mask;
  return h;
}

bool isSound(PageHeader h) {
  const uint32_t sum = std::exchange(h.headerSum, 0);
  return odDwgPageSum(h.dataSum, &h, sizeof h) == sum;
}

std::vector<uint8_t> readSystemPage(const OdByteReader& file, uint64_t at, uint32_t type) {
  OdByteReader in = file;
  in.seek(at);
  OdByteReader header = in.part(20);
  std::vector<uint8_t> plain(header.data(), header.data() + 16);
  plain.resize(20);
  const uint32_t found = header.u32(), size = header.u32(), packed = header.u32(),
                 kind = header.u32();
  const OdByteReader data = in.part(packed);
  const uint32_t sum = odDwgPageSum(odDwgPageSum(0, plain.data(), 20), data.data(), data.size());
  // No packed byte can stand for more than 255 others.
  if (found != type || kind != 2 || sum != header.u32() || size / 256 > packed)
    throw OdError(eDwgObjectImproperlyRead);
  std::vector<uint8_t> out(size);
  odDwgUnpack18(data, out.data(), size);
  return out;
}

struct Page {
  uint64_t at;
  uint64_t start;
  uint32_t packedSize = 0;  // known of pages that were found without the lists
};
struct Section {
  std::string name;
  uint32_t id = 0;
  uint64_t size = 0;
  uint32_t pageSize = kDataPageSize;
  bool packed = true;
  std::vector<Page> pages;
};

std::map<int32_t, uint64_t> readPageMap(const OdByteReader& file, const FileHeader& header) {
  const std::vector<uint8_t> map =
      readSystemPage(file, header.pageMapAt + kFirstPage, kPageMapType);
  std::map<int32_t, uint64_t> places;
  OdByteReader in(map);
  uint64_t at = kFirstPage;
  while (in.left() >= 8) {
    const int32_t id = in.i32();
    const uint32_t size = in.u32();
    if (id < 0) {
      in.skip(16);  // a gap, with its place in the tree of gaps
    } else {
      places[id] = at;
    }
    at += size;
  }
  return places;
}

std::vector<Section> readSectionMap(const std::vector<uint8_t>& map,
                                    const std::map<int32_t, uint64_t>& places,
                                    OdDwgFaults& faults) {
  std::vector<Section> sections;
  OdByteReader in(map);
  const uint32_t count = in.u32();
  in.skip(16);
  for (uint32_t i = 0; i < count && in.left(); ++i) {
    Section s;
    s.size = in.u64();
    const uint64_t pages = in.u32();
    s.pageSize = in.u32();
    in.u32();
    s.packed = in.u32() == 2;
    s.id = in.u32();
    if (in.u32() == 1) throw OdError("The drawing is encrypted", eEncryptingError);
    const char* name = reinterpret_cast<const char*>(in.take(64));
    s.name.assign(name, strnlen(name, 64));
    for (uint64_t p = in.checkedCount(pages, 16); p--;) {
      const auto place = places.find(in.i32());
      in.u32();
      const uint64_t start = in.u64();
      if (place != places.end()) {
        s.pages.push_back({place->second, start});
      } else {
        faults.damageSection(s.name);
      }
    }
    sections.push_back(std::move(s));
  }
  return sections;
}

// Preview and title don't have the same number in all files, but the start of the file tells where
// they stand.
void nameByPlace(const OdByteReader& file, std::vector<Section>& sections, const char* name,
                 uint64_t placeAt) {
  for (Section& s : sections)
    if (s.name == name) s.name.clear();
  const uint64_t place = file.slice(placeAt, 4).u32();
  if (place < 32 || place > file.size()) return;
  const PageHeader h = readPageHeader(file.slice(place - 32, 32), place - 32);
  if (h.type != kDataType || h.section >= sections.size()) return;
  sections[h.section].name = name;
  sections[h.section].packed = false;
}

// For files whose lists are lost: every page tells the number of its section and its place there.
std::vector<Section> findPages(const OdByteReader& file) {
  std::vector<Section> sections(std::size(kDwgSectionKinds) + 1);
  for (const OdDwgSectionKind& kind : kDwgSectionKinds) {
    sections[kind.id].id = kind.id;
    sections[kind.id].name = kind.name;
    sections[kind.id].packed = kind.packed;
  }
  nameByPlace(file, sections, OdDwgSection::kPreview, 0x0D);
  nameByPlace(file, sections, OdDwgSection::kSummaryInfo, 0x20);
  for (uint64_t at = kFirstPage; at + 32 <= file.size(); at += 32) {
    const PageHeader h = readPageHeader(file.slice(at, 32), at);
    if (h.type != kDataType || !h.section || h.section >= sections.size() || !isSound(h)) continue;
    Section& s = sections[h.section];
    s.pages.push_back({at, h.start, h.packedSize});
    if (!s.packed) s.pageSize = std::max(s.pageSize, h.packedSize);
    s.size = std::max<uint64_t>(s.size, h.start + (s.packed ? kDataPageSize : h.packedSize));
  }
  // A page may be there in older copies. Sections grow from save to save, so the largest one holds.
  for (Section& s : sections)
    std::stable_sort(s.pages.begin(), s.pages.end(),
                     [](const Page& a, const Page& b) { return a.packedSize < b.packedSize; });
  return sections;
}

// Whether the page is sound. A damaged one gives what can be unpacked of it: each object in it has
// a checksum of its own.
bool readPage(const OdByteReader& file, const Section& section, const Page& page,
              std::vector<uint8_t>& into) {
  if (page.start >= into.size()) return true;  // left over from when the section was larger
  if (page.at > file.size() || file.size() - page.at < 32) return false;
  const OdByteReader raw = file.slice(page.at, 32);
  const PageHeader h = readPageHeader(raw, page.at);
  if (h.type != kDataType || h.section != section.id) return false;
  OdByteReader data = file.slice(page.at + 32, file.size() - page.at - 32);
  bool isSound = h.packedSize <= data.size();
  if (isSound) {
    data = data.slice(0, h.packedSize);
    isSound = odDwgPageSum(0, data.data(), data.size()) == h.dataSum;
  }
  // The last page of a section may reach beyond its size.
  const uint64_t size = std::min<uint64_t>(section.pageSize, into.size() - page.start);
  uint8_t* const to = into.data() + page.start;
  if (!section.packed) {
    std::memcpy(to, data.data(), std::min(size, data.size()));
    return isSound;
  }
  if (section.pageSize / 256 > data.size()) return false;
  std::vector<uint8_t> plain(size == section.pageSize ? 0 : section.pageSize);
  try {
    odDwgUnpack18(data, plain.empty() ? to : plain.data(), section.pageSize);
  } catch (const OdError&) {
    isSound = false;
  }
  if (!plain.empty()) std::memcpy(to, plain.data(), size);
  return isSound;
}

}  // namespace

void odReadDwgContainer18(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults) {
  std::vector<Section> sections;
  try {
    if (bytes.size() < 0x80 + kFileHeaderSize) throw OdError(eEndOfFile);
    const OdByteReader first = bytes.slice(0x80, kFileHeaderSize),
                       copy = bytes.slice(bytes.size() - kFileHeaderSize, kFileHeaderSize);
    std::optional<FileHeader> header = readFileHeader(first);
    if (!header) {
      faults.damage(kDwgContentsDamaged);
      header = readFileHeader(copy);
      if (!header) header = readFileHeader(first, true);
      if (!header) throw OdError(eDwgObjectImproperlyRead);
    }
    const auto places = readPageMap(bytes, *header);
    const auto sectionMap = places.find(int32_t(header->sectionMap));
    if (sectionMap == places.end()) throw OdError(eDwgObjectImproperlyRead);
    sections =
        readSectionMap(readSystemPage(bytes, sectionMap->second, kSectionMapType), places, faults);
  } catch (const OdError& e) {
    if (!faults.recovering() || e.code() == eEncryptingError) throw;
    faults.note(kDwgContentsDamaged);
    sections = findPages(bytes);
  }
  uint64_t left = bytes.size() * OdLimits::kDwgUnpackRatio;
  for (const Section& s : sections) {
    if (s.name.empty() || s.pages.empty()) continue;
    // Pages that hold nothing but zeros aren't stored, so a section may be larger than its pages.
    if (s.size > left || s.pageSize > std::max<uint64_t>(bytes.size(), 0x100000)) {
      faults.damageSection(s.name);
      continue;
    }
    left -= s.size;
    std::vector<uint8_t> all(s.size);
    for (const Page& page : s.pages)
      if (!readPage(bytes, s, page, all)) faults.damageSection(s.name);
    file.add(s.name.c_str(), std::move(all));
  }
}

namespace {

void fillUp(OdByteWriter& out) {
  for (size_t i = 0; out.tell() % 32; ++i) out.u8(filler()[i]);
}

void writeDataPage(OdByteWriter& out, uint32_t section, uint64_t start,
                   const std::vector<uint8_t>& data) {
  const uint32_t size = uint32_t(data.size() + 32 + 31) & ~31u;
  OdByteWriter header;
  for (uint32_t v : {kDataType, section, uint32_t(data.size()), size, uint32_t(start),
                     uint32_t(start >> 32), 0u, 0u})
    header.u32(v);
  const uint32_t dataSum = odDwgPageSum(0, data.data(), data.size());
  header.patch(0x1C, dataSum);
  header.patch(0x18, odDwgPageSum(dataSum, header.bytes.data(), 32));
  const uint32_t mask = 0x4164536B ^ uint32_t(out.tell());
  OdByteReader masked(header.bytes);
  while (!masked.atEnd()) out.u32(masked.u32() ^ mask);
  out.put(data.data(), data.size());
  fillUp(out);
}

void writeSystemPage(OdByteWriter& out, uint32_t type, const std::vector<uint8_t>& plain) {
  const std::vector<uint8_t> data = odDwgPack18(plain.data(), plain.size());
  OdByteWriter header;
  for (uint32_t v : {type, uint32_t(plain.size()), uint32_t(data.size()), 2u, 0u}) header.u32(v);
  header.patch(0x10,
               odDwgPageSum(odDwgPageSum(0, header.bytes.data(), 20), data.data(), data.size()));
  out.put(header.bytes.data(), 20);
  out.put(data.data(), data.size());
  // An empty page header ends the list.
  for (uint32_t v : {type, 0u, 0u, 2u, 0u}) out.u32(v);
}

}  // namespace

std::vector<uint8_t> odWriteDwgContainer18(const OdDwgFile& file) {
  OdByteWriter out, pageMap, sectionMap;
  out.zeros(kFirstPage);
  uint32_t pages = 0;
  uint64_t pageStart = kFirstPage;
  const auto endPage = [&] {
    pageMap.u32(++pages);
    pageMap.u32(uint32_t(out.tell() - pageStart));
    pageStart = out.tell();
  };
  std::map<std::string, uint32_t> places;
  std::map<uint32_t, std::vector<uint8_t>, std::greater<>> listed;  // by section number
  const auto list = [&](const char* name, uint32_t id, bool packed, uint32_t encrypted,
                        uint64_t size, uint32_t pageSize, const OdByteWriter& pagesOfIt) {
    OdByteWriter entry;
    entry.u64(size);
    for (uint32_t v :
         {uint32_t(pagesOfIt.tell() / 16), pageSize, 1u, packed ? 2u : 1u, id, encrypted})
      entry.u32(v);
    entry.put(name, strlen(name));
    entry.zeros(64 - strlen(name));
    entry.put(pagesOfIt.bytes.data(), pagesOfIt.tell());
    listed[id] = std::move(entry.bytes);
  };
  for (const OdDwgSectionKind& kind : kDwgSectionKinds) {
    const std::vector<uint8_t> placed =
        kind.name == OdDwgSection::kPreview
            ? odPlaceDwgPreview(file.section(kind.name), out.tell() + 32)
            : std::vector<uint8_t>();
    const OdByteReader section = placed.empty() ? file.section(kind.name) : OdByteReader(placed);
    if (!section.size()) continue;
    places[kind.name] = uint32_t(out.tell() + 32);
    OdByteWriter own;
    const uint32_t pageSize =
        kind.packed ? kDataPageSize
                    : uint32_t((section.size() + kind.unit - 1) / kind.unit * kind.unit);
    for (uint64_t start = 0; start < section.size(); start += pageSize) {
      const uint64_t n = std::min<uint64_t>(pageSize, section.size() - start);
      std::vector<uint8_t> data(section.data() + start, section.data() + start + n);
      data.resize(pageSize);
      if (kind.packed) data = odDwgPack18(data.data(), data.size());
      own.u32(pages + 1);
      own.u32(uint32_t(data.size()));
      own.u64(start);
      writeDataPage(out, kind.id, start, data);
      endPage();
    }
    list(kind.name, kind.id, kind.packed, kind.encryption, section.size(), pageSize, own);
  }
  list("", 0, true, 0, 0, kDataPageSize, {});

  for (uint32_t v : {uint32_t(listed.size()), 2u, kDataPageSize, 0u, uint32_t(listed.size())})
    sectionMap.u32(v);
  // The nameless one comes first, then from the highest number down.
  sectionMap.put(listed[0].data(), listed[0].size());
  for (const auto& [id, entry] : listed)
    if (id) sectionMap.put(entry.data(), entry.size());
  writeSystemPage(out, kSectionMapType, sectionMap.bytes);
  fillUp(out);
  endPage();

  // The list of pages names its own page too, with room enough for whatever size it gets.
  FileHeader header;
  header.sectionMap = pages;
  header.pageMap = header.lastPage = header.pages = header.pageIds = pages + 1;
  header.pageMapAt = out.tell() - kFirstPage;
  const uint32_t room = uint32_t(pageMap.tell() + 8 + pageMap.tell() / 8 + 0x100) & ~31u;
  pageMap.u32(pages + 1);
  pageMap.u32(room);
  header.pagesEnd = header.pageMapAt + room;
  writeSystemPage(out, kPageMapType, pageMap.bytes);
  header.copyAt = out.tell();

  OdByteWriter masked;
  masked.put(kFileId, sizeof kFileId);
  const auto putHeader = [&](auto& v) { masked.put(&v, sizeof v); };
  header.fields(putHeader);
  header.crc = odDwgCrc32(0, masked.bytes.data(), kFileHeaderSize);
  masked.patch(kFileHeaderSize - 4, header.crc);
  for (size_t i = 0; i < kFileHeaderSize; ++i) masked.bytes[i] ^= filler()[i];
  out.put(masked.bytes.data(), kFileHeaderSize);
  masked.put(filler().data() + 0xEC, 0x14);

  const std::vector<uint8_t> start = odWriteDwgFileStart(file, places);
  std::copy(start.begin(), start.end(), out.bytes.begin());
  std::copy(masked.bytes.begin(), masked.bytes.end(), out.bytes.begin() + 0x80);
  return std::move(out.bytes);
}
