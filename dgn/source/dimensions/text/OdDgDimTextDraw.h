// The text of one segment of a dimension. The dimension's drawing asks for one that suits, gives it
// the measured value, places its box, and lets it draw:
//
//   const OdDgDimTextDrawPtr text = OdDgDimTextDraw::create(dimension, pointIndex);
//   text->formatText(dimension, draw, length, pointIndex);
//
// A text has coordinates of its own: X along it, Y up, with the origin at the left end of the line
// that the letters stand on.
#pragma once

#include <memory>
#include <optional>

#include "kit/graphics/OdGiDrawable.h"

class OdDgDimension;
class OdDgDimTextDraw;
using OdDgDimTextDrawPtr = std::shared_ptr<OdDgDimTextDraw>;

class OdDgDimTextDraw {
 public:
  // What the text is for, where the dimension's type doesn't tell.
  enum Use { kLinear, kLabelLineLength, kLabelLineAngle, kNote };
  // For the segment that ends at a point.
  static OdDgDimTextDrawPtr create(const OdDgDimension& dimension, int pointIndex,
                                   Use use = kLinear);
  virtual ~OdDgDimTextDraw() = default;

  // A length in the units of the model, or an angle. eInvalidIndex for a point that isn't there.
  virtual void formatText(const OdDgDimension& dimension, const OdGiCommonDraw& draw, double value,
                          int pointIndex) = 0;
  // These answer for the text that was formatted last.
  virtual OdGeExtents3d getTextExtents() const = 0;
  virtual double getTextLength(bool withoutTolerance = false) const = 0;
  virtual double getTextHeight() const {
    const OdGeExtents3d e = getTextExtents();
    return e.max.y - e.min.y;
  }
  // Leaves the traits as they were.
  virtual void draw(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                    const OdGePoint3d& origin, const OdGeVector3d& xDirection,
                    const OdGeVector3d& normal) const = 0;

  // With two units the text has two lines, and the origin lies between them. There may be a line to
  // draw there.
  virtual bool isDoubleUnit() const { return false; }
  virtual bool hasSecondaryPart() const { return false; }
  virtual bool getSecondaryPlacement(const OdGePoint3d& origin, const OdGeVector3d& xDirection,
                                     const OdGeVector3d& yDirection, OdGePoint3d& start,
                                     OdGePoint3d& end) const {
    return false;
  }
};

// Sets what is given of the look of a part of the dimension, as far as the drawing knows what to
// make of it. The traits stay so: save them before (OdGiSavedTraits).
void resolveTextSymbology(const OdGiCommonDraw& draw, const OdDgDimension& dimension,
                          std::optional<uint32_t> color, std::optional<uint32_t> lineWeight,
                          std::optional<uint32_t> lineStyle);
