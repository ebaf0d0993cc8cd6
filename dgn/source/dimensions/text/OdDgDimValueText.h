// What a dimension says about a measured value: which numbers, in which units and form, and where
// they stand.
#pragma once

#include "dgn/source/dimensions/text/OdDgDimTextBlock.h"
#include "dgn/source/dimensions/text/OdDgDimTextDraw.h"

class OdDgDimValueText {
 public:
  OdDgDimValueText(const OdDgDimension& dimension, int pointIndex, OdDgDimTextDraw::Use use);

  OdDgDimTextDraw::Kind getKind() const;
  // A length in the units of the model, or an angle.
  OdDgDimTextBlock layOut(double value);
  // The value alone, for texts that hold it somewhere. Without stacked fractions.
  OdString format(double value) const;
  // How a length is written, which may depend on the length.
  OdDgDimLinearTextData settingsOf(double length, bool isSecondary) const;
  // Where the line runs that parts the two units, at Y 0. Of the last layout.
  double separatorStart = 0, separatorEnd = 0;
  bool hasTolerance() const { return tolerance_ != kNone; }  // or limits
  bool hasSymbols() const { return !prefixSymbol_.isEmpty() || !suffixSymbol_.isEmpty(); }

 private:
  enum Tolerance { kNone, kEqual, kStacked, kLimits };  // in the order of the kinds
  struct Side {                                         // the first or the second unit
    bool isSecondary;
    OdDgDimLinearTextData settings;
    double unitFactor;  // units of the model in one of the side's
  };
  Tolerance chooseTolerance() const;
  Side side(bool isSecondary) const;
  OdDgDimLinearTextData toleranceSettings(const Side& side) const;
  void applyAlternateFormat(OdDgDimLinearTextData& settings, const Side& side, double value) const;
  OdString templateOf(std::initializer_list<int> texts, bool isSecondary = false) const;

  OdDgDimTextBlock symbol(const OdString& text) const;
  // The test value is compared with the threshold of the alternate format.
  OdDgDimTextBlock number(OdDgDimLinearTextData settings, const Side& side, double value,
                          double testValue, const OdDgDimTextFace& face) const;
  OdDgDimAngularTextData angleSettings() const;
  OdDgDimTextBlock row(const Side& side, double value) const;
  OdDgDimTextBlock withTolerance(OdDgDimTextBlock value, const Side& side) const;
  OdDgDimTextBlock limits(const Side& side, double value) const;

  const OdDgDimension& dimension_;
  const OdDgDimPoint& point_;
  const OdDgDimTextInfo info_;
  const OdDgDimTextFormat format_;
  const OdDgDimTextDraw::Use use_;
  const OdSmartPtr<OdDgDimOptionTolerance> option_;  // of the tolerance; may be null
  const bool isAngle_, isDoubleUnit_;
  const Tolerance tolerance_;
  const OdDgDimTextFace face_;  // of the value
  // Of the model; unit_ is the length of 1 in the dimension, in its master units.
  OdDgModelUnitDescription masterUnit_{1, 2, 1, 1, ""}, subUnit_ = masterUnit_;
  double unit_ = 1;
  double toleranceUnit_ = 1;  // tolerances of lengths count the first unit
  OdString prefixSymbol_, suffixSymbol_;
};
