#include "dgn/source/elements/OdDgElement.h"

#include <QScopeGuard>
#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"

ODRX_DEFINE(OdDgElement)
ODRX_DEFINE(OdDgElementReactor)

OdDgElement::OdDgElement() = default;

OdDgElement::~OdDgElement() {
  if (OdGsNode* node = getGsNode()) node->drawableGoes();
}

void OdDgElement::makeComplex() {
  header_.set(CDGDispHeader::kComplex, true);
  if (!components_) components_ = std::make_unique<CDGComplexGeneral>(*this);
}

OdDgElementIteratorPtr OdDgElement::iterate(const std::vector<OdDgElementId>& ids, bool atBeginning,
                                            bool skipErased) const {
  // A database keeps its elements alive; holding one would keep it open as well.
  return odNew<OdDgElementIterator>(ids, isDatabaseResident() ? nullptr : this, atBeginning,
                                    skipErased);
}

OdDgElementIteratorPtr OdDgElement::createChildIterator(bool atBeginning, bool skipErased) const {
  static const std::vector<OdDgElementId> none;
  return iterate(components_ ? components_->ids() : none, atBeginning, skipErased);
}

void OdDgElement::addChildElement(OdDgElement* child) {
  if (components_) components_->append(child);
}

// --- the place in a database

OdDgElementId OdDgElement::ownerId() const {
  return OdDgElementId(id_.stub() ? id_.stub()->owner : nullptr);
}

OdDgDatabase* OdDgElement::database() const {
  return isDatabaseResident() ? id_.database() : database_;
}

void OdDgElement::setDatabase(OdDgDatabase* database, bool withComponents) {
  if (isDatabaseResident()) throw OdError(eAlreadyInDb);
  database_ = database;
  if (components_ && withComponents)
    components_->forEach(kOdDgForRead, [database](OdDgElement& child) {
      if (!child.isDatabaseResident()) child.setDatabase(database);
    });
}

void OdDgElement::setOwnerId(OdDgElementId owner) {
  const QScopedValueRollback<bool> looksTheSame(state_.graphicsChanged);
  markModified();
  if (!id_.stub()) throw OdError(eNotInDatabase);
  OdDgStub* s = id_.stub();
  if (isDatabaseResident() && s->owner != owner.stub())
    database()->transactions().record(*this, [s, before = s->owner] { s->owner = before; });
  s->owner = owner.stub();
  if (const OdDgElementPtr e = owner.openElement()) onOwnerChanged(*e);
}

void OdDgElement::giveUpId() {
  id_ = {};
  state_ = {};
}

// The ids that it holds go with the database.
void OdDgElement::outliveDatabase() {
  if (components_ && isDatabaseResident()) components_->ids_.clear();
  if (watchers_) watchers_->persistentReactors.clear();
  giveUpId();
  database_ = nullptr;
}

// --- changes

void OdDgElement::checkWriteEnabled() const {
  if (!state_.writable) throw OdError_WithId(eNotOpenForWrite, id_, isA()->name());
}

void OdDgElement::markModified() {
  checkWriteEnabled();
  if (!isDatabaseResident() || database()->isQuietModification()) return;
  state_.graphicsChanged |= header_.hasDisplay();
  if (std::exchange(state_.modified, true) || state_.isNew) return;
  database()->notify(&OdDgDatabaseReactor::elementOpenedForModify, this);
  notify(&OdDgElementEvents::openedForModify, this);
}

void OdDgElement::prepareWrite(bool autoUndo, bool recordModified) {
  if (isPreparing_) return;  // what is changed now only follows from what the element holds
  recordModified ? markModified() : checkWriteEnabled();
  if (isDatabaseResident()) database()->transactions().beforeWrite(*this, autoUndo);
  ++revision_;
}

namespace {

// What is recorded of an element beside its state. Each is named for what takes it back.
enum Opcode : uint16_t { kUnerase = 0, kErase = 1, kUndoAppend = 2, kRedoAppend = 3, kSwapId = 5 };

// For the operands; null while nothing is recorded.
OdByteWriter* recordOperation(OdDgElement& element, Opcode opcode) {
  element.database()->transactions().beforeWrite(element, false);
  OdDgUndoFiler* filer = element.database()->getUndoFiler();
  return filer ? &filer->writeOperation(OdDgElement::rxClass(), opcode) : nullptr;
}

}  // namespace

void OdDgElement::applyUndoRecord(OdDgUndoFiler& filer, const OdRxClass* type) {
  if (type != rxClass()) throw OdError(eNotThatKindOfClass);
  const uint16_t opcode = filer.operation().u16();
  if (opcode == kSwapId) {
    swapIdWith(database()->getElementId(filer.operation().u64()));
  } else if (opcode <= kRedoAppend) {
    state_.isAppendInQuestion |= opcode == kUndoAppend || opcode == kRedoAppend;
    erase(opcode == kErase || opcode == kUndoAppend);
  }
}

void OdDgElement::prepareHolder(bool forLinkages) {
  prepareWrite();
  state_.linkagesChanged |= forLinkages && state_.modified;
}

void OdDgElement::beginUndo() {
  state_.writable = state_.modified = state_.undone = true;
  state_.graphicsChanged |= header_.hasDisplay();
}

OdResult OdDgElement::erase(bool erasing) {
  if (!isDatabaseResident()) return eNoDatabase;
  if (isErased() == erasing) return eOk;
  checkWriteEnabled();  // before others are erased with it
  const auto answers = OdRxOverrule::of<OdDgElementOverrule>(*this);
  if (const OdResult refused = answers->erase(*this, erasing)) return refused;
  markModified();
  id_.stub()->erased = erasing;
  if (state_.isAppendInQuestion)
    recordOperation(*this, erasing ? kRedoAppend : kUndoAppend);
  else
    recordOperation(*this, erasing ? kUnerase : kErase);
  if (erasing && canUnloadWhenErased() && !database()->numActiveTransactions() &&
      !undo_.isEnrolled) {
    const OdDgElementPtr self = this;  // the id's reference goes
    OdDgDatabase* const from = database();
    const OdDgElementId id = id_;
    downgradeToRead();
    if (isErased()) id.markErasedAndUnload();
    if (!isDatabaseResident()) database_ = from;
  }
  return eOk;
}

void OdDgElement::handOverTo(OdDgElement* successor) {
  if (!successor) throw OdError(eNullObjectPointer);
  if (!isDatabaseResident() || successor->isDatabaseResident()) throw OdError(eIllegalReplacement);
  if (successor->components_) successor->components_->checkCanEnter(*database(), id_);
  markModified();
  onHandOver(*successor);
  const OdDgElementPtr self = this;  // the id's reference goes
  OdDgDatabase* db = database();
  OdDgStub* s = id_.stub();
  if (components_) components_->disown();
  if (db->transactions().isRecording(*this)) {
    db->transactions().record(*this, [this, to = OdDgElementPtr(successor), restore = keepState()] {
      if (isErased()) id_.markErasedAndUnload();  // the place that it had got meanwhile
      to->handOverTo(this);
      restore();
    });
    db->transactions().record(*successor, [] {});  // it is held, and restored, as this one is
  }
  successor->header_.elementId = s->handle;
  successor->watchers_ = std::move(watchers_);
  successor->state_.takeOver(state_);
  giveUpId();
  database_ = db;
  s->element = successor;
  successor->id_ = OdDgElementId(s);
  successor->database_ = nullptr;
  if (successor->components_) successor->components_->enterDatabase();
  if (OdGsNode* node = successor->getGsNode())
    node->model().onAdded(*successor, successor->ownerId());
}

void OdDgElement::swapIdWith(OdDgElementId otherId) {
  const OdDgElementPtr self = this, other = otherId.openElement(kOdDgForWrite, true);
  if (!other || !other->isDatabaseResident() || !isDatabaseResident()) throw OdError(eNoDatabase);
  if (other->database() != database()) throw OdError(eWrongDatabase);
  markModified();
  other->markModified();
  onSwapId(otherId);
  std::swap(id_, other->id_);
  for (OdDgElement* e : {this, other.get()}) {
    OdDgStub* s = e->id_.stub();
    s->element = e;
    e->header_.elementId = s->handle;
    if (e->components_)
      for (OdDgElementId component : e->components_->ids()) component.stub()->owner = s;
  }
  swapGsNodes(*other);
  if (OdByteWriter* operands = recordOperation(*this, kSwapId))
    operands->u64(other->id_.getHandle());
}

// What has been drawn belongs to the id, within one graphics model.
void OdDgElement::swapGsNodes(OdDgElement& other) {
  OdGsNode *own = getGsNode(), *theirs = other.getGsNode();
  if (own == theirs) return;
  const bool isOneModel = own && theirs && &own->model() == &theirs->model();
  setGsNode(isOneModel ? theirs : nullptr);
  other.setGsNode(isOneModel ? own : nullptr);
  if (isOneModel) return;
  // Each has the owner by now that the other one had.
  if (own) own->model().onErased(*this, other.ownerId());
  if (theirs) theirs->model().onErased(other, ownerId());
  if (own) own->model().onAdded(other, other.ownerId());
  if (theirs) theirs->model().onAdded(*this, ownerId());
}

// --- who watches it

OdDgElementWatchers& OdDgElement::watchers() {
  if (!watchers_) watchers_ = std::make_shared<OdDgElementWatchers>();
  return *watchers_;
}

const std::vector<OdSmartPtr<OdDgElementReactor>>& OdDgElement::getReactors() const {
  static const std::vector<OdSmartPtr<OdDgElementReactor>> none;
  return watchers_ ? watchers_->reactors.all() : none;
}

void OdDgElement::addReactor(OdDgElementReactor* reactor) { watchers().reactors.add(reactor); }

void OdDgElement::removeReactor(OdDgElementReactor* reactor) {
  watchers().reactors.remove(reactor);
}

OdDgReactorList<OdDgElementId>& OdDgElement::editPersistentReactors() {
  const QScopedValueRollback<bool> looksTheSame(state_.graphicsChanged);
  prepareWrite();
  return watchers().persistentReactors;
}

void OdDgElement::addPersistentReactor(OdDgElementId element) {
  editPersistentReactors().add(element);
}

void OdDgElement::removePersistentReactor(OdDgElementId element) {
  editPersistentReactors().remove(element);
}

OdGsNode* OdDgElement::getGsNode() const { return watchers_ ? watchers_->gsNode : nullptr; }
void OdDgElement::setGsNode(OdGsNode* node) { watchers().gsNode = node; }

template <class... Args>
void OdDgElement::notify(void (OdDgElementEvents::*event)(Args...), Args... args) {
  const auto watchers = watchers_;  // one of them may hand the element over
  if (!watchers) return;
  watchers->reactors.tell([&](OdDgElementReactor* reactor) { (reactor->*event)(args...); });
  watchers->persistentReactors.tell([&](OdDgElementId id) {
    const OdDgElementPtr other = id == id_ ? nullptr : id.openElement(kOdDgForWrite, true);
    if (other) (other.get()->*event)(args...);
  });
}

void OdDgElement::sendCloseNotifications() {
  if (!isDatabaseResident() || !state_.modified) return;
  const auto clean = qScopeGuard([this] { state_.announced(); });
  OdDgDatabase* db = database();
  const bool erased = isErased();
  if (state_.isNew && erased) return;  // never announced
  if (state_.isNew) {
    notify(&OdDgElementEvents::openedForModify, this);
    db->notify(&OdDgDatabaseReactor::elementOpenedForModify, this);
    db->notify(&OdDgDatabaseReactor::elementAppended, this);
  }
  if (state_.graphicsChanged) notify(&OdDgElementEvents::graphicsModified, this);
  if (state_.linkagesChanged) notify(&OdDgElementEvents::linkagesModified, this);
  if (state_.undone) notify(&OdDgElementEvents::modifiedByUndo, this);
  if (state_.undone && std::exchange(state_.isAppendInQuestion, false)) {
    notify(erased ? &OdDgElementEvents::appendUndone : &OdDgElementEvents::appendRedone, this);
    db->notify(erased ? &OdDgDatabaseReactor::elementAppendUndone
                      : &OdDgDatabaseReactor::elementAppendRedone,
               this);
  }
  if (erased != state_.erasedWhenClosed) {
    state_.erasedWhenClosed = erased;
    notify(&OdDgElementEvents::elementErased, this, erased);
    db->notify(&OdDgDatabaseReactor::elementErased, this, erased);
  }
  notify(&OdDgElementEvents::elementModified, this);
  db->notify(&OdDgDatabaseReactor::elementModified, this);
  if (const OdDgElementPtr owner = ownerId().openElement(kOdDgForWrite))
    owner->onChildClosed(*this);
  notify(&OdDgElementEvents::elementClosed, id_);
}

void OdDgElement::reopenForWrite() {
  if (!state_.writable) id_.openElementOrThrow(kOdDgForWrite, true);
}

void OdDgElement::downgradeToRead() {
  if (!isDatabaseResident()) return;
  if (OdRxOverrule::isAnyRegistered())
    OdRxOverrule::of<OdDgElementOverrule>(*this)->close(*this);
  else
    onClose();
  if (state_.writable) sendCloseNotifications();
  state_.writable = false;
}

void OdDgElement::disableUndoRecording(bool disable) {
  undo_.disabled = std::max(0, undo_.disabled + (disable ? 1 : -1));
}

// Runs inside of destructors, so nothing may leave it.
void OdDgElement::onLastUserGoes() {
  if (!isDatabaseResident()) return;
  try {
    downgradeToRead();
  } catch (const std::exception& e) {
    qWarning("OdDgElement::close: %s", e.what());
  }
  state_.closed(isErased());
  undo_.disabled = 0;
}

// Reactors are told while the element is still whole.
void OdDgElement::destroy() {
  if (watchers_) {
    addRef();  // they may take hold of it for a moment
    watchers_->persistentReactors.clear();
    try {
      notify(&OdDgElementEvents::elementDeleted, this);
    } catch (const std::exception& e) {
      qWarning("OdDgElement::destroy: %s", e.what());
    }
  }
  delete this;
}

std::function<void()> OdDgElement::keepState() {
  OdByteWriter out;
  writeToFiler(out, OdDgFiler::kUndo);
  auto record = std::make_shared<std::vector<uint8_t>>(std::move(out.bytes));
  auto set = xAttributes_ ? *xAttributes_ : OdDgXAttributeSet();
  auto ids = components_ ? components_->ids_ : std::vector<OdDgElementId>();
  return [self = OdDgElementPtr(this), record, set = std::move(set), ids = std::move(ids)] {
    if (self->components_) self->components_->ids_ = ids;
    self->readFromFiler(OdByteReader(*record), OdDgFiler::kUndo, self->database());
    self->loadXAttributes(set);
  };
}

// --- geometry

OdResult OdDgElement::transformWithAttachments(const OdGeMatrix3d& m) {
  prepareWrite();
  OdGeVector3d normal;
  const bool is3d = header_.display.properties & DisplayBlock::k3d;
  const bool hasNormal = is3d && getElementNormal(normal);
  if (const OdResult failed = transformByOwn(m)) return failed;
  if (components_ && !movesComponentsItself())
    components_->forEach(kOdDgForWrite, [&m](OdDgElement& child) { child.transformBy(m); });
  const bool rigid = std::fabs(m.axis(0).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(1).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(2).length() - 1) <= kGeTol;
  if (!rigid)
    changeLinkages([&](OdDgAttributeLinkage& l) {
      if (is3d && !hasNormal && l.getPrimaryId() == OdDgPatternLinkage::kPrimaryId) return false;
      const bool isChanged = l.transformBy(m, hasNormal ? &normal : nullptr);
      if (isChanged) prepareHolder(true);
      return isChanged;
    });
  const auto told = getReactors();
  for (const auto& r : told) r->transformed(this, m);
  return eOk;
}

void OdDgElement::scaleOwn(double factor) {
  transformByOwn(OdGeMatrix3d::scaling(OdGeScale3d(factor)));
}

void OdDgElement::scale(double factor) {
  scaleOwn(factor);
  if (const auto thickness = findLinkage<OdDgThicknessLinkage>()) {
    thickness->setThickness(thickness->getThickness() * factor);
    replaceLinkage(thickness.get());
  }
  if (components_ && !movesComponentsItself())
    components_->forEach(kOdDgForWrite, [=](OdDgElement& child) { child.scale(factor); });
}

OdResult OdDgElement::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  return eNotApplicable;
}

OdResult OdDgElement::getTransformedCopyOwn(const OdGeMatrix3d& m, OdDgElementPtr& copy) const {
  copy = OdDgElementPtr(clone());
  const OdResult status = copy->transformBy(m);
  if (status) copy = nullptr;
  return status;
}

void OdDgElement::highlightOwn(bool on, const OdGiPath* part) {
  if (!getGsNode()) downgradeToRead();  // the graphics system may draw it only now
  if (!getGsNode() || part) return;
  const OdGiDrawable* self = isPersistent() ? nullptr : this;
  getGsNode()->model().highlight({{ownerId()}, {id_, self}}, on);
}
