/*
 * Keeps an element's changes to its line style as option bits with values beside them. The setters
 * switch options on along with the values, and fields writes the option word first because it
 * decides which values follow. After those may come a cap or a set of lines of a multiline.
 */
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"

ODRX_DEFINE(OdDgLineStyleModificationLinkage)

void OdDgLineStyleModificationLinkage::setFactor(Option o, double& member, double v) {
  if (std::fabs(v) > kGeTol) member = v;
  if (std::fabs(v - 1) > kGeTol) set(o);
}

void OdDgLineStyleModificationLinkage::setStartWidth(double width) {
  startWidth_ = width;
  // A start width of 0 still counts when there is an end width, since two widths need both
  // options.
  if (std::fabs(width) > kGeTol || std::fabs(endWidth_) > kGeTol) set(kStartWidth);
}

void OdDgLineStyleModificationLinkage::setEndWidth(double width) {
  endWidth_ = width;
  if (std::fabs(width) > kGeTol) setWidthMode(2);
}

void OdDgLineStyleModificationLinkage::setWidthMode(int mode) {
  set(kStartWidth, mode == 1 || mode == 2);
  set(kEndWidth, mode == 2);
}

void OdDgLineStyleModificationLinkage::setCornerMode(int mode) {
  set(kCorner1, mode == 1);
  set(kCorner2, mode == 2);
}

void OdDgLineStyleModificationLinkage::setShiftMode(int mode) {
  set(kShift, mode == 1);
  set(kFraction, mode == 2);
  set(kCentered, mode == 3);
}

void OdDgLineStyleModificationLinkage::fields(OdDgFiler& f) {
  f.u32(options_);
  double* values[] = {&scale_,    &dashScale_, &gapScale_, &startWidth_,
                      &endWidth_, &shift_,     &fraction_};
  // The place in the array is the number of the option's bit, so the order of values must not
  // change.
  for (int i = 0; i < kOptionsWithValues; ++i)
    if (options_ >> i & 1) f.real(*values[i]);
  constexpr uint32_t kBitsFollow = 0x800;
  if (!(options_ & (f.reading() ? kBitsFollow : kMultilineTarget))) return;

  // Older files have the first word alone; both are always written.
  const bool kindFollows = !f.reading() || (options_ & kMultilineTarget) == kMultilineTarget;
  uint32_t bits = 0, kind = multilineTarget_ ? 2 : 1;
  if (multilineTarget_)
    bits = multilineTarget_ == 1 ? 1 : multilineTarget_ == 2 ? 2 : 4;
  else
    for (uint32_t line : multilineLines_)
      if (line < 32) bits |= 1u << line;
  f.u32(bits);
  if (kindFollows) f.u32(kind);
  if (!f.reading()) return;
  multilineTarget_ = 0;
  multilineLines_.clear();
  if (kindFollows && kind != 1) {
    multilineTarget_ = bits & 1 ? 1 : bits & 2 ? 2 : 3;
  } else if (!kindFollows) {
    // Without a kind the bits are taken as a cap, and no bits as none.
    multilineTarget_ = bits & 1 ? 1 : bits ? 2 : 0;
  } else {
    for (uint32_t line = 0; line < 32; ++line)
      if (bits >> line & 1) multilineLines_.push_back(line);
  }
}

bool OdDgLineStyleModificationLinkage::transformBy(const OdGeMatrix3d& m, const OdGeVector3d*) {
  // Takes the larger stretch of the x and y axes; a scale whose option is off stays as it is.
  const double s = std::max(m.axis(0).length(), m.axis(1).length());
  if (std::fabs(s - 1) <= kGeTol || !has(kScale)) return false;
  scale_ *= s;
  return true;
}
