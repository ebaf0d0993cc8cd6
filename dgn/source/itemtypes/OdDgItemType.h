// A kind of items: a class of a schema, with its properties. It hands out its own properties, not
// copies. Looking for one that isn't there gives null; changes that it refuses do nothing.
#pragma once

#include "dgn/source/itemtypes/OdDgItemTypeProperty.h"

class OdDgItemType : public OdDgEcComponent {
  ODRX_DECLARE(OdDgItemType, OdRxObject)
  OdDgItemType();
  OdRxObjectPtr clone() const override;  // with copies of the properties
  bool isModified() const;               // or any property, since the XML was read or written

  enum ClassKind : uint32_t { kDomainClass, kStruct, kCustomAttributeClass };
  ClassKind getClassKind() const;
  void setClassKind(uint32_t kind);
  bool getItemIdentifiesHost() const;
  void setItemIdentifiesHost(bool identifies);

  size_t getPropertyCount() const { return properties_.size(); }
  OdDgItemTypePropertyPtr getProperty(size_t index) const { return properties_.getAt(index); }
  OdDgItemTypePropertyPtr getPropertyByName(const OdString& name) const {
    return getProperty(properties_.placeOf(name));
  }
  // A property needs a name that no other has. It gets an id, a category and a priority.
  void addProperty(const OdDgItemTypePropertyPtr& property);
  void setProperty(const OdDgItemTypePropertyPtr& property);  // in place of its namesake, or added
  void setPropertyAt(size_t index, const OdDgItemTypePropertyPtr& property);
  void removeProperty(size_t index) { modified_ |= properties_.removeAt(index); }
  void removePropertyByName(const OdString& name) { removeProperty(properties_.placeOf(name)); }

  bool isShared() const { return numRefs() > 1 || properties_.isShared(); }
  std::function<void()> keep() const;
  void readECClass(OdDgXmlPropertyList from);
  OdDgXmlPropertyList writeECClass(const OdString& schemaName);

 private:
  void prepare(OdDgItemTypeProperty& property, uint32_t usualPriority);
  void count(const OdDgItemTypeProperty& property);

  bool isCustomAttributeClass_ = false, isDomainClass_ = true, isStruct_ = false;
  std::vector<OdDgXmlProperty> baseClasses_;
  OdDgEcComponentList<OdDgItemTypeProperty> properties_;
  uint32_t nextPropertyId_ = 1, nextPriority_ = OdDgItemTypeProperty::kNoPriority;
};
using OdDgItemTypePtr = OdSmartPtr<OdDgItemType>;
