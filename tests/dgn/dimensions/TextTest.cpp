// What dimensions write, and where the parts of their texts stand.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/dimensions/text/OdDgDimTextData.h"
#include "dgn/source/dimensions/text/OdDgDimTextDraw.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Checks the texts that dimensions write, first as bare lengths and angles run through tables of
// formats, then as whole texts drawn from a dimension. The table tests fill a text data object,
// let it format one value and compare the string. The later tests share a fixture that builds a
// small dimension, sets options on it and draws its text at the origin into a list of drawn
// things. They compare letters and places from that list, and may ask the text object kept from
// the latest drawing for its length, height or kind.
const OdDgModelUnitDescription kMetre{1, 2, 1, 1, "m"}, kMillimetre{1, 2, 1000, 1, "mm"},
    kFoot{1, 1, 10000, 3048, "'"}, kInch{1, 1, 10000, 254, "\""};
// The inverse of the ratios in the units above, which count units per metre: 10000/3048 is about
// 3.2808 feet. Multiplying by these turns feet or inches into the metres that the formatter is
// given, so 5 * kFeet is written as 5'.
constexpr double kFeet = 0.3048, kInches = 0.0254;  // in metres

using Linear = OdDgDimLinearTextData;

// Metres with millimetres below them. The rows show how accuracy is coded: 129, 130 and 132 give
// one, two and three decimals, 128 gives up to eight, 0 whole numbers, and 1, 2, 4 and 8 give
// halves, quarters, eighths and sixteenths.
Linear decimals(uint32_t accuracy) {
  Linear t;
  t.masterUnit = kMetre;
  t.subUnit = kMillimetre;
  t.accuracy = accuracy;
  return t;
}
// Zero inches are shown but zero feet are not, so 3 inches alone give 3" while 6 feet give 6'-0".
// Rounding has to carry into the feet: 0.01 inch short of 6 feet, in eighths, is 6'-0".
Linear feetAndInches(uint32_t accuracy, int mode = Linear::kMasterLabelDashSubLabel) {
  Linear t = decimals(accuracy);
  t.masterUnit = kFoot;
  t.subUnit = kInch;
  t.formatMode = mode;
  t.showZeroSub = true;
  return t;
}
// Takes the text by value, so a row of a table can change a few settings in place without touching
// any other row.
template <class Change>
Linear with(Linear t, Change change) {
  change(t);
  return t;
}

// All that a text shows, with a stacked fraction in brackets.
OdString shown(Linear t, double value) {
  // Formatting writes its results into the members of the text, here a copy, so the row in the
  // table stays as it was.
  t.formatValue(value);
  // A stacked fraction is kept out of valueText, and whatever follows it has a member of its own:
  // 2.375 comes as "2", "3" over "8", and "m)", joined here to 2[3/8]m).
  if (!t.numeratorText.isEmpty())
    t.valueText += "[" + t.numeratorText + "/" + t.denominatorText + "]" + t.afterFractionText;
  return t.valueText;
}

TEST(DimensionNumbers, Lengths) {
  const auto zeros = [](Linear& t) { t.leadingZero = t.trailingZeros = true; };
  const auto leading = [](Linear& t) { t.leadingZero = true; };
  const auto sign = [](Linear& t) { t.showSign = true; };
  const auto label = [](Linear& t) { t.formatMode = Linear::kMasterLabel; };
  // Decimal ties go up, 0.25 with one decimal giving .3, and 2.99499999996 still counts as the tie
  // 2.995 and gives 3. Fraction ties go down: 2.75 is 5.5 halves and gives 2 1/2. A value that
  // rounds to zero loses its minus, so -0.001 is 0. Accuracy 77 cuts without rounding, 12.9 to 12.
  const struct {
    Linear text;
    // In metres, whatever unit the text is written in. A master unit with the ratio 0/0 leaves the
    // value as it is, so 2.5 stays 2.5.
    double value;
    const char* expected;
  } cases[] = {
      {decimals(130), 3.14159, "3.14"},
      {decimals(130), 2.999, "3"},
      {with(decimals(130), zeros), 2.999, "3.00"},
      {decimals(130), 2.99499999996, "3"},  // the digits and the whole part agree
      {decimals(130), 2.994, "2.99"},
      {decimals(129), 0.5, ".5"},
      {with(decimals(129), leading), 0.5, "0.5"},
      {decimals(129), -0.5, "-.5"},
      {with(decimals(129), leading), -0.5, "-0.5"},
      {decimals(130), -0.001, "0"},
      {decimals(128), 1234.123456789, "1234.12345679"},
      {decimals(129), 0.25, ".3"},
      {decimals(0), 12.4, "12"},
      {decimals(65), 12345, "1.23E+04"},
      {decimals(77), 12.9, "12"},  // no accuracy at all
      {with(decimals(129), label), 7.25, "7.3m"},
      // fractions
      {decimals(4), 2.375, "2 3/8"},
      {decimals(8), 2.5, "2 1/2"},
      {with(decimals(8), [](Linear& t) { t.noFractionReduction = true; }), 2.5, "2 8/16"},
      {decimals(2), -0.25, "-1/4"},
      {decimals(1), 2.75, "2 1/2"},
      {decimals(2), 2.99, "3"},
      {decimals(32), 0, "0"},
      {with(decimals(4),
            [](Linear& t) {
              // With a stacked fraction, the label and the suffix must come after the fraction and
              // not after the whole number.
              t.stackedFraction = true;
              t.formatMode = Linear::kMasterLabel;
              t.valueSuffix = ")";
            }),
       2.375, "2[3/8]m)"},
      // thousands, in metric units only
      {with(decimals(0), [](Linear& t) { t.thousandsSeparator = Linear::kMark; }), 1234567,
       "1,234,567"},
      {with(decimals(129),
            [](Linear& t) {
              t.thousandsSeparator = Linear::kMark;
              // The decimal comma also changes the mark between thousands to a point, so that the
              // two can't be confused: 1.234.567,5.
              t.decimalComma = true;
            }),
       1234567.5, "1.234.567,5"},
      {with(decimals(0), [](Linear& t) { t.thousandsSeparator = Linear::kSpace; }), -1234,
       "-1 234"},
      {with(decimals(0), [](Linear& t) { t.thousandsSeparator = Linear::kMark; }), -123, "-123"},
      {with(decimals(129),
            [](Linear& t) {
              t.thousandsSeparator = Linear::kMark;
              t.decimalComma = true;
              // The same settings as in the metric row above, but with feet both the thousands
              // mark and the decimal comma are ignored, which leaves 1000.5.
              t.masterUnit = kFoot;
            }),
       1000.5 * kFeet, "1000.5"},
      // signs
      {with(decimals(130), sign), 0.2, "+.2"},
      {with(decimals(130), sign), 0, "+0"},
      {with(decimals(130),
            [](Linear& t) {
              t.showSign = true;
              // Picks the sign of an exact zero when signs are shown. Left at its default, zero is
              // written as +0.
              t.zeroSign = -1;
            }),
       0, "-0"},
      // two units
      {feetAndInches(0), 5 * kFeet + 3 * kInches, "5'-3\""},
      {feetAndInches(4), 5 * kFeet + 3.625 * kInches, "5'-3 5/8\""},
      {feetAndInches(4), 5 * kFeet + 0.625 * kInches, "5'-0 5/8\""},
      {feetAndInches(4), 6 * kFeet - 0.01 * kInches, "6'-0\""},  // never 5'-12"
      {feetAndInches(130), 6 * kFeet - 0.001 * kInches, "6'-0\""},
      {feetAndInches(0), 3 * kInches, "3\""},
      {with(feetAndInches(0), [](Linear& t) { t.showZeroMaster = true; }), 3 * kInches, "0'-3\""},
      {with(feetAndInches(0), [](Linear& t) { t.showZeroSub = false; }), 5 * kFeet, "5'"},
      {feetAndInches(0), -5 * kFeet - 3 * kInches, "-5'-3\""},
      {feetAndInches(0, Linear::kMasterLabelSubLabel), 5 * kFeet + 3 * kInches, "5' 3\""},
      {feetAndInches(0, Linear::kMasterDashSub), 5 * kFeet + 3 * kInches, "5-3"},
      {feetAndInches(0, Linear::kSubLabel), 5 * kFeet + 3 * kInches, "63\""},
      {feetAndInches(0, Linear::kSub), 5 * kFeet + 3 * kInches, "63"},
      {with(feetAndInches(130), [](Linear& t) { t.subUnit = t.masterUnit; }), 5.25 * kFeet,
       "5.25'"},
      // texts around the value, and in place of it
      {with(decimals(130),
            [](Linear& t) {
              t.prefix = "%%c";
              t.valuePrefix = "(";
              t.valueSuffix = ")";
              // The star is where the value goes. The value's own prefix and suffix enclose the
              // whole template, and the outer prefix stands before them: %%c, then (about 2.5
              // each).
              t.templateText = "about * each";
            }),
       2.5, "%%c(about 2.5 each)"},
      {with(decimals(130),
            [](Linear& t) {
              t.prefix = "R";
              t.valuePrefix = "(";
              // Without a star the value is left out, and its prefix "(" goes with it. Only the
              // outer prefix R remains in front of the template.
              t.templateText = "varies";
            }),
       2.5, "Rvaries"},
      {with(decimals(130),
            [](Linear& t) { t.masterUnit.numerator = t.masterUnit.denominator = 0; }),
       2.5, "2.5"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(shown(c.text, c.value).toStdString(), c.expected)
        << c.value << " in " << c.text.accuracy;
}

// Rounding must carry through minutes and seconds: 29.9999 degrees is 59.994 minutes past 29,
// which rounds to 60 and gives 30 degrees 0'. The minus must also survive when the whole degrees
// are zero, as in -0.5 degrees, written -0%%d30'0".
TEST(DimensionNumbers, Angles) {
  using Angle = OdDgDimAngularTextData;
  const struct {
    int mode;
    uint32_t accuracy;
    double degrees;
    const char* plain;
    // In the modes with minutes the leading zeros fill degrees and minutes to two digits, as in
    // 05%%d03', but seconds keep a single digit, as in 00'0.0".
    const char* withZeros;  // leading and trailing ones
  } cases[] = {
      {Angle::kDegrees, 129, 30.5, "30.5%%d", "30.5%%d"},
      {Angle::kDegrees, 130, 0.5, ".5%%d", "0.50%%d"},
      {Angle::kDegrees, 0, 120, "120%%d", "120%%d"},
      {Angle::kDegrees, 130, -0.001, "0%%d", "0.00%%d"},
      {Angle::kCentesimal, 129, 90, "100g", "100.0g"},
      {Angle::kRadians, 0, 0, "0r", "0r"},
      {Angle::kRadians, 132, 90, "1.571r", "1.571r"},
      {Angle::kDegreesMinutes, 0, 30.51, "30%%d31'", "30%%d31'"},
      {Angle::kDegreesMinutes, 0, 29.9999, "30%%d0'", "30%%d00'"},
      {Angle::kDegreesMinutes, 0, 5.05, "5%%d3'", "05%%d03'"},
      {Angle::kDegreesMinutesSeconds, 0, 30.51, "30%%d30'36\"", "30%%d30'36\""},
      {Angle::kDegreesMinutesSeconds, 0, 10 + 10 / 3600.0, "10%%d0'10\"", "10%%d00'10\""},
      {Angle::kDegreesMinutesSeconds, 129, 1 - 0.01 / 3600, "1%%d0'0\"", "01%%d00'0.0\""},
      {Angle::kDegreesMinutesSeconds, 0, -0.5, "-0%%d30'0\"", "-00%%d30'0\""},
  };
  for (const auto& c : cases)
    for (const bool zeros : {false, true}) {
      Angle text;
      text.angleMode = c.mode;
      text.accuracy = c.accuracy;
      text.leadingZero = text.trailingZeros = zeros;
      // Angles are formatted from radians, while the table holds degrees to stay readable. In
      // centesimal mode 90 degrees are 100g.
      text.formatValue(c.degrees * kPi / 180);
      EXPECT_EQ(text.valueText.toStdString(), zeros ? c.withZeros : c.plain) << c.degrees;
    }
}

// Builds a dimension for each test and draws only its text. The module is declared before the
// database, so it is constructed first and destroyed last.
struct DimensionTexts : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();

  // From 0 to 10, with letters 1 wide and high, and two decimals.
  OdDgDimensionPtr dimension(int type = OdDgDimension::kSizeArrow) {
    const OdDgDimensionPtr d = ElementClassMap::createElement(OdDgType::kDimension, type);
    d->setDatabase(database.get());
    for (const OdGePoint3d& p : {OdGePoint3d(), OdGePoint3d(10, 0, 0), OdGePoint3d(0, 10, 0)}) {
      OdDgDimPoint point;
      point.position = p;
      // Linear dimensions stop at two points. Angular ones also take the third, which gives a
      // right angle at the origin with sides 10 long.
      if (d->getPointsCount() < 2 || d->isAngular()) d->addPoint(point);
    }
    OdDgDimTextInfo info;
    info.textWidth = info.textHeight = 1;
    d->setTextInfo(info);
    OdDgDimTextFormat format;
    // The two kinds code accuracy differently here: 2 gives an angle two decimals, as the
    // tolerance -0.25 shows, where a length needs 130.
    format.primaryAccuracy = format.secondaryAccuracy = d->isAngular() ? 2 : 130;
    // Makes an arc tell its angle. A test that replaces this format without setting the flag gets
    // the length instead.
    format.flags.set(format.kShowAngle, 1);
    d->setTextFormat(format);
    // Gives +0.2 and not +.2 in the expected texts.
    d->setFlag(kDimLeadingZero, 1);
    OdDgDimGeometry g;
    // With two units the first text stands this far above the line and the second hangs as far
    // below it: bases at 0.5 and at -0.5 - 1 = -1.5.
    g.textLift = 0.5;
    d->setGeometry(g);
    return d;
  }
  // Also turns the tolerance on, so a test that wants the option without the switch must clear the
  // flag afterwards. Letters half the size of the value's make the expected heights easy to tell
  // apart.
  void setTolerance(OdDgDimension& d, double upper, double lower) {
    const auto option = odNew<OdDgDimOptionTolerance>();
    option->setUpperValue(upper);
    option->setLowerValue(lower);
    option->setTextWidth(0.5);
    option->setTextHeight(0.5);
    option->setHorizontalSeparation(0.25);
    option->setVerticalSeparation(0.5);
    d.setOption(option.get());
    d.setFlag(kDimShowTolerance, 1);
  }

  // What the dimension writes about a value, at the origin.
  std::optional<OdDgDimTextDraw> text;
  // Each call replaces the member text, so lengths and kinds asked of it belong to the latest
  // call. A length needed later must be saved before the next one.
  std::vector<Drawn> written(const OdDgDimensionPtr& d, double value,
                             OdDgDimTextDraw::Use use = OdDgDimTextDraw::kLinear) {
    DrawnList list;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer draw(list, &context);
    // The last point that dimension() added: index 2 for angles, 1 for lengths. Texts set on a
    // point, and the turn of a segment, are looked up through it.
    const int point = d->isAngular() ? 2 : 1;
    text.emplace(*d, value, point, use);
    text->draw(*d, draw, {}, OdGeVector3d::kXAxis, OdGeVector3d::kZAxis);
    return list.all;
  }
  // The texts, each with the height that it stands at.
  static std::string texts(const std::vector<Drawn>& all) {
    // Keeps the order of drawing, so the expected strings also fix which part is drawn first. A
    // blank at the end of a text shows up as a second blank before the height.
    OdString list;
    for (const Drawn& x : all)
      if (x.kind == Drawn::kText) list += OdString("%1 %2; ").arg(x.text).arg(x.points[0].y);
    return list.toStdString();
  }
};

// By default a measure runs to where the next letter would start, which includes the spacing after
// the last letter. As ink it stops at the last letter, 0.25 shorter here. Were %%d counted as
// three letters, the difference would not be just the spacing.
TEST(DimensionFaces, InkEndsBeforeTheNextLetterAndCodesAreOneSign) {
  OdDgDimTextFace face;
  face.style.textSize = 1;
  face.style.characterSpacing = 0.25;
  const double toNextLetter = face.measure("90%%d");
  face.measuring = face.kInk;
  EXPECT_NEAR(face.measure(OdString("90") + QChar(0xB0)), toNextLetter - 0.25, 1e-12);
}

TEST_F(DimensionTexts, Tolerances) {
  const OdDgDimensionPtr d = dimension();
  EXPECT_EQ(texts(written(d, 10)), "10 0; ");
  // The length without a tolerance, kept to check where the tolerance starts and what
  // getTextLength(true) returns.
  const double value = text->getTextLength();

  setTolerance(*d, 0.2, 0.1);
  std::vector<Drawn> all = written(d, 10);
  // The lower tolerance stands at 0 and the upper at 0.5 + 0.5 = 1, so the stack is 1.5 high. The
  // value, 1 high, is centred on it at (1.5 - 1) / 2 = 0.25.
  EXPECT_EQ(texts(all), "10 0.25; +0.2 1; -0.1 0; ");
  for (int i : {1, 2}) EXPECT_NEAR(all[size_t(i)].points[0].x, value + 0.25, 1e-9);
  EXPECT_EQ(all[1].style.textSize, 0.5);
  // With true the length covers the value alone and leaves the tolerance out.
  EXPECT_EQ(text->getTextLength(true), value);
  EXPECT_NEAR(text->getTextHeight(), 1.5, 1e-9);

  d->setFlag(kDimToleranceAsLimits, 1);
  // Limits replace the value and take its full letter height, so the upper one stands at 1 + 0.5 =
  // 1.5.
  EXPECT_EQ(texts(written(d, 10)), "10.2 1.5; 9.9 0; ");
  d->setFlag(kDimToleranceAsLimits, 0);

  setTolerance(*d, 0.1, 0.1);
  // Equal tolerances become a single text, centred on the value: (1 - 0.5) / 2 = 0.25. When both
  // are zero, nothing is added.
  EXPECT_EQ(texts(written(d, 10)), "10 0; %%p0.1 0.25; ");
  setTolerance(*d, 0, 0);
  EXPECT_EQ(texts(written(d, 10)), "10 0; ");

  const OdDgDimensionPtr angle = dimension(OdDgDimension::kAngleSize);
  // Tolerances of angles are given in degrees, although the value itself is in radians.
  setTolerance(*angle, 0.5, 0.25);
  EXPECT_EQ(texts(written(angle, kPi / 6)), "30%%d 0.25; +0.5 1; -0.25 0; ");
}

TEST_F(DimensionTexts, ArcsTellTheirLengthOrAngle) {
  const OdDgDimensionPtr d = dimension(OdDgDimension::kArcSize);
  // Draws the whole dimension, not just its text, and returns the first letters found, or an empty
  // string if there are none.
  const auto letters = [&] {
    for (const Drawn& x : drawn(*d, database.get()))
      if (x.kind == Drawn::kText) return x.text.toStdString();
    return std::string();
  };
  EXPECT_EQ(letters(), "90%%d");
  OdDgDimTextFormat format;
  format.primaryAccuracy = 130;
  // The new format lacks the angle flag, so the arc tells its length: a quarter turn at radius 10
  // is 5 * pi, or 15.71.
  d->setTextFormat(format);
  EXPECT_EQ(letters(), "15.71");
}

TEST_F(DimensionTexts, TheSettingsTellTheKind) {
  using D = OdDgDimTextDraw;
  // Bits of this table only, each turned into a flag, an option or a linkage in the loop below.
  enum { kAngular = 1, kSwitch = 2, kLimits = 4, kStackEqual = 8, kTwoUnits = 16, kItems = 32 };
  const struct {
    int settings;
    double upper, lower;
    // Limits win over equal or stacked tolerances for lengths, but leave an angle simple. Two
    // units show tolerances even without the switch. Text items override units and tolerances,
    // except in labels of lines.
    D::Kind kind;
    D::Use use = D::kLinear;
  } cases[] = {
      {0, 0.1, 0.1, D::kSimpleOneUnit},
      {kSwitch, 0, 0, D::kSimpleOneUnit},
      {kSwitch, 0.1, 0.1, D::kEqualToleranceOneUnit},
      {kSwitch | kStackEqual, 0.1, 0.1, D::kStackToleranceOneUnit},
      {kSwitch, 0.1, 0.2, D::kStackToleranceOneUnit},
      {kSwitch | kLimits, 0.1, 0.1, D::kLimitToleranceOneUnit},
      {kAngular, 0.1, 0.1, D::kSimpleAngular},
      {kAngular | kSwitch, 0.1, 0.1, D::kAngularEqualTolerance},
      {kAngular | kSwitch, 0.1, 0.2, D::kAngularStackTolerance},
      {kAngular | kSwitch | kLimits, 0.1, 0.2, D::kSimpleAngular},
      {kTwoUnits, 0, 0, D::kSimpleDoubleUnit},
      {kTwoUnits, 0.1, 0.1, D::kEqualToleranceDoubleUnit},  // without the switch
      {kTwoUnits, 0.1, 0.2, D::kStackToleranceDoubleUnit},
      {kTwoUnits | kLimits, 0.1, 0.2, D::kLimitToleranceDoubleUnit},
      {kItems | kTwoUnits | kSwitch, 0.1, 0.2, D::kMultilineLinear},
      {kItems | kAngular, 0, 0, D::kMultilineAngular},
      {kItems, 0, 0, D::kMultilineLinear, D::kNote},
      {0, 0, 0, D::kNoteText, D::kNote},
      {kItems | kSwitch, 0.1, 0.2, D::kSimpleOneUnit, D::kLabelLineLength},
      {kItems | kSwitch, 0.1, 0.2, D::kLabelLineAngular, D::kLabelLineAngle},
  };
  for (const auto& c : cases) {
    const OdDgDimensionPtr d =
        dimension(c.settings & kAngular ? OdDgDimension::kAngleSize : OdDgDimension::kSizeArrow);
    setTolerance(*d, c.upper, c.lower);
    d->getOption<OdDgDimOptionTolerance>()->setStackEqual(c.settings & kStackEqual);
    // Must follow setTolerance, which turns the switch on. The bool brings a masked bit down to
    // the 0 or 1 that the other tests pass.
    d->setFlag(kDimShowTolerance, bool(c.settings & kSwitch));
    d->setFlag(kDimToleranceAsLimits, bool(c.settings & kLimits));
    d->setFlag(kDimShowSecondaryUnits, bool(c.settings & kTwoUnits));
    // Set in every row, so the rows without kTwoUnits also prove that the option alone does not
    // bring in a second unit.
    d->setOption(odNew<OdDgDimOptionSecondaryUnits>().get());
    if (c.settings & kItems) d->addLinkage(odNew<OdDgDimensionTextItemLinkage>().get());
    written(d, 1, c.use);
    // The difference of the pointers is the index of the row, which names the failing case.
    EXPECT_EQ(text->getKind(), c.kind) << &c - cases;
  }
}

// A tolerance counts the first unit, and both units tell the same one.
TEST_F(DimensionTexts, TwoUnits) {
  const OdDgDimensionPtr d = dimension();
  OdDgDimTextFormat format = d->getTextFormat();
  format.secondaryAccuracy = 130;
  d->setTextFormat(format);
  const auto inches = odNew<OdDgDimOptionPrimaryUnits>();
  inches->setMasterUnit(kInch);
  // With the same unit as master and sub, a length is written as one number and is not split in
  // two.
  inches->setSubUnit(kInch);
  d->setOption(inches.get());
  const auto millimetres = odNew<OdDgDimOptionSecondaryUnits>();
  millimetres->setMasterUnit(kMillimetre);
  millimetres->setSubUnit(kMillimetre);
  d->setOption(millimetres.get());
  EXPECT_EQ(texts(written(d, 2 * kInches)), "2 0; ");
  EXPECT_FALSE(text->isDoubleUnit());

  d->setFlag(kDimShowSecondaryUnits, 1);
  // Both come from the same length: 2 inches are 50.8 mm. The second unit appears only now that
  // the flag is set.
  EXPECT_EQ(texts(written(d, 2 * kInches)), "2 0.5; 50.8 -1.5; ");
  EXPECT_TRUE(text->isDoubleUnit());
  OdGePoint3d from, to;
  // Gives a stretch that starts at the passed origin and runs along the passed direction for the
  // length of the text.
  ASSERT_TRUE(
      text->getSecondaryPlacement({1, 2, 0}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, from, to));
  EXPECT_TRUE(from.isEqualTo({1, 2, 0}));
  EXPECT_NEAR(to.x, 1 + text->getTextLength(), 1e-9);

  setTolerance(*d, 0.1, 0.1);
  // The tolerance 0.1 is in inches, so the millimetres must show 0.1 * 25.4 = 2.54. As limits they
  // show 2.1 * 25.4 = 53.34 and 1.9 * 25.4 = 48.26.
  EXPECT_EQ(texts(written(d, 2 * kInches)), "2 0.5; %%p0.1 0.75; 50.8 -1.5; %%p2.54 -1.25; ");
  d->setFlag(kDimToleranceAsLimits, 1);
  EXPECT_EQ(texts(written(d, 2 * kInches)), "2.1 2; 1.9 0.5; 53.34 -1.5; 48.26 -3; ");
}

// Their definitions are kept in UORs, but tell the lengths that are seen.
TEST_F(DimensionTexts, InSharedCells) {
  database->initializeNewDatabase(true);
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  model->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  const auto cell = OdDgSharedCellDefinition::createObject();
  database->addElement(cell.get());
  const OdDgDimensionPtr d = dimension();
  cell->add(d.get());
  // The dimension is already in the cell, so its tolerance and value are both passed in UORs. The
  // text must turn them back into 0.5 and 12.25.
  setTolerance(*d, model->convertWorkingUnitsToUORs(0.5), model->convertWorkingUnitsToUORs(0.5));
  const std::vector<Drawn> all = written(d, model->convertWorkingUnitsToUORs(12.25));
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all[0].text, "12.25");
  EXPECT_EQ(all[1].text, "%%p0.5");
}

// They tell master units, whichever units the model works in.
TEST_F(DimensionTexts, InOtherWorkingUnits) {
  database->initializeNewDatabase(true);
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  const OdDgDimensionPtr d = dimension();
  model->addElement(d.get());
  // Set once, before the working unit changes. The text must go on telling 0.5 through every turn
  // of the loop.
  setTolerance(*d, 0.5, 0.5);
  for (const auto kind : {kMasterUnits, kUors, kSubUnits}) {
    model->setWorkingUnit(kind);
    const double unit = model->getUnitConversionFactor(kMasterUnits, kind);
    // The same length counted in the current working unit, so the letters must not change from
    // turn to turn.
    const std::vector<Drawn> all = written(d, 12.25 * unit);
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].text, "12.25");
    EXPECT_EQ(all[1].text, "%%p0.5");
  }
}

TEST_F(DimensionTexts, TextsOfTheirOwnAndOtherFormats) {
  const OdDgDimensionPtr d = dimension();
  const auto alternate = odNew<OdDgDimOptionPrimaryAltFormat>();
  // Only values below the threshold take the other accuracy: 4.5678 gets three decimals, 5.5678
  // keeps two.
  alternate->setThreshold(5);
  alternate->setAccuracy(132);
  d->setOption(alternate.get());
  EXPECT_EQ(texts(written(d, 4.5678)), "4.568 0; ");
  EXPECT_EQ(texts(written(d, 5)), "5 0; ");
  EXPECT_EQ(texts(written(d, 5.5678)), "5.57 0; ");
  d->setScaleFactor(10);
  // The threshold is compared after scaling: 4.5678 becomes 45.678, which is above 5, so two
  // decimals are used.
  EXPECT_EQ(texts(written(d, 4.5678)), "45.68 0; ");

  OdDgDimPoint point = d->getPoint(1);
  point.setText(point.kPrimary, "<*>");
  // The point was copied out, so the change counts only once it is set back.
  d->setPoint(1, point);
  EXPECT_EQ(texts(written(d, 2)), "<20> 0; ");
  // A note keeps the star as a plain letter, while a linear text puts the scaled value 2 * 10 in
  // its place.
  EXPECT_EQ(texts(written(d, 2, OdDgDimTextDraw::kNote)), "<*> 0; ");
}

// Diameters are a circle with a stroke, in the room that the letters leave.
TEST_F(DimensionTexts, SymbolsAndFrames) {
  const OdDgDimensionPtr d = dimension();
  d->setToolSetting(kDimPrefixSymbol, 1);
  d->setFlag(kDimTextBox, 1);
  const std::vector<Drawn> all = written(d, 10);
  ASSERT_EQ(all.size(), 4u);  // letters, circle, stroke, frame
  // Trimmed because the letters carry blanks that hold the room for the symbol.
  EXPECT_EQ(all[0].text.trimmed(), "10");
  EXPECT_EQ(all[1].kind, Drawn::kCurve);
  // The ends of the stroke lie evenly about half the letter height: their heights add up to 2 *
  // 0.5.
  EXPECT_NEAR(all[2].points[0].y + all[2].points[1].y, 1, 1e-9);
  // Four corners and the first one again, which closes the frame. Points 0 and 2 are opposite
  // corners, each 0.5 outside the text.
  ASSERT_EQ(all[3].points.size(), 5u);
  EXPECT_TRUE(all[3].points[0].isEqualTo({-0.5, -0.5, 0}));
  EXPECT_TRUE(all[3].points[2].isEqualTo({text->getTextLength() + 0.5, 1.5, 0}));

  d->setToolSetting(kDimPrefixSymbol, 0);
  d->setFlag(kDimTextBox, 0);
  d->setFlag(kDimTextCapsule, 1);
  EXPECT_EQ(written(d, 10).size(), 5u);
  // Labels of lines get no capsule, so only the letters are left.
  EXPECT_EQ(written(d, 10, OdDgDimTextDraw::kLabelLineLength).size(), 1u);
}

TEST_F(DimensionTexts, TurnAboutTheirMiddle) {
  const OdDgDimensionPtr d = dimension();
  const auto first = odNew<OdDgDimensionSegmentLinkage>(),
             second = odNew<OdDgDimensionSegmentLinkage>();
  first->set(0, kPi / 2);
  // A different angle for the next segment, which would show if the wrong linkage were taken for
  // point 1.
  second->set(0, 1);
  d->addLinkage(first.get());
  d->addLinkage(second.get());
  const std::vector<Drawn> all = written(d, 10);
  const double middle = text->getTextLength() / 2;
  // A quarter turn about (middle, 0.5) takes the start (0, 0) to (middle + 0.5, 0.5 - middle). The
  // second point is one unit further along the turned text.
  EXPECT_TRUE(
      isNear(all[0].points, {{middle + 0.5, 0.5 - middle, 0}, {middle + 0.5, 1.5 - middle, 0}}));
}

TEST_F(DimensionTexts, SeveralLines) {
  const OdDgDimensionPtr d = dimension();
  const char* letters[] = {"width ", "*", "as built"};
  for (int i = 0; i < 3; ++i) {
    const auto item = odNew<OdDgDimensionTextItemLinkage>();
    item->setItemText(letters[i]);
    // Two line ends after the value leave an empty line, so the last text stands 3 lower, 1.5 for
    // each line.
    if (i == 1) item->setLineEndCount(2);
    item->setJustification(7);
    d->addLinkage(item.get());
  }
  const std::vector<Drawn> all = written(d, 10);
  EXPECT_EQ(texts(all), "width  3; 10 3; as built 0; ");
  const double first = all[0].points[0].x, last = all[2].points[0].x;
  // The wider line starts at 0 and the narrower one is set in. Taking the smaller and the larger
  // avoids relying on which is wider.
  EXPECT_NEAR(std::min(first, last), 0, 1e-9);
  EXPECT_GT(std::max(first, last), 0);
}

TEST_F(DimensionTexts, DenominatorsStandBelowTheirNumerators) {
  const OdDgDimensionPtr d = dimension();
  const struct {
    const char* letters;
    int section;
    double down;
  } parts[] = {{"2 ", 0, 0}, {"3", 1, -.5}, {"4", 2, .5}, {"\"", 0, 0}};
  for (const auto& part : parts) {
    const auto item = odNew<OdDgDimensionTextItemLinkage>();
    item->setItemText(part.letters);
    item->setFractionSection(part.section);
    item->setPoint({0, part.down});
    d->addLinkage(item.get());
  }
  const std::vector<Drawn> all = written(d, 10);
  ASSERT_EQ(all.size(), 4u);
  const OdGePoint3d above = all[1].points[0], below = all[2].points[0];
  // Both parts of the fraction start at the same place, and the text after them must clear the
  // fraction.
  EXPECT_NEAR(above.x, below.x, 1e-9);
  EXPECT_GT(above.y, below.y);
  EXPECT_GT(all[3].points[0].x, below.x);
}

// The parts of the exploded text are where they are drawn. One alone needs no node.
TEST_F(DimensionTexts, Exploded) {
  const OdDgDimensionPtr d = dimension();
  std::vector<OdDgElementPtr> alone;
  ASSERT_EQ(d->explode(alone), eOk);
  EXPECT_EQ(std::count_if(alone.begin(), alone.end(),
                          [](const auto& e) { return e->isKindOf(OdDgText::rxClass()); }),
            1);

  setTolerance(*d, 0.2, 0.1);
  Points drawnAt, explodedAt;
  OdString letters;
  // Taken from the full drawing, so the places compared are those on the sheet and not at the
  // origin as in written().
  for (const Drawn& x : drawn(*d, database.get()))
    if (x.kind == Drawn::kText) drawnAt.push_back(x.points[0]);
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(d->explode(parts), eOk);
  for (const OdDgElementPtr& part : parts)
    if (const auto node = OdDgTextNode::cast(part))
      node->components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
        explodedAt.push_back(static_cast<OdDgText&>(e).getOrigin());
        letters += static_cast<OdDgText&>(e).getText() + ";";
      });
  EXPECT_EQ(letters.toStdString(), "10;+0.2;-0.1;");
  EXPECT_EQ(explodedAt.size(), 3u);
  // Compared pair by pair, so the node must hold its texts in the order in which they are drawn.
  EXPECT_TRUE(isNear(explodedAt, drawnAt));
}

}  // namespace
