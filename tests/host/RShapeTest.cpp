/*
 * Checks the geometry of lines, arcs, ellipses, splines and polylines. The first tests run the
 * same checks over one sample of each kind: points at even distances must lie on the shape and
 * follow it through every change, trim and transformation. A table of pairs then covers the
 * intersections, and the remaining tests treat what is special to each kind, with values that can
 * be worked out by hand. Splines with fit points need a proxy, which the last test supplies and
 * removes again.
 */
#include "host/shapes/RShape.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

// Lets failed checks print a vector as numbers. It stands outside the unnamed namespace because
// GoogleTest finds it through the namespace of RVector.
std::ostream& operator<<(std::ostream& out, const RVector& v) {
  return out << '(' << v.x << ", " << v.y << ", " << v.z << (v.valid ? ")" : ", invalid)");
}

namespace {

constexpr double kPi = RMath::Pi;

MATCHER_P(IsNear, point, "") { return arg.equalsFuzzy(point, 1e-7); }

// Clones, so temporaries can be passed and no two tests share a shape that one of them changes.
QSharedPointer<RShape> share(const RShape& shape) { return shape.clone(); }

// Bulges of both signs and one straight side. The -1.4 turns by 4 * atan(1.4), about 218 degrees,
// more than a half circle. The bulge of the last vertex belongs to the side back to the start, so
// it counts only when the polyline is closed.
RPolyline roundedPolyline(bool closed) {
  RPolyline polyline;
  polyline.appendVertex({0, 0}, 0.3);
  polyline.appendVertex({4, 1}, 0, 0.5, 0.2);
  polyline.appendVertex({5, 4}, -1.4);
  polyline.appendVertex({1, 3}, 0.2);
  polyline.setClosed(closed);
  return polyline;
}

// One of each kind, none of them special in any way.
QList<QSharedPointer<RShape>> samples() {
  const QList<RVector> controls = {{0, 0}, {1, 3}, {4, 2}, {5, -1}, {7, 1}};
  RSpline periodic(controls, 3);
  periodic.setPeriodic(true);
  // Arcs and ellipses come in both directions, as start, end and sweep are easily mixed up in the
  // reversed ones.
  return {share(RLine({1, 2}, {5, -1})),
          share(RArc({1, 1}, 2, 0.4, 4)),
          share(RArc({1, 1}, 2, 0.4, 4, true)),
          share(REllipse({1, 2}, {2, 1}, 0.4, 0.5, 4, false)),
          share(REllipse({1, 2}, {2, 1}, 0.4, 0.5, 4, true)),
          share(RSpline(controls, 3)),
          share(periodic),
          share(roundedPolyline(false)),
          share(roundedPolyline(true))};
}

// Points at even distances from the start.
QList<RVector> pointsOf(const RShape& shape) {
  QList<RVector> points;
  // Thirteen points with both ends included: the one at index i lies i/12 of the length from the
  // start. The trimming test relies on this.
  for (int i = 0; i <= 12; ++i) {
    points += shape.getPointsWithDistanceToEnd(shape.getLength() * i / 12,
                                               KV::FromStart | KV::AlongPolyline);
  }
  return points;
}

TEST(RShape, PointsAlongAShapeLieOnItFromStartToEnd) {
  for (const auto& shape : samples()) {
    SCOPED_TRACE(shape->getShapeType());
    const QList<RVector> points = pointsOf(*shape);
    // Exactly one point for each distance. This has to stop the test, as the next lines read the
    // first and the last.
    ASSERT_EQ(points.size(), 13);
    EXPECT_THAT(points.first(), IsNear(shape->getStartPoint()));
    EXPECT_THAT(points.last(), IsNear(shape->getEndPoint()));
    const RBox box = shape->getBoundingBox();
    for (const RVector& point : points) {
      EXPECT_TRUE(shape->isOnShape(point, true, 1e-7)) << point;
      // The box is checked with much more tolerance than the points, and only at its left and
      // upper sides.
      EXPECT_GE(point.x, box.c1.x - 1e-2);
      EXPECT_LE(point.y, box.c2.y + 1e-2);
    }
    // The directions are those of the first and last steps.
    const double step = shape->getLength() * 1e-6;
    // Asked from both ends, this gives two points: the first is near the start, the second near
    // the end. The step is a millionth of the length, so its direction is practically that of the
    // tangent.
    const auto near =
        shape->getPointsWithDistanceToEnd(step, KV::FromStart | KV::FromEnd | KV::AlongPolyline);
    EXPECT_TRUE(RMath::isSameDirection(shape->getStartPoint().getAngleTo(near[0]),
                                       shape->getDirection1(), 1e-4));
    // The second direction points from the end back into the shape, not onwards. Tests that join
    // shapes therefore add half a turn to it.
    EXPECT_TRUE(RMath::isSameDirection(shape->getEndPoint().getAngleTo(near[1]),
                                       shape->getDirection2(), 1e-4));
  }
}

TEST(RShape, ChangesCarryEveryPointAlong) {
  const RLine axis(1, 0, 3, 1);
  // The first stretches two perpendicular directions differently, by about 1.24 and 2.06, so
  // circles turn into ellipses. The second doubles and mirrors, so circles stay circles but run
  // the other way round.
  QTransform bent(1.2, 0.3, -0.5, 2, 4, 5), flipped(-2, 0, 0, 2, 1, 1);
  for (const auto& shape : samples()) {
    SCOPED_TRACE(shape->getShapeType());
    for (const RVector& point : pointsOf(*shape)) {
      // The changes work in place, so each starts from a new clone. Otherwise one would be applied
      // on top of the other and the point would no longer fit.
      auto changed = shape->clone();
      changed->reverse();
      EXPECT_TRUE(changed->isOnShape(point, true, 1e-7));
      changed = shape->clone();
      changed->mirror(axis);
      EXPECT_TRUE(changed->isOnShape(RVector(point).mirror(axis), true, 1e-7));
      changed = shape->clone();
      changed->move({2, -3});
      EXPECT_TRUE(changed->isOnShape(point + RVector(2, -3), true, 1e-7));
      changed = shape->clone();
      changed->rotate(0.7, {2, 3});
      EXPECT_TRUE(changed->isOnShape(RVector(point).rotate(0.7, {2, 3}), true, 1e-7));
      changed = shape->clone();
      // A negative factor in x alone mirrors as well as enlarges, so arcs also have to change
      // their direction.
      changed->scale({-3, 3}, {1, 1});
      EXPECT_TRUE(changed->isOnShape(RVector(point).scale({-3, 3}, {1, 1}), true, 1e-7));
      for (const QTransform& transform : {bent, flipped}) {
        // Arcs of polylines that no longer are arcs become many.
        const double tolerance = shape->getShapeType() == RShape::Polyline ? 1e-3 : 1e-7;
        EXPECT_TRUE(shape->getTransformed(transform)->isOnShape(point.getTransformed2D(transform),
                                                                true, tolerance));
      }
    }
    // The points alone can't show the order, since they lie on the shape either way. So the ends
    // are compared, and the direction at the new start, which is that at the old end because both
    // point into the shape.
    auto reversed = shape->clone();
    reversed->reverse();
    EXPECT_THAT(reversed->getStartPoint(), IsNear(shape->getEndPoint()));
    EXPECT_NEAR(reversed->getDirection1(), shape->getDirection2(), 1e-9);
  }
}

TEST(RShape, TrimsKeepTheRest) {
  for (const auto& shape : samples()) {
    if (shape->getShapeType() == RShape::Polyline) continue;  // the proxy's work
    SCOPED_TRACE(shape->getShapeType());
    const double length = shape->getLength();
    const RVector middle = shape->getMiddlePoint();
    auto trimmed = shape->clone();
    // Cutting at the middle point leaves the second half. The next trim takes a distance instead
    // of a point and halves that again, down to a quarter.
    EXPECT_TRUE(trimmed->trimStartPoint(middle));
    EXPECT_THAT(trimmed->getStartPoint(), IsNear(middle));
    EXPECT_NEAR(trimmed->getLength(), length / 2, 1e-6);
    EXPECT_TRUE(trimmed->trimEndPoint(length / 4));
    EXPECT_NEAR(trimmed->getLength(), length / 4, 1e-6);
    for (const RVector& point : pointsOf(*trimmed))
      EXPECT_TRUE(shape->isOnShape(point, true, 1e-7));
    // Index 2 of 12 steps is a sixth of the length, the same place as the distance length / 6
    // given below. The end is trimmed first there, which leaves the start where the distance is
    // measured from.
    const RVector early = pointsOf(*shape)[2];
    trimmed = shape->clone();
    EXPECT_TRUE(trimmed->trimEndPoint(middle) && trimmed->trimStartPoint(length / 6));
    EXPECT_THAT(trimmed->getStartPoint(), IsNear(early));
    EXPECT_THAT(trimmed->getEndPoint(), IsNear(middle));
    // The first point is the cut, the second lies on one side of it. If that is before the cut,
    // the end is the one to trim; if it is after, the start is.
    EXPECT_EQ(shape->getTrimEnd(middle, early), KV::EndingEnd);
    EXPECT_EQ(shape->getTrimEnd(early, middle), KV::EndingStart);
  }
}

struct Crossing {
  const char* name;
  QSharedPointer<RShape> a, b;
  int limited, unlimited;  // numbers of points
};

TEST(RShape, IntersectionsLieOnBothShapes) {
  // The short line ends at 0,-0.5, so it reaches the flat one only when both count as endless.
  // That is the difference between the two numbers in the table.
  const RLine flat(-10, 0, 10, 0), shortLine(0, -1, 0, -0.5);
  // The numbers differ also for the arc from -1 to 1: it meets the line at 2,0 alone, while its
  // full circle does so at -2,0 too. Touching shapes must give one point and not two close
  // together. The ellipse around the circle has the half axes 4 and 2, so it touches the circle at
  // its top and its bottom.
  const Crossing crossings[] = {
      {"crossing lines", share(flat), share(RLine(1, -1, 2, 3)), 1, 1},
      {"lines that would meet", share(flat), share(shortLine), 0, 1},
      {"parallel lines", share(flat), share(RLine(0, 1, 5, 1)), 0, 0},
      {"line and circle", share(flat), share(RCircle({0, 1}, 2)), 2, 2},
      {"touching line", share(flat), share(RCircle({0, 2}, 2)), 1, 1},
      {"line and half an arc", share(flat), share(RArc({0, 0}, 2, -1, 1)), 1, 2},
      {"line and ellipse", share(flat), share(REllipse({1, 0}, {3, 1}, 0.5, 0, 0, false)), 2, 2},
      {"circles", share(RCircle({0, 0}, 2)), share(RCircle({3, 0}, 2)), 2, 2},
      {"touching circles", share(RCircle({0, 0}, 2)), share(RCircle({4, 0}, 2)), 1, 1},
      {"circle within another", share(RCircle({0, 0}, 5)), share(RCircle({1, 0}, 2)), 0, 0},
      {"crossed ellipses", share(REllipse({0, 0}, {4, 0}, 0.25, 0, 0, false)),
       share(REllipse({0, 0}, {0, 4}, 0.25, 0, 0, false)), 4, 4},
      {"ellipse around a circle", share(REllipse({0, 0}, {4, 0}, 0.5, 0, 0, false)),
       share(RCircle({0, 0}, 2)), 2, 2},
      {"line through a polyline", share(RLine(-1, 2, 9, 2)), share(roundedPolyline(true)), 4, 4},
      {"endless line", share(RXLine(RVector(-50, 2), RVector(1, 0))), share(roundedPolyline(true)),
       4, 4},
  };
  for (const Crossing& c : crossings) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(c.a->getIntersectionPoints(*c.b).size(), c.limited);
    // The number must not depend on which of the two shapes is asked.
    EXPECT_EQ(c.b->getIntersectionPoints(*c.a).size(), c.limited);
    EXPECT_EQ(c.a->getIntersectionPoints(*c.b, false).size(), c.unlimited);
    // Only the limited points are checked against both shapes, since the others may lie beyond
    // their ends.
    for (const RVector& point : c.a->getIntersectionPoints(*c.b)) {
      EXPECT_TRUE(c.a->isOnShape(point, true, 1e-6)) << point;
      EXPECT_TRUE(c.b->isOnShape(point, true, 1e-6)) << point;
    }
  }
}

TEST(RPolyline, CrossesItselfOnlyBetweenItsVertices) {
  // The first and the third side cross at 2,2. Neighbouring sides also share their corners, but
  // those are no crossings.
  const RPolyline bowTie({{0, 0}, {4, 4}, {4, 0}, {0, 4}}, true);
  EXPECT_THAT(bowTie.getIntersectionPoints(bowTie, true, true),
              testing::ElementsAre(IsNear(RVector(2, 2))));
}

TEST(RArc, FullCirclesHalvesAndBulges) {
  // Equal angles are a full circle, whichever way it goes.
  EXPECT_TRUE(RArc({0, 0}, 1, 2, 2).isFullCircle());
  EXPECT_DOUBLE_EQ(RArc({0, 0}, 1, 0, 2 * kPi).getSweep(), 2 * kPi);
  EXPECT_DOUBLE_EQ(RArc({0, 0}, 1, 2, 2, true).getSweep(), -2 * kPi);
  // With true, equal angles mean no angle at all instead of a full turn.
  EXPECT_DOUBLE_EQ(RArc({0, 0}, 1, 2, 2).getAngleLength(true), 0);

  // A bulge is the tangent of a quarter of the sweep: 1 is a half circle, 3 is about 286 degrees,
  // and a negative one runs clockwise. The values lie on both sides of the half circle, where the
  // centre changes sides.
  for (const double bulge : {0.01, 0.5, 1.0, 3.0, -0.2, -1.0, -5.0}) {
    const RArc arc = RArc::createFrom2PBulge({1, 2}, {4, 3}, bulge);
    EXPECT_NEAR(arc.getBulge(), bulge, 1e-9);
    EXPECT_THAT(arc.getStartPoint(), IsNear(RVector(1, 2)));
    EXPECT_THAT(arc.getEndPoint(), IsNear(RVector(4, 3)));
    // Three points determine the direction too, so the sweep must come back with its sign.
    const RArc again =
        RArc::createFrom3Points(arc.getStartPoint(), arc.getMiddlePoint(), arc.getEndPoint());
    EXPECT_NEAR(again.getSweep(), arc.getSweep(), 1e-9);
  }
  // Three points on one line have no circle through them, and the result must say so.
  EXPECT_FALSE(RArc::createFrom3Points({0, 0}, {1, 1}, {3, 3}).isValid());
  // Nearly straight, seen from far away: no full circle.
  EXPECT_FALSE(
      RArc::createFrom3Points({900, 400}, {900.001, 400 + 1e-13}, {900.002, 400}).isValid());

  // Flipping keeps the start at the mirrored start.
  RArc arc({0, 0}, 2, 0, kPi / 2);
  // The quarter from 2,0 to 0,2 becomes the one from -2,0 to 0,2. Mirroring turns it clockwise,
  // hence the negative sweep.
  arc.flipHorizontal();
  EXPECT_THAT(arc.getStartPoint(), IsNear(RVector(-2, 0)));
  EXPECT_THAT(arc.getEndPoint(), IsNear(RVector(0, 2)));
  EXPECT_NEAR(arc.getSweep(), -kPi / 2, 1e-12);
}

TEST(RArc, BiarcLeavesAndArrivesInTheGivenDirections) {
  for (const double out : {0.3, 1.0, 2.5, -0.4, -2.0}) {
    for (const double in : {0.2, 0.3, -1.2, 1.5, 3.0}) {
      SCOPED_TRACE(testing::Message() << out << " " << in);
      // Two arcs that join smoothly: the first leaves the start in one given direction, the second
      // arrives at the end in the other.
      const QList<RArc> arcs = RArc::createBiarc({0, 0}, out, {5, 1}, in);
      ASSERT_EQ(arcs.size(), 2);
      EXPECT_THAT(arcs[0].getStartPoint(), IsNear(RVector(0, 0)));
      EXPECT_THAT(arcs[1].getStartPoint(), IsNear(arcs[0].getEndPoint()));
      EXPECT_THAT(arcs[1].getEndPoint(), IsNear(RVector(5, 1)));
      // Angles may differ by whole turns and still mean the same direction, so they can't be
      // compared as numbers.
      const auto sameWay = [](double a, double b) { return RMath::isSameDirection(a, b, 1e-6); };
      EXPECT_TRUE(sameWay(arcs[0].getDirection1(), out));
      // The second direction of an arc looks back along it. Half a turn more gives the way
      // onwards, which must be that of the next arc.
      EXPECT_TRUE(sameWay(arcs[0].getDirection2() + kPi, arcs[1].getDirection1()));
      EXPECT_TRUE(sameWay(arcs[1].getDirection2() + kPi, in));
    }
  }
  // If both directions follow the straight line between the points, there is nothing to bend and
  // no arcs come back.
  const double along = RVector(5, 1).getAngle();
  EXPECT_TRUE(RArc::createBiarc({0, 0}, along, {5, 1}, along).isEmpty());
}

TEST(REllipse, LengthAnglesAndBox) {
  const REllipse whole({0, 0}, {2, 0}, 0.5, 0, 2 * kPi, false);
  EXPECT_NEAR(whole.getLength(), 9.688448220547675, 1e-9);
  // Equal angles mean the whole ellipse. This one is so thin that its length is little more than
  // twice its long axis there and back, 400.
  EXPECT_NEAR(REllipse({0, 0}, {100, 0}, 0.01, 0, 0, false).getLength(), 400.1098329722651, 1e-3);
  const REllipse turned({1, 1}, {0, 2}, 0.5, kPi / 4, kPi / 2, false);
  // The ellipse is given by parameters, not by angles. With half the width, the parameter of 45
  // degrees lies at the angle atan(0.5) from the long axis.
  EXPECT_NEAR(turned.getStartAngle(), std::atan(0.5), 1e-12);
  // The long axis points upwards, so a quarter turn on lies the short one, 1 to the left of the
  // centre 1,1.
  EXPECT_THAT(turned.getEndPoint(), IsNear(RVector(0, 1)));
  const RBox box = REllipse({0, 0}, {1, 1}, 0.5, 0, 0, false).getBoundingBox();
  // The half axes are the vectors 1,1 and -0.5,0.5. The farthest x is the root of the sum of the
  // squares of their x parts, 1 + 0.25.
  EXPECT_NEAR(box.c2.x, std::sqrt(1.25), 1e-9);
  EXPECT_NEAR(box.c1.y, -std::sqrt(1.25), 1e-9);
}

TEST(RPolyline, InsideOutsideAndOrientation) {
  RPolyline shape;  // a square of 4 with a half circle cut out of its right side
  shape.appendVertex({0, 0});
  // The bulge of -1 goes clockwise from 4,0 to 4,4 and so passes through 2,2. The point 3,2
  // therefore lies in the part cut out, and 1,2 is still inside.
  shape.appendVertex({4, 0}, -1);
  shape.appendVertex({4, 4});
  shape.appendVertex({0, 4});
  shape.setClosed(true);
  EXPECT_TRUE(shape.contains({1, 2}));
  EXPECT_FALSE(shape.contains({3, 2}));
  EXPECT_FALSE(shape.contains({-1, 0}));
  // A point on the border belongs to the area only when the second argument asks for it.
  EXPECT_FALSE(shape.contains({2, 0}));
  EXPECT_TRUE(shape.contains({2, 0}, true));
  EXPECT_EQ(shape.getOrientation(), KV::CounterClockwise);
  shape.setBulgeAt(1, 1);  // now the half circle is added
  EXPECT_TRUE(shape.contains({5, 2}));
  shape.reverse();
  EXPECT_EQ(shape.getOrientation(), KV::Clockwise);
  // Reversing has to turn the sign of the bulges too, or the half circle would be cut out again.
  EXPECT_TRUE(shape.contains({5, 2}));
  shape.setClosed(false);
  EXPECT_EQ(shape.getOrientation(), KV::UnknownOrientation);
  // An open polyline has no orientation unless true makes it count as closed.
  EXPECT_EQ(shape.getOrientation(true), KV::Clockwise);
}

TEST(RPolyline, GrowsByShapes) {
  RPolyline polyline({{0, 5}});
  // The line doesn't start where the polyline ends, so a straight side from 0,5 to 0,0 joins them.
  // The other two shapes start where the one before ends and need none.
  polyline.appendShape(RLine(0, 0, 4, 0));
  polyline.appendShape(RArc({4, 2}, 2, -kPi / 2, kPi / 2));
  polyline.appendShape(REllipse({4, 3}, {0, 1}, 0.5, 0, kPi, false));  // from the top down its left
  EXPECT_THAT(polyline.getEndPoint(), IsNear(RVector(4, 2)));
  EXPECT_TRUE(polyline.isOnShape({6, 2}));
  EXPECT_TRUE(polyline.isOnShape({3.5, 3}, true, 1e-6));
  // 5 for the joining side, 4 for the line and 2 * pi for the half circle of radius 2. The half
  // ellipse has half the size of the one measured above, so it adds a quarter of that length.
  EXPECT_NEAR(polyline.getLength(), 9 + 2 * kPi + 9.688448220547675 / 4, 1e-5);

  RPolyline flat;
  flat.appendShape(
      RSpline({{900, 400}, {900.001, 400 + 1e-12}, {900.002, 400}, {900.003, 400}}, 3));
  // The bump of 1e-12 must not make huge arcs out of a practically straight curve, so the length
  // is just that between its ends.
  EXPECT_NEAR(flat.getLength(), 0.003, 1e-9);

  RPolyline circle;
  // One bulge can't describe a full circle, since the tangent of a quarter of it, 90 degrees, has
  // no value. So the circle takes more than one side, and two vertices remain once the repeated
  // last one has been replaced by the closed flag.
  circle.appendShape(RCircle({1, 1}, 3));
  EXPECT_NEAR(circle.getLength(), 6 * kPi, 1e-9);
  circle.toLogicallyClosed();
  EXPECT_TRUE(circle.isClosed());
  EXPECT_EQ(circle.countVertices(), 2);

  RPolyline same({{0, 0}, {0, 0}, {1, 0}, {1, 1}, {0, 0}}, true);
  // Of the five points the second repeats the first, and so does the last, as the polyline is
  // closed anyway.
  same.normalize();
  EXPECT_EQ(same.countVertices(), 3);
}

TEST(RSpline, KnotsAsDrawingsHaveThemWithoutTheirEnds) {
  const RSpline bezier({{0, 0}, {1, 2}, {3, 2}, {4, 0}}, 3);
  // Four control points and degree 3 would make 8 knots in the full form. Here the first and the
  // last are left out, which leaves 6.
  EXPECT_EQ(bezier.getActualKnotVector(), QList<double>({0, 0, 0, 1, 1, 1}));
  // Halfway the weights are 1, 3, 3 and 1 eighths: x is (3 + 9 + 4) / 8 = 2 and y is (6 + 6) / 8 =
  // 1.5.
  EXPECT_THAT(bezier.getPointAt(0.5), IsNear(RVector(2, 1.5)));

  RSpline spline({{0, 0}, {1, 2}, {3, 2}, {4, 0}, {6, 1}, {7, 5}}, 2);
  // Six control points and degree 2 need 6 + 2 - 1 = 7 knots in this form.
  spline.setKnotVector({0, 0, 1, 1, 4, 5, 5});
  EXPECT_TRUE(spline.isValid());
  EXPECT_THAT(spline.getPointAt(1), IsNear(RVector(3, 2)));  // a double knot: through the point
  // One segment for each stretch between different knots: 0 to 1, 1 to 4 and 4 to 5. The double
  // knot at 1 adds none.
  EXPECT_EQ(spline.getBezierSegments().size(), 3);
  RVector end = spline.getStartPoint();
  double length = 0;
  for (const RSpline& segment : spline.getBezierSegments()) {
    // Each segment has to start where the one before ended, so together they cover the whole curve
    // without a gap.
    EXPECT_THAT(segment.getStartPoint(), IsNear(end));
    EXPECT_EQ(segment.getDegree(), 2);
    end = segment.getEndPoint();
    length += segment.getLength();
  }
  EXPECT_THAT(end, IsNear(RVector(7, 5)));
  EXPECT_NEAR(length, spline.getLength(), 1e-6);

  // A full vector isn't taken for one without ends, and decreasing knots are none.
  spline.setKnotVector({0, 0, 0, 1, 1, 4, 5, 5, 5});
  EXPECT_FALSE(spline.isValid());
  EXPECT_FALSE(spline.getPointAt(0).valid);
  spline.setKnotVector({0, 0, 2, 1, 4, 5, 5});
  EXPECT_FALSE(spline.isValid());
  // Degree 3 needs at least four control points.
  EXPECT_FALSE(RSpline({{0, 0}, {1, 1}}, 3).isValid());
}

TEST(RSpline, PeriodicOneIsSmoothWhereItCloses) {
  RSpline spline({{0, 0}, {4, 0}, {4, 4}, {0, 4}}, 3);
  spline.setPeriodic(true);
  EXPECT_TRUE(spline.isClosed());
  // The first three points, as many as the degree, are repeated at the end: 4 + 3 = 7.
  EXPECT_EQ(spline.getControlPointsWrapped().size(), 7);
  EXPECT_THAT(spline.getStartPoint(), IsNear(spline.getEndPoint()));
  // The derivatives have direction and length, so this asks for more than a closed curve: it
  // passes the joint without a corner or a jump in speed.
  EXPECT_THAT(spline.getDerivativeAt(spline.getTMin()),
              IsNear(spline.getDerivativeAt(spline.getTMax())));
  EXPECT_EQ(spline.getBezierSegments().size(), 4);
}

// Stands in for the plug-in: fit points become the control points of a polygon.
class PolygonProxy : public RSplineProxy {
 public:
  // Lets the test see when the fit points are worked out and how often.
  int calls = 0;
  void init() override {}
  void uninit() override {}
  RSpline updateFromFitPoints(const RSpline& spline, bool) override {
    ++calls;
    // Starts from a copy, so the fit points stay in the result beside the new control points. With
    // degree 1 the curve is the polygon itself.
    RSpline result = spline;
    result.setDegree(1);
    result.setControlPoints(spline.getFitPoints());
    result.updateFromControlPoints();
    return result;
  }
  // The remaining functions return fixed or empty answers, as the test below counts only the calls
  // above.
  QList<RSpline> splitAtParams(const RSpline&, const QList<double>&) override { return {}; }
  QList<RSpline> split(const RSpline&, int) override { return {}; }
  double getTAtPoint(const RSpline&, const RVector&) override { return 0; }
  double getTAtDistance(const RSpline&, double) override { return 0; }
  double getDistanceAtT(const RSpline&, double) override { return 0; }
  RVector getVectorTo(const RSpline&, const RVector&, bool, double) override { return {}; }
  RSpline copySpline(const RSpline& spline, double) override { return spline; }
  RPolyline approximateWithArcs(const RSpline&, double) override { return {}; }
  QList<RVector> getIntersectionPoints(const RSpline&, const RShape&, bool, bool) override {
    return {};
  }
};

TEST(RSpline, FitPointsAreWorkedOutOnceWhenTheyAreNeeded) {
  auto* proxy = new PolygonProxy;
  // The proxy is shared by all splines, not set for one. That is why the test sets it back to null
  // at its end, or later tests would get this one.
  RSpline::setSplineProxy(proxy);
  RSpline spline;
  spline.setFitPoints({{0, 0}, {3, 0}, {3, 4}});
  spline.setTangents({1, 0}, {0, 1});
  // Setting fit points and tangents does no work yet. The first question about the curve does.
  EXPECT_EQ(proxy->calls, 0);
  // The polygon has the sides 3 and 4.
  EXPECT_DOUBLE_EQ(spline.getLength(), 7);
  EXPECT_EQ(spline.getStartPoint(), RVector(0, 0));
  EXPECT_EQ(proxy->calls, 1);
  EXPECT_EQ(spline.getFitPoints().size(), 3);
  // A move has to shift the finished curve along with the fit points. If it threw the result away,
  // the next question would call the proxy a second time.
  spline.move({1, 1});
  EXPECT_THAT(spline.getTangentAtEnd(), IsNear(RVector(0, 1)));
  EXPECT_EQ(proxy->calls, 1);
  RSpline::setSplineProxy(nullptr);
}

}  // namespace
