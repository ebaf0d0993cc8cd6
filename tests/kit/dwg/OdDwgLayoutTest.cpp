// What the format prescribes for the files that we write, recomputed from its description: nothing
// here uses the writer's code or its checksums.
#include <gmock/gmock.h>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgFormat.h"
#include "tests/support/samples.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Makes a drawing big enough for its objects to fill many pages, with 4000 circles of differing
// centres and radii from 1 to 7. It returns the whole file as bytes for the checks below.
Bytes written(OdDb::DwgVersion version) {
  odDbInitialize();
  odDwgInitialize();
  const OdDbDatabasePtr db = OdDbDatabase::create();
  db->summaryInfo.title = "Layout";
  db->thumbnail = OdBinaryData(3000, 7);
  auto* space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  for (int i = 0; i < 4000; ++i) {
    OdSmartPtr<OdDbCircle> circle = odNew<OdDbCircle>();
    circle->setCenter({i * 1.25, i * 0.75, 0});
    circle->setRadius(1 + i % 7);
    space->appendOdDbEntity(circle);
  }
  OdMemoryStream out;
  db->writeFile(&out, OdDb::kDwg, version, true);
  return out.bytes();
}

// Works bit by bit, lowest bit first, and starts at 0xC0C1. Slow but short, which suits a second
// opinion on the tables of a faster version.
uint16_t crc16(const uint8_t* p, size_t n) {
  unsigned crc = 0xC0C1;
  while (n--) {
    crc ^= *p++;
    for (int i = 0; i < 8; ++i) crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
  }
  return uint16_t(crc);
}

// The common CRC-32: it starts with all bits set, takes the lowest bit first and inverts the
// result.
uint32_t crc32(const uint8_t* p, size_t n) {
  uint32_t crc = ~0u;
  while (n--) {
    crc ^= *p++;
    for (int i = 0; i < 8; ++i) crc = crc & 1 ? crc >> 1 ^ 0xEDB88320 : crc >> 1;
  }
  return ~crc;
}

// Two running sums modulo 65521, as in Adler-32, but starting from a seed. Bytes 1 and 2 with seed
// 0 give low = 3 and high = 1 + 3 = 4, so 0x00040003. Passing one result as the next seed sums two
// stretches as if they were joined.
uint32_t pageSum(uint32_t seed, const uint8_t* p, size_t n) {
  uint32_t low = seed & 0xFFFF, high = seed >> 16;
  while (n--) {
    low = (low + *p++) % 0xFFF1;
    high = (high + low) % 0xFFF1;
  }
  return high << 16 | low;
}

// Copies the value because fields may stand at odd addresses. The bytes are taken in the machine's
// own order, so the checks need a little-endian one.
template <class T>
T at(const Bytes& bytes, size_t place) {
  T value;
  std::memcpy(&value, OdByteReader(bytes).slice(place, sizeof value).data(), sizeof value);
  return value;
}

// Every object that the map lists has a record there whose size and checksum fit.
void checkObjects(const Bytes& map, const Bytes& objects, size_t expected, bool hasHandleSize) {
  size_t found = 0;
  OdByteReader in(map);
  for (;;) {
    const size_t start = in.tell();
    const unsigned size = in.u8() << 8 | in.u8();
    ASSERT_LE(size, 2040u);
    // A block's size counts its own two bytes, but not the checksum behind it.
    const size_t end = start + size;
    // Both start at 0 again in each block, so a block can be read without those before it.
    int64_t handle = 0, offset = 0;
    // Numbers hold seven bits a byte, lowest first, and a set top bit means that more follow: 0x81
    // 0x01 is 1 + 128 = 129. The last byte of a signed one keeps its sign in bit 0x40 and only six
    // bits of value, so 0x41 is -1.
    const auto number = [&](bool isSigned) {
      int64_t v = 0;
      for (int shift = 0;; shift += 7) {
        const uint8_t b = in.u8();
        if (b & 0x80) {
          v |= int64_t(b & 0x7F) << shift;
          continue;
        }
        v |= int64_t(b & (isSigned ? 0x3F : 0x7F)) << shift;
        return isSigned && b & 0x40 ? -v : v;
      }
    };
    while (in.tell() < end) {
      const int64_t step = number(false);
      // Handles ascend strictly, so no object is listed twice within a block.
      ASSERT_GT(step, 0);
      handle += step;
      // Objects needn't lie in the order of their handles, so this step may be negative.
      offset += number(true);
      OdByteReader record(objects);
      record.seek(uint64_t(offset));
      uint32_t bytes = record.u16();
      // Sizes from 32768 on take a second word, which holds the bits from 15 up: 0x8001 and 0x0001
      // make 1 + 32768 = 32769.
      if (bytes & 0x8000) bytes = (bytes & 0x7FFF) | uint32_t(record.u16()) << 15;
      // Passes over the size of the handle part, byte by byte up to the first without a top bit.
      // The record's size doesn't count these bytes, but its checksum does.
      while (hasHandleSize && record.u8() & 0x80) {
      }
      record.skip(bytes);
      // The sum covers the record from its first size byte, not just the data.
      const size_t summed = record.tell() - size_t(offset);
      ASSERT_EQ(crc16(objects.data() + offset, summed), record.u16())
          << "object " << std::hex << handle;
      ++found;
    }
    ASSERT_EQ(crc16(map.data() + start, size), in.u8() << 8 | in.u8());
    // A block with nothing but its size ends the map. Its checksum has been verified by then, too.
    if (size == 2) break;
  }
  EXPECT_TRUE(in.atEnd());
  // A new drawing has objects of its own besides the circles, so the number is only a lower bound.
  EXPECT_GE(found, expected);
}

}  // namespace

TEST(OdDwgLayout, openSectionsUpTo2000) {
  for (OdDb::DwgVersion version : {OdDb::kR13, OdDb::kR14, OdDb::kR2000}) {
    SCOPED_TRACE(version);
    const Bytes file = written(version);
    const uint32_t locators = at<uint32_t>(file, 0x15);
    ASSERT_EQ(locators, version == OdDb::kR13 ? 3u : version == OdDb::kR14 ? 5u : 6u);
    // A locator has nine bytes: one for its number, four for the place and four for the size. The
    // checksum follows the last one, in R2000 at 25 + 9 * 6 = 79.
    const size_t headerEnd = 0x19 + 9 * locators;
    EXPECT_EQ(crc16(file.data(), headerEnd), at<uint16_t>(file, headerEnd));
    for (unsigned i = 0; i < 2; ++i) {  // header variables, classes
      const size_t place = at<uint32_t>(file, 0x1A + 9 * i),
                   size = at<uint32_t>(file, 0x1E + 9 * i);
      ASSERT_LE(place + size, file.size());
      const uint32_t inner = at<uint32_t>(file, place + 16);
      // Around the data stand a mark of 16 bytes, four bytes of size, two of checksum and another
      // mark: 16 + 4 + 2 + 16 = 38.
      ASSERT_EQ(inner + 38, size);
      // The size field is summed together with the data, hence the start at 16 and the four bytes
      // more.
      EXPECT_EQ(crc16(file.data() + place + 16, inner + 4), at<uint16_t>(file, place + 20 + inner));
      // The closing mark is the opening one with all its bits inverted.
      for (size_t k = 0; k < 16; ++k)
        EXPECT_EQ(file[place + k] ^ file[place + size - 16 + k], 0xFF);
    }
    const size_t map = at<uint32_t>(file, 0x1A + 18), mapSize = at<uint32_t>(file, 0x1E + 18);
    // The map's offsets count from the start of the file in these releases, so the whole file is
    // passed as the objects.
    checkObjects({file.begin() + long(map), file.begin() + long(map + mapSize)}, file, 4000, false);
    // Behind the map stands a second header, which tells its own place.
    EXPECT_EQ(file[map + mapSize], 0xD4);
  }
}

TEST(OdDwgLayout, packedPagesSince2004) {
  for (OdDb::DwgVersion version : {OdDb::kR2004, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018}) {
    SCOPED_TRACE(version);
    const Bytes file = written(version);
    Bytes header(file.begin() + 0x80, file.begin() + 0xEC);
    EXPECT_TRUE(std::equal(header.begin(), header.end(), file.end() - 0x6C))
        << "the copy at the end";
    // The header is masked with the bytes of a simple random sequence that starts from 1, and the
    // same XOR takes the mask off. The first step gives 0x29E2C0, so the first byte is XORed with
    // 0x29.
    uint32_t random = 1;
    for (uint8_t& b : header) {
      random = random * 0x343FD + 0x269EC3;
      b ^= uint8_t(random >> 16);
    }
    // The checksum was made while its own field was zero, so it is read first and then cleared.
    const uint32_t headerCrc = at<uint32_t>(header, 0x68);
    std::fill(header.end() - 4, header.end(), 0);
    EXPECT_EQ(crc32(header.data(), header.size()), headerCrc);
    EXPECT_EQ(at<uint64_t>(header, 0x34), file.size() - 0x6C);

    // Checks and unpacks one page of the file's own tables. Its sum runs over the 20 bytes of the
    // page header, with the sum's field cleared, and goes on over the data while still packed.
    const auto systemPage = [&](size_t place) {
      Bytes start(file.begin() + long(place), file.begin() + long(place) + 20);
      const uint32_t size = at<uint32_t>(start, 4), packed = at<uint32_t>(start, 8),
                     sum = at<uint32_t>(start, 16);
      std::fill(start.end() - 4, start.end(), 0);
      EXPECT_EQ(pageSum(pageSum(0, start.data(), 20), file.data() + place + 20, packed), sum);
      Bytes out(size);
      odDwgUnpack18(OdByteReader(file).slice(place + 20, packed), out.data(), size);
      return out;
    };
    // The pages follow each other without a gap up to the end that the header names.
    const Bytes pageMap = systemPage(at<uint64_t>(header, 0x54) + 0x100);
    std::map<uint32_t, size_t> places;
    size_t end = 0x100;
    // The map lists only numbers and sizes. A page's place is the sum of the sizes before it, so
    // the order of entries matters.
    for (size_t i = 0; i < pageMap.size(); i += 8) {
      places[at<uint32_t>(pageMap, i)] = end;
      EXPECT_EQ(end % 32, 0u);
      end += at<uint32_t>(pageMap, i + 4);
    }
    EXPECT_EQ(end, at<uint64_t>(header, 0x2C) + 0x100);
    // A number used twice would take one entry in places and make this count too small.
    EXPECT_EQ(places.size(), at<uint32_t>(header, 0x40));
    EXPECT_EQ(places.rbegin()->first, at<uint32_t>(header, 0x28));

    const Bytes sectionMap = systemPage(places.at(at<uint32_t>(header, 0x5C)));
    std::map<std::string, Bytes> sections;
    OdByteReader in(sectionMap);
    const uint32_t count = in.u32();
    in.skip(16);
    for (uint32_t i = 0; i < count; ++i) {
      const uint64_t size = in.u64();
      const uint32_t pages = in.u32(), pageSize = in.u32();
      in.u32();
      const bool packed = in.u32() == 2;
      const uint32_t id = in.u32();
      in.u32();
      const std::string name(reinterpret_cast<const char*>(in.take(64)));
      // Rounded up: 10 bytes in pages of 4 need (10 + 3) / 4 = 3 pages.
      EXPECT_EQ(pages, (size + pageSize - 1) / pageSize) << name;
      // There is room for full pages, as unpacking may fill the last one to its end. The surplus
      // is cut off below.
      Bytes all(size_t(pages) * pageSize);
      for (uint32_t p = 0; p < pages; ++p) {
        const size_t place = places.at(in.u32());
        const uint32_t dataSize = in.u32();
        EXPECT_EQ(in.u64(), uint64_t(p) * pageSize);
        Bytes page(file.begin() + long(place), file.begin() + long(place) + 32);
        for (size_t k = 0; k < 32; k += 4) {
          // The mask of a page header contains the page's own address, so a header copied to
          // another place can't be read there.
          const uint32_t plain = at<uint32_t>(page, k) ^ 0x4164536B ^ uint32_t(place);
          std::memcpy(page.data() + k, &plain, 4);
        }
        EXPECT_EQ(at<uint32_t>(page, 0), 0x4163043Bu);
        EXPECT_EQ(at<uint32_t>(page, 4), id);
        EXPECT_EQ(at<uint32_t>(page, 8), dataSize);
        const uint32_t headerSum = at<uint32_t>(page, 0x18), dataSum = at<uint32_t>(page, 0x1C);
        EXPECT_EQ(pageSum(0, file.data() + place + 32, dataSize), dataSum) << name;
        std::fill(page.begin() + 0x18, page.begin() + 0x1C, 0);
        // The data's sum is the seed of the header's, so the two depend on each other. The
        // header's own field counts as zero, while the data's sum stays in.
        EXPECT_EQ(pageSum(dataSum, page.data(), 32), headerSum) << name;
        const OdByteReader data = OdByteReader(file).slice(place + 32, dataSize);
        if (packed)
          odDwgUnpack18(data, all.data() + size_t(p) * pageSize, pageSize);
        else
          std::memcpy(all.data(), data.data(), dataSize);
      }
      all.resize(size);
      sections[name] = all;
    }
    checkObjects(sections["AcDb:Handles"], sections["AcDb:AcDbObjects"], 4000,
                 version >= OdDb::kR2010);
    // The plain start of the file points at the preview and the summary information.
    EXPECT_EQ(file[at<uint32_t>(file, 0x0D)], 0x1F);
    // The six letters of "Layout" and the zero that ends them.
    EXPECT_EQ(at<uint16_t>(file, at<uint32_t>(file, 0x20)), 7) << "the title's length";
  }
}

namespace {

// Words of the error-correcting code: the polynomial of 255 bytes, lowest power first, has the
// first powers of 2 as roots.
bool isCodeWord(const std::array<uint8_t, 255>& word, unsigned polynomial, unsigned checks) {
  // Multiplies in the field of 256 elements: additions are XORs, and a product that outgrows eight
  // bits is reduced by the polynomial. With 0x11D, 0x80 times 2 becomes 0x100 ^ 0x11D = 0x1D.
  const auto times = [&](unsigned a, unsigned b) {
    unsigned product = 0;
    for (; b; b >>= 1) {
      if (b & 1) product ^= a;
      a <<= 1;
      if (a & 0x100) a ^= polynomial;
    }
    return product;
  };
  unsigned root = 1;
  for (unsigned i = 0; i < checks; ++i) {
    // Multiplied before its first use, so the roots tested are 2, 4, 8 and so on, not 1.
    root = times(root, 2);
    unsigned value = 0;
    // Horner's scheme from byte 254 down to byte 0. Any remainder means that the word is damaged.
    for (unsigned k = 255; k--;) value = times(value, root) ^ word[k];
    if (value) return false;
  }
  return true;
}

// Collects words whose bytes are stored in turn: of three words, the second has its bytes at place
// + 1, + 4 and + 7. The check bytes at each word's end are left out, so 16 of them leave 239 bytes
// of data. A damaged word is reported, and its data are still returned.
Bytes interleaved(const Bytes& file, size_t place, size_t words, unsigned polynomial,
                  unsigned checks) {
  Bytes data;
  for (size_t w = 0; w < words; ++w) {
    std::array<uint8_t, 255> word;
    for (size_t i = 0; i < 255; ++i) word[i] = file.at(place + i * words + w);
    EXPECT_TRUE(isCodeWord(word, polynomial, checks))
        << "word " << w << " at " << std::hex << place;
    data.insert(data.end(), word.begin(), word.end() - checks);
  }
  return data;
}

// Puts bytes into the order in which the sums of R2007 take them: pairs from the back to the front
// within eight bytes, then the same within four. Up to three bytes at the end stay as they are, so
// 13 bytes are taken as 8 + 4 + 1.
Bytes inPairs(const uint8_t* p, size_t n) {
  Bytes out;
  size_t i = 0;
  for (; i + 8 <= n; i += 8)
    for (int k : {6, 7, 4, 5, 2, 3, 0, 1}) out.push_back(p[i + size_t(k)]);
  if (i + 4 <= n) {
    for (int k : {2, 3, 0, 1}) out.push_back(p[i + size_t(k)]);
    i += 4;
  }
  out.insert(out.end(), p + i, p + n);
  return out;
}

uint64_t crc64(const uint8_t* p, size_t n) {
  // The start value is derived from the length, so the same sum can't fit data that were cut or
  // padded with zeros by mere chance of a fixed start.
  const uint64_t first = n * 0x343FD + 0x269EC3, second = first * 0x343FD + 0x269EC3;
  uint64_t crc = ~(second << 32 | first);
  for (uint8_t b : inPairs(p, n)) {
    crc ^= b;
    for (int i = 0; i < 8; ++i) crc = crc & 1 ? crc >> 1 ^ 0x95AC9329AC4BC9B5u : crc >> 1;
  }
  return crc;
}

// Unlike crc64 it takes the highest bit first, has another polynomial and inverts the result. Its
// start depends on the length as well.
uint64_t headerCrc64(const uint8_t* p, size_t n) {
  uint64_t crc = ~((n * 0x343FD + 0x269EC3) * 0x1000343FD + n + 0x269EC3);
  for (uint8_t b : inPairs(p, n)) {
    crc ^= uint64_t(b) << 56;
    for (int i = 0; i < 8; ++i) crc = crc >> 63 ? crc << 1 ^ 0x42F0E1EBA9EA3693u : crc << 1;
  }
  return ~crc;
}

void checkPagesOf2007(const Bytes& file, size_t objects) {
  EXPECT_TRUE(std::equal(file.begin() + 0x80, file.begin() + 0x480, file.end() - 0x400))
      << "the copy at the end";
  // The first 32 of the decoded bytes tell about the rest: the checksum at 16, the packed size at
  // 24. The packed header follows them.
  const Bytes start = interleaved(file, 0x80, 3, 0x169, 16);
  Bytes raw(0x110);
  odDwgUnpack21(OdByteReader(start).slice(32, at<uint32_t>(start, 24)), raw.data(), raw.size());
  // The unpacked header is a row of 34 numbers of eight bytes, asked for by index. The last, 33,
  // is its own checksum and counts as zero in it.
  const auto header = [&](size_t field) { return at<uint64_t>(raw, field * 8); };
  EXPECT_EQ(header(1), file.size());
  EXPECT_EQ(headerCrc64(start.data() + 32, at<uint32_t>(start, 24)), at<uint64_t>(start, 16));
  Bytes unchecked = raw;
  std::fill(unchecked.end() - 8, unchecked.end(), 0);
  EXPECT_EQ(headerCrc64(unchecked.data(), unchecked.size()), header(33));

  const auto systemPage = [&](size_t place, uint64_t packed, uint64_t size, uint64_t copies,
                              uint64_t packedCrc, uint64_t crc) {
    // Each copy is padded to a multiple of eight bytes: 13 packed bytes take 16. The copies follow
    // one another before they are split into words of 239 data bytes.
    const uint64_t unit = (packed + 7) / 8 * 8;
    const Bytes data = interleaved(file, 0x480 + place, (unit * copies + 238) / 239, 0x169, 16);
    for (uint64_t c = 1; c < copies; ++c)
      EXPECT_TRUE(
          std::equal(data.begin(), data.begin() + long(packed), data.begin() + long(unit * c)));
    EXPECT_EQ(crc64(data.data(), packed), packedCrc);
    Bytes out(size);
    // Data that packing wouldn't make smaller are stored as they are, which equal sizes tell.
    if (packed < size)
      odDwgUnpack21({data.data(), packed}, out.data(), size);
    else
      std::copy_n(data.begin(), size, out.begin());
    EXPECT_EQ(crc64(out.data(), size), crc);
    return out;
  };
  const Bytes pageMap =
      systemPage(header(7), header(10), header(11), header(3), header(2), header(16));
  std::map<uint64_t, size_t> places;
  size_t end = 0;
  for (size_t i = 0; i < pageMap.size(); i += 16) {
    // Places count from the first page, which is why 0x480 is added wherever the file is read.
    places[at<uint64_t>(pageMap, i + 8)] = end;
    end += at<uint64_t>(pageMap, i);
  }
  EXPECT_EQ(end, header(9)) << "the header's copy follows the last page";
  const Bytes sectionMap =
      systemPage(places.at(header(24)), header(22), header(25), header(27), header(26), header(21));
  std::map<std::u16string, Bytes> sections;
  OdByteReader in(sectionMap);
  uint64_t count = 0;
  for (; in.left(); ++count) {
    const uint64_t size = in.u64();
    in.skip(24);
    const uint64_t nameSize = in.u64();
    in.skip(8);
    const uint64_t encoding = in.u64(), pages = in.u64();
    // The size is in bytes and includes the closing zero, which thus becomes part of the name.
    const std::u16string name(reinterpret_cast<const char16_t*>(in.take(nameSize)), nameSize / 2);
    Bytes all(size);
    for (uint64_t p = 0; p < pages; ++p) {
      const uint64_t from = in.u64();
      in.skip(8);
      const size_t place = places.at(in.u64());
      const uint64_t plainSize = in.u64(), packed = in.u64(), sum = in.u64(), crc = in.u64();
      Bytes data(file.begin() + long(0x480 + place), file.begin() + long(0x480 + place + packed));
      // Pages with this encoding use a weaker code than the system pages: four check bytes and 251
      // of data in a word. Packed data of 1000 bytes need (1000 + 250) / 251 = 4 words.
      if (encoding == 4)
        data = interleaved(file, 0x480 + place, ((packed + 7) / 8 * 8 + 250) / 251, 0x11D, 4);
      EXPECT_EQ(crc64(data.data(), packed), crc);
      // Decoded words may hold padding behind the data, so only the packed size is taken.
      Bytes plain(data.begin(), data.begin() + long(packed));
      if (packed < plainSize) {
        plain.resize(plainSize);
        odDwgUnpack21({data.data(), packed}, plain.data(), plainSize);
      }
      const Bytes ordered = inPairs(plain.data(), plain.size());
      // This sum is taken over the unpacked bytes, with a seed made from their number, while the
      // checksum above covers the packed ones.
      EXPECT_EQ(pageSum(uint32_t(plainSize) * 0x343FD + 0x269EC3, ordered.data(), ordered.size()),
                sum);
      // Each page names its offset in the section, so the pages needn't come in order.
      std::copy(plain.begin(), plain.end(), all.begin() + long(from));
    }
    sections[name] = all;
  }
  EXPECT_EQ(count, header(20));
  // The lengths are given because the names keep their closing zero: 12 letters and 1, 16 letters
  // and 1. Without them the string would end before the zero and the lookup would find nothing.
  checkObjects(sections[std::u16string(u"AcDb:Handles\0", 13)],
               sections[std::u16string(u"AcDb:AcDbObjects\0", 17)], objects, false);
}

}  // namespace

TEST(OdDwgLayout, errorCorrectingPagesOf2007) { checkPagesOf2007(written(OdDb::kR2007), 4000); }

// What is asked of our files is what those of other programs do.
TEST(OdDwgLayout, realFilesOf2007PassTheSameChecks) {
  for (const char* name : {"r2007.dwg", "dwg/multileaders.dwg", "dwg/r2007-large.dwg"}) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const QByteArray file = readFile(path);
    // How many objects the samples hold isn't fixed here, so 100 is just a low bound that shows
    // the map was really walked.
    checkPagesOf2007(Bytes(file.begin(), file.end()), 100);
  }
}
