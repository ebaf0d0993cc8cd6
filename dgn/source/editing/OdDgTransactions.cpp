/*
 * Runs nested transactions on top of one undo filer, which holds the records, while this code
 * decides what gets recorded and who is told. A write goes through beforeWrite, which keeps a
 * state, opens a record for an operation or does nothing. Touched elements are gathered until the
 * outermost level closes, and are then notified together.
 */
#include "dgn/source/editing/OdDgTransactions.h"

#include <QScopedValueRollback>

#include "dgn/source/db/OdDgDatabase.h"

ODRX_DEFINE(OdDgTransactionReactor)

void OdDgTransactions::tell(void (OdDgTransactionReactor::*notification)(OdDgDatabase*)) {
  reactors_.tell([&](OdDgTransactionReactor* r) { (r->*notification)(&database_); });
}

void OdDgTransactions::start() {
  tell(&OdDgTransactionReactor::beforeStart);
  awaitsOperation_ = false;
  filer_.writeTransactionMark();
  tell(&OdDgTransactionReactor::afterStart);
}

void OdDgTransactions::end() {
  if (!depth()) throw OdError(eNoActiveTransactions);
  // Told while the mark still stands, so what reactors change here is recorded in this level and
  // can still be undone by an outer abort.
  tell(&OdDgTransactionReactor::beforeEnd);
  if (depth() == 1) tell(&OdDgTransactionReactor::beforeOutermostEnd);
  filer_.dropMark();
  std::exception_ptr firstError;
  if (!depth()) close(releaseTouched(), firstError);
  tell(&OdDgTransactionReactor::afterEnd);
  if (firstError) std::rethrow_exception(firstError);
}

void OdDgTransactions::abort() {
  if (!depth()) throw OdError(eNoActiveTransactions);
  tell(&OdDgTransactionReactor::beforeAbort);
  std::exception_ptr firstError;
  std::vector<OdDgElementPtr> restored;
  if (!disabled_) {
    // Undoing writes to elements too; the raised counter keeps those writes from being recorded
    // while the filer takes its records off.
    const QScopedValueRollback<int> undoing(disabled_, 1);
    restored = filer_.undo(depth(), firstError);
  }
  ++abortCount_;
  awaitsOperation_ = false;
  filer_.dropMark();
  const bool isOutermost = !depth();
  // The outermost abort closes everything touched since the start, also what ended inner levels
  // have changed.
  if (isOutermost) restored = releaseTouched();
  close(restored, firstError);
  // Whoever still holds one has to open it again, and sees then what it has become.
  if (isOutermost)
    for (const OdDgElementPtr& e : restored) e->state_.writable = false;
  restored.clear();
  tell(&OdDgTransactionReactor::afterAbort);
  if (firstError) std::rethrow_exception(firstError);
}

std::vector<OdDgElementPtr> OdDgTransactions::releaseTouched() {
  for (const OdDgElementPtr& e : touched_) {
    e->undo_.isEnrolled = false;
    // The next transaction counts its records from the beginning. A leftover 9 would exceed its
    // first mark, 1, and the element's state would not be kept.
    e->undo_.keptUpTo = 0;
  }
  return std::exchange(touched_, {});
}

void OdDgTransactions::close(const std::vector<OdDgElementPtr>& elements,
                             std::exception_ptr& firstError) {
  for (const OdDgElementPtr& e : elements) {
    try {
      e->sendCloseNotifications();
    } catch (...) {
      if (!firstError) firstError = std::current_exception();
    }
  }
}

bool OdDgTransactions::isRecording(const OdDgElement& e) const {
  return depth() && !disabled_ && !e.undo_.disabled && !database_.isQuietModification();
}

void OdDgTransactions::record(OdDgElement& e, std::function<void()> undo) {
  if (!isRecording(e)) return;
  awaitsOperation_ = false;
  filer_.writeElementRecord(e, std::move(undo));
  if (!std::exchange(e.undo_.isEnrolled, true)) touched_.push_back(&e);
}

// After a record of this kind, no change of the element's data in the same level needs another.
void OdDgTransactions::recordState(OdDgElement& e, std::function<void()> undo) {
  // The former limit comes back with the state, since the record that justified the newer one is
  // gone. The reference stays valid because the filer's record holds the element.
  record(e, [&e, undo = std::move(undo), before = e.undo_.keptUpTo] {
    e.undo_.keptUpTo = before;
    undo();
  });
  e.undo_.keptUpTo = uint32_t(filer_.size());
}

void OdDgTransactions::beforeWrite(OdDgElement& e, bool autoUndo) {
  awaitsOperation_ = false;
  if (!isRecording(e)) return;
  if (!autoUndo) {
    record(e, {});
    // Set after record(), which clears it.
    awaitsOperation_ = true;
  } else if (e.undo_.keptUpTo <= filer_.lastMark()) {
    recordState(e, e.keepState());
  }
}

void OdDgTransactions::recordAppend(OdDgElement& e) {
  if (isRecording(e))
    recordState(e, [&e] {
      e.state_.isAppendInQuestion = true;
      e.erase();
    });
}
