// Brings single line styles of a design into a drawing, also outside of imports.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/database/OdDbDatabase.h"

namespace TD_DGN_IMPORT {

class OdDgnImportLineStyle : public OdRxObject {
  ODRX_DECLARE(OdDgnImportLineStyle, OdRxObject)
  // The line type that stands for a line style, made where the drawing has none of that name. The
  // styles that every design has are called "DGN0" to "DGN7". Null for an unknown name and a
  // damaged style.
  OdDbObjectId importLineStyle(OdDgDatabase& design, OdDbDatabase& drawing,
                               const OdString& name) const;
};

}  // namespace TD_DGN_IMPORT
