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

// The getter of a value that isn't given raises eNotApplicable.
#define ODDG_PATTERN_VALUE(Type, Name, member)     \
  Type get##Name() const { return given(member); } \
  void set##Name(const Type& value) { member = value; }
// One that is switched off is there again when it is switched on.
#define ODDG_PATTERN_SWITCH(Name, member)               \
  bool has##Name() const { return member.has_value(); } \
  void setHas##Name(bool on) { switchValue(member, off_.member, on); }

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

  ODDG_PATTERN_VALUE(double, Space1, space1)
  ODDG_PATTERN_VALUE(double, Angle1, angle1)
  ODDG_PATTERN_VALUE(double, Space2, space2)
  ODDG_PATTERN_VALUE(double, Angle2, angle2)
  ODDG_PATTERN_VALUE(double, Scale, scale)
  ODDG_PATTERN_VALUE(double, AuxValue1, auxValue1)
  ODDG_PATTERN_VALUE(double, AuxValue2, auxValue2)
  ODDG_PATTERN_VALUE(uint16_t, AuxWord1, auxWord1)
  ODDG_PATTERN_VALUE(uint16_t, AuxWord2, auxWord2)
  ODDG_PATTERN_VALUE(uint32_t, LineStyle, lineStyle)
  ODDG_PATTERN_VALUE(uint32_t, LineWeight, lineWeight)
  ODDG_PATTERN_VALUE(uint32_t, LineColor, lineColor)
  ODDG_PATTERN_VALUE(OdGeQuaternion, Rotation, rotation)
  ODDG_PATTERN_VALUE(OdGePoint3d, Offset, offset)
  ODDG_PATTERN_VALUE(std::vector<OdHatchPatternLine>, HatchLines, hatchLines)
  ODDG_PATTERN_SWITCH(AuxValue1, auxValue1)
  ODDG_PATTERN_SWITCH(LineStyle, lineStyle)
  ODDG_PATTERN_SWITCH(LineWeight, lineWeight)
  ODDG_PATTERN_SWITCH(LineColor, lineColor)
  ODDG_PATTERN_SWITCH(Rotation, rotation)
  ODDG_PATTERN_SWITCH(Offset, offset)
  ODDG_PATTERN_SWITCH(MultilineLines, multilineLines)
  // These two answer whether they are switched on or not.
  uint32_t getMultilineLowLine() const { return multilineLines.value_or(off_.multilineLines).low; }
  uint32_t getMultilineHighLine() const {
    return multilineLines.value_or(off_.multilineLines).high;
  }
  void setMultilineLowLine(uint32_t line) { multilineLines = {line, getMultilineHighLine()}; }
  void setMultilineHighLine(uint32_t line) { multilineLines = {getMultilineLowLine(), line}; }
  bool getAuxFlag1() const { return auxFlag1_; }
  void setAuxFlag1(bool on) { auxFlag1_ = on; }
  bool getAuxFlag2() const { return auxFlag2_; }
  void setAuxFlag2(bool on) { auxFlag2_ = on; }

  std::vector<OdHatchPatternLine> scaledHatchLines(double factor) const;
  OdGeMatrix3d getRotation2d() const;  // eNotApplicable without one
  void setRotation2d(const OdGeMatrix3d& m);

  void fields(OdDgFiler& f) override;
  bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) override;
  bool convertTo(bool is3d) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  template <class T>
  static const T& given(const std::optional<T>& value) {
    if (!value) throw OdError(eNotApplicable);
    return *value;
  }
  template <class T>
  static void switchValue(std::optional<T>& value, T& whileOff, bool on) {
    whileOff = value.value_or(whileOff);
    value = on ? std::optional<T>(whileOff) : std::nullopt;
  }
  struct {
    double auxValue1 = 0;
    uint32_t lineStyle = 0, lineWeight = 0, lineColor = 0;
    OdGeQuaternion rotation;
    OdGePoint3d offset;
    OdDgMultilineRange multilineLines;
  } off_;
  bool auxFlag1_ = false, auxFlag2_ = false;
  uint32_t laterOptions_ = 0;  // carried, as are their values behind ours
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
  OdDgSymbolPatternLinkage() { space1 = space2 = scale = 1, angle1 = 0, angle2 = 1.57; }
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
