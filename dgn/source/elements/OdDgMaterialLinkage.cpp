/*
 * Reads and writes three kinds of linkage, each through one fields method for both directions, so
 * the order of calls is the layout of the record.
 */
#include "dgn/source/elements/OdDgMaterialLinkage.h"

ODRX_DEFINE(OdDgMaterialLinkage)
ODRX_DEFINE(OdDgBoundaryClipLinkage)
ODRX_DEFINE(OdDgOleLinkage)

void OdDgMaterialLinkage::fields(OdDgFiler& f) {
  // At most 29 bytes leave room for a closing zero in the field of 30: "Steel" is stored with
  // length 5 and 25 zeros.
  QByteArray text = odEncode(name, kCodePage1252).left(29);
  int length = text.size();
  text.append(30 - length, '\0');
  f.u16(length);
  f.bytes(text.data(), 30);
  // The stored length may exceed the text, so the first zero or the end of the field limits it.
  if (f.reading())
    name = odDecode(text.constData(), qMin(length, int(qstrnlen(text, 30))), kCodePage1252);
  if (endsBefore(f, 4)) return;
  f.u16(carried_);
  f.u16(materialValue);
  if (endsBefore(f, 8)) return;
  f.u32(carried1_);
  f.u32(carried2_);
}

void OdDgBoundaryClipLinkage::fields(OdDgFiler& f) {
  f.rotationMatrix3d(rotation);
  f.point3d(origin);
  f.real(distance1_);
  f.real(distance2_);
  f.u32(carried_);
  uint64_t count = points.size();
  f.u32(count);
  f.list(points, count, 16, [&f](OdGePoint2d& p) { f.point2d(p); });
}

void OdDgOleLinkage::fields(OdDgFiler& f) {
  const auto word = [&f](auto& v) {
    if (!endsBefore(f, 4)) f.u32(v);
  };
  word(carried_[0]);
  word(carried_[1]);
  word(drawAspect);
  word(width);
  word(height);
  word(firstProperty);
  word(flags);
  // The last ten words are taken together or not at all.
  if (endsBefore(f, 40)) return;
  for (int i = 2; i < 12; ++i) word(carried_[i]);
}
