// An embedded object's place on the drawing.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgOleLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgOleLinkage, OdDgAttributeLinkage, 0xB01E)
  uint32_t displayMode = 1;
  uint32_t width = 1, height = 1;  // of the object, in hundredths of a millimetre
  uint32_t frameKind = 3;
  uint32_t flags = 2;
  bool getFlagBit0() const { return flags >> 0 & 1; }
  void setFlagBit0(bool on) { setFlag(0, on); }
  bool getFlagBit1() const { return flags >> 1 & 1; }
  void setFlagBit1(bool on) { setFlag(1, on); }
  bool getFlagBit2() const { return flags >> 2 & 1; }
  void setFlagBit2(bool on) { setFlag(2, on); }
  bool getFlagBit5() const { return flags >> 5 & 1; }
  void setFlagBit5(bool on) { setFlag(5, on); }
  bool getFlagBit6() const { return flags >> 6 & 1; }
  void setFlagBit6(bool on) { setFlag(6, on); }
  bool getFlagBit7() const { return flags >> 7 & 1; }
  void setFlagBit7(bool on) { setFlag(7, on); }
  void fields(OdDgFiler& f) override;  // short ones leave the rest as it is

 private:
  void setFlag(int bit, bool on) { flags = on ? flags | 1u << bit : flags & ~(1u << bit); }
  uint32_t carried_[12] = {2};
};
