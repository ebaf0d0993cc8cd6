#include <optional>

#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgContainer.h"
#include "kit/dwg/OdDwgReedSolomon.h"
#include "kit/runtime/OdLimits.h"

// Behind the plain start stands the file header, 0x400 bytes, then pages, then a copy of the
// header. Pages are made of words of the error-correcting code. The words of a page are
// interleaved: first the first byte of each, then the second ones. Only open data pages keep their
// data in one piece, with the check bytes behind it.

namespace {

constexpr uint64_t kHeaderAt = 0x80, kHeaderSize = 0x400, kPagesAt = kHeaderAt + kHeaderSize;
constexpr unsigned kHeaderWords = 3;

uint64_t up(uint64_t v, uint64_t unit) { return (v + unit - 1) / unit * unit; }

// The file header's 34 numbers, in order.
struct FileHeader {
  uint64_t headerSize = 0x70, fileSize = 0, pageMapPackedCrc = 0, pageMapCopies = 0;
  // What goes with a check seed of 0 and the random seed below.
  uint64_t pageMapCrcSeed = 0x675E795098584399;
  uint64_t pageMap2At = 0, pageMap2 = 0, pageMapAt = 0, pageMap = 0, header2At = 0;
  uint64_t pageMapPacked = 0, pageMapSize = 0, pages = 0, maxPage = 0, x20 = 0x20, x40 = 0x40;
  uint64_t pageMapCrc = 0, xF800 = 0xF800, x4 = 4, x1 = 1, sections = 0;
  uint64_t sectionMapCrc = 0, sectionMapPacked = 0, sectionMap2 = 0, sectionMap = 0,
           sectionMapSize = 0;
  uint64_t sectionMapPackedCrc = 0, sectionMapCopies = 0, sectionMapCrcSeed = 0xE40109854D10C258;
  uint64_t streamVersion = 0x60100, crcSeed = 0, crcSeedEncoded = 0x370A60B5171C850D;
  uint64_t randomSeed = 0xF74ECBBE0B498712, crc = 0;
};
static_assert(sizeof(FileHeader) == 34 * 8);

// The data of interleaved words, mended where that is wanted and possible.
std::vector<uint8_t> readWords(OdByteReader in, uint64_t words, const OdDwgReedSolomon& code,
                               bool mend) {
  const OdByteReader raw = in.part(words * OdDwgReedSolomon::kWord);
  std::vector<uint8_t> data(words * code.dataSize());
  uint8_t word[OdDwgReedSolomon::kWord];
  for (uint64_t w = 0; w < words; ++w) {
    const unsigned used = mend ? OdDwgReedSolomon::kWord : code.dataSize();
    for (unsigned i = 0; i < used; ++i) word[i] = raw.data()[i * words + w];
    if (mend) code.correct(word);
    std::memcpy(data.data() + w * code.dataSize(), word, code.dataSize());
  }
  return data;
}

std::vector<uint8_t> writeWords(const std::vector<uint8_t>& data, uint64_t words,
                                const OdDwgReedSolomon& code) {
  std::vector<uint8_t> out(words * OdDwgReedSolomon::kWord);
  for (uint64_t w = 0; w < words; ++w) {
    uint8_t word[OdDwgReedSolomon::kWord] = {};
    const uint64_t from = w * code.dataSize();
    if (from < data.size())
      std::memcpy(word, data.data() + from,
                  std::min<uint64_t>(code.dataSize(), data.size() - from));
    code.encode(word);
    for (unsigned i = 0; i < OdDwgReedSolomon::kWord; ++i) out[i * words + w] = word[i];
  }
  return out;
}

std::optional<FileHeader> readFileHeader(const OdByteReader& page) {
  const std::vector<uint8_t> data = readWords(page, kHeaderWords, OdDwgReedSolomon::system(), true);
  OdByteReader in(data);
  in.skip(24);  // checks over a sequence and over what follows
  const int32_t packed = in.i32();
  in.skip(4);
  FileHeader header;
  try {
    auto* into = reinterpret_cast<uint8_t*>(&header);
    if (packed < 0) {  // not packed
      std::memcpy(into, in.take(sizeof header), sizeof header);
    } else {
      odDwgUnpack21(in.part(uint64_t(packed)), into, sizeof header);
    }
  } catch (const OdError&) {
    return {};
  }
  if (header.headerSize != 0x70 || header.streamVersion != 0x60100) return {};
  return header;
}

// What comes before a fault is in `out` even when this raises.
void unpack(const uint8_t* data, uint64_t packed, uint64_t size, std::vector<uint8_t>& out) {
  // No packed byte stands for more than 0x10000 others.
  if (size > OdLimits::kDwgPageSize || size >> 16 > packed) throw OdError(eDwgObjectImproperlyRead);
  out.resize(size);
  if (packed < size) {
    odDwgUnpack21({data, packed}, out.data(), size);
  } else {
    std::memcpy(out.data(), data, size);
  }
}

struct SystemPage {
  uint64_t at, packed, size, copies, packedCrc;
};

std::vector<uint8_t> readSystemPage(const OdByteReader& file, const SystemPage& page) {
  if (!page.copies || page.copies > OdLimits::kDwgPageCopies ||
      page.packed > OdLimits::kDwgPageSize)
    throw OdError(eDwgObjectImproperlyRead);
  OdByteReader in = file;
  in.seek(page.at + kPagesAt);
  const OdDwgReedSolomon& code = OdDwgReedSolomon::system();
  const uint64_t words = up(up(page.packed, 8) * page.copies, code.dataSize()) / code.dataSize();
  for (bool mend : {false, true}) {
    const std::vector<uint8_t> data = readWords(in, words, code, mend);
    if (odDwgCrc64(data.data(), page.packed) != page.packedCrc) continue;
    std::vector<uint8_t> plain;
    unpack(data.data(), page.packed, page.size, plain);
    return plain;
  }
  throw OdError(eDwgObjectImproperlyRead);
}

struct Place {
  uint64_t at, size;
};

std::map<int64_t, Place> readPageMap(const std::vector<uint8_t>& map) {
  std::map<int64_t, Place> places;
  OdByteReader in(map);
  uint64_t at = 0;
  while (in.left() >= 16) {
    const uint64_t size = in.u64();
    const int64_t id = in.i64();
    if (size > OdLimits::kDwgPageSize) throw OdError(eDwgObjectImproperlyRead);
    if (id > 0) places[id] = {at, size};  // a gap has a negative number
    at += size;
  }
  return places;
}

struct DataPage {
  uint64_t start, pageSize, id, size, packed, sum, crc;
};

// Whether the page is sound. A damaged one gives what can be unpacked of it: each object in it has
// a checksum of its own.
bool readDataPage(const OdByteReader& file, const std::map<int64_t, Place>& places,
                  bool interleaved, const DataPage& page, std::vector<uint8_t>& into) {
  const auto place = places.find(int64_t(page.id));
  if (place == places.end()) return false;
  if (page.start >= into.size()) return true;  // left over from when the section was larger
  if (page.packed > OdLimits::kDwgPageSize || page.size > file.size() * OdLimits::kDwgUnpackRatio)
    return false;
  const OdDwgReedSolomon& code = OdDwgReedSolomon::data();
  bool isSound = true;
  std::vector<uint8_t> plain;
  try {
    const OdByteReader raw = file.slice(kPagesAt + place->second.at, place->second.size);
    std::vector<uint8_t> data;
    const auto hasItsSum = [&] { return odDwgCrc64(data.data(), page.packed) == page.crc; };
    if (interleaved) {
      const uint64_t words = up(up(page.packed, 8), code.dataSize()) / code.dataSize();
      data = readWords(raw, words, code, false);
      if (!hasItsSum()) data = readWords(raw, words, code, true);
    } else {
      data.assign(raw.data(), raw.data() + raw.slice(0, page.packed).size());
    }
    isSound = hasItsSum();
    unpack(data.data(), page.packed, page.size, plain);
  } catch (const OdError&) {
    isSound = false;
  }
  if (!plain.empty())
    std::memcpy(into.data() + page.start, plain.data(),
                std::min<uint64_t>(plain.size(), into.size() - page.start));
  return isSound;
}

void readSections(const OdByteReader& bytes, const std::vector<uint8_t>& map,
                  const std::map<int64_t, Place>& places, OdDwgFile& file, OdDwgFaults& faults) {
  OdByteReader in(map);
  uint64_t left = bytes.size() * OdLimits::kDwgUnpackRatio;
  while (in.left() >= 64) {
    const uint64_t size = in.u64(), pageSize = in.u64(), encryption = in.u64();
    in.skip(8);
    const uint64_t nameSize = in.u64();
    in.skip(8);
    const uint64_t encoding = in.u64(), pages = in.u64();
    if (encryption == 1) throw OdError("The drawing is encrypted", eEncryptingError);
    const OdByteReader text = in.part(nameSize);
    std::string name;
    for (uint64_t i = 0; i + 1 < nameSize && text.data()[i]; i += 2) name += char(text.data()[i]);
    in.checkedCount(pages, 56);
    // Pages that hold nothing but zeros aren't stored, so a section may be larger than its pages.
    const bool possible = pageSize <= OdLimits::kDwgPageSize && size <= left;
    if (possible) left -= size;
    if (!possible) faults.damageSection(name);
    std::vector<uint8_t> all(possible ? size : 0);
    for (uint64_t i = 0; i < pages; ++i) {
      DataPage page;
      for (uint64_t* v :
           {&page.start, &page.pageSize, &page.id, &page.size, &page.packed, &page.sum, &page.crc})
        *v = in.u64();
      if (!possible) continue;
      if (!readDataPage(bytes, places, encoding == 4, page, all)) faults.damageSection(name);
    }
    if (!name.empty() && !all.empty()) file.add(name.c_str(), std::move(all));
  }
}

}  // namespace

void odReadDwgContainer21(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults) {
  std::optional<FileHeader> header;
  if (bytes.size() >= kPagesAt) header = readFileHeader(bytes.slice(kHeaderAt, kHeaderSize));
  if (!header) {
    faults.damage(kDwgContentsDamaged);
    if (bytes.size() >= kPagesAt)
      header = readFileHeader(bytes.slice(bytes.size() - kHeaderSize, kHeaderSize));
    if (!header) throw OdError(eDwgObjectImproperlyRead);
  }
  // Each of the two lists is there twice.
  const auto twice = [&](SystemPage first, uint64_t secondAt) {
    try {
      return readSystemPage(bytes, first);
    } catch (const OdError&) {
      faults.damage(kDwgContentsDamaged);
      first.at = secondAt;
      return readSystemPage(bytes, first);
    }
  };
  const FileHeader& h = *header;
  const auto places = readPageMap(
      twice({h.pageMapAt, h.pageMapPacked, h.pageMapSize, h.pageMapCopies, h.pageMapPackedCrc},
            h.pageMap2At));
  const auto first = places.find(int64_t(h.sectionMap)),
             second = places.find(int64_t(h.sectionMap2));
  if (first == places.end()) throw OdError(eDwgObjectImproperlyRead);
  const std::vector<uint8_t> sectionMap =
      twice({first->second.at, h.sectionMapPacked, h.sectionMapSize, h.sectionMapCopies,
             h.sectionMapPackedCrc},
            (second == places.end() ? first : second)->second.at);
  readSections(bytes, sectionMap, places, file, faults);
}

namespace {

struct WrittenPage {
  std::vector<uint8_t> bytes;
  uint64_t packed = 0, copies = 0, packedCrc = 0, crc = 0;
};

std::vector<uint8_t> pack(const std::vector<uint8_t>& plain) {
  std::vector<uint8_t> packed = odDwgPack21(plain.data(), plain.size());
  return packed.size() < plain.size() ? packed : plain;
}

uint64_t wordsFor(uint64_t plainSize) {
  const uint64_t word = OdDwgReedSolomon::system().dataSize();
  return std::max<uint64_t>(4, up(2 * plainSize, word) / word);
}

// A system page holds its data as many times as fit.
WrittenPage writeSystemPage(const std::vector<uint8_t>& plain) {
  const OdDwgReedSolomon& code = OdDwgReedSolomon::system();
  std::vector<uint8_t> data = pack(plain);
  WrittenPage page;
  page.packed = data.size();
  page.packedCrc = odDwgCrc64(data.data(), data.size());
  page.crc = odDwgCrc64(plain.data(), plain.size());
  data.resize(up(data.size(), 8));
  // Readers find the number of words from the number of copies: they have to agree.
  uint64_t words = wordsFor(plain.size());
  for (;; ++words) {
    page.copies = words * code.dataSize() / data.size();
    if (up(page.copies * data.size(), code.dataSize()) == words * code.dataSize()) break;
  }
  std::vector<uint8_t> all;
  for (uint64_t i = 0; i < page.copies; ++i) all.insert(all.end(), data.begin(), data.end());
  page.bytes = writeWords(all, words, code);
  page.bytes.resize(up(page.bytes.size(), 32));
  return page;
}

uint64_t pageSizeOf(const OdDwgSectionKind& kind, uint64_t size) {
  return kind.packed ? kind.pageSize : up(size, kind.unit);
}

// The list of pages stands before the pages, and has to have its size before they are made.
uint64_t roomForPageMap(const OdDwgFile& file) {
  uint64_t pages = 4;
  for (const OdDwgSectionKind& kind : kDwgSectionKinds)
    if (const uint64_t size = file.section(kind.name).size(); size && kind.hash)
      pages += (size - 1) / pageSizeOf(kind, size) + 1;
  const uint64_t words = wordsFor(pages * 16);
  return up((words > 4 ? words + words / 2 + 2 : words) * OdDwgReedSolomon::kWord, 32);
}

std::vector<uint8_t> writeOpenPage(const OdByteReader& section, uint64_t size) {
  const OdDwgReedSolomon& code = OdDwgReedSolomon::data();
  std::vector<uint8_t> page(section.data(), section.data() + section.size());
  page.resize(size);
  for (uint64_t at = 0; at < size; at += code.dataSize()) {
    uint8_t word[OdDwgReedSolomon::kWord] = {};
    std::memcpy(word, page.data() + at, std::min<uint64_t>(code.dataSize(), size - at));
    code.encode(word);
    page.insert(page.end(), word + code.dataSize(), word + OdDwgReedSolomon::kWord);
  }
  page.resize(up(page.size(), 32));
  return page;
}

void put64(OdByteWriter& out, std::initializer_list<uint64_t> values) {
  for (uint64_t v : values) out.u64(v);
}

// The packed numbers stand in the header page as often as they fit. The other values are checks
// over sequences that the random seed determines, so they go with the seeds above.
std::vector<uint8_t> writeFileHeader(FileHeader header) {
  const auto* fields = reinterpret_cast<const uint8_t*>(&header);
  header.crc = odDwgHeaderCrc64(fields, sizeof header);
  const std::vector<uint8_t> packed = odDwgPack21(fields, sizeof header);
  OdByteWriter block;
  put64(block, {0x6B25C3E76BCC4885, 0x339973C62CE9A3C4});
  block.u64(odDwgHeaderCrc64(packed.data(), packed.size()));
  block.u32(uint32_t(packed.size()));
  block.u32(0);
  block.put(packed.data(), packed.size());
  block.zeros(up(block.tell(), 8) - block.tell());
  std::vector<uint8_t> data;
  while (data.size() + block.tell() <= kHeaderWords * OdDwgReedSolomon::system().dataSize())
    data.insert(data.end(), block.bytes.begin(), block.bytes.end());
  OdByteWriter page;
  page.bytes = writeWords(data, kHeaderWords, OdDwgReedSolomon::system());
  page.zeros(kHeaderSize - 40 - page.tell());
  put64(page, {0x00EC46DC12D2C5CF, 0x3FC473C6E7D9ECC6, 0x5179F464B3AA7977, 0xCB7488C803BB9BB7,
               0x555A5CD45D38678B});
  return std::move(page.bytes);
}

}  // namespace

std::vector<uint8_t> odWriteDwgContainer21(const OdDwgFile& file) {
  std::vector<std::vector<uint8_t>> pages;  // the data pages; numbers count from 1
  std::vector<std::vector<uint8_t>> listed;
  std::map<std::string, uint32_t> places;
  const uint64_t mapRoom = roomForPageMap(file);
  uint64_t at = kPagesAt + 2 * mapRoom;
  for (const OdDwgSectionKind& kind : kDwgSectionKinds) {
    const std::vector<uint8_t> placed = kind.name == OdDwgSection::kPreview
                                            ? odPlaceDwgPreview(file.section(kind.name), at)
                                            : std::vector<uint8_t>();
    const OdByteReader section = placed.empty() ? file.section(kind.name) : OdByteReader(placed);
    if (!section.size() || !kind.hash) continue;
    places[kind.name] = uint32_t(at);
    OdByteWriter own;
    const uint64_t pageSize = pageSizeOf(kind, section.size());
    for (uint64_t start = 0; start < section.size(); start += pageSize) {
      const OdByteReader part = section.slice(start, std::min(pageSize, section.size() - start));
      std::vector<uint8_t> data(part.data(), part.data() + part.size());
      const uint32_t sum = odDwgPageSum21(data.data(), data.size());
      if (kind.packed) data = pack(data);
      put64(own, {start, pageSize, pages.size() + 1, part.size(), data.size(), sum,
                  odDwgCrc64(data.data(), data.size())});
      if (kind.packed) {
        const OdDwgReedSolomon& code = OdDwgReedSolomon::data();
        data = writeWords(data, up(up(data.size(), 8), code.dataSize()) / code.dataSize(), code);
        data.resize(up(data.size(), 32));
      } else {
        data = writeOpenPage(part, pageSize);
      }
      at += data.size();
      pages.push_back(std::move(data));
    }
    OdByteWriter entry;
    const QString name = QString(kind.name) + QChar(0);
    put64(entry, {section.size(), pageSize, kind.encryption, kind.hash, uint64_t(name.size()) * 2,
                  0, kind.packed ? 4u : 1u, own.tell() / 56});
    entry.put(name.utf16(), size_t(name.size()) * 2);
    entry.put(own.bytes.data(), own.tell());
    listed.push_back(std::move(entry.bytes));
  }
  OdByteWriter sectionMap;
  for (auto entry = listed.rbegin(); entry != listed.rend(); ++entry)
    sectionMap.put(entry->data(), entry->size());
  put64(sectionMap, {0, 0xF800, 0, 0, 0, 0, 4, 0});
  const WrittenPage sections = writeSystemPage(sectionMap.bytes);

  FileHeader header;
  header.sections = listed.size() + 1;
  header.sectionMap = pages.size() + 1;
  header.sectionMap2 = pages.size() + 2;
  header.pageMap = pages.size() + 3;
  header.pageMap2 = header.maxPage = pages.size() + 4;
  header.pages = pages.size() + 4;
  header.sectionMapSize = sectionMap.tell();
  header.sectionMapPacked = sections.packed;
  header.sectionMapCopies = sections.copies;
  header.sectionMapCrc = sections.crc;
  header.sectionMapPackedCrc = sections.packedCrc;

  OdByteWriter list;
  put64(list, {mapRoom, header.pageMap, mapRoom, header.pageMap2});
  for (size_t i = 0; i < pages.size(); ++i) put64(list, {pages[i].size(), i + 1});
  put64(list,
        {sections.bytes.size(), header.sectionMap, sections.bytes.size(), header.sectionMap2});
  WrittenPage map = writeSystemPage(list.bytes);
  if (map.bytes.size() > mapRoom) throw OdError(eOutOfRange);
  map.bytes.resize(mapRoom);
  header.pageMapSize = list.tell();
  header.pageMapPacked = map.packed;
  header.pageMapCopies = map.copies;
  header.pageMapCrc = map.crc;
  header.pageMapPackedCrc = map.packedCrc;
  header.pageMap2At = mapRoom;
  header.header2At = at - kPagesAt + 2 * sections.bytes.size();
  header.fileSize = kPagesAt + header.header2At + kHeaderSize;

  OdByteWriter out;
  const std::vector<uint8_t> start = odWriteDwgFileStart(file, places),
                             headerPage = writeFileHeader(header);
  const auto put = [&](const std::vector<uint8_t>& bytes) { out.put(bytes.data(), bytes.size()); };
  put(start), put(headerPage), put(map.bytes), put(map.bytes);
  for (const auto& page : pages) put(page);
  put(sections.bytes), put(sections.bytes), put(headerPage);
  return std::move(out.bytes);
}
