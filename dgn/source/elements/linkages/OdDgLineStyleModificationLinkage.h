// What one element changes about its line style, or one line of a multiline style about its own.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgLineStyleModificationLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgLineStyleModificationLinkage, OdDgAttributeLinkage, 0x79F9)
  enum Option : uint32_t {
    kScale = 0x1,
    kDashScale = 0x2,
    kGapScale = 0x4,
    kStartWidth = 0x8,
    kEndWidth = 0x10,
    kShift = 0x20,
    kFraction = 0x40,
    kCentered = 0x80,
    kMultilineTarget = 0x1800,
    kAbsoluteWidths = 0x2000,  // not multiplied by the scale
    kCorner1 = 0x40000000,
    kCorner2 = 0x80000000
  };
  uint32_t options = 0;
  double scale = 1, dashScale = 1, gapScale = 1;
  double startWidth = 0, endWidth = 0;
  double shift = 0, fraction = 0;
  uint32_t multilineTarget = 0;          // 0: the lines below; 1 to 3: a cap
  std::vector<uint32_t> multilineLines;  // 0 to 31

  bool has(Option o) const { return options & o; }
  void set(Option o, bool on = true) { options = on ? options | o : options & ~o; }

  // A scale other than 1 and a width other than 0 switch their option on; none is switched off. A
  // scale of 0 isn't taken.
  void setScale(double v) { setFactor(kScale, scale, v); }
  void setDashScale(double v) { setFactor(kDashScale, dashScale, v); }
  void setGapScale(double v) { setFactor(kGapScale, gapScale, v); }
  void setStartWidth(double width);
  void setEndWidth(double width);

  int getWidthMode() const {  // how many widths
    return has(kStartWidth) ? has(kEndWidth) ? 2 : 1 : 0;
  }
  void setWidthMode(int mode);
  int getShiftMode() const { return has(kShift) ? 1 : has(kFraction) ? 2 : has(kCentered) ? 3 : 0; }
  void setShiftMode(int mode);
  int getCornerMode() const { return has(kCorner1) ? 1 : has(kCorner2) ? 2 : 0; }
  void setCornerMode(int mode);

  void fields(OdDgFiler& f) override;
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;

 private:
  void setFactor(Option o, double& member, double v);
};
