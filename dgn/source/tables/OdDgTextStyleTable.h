// Text styles: named sets of text settings. A style may have a parent, from which it takes what it
// doesn't set itself. Lengths are in UORs, whatever the models of the design are in.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/linkages/OdDgTextStyleOverrideFlags.h"
#include "dgn/source/tables/OdDgTable.h"
#include "dgn/source/tables/TextStyleData.h"

struct OdGiTextStyle;

class OdDgTextStyleTableRecord : public OdDgTableRecord, public OdDgTextStyleOverrideFlags {
  ODDG_ELEMENT(OdDgTextStyleTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kTextStyles)
  OdDgTextStyleTableRecord() { header_.set(CDGDispHeader::kComponent, true); }
  OdString getName() const override { return name_; }

  // Properties that texts don't have, and the two that they call by each other's names.
  enum StyleProperty {
    kInheritedSpacing = 6,
    kAuxiliaryShort = 10,
    kStackedFractions = 33,
    kColorValue = 36,
    kColorSwitch = 38
  };

  // eInvalidInput for a style that isn't in the table, or that has this one as parent.
  uint32_t getParentTextStyleEntryId() const { return data_.parentTextStyleEntryId; }
  void setParentTextStyleEntryId(uint32_t entryId);

  // Getters answer what holds for the style, setters make the style set the property itself. A
  // colour has to be one of the palette; another one changes nothing.
#define ODDG_STYLE_VALUE(Type, Name, member, property, alsoOn) \
  Type get##Name() const { return shown(property).member; }    \
  void set##Name(const Type& value) { store(data_.member, value, property, alsoOn); }
#define ODDG_STYLE_COLOR(Name, member, property, alsoOn)              \
  uint32_t get##Name() const { return shown(property).member; }       \
  void set##Name(uint32_t index) {                                    \
    store(data_.member, index < 256 ? index : data_.member, property, \
          index < 256 ? uint32_t(alsoOn) : 0);                        \
  }
  using Data = TextStyleData;
  ODDG_STYLE_VALUE(uint16_t, Justification, justification, kJustification, 0)
  ODDG_STYLE_VALUE(uint16_t, AuxiliaryShort, auxiliaryShort, kAuxiliaryShort, 0)
  ODDG_STYLE_VALUE(uint16_t, TextNodeShort, textNodeShort, kMaxLength, 0)
  ODDG_STYLE_VALUE(uint16_t, TextDirection, textDirection, kDirection, 0)
  ODDG_STYLE_VALUE(uint32_t, FontEntryId, fontEntryId, kFont, 0)
  ODDG_STYLE_VALUE(uint32_t, BigFontEntryId, bigFontEntryId, kBigFont, 0)
  ODDG_STYLE_VALUE(double, Width, width, kLengthMultiplier, 0)
  ODDG_STYLE_VALUE(double, Height, height, kHeightMultiplier, 0)
  ODDG_STYLE_VALUE(double, LineSpacing, lineSpacing, kLineSpacing, 0)
  ODDG_STYLE_VALUE(double, CharacterSpacing, characterSpacing, kSpacingFactor, 0)
  ODDG_STYLE_VALUE(OdGePoint2d, TextOffset, textOffset, kOffset, 0)
  ODDG_STYLE_VALUE(uint32_t, BackgroundBorderLineStyle, backgroundBorder.lineStyle,
                   kBackgroundLineStyle, 0)
  ODDG_STYLE_VALUE(uint32_t, BackgroundBorderWeight, backgroundBorder.lineWeight, kBackgroundWeight,
                   0)
  ODDG_STYLE_COLOR(BackgroundBorderColor, backgroundBorder.color, kBackgroundBorderColor, 0)
  ODDG_STYLE_COLOR(BackgroundFillColor, backgroundFillColor, kBackgroundFillColor, 0)
  ODDG_STYLE_VALUE(OdGePoint2d, BackgroundBorderPadding, backgroundBorderPadding,
                   kBackgroundPadding, 0)
  ODDG_STYLE_VALUE(uint32_t, OverlineLineStyle, overline.lineStyle, kOverlineLineStyle, 0)
  ODDG_STYLE_VALUE(uint32_t, OverlineWeight, overline.lineWeight, kOverlineWeight,
                   Data::kOverlineSymbology)
  ODDG_STYLE_COLOR(OverlineColor, overline.color, kOverlineColor, 0)
  ODDG_STYLE_VALUE(double, OverlineOffset, overlineOffset, kOverlineOffset,
                   Data::kOverlineSymbology)
  ODDG_STYLE_VALUE(uint32_t, UnderlineLineStyle, underline.lineStyle, kUnderlineLineStyle,
                   Data::kUnderlineSymbology)
  ODDG_STYLE_VALUE(uint32_t, UnderlineWeight, underline.lineWeight, kUnderlineWeight,
                   Data::kUnderlineSymbology)
  ODDG_STYLE_COLOR(UnderlineColor, underline.color, kUnderlineColor, Data::kUnderlineSymbology)
  ODDG_STYLE_VALUE(double, UnderlineOffset, underlineOffset, kUnderlineOffset, 0)
#undef ODDG_STYLE_VALUE
#undef ODDG_STYLE_COLOR
  double getSlant() const { return shown(kSlant).slant; }
  void setSlant(double angle);  // also makes it italic
  uint32_t getColor() const { return shown(kColorValue).color; }
  void setColor(uint32_t index);   // also makes texts take it
  int getLineSpacingType() const;  // 2 exact from line top, 3 at least
  void setLineSpacingType(int type);

  // These answer the style's own flag, without its parent.
#define ODDG_STYLE_FLAG(Name, flag, property)                     \
  bool get##Name() const { return data_.textFlags & Data::flag; } \
  void set##Name(bool on) { storeFlag(Data::flag, on, property); }
  ODDG_STYLE_FLAG(Underline, kUnderline, kUnderline)
  ODDG_STYLE_FLAG(Overline, kOverline, kOverline)
  ODDG_STYLE_FLAG(Italic, kItalic, kSlantFlag)
  ODDG_STYLE_FLAG(Bold, kBold, kBold)
  ODDG_STYLE_FLAG(Superscript, kSuperscript, kSuperscript)
  ODDG_STYLE_FLAG(Subscript, kSubscript, kSubscript)
  ODDG_STYLE_FLAG(Background, kBackground, kBackground)
  ODDG_STYLE_FLAG(OverlineSymbology, kOverlineSymbology, kOverlineStyle)
  ODDG_STYLE_FLAG(UnderlineSymbology, kUnderlineSymbology, kUnderlineStyle)
  ODDG_STYLE_FLAG(FixedWidthSpacing, kFixedWidthSpacing, kFixedWidthSpacing)
  ODDG_STYLE_FLAG(StackedFractions, kStackedFractions, kStackedFractions)
  ODDG_STYLE_FLAG(ColorFlag, kColorFlag, kColorSwitch)
  ODDG_STYLE_FLAG(SpacingIsFactor, kSpacingIsFactor, kSpacingFactor)
  ODDG_STYLE_FLAG(FullJustification, kFullJustification, kFullJustification)
  ODDG_STYLE_FLAG(TextFlag16, kTextFlag16, kNotOverridden)
#undef ODDG_STYLE_FLAG

  bool getOverride(int property) const override { return data_.overrideFlags >> property & 1; }
  void setOverride(int property, bool on) override;

  // All settings at once, for texts that take over the style: with those of the parents.
  TextStyleData getSettings() const;
  const TextStyleData& getOwnSettings() const { return data_; }
  void setOwnSettings(const TextStyleData& settings);

  virtual OdGiTextStyle getGiTextStyle() const;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override { data_.scale(factor); }
  void storeName(const OdString& name) override { name_ = name; }

 private:
  using Ptr = OdSmartPtr<const OdDgTextStyleTableRecord>;
  static constexpr int kNotOverridden = 63;
  // The style, its parent, and so on, as far as they are there.
  std::vector<Ptr> line() const;
  TextStyleData shown(int property) const;
  void markAsOwn(int property);
  template <class T>
  void store(T& member, const T& value, int property, uint32_t alsoOn) {
    prepareWrite();
    member = value;
    data_.textFlags |= alsoOn;
    markAsOwn(property);
  }
  void storeFlag(uint32_t flag, bool on, int property);

  uint32_t linkedStyleEntryId_ = 0;
  TextStyleData data_;
  OdString name_;
};
using OdDgTextStyleTableRecordPtr = OdSmartPtr<OdDgTextStyleTableRecord>;

class OdDgTextStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgTextStyleTable, OdDgTextStyleTableRecord)
  OdDgTextStyleTable() { header_.set(CDGDispHeader::kControl, true); }
  // Styles always get the lowest free entry id. The check raises eInvalidInput for a parent or font
  // that isn't there.
  void add(OdDgTableRecord* record) override { add(record, true); }
  void add(OdDgTableRecord* record, bool checkReferences);

  // The settings for new texts, as a style of its own that is in no table.
  OdDgTextStyleTableRecordPtr getActiveTextStyle() const;
  void setActiveTextStyle(const OdDgTextStyleTableRecord* style);
  // How texts are drawn that name this style, or a style that isn't there, and a font.
  OdGiTextStyle getGiTextStyle(uint32_t entryId, uint32_t font, bool bold, bool italic) const;

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override { giveLowestFreeEntryId(record); }
};
