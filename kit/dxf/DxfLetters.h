// Tells the code page of texts that don't name theirs: the one in which they are words.
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

class DxfLetters {
 public:
  void count(std::string_view text) {
    bool wasForeign = false;
    for (size_t i = 0; i < text.size(); ++i) {
      const auto byte = uint8_t(text[i]);
      const bool isDos = byte >= 0x80 && byte < 0xB0, isWindows = byte >= 0xC0;
      dos_ += isDos;
      windows_ += isWindows;
      neighbours_ += std::exchange(wasForeign, isDos || isWindows) && wasForeign;
      const bool isInside =
          i > 0 && i + 1 < text.size() && isLetter(text[i - 1]) && isLetter(text[i + 1]);
      dosLetters_ += isDos && (isInside ? byte != kApostrophe : isUnknownToWindows(byte));
    }
  }
  const char* codePage() const {
    // Only where the language has other letters do these follow one another.
    if (2 * neighbours_ > dos_ + windows_) return dos_ > windows_ ? "dos866" : "ANSI_1251";
    // Where the letters of the one are, the other has quotation marks, dashes and bullets.
    return dosLetters_ > windows_ ? "dos850" : "ANSI_1252";
  }

 private:
  static constexpr uint8_t kApostrophe = 0x92;  // of Windows
  static bool isUnknownToWindows(uint8_t byte) {
    return byte == 0x81 || byte == 0x8D || byte == 0x8F || byte == 0x90 || byte == 0x9D;
  }
  static bool isLetter(char c) {
    const auto byte = uint8_t(c);
    return byte >= 0x80 || ((byte | 32) >= 'a' && (byte | 32) <= 'z');
  }

  int64_t dos_ = 0, windows_ = 0, neighbours_ = 0;  // beyond those of ASCII
  int64_t dosLetters_ = 0;                          // of dos_, surely no signs of Windows
};
