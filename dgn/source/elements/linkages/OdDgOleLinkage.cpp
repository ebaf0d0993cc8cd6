/*
 * Passes seven words singly and then ten carried ones together; a short record leaves the later
 * members as they were.
 */
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"

ODRX_DEFINE(OdDgOleLinkage)

void OdDgOleLinkage::fields(OdDgFiler& f) {
  const auto word = [&f](auto& v) {
    if (!endsBefore(f, 4)) f.u32(v);
  };
  word(carried_[0]);
  word(carried_[1]);
  word(drawAspect_);
  word(width_);
  word(height_);
  word(firstProperty_);
  word(flags_);
  if (endsBefore(f, 40)) return;
  for (int i = 2; i < 12; ++i) word(carried_[i]);
}
