// A symbol on lines. What it looks like is found out once and shown at every place.
#pragma once

#include <functional>
#include <optional>

#include "kit/graphics/OdGiDgLinePath.h"
#include "kit/graphics/OdGiDgLinetype.h"
#include "kit/graphics/OdGiDrawable.h"

class OdGiDgLineSymbol {
 public:
  OdGiDgLineSymbol(const OdGiDrawable& drawable, OdGiContext* context);

  // A stroke on a line, from one place to another; both are the same for a symbol that belongs to
  // no stroke but to the line's origin, its end or a corner.
  struct Place {
    const OdGiDgLinePath& line;
    const OdGiDgLinetypeStroke& stroke;
    double from, to;
    double scale;        // of the line style
    double stretch = 1;  // of the symbol, along the line
    bool isOwnLength = true;
  };
  void draw(const OdGiCommonDraw& target, const Place& place) const;

 private:
  struct Recorder;
  struct Shape {
    OdGiTraits traits;
    std::function<void(OdGiGeometry&)> draw;
  };
  struct Stand;
  static Stand onLine(const Place& place, double size);
  static std::optional<Stand> onStroke(const Place& place);  // none beyond the ends of the line
  void show(const OdGiCommonDraw& target, uint32_t flags) const;
  enum Seen { kNothing, kPart, kAll };
  Seen cut(const Place& place, const OdGePoint3d& origin, const OdGeVector3d& along,
           const OdGeMatrix3d& toWorld, OdGiClipBoundary& boundary) const;

  std::vector<Shape> shapes_;
  OdGeExtents3d extents_;
};
