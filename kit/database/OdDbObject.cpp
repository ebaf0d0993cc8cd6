/*
 * Implements what drawing objects have in common: opening by id, erasing, reactors, extended data
 * and the references to sub-objects. The rarer data sit in a block that is made at the first
 * write, so getters must cope without it. Chains of extended data belong to the object that was
 * given them: setXData() cuts up the caller's chain and keeps the parts, while xData() hands out
 * copies.
 */
#include "kit/database/OdDbObject.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"

ODRX_DEFINE(OdDbObject)

OdDbSubObjects::OdDbSubObjects(const OdDbSubObjects& o) {
  // Parts known by id and loose ones both end up as loose clones; erased parts are passed over,
  // and the end mark is not copied.
  o.forEach<OdDbObject>([&](const OdDbObject& part) { loose.push_back(part.clone()); });
}

void OdDbSubObjects::referenceFields(OdDbFields& f, bool optional) {
  // Comes first, because the bit and the first and last reference below must describe what the
  // file really holds.
  if (!f.reading())
    ids.erase(std::remove_if(ids.begin(), ids.end(), [&](OdDbObjectId id) { return !f.holds(id); }),
              ids.end());
  bool any = !optional || !ids.empty();
  if (optional) f.flag(66, any);
  if (!any) return;
  if (f.since(OdDb::kR2004)) {
    f.refs(0, 0, ids, OdDbFields::kHardOwner);
  } else {
    OdDbObjectId first = ids.empty() ? OdDbObjectId() : ids.front(),
                 last = ids.empty() ? OdDbObjectId() : ids.back();
    f.ref(0, first, OdDbFields::kSoftPointer);
    f.ref(0, last, OdDbFields::kSoftPointer);
    if (f.reading()) {
      // A chain of one part names it twice here, as first and as last.
      ids = {first, last};
      isChain = true;
    }
  }
  f.ref(0, end, OdDbFields::kHardOwner);
}

OdDbObjectPtr OdDbObjectId::openObject(bool evenErased) const {
  return isValid() && (evenErased || !isErased()) ? OdDbObjectPtr(stub_->object) : nullptr;
}

OdDbObjectPtr OdDbObjectId::safeOpenObject(bool evenErased) const {
  if (isNull()) throw OdError(eNullObjectId);
  // isErased() says false for an id that is not valid, so this case needs a test of its own.
  if (!isValid()) throw OdError(ePermanentlyErased);
  if (isErased() && !evenErased) throw OdError(eWasErased);
  return stub_->object;
}

OdDbObject::OdDbObject(const OdDbObject& o) : OdRxObject(o) {
  if (!o.extras_) return;
  // Dictionary and reactors are left out, as they tie the original to its drawing.
  extras().xdata = o.extras_->xdata;
  extras_->unknown = o.extras_->unknown;
}

void OdDbObject::erase(bool erasing) {
  erased_ = erasing;
  if (OdDbSubObjects* sub = subObjects()) {
    // Opened even when erased, or erase(false) could not bring the parts back.
    for (OdDbObjectId id : sub->ids)
      if (OdDbObjectPtr o = id.openObject(true)) o->erase(erasing);
    if (OdDbObjectPtr end = sub->end.openObject(true)) end->erase(erasing);
  }
}

OdDbObjectId OdDbObject::createExtensionDictionary() {
  // An erased dictionary doesn't count; a new one takes its place.
  if (extensionDictionary().isValid() && !extensionDictionary().isErased())
    return extensionDictionary();
  if (!database()) throw OdError(eNoDatabase);
  const OdDbObjectId id = database()->addObject(odNew<OdDbDictionary>(), objectId());
  setExtensionDictionary(id);
  return id;
}

const std::vector<OdDbObjectId>& OdDbObject::persistentReactors() const {
  static const std::vector<OdDbObjectId> none;
  return extras_ ? extras_->reactors : none;
}

void OdDbObject::addPersistentReactor(OdDbObjectId id) {
  auto& all = extras().reactors;
  if (std::find(all.begin(), all.end(), id) == all.end()) all.push_back(id);
}

void OdDbObject::removePersistentReactor(OdDbObjectId id) {
  if (!extras_) return;
  auto& all = extras_->reactors;
  all.erase(std::remove(all.begin(), all.end(), id), all.end());
}

// A chain of its own, so that callers may join and change what they got.
static OdResBufPtr copyOf(const OdResBufPtr& chain, OdResBufPtr* last = nullptr) {
  OdResBufPtr first, end;
  for (OdResBufPtr item = chain; item; item = item->next()) {
    OdResBufPtr copy = odNew<OdResBuf>(*item);
    // The copied item would otherwise still lead into the original chain.
    copy->setNext(nullptr);
    end = end ? end->setNext(copy) : first = copy;
  }
  if (last) *last = end;
  return first;
}

OdResBufPtr OdDbObject::xData(const OdString& application) const {
  if (!extras_) return nullptr;
  OdResBufPtr first, end;
  for (const XData& x : extras_->xdata) {
    if (!application.isEmpty() && !odEqualNoCase(x.application, application)) continue;
    // copyOf() also returns the end of the copy, so the next chain is joined without walking this
    // one.
    OdResBufPtr last, chain = copyOf(x.chain, &last);
    if (end)
      end->setNext(chain);
    else
      first = chain;
    end = last;
  }
  return first;
}

void OdDbObject::setXData(const OdResBufPtr& chain) {
  OdResBufPtr from = chain;
  while (from) {
    // Only the very first item can fail, before anything is stored: later rounds start at a 1001
    // item by the way the chain is cut.
    if (from->restype() != 1001) throw OdError(eInvalidInput);
    // Up to the next application, which takes its own turn.
    OdResBufPtr last = from;
    while (last->next() && last->next()->restype() != 1001) last = last->next();
    // Kept before the cut, which would lose the remaining applications.
    const OdResBufPtr rest = last->next();
    last->setNext(nullptr);

    const OdString name = from->getString();
    auto& all = extras().xdata;
    auto at = std::find_if(all.begin(), all.end(),
                           [&](const XData& x) { return odEqualNoCase(x.application, name); });
    // The 1001 item alone removes the application's data, and does nothing if there are none.
    if (!from->next()) {
      if (at != all.end()) all.erase(at);
    } else if (at != all.end()) {
      at->chain = from;
    } else {
      all.push_back({name, from});
    }
    from = rest;
  }
}

const std::vector<OdDbObject::RawGroup>& OdDbObject::unknownGroups() const {
  static const std::vector<RawGroup> none;
  return extras_ ? extras_->unknown : none;
}
