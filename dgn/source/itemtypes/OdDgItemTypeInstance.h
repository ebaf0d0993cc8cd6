// Items: an element is one of an item type, and has values for that type's properties.
//
//   const auto items = OdDgItemTypesGraphicsElementPE::cast(&element);
//   for (uint32_t i = 0; i < items->getItemTypeInstanceCount(element); ++i) ...
#pragma once

#include "dgn/source/itemtypes/OdDgItemTypeValues.h"
#include "kit/runtime/OdRxObject.h"

class OdDgDatabase;
class OdDgElement;
class OdDgItemTypeXAttribute;

class OdDgItemTypeInstance {
 public:
  ODDG_PLAIN(uint64_t, LibraryId, libraryId_)  // its handle, or 0
  ODDG_PLAIN(OdString, LibraryName, libraryName_)
  ODDG_PLAIN(OdString, ItemTypeName, itemTypeName_)
  const OdDgItemTypeMembers& properties() const { return properties_; }
  // Places beyond the end hold an empty one and can't be changed.
  size_t getPropertyInstanceCount() const { return properties_.size(); }
  OdDgItemTypePropertyInstance getPropertyInstance(size_t index) const {
    return properties_.getAt(index);
  }
  void setPropertyInstance(size_t index, const OdDgItemTypePropertyInstance& property) {
    properties_.setAt(index, property);
  }
  void addPropertyInstance(const OdDgItemTypePropertyInstance& property) {
    properties_.push_back(property);
  }

 private:
  uint64_t libraryId_ = 0;
  OdString libraryName_, itemTypeName_;
  OdDgValueList<OdDgItemTypePropertyInstance> properties_;
};

OdDgItemTypeInstance itemTypeInstanceFromXAttribute(const OdDgItemTypeXAttribute& from);
// In a database the library is found by its id, else by its name, and gives the XAttribute both.
void itemTypeInstanceToXAttribute(const OdDgItemTypeInstance& instance, OdDgDatabase* database,
                                  OdDgItemTypeXAttribute& to);

// Places beyond the end hold an empty item and can't be changed. A damaged item raises
// eNotThatKindOfClass when it is read or replaced; it can be removed.
class OdDgItemTypesGraphicsElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgItemTypesGraphicsElementPE, OdRxObject)
  virtual uint32_t getItemTypeInstanceCount(const OdDgElement& element) const;
  virtual OdDgItemTypeInstance getItemTypeInstance(const OdDgElement& element,
                                                   uint32_t index) const;
  virtual void setItemTypeInstance(OdDgElement& element, uint32_t index,
                                   const OdDgItemTypeInstance& instance) const;
  virtual void addItemTypeInstance(OdDgElement& element,
                                   const OdDgItemTypeInstance& instance) const;
  virtual void removeItemTypeInstance(OdDgElement& element, uint32_t index) const;
};
