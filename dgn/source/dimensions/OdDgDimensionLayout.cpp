/*
 * Finds out where the texts, measures and elbow of a dimension are by drawing it once. The
 * geometry itself goes nowhere, while a listener gathers what the drawing reports, and the results
 * are then kept for the getters.
 */
#include "dgn/source/dimensions/OdDgDimensionLayout.h"

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

OdDgDimensionLayout::OdDgDimensionLayout(const OdDgDimension& dimension) {
  struct Collector : OdDgDimDrawListener {
    std::vector<Text> texts;
    std::vector<Measure> measures;
    Elbow elbow;
    void textDrawn(const Text& text) override { texts.push_back(text); }
    void segmentMeasured(const Measure& measure) override { measures.push_back(measure); }
    void elbowMeasured(const OdGeVector3d& to, double length) override { elbow = {to, length}; }
  } collector;
  OdGiGeometrySimplifier nowhere;
  OdGiContextForDgDatabase context(dimension.database());
  OdGiBaseVectorizer draw(nowhere, &context);
  dimension.drawTo(draw, collector);
  texts_ = std::move(collector.texts);
  measures_ = std::move(collector.measures);
  elbow_ = collector.elbow;
}

OdDgDimensionLayout::Text OdDgDimensionLayout::getText(int number) const {
  for (const Text& text : texts_)
    if (text.number == number) return text;
  return {};
}

// Needs at least three points and compares the last two stretches. Points at 0, 10 and 4 on a line
// go out by 10 and back by 6, an angle of pi, so the answer is yes; a turn more than 0.001 radians
// short of that gives no.
bool hasTextAlongLeader(const OdDgDimension& note) {
  const int last = note.getPointsCount() - 1;
  if (last < 2 || note.getFlag(kDimTextHorizontal)) return false;
  const OdGePoint3d turn = note.getPosition(last - 1);
  const OdGeVector3d out = turn - note.getPosition(last - 2), back = note.getPosition(last) - turn;
  return out.angleTo(back) > kPi - 1e-3;
}
