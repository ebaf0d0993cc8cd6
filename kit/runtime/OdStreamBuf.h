// Byte streams over memory and files.
#pragma once

#include <QFile>

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdRxObject.h"

class OdStreamBuf : public OdRxObject {
  ODRX_DECLARE(OdStreamBuf, OdRxObject)
  enum SeekType { kSeekFromStart, kSeekFromCurrent, kSeekFromEnd };

  virtual OdString fileName() const { return {}; }
  virtual uint64_t length() const = 0;
  virtual uint64_t tell() const = 0;
  virtual uint64_t seek(int64_t offset,
                        SeekType from) = 0;  // the new position; eEndOfFile outside the stream

  // Past the end: raises eEndOfFile and consumes nothing.
  virtual void getBytes(void* buffer, uint64_t n) = 0;
  virtual void putBytes(const void* buffer, uint64_t n) = 0;

  virtual void truncate() = 0;  // ends the stream at the current position
  void rewind() { seek(0, kSeekFromStart); }
  // All bytes from the start; the position stays.
  std::vector<uint8_t> readAll();
};
using OdStreamBufPtr = OdSmartPtr<OdStreamBuf>;

// Grows as it is written.
class OdMemoryStream : public OdStreamBuf {
  ODRX_DECLARE(OdMemoryStream, OdStreamBuf)
  OdMemoryStream() = default;
  explicit OdMemoryStream(std::vector<uint8_t> bytes) : bytes_(std::move(bytes)) {}

  uint64_t length() const override { return bytes_.size(); }
  uint64_t tell() const override { return pos_; }
  uint64_t seek(int64_t offset, SeekType from) override;
  void getBytes(void* buffer, uint64_t n) override;
  void putBytes(const void* buffer, uint64_t n) override;
  void truncate() override { bytes_.resize(pos_); }
  const std::vector<uint8_t>& bytes() const { return bytes_; }

 private:
  std::vector<uint8_t> bytes_;
  uint64_t pos_ = 0;
};

// A regular file, native 64-bit positions. One that can't be opened raises OdError_FileException.
class OdFileBuf : public OdStreamBuf {
  ODRX_DECLARE(OdFileBuf, OdStreamBuf)
  OdFileBuf() = default;
  OdFileBuf(const OdString& path, QIODevice::OpenMode mode);

  OdString fileName() const override { return file_.fileName(); }
  uint64_t length() const override { return uint64_t(file_.size()); }
  uint64_t tell() const override { return uint64_t(file_.pos()); }
  uint64_t seek(int64_t offset, SeekType from) override;
  void getBytes(void* buffer, uint64_t n) override;
  void putBytes(const void* buffer, uint64_t n) override;
  void truncate() override;
  void close();  // flushes; raises when the bytes did not reach the disk

 private:
  mutable QFile file_;
};

// A new or emptied file for writing.
class OdWrFileBuf : public OdFileBuf {
 public:
  explicit OdWrFileBuf(const OdString& path)
      : OdFileBuf(path, QIODevice::ReadWrite | QIODevice::Truncate) {}
};
