#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"

ODRX_DEFINE(OdDgByteArrayLinkage)
ODRX_DEFINE(OdDgDoubleArrayLinkage)
ODRX_DEFINE(OdDgBitMaskLinkage)

void OdDgByteArrayLinkage::fields(OdDgFiler& f) {
  f.u16(arrayType);
  f.u16(carried_);
  uint64_t count = byteArray.size();
  f.u32(count);
  f.bytes(byteArray, count);
}

void OdDgDoubleArrayLinkage::fields(OdDgFiler& f) {
  f.u32(arrayType);
  uint64_t count = values.size();
  f.u32(count);
  f.list(values, count, 8, [&f](double& v) { f.real(v); });
  uint32_t end = 0;
  if (!f.reading()) f.u32(end);
}

void OdDgBitMaskLinkage::fields(OdDgFiler& f) {
  f.u32(maskType);
  f.u32(bitCount);
  uint64_t words = (mask.size() + 1) / 2;
  f.u32(words);
  if (!f.reading()) mask.resize(words * 2);
  f.bytes(mask, words * 2);
}
