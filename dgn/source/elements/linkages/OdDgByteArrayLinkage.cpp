/*
 * Reads and writes three kinds of list, each as a type, a count and the items, with the counts
 * taken from the lists when writing.
 */
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"

ODRX_DEFINE(OdDgByteArrayLinkage)
ODRX_DEFINE(OdDgDoubleArrayLinkage)
ODRX_DEFINE(OdDgBitMaskLinkage)

void OdDgByteArrayLinkage::fields(OdDgFiler& f) {
  f.u16(arrayType_);
  f.u16(carried_);
  uint64_t count = byteArray_.size();
  f.u32(count);
  f.bytes(byteArray_, count);
}

void OdDgDoubleArrayLinkage::fields(OdDgFiler& f) {
  f.u32(arrayType_);
  uint64_t count = values_.size();
  f.u32(count);
  f.list(values_, count, 8, [&f](double& v) { f.real(v); });
  // A payload may stop after the numbers; when writing, the closing word is put out regardless.
  if (!endsBefore(f, 4)) f.u32(end_);
}

void OdDgBitMaskLinkage::fields(OdDgFiler& f) {
  f.u32(maskType_);
  f.u32(bitCount_);
  // The mask is stored in 16-bit words, so 3 bytes count as 2 words and are padded to 4 bytes
  // before they are written.
  uint64_t words = (mask_.size() + 1) / 2;
  f.u32(words);
  if (!f.reading()) mask_.resize(words * 2);
  f.bytes(mask_, words * 2);
}
