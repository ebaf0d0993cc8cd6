#include "dgn/source/models/OdDgDisplayArray.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgDisplayOrderPE)

bool sortDisplayArrayByPriority(OdDgDisplayArray& items) {
  using Item = OdDgDisplayArrayItem;
  const auto matters = [](const Item& a, const Item& b) {
    return b.priority < a.priority || (b.priority == a.priority && a.isTextLike != b.isTextLike);
  };
  if (std::adjacent_find(items.begin(), items.end(), matters) == items.end()) return true;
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

// What a model's control elements say about the order.
struct Controls {
  std::vector<std::pair<OdDgElementId, Raster>> rasters;
  std::vector<OdDgElementId> references;
  std::optional<std::vector<uint64_t>> order;  // of their handles; 0 stands for the own elements

  explicit Controls(const OdDgModel& model) {
    for (OdDgElementId id : model.controlElements()) {
      try {
        if (const OdDgElementPtr element = id.openElement()) add(*element);
      } catch (const OdError&) {
        // It isn't drawn.
      }
    }
  }

  OdDgOrderedReferences inOrder() const {
    std::unordered_map<uint64_t, OdDgElementId> unplaced;
    for (OdDgElementId id : references) unplaced.emplace(id.getHandle(), id);
    OdDgOrderedReferences result;
    std::vector<OdDgElementId>* side = &result.before;
    for (uint64_t handle : order.value_or(std::vector<uint64_t>())) {
      if (!handle)
        side = &result.after;
      else if (const auto named = unplaced.extract(handle))
        side->push_back(named.mapped());
    }
    for (OdDgElementId id : references)
      if (unplaced.erase(id.getHandle())) result.after.push_back(id);
    return result;
  }

 private:
  void add(const OdDgElement& element) {
    if (element.isKindOf(OdDgReferenceAttachmentHeader::rxClass())) {
      references.push_back(element.elementId());
    } else if (const auto given = OdDgReferenceOrder::cast(&element)) {
      order = given->getAttachments();
    } else if (element.getElementType() == OdDgType::kRasterAttachment) {
      if (const auto family = OdDgDisplayOrderPE::cast(&element))
        rasters.emplace_back(element.elementId(), family->getRaster(element));
    }
  }
};

// The images below and above everything else, each by its frame where it has one.
struct Planes {
  OdDgDisplayArray background, foreground;
  std::unordered_set<OdGiId> frames;

  void add(OdDgElementId attachment, const Raster& raster) {
    const bool hasFrame = !raster.frame.isErased();
    if (hasFrame) frames.insert(raster.frame);
    (raster.plane == Raster::kForeground ? foreground : background)
        .push_back({hasFrame ? raster.frame : attachment, raster.priority});
  }

  OdDgDisplayArray around(const OdDgDisplayArray& items) {
    sortDisplayArrayByPriority(background);
    sortDisplayArrayByPriority(foreground);
    OdDgDisplayArray all = background;
    append(all, items);
    append(all, foreground);
    return all;
  }
};

class Priorities {
 public:
  Priorities(OdDgDatabase* database, const OdGiContextForDgDatabaseToPlotStyleSupport* plot)
      : plot_(plot) {
    if (!database) return;
    database->getLevelTable()->forEachRecord(
        kOdDgForRead, [this](const OdDgLevelTableRecord& level) {
          ofLevels_[level.getEntryId()] = level.getDisplayPriority();
        });
  }

  void addReferences(const std::vector<OdDgElementId>& ids, OdDgDisplayArray& to) const {
    for (OdDgElementId id : ids)
      if (const auto reference = id.open<OdDgReferenceAttachmentHeader>())
        to.push_back({id, plotted(*reference, reference->getAttachmentKey())});
  }

  void addElement(const OdDgGraphicsElement& element, OdDgDisplayArray& to, int depth = 0) const {
    constexpr int64_t kLevelOfElement = 1000, kLevelOfComponent = 100;
    const auto level = ofLevels_.find(element.getLevelEntryId());
    int64_t priority = plotted(element, element.getDisplayPriority());
    if (level != ofLevels_.end())
      priority += level->second * (depth ? kLevelOfComponent : kLevelOfElement);
    const int type = element.getElementType();
    const OdDgDisplayArrayItem item{element.elementId(),
                                    int32_t(std::clamp<int64_t>(priority, INT32_MIN, INT32_MAX)),
                                    odDgIsTextLike(type)};
    if (type == OdDgType::kCell && element.components() && !plot_)
      addCell(element, item, to, depth);
    else
      to.push_back(item);
  }

 private:
  int32_t plotted(const OdDgElement& element, int32_t own) const {
    const OdDgPlotStyleEntry* entry = plot_ ? plot_->entryOf(element) : nullptr;
    return entry ? entry->displayPriority.value_or(own) : own;
  }

  // It comes apart only where its components have several priorities.
  void addCell(const OdDgGraphicsElement& cell, OdDgDisplayArrayItem item, OdDgDisplayArray& to,
               int depth) const {
    const auto family = OdDgDisplayOrderPE::cast(&cell);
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
    if (!parts.empty()) item.priority = parts.front().priority;
    const auto isAlike = [&item](const OdDgDisplayArrayItem& part) {
      return part.priority == item.priority;
    };
    if (std::all_of(parts.begin(), parts.end(), isAlike))
      to.push_back(item);
    else
      append(to, parts);
  }

  const OdGiContextForDgDatabaseToPlotStyleSupport* plot_;
  std::unordered_map<uint32_t, int32_t> ofLevels_;
};

// Here an order counts only when it is complete, and puts nothing below the elements without them.
OdDgOrderedReferences referencesByPriority(const Controls& controls) {
  const auto& order = controls.order;
  if (!order || order->size() < controls.references.size()) return {{}, controls.references};
  OdDgOrderedReferences references = controls.inOrder();
  if (std::find(order->begin(), order->end(), 0) != order->end()) return references;
  references.before.insert(references.before.end(), references.after.begin(),
                           references.after.end());
  return {{}, references.before};
}

}  // namespace

OdDgOrderedReferences orderReferences(const OdDgModel& model) { return Controls(model).inOrder(); }

OdDgOrderedReferences orderReferenceViews(const OdDgModel& model) {
  const Controls controls(model);
  std::vector<uint64_t> order = controls.order.value_or(std::vector<uint64_t>());
  const auto own = std::find(order.begin(), order.end(), 0) - order.begin();
  if (order.size() < controls.references.size() || size_t(own) == order.size()) order.clear();
  std::unordered_map<uint64_t, int32_t> listed;
  for (size_t i = 0; i < order.size(); ++i) listed.emplace(order[i], int32_t(long(i) - own));

  OdDgDisplayArray items;
  for (OdDgElementId id : controls.references) {
    const auto place = listed.find(id.getHandle());
    items.push_back(
        {id, place != listed.end()
                 ? place->second
                 : int32_t(id.open<OdDgReferenceAttachmentHeader>()->getAttachmentKey())});
  }
  sortDisplayArrayByPriority(items);
  OdDgOrderedReferences result;
  for (const OdDgDisplayArrayItem& item : items)
    (item.priority < 0 ? result.before : result.after).push_back(item.id);
  return result;
}

OdDgModelDisplay buildDisplayArray(const OdDgModel& model,
                                   const OdGiContextForDgDatabaseToPlotStyleSupport* plot) {
  const Controls controls(model);
  const Priorities priorities(model.database(), plot);
  const OdDgOrderedReferences references = referencesByPriority(controls);
  Planes planes;
  OdDgDisplayArray items;
  for (const auto& [attachment, raster] : controls.rasters) {
    if (raster.plane == Raster::kBackground || raster.plane == Raster::kForeground)
      planes.add(attachment, raster);
    else
      items.push_back({attachment, raster.priority});
  }
  priorities.addReferences(references.before, items);
  for (OdDgElementId id : model.graphicElements())
    if (const auto element = id.open<OdDgGraphicsElement>(); element && !planes.frames.count(id))
      priorities.addElement(*element, items);
  priorities.addReferences(references.after, items);
  const bool isInFileOrder = sortDisplayArrayByPriority(items);
  return {planes.around(items), isInFileOrder};
}

OdDgModelDisplay buildComponentDisplayArray(const OdDgElement& definition) {
  const Priorities priorities(definition.database(), nullptr);
  OdDgModelDisplay display;
  definition.components()->forEachOf<OdDgGraphicsElement>(
      kOdDgForRead, [&](OdDgGraphicsElement& e) { priorities.addElement(e, display.items); });
  display.isInFileOrder = sortDisplayArrayByPriority(display.items);
  return display;
}

OdDgDisplayArray buildFileOrder(const OdDgModel& model) {
  const Controls controls(model);
  const OdDgOrderedReferences references = controls.inOrder();
  Planes planes;
  for (const auto& [attachment, raster] : controls.rasters)
    if (raster.plane != Raster::kAmongElements || raster.frame.isErased())
      planes.add(attachment, raster);
  OdDgDisplayArray items;
  for (OdDgElementId id : references.before) items.push_back({id});
  for (OdDgElementId id : model.graphicElements())
    if (!planes.frames.count(id)) items.push_back({id});
  for (OdDgElementId id : references.after) items.push_back({id});
  return planes.around(items);
}
