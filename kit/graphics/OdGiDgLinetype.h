// Line styles of designs, as drawings use them: patterns of strokes that have widths and carry
// symbols, several of them side by side. A line style fills these traits when its attributes are
// asked for.
#pragma once

#include "kit/graphics/OdGiTraits.h"

struct OdGiDgLinetypeStroke {
  enum Flag : uint32_t {
    kDash = 0x1,   // else a gap
    kChord = 0x2,  // as long as the straight line between its ends
    kStretchable = 0x4,
    kMayGrow = 0x20,  // from its start to its end
    kMayShrink = 0x40,
    kBaseDash = 0x80  // a dash that another component draws
  };
  uint32_t flags = 0;
  double length = 0;
  double startWidth = 0, endWidth = 0;
  int widthMode = 0;  // 1 on the left of the line, 2 on the right, 3 on both sides
  int capMode = 0;    // 1 open, 2 extended, 3 to 5 and 30 round; others flat

  enum SymbolFlag : uint32_t {
    kAtOrigin = 0x1,  // of the whole line
    kAtEnd = 0x2,
    kAtVertices = 0x4,
    kUpright = 0x8,
    kNotTurned = 0x10,
    kNotStretched = 0x20,
    kNotClipped = 0x40,
    kOwnColor = 0x200,
    kOwnWeight = 0x400
  };
  struct Symbol {
    OdGiId id = nullptr;
    int strokeMode = 0;  // 1 at the start of the stroke, 2 at its end, 3 in the middle
    uint32_t flags = 0;
    OdGeVector2d offset;  // along the line and across it
    double angle = 0, scale = 1;
  } symbol;
};

struct OdGiDgLinetypeComponent {
  enum Flag : uint32_t {
    kPhaseIsFraction = 0x1,
    kLimitIterations = 0x2,
    kRestartAtVertices = 0x4,
    kCentered = 0x8,
    kIgnoreModifiers = 0x10
  };
  uint32_t flags = 0;
  double phase = 0;
  int maxIterations = 1;
  double offset = 0;  // across the line
  std::vector<OdGiDgLinetypeStroke> strokes;
};

class OdGiDgLinetypeTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiDgLinetypeTraits, OdGiSubEntityTraits)
  using OdGiSubEntityTraits::OdGiSubEntityTraits;
  std::vector<OdGiDgLinetypeComponent> components;  // none: a continuous line
};
