/*
 * Runs the maintenance passes that the flags ask for, in a fixed order: first texts and cells that
 * show nothing, then definitions, styles and levels that nothing uses, and unresolved references
 * last. The passes for empty elements collect ids from whole element trees and erase them
 * afterwards. The others mostly go through purge(), which marks what can be reached from the rest
 * of the design and erases the candidates left over. The order matters, as an erased element no
 * longer keeps its styles in use.
 */
#include "dgn/source/db/OdDgMaintenance.h"

#include <algorithm>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/maintenance/OdDgUses.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"

namespace {

using Ids = std::vector<OdDgElementId>;

void erase(OdDgElementId id) {
  if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) e->erase();
}

enum Lists { kGraphics = 1, kControls = 2 };
// Copies the ids out, so that callers can erase elements without changing a list that is being
// gone through.
Ids elementsOfModels(OdDgDatabase& database, int lists) {
  Ids ids;
  database.getModelTable()->forEach(kOdDgForRead, [&](const OdDgModel& model) {
    if (lists & kGraphics)
      ids.insert(ids.end(), model.graphicElements().begin(), model.graphicElements().end());
    if (lists & kControls)
      ids.insert(ids.end(), model.controlElements().begin(), model.controlElements().end());
  });
  return ids;
}

// A default argument can't tell the compiler what Test is, so the parameter has a default of its
// own: a function pointer, to which a lambda without captures converts.
template <class T, class Test = bool (*)(const T&)>
Ids nonModelElementsOf(
    OdDgDatabase& database, Test test = [](const T&) { return true; }) {
  Ids ids;
  database.forEachNonModelElement<T>(kOdDgForRead, [&](const T& e) {
    if (test(e)) ids.push_back(e.elementId());
  });
  return ids;
}

// --- elements that show nothing

bool hasComponents(const OdDgElement& e) {
  bool any = false;
  if (e.components()) e.components()->forEach(kOdDgForRead, [&](OdDgElement&) { any = true; });
  return any;
}

// All are tested before any is erased: a cell that holds an empty one isn't empty yet.
template <class Test>
void eraseInModelsAndDefinitions(OdDgDatabase& database, int lists, Test isToGo) {
  Ids going;
  // Shared cell definitions are in no model, so they are a second list of roots.
  for (const Ids& roots :
       {elementsOfModels(database, lists), nonModelElementsOf<OdDgSharedCellDefinition>(database)})
    for (OdDgElementId root : roots)
      walkElementTree(root, [&](const OdDgElement& e) {
        if (isToGo(e)) going.push_back(e.elementId());
        return true;
      });
  std::for_each(going.begin(), going.end(), erase);
}

void eraseEmpty(OdDgDatabase& database, int lists, int type) {
  eraseInModelsAndDefinitions(database, lists, [type](const OdDgElement& e) {
    // An element without a component list is not taken for empty; it needs a list that has nothing
    // in it.
    return e.getElementType() == type && e.components() && !hasComponents(e);
  });
}

void eraseTexts(OdDgDatabase& database, bool (*isToGo)(const OdDgText&)) {
  eraseInModelsAndDefinitions(database, kGraphics, [isToGo](const OdDgElement& e) {
    const auto text = OdDgText::cast(&e);
    return text && isToGo(*text);
  });
}

// --- what nothing uses

// These list what there is, or how it is looked at, which is no use of it.
bool onlyLists(const OdDgElement& e) {
  return OdDgViewGroup::cast(&e) || OdDgView::cast(&e) || OdDgLevelMask::cast(&e) ||
         (e.getElementType() == OdDgType::kTable &&
          (e.getElementSubType() == OdDgKind::kLevelFilters ||
           e.getElementSubType() == OdDgKind::kLevelMaskIndexes));
}

// Erases those of the candidates that are used neither by any other part of the design nor by a
// candidate that stays. `widen` may add to what the design uses itself.
void purge(OdDgDatabase& database, const Ids& candidates,
           const std::function<void(OdDgUses&)>& widen = {}) {
  // Starts from everything that is no candidate, then follows the candidates found in use. If the
  // design uses A, A uses B, and C uses B, then A and B stay and C goes: the uses of C are never
  // added, because nothing leads to C.
  if (candidates.empty()) return;
  std::set<uint64_t> handles;
  for (OdDgElementId id : candidates) handles.insert(id.getHandle());
  const auto isCandidate = [&](OdDgElementId id) { return handles.count(id.getHandle()); };
  OdDgUses uses(database);
  const auto addUsesOf = [&](OdDgElementId root) {
    walkElementTree(root, [&](OdDgElement& e) {
      // A root may hold candidates, as a table holds its records. The walk stops at those not yet
      // known to be used; otherwise merely being in a table would make their own uses count.
      if (onlyLists(e) || (isCandidate(e.elementId()) && !uses.contains(e.elementId())))
        return false;
      uses.addUsesOf(e);
      return true;
    });
  };
  for (const Ids& roots :
       {elementsOfModels(database, kGraphics | kControls), database.nonModelElements()})
    for (OdDgElementId root : roots)
      if (!isCandidate(root)) addUsesOf(root);
  if (widen) widen(uses);
  for (size_t i = 0; i < uses.all().size(); ++i)  // it grows
    if (isCandidate(uses.all()[i])) addUsesOf(uses.all()[i]);
  // Erasing waits until all uses are known, since a candidate that stays may be what keeps another
  // one.
  for (OdDgElementId id : candidates)
    if (!uses.contains(id)) erase(id);
}

using RecordTest = bool (*)(const OdDgTableRecord&);
bool hasName(const OdDgTableRecord& record) { return !record.getName().isEmpty(); }

// A missing table gives an empty list, for which purge() returns at once. Without a test every
// component is listed; with one, only table records that pass it.
Ids membersOfTable(OdDgDatabase& database, int kind, RecordTest test = nullptr) {
  Ids ids;
  if (const OdDgElementPtr table = database.openTable(OdDgType::kTable, kind))
    table->components()->forEach(kOdDgForRead, [&](const OdDgElement& e) {
      const auto record = OdDgTableRecord::cast(&e);
      if (!test || (record && test(*record))) ids.push_back(e.elementId());
    });
  return ids;
}

void purgeLineStyles(OdDgDatabase& database) {
  if (membersOfTable(database, OdDgKind::kLineStyles).empty()) return;
  // The active line style is never a candidate, so it stays even if no element has it.
  const RecordTest isInactive = [](const OdDgTableRecord& style) {
    const auto header = style.database()->openDesignFileHeader();
    return style.getEntryId() != header->getLineStyleInfo().entryId;
  };
  purge(database, membersOfTable(database, OdDgKind::kLineStyles, isInactive));
  // The definitions take a second round, after the unused styles are gone, because a style that
  // refers to a definition counts as a use of it. If the table held no styles at all, this point
  // isn't reached and the definitions stay.
  purge(database, membersOfTable(database, OdDgKind::kLineStyleDefs));
}

// A template that is used keeps all below it, and the groups that it is in.
void purgeElementTemplates(OdDgDatabase& database) {
  purge(database, nonModelElementsOf<OdDgElementTemplate>(database), [&](OdDgUses& uses) {
    // The list grows during the loop, so the children of a group that was itself added here are
    // reached too, down to the lowest level.
    for (size_t i = 0; i < uses.all().size(); ++i)
      if (const auto group = uses.all()[i].open<OdDgElementTemplate>(); group && group->isGroup())
        for (auto it = group->createChildIterator(); !it->done(); it->step()) uses.add(it->item());
  });
}

bool isItemTypeLibrary(const OdDgElement& e) {
  return e.getElementType() == OdDgType::kDgnStoreHeader &&
         e.getElementSubType() == OdDgKind::kItemTypeLibrary;
}

// --- references

void eraseReferenceLevelTables(OdDgDatabase& database) {
  const Ids tables = nonModelElementsOf<OdDgLevelTable>(
      database, [](const OdDgLevelTable& table) { return !table.isOneOfItsKind(); });
  std::for_each(tables.begin(), tables.end(), erase);
}

// Drawings of other formats can't be opened here, but one that is there may be wanted elsewhere.
bool isResolved(const OdDgReferenceAttachmentHeader& a) {
  // A reference that is loaded is resolved. Otherwise both of its names are looked for, and only a
  // path found with the ending .dwg or .dxf counts, in upper or lower case. A design file that is
  // found but not loaded is still unresolved.
  if (a.getReferencedDatabase()) return true;
  OdDgDatabase* own = a.database();
  for (const OdString& name : {a.getFileName(), a.getFullFileName()}) {
    const OdString path =
        own->getHostAppServices().findFile(name, own, OdDgHostAppServices::kXRefDrawing);
    for (const char* format : {".dwg", ".dxf"})
      if (path.endsWith(format, Qt::CaseInsensitive)) return true;
  }
  return false;
}

void removeUnresolvedReferences(OdDgDatabase& database) {
  if (!database.getHostAppServices().getReferenceFlag()) return;  // none is even looked for
  Ids going;
  for (OdDgElementId id : elementsOfModels(database, kControls))
    if (const auto a = id.open<OdDgReferenceAttachmentHeader>(); a && !isResolved(*a))
      going.push_back(id);
  // Level masks that name a reference about to go are erased first. The walk doesn't descend into
  // a mask, which may just have been erased.
  for (OdDgElementId group : nonModelElementsOf<OdDgViewGroup>(database))
    walkElementTree(group, [&](const OdDgElement& e) {
      const auto mask = OdDgLevelMask::cast(&e);
      if (mask && std::count(going.begin(), going.end(), mask->getReferenceAttachmentId()))
        erase(e.elementId());
      return !mask;
    });
  for (OdDgElementId id : going) {
    // The level table is found through the id of the reference, so it is looked up while the
    // reference still exists.
    const OdDgLevelTablePtr levels = database.findReferenceLevelTable(id);
    erase(id);
    if (levels) erase(levels->elementId());
  }
}

}  // namespace

// What one pass erases uses nothing any more in those that follow.
void OdDgDatabase::runMaintenancePasses(uint32_t flags) {
  if (flags & kEraseEmptyTexts) {
    eraseTexts(*this, [](const OdDgText& text) { return text.getText().isEmpty(); });
    // Comes after the texts, so that a node whose only text was empty is empty by now and goes in
    // the same run.
    eraseEmpty(*this, kGraphics, OdDgType::kTextNode);
  }
  if (flags & kEraseBlankTexts)
    eraseTexts(*this, [](const OdDgText& text) {
      const OdString& s = text.getText();
      // An empty string would pass the count as well, 0 == 0, but it belongs to the flag above.
      // Only spaces count as blank, and a text of spaces that still shows something stays.
      return !s.isEmpty() && s.count(' ') == s.size() && !text.showsAnything();
    });
  // Takes one level of nesting per run: if a cell holds nothing but an empty cell, the inner one
  // goes now and the outer one in the next run.
  if (flags & kEraseEmptyCells) eraseEmpty(*this, kGraphics | kControls, OdDgType::kCell);
  if (flags & kPurgeSharedCellDefinitions)
    purge(*this, nonModelElementsOf<OdDgSharedCellDefinition>(*this));
  if (flags & kPurgeDimensionStyles)
    purge(*this, membersOfTable(*this, OdDgKind::kDimStyles, hasName));
  if (flags & kPurgeMultilineStyles)
    purge(*this, membersOfTable(*this, OdDgKind::kMultilineStyles, hasName));
  if (flags & kPurgeTextStyles) purge(*this, membersOfTable(*this, OdDgKind::kTextStyles));
  if (flags & kEraseReferenceLevelTables) eraseReferenceLevelTables(*this);
  if (flags & kPurgeLevels)
    purge(*this, membersOfTable(*this, OdDgKind::kLevels, [](const OdDgTableRecord& level) {
      // The default level and the active one are never candidates, so they stay even when unused.
      return level.getEntryId() != kDgDefaultLevel &&
             level.getEntryId() != level.database()->getActiveLevelEntryId();
    }));
  if (flags & kPurgeLineStyles) purgeLineStyles(*this);
  if (flags & kPurgeElementTemplates) purgeElementTemplates(*this);
  if (flags & kPurgeItemTypeLibraries)
    purge(*this, nonModelElementsOf<OdDgElement>(*this, isItemTypeLibrary));
  // Runs last, so what only these references use was still in use during the passes above and
  // stays until another run.
  if (flags & kRemoveUnresolvedReferences) removeUnresolvedReferences(*this);
}
