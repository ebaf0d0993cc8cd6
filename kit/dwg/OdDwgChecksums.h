// The checks that DWG files carry.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// 16 bits: object records, the object map, header variables, classes.
constexpr uint16_t kDwgCrcSeed = 0xC0C1;
uint16_t odDwgCrc16(uint16_t seed, const void* data, size_t size);

// The same of any part of some bytes, which are summed up only once.
class OdDwgPartSums {
 public:
  OdDwgPartSums(const uint8_t* data, size_t size);
  uint16_t sum(uint16_t seed, size_t from, size_t to) const;

 private:
  std::vector<uint16_t> upTo_;
};

// The sum over the pages of a 2004 and later file, and the 32-bit check of its file header.
uint32_t odDwgPageSum(uint32_t seed, const void* data, size_t size);
uint32_t odDwgCrc32(uint32_t seed, const void* data, size_t size);

// The sum and the 64-bit check over the pages of a 2007 file.
uint32_t odDwgPageSum21(const void* data, size_t size);
uint64_t odDwgCrc64(const void* data, size_t size);
// The file header of 2007 has a check of its own: another polynomial, the highest bit first.
uint64_t odDwgHeaderCrc64(const void* data, size_t size);
