// Which of its properties a text, a text node or a text style sets itself, instead of taking them
// from its text style or its parent.
#pragma once

// Numbers the properties and gives each a named getter and setter. All of these end in
// getOverride() and setOverride(), so a derived class supplies just those two and decides where
// the bits are kept.
class OdDgTextStyleOverrideFlags {
 public:
  // Named after what texts call them.
  enum Property {
    // TextExtendedPropertiesData uses the numbers as bit positions in its 64-bit styleOverrides,
    // so they are part of the stored record: renumbering one would change the meaning of existing
    // data. kSlant, for example, is 1 << 4 = 0x10.
    kFont = 0,
    kBigFont = 1,
    kLengthMultiplier = 2,
    kHeightMultiplier = 3,
    kSlant = 4,
    kLineSpacing = 5,
    kCharacterSpacing = 6,
    kUnderlineOffset = 7,
    kOverlineOffset = 8,
    kJustification = 9,
    kMaxLength = 11,
    kDirection = 12,
    kUnderline = 13,
    kOverline = 14,
    kSlantFlag = 15,
    kBold = 16,
    kSuperscript = 17,
    kSubscript = 18,
    kFixedWidthSpacing = 19,
    kBackground = 20,
    kBackgroundLineStyle = 21,
    kBackgroundWeight = 22,
    kBackgroundBorderColor = 23,
    kBackgroundFillColor = 24,
    kBackgroundPadding = 25,
    kUnderlineStyle = 26,
    kUnderlineWeight = 27,
    kUnderlineColor = 28,
    kOverlineStyle = 29,
    kOverlineWeight = 30,
    kOverlineColor = 31,
    // From here on the bits lie in the upper half of the mask. OdDgTextProperties::setOverride()
    // treats them apart: it turns on kStyleOverrides only for numbers below 32.
    kOffset = 32,
    kOverlineLineStyle = 34,
    kUnderlineLineStyle = 35,
    kColorFlag = 36,
    kColor = 38,
    kFullJustification = 39,
    kLineSpacingType = 40,
    kBackwards = 41,
    kUpsideDown = 42,
    kSpacingFactor = 43
  };
  virtual ~OdDgTextStyleOverrideFlags() = default;
  virtual bool getOverride(int property) const = 0;
  // Takes a plain number rather than a Property, because the flags without a name go through it as
  // well. Keep it within 0 to 63: TextExtendedPropertiesData shifts a 64-bit value by it, which is
  // undefined beyond that.
  virtual void setOverride(int property, bool on) = 0;

// Pastes the name into both the method names and the enumerator: Font gives getFontOverride() and
// setFontOverride() on kFont. A name without a matching enumerator doesn't compile.
#define ODDG_TEXT_OVERRIDE(Name)                                    \
  bool get##Name##Override() const { return getOverride(k##Name); } \
  void set##Name##Override(bool on) { setOverride(k##Name, on); }
  ODDG_TEXT_OVERRIDE(Font)
  ODDG_TEXT_OVERRIDE(BigFont)
  ODDG_TEXT_OVERRIDE(LengthMultiplier)
  ODDG_TEXT_OVERRIDE(HeightMultiplier)
  ODDG_TEXT_OVERRIDE(Slant)
  ODDG_TEXT_OVERRIDE(LineSpacing)
  ODDG_TEXT_OVERRIDE(UnderlineOffset)
  ODDG_TEXT_OVERRIDE(OverlineOffset)
  ODDG_TEXT_OVERRIDE(Justification)
  ODDG_TEXT_OVERRIDE(Underline)
  ODDG_TEXT_OVERRIDE(Overline)
  ODDG_TEXT_OVERRIDE(SlantFlag)
  ODDG_TEXT_OVERRIDE(Bold)
  ODDG_TEXT_OVERRIDE(Superscript)
  ODDG_TEXT_OVERRIDE(Subscript)
  ODDG_TEXT_OVERRIDE(UnderlineStyle)
  ODDG_TEXT_OVERRIDE(OverlineStyle)
  ODDG_TEXT_OVERRIDE(Offset)
  ODDG_TEXT_OVERRIDE(ColorFlag)
  ODDG_TEXT_OVERRIDE(Color)
  ODDG_TEXT_OVERRIDE(FullJustification)
  ODDG_TEXT_OVERRIDE(LineSpacingType)
  ODDG_TEXT_OVERRIDE(Backwards)
  ODDG_TEXT_OVERRIDE(UpsideDown)
  ODDG_TEXT_OVERRIDE(SpacingFactor)
  ODDG_TEXT_OVERRIDE(CharacterSpacing)
  ODDG_TEXT_OVERRIDE(MaxLength)
  ODDG_TEXT_OVERRIDE(Direction)
  ODDG_TEXT_OVERRIDE(FixedWidthSpacing)
  ODDG_TEXT_OVERRIDE(Background)
  ODDG_TEXT_OVERRIDE(BackgroundLineStyle)
  ODDG_TEXT_OVERRIDE(BackgroundWeight)
  ODDG_TEXT_OVERRIDE(BackgroundBorderColor)
  ODDG_TEXT_OVERRIDE(BackgroundFillColor)
  ODDG_TEXT_OVERRIDE(BackgroundPadding)
  ODDG_TEXT_OVERRIDE(UnderlineWeight)
  ODDG_TEXT_OVERRIDE(UnderlineColor)
  ODDG_TEXT_OVERRIDE(UnderlineLineStyle)
  ODDG_TEXT_OVERRIDE(OverlineWeight)
  ODDG_TEXT_OVERRIDE(OverlineColor)
  ODDG_TEXT_OVERRIDE(OverlineLineStyle)
#undef ODDG_TEXT_OVERRIDE

  // These mean nothing to us.
  bool getOverrideFlag10() const { return getOverride(10); }
  void setOverrideFlag10(bool on) { setOverride(10, on); }
  bool getOverrideFlag33() const { return getOverride(33); }
  void setOverrideFlag33(bool on) { setOverride(33, on); }
  bool getOverrideFlag37() const { return getOverride(37); }
  void setOverrideFlag37(bool on) { setOverride(37, on); }
};
