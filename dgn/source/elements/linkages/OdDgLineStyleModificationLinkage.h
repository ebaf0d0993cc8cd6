// What one element changes about its line style, or one line of a multiline style about its own.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

class OdDgLineStyleModificationLinkage : public OdDgAttributeLinkage, OdGiDgLineStyleOptions {
  ODDG_LINKAGE(OdDgLineStyleModificationLinkage, OdDgAttributeLinkage, 0x79F9)
  // What isn't there doesn't count.
  bool hasScale() const { return has(kScale); }
  void setHasScale(bool on) { set(kScale, on); }
  bool hasDashScale() const { return has(kDashScale); }
  void setHasDashScale(bool on) { set(kDashScale, on); }
  bool hasGapScale() const { return has(kGapScale); }
  void setHasGapScale(bool on) { set(kGapScale, on); }
  bool hasMultilineTarget() const { return has(kMultilineTarget); }
  void setHasMultilineTarget(bool on) { set(kMultilineTarget, on); }

  // A scale other than 1 and a width other than 0 switch their option on; none is switched off. A
  // scale of 0 isn't taken.
  double getScale() const { return scale_; }
  void setScale(double v) { setFactor(kScale, scale_, v); }
  double getDashScale() const { return dashScale_; }
  void setDashScale(double v) { setFactor(kDashScale, dashScale_, v); }
  double getGapScale() const { return gapScale_; }
  void setGapScale(double v) { setFactor(kGapScale, gapScale_, v); }
  double getStartWidth() const { return startWidth_; }
  void setStartWidth(double width);
  double getEndWidth() const { return endWidth_; }
  void setEndWidth(double width);
  ODDG_PLAIN_BIT(AbsoluteWidths, options_, kAbsoluteWidths)
  ODDG_PLAIN(double, Shift, shift_)
  ODDG_PLAIN(double, Fraction, fraction_)
  ODDG_PLAIN(uint32_t, MultilineTarget, multilineTarget_)  // 0: the lines below; 1 to 3: a cap
  ODDG_PLAIN(std::vector<uint32_t>, MultilineLines, multilineLines_)  // 0 to 31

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
  bool has(Option o) const { return options_ & o; }
  void set(Option o, bool on = true) { options_ = on ? options_ | o : options_ & ~o; }
  void setFactor(Option o, double& member, double v);

  uint32_t options_ = 0;
  double scale_ = 1, dashScale_ = 1, gapScale_ = 1;
  double startWidth_ = 0, endWidth_ = 0;
  double shift_ = 0, fraction_ = 0;
  uint32_t multilineTarget_ = 0;
  std::vector<uint32_t> multilineLines_;
};
