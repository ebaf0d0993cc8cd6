/*
 * Plays small drawings through OdGiBaseVectorizer and checks what arrives at the overridable
 * outputs of OdGiGeometrySimplifier. A lambda wrapped in a Drawing issues the calls, pushed
 * transforms and clips act on them, and a Lines or a Cut collects the results. Each test declares
 * its Module first, so that it is destroyed last, after the drawables and the vectorizer.
 */
#include "kit/graphics/OdGiGeometrySimplifier.h"

#include <gtest/gtest.h>

#include "kit/graphics/OdGiModule.h"

namespace {

struct Module {
  Module() {
    odrxAddStaticModules(kOdGiModules);
    odrxLoadModule("TD_Gi.dll");
  }
  ~Module() { odrxUnloadModule("TD_Gi.dll"); }
};

template <class Draw>
struct Drawing : OdGiDrawable {
  explicit Drawing(Draw d) : drawing(d) { makeStatic(); }
  bool worldDraw(OdGiWorldDraw& draw) const override {
    drawing(draw.geometry());
    return true;
  }
  Draw drawing;
};

struct Lines : OdGiGeometrySimplifier {
  std::vector<std::vector<OdGePoint3d>> all;
  void polylineOut(int count, const OdGePoint3d* points) override {
    all.emplace_back(points, points + count);
  }
};

TEST(OdGiGeometrySimplifier, EveryShapeBecomesLinesInTheWorld) {
  const Module module;
  Lines lines;
  const Drawing object([](OdGiGeometry& g) {
    const OdGiPushedTransform twice(g, OdGeMatrix3d::scaling(OdGeScale3d(2)));
    const OdGePoint3d square[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    g.polygon(4, square);
    const int faces[] = {4, 0, 1, 2, 3};
    g.shell(4, square, 5, faces);
    g.mesh(2, 2, square);
    OdGiPolyline line;
    line.vertices = {{{0, 0}, 1}, {{2, 0}}, {{2, 5}}};  // half a circle below, then straight up
    g.pline(line);
    g.circle({0, 0, 0}, 1, OdGeVector3d::kZAxis);
  });
  OdGiBaseVectorizer(lines).draw(object);
  ASSERT_EQ(lines.all.size(), 5u);
  // Closed shapes repeat their first corner at the end, so four corners give five points. The
  // second corner (1, 0, 0) is doubled by the pushed scaling.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(lines.all[size_t(i)].size(), 5u);
    EXPECT_EQ(lines.all[size_t(i)][1], OdGePoint3d(2, 0, 0));
  }
  // Bulge 1 over a chord of length 2 is a half circle of radius 1. Doubled, it dips to y = -2, and
  // the last vertex (2, 5) lands on (4, 10).
  OdGeExtents3d e;
  for (const OdGePoint3d& p : lines.all[3]) e.addPoint(p);
  EXPECT_NEAR(e.min.y, -2, 0.01);
  EXPECT_EQ(e.max, OdGePoint3d(4, 10, 0));
  for (const OdGePoint3d& p : lines.all[4]) EXPECT_NEAR(p.asVector().length(), 2, 1e-9);

  ASSERT_EQ(odgiDrawnExtents(object, e), eOk);
  EXPECT_NEAR(e.min.x, -2, 1e-9);
  EXPECT_EQ(odgiDrawnExtents(Drawing([](OdGiGeometry&) {}), e), eInvalidExtents);
}

// Areas by their corners' number and size; lines as they come.
struct Cut : Lines {
  // Twice the signed area, summed from cross products; the test halves it.
  double area = 0;
  int texts = 0;
  void polygonOut(int count, const OdGePoint3d* p) override {
    for (int i = 0; i < count; ++i)
      area += p[i].x * p[(i + 1) % count].y - p[i].y * p[(i + 1) % count].x;
  }
  void shellOut(int, const OdGePoint3d* p, int size, const int* list, const OdGiEdgeData*,
                const OdGiFaceData*, const OdGiVertexData*) override {
    for (int i = 0; i < size;) {
      // The sign of a count is dropped here, so a hole lowers the area only because its corners
      // run the other way round.
      const int n = std::abs(list[i++]);
      std::vector<OdGePoint3d> loop;
      for (int v = 0; v < n; ++v) loop.push_back(p[list[i++]]);
      polygonOut(n, loop.data());
    }
  }
  void textOut(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, const OdString&, bool,
               const OdGiTextStyle*) override {
    ++texts;
  }
};

TEST(OdGiGeometrySimplifier, OnlyWhatLiesInsideOfClipBoundariesIsDrawn) {
  const Module module;
  Cut out;
  const Drawing object([](OdGiGeometry& g) {
    const OdGiPushedTransform moved(g, OdGeMatrix3d::translation({100, 0, 0}));
    OdGiClipBoundary ring;  // ten wide, with a hole in the middle
    ring.points = {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {4, 4}, {6, 4}, {6, 6}, {4, 6}};
    // The negative count marks the second loop as the hole.
    ring.loops = {4, -4};
    const OdGiPushedClip clip(g, &ring);
    const OdGePoint3d across[] = {{-5, 5, 0}, {15, 5, 0}, {15, 2, 0}, {8, 2, 0}},
                      beside[] = {{-5, 50, 0}, {15, 50, 0}},
                      square[] = {{5, 0, 3}, {15, 0, 3}, {15, 10, 3}, {5, 10, 3}};
    g.polyline(4, across);
    g.polyline(2, beside);
    g.polygon(4, square);
    g.text({5, 5, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, "hole", false, nullptr);
    g.text({2, 2, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, "ring", false, nullptr);
    // Two points are opposite corners of a rectangle, here 0 to 10 by 0 to 5, which cuts the
    // circle at its middle.
    OdGiClipBoundary half;
    half.points = {{0, 0}, {10, 5}};
    const OdGiPushedClip inner(g, &half);
    g.circle({5, 5, 0}, 4, OdGeVector3d::kZAxis);
  });
  OdGiBaseVectorizer vectorizer(out);
  vectorizer.freshTraits.fillType = kOdGiFillAlways;
  vectorizer.draw(object);
  using Line = std::vector<OdGePoint3d>;
  ASSERT_EQ(out.all.size(), 4u);
  EXPECT_EQ(out.all[0], (Line{{100, 5, 0}, {104, 5, 0}}));
  EXPECT_EQ(out.all[1], (Line{{106, 5, 0}, {110, 5, 0}}));
  EXPECT_EQ(out.all[2], (Line{{110, 2, 0}, {108, 2, 0}}));
  // The square keeps x from 5 to 10, which is 50, less the 1 by 2 piece of the hole from x = 5 to
  // 6.
  EXPECT_NEAR(out.area / 2, 48, 1e-9);
  EXPECT_EQ(out.texts, 1);
  for (const OdGePoint3d& p : out.all[3]) EXPECT_LE(p.y, 5 + 1e-9);
  EXPECT_GT(out.all[3].size(), 10u);
}

}  // namespace
