/*
 * Gives access to the linkages and XAttributes of an element, which are stored as bytes. The get
 * methods decode new objects that the caller may change, and nothing is stored until such an
 * object is handed back through an add, set or replace method. The peek methods return shared
 * decoded objects for reading. Linkages lie grouped by id, so most searches take the index range
 * of an id and walk through it. The reference collectors let a visitor change the decoded objects
 * and write back those whose bytes differ.
 */
#include "dgn/source/elements/OdDgAttachedData.h"

#include <algorithm>

#include "dgn/source/elements/linkages/OdDgStringLinkage.h"

// --- linkages

static std::vector<OdDgAttributeLinkagePtr> objects(const LinkageMap& map, size_t from, size_t to,
                                                    OdDgDatabase* db) {
  std::vector<OdDgAttributeLinkagePtr> out;
  for (size_t i = from; i < to; ++i)
    out.push_back(LinkageFactoryMap::createLinkage(map.all()[i], db));
  return out;
}

std::vector<OdDgAttributeLinkagePtr> OdDgAttachedData::getLinkages(uint16_t id) const {
  const auto [first, last] = linkages_.equalRange(id);
  return objects(linkages_, first, last, holderDatabase());
}

std::vector<OdDgAttributeLinkagePtr> OdDgAttachedData::getAllLinkages() const {
  return objects(linkages_, 0, linkages_.all().size(), holderDatabase());
}

// Several classes can share an id, so the range is searched for the first linkage of the class
// asked for. The result is the shared object, not a copy, and must not be changed through a cast.
const OdDgAttributeLinkage* OdDgAttachedData::peekLinkage(uint16_t id,
                                                          const OdRxClass* type) const {
  for (auto [i, last] = linkages_.equalRange(id); i < last; ++i) {
    const OdDgAttributeLinkage& linkage =
        LinkageFactoryMap::decoded(linkages_.all()[i], holderDatabase());
    if (linkage.isKindOf(type)) return &linkage;
  }
  return nullptr;
}

std::vector<OdSmartPtr<const OdDgAttributeLinkage>> OdDgAttachedData::peekLinkages(
    uint16_t id) const {
  std::vector<OdSmartPtr<const OdDgAttributeLinkage>> found;
  for (auto [i, last] = linkages_.equalRange(id); i < last; ++i)
    found.push_back(&LinkageFactoryMap::decoded(linkages_.all()[i], holderDatabase()));
  return found;
}

// Prepares the holder even if the caller then changes nothing, so callers here first find out
// whether there is something to change.
LinkageMap& OdDgAttachedData::editLinkages() {
  prepareHolder(true);
  return linkages_;
}

void OdDgAttachedData::addLinkage(OdDgAttributeLinkage* linkage) {
  // The data doesn't include bit 15 of the header, so it is passed beside it.
  editLinkages().insert(linkage->getPrimaryId(), linkage->getData(),
                        linkage->getHeader().getBit15());
}

void OdDgAttachedData::addLinkageFromData(uint16_t id, const std::vector<uint8_t>& payload) {
  editLinkages().insert(id, payload);
}

void OdDgAttachedData::removeLinkages(uint16_t id) {
  const auto [first, last] = linkages_.equalRange(id);
  // When the id has no linkages the holder is left alone, and nothing counts as a change.
  if (first != last) editLinkages().erase(first, last);
}

// Each linkage is added under its own primary id, not under the id given here. They should agree,
// or a later call with the same id would not find the linkages to take them away.
void OdDgAttachedData::setLinkages(uint16_t id,
                                   const std::vector<OdDgAttributeLinkagePtr>& linkages) {
  removeLinkages(id);
  for (const OdDgAttributeLinkagePtr& l : linkages) addLinkage(l);
}

void OdDgAttachedData::replaceLinkages(const std::vector<OdRxClass*>& classes, uint16_t id,
                                       OdDgAttributeLinkage* linkage) {
  auto [first, last] = linkages_.equalRange(id);
  // Erasing moves the next linkage into the same index, so first stays and last shrinks. In a
  // range from 3 to 6, erasing 3 leaves 3 to 5, and index 3 is looked at again.
  while (first < last) {
    const auto object = LinkageFactoryMap::createLinkage(linkages_.all()[first], holderDatabase());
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

void OdDgAttachedData::changeLinkages(const std::function<bool(OdDgAttributeLinkage&)>& change) {
  for (size_t i = 0; i < linkages_.all().size(); ++i) {
    // The change works on an object of its own, not on the shared one. When it answers false,
    // whatever it did to the object is dropped with it.
    const auto linkage = LinkageFactoryMap::createLinkage(linkages_.all()[i], holderDatabase());
    if (change(*linkage)) linkages_.replace(i, linkage->getData());
  }
}

// A string linkage begins with the id of its string, so four bytes tell whether it is the one,
// without decoding the text. A shorter payload matches nothing.
static bool holdsString(const LinkageMap::Linkage& linkage, uint32_t stringId) {
  OdByteReader payload = linkage.payload();
  return payload.left() >= 4 && payload.u32() == stringId;
}

OdString OdDgAttachedData::getStringLinkage(uint32_t stringId) const {
  for (auto [i, last] = linkages_.equalRange(OdDgStringLinkage::kPrimaryId); i < last; ++i) {
    const LinkageMap::Linkage& stored = linkages_.all()[i];
    if (!holdsString(stored, stringId)) continue;
    const OdDgAttributeLinkage& linkage = LinkageFactoryMap::decoded(stored, holderDatabase());
    // The cast below relies on this exact class. A linkage of another class that happens to begin
    // with the same number is passed over, and the search goes on.
    if (linkage.isA() == OdDgStringLinkage::rxClass())
      return static_cast<const OdDgStringLinkage&>(linkage).getString();
  }
  return {};
}

// Changes the first linkage with this string id in place, so its position among the others stays.
// If there is none, a text that isn't empty is inserted, and an empty one leaves the holder
// untouched.
void OdDgAttachedData::setStringLinkage(uint32_t stringId, const OdString& text) {
  // A function, so that the text is encoded only on the paths that store it.
  const auto data = [&] { return OdDgStringLinkage(stringId, text).getData(); };
  const auto [first, last] = linkages_.equalRange(OdDgStringLinkage::kPrimaryId);
  for (size_t i = first; i < last; ++i) {
    if (!holdsString(linkages_.all()[i], stringId)) continue;
    if (text.isEmpty())
      editLinkages().erase(i, i + 1);
    else
      editLinkages().replace(i, data());
    return;
  }
  if (!text.isEmpty()) editLinkages().insert(OdDgStringLinkage::kPrimaryId, data());
}

// --- XAttributes

std::vector<OdDgXAttributePtr> OdDgAttachedData::getXAttributes(uint32_t handlerId) const {
  std::vector<OdDgXAttributePtr> out;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      if (e.handlerId == handlerId)
        out.push_back(XAttributeClassMap::createXAttribute(e, holderDatabase()));
  return out;
}

std::vector<OdDgXAttributePtr> OdDgAttachedData::getAllXAttributes() const {
  std::vector<OdDgXAttributePtr> out;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      out.push_back(XAttributeClassMap::createXAttribute(e, holderDatabase()));
  return out;
}

std::vector<OdSmartPtr<const OdDgXAttribute>> OdDgAttachedData::peekXAttributes(
    uint32_t handlerId) const {
  std::vector<OdSmartPtr<const OdDgXAttribute>> found;
  if (xAttributes_)
    for (const XAttributeSetEntry& e : xAttributes_->entries())
      if (e.handlerId == handlerId)
        found.push_back(&XAttributeClassMap::decoded(e, holderDatabase()));
  return found;
}

const OdDgXAttribute* OdDgAttachedData::peekXAttribute(uint32_t handlerId,
                                                       const OdRxClass* type) const {
  // The smart pointers go with the vector on return; the object lives on because decoded() shares
  // one that is kept elsewhere.
  for (const auto& x : peekXAttributes(handlerId))
    if (x->isKindOf(type)) return x;
  return nullptr;
}

// The set is created with the first XAttribute; an element without any has a null pointer, which
// the other methods check for.
void OdDgAttachedData::addXAttribute(OdDgXAttribute* x) {
  prepareHolder(false);
  if (!xAttributes_) xAttributes_ = std::make_unique<OdDgXAttributeSet>();
  // Set on each addition and not only when the set is made, so that it follows the handle that the
  // holder has now.
  xAttributes_->ownerId = holderHandle();
  XAttributeSetEntry e;
  e.handlerId = x->getHandlerId();
  e.xAttributeId = x->getXAttributeId();
  e.payload = x->getPayload();
  xAttributes_->addEntry(std::move(e));
}

void OdDgAttachedData::removeXAttributes(uint32_t handlerId) {
  // Without a set there is nothing to remove, and the holder is not prepared for a change.
  if (!xAttributes_) return;
  prepareHolder(false);
  xAttributes_->removeEntries(handlerId);
}

void OdDgAttachedData::replaceXAttribute(OdDgXAttribute* x) {
  prepareHolder(false);
  if (!xAttributes_) return;
  if (const auto index = xAttributes_->find(x->getHandlerId(), x->getXAttributeId()))
    xAttributes_->replaceData(*index, x->getPayload());
}

// --- what they name

void OdDgAttachedData::collectLinkageReferences(OdDgReferenceVisitor& v) {
  changeLinkages([&v](OdDgAttributeLinkage& l) {
    // The visitor may put other ids in place of those it is shown. Comparing the bytes finds this
    // out without its telling, and linkages that it only looked at keep their stored bytes.
    const std::vector<uint8_t> before = l.getData();
    l.references(v);
    return l.getData() != before;
  });
}

void OdDgAttachedData::collectXAttributeReferences(OdDgReferenceVisitor& v) {
  if (!xAttributes_) return;
  for (size_t i = 0; i < xAttributes_->entries().size(); ++i) {
    // A reference into the set, so it must not be used after replaceData() below.
    const XAttributeSetEntry& e = xAttributes_->entries()[i];
    // Kinds that name nothing are skipped before the cost of decoding them.
    if (!XAttributeClassMap::hasReferences(e.handlerId)) continue;
    const OdDgXAttributePtr x = XAttributeClassMap::createXAttribute(e, holderDatabase());
    const OdBinaryData before = x->getPayload();
    x->references(v);
    if (OdBinaryData after = x->getPayload(); after != before)
      xAttributes_->replaceData(i, std::move(after));
  }
}
