// Stands for a record whose class isn't known, and gives it back unchanged.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

class OdDgProxyElement : public OdDgElement {
  ODRX_DECLARE(OdDgProxyElement, OdDgElement)
  int getElementSubType() const override { return header_.levelEntryId & 0xFF; }
  int getSpecialSubType() const override;
  OdDgElementPtr convertTo(bool) const override { return this; }
  std::vector<uint8_t> data;  // what stands between header and linkages

 protected:
  void fields(OdDgFiler& f) override { f.rest(data); }
};

// Whose components follow it.
class OdDgComplexProxyElement : public OdDgProxyElement {
  ODRX_DECLARE(OdDgComplexProxyElement, OdDgProxyElement)
  OdDgComplexProxyElement() { makeComplex(); }
};
