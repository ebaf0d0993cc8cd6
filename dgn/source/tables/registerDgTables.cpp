/*
 * Registers the table classes, their records and the elements kept beside them, each by one call
 * that gives the class as template argument and its name as text. Element classes go through
 * registerDgElement, or registerDgAbstractElement for the two general bases, while two classes
 * that are not registered as elements go straight to OdRxClass::registerClass. The function
 * returns nothing and keeps no state of its own, so its whole effect lies in those registrations.
 */
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/tables/OdDgACS.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgDgnStoreHeader.h"
#include "dgn/source/tables/OdDgDictionaryTable.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgLevelFilterTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgMatrix.h"
#include "dgn/source/tables/OdDgMultilineStyleTable.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgTagDefinitionXml.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"

// The compiler doesn't compare the text with the template argument, so a class that is renamed or
// copied from another line needs both changed together.
void registerDgTables() {
  // The general record and table come first, ahead of the concrete ones below, and are registered
  // as abstract.
  registerDgAbstractElement<OdDgTableRecord>("OdDgTableRecord");
  registerDgAbstractElement<OdDgTable>("OdDgTable");
  registerDgElement<OdDgLevelTableRecord>("OdDgLevelTableRecord");
  registerDgElement<OdDgLevelTable>("OdDgLevelTable");
  registerDgElement<OdDgFontTableRecord>("OdDgFontTableRecord");
  registerDgElement<OdDgFontTable>("OdDgFontTable");
  // Registered as a plain runtime class, between element classes, because it doesn't take the
  // element route.
  OdRxClass::registerClass<OdDgFontTablePE>("OdDgFontTablePE");
  registerDgElement<OdDgTextStyleTableRecord>("OdDgTextStyleTableRecord");
  registerDgElement<OdDgTextStyleTable>("OdDgTextStyleTable");
  registerDgElement<OdDgLevelMaskIndexTableRecord>("OdDgLevelMaskIndexTableRecord");
  registerDgElement<OdDgLevelMaskIndexTable>("OdDgLevelMaskIndexTable");
  registerDgElement<OdDgMultilineStyleTableRecord>("OdDgMultilineStyleTableRecord");
  registerDgElement<OdDgMultilineStyleTable>("OdDgMultilineStyleTable");
  registerDgElement<OdDgDimStyleTableRecord>("OdDgDimStyleTableRecord");
  registerDgElement<OdDgDimStyleTable>("OdDgDimStyleTable");
  registerDgElement<OdDgLevelFilterTableRecord>("OdDgLevelFilterTableRecord");
  registerDgElement<OdDgLevelFilterTable>("OdDgLevelFilterTable");
  registerDgElement<OdDgDictionaryTableRecord>("OdDgDictionaryTableRecord");
  registerDgElement<OdDgDictionaryTable>("OdDgDictionaryTable");
  registerDgElement<OdDgRegAppTableRecord>("OdDgRegAppTableRecord");
  registerDgElement<OdDgRegAppTable>("OdDgRegAppTable");
  registerDgElement<OdDgDgnStoreHeader>("OdDgDgnStoreHeader");
  // This one is a plain runtime class as well, although its neighbours are elements.
  OdRxClass::registerClass<OdDgTagDefinitionXml>("OdDgTagDefinitionXml");
  registerDgElement<OdDgNamedGroupHeader>("OdDgNamedGroupHeader");
  registerDgElement<OdDgNamedGroupComponent>("OdDgNamedGroupComponent");
  registerDgElement<OdDgColorTable>("OdDgColorTable");
  registerDgElement<OdDgACS>("OdDgACS");
  registerDgElement<OdDgLevelMask>("OdDgLevelMask");
  registerDgElement<OdDgView>("OdDgView");
  registerDgElement<OdDgViewGroup>("OdDgViewGroup");
  registerDgElement<OdDgDesignFileHeader>("OdDgDesignFileHeader");
  registerDgElement<OdDgMatrixHeader>("OdDgMatrixHeader");
  registerDgElement<OdDgMatrixIntegerData>("OdDgMatrixIntegerData");
  registerDgElement<OdDgMatrixDoubleData>("OdDgMatrixDoubleData");
  registerDgElement<OdDgDgnStoreComponent>("OdDgDgnStoreComponent");
}
