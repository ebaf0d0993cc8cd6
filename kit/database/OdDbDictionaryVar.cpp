#include "kit/database/OdDbDictionaryVar.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbDictionaryVar)
ODRX_DEFINE(OdDbPlaceHolder)
ODRX_DEFINE(OdDbSortentsTable)
ODRX_DEFINE(OdDbScale)

void OdDbDictionaryVar::fields(OdDbFields& f) {
  f.subclass("DictionaryVariables");
  f.byte(280, schema);
  f.text(1, value);
}

void OdDbSortentsTable::fields(OdDbFields& f) {
  f.subclass("AcDbSortentsTable");
  if (f.dxf()) {
    f.ref(330, block, OdDbFields::kSoftPointer);
    f.listItems(331, OdDbFields::kAnyCount, entries, [&](Entry& e) {
      f.ref(331, e.entity, OdDbFields::kSoftPointer);
      f.ref(5, e.place, OdDbFields::kSoftPointer);
    });
    return;
  }
  int64_t n = int64_t(entries.size());
  f.int32(0, n);
  f.listItems(0, n, entries, [&](Entry& e) { f.dataRef(e.place); });
  f.ref(0, block, OdDbFields::kSoftPointer);
  for (Entry& e : entries) f.ref(0, e.entity, OdDbFields::kSoftPointer);
}

void OdDbScale::fields(OdDbFields& f) {
  f.subclass("AcDbScale");
  int unused = 0;
  f.int16(70, unused);
  f.text(300, name);
  f.real(140, paperUnits);
  f.real(141, drawingUnits);
  f.flag(290, isUnitScale);
}
