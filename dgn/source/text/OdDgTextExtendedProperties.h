// What texts and text nodes share: their place, font and size, and how their letters look. Each
// property that is set here is marked as the element's own, so that it no longer follows the text
// style.
#pragma once

#include "dgn/source/elements/OdDgTwoForms.h"
#include "dgn/source/text/OdDgTextStyleOverrideFlags.h"
#include "dgn/source/text/TextExtendedPropertiesData.h"

class OdDgTextStyleTableRecord;
struct OdGiTextStyle;
struct TextStyleData;

// The point of a text's box that its justification code names.
struct OdDgTextAnchor {
  double along = 0;  // 0 left, 0.5 centre, 1 right
  double up = 0;     // 0 bottom, 0.5 middle, 1 top; from the base line where that is asked for
  bool isBaseline = false;
  bool isKnown = true;
  explicit OdDgTextAnchor(int justification);
};

class OdDgTextExtendedProperties : public OdDgGraphicsElement, public OdDgTextStyleOverrideFlags {
  ODRX_DECLARE(OdDgTextExtendedProperties, OdDgGraphicsElement)
  using Data = TextExtendedPropertiesData;

  // --- place
  OdGePoint3d getOrigin() const { return origin_; }
  void setOrigin(const OdGePoint3d& origin);
  ODDG_VALUE(double, RotationAngle, orientation_.angle)                   // of the 2D form
  ODDG_VALUE(OdGeQuaternion, Rotation, orientation_.quaternion)           // of the 3D form
  OdGeMatrix3d getAxes() const { return orientation_.axes(is3dForm()); }  // of either
  void setAxes(const OdGeMatrix3d& axes);

  // --- font and size. A font that the design doesn't have changes nothing.
  uint32_t getFontEntryId() const { return fontEntryId_; }
  void setFontEntryId(uint32_t font);
  uint32_t getJustification() const { return justification_; }
  void setJustification(uint32_t code);
  // The width and height of a character. A negative width is drawn backwards, a negative height
  // upside down.
  double getLengthMultiplier() const { return lengthMultiplier_ * kMultiplierUnit; }
  void setLengthMultiplier(double width) {
    setMultiplier(lengthMultiplier_, width, kLengthMultiplier);
  }
  double getHeightMultiplier() const { return heightMultiplier_ * kMultiplierUnit; }
  void setHeightMultiplier(double height) {
    setMultiplier(heightMultiplier_, height, kHeightMultiplier);
  }
  uint32_t getColorIndex() const override;  // the text's own colour where it has one
  void setColorIndex(uint32_t index) override;

  // --- flags
#define ODDG_TEXT_FLAG(Name, flag)                                     \
  bool get##Name##Flag() const { return properties_.has(Data::flag); } \
  void set##Name##Flag(bool on) { change({}).set(Data::flag, on); }
#define ODDG_OWN_TEXT_FLAG(Name, flag, property)                       \
  bool get##Name##Flag() const { return properties_.has(Data::flag); } \
  void set##Name##Flag(bool on) { change({property}).set(Data::flag, on); }
  ODDG_TEXT_FLAG(AbsoluteSpacing, kAbsoluteSpacing)
  ODDG_TEXT_FLAG(FixedWidthSpacing, kFixedWidthSpacing)
  ODDG_TEXT_FLAG(Vertical, kVertical)
  ODDG_TEXT_FLAG(Offset, kOffset)
  ODDG_TEXT_FLAG(CodePage, kCodePage)
  ODDG_TEXT_FLAG(Background, kBackground)
  ODDG_TEXT_FLAG(TextStyle, kTextStyle)
  ODDG_TEXT_FLAG(ExtLength, kExtLength)
  ODDG_OWN_TEXT_FLAG(Underline, kUnderline, OdDgTextStyleOverrideFlags::kUnderline)
  ODDG_OWN_TEXT_FLAG(Slant, kSlanted, kSlant)
  ODDG_OWN_TEXT_FLAG(BigFont, kBigFont, OdDgTextStyleOverrideFlags::kBigFont)
  ODDG_OWN_TEXT_FLAG(Subscript, kSubscript, OdDgTextStyleOverrideFlags::kSubscript)
  ODDG_OWN_TEXT_FLAG(Superscript, kSuperscript, OdDgTextStyleOverrideFlags::kSuperscript)
  ODDG_OWN_TEXT_FLAG(Overline, kOverline, OdDgTextStyleOverrideFlags::kOverline)
  ODDG_OWN_TEXT_FLAG(Bold, kBold, OdDgTextStyleOverrideFlags::kBold)
  ODDG_OWN_TEXT_FLAG(UnderlineStyle, kUnderlineStyle, OdDgTextStyleOverrideFlags::kUnderlineStyle)
  ODDG_OWN_TEXT_FLAG(OverlineStyle, kOverlineStyle, OdDgTextStyleOverrideFlags::kOverlineStyle)
  ODDG_OWN_TEXT_FLAG(Color, kColor, kColorFlag)
  ODDG_OWN_TEXT_FLAG(SpacingFactor, kSpacingFactor, OdDgTextStyleOverrideFlags::kSpacingFactor)
  ODDG_OWN_TEXT_FLAG(Backwards, kBackwards, OdDgTextStyleOverrideFlags::kBackwards)
  ODDG_OWN_TEXT_FLAG(UpsideDown, kUpsideDown, OdDgTextStyleOverrideFlags::kUpsideDown)
#undef ODDG_TEXT_FLAG
#undef ODDG_OWN_TEXT_FLAG
  bool getExtFlag20() const { return properties_.has(Data::kExtFlag20); }  // full justification
  void setExtFlag20(bool on) { change({kExtFlag20}).set(Data::kExtFlag20, on); }

  // --- values; setting one switches on what it belongs to
  enum SpacingType { kNormalSpacing = 0, kAbsolute = 1, kFixedWidth = 2, kFactor = 3 };
  double getCharacterSpacing(int* type = nullptr) const;
  void setCharacterSpacing(double value, int type);
  int getLineSpacingType() const { return int(properties_.get(Data::kLineSpacingType)); }
  void setLineSpacingType(int type);
  double getSlant() const { return properties_.slant; }
  void setSlant(double angle);
  double getUnderlineOffset() const { return properties_.underlineOffset; }
  void setUnderlineOffset(double offset);
  double getOverlineOffset() const { return properties_.overlineOffset; }
  void setOverlineOffset(double offset);
  OdGePoint2d getOffset() const { return properties_.offset; }  // along and across the text
  void setOffset(const OdGePoint2d& offset);
  uint32_t getCodePage() const { return properties_.codePage; }
  void setCodePage(uint32_t windowsNumber);
  double getExtLength() const { return properties_.extLength; }
  void setExtLength(double length);
  // Numbers that the design doesn't have change nothing.
  uint32_t getBigFont() const { return properties_.bigFont; }
  void setBigFont(uint32_t font);
  uint32_t getTextStyleId() const { return properties_.textStyleId; }
  void setTextStyleId(uint32_t entryId);

  SymbologyRecord getUnderlineStyle() const { return properties_.underline; }
  void setUnderlineStyle(const SymbologyRecord& style);
  SymbologyRecord getOverlineStyle() const { return properties_.overline; }
  void setOverlineStyle(const SymbologyRecord& style);
  SymbologyRecord getBackgroundBorder() const { return properties_.backgroundBorder; }
  uint32_t getBackgroundFillColor() const { return properties_.backgroundFillColor; }
  OdGePoint2d getBackgroundPadding() const {
    return {properties_.backgroundPaddingX, properties_.backgroundPaddingY};
  }
  void setBackground(const SymbologyRecord& border, uint32_t fillColor, const OdGePoint2d& padding);

  const TextExtendedPropertiesData& extendedProperties() const { return properties_; }

  bool getOverride(int property) const override { return properties_.getOverride(property); }
  void setOverride(int property, bool on) override;

  // Takes over the settings of a text style, by a null id those that the design has for new texts.
  // False without a design or model to measure them in.
  bool applyTextStyle(OdDgElementId style);

  // How the letters are drawn: the text style where it says something, else what is set here.
  OdGiTextStyle getGiTextStyle() const;

  void references(OdDgReferenceVisitor& v) override;

 protected:
  static constexpr double kMultiplierUnit = 0.006;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool getElementNormal(OdGeVector3d& normal) const override;
  void attachedDataLoaded() override { properties_.load(linkages()); }
  void prepareAttachedData() override { properties_.save(editLinkages()); }

  virtual bool acceptsMultiplier(double value) const { return true; }
  virtual void scaleLengths(double along, double across);
  virtual void takeSettings(const TextStyleData& settings);
  // Both multipliers; a text that is laid flat on the way into its 2D form gets smaller.
  void multiplierFields(OdDgFiler& f);
  bool isBackwards() const { return (!is3dForm() && getBackwardsFlag()) || lengthMultiplier_ < 0; }
  bool isUpsideDown() const {
    return (!is3dForm() && getUpsideDownFlag()) || heightMultiplier_ < 0;
  }
  TextExtendedPropertiesData& change(std::initializer_list<int> ownProperties);

  uint32_t fontEntryId_ = 0;
  uint16_t justification_ = 0;
  double lengthMultiplier_ = 0, heightMultiplier_ = 0;  // in parts of kMultiplierUnit
  OdDgOrientation orientation_;
  OdGePoint3d origin_;

 private:
  void setMultiplier(double& member, double value, int property);

  TextExtendedPropertiesData properties_;
};
