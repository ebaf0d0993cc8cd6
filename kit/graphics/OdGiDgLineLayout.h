// How the strokes of a line style follow each other on a line of a certain length.
#pragma once

#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetype.h"

class OdGiDgLineLayout {
 public:
  // The modifiers are those of the object that is drawn, or null.
  OdGiDgLineLayout(const OdGiDgLinetypeComponent& component,
                   const OdGiDgLineStyleModifiers* modifiers, double scale);

  bool hasLength() const { return pattern_ > kGeTol; }
  bool fit(double lineLength);  // false: the line would get too many patterns
  // About how many strokes a line gets, once the pattern fits it.
  double strokesOn(double lineLength) const;

  double start() const { return start_; }  // of the first pattern; the line starts at 0
  struct Place {
    double length;
    bool isOwn = true;  // the length that the style says, or the object
    bool isLast = false;
  };
  Place place(int pattern, size_t stroke) const;

 private:
  double lengthOf(const OdGiDgLinetypeStroke& stroke) const;
  void stretchOver(double lineLength, bool isLimited);

  const OdGiDgLinetypeComponent& component_;
  const OdGiDgLineStyleModifiers* modifiers_;
  const double scale_;
  double pattern_ = 0, stretchable_ = 0;  // lengths of all strokes, and of those that can change
  int shiftMode_;
  double shift_;

  double start_ = 0, stretch_ = 1;
  // Of a centred layout: its last pattern, and the length of the outermost strokes.
  int lastPattern_ = -1;
  double outermost_ = 0;
};
