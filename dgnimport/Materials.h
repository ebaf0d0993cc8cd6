// Materials of designs in drawings.
#pragma once

#include "dgn/source/materials/OdDgMaterialTable.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMaterial.h"

namespace TD_DGN_IMPORT {

// Fills a new material, and gives it a name that the dictionary doesn't have yet.
void copyDgnMaterial(const OdDgMaterialTableRecord& from, OdDbMaterial& to,
                     const OdDbDictionary& dictionary);

// What a material of the design has become. One that isn't in its table, as it comes out of a
// palette, arrives with the first element that asks for it. Null for none.
OdDbObjectId getOrImportMaterial(OdDgElementId material, OdDbDatabase& drawing);

}  // namespace TD_DGN_IMPORT
