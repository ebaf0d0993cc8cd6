/*
 * Turns items into XAttributes of an element and back, and lets callers count, read, replace, add
 * and remove them by index. Reading copies ids and names, then the property values under the root
 * node; writing looks up the library first and builds a new root node. The index counts the
 * XAttributes of one handler. Replacing and removing change a list of them, which then takes the
 * place of all those on the element.
 */
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"

#include <algorithm>

#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"

ODRX_DEFINE(OdDgItemTypesGraphicsElementPE)

using PE = OdDgItemTypesGraphicsElementPE;
using XAttribute = OdDgItemTypeXAttribute;

OdDgItemTypeInstance itemTypeInstanceFromXAttribute(const XAttribute& from) {
  OdDgItemTypeInstance instance;
  instance.setLibraryId(from.getElementId());
  instance.setLibraryName(from.getName());
  instance.setItemTypeName(from.getDataName());
  // Without a root node the item still has its library and type names, but no properties.
  if (!from.getRootNode()) return instance;
  for (const auto& property : OdDgItemTypePropertyInstance::readMembers(*from.getRootNode()))
    instance.addPropertyInstance(property);
  return instance;
}

void itemTypeInstanceToXAttribute(const OdDgItemTypeInstance& instance, OdDgDatabase* database,
                                  XAttribute& to) {
  OdSmartPtr<OdDgItemTypeLibrary> library;
  if (database)
    library = database->getElementId(instance.getLibraryId()).open<OdDgItemTypeLibrary>();
  if (database && !library)
    library = OdDgItemTypeLibrary::find(*database, instance.getLibraryName());
  // A library that was found by name puts its own handle in place of an outdated id. With no
  // database or no match, the instance's own id and name go in as they are.
  to.setElementId(library ? library->elementId().getHandle() : instance.getLibraryId());
  to.setName(library ? library->getSchemaName() : instance.getLibraryName());
  to.setDataName(instance.getItemTypeName());
  OdDgBinXMLNode root;
  OdDgItemTypePropertyInstance::writeMembers(instance.properties(), root);
  to.setRootNode(root);
}

static void replaceItems(OdDgElement& element, const std::vector<OdDgXAttributePtr>& items) {
  for (const OdDgXAttributePtr& item : items) item->getPayload();  // raises before any is lost
  element.removeXAttributes(XAttribute::kHandlerId);
  for (const OdDgXAttributePtr& item : items) element.addXAttribute(item);
}

uint32_t PE::getItemTypeInstanceCount(const OdDgElement& element) const {
  return uint32_t(element.peekXAttributes(XAttribute::kHandlerId).size());
}

OdDgItemTypeInstance PE::getItemTypeInstance(const OdDgElement& element, uint32_t index) const {
  const auto items = element.peekXAttributes(XAttribute::kHandlerId);
  if (index >= items.size()) return {};
  return itemTypeInstanceFromXAttribute(
      *OdSmartPtr<XAttribute>(OdDgXAttributePtr(items[index].get())));
}

void PE::setItemTypeInstance(OdDgElement& element, uint32_t index,
                             const OdDgItemTypeInstance& instance) const {
  const auto items = element.getXAttributes(XAttribute::kHandlerId);
  if (index >= items.size()) return;
  // The XAttribute keeps its own id, since the conversion sets just the library, the type name and
  // the root node.
  itemTypeInstanceToXAttribute(instance, element.database(), *OdSmartPtr<XAttribute>(items[index]));
  replaceItems(element, items);
}

void PE::addItemTypeInstance(OdDgElement& element, const OdDgItemTypeInstance& instance) const {
  const OdDgXAttributeSet* const present = element.xAttributes();
  XAttribute item;
  // Ids start at 1: an element without XAttributes yields 0 here, which is raised to 1.
  item.setXAttributeId(std::max(1u, present ? present->nextXAttributeId(item.kHandlerId) : 0));
  itemTypeInstanceToXAttribute(instance, element.database(), item);
  element.addXAttribute(&item);
}

void PE::removeItemTypeInstance(OdDgElement& element, uint32_t index) const {
  auto items = element.getXAttributes(XAttribute::kHandlerId);
  if (index >= items.size()) return;
  // The item leaves the list before replaceItems asks for payloads, so a damaged one can be
  // removed. Another damaged one that stays in the list still raises.
  items.erase(items.begin() + index);
  replaceItems(element, items);
}
