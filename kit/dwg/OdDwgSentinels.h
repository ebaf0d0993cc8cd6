// The 16 bytes that frame the parts of a drawing. Each end is the complement of its start.
#pragma once

#include <array>
#include <cstdint>

#include "kit/runtime/OdBytes.h"

using OdDwgSentinel = std::array<uint8_t, 16>;

// The one constant kept in its closing form; the others are starts, and their ends come from
// odDwgSentinelEnd. Putting this one through that function would give the opening form instead.
constexpr OdDwgSentinel kDwgFileHeaderEnd = {0x95, 0xA0, 0x4E, 0x28, 0x99, 0x82, 0x1A, 0xE5,
                                             0x5E, 0x41, 0xE0, 0x5F, 0x9D, 0x3A, 0x4D, 0x00};
constexpr OdDwgSentinel kDwgVariablesStart = {0xCF, 0x7B, 0x1F, 0x23, 0xFD, 0xDE, 0x38, 0xA9,
                                              0x5F, 0x7C, 0x68, 0xB8, 0x4E, 0x6D, 0x33, 0x5F};
constexpr OdDwgSentinel kDwgClassesStart = {0x8D, 0xA1, 0xC4, 0xB8, 0xC4, 0xA9, 0xF8, 0xC5,
                                            0xC0, 0xDC, 0xF4, 0x5F, 0xE7, 0xCF, 0xB6, 0x8A};
constexpr OdDwgSentinel kDwgPreviewStart = {0x1F, 0x25, 0x6D, 0x07, 0xD4, 0x36, 0x28, 0x28,
                                            0x9D, 0x57, 0xCA, 0x3F, 0x9D, 0x44, 0x10, 0x2B};
constexpr OdDwgSentinel kDwgSecondHeaderStart = {0xD4, 0x7B, 0x21, 0xCE, 0x28, 0x93, 0x9F, 0xBF,
                                                 0x53, 0x24, 0x40, 0x09, 0x12, 0x3C, 0xAA, 0x01};
constexpr OdDwgSentinel kDwgR12PlacesStart = {0x29, 0x8D, 0xD1, 0x49, 0xA9, 0x73, 0x1F, 0xEA,
                                              0x99, 0xDE, 0x32, 0xF9, 0x4D, 0x0A, 0xE0, 0x19};

// Turns over every bit, so a start byte 0xCF ends as 0x30, and a second call gives the start back.
// The cast is needed because ~ works on int.
constexpr OdDwgSentinel odDwgSentinelEnd(const OdDwgSentinel& start) {
  OdDwgSentinel end{};
  for (size_t i = 0; i < 16; ++i) end[i] = uint8_t(~start[i]);
  return end;
}

// Its last place; the size of the bytes when there is none.
inline uint64_t odFindLastDwgSentinel(const OdByteReader& bytes, const OdDwgSentinel& what) {
  // Views with explicit lengths let zero bytes take part in the search, where a C string would
  // stop at them.
  const std::string_view all(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const size_t at =
      all.rfind(std::string_view(reinterpret_cast<const char*>(what.data()), what.size()));
  // The size can't be mistaken for a place, since a match needs 16 bytes after it.
  return at == std::string_view::npos ? bytes.size() : at;
}
