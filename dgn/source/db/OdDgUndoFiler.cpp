/*
 * Runs recorded undo steps from the end of the list back to a mark, which stays until dropMark().
 */
#include "dgn/source/db/OdDgUndoFiler.h"

#include "dgn/source/elements/OdDgElement.h"

std::vector<OdDgElementPtr> OdDgUndoFiler::undo(int toDepth, std::exception_ptr& firstError) {
  std::vector<OdDgElementPtr> restored;
  // With marks 0 and 3 and five records, depth 2 undoes two and depth 1 all five.
  if (toDepth < 1 || toDepth > depth()) return restored;
  while (records_.size() > marks_[size_t(toDepth - 1)]) {
    const Record last = std::move(records_.back());
    records_.pop_back();
    restored.push_back(last.element);
    last.element->beginUndo();
    try {
      last.undo();
    } catch (...) {
      if (!firstError) firstError = std::current_exception();
    }
  }
  return restored;
}

void OdDgUndoFiler::dropMark() {
  marks_.pop_back();
  if (marks_.empty()) records_.clear();
}
