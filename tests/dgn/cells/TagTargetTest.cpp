// The point of an element that tags are tied to.
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "tests/support/newDesign.h"

namespace {

using TagTarget = NewDesign;

TEST_F(TagTarget, HangsOnTheClass) {
  const OdGePoint3d otherwise(7, 7, 7);
  const auto line = OdDgLine3d::createObject();
  line->setStartPoint({5, 1, 0});
  line->setEndPoint({2, 4, 0});
  EXPECT_EQ(getTargetReferencePoint(line, otherwise), OdGePoint3d(5, 1, 0));

  const auto string = OdDgComplexString::createObject();
  string->components()->append(line);
  line->setInvisible(true);
  string->setInvisible(true);
  // The answer is the low corner of the line's box: x runs from 2 to 5 and y from 1 to 4, which
  // gives (2, 1, 0), neither end of the line. Both elements are invisible, and the box must be
  // found all the same.
  EXPECT_EQ(getTargetReferencePoint(string, otherwise), OdGePoint3d(2, 1, 0));
  // Finding the box must leave this flag as it was.
  EXPECT_TRUE(line->getInvisible());

  const auto curve = OdDgCurve3d::createObject();
  // The first vertex has the largest x, so it cannot be mistaken for the low corner of the box,
  // where x is 1.
  for (double x : {9, 1, 2, 3, 4, 5}) curve->addVertex({x, 0, 0});
  EXPECT_EQ(getTargetReferencePoint(curve, otherwise), OdGePoint3d(9, 0, 0));
  EXPECT_EQ(getTargetReferencePoint(OdDgMultiline::createObject(), otherwise), otherwise);

  const auto dimension = OdDgDimSizeArrow::createObject();
  EXPECT_EQ(getTargetReferencePoint(dimension, otherwise), otherwise);
  OdDgDimPoint first;
  first.position = {3, 4, 0};
  dimension->addPoint(first);
  EXPECT_EQ(getTargetReferencePoint(dimension, otherwise), first.position);
}

}  // namespace
