// What only the drawing of a dimension can tell: where its lines and texts are.
//
//   const OdDgDimensionLayout drawing(dimension);
//   place(drawing.getText(1).origin, drawing.getText(1).direction);
//
// The texts of linear dimensions count by the point where their segment ends, from 1, those of
// ordinate dimensions by their place in the drawing, all others from 0.
#pragma once

#include "dgn/source/dimensions/OdDgDimDrawing.h"

class OdDgDimensionLayout {
 public:
  using Text = OdDgDimDrawListener::Text;
  explicit OdDgDimensionLayout(const OdDgDimension& dimension);
  // For one that isn't there: no size, at the origin, along X.
  Text getText(int number) const;
  using Measure = OdDgDimDrawListener::Measure;
  const std::vector<Measure>& getMeasures() const { return measures_; }

  struct Elbow {
    OdGeVector3d direction = OdGeVector3d::kXAxis;
    double length = 0;
  };
  const Elbow& getNoteElbow() const { return elbow_; }

 private:
  std::vector<Text> texts_;
  std::vector<Measure> measures_;
  Elbow elbow_;
};

// The leader of a radius goes out from the circle and back over itself, with the note's text along
// it.
bool hasTextAlongLeader(const OdDgDimension& note);
