// Byte sources that the readers of this folder take their files from, and the error they raise.
#pragma once

#include <memory>
#include <vector>

#include "kit/runtime/OdError.h"

class DWFException : public OdError {
 public:
  enum Type { kIO, kInvalidPassword, kUnexpected };  // kIO: the package can't be read as one
  DWFException(Type type, const OdString& text) : OdError(text), type_(type) {}
  Type type() const { return type_; }

 private:
  Type type_;
};

class DWFInputStream {
 public:
  virtual ~DWFInputStream() = default;
  virtual uint64_t available() const = 0;                // bytes left
  virtual uint64_t read(void* buffer, uint64_t n) = 0;   // the number read: fewer than n at the end
  virtual int64_t seek(int origin, int64_t offset) = 0;  // 0 start, 1 current position, 2 end
};
using DWFInputStreamPtr = std::unique_ptr<DWFInputStream>;

class DWFBufferInputStream : public DWFInputStream {
 public:
  // damage: why there are no more bytes than these; raised by whoever reads on behind them.
  explicit DWFBufferInputStream(std::vector<uint8_t> bytes, OdString damage = {})
      : bytes_(std::move(bytes)), damage_(std::move(damage)) {}
  uint64_t available() const override { return bytes_.size() - pos_; }
  uint64_t read(void* buffer, uint64_t n) override;
  int64_t seek(int origin, int64_t offset) override;

 private:
  std::vector<uint8_t> bytes_;
  uint64_t pos_ = 0;
  OdString damage_;
};

// Tells a monitor of every read.
class DWFMonitoredInputStream : public DWFInputStream {
 public:
  struct Monitor {
    virtual ~Monitor() = default;
    virtual void notify(const void* buffer, uint64_t asked, uint64_t read) = 0;
  };
  DWFMonitoredInputStream(DWFInputStreamPtr source, Monitor& monitor)
      : source_(std::move(source)), monitor_(monitor) {}
  uint64_t available() const override { return source_->available(); }
  uint64_t read(void* buffer, uint64_t n) override {
    const uint64_t got = source_->read(buffer, n);
    monitor_.notify(buffer, n, got);
    return got;
  }
  int64_t seek(int origin, int64_t offset) override { return source_->seek(origin, offset); }

 private:
  DWFInputStreamPtr source_;
  Monitor& monitor_;
};

std::vector<uint8_t> dwfReadAll(DWFInputStream& stream);
