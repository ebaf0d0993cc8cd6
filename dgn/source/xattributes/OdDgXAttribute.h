// XAttributes: records of any length that an element carries beside its own, told apart by a
// handler id (their kind) and a number. The element keeps them as bytes in a set; the objects are
// made from those when somebody asks, and changing one changes no element.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdArray.h"
#include "kit/runtime/OdRxObject.h"

class OdDgReferenceVisitor;

class OdDgXAttribute : public OdRxObject {
  ODRX_DECLARE(OdDgXAttribute, OdRxObject)
  virtual uint32_t getHandlerId() const = 0;
  // Number 0 of a new one is replaced by the next free number of its kind when it is added.
  uint32_t getXAttributeId() const { return number_; }
  void setXAttributeId(uint32_t number) { number_ = number; }

  virtual void readData(OdByteReader payload, OdDgDatabase* database) {
    OdDgFiler f(payload, OdDgFiler::kFile, database);
    fields(f);
  }
  virtual void writeData(OdByteWriter& payload) {
    OdDgFiler f(payload);
    fields(f);
  }
  virtual void references(OdDgReferenceVisitor& v) {}
  // What an element stores for it: the very bytes that it was made from while it tells the same as
  // those, else what it writes.
  OdBinaryData getPayload();
  // Several kinds name an element in 32 bits. A handle that doesn't fit becomes 0.
  static uint32_t shortHandle(uint64_t handle);

 protected:
  virtual void fields(OdDgFiler& f) {}

  // What stands before a short handle.
  static constexpr uint8_t kElementIdTag = 21;
  static void referTo(OdDgReferenceVisitor& v, uint32_t& handle);

 private:
  friend class XAttributeClassMap;
  uint32_t number_ = 0;
  OdBinaryData source_;
};
using OdDgXAttributePtr = OdSmartPtr<OdDgXAttribute>;

// Of a kind without a class, or with bytes that its class can't read.
class OdDgProxyXAttribute : public OdDgXAttribute {
  ODRX_DECLARE(OdDgProxyXAttribute, OdDgXAttribute)
  explicit OdDgProxyXAttribute(uint32_t handlerId = 0) : handlerId_(handlerId) {}
  uint32_t getHandlerId() const override { return handlerId_; }
  void setHandlerId(uint32_t handlerId) { handlerId_ = handlerId; }
  ODDG_PLAIN(std::vector<uint8_t>, Data, data_)

 protected:
  void fields(OdDgFiler& f) override { f.rest(data_); }

 private:
  uint32_t handlerId_;
  std::vector<uint8_t> data_;
};

struct XAttributeSetEntry {
  uint32_t handlerId = 0;
  uint32_t xAttributeId = 0;
  bool flag = false;  // carried
  uint32_t preserved = 0;
  OdBinaryData payload;
  mutable OdDgXAttributePtr decoded = nullptr;  // see XAttributeClassMap::decoded
};

// The XAttributes of one element.
class OdDgXAttributeSet {
 public:
  uint64_t ownerId = 0;

  void fields(OdDgFiler& f);  // as a stored record
  const std::vector<XAttributeSetEntry>& entries() const { return entries_; }
  std::optional<size_t> find(uint32_t handlerId, uint32_t number) const;
  void addEntry(XAttributeSetEntry entry);  // numbers it when it has none
  // Appends what this set doesn't hold already; under a new number where its own is taken.
  void merge(const OdDgXAttributeSet& other);
  void removeEntries(uint32_t handlerId);
  void removeEntry(size_t index) { entries_.erase(entries_.begin() + long(index)); }
  void replaceData(size_t index, OdBinaryData data);
  uint32_t nextXAttributeId(uint32_t handlerId) const;

 private:
  uint32_t header_[3] = {0xA11B, 0xAA, 0};  // carried
  std::vector<XAttributeSetEntry> entries_;
};

class XAttributeClassMap {
 public:
  // The former class is handed back; null removes. eNotThatKindOfClass for a class of another kind.
  static OdRxClass* registerClass(uint32_t handlerId, OdRxClass* type);
  static OdDgXAttributePtr createXAttribute(const XAttributeSetEntry& from, OdDgDatabase* database);
  // The same, made once for as long as the entry stays as it is.
  static const OdDgXAttribute& decoded(const XAttributeSetEntry& from, OdDgDatabase* database);
  // Whether those of a kind refer to anything; told when their class is registered.
  static bool hasReferences(uint32_t handlerId);
  static void setHasReferences(uint32_t handlerId);
  static void clear();
};

#define ODDG_XATTRIBUTE(Class, ParentClass, HandlerId) \
  ODRX_DECLARE(Class, ParentClass)                     \
  static constexpr uint32_t kHandlerId = HandlerId;    \
  uint32_t getHandlerId() const override { return HandlerId; }

template <class T>
void registerDgXAttribute(const char* name) {
  XAttributeClassMap::registerClass(T::kHandlerId, &OdRxClass::registerClass<T>(name));
  if (!std::is_same_v<decltype(&T::references), decltype(&OdDgXAttribute::references)>)
    XAttributeClassMap::setHasReferences(T::kHandlerId);
}
