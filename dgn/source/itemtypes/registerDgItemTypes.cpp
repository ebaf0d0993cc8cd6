/*
 * Registers the item type classes and elements, and attaches an extension object to the graphics
 * element class.
 */
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"

void registerDgItemTypes() {
  OdRxClass::registerClass<OdDgItemType>("OdDgItemType");
  OdRxClass::registerClass<OdDgItemTypeProperty>("OdDgItemTypeProperty");
  registerDgElement<OdDgItemTypeLibrary>("OdDgItemTypeLibrary");
  registerDgElement<OdDgXMLSchemaContainer>("OdDgXMLSchemaContainer");
  OdRxClass& items =
      OdRxClass::registerClass<OdDgItemTypesGraphicsElementPE>("OdDgItemTypesGraphicsElementPE");
  // The description serves as both key and maker of the extension, hence its registration first.
  OdDgGraphicsElement::rxClass()->addX(&items, items.create());
}
