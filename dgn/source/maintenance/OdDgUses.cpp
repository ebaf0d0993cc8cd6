/*
 * Gathers the ids of what elements use, without repeats and in the order met. The element reports
 * its own references through the visitor overrides; addUsesOf then adds the uses that such reports
 * leave out, found through dependency links, item types and cell names. All of these paths end in
 * add, which drops null ids and repeats. Nothing empties the sets, so one object can collect for
 * many elements in turn.
 */
#include "dgn/source/maintenance/OdDgUses.h"

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgItemTypeInstance.h"
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgDimStyleViews.h"

void OdDgUses::addUsesOf(OdDgElement& e) {
  // A group of templates reports all that it holds, so that they are copied with it.
  const auto t = OdDgElementTemplate::cast(&e);
  if (!t || !t->isGroup()) e.copySymbologyTo(*this);
  e.collectLinkageReferences(*this);
  e.collectXAttributeReferences(*this);
  addCellsDependedOnBy(e);
  addItemTypeLibrariesOf(e);
  // A style knows the cells of its terminators by name only.
  const auto dimStyle = OdDgDimStyleTableRecord::cast(&e);
  constexpr int kNamedSymbols = 6, kFirstCellKind = 2;
  for (int slot = 0; dimStyle && slot < kNamedSymbols; ++slot)
    if (const CDGDimSymbol symbol = dimStyle->getSymbolView(slot);
        symbol.getKind() >= kFirstCellKind)
      add(database_.getSharedCellDefinitionTable()->getAt(symbol.getName()));
}

// A link that isn't copied with its element reports nothing, and uses its cell all the same.
void OdDgUses::addCellsDependedOnBy(const OdDgElement& e) {
  for (const OdDgAttributeLinkagePtr& l : e.getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDependencyLinkage::cast(l);
    if (!link || link->getRootKind() > link->kAssocPointI) continue;
    // A link can name elements of other types, so a root counts only if it opens as a shared cell
    // definition.
    for (uint64_t handle : link->getElementIds())
      if (const OdDgElementId root = database_.getElementId(handle);
          root.open<OdDgSharedCellDefinition>())
        add(root);
  }
}

void OdDgUses::addItemTypeLibrariesOf(const OdDgElement& e) {
  const auto items = OdDgItemTypesGraphicsElementPE::cast(&e);
  for (uint32_t i = 0; items && i < items->getItemTypeInstanceCount(e); ++i) {
    // The try is within the loop, so that an item that throws costs only itself and those after it
    // are still read.
    try {
      const OdDgItemTypeInstance item = items->getItemTypeInstance(e, i);
      // The id is tried first and the name only if the id opens no library. A name is noted before
      // it's searched for, so one that finds nothing isn't searched for again.
      const OdDgElementId library = database_.getElementId(item.getLibraryId());
      if (library.open<OdDgItemTypeLibrary>())
        add(library);
      else if (libraryNames_.insert(item.getLibraryName()).second)
        if (const auto named = OdDgItemTypeLibrary::find(database_, item.getLibraryName()))
          add(named->elementId());
    } catch (const OdError&) {  // a damaged item names no library
    }
  }
}

void OdDgUses::add(OdDgElementId used) {
  if (!used.isNull() && handles_.insert(used.getHandle()).second) inOrder_.push_back(used);
}

void OdDgUses::element(uint64_t& handle) { add(database_.getElementId(handle)); }

// Entry ids are told apart by table kind, as two tables can both have an entry 5.
void OdDgUses::record(int tableKind, uint32_t& entryId) {
  if (records_.emplace(tableKind, entryId).second)
    add(findRecordByEntryId(database_, tableKind, entryId));
}
