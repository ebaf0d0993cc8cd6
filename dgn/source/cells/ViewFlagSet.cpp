/*
 * Reads both flag words of a view, replaces the flags that ViewFlagSet.def lists and writes the
 * words back.
 */
#include "dgn/source/cells/ViewFlagSet.h"

#include "dgn/source/tables/OdDgView.h"

void ViewFlagSet::applyTo(OdDgView& view) const {
  ViewFlagSet result{view.getFlags1(), view.getFlags2()};
#define ODDG_VIEW_FLAG(Name, word, bit, whenSet) result.set##Name(get##Name());
#include "dgn/source/cells/ViewFlagSet.def"
#undef ODDG_VIEW_FLAG
  view.setFlags1(result.flags1);
  view.setFlags2(result.flags2);
}
