/*
 * Sorts a model's reference attachments around its own elements into before, among and after.
 * orderReferences takes a priority from priorityOf and a place from storedPlaces, and with a path
 * asks Priorities what nested references add. An attachment with several priorities is entered
 * once for each that the path lets through, so one reference can lie on both sides of the
 * elements.
 */
#include "dgn/source/cells/OrderedReferences.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <unordered_map>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

using Attachment = OdDgReferenceAttachmentHeader;

// A plot style entry can replace the priority; without an entry, or with one that sets none, the
// attachment key counts.
int64_t priorityOf(const Attachment& attachment,
                   const OdGiContextForDgDatabaseToPlotStyleSupport* plot = nullptr) {
  const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(attachment) : nullptr;
  return entry ? entry->displayPriority.value_or(attachment.getAttachmentKey())
               : attachment.getAttachmentKey();
}

// The priorities of all that references show, one inside the other.
class Priorities {
 public:
  Priorities(const OdDgReferencePath& path, OdDgElementId model) : path_(path), models_{model} {}

  // Counted from the elements of the model that the attachment shows.
  std::set<int64_t> within(const Attachment& attachment) {
    // The 0 stands for the shown model's own elements, so the result is never empty. A size of 1
    // tells the caller that the reference needn't be split.
    std::set<int64_t> all{0};
    const ReferenceDisplayContext shown(attachment, path_.outer, path_.viewIndex);
    // The order of the tests matters: the model is asked for after isReached, and the budget is
    // charged last, for references that are really entered. The budget is shared by the whole
    // recursion.
    if (attachment.namesDrawing() || !isDisplayed(attachment) ||
        !attachment.getNamedGroupName().isEmpty() || !shown.isReached() ||
        std::count(models_.begin(), models_.end(), shown.model()->elementId()) || --budget_ < 0)
      return all;
    // Both stacks describe the way down and are popped again below. An inner reference of priority
    // 5 that itself yields {0, 2} gives {0, 5, 7} here.
    models_.push_back(shown.model()->elementId());
    path_.outer.push_back(&attachment);
    for (OdDgElementId id : shown.model()->controlElements())
      if (const auto inner = id.open<Attachment>(); inner && isDisplayed(*inner))
        for (int64_t priority : within(*inner)) all.insert(priority + priorityOf(*inner));
    path_.outer.pop_back();
    models_.pop_back();
    return all;
  }
  bool isDisplayed(const Attachment& attachment) const {
    return ReferenceDisplayContext(attachment, path_.outer, path_.viewIndex).isDisplayed();
  }

 private:
  OdDgReferencePath path_;
  std::vector<OdDgElementId> models_;  // a model within itself brings nothing new
  int budget_ = OdDgLimits::kNestedReferences;
};

// The places that a model has stored for its references, and under 0 for its own elements.
std::unordered_map<uint64_t, size_t> storedPlaces(const OdDgModel& model) {
  std::unordered_map<uint64_t, size_t> places;
  for (OdDgElementId id : model.controlElements()) {
    const auto order = id.open<OdDgReferenceOrder>();
    if (!order) continue;
    // The last order element counts. Handles A and B get places 0 and 1, and the model's elements
    // 2. A list that names 0 itself keeps the elements at that place, because emplace doesn't
    // overwrite.
    places.clear();
    for (uint64_t handle : order->getAttachments()) places.emplace(handle, places.size());
    places.emplace(0, places.size());
  }
  return places;
}

}  // namespace

OdDgOrderedReferences orderReferences(const OdDgModel& model, const OdDgReferencePath* path,
                                      const OdGiContextForDgDatabaseToPlotStyleSupport* plot) {
  using Place = std::tuple<int64_t, size_t, uint32_t>;
  const std::unordered_map<uint64_t, size_t> places = storedPlaces(model);
  const auto placeOf = [&places](uint64_t handle) {
    const auto found = places.find(handle);
    // A reference missing from the stored order comes after the listed ones and, if an order is
    // stored, after the model's elements.
    return found == places.end() ? places.size() : found->second;
  };
  std::vector<std::pair<Place, OdDgOrderedReference>> entries;
  for (OdDgElementId id : model.controlElements()) {
    const auto attachment = id.open<Attachment>();
    if (!attachment) continue;
    // Hidden references stay with the elements beside them.
    const bool isDisplayed = !path || Priorities(*path, model.elementId()).isDisplayed(*attachment);
    const int64_t own = isDisplayed ? priorityOf(*attachment, plot) : 0;
    const auto add = [&](int64_t priority, std::optional<int64_t> part) {
      entries.push_back(
          {{priority, placeOf(id.getHandle()), attachment->getAttachNumber()}, {id, part}});
    };
    std::set<int64_t> within{0};
    if (path) within = Priorities(*path, model.elementId()).within(*attachment);
    if (within.size() == 1 && (!path || path->part.value_or(own) == own)) add(own, {});
    if (within.size() == 1) continue;
    // With a priority of 10 and {0, 5} within, the reference is entered as parts 10 and 15. A path
    // that asks for part 15 gets the second alone.
    for (int64_t priority : within)
      if (!path->part || *path->part == own + priority) add(own + priority, own + priority);
  }
  std::stable_sort(entries.begin(), entries.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });

  const int64_t priorityOfElements = path ? path->part.value_or(0) : 0;
  const Place ofElements(priorityOfElements, placeOf(0), 0);
  OdDgOrderedReferences result;
  for (const auto& [place, reference] : entries) {
    // With the elements at priority 0 and place 2, a reference at (0, 1) goes before them, (0, 3)
    // among them and (4, 0) after them.
    const bool isAmong = std::get<0>(place) == priorityOfElements;
    auto& side = place < ofElements ? result.before : isAmong ? result.among : result.after;
    side.push_back(reference);
  }
  return result;
}
