// Settings that a dimension has only when it needs them, one block for each kind:
//
//   if (const auto tolerance = dimension.getOption<OdDgDimOptionTolerance>())
//   use(tolerance->upperValue);
#pragma once

#include "dgn/source/dimensions/OdDgDimFlags.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgReferenceVisitor;

class OdDgDimOption : public OdRxObject {
  ODRX_DECLARE(OdDgDimOption, OdRxObject)
  virtual int getType() const = 0;
  static OdSmartPtr<OdDgDimOption> createObject(int type);  // null for a type without a class

  virtual void fields(OdDgFiler& f) = 0;
  void readBlock(OdDgFiler f);  // eEndOfFile for one that is too short
  void writeBlock(OdDgFiler& f);
  virtual void scaleData(double x, double y) {}  // along and across the text
  virtual void references(OdDgReferenceVisitor& v) {}

 private:
  std::vector<uint8_t> tail_;  // what a file holds beyond the fields
};
using OdDgDimOptionPtr = OdSmartPtr<OdDgDimOption>;

#define ODDG_DIM_OPTION(Class, Type) \
  ODRX_DECLARE(Class, OdDgDimOption) \
  static constexpr int kType = Type; \
  int getType() const override { return Type; }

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
  OdDgDimBits<Flag> flags;
  uint32_t font = 0;  // 0: that of the dimension
  double textWidth = 0.75, textHeight = 1;
  double lowerValue = 0, upperValue = 0;
  double horizontalSeparation = 0.5, verticalSeparation = 0.5;
  uint16_t plusMinusChar = 0, prefixChar = 0, suffixChar = 0;  // 0: the usual one, or none
  void fields(OdDgFiler& f) override;
  void scaleData(double x, double y) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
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
  double terminatorScale = 1;  // of scaled cells
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint64_t& value(OdDgDimTerminator t) { return values_[t - kDimArrow]; }
  uint64_t value(OdDgDimTerminator t) const { return values_[t - kDimArrow]; }
  uint16_t types_ = 0;
  uint32_t kept_ = 0;
  uint64_t values_[4] = {};
};

class OdDgDimOptionSymbol : public OdDgDimOption {
  ODRX_DECLARE(OdDgDimOptionSymbol, OdDgDimOption)
  uint16_t symbolChar = 0;
  uint32_t symbolFont = 0;
  void fields(OdDgFiler& f) override { f.u16(symbolChar), f.u32(symbolFont); }
  void references(OdDgReferenceVisitor& v) override;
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
  uint16_t prefixChar = 0, suffixChar = 0;  // of the whole text
  uint16_t primaryPrefixChar = 0, primarySuffixChar = 0;
  uint16_t secondaryPrefixChar = 0, secondarySuffixChar = 0;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t kept_ = 0;
};

// The labels of the units lie in string linkages of the dimension.
class OdDgDimOptionUnits : public OdDgDimOption {
  ODRX_DECLARE(OdDgDimOptionUnits, OdDgDimOption)
  bool getUnitsFlag() const { return flags_ & 1; }
  void setUnitsFlag(bool on) { flags_ = uint16_t((flags_ & ~1) | int(on)); }
  double unitsValue = 0;
  OdDgModelUnitDescription masterUnit, subUnit;
  void fields(OdDgFiler& f) override;

 private:
  uint16_t flags_ = 0;
  uint32_t words_[2] = {}, kept_ = 0;
};
using OdDgDimOptionPrimaryUnits = OdDgDimOptionOf<OdDgDimOptionUnits, 9>;
using OdDgDimOptionSecondaryUnits = OdDgDimOptionOf<OdDgDimOptionUnits, 10>;

// Each value counts only where it is said to.
class OdDgDimOptionTerminatorSymbology : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionTerminatorSymbology, 11)
  enum Flag { kUseStyle = odDgBits(0), kUseWeight = odDgBits(1), kUseColor = odDgBits(2) };
  OdDgDimBits<Flag> flags;
  SymbologyRecord symbology;
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};

// How the view was turned that the dimension was made in.
class OdDgDimOptionView : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionView, 12)
  OdGeMatrix3d getRotation(bool is3d) const;
  void setRotation(const OdGeMatrix3d& rotation, bool is3d);
  void fields(OdDgFiler& f) override;

 private:
  uint16_t kept_[3] = {};
  double values_[4] = {1, 0, 0, 0};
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
  OdDgDimBits<Flag> flags;
  double threshold = 0;
  void fields(OdDgFiler& f) override { f.u16(flags.word), f.u32(kept_), f.real(threshold); }
  void scaleData(double x, double y) override { threshold *= x; }

 private:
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
  OdDgDimBits<Flag> flags;
  void fields(OdDgFiler& f) override { f.u16(kept_), f.u16(flags.word); }

 private:
  uint16_t kept_ = 0;
};

// Where a shared cell lies that shows the dimension as it was when another program drew it. In
// UORs.
class OdDgDimOptionProxyCell : public OdDgDimOption {
  ODDG_DIM_OPTION(OdDgDimOptionProxyCell, 18)
  OdGePoint3d origin;
  OdGeMatrix3d rotation;
  uint16_t cellWord = 0;  // the sum of the record that the cell shows
  void fields(OdDgFiler& f) override;

 private:
  uint16_t keptBefore_[3] = {}, keptBehind_[3] = {};
};

void registerDgDimOptions();
