// Storages and streams of a compound file, as the layers above see them.
#pragma once

#include <memory>

#include "dgn/source/io/storage/SstgFile.h"

// Read or written front to back.
class OdDgOle2Stream {
 public:
  OdDgOle2Stream(std::shared_ptr<SstgFile> file, uint32_t number)
      : file_(std::move(file)), number_(number) {}
  OdString getName() const { return file_->entry(number_).name; }
  uint64_t size() const { return file_->streamSize(number_); }
  void read(void* buffer, uint64_t count);  // raises eInvalidInput when fewer bytes remain
  void write(const void* data, uint64_t count);
  const std::vector<uint8_t>& bytes() const { return *file_->read(number_); }
  std::vector<uint8_t> content() const { return file_->copy(number_); }

 private:
  std::shared_ptr<SstgFile> file_;
  uint32_t number_;
  uint64_t position_ = 0;
};
using OdDgOle2StreamPtr = std::unique_ptr<OdDgOle2Stream>;

class OdDgOle2Storage;
using OdDgOle2StoragePtr = std::unique_ptr<OdDgOle2Storage>;

// Handles keep the file alive. What fails gives null: no such name, another kind, a name that
// exists, a stream whose sectors are damaged.
class OdDgOle2Storage {
 public:
  OdDgOle2Storage(std::shared_ptr<SstgFile> file, uint32_t number)
      : file_(std::move(file)), number_(number) {}
  OdString getName() const { return file_->entry(number_).name; }
  using ClassId = std::array<uint8_t, 16>;  // tells which program the content belongs to
  const ClassId& getClassId() const { return file_->entry(number_).classId; }
  void setClassId(const ClassId& id) { file_->entry(number_).classId = id; }
  OdDgOle2StreamPtr createStream(const OdString& name);
  OdDgOle2StreamPtr openStream(const OdString& name) const;
  OdDgOle2StoragePtr createStorage(const OdString& name);
  OdDgOle2StoragePtr openStorage(const OdString& name) const;

  struct Child {
    OdString name;
    bool isStorage;
    uint32_t number;
  };
  // In damaged files, several may have one name.
  OdDgOle2StreamPtr openStream(const Child& child) const { return openStream(child.number); }
  OdDgOle2StoragePtr openStorage(const Child& child) const { return openStorage(child.number); }
  bool has(const OdString& name) const { return file_->find(number_, name); }
  std::vector<Child> children() const;  // "$2" before "$10"
  // Names, of the whole file, that its directory has and that can't be reached or read.
  const std::vector<OdString>& lostEntries() const { return file_->lostEntries(); }

  // Writes the whole file, root or not; raises OdError_FileException. Nothing else touches the
  // disk.
  void save(const OdString& path) const { file_->save(path); }
  void save(OdStreamBuf& to) const { file_->save(to); }

 private:
  OdDgOle2StreamPtr openStream(uint32_t number) const;
  OdDgOle2StoragePtr openStorage(uint32_t number) const;

  std::shared_ptr<SstgFile> file_;
  uint32_t number_;
};

// The root storage; null when the file is no compound file. Raises OdError_FileNotFound, or
// OdError for one that is damaged.
OdDgOle2StoragePtr openCompoundFile(const OdString& path);
OdDgOle2StoragePtr openCompoundFile(std::vector<uint8_t> bytes);
OdDgOle2StoragePtr createCompoundFile();
