// Tells the code page of texts that don't name theirs: the one in which they are words.
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

class DxfLetters {
 public:
  void count(std::string_view text) {
    bool wasForeign = false;
    for (const char c : text) {
      const auto byte = uint8_t(c);
      const bool isDos = byte >= 0x80 && byte < 0xB0, isWindows = byte >= 0xC0;
      dos_ += isDos;
      windows_ += isWindows;
      neighbours_ += std::exchange(wasForeign, isDos || isWindows) && wasForeign;
    }
  }
  const char* codePage() const {
    const bool isDos = dos_ > windows_;
    // Only where the language has other letters do these follow one another.
    if (2 * neighbours_ > dos_ + windows_) return isDos ? "dos866" : "ANSI_1251";
    return isDos ? "dos850" : "ANSI_1252";
  }

 private:
  int64_t dos_ = 0, windows_ = 0, neighbours_ = 0;  // beyond those of ASCII
};
