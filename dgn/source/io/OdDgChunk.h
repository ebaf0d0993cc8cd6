// The streams of a V8 file in memory.
#pragma once

#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "kit/runtime/OdRxObject.h"

class OdDgChunk : public OdRxObject {
  ODRX_DECLARE(OdDgChunk, OdRxObject)
  explicit OdDgChunk(const OdString& name = {}) : name_(name) {}
  // Of the class that stands for the name everywhere but among XAttributes.
  static OdSmartPtr<OdDgChunk> createByName(const OdString& name);

  const OdString& getName() const { return name_; }
  void setName(const OdString& name) { name_ = name; }
  virtual void readChunk(const OdDgOle2Stream& from) { bytes_ = from.content(); }
  virtual void writeChunk(OdDgOle2Stream& into) { into.write(bytes_.data(), bytes_.size()); }

  // What the stream says. Of a packed one that is damaged all of these raise eInvalidInput.
  const std::vector<uint8_t>& data() { return edit(); }
  uint64_t size() { return edit().size(); }
  void resize(uint64_t size) { edit().resize(size); }
  // Both make room for bytes beyond the end.
  void writeBytesAt(uint64_t at, const void* bytes, uint64_t count);
  void readBytesAt(uint64_t at, OdStreamBuf& from, uint64_t count);

 protected:
  virtual std::vector<uint8_t>& edit() { return bytes_; }
  std::vector<uint8_t> bytes_;

 private:
  uint8_t* room(uint64_t at, uint64_t count);
  OdString name_;
};
using OdDgChunkPtr = OdSmartPtr<OdDgChunk>;

// Packed behind a plain beginning, until somebody asks what it says.
class OdDgZipChunk : public OdDgChunk {
  ODRX_DECLARE(OdDgZipChunk, OdDgChunk)
  explicit OdDgZipChunk(const OdString& name = {}, uint64_t plainSize = 0)
      : OdDgChunk(name), plainSize_(plainSize) {}
  void readChunk(const OdDgOle2Stream& from) override;
  void writeChunk(OdDgOle2Stream& into) override;
  void pack();  // it takes less memory then

 protected:
  std::vector<uint8_t>& edit() override;

 private:
  uint64_t plainSize_;
  bool isPacked_ = false;
};

std::vector<uint8_t> unpackStream(const std::vector<uint8_t>& stored, uint64_t plainSize);
std::vector<uint8_t> packStream(const std::vector<uint8_t>& content, uint64_t plainSize);
