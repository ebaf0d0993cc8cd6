// Linkages that hold lists: of bytes, numbers or bits.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgByteArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgByteArrayLinkage, OdDgAttributeLinkage, 0x5751)
  uint16_t arrayType = 0;
  std::vector<uint8_t> byteArray;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t carried_ = 0;
};

class OdDgDoubleArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDoubleArrayLinkage, OdDgAttributeLinkage, 0x56D5)
  uint32_t arrayType = 0;
  OdDgValueList<double> values;
  void fields(OdDgFiler& f) override;
};

class OdDgBitMaskLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBitMaskLinkage, OdDgAttributeLinkage, 0x56D3)
  uint32_t maskType = 0;
  uint32_t bitCount = 0;
  std::vector<uint8_t> mask;
  void fields(OdDgFiler& f) override;
};
