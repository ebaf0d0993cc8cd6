/*
 * Parses a compound file image into entries and sector tables, and lays out a new image from the
 * entries. parse() runs Loader on a fresh object: tables first, then the directory, then a check
 * of the streams' chains, whose bytes stay in the image until read() or copy() gathers them.
 * Changes go to an entry's own data, and from then on `loaded` makes that count instead of the
 * chain. Saving loads the streams, and Writer numbers the sectors anew, so nothing of the old
 * layout is kept. An entry's number is its index in entries_, with the root at 0.
 */
#include "dgn/source/io/storage/SstgFile.h"

#include <QDateTime>
#include <QFile>
#include <QSaveFile>
#include <algorithm>

namespace {

// chain() takes kFree and kEndOfChain as a proper end; kNoSector lies beyond the end of the table
// and makes it report a broken chain instead.
constexpr uint32_t kFree = 0xFFFFFFFF, kEndOfChain = 0xFFFFFFFE, kDifatSector = 0xFFFFFFFC,
                   kNoSector = kDifatSector;  // leads nowhere
constexpr uint32_t kNoEntry = 0xFFFFFFFF, kFirstSpecial = 0x80000000;
constexpr uint64_t kEntrySize = 128, kHeaderDifat = 109;

// As it stands in the file.
struct Header {
  uint8_t signature[8] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
  uint8_t classId[16] = {};
  uint16_t minorVersion = 0x3E, majorVersion = 3, byteOrder = 0xFFFE;
  uint16_t sectorShift = 9, miniSectorShift = 6;
  uint8_t reserved[6] = {};
  uint32_t directorySectors = 0;  // 0 in version 3
  uint32_t fatSectors = 0, firstDirectory = 0, transaction = 0, miniCutoff = 4096;
  uint32_t firstMiniFat = 0, miniFatSectors = 0, firstDifat = kEndOfChain, difatSectors = 0;
  uint32_t fat[kHeaderDifat] = {};  // the first sectors of the table; the others stand in the difat
};
// The header is copied to and from the file as raw memory, so its fields must lie without padding:
// 76 bytes of fields and 109 * 4 = 436 of table make 512.
static_assert(sizeof(Header) == 512);

uint64_t ceilDiv(uint64_t a, uint64_t b) { return (a + b - 1) / b; }

uint64_t currentFileTime() {
  return uint64_t(QDateTime::currentMSecsSinceEpoch()) * 10000 + 116444736000000000;
}

}  // namespace

// Two names count as equal when neither is less, so "Data" and "DATA" are one name to find() and
// create().
bool sstgNameLess(const OdString& a, const OdString& b) {
  if (a.size() != b.size()) return a.size() < b.size();
  for (int i = 0; i < a.size(); ++i) {
    const QChar x = a[i].toUpper(), y = b[i].toUpper();
    if (x != y) return x < y;
  }
  return false;
}

SstgFile::SstgFile() {
  entries_.emplace_back();
  entries_[0].name = "Root Entry";
  entries_[0].type = SstgEntry::kRoot;
  entries_[0].loaded = true;
}

// Reads the sector tables and the directory. Every chain is followed once, and no sector may belong
// to two of them: so all streams together are never larger than the file. Only the header and the
// directory have to be whole; other damage costs the streams that it lies in.
struct SstgFile::Loader {
  SstgFile& f;
  OdByteReader in;
  uint64_t sectors = 0;
  int majorVersion = 3;
  std::vector<bool> taken;

  explicit Loader(SstgFile& file) : f(file), in(file.bytes_) {}

  OdByteReader sector(uint32_t n) const {
    if (n >= sectors) throw OdError(eEndOfFile);
    const uint64_t at = (uint64_t(n) + 1) * f.sectorSize_;
    return in.slice(at,
                    std::min<uint64_t>(f.sectorSize_, in.size() - at));  // the last may be cut off
  }

  // As far as it can be followed.
  std::vector<uint32_t> chain(uint32_t start, bool* broken = nullptr) {
    // `taken` spans all chains, so this ends at a loop as well as at a sector of another chain;
    // what was gathered before stays in the result.
    std::vector<uint32_t> out;
    for (uint32_t n = start; n != kEndOfChain && n != kFree; n = f.fat_[n]) {
      if (n >= f.fat_.size() || n >= sectors || taken[n]) {
        if (broken) *broken = true;
        break;
      }
      taken[n] = true;
      out.push_back(n);
    }
    return out;
  }

  void table(const std::vector<uint32_t>& from, std::vector<uint32_t>& into) {
    for (uint32_t n : from) {
      // Each listed sector fills exactly its share of the table, and whatever it lacks becomes
      // kNoSector. If the second of three 512-byte sectors is missing, the entries of the third
      // still start at index 256.
      const size_t end = into.size() + f.sectorSize_ / 4;
      if (n < sectors)
        for (OdByteReader s = sector(n); s.left() >= 4;) into.push_back(s.u32());
      into.resize(end, kNoSector);
    }
  }

  void load() {
    Header h;
    std::memcpy(&h, in.slice(0, sizeof h).data(), sizeof h);
    majorVersion = h.majorVersion;
    const int shift = h.sectorShift, miniShift = h.miniSectorShift;
    // A sector must hold a directory entry, and a file of one sector of it must be worth reading.
    if (shift < 7 || shift > 20 || miniShift > shift) throw OdError(eInvalidInput);
    f.sectorSize_ = 1u << shift;
    f.miniSectorSize_ = 1u << miniShift;
    // A last sector that is cut off counts too: 1300 bytes in sectors of 512 give 2 sectors after
    // the header, the second with 276 bytes.
    sectors = in.size() <= f.sectorSize_ ? 0 : ceilDiv(in.size() - f.sectorSize_, f.sectorSize_);
    taken.resize(sectors);

    f.miniCutoff_ = h.miniCutoff;
    if (h.fatSectors > sectors) throw OdError(eEndOfFile);

    std::vector<uint32_t> fatList(h.fat, h.fat + std::min<uint64_t>(h.fatSectors, kHeaderDifat));
    // The header lists at most 109 sectors of the table, so this runs only for longer ones. The
    // last 4 bytes of each difat sector lead to the next, which leaves 127 numbers in one of 512
    // bytes. A gap here refuses the file, since the table would be incomplete.
    for (uint32_t nextDifat = h.firstDifat; fatList.size() < h.fatSectors;) {
      if (nextDifat >= sectors || taken[nextDifat]) throw OdError(eEndOfFile);
      taken[nextDifat] = true;
      OdByteReader s = sector(nextDifat);
      while (s.left() > 4 && fatList.size() < h.fatSectors) fatList.push_back(s.u32());
      s.seek(f.sectorSize_ - 4);
      nextDifat = s.u32();
    }
    table(fatList, f.fat_);
    if (h.miniFatSectors) table(chain(h.firstMiniFat), f.miniFat_);
    bool broken = false;
    const std::vector<uint32_t> directorySectors = chain(h.firstDirectory, &broken);
    if (broken) throw OdError(eEndOfFile);
    directory(directorySectors);
    streams();
  }

  struct Links {
    uint32_t left = kNoEntry, right = kNoEntry, child = kNoEntry;
    bool broken = false;
  };

  void directory(const std::vector<uint32_t>& chain) {
    std::vector<SstgEntry> all;
    std::vector<Links> links;
    for (uint32_t n : chain)
      for (OdByteReader s = sector(n); s.left() >= kEntrySize;) {
        links.emplace_back();
        all.push_back(read(s.part(kEntrySize), links.back()));
      }
    if (all.empty() || !(all[0].type == SstgEntry::kRoot || all[0].type == SstgEntry::kStorage))
      throw OdError(eInvalidInput);

    // Entries are renumbered as they are reached; what is reached twice counts the first time.
    std::vector<bool> seen(all.size());
    std::vector<SstgEntry> reached;
    struct Step {
      uint32_t entry, parent;
    };
    // Walks the trees with a stack of its own, so that a deep tree can't exhaust the call stack.
    // `entry` is a number in the file, `parent` one in `reached`; the root is taken first and so
    // becomes 0.
    std::vector<Step> stack{{0, kNoEntry}};
    while (!stack.empty()) {
      const Step at = stack.back();
      stack.pop_back();
      if (at.entry >= all.size()) {
        // Its name is lost too. Higher numbers stand for none, or for a link that is told anyway.
        if (at.entry < kFirstSpecial) f.lostEntries_.push_back(OdString("%1").arg(at.entry));
        continue;
      }
      if (seen[at.entry]) continue;
      seen[at.entry] = true;
      const Links& l = links[at.entry];
      if (at.parent != kNoEntry) {  // the root has nothing beside it
        stack.push_back({l.left, at.parent});
        stack.push_back({l.right, at.parent});
      }
      if (all[at.entry].type == SstgEntry::kUnallocated) continue;
      if (l.broken) f.lostEntries_.push_back(all[at.entry].name);
      const auto number = uint32_t(reached.size());
      if (at.parent != kNoEntry) reached[at.parent].children.push_back(number);
      if (all[at.entry].isStorage()) stack.push_back({l.child, number});
      reached.push_back(std::move(all[at.entry]));
    }
    for (size_t i = 0; i < all.size(); ++i)
      if (!seen[i] && all[i].type != SstgEntry::kUnallocated) f.lostEntries_.push_back(all[i].name);
    // find() searches by halves in this order, so the order of the file's own tree isn't relied
    // on. Of entries with one name, the one reached first stays first and is what find() gives.
    for (SstgEntry& e : reached)
      std::stable_sort(e.children.begin(), e.children.end(), [&](uint32_t a, uint32_t b) {
        return sstgNameLess(reached[a].name, reached[b].name);
      });
    f.entries_ = std::move(reached);
  }

  SstgEntry read(OdByteReader s, Links& links) {
    SstgEntry e;
    OdByteReader name = s.part(64);
    // The stored length is in bytes and counts the closing zero: "Root Entry" has 22, and 22 / 2 -
    // 1 = 10. A length of 0 gives -1, which is raised to 0.
    const int units = std::min(std::max(0, s.u16() / 2 - 1), kMaxNameUnits);
    for (int i = 0; i < units; ++i) {
      const uint16_t unit = name.u16();
      if (!unit) break;
      e.name += QChar(unit);
    }
    const uint8_t type = s.u8();
    s.skip(1);
    // Braces fix the order of the three reads; as arguments of a function call they could run in
    // any order.
    links = {s.u32(), s.u32(), s.u32(), false};
    if (type != SstgEntry::kUnallocated) {
      links.broken = type > SstgEntry::kStream && type != SstgEntry::kRoot;
      for (uint32_t link : {links.left, links.right, links.child})
        links.broken |= link >= kFirstSpecial && link != kNoEntry;
    }
    // Reads as an empty stream; the entries beside it stay within reach.
    if (links.broken) return e;
    e.type = SstgEntry::Type(type);
    if (type == SstgEntry::kUnallocated) links = {};
    std::memcpy(e.classId.data(), s.take(16), 16);
    e.stateBits = s.u32();
    e.created = s.u64();
    e.modified = s.u64();
    e.start = s.u32();
    e.size = majorVersion < 4 ? s.u32() : s.u64();
    return e;
  }

  void streams() {
    SstgEntry& root = f.entries_[0];
    // The root's chain holds the mini stream, so its sectors are claimed before those of any other
    // stream. Storages get size 0 below and so pass as undamaged without a sector being looked at.
    for (uint32_t n : chain(root.start)) {
      const OdByteReader s = sector(n);
      f.miniStream_.insert(f.miniStream_.end(), s.data(), s.data() + s.size());
    }
    std::vector<bool> miniTaken(f.miniFat_.size());
    for (SstgEntry& e : f.entries_) {
      if (e.isStorage()) e.size = 0;
      const bool mini = e.size < f.miniCutoff_;
      const std::vector<uint32_t>& next = mini ? f.miniFat_ : f.fat_;
      std::vector<bool>& used = mini ? miniTaken : taken;
      uint64_t there = 0;
      // Only checks and claims sectors; readChain() later repeats the walk without these tests.
      // The last sector needs to hold no more than the rest: a stream of 5000 bytes in sectors of
      // 512 takes 9 whole ones and 392 bytes of a tenth.
      for (uint32_t n = e.start; there < e.size; n = next[n]) {
        if (n >= next.size() || n >= used.size() || used[n]) break;
        used[n] = true;
        const uint64_t unit = mini ? f.miniSectorSize_ : f.sectorSize_;
        const uint64_t at = mini ? n * unit : (n + uint64_t(1)) * unit;
        const uint64_t end = mini ? f.miniStream_.size() : in.size();
        const uint64_t wanted = std::min(unit, e.size - there);
        if (at + wanted > end) break;
        there += wanted;
      }
      e.damaged = there < e.size;
    }
  }
};

SstgStatus SstgFile::open(const OdString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return kSstgCannotOpen;
  std::vector<uint8_t> bytes(uint64_t(file.size()));
  if (file.read(reinterpret_cast<char*>(bytes.data()), file.size()) != file.size())
    return kSstgIoFailure;
  return parse(std::move(bytes));
}

SstgStatus SstgFile::parse(std::vector<uint8_t> bytes) {
  if (bytes.size() < 76) return kSstgIoFailure;
  if (std::memcmp(bytes.data(), Header().signature, 8) || bytes[28] != 0xFE || bytes[29] != 0xFF)
    return kSstgNotCompoundFile;
  SstgFile fresh;
  fresh.entries_.clear();
  fresh.bytes_ = std::move(bytes);
  try {
    Loader(fresh).load();
  } catch (const OdError&) {
    return kSstgCorrupt;
  }
  *this = std::move(fresh);
  return kSstgOk;
}

uint32_t SstgFile::find(uint32_t storage, const OdString& name) const {
  const std::vector<uint32_t>& list = entries_[storage].children;
  auto it = std::lower_bound(
      list.begin(), list.end(), name,
      [&](uint32_t n, const OdString& wanted) { return sstgNameLess(entries_[n].name, wanted); });
  // lower_bound gives the first name that isn't less than the wanted one; it is the same name only
  // if it isn't greater either. 0 can mean none because the root is nobody's child.
  return it != list.end() && !sstgNameLess(name, entries_[*it].name) ? *it : 0;
}

SstgStatus SstgFile::create(uint32_t storage, const OdString& name, SstgEntry::Type type,
                            uint32_t& number) {
  if (name.isEmpty() || name.size() > kMaxNameUnits || !entries_[storage].isStorage())
    return kSstgIllegalCall;
  if (find(storage, name)) return kSstgNameExists;
  number = count();
  SstgEntry e;
  e.name = name;
  e.type = type;
  e.created = e.modified = currentFileTime();
  e.loaded = true;
  entries_.push_back(std::move(e));
  // Taken only after push_back, which may move all entries and would leave an earlier reference
  // dangling.
  std::vector<uint32_t>& list = entries_[storage].children;
  list.insert(std::lower_bound(list.begin(), list.end(), name,
                               [&](uint32_t n, const OdString& wanted) {
                                 return sstgNameLess(entries_[n].name, wanted);
                               }),
              number);
  return kSstgOk;
}

const std::vector<uint8_t>* SstgFile::read(uint32_t stream) {
  SstgEntry& e = entries_[stream];
  if (e.damaged) return nullptr;
  if (!e.loaded) {
    e.data = readChain(e);
    e.loaded = true;
  }
  return &e.data;
}

std::vector<uint8_t> SstgFile::copy(uint32_t stream) const {
  const SstgEntry& e = entries_[stream];
  return e.loaded ? e.data : readChain(e);
}

std::vector<uint8_t>& SstgFile::edit(uint32_t stream) {
  // For a damaged stream read() gives null and leaves the data empty, so writing starts it afresh.
  // The old size and start stay behind, unused once `loaded` is set.
  read(stream);
  SstgEntry& e = entries_[stream];
  e.damaged = false;
  e.loaded = true;
  e.modified = currentFileTime();
  return e.data;
}

// The chain was checked when the file was read.
std::vector<uint8_t> SstgFile::readChain(const SstgEntry& e) const {
  std::vector<uint8_t> out;
  out.reserve(e.size);
  // Must be the same test as in Loader::streams(), or another chain than the checked one would be
  // followed. An empty stream looks up no sector, since the loop is bounded by the size.
  const bool mini = e.size < miniCutoff_;
  const uint32_t unit = mini ? miniSectorSize_ : sectorSize_;
  const auto* base = mini ? miniStream_.data() : bytes_.data() + unit;
  for (uint32_t n = e.start; out.size() < e.size; n = (mini ? miniFat_ : fat_)[n]) {
    const uint64_t part = std::min<uint64_t>(unit, e.size - out.size());
    out.insert(out.end(), base + uint64_t(n) * unit, base + uint64_t(n) * unit + part);
  }
  return out;
}

// Lays the file out: streams, mini stream, directory, mini FAT, FAT, DIFAT.
struct SstgFile::Writer {
  SstgFile& f;
  OdByteWriter out;
  uint64_t sectorSize = 512;
  // fat[n] describes sector n, so fat grows in step with `out`; start[i] is the first sector of
  // entry i, or its first mini sector when the stream is small.
  std::vector<uint32_t> fat, miniFat, start;
  std::vector<uint8_t> miniStream;

  struct Node {
    uint32_t left = kNoEntry, right = kNoEntry, child = kNoEntry;
    uint8_t black = 1;
  };
  std::vector<Node> nodes;

  explicit Writer(SstgFile& file)
      : f(file), start(file.count(), kEndOfChain), nodes(file.count()) {}

  // Appends the data as a chain of its own, from one sector boundary to another. As the first data
  // after a 512-byte header, 1200 bytes fill sectors 0 to 2, and fat gets 1, 2 and the end mark.
  // Empty data takes no sector.
  uint32_t put(const std::vector<uint8_t>& data) {
    if (data.empty()) return kEndOfChain;
    const uint32_t first = uint32_t(fat.size());
    out.put(data.data(), data.size());
    pad(0);
    while (fat.size() < out.tell() / sectorSize - 1) fat.push_back(uint32_t(fat.size()) + 1);
    fat.back() = kEndOfChain;
    return first;
  }
  void pad(uint8_t with) {
    while (out.tell() % sectorSize) out.u8(with);
  }

  // The middle entry becomes the root of a subtree, so that only the last level is incomplete; that
  // level is red, all others black, which is a valid red-black tree.
  uint32_t tree(const std::vector<uint32_t>& sorted, size_t from, size_t to, size_t depth,
                size_t lastLevel) {
    if (from == to) return kNoEntry;
    const size_t middle = (from + to) / 2;
    Node& n = nodes[sorted[middle]];
    // Five children have lastLevel 2: child 2 is the root, 1 and 4 stand below it, and 0 and 3 on
    // the last level are red. A single child is root and last level at once and stays black.
    n.black = depth == 0 || depth != lastLevel;
    n.left = tree(sorted, from, middle, depth + 1, lastLevel);
    n.right = tree(sorted, middle + 1, to, depth + 1, lastLevel);
    return sorted[middle];
  }

  std::vector<uint8_t> directory() {
    for (uint32_t i = 0; i < f.count(); ++i) {
      const std::vector<uint32_t>& list = f.entries_[i].children;
      // The depth of the deepest level: one child gives 0, 2 or 3 give 1, and 4 to 7 give 2.
      size_t lastLevel = 0;
      while ((size_t(2) << lastLevel) <= list.size()) ++lastLevel;
      nodes[i].child = tree(list, 0, list.size(), 0, lastLevel);
    }
    OdByteWriter d;
    for (uint32_t i = 0; i < f.count(); ++i) {
      const SstgEntry& e = f.entries_[i];
      d.put(e.name.utf16(), size_t(e.name.size()) * 2);
      d.zeros(64 - size_t(e.name.size()) * 2);
      d.u16(uint16_t((e.name.size() + 1) * 2));
      d.u8(i ? e.type : SstgEntry::kRoot);
      d.u8(nodes[i].black);
      d.u32(nodes[i].left);
      d.u32(nodes[i].right);
      d.u32(nodes[i].child);
      d.put(e.classId.data(), 16);
      d.u32(e.stateBits);
      d.u64(e.created);
      d.u64(e.modified);
      d.u32(e.isStorage() && i ? 0 : start[i]);
      d.u64(i ? e.data.size() : miniStream.size());
    }
    // Fills the sector with unused entries of 68 + 12 + 48 = 128 bytes. Their links must say none,
    // as 0 would name the root.
    while (d.tell() % sectorSize) {
      d.zeros(68);
      for (int link = 0; link < 3; ++link) d.u32(kNoEntry);
      d.zeros(48);
    }
    return std::move(d.bytes);
  }

  void write() {
    uint64_t total = 0;
    for (uint32_t i = 0; i < f.count(); ++i) {
      f.read(i);
      total += f.entries_[i].data.size();
    }
    // Files of 2 GB and more need the larger sectors and 64-bit sizes of version 4.
    if (total > 0x7F000000) sectorSize = 4096;
    // Room for the header, which is filled in last, when all places are known. put() counts on it
    // when it derives sector numbers from the output's length.
    out.zeros(sectorSize);

    for (uint32_t i = 1; i < f.count(); ++i) {
      const std::vector<uint8_t>& data = f.entries_[i].data;
      // The bound is the default miniCutoff of Header, not that of the file that was read, so a
      // stream may move from one kind of sector to the other.
      if (data.size() >= 4096) {
        start[i] = put(data);
      } else if (!data.empty()) {
        start[i] = uint32_t(miniFat.size());
        miniStream.insert(miniStream.end(), data.begin(), data.end());
        // Streams don't share a mini sector: 100 bytes grow to 128 and take two, the first leading
        // to the second and the second ending the chain.
        miniStream.resize(ceilDiv(miniStream.size(), 64) * 64);
        while (miniFat.size() < miniStream.size() / 64)
          miniFat.push_back(uint32_t(miniFat.size()) + 1);
        miniFat.back() = kEndOfChain;
      }
    }
    // Comes before directory(), which writes the mini stream's start and size into the root's
    // entry.
    start[0] = put(miniStream);
    const uint64_t beforeDirectory = fat.size();
    const uint32_t firstDirectory = put(directory());
    const uint64_t directorySectors = fat.size() - beforeDirectory;
    while (miniFat.size() * 4 % sectorSize) miniFat.push_back(kFree);
    const auto* table = reinterpret_cast<const uint8_t*>(miniFat.data());
    const uint32_t firstMiniFat = put({table, table + miniFat.size() * 4});

    // The tables describe their own sectors too.
    const uint64_t perSector = sectorSize / 4, content = fat.size();
    uint64_t fatSectors = 0, difatSectors = 0;
    // Table sectors need table entries themselves, so this repeats until both counts hold. With
    // 128 entries a sector, 128 content sectors need 1; with that one there are 129 and 2 are
    // needed; for 130, 2 are still enough.
    for (bool grown = true; grown;) {
      const uint64_t n = ceilDiv(content + fatSectors + difatSectors, perSector);
      const uint64_t d = n > kHeaderDifat ? ceilDiv(n - kHeaderDifat, perSector - 1) : 0;
      grown = n != fatSectors || d != difatSectors;
      fatSectors = n;
      difatSectors = d;
    }
    const auto firstDifat = uint32_t(content + fatSectors);
    fat.insert(fat.end(), fatSectors, kDifatSector + 1);
    fat.insert(fat.end(), difatSectors, kDifatSector);
    out.put(fat.data(), fat.size() * 4);
    // Four bytes of 0xFF read as kFree, so the unused end of the table needs no entries of its
    // own.
    pad(0xFF);
    uint64_t listed = kHeaderDifat;
    for (uint64_t d = 0; d < difatSectors; ++d) {
      for (uint64_t i = 1; i < perSector; ++i, ++listed)
        out.u32(listed < fatSectors ? uint32_t(content + listed) : kFree);
      out.u32(d + 1 < difatSectors ? uint32_t(firstDifat + d + 1) : kEndOfChain);
    }

    Header h;
    if (sectorSize != 512) {
      h.majorVersion = 4;
      h.sectorShift = 12;
      h.directorySectors = uint32_t(directorySectors);
    }
    h.fatSectors = uint32_t(fatSectors);
    h.firstDirectory = firstDirectory;
    h.firstMiniFat = firstMiniFat;
    h.miniFatSectors = uint32_t(miniFat.size() / perSector);
    if (difatSectors) h.firstDifat = firstDifat;
    h.difatSectors = uint32_t(difatSectors);
    for (uint64_t i = 0; i < kHeaderDifat; ++i)
      h.fat[i] = i < fatSectors ? uint32_t(content + i) : kFree;
    std::memcpy(out.bytes.data(), &h, sizeof h);
  }
};

void SstgFile::save(const OdString& path) {
  Writer w(*this);
  w.write();
  QSaveFile file(path);  // writes beside the target
  if (!file.open(QIODevice::WriteOnly) ||
      file.write(reinterpret_cast<const char*>(w.out.bytes.data()), qint64(w.out.tell())) !=
          qint64(w.out.tell()) ||
      !file.commit())
    throw OdError_FileException(eFileAccessErr, path);
}

void SstgFile::save(OdStreamBuf& to) {
  Writer w(*this);
  w.write();
  // The image is complete before the target is touched, and truncating drops the tail of longer
  // earlier content.
  to.rewind();
  to.putBytes(w.out.bytes.data(), w.out.tell());
  to.truncate();
}
