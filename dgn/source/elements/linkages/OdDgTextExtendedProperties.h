// The properties of letters beyond font and size, one getter and setter each. Texts, text nodes and
// the texts of dimensions have them. A property that is set here is marked as the text's own, so
// that it no longer follows the text style.
#pragma once

#include "dgn/source/elements/linkages/OdDgTextStyleOverrideFlags.h"
#include "dgn/source/elements/linkages/TextExtendedPropertiesData.h"

// Gives access to text properties that a derived class holds in a TextExtendedPropertiesData.
// Getters read it through extendedProperties(); the flag and value setters go through change(),
// which marks properties as overridden and then asks editExtendedProperties() for the data to
// write. Two sets of bits are kept apart: the flags in Data switch a feature on or off, while the
// override bits, numbered by the base class, say whether the style still decides it. A derived
// class has to supply the two access functions, and can extend setBigFont() and setTextStyleId().
class OdDgTextExtendedProperties : public OdDgTextStyleOverrideFlags {
 public:
  using Data = TextExtendedPropertiesData;
  // Has to stand for the same data as editExtendedProperties(), or getOverride() wouldn't see what
  // setOverride() wrote.
  virtual const TextExtendedPropertiesData& extendedProperties() const = 0;

  bool getOverride(int property) const override {
    return extendedProperties().getOverride(property);
  }
  void setOverride(int property, bool on) override;

  // --- flags
#define ODDG_TEXT_FLAG(Name, flag)                                        \
  bool get##Name() const { return extendedProperties().has(Data::flag); } \
  void set##Name(bool on) { change({}).set(Data::flag, on); }
// The property is marked for false as well as for true. So setBoldFlag(false) clears Data::kBold
// but sets the override for it, and the text stays light under a bold style.
#define ODDG_OWN_TEXT_FLAG(Name, flag, property)                          \
  bool get##Name() const { return extendedProperties().has(Data::flag); } \
  void set##Name(bool on) { change({property}).set(Data::flag, on); }
  // Those declared with ODDG_TEXT_FLAG change the flag alone and mark no property.
  ODDG_TEXT_FLAG(AbsoluteSpacingFlag, kAbsoluteSpacing)
  ODDG_TEXT_FLAG(FixedWidthSpacingFlag, kFixedWidthSpacing)
  ODDG_TEXT_FLAG(VerticalFlag, kVertical)
  ODDG_TEXT_FLAG(Flag5, kFlag5)
  ODDG_TEXT_FLAG(Flag6, kFlag6)
  ODDG_TEXT_FLAG(Flag7, kFlag7)
  ODDG_TEXT_FLAG(OffsetFlag, kOffset)
  ODDG_TEXT_FLAG(CodePageFlag, kCodePage)
  ODDG_TEXT_FLAG(BackgroundFlag, kBackground)
  ODDG_TEXT_FLAG(Flag14, kFlag14)
  ODDG_TEXT_FLAG(TextStyleFlag, kTextStyle)
  ODDG_TEXT_FLAG(StyleOverridesFlag, kStyleOverrides)
  ODDG_TEXT_FLAG(ExtLengthFlag, kExtLength)
  ODDG_TEXT_FLAG(Flag27, kFlag27)
  ODDG_OWN_TEXT_FLAG(UnderlineFlag, kUnderline, OdDgTextStyleOverrideFlags::kUnderline)
  ODDG_OWN_TEXT_FLAG(SlantFlag, kSlanted, kSlant)
  ODDG_OWN_TEXT_FLAG(BigFontFlag, kBigFont, OdDgTextStyleOverrideFlags::kBigFont)
  ODDG_OWN_TEXT_FLAG(SubscriptFlag, kSubscript, OdDgTextStyleOverrideFlags::kSubscript)
  ODDG_OWN_TEXT_FLAG(SuperscriptFlag, kSuperscript, OdDgTextStyleOverrideFlags::kSuperscript)
  ODDG_OWN_TEXT_FLAG(OverlineFlag, kOverline, OdDgTextStyleOverrideFlags::kOverline)
  ODDG_OWN_TEXT_FLAG(BoldFlag, kBold, OdDgTextStyleOverrideFlags::kBold)
  ODDG_OWN_TEXT_FLAG(UnderlineStyleFlag, kUnderlineStyle,
                     OdDgTextStyleOverrideFlags::kUnderlineStyle)
  ODDG_OWN_TEXT_FLAG(OverlineStyleFlag, kOverlineStyle, OdDgTextStyleOverrideFlags::kOverlineStyle)
  ODDG_OWN_TEXT_FLAG(FullJustificationFlag, kFullJustification,
                     OdDgTextStyleOverrideFlags::kFullJustification)
  ODDG_OWN_TEXT_FLAG(ColorFlag, kColor, kColorFlag)
  ODDG_OWN_TEXT_FLAG(SpacingFactorFlag, kSpacingFactor, OdDgTextStyleOverrideFlags::kSpacingFactor)
  ODDG_OWN_TEXT_FLAG(BackwardsFlag, kBackwards, OdDgTextStyleOverrideFlags::kBackwards)
  ODDG_OWN_TEXT_FLAG(UpsideDownFlag, kUpsideDown, OdDgTextStyleOverrideFlags::kUpsideDown)
#undef ODDG_TEXT_FLAG
#undef ODDG_OWN_TEXT_FLAG

  // --- values; setting one switches on what it belongs to
  enum SpacingType { kNormalSpacing = 0, kAbsolute = 1, kFixedWidth = 2, kFactor = 3 };
  // The type, if asked for, comes from three flags. If more than one is set, absolute goes before
  // fixed width, and that before factor.
  double getCharacterSpacing(int* type = nullptr) const;
  void setCharacterSpacing(double value, int type);
  int getLineSpacingType() const { return int(extendedProperties().get(Data::kLineSpacingType)); }
  // The number is passed on without a range check here.
  void setLineSpacingType(int type);
  double getSlant() const { return extendedProperties().slant; }
  void setSlant(double angle);
  // Like the other value getters, this doesn't look at the flag: ask getUnderlineFlag() whether
  // the offset applies.
  double getUnderlineOffset() const { return extendedProperties().underlineOffset; }
  void setUnderlineOffset(double offset);
  double getOverlineOffset() const { return extendedProperties().overlineOffset; }
  void setOverlineOffset(double offset);
  OdGePoint2d getOffset() const { return extendedProperties().offset; }  // along and across
  void setOffset(const OdGePoint2d& offset);
  uint32_t getCodePage() const { return extendedProperties().codePage; }
  // Switches the code page flag on but marks no override, and so does setExtLength() with its own
  // flag.
  void setCodePage(uint32_t windowsNumber);
  double getExtLength() const { return extendedProperties().extLength; }
  void setExtLength(double length);
  // Of a text that ends a line. More than one: empty lines follow.
  int getLineEndCount() const { return int(extendedProperties().get(Data::kLineEndCount)); }
  // The count must not be negative, since the cast to uint32_t would turn -1 into 4294967295.
  void setLineEndCount(int count) { change({}).set(Data::kLineEndCount, uint32_t(count)); }
  uint32_t getBigFont() const { return extendedProperties().bigFont; }
  // 0 switches the big font off and any other number switches it on. Either way the property is
  // marked as overridden.
  virtual void setBigFont(uint32_t font);
  uint32_t getTextStyleId() const { return extendedProperties().textStyleId; }
  // Unlike in setBigFont(), 0 isn't special: the text style flag is set for any id.
  virtual void setTextStyleId(uint32_t entryId);

  // Parts of a stacked fraction.
  enum FractionSection { kNoFraction = 0, kNumerator = 1, kDenominator = 2 };
  // 1 has no name here. getFractionType() returns the stored number as an int, so callers can't
  // rely on getting one of these two.
  enum FractionType { kStacked = 0, kSideBySide = 2 };
  int getFractionSection() const { return int(extendedProperties().get(Data::kFractionSection)); }
  // The three fraction setters mark no override, and negative numbers would wrap here as well.
  void setFractionSection(int v) { change({}).set(Data::kFractionSection, uint32_t(v)); }
  // 0 top, 1 centre, 2 bottom
  int getFractionAlignment() const {
    return int(extendedProperties().get(Data::kFractionAlignment));
  }
  void setFractionAlignment(int v) { change({}).set(Data::kFractionAlignment, uint32_t(v)); }
  int getFractionType() const { return int(extendedProperties().get(Data::kFractionType)); }
  void setFractionType(int v) { change({}).set(Data::kFractionType, uint32_t(v)); }

  // This is a copy: changes to it reach the text only through setUnderlineStyle().
  SymbologyRecord getUnderlineStyle() const { return extendedProperties().underline; }
  void setUnderlineStyle(const SymbologyRecord& style);
  SymbologyRecord getOverlineStyle() const { return extendedProperties().overline; }
  void setOverlineStyle(const SymbologyRecord& style);
  SymbologyRecord getBackgroundBorder() const { return extendedProperties().backgroundBorder; }
  uint32_t getBackgroundFillColor() const { return extendedProperties().backgroundFillColor; }
  OdGePoint2d getBackgroundPadding() const {
    return {extendedProperties().backgroundPaddingX, extendedProperties().backgroundPaddingY};
  }
  // The single parts of the three styles have getters only. To change one, take the whole record,
  // change it there and hand it back to its setter.
  uint32_t getBackgroundBorderColor() const { return extendedProperties().backgroundBorder.color; }
  uint32_t getBackgroundBorderLineStyle() const {
    return extendedProperties().backgroundBorder.lineStyle;
  }
  uint32_t getBackgroundBorderWeight() const {
    return extendedProperties().backgroundBorder.lineWeight;
  }
  uint32_t getUnderlineColor() const { return extendedProperties().underline.color; }
  uint32_t getUnderlineLineStyle() const { return extendedProperties().underline.lineStyle; }
  uint32_t getUnderlineWeight() const { return extendedProperties().underline.lineWeight; }
  uint32_t getOverlineColor() const { return extendedProperties().overline.color; }
  uint32_t getOverlineLineStyle() const { return extendedProperties().overline.lineStyle; }
  uint32_t getOverlineWeight() const { return extendedProperties().overline.lineWeight; }
  // Replaces everything about the background and switches it on, so pass the present values for
  // what should stay. setBackgroundFlag(false) switches it off again.
  void setBackground(const SymbologyRecord& border, uint32_t fillColor, const OdGePoint2d& padding);

 protected:
  // Every change goes through here.
  virtual TextExtendedPropertiesData& editExtendedProperties() = 0;
  // With an empty list nothing is marked and the data is just returned for writing, as
  // setLineEndCount() needs it.
  TextExtendedPropertiesData& change(std::initializer_list<int> ownProperties);
};
