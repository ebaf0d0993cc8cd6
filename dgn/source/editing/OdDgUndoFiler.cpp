/*
 * Stores undo records on a stack and applies them from its top. Marks are records too, and also
 * sizes in marks_; undo() removes the former, and dropMark() has to follow for the latter.
 */
#include "dgn/source/editing/OdDgUndoFiler.h"

#include "dgn/source/db/OdDgDatabase.h"

void OdDgUndoFiler::writeElementRecord(OdDgElement& element, Undo undo) {
  records_.push_back({&element, std::move(undo), nullptr, {}});
}

OdByteWriter& OdDgUndoFiler::writeOperation(const OdRxClass* type, uint16_t opcode) {
  // A record takes one operation at most; a second would mix its operands with the first one's.
  if (records_.empty() || records_.back().type) throw OdError(eInvalidInput);
  Record& last = records_.back();
  last.type = type;
  last.operation.u16(opcode);
  return last.operation;
}

void OdDgUndoFiler::writeTransactionMark() {
  records_.push_back({});
  marks_.push_back(records_.size());
  // The depth counts the new mark already, so the outermost one carries 1.
  writeOperation(OdDgDatabase::rxClass(), kTransactionMark).u32(uint32_t(depth()));
}

void OdDgUndoFiler::apply(const Record& record) {
  if (record.element) record.element->beginUndo();
  if (record.undo) record.undo();
  if (!record.type) return;
  operation_ = OdByteReader(record.operation.bytes);
  if (record.element)
    record.element->applyUndoRecord(*this, record.type);
  else
    database_.applyUndoRecord(*this, record.type);
}

std::vector<OdDgElementPtr> OdDgUndoFiler::undo(int toDepth, std::exception_ptr& firstError) {
  std::vector<OdDgElementPtr> restored;
  currentMark_ = -1;
  // Ends when applying a record has led to setCurrentMark with this depth, or when no records are
  // left. The start value -1 matches no depth.
  while (currentMark_ != toDepth && !records_.empty()) {
    const Record last = std::move(records_.back());
    records_.pop_back();
    if (last.element) restored.push_back(last.element);
    try {
      apply(last);
    } catch (...) {
      if (!firstError) firstError = std::current_exception();
    }
    operation_ = {};
  }
  return restored;
}

void OdDgUndoFiler::dropMark() {
  marks_.pop_back();
  // Records of an inner level stay, as an outer abort needs them.
  if (marks_.empty()) records_.clear();
}
