/*
 * Runs nested transactions over one list of undo steps. start() marks the length of the list,
 * record() appends to it, and abort() runs the steps backwards to the last mark. The end of an
 * inner level only drops its mark, while the outermost end discards the steps. touched_ names an
 * element once however many steps it has, and serves for the close notifications when the
 * outermost level closes.
 */
#include "dgn/source/db/OdDgTransactions.h"

#include "dgn/source/db/OdDgDatabase.h"

ODRX_DEFINE(OdDgTransactionReactor)

void OdDgTransactions::tell(void (OdDgTransactionReactor::*notification)(OdDgDatabase*)) {
  reactors_.tell([&](OdDgTransactionReactor* r) { (r->*notification)(&database_); });
}

void OdDgTransactions::start() {
  tell(&OdDgTransactionReactor::beforeStart);
  marks_.push_back(records_.size());
  tell(&OdDgTransactionReactor::afterStart);
}

// Keeps only the first error, so that the remaining steps still run; the callers raise it after
// their last notification.
template <class Step>
static void attempt(std::exception_ptr& firstError, Step step) {
  try {
    step();
  } catch (...) {
    if (!firstError) firstError = std::current_exception();
  }
}

void OdDgTransactions::end() {
  if (marks_.empty()) throw OdError(eNoActiveTransactions);
  tell(&OdDgTransactionReactor::beforeEnd);
  if (marks_.size() == 1) tell(&OdDgTransactionReactor::beforeOutermostEnd);
  marks_.pop_back();  // what an inner level has kept serves the outer one too
  std::exception_ptr firstError;
  if (marks_.empty()) {
    records_.clear();
    close(releaseTouched(), firstError);
  }
  tell(&OdDgTransactionReactor::afterEnd);
  if (firstError) std::rethrow_exception(firstError);
}

void OdDgTransactions::abort() {
  if (marks_.empty()) throw OdError(eNoActiveTransactions);
  tell(&OdDgTransactionReactor::beforeAbort);
  std::exception_ptr firstError;
  std::vector<OdDgElementPtr> restored;
  // While this is above zero isRecording() is false, so the undo steps add no records to the list
  // being emptied.
  ++disabled_;
  while (records_.size() > marks_.back()) {
    const Record last = std::move(records_.back());
    records_.pop_back();
    restored.push_back(last.element);
    last.element->beginUndo();
    attempt(firstError, last.undo);
  }
  --disabled_;
  ++abortCount_;
  marks_.pop_back();
  // In an inner level an element is listed once per step; the outermost takes touched_ instead,
  // which has no duplicates.
  if (marks_.empty()) restored = releaseTouched();
  // The temporary releases its references before afterAbort is sent.
  close(std::exchange(restored, {}), firstError);
  tell(&OdDgTransactionReactor::afterAbort);
  if (firstError) std::rethrow_exception(firstError);
}

std::vector<OdDgElementPtr> OdDgTransactions::releaseTouched() {
  for (const OdDgElementPtr& e : touched_) {
    e->undo_.isEnrolled = false;
    e->undo_.keptUpTo = 0;
  }
  return std::exchange(touched_, {});
}

void OdDgTransactions::close(const std::vector<OdDgElementPtr>& elements,
                             std::exception_ptr& firstError) {
  for (const OdDgElementPtr& e : elements)
    attempt(firstError, [&e] { e->sendCloseNotifications(); });
}

bool OdDgTransactions::isRecording(const OdDgElement& e) const {
  return depth() && !disabled_ && !e.undo_.disabled && !database_.isQuietModification();
}

void OdDgTransactions::record(OdDgElement& e, std::function<void()> undo) {
  if (!isRecording(e)) return;
  records_.push_back({&e, std::move(undo)});
  if (!std::exchange(e.undo_.isEnrolled, true)) touched_.push_back(&e);
}

// After a record of this kind, no change of the element's data in the same level needs another.
void OdDgTransactions::recordState(OdDgElement& e, std::function<void()> undo) {
  // An undo also puts keptUpTo back, so that the outer level again knows what it has kept.
  record(e, [&e, undo = std::move(undo), before = e.undo_.keptUpTo] {
    e.undo_.keptUpTo = before;
    undo();
  });
  e.undo_.keptUpTo = uint32_t(records_.size());
}

// With a mark at 3, a state kept as the fourth record sets keptUpTo to 4, and later writes in that
// level need no copy. An inner level that starts at mark 4 keeps the state again, since 4 isn't
// above 4.
void OdDgTransactions::beforeWrite(OdDgElement& e) {
  if (isRecording(e) && e.undo_.keptUpTo <= marks_.back()) recordState(e, e.keepState());
}

// Erasing the element takes back later changes too, so it counts as a kept state.
void OdDgTransactions::recordAppend(OdDgElement& e) {
  if (isRecording(e))
    recordState(e, [&e] {
      e.state_.isAppendInQuestion = true;
      e.erase();
    });
}
