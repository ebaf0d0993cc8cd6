// Brings single line styles of a design into a drawing, also outside of imports.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/database/OdDbDatabase.h"

namespace TD_DGN_IMPORT {

class OdDgnImportLineStyle : public OdRxObject {
  ODRX_DECLARE(OdDgnImportLineStyle, OdRxObject)
  // A new line type for a line style. The styles that every design has are called "DGN0", which is
  // the continuous line type, to "DGN7". Null for an unknown name, for a damaged style, and where
  // the drawing has a line type of that name, which stays.
  OdDbObjectId importLineStyle(OdDgDatabase& design, OdDbDatabase& drawing,
                               const OdString& name) const;
};

}  // namespace TD_DGN_IMPORT
