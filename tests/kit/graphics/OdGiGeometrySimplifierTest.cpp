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
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(lines.all[size_t(i)].size(), 5u);
    EXPECT_EQ(lines.all[size_t(i)][1], OdGePoint3d(2, 0, 0));
  }
  OdGeExtents3d e;
  for (const OdGePoint3d& p : lines.all[3]) e.addPoint(p);
  EXPECT_NEAR(e.min.y, -2, 0.01);
  EXPECT_EQ(e.max, OdGePoint3d(4, 10, 0));
  for (const OdGePoint3d& p : lines.all[4]) EXPECT_NEAR(p.asVector().length(), 2, 1e-9);

  ASSERT_EQ(odgiDrawnExtents(object, e), eOk);
  EXPECT_NEAR(e.min.x, -2, 1e-9);
  EXPECT_EQ(odgiDrawnExtents(Drawing([](OdGiGeometry&) {}), e), eInvalidExtents);
}

}  // namespace
