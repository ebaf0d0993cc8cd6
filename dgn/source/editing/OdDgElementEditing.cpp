// Elements as programs need them in which users edit designs: changes that can be taken back, who
// hears of them, copies, and what the pointer takes hold of.
#include <QScopedValueRollback>
#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgNonModelElementCollection.h"
#include "dgn/source/editing/OdDgCloning.h"
#include "dgn/source/editing/OdDgGripPointsPE.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

// --- changes that can be taken back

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
    // Swapping is its own reverse, so one opcode serves undo and redo; the operand is the handle
    // under which the partner is now found.
    swapIdWith(database()->getElementId(filer.operation().u64()));
  } else if (opcode <= kRedoAppend) {
    // Each record is answered by its opposite: erase(true) records kUnerase, which comes back here
    // as erase(false) and records kErase for redo. Where an append is taken back, the flag makes
    // the pair kRedoAppend and kUndoAppend instead.
    state_.isAppendInQuestion |= opcode == kUndoAppend || opcode == kRedoAppend;
    erase(opcode == kErase || opcode == kUndoAppend);
  }
}

// The undone flag makes erase() pass over the overrule. What has a display is marked as looking
// different.
void OdDgElement::beginUndo() {
  state_.writable = state_.modified = state_.undone = true;
  state_.graphicsChanged |= header_.hasDisplay();
}

void OdDgElement::disableUndoRecording(bool disable) {
  // Calls nest: after two that disable and one that enables, the count is 1 and recording stays
  // off. One that enables too often leaves it at 0.
  undo_.disabled = std::max(0, undo_.disabled + (disable ? 1 : -1));
}

// Returns a function that puts the element back as it is now: the component ids, the record and
// the XAttributes. It holds a reference to the element, which therefore lives at least as long as
// the function. The bytes are shared, so copying the function doesn't duplicate them.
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

OdResult OdDgElement::erase(bool erasing) {
  if (!isDatabaseResident()) return eNoDatabase;
  if (isErased() == erasing) return eOk;
  checkWriteEnabled();  // before others are erased with it
  // An abort asks nobody: what has gone or come with the element has records of its own.
  const auto answers = OdRxOverrule::of<OdDgElementOverrule>(*this);
  if (const OdResult refused = state_.undone ? eOk : answers->erase(*this, erasing)) return refused;
  markModified();
  id_.stub()->erased = erasing;
  if (state_.isAppendInQuestion)
    recordOperation(*this, erasing ? kRedoAppend : kUndoAppend);
  else
    recordOperation(*this, erasing ? kUnerase : kErase);
  // The element is unloaded at once only while no transaction is active and undo doesn't have it
  // enrolled, as either may need it back.
  if (erasing && canUnloadWhenErased() && !database()->numActiveTransactions() &&
      !undo_.isEnrolled) {
    const OdDgElementPtr self = this;  // the id's reference goes
    OdDgDatabase* const from = database();
    const OdDgElementId id = id_;
    downgradeToRead();
    if (isErased()) id.markErasedAndUnload();
    // Without its id the object has only database_ to tell where it came from, and the caller may
    // still be holding it.
    if (!isDatabaseResident()) database_ = from;
  }
  return eOk;
}

void OdDgElement::handOverTo(OdDgElement* successor) {
  if (!successor) throw OdError(eNullObjectPointer);
  if (!isDatabaseResident() || successor->isDatabaseResident()) throw OdError(eIllegalReplacement);
  // Checked before anything is modified, so that a refusal leaves both elements as they were.
  if (successor->components_) successor->components_->checkCanEnter(*database(), id_);
  markModified();
  onHandOver(*successor);
  const OdDgElementPtr self = this;  // the id's reference goes
  OdDgDatabase* db = database();
  OdDgStub* s = id_.stub();
  if (components_) components_->disown();
  if (db->transactions().isRecording(*this)) {
    // Undo lets the successor hand the id back to this element and then restores the state kept
    // here. handOverTo refuses a successor that is resident, so an erased place that this element
    // has got in between is given up first.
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
  // The stub and the database were fetched beforehand, because giving up the id cuts this element
  // off from them. The stub, and with it the handle, passes to the successor, so references by id
  // lead to the new element.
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
  // Now that the ids have changed hands, what points back has to follow: the element in the stub,
  // the handle in the header and the owner of each component.
  for (OdDgElement* e : {this, other.get()}) {
    OdDgStub* s = e->id_.stub();
    s->element = e;
    e->header_.elementId = s->handle;
    if (e->components_)
      for (OdDgElementId component : e->components_->ids()) component.stub()->owner = s;
  }
  swapGsNodes(*other);
  // Say this element had handle 0x51 and the other 0x52. After the swap the other has 0x51, which
  // is what gets written; undo looks up 0x51, finds the other and swaps back. One record serves
  // both, as a second would swap them again.
  if (OdByteWriter* operands = recordOperation(*this, kSwapId))
    operands->u64(other->id_.getHandle());
  database()->transactions().record(*other, [] {});  // it is held, and restored, as this one is
}

// What has been drawn belongs to the id, within one graphics model.
void OdDgElement::swapGsNodes(OdDgElement& other) {
  OdGsNode *own = getGsNode(), *theirs = other.getGsNode();
  if (own == theirs) return;
  // Within one model the nodes change places, so the drawings stay with their ids. Otherwise both
  // nodes are dropped, and each model is told that its element has gone and that the other one has
  // come.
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

const std::vector<OdSmartPtr<OdDgElementReactor>>& OdDgElement::getReactors() const {
  static const std::vector<OdSmartPtr<OdDgElementReactor>> none;
  return watchers_ ? watchers_->reactors.all() : none;
}

void OdDgElement::addReactor(OdDgElementReactor* reactor) { watchers().reactors.add(reactor); }

void OdDgElement::removeReactor(OdDgElementReactor* reactor) {
  watchers().reactors.remove(reactor);
}

OdDgReactorList<OdDgElementId>& OdDgElement::editPersistentReactors() {
  // Whatever prepareWrite does to the flag for changed graphics is taken back on return, as
  // reactors don't alter what is drawn.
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

// --- copies

OdDgElementPtr OdDgElement::deepClone(OdDgIdMapping& mapping) {
  return OdRxOverrule::of<OdDgElementOverrule>(*this)->deepClone(*this, mapping);
}

OdDgElementPtr OdDgElement::wblockClone(OdDgIdMapping& mapping) {
  return OdRxOverrule::of<OdDgElementOverrule>(*this)->wblockClone(*this, mapping);
}

void OdDgElement::markAsClone() {
  isCloneResult_ = true;
  if (components_)
    components_->forEach(kOdDgForRead, [](OdDgElement& child) { child.markAsClone(); });
}

OdDgElementPtr OdDgElement::cloneInto(OdDgIdMapping& mapping, bool bringsAlong) {
  const OdDgElementPtr copy = OdDgCloning::copyOwn(*this, mapping, bringsAlong);
  if (!copy) return nullptr;
  copy->markAsClone();
  copy->state_.graphicsChanged = state_.graphicsChanged;
  return copy;
}

OdDgElementPtr OdDgElement::deepCloneOwn(OdDgIdMapping& mapping) {
  return cloneInto(mapping, false);
}

OdDgElementPtr OdDgElement::wblockCloneOwn(OdDgIdMapping& mapping) {
  // Where elements are shared, the original itself is returned, opened for writing.
  // OdDgCloning::copy recognises it by its address and leaves it in place. If the mapping has
  // something for it already, the answer is null, as with other copies.
  if (mapping.getContext() != OdDgIdMapping::kSharesElements) return cloneInto(mapping, true);
  if (!mapping.findCopy(id_).isNull()) return nullptr;
  reopenForWrite();
  return this;
}

void OdDgElement::remapSymbologyIds(OdDgIdMapping& mapping) {
  prepareWrite();
  // The same traversal that listed the references for the Collector now hands them to a
  // Translator, which overwrites them in place.
  copySymbologyTo(*OdDgCloning::createTranslator(mapping));
}

void OdDgElement::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgCloning::translateLinkages(*this, mapping);
}

void OdDgElement::remapXAttributeIds(OdDgIdMapping& mapping) {
  prepareWrite();
  collectXAttributeReferences(*OdDgCloning::createTranslator(mapping));
}

OdDgElementId OdDgElement::findSameIn(OdDgDatabase& design, const OdDgElementPtr&) const {
  // What has an owner is not looked for here. One of its kind is matched by type and subtype,
  // others only by a name under which a table lists them. Null tells OdDgCloning that a copy has
  // to be made.
  if (!ownerId().isNull()) return {};
  if (isOneOfItsKind()) {
    const OdDgElementPtr other = design.openTable(getElementType(), getElementSubType());
    return other ? other->elementId() : OdDgElementId();
  }
  // Of the others some are known by their names.
  const OdString name = getLookupName();
  if (name.isEmpty() || !isListedByATable(*this)) return {};
  return design.findNonModelElement(getElementType(), name, isA());
}

std::vector<OdDgElementId> OdDgElement::belongings() const {
  // Only an element that is one of its kind names its components here. OdDgCloning puts them on
  // the wanted list, so they get copied even when the destination has such an element already.
  return isOneOfItsKind() && components_ ? components_->ids() : std::vector<OdDgElementId>();
}

void OdDgElement::placeIn(OdDgElement* owner) {
  if (owner)
    owner->addChildElement(this);
  else
    database()->addNonModelElement(this);
}

// --- what users point at and take hold of

OdResult OdDgElement::getOsnapPoints(const OdDgSnap& snap, OdGePoint3dArray& points) const {
  return OdRxOverrule::of<OdDgOsnapOverrule>(*this)->getOsnapPoints(*this, snap, points);
}

OdResult OdDgElement::getOsnapPointsWithTransform(OdDgSnap snap, const OdGeMatrix3d& insertion,
                                                  OdGePoint3dArray& points) const {
  snap.insertion = insertion;
  return getOsnapPoints(snap, points);
}

bool OdDgElement::isContentSnappable() const {
  return OdRxOverrule::of<OdDgOsnapOverrule>(*this)->isContentSnappable(*this);
}

OdResult OdDgElement::getGripData(const OdDgGripView& view, std::vector<OdDgGrip>& grips) const {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->getGripData(*this, view, grips);
}

OdResult OdDgElement::getGripPoints(OdGePoint3dArray& points) const {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->getGripPoints(*this, points);
}

OdResult OdDgElement::getStretchPoints(OdGePoint3dArray& points) const {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->getStretchPoints(*this, points);
}

OdResult OdDgElement::moveGripDataAt(const std::vector<OdRxObjectPtr>& data,
                                     const OdGeVector3d& offset, int flags) {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->moveGripDataAt(*this, data, offset, flags);
}

OdResult OdDgElement::moveGripPointsAt(const std::vector<int>& indices,
                                       const OdGeVector3d& offset) {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->moveGripPointsAt(*this, indices, offset);
}

OdResult OdDgElement::moveStretchPointsAt(const std::vector<int>& indices,
                                          const OdGeVector3d& offset) {
  return OdRxOverrule::of<OdDgGripOverrule>(*this)->moveStretchPointsAt(*this, indices, offset);
}

void OdDgElement::gripStatus(int status) const {
  OdRxOverrule::of<OdDgGripOverrule>(*this)->gripStatus(*this, status);
}

void OdDgElement::highlight(bool on, const OdGiPath* part) {
  OdRxOverrule::of<OdDgHighlightOverrule>(*this)->highlight(*this, on, part);
}

bool OdDgElement::transformQuery1() const {
  return OdRxOverrule::of<OdDgTransformOverrule>(*this)->transformQuery1(*this);
}

bool OdDgElement::transformQuery2() const {
  return OdRxOverrule::of<OdDgTransformOverrule>(*this)->transformQuery2(*this);
}

void OdDgElement::highlightOwn(bool on, const OdGiPath* part) {
  if (!getGsNode()) downgradeToRead();  // the graphics system may draw it only now
  if (!getGsNode() || part) return;
  // A persistent element is identified by its id alone; for others the path needs the pointer as
  // well.
  const OdGiDrawable* self = isPersistent() ? nullptr : this;
  getGsNode()->model().highlight({{ownerId()}, {id_, self}}, on);
}

// Goes down through all nested components, opening them for writing. lowestCorner runs it on a
// clone, so the elements of the design stay as they are.
static void makeVisible(OdDgElement& e) {
  if (const auto graphic = OdDgGraphicsElement::cast(&e)) graphic->setInvisible(false);
  if (e.components()) e.components()->forEach(kOdDgForWrite, makeVisible);
}

std::optional<OdGePoint3d> OdDgGraphicsElement::lowestCorner() const {
  OdGeExtents3d box;
  if (getGeomExtents(box) == eOk && box.isValidExtents()) return box.min;
  // An invisible element may have no extents. A clone that has been made visible is measured
  // instead, and if that fails too, there is no corner.
  const OdDgElementPtr visible = clone();
  makeVisible(*visible);
  if (visible->getGeomExtents(box) != eOk || !box.isValidExtents()) return std::nullopt;
  return box.min;
}
