// The order in which the references of a model lie, one above the other. It goes by the sum of the
// display priorities of all attachments that lead to one. The model's own elements are one more
// entry, with the sum 0. Among equals the model's reference order decides, else the order in which
// they were attached.
//
// What a reference shows may hold references of other priorities: the street names of a map lie
// above its streets, however deep inside they are. Such a reference comes once for each priority,
// and shows only the part that has it.
#pragma once

#include "dgn/source/cells/ReferenceDisplayContext.h"

class OdGiContextForDgDatabaseToPlotStyleSupport;

struct OdDgOrderedReference {
  OdDgElementId id;
  std::optional<int64_t> part;  // its priority, counted from the model's own elements; none: all
};
// Below the model's own elements, at their priority, and above them.
struct OdDgOrderedReferences {
  std::vector<OdDgOrderedReference> before, among, after;
};

// How the drawing or the import has come to a model.
struct OdDgReferencePath {
  ReferenceDisplayContext::Attachments outer;
  int viewIndex = ReferenceDisplayContext::kNoView;
  std::optional<int64_t> part;  // of the model that is wanted
};
// Without a path each reference comes once, and whole. A pen table may give other priorities.
OdDgOrderedReferences orderReferences(
    const OdDgModel& model, const OdDgReferencePath* path = nullptr,
    const OdGiContextForDgDatabaseToPlotStyleSupport* plot = nullptr);
