// An embedded object's place on the drawing.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgOleLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgOleLinkage, OdDgAttributeLinkage, 0xB01E)
  ODDG_PLAIN(uint32_t, DrawAspect, drawAspect_)
  // Of the object, in hundredths of a millimetre.
  ODDG_PLAIN(uint32_t, Width, width_)
  ODDG_PLAIN(uint32_t, Height, height_)
  ODDG_PLAIN(uint32_t, FirstProperty, firstProperty_)  // the kind of frame
  ODDG_PLAIN(uint32_t, Flags, flags_)                  // all of the following, and others
  ODDG_PLAIN_BIT(FlagBit0, flags_, 1u << 0)
  ODDG_PLAIN_BIT(FlagBit1, flags_, 1u << 1)
  ODDG_PLAIN_BIT(FlagBit2, flags_, 1u << 2)
  ODDG_PLAIN_BIT(FlagBit5, flags_, 1u << 5)
  ODDG_PLAIN_BIT(FlagBit6, flags_, 1u << 6)
  ODDG_PLAIN_BIT(FlagBit7, flags_, 1u << 7)
  void fields(OdDgFiler& f) override;  // short ones leave the rest as it is

 private:
  uint32_t drawAspect_ = 1, width_ = 1, height_ = 1, firstProperty_ = 3, flags_ = 2;
  uint32_t carried_[12] = {2};
};
