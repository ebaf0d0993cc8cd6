// Linkages that hold lists: bytes, numbers, bits, and what texts and level filters keep in such
// lists.
#pragma once

#include "dgn/source/elements/OdDgAttributeLinkage.h"

class OdDgByteArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgByteArrayLinkage, OdDgAttributeLinkage, 0x5751)
  uint16_t arrayType = 0;
  std::vector<uint8_t> byteArray;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t carried_ = 0;
};

class OdDgDoubleArrayLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDoubleArrayLinkage, OdDgAttributeLinkage, 0x56D5)
  uint32_t arrayType = 0;
  OdDgValueList<double> values;
  void fields(OdDgFiler& f) override;
};

class OdDgBitMaskLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgBitMaskLinkage, OdDgAttributeLinkage, 0x56D3)
  uint32_t maskType = 0;
  uint32_t bitCount = 0;
  std::vector<uint8_t> mask;
  void fields(OdDgFiler& f) override;
};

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

// One criterion of a level filter table.
class OdDgFilterMemberLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgFilterMemberLinkage, OdDgAttributeLinkage, 0x56DD)
  uint32_t memberId = 0;
  int memberType = 0;
  OdString memberName, secondString;
  void fields(OdDgFiler& f) override;
};
