// Rows and columns of cells. What they look like is a block, to which a table is a reference.
#pragma once

#include "kit/database/OdDbBlockReference.h"

class OdDbTable : public OdDbBlockReference {
  ODDB_DECLARE(OdDbTable, OdDbBlockReference)
  // A DXF file's table keeps the groups of its cells and goes back with them; everywhere else its
  // block is saved, which looks the same.
  const OdRxClass* saveAs(const OdDbFields& f) const override;
};
