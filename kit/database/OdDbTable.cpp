#include "kit/database/OdDbTable.h"

#include "kit/database/OdDbDatabase.h"

ODRX_DEFINE(OdDbTable)

const OdRxClass* OdDbTable::saveAs(const OdDbFields& f) const {
  const bool isWhole =
      f.dxf() && !unknownGroups().empty() && f.since(f.database()->originalVersion());
  return isWhole ? rxClass() : OdDbBlockReference::rxClass();
}
