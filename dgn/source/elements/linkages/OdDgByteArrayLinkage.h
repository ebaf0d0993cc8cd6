// Linkages that hold lists: of bytes, numbers or bits.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// Holds bytes under a 16-bit type. The count in the payload comes from the size of the vector, so
// it needs no care when the bytes are changed.
class OdDgByteArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgByteArrayLinkage, OdDgAttributeLinkage, 0x5751)
  ODDG_PLAIN(uint16_t, ArrayType, arrayType_)
  ODDG_PLAIN(std::vector<uint8_t>, ByteArray, byteArray_)
  void fields(OdDgFiler& f) override;

 private:
  uint16_t arrayType_ = 0;
  std::vector<uint8_t> byteArray_;
  // The word between type and count, written back as it was read.
  uint16_t carried_ = 0;
};

// Holds doubles under a 32-bit type; a closing word follows them in the payload.
class OdDgDoubleArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDoubleArrayLinkage, OdDgAttributeLinkage, 0x56D5)
  ODDG_PLAIN(uint32_t, ArrayType, arrayType_)
  ODDG_LINKAGE_LIST(double, , At, values)
  void fields(OdDgFiler& f) override;

 private:
  uint32_t arrayType_ = 0;
  OdDgValueList<double> values_;
  uint32_t end_ = 0;  // carried
};

// Holds a bit mask as plain bytes.
class OdDgBitMaskLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBitMaskLinkage, OdDgAttributeLinkage, 0x56D3)
  ODDG_PLAIN(uint32_t, MaskType, maskType_)
  ODDG_PLAIN(uint32_t, BitCount, bitCount_)
  ODDG_PLAIN(std::vector<uint8_t>, Mask, mask_)
  void fields(OdDgFiler& f) override;

 private:
  uint32_t maskType_ = 0;
  // Kept apart from the size of mask_: changing either one leaves the other as it is.
  uint32_t bitCount_ = 0;
  std::vector<uint8_t> mask_;
};
