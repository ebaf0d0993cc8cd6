#include "dgn/source/db/OdDgDatabase.h"

#include <algorithm>

#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgDatabase)
ODRX_DEFINE(OdDgDatabaseReactor)

OdDgDatabase::OdDgDatabase() = default;

OdDgDatabase::~OdDgDatabase() {
  notify(&OdDgDatabaseReactor::databaseClosing);
  // Somebody may still hold an element: it lives on without a database.
  for (OdDgStub& s : stubs_)
    if (s.element) s.element->id_ = {};
}

void OdDgDatabase::removeReactor(OdDgDatabaseReactor* reactor) {
  const auto it = std::find(reactors_.begin(), reactors_.end(), reactor);
  if (it != reactors_.end()) reactors_.erase(it);
}

template <class... Args>
void OdDgDatabase::notify(void (OdDgDatabaseReactor::*notification)(OdDgDatabase*, Args...),
                          Args... args) {
  const auto snapshot = reactors_;
  for (const auto& r : snapshot)
    if (std::find(reactors_.begin(), reactors_.end(), r) != reactors_.end())
      (r.get()->*notification)(this, args...);
}
template void OdDgDatabase::notify(void (OdDgDatabaseReactor::*)(OdDgDatabase*, OdDgElement*),
                                   OdDgElement*);
template void OdDgDatabase::notify(void (OdDgDatabaseReactor::*)(OdDgDatabase*, OdDgElement*, bool),
                                   OdDgElement*, bool);

OdDgStub* OdDgDatabase::stub(uint64_t handle) {
  OdDgStub*& s = byHandle_[handle];
  if (!s) {
    s = &stubs_.emplace_back();
    s->handle = handle;
    s->database = this;
    if (handle != UINT64_MAX) nextHandle_ = std::max(nextHandle_, handle + 1);
  }
  return s;
}

OdDgElementId OdDgDatabase::getElementId(uint64_t handle, bool create) {
  if (!handle) return {};
  const auto it = byHandle_.find(handle);
  if (it != byHandle_.end()) return OdDgElementId(it->second);
  return create ? OdDgElementId(stub(handle)) : OdDgElementId();
}

OdDgElementId OdDgDatabase::addElement(OdDgElement* element, OdDgElementId owner, uint64_t handle) {
  if (!element) return {};
  if (element->isDatabaseResident()) {
    if (element->database() != this) throw OdError(eAlreadyInDb);
    return {};
  }
  // A stub that waits for its element isn't taken.
  if (!handle || handle == UINT64_MAX || getElementId(handle).openElement(kOdDgForRead, true))
    handle = nextHandle_;
  OdDgStub* s = stub(handle);
  s->element = element;
  s->erased = false;
  s->owner = owner.stub();
  element->id_ = OdDgElementId(s);
  element->database_ = nullptr;
  element->header_.elementId = handle;
  if (!quiet_) {
    element->modified_ = true;
    transactions_.record(*element, [e = OdDgElementPtr(element)] { e->erase(); });
  }
  if (element->components_) element->components_->enterDatabase();
  return element->id_;
}
