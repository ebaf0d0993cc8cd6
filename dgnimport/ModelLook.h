// How a model is seen: by the view that the import follows and, where references lead to it, as
// they show it.
#pragma once

#include <cmath>
#include <map>
#include <optional>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/tables/OdDgView.h"

class OdDgGraphicsElement;

namespace TD_DGN_IMPORT {

using LevelVisibility = std::map<uint32_t, bool>;  // by entry id

// What views switch on and off in elements.
enum ViewSwitch : uint32_t {
  kConstructions = 1,
  kDimensions = 2,
  kTags = 4,
  kTexts = 8,
  kFills = 16,
  kPatterns = 32,  // and gradients
  kTransparency = 64,
  kLevelSymbology = 128,  // what levels say in place of their elements
};
// The switches that the element, without its components, obeys. It isn't seen at all where one of
// the first kind is off.
uint32_t switchesThatHide(const OdDgElement& element);
uint32_t switchesOf(const OdDgElement& element);
// The box that it lies in, as its file has it; invalid where there is none.
OdGeExtents3d storedBoxOf(const OdDgElement& element);

// By how many percent a reference shows its colours darker and paler.
struct ColorAdjustment {
  int value = 0, saturation = 0;
  bool changesAnything() const { return value || saturation; }
  uint32_t appliedTo(uint32_t color) const;  // three bytes, in any order
};

struct ModelLook {
  OdDgViewPtr view;  // with the flags of the references; may be null
  std::optional<LevelVisibility> levelMask;
  OdDgShownLevels ownLevels;  // those that a reference shows in another look than their design
  std::optional<double> lineStyleScale;  // in place of that of the elements' model
  // The styles 1 to 7 count in pixels. So large is one here, in those of their line types.
  double pixelScale = 1;
  // In powers of two, so that sheets of all scales can share their frame.
  double builtInLineStyleScale() const { return std::exp2(std::round(std::log2(pixelScale))); }
  ColorAdjustment colors;
  // Only what has this display priority among the model's references, see OrderedReferences.h.
  std::optional<int64_t> part;

  // The depths that sections show of the model: from where to where along a direction.
  struct Cut {
    OdGeVector3d along;
    double from, to;
  };
  std::vector<Cut> cuts;
  // The cuts that go through a box of the model; none where one of them leaves the box away.
  std::optional<std::vector<Cut>> cutsAcross(const OdGeExtents3d& box) const;
  bool isCutAway(const OdDgElement& element) const;

  uint32_t switches() const;  // those that are on; without a view all but the level symbology
  bool shows(ViewSwitch what) const { return switches() & what; }
  bool isLevelVisible(uint32_t entryId) const;  // levels that the mask doesn't know are
};

}  // namespace TD_DGN_IMPORT
