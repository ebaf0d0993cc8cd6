/*
 * Works out what of a model can be seen. switchesThatHide and switchesOf tell which view switches
 * an element obeys, and ModelLook::switches tells in the same bits which are on, so that the two
 * can be compared. Sections are tested by boxes: storedBoxOf gives that of an element, and
 * cutsAcross holds it against the depth range of each cut. A missing view, box or level entry
 * doesn't by itself hide an element.
 */
#include "dgnimport/ModelLook.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModel.h"

namespace TD_DGN_IMPORT {

uint32_t switchesThatHide(const OdDgElement& element) {
  uint32_t switches = 0;
  const auto graphics = OdDgGraphicsElement::cast(&element);
  if (graphics && graphics->getElementClass() == OdDgGraphicsElement::kConstruction)
    switches |= kConstructions;
  switch (element.getElementType()) {
    case OdDgType::kDimension:
      return switches | kDimensions;
    case OdDgType::kTag:
      return switches | kTags;
    case OdDgType::kText:
    case OdDgType::kTextNode:
      return switches | kTexts;
    default:
      return switches;
  }
}

uint32_t switchesOf(const OdDgElement& element) {
  uint32_t switches = switchesThatHide(element);
  const auto graphics = OdDgGraphicsElement::cast(&element);
  if (!graphics) return switches;
  // Tables and the like hold elements that are recorded, not components.
  if (element.getElementType() == OdDgType::kExtendedGraphics)
    switches |= kTexts | kFills | kPatterns | kTransparency;
  if (element.peekLinkage<OdDgFillColorLinkage>()) switches |= kFills;
  if (graphics->getElementClass() == OdDgGraphicsElement::kPattern ||
      !element.getLinkages(OdDgPatternLinkage::kPrimaryId).empty() ||
      element.peekLinkage<OdDgGradientFillLinkage>())
    switches |= kPatterns;
  if (graphics->getTransparency() > 0) switches |= kTransparency;
  return switches;
}

uint32_t ColorAdjustment::appliedTo(uint32_t color) const {
  const int channels[] = {int(color & 0xFF), int(color >> 8 & 0xFF), int(color >> 16 & 0xFF)};
  const int brightest = *std::max_element(std::begin(channels), std::end(channels));
  uint32_t adjusted = 0;
  for (int i = 0; i < 3; ++i) {
    // Channels 200, 100, 0 with a saturation of 50 go halfway to the brightest, to 200, 150, 100;
    // a value of 20 then leaves 160, 120, 80.
    const int pale = channels[i] + (brightest - channels[i]) * saturation / 100;
    adjusted |= uint32_t(pale * (100 - value) / 100) << 8 * i;
  }
  return adjusted;
}

uint32_t ModelLook::switches() const {
  if (!view) return ~uint32_t(kLevelSymbology);
  // Each flag counts as 0 or 1 and so drops or keeps its bit. For texts the view tells when they
  // are hidden, hence the negation.
  return view->getShowConstructionsFlag() * kConstructions |
         view->getShowDimensionsFlag() * kDimensions | view->getShowTagsFlag() * kTags |
         !view->getHideTextFlag() * kTexts | view->getShowFillsFlag() * kFills |
         view->getShowPatternsFlag() * kPatterns | view->getShowTransparencyFlag() * kTransparency |
         view->getLevelSymbologyFlag() * kLevelSymbology;
}

OdGeExtents3d storedBoxOf(const OdDgElement& element) {
  const OdDgModelPtr model = element.header().hasDisplay() ? odDgModelOf(element) : nullptr;
  if (!model) return {};
  OdGeExtents3d box = element.header().display.range();
  // That of a flat element may have any z.
  if (!(element.header().display.properties & DisplayBlock::k3d)) box.min.z = box.max.z = 0;
  // An invalid box stays as it is, for cutsAcross to recognise; others go from the design's stored
  // units to working units.
  if (box.isValidExtents())
    box.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(model->convertUORsToWorkingUnits(1))));
  return box;
}

std::optional<std::vector<ModelLook::Cut>> ModelLook::cutsAcross(const OdGeExtents3d& box) const {
  // Without a box nothing can be ruled out, so all cuts count as going through.
  if (!box.isValidExtents()) return cuts;
  std::vector<Cut> across;
  const OdGeVector3d half = (box.max - box.min) / 2;
  for (const Cut& cut : cuts) {
    const double middle = box.center().asVector().dot(cut.along);
    // Half of what the box covers along the cut: half sizes 2, 1, 0 and a direction of 0.6, 0.8, 0
    // give 1.2 + 0.8 = 2, so with its middle at 5 the box covers 3 to 7.
    const double reach = std::fabs(half.x * cut.along.x) + std::fabs(half.y * cut.along.y) +
                         std::fabs(half.z * cut.along.z);
    if (middle + reach < cut.from || middle - reach > cut.to) return std::nullopt;
    // A box wholly within the range needs no clipping: 3 to 7 is cut by 0 to 4, but not by 0 to
    // 10.
    if (middle - reach < cut.from || middle + reach > cut.to) across.push_back(cut);
  }
  return across;
}

bool ModelLook::isCutAway(const OdDgElement& element) const {
  // Null means that a cut leaves the box away; an empty list is a box that lies wholly inside all
  // cuts.
  return !cuts.empty() && !cutsAcross(storedBoxOf(element));
}

bool ModelLook::isLevelVisible(uint32_t entryId) const {
  if (!levelMask) return true;
  const auto it = levelMask->find(entryId);
  return it == levelMask->end() || it->second;
}

}  // namespace TD_DGN_IMPORT
