/*
 * Makes the classes around tables known to the runtime, each under its own name. Schemas, their
 * description items and XAttributes come first, then strips and cells, then the prototype and the
 * table themselves. Both of these are also registered as extended kinds by their kExtendedType.
 */
#include "dgn/source/elements/OdDgExtendedKinds.h"
#include "dgn/source/tableelements/OdDgSchemaDescriptionXAttribute.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"
#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"

// The name is made from the class as written, so renaming a class changes the name it is
// registered under.
#define REGISTER(Class) OdRxClass::registerClass<Class>(#Class)

void registerDgTableElements() {
  REGISTER(OdDgTableElementSchema);
  REGISTER(OdDgProxyTableElementSchema);
  REGISTER(OdDgTablePropertySchema);
  REGISTER(OdDgTableDataTableElementSchema);
  REGISTER(OdDgCellTableElementSchema);
  REGISTER(OdDgColumnTableElementSchema);
  REGISTER(OdDgEdgeRunTableElementSchema);
  REGISTER(OdDgFillTableElementSchema);
  REGISTER(OdDgMergeDataTableElementSchema);
  REGISTER(OdDgRowTableElementSchema);
  REGISTER(OdDgSymbologyTableElementSchema);
  REGISTER(OdDgTableBlockSchema);
  REGISTER(OdDgTablePrototypeDescriptionSchema);
  REGISTER(OdDgTablePrototypeItemSchema);
  REGISTER(OdDgTablePrototypeHeaderSchema);
  REGISTER(OdDgTableSnippedTextSchema);
  REGISTER(OdDgSchemaDescriptionItem);
  REGISTER(OdDgTableSchemaDescriptionItem);
  REGISTER(OdDgCellParamSchemaDescriptionItem);
  REGISTER(OdDgProxySchemaDescriptionItem);
  registerDgXAttribute<OdDgTableElementSchemaXAttribute>("OdDgTableElementSchemaXAttribute");
  registerDgXAttribute<OdDgSchemaDescriptionXAttribute>("OdDgSchemaDescriptionXAttribute");

  // The common base goes before the rows and columns derived from it.
  REGISTER(OdDgTableStrip);
  REGISTER(OdDgTableRowElement);
  REGISTER(OdDgTableColumnElement);
  REGISTER(OdDgTableCellElement);
  registerDgElement<OdDgTablePrototypeElement>("OdDgTablePrototypeElement");
  registerDgElement<OdDgTableElement>("OdDgTableElement");
  // Besides its name, each of the two elements needs its extended type registered.
  registerDgExtendedKind<OdDgTablePrototypeElement>(OdDgTablePrototypeElement::kExtendedType);
  registerDgExtendedKind<OdDgTableElement>(OdDgTableElement::kExtendedType);
}
