// How a piece of a cell's text looks: a text style, and those of 36 properties that it overrides.
// Lengths are in UORs, and multiplied by a scale on their way into text elements.
#pragma once

#include <array>
#include <bitset>

#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

// What a run of a paragraph says.
struct OdDgTableCellContentRunData {
  enum Kind { kNone, kText, kEnterDataField, kStackedFraction, kFieldText };
  enum FractionType { kNoBar, kHorizontalBar, kDiagonalBar };
  Kind kind = kNone;
  OdString text;
  OdString dataFieldText;
  int dataFieldJustification = 0;  // left, centre, right
  OdString numerator, denominator;
  int fractionType = kDiagonalBar;
  int fractionAlignment = 1;  // top, centre, bottom
  OdString fieldExpression, fieldText;
  int trailingTabCount = 0, leadingTabCount = 0;
};

// A change of the size of a text, in UORs.
struct OdDgTableTextScaling {
  double x = 1, y = 1;         // along and across
  double annotationRatio = 1;  // what of these is a change of the annotation scale
  double styleUnit = 1;        // from now on
};

class OdDgTableCellContentTextStyleAndOverrides {
 public:
  // In the order in which they are written: of the block, of paragraphs, of runs.
  enum Property {
    kIsBackwards,
    kIsUpsideDown,
    kIsVertical,
    kJustification,
    kIsFullJustification,
    kLineSpacingType,
    kLineSpacingValue,
    kTextHeight,
    kWidthFactor,
    kCharacterSpacingType,
    kCharacterSpacingValue,
    kIsSuperScript,
    kIsSubScript,
    kHasColor,
    kColor,
    kFont,
    kBigFont,
    kIsItalic,
    kIsBold,
    kCustomSlantAngle,
    kIsUnderlined,
    kUnderlineOffset,
    kUnderlineColor,
    kUnderlineLineStyle,
    kUnderlineWeight,
    kIsOverlined,
    kOverlineOffset,
    kOverlineColor,
    kOverlineLineStyle,
    kOverlineWeight,
    kShowBackground,
    kBackgroundBorderColor,
    kBackgroundFillColor,
    kBackgroundBorderLineStyle,
    kBackgroundBorderWeight,
    kBackgroundBorderPadding,
    kPropertyCount
  };
  enum Kind {
    kBoolean,
    kInteger,
    kColorIndex,
    kFontId,
    kLineStyleId,
    kDouble,
    kVector,
    kJustificationName,
    kLineSpacingName,
    kCharacterSpacingName
  };
  struct Description {
    const char* name;
    Kind kind;
    int textOverride;  // by which a text element says that it is its own; -1 for none
  };
  static const Description& describe(int property);
  static int findProperty(const OdString& name);  // -1 for an unknown one

  uint32_t textStyleId = 0;
  double styleUnit = 1;  // the UORs that the unit of text styles is long
  OdDgTableCellContentRunData content;

  OdDgTableCellContentTextStyleAndOverrides() { setToDefaults(); }
  void setToDefaults();  // all but the content and the unit
  void resetContent() { content = {}; }

  // Flags and integers are numbers too; only the padding has a second one.
  bool isOverridden(int property) const { return overrides_[size_t(property)]; }
  double getValue(int property) const { return values_[size_t(property)].x; }
  const OdGePoint2d& getVector(int property) const { return values_[size_t(property)]; }
  void setOverride(int property, double value, double second = 0);
  void removeOverride(int property) { overrides_.reset(size_t(property)); }  // the value stays
  bool hasSameValue(int property, const OdDgTableCellContentTextStyleAndOverrides& other) const;
  bool looksLike(const OdDgTableCellContentTextStyleAndOverrides& other) const;

  // The items "Set" and "RemoveOverride" of a text block.
  void applySetElement(const OdDgXmlPropertyList& item);
  void applyRemoveOverrideElement(const OdDgXmlPropertyList& item);
  OdString getValueText(int property) const;

  // None of these does anything with an element that has no database.
  enum Mode { kBlockMode, kParagraphMode };
  void fillFromTextNode(const OdDgTextNode& node, double scale, double& wordWrapLength,
                        double annotationScale, Mode mode);
  void fillFromTextElement(const OdDgText& text, double scale, double annotationScale);
  void fillContentFromTextElement(const OdDgText& text);
  void applyToTextElement(OdDgText& text, double scale) const;
  void applyToTextNode(OdDgTextNode& node, double scale) const;
  // Overrides what has to be for the text to get its new size.
  void scale(OdDgDatabase& database, const OdDgTableTextScaling& by);

 private:
  using Style = OdDgTableCellContentTextStyleAndOverrides;
  using Values = std::array<OdGePoint2d, kPropertyCount>;
  static Values valuesOf(const OdDgTextBase& e, double scale);
  Values valuesOfStyle(OdDgDatabase& database) const;
  Values over(Values usual) const;
  void fillFrom(const OdDgTextBase& e, double scale, double letterScale);
  void applyTo(OdDgTextBase& e, double scale) const;
  void applyLayout(OdDgTextBase& e, const Values& v, double scale) const;
  void applyLetters(OdDgTextBase& e, const Values& v, double scale) const;

  std::bitset<kPropertyCount> overrides_;
  Values values_;
};

struct OdDgTableCellContentTextIndentations {
  double firstLineIndent = 0, hangingIndent = 0;
  std::vector<double> tabStops;
  bool isEmpty() const {
    return std::fabs(firstLineIndent) <= kGeTol && std::fabs(hangingIndent) <= kGeTol &&
           tabStops.empty();
  }
};

struct OdDgTableCellContentParagraph {
  std::vector<OdDgTableCellContentTextStyleAndOverrides> runs;
  OdDgTableCellContentTextIndentations indentations;
};

// The style with that entry id; where there is none, the one for new texts.
OdSmartPtr<OdDgTextStyleTableRecord> odDgTableTextStyle(OdDgDatabase& database, uint32_t entryId);
void scaleLetters(OdDgTextBase& e, double factor);  // their width and height alone
constexpr double kOdDgFractionSize = 0.7;  // of its two texts, beside the letters around it

// What text blocks call the values. A type that has no name of its own is an empty text.
OdString justificationToName(int justification);
OdString lineSpacingTypeToName(int type);
OdString characterSpacingTypeToName(int type);
