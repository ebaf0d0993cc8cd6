// The error-correcting code around the pages of 2007 files: words of 255 bytes, which end in 16
// check bytes in system pages and in 4 in data pages.
#pragma once

#include <cstdint>

class OdDwgReedSolomon {
 public:
  static constexpr unsigned kWord = 255;
  static const OdDwgReedSolomon& system();  // 239 bytes of data a word
  static const OdDwgReedSolomon& data();    // 251

  unsigned dataSize() const { return kWord - checks_; }

  // Fills in the check bytes behind the data of a word.
  void encode(uint8_t* word) const;
  // Mends up to half as many wrong bytes as there are check bytes; false when there are more.
  bool correct(uint8_t* word) const;

 private:
  OdDwgReedSolomon(unsigned polynomial, unsigned checks);
  uint8_t multiply(uint8_t a, uint8_t b) const { return a && b ? power_[log_[a] + log_[b]] : 0; }
  uint8_t inverse(uint8_t a) const { return power_[255 - log_[a]]; }

  unsigned checks_;
  uint8_t power_[510];
  uint8_t log_[256] = {};
  uint8_t generator_[17] = {};  // from the highest power, which is 1
};
