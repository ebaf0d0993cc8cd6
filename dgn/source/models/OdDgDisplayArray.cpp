/*
 * Works out the order in which a model's images and elements are drawn. Raster attachments are
 * collected first, and those that belong below or above everything else are set aside in two
 * planes. The remaining elements become items whose priority comes from the element, its level
 * and, when plotting, its plot style; a cell may give several items. These are sorted by priority
 * or left in file order, and the result tells whether file order is enough.
 */
#include "dgn/source/models/OdDgDisplayArray.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgDisplayOrderPE)

bool sortDisplayArrayByPriority(OdDgDisplayArray& items) {
  using Item = OdDgDisplayArrayItem;
  // Finds neighbours for which file order isn't enough: a falling priority, or text beside
  // something else at the same priority. The second counts either way round, so a line with 0
  // followed by text with 0 also returns false.
  const auto matters = [](const Item& a, const Item& b) {
    return b.priority < a.priority || (b.priority == a.priority && a.isTextLike != b.isTextLike);
  };
  if (std::adjacent_find(items.begin(), items.end(), matters) == items.end()) return true;
  // Stable, so items equal in both keys keep their order. False sorts before true, which puts text
  // after the other items of its priority.
  std::stable_sort(items.begin(), items.end(), [](const Item& a, const Item& b) {
    return std::tie(a.priority, a.isTextLike) < std::tie(b.priority, b.isTextLike);
  });
  return false;
}

namespace {

using Raster = OdDgDisplayOrderPE::Raster;

void append(OdDgDisplayArray& to, const OdDgDisplayArray& items) {
  to.insert(to.end(), items.begin(), items.end());
}

// The images of a model, each by its frame where it has one.
struct Images {
  std::vector<std::pair<OdDgElementId, Raster>> rasters;

  explicit Images(const OdDgModel& model) {
    for (OdDgElementId id : model.controlElements()) {
      try {
        const OdDgElementPtr element = id.openElement();
        if (!element || element->getElementType() != OdDgType::kRasterAttachment) continue;
        if (const auto family = OdDgDisplayOrderPE::cast(element.get()))
          rasters.emplace_back(id, family->getRaster(*element));
      } catch (const OdError&) {
        // It isn't drawn.
      }
    }
  }
};

// What lies below and above everything else.
struct Planes {
  OdDgDisplayArray background, foreground;
  // Frames that stand for an image in a plane. buildDisplayArray passes over them among the
  // elements, else they would be listed twice.
  std::unordered_set<OdGiId> frames;

  // Whatever isn't kForeground ends in the background, including images among the elements that
  // buildFileOrder sends here because their frame is missing.
  void add(OdDgElementId attachment, const Raster& raster) {
    const bool hasFrame = !raster.frame.isErased();
    if (hasFrame) frames.insert(raster.frame);
    (raster.plane == Raster::kForeground ? foreground : background)
        .push_back({hasFrame ? raster.frame : attachment, raster.priority});
  }

  OdDgModelDisplay around(OdDgDisplayArray items, bool isInFileOrder) {
    sortDisplayArrayByPriority(background);
    sortDisplayArrayByPriority(foreground);
    return {background, std::move(items), foreground, isInFileOrder};
  }
};

class Priorities {
 public:
  Priorities(OdDgDatabase* database, bool staysWhole,
             const OdGiContextForDgDatabaseToPlotStyleSupport* plot = nullptr)
      : staysWhole_(staysWhole), plot_(plot) {
    if (!database) return;
    // Read once, not for each element. Without a database the map stays empty and levels add
    // nothing.
    database->getLevelTable()->forEachRecord(
        kOdDgForRead, [this](const OdDgLevelTableRecord& level) {
          ofLevels_[level.getEntryId()] = level.getDisplayPriority();
        });
  }

  void addElement(const OdDgGraphicsElement& element, OdDgDisplayArray& to, int depth = 0) const {
    constexpr int64_t kLevelOfElement = 1000, kLevelOfComponent = 100;
    const auto level = ofLevels_.find(element.getLevelEntryId());
    // Level 2 and element 5 give 2 * 1000 + 5 = 2005, or 205 for a component of a cell. The sum is
    // made in 64 bits and clamped, so large priorities can't wrap round.
    int64_t priority = plotted(element, element.getDisplayPriority());
    if (level != ofLevels_.end())
      priority += level->second * (depth ? kLevelOfComponent : kLevelOfElement);
    const int type = element.getElementType();
    const OdDgDisplayArrayItem item{element.elementId(),
                                    int32_t(std::clamp<int64_t>(priority, INT32_MIN, INT32_MAX)),
                                    odDgIsTextLike(type)};
    if (type == OdDgType::kCell && element.components() && !staysWhole_)
      addCell(element, item, to, depth);
    else
      to.push_back(item);
  }

 private:
  int32_t plotted(const OdDgElement& element, int32_t own) const {
    // A plot style's priority replaces the element's own; addElement still adds the level's share.
    const OdDgPlotStyleEntry* entry = plot_ ? plot_->entryOf(element) : nullptr;
    return entry ? entry->displayPriority.value_or(own) : own;
  }

  // It comes apart only where its components have several priorities.
  void addCell(const OdDgGraphicsElement& cell, OdDgDisplayArrayItem item, OdDgDisplayArray& to,
               int depth) const {
    const auto family = OdDgDisplayOrderPE::cast(&cell);
    // A cell that stays whole is judged by its first component's own priority, without the level's
    // share. The depth limit ends the recursion in deeply nested cells.
    const bool staysWhole =
        depth >= OdDgLimits::kElementDepth || !family || family->staysWhole(cell);
    OdDgDisplayArray parts;
    cell.components()->forEachOf<OdDgGraphicsElement>(
        kOdDgForRead, [&](const OdDgGraphicsElement& part) {
          if (!staysWhole)
            addElement(part, parts, depth + 1);
          else if (parts.empty())
            parts.push_back({part.elementId(), part.getDisplayPriority()});
        });
    // The first part's priority replaces the one worked out for the cell; a cell without parts
    // keeps that one. Parts with 3 and 3 leave the cell as one item with 3, while 3 and 5 put the
    // parts in its place.
    if (!parts.empty()) item.priority = parts.front().priority;
    const auto isAlike = [&item](const OdDgDisplayArrayItem& part) {
      return part.priority == item.priority;
    };
    if (std::all_of(parts.begin(), parts.end(), isAlike))
      to.push_back(item);
    else
      append(to, parts);
  }

  const bool staysWhole_;  // so do cells
  const OdGiContextForDgDatabaseToPlotStyleSupport* plot_;
  std::unordered_map<uint32_t, int32_t> ofLevels_;
};

}  // namespace

OdDgModelDisplay buildDisplayArray(const OdDgModel& model,
                                   const OdGiContextForDgDatabaseToPlotStyleSupport* plot) {
  // The pointer serves as a flag too: with a plot context, cells stay whole.
  const Priorities priorities(model.database(), plot, plot);
  Planes planes;
  OdDgDisplayArray items;
  for (const auto& [attachment, raster] : Images(model).rasters) {
    if (raster.plane == Raster::kBackground || raster.plane == Raster::kForeground)
      planes.add(attachment, raster);
    else
      items.push_back({attachment, raster.priority});
  }
  for (OdDgElementId id : model.graphicElements())
    if (const auto element = id.open<OdDgGraphicsElement>(); element && !planes.frames.count(id))
      priorities.addElement(*element, items);
  const bool isSorted = sortDisplayArrayByPriority(items);
  // Items are copied, not moved, because the second argument still reads them and arguments have
  // no fixed order of evaluation. The last item has the highest priority; if it lies above
  // references, the result isn't reported as in file order.
  return planes.around(items, isSorted && (items.empty() || !items.back().isAboveReferences()));
}

OdDgModelDisplay buildComponentDisplayArray(const OdDgElement& definition) {
  // Cells may come apart here. The definition's components start at depth 0, so their levels weigh
  // 1000 and not 100.
  const Priorities priorities(definition.database(), false);
  OdDgModelDisplay display;
  definition.components()->forEachOf<OdDgGraphicsElement>(
      kOdDgForRead, [&](OdDgGraphicsElement& e) { priorities.addElement(e, display.items); });
  display.isInFileOrder = sortDisplayArrayByPriority(display.items);
  return display;
}

// Of frames only those are drawn that have an image among the elements.
OdDgModelDisplay buildFileOrder(const OdDgModel& model) {
  Planes planes;
  std::unordered_set<OdGiId> framesInPlace;
  for (const auto& [attachment, raster] : Images(model).rasters) {
    if (raster.plane != Raster::kAmongElements || raster.frame.isErased())
      planes.add(attachment, raster);
    else
      framesInPlace.insert(raster.frame);
  }
  OdDgDisplayArray items;
  for (OdDgElementId id : model.graphicElements()) {
    const OdDgElementPtr element = id.openElement();
    if (element && (element->getElementType() != OdDgType::kRasterFrame || framesInPlace.count(id)))
      items.push_back({id});
  }
  return planes.around(items, true);
}

OdDgOrderedElements orderElements(const OdDgModel& model) {
  // In 3D priorities play no part: file order stays and nothing is set apart.
  if (model.is3d()) return {model.graphicElements(), {}};
  // Cells stay whole, so each element gives one item and its id lands in just one of the two
  // lists.
  const Priorities priorities(model.database(), true);
  OdDgDisplayArray items;
  for (OdDgElementId id : model.graphicElements())
    if (const auto element = id.open<OdDgGraphicsElement>()) priorities.addElement(*element, items);
  sortDisplayArrayByPriority(items);
  OdDgOrderedElements ordered;
  for (const OdDgDisplayArrayItem& item : items)
    (item.isAboveReferences() ? ordered.aboveReferences : ordered.belowReferences)
        .push_back(item.id);
  return ordered;
}
