// The types of the elements of V7 designs. V8 designs have the same ones (OdDgType), but for these.
#pragma once

#include "dgn/source/OdDgElementTypes.h"

namespace IsffType {
enum Type {
  kCellLibraryHeader = 1,
  kDigitizerSetup = 8,
  kLevelSymbology = 10,
};
}  // namespace IsffType

// The level of group data, of a design file header and of application data tells what they hold.
namespace IsffLevel {
enum Level {
  kAny = 0,
  kColorMap = 1,
  kReference = 5,
  kNamedLevels = 6,
  kViewWindows = 7,
  kDesignFileHeader = 8,
  kReferenceOfGroupData = 9,
  kProgramSettings = 9,
  kLineStyleNames = 23,
  kTagSet = 24,
  kReferenceOrder = 25,
};
}  // namespace IsffLevel

// Elements lie on the levels 1 to 63, which eight views show or hide.
constexpr unsigned kIsffLevels = 63;
constexpr int kIsffViews = 8;

// Line style, weight and colour index, as one word holds them.
struct IsffSymbology {
  explicit IsffSymbology(unsigned word)
      : style(word & 7), weight(word >> 3 & 31), color(word >> 8 & 0xFF) {}
  unsigned style, weight, color;
};
