// Draws lines in the line styles of designs: their dashes, with widths and ends, and the symbols on
// them.
#pragma once

#include <map>

#include "kit/graphics/OdGiDgLineSymbol.h"

class OdGiDgLineLayout;
class OdGiDgLineStyleModifiers;

class OdGiDgLinetyper {
 public:
  explicit OdGiDgLinetyper(const OdGiCommonDraw& target) : target_(target) {}

  bool hasPattern() {
    return !styleOf(target_.subEntityTraits().get().linetype).components.empty();
  }
  // A line in the world's coordinates, which the target's geometry has to be in, with the current
  // traits. False, and nothing drawn: the line is a continuous one.
  bool draw(const OdGePoint3dArray& points, bool hasCorners, OdGeVector3d normal,
            double modelScale);

 private:
  using Component = OdGiDgLinetypeComponent;
  using Stroke = OdGiDgLinetypeStroke;
  struct Style {
    std::vector<Component> components;
    std::map<OdGiId, std::shared_ptr<const OdGiDgLineSymbol>> symbols;
  };
  // A line, or a piece of one, that a pattern is laid out on.
  struct Run {
    OdGiDgLinePath line;
    const Style& style;
    const OdGiDgLineStyleModifiers* modifiers;
    double scale;
    double before, whole;                // lengths: of the pieces before this one, and of all
    double widthAt(double place) const;  // as the modifiers say
  };

  const Style& styleOf(OdGiId linetype);
  void drawPattern(const Run& run, const Component& component,
                   const OdGiDgLineLayout& layout) const;
  void drawDash(const Run& run, const Stroke& stroke, double from, double to) const;
  void drawDot(const Run& run, double at) const;
  void drawSymbol(const Run& run, const Stroke& stroke, double from, double to,
                  bool isOwnLength = true) const;
  void drawLine(const OdGePoint3dArray& points) const {
    target_.geometry().polyline(points.size(), points.getPtr());
  }

  const OdGiCommonDraw& target_;
  std::map<OdGiId, Style> styles_;
};
