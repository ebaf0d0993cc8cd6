// Tells the point that tags are tied to, for classes that tags know nothing of.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElement.h"

class OdDgTagTargetPE : public OdRxObject {
  ODRX_DECLARE(OdDgTagTargetPE, OdRxObject)
  virtual std::optional<OdGePoint3d> getReferencePoint(const OdDgElement& target) const = 0;
};
