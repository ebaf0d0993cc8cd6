// damage DRAWING OUT SEED: writes a copy of a drawing with random bytes changed inside its records.
// What is packed is unpacked first and checksums are made right again, so that the damage reaches
// the code that reads the records. The same seed does the same damage.
#include <zip.h>
#include <zlib.h>

#include <QFile>
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <random>

#include "dgn/source/io/DgZlib.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/io/storage/SstgFile.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgObjectMap.h"

namespace {

using Bytes = std::vector<uint8_t>;

std::mt19937_64 dice;
size_t below(size_t end) { return dice() % end; }

// From one change to some hundred: few let the reading get far, many try many records at once.
size_t numberOfChanges() { return size_t(1) << below(9); }

// Digits stay digits, for a text that is no number ends at its first check.
void change(uint8_t& byte, bool isText) {
  constexpr uint8_t kExtremes[] = {0, 0x7F, 0x80, 0xFF};
  if (isText && byte >= '0' && byte <= '9')
    byte = uint8_t("0123456789-e"[below(12)]);
  else if (below(3) == 0)
    byte = kExtremes[below(std::size(kExtremes))];
  else
    byte ^= uint8_t(below(2) ? 1 << below(8) : 1 + below(255));
}

void changeSome(Bytes& bytes, size_t from, size_t changes) {
  if (from >= bytes.size()) return;
  const bool isText = std::count(bytes.begin() + from, bytes.end(), 0) == 0;
  while (changes--) change(bytes[from + below(bytes.size() - from)], isText);
}

void write(const char* path, const Bytes& bytes) {
  QFile file(path);
  if (!file.open(QIODevice::WriteOnly)) throw OdError(eFileAccessErr);
  file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
}

// Every stream that is packed behind a plain start gets its share of the changes.
void damageDesign(SstgFile& file, const char* out) {
  struct Stream {
    uint32_t number;
    uint64_t plainSize;
    Bytes content;
  };
  std::vector<Stream> streams;
  std::vector<size_t> sizes;
  for (uint32_t number = 0; number < file.count(); ++number) {
    const Bytes* stored = file.entry(number).isStorage() ? nullptr : file.read(number);
    for (const uint64_t plainSize : {0, 16, 20}) try {
        if (!stored || stored->size() <= plainSize) break;
        streams.push_back({number, plainSize, unpackStream(*stored, plainSize)});
        sizes.push_back(streams.back().content.size());
        break;
      } catch (const OdError&) {
      }
  }
  std::discrete_distribution<size_t> bySize(sizes.begin(), sizes.end());
  for (size_t n = streams.empty() ? 0 : 4 * numberOfChanges(); n; --n) {
    Stream& stream = streams[bySize(dice)];
    changeSome(stream.content, stream.plainSize, 1);
  }
  for (const Stream& s : streams) file.edit(s.number) = packStream(s.content, s.plainSize);
  file.save(out);
}

// Before 2004 the objects stand openly in the file; later the container is written anew.
void damageDrawing(const Bytes& bytes, const char* out) {
  OdDwgFaults faults(true);
  OdDwgFile file = odReadDwgFile(OdByteReader(bytes), faults);
  const OdByteReader section = file.section(OdDwgSection::kObjects);
  Bytes objects(section.data(), section.data() + section.size());
  const std::vector<OdDwgMapEntry> map =
      odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults);
  for (size_t n = map.empty() ? 0 : numberOfChanges(); n; --n) try {
      const uint64_t at = map[below(map.size())].offset;
      const OdDwgRecord record = odReadDwgRecord(OdByteReader(objects), at, file.release);
      const uint64_t end = at + record.summed.size();
      if (record.data.size()) change(objects[end - 1 - below(record.data.size())], false);
      const uint16_t sum = odDwgCrc16(kDwgCrcSeed, &objects[at], end - at);
      std::memcpy(&objects[end], &sum, sizeof sum);
    } catch (const OdError&) {  // the map of a drawing that is damaged already
    }
  if (file.release < OdDb::kR2004) return write(out, objects);
  file.add(OdDwgSection::kObjects, std::move(objects));
  write(out, odWriteDwgFile(file));
}

// A stream of graphics may hold a packed one behind its first records. False: it doesn't.
bool damagePackedRest(Bytes& bytes) {
  constexpr size_t kLatestStart = 200;
  for (size_t at = 0; at < std::min(kLatestStart, bytes.size()); ++at) try {
      const OdByteReader rest = OdByteReader(bytes).slice(at, bytes.size() - at);
      Bytes content = uncompressToString(rest, UINT32_MAX);
      changeSome(content, 0, numberOfChanges());
      const Bytes packed = compressToString(content.data(), content.size());
      bytes.resize(at);
      bytes.insert(bytes.end(), packed.begin(), packed.end());
      return true;
    } catch (const OdError&) {
    }
  return false;
}

// One part of the package, a large one rather than a small one. What stands before the archive
// tells the format, and is kept.
void damagePackage(const Bytes& bytes, const char* out) {
  write(out, bytes);
  zip_t* zip = zip_open(out, 0, nullptr);
  if (!zip) throw OdError(eFileAccessErr);
  std::vector<zip_uint64_t> sizes;
  for (zip_stat_t part; zip_stat_index(zip, sizes.size(), 0, &part) == 0;)
    sizes.push_back(part.size);
  const size_t index = std::discrete_distribution<size_t>(sizes.begin(), sizes.end())(dice);
  Bytes content(sizes[index]);
  zip_file_t* part = zip_fopen_index(zip, index, 0);
  zip_fread(part, content.data(), content.size());
  zip_fclose(part);
  if (!damagePackedRest(content)) changeSome(content, 0, numberOfChanges());
  zip_file_replace(zip, index, zip_source_buffer(zip, content.data(), content.size(), 0), 0);
  if (zip_close(zip) != 0) throw OdError(eFileAccessErr);

  QFile archive(out);
  archive.open(QIODevice::ReadOnly);
  const QByteArray written = archive.readAll();
  const char kArchiveStart[] = {'P', 'K', 3, 4};
  Bytes all(bytes.begin(),
            std::search(bytes.begin(), bytes.end(), kArchiveStart, kArchiveStart + 4));
  all.insert(all.end(), written.begin(), written.end());
  write(out, all);
}

}  // namespace

int main(int argc, char** argv) try {
  QFile in(argc == 4 ? argv[1] : "");
  if (!in.open(QIODevice::ReadOnly)) {
    fputs("damage DRAWING OUT SEED\n", stderr);
    return 2;
  }
  const QByteArray content = in.readAll();
  Bytes bytes(content.begin(), content.end());
  const char* out = argv[2];
  dice.seed(strtoull(argv[3], nullptr, 10));
  if (SstgFile design; design.parse(bytes) == kSstgOk) {
    damageDesign(design, out);
  } else if (content.startsWith("AC10") && content.left(6) >= "AC1012") {
    damageDrawing(bytes, out);
  } else if (content.left(16).contains("PK\3\4")) {
    damagePackage(bytes, out);
  } else {
    changeSome(bytes, 0, numberOfChanges());
    write(out, bytes);
  }
  return 0;
} catch (const OdError& e) {
  fprintf(stderr, "damage: %s\n", qUtf8Printable(e.description()));
  return 1;
}
