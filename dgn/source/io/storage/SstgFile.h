// The compound file: a small file system inside one file, with storages (folders) and streams.
// It is read whole, changed in memory and written whole: nothing on disk changes before `save`.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdStreamBuf.h"

enum SstgStatus {
  kSstgOk = 0,
  kSstgCannotOpen = 1,
  kSstgNameExists = 2,
  kSstgNotCompoundFile = 3,
  kSstgIoFailure = 4,
  kSstgIllegalCall = 6,
  kSstgCorrupt = 8,
};

struct SstgEntry {
  enum Type : uint8_t { kUnallocated = 0, kStorage = 1, kStream = 2, kRoot = 5 };

  OdString name;  // at most 31 units
  Type type = kStream;
  std::array<uint8_t, 16> classId{};
  uint32_t stateBits = 0;
  uint64_t created = 0, modified = 0;  // Windows file times
  std::vector<uint32_t> children;      // of a storage, in name order

  bool isStorage() const { return type != kStream; }

 private:
  friend class SstgFile;
  uint64_t size = 0;
  uint32_t start = 0;    // first sector in the file that was read
  bool damaged = false;  // its sectors are missing or belong to somebody else
  bool loaded = false;   // the bytes are in `data`
  std::vector<uint8_t> data;
};

class SstgFile {
 public:
  static constexpr int kMaxNameUnits = 31;

  SstgFile();  // empty, with a root

  // On failure the file stays as it was. Damaged streams and entries don't fail the whole.
  SstgStatus open(const OdString& path);
  SstgStatus parse(std::vector<uint8_t> bytes);

  // Entries that the file has but that can't be read or reached any more.
  const std::vector<OdString>& lostEntries() const { return lostEntries_; }

  // Number 0 is the root. References hold until the next creation.
  uint32_t count() const { return uint32_t(entries_.size()); }
  const SstgEntry& entry(uint32_t number) const { return entries_[number]; }
  SstgEntry& entry(uint32_t number) { return entries_[number]; }

  // The child of that name, letter case apart; 0 when there is none.
  uint32_t find(uint32_t storage, const OdString& name) const;
  SstgStatus create(uint32_t storage, const OdString& name, SstgEntry::Type type, uint32_t& number);

  uint64_t streamSize(uint32_t stream) const {
    const SstgEntry& e = entries_[stream];
    return e.loaded ? e.data.size() : e.size;
  }
  bool isDamaged(uint32_t stream) const { return entries_[stream].damaged; }
  // The whole content; null for a damaged stream.
  const std::vector<uint8_t>* read(uint32_t stream);
  std::vector<uint8_t> copy(uint32_t stream) const;  // without keeping it here as well
  std::vector<uint8_t>& edit(uint32_t stream);

  // Raises OdError_FileException; a file that stood at the path is replaced only by a complete one.
  void save(const OdString& path);
  void save(OdStreamBuf& to);

 private:
  struct Loader;
  struct Writer;
  std::vector<uint8_t> readChain(const SstgEntry& e) const;

  std::vector<SstgEntry> entries_;
  std::vector<OdString> lostEntries_;
  std::vector<uint8_t> bytes_;  // the file as it was read
  uint32_t sectorSize_ = 512, miniSectorSize_ = 64, miniCutoff_ = 4096;
  std::vector<uint32_t> fat_, miniFat_;
  std::vector<uint8_t> miniStream_;
};

// Names order by length first, then by upper-cased units.
bool sstgNameLess(const OdString& a, const OdString& b);
