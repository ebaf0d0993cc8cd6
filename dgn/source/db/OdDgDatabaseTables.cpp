// The tables of a design, each by its name.
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgDefinitionsScale.h"
#include "dgn/source/db/OdDgNonModelElementCollection.h"
#include "dgn/source/itemtypes/OdDgColorBook.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgLinkSet.h"
#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDictionaryTable.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelFilterTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"

OdSmartPtr<OdDgLevelTable> OdDgDatabase::getLevelTable(OdDgOpenMode mode) {
  return getTable<OdDgLevelTable>(mode);
}

OdSmartPtr<OdDgLevelFilterTable> OdDgDatabase::getLevelFilterTable(OdDgOpenMode mode) {
  return getTable<OdDgLevelFilterTable>(mode);
}

OdSmartPtr<OdDgLevelMaskIndexTable> OdDgDatabase::getLevelMaskIndexTable(OdDgOpenMode mode) {
  return getTable<OdDgLevelMaskIndexTable>(mode);
}

OdSmartPtr<OdDgFontTable> OdDgDatabase::getFontTable(OdDgOpenMode mode) {
  return getTable<OdDgFontTable>(mode);
}

OdSmartPtr<OdDgTextStyleTable> OdDgDatabase::getTextStyleTable(OdDgOpenMode mode) {
  return getTable<OdDgTextStyleTable>(mode);
}

OdSmartPtr<OdDgDimStyleTable> OdDgDatabase::getDimStyleTable(OdDgOpenMode mode) {
  return getTable<OdDgDimStyleTable>(mode);
}

OdSmartPtr<OdDgMultilineStyleTable> OdDgDatabase::getMultilineStyleTable(OdDgOpenMode mode) {
  return getTable<OdDgMultilineStyleTable>(mode);
}

OdSmartPtr<OdDgLineStyleTable> OdDgDatabase::getLineStyleTable(OdDgOpenMode mode) {
  return getTable<OdDgLineStyleTable>(mode);
}

OdSmartPtr<OdDgLineStyleDefTable> OdDgDatabase::getLineStyleDefTable(OdDgOpenMode mode) {
  return getTable<OdDgLineStyleDefTable>(mode);
}

OdSmartPtr<OdDgDictionaryTable> OdDgDatabase::getDictionaryTable(OdDgOpenMode mode) {
  return getTable<OdDgDictionaryTable>(mode);
}

OdSmartPtr<OdDgRegAppTable> OdDgDatabase::getRegAppTable(OdDgOpenMode mode) {
  return getTable<OdDgRegAppTable>(mode);
}

OdSmartPtr<OdDgMaterialTable> OdDgDatabase::getMaterialTable(OdDgOpenMode mode) {
  return getTable<OdDgMaterialTable>(mode);
}

template <class T>
static OdSmartPtr<T> optionalTable(OdDgDatabase& database, OdDgOpenMode mode) {
  const OdSmartPtr<T> table = database.getTable<T>(mode);
  return table->isDatabaseResident() ? table : nullptr;
}

OdSmartPtr<OdDgColorTable> OdDgDatabase::getColorTable(OdDgOpenMode mode) {
  return optionalTable<OdDgColorTable>(*this, mode);
}

OdSmartPtr<OdDgEnvironmentMapTable> OdDgDatabase::getEnvironmentMapTable(OdDgOpenMode mode) {
  return optionalTable<OdDgEnvironmentMapTable>(*this, mode);
}

// Those who read must check for null, as newDisplayStyleIterator does.
OdSmartPtr<OdDgDisplayStyleTable> OdDgDatabase::getDisplayStyleTable(OdDgOpenMode mode) {
  return optionalTable<OdDgDisplayStyleTable>(*this, mode);
}

// The one collection here that the design keeps as an object: callers share it, whereas the
// getters below make a new one at each call.
OdSmartPtr<OdDgModelTable> OdDgDatabase::getModelTable(OdDgOpenMode) { return models_; }

// Two calls give two objects, so comparing the pointers tells nothing, and whatever has to last
// must be kept in the design and not in the collection. The same goes for the getters below.
OdSmartPtr<OdDgSharedCellDefinitionTable> OdDgDatabase::getSharedCellDefinitionTable(OdDgOpenMode) {
  return odNew<OdDgSharedCellDefinitionTable>(*this);
}

// Works through a collection made for this one call, which is enough because the scale lasts
// longer than the object that is asked for it.
double odDgDefinitionsScale(OdDgDatabase& design) {
  return design.getSharedCellDefinitionTable()->getScale();
}

OdSmartPtr<OdDgTagDefinitionSetTable> OdDgDatabase::getTagDefinitionSetTable(OdDgOpenMode) {
  return odNew<OdDgTagDefinitionSetTable>(*this);
}

// The same as an OdDgViewGroupTable built straight from the design, which findVisibleViewOfLayout
// does to save the allocation of a lasting object.
OdSmartPtr<OdDgViewGroupTable> OdDgDatabase::getViewGroupTable(OdDgOpenMode) {
  return odNew<OdDgViewGroupTable>(*this);
}

OdSmartPtr<OdDgNamedViewTable> OdDgDatabase::getNamedViewTable(OdDgOpenMode) {
  return odNew<OdDgNamedViewTable>(*this);
}

OdSmartPtr<OdDgLinkSetTable> OdDgDatabase::getLinkSetTable(OdDgOpenMode) {
  return odNew<OdDgLinkSetTable>(*this);
}

OdSmartPtr<OdDgElementTemplateTable> OdDgDatabase::getElementTemplateTable(OdDgOpenMode) {
  return odNew<OdDgElementTemplateTable>(*this);
}

OdSmartPtr<OdDgColorBookTable> OdDgDatabase::getColorBookTable(OdDgOpenMode) {
  return odNew<OdDgColorBookTable>(*this);
}

// An element class, yet made like its neighbours and not looked up through getTable, so the call
// adds nothing to the design.
OdSmartPtr<OdDgPrototypeElementTable> OdDgDatabase::getPrototypeElementTable(OdDgOpenMode) {
  return odNew<OdDgPrototypeElementTable>(*this);
}

OdSmartPtr<OdDgNonModelElementCollection> OdDgDatabase::getNonModelElementCollection(OdDgOpenMode) {
  return odNew<OdDgNonModelElementCollection>(this);
}

// Makes the classes of the collections that are created on request known to the run-time class
// system, along with two classes of tag definitions. A new getter of that kind needs its class
// added here. OdDgModelTable and the tables that come through getTable aren't registered in this
// function.
void registerDgCollections() {
  OdRxClass::registerClass<OdDgSharedCellDefinitionTable>("OdDgSharedCellDefinitionTable");
  OdRxClass::registerClass<OdDgTagDefinitionSetTable>("OdDgTagDefinitionSetTable");
  OdRxClass::registerClass<OdDgTagDefinition>("OdDgTagDefinition");
  OdRxClass::registerClass<OdDgTagDefinitionDgnStore>("OdDgTagDefinitionDgnStore");
  OdRxClass::registerClass<OdDgViewGroupTable>("OdDgViewGroupTable");
  OdRxClass::registerClass<OdDgNamedViewTable>("OdDgNamedViewTable");
  OdRxClass::registerClass<OdDgLinkSetTable>("OdDgLinkSetTable");
  OdRxClass::registerClass<OdDgElementTemplateTable>("OdDgElementTemplateTable");
  OdRxClass::registerClass<OdDgColorBookTable>("OdDgColorBookTable");
  // Goes through registerDgElement, unlike the rest, because this collection is registered as an
  // element class.
  registerDgElement<OdDgPrototypeElementTable>("OdDgPrototypeElementTable");
  OdRxClass::registerClass<OdDgNonModelElementCollection>("OdDgNonModelElementCollection");
}
