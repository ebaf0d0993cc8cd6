/*
 * Answers questions about materials and display styles by id, name or entry number, and builds the
 * linkage by which an element refers to a material. The lookups go straight to the tables of the
 * design.
 */
#include "dgn/source/db/OdDgMaterialLookup.h"

#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"

bool isMaterial(OdDgElementId id) { return id.open<OdDgMaterialTableRecord>(); }

OdDgElementId findMaterial(OdDgDatabase& database, const OdString& name) {
  return database.getMaterialTable()->getAt(name);
}

OdDgElementId findMaterial(OdDgDatabase& database, uint32_t entryId) {
  return database.getMaterialTable()->getRecordIdByEntryId(entryId);
}

OdDgElementId whiteMaterialOf(OdDgDatabase& database) {
  return database.getWhiteMaterial()->elementId();
}

OdDgAttributeLinkagePtr createMaterialLinkage(OdDgElementId id, const OdDgDatabase* database) {
  const auto material = id.open<OdDgMaterialTableRecord>();
  // The material must open and belong to a material table before its database can be compared; a
  // null database skips that comparison.
  if (!material || !material->ownerId().open<OdDgMaterialTable>())
    throw OdError(eNotThatKindOfClass);
  if (database && material->database() != database) throw OdError(eWrongDatabase);
  // A material in the design's own table is linked by its handle. One from another material table
  // is linked by name, so renaming it there leaves the linkage with the old name.
  if (material->ownerId() == material->database()->getMaterialTable()->elementId()) {
    const auto linkage = OdDgInternalMaterialLinkage::createObject();
    linkage->setMaterialId(id.getHandle());
    return linkage;
  }
  const auto linkage =
      OdDgMaterialLinkage::createObject();  // of a palette: its handle is in no file
  linkage->setMaterialName(material->getName());
  return linkage;
}

bool hasDisplayStyle(OdDgDatabase& database, uint32_t entryId) {
  const auto styles = database.getDisplayStyleTable();
  // A design without the table has no style, whatever the number.
  return styles && !styles->getAt(entryId).isNull();
}
