// A material that is plain white. No design file keeps it.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

class OdDgWhiteMaterial : public OdDgElement {
  ODDG_ELEMENT(OdDgWhiteMaterial, OdDgElement, OdDgType::kCell, OdDgKind::kWhiteMaterial)
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
};
