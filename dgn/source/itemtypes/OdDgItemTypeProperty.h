// One value that the items of a type have: its name, its type, its default and its units.
#pragma once

#include "dgn/source/itemtypes/OdDgEcComponent.h"
#include "dgn/source/itemtypes/OdDgItemTypeValues.h"

class OdDgItemTypePropertyUnits {
 public:
  enum Kind : int32_t { kNone, kNamed, kWorking, kSquareWorking, kCubicWorking, kAngularWorking };
  ODDG_PLAIN(int32_t, Kind, kind_)
  OdString getUnitName() const;
  void setUnitName(const OdString& name);  // and the kind that goes with it

 private:
  int32_t kind_ = kNone;
  OdString name_;
};

class OdDgItemTypeProperty : public OdDgEcComponent {
  ODRX_DECLARE(OdDgItemTypeProperty, OdRxObject)
  using Value = OdDgItemTypePropertyValue;
  OdRxObjectPtr clone() const override;
  bool isModified() const { return modified_; }  // since its XML was read or written

  // A type of Value, or 0 with the name of a struct. The setters answer whether it is one.
  uint32_t getType() const { return type_; }
  bool setType(uint32_t type);
  const OdString& getTypeName() const { return typeName_; }
  bool setTypeName(const OdString& name);
  ODDG_EC_VALUE(bool, IsStruct, isStruct_)
  ODDG_EC_VALUE(bool, ReadOnly, readOnly_)

  static constexpr int32_t kUnbounded = -1;
  bool getIsArray() const { return isArray_; }
  bool setIsArray(bool isArray);  // true
  ODDG_EC_VALUE(int32_t, MinOccurs, minOccurs_)
  ODDG_EC_VALUE(int32_t, MaxOccurs, maxOccurs_)

  bool hasDefaultValue() const;
  Value getDefaultValue() const;  // an empty one for none
  void setDefaultValue(const Value& value);
  void clearDefaultValue();
  OdDgItemTypePropertyUnits getUnits() const { return units_; }
  void setUnits(const OdDgItemTypePropertyUnits& units);

  bool isShared() const { return numRefs() > 1; }
  std::function<void()> keep() const {
    return [self = OdSmartPtr<OdDgItemTypeProperty>(this),
            was = odNew<OdDgItemTypeProperty>(*this)] { *self = *was; };
  }
  void readECProperty(OdDgXmlPropertyList from);
  OdDgXmlPropertyList writeECProperty(const OdString& schemaName, const OdString& typeName,
                                      uint32_t typeId);

 private:
  friend class OdDgItemType;
  static constexpr uint32_t kNoPriority = 0x7FFEFFFF;
  uint32_t getPriority() const;
  void enterCategory(const OdString& label, uint32_t priority);
  void readUnits();
  void writeUnits();

  uint32_t type_ = Value::kNone;
  uint32_t defaultType_ = Value::kNone;  // of a default that was set; one that was read has type_
  OdString typeName_;
  bool readOnly_ = false, isArray_ = false, isStruct_ = false;
  int32_t minOccurs_ = 0, maxOccurs_ = kUnbounded;
  OdDgItemTypePropertyUnits units_;
  bool unitsChanged_ = false;
};
using OdDgItemTypePropertyPtr = OdSmartPtr<OdDgItemTypeProperty>;
