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

template <class T>
struct OdDgPatternValue {
  T value = {};
  bool isGiven = false;
};
// The getter raises eNotApplicable without a value.
#define ODDG_PATTERN_VALUE(Type, Name, member)          \
  Type get##Name() const {                              \
    if (!member.isGiven) throw OdError(eNotApplicable); \
    return member.value;                                \
  }                                                     \
  void set##Name(const Type& value) { member = {value, true}; }
// One that is switched off is there again when it is switched on.
#define ODDG_PATTERN_OPTION(Type, Name, member)                         \
  ODDG_PATTERN_VALUE(Type, Name, member)                                \
  std::optional<Type> find##Name() const {                              \
    return member.isGiven ? std::optional(member.value) : std::nullopt; \
  }                                                                     \
  bool has##Name() const { return member.isGiven; }                     \
  void setHas##Name(bool on) { member.isGiven = on; }

class OdDgPatternLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgPatternLinkage, OdDgAttributeLinkage, 0x7D28)
  enum PatternType { kLinearPattern, kCrossPattern, kSymbolPattern, kDWGPattern, kProxyPattern };
  virtual PatternType getType() const { return kProxyPattern; }

  // Each kind has those that it is made of.
  ODDG_PATTERN_VALUE(double, Space1, space1_)
  ODDG_PATTERN_VALUE(double, Angle1, angle1_)
  ODDG_PATTERN_VALUE(double, Space2, space2_)
  ODDG_PATTERN_VALUE(double, Angle2, angle2_)
  ODDG_PATTERN_VALUE(double, Scale, scale_)
  ODDG_PATTERN_VALUE(std::vector<OdHatchPatternLine>, HatchLines, hatchLines_)
  ODDG_PATTERN_OPTION(uint32_t, LineStyle, lineStyle_)
  ODDG_PATTERN_OPTION(uint32_t, LineWeight, lineWeight_)
  ODDG_PATTERN_OPTION(uint32_t, LineColor, lineColor_)
  // Of 3D elements. In 2D ones the four values are the rows of a 2 x 2 matrix.
  ODDG_PATTERN_OPTION(OdGeQuaternion, Rotation, rotation_)
  ODDG_PATTERN_OPTION(OdGePoint3d, Offset, offset_)
  ODDG_PATTERN_OPTION(OdDgMultilineRange, MultilineLines, multilineLines_)
  // These two answer whether they are switched on or not.
  uint32_t getMultilineLowLine() const { return multilineLines_.value.low; }
  uint32_t getMultilineHighLine() const { return multilineLines_.value.high; }
  void setMultilineLowLine(uint32_t line) { setMultilineLines({line, getMultilineHighLine()}); }
  void setMultilineHighLine(uint32_t line) { setMultilineLines({getMultilineLowLine(), line}); }
  // The others mean nothing to us.
  ODDG_PATTERN_OPTION(double, AuxValue1, auxValue1_)
  ODDG_PATTERN_VALUE(double, AuxValue2, auxValue2_)
  ODDG_PATTERN_VALUE(uint16_t, AuxWord1, auxWord1_)
  ODDG_PATTERN_VALUE(uint16_t, AuxWord2, auxWord2_)
  ODDG_PLAIN(bool, AuxFlag1, auxFlag1_)
  ODDG_PLAIN(bool, AuxFlag2, auxFlag2_)

  std::vector<OdHatchPatternLine> scaledHatchLines(double factor) const;
  OdGeMatrix3d getRotation2d() const;  // eNotApplicable without one
  void setRotation2d(const OdGeMatrix3d& m);

  void fields(OdDgFiler& f) override;
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;
  bool convertTo(bool is3d) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  OdDgPatternValue<double> space1_, angle1_, space2_, angle2_, scale_, auxValue1_, auxValue2_;
  OdDgPatternValue<uint32_t> lineStyle_, lineWeight_, lineColor_;
  OdDgPatternValue<OdGeQuaternion> rotation_;
  OdDgPatternValue<OdGePoint3d> offset_;
  OdDgPatternValue<uint16_t> auxWord1_, auxWord2_;
  OdDgPatternValue<OdDgMultilineRange> multilineLines_;
  OdDgPatternValue<std::vector<OdHatchPatternLine>> hatchLines_;
  bool auxFlag1_ = false, auxFlag2_ = false;
  uint32_t laterOptions_ = 0;  // carried, as are their values behind ours
};

class OdDgLinearPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgLinearPatternLinkage, OdDgPatternLinkage)
  OdDgLinearPatternLinkage() {
    setSpace1(1);
    setAngle1(0);
  }
  PatternType getType() const override { return kLinearPattern; }
};
class OdDgCrossPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgCrossPatternLinkage, OdDgPatternLinkage)
  OdDgCrossPatternLinkage() {
    setSpace1(1);
    setAngle1(0);
    setSpace2(1);
    setAngle2(1.57);
  }
  PatternType getType() const override { return kCrossPattern; }
};
// Symbols stand where such lines would cross.
class OdDgSymbolPatternLinkage : public OdDgCrossPatternLinkage {
  ODRX_DECLARE(OdDgSymbolPatternLinkage, OdDgPatternLinkage)
  OdDgSymbolPatternLinkage() { setScale(1); }
  PatternType getType() const override { return kSymbolPattern; }
};
class OdDgDWGPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgDWGPatternLinkage, OdDgPatternLinkage)
  OdDgDWGPatternLinkage() { setHatchLines({}); }
  PatternType getType() const override { return kDWGPattern; }
};
class OdDgProxyPatternLinkage : public OdDgPatternLinkage {
  ODRX_DECLARE(OdDgProxyPatternLinkage, OdDgPatternLinkage)
};

OdDgAttributeLinkagePtr createDgnPatternLinkage(OdByteReader payload);
