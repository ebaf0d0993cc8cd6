// Nested transactions over the elements of a database. The first change of an element within a
// level keeps its former state; aborting the level brings all of them back, the newest first.
#pragma once

#include <algorithm>
#include <exception>
#include <functional>
#include <vector>

#include "dgn/source/editing/OdDgUndoFiler.h"
#include "dgn/source/elements/OdDgElementId.h"
#include "dgn/source/elements/OdDgReactorList.h"

class OdDgTransactionReactor : public OdRxObject {
  ODRX_DECLARE(OdDgTransactionReactor, OdRxObject)
  virtual void beforeStart(OdDgDatabase* database) {}
  virtual void afterStart(OdDgDatabase* database) {}
  virtual void beforeEnd(OdDgDatabase* database) {}
  virtual void afterEnd(OdDgDatabase* database) {}
  // Between the two when no transaction stays open: the changes are about to be announced.
  virtual void beforeOutermostEnd(OdDgDatabase* database) {}
  virtual void beforeAbort(OdDgDatabase* database) {}
  virtual void afterAbort(OdDgDatabase* database) {}
};

class OdDgTransactions {
 public:
  explicit OdDgTransactions(OdDgDatabase& database) : database_(database), filer_(database) {}

  int depth() const { return filer_.depth(); }
  void start();
  // Both raise eNoActiveTransactions without a transaction. They go on after an error, and raise
  // the first one at the end.
  void end();
  void abort();

  // While it is disabled nothing is kept, and aborting takes nothing back. It counts.
  void disableUndoRecording(bool disable) {
    disabled_ = std::max(0, disabled_ + (disable ? 1 : -1));
  }
  bool isUndoRecordingDisabled() const { return disabled_; }
  // Null unless the last change has left a record open for an operation.
  OdDgUndoFiler* getUndoFiler() {
    return awaitsOperation_ && depth() && !disabled_ ? &filer_ : nullptr;
  }
  int abortCount() const { return abortCount_; }  // for those who keep what they once found

  void addReactor(OdDgTransactionReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(OdDgTransactionReactor* reactor) { reactors_.remove(reactor); }

  bool isRecording(const OdDgElement& element) const;
  void beforeWrite(OdDgElement& element, bool autoUndo);
  // A step that is no change of one element's data, with what takes it back.
  void record(OdDgElement& element, std::function<void()> undo);
  void recordAppend(OdDgElement& element);

 private:
  void recordState(OdDgElement& element, std::function<void()> undo);
  std::vector<OdDgElementPtr> releaseTouched();
  static void close(const std::vector<OdDgElementPtr>& elements, std::exception_ptr& firstError);
  void tell(void (OdDgTransactionReactor::*notification)(OdDgDatabase*));

  OdDgDatabase& database_;
  OdDgUndoFiler filer_;
  std::vector<OdDgElementPtr> touched_;  // since the outermost start
  OdDgReactorList<OdSmartPtr<OdDgTransactionReactor>> reactors_;
  int disabled_ = 0;
  int abortCount_ = 0;
  bool awaitsOperation_ = false;
};
