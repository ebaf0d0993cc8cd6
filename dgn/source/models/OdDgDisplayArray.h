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
  // That its components can't be drawn one by one, each at its own priority.
  virtual bool staysWhole(const OdDgElement& cell) const { return true; }
};

struct OdDgModelDisplay {
  OdDgDisplayArray items;
  bool isInFileOrder = true;  // priorities change nothing
};
// By priorities. With a pen table that gives some of them, cells stay whole.
OdDgModelDisplay buildDisplayArray(
    const OdDgModel& model, const OdGiContextForDgDatabaseToPlotStyleSupport* plot = nullptr);
// Of the elements of a 2D shared cell.
OdDgModelDisplay buildComponentDisplayArray(const OdDgElement& definition);
// Whatever the priorities of elements and references are.
OdDgDisplayArray buildFileOrder(const OdDgModel& model);

// The references that lie below the model's own elements, and those above them, by the model's
// reference order. Those that it doesn't name come last.
struct OdDgOrderedReferences {
  std::vector<OdDgElementId> before, after;
};
OdDgOrderedReferences orderReferences(const OdDgModel& model);
// Where each gets a view of its own. An order counts only when it is complete and has a place for
// the model's elements; otherwise the keys decide, and those below 0 lie below.
OdDgOrderedReferences orderReferenceViews(const OdDgModel& model);
