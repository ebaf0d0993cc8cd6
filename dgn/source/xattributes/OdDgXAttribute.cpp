/*
 * Moves XAttributes between the bytes in an element's set and typed objects. The set stores its
 * entries as raw payloads and needs no class for that. createXAttribute looks up the class
 * registered for a handler id, fills an object from the payload and falls back to a proxy;
 * getPayload goes the other way. The class map and the set of referring kinds are shared by the
 * whole process and have no lock, so registration must not run beside lookups.
 */
#include "dgn/source/xattributes/OdDgXAttribute.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdDgXAttribute)
ODRX_DEFINE(OdDgProxyXAttribute)

static OdBinaryData written(OdDgXAttribute& x) {
  OdByteWriter out;
  x.writeData(out);
  OdBinaryData bytes;
  bytes.resize(int(out.bytes.size()));
  std::copy(out.bytes.begin(), out.bytes.end(), bytes.begin());
  return bytes;
}

OdBinaryData OdDgXAttribute::getPayload() {
  const OdBinaryData now = written(*this);
  if (source_.isEmpty() || now == source_) return now;
  XAttributeSetEntry entry;
  entry.handlerId = getHandlerId();
  entry.xAttributeId = number_;
  entry.payload = source_;
  // Writing may normalise bytes, so differing from the source doesn't prove a change. The source
  // is decoded afresh and written too; if both results agree, the source goes out. An array with
  // 24-byte entries made from 50 bytes writes 48, yet yields its 50 while it is unchanged.
  return now == written(*XAttributeClassMap::createXAttribute(entry, nullptr)) ? source_ : now;
}

uint32_t OdDgXAttribute::shortHandle(uint64_t handle) {
  if (handle <= UINT32_MAX) return uint32_t(handle);
  odTrace(OdString("An XAttribute can't name the element %1").arg(handle));
  return 0;
}

void OdDgXAttribute::referTo(OdDgReferenceVisitor& v, uint32_t& handle) {
  uint64_t whole = handle;
  v.element(whole);
  // Whatever handle the visitor leaves is narrowed back, so one above 32 bits ends as 0.
  handle = shortHandle(whole);
}

void OdDgXAttributeSet::fields(OdDgFiler& f) {
  f.u32(header_[0]);
  // The size of what follows the first 24 bytes; a reader goes on behind it whatever the entries
  // say.
  uint64_t size = 4;
  // The count takes 4 bytes and each entry has four 32-bit words before its payload: payloads of
  // 10 and 6 bytes give 4 + 26 + 22 = 52.
  for (const XAttributeSetEntry& e : entries_) size += 16 + uint64_t(e.payload.size());
  f.u32(size);
  f.u32(header_[1]);
  f.u32(header_[2]);
  f.u64(ownerId);
  const uint64_t next = f.tell() + size;
  uint64_t count = entries_.size();
  f.u32(count);
  f.list(entries_, count, 16, [&f](XAttributeSetEntry& e) {
    f.u32(e.handlerId);
    f.u32(e.xAttributeId);
    // The top bit of the length holds the flag, so a flagged payload of 10 bytes is stored as
    // 0x8000000A. Payloads must stay below 2^31 bytes.
    uint32_t length = uint32_t(e.payload.size()) | (e.flag ? 0x80000000 : 0);
    f.u32(length);
    f.u32(e.preserved);
    if (f.reading()) {
      e.flag = length >> 31;
      length &= 0x7FFFFFFF;
      const uint8_t* bytes = f.in().take(length);
      e.payload.resize(int(length));
      std::copy(bytes, bytes + length, e.payload.begin());
    } else {
      f.out().put(e.payload.getPtr(), size_t(e.payload.size()));
    }
  });
  // A stated size that runs past the input is cut to its end.
  if (f.reading()) f.in().seek(std::min(next, f.in().size()));
}

uint32_t OdDgXAttributeSet::nextXAttributeId(uint32_t handlerId) const {
  // One above the highest number in use; gaps aren't filled. Numbers 0 and 5 give 6, and a kind
  // without entries gives 0.
  uint32_t next = 0;
  for (const XAttributeSetEntry& e : entries_)
    if (e.handlerId == handlerId) next = std::max(next, e.xAttributeId + 1);
  return next;
}

std::optional<size_t> OdDgXAttributeSet::find(uint32_t handlerId, uint32_t number) const {
  for (size_t i = 0; i < entries_.size(); ++i)
    if (entries_[i].handlerId == handlerId && entries_[i].xAttributeId == number) return i;
  return {};
}

void OdDgXAttributeSet::addEntry(XAttributeSetEntry entry) {
  // 0 counts as no number: the first entry of a kind keeps it, and the next one gets 1.
  if (!entry.xAttributeId) entry.xAttributeId = nextXAttributeId(entry.handlerId);
  // A cached object may carry the former number, so it is made anew on demand.
  entry.decoded = nullptr;
  entries_.push_back(std::move(entry));
}

void OdDgXAttributeSet::replaceData(size_t index, OdBinaryData data) {
  entries_[index].payload = std::move(data);
  entries_[index].decoded = nullptr;
}

void OdDgXAttributeSet::merge(const OdDgXAttributeSet& other) {
  // Displaced entries wait until the others are in. If both sets hold a differing number 0 and the
  // other set also has a 1, renumbering at once would take 1 away from its owner; waiting gives
  // the displaced entry 2.
  std::vector<XAttributeSetEntry> displaced;
  for (const XAttributeSetEntry& e : other.entries_) {
    const std::optional<size_t> there = find(e.handlerId, e.xAttributeId);
    if (!there)
      entries_.push_back(e);
    else if (entries_[*there].payload != e.payload)
      displaced.push_back(e);
  }
  for (XAttributeSetEntry& e : displaced) {
    e.xAttributeId = 0;
    addEntry(std::move(e));
  }
}

void OdDgXAttributeSet::removeEntries(uint32_t handlerId) {
  entries_.erase(
      std::remove_if(entries_.begin(), entries_.end(),
                     [=](const XAttributeSetEntry& e) { return e.handlerId == handlerId; }),
      entries_.end());
}

static std::unordered_map<uint32_t, OdRxClass*>& classes() {
  // The map is never deleted, so it can still be used while static objects are destroyed at exit.
  static auto* map = new std::unordered_map<uint32_t, OdRxClass*>;
  return *map;
}

OdRxClass* XAttributeClassMap::registerClass(uint32_t handlerId, OdRxClass* type) {
  if (type && !type->isDerivedFrom(OdDgXAttribute::rxClass())) throw OdError(eNotThatKindOfClass);
  OdRxClass*& entry = classes()[handlerId];
  // After the swap, type holds the former class. Removing leaves a null in the map, which is why
  // createXAttribute tests the pointer as well.
  std::swap(entry, type);
  return type;
}

static std::unordered_set<uint32_t>& referring() {
  static auto* kinds = new std::unordered_set<uint32_t>;
  return *kinds;
}

bool XAttributeClassMap::hasReferences(uint32_t handlerId) { return referring().count(handlerId); }
void XAttributeClassMap::setHasReferences(uint32_t handlerId) { referring().insert(handlerId); }

void XAttributeClassMap::clear() {
  classes().clear();
  referring().clear();
}

OdDgXAttributePtr XAttributeClassMap::createXAttribute(const XAttributeSetEntry& from,
                                                       OdDgDatabase* database) {
  const OdByteReader payload(from.payload.getPtr(), uint64_t(from.payload.size()));
  auto filled = [&](OdDgXAttributePtr x) {
    x->setXAttributeId(from.xAttributeId);
    x->readData(payload, database);
    // Remembered for getPayload, which compares against these bytes later.
    x->source_ = from.payload;
    return x;
  };
  const auto it = classes().find(from.handlerId);
  if (it != classes().end() && it->second) {
    try {
      return filled(it->second->create());
    } catch (const OdError&) {
      // Its bytes survive as a proxy.
    }
  }
  return filled(odNew<OdDgProxyXAttribute>(from.handlerId));
}

const OdDgXAttribute& XAttributeClassMap::decoded(const XAttributeSetEntry& from,
                                                  OdDgDatabase* database) {
  // The database counts only for the call that makes the object; later calls get that same object.
  if (!from.decoded) from.decoded = createXAttribute(from, database);
  return *from.decoded;
}
