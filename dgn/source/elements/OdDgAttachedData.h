// What an element carries beside its fields: linkages and XAttributes. Both are kept as the bytes
// that the file holds; objects are made of them for those who ask.
#pragma once

#include <functional>
#include <memory>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgAttachedData {
 public:
  // --- linkages. Those of one id keep their order.
  std::vector<OdDgAttributeLinkagePtr> getLinkages(uint16_t id) const;
  std::vector<OdDgAttributeLinkagePtr> getAllLinkages() const;
  void addLinkage(OdDgAttributeLinkage* linkage);
  void addLinkageFromData(uint16_t id, const std::vector<uint8_t>& payload);
  void removeLinkages(uint16_t id);
  void setLinkages(uint16_t id, const std::vector<OdDgAttributeLinkagePtr>& linkages);  // all of it
  // The first of a class, or null. Replacing takes away all of the class and adds the given one, if
  // any; others of the same id stay.
  template <class T>
  OdSmartPtr<T> findLinkage() const {
    for (const OdDgAttributeLinkagePtr& l : getLinkages(T::kPrimaryId))
      if (l->isKindOf(T::rxClass())) return static_cast<T*>(l.get());
    return nullptr;
  }
  // For those who only read: decoded once and shared, until the element's linkage changes.
  template <class T>
  OdSmartPtr<const T> peekLinkage() const {
    return static_cast<const T*>(peekLinkage(T::kPrimaryId, T::rxClass()));
  }
  std::vector<OdSmartPtr<const OdDgAttributeLinkage>> peekLinkages(uint16_t id) const;
  template <class T>
  void replaceLinkage(T* linkage) {
    replaceLinkages({T::rxClass()}, T::kPrimaryId, linkage);
  }
  void replaceLinkages(const std::vector<OdRxClass*>& classes, uint16_t id,
                       OdDgAttributeLinkage* linkage);
  const LinkageMap& linkages() const { return linkages_; }
  LinkageMap& editLinkages();  // as bytes

  // Texts that an element keeps in linkages: 1 is its name, 2 its description.
  OdString getStringLinkage(uint32_t stringId) const;
  void setStringLinkage(uint32_t stringId, const OdString& text);  // empty removes it

  // --- XAttributes
  std::vector<OdDgXAttributePtr> getXAttributes(uint32_t handlerId) const;
  std::vector<OdDgXAttributePtr> getAllXAttributes() const;
  template <class T>
  OdSmartPtr<T> findXAttribute() const {
    for (const OdDgXAttributePtr& x : getXAttributes(T::kHandlerId))
      if (x->isKindOf(T::rxClass())) return static_cast<T*>(x.get());
    return nullptr;
  }
  // For those who only read: decoded once and shared, until the element's XAttribute changes.
  template <class T>
  OdSmartPtr<const T> peekXAttribute() const {
    return static_cast<const T*>(peekXAttribute(T::kHandlerId, T::rxClass()));
  }
  std::vector<OdSmartPtr<const OdDgXAttribute>> peekXAttributes(uint32_t handlerId) const;
  void addXAttribute(OdDgXAttribute* xAttribute);
  void removeXAttributes(uint32_t handlerId);
  void replaceXAttribute(OdDgXAttribute* xAttribute);  // that of its kind and number, if any
  const OdDgXAttributeSet* xAttributes() const { return xAttributes_.get(); }

  // --- the other elements, levels, styles and colours that they name
  void collectLinkageReferences(OdDgReferenceVisitor& v);
  void collectXAttributeReferences(OdDgReferenceVisitor& v);

 protected:
  ~OdDgAttachedData() = default;
  // Calls a change on every linkage object, and stores those that answer true.
  void changeLinkages(const std::function<bool(OdDgAttributeLinkage&)>& change);

 private:
  friend class OdDgElement;  // reads and writes them
  virtual OdDgDatabase* holderDatabase() const = 0;
  virtual uint64_t holderHandle() const = 0;
  virtual void prepareHolder(bool forLinkages) = 0;  // before every change

  const OdDgAttributeLinkage* peekLinkage(uint16_t id, const OdRxClass* type) const;
  const OdDgXAttribute* peekXAttribute(uint32_t handlerId, const OdRxClass* type) const;

  LinkageMap linkages_;
  std::unique_ptr<OdDgXAttributeSet> xAttributes_;
};
