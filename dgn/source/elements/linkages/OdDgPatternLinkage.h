// How the inside of a closed element is patterned: with lines, crossing lines, symbols, or the
// lines of a hatch from a drawing. What has no value isn't given.
#pragma once

#include <optional>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "kit/graphics/OdHatchPatternLine.h"

// The lines of a multiline between which it is patterned.
struct OdDgMultilineRange {
  uint32_t low = 0, high = 0;
};

class OdDgPatternLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgPatternLinkage, OdDgAttributeLinkage, 0x7D28)
  enum PatternType { kLinearPattern, kCrossPattern, kSymbolPattern, kDWGPattern, kProxyPattern };
  virtual PatternType getType() const { return kProxyPattern; }

  std::optional<double> space1, angle1, space2, angle2, scale, auxValue1, auxValue2;
  std::optional<uint32_t> lineStyle, lineWeight, lineColor;
  // Of 3D elements. In 2D ones the four values are the rows of a 2 x 2 matrix.
  std::optional<OdGeQuaternion> rotation;
  std::optional<OdGePoint3d> offset;
  std::optional<uint16_t> auxWord1, auxWord2;
  std::optional<OdDgMultilineRange> multilineLines;
  std::optional<std::vector<OdHatchPatternLine>> hatchLines;
  bool symbols = false, auxFlag1 = false, auxFlag2 = false;

  std::vector<OdHatchPatternLine> scaledHatchLines(double factor) const;
  OdGeMatrix3d getRotation2d() const;  // identity without one
  void setRotation2d(const OdGeMatrix3d& m);

  void fields(OdDgFiler& f) override;
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;
  bool convertTo(bool is3d) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint32_t otherBits_ = 0;
};

class OdDgLinearPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgLinearPatternLinkage, OdDgPatternLinkage)
  OdDgLinearPatternLinkage() { space1 = 1, angle1 = 0; }
  PatternType getType() const override { return kLinearPattern; }
};
class OdDgCrossPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgCrossPatternLinkage, OdDgPatternLinkage)
  OdDgCrossPatternLinkage() { space1 = space2 = 1, angle1 = 0, angle2 = 1.57; }
  PatternType getType() const override { return kCrossPattern; }
};
class OdDgSymbolPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgSymbolPatternLinkage, OdDgPatternLinkage)
  OdDgSymbolPatternLinkage() {
    space1 = space2 = scale = 1, angle1 = 0, angle2 = 1.57, symbols = true;
  }
  PatternType getType() const override { return kSymbolPattern; }
};
class OdDgDWGPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgDWGPatternLinkage, OdDgPatternLinkage)
  OdDgDWGPatternLinkage() { hatchLines.emplace(); }
  PatternType getType() const override { return kDWGPattern; }
};
class OdDgProxyPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgProxyPatternLinkage, OdDgPatternLinkage)
};

OdDgAttributeLinkagePtr createDgnPatternLinkage(OdByteReader payload);
