#include "dgn/source/elements/OdDgElement.h"

#include <QScopeGuard>
#include <algorithm>
#include <unordered_map>

#include "dgn/source/db/OdDgCloning.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgStringLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"

ODRX_DEFINE(OdDgElement)
ODRX_DEFINE(OdDgElementReactor)

// Few elements have any of these.
struct OdDgElement::Watchers {
  std::vector<OdSmartPtr<OdDgElementReactor>> reactors;
  std::vector<OdDgElementId> persistentReactors;
  OdGsNode* gsNode = nullptr;
};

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

// --- the place in a database

OdDgElementId OdDgElement::ownerId() const {
  return OdDgElementId(id_.stub() ? id_.stub()->owner : nullptr);
}

OdDgDatabase* OdDgElement::database() const {
  return isDatabaseResident() ? id_.database() : database_;
}

void OdDgElement::setDatabase(OdDgDatabase* database) {
  if (isDatabaseResident()) throw OdError(eAlreadyInDb);
  database_ = database;
  if (components_)
    components_->forEach(kOdDgForRead, [database](OdDgElement& child) {
      if (!child.isDatabaseResident()) child.setDatabase(database);
    });
}

void OdDgElement::setOwnerId(OdDgElementId owner) {
  if (!id_.stub()) throw OdError(eNotInDatabase);
  OdDgStub* s = id_.stub();
  if (isDatabaseResident() && s->owner != owner.stub())
    database()->transactions().record(*this, [s, before = s->owner] { s->owner = before; });
  s->owner = owner.stub();
  if (const OdDgElementPtr e = owner.openElement()) onOwnerChanged(*e);
}

void OdDgElement::giveUpId() {
  id_ = {};
  writable_ = isNew_ = true;
  modified_ = graphicsChanged_ = linkagesChanged_ = false;
  undone_ = isAppendInQuestion_ = erasedWhenClosed_ = false;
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
  if (!writable_) throw OdError_WithId(eNotOpenForWrite, id_, isA()->name());
}

void OdDgElement::markModified() {
  checkWriteEnabled();
  if (!isDatabaseResident() || database()->isQuietModification()) return;
  graphicsChanged_ |= header_.hasDisplay();
  if (std::exchange(modified_, true) || isNew_) return;
  database()->notify(&OdDgDatabaseReactor::elementOpenedForModify, this);
  notify(&OdDgElementEvents::openedForModify, this);
}

void OdDgElement::prepareWrite() {
  if (isWriting_) return;  // what is changed now only follows from what the element holds
  markModified();
  if (isDatabaseResident()) database()->transactions().beforeWrite(*this);
}

void OdDgElement::beginUndo() {
  writable_ = modified_ = undone_ = true;
  graphicsChanged_ |= header_.hasDisplay();
}

OdResult OdDgElement::erase(bool erasing) {
  if (!isDatabaseResident()) return eNoDatabase;
  if (isErased() == erasing) return eOk;
  checkWriteEnabled();  // before others are erased with it
  const auto answers = OdRxOverrule::of<OdDgElementOverrule>(*this);
  if (const OdResult refused = answers->erase(*this, erasing)) return refused;
  markModified();
  id_.stub()->erased = erasing;
  database()->transactions().record(*this, [this, erasing, ofAppend = isAppendInQuestion_] {
    isAppendInQuestion_ |= ofAppend;
    erase(!erasing);
  });
  return eOk;
}

void OdDgElement::handOverTo(OdDgElement* successor) {
  if (!successor) throw OdError(eNullObjectPointer);
  if (!isDatabaseResident() || successor->isDatabaseResident()) throw OdError(eIllegalReplacement);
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
  successor->isNew_ = isNew_;
  successor->undone_ = undone_;
  successor->modified_ = modified_;
  successor->graphicsChanged_ = graphicsChanged_;
  successor->erasedWhenClosed_ = erasedWhenClosed_;
  giveUpId();
  database_ = db;
  s->element = successor;
  successor->id_ = OdDgElementId(s);
  successor->database_ = nullptr;
  if (successor->components_) successor->components_->enterDatabase();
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
  OdGsNode* node = getGsNode();  // what has been drawn belongs to the id
  if (node != other->getGsNode()) setGsNode(other->getGsNode()), other->setGsNode(node);
  database()->transactions().record(*this, [this, id = other->id_] { swapIdWith(id); });
}

// --- who watches it

OdDgElement::Watchers& OdDgElement::watchers() {
  if (!watchers_) watchers_ = std::make_unique<Watchers>();
  return *watchers_;
}

const std::vector<OdSmartPtr<OdDgElementReactor>>& OdDgElement::getReactors() const {
  static const std::vector<OdSmartPtr<OdDgElementReactor>> none;
  return watchers_ ? watchers_->reactors : none;
}

template <class List, class Item>
static void removeFirst(List& list, const Item& item) {
  const auto it = std::find(list.begin(), list.end(), item);
  if (it != list.end()) list.erase(it);
}

void OdDgElement::addReactor(OdDgElementReactor* reactor) {
  watchers().reactors.push_back(reactor);
}

void OdDgElement::removeReactor(OdDgElementReactor* reactor) {
  removeFirst(watchers().reactors, reactor);
}

std::vector<OdDgElementId>& OdDgElement::editPersistentReactors() {
  const QScopedValueRollback<bool> looksTheSame(graphicsChanged_);
  prepareWrite();
  return watchers().persistentReactors;
}

void OdDgElement::addPersistentReactor(OdDgElementId element) {
  editPersistentReactors().push_back(element);
}

void OdDgElement::removePersistentReactor(OdDgElementId element) {
  removeFirst(editPersistentReactors(), element);
}

OdGsNode* OdDgElement::getGsNode() const { return watchers_ ? watchers_->gsNode : nullptr; }
void OdDgElement::setGsNode(OdGsNode* node) { watchers().gsNode = node; }

// A reactor may remove itself or others; who is no longer there isn't told.
template <class... Args>
void OdDgElement::notify(void (OdDgElementEvents::*event)(Args...), Args... args) {
  if (!watchers_) return;
  const Watchers before = *watchers_;
  const auto isIn = [](const auto& list, const auto& item) {
    return std::find(list.begin(), list.end(), item) != list.end();
  };
  for (const auto& r : before.reactors)
    if (isIn(getReactors(), r)) (r.get()->*event)(args...);
  for (OdDgElementId id : before.persistentReactors)
    if (id != id_ && watchers_ && isIn(watchers_->persistentReactors, id))
      if (const OdDgElementPtr e = id.openElement(kOdDgForWrite, true)) (e.get()->*event)(args...);
}

void OdDgElement::sendCloseNotifications() {
  if (!isDatabaseResident() || !modified_) return;
  const auto clean = qScopeGuard(
      [this] { isNew_ = modified_ = graphicsChanged_ = linkagesChanged_ = undone_ = false; });
  OdDgDatabase* db = database();
  const bool erased = isErased();
  if (isNew_ && erased) return;  // never announced
  if (isNew_) {
    notify(&OdDgElementEvents::openedForModify, this);
    db->notify(&OdDgDatabaseReactor::elementOpenedForModify, this);
    db->notify(&OdDgDatabaseReactor::elementAppended, this);
  }
  if (graphicsChanged_) notify(&OdDgElementEvents::graphicsModified, this);
  if (linkagesChanged_) notify(&OdDgElementEvents::linkagesModified, this);
  if (undone_) notify(&OdDgElementEvents::modifiedByUndo, this);
  if (undone_ && std::exchange(isAppendInQuestion_, false)) {
    notify(erased ? &OdDgElementEvents::appendUndone : &OdDgElementEvents::appendRedone, this);
    db->notify(erased ? &OdDgDatabaseReactor::elementAppendUndone
                      : &OdDgDatabaseReactor::elementAppendRedone,
               this);
  }
  if (erased != erasedWhenClosed_) {
    erasedWhenClosed_ = erased;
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
  if (!writable_) id_.openElementOrThrow(kOdDgForWrite, true);
}

void OdDgElement::downgradeToRead() {
  if (!isDatabaseResident()) return;
  if (OdRxOverrule::isAnyRegistered())
    OdRxOverrule::of<OdDgElementOverrule>(*this)->close(*this);
  else
    onClose();
  if (writable_) sendCloseNotifications();
  writable_ = false;
}

void OdDgElement::disableUndoRecording(bool disable) {
  undoDisabled_ = std::max(0, undoDisabled_ + (disable ? 1 : -1));
}

// Runs inside of destructors, so nothing may leave it.
void OdDgElement::onLastUserGoes() {
  if (!isDatabaseResident()) return;
  try {
    downgradeToRead();
  } catch (const std::exception& e) {
    qWarning("OdDgElement::close: %s", e.what());
  }
  writable_ = isAppendInQuestion_ = false;
  erasedWhenClosed_ = isErased();
  undoDisabled_ = 0;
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
  const bool hasNormal = getElementNormal(normal);
  if (const OdResult failed = transformByOwn(m)) return failed;
  if (components_)
    components_->forEach(kOdDgForWrite, [&m](OdDgElement& child) { child.transformBy(m); });
  const bool rigid = std::fabs(m.axis(0).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(1).length() - 1) <= kGeTol &&
                     std::fabs(m.axis(2).length() - 1) <= kGeTol;
  if (!rigid)
    changeLinkages(
        [&](OdDgAttributeLinkage& l) { return l.transformBy(m, hasNormal ? &normal : nullptr); });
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
    thickness->thickness *= factor;
    replaceLinkage(thickness.get());
  }
  if (components_)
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

// --- attached data

static std::vector<OdDgAttributeLinkagePtr> objects(const LinkageMap& map, size_t from, size_t to,
                                                    OdDgDatabase* db) {
  std::vector<OdDgAttributeLinkagePtr> out;
  for (size_t i = from; i < to; ++i)
    out.push_back(LinkageFactoryMap::createLinkage(map.all()[i], db));
  return out;
}

std::vector<OdDgAttributeLinkagePtr> OdDgElement::getLinkages(uint16_t id) const {
  const auto [first, last] = linkages_.equalRange(id);
  return objects(linkages_, first, last, database());
}

std::vector<OdDgAttributeLinkagePtr> OdDgElement::getAllLinkages() const {
  return objects(linkages_, 0, linkages_.all().size(), database());
}

const OdDgAttributeLinkage* OdDgElement::peekLinkage(uint16_t id, const OdRxClass* type) const {
  for (auto [i, last] = linkages_.equalRange(id); i < last; ++i) {
    const OdDgAttributeLinkage& linkage =
        LinkageFactoryMap::decoded(linkages_.all()[i], database());
    if (linkage.isKindOf(type)) return &linkage;
  }
  return nullptr;
}

std::vector<OdSmartPtr<const OdDgAttributeLinkage>> OdDgElement::peekLinkages(uint16_t id) const {
  std::vector<OdSmartPtr<const OdDgAttributeLinkage>> found;
  for (auto [i, last] = linkages_.equalRange(id); i < last; ++i)
    found.push_back(&LinkageFactoryMap::decoded(linkages_.all()[i], database()));
  return found;
}

LinkageMap& OdDgElement::editLinkages() {
  prepareWrite();
  linkagesChanged_ |= modified_;
  return linkages_;
}

void OdDgElement::addLinkage(OdDgAttributeLinkage* linkage) {
  editLinkages().insert(linkage->getPrimaryId(), linkage->getData(),
                        linkage->getHeader().getBit15());
}

void OdDgElement::addLinkageFromData(uint16_t id, const std::vector<uint8_t>& payload) {
  editLinkages().insert(id, payload);
}

void OdDgElement::removeLinkages(uint16_t id) {
  const auto [first, last] = linkages_.equalRange(id);
  if (first != last) editLinkages().erase(first, last);
}

void OdDgElement::setLinkages(uint16_t id, const std::vector<OdDgAttributeLinkagePtr>& linkages) {
  removeLinkages(id);
  for (const OdDgAttributeLinkagePtr& l : linkages) addLinkage(l);
}

void OdDgElement::replaceLinkages(const std::vector<OdRxClass*>& classes, uint16_t id,
                                  OdDgAttributeLinkage* linkage) {
  auto [first, last] = linkages_.equalRange(id);
  while (first < last) {
    const auto object = LinkageFactoryMap::createLinkage(linkages_.all()[first], database());
    const bool goes = std::any_of(classes.begin(), classes.end(),
                                  [&](OdRxClass* c) { return object->isKindOf(c); });
    if (!goes) {
      ++first;
      continue;
    }
    editLinkages().erase(first, first + 1);
    --last;
  }
  if (linkage) addLinkage(linkage);
}

template <class Change>
void OdDgElement::changeLinkages(Change change) {
  for (size_t i = 0; i < linkages_.all().size(); ++i) {
    const auto linkage = LinkageFactoryMap::createLinkage(linkages_.all()[i], database());
    if (change(*linkage)) linkages_.replace(i, linkage->getData());
  }
}

OdString OdDgElement::getStringLinkage(uint32_t stringId) const {
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgStringLinkage::kPrimaryId))
    if (l->isA() == OdDgStringLinkage::rxClass() &&
        static_cast<OdDgStringLinkage&>(*l).getStringId() == stringId)
      return static_cast<OdDgStringLinkage&>(*l).getString();
  return {};
}

void OdDgElement::setStringLinkage(uint32_t stringId, const OdString& text) {
  const auto data = [&] { return OdDgStringLinkage(stringId, text).getData(); };
  const auto [first, last] = linkages_.equalRange(OdDgStringLinkage::kPrimaryId);
  for (size_t i = first; i < last; ++i) {
    OdByteReader payload = linkages_.all()[i].payload();
    if (payload.left() < 4 || payload.u32() != stringId) continue;
    if (text.isEmpty())
      editLinkages().erase(i, i + 1);
    else
      editLinkages().replace(i, data());
    return;
  }
  if (!text.isEmpty()) editLinkages().insert(OdDgStringLinkage::kPrimaryId, data());
}

std::vector<OdDgXAttributePtr> OdDgElement::getXAttributes(uint32_t handlerId) const {
  std::vector<OdDgXAttributePtr> out;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      if (e.handlerId == handlerId)
        out.push_back(XAttributeClassMap::createXAttribute(e, database()));
  return out;
}

std::vector<OdDgXAttributePtr> OdDgElement::getAllXAttributes() const {
  std::vector<OdDgXAttributePtr> out;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      out.push_back(XAttributeClassMap::createXAttribute(e, database()));
  return out;
}

std::vector<OdSmartPtr<const OdDgXAttribute>> OdDgElement::peekXAttributes(
    uint32_t handlerId) const {
  std::vector<OdSmartPtr<const OdDgXAttribute>> found;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      if (e.handlerId == handlerId) found.push_back(&XAttributeClassMap::decoded(e, database()));
  return found;
}

const OdDgXAttribute* OdDgElement::peekXAttribute(uint32_t handlerId, const OdRxClass* type) const {
  for (const auto& x : peekXAttributes(handlerId))
    if (x->isKindOf(type)) return x;
  return nullptr;
}

static OdBinaryData dataOf(OdDgXAttribute& x) {
  OdByteWriter payload;
  x.writeData(payload);
  OdBinaryData data;
  data.resize(int(payload.tell()));
  std::copy(payload.bytes.begin(), payload.bytes.end(), data.begin());
  return data;
}

void OdDgElement::addXAttribute(OdDgXAttribute* x) {
  prepareWrite();
  if (!xAttributes_) xAttributes_ = std::make_unique<OdDgXAttributeSet>();
  xAttributes_->ownerId = id_.getHandle();
  XAttributeSetEntry e;
  e.handlerId = x->getHandlerId();
  e.xAttributeId = x->getXAttributeId();
  e.payload = dataOf(*x);
  xAttributes_->addEntry(std::move(e));
}

void OdDgElement::removeXAttributes(uint32_t handlerId) {
  if (!xAttributes_) return;
  prepareWrite();
  xAttributes_->removeEntries(handlerId);
}

void OdDgElement::removeXAttribute(uint32_t handlerId, uint32_t number) {
  prepareWrite();
  if (const auto index = xAttributes_ ? xAttributes_->find(handlerId, number) : std::nullopt)
    xAttributes_->removeEntry(*index);
}

void OdDgElement::replaceXAttribute(OdDgXAttribute* x) {
  prepareWrite();
  if (!xAttributes_) return;
  if (const auto index = xAttributes_->find(x->getHandlerId(), x->getXAttributeId()))
    xAttributes_->replaceData(*index, dataOf(*x));
}

// --- the record

void OdDgElement::readFromFiler(OdByteReader record, OdDgFiler::Kind kind, OdDgDatabase* database,
                                OdString* warning) {
  CDGDispHeader header;
  OdDgFiler start(record, kind, database);
  header.fields(start);
  const uint64_t size = header.recordSize();
  if (size < start.tell() || size > record.size()) throw OdError(eEndOfFile);
  uint64_t fieldsEnd = header.fieldsEnd();
  if (fieldsEnd > size) throw OdError(eInvalidInput);
  if (fieldsEnd < start.tell()) {
    if (warning)
      *warning = odFormat("Dgn element %s<%llX> has invalid header data", qPrintable(isA()->name()),
                          static_cast<unsigned long long>(header.elementId));
    fieldsEnd = size;
  }

  OdDgFiler f(record.slice(0, fieldsEnd), kind, database);
  f.in().seek(start.tell());
  if (isDatabaseResident()) header.elementId = id_.stub()->handle;
  header_ = header;
  is3dAsOwner_ = false;
  if (header_.has(CDGDispHeader::kComplex)) {
    makeComplex();
    uint32_t components = 0;  // counted anew when written
    f.u32(components);
  }
  fields(f);
  linkages_.loadAttributeArea(record.slice(fieldsEnd, size - fieldsEnd));
}

void OdDgElement::loadXAttributes(OdDgXAttributeSet set) {
  // Files hold empty sets too.
  const bool there = set.ownerId || !set.entries().empty();
  xAttributes_ = there ? std::make_unique<OdDgXAttributeSet>(std::move(set)) : nullptr;
  attachedDataLoaded();
}

void OdDgElement::writeToFiler(OdByteWriter& out, OdDgFiler::Kind kind) {
  isWriting_ = true;
  try {
    prepareAttachedData();
  } catch (...) {
    isWriting_ = false;
    throw;
  }
  isWriting_ = false;
  if (!header_.type) {
    header_.type = uint16_t(getElementType());
    if (odDgKeepsKindAsLevel(header_.type)) header_.levelEntryId = uint32_t(getElementSubType());
  }
  if (kind == OdDgFiler::kFile) {
    OdGeExtents3d extents;
    if (header_.blockFollows() && getGeomExtents(extents) == eOk) header_.display.setRange(extents);
    const OdDgElementPtr owner = ownerId().openElement();
    header_.set(CDGDispHeader::kComponent, owner && owner->components());
    linkages_.clearModifiedBits();
  }
  if (components_ && !components_->ids_.empty()) header_.set(CDGDispHeader::kComplex, true);

  const uint64_t start = out.tell();
  OdDgFiler f(out, kind, database());
  header_.fields(f);
  if (header_.has(CDGDispHeader::kComplex)) {
    uint32_t count = components_->countComponents();
    f.u32(count);
  }
  fields(f);
  if ((out.tell() - start) % 2) out.u8(0);
  header_.attributeOffset = uint32_t((out.tell() - start - 4) / 2);
  linkages_.serialize(out);
  header_.wordsToFollow = uint32_t((out.tell() - start - 4) / 2);
  out.patch(start + 8, header_.wordsToFollow);
  out.patch(start + 12, header_.attributeOffset);
}

// --- copies

OdRxObjectPtr OdDgElement::clone() const {
  const OdDgElementPtr copy = isA()->create();
  copy->copyFrom(this);
  return copy;
}

static void copyRecord(const OdDgElement& from, OdDgElement& to, OdDgFiler::Kind kind) {
  OdByteWriter out;
  const_cast<OdDgElement&>(from).writeToFiler(out, kind);
  to.readFromFiler(OdByteReader(out.bytes), kind, from.database());
}

void OdDgElement::copyFrom(const OdRxObject* source) {
  if (!source) throw OdError(eNullObjectPointer);
  if (!source->isKindOf(rxClass())) throw OdError_NotThatKindOfClass(source->isA(), rxClass());
  if (source->isA() != isA()) throw OdError(eWrongObjectType);
  const auto& from = static_cast<const OdDgElement&>(*source);
  if (from.database()) {
    if (!database()) setDatabase(from.database());
    if (database() != from.database()) throw OdError(eWrongDatabase);
  }
  prepareWrite();
  if (&from == this) return;
  copyRecord(from, *this, OdDgFiler::kCopy);
  OdDgXAttributeSet set = from.xAttributes_ ? *from.xAttributes_ : OdDgXAttributeSet();
  if (xAttributes_) set.merge(*xAttributes_);
  loadXAttributes(std::move(set));
  if (from.components_) from.components_->copyTo(*components_);
}

OdDgElementPtr OdDgElement::convertTo(bool is3d) const {
  const int type = getElementType();
  const OdDgForms forms = odDgFormsOf(type);
  const bool twoClasses = forms == OdDgForms::kTwoClasses;
  const bool was3d = twoClasses && type != OdDgType::kCell  // there are many kinds of cells
                         ? getElementSubType() & 1
                         : bool(header_.display.properties & DisplayBlock::k3d);
  if (forms == OdDgForms::kOne || was3d == is3d) return this;
  const OdDgElementPtr other =
      twoClasses ? ElementClassMap::createElement(type, is3d) : OdDgElementPtr(isA()->create());
  if (!other) throw OdError(eNotApplicable);
  other->setDatabase(database());
  copyRecord(*this, *other, is3d ? OdDgFiler::k2dTo3d : OdDgFiler::k3dTo2d);
  other->changeLinkages([=](OdDgAttributeLinkage& l) { return l.convertTo(is3d); });
  other->loadXAttributes(xAttributes_ ? *xAttributes_ : OdDgXAttributeSet());
  if (components_)
    components_->forEach(kOdDgForRead, [&](OdDgElement& child) {
      const OdDgElementPtr converted = child.convertTo(is3d);
      other->components_->append(converted == &child ? OdDgElementPtr(child.clone()) : converted);
    });
  return other;
}

OdDgElementPtr OdDgElement::deepCloneOwn(OdDgIdMapping& mapping) {
  return OdDgCloning::copyOwn(*this, mapping, false);
}

OdDgElementPtr OdDgElement::wblockCloneOwn(OdDgIdMapping& mapping) {
  return OdDgCloning::copyOwn(*this, mapping, true);
}

void OdDgElement::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (header_.hasDisplay()) {
    v.level(header_.levelEntryId);
    v.lineStyle(header_.display.lineStyle);
    v.color(header_.display.color);
  }
}

void OdDgElement::collectLinkageReferences(OdDgReferenceVisitor& v) {
  changeLinkages([&v](OdDgAttributeLinkage& l) {
    const std::vector<uint8_t> before = l.getData();
    l.references(v);
    return l.getData() != before;
  });
}

void OdDgElement::collectXAttributeReferences(OdDgReferenceVisitor& v) {
  if (!xAttributes_) return;
  for (size_t i = 0; i < xAttributes_->entries().size(); ++i) {
    const XAttributeSetEntry& e = xAttributes_->entries()[i];
    if (!XAttributeClassMap::hasReferences(e.handlerId)) continue;
    const OdDgXAttributePtr x = XAttributeClassMap::createXAttribute(e, database());
    const OdBinaryData before = dataOf(*x);
    x->references(v);
    if (OdBinaryData after = dataOf(*x); after != before)
      xAttributes_->replaceData(i, std::move(after));
  }
}

void OdDgElement::remapSymbologyIds(OdDgIdMapping& mapping) {
  prepareWrite();
  copySymbologyTo(*OdDgCloning::createTranslator(mapping));
}

void OdDgElement::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgCloning::translateLinkages(*this, mapping);
}

void OdDgElement::remapXAttributeIds(OdDgIdMapping& mapping) {
  prepareWrite();
  collectXAttributeReferences(*OdDgCloning::createTranslator(mapping));
}

// --- classes

static std::unordered_map<uint32_t, OdRxClass*>& elementClasses() {
  static auto* map = new std::unordered_map<uint32_t, OdRxClass*>;
  return *map;
}

void ElementClassMap::setClass(int type, int subType, OdRxClass* elementClass) {
  elementClasses()[uint32_t(type) << 16 | uint32_t(subType & 0xFF)] = elementClass;
}

OdDgElementPtr ElementClassMap::createElement(int type, int subType) {
  const auto it = elementClasses().find(uint32_t(type) << 16 | uint32_t(subType & 0xFF));
  return it == elementClasses().end() || !it->second ? nullptr
                                                     : OdDgElementPtr(it->second->create());
}

void ElementClassMap::removeClass(int type, int subType) { setClass(type, subType, nullptr); }

void ElementClassMap::clear() { elementClasses().clear(); }
