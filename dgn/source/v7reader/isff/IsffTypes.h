// The types of the elements of V7 designs.
#pragma once

namespace IsffType {
enum Type {
  kCellLibraryHeader = 1,
  kCell = 2,
  kLine = 3,
  kLineString = 4,
  kGroupData = 5,
  kShape = 6,
  kTextNode = 7,
  kDigitizerSetup = 8,
  kDesignFileHeader = 9,
  kLevelSymbology = 10,
  kCurve = 11,
  kComplexString = 12,
  kConic = 13,
  kComplexShape = 14,
  kEllipse = 15,
  kArc = 16,
  kText = 17,
  kSurface = 18,
  kSolid = 19,
  kBSplinePoles = 21,
  kPointString = 22,
  kCone = 23,
  kBSplineSurface = 24,
  kBSplineBoundary = 25,
  kBSplineKnots = 26,
  kBSplineCurve = 27,
  kBSplineWeights = 28,
  kDimension = 33,
  kSharedCellDefinition = 34,
  kSharedCellReference = 35,
  kMultiline = 36,
  kTag = 37,
  kDgnStoreComponent = 38,
  kApplicationData = 66,
  kRasterHeader = 87,
  kRasterComponent = 88,
  kRasterAttachment = 90,
};
}  // namespace IsffType

// The level of group data, of a design file header and of application data tells what they hold.
namespace IsffLevel {
enum Level {
  kAny = 0,
  kReference = 5,
  kNamedLevels = 6,
  kViewWindows = 7,
  kDesignFileHeader = 8,
  kLineStyleNames = 23,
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
