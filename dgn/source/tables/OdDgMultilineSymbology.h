// What multilines and their styles have in common: lines at a distance from the points, each with a
// look of its own, and caps across them.
#pragma once

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/io/OdDgFiler.h"

struct OdDgMultilineSymbology {
  enum Flag : uint32_t {
    kUseStyle = 1u << 16,  // instead of the element's
    kUseWeight = 1u << 17,
    kUseColor = 1u << 18,
    // Of caps; joints have the line alone.
    kCapInnerArcs = 1u << 19,
    kCapOuterArc = 1u << 20,
    kCapLine = 1u << 21,
    kFlagBit22 = 1u << 22,
    kFlagBit23 = 1u << 23,
    kCapColorFromProfiles = 1u << 24,  // each half has that of the line it starts from
    kFlagBit31 = 1u << 31
  };
  uint32_t flags = 0, style = 0, weight = 1, color = 0;
  uint32_t level = UINT32_MAX;  // that, or 0: the element's

  bool has(uint32_t flag) const { return flags & flag; }
  void set(uint32_t flag, bool on = true) { flags = on ? flags | flag : flags & ~flag; }
#define ODDG_MULTILINE_FLAG(Name)                 \
  bool get##Name() const { return has(k##Name); } \
  void set##Name(bool on) { set(k##Name, on); }
  ODDG_MULTILINE_FLAG(UseStyle)
  ODDG_MULTILINE_FLAG(UseWeight)
  ODDG_MULTILINE_FLAG(UseColor)
  ODDG_MULTILINE_FLAG(CapInnerArcs)
  ODDG_MULTILINE_FLAG(CapOuterArc)
  ODDG_MULTILINE_FLAG(CapLine)
  ODDG_MULTILINE_FLAG(FlagBit22)
  ODDG_MULTILINE_FLAG(FlagBit23)
  ODDG_MULTILINE_FLAG(FlagBit31)
#undef ODDG_MULTILINE_FLAG

  void fields(OdDgFiler& f) {
    f.u32(flags), f.u32(style), f.u32(weight), f.u32(color), f.u32(level);
  }
  void references(OdDgReferenceVisitor& v) {
    if (has(kUseStyle)) v.lineStyle(style);
    if (has(kUseColor)) v.color(color);
  }
};

struct OdDgMultilineProfile {
  double offset = 0;  // to the left, seen against the normal
  uint32_t word = 0;  // means nothing to us
  OdDgMultilineSymbology symbology;
  const OdDgMultilineSymbology& getSymbology() const { return symbology; }
  void setSymbology(const OdDgMultilineSymbology& value) { symbology = value; }

  void fields(OdDgFiler& f) {
    f.real(offset);
    f.u32(word);
    symbology.fields(f);
  }
};
