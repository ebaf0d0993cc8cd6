/*
 * Stores the roots of a dependency, one class for each kind of root. The payload is the
 * application key and value, a flags word that also names the kind, then the counted roots. The
 * creator reads the kind from the flags to choose the class, whose template code hands each root
 * to the record() and visitRoot() overloads for its type. A new kind therefore needs both
 * overloads, a place in EACH_DEPENDENCY and a RootKind of its own.
 */
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

using Visit = OdDgAssocPointRoot::Visit;

ODRX_DEFINE(OdDgDependencyLinkage)
#define EACH_DEPENDENCY(DO)       \
  DO(OdDgDepLinkageElementId)     \
  DO(OdDgDepLinkageElementIdV)    \
  DO(OdDgDepLinkageAssocPoint)    \
  DO(OdDgDepLinkageAssocPointI)   \
  DO(OdDgDepLinkageFarElementId)  \
  DO(OdDgDepLinkageFarElementIdV) \
  DO(OdDgDepLinkagePath)
EACH_DEPENDENCY(ODRX_DEFINE)

// --- one root of each kind: its record, and the elements that it names

namespace {

void record(OdDgFiler& f, uint64_t& id) { f.u64(id); }
void record(OdDgFiler& f, OdDgElementIdV& r) {
  f.u64(r.elementId);
  f.real(r.value);
}
// An association has its own format: reading makes a new point object, while writing needs one
// that isn't null.
void record(OdDgFiler& f, OdDgAssocPointRootPtr& point) {
  if (f.reading())
    point = readAssociation(f);
  else
    writeAssociation(f, *point);
}
void record(OdDgFiler& f, OdDgAssocPointI& r) {
  record(f, r.point);
  f.i32(r.integer1);
  f.i32(r.integer2);
}
void record(OdDgFiler& f, OdDgFarElementId& r) {
  f.u64(r.elementId);
  f.u64(r.refAttachmentId);
}
void record(OdDgFiler& f, OdDgFarElementIdV& r) {
  f.u64(r.elementId);
  f.real(r.value);
  f.u64(r.refAttachmentId);
}
// The length stands before the value and the ids behind it, so it has to be known before the list
// is read.
void record(OdDgFiler& f, OdDgElementPath& r) {
  uint64_t length = r.elementIds.size();
  uint32_t reserved = 0;
  f.u32(length);
  f.u32(reserved);
  f.real(r.value);
  f.list(r.elementIds, length, 8, [&f](uint64_t& id) { f.u64(id); });
}

// These roots have no attachment, so the visitor gets a 0 in a local variable; only a change to
// the id reaches the root.
void visitNear(uint64_t& id, const Visit& visit) {
  uint64_t attachment = 0;
  visit(id, attachment);
}
void visitRoot(uint64_t& id, const Visit& visit) { visitNear(id, visit); }
void visitRoot(OdDgElementIdV& r, const Visit& visit) { visitNear(r.elementId, visit); }
void visitRoot(OdDgAssocPointRootPtr& point, const Visit& visit) { point->forEachElement(visit); }
void visitRoot(OdDgAssocPointI& r, const Visit& visit) { r.point->forEachElement(visit); }
void visitRoot(OdDgFarElementId& r, const Visit& visit) { visit(r.elementId, r.refAttachmentId); }
void visitRoot(OdDgFarElementIdV& r, const Visit& visit) { visit(r.elementId, r.refAttachmentId); }
// Only the first element of a path is visited; an empty path names none.
void visitRoot(OdDgElementPath& r, const Visit& visit) {
  if (!r.elementIds.empty()) visitNear(r.elementIds[0], visit);
}

// The record of a bare element id, the shortest of the plain ones: an id with a value takes 16
// bytes, a far one with a value 24.
constexpr uint64_t kSmallestRoot = 8;

}  // namespace

template <class Root, OdDgDependencyLinkage::RootKind kKind>
void OdDgDependencyLinkageTemplate<Root, kKind>::rootFields(OdDgFiler& f) {
  uint64_t count = roots_.size();
  // The count is stored in 16 bits, so a longer list is refused before it could be cut short.
  if (count > kMaxRoots) throw OdError(eInvalidInput);
  f.u16(count);
  f.list(roots_, count, kSmallestRoot, [&f](Root& r) { record(f, r); });
}

template <class Root, OdDgDependencyLinkage::RootKind kKind>
void OdDgDependencyLinkageTemplate<Root, kKind>::forEachElement(const Visit& visit) {
  for (Root& r : roots_) visitRoot(r, visit);
}

// --- the linkage

void OdDgDependencyLinkage::fields(OdDgFiler& f) {
  // Bits 8 and 9 hold the copy option and bits 10 to 13 the kind of root; this mask covers the
  // rest. A path with copy option 1 and no other flags gives 6 << 10 | 1 << 8 = 0x1900.
  constexpr uint16_t kOthers = 0xC0FF;
  f.u16(applicationKey_);
  f.u16(applicationValue_);
  uint16_t flags =
      uint16_t((otherFlags_ & kOthers) | (copyOption_ & 3) << 8 | uint16_t(getRootKind()) << 10);
  f.u16(flags);
  // The kind isn't taken over from the flags, since the class itself stands for it.
  otherFlags_ = flags & kOthers;
  copyOption_ = flags >> 8 & 3;
  rootFields(f);
}

std::vector<uint64_t> OdDgDependencyLinkage::getElementIds() const {
  std::vector<uint64_t> ids;
  // Visiting hands out references through which ids can be changed, so it isn't const; this
  // visitor only copies them.
  const_cast<OdDgDependencyLinkage*>(this)->forEachElement(
      [&ids](uint64_t& id, uint64_t&) { ids.push_back(id); });
  return ids;
}

void OdDgDependencyLinkage::references(OdDgReferenceVisitor& v) {
  // With option 0 the dependency isn't copied with its element, so its roots aren't reported.
  if (!copyOption_) return;
  // For a far root the attachment is reported in place of the element behind it.
  forEachElement(
      [&v](uint64_t& id, uint64_t& attachment) { v.element(attachment ? attachment : id); });
}

void OdDgDependencyLinkage::storeInMap(LinkageMap& map) {
  const auto [first, last] = map.equalRange(kPrimaryId);
  for (size_t i = first; i < last; ++i) {
    // The application key is the first word of the payload, so it can be compared without making
    // an object. A payload too short to hold one is passed over.
    OdByteReader payload = map.all()[i].payload();
    if (payload.left() >= 2 && payload.u16() == applicationKey_) return map.replace(i, getData());
  }
  // Only a new entry takes bit 15 from this object's header.
  map.insert(kPrimaryId, getData(), getHeader().getBit15());
}

OdSmartPtr<OdDgDependencyLinkage> findDependencyLinkage(const OdDgElement& element,
                                                        const OdRxClass* type, uint16_t key,
                                                        int value) {
  // Proxies are among these linkages too, so the class is tested before the cast. A negative value
  // accepts any application value.
  for (const OdDgAttributeLinkagePtr& l : element.getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    if (!l->isKindOf(type)) continue;
    auto& d = static_cast<OdDgDependencyLinkage&>(*l);
    if (d.getApplicationKey() == key && (value < 0 || d.getApplicationValue() == value)) return &d;
  }
  return nullptr;
}

static OdDgAttributeLinkagePtr createDgnDependencyLinkage(OdByteReader payload) {
  // Key and value take the first 4 bytes, and the flags follow: 0x1900 >> 10 & 15 is 6, a path.
  // Kinds 7 to 15 have no class and end as proxies.
  payload.seek(4);
  const int kind = payload.u16() >> 10 & 15;
#define CREATE(Class) \
  if (kind == Class::kRootKind) return odNew<Class>();
  EACH_DEPENDENCY(CREATE)
#undef CREATE
  return nullptr;  // it stays as it is
}

// All the dependency classes share one primary id, so a single creator is registered for them
// instead of one for each class.
void registerDgDependencies() {
  registerDgAssociations();
  OdRxClass::registerClass<OdDgDependencyLinkage>("OdDgDependencyLinkage");
#define REGISTER(Class) OdRxClass::registerClass<Class>(#Class);
  EACH_DEPENDENCY(REGISTER)
#undef REGISTER
  LinkageFactoryMap::registerCreator(OdDgDependencyLinkage::kPrimaryId, createDgnDependencyLinkage);
}
