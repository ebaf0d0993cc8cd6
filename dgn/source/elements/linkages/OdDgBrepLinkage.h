// Stands beside the data of a smart solid.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// Carries two 16-bit words and a double, 12 bytes behind the header.
class OdDgBrepLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBrepLinkage, OdDgAttributeLinkage, 0x522E)
  explicit OdDgBrepLinkage(uint16_t first = 4, uint16_t second = 0, double given = 0)
      : firstWord_(first), secondWord_(second), value_(given) {}
  ODDG_PLAIN(uint16_t, FirstWord, firstWord_)
  ODDG_PLAIN(uint16_t, SecondWord, secondWord_)
  ODDG_PLAIN(double, Value, value_)
  void fields(OdDgFiler& f) override {
    // A payload of fewer than 12 bytes is passed over whole, so all three values stay as the
    // constructor set them.
    if (endsBefore(f, 12)) return;
    f.u16(firstWord_);
    f.u16(secondWord_);
    f.real(value_);
  }

 private:
  uint16_t firstWord_, secondWord_;
  double value_;
};
