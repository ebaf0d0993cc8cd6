// How dimensions write numbers: settings and a value go in, texts come out.
//
//   OdDgDimLinearTextData text;
//   text.accuracy = 130;  // two decimals
//   text.formatValue(3.14159);
//   text.valueText;  // "3.14"
//
// A value is rounded once, in the smallest unit that is shown, so that no part of its text
// contradicts another one. Accuracies are those of OdDgDimTextFormat.
#pragma once

#include "dgn/source/DgDefsInternal.h"

struct OdDgDimLinearTextData {
  enum FormatMode {
    kMaster = 0,
    kMasterLabel = 2,
    kMasterLabelSubLabel = 3,
    kMasterDashSub = 5,
    kMasterLabelDashSubLabel = 7,
    kSub = 9,
    kSubLabel = 11
  };
  int formatMode = kMaster;
  OdDgModelUnitDescription masterUnit, subUnit;  // a value of 1 is numerator / denominator of these
  uint32_t accuracy = 0;
  bool noFractionReduction = false, leadingZero = false, trailingZeros = false;
  bool showZeroMaster = false, showZeroSub = false;
  bool decimalComma = false;  // of metric units, as are the separators
  enum Separator { kNoSeparator, kSpace, kMark };
  int thousandsSeparator = kNoSeparator;
  bool showSign = false;  // also of positive values
  int zeroSign = 1;       // then, -1 gives a value of 0 a minus
  bool stackedFraction = false;
  bool spaceBeforeLabel = false;  // behind a fraction

  // A * in it stands for the value. Without one, it is shown in place of value and value marks.
  OdString templateText = "*";
  OdString prefix, suffix, valuePrefix, valueSuffix;

  // A fraction that isn't stacked is part of the value's text, and so is what follows it.
  OdString valueText, numeratorText, denominatorText, afterFractionText;

  void formatValue(double value);

 private:
  struct Number;
  bool format(double value);  // without its sign; answers whether 0 is shown
  void formatNumber(const Number& number, bool isMetric, const OdString& label, bool zeroWhole);
  bool formatMasterSubUnits(double master, double sub, const OdString& masterLabel,
                            const OdString& subLabel, const OdString& separator);
};

struct OdDgDimAngularTextData {
  enum Mode { kDegrees, kDegreesMinutes, kDegreesMinutesSeconds, kCentesimal, kRadians };
  int angleMode = kDegrees;
  uint32_t accuracy = 0;  // decimals only
  bool leadingZero = false, trailingZeros = false;
  OdString templateText = "*";
  OdString valueText;
  void formatValue(double radians);
};

// The accuracy with a number of decimals; four for numbers that aren't from 0 to 6.
uint32_t odDgAccuracyOfDecimals(int decimals);

// The symbols before and behind a value: 1 diameter, 2 R, 3 square, 4 SR, 5 S and diameter.
OdString makeSymbolText(uint32_t kind);
constexpr char16_t kDimSquare = 0x25A1;
