// Named options of an object, such as an import module's:
//
//   class DwfProperties : public OdRxDispatchImpl {
//     const OdRxPropertyMap& propertyMap() const override {
//       static const OdRxPropertyMap map = {odProperty("DwfPath", &DwfProperties::path),
//                                           odProperty("Database", &DwfProperties::database)};
//       return map;
//     }
//   };
//   properties->put("PaperWidth", 297.0);
#pragma once

#include <functional>

#include "kit/runtime/OdRxVariant.h"

// Values are OdRxVariants or, for options that hold an object, the objects themselves. An id is the
// place in the order of insertion.
class OdRxDictionary : public OdRxObject {
  ODRX_DECLARE(OdRxDictionary, OdRxObject)
  static constexpr uint32_t kNoId = uint32_t(-1);

  virtual uint32_t numEntries() const = 0;
  virtual OdString keyAt(uint32_t id) const = 0;
  virtual uint32_t idAt(const OdString& key) const = 0;  // kNoId when there is none
  virtual OdRxObjectPtr getAt(uint32_t id) const = 0;    // null when there is none
  // Hands back the former value; eInvalidInput when there is no such entry.
  virtual OdRxObjectPtr putAt(uint32_t id, OdRxObject* value) = 0;

  // The entries are fixed: these raise eNotApplicable.
  bool resetKey(uint32_t, const OdString&) { throw OdError(eNotApplicable); }
  OdRxObjectPtr remove(uint32_t) { throw OdError(eNotApplicable); }
  OdRxObjectPtr remove(const OdString& key) { return remove(idAt(key)); }

  // In the order of the ids; the dictionary must outlive it.
  class Iterator {
   public:
    explicit Iterator(const OdRxDictionary& dictionary) : dictionary_(dictionary) {}
    bool done() const { return !dictionary_.has(id_); }
    void next() { ++id_; }
    uint32_t id() const { return id_; }
    OdString getKey() const { return dictionary_.keyAt(id_); }
    OdRxObjectPtr object() const { return dictionary_.getAt(id_); }

   private:
    const OdRxDictionary& dictionary_;
    uint32_t id_ = 0;
  };
  Iterator newIterator() const { return Iterator(*this); }

  bool isCaseSensitive() const { return true; }
  bool has(uint32_t id) const { return id < numEntries(); }
  bool has(const OdString& key) const { return idAt(key) != kNoId; }
  OdRxObjectPtr getAt(const OdString& key) const { return getAt(idAt(key)); }
  OdRxObjectPtr putAt(const OdString& key, OdRxObject* value) { return putAt(idAt(key), value); }

  // The same with plain values.
  template <class T>
  T get(const OdString& key) const {
    return OdSmartPtr<OdRxVariant>(getAt(key))->template get<T>();
  }
  template <class T>
  void put(const OdString& key, const T& value) {
    putAt(key, odNew<OdRxVariant>(value));
  }
};
using OdRxDictionaryPtr = OdSmartPtr<OdRxDictionary>;

struct OdRxPropDesc {
  OdString name;
  std::function<OdRxObjectPtr(const OdRxDictionary*)> read;
  std::function<void(OdRxDictionary*, OdRxObject*)> write;  // none: eNotImplementedYet
};
using OdRxPropertyMap = std::vector<OdRxPropDesc>;

// The entries are fixed: one for each description of the class's map.
class OdRxDispatchImpl : public OdRxDictionary {
 public:
  virtual const OdRxPropertyMap& propertyMap() const = 0;

  uint32_t numEntries() const override { return uint32_t(propertyMap().size()); }
  OdString keyAt(uint32_t id) const override;
  uint32_t idAt(const OdString& key) const override;
  OdRxObjectPtr getAt(uint32_t id) const override;
  OdRxObjectPtr putAt(uint32_t id, OdRxObject* value) override;
  using OdRxDictionary::getAt;
  using OdRxDictionary::putAt;
};

template <class Owner, class T>
OdRxPropDesc odProperty(const OdString& name, T Owner::*member) {
  return {name,
          [member](const OdRxDictionary* o) -> OdRxObjectPtr {
            return odNew<OdRxVariant>(static_cast<const Owner*>(o)->*member);
          },
          [member](OdRxDictionary* o, OdRxObject* value) {
            const OdSmartPtr<OdRxVariant> v = OdRxObjectPtr(value);
            static_cast<Owner*>(o)->*member = v->template get<T>();
          }};
}
template <class Owner, class T>
OdRxPropDesc odProperty(const OdString& name, OdSmartPtr<T> Owner::*member) {
  return {name,
          [member](const OdRxDictionary* o) -> OdRxObjectPtr {
            return static_cast<const Owner*>(o)->*member;
          },
          [member](OdRxDictionary* o, OdRxObject* value) {
            static_cast<Owner*>(o)->*member = OdSmartPtr<T>(OdRxObjectPtr(value));
          }};
}
inline OdRxPropDesc odReadOnly(OdRxPropDesc property) {
  property.write = nullptr;
  return property;
}
