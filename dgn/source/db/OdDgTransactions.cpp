#include "dgn/source/db/OdDgTransactions.h"

#include <exception>

#include "dgn/source/elements/OdDgElement.h"

ODRX_DEFINE(OdDgTransactionReactor)

void OdDgTransactions::removeReactor(OdDgTransactionReactor* reactor) {
  const auto it = std::find(reactors_.begin(), reactors_.end(), reactor);
  if (it != reactors_.end()) reactors_.erase(it);
}

// A reactor may remove itself or others; who is no longer there isn't told.
void OdDgTransactions::tell(void (OdDgTransactionReactor::*notification)(OdDgDatabase*)) {
  const auto snapshot = reactors_;
  for (const auto& r : snapshot)
    if (std::find(reactors_.begin(), reactors_.end(), r) != reactors_.end())
      (r.get()->*notification)(&database_);
}

void OdDgTransactions::start() {
  tell(&OdDgTransactionReactor::beforeStart);
  marks_.push_back(records_.size());
  tell(&OdDgTransactionReactor::afterStart);
}

void OdDgTransactions::end() {
  if (marks_.empty()) throw OdError(eNoActiveTransactions);
  tell(&OdDgTransactionReactor::beforeEnd);
  if (marks_.size() == 1) tell(&OdDgTransactionReactor::beforeOutermostEnd);
  marks_.pop_back();
  if (marks_.empty()) {
    records_.clear();
    closeAll();
  } else {
    // What the inner level has kept serves the outer one too.
    for (const OdDgElementPtr& e : touched_) e->undoDepth_ = std::min(e->undoDepth_, depth());
  }
  tell(&OdDgTransactionReactor::afterEnd);
}

void OdDgTransactions::abort() {
  if (marks_.empty()) throw OdError(eNoActiveTransactions);
  tell(&OdDgTransactionReactor::beforeAbort);
  std::exception_ptr firstError;
  ++disabled_;
  while (records_.size() > marks_.back()) {
    const std::function<void()> undo = std::move(records_.back());
    records_.pop_back();
    try {
      undo();
    } catch (const std::exception&) {
      if (!firstError) firstError = std::current_exception();
    }
  }
  --disabled_;
  ++abortCount_;
  marks_.pop_back();
  if (marks_.empty()) closeAll();
  tell(&OdDgTransactionReactor::afterAbort);
  if (firstError) std::rethrow_exception(firstError);
}

void OdDgTransactions::closeAll() {
  for (size_t i = 0; i < touched_.size(); ++i) {  // grows when a reactor changes something
    const OdDgElementPtr e = touched_[i];
    e->undoDepth_ = 0;
    e->sendCloseNotifications();
  }
  touched_.clear();
}

void OdDgTransactions::enroll(OdDgElement& e) {
  if (!e.undoDepth_) touched_.push_back(&e);
  e.undoDepth_ = depth();
}

void OdDgTransactions::beforeWrite(OdDgElement& e) {
  if (disabled_ || e.undoDisabled_ || e.undoDepth_ >= depth()) return;
  records_.push_back(
      [element = OdDgElementPtr(&e), restore = e.keepState(), before = e.undoDepth_] {
        restore();
        element->undoDepth_ = before;
      });
  enroll(e);
}

void OdDgTransactions::record(OdDgElement& e, std::function<void()> undo) {
  if (disabled_ || e.undoDisabled_ || !depth()) return;
  records_.push_back(std::move(undo));
  enroll(e);
}
