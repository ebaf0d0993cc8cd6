#include "dgn/source/materials/OdDgMaterialTable.h"

ODRX_DEFINE(OdDgMaterialTableRecord)
ODRX_DEFINE(OdDgMaterialTable)

void OdDgMaterialTable::add(OdDgTableRecord* record) {
  if (const auto former = record ? getAt(record->getName()).openElement(kOdDgForWrite) : nullptr)
    if (former != record) former->erase();
  OdDgTable::add(record);
}
