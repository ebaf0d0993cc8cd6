// Settings that a dimension has only when it needs them, one block for each kind:
//
//   if (const auto tolerance = dimension.getOption<OdDgDimOptionTolerance>())
//   use(tolerance->getUpperValue());
#pragma once

#include <array>

#include "dgn/source/dimensions/OdDgDimFlags.h"
#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgReferenceVisitor;

class OdDgDimOption : public OdRxObject {
  ODRX_DECLARE(OdDgDimOption, OdRxObject)
  virtual int getType() const = 0;
  static OdSmartPtr<OdDgDimOption> createObject(int type);  // null for a type without a class

  virtual void fields(OdDgFiler& f) = 0;
  void readData(OdDgFiler f);  // eEndOfFile for one that is too short
  void writeData(OdDgFiler& f);
  virtual void scaleData(double x, double y) {}  // along and across the text
  virtual void scaleDataUniform(double factor) { scaleData(factor, factor); }
  virtual void references(OdDgReferenceVisitor& v) {}

 private:
  std::vector<uint8_t> tail_;  // what a file holds beyond the fields
};
using OdDgDimOptionPtr = OdSmartPtr<OdDgDimOption>;

#define ODDG_DIM_OPTION(Class, Type) \
  ODRX_DECLARE(Class, OdDgDimOption) \
  static constexpr int kType = Type; \
  int getType() const override { return Type; }

// Of the field kName of the option's flags.
#define ODDG_DIM_BITS(Type, Name)                          \
  Type get##Name() const { return Type(flags_[k##Name]); } \
  void set##Name(Type value) { flags_.set(k##Name, value); }

// For kinds that differ in nothing but their number.
template <class Base, int Type>
class OdDgDimOptionOf : public Base {
  ODRX_DECLARE(OdDgDimOptionOf, Base)
  static constexpr int kType = Type;
  int getType() const override { return Type; }
};
template <class Base, int Type>
OdRxClass*& OdDgDimOptionOf<Base, Type>::classSlot() {
  static OdRxClass* slot;
  return slot;
}

class OdDgDimOptionTolerance : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionTolerance, 1)
  enum Flag {
    kStackEqual = odDgBits(0),  // also two values that are equal are written above each other
    kFlagBits1And2 = odDgBits(1, 2),
    kShowSignForZero = odDgBits(3)
  };
  ODDG_DIM_BITS(bool, StackEqual)
  ODDG_DIM_BITS(bool, ShowSignForZero)
  uint32_t getFlagBits1And2() const { return flags_[kFlagBits1And2] << 1; }  // in their place
  void setFlagBits1And2(uint32_t bits) { flags_.set(kFlagBits1And2, bits >> 1); }
  ODDG_PLAIN(uint16_t, ToleranceFlags, flags_.word)
  ODDG_PLAIN(uint32_t, ToleranceFont, font_)  // 0: that of the dimension
  ODDG_PLAIN(double, TextWidth, textWidth_)
  ODDG_PLAIN(double, TextHeight, textHeight_)
  ODDG_PLAIN(double, LowerValue, lowerValue_)
  ODDG_PLAIN(double, UpperValue, upperValue_)
  ODDG_PLAIN(double, HorizontalSeparation, horizontalSeparation_)
  ODDG_PLAIN(double, VerticalSeparation, verticalSeparation_)
  ODDG_PLAIN(uint16_t, PlusMinusChar, plusMinusChar_)
  ODDG_PLAIN(uint16_t, PrefixChar, prefixChar_)
  ODDG_PLAIN(uint16_t, SuffixChar, suffixChar_)  // 0: the usual one, or none
  void fields(OdDgFiler& f) override;
  void scaleData(double x, double y) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  OdDgDimBits<Flag> flags_;
  uint32_t font_ = 0;
  double textWidth_ = 0.75, textHeight_ = 1;
  double lowerValue_ = 0, upperValue_ = 0;
  double horizontalSeparation_ = 0.5, verticalSeparation_ = 0.5;
  uint16_t plusMinusChar_ = 0, prefixChar_ = 0, suffixChar_ = 0;
  uint16_t kept_ = 0;
};

// What is drawn in place of the usual terminators.
class OdDgDimOptionTerminators : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionTerminators, 2)
  enum Replacement { kNone = 0, kSymbol = 1, kCell = 2, kScaledCell = 3 };
  Replacement getReplacement(OdDgDimTerminator t) const;
  void setReplacement(OdDgDimTerminator t, Replacement r);

  // Of the symbol, or of the shared cell's definition: both take the same place.
  uint32_t getSymbolChar(OdDgDimTerminator t) const { return uint32_t(value(t)); }
  uint32_t getSymbolFont(OdDgDimTerminator t) const { return uint32_t(value(t) >> 32); }
  void setSymbol(OdDgDimTerminator t, uint32_t character, uint16_t font) {
    value(t) = uint64_t(font) << 32 | character;
  }
  uint64_t getCellId(OdDgDimTerminator t) const { return value(t); }
  void setCellId(OdDgDimTerminator t, uint64_t handle) { value(t) = handle; }
  ODDG_PLAIN(double, TerminatorScale, terminatorScale_)  // of scaled cells
  // The same by name. Setting a character clears the font.
#define ODDG_TERMINATOR(Name)                                                             \
  Replacement get##Name##Type() const { return getReplacement(kDim##Name); }              \
  void set##Name##Type(Replacement type) { setReplacement(kDim##Name, type); }            \
  uint32_t get##Name##SymbolChar() const { return getSymbolChar(kDim##Name); }            \
  void set##Name##SymbolChar(uint32_t character) { setSymbol(kDim##Name, character, 0); } \
  uint32_t get##Name##SymbolFont() const { return getSymbolFont(kDim##Name); }            \
  void set##Name##SymbolFont(uint16_t font) {                                             \
    setSymbol(kDim##Name, getSymbolChar(kDim##Name), font);                               \
  }                                                                                       \
  uint64_t get##Name##CellId() const { return getCellId(kDim##Name); }                    \
  void set##Name##CellId(uint64_t handle) { setCellId(kDim##Name, handle); }
  ODDG_TERMINATOR(Arrow)
  ODDG_TERMINATOR(Stroke)
  ODDG_TERMINATOR(Origin)
  ODDG_TERMINATOR(Dot)
#undef ODDG_TERMINATOR
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  double terminatorScale_ = 1;
  uint64_t& value(OdDgDimTerminator t) { return values_[t - kDimArrow]; }
  uint64_t value(OdDgDimTerminator t) const { return values_[t - kDimArrow]; }
  uint16_t types_ = 0;
  uint32_t kept_ = 0;
  uint64_t values_[4] = {};
};

class OdDgDimOptionSymbol : public OdDgDimOption {
  ODRX_DECLARE(OdDgDimOptionSymbol, OdDgDimOption)
  ODDG_PLAIN(uint16_t, SymbolChar, symbolChar_)
  ODDG_PLAIN(uint32_t, SymbolFont, symbolFont_)
  void fields(OdDgFiler& f) override {
    f.u16(symbolChar_);
    f.u32(symbolFont_);
  }
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint16_t symbolChar_ = 0;
  uint32_t symbolFont_ = 0;
};
using OdDgDimOptionPrefixSymbol = OdDgDimOptionOf<OdDgDimOptionSymbol, 3>;
using OdDgDimOptionSuffixSymbol = OdDgDimOptionOf<OdDgDimOptionSymbol, 4>;
using OdDgDimOptionDiameterSymbol = OdDgDimOptionOf<OdDgDimOptionSymbol, 7>;
// Before and behind an alternate value.
using OdDgDimOptionAltPrefixSeparator = OdDgDimOptionOf<OdDgDimOptionSymbol, 16>;
using OdDgDimOptionAltSuffixSeparator = OdDgDimOptionOf<OdDgDimOptionSymbol, 17>;

// 0: no character.
class OdDgDimOptionPrefixSuffix : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionPrefixSuffix, 8)
  ODDG_PLAIN(uint16_t, PrefixChar, prefixChar_)
  ODDG_PLAIN(uint16_t, SuffixChar, suffixChar_)  // of the whole text
  ODDG_PLAIN(uint16_t, PrimaryPrefixChar, primaryPrefixChar_)
  ODDG_PLAIN(uint16_t, PrimarySuffixChar, primarySuffixChar_)
  ODDG_PLAIN(uint16_t, SecondaryPrefixChar, secondaryPrefixChar_)
  ODDG_PLAIN(uint16_t, SecondarySuffixChar, secondarySuffixChar_)
  void fields(OdDgFiler& f) override;

 private:
  uint16_t prefixChar_ = 0, suffixChar_ = 0;
  uint16_t primaryPrefixChar_ = 0, primarySuffixChar_ = 0;
  uint16_t secondaryPrefixChar_ = 0, secondarySuffixChar_ = 0;
  uint16_t kept_ = 0;
};

// The labels of the units lie in string linkages of the dimension.
class OdDgDimOptionUnits : public OdDgDimOption {
  ODRX_DECLARE(OdDgDimOptionUnits, OdDgDimOption)
  bool getUnitsFlag() const { return flags_ & 1; }
  void setUnitsFlag(bool on) { flags_ = uint16_t((flags_ & ~1) | int(on)); }
  ODDG_PLAIN(double, UnitsValue, unitsValue_)
  // A base or a system that is unknown counts as 0.
  OdDgModelUnitDescription getMasterUnit() const { return narrowed(masterUnit_); }
  void setMasterUnit(const OdDgModelUnitDescription& unit) { masterUnit_ = narrowed(unit); }
  OdDgModelUnitDescription getSubUnit() const { return narrowed(subUnit_); }
  void setSubUnit(const OdDgModelUnitDescription& unit) { subUnit_ = narrowed(unit); }
  void fields(OdDgFiler& f) override;

 private:
  static OdDgModelUnitDescription narrowed(OdDgModelUnitDescription unit);
  double unitsValue_ = 0;
  OdDgModelUnitDescription masterUnit_, subUnit_;
  uint16_t flags_ = 0;
  uint32_t words_[2] = {}, kept_ = 0;
};
using OdDgDimOptionPrimaryUnits = OdDgDimOptionOf<OdDgDimOptionUnits, 9>;
using OdDgDimOptionSecondaryUnits = OdDgDimOptionOf<OdDgDimOptionUnits, 10>;

// Each value counts only where it is said to.
class OdDgDimOptionTerminatorSymbology : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionTerminatorSymbology, 11)
  enum Flag { kUseStyle = odDgBits(0), kUseWeight = odDgBits(1), kUseColor = odDgBits(2) };
  ODDG_DIM_BITS(bool, UseStyle)
  ODDG_DIM_BITS(bool, UseWeight)
  ODDG_DIM_BITS(bool, UseColor)
  ODDG_PLAIN(uint32_t, Style, symbology_.lineStyle)
  ODDG_PLAIN(uint32_t, Weight, symbology_.lineWeight)
  ODDG_PLAIN(uint32_t, Color, symbology_.color)
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  OdDgDimBits<Flag> flags_;
  SymbologyRecord symbology_;
};

// How the view was turned that the dimension was made in.
class OdDgDimOptionView : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionView, 12)
  OdGeMatrix3d getRotation(bool is3d) const;
  void setRotation(const OdGeMatrix3d& rotation, bool is3d);
  // As they are stored; the matrix has them by rows, and is not the rotation in the plane.
  const std::array<double, 4>& getRotation() const { return values_; }
  void setRotation(const std::array<double, 4>& values) { values_ = values; }
  OdGeMatrix2d getRotationMatrix2d() const;
  void setRotationMatrix2d(const OdGeMatrix2d& m);
  void fields(OdDgFiler& f) override;

 private:
  uint16_t kept_[3] = {};
  std::array<double, 4> values_{1, 0, 0, 0};
};

// Another way to write values that are greater or less than the threshold.
class OdDgDimOptionAltFormat : public OdDgDimOption {
  ODRX_DECLARE(OdDgDimOptionAltFormat, OdDgDimOption)
  enum Flag {
    kAccuracy = odDgBits(0, 8),
    kFormat = odDgBits(8, 3),   // in place of OdDgDimTextFormat::kPrimaryFormat
    kFormatBit = odDgBits(11),  // and OdDgDimTextInfo::kPrimaryFormatBit
    kOrEqual = odDgBits(12),
    kShowZeroMaster = odDgBits(13),
    kGreaterThan = odDgBits(14),
    kHideZeroSub = odDgBits(15)
  };
  ODDG_DIM_BITS(uint32_t, Accuracy)
  ODDG_DIM_BITS(uint32_t, Format)
  ODDG_DIM_BITS(bool, FormatBit)
  ODDG_DIM_BITS(bool, OrEqual)
  ODDG_DIM_BITS(bool, ShowZeroMaster)
  ODDG_DIM_BITS(bool, GreaterThan)
  ODDG_DIM_BITS(bool, HideZeroSub)
  ODDG_PLAIN(double, Threshold, threshold_)
  void fields(OdDgFiler& f) override {
    f.u16(flags_.word);
    f.u32(kept_);
    f.real(threshold_);
  }
  void scaleDataUniform(double factor) override { threshold_ *= factor; }

 private:
  OdDgDimBits<Flag> flags_;
  double threshold_ = 0;
  uint32_t kept_ = 0;
};
using OdDgDimOptionPrimaryAltFormat = OdDgDimOptionOf<OdDgDimOptionAltFormat, 13>;
using OdDgDimOptionSecondaryAltFormat = OdDgDimOptionOf<OdDgDimOptionAltFormat, 15>;

// How a text that lies off its line is joined to it.
class OdDgDimOptionOffset : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionOffset, 14)
  enum ChainType { kNoChain = 0, kLine = 1, kArc = 2, kCurve = 3 };
  enum Flag {
    kTerminator = odDgBits(0, 4),  // OdDgDimTerminator
    kChainType = odDgBits(4, 4),
    kElbow = odDgBits(8),
    kAlignment = odDgBits(9, 2),  // 0 automatic, 1 left, 2 right of the text
    kFlag11 = odDgBits(11)
  };
  ODDG_DIM_BITS(uint32_t, Terminator)
  ODDG_DIM_BITS(uint32_t, ChainType)
  ODDG_DIM_BITS(uint32_t, Alignment)
  ODDG_DIM_BITS(bool, Elbow)
  ODDG_DIM_BITS(bool, Flag11)
  void fields(OdDgFiler& f) override {
    f.u16(kept_);
    f.u16(flags_.word);
  }

 private:
  OdDgDimBits<Flag> flags_;
  uint16_t kept_ = 0;
};

// Where a shared cell lies that shows the dimension as it was when another program drew it. In
// UORs.
class OdDgDimOptionProxyCell : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionProxyCell, 18)
  ODDG_PLAIN(OdGePoint3d, Origin, origin_)
  ODDG_PLAIN(OdGeMatrix3d, RotationMatrix, rotation_)
  ODDG_PLAIN(uint16_t, CellWord, cellWord_)  // the sum of the record that the cell shows
  void fields(OdDgFiler& f) override;

 private:
  OdGePoint3d origin_;
  OdGeMatrix3d rotation_;
  uint16_t cellWord_ = 0;
  uint16_t keptBefore_[3] = {}, keptBehind_[3] = {};
};

#undef ODDG_DIM_BITS

void registerDgDimOptions();
