// What one element changes about its line style, or one line of a multiline style about its own.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

class OdDgLineStyleModificationLinkage : public OdDgAttributeLinkage,
                                         public OdGiDgLineStyleOptions {
  ODDG_LINKAGE(OdDgLineStyleModificationLinkage, OdDgAttributeLinkage, 0x79F9)
  uint32_t options = 0;
  double scale = 1, dashScale = 1, gapScale = 1;
  double startWidth = 0, endWidth = 0;
  double shift = 0, fraction = 0;
  uint32_t multilineTarget = 0;          // 0: the lines below; 1 to 3: a cap
  std::vector<uint32_t> multilineLines;  // 0 to 31

  bool has(Option o) const { return options & o; }
  void set(Option o, bool on = true) { options = on ? options | o : options & ~o; }
  bool hasScale() const { return has(kScale); }
  void setHasScale(bool on) { set(kScale, on); }
  bool hasDashScale() const { return has(kDashScale); }
  void setHasDashScale(bool on) { set(kDashScale, on); }
  bool hasGapScale() const { return has(kGapScale); }
  void setHasGapScale(bool on) { set(kGapScale, on); }
  bool hasMultilineTarget() const { return has(kMultilineTarget); }
  void setHasMultilineTarget(bool on) { set(kMultilineTarget, on); }
  bool getAbsoluteWidths() const { return has(kAbsoluteWidths); }
  void setAbsoluteWidths(bool on) { set(kAbsoluteWidths, on); }

  double getScale() const { return scale; }
  double getDashScale() const { return dashScale; }
  double getGapScale() const { return gapScale; }
  double getStartWidth() const { return startWidth; }
  double getEndWidth() const { return endWidth; }
  double getShift() const { return shift; }
  void setShift(double value) { shift = value; }
  double getFraction() const { return fraction; }
  void setFraction(double value) { fraction = value; }
  uint32_t getMultilineTarget() const { return multilineTarget; }
  void setMultilineTarget(uint32_t value) { multilineTarget = value; }
  const std::vector<uint32_t>& getMultilineLines() const { return multilineLines; }
  void setMultilineLines(const std::vector<uint32_t>& lines) { multilineLines = lines; }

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
