/*
 * Gives storages and streams as light handles: each holds a shared SstgFile and an entry number,
 * so several handles on one entry see the same bytes, while each stream handle keeps its own
 * position. Opening or creating by name goes through the file's find() or create() and wraps the
 * number that comes back. The functions at the end make the first handle, on entry 0, from which
 * the others are reached.
 */
#include "dgn/source/io/storage/OdDgOle2Storage.h"

void OdDgOle2Stream::read(void* buffer, uint64_t count) {
  const std::vector<uint8_t>& data = bytes();
  // Subtracting can't wrap, since position_ moves only after this check or after write() has grown
  // the data; position_ + count could, for a huge count.
  if (count > data.size() - position_) throw OdError(eInvalidInput);
  std::copy_n(data.data() + position_, count, static_cast<uint8_t*>(buffer));
  position_ += count;
}

void OdDgOle2Stream::write(const void* source, uint64_t count) {
  std::vector<uint8_t>& data = file_->edit(number_);
  // Grows but never shrinks: 4 bytes written at position 0 of a 10-byte stream leave the last 6 as
  // they were.
  if (data.size() < position_ + count) data.resize(position_ + count);
  std::copy_n(static_cast<const uint8_t*>(source), count, data.data() + position_);
  position_ += count;
}

OdDgOle2StreamPtr OdDgOle2Storage::createStream(const OdString& name) {
  uint32_t n;
  if (file_->create(number_, name, SstgEntry::kStream, n) != kSstgOk) return nullptr;
  return std::make_unique<OdDgOle2Stream>(file_, n);
}

OdDgOle2StreamPtr OdDgOle2Storage::openStream(const OdString& name) const {
  return openStream(file_->find(number_, name));
}

OdDgOle2StreamPtr OdDgOle2Storage::openStream(uint32_t n) const {
  // 0 is both the root and find()'s answer for no such name, so one test refuses both.
  if (!n || file_->entry(n).isStorage() || file_->isDamaged(n)) return nullptr;
  return std::make_unique<OdDgOle2Stream>(file_, n);
}

OdDgOle2StoragePtr OdDgOle2Storage::createStorage(const OdString& name) {
  uint32_t n;
  if (file_->create(number_, name, SstgEntry::kStorage, n) != kSstgOk) return nullptr;
  return std::make_unique<OdDgOle2Storage>(file_, n);
}

OdDgOle2StoragePtr OdDgOle2Storage::openStorage(const OdString& name) const {
  return openStorage(file_->find(number_, name));
}

OdDgOle2StoragePtr OdDgOle2Storage::openStorage(uint32_t n) const {
  if (!n || !file_->entry(n).isStorage()) return nullptr;
  return std::make_unique<OdDgOle2Storage>(file_, n);
}

std::vector<OdDgOle2Storage::Child> OdDgOle2Storage::children() const {
  std::vector<Child> out;
  for (uint32_t n : file_->entry(number_).children)
    out.push_back({file_->entry(n).name, file_->entry(n).isStorage(), n});
  return out;
}

static OdDgOle2StoragePtr rootOf(std::shared_ptr<SstgFile> file, SstgStatus status,
                                 const OdString& path) {
  switch (status) {
    case kSstgOk:
      return std::make_unique<OdDgOle2Storage>(std::move(file), 0);
    case kSstgNotCompoundFile:
      return nullptr;
    case kSstgCannotOpen:
      throw OdError_FileNotFound(path);
    default:
      throw OdError(odFormat("openStructuredStorageEx(): error %d", status) +
                    (status == kSstgIoFailure
                         ? ": the file is too short, or can't be read to its end"
                         : ": the file is damaged"));
  }
}

OdDgOle2StoragePtr openCompoundFile(const OdString& path) {
  auto file = std::make_shared<SstgFile>();
  // The status is taken first, because rootOf() gets the file by move.
  const SstgStatus status = file->open(path);
  return rootOf(std::move(file), status, path);
}

OdDgOle2StoragePtr openCompoundFile(std::vector<uint8_t> bytes) {
  auto file = std::make_shared<SstgFile>();
  const SstgStatus status = file->parse(std::move(bytes));
  return rootOf(std::move(file), status, {});
}

OdDgOle2StoragePtr createCompoundFile() {
  return rootOf(std::make_shared<SstgFile>(), kSstgOk, {});
}
