// The tabs, breaks and indents of a text.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// What the white space characters of a text stand for, in their order. Shares id and form with the
// bit masks, as mask type 6.
class OdDgTextWhiteSpaceLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgTextWhiteSpaceLinkage, OdDgAttributeLinkage, 0x56D3)
  enum Code : uint8_t { kTab = 0, kParagraph = 1, kLineBreak = 2 };
  OdDgValueList<Code> codes;
  // Each as a backslash and a letter: t, p or n.
  OdString getWhiteSpaceString() const;
  void fields(OdDgFiler& f) override;
};

class OdDgTextIndentationLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgTextIndentationLinkage, OdDgAttributeLinkage, 0x5810)
  double firstIndent = 0, secondIndent = 0;
  OdDgValueList<double> tabStops;
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried1_ = 0, carried2_ = 0;
  double withoutStops_ = 1;
};
