// Ordinary line types: dashes and gaps, with a shape or a text here and there. A line type fills
// these traits when its attributes are asked for, and answers with the flags.
#pragma once

#include "kit/graphics/OdGiTraits.h"

enum OdGiLinetypeFlag : uint32_t {
  kOdGiLinetypeByBlock = 0x8000,
  kOdGiLinetypeByLayer = 0x10000,
  kOdGiLinetypeContinuous = 0x20000,
  kOdGiLinetypeFilledTraits = 0x80000,
  kOdGiDgnLineStyle = 0x100000,  // it takes OdGiDgLinetypeTraits to tell it all
  kOdGiLinetypeTooShort = 0x200000,
  // Any of these: lines are drawn as they are.
  kOdGiNoLinetyping = 0x238000
};

struct OdGiLinetypeDash {
  enum Flag : uint16_t { kRotationIsAbsolute = 0x1, kText = 0x2, kShape = 0x4 };
  double length = 0;  // below 0 a gap, 0 a dot
  uint16_t flags = 0;
  // What stands at its end:
  uint16_t shapeNumber = 0;
  OdString text;
  OdGiId style = nullptr;  // a text style, with the font of either
  double shapeScale = 0, shapeRotation = 0;
  OdGeVector2d shapeOffset;
};

class OdGiLinetypeTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiLinetypeTraits, OdGiSubEntityTraits)
  using OdGiSubEntityTraits::OdGiSubEntityTraits;
  std::vector<OdGiLinetypeDash> dashes;
  double patternLength = 0;
};
