// The order in which the elements of a model are drawn. In 3D it is that of the file, between the
// images and references that lie below and above them. In 2D, elements and their levels have
// priorities besides, and texts lie above other elements of their priority.
#pragma once

#include <vector>

#include "dgn/source/elements/OdDgElement.h"

class OdDgModel;
class OdGiContextForDgDatabaseToPlotStyleSupport;

struct OdDgDisplayArrayItem {
  OdDgElementId id;
  int32_t priority = DisplayBlock::kNoPriority;
  bool isTextLike = false;
  // References without a priority count as elements that are no text: a map's labels lie on the
  // areas that it refers to.
  bool isAboveReferences() const { return priority > 0 || (priority == 0 && isTextLike); }
};
using OdDgDisplayArray = std::vector<OdDgDisplayArrayItem>;

constexpr bool odDgIsTextLike(int type) {
  return odDgIsOneOf(type, {OdDgType::kText, OdDgType::kTextNode, OdDgType::kTag});
}

// Lowest priority first, text-like items behind the others of theirs; else they keep their order.
// True when priorities don't matter: they never fall, and no priority has items of both kinds.
bool sortDisplayArrayByPriority(OdDgDisplayArray& items);

// What only the families can tell of their elements' places in that order.
class OdDgDisplayOrderPE : public OdRxObject {
  ODRX_DECLARE(OdDgDisplayOrderPE, OdRxObject)
  struct Raster {
    enum Plane { kBackground = 1, kAmongElements = 2, kForeground = 3 };
    int plane = kBackground;
    int32_t priority = 0;
    OdDgElementId frame;  // that is drawn in its stead; may be null
  };
  virtual Raster getRaster(const OdDgElement& attachment) const { return {}; }
  // Whether the cell's components can't be drawn one by one, each at its own priority.
  virtual bool staysWhole(const OdDgElement& cell) const { return true; }
};

struct OdDgModelDisplay {
  OdDgDisplayArray below;     // images
  OdDgDisplayArray items;     // by priorities
  OdDgDisplayArray above;     // images again
  bool isInFileOrder = true;  // priorities change nothing, and nothing lies above references
};
// Without references. With a pen table that gives some of the priorities, cells stay whole.
OdDgModelDisplay buildDisplayArray(
    const OdDgModel& model, const OdGiContextForDgDatabaseToPlotStyleSupport* plot = nullptr);
// Of the elements of a 2D shared cell.
OdDgModelDisplay buildComponentDisplayArray(const OdDgElement& definition);
// Whatever the priorities are.
OdDgModelDisplay buildFileOrder(const OdDgModel& model);
// The graphic elements alone, in 2D by priorities, with whole cells.
struct OdDgOrderedElements {
  std::vector<OdDgElementId> belowReferences, aboveReferences;
};
OdDgOrderedElements orderElements(const OdDgModel& model);
