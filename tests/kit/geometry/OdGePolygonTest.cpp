/*
 * Checks areas bounded by loops, their triangles, and helpers for faces given by vertex indices.
 * Loops go into OdGeArea, which returns contours and triangles; the signed area of both is added
 * up and compared with a figure worked out by hand. The sign also tells the direction, positive
 * for counter-clockwise, and so separates holes from outer contours. Later tests cover
 * triangulation by index, the place of a point relative to a polygon, the outlines of a mesh and
 * clipping by a plane.
 */
#include "kit/geometry/OdGePolygon.h"

#include <gmock/gmock.h>

#include "kit/geometry/OdGePlane.h"

namespace {
using Loops = OdArray<OdGePoint2dArray>;

// Counter-clockwise from the lower left corner, so its signed area is positive.
OdGePoint2dArray square(double x, double y, double size) {
  return {{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}};
}

// Adds the cross products of neighbouring corners and halves the sum; the remainder leads from the
// last corner back to the first. For square(0, 0, 4) that is (0 + 16 + 16 + 0) / 2 = 16, and the
// reverse order gives -16.
double areaOf(const OdGePoint2dArray& loop) {
  double sum = 0;
  for (int i = 0; i < loop.size(); ++i)
    sum += loop.at(i).asVector().cross(loop.at((i + 1) % loop.size()).asVector());
  return sum / 2;
}

// Takes the corners three at a time, so their number must be a multiple of 3. Each triangle has to
// be counter-clockwise and not flat; otherwise wrong ones could cancel out in the sum.
double triangleArea(const OdGePoint2dArray& triangles) {
  double sum = 0;
  for (int i = 0; i < triangles.size(); i += 3) {
    const double area = areaOf({triangles.at(i), triangles.at(i + 1), triangles.at(i + 2)});
    EXPECT_GT(area, 0);
    sum += area;
  }
  return sum;
}
}  // namespace

TEST(OdGeArea, countsLoopsByTurns) {
  const OdGePoint2dArray bowTie{{0, 0}, {4, 4}, {4, 0}, {0, 4}};
  const struct {
    const char* what;
    Loops loops;
    // A place counts when an odd number of loops lies around it, whatever their direction. Two
    // squares of 16 that share 4 leave 32 - 2 * 4 = 24, the same square twice leaves nothing, and
    // the island gives 64 - 36 + 16 = 44.
    double area;
    // Squares side by side lose their common edge and become one contour, whereas the bow tie
    // falls into two triangles of 4 that touch at (2, 2).
    int contours;
  } cases[] = {
      {"nothing", {}, 0, 0},
      {"empty loops", {{}, {{1, 1}}, {{1, 1}, {2, 2}}, {{0, 0}, {1, 1}, {2, 2}}}, 0, 0},
      {"a square", {square(0, 0, 4)}, 16, 1},
      {"repeated points", {{{0, 0}, {0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}}, 16, 1},
      {"a hole", {square(0, 0, 4), square(1, 1, 2)}, 12, 2},
      {"an island in it", {square(0, 0, 8), square(1, 1, 6), square(2, 2, 4)}, 44, 3},
      {"overlapping", {square(0, 0, 4), square(2, 2, 4)}, 24, 2},
      {"twice the same", {square(0, 0, 4), square(0, 0, 4)}, 0, 0},
      {"crossing itself", {bowTie}, 8, 2},
      {"side by side", {square(0, 0, 4), square(4, 0, 4)}, 32, 1},
      {"no numbers", {{{0, 0}, {NAN, 4}, {4, 4}}}, 0, 0},
  };
  for (const auto& c : cases) {
    const OdGeArea area(c.loops);
    EXPECT_EQ(area.isEmpty(), c.area == 0) << c.what;
    double sum = 0;
    for (const OdGeArea::Contour& contour : area.contours()) {
      // Outer contours run counter-clockwise and holes clockwise, so holes subtract themselves
      // from the sum.
      EXPECT_EQ(areaOf(contour.points) < 0, contour.isHole) << c.what;
      sum += areaOf(contour.points);
    }
    EXPECT_NEAR(sum, c.area, 1e-12) << c.what;
    EXPECT_NEAR(triangleArea(area.triangles()), c.area, 1e-12) << c.what;
    EXPECT_EQ(area.contours().size(), c.contours) << c.what;
  }
}

TEST(OdGeArea, intersectionAndDifference) {
  const OdGeArea a({square(0, 0, 4)}), b({square(2, 2, 4)}), far({square(9, 9, 1)});
  // The squares share the part from (2, 2) to (4, 4), which is 4, and 16 - 4 = 12 remains of the
  // first.
  EXPECT_NEAR(triangleArea(a.intersection(b).triangles()), 4, 1e-12);
  EXPECT_NEAR(triangleArea(a.difference(b).triangles()), 12, 1e-12);
  EXPECT_TRUE(a.intersection(far).isEmpty());
  EXPECT_TRUE(a.difference(a).isEmpty());
  EXPECT_TRUE(a.intersection(OdGeArea({square(4, 0, 4)})).contours().isEmpty())
      << "a common edge is no area";
}

// With two holes in one column below a notch.
TEST(OdGePolygon, manyVerticesInLineAreNoObstacle) {
  // The notch and both holes span x from 7 to 8, so many corners share these two values. 100 less
  // three unit squares is 97.
  const OdGeArea plate({{{0, 0}, {10, 0}, {10, 10}, {8, 10}, {8, 9}, {7, 9}, {7, 10}, {0, 10}},
                        square(7, 3, 1),
                        square(7, 6, 1)});
  EXPECT_NEAR(triangleArea(plate.triangles()), 97, 1e-12);
}

TEST(OdGePolygon, trianglesKeepVerticesAndDirection) {
  // Index 0 is a far point that no face uses. If positions in the face were mistaken for vertex
  // indices, the areas would be wrong.
  OdGePoint2dArray vertices{{99, 99}};
  vertices.append(square(0, 0, 4));
  vertices.append(square(1, 1, 2));
  for (bool clockwise : {false, true}) {
    OdArray<int> face{1, 2, 3, 4}, hole{5, 6, 7, 8}, triangles;
    // The hole keeps its direction while the face is turned round: the triangles have to follow
    // the face alone.
    if (clockwise) std::reverse(face.begin(), face.end());
    OdGe::triangulate(vertices, face, {hole}, triangles);
    // 8 corners and one hole make 8 + 2 * 1 - 2 = 8 triangles.
    EXPECT_EQ(triangles.size(), 8 * 3);
    double sum = 0;
    for (int i = 0; i < triangles.size(); i += 3) {
      const double area = areaOf({vertices.at(triangles.at(i)), vertices.at(triangles.at(i + 1)),
                                  vertices.at(triangles.at(i + 2))});
      EXPECT_EQ(area < 0, clockwise);
      sum += area;
    }
    EXPECT_NEAR(std::fabs(sum), 12, 1e-12);
  }
  OdArray<int> triangles;
  OdGe::triangulate(vertices, {1, 3, 2, 4}, {}, triangles);
  EXPECT_EQ(triangles.size(), 6) << "a face that crosses itself still shows";
  EXPECT_THROW(OdGe::triangulate(vertices, {1, 2, 77}, {}, triangles), OdError_InvalidIndex);
}

TEST(OdGePolygon, aHoleOnACutWithoutWidthStaysOpen) {
  const OdGePoint2dArray vertices{{0, 0}, {4, 0}, {4, 4}, {0, 4}, {1, 1}, {1, 3}, {3, 3}, {3, 1}};
  OdArray<int> triangles;
  // One loop goes round the square, from corner 0 along a cut to 4, round the hole and back over
  // the same cut. Corners 0 and 4 are therefore listed twice.
  OdGe::triangulate(vertices, {0, 1, 2, 3, 0, 4, 5, 6, 7, 4}, {}, triangles);
  double sum = 0;
  for (int i = 0; i < triangles.size(); i += 3)
    sum += std::fabs(areaOf({vertices.at(triangles.at(i)), vertices.at(triangles.at(i + 1)),
                             vertices.at(triangles.at(i + 2))}));
  EXPECT_NEAR(sum, 12, 1e-12);
}

TEST(OdGePolygon, locate) {
  // The corner (1, 2) is pushed inwards, so (0.5, 2) lies within the extents and yet outside. (2,
  // 1) is the middle of the first edge: 1e-11 above it still counts as on the outline, 1e-6 above
  // it does not.
  const OdGePoint2dArray arrow{{0, 0}, {4, 2}, {0, 4}, {1, 2}};
  const struct {
    OdGePoint2d p;
    OdGe::Location location;
  } cases[] = {{{2, 2}, OdGe::kInside},        {{0.5, 2}, OdGe::kOutside},
               {{1, 2}, OdGe::kOnOutline},     {{2, 1 + 1e-11}, OdGe::kOnOutline},
               {{2, 1 + 1e-6}, OdGe::kInside}, {{-1, 0}, OdGe::kOutside},
               {{-1, 4}, OdGe::kOutside},      {{5, 2}, OdGe::kOutside}};
  // Built once for many points; it has to agree with the function that takes the polygon each
  // time.
  const OdGe::Outline outline(arrow);
  for (const auto& c : cases) {
    EXPECT_EQ(OdGe::locate(c.p, arrow), c.location) << c.p.x << ' ' << c.p.y;
    EXPECT_EQ(outline.locate(c.p), c.location) << c.p.x << ' ' << c.p.y;
  }
  EXPECT_EQ(OdGe::locate({0, 0}, {}), OdGe::kOutside);
  EXPECT_EQ(OdGe::Outline({}).locate({0, 0}), OdGe::kOutside);
}

TEST(OdGePolygon, outlinesAreTheEdgesOfOneFace) {
  // A ring of four quads around an opening.
  const OdArray<int> ring{4, 0, 1, 5, 4, 4, 1, 2, 6, 5, 4, 2, 3, 7, 6, 4, 3, 0, 4, 7};
  const OdArray<OdArray<int>> loops = OdGe::outlines(ring);
  ASSERT_EQ(loops.size(), 2);
  EXPECT_THAT(loops.at(0), testing::ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(loops.at(1), testing::ElementsAre(4, 7, 6, 5));
  // Two triangles back to back share their three edges, so no outline is left. The next line
  // announces 9 corners and gives 2.
  EXPECT_TRUE(OdGe::outlines({3, 0, 1, 2, 3, 2, 1, 0}).isEmpty());
  EXPECT_THROW(OdGe::outlines({9, 0, 1}), OdError_InvalidIndex);
}

TEST(OdGePolygon, clipLeavesTheNormalsSide) {
  OdGePoint3dArray polygon{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};
  OdGe::clip(polygon, OdGePlane({1, 0, 0}, {1, 0, 0}));
  EXPECT_EQ(polygon, (OdGePoint3dArray{{1, 0, 0}, {4, 0, 0}, {4, 4, 0}, {1, 4, 0}}));
  // Clipping again at the same plane must change nothing, although an edge now lies in it.
  OdGe::clip(polygon, OdGePlane({1, 0, 0}, {1, 0, 0}));
  EXPECT_EQ(polygon.size(), 4);
  OdGe::clip(polygon, OdGePlane({9, 0, 0}, {1, 0, 0}));
  EXPECT_TRUE(polygon.isEmpty());
}
