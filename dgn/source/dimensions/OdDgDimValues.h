// What dimensions hand out and take as a whole: a point, how texts and numbers are written, the
// distances of the geometry.
#pragma once

#include <array>

#include "dgn/source/dimensions/OdDgDimFlags.h"
#include "dgn/source/io/OdDgFiler.h"

class OdDgDimension;

// Accessors for some bits of the member `flags`.
#define ODDG_DIM_BITS(Type, Name, field)          \
  Type get##Name() const { return flags[field]; } \
  void set##Name(Type value) { flags.set(field, value); }

struct OdDgDimPoint {
  // How the text of the segment that ends here is placed along it. A text that doesn't fit goes
  // behind the end with kCenterOrEnd, before the start with kCenter.
  enum Justification { kManual = 0, kLeft = 1, kCenter = 2, kCenterOrEnd = 3, kRight = 4 };
  enum Flag {
    kFlag0 = odDgBits(0),
    kRelative = odDgBits(1, 2),  // not 0: the position counts from the first point
    kFlag3 = odDgBits(3),
    kNoExtensionLine = odDgBits(4),
    kAltSymbology = odDgBits(5),  // of the extension line
    kJustification = odDgBits(6, 2),
    kFirstText = 8,  // a bit for each of the texts
    kPastEnd = odDgBits(14)
  };
  enum Text {
    kPrimary,
    kFirstTolerance,
    kSecondTolerance,
    kSecondary,
    kSecondaryFirstTolerance,
    kSecondarySecondTolerance,
    kTextCount
  };

  OdGePoint3d position;
  // Of the first point: how far the dimension line is. Of the others: where the text lies along the
  // dimension line, when it is placed manually.
  double offset1 = 0;
  double offset2 = 0;  // of the text, across the dimension line
  OdDgDimBits<Flag> flags;
  // In place of the measured value. A * in it stands for that value, as does a text that isn't set.
  OdString texts[kTextCount];

  bool hasText(Text t) const { return flags[Flag(kFirstText + t)]; }
  OdString getText(Text t) const { return hasText(t) ? texts[t] : OdString("*"); }
  void setText(Text t, const OdString& text) {
    texts[t] = text;
    flags.set(Flag(kFirstText + t), !text.isEmpty());
  }
  OdGePoint3d getPoint() const { return position; }
  ODDG_DIM_BITS(uint32_t, RelativeCode, kRelative)
  ODDG_DIM_BITS(bool, NoExtensionLine, kNoExtensionLine)
  ODDG_DIM_BITS(bool, UseAltSymbology, kAltSymbology)
#define ODDG_DIM_TEXT(Name)                                 \
  bool has##Name##Text() const { return hasText(k##Name); } \
  OdString get##Name##Text() const { return texts[k##Name]; }
  ODDG_DIM_TEXT(Primary)
  ODDG_DIM_TEXT(FirstTolerance)
  ODDG_DIM_TEXT(SecondTolerance)
  ODDG_DIM_TEXT(Secondary)
  ODDG_DIM_TEXT(SecondaryFirstTolerance)
  ODDG_DIM_TEXT(SecondarySecondTolerance)
#undef ODDG_DIM_TEXT
  Justification getModeCode() const;
  void setModeCode(Justification j);
};

struct OdDgDimTextInfo {
  enum Flag {
    kHasColor = odDgBits(0),
    kHasWeight = odDgBits(1),
    kPrimaryFormatBit = odDgBits(2),  // goes with OdDgDimTextFormat::kPrimaryFormat
    kPrimaryAltFormat = odDgBits(3),
    kSecondaryFormatBit = odDgBits(4),
    kSecondaryAltFormat = odDgBits(5),
    kFractionType = odDgBits(6, 2),  // 1 above each other, 2 with a slanting line
    kFractionAlignment = odDgBits(8, 2)
  };
  double textWidth = 0, textHeight = 0;  // of a character
  uint32_t font = 0, color = 0, weight = 0;
  OdDgDimBits<Flag> flags;
  ODDG_DIM_BITS(bool, FlagBit0, kHasColor)
  ODDG_DIM_BITS(bool, FlagBit1, kHasWeight)
  ODDG_DIM_BITS(bool, FlagBit2, kPrimaryFormatBit)
  ODDG_DIM_BITS(bool, FlagBit4, kSecondaryFormatBit)
  ODDG_DIM_BITS(uint32_t, FlagBits6to7, kFractionType)
  ODDG_DIM_BITS(uint32_t, FlagBits8to9, kFractionAlignment)
};

// Accuracies: 0 whole numbers; 1, 2, 4 … 32 fractions down to 1/2, 1/4, 1/8 … 1/64; 64 to 71 one to
// eight digits and an exponent; 128 + 1, 2, 4, 8 … 64 one to seven decimals; 128 eight of them. Of
// angles, the number of decimals.
struct OdDgDimTextFormat {
  enum Flag {
    kShowAngle = odDgBits(0),  // of angular dimensions, which else show a length
    kAngleFormat1 = odDgBits(1),
    kAngleMode = odDgBits(2, 3),
    kPrimaryFormat = odDgBits(5, 3),
    kPrimaryLabels = odDgBits(6),  // one of these bits: the units are named
    kDecimalComma = odDgBits(8),
    kFlag10 = odDgBits(10),
    kFlag11 = odDgBits(11),
    kFlag12 = odDgBits(12),
    kThousands = odDgBits(15),
    kFlag16 = odDgBits(16),
    kSecondaryFormat = odDgBits(20, 3),
    kSecondaryLabels = odDgBits(21),
    kAngleFormat25 = odDgBits(25),
    kShowZeroMaster = odDgBits(26),
    kSecondaryShowZeroMaster = odDgBits(27),
    kHideZeroSub = odDgBits(28),
    kSecondaryHideZeroSub = odDgBits(29),
    kAngleFormat30 = odDgBits(30),
    kNoSpaceBeforeLabel = odDgBits(31)
  };
  uint32_t primaryAccuracy = 0, secondaryAccuracy = 0;
  OdDgDimBits<Flag> flags;
  ODDG_DIM_BITS(bool, FlagBit6, Flag(odDgBits(6)))
  ODDG_DIM_BITS(bool, FlagBit7, Flag(odDgBits(7)))
  ODDG_DIM_BITS(bool, FlagBit8, Flag(odDgBits(8)))
  ODDG_DIM_BITS(bool, FlagBit15, Flag(odDgBits(15)))
  ODDG_DIM_BITS(bool, FlagBit20, Flag(odDgBits(20)))
  ODDG_DIM_BITS(bool, FlagBit21, Flag(odDgBits(21)))
  ODDG_DIM_BITS(bool, FlagBit22, Flag(odDgBits(22)))
  ODDG_DIM_BITS(bool, FlagBit25, Flag(odDgBits(25)))
  ODDG_DIM_BITS(bool, FlagBit26, Flag(odDgBits(26)))
  ODDG_DIM_BITS(bool, FlagBit27, Flag(odDgBits(27)))
  ODDG_DIM_BITS(bool, FlagBit28, Flag(odDgBits(28)))
  ODDG_DIM_BITS(bool, FlagBit29, Flag(odDgBits(29)))
  ODDG_DIM_BITS(bool, FlagBit30, Flag(odDgBits(30)))
  ODDG_DIM_BITS(bool, FlagBit31, Flag(odDgBits(31)))
  static bool isAccuracy(uint32_t code);
};

struct OdDgDimGeometry {
  double extensionOffset = 0;     // between the measured point and the extension line
  double extensionExtension = 0;  // of the extension line beyond the dimension line
  double textLift = 0, textMargin = 0;
  double minimumLeader = 0;
  double terminatorWidth = 0, terminatorHeight = 0;
  double stackOffset = 0;
  double centerMarkSize = 0;
  bool hasMinimumLeader = true;  // else it is twice the width of a terminator
  std::array<double*, 9> distances() {
    return {&extensionOffset, &extensionExtension, &textLift,    &textMargin,    &minimumLeader,
            &terminatorWidth, &terminatorHeight,   &stackOffset, &centerMarkSize};
  }
  double getMinimumLeader() const { return hasMinimumLeader ? minimumLeader : 2 * terminatorWidth; }
};
#undef ODDG_DIM_BITS

// How a dimension, or its view, is turned.
class OdDgDimRotation {
 public:
  static OdDgDimRotation fromDimension(const OdDgDimension& dimension);
  // A quaternion, or the first and then the second column of a rotation in the plane.
  static OdDgDimRotation fromValues(double a, double b, double c, double d, bool isQuaternion);
  OdGeVector3d rotate(const OdGeVector3d& v) const { return matrix_ * v; }
  const OdGeMatrix3d& getMatrix() const { return matrix_; }

 private:
  OdGeMatrix3d matrix_;
};
