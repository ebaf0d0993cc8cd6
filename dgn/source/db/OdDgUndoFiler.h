// What takes back the changes of open transactions: records in the order of the changes, and a mark
// where each transaction begins. They never leave memory.
#pragma once

#include <exception>
#include <functional>
#include <vector>

#include "dgn/source/elements/OdDgElementId.h"

class OdDgUndoFiler {
 public:
  using Undo = std::function<void()>;
  void writeElementRecord(OdDgElement& element, Undo undo) {
    records_.push_back({&element, std::move(undo)});
  }
  void writeTransactionMark() { marks_.push_back(records_.size()); }
  bool hasUndoData() const { return !marks_.empty(); }
  int depth() const { return int(marks_.size()); }
  size_t size() const { return records_.size(); }
  size_t lastMark() const { return marks_.back(); }

  // Applies the records back to the mark of a depth, the newest first, and answers their elements.
  // It goes on after an error, of which it keeps the first.
  std::vector<OdDgElementPtr> undo(int toDepth, std::exception_ptr& firstError);
  // What an inner transaction has recorded serves the outer one too.
  void dropMark();

 private:
  struct Record {
    OdDgElementPtr element;
    Undo undo;
  };
  std::vector<Record> records_;
  std::vector<size_t> marks_;
};
