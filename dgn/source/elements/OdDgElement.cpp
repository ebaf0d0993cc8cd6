/*
 * Holds what all elements share: their place in a database, the tracking of changes, the telling
 * of watchers, and transforming with components and linkages. A change begins with prepareWrite,
 * which checks access, marks the element and lets the open transactions keep its former state. The
 * marks gather in state_ until the element is closed or downgraded; then sendCloseNotifications
 * turns them into events and clears them. Free-standing elements pass through the same calls, but
 * are neither marked nor announced.
 */
#include "dgn/source/elements/OdDgElement.h"

#include <QScopeGuard>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"

ODRX_DEFINE(OdDgElement)
ODRX_DEFINE(OdDgElementReactor)

OdDgElement::OdDgElement() = default;

// The node is found through watchers_, which still exists while this body runs.
OdDgElement::~OdDgElement() {
  if (OdGsNode* node = getGsNode()) node->drawableGoes();
}

void OdDgElement::makeComplex() {
  // The header flag and the container go together. A second call keeps the components that are
  // there.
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
      // Resident children would raise eAlreadyInDb. The others pass the database on to their own
      // components.
      if (!child.isDatabaseResident()) child.setDatabase(database);
    });
}

void OdDgElement::setOwnerId(OdDgElementId owner) {
  // markModified may set this flag; a change of owner alone must not count as a change of
  // graphics.
  const QScopedValueRollback<bool> looksTheSame(state_.graphicsChanged);
  markModified();
  if (!id_.stub()) throw OdError(eNotInDatabase);
  OdDgStub* s = id_.stub();
  // The undo step holds the stub and its former owner, not this object, and must be recorded
  // before the owner is overwritten. No full state is kept, as markModified stands in for
  // prepareWrite.
  if (isDatabaseResident() && s->owner != owner.stub())
    database()->transactions().record(*this, [s, before = s->owner] { s->owner = before; });
  s->owner = owner.stub();
  if (const OdDgElementPtr e = owner.openElement()) onOwnerChanged(*e);
}

void OdDgElement::giveUpId() {
  id_ = {};
  // The default state is that of a new element, so it is writable again.
  state_ = {};
}

// The ids that it holds go with the database.
void OdDgElement::outliveDatabase() {
  // Has to precede giveUpId, after which the element no longer counts as resident.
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
  // Stands before the early return, so that later changes in the same opening count as well.
  state_.graphicsChanged |= header_.hasDisplay();
  // The exchange runs first, so a new element is marked too. Its events wait for
  // sendCloseNotifications; for others only the first change is told.
  if (std::exchange(state_.modified, true) || state_.isNew) return;
  database()->notify(&OdDgDatabaseReactor::elementOpenedForModify, this);
  notify(&OdDgElementEvents::openedForModify, this);
}

void OdDgElement::prepareWrite(bool autoUndo, bool recordModified) {
  if (isPreparing_) return;  // what is changed now only follows from what the element holds
  recordModified ? markModified() : checkWriteEnabled();
  // Must run before the caller changes anything, because the transactions keep what the element is
  // at this moment.
  if (isDatabaseResident()) database()->transactions().beforeWrite(*this, autoUndo);
  ++revision_;
}

void OdDgElement::prepareHolder(bool forLinkages) {
  prepareWrite();
  // Depends on modified, so neither a free-standing element nor a quiet modification gets this
  // mark.
  state_.linkagesChanged |= forLinkages && state_.modified;
}

// --- who watches it

OdDgElementWatchers& OdDgElement::watchers() {
  if (!watchers_) watchers_ = std::make_shared<OdDgElementWatchers>();
  return *watchers_;
}

OdGsNode* OdDgElement::getGsNode() const { return watchers_ ? watchers_->gsNode : nullptr; }
void OdDgElement::setGsNode(OdGsNode* node) { watchers().gsNode = node; }

template <class... Args>
void OdDgElement::notify(void (OdDgElementEvents::*event)(Args...), Args... args) {
  const auto watchers = watchers_;  // one of them may hand the element over
  if (!watchers) return;
  watchers->reactors.tell([&](OdDgElementReactor* reactor) { (reactor->*event)(args...); });
  watchers->persistentReactors.tell([&](OdDgElementId id) {
    // An element that watches itself is passed over. Others are opened even when erased; those
    // that can't be opened are skipped.
    const OdDgElementPtr other = id == id_ ? nullptr : id.openElement(kOdDgForWrite, true);
    if (other) (other.get()->*event)(args...);
  });
}

void OdDgElement::sendCloseNotifications() {
  if (!isDatabaseResident() || !state_.modified) return;
  // Clears the marks on every way out, also when a reactor throws, so that no change is told
  // twice.
  const auto clean = qScopeGuard([this] { state_.announced(); });
  OdDgDatabase* db = database();
  const bool erased = isErased();
  if (state_.isNew && erased) return;  // never announced
  if (state_.isNew) {
    // markModified held this back for a new element, so it is made up for here, ahead of the
    // append.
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
  // Tells only a switch against the last known state: erasing gives true, bringing back gives
  // false, and an element that stays erased gives nothing.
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
  // The closing hook comes first, while the element is still writable, so changes made there are
  // announced in the same round.
  if (OdRxOverrule::isAnyRegistered())
    OdRxOverrule::of<OdDgElementOverrule>(*this)->close(*this);
  else
    onClose();
  if (state_.writable) sendCloseNotifications();
  state_.writable = false;
}

// Runs inside of destructors, so nothing may leave it.
void OdDgElement::onLastUserGoes() {
  if (!isDatabaseResident()) return;
  try {
    downgradeToRead();
  } catch (const std::exception& e) {
    qWarning("OdDgElement::close: %s", e.what());
  }
  // Outside the try, so the element ends up closed even after a reactor has thrown. An undo lock
  // left over ends here too.
  state_.closed(isErased());
  undo_.disabled = 0;
}

// Reactors are told while the element is still whole.
void OdDgElement::destroy() {
  if (watchers_) {
    // Without this reference, a reactor that takes and releases a pointer would bring the count
    // back to zero and destroy the element a second time.
    addRef();  // they may take hold of it for a moment
    // Leaves only the plain reactors to hear of the deletion.
    watchers_->persistentReactors.clear();
    try {
      notify(&OdDgElementEvents::elementDeleted, this);
    } catch (const std::exception& e) {
      qWarning("OdDgElement::destroy: %s", e.what());
    }
  }
  delete this;
}

// --- geometry

OdResult OdDgElement::transformWithAttachments(const OdGeMatrix3d& m) {
  prepareWrite();
  const QScopedValueRollback<bool> moving(isMoving_, true);
  OdGeVector3d normal;
  const bool is3d = header_.display.properties & DisplayBlock::k3d;
  // Taken before the geometry moves, because the linkages need the normal of the former plane.
  const bool hasNormal = is3d && getElementNormal(normal);
  // On failure, components, linkages and reactors are left untouched.
  if (const OdResult failed = transformByOwn(m)) return failed;
  // A class that moves its components itself would otherwise move them twice.
  if (components_ && !movesComponentsItself())
    components_->forEach(kOdDgForWrite, [&m](OdDgElement& child) { child.transformBy(m); });
  // Linkages hold sizes, which unit axes leave alone: a rotation or a shift skips them, a scaling
  // by 2 doesn't.
  const bool rigid = std::fabs(m.axis(0).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(1).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(2).length() - 1) <= kGeTol;
  if (!rigid)
    changeLinkages([&](OdDgAttributeLinkage& l) {
      // A pattern on a 3D element without a plane has no normal to follow and stays as it is.
      if (is3d && !hasNormal && l.getPrimaryId() == OdDgPatternLinkage::kPrimaryId) return false;
      const bool isChanged = l.transformBy(m, hasNormal ? &normal : nullptr);
      if (isChanged) prepareHolder(true);
      return isChanged;
    });
  // A copy, since a reactor may add or remove reactors while it is told.
  const auto told = getReactors();
  for (const auto& r : told) r->transformed(this, m);
  return eOk;
}

void OdDgElement::scaleOwn(double factor) {
  transformByOwn(OdGeMatrix3d::scaling(OdGeScale3d(factor)));
}

void OdDgElement::scale(double factor) {
  prepareWrite();
  scaleOwn(factor);
  // Thickness is the one linkage scaled here: 2 with factor 1000 becomes 2000. Each component sees
  // to its own in the recursion below.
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
  // A failed transformation leaves the caller with null, not with a half-changed copy.
  if (status) copy = nullptr;
  return status;
}
