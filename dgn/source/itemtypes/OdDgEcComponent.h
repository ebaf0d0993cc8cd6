// What item types and their properties share as parts of a schema: names, an id, and custom
// attributes. Those stay the XML that they are in the schema, so nothing unknown gets lost.
#pragma once

#include <algorithm>
#include <functional>

#include "dgn/source/itemtypes/OdDgEcName.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"
#include "kit/runtime/OdRxObject.h"

// The schemas that custom attributes come from.
namespace OdDgEcSchemas {
constexpr char kStandard[] = "Bentley_Standard_CustomAttributes.01.13";
constexpr char kEditor[] = "EditorCustomAttributes.01.03";
constexpr char kDesign[] = "DgnCustomAttributes.01.00";
constexpr char kUnits[] = "Unit_Attributes.01.00";
}  // namespace OdDgEcSchemas

#define ODDG_EC_VALUE(Type, Name, member)   \
  Type get##Name() const { return member; } \
  void set##Name(const Type& value) {       \
    member = value;                         \
    modified_ = true;                       \
  }

class OdDgEcComponent : public OdRxObject {
 public:
  uint32_t getId() const { return id_; }  // 0: none yet
  void setId(uint32_t id) { id_ = id; }
  const OdString& getName() const { return name_; }
  // The text becomes the label and, escaped, the name. False when it needed escapes.
  bool setName(const OdString& text);
  ODDG_EC_VALUE(OdString, DisplayLabel, displayLabel_)
  ODDG_EC_VALUE(OdString, Description, description_)

 protected:
  using Texts = std::initializer_list<std::pair<const char*, OdString>>;
  using Names = std::initializer_list<const char*>;
  static constexpr char kComponent[] = "ItemTypeLibraryComponentAttributes";

  bool hasCustom(const char* name) const { return custom_.hasProperty(name); }
  OdString getCustomText(const char* name, const char* item) const;
  // Makes the custom attribute where it is missing; its other items stay.
  void setCustom(const char* name, const char* schema, Texts items = {});
  void updateCustom(const char* name, const char* item, const OdString& text);  // if it is there

  // Take what they know out of an element's list; the rest is carried.
  void takeCommon(OdDgXmlPropertyList& from, const char* nameAttribute);
  static bool takeFlag(OdDgXmlPropertyList& from, const char* name, bool usual = false);
  // The named ones in that order, then the others; without those that don't apply.
  void writeCustom(OdDgXmlPropertyList& to, Names order,
                   const std::vector<OdString>& leftOut) const;

  uint32_t id_ = 0;
  OdString name_, displayLabel_, description_;
  OdDgXmlPropertyList custom_{"ECCustomAttributes"};
  std::vector<OdDgXmlProperty> otherContent_;
  bool modified_ = true;
};

// Takes the nested lists of a name out of a list.
std::vector<OdDgXmlPropertyList> takeXmlLists(OdDgXmlPropertyList& from, const char* name);

// Components with names of their own. The changes answer whether they were made.
template <class T>
class OdDgEcComponentList : public std::vector<OdSmartPtr<T>> {
 public:
  size_t placeOf(const OdString& name) const {  // the size for none
    const auto hasName = [&](const OdSmartPtr<T>& c) { return c->getName() == name; };
    return size_t(std::find_if(this->begin(), this->end(), hasName) - this->begin());
  }
  OdSmartPtr<T> getAt(size_t index) const {
    return index < this->size() ? (*this)[index] : nullptr;
  }
  // One without an id takes that of the one it replaces.
  bool replaceAt(size_t index, T& component) {
    const size_t sameName = placeOf(component.getName());
    if (index >= this->size() || component.getName().isEmpty()) return false;
    if (sameName < this->size() && sameName != index) return false;
    if (!component.getId()) component.setId((*this)[index]->getId());
    (*this)[index] = &component;
    return true;
  }
  bool removeAt(size_t index) {
    if (index >= this->size()) return false;
    this->erase(this->begin() + long(index));
    return true;
  }
  bool isShared() const {  // somebody else holds one of them, and may change it
    return std::any_of(this->begin(), this->end(), [](const auto& c) { return c->isShared(); });
  }
  std::function<void()> keep() const {  // what makes them again what they are now
    std::vector<std::function<void()>> all;
    for (const OdSmartPtr<T>& component : *this) all.push_back(component->keep());
    return [all = std::move(all)] {
      for (const auto& restore : all) restore();
    };
  }
};
