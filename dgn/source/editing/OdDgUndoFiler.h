// What takes back the changes of open transactions: records in the order of the changes, and a mark
// where each transaction begins. They never leave memory.
//
// A class whose whole state is too much to keep records just what it changes:
//
//   prepareWrite(false);
//   if (OdDgUndoFiler* filer = database()->getUndoFiler())
//     filer->writeOperation(rxClass(), kSetHeight).f64(height_);
//
// and reads opcode and operands back in its applyUndoRecord.
#pragma once

#include <exception>
#include <functional>
#include <vector>

#include "dgn/source/elements/OdDgElementId.h"
#include "kit/runtime/OdBytes.h"

class OdDgUndoFiler {
 public:
  explicit OdDgUndoFiler(OdDgDatabase& database) : database_(database) {}

  using Undo = std::function<void()>;  // may be empty
  void writeElementRecord(OdDgElement& element, Undo undo);
  // Into the last record. The operands follow into what it answers.
  OdByteWriter& writeOperation(const OdRxClass* type, uint16_t opcode);
  static constexpr uint16_t kTransactionMark = 0;  // the database's opcode, ahead of the depth
  void writeTransactionMark();
  bool hasUndoData() const { return !marks_.empty(); }
  int depth() const { return int(marks_.size()); }
  size_t size() const { return records_.size(); }
  size_t lastMark() const { return marks_.back(); }  // the size behind it

  // Applies the records back to the mark of a depth, the newest first, and answers their elements.
  // It goes on after an error, of which it keeps the first.
  std::vector<OdDgElementPtr> undo(int toDepth, std::exception_ptr& firstError);
  OdByteReader& operation() { return operation_; }  // that is being applied, from its opcode on
  void setCurrentMark(int depth) { currentMark_ = depth; }  // that has been met meanwhile
  // What an inner transaction has recorded serves the outer one too.
  void dropMark();

 private:
  struct Record {
    OdDgElementPtr element;  // null: the record is the database's
    Undo undo;
    const OdRxClass* type = nullptr;  // that applies the operation, where there is one
    OdByteWriter operation;
  };
  void apply(const Record& record);

  OdDgDatabase& database_;
  std::vector<Record> records_;
  std::vector<size_t> marks_;
  OdByteReader operation_;
  int currentMark_ = 0;
};
