/*
 * Converts an item type between its object form and the ECClass element of a schema, and hands out
 * ids and priorities to its properties. readECClass() takes what it knows out of the element and
 * stores the rest, which writeECClass() puts back. Properties come in through addProperty(),
 * setProperty() or setPropertyAt(), which rely on prepare() and count() for the numbering. Changes
 * set modified_; reading and writing clear it.
 */
#include "dgn/source/itemtypes/OdDgItemType.h"

ODRX_DEFINE(OdDgItemType)

static constexpr char kImage[] = "CustomImageSpecification";
static constexpr char kClassLabel[] = "ClassLabelIsInstanceLabel";
static constexpr char kIdentifiesHost[] = "ItemIdentifiesHost";
static constexpr char kUpgradedTagSet[] = "UpgradedTagSetAttributes";

OdDgItemType::OdDgItemType() {
  const OdString none = "ECLiteralImage://CircumventImageLookupBySpecifyingNonExistentImageName";
  setCustom(kImage, OdDgEcSchemas::kStandard,
            {{"Moniker_Default", none}, {"Moniker_Expanded", none}, {"Moniker_Collapsed", none}});
  setCustom(kClassLabel, OdDgEcSchemas::kStandard);
}

OdRxObjectPtr OdDgItemType::clone() const {
  const auto copy = odNew<OdDgItemType>(*this);
  // The copy constructor shares the property objects, so each is replaced by a clone; otherwise an
  // edit of the copy would change the original.
  for (OdDgItemTypePropertyPtr& property : copy->properties_) property = property->clone();
  copy->modified_ = true;
  return copy;
}

std::function<void()> OdDgItemType::keep() const {
  // The copy in was still points to the same property objects, so properties_.keep() has to save
  // their contents. Restoring brings back the list first and then what each property held; self
  // keeps the item type alive until then.
  return [self = OdDgItemTypePtr(this), was = odNew<OdDgItemType>(*this),
          properties = properties_.keep()] {
    *self = *was;
    properties();
  };
}

bool OdDgItemType::isModified() const {
  return modified_ || std::any_of(properties_.begin(), properties_.end(),
                                  [](const OdDgItemTypePropertyPtr& p) { return p->isModified(); });
}

OdDgItemType::ClassKind OdDgItemType::getClassKind() const {
  // Where several flags are set, custom attribute wins over struct; where none is, the answer is a
  // domain class.
  return isCustomAttributeClass_ ? kCustomAttributeClass : isStruct_ ? kStruct : kDomainClass;
}

void OdDgItemType::setClassKind(uint32_t kind) {
  if (kind > kCustomAttributeClass) return;
  isDomainClass_ = kind == kDomainClass;
  isStruct_ = kind == kStruct;
  isCustomAttributeClass_ = kind == kCustomAttributeClass;
  modified_ = true;
}

bool OdDgItemType::getItemIdentifiesHost() const { return hasCustom(kIdentifiesHost); }

void OdDgItemType::setItemIdentifiesHost(bool identifies) {
  // Also sets modified_, which removing an entry from custom_ doesn't do.
  setCustom(kComponent, OdDgEcSchemas::kDesign);
  custom_.removeProperty(kIdentifiesHost);
  if (identifies) setCustom(kIdentifiesHost, OdDgEcSchemas::kDesign);
}

// --- properties

// Ids count up and priorities down, past those that are in use.
void OdDgItemType::count(const OdDgItemTypeProperty& property) {
  // An id of 7 moves the next one to at least 8, and a priority of 500 moves the next one to at
  // most 499.
  nextPropertyId_ = std::max(nextPropertyId_, property.getId() + 1);
  nextPriority_ = std::min(nextPriority_, property.getPriority() - 1);
}

void OdDgItemType::prepare(OdDgItemTypeProperty& property, uint32_t usualPriority) {
  if (!property.getId()) property.setId(nextPropertyId_);
  const uint32_t own = property.getPriority();
  property.enterCategory(displayLabel_.isEmpty() ? decodeEcName(name_) : displayLabel_,
                         own == property.kNoPriority ? usualPriority : own);
  count(property);
  modified_ = true;
}

void OdDgItemType::addProperty(const OdDgItemTypePropertyPtr& property) {
  // An empty name or one already in use is ignored without an error.
  if (property->getName().isEmpty() || getPropertyByName(property->getName())) return;
  prepare(*property, nextPriority_);
  properties_.push_back(property);
}

void OdDgItemType::setProperty(const OdDgItemTypePropertyPtr& property) {
  const size_t place = properties_.placeOf(property->getName());
  place < properties_.size() ? setPropertyAt(place, property) : addProperty(property);
}

void OdDgItemType::setPropertyAt(size_t index, const OdDgItemTypePropertyPtr& property) {
  // Held before replaceAt() overwrites the place. For a bad index replaceAt() answers false, and
  // replaced is not looked at.
  const OdDgItemTypePropertyPtr replaced = getProperty(index);
  if (!properties_.replaceAt(index, *property)) return;
  // Only there does the schema keep an id.
  if (replaced->hasCustom(kComponent) && !property->hasCustom(kComponent))
    prepare(*property, replaced->getPriority());
  count(*property);
  modified_ = true;
}

// --- in the schema

void OdDgItemType::readECClass(OdDgXmlPropertyList from) {
  takeCommon(from, "typeName");
  isCustomAttributeClass_ = takeFlag(from, "isCustomAttributeClass");
  isDomainClass_ = takeFlag(from, "isDomainClass");
  isStruct_ = takeFlag(from, "isStruct");
  // "-1" is read as 4294967295, which writeECClass() turns into "-1" again through int32_t.
  id_ = uint32_t(getCustomText(kComponent, "ID").toLongLong());
  // Renamed so that writeCustom() finds it at its place in the order.
  for (OdDgXmlProperty& attribute : custom_.items)
    if (attribute.getName() == "UpgradedTagSet") attribute.setName(kUpgradedTagSet);
  properties_.clear();
  // Read kind by kind, so plain properties come before structs and arrays whatever their order in
  // the element.
  for (const char* kind : {"ECProperty", "ECStructProperty", "ECArrayProperty"})
    for (OdDgXmlPropertyList& list : takeXmlLists(from, kind)) {
      properties_.push_back(OdDgItemTypeProperty::createObject());
      properties_.back()->readECProperty(std::move(list));
      count(*properties_.back());
    }
  baseClasses_.clear();
  otherContent_.clear();
  // Has to follow the steps above, when from holds just what they didn't take. Base classes are
  // kept apart because they are written before the custom attributes, the other content at the
  // end.
  for (const OdDgXmlProperty& rest : from.items)
    (rest.getName() == "BaseClass" ? baseClasses_ : otherContent_).push_back(rest);
  modified_ = false;
}

OdDgXmlPropertyList OdDgItemType::writeECClass(const OdString& schemaName) {
  OdDgXmlPropertyList to("ECClass");
  to.items.emplace_back("description", description_);
  to.items.emplace_back("isCustomAttributeClass", isCustomAttributeClass_, "true", "false");
  to.items.emplace_back("isDomainClass", isDomainClass_, "true", "false");
  to.items.emplace_back("isStruct", isStruct_, "true", "false");
  to.items.emplace_back("typeName", name_);
  if (!displayLabel_.isEmpty()) to.items.emplace_back("displayLabel", displayLabel_);
  to.items.insert(to.items.end(), baseClasses_.begin(), baseClasses_.end());
  // updateCustom() changes an attribute that exists but makes none, so a class with an id gets it
  // here first.
  if (id_) setCustom(kComponent, OdDgEcSchemas::kDesign);
  updateCustom(kComponent, "ID", OdString::number(int32_t(id_)));
  writeCustom(to,
              {"ClassReferenceProperties", "PropertyReferenceProperties", kComponent, kImage,
               kUpgradedTagSet, kClassLabel, kIdentifiesHost},
              {isDomainClass_ ? "" : kClassLabel});
  for (const OdDgItemTypePropertyPtr& property : properties_)
    to.items.emplace_back(property->writeECProperty(schemaName, name_, id_));
  to.items.insert(to.items.end(), otherContent_.begin(), otherContent_.end());
  // Has to come after setCustom() and updateCustom(), which set the flag.
  modified_ = false;
  return to;
}
