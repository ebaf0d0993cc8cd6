// What a view shows and how, as a reference keeps it for each view: in the two words of OdDgView.
#pragma once

#include <cstdint>

class OdDgView;

struct ViewFlagSet {
  uint32_t flags1 = 0x5B278, flags2 = 0, carried = 0;

  void applyTo(OdDgView& view) const;  // the flags below; the view's others stay

#define ODDG_VIEW_FLAG(Name, word, bit, whenSet)                        \
  bool get##Name() const { return bool(word >> (bit)&1) == (whenSet); } \
  void set##Name(bool on) { word = (word & ~(1u << (bit))) | uint32_t(on == (whenSet)) << (bit); }
#include "dgn/source/cells/ViewFlagSet.def"
#undef ODDG_VIEW_FLAG
};
