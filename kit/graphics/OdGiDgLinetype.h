// Line styles of designs, as drawings use them: patterns of strokes that have widths and carry
// symbols, several of them side by side. A line style fills these traits when its attributes are
// asked for.
#pragma once

#include "kit/graphics/OdGiLinetype.h"

struct OdGiDgLinetypeStroke {
  enum Flag : uint32_t {
    kDash = 0x1,   // else a gap
    kChord = 0x2,  // as long as the straight line between its ends
    kStretchable = 0x4,
    kModeBit3 = 0x8,  // these two are only carried
    kModeBit4 = 0x10,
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
    kPlacementBit10 = 0x80,  // these two are only carried
    kPlacementBit11 = 0x100,
    kOwnColor = 0x200,
    kOwnWeight = 0x400
  };
  struct Symbol {
    enum StrokeMode { kOnNoStroke, kAtStrokeStart, kAtStrokeEnd, kAtStrokeMiddle };
    OdGiId id = nullptr;
    int strokeMode = kOnNoStroke;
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
    kIgnoreModifiers = 0x10,
    kSizedByField = 0x20  // with the former: its lengths are pixels, where there is a viewport
  };
  uint32_t flags = 0;
  double phase = 0;
  int maxIterations = 1;
  double offset = 0;  // across the line
  std::vector<OdGiDgLinetypeStroke> strokes;

  // Three strokes without length behind the others carry the symbols of the line's origin, its
  // corners and its end.
  void addLinePlaces() { strokes.resize(strokes.size() + 3); }
  // Where a symbol with these flags goes, once there are those three. Null for a stroke that isn't
  // there.
  OdGiDgLinetypeStroke* strokeOfSymbol(uint32_t symbolFlags, size_t strokeNumber) {
    if (symbolFlags & OdGiDgLinetypeStroke::kAtOrigin) return &strokes.end()[-3];
    if (symbolFlags & OdGiDgLinetypeStroke::kAtVertices) return &strokes.end()[-2];
    if (symbolFlags & OdGiDgLinetypeStroke::kAtEnd) return &strokes.end()[-1];
    return strokeNumber < strokes.size() ? &strokes[strokeNumber] : nullptr;
  }
};

// What an ordinary line type can show of them: lengths, and gaps below 0.
std::vector<double> odGiPlainDashes(const std::vector<OdGiDgLinetypeComponent>& components);

class OdGiDgLinetypeTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiDgLinetypeTraits, OdGiSubEntityTraits)
  using OdGiSubEntityTraits::OdGiSubEntityTraits;

  // None: a continuous line.
  const std::vector<OdGiDgLinetypeComponent>& getComponents() const { return components_; }
  void setComponents(const std::vector<OdGiDgLinetypeComponent>& all) { components_ = all; }
  // A pattern that tells its length is left out where it is too fine to be seen.
  double getPatternLength() const { return patternLength_; }
  void setPatternLength(double length) { patternLength_ = length; }
  // The scale of the line that is being drawn, unless the style wants another.
  double getScale() const { return scale_; }
  void setScale(double scale) { scale_ = scale; }

 private:
  std::vector<OdGiDgLinetypeComponent> components_;
  double patternLength_ = 0, scale_ = 1;
};
