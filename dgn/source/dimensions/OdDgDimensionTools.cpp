// The settings that make the kinds of dimensions differ.
#include "dgn/source/dimensions/OdDgDimension.h"

namespace {

using Bits = OdDgDimBits<OdDgDimToolSetting>;

template <class... Tool>
constexpr uint32_t all(Tool... tools) {
  // Folds the masks into one at compile time. An empty list doesn't compile, as `|` has no value
  // for it.
  return (Bits::mask(tools) | ...);
}

constexpr uint32_t kExtensionLines = all(kDimLeftExtensionLine, kDimRightExtensionLine);
constexpr uint32_t kCenterExtensions =
    all(kDimCenterMarkLeftExtension, kDimCenterMarkRightExtension, kDimCenterMarkTopExtension,
        kDimCenterMarkBottomExtension);
constexpr uint32_t kSymbols = all(kDimPrefixSymbol, kDimSuffixSymbol, kDimArcSymbol);
// What the kinds with two ends have in common; the masks for linear and location dimensions add to
// it.
constexpr uint32_t kEnds =
    kExtensionLines | kSymbols | all(kDimStacked, kDimLeftTerminator, kDimRightTerminator);
constexpr uint32_t kLinear =
    kEnds | all(kDimFirstTerminator, kDimJointTerminator, kDimFitOutsideMode);
constexpr uint32_t kLocation = kEnds | all(kDimFirstTerminator);
constexpr uint32_t kRadial =
    kCenterExtensions | kSymbols | all(kDimStacked, kDimCenterMark, kDimRightTerminator);

constexpr uint32_t usual(int first, int left, int right, int joint = 0, int prefix = 0) {
  // Packs fields of three bits from the lowest bit up, so each argument must be within 0 to 7 or
  // it spills into the next. `usual(1, 1, 1, 0, 2)` gives 1 + 8 + 64 + 8192 = 8265, plus the two
  // extension lines, which are always on.
  return kExtensionLines | uint32_t(first | left << 3 | right << 6 | joint << 9 | prefix << 12);
}
constexpr uint32_t kArrows = usual(0, 1, 1), kStacked = kArrows | all(kDimStacked);

constexpr uint32_t kLastRadialMode = 3;

struct Kind {
  OdDgDimension::Type type;
  // `known` is a mask of the settings that `hasTool` admits, `usual` a whole word of values for a
  // reset. `usual` may set bits outside `known`: an ordinate starts with arrows that `setTool`
  // wouldn't change.
  uint32_t known, usual;
};
// Searched by type, so the order doesn't matter, but a type without a row makes `kind` throw, and
// with it `hasTool` and `resetToolSettings`. A mask of 0, as for notes, means that `setTool`
// changes nothing.
const Kind kKinds[] = {
    {OdDgDimension::kSizeArrow, kLinear, kArrows},
    {OdDgDimension::kSizeStroke, kLinear, usual(0, kDimStroke, kDimStroke)},
    {OdDgDimension::kSingleLocation, kLinear, usual(kDimOrigin, 0, 1)},
    {OdDgDimension::kStackedLocation, kLinear, kStacked},
    {OdDgDimension::kAngleSize, kEnds, kArrows},
    {OdDgDimension::kArcSize, kEnds | all(kDimParallelExtensionLines), kArrows},
    {OdDgDimension::kAngleLocation, kLocation, kStacked},
    {OdDgDimension::kArcLocation, kLocation, kStacked},
    {OdDgDimension::kAngleLines, kEnds, kStacked},
    {OdDgDimension::kRadius, kRadial, usual(1, 1, 1, 0, 2)},
    {OdDgDimension::kDiameter, kRadial, usual(3, 1, 1, 1, 1)},
    {OdDgDimension::kDiameterParallel, kEnds, usual(1, 1, 1, 1, 1)},
    {OdDgDimension::kDiameterPerpendicular, kEnds, usual(1, 1, 1, 1, 1)},
    {OdDgDimension::kCustomLinear, kLinear, kArrows},
    {OdDgDimension::kOrdinate, all(kDimStacked, kDimArcSymbol), kArrows},
    {OdDgDimension::kRadiusExtended, kRadial, usual(2, 1, 1, 0, 2)},
    {OdDgDimension::kDiameterExtended, kRadial, usual(3, 1, 1, 1, 1)},
    {OdDgDimension::kCenter, kCenterExtensions, usual(0, 0, 0) | all(kDimCenterMark)},
    {OdDgDimension::kAngleAxis, kLocation, kStacked},
    {OdDgDimension::kAngleAxisX, kLocation, kStacked},
    {OdDgDimension::kAngleAxisY, kLocation, kStacked},
    {OdDgDimension::kLabelLine, 0, usual(0, 0, 0)},
    {OdDgDimension::kNote, 0, usual(0, 0, 0)}};

const Kind& kind(OdDgDimension::Type type) {
  for (const Kind& k : kKinds)
    if (k.type == type) return k;
  throw OdError(eInvalidInput);
}

// The greatest value allowed, itself included. Settings that aren't named here are plain switches,
// 0 or 1.
uint32_t greatest(OdDgDimToolSetting t) {
  switch (t) {
    case kDimFirstTerminator:
    case kDimLeftTerminator:
    case kDimRightTerminator:
    case kDimJointTerminator:
      return kDimDot;
    case kDimPrefixSymbol:
    case kDimSuffixSymbol:
      return 5;
    case kDimFitOutsideMode:
      return 2;
    default:
      return 1;
  }
}

}  // namespace

bool OdDgDimension::hasTool(OdDgDimToolSetting t) const {
  return kind(getDimensionType()).known & Bits::mask(t);
}

uint32_t OdDgDimension::getToolSetting(OdDgDimToolSetting t) const {
  const uint32_t value = tools_[t];
  // A stored word may hold more than a setting allows; such a value reads as 0 but stays in the
  // word.
  return value <= greatest(t) ? value : 0;
}

void OdDgDimension::setToolSetting(OdDgDimToolSetting t, uint32_t value) {
  change();
  // A value that is too great is ignored and the old one stays. The kind isn't asked here;
  // `setTool` does that.
  if (value <= greatest(t)) tools_.set(t, value);
}

void OdDgDimension::setTool(OdDgDimToolSetting t, uint32_t value) {
  if (hasTool(t)) setToolSetting(t, value);
}

uint32_t OdDgDimension::storedRadialMode() const {
  // The mode shares its bits with the first terminator and goes from 0 to 3; a 5 stored there
  // reads as 0.
  const uint32_t mode = tools_[kDimFirstTerminator];
  return mode <= kLastRadialMode ? mode : 0;
}

void OdDgDimension::storeRadialMode(uint32_t mode) {
  if (mode <= kLastRadialMode) setToolSetting(kDimFirstTerminator, mode);
}

// Radii and diameters are the kinds that may have a centre mark or not.
uint32_t OdDgDimension::getRadialMode() const {
  // Goes by the `known` mask, so a `kCenter` dimension answers 0 although its usual settings show
  // the mark.
  return hasTool(kDimCenterMark) ? storedRadialMode() : 0;
}

void OdDgDimension::setRadialMode(uint32_t mode) {
  if (hasTool(kDimCenterMark)) storeRadialMode(mode);
}

bool OdDgDimension::getOrdinateFlagA() const {
  return getDimensionType() == kOrdinate && getInfoFlag(kDimOrdinateFlagA);
}

// Does nothing for other kinds, which lets `resetToolSettings` call it without asking for the
// type.
void OdDgDimension::setOrdinateFlagA(bool on) {
  if (getDimensionType() == kOrdinate) setInfoFlag(kDimOrdinateFlagA, on);
}

bool OdDgDimension::getOrdinateFlagB() const {
  return getDimensionType() == kOrdinate && getInfoFlag(kDimOrdinateFlagB);
}

void OdDgDimension::setOrdinateFlagB(bool on) {
  if (getDimensionType() == kOrdinate) setInfoFlag(kDimOrdinateFlagB, on);
}

double OdDgDimension::getOrdinateValue() const {
  return getDimensionType() == kOrdinate ? storedOrdinateValue() : 0;
}

void OdDgDimension::setOrdinateValue(double value) {
  if (getDimensionType() == kOrdinate) storeOrdinateValue(value);
}

void OdDgDimension::resetToolSettings() {
  change();
  // Replaces the whole word at once, including settings that the kind doesn't know, so nothing of
  // an earlier type is left in it.
  tools_.word = usualTools(getDimensionType());
  setOrdinateValue(0);
  setOrdinateFlagA(false);
  setOrdinateFlagB(false);
}

uint32_t OdDgDimension::usualTools(Type type) { return kind(type).usual; }
