// What elements ask about the materials and display styles that they name.
#pragma once

#include "dgn/source/elements/OdDgElementId.h"

class OdDgAttributeLinkage;

bool isMaterial(OdDgElementId id);
// Null when the design has none.
OdDgElementId findMaterial(OdDgDatabase& database, const OdString& name);
OdDgElementId findMaterial(OdDgDatabase& database, uint32_t entryId);
OdDgElementId whiteMaterialOf(OdDgDatabase& database);
// By which an element of a design, which may be null, names a material. Raises
// eNotThatKindOfClass and eWrongDatabase.
OdSmartPtr<OdDgAttributeLinkage> createMaterialLinkage(OdDgElementId material,
                                                       const OdDgDatabase* database);

bool hasDisplayStyle(OdDgDatabase& database, uint32_t entryId);
