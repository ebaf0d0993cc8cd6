// The tabs, breaks and indents of a text.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// What the white space characters of a text stand for, in their order. Shares id and form with the
// bit masks, as mask type 6.
class OdDgTextWhiteSpaceLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgTextWhiteSpaceLinkage, OdDgAttributeLinkage, 0x56D3)
  enum Code : uint8_t { kTab = 0, kParagraph = 1, kLineBreak = 2 };
  ODDG_LINKAGE_LIST(Code, , At, codes)
  // Each as a backslash and a letter: t, p or n.
  OdString getWhiteSpaceString() const;
  void fields(OdDgFiler& f) override;

 private:
  OdDgValueList<Code> codes_;
};

class OdDgTextIndentationLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgTextIndentationLinkage, OdDgAttributeLinkage, 0x5810)
  ODDG_PLAIN(double, FirstIndent, firstIndent_)
  ODDG_PLAIN(double, SecondIndent, secondIndent_)
  ODDG_LINKAGE_LIST(double, TabStop, TabStop, tabStops)
  void fields(OdDgFiler& f) override;

 private:
  double firstIndent_ = 0, secondIndent_ = 0;
  OdDgValueList<double> tabStops_;
  uint32_t carried1_ = 0, carried2_ = 0;
  double withoutStops_ = 1;
};
