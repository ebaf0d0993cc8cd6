// The extension of graphics elements that tells what their records say about their size.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgGraphicsElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgGraphicsElementPE, OdRxObject)
  // See OdDgElement::getElementRange; eInvalidExtents for no element as well.
  virtual OdResult getRange(const OdDgElement* element, OdGeExtents3d& range) const;
};
