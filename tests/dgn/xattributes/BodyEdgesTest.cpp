// The edges of bodies, from their nodes.
#include "dgn/source/xattributes/cache/OdDgBodyEdges.h"

#include <gtest/gtest.h>

#include <ctime>

#include "tests/dgn/elements/Bytes.h"

namespace {

constexpr double kNoTolerance = -3.14158e13;

// An edge with its sides and vertices, from (1, 0, 0) to (0, 1, 0). 1 names no node.
Bytes edge() {
  Bytes b;
  // Here 2 is the edge's own number, 3 names one of its sides and 9 the curve, which curve() adds
  // later.
  b.u16({16, 2}).u32({7}).u16({1}).f64({kNoTolerance}).u16({3, 1, 1, 9, 1, 1, 1});
  // Side 3 is + and names vertex 6, at point 8 or (0, 1, 0). Side 4 is - and names vertex 5, at
  // point 7 or (1, 0, 0). A side names the vertex it runs to, so the edge goes from 5 to 6.
  b.u16({17, 3, 1, 1, 3, 3, 6, 4, 2, 1, 1}).text("+");
  b.u16({17, 4, 1, 1, 4, 4, 5, 3, 2, 1, 1}).text("-");
  b.u16({18, 5}).u32({8}).u16({1, 3, 1, 6, 7}).f64({kNoTolerance});
  b.u16({18, 6}).u32({9}).u16({1, 4, 5, 1, 8}).f64({kNoTolerance});
  b.u16({29, 7}).u32({10}).u16({1, 5, 8, 1}).f64({1, 0, 0});
  b.u16({29, 8}).u32({11}).u16({1, 6, 1, 7}).f64({0, 1, 0});
  return b;
}

Bytes& curve(Bytes& b, uint16_t kind, const char* sense, std::initializer_list<double> geometry) {
  return b.u16({kind, 9}).u32({12}).u16({1, 2, 1, 1, 1}).text(sense).f64(geometry);
}

TEST(BodyEdges, AreLinesAndArcsFromVertexToVertex) {
  // On the unit circle the way is pi / 2 = 1.571 along the curve's own direction and 3 pi / 2 =
  // 4.712 against it. The sense alone tells the second case from the third.
  const double third = k2Pi * 3 / 4, quarter = kPi / 2;
  const struct {
    uint16_t kind;
    const char* sense;
    std::initializer_list<double> geometry;
    double length;  // below 0 for none
  } cases[] = {{30, "+", {1, 0, 0, -1, 1, 0}, std::sqrt(2)},
               {31, "+", {0, 0, 0, 0, 0, 1, 1, 0, 0, 1}, quarter},
               {31, "-", {0, 0, 0, 0, 0, 1, 1, 0, 0, 1}, third},
               {32, "+", {0, 0, 0, 0, 0, 1, 1, 0, 0, 1, 1}, quarter},
               {31, "+", {0, 0, 0, 0, 0, 1, 1, 0, 0, -1}, -1},
               {99, "+", {}, -1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind);
    Bytes body = edge();
    curve(body, c.kind, c.sense, c.geometry);
    const auto edges = edgesOfBody(OdByteReader(body));
    ASSERT_EQ(edges.size(), c.length > 0 ? 1u : 0u);
    if (edges.empty()) continue;
    const OdGeInterval range = edges[0]->interval();
    EXPECT_NEAR(edges[0]->length(range.lower, range.upper), c.length, 1e-9);
    EXPECT_TRUE(edges[0]->evalPoint(range.lower).isEqualTo({1, 0, 0}));
    EXPECT_TRUE(edges[0]->evalPoint(range.upper).isEqualTo({0, 1, 0}));
    // A cut body may give its edge or none, but not more, and reading has to end at cut.
    for (size_t cut = 0; cut < body.size(); ++cut)
      EXPECT_LE(edgesOfBody(OdByteReader(body.data(), cut)).size(), 1u);
  }
}

// Edges and sides under one number, which don't belong together.
TEST(BodyEdges, AreFoundInDamagedBodiesWithoutComparingAllWithAll) {
  // A round adds 26 bytes, which makes some 77,000 edges and as many sides, all numbered 5.
  // Comparing each with each would take nearly 6 billion steps.
  Bytes body;
  while (body.size() < 2000000) body.u16({16, 5, 17, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5});
  const std::clock_t start = std::clock();
  EXPECT_TRUE(edgesOfBody(OdByteReader(body)).empty());
  EXPECT_LT(std::clock() - start, 3 * CLOCKS_PER_SEC);  // some hundredths; else half a minute
}

}  // namespace
