// The flags and small numbers that dimensions keep in words of bits. Each enumerator tells where
// its bits are; OdDgDimBits reads and changes them:
//
//   OdDgDimBits<OdDgDimFlag> flags;
//   flags.set(kDimArrowheadMode, 2);
//   if (flags[kDimTextBox]) …
#pragma once

#include <cstdint>

constexpr int odDgBits(int lowest, int count = 1) { return lowest | (count - 1) << 5; }

template <class Field>
struct OdDgDimBits {
  uint32_t word = 0;
  static constexpr uint32_t mask(Field f) { return ((2u << (f >> 5)) - 1) << (f & 31); }
  uint32_t operator[](Field f) const { return (word & mask(f)) >> (f & 31); }
  // Bits of the value that have no place are dropped.
  void set(Field f, uint32_t value) { word = (word & ~mask(f)) | (value << (f & 31) & mask(f)); }
};

// Of a dimension. The bits 5, 11, 25 and 26 mean nothing to us; bit 31 is never stored.
enum OdDgDimFlag {
  kDimLineBetween = odDgBits(0),  // a line between the extension lines also when arrows are outside
  kDimTextBox = odDgBits(1),      // around the text
  kDimTextCapsule = odDgBits(2),  // likewise, unless there is a box
  kDimLeadingZero = odDgBits(3),
  kDimTrailingZeros = odDgBits(4),
  kDimShowSecondaryUnits = odDgBits(6),
  kDimShowTolerance = odDgBits(7),
  kDimToleranceAsLimits = odDgBits(8),
  kDimTextInLine = odDgBits(9),       // of notes: text centred on the elbow line
  kDimTextHorizontal = odDgBits(10),  // of notes: with an elbow
  kDimAlignment = odDgBits(12, 2),    // 0 along the view, 1 along X and Y, 2 and 3 along the points
  kDimArrowheadMode = odDgBits(14, 2),  // 0 open, 1 and 3 closed, 2 filled
  kDimKeepsLine = odDgBits(16),         // also for texts that have no room in it
  kDimOppositeSide = odDgBits(17),      // of the centre that a radius is drawn on
  kDimUnderlineText = odDgBits(18),
  kDimFlag19 = odDgBits(19),
  kDimFractionInText = odDgBits(20),  // else numerator and denominator are texts of their own
  kDimFitOverride = odDgBits(21, 2),  // 0: the fit mode counts
  kDimSecondaryLeadingZero = odDgBits(23),
  kDimSecondaryTrailingZeros = odDgBits(24),
  kDimThousandsMark = odDgBits(27),  // else thousands are parted by a space
  kDimAngleFormat28 = odDgBits(28),
  kDimFlag29 = odDgBits(29),
  kDimFlag30 = odDgBits(30)
};

// The second word of flags of a dimension.
enum OdDgDimExtraFlag {
  kDimExtraFlags0to3 = odDgBits(0, 4),
  kDimOtherAngle = odDgBits(4),  // the sides are exchanged: what remains of the full circle
  kDimNoNoteElbow = odDgBits(5),
  kDimNoteFrame = odDgBits(7, 3)
};

// How a dimension of a certain kind is drawn. Each kind knows some of these.
enum OdDgDimToolSetting {
  kDimFirstTerminator = odDgBits(0, 3),  // instead of the left one, on the first segment
  kDimLeftTerminator = odDgBits(3, 3),
  kDimRightTerminator = odDgBits(6, 3),
  kDimJointTerminator = odDgBits(9, 3),  // where two segments meet
  kDimPrefixSymbol = odDgBits(12, 3),    // 1 diameter, 2 R, 3 square, 4 SR, 5 S and diameter
  kDimStacked = odDgBits(15),
  kDimSuffixSymbol = odDgBits(16, 3),
  kDimArcSymbol = odDgBits(19),
  kDimLeftExtensionLine = odDgBits(22),
  kDimRightExtensionLine = odDgBits(23),
  kDimFitOutsideMode = odDgBits(24, 2),  // text along the extension lines: 1 always, 2 if too long
  kDimCenterMark = odDgBits(26),
  kDimCenterMarkLeftExtension = odDgBits(27),
  kDimCenterMarkRightExtension = odDgBits(28),
  kDimCenterMarkTopExtension = odDgBits(29),
  kDimCenterMarkBottomExtension = odDgBits(30),
  kDimParallelExtensionLines = odDgBits(31)  // of an arc, along its bisector
};
enum OdDgDimTerminator { kDimNoTerminator, kDimArrow, kDimStroke, kDimOrigin, kDimDot };

// What goes outside of the extension lines when there is no room for all.
enum OdDgDimFitMode {
  kDimFitTerminatorsThenText,
  kDimFitReverseTerminators,  // this and the next three leave the text where it is
  kDimFitTerminatorsInside,
  kDimFitTerminatorsOutside,
  kDimFitTextInside,
  kDimFitTextFirst,
  kDimFitBoth,
  kDimFitEither,
  kDimFitModeCount
};

// The rest of a dimension's settings lies in its info linkage, as does that of a dimension style.
// Flags are named by the linkage's word that holds them and their bit.
constexpr int kDimInfoWordA = 5 << 5, kDimInfoWordB = 10 << 5, kDimInfoWordC = 19 << 5;
enum OdDgDimInfoFlag {
  kDimHasOrdinateStart = kDimInfoWordA | 0,
  kDimOrdinateFlagA = kDimInfoWordA | 1,  // signed values
  kDimPrimaryNoReduction = kDimInfoWordA | 9,
  kDimAltNoReduction = kDimInfoWordA | 10,
  kDimToleranceNoReduction = kDimInfoWordA | 11,
  kDimSecondaryNoReduction = kDimInfoWordA | 12,
  kDimSecondaryAltNoReduction = kDimInfoWordA | 13,
  kDimSecondaryToleranceNoReduction = kDimInfoWordA | 14,
  kDimNoteCurvedLeader = kDimInfoWordB | 15,
  kDimOrdinateFlagB = kDimInfoWordB | 18,  // texts keep their place when they overlap
  kDimFitFlagA = kDimInfoWordC | 3,
  kDimUsualMinimumLeader = kDimInfoWordC | 4,  // twice the width of a terminator
  kDimHasLeaderElbow = kDimInfoWordC | 5,
  kDimFitFlagB = kDimInfoWordC | 7,
  kDimTextMoved = kDimInfoWordC | 8
};
// Doubles that lie there.
enum OdDgDimInfoValue {
  kDimOrdinateStart = 4,  // in UORs
  kDimFractionScale = 6,  // size of separate numerators and denominators, of the text height
  kDimNoteElbowLength = 7,
  kDimNoteTextMargin = 8,
  kDimNoteDistance = 9,
  kDimInfoScale = 13,
  kDimInlineTextLift = 14,     // of the text height
  kDimLeaderElbowLength = 16,  // in UORs
  kDimNoteScale = 18
};
