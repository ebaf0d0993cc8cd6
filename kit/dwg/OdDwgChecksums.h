// The checks that DWG files carry.
#pragma once

#include <cstddef>
#include <cstdint>

// 16 bits: object records, the object map, header variables, classes.
constexpr uint16_t kDwgCrcSeed = 0xC0C1;
uint16_t odDwgCrc16(uint16_t seed, const void* data, size_t size);

// The sum over the pages of a 2004 and later file, and the 32-bit check of its file header.
uint32_t odDwgPageSum(uint32_t seed, const void* data, size_t size);
uint32_t odDwgCrc32(uint32_t seed, const void* data, size_t size);

// The sum and the 64-bit check over the pages of a 2007 file.
uint32_t odDwgPageSum21(const void* data, size_t size);
uint64_t odDwgCrc64(const void* data, size_t size);
// The file header of 2007 has a check of its own: another polynomial, the highest bit first.
uint64_t odDwgHeaderCrc64(const void* data, size_t size);
