// The letters of a dimension's text and where they stand: X along the text, Y up, with 0 at the
// lower left corner of a block.
#pragma once

#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/dimensions/text/OdDgDimTextData.h"
#include "kit/graphics/OdGiTextStyle.h"

// How letters look.
struct OdDgDimTextFace {
  // In the text style of the dimension, with a font and size of its own. The width is that of a
  // character.
  static OdDgDimTextFace of(const OdDgDimension& dimension, uint32_t font, double width,
                            double height);
  static OdDgDimTextFace of(const OdDgDimension& dimension,
                            const OdDgDimensionTextItemLinkage& item);

  OdGiTextStyle style;  // its size is the height of the letters
  TextExtendedPropertiesData decorations;
  double width = 0;
  // How far a text counts: to where a next letter would begin, to the end of its ink, or to as much
  // room behind its ink as there is before it.
  enum Measuring { kToNextLetter, kInk, kCenteredInk } measuring = kToNextLetter;
  double getHeight() const { return style.textSize; }
  OdDgDimTextFace scaled(double factor) const;
  OdString symbolSpace() const;  // what is left free for a symbol that is drawn
  double measure(const OdString& text) const;
};

struct OdDgDimTextRun {
  OdString text;
  OdDgDimTextFace face;
  OdGePoint2d place;
  double length = 0;
};

class OdDgDimTextBlock {
 public:
  OdDgDimTextBlock() = default;
  // One run of letters; a length that isn't given is measured.
  OdDgDimTextBlock(const OdString& text, const OdDgDimTextFace& face, double length = -1);
  // With its fraction, if that is stacked.
  OdDgDimTextBlock(const OdDgDimLinearTextData& value, const OdDgDimTextFace& face,
                   int fractionStyle, int fractionAlignment, double fractionScale);

  bool isEmpty() const { return runs.empty(); }
  double getWidth() const { return isEmpty() ? 0 : box.max.x; }
  double getHeight() const { return isEmpty() ? 0 : box.max.y; }
  void add(const OdDgDimTextBlock& block, double x, double y);
  // Side by side, all centred on one height. The gap is that behind the first.
  static OdDgDimTextBlock inRow(const std::vector<OdDgDimTextBlock>& blocks, double gap = 0);

  std::vector<OdDgDimTextRun> runs;
  std::vector<std::pair<OdGePoint2d, OdGePoint2d>> bars;  // of fractions
  OdGeExtents2d box;
  OdGeExtents2d valueBox;  // of what is no tolerance, where there is one; else invalid
};

// Draws letters with their decorations. The symbols for diameters and squares are drawn as such, in
// place of their codes.
class OdDgDimTextGeometryDraw {
 public:
  OdDgDimTextGeometryDraw(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                          const OdGeVector3d& xDirection, const OdGeVector3d& normal);
  void drawString(const OdDgDimTextRun& run, const OdGePoint3d& origin) const;
  void drawBlock(const OdDgDimTextBlock& block, const OdGePoint3d& origin) const;

 private:
  const OdDgDimension& dimension_;
  const OdGiCommonDraw& draw_;
  const OdGeVector3d x_, y_, normal_;
  OdDgDimTextFace symbolFace_;
  OdString diameterSymbol_;  // in that font; else a circle with a stroke
};
