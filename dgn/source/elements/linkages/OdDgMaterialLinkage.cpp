/*
 * Stores a material name as a 16-bit length and a zero-padded field of 30 bytes, then two optional
 * groups of numbers that a shorter record leaves unchanged.
 */
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"

ODRX_DEFINE(OdDgMaterialLinkage)

void OdDgMaterialLinkage::fields(OdDgFiler& f) {
  QByteArray text = odEncode(name_, kCodePage1252).left(29);
  int length = text.size();
  text.append(30 - length, '\0');
  f.u16(length);
  f.bytes(text.data(), 30);
  if (f.reading())
    name_ = odDecode(text.constData(), qMin(length, int(qstrnlen(text, 30))), kCodePage1252);
  if (endsBefore(f, 4)) return;
  f.u16(carried_);
  f.u16(materialValue_);
  if (endsBefore(f, 8)) return;
  f.u32(carried1_);
  f.u32(carried2_);
}
