/*
 * Edits the custom attributes of a schema component as XML property lists, and splits an element's
 * list into known parts and a rest. On reading, takeCommon(), takeFlag() and takeXmlLists() remove
 * what they return, so what is left in the list is for the caller to carry. On writing,
 * writeCustom() puts the custom attributes back in a given order.
 */
#include "dgn/source/itemtypes/OdDgEcComponent.h"

bool OdDgEcComponent::setName(const OdString& text) {
  setDisplayLabel(text);
  name_ = makeValidEcName(text);
  return name_ == text;
}

OdString OdDgEcComponent::getCustomText(const char* name, const char* item) const {
  return custom_.getList(name).getValue(item);
}

void OdDgEcComponent::setCustom(const char* name, const char* schema, Texts items) {
  // Works on a copy, which setProperty() on custom_ puts back below.
  OdDgXmlPropertyList attribute = custom_.getList(name);
  attribute.name = name;
  // An attribute that has a schema keeps it, which is why updateCustom() can pass an empty one.
  if (attribute.getValue("xmlns").isEmpty()) attribute.setProperty({"xmlns", OdString(schema)});
  for (const auto& [item, text] : items) attribute.setProperty({item, text, true});
  custom_.setProperty(OdDgXmlProperty(attribute));
  modified_ = true;
}

void OdDgEcComponent::updateCustom(const char* name, const char* item, const OdString& text) {
  if (!custom_.getList(name).getValue("xmlns").isEmpty()) setCustom(name, "", {{item, text}});
}

void OdDgEcComponent::takeCommon(OdDgXmlPropertyList& from, const char* nameAttribute) {
  name_ = from.getProperty(nameAttribute, {}, true).getValue();
  displayLabel_ = from.getProperty("displayLabel", {}, true).getValue();
  description_ = from.getProperty("description", {}, true).getValue();
  custom_.items = from.getProperty(custom_.name, {}, true).getList().items;
}

bool OdDgEcComponent::takeFlag(OdDgXmlPropertyList& from, const char* name, bool usual) {
  return from.getProperty(name, usual ? "true" : "false", true).getBoolValue("true", "false");
}

void OdDgEcComponent::writeCustom(OdDgXmlPropertyList& to, Names order,
                                  const std::vector<OdString>& leftOut) const {
  // What findProperty() takes out of rest goes into written first, so the remainder can follow
  // without doubles.
  OdDgXmlPropertyList rest = custom_, written(custom_.name);
  for (const OdString& name : leftOut) rest.removeProperty(name);
  for (const char* name : order)
    if (OdDgXmlProperty attribute; rest.findProperty(name, attribute, true))
      written.items.push_back(attribute);
  written.items.insert(written.items.end(), rest.items.begin(), rest.items.end());
  if (!written.items.empty()) to.items.emplace_back(written);
}

std::vector<OdDgXmlPropertyList> takeXmlLists(OdDgXmlPropertyList& from, const char* name) {
  std::vector<OdDgXmlPropertyList> lists;
  // Copied before the erase below, which would leave the pointers dangling.
  for (const OdDgXmlPropertyList* list : from.findLists(name)) lists.push_back(*list);
  const auto isTaken = [=](const OdDgXmlProperty& p) {
    // A plain value of the same name stays in the list.
    return p.isComplex() && p.getName() == name;
  };
  from.items.erase(std::remove_if(from.items.begin(), from.items.end(), isTaken), from.items.end());
  return lists;
}
