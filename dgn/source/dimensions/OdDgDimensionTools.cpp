// The settings that make the kinds of dimensions differ.
#include "dgn/source/dimensions/OdDgDimension.h"

namespace {

using Bits = OdDgDimBits<OdDgDimTool>;

template <class... Tool>
constexpr uint32_t all(Tool... tools) {
  return (Bits::mask(tools) | ...);
}

constexpr uint32_t kExtensionLines = all(kDimLeftExtensionLine, kDimRightExtensionLine);
constexpr uint32_t kCenterExtensions =
    all(kDimCenterMarkLeftExtension, kDimCenterMarkRightExtension, kDimCenterMarkTopExtension,
        kDimCenterMarkBottomExtension);
constexpr uint32_t kSymbols = all(kDimPrefixSymbol, kDimSuffixSymbol, kDimArcSymbol);
constexpr uint32_t kEnds =
    kExtensionLines | kSymbols | all(kDimStacked, kDimLeftTerminator, kDimRightTerminator);
constexpr uint32_t kLinear =
    kEnds | all(kDimFirstTerminator, kDimJointTerminator, kDimFitOutsideMode);
constexpr uint32_t kLocation = kEnds | all(kDimFirstTerminator);
constexpr uint32_t kRadial =
    kCenterExtensions | kSymbols | all(kDimStacked, kDimCenterMark, kDimRightTerminator);

constexpr uint32_t usual(int first, int left, int right, int joint = 0, int prefix = 0) {
  return kExtensionLines | uint32_t(first | left << 3 | right << 6 | joint << 9 | prefix << 12);
}
constexpr uint32_t kArrows = usual(0, 1, 1), kStacked = kArrows | all(kDimStacked);

struct Kind {
  OdDgDimension::Type type;
  uint32_t known, usual;
};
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

uint32_t greatest(OdDgDimTool t) {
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

bool OdDgDimension::hasTool(OdDgDimTool t) const {
  return kind(getDimensionType()).known & Bits::mask(t);
}

uint32_t OdDgDimension::getToolSetting(OdDgDimTool t) const {
  const uint32_t value = tools_[t];
  return value <= greatest(t) ? value : 0;
}

void OdDgDimension::setToolSetting(OdDgDimTool t, uint32_t value) {
  change();
  if (value <= greatest(t)) tools_.set(t, value);
}

void OdDgDimension::setTool(OdDgDimTool t, uint32_t value) {
  if (hasTool(t)) setToolSetting(t, value);
}

uint32_t OdDgDimension::getRadialMode() const {
  const uint32_t mode = tools_[kDimFirstTerminator];
  return mode <= 3 ? mode : 0;
}

void OdDgDimension::setRadialMode(uint32_t mode) {
  if (mode <= 3) setToolSetting(kDimFirstTerminator, mode);
}

void OdDgDimension::resetToolSettings() {
  change();
  tools_.word = usualTools(getDimensionType());
  if (getDimensionType() != kOrdinate) return;
  setOrdinateValue(0);
  setInfoFlag(kDimOrdinateFlagA, false);
  setInfoFlag(kDimOrdinateFlagB, false);
}

uint32_t OdDgDimension::usualTools(Type type) { return kind(type).usual; }

void registerDgDimensions() {
  registerDgDimOptions();
  OdRxClass::registerClass<OdDgDimension>("OdDgDimension");
#define KIND(Name, number) registerDgElement<OdDgDim##Name>("OdDgDim" #Name);
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
}
