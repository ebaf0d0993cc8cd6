// The text of one segment of a dimension. The dimension's drawing makes it of the measured value,
// places its box, and lets it draw.
//
// A text has coordinates of its own: X along it, Y up, with the origin at the left end of the line
// that the letters stand on.
#pragma once

#include <optional>

#include "dgn/source/dimensions/text/OdDgDimTextBlock.h"

class OdDgDimTextDraw {
 public:
  // What the text is for, where the dimension's type doesn't tell.
  enum Use { kLinear, kLabelLineLength, kLabelLineAngle, kNote };
  // What it is made of, which the settings of the dimension decide.
  enum Kind {
    kSimpleAngular = 1,
    kAngularEqualTolerance,
    kAngularStackTolerance,
    kSimpleOneUnit,
    kEqualToleranceOneUnit,
    kStackToleranceOneUnit,
    kLimitToleranceOneUnit,
    kSimpleDoubleUnit,
    kEqualToleranceDoubleUnit,
    kStackToleranceDoubleUnit,
    kLimitToleranceDoubleUnit,
    kLabelLineAngular,
    kMultilineLinear = 14,
    kMultilineAngular,
    kNoteText
  };
  // Of a length in the units of the model, or an angle, for the segment that ends at a point.
  // eInvalidIndex for one that isn't there.
  OdDgDimTextDraw(const OdDgDimension& dimension, double value, int pointIndex, Use use = kLinear);

  Kind getKind() const { return kind_; }
  OdGeExtents3d getTextExtents() const;
  double getTextLength(bool withoutTolerance = false) const;
  double getTextHeight() const { return text_.isEmpty() ? 0 : text_.box.max.y - text_.box.min.y; }
  // Leaves the traits as they were.
  void draw(const OdDgDimension& dimension, const OdGiCommonDraw& draw, const OdGePoint3d& origin,
            const OdGeVector3d& xDirection, const OdGeVector3d& normal) const;

  // With two units the text has two lines, and the origin lies between them. There may be a line to
  // draw there.
  bool isDoubleUnit() const {
    return kind_ >= kSimpleDoubleUnit && kind_ <= kLimitToleranceDoubleUnit;
  }
  bool hasSecondaryPart() const { return isDoubleUnit() && hasSymbols_; }
  bool getSecondaryPlacement(const OdGePoint3d& origin, const OdGeVector3d& xDirection,
                             const OdGeVector3d& yDirection, OdGePoint3d& start,
                             OdGePoint3d& end) const;

 private:
  struct Placement {
    OdGePoint3d origin;
    OdGeVector3d x, y, normal;
    OdGePoint3d at(double along, double up) const { return origin + x * along + y * up; }
  };
  void rotateTextPlacement(const OdDgDimension& dimension, Placement& p) const;
  void drawArcSymbol(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                     const Placement& p) const;
  void drawTextFrame(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                     const Placement& p) const;

  OdDgDimTextBlock text_;
  Kind kind_ = kNoteText;
  bool textFrameEnabled_ = false, hasSymbols_ = false;
  double separatorStart_ = 0, separatorEnd_ = 0;
};

// Sets what is given of the look of a part of the dimension, as far as the drawing knows what to
// make of it. The traits stay so: save them before (OdGiSavedTraits).
void resolveTextSymbology(const OdGiCommonDraw& draw, const OdDgDimension& dimension,
                          std::optional<uint32_t> color, std::optional<uint32_t> lineWeight,
                          std::optional<uint32_t> lineStyle);
