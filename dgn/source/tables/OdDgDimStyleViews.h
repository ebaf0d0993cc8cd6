// The settings of a dimension style by groups. A view holds its style and has no settings of its
// own. Unlike the style's setters, these answer eInvalidInput for a value that they refuse:
//
//   if (style->getUnitsView().setPrimaryAccuracy(code) != eOk) …
#pragma once

#include "dgn/source/tables/OdDgDimStyleTable.h"

// Groups the settings of one dimension style into small classes that forward to the same record.
// Macros write the accessors: a getter asks the style, and a setter tests the value first, so a
// refused one leaves the style as it was. Settings go through the style's own accessors, or
// through bits and setBits where the number is wanted as it is stored. Because a view points to
// the style and copies nothing, two views of one style see each other's changes at once.
class OdDgDimStyleView {
 public:
  using Style = OdDgDimStyleTableRecord;
  // The const reference lets a view be made from a style that is only read, but the setters write
  // through the stored pointer. A const style at the call is therefore no promise that it stays
  // unchanged.
  explicit OdDgDimStyleView(const Style& style) : style_(&style) {}

 protected:
  // Both ends belong to the range. With 3 as the highest, every value of a two-bit field passes;
  // with 2, the 3 that would still fit the field is refused.
  static bool isUpTo(int value, int highest) { return value >= 0 && value <= highest; }
  static bool isAccuracy(int code);
  static bool isFormat(int code);
  // The field begins at bit first of the word and is count bits wide, so a count of 3 can give 0
  // to 7.
  int bits(size_t word, int first, int count) const { return style_->field(word, first, count); }
  OdResult setBits(size_t word, int first, int count, int value);

  OdDgDimStyleTableRecordPtr style_;
};

// The condition is pasted as text into the setter, so it can use the parameter by its name, value.
// With isUpTo(value, 3), both -1 and 4 are refused before the style is touched. eOk tells only
// that the test was passed, since nothing is taken back from the style's setter.
#define ODDG_DIM_CHECKED(Type, Name, OfStyle, isAccepted)   \
  Type get##Name() const { return style_->get##OfStyle(); } \
  OdResult set##Name(Type value) {                          \
    if (!(isAccepted)) return eInvalidInput;                \
    style_->set##OfStyle(value);                            \
    return eOk;                                             \
  }
// Refuses nothing. The setter still answers a result, so that callers can treat all settings
// alike.
#define ODDG_DIM_SETTING(Type, Name, OfStyle) ODDG_DIM_CHECKED(Type, Name, OfStyle, true)
// As they are stored, where the style's own accessors do more.
#define ODDG_DIM_BITS(Name, word, first, count, isAccepted)                          \
  int get##Name() const { return bits(Style::word, first, count); }                  \
  OdResult set##Name(int value) {                                                    \
    return (isAccepted) ? setBits(Style::word, first, count, value) : eInvalidInput; \
  }
// What this view can't reach, though the style has it.
#define ODDG_DIM_UNREACHED(Type, Name, isAccepted) \
  Type get##Name() const { return {}; }            \
  OdResult set##Name(Type value) { return (isAccepted) ? eNotImplementedYet : eInvalidInput; }

// Every setter here answers eOk. The level can be read through this view but not set.
class CDGDimLineImp : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, DisplayBit10Flag, DisplayBit10Flag)
  ODDG_DIM_SETTING(bool, DisplayBit23Flag, DisplayBit23Flag)
  ODDG_DIM_SETTING(bool, DisplayBit11Flag, DisplayBit11Flag)
  ODDG_DIM_SETTING(bool, DisplayBit28Flag, DisplayBit28Flag)
  ODDG_DIM_SETTING(uint32_t, LineStyle, DimensionLineStyle)
  ODDG_DIM_SETTING(uint32_t, Color, DimensionColor)
  ODDG_DIM_SETTING(uint32_t, Weight, DimensionWeight)
  ODDG_DIM_SETTING(double, Spacing, DimensionLineSpacing)
  uint32_t getLevel() const { return style_->getLevelEntryId(); }
};

// Only the orientation and the justification bits can be refused. The justification is the raw
// two-bit field that begins at bit 5 of kGeneral. Its setter takes 1 to 3, but the getter doesn't
// test, and gives 0 if that is what is stored.
class CDGDimTextSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  // The font can only be read here; to change it, go to the style.
  uint32_t getFont() const { return style_->getTextFont(); }
  ODDG_DIM_CHECKED(int, Orientation, TextOrientation, isUpTo(value, 3))
  ODDG_DIM_BITS(JustificationBits, kGeneral, 5, 2, value != 0 && isUpTo(value, 3))
  ODDG_DIM_SETTING(double, SpacingA, TextSpacingA)
  ODDG_DIM_SETTING(double, SpacingB, TextSpacingB)
  ODDG_DIM_SETTING(bool, UseFontFlag, UseTextFontFlag)
  ODDG_DIM_SETTING(bool, UseHeightFlag, UseTextHeightFlag)
  ODDG_DIM_SETTING(bool, UseWidthFlag, UseTextWidthFlag)
  ODDG_DIM_SETTING(bool, UseColorFlag, UseTextColorFlag)
  ODDG_DIM_SETTING(bool, UseWeightFlag, UseTextWeightFlag)
  ODDG_DIM_SETTING(double, Height, TextHeight)
  ODDG_DIM_SETTING(double, Width, TextWidth)
  ODDG_DIM_SETTING(uint32_t, Color, TextColor)
  ODDG_DIM_SETTING(uint32_t, Weight, TextWeight)
  ODDG_DIM_SETTING(bool, SecondFrameFlag, TextFrameSecondFlag)
  ODDG_DIM_SETTING(bool, FirstFrameFlag, TextFrameFirstFlag)
  ODDG_DIM_SETTING(bool, UnderlineFlag, UnderlineTextFlag)
};

// Each setter calls just one setter of the style. The view itself turns on no override flag when a
// color, line style or weight is set, so set the flag as well where it is needed.
class CDGDimExtSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, OverrideColorFlag, OverrideExtensionColorFlag)
  ODDG_DIM_SETTING(bool, OverrideLineStyleFlag, OverrideExtensionStyleFlag)
  ODDG_DIM_SETTING(bool, OverrideWeightFlag, OverrideExtensionWeightFlag)
  ODDG_DIM_SETTING(uint32_t, LineStyle, ExtensionLineStyle)
  ODDG_DIM_SETTING(uint32_t, Color, ExtensionLineColor)
  ODDG_DIM_SETTING(uint32_t, Weight, ExtensionLineWeight)
  ODDG_DIM_SETTING(double, Offset, ExtensionOffset)
  ODDG_DIM_SETTING(double, Extension, ExtensionExtend)
  ODDG_DIM_SETTING(bool, JoinFlag, JoinExtensionLinesFlag)
};

// The gap is the style's text gap, under a shorter name. The two numbers at the end have different
// ranges: 3 is accepted for FitOverride and refused for ArrowheadKind.
class CDGDimTerminatorSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, OverrideColorFlag, OverrideTerminatorColorFlag)
  ODDG_DIM_SETTING(bool, OverrideLineStyleFlag, OverrideTerminatorStyleFlag)
  ODDG_DIM_SETTING(bool, OverrideWeightFlag, OverrideTerminatorWeightFlag)
  ODDG_DIM_SETTING(uint32_t, LineStyle, TerminatorLineStyle)
  ODDG_DIM_SETTING(uint32_t, Color, TerminatorLineColor)
  ODDG_DIM_SETTING(uint32_t, Weight, TerminatorLineWeight)
  ODDG_DIM_SETTING(double, Width, TerminatorWidth)
  ODDG_DIM_SETTING(double, Height, TerminatorHeight)
  ODDG_DIM_SETTING(double, Gap, TextGap)
  ODDG_DIM_CHECKED(int, FitOverride, FitOverride, isUpTo(value, 3))
  ODDG_DIM_CHECKED(int, ArrowheadKind, ArrowheadKind, isUpTo(value, 2))
};

// Values go to the style as they are given. The view compares neither the lower with the upper one
// nor their signs, so a caller who needs an order must see to it.
class CDGToleranceSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, LimitsFlag, ToleranceAsLimitsFlag)
  ODDG_DIM_SETTING(double, LowerValue, LowerTolerance)
  ODDG_DIM_SETTING(double, UpperValue, UpperTolerance)
  ODDG_DIM_SETTING(bool, StackEqualFlag, ToleranceStackEqualFlag)
  ODDG_DIM_SETTING(double, TextScale, ToleranceTextScale)
  ODDG_DIM_SETTING(uint16_t, PrefixChar, TolerancePrefixChar)
  ODDG_DIM_SETTING(uint16_t, SuffixChar, ToleranceSuffixChar)
  ODDG_DIM_SETTING(double, SpacingA, ToleranceSpacingA)
  ODDG_DIM_SETTING(double, SpacingB, ToleranceSpacingB)
};

// Accuracies and formats are codes with gaps of their own tests, not plain ranges, so a refused
// code has to be handled by the caller. The unit scale must be above 0, which refuses NaN too, as
// it fails every comparison.
class CDGUnitsSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, PrimaryAltEnabledFlag, PrimaryAltEnabledFlag)
  ODDG_DIM_BITS(SecondaryUnitsShown, kOptions, 9, 1, isUpTo(value, 1))
  ODDG_DIM_SETTING(bool, OptionBit7Flag, OptionBit7Flag)
  ODDG_DIM_CHECKED(int, PrimaryFormat, PrimaryFormat, isFormat(value))
  ODDG_DIM_CHECKED(int, PrimaryAccuracy, PrimaryAccuracy, isAccuracy(value))
  ODDG_DIM_CHECKED(int, PrimaryAltComparison, PrimaryAltComparison, isUpTo(value, 3))
  ODDG_DIM_CHECKED(int, PrimaryAltAccuracy, PrimaryAltAccuracy, isAccuracy(value))
  ODDG_DIM_CHECKED(int, PrimaryAltFormat, PrimaryAltFormat, isFormat(value))
  ODDG_DIM_CHECKED(double, UnitScale, UnitScale, value > 0)
  ODDG_DIM_CHECKED(int, SecondaryAccuracy, SecondaryAccuracy, isAccuracy(value))
  // Counts 1000 to the unit, where the style itself counts 10000.
  double getPrimaryAltThreshold() const { return style_->getPrimaryAltThreshold() * 10; }
  // The getter gives ten times what the style tells: 0.5 from the style reads as 5 here. Don't
  // carry a threshold from one to the other without converting it.
  OdResult setPrimaryAltThreshold(double value);
  // These getters answer false or 0 whatever the style holds, so their answer says nothing about
  // it. The setters change nothing either: a comparison of 4 gives eInvalidInput, and one of 3
  // gives eNotImplementedYet.
  ODDG_DIM_UNREACHED(bool, SecondaryAltEnabledFlag, true)
  ODDG_DIM_UNREACHED(int, SecondaryAltComparison, isUpTo(value, 3))
  ODDG_DIM_UNREACHED(double, SecondaryAltThreshold, true)
  ODDG_DIM_UNREACHED(int, SecondaryAltAccuracy, isAccuracy(value))
  ODDG_DIM_UNREACHED(int, SecondaryAltFormat, isFormat(value))
};

// Two settings are raw fields of kAngles. The accuracy has three bits from bit 8 and takes 0 to 7
// except 5; the measure has two bits from bit 0 and takes all four values that fit.
class CDGDimUnitFormatSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, DegreesMinutesSecondsFlag, AngleDmsFormatFlag)
  bool getDecimalDegreesFlag() const { return !getDegreesMinutesSecondsFlag(); }
  // Both flags are one stored flag seen from two sides, so they can't be on together: true here
  // turns degrees, minutes and seconds off, and false turns them on.
  OdResult setDecimalDegreesFlag(bool on) { return setDegreesMinutesSecondsFlag(!on); }
  ODDG_DIM_SETTING(bool, AngleLeadingZeroFlag, AngleLeadingZeroFlag)
  ODDG_DIM_SETTING(bool, AngleTrailingZerosFlag, AngleTrailingZerosFlag)
  ODDG_DIM_BITS(RawAngleAccuracy, kAngles, 8, 3, value != 5 && isUpTo(value, 7))
  ODDG_DIM_BITS(RawAngleMeasure, kAngles, 0, 2, isUpTo(value, 3))
  ODDG_DIM_SETTING(bool, DecimalCommaFlag, DecimalCommaFlag)
  ODDG_DIM_SETTING(bool, OverrideBit16Flag, OverrideBit16Flag)
  ODDG_DIM_SETTING(bool, PrimaryLeadingZeroFlag, PrimaryLeadingZeroFlag)
  ODDG_DIM_SETTING(bool, PrimaryTrailingZerosFlag, PrimaryTrailingZerosFlag)
  ODDG_DIM_SETTING(bool, SecondaryLeadingZeroFlag, SecondaryLeadingZeroFlag)
  ODDG_DIM_SETTING(bool, SecondaryTrailingZerosFlag, SecondaryTrailingZerosFlag)
};

// The alignment takes 0 to 3, but the placement mode only 0 to 2.
class CDGDimPlacementSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_CHECKED(int, Alignment, Alignment, isUpTo(value, 3))
  ODDG_DIM_CHECKED(int, PlacementMode, PlacementMode, isUpTo(value, 2))
  ODDG_DIM_SETTING(bool, DisplayBit24Flag, DisplayBit24Flag)
  ODDG_DIM_SETTING(bool, DisplayBit20Flag, DisplayBit20Flag)
  ODDG_DIM_SETTING(bool, DisplayBit21Flag, DisplayBit21Flag)
  ODDG_DIM_SETTING(double, CenterMarkSize, CenterMarkSize)
};

// The names drop the style's prefix, so Alignment here is the style's LeaderAlignment and not the
// one that the placement view sets. It takes 0 to 2, as the chain type does, while the type goes
// up to 4.
class CDGDimLeaderSettings : public OdDgDimStyleView {
 public:
  using OdDgDimStyleView::OdDgDimStyleView;
  ODDG_DIM_SETTING(bool, OnFlag, LeaderOnFlag)
  ODDG_DIM_CHECKED(int, Alignment, LeaderAlignment, isUpTo(value, 2))
  ODDG_DIM_CHECKED(int, ChainType, LeaderChainType, isUpTo(value, 2))
  ODDG_DIM_CHECKED(int, Type, LeaderType, isUpTo(value, 4))
  ODDG_DIM_SETTING(bool, ElbowFlag, LeaderElbowFlag)
};

#undef ODDG_DIM_CHECKED
#undef ODDG_DIM_SETTING
#undef ODDG_DIM_BITS
#undef ODDG_DIM_UNREACHED

// The last slot has no font. The last two have no name: eIllegalEntityType.
class CDGDimSymbol : public OdDgDimStyleView {
 public:
  CDGDimSymbol(const Style& style, int slot);
  // Each slot has four bits of the word, and its kind is the lower two of them: slot 3 begins at
  // bit 12, and slot 7 at bit 28.
  int getKind() const { return bits(Style::kSymbolKinds, 4 * slot_, 2); }
  OdResult setKind(int kind);  // 0 to 2, without a name 0 or 1
  uint16_t getChar() const { return style_->symbolChar(slot_); }
  void setChar(uint16_t character) { style_->setSymbolChar(slot_, character); }
  static constexpr uint32_t kNoFont = UINT32_MAX;
  // The last slot is answered without asking the style. Compare the answer with kNoFont before
  // using it as a font number.
  uint32_t getFont() const { return slot_ < kLastSlot ? style_->symbolFont(slot_) : kNoFont; }
  OdString getName() const { return style_->symbolName(slot_); }
  void setName(const OdString& name) { style_->setSymbolName(slot_, name); }

 private:
  // These are the highest indexes, not counts: slots 0 to 5 have a name, 0 to 6 a font, and 0 to 7
  // a character and a kind.
  static constexpr int kLastNamedSlot = 5, kLastSlot = 7;
  int slot_;
};

// One unit description of the style, chosen by its index. Most settings are changed in a copy of
// the description that is then written back whole. The base goes straight to its stored bits
// instead, because the description can't tell 2 from 0.
class CDGMeasureUnit : public OdDgDimStyleView {
 public:
  CDGMeasureUnit(const Style& style, size_t index) : OdDgDimStyleView(style), index_(index) {}
  int getBase() const { return bits(Style::unitAt(index_), 0, 3); }  // the style tells 2 as 0
  // Three bits could hold up to 7, but only 0 to 2 are accepted.
  OdResult setBase(int base) {
    return isUpTo(base, 2) ? setBits(Style::unitAt(index_), 0, 3, base) : eInvalidInput;
  }
  int getSystem() const { return unit().system; }
  OdResult setSystem(int system) { return set(&Unit::system, system, isUpTo(system, 2)); }
  double getNumerator() const { return unit().numerator; }
  OdResult setNumerator(double n) { return set(&Unit::numerator, n, isCount(n)); }
  double getDenominator() const { return unit().denominator; }
  OdResult setDenominator(double n) { return set(&Unit::denominator, n, isCount(n)); }
  OdString getLabel() const { return unit().label; }
  OdResult setLabel(const OdString& label) { return set(&Unit::label, label, true); }
  OdResult setStandardUnit(int code);  // 10 to 50 and 100 to 160, in tens

 private:
  using Unit = OdDgModelUnitDescription;
  // Asks for a whole number above 0, with 1e-8 allowed for rounding. A ratio of 25.4 must
  // therefore be given as 254 over 10. NaN and infinity are refused, as the comparisons fail for
  // them.
  static bool isCount(double n) { return n > 0 && std::fabs(n - std::round(n)) <= 1e-8; }
  Unit unit() const { return style_->unit(index_); }
  template <class T>
  OdResult set(T Unit::*member, const T& value, bool isAccepted) {
    if (!isAccepted) return eInvalidInput;
    // This is a copy, so the style learns of the change only through setUnit.
    Unit changed = unit();
    changed.*member = value;
    // Must be read before setUnit. The description tells a base of 2 as 0, and writing it back
    // would lose the 2; the last step puts the saved bits back.
    const int base = getBase();
    style_->setUnit(index_, changed);
    return setBits(Style::unitAt(index_), 0, 3, base);
  }
  size_t index_;
};
