// Compressed parts of design files: zlib streams.
#pragma once

#include "kit/runtime/OdBytes.h"

std::vector<uint8_t> compressToString(const void* data, size_t size);

// Raises eInvalidInput for damaged data, and for data that grows beyond the limit.
std::vector<uint8_t> uncompressToString(OdByteReader packed, uint64_t limit);
