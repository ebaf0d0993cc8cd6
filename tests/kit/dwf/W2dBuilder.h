// Writes W2D streams for the tests, object by object.
#pragma once

#include "kit/dwf/W2dFile.h"
#include "kit/runtime/OdBytes.h"

// The C++ type of a value decides how many bytes it takes: 5 is written in four, int16_t(5) in
// two. Text goes in as it is, without a length or quotes.
class W2dBuilder : public OdByteWriter {
 public:
  W2dBuilder() { *this << "(W2D V06.00)"; }
  W2dBuilder& operator<<(std::string_view text) {
    put(text.data(), text.size());
    return *this;
  }
  W2dBuilder& operator<<(uint8_t v) { return u8(v), *this; }
  W2dBuilder& operator<<(int16_t v) { return i16(v), *this; }
  W2dBuilder& operator<<(uint16_t v) { return u16(v), *this; }
  W2dBuilder& operator<<(int32_t v) { return i32(v), *this; }
  W2dBuilder& operator<<(uint32_t v) { return u32(v), *this; }
  // Ends the drawing.
  std::vector<uint8_t> done() { return (*this << "(EndOfDWF)").bytes; }
};
