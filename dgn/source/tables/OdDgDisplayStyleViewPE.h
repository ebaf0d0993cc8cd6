// The display style of a view, by its id.
#pragma once

#include "dgn/source/tables/OdDgView.h"

class OdDgDisplayStyleViewPE : public OdRxObject {
  ODRX_DECLARE(OdDgDisplayStyleViewPE, OdRxObject)
  virtual OdDgElementId getDisplayStyle(const OdDgView& view) const;
  // Null, like the id of anything else, takes the style away.
  virtual void setDisplayStyle(OdDgView& view, OdDgElementId style) const;
};
