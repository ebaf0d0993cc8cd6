// The bytes of a W2D stream, unpacked where the stream packs them.
#pragma once

#include "kit/dwf/DWFStream.h"
#include "kit/runtime/OdBytes.h"

// The error of a stream that is packed with a dictionary of which only a part is known.
constexpr const char* kW2dUnknownPacking = "packed as before DWF 6, which can't be read";

class W2dInput {
 public:
  explicit W2dInput(DWFInputStream& source) : source_(source) {}

  int peek() { return pos_ < size_ || more(1) ? buffer_[pos_] : -1; }  // -1 at the end
  uint8_t u8() { return take(1).u8(); }
  // The next n bytes; they hold until the next call. Raises eEndOfFile when there are fewer.
  OdByteReader take(uint64_t n) {
    if (n > size_ - pos_ && !more(n)) throw OdError(eEndOfFile);
    pos_ += n;
    return {buffer_.data() + pos_ - n, n};
  }
  void skip(uint64_t n);
  // What follows is a zlib stream: puts its content in its place.
  void unpack();

 private:
  bool more(uint64_t n);  // tries to have n bytes from pos_ on
  size_t refill();

  DWFInputStream& source_;
  std::vector<uint8_t> buffer_;
  size_t pos_ = 0, size_ = 0;
  uint64_t unpacked_ = 0;
  OdString damage_;  // why the content ends before its end
};
