// Points that are tied to other elements: here, those of multilines.
#include <gmock/gmock.h>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/v7convert/V7Convert.h"

namespace {

// Builds V7 designs in memory whose multilines have points tied to other elements, opens them, and
// compares the places of these points with ones worked out by hand. The functions at(), crossing()
// and atVertex() describe the ties, and the fixture's helpers add records to the one design that
// they share. Records must be added before the design is opened, since the conversion sees only
// what is there by then. They are in UORs, 10000 to a metre, while the converted elements are in
// metres.
template <class... Fill>
AssocPointData at(int type, uint32_t id, Fill... fill) {
  AssocPointData a;
  a.assocType = type;
  a.assocId = id;
  (fill(a), ...);
  return a;
}

// Completes a crossing: at() names the first element, this the second one and which of their
// crossings is meant. The arguments are captured by value because the lambda outlives this call.
auto crossing(uint32_t with, uint8_t selector) {
  return [=](AssocPointData& a) { a.intersectIdB = with, a.intersectSelectorB = selector; };
}

AssocPointData atVertex(uint32_t id, uint16_t vertex) {
  // Flag and vertex number share one word, so a number that reached the flag's bit would be lost
  // in it.
  return at(AssocPointData::kProjection, id,
            [=](AssocPointData& a) { a.projectionWord = a.kAtVertex | vertex; });
}

struct V7Associations : V7Convert {
  void line(uint32_t id, const OdGePoint3d& start, const OdGePoint3d& end) {
    auto& r = add<CIsffLine>(*design, 3);
    r.setVertex(0, start);
    r.setVertex(1, end);
    r.setAssocId(id);
  }
  // Returns the record, so that a caller can still turn the circle out of the plane, as for
  // kTilted.
  CIsffArc& circle(uint32_t id, const OdGePoint3d& center, double radius) {
    auto& r = add<CIsffArc>(*design, 15);
    r.setOrigin(center);
    r.setPrimaryAxis(radius);
    r.setSecondaryAxis(radius);
    r.setAssocId(id);
    return r;
  }
  // A multiline that starts at the point, and goes a metre to the right.
  CIsffMultiLine& multiline(const AssocPointData& point, uint32_t id = 0) {
    auto& r = add<CIsffMultiLine>(*design, 36);
    r.setPointCount(2);
    // An assocType of zero stands for a plain point, whose coordinates count as they are.
    r.setPoint(0, point, point.assocType ? point.kAssociated : point.kAbsolute);
    r.setPoint(1, {{10000, 0, 0}}, point.kFromFirstPoint);
    if (id) r.setAssocId(id);
    return r;
  }
  // Where the multilines start when the design is opened, in its UORs.
  void expectStarts(const std::vector<OdGePoint3d>& places) {
    open(*design);
    EXPECT_THAT(services.warnings, testing::IsEmpty());
    const auto found = all<OdDgMultiline>(*model);
    ASSERT_EQ(found.size(), places.size());
    for (size_t i = 0; i < found.size(); ++i) {
      // Back from metres to UORs, so that the tolerance below is 3 UORs, or 0.3 mm.
      const OdGePoint3d p = OdGePoint3d() + found[i]->points()[0].position.asVector() * 10000;
      EXPECT_LT(p.distanceTo(places[i]), 3) << i << ": " << p.x << ", " << p.y << ", " << p.z;
    }
  }

  const std::unique_ptr<CIsffDesign> design = newDesign(true);
};

TEST_F(V7Associations, LieOnTheirElements) {
  // The ids start at 1, as multiline() takes 0 for no id. No record ever gets kMissing.
  enum Id : uint32_t {
    kLine = 1,
    kCrossing,
    kArc,
    kText,
    kItself,
    kMissing,
    kOval,
    kUpright,
    kSpline,
    kParallel
  };
  // The multilines are found in the order in which they were added, so an index joins a case to
  // its element. A quarter of the way along kLine, for example, is 40000 / 4 = 10000 UORs, or {1,
  // 0, 0}.
  const struct {
    AssocPointData point;
    OdGePoint3d place;
  } cases[] = {
      {at(1, kLine, [](auto& a) { a.linearNumerator = 1, a.linearDivisor = 4; }), {1, 0, 0}},
      {at(1, kLine), {0, 0, 0}},
      {at(3, kArc, [](auto& a) { a.arcKeyPoint = 1; }), {2, 0, 0}},
      {at(3, kArc, [](auto& a) { a.arcKeyPoint = 3; }), {3, 0, 0}},
      {at(4, kLine), {2, 0, 0}},
      {at(4, kLine, [](auto& a) { a.projectionWord = 0x80; }), {0, 0, 0}},
      {at(7, kText), {8, 9, 0}},
      {at(8, kLine, crossing(kCrossing, 0)), {2, 0, 0}},
      {at(8, kArc, crossing(kLine, 0)), {1, 0, 0}},
      {at(8, kArc, crossing(kLine, 1)), {3, 0, 0}},
      {at(3, kOval, [](auto& a) { a.arcKeyPoint = a.kStart; }), {std::sqrt(2), std::sqrt(0.5), 0}},
      {at(3, kOval, [](auto& a) { a.arcKeyPoint = a.kEnd; }), {-std::sqrt(2), std::sqrt(0.5), 0}},
      {at(3, kUpright, [](auto& a) { a.arcAngle = kPi / 2; }), {0, 0, 1}},
      {at(5, kSpline, [](auto& a) { a.bsplineFraction = 0.5; }), {1, 1, 0}},
  };
  // The multilines come before the elements that they lie on, so a point can't be resolved while
  // its record is first read.
  for (const auto& c : cases) multiline(c.point);
  // These four have no place: two name a missing element, one wants the crossing of parallel
  // lines, and one hangs on itself. They make up the count in the warning.
  multiline(at(4, kMissing));
  multiline(at(7, kMissing));
  multiline(at(8, kLine, crossing(kParallel, 0)));
  multiline(at(4, kItself), kItself);
  line(kLine, {}, {40000, 0, 0});
  // Ends 10000 above kLine, so their crossing at {2, 0, 0} is found only if lines go on beyond
  // their ends.
  line(kCrossing, {20000, 10000, 0}, {20000, 20000, 0});
  circle(kArc, {20000, 0, 0}, 10000);
  line(kParallel, {0, 10000, 0}, {40000, 10000, 0});
  auto& oval = add<CIsffArc>(*design, 16);
  oval.setPrimaryAxis(20000);
  oval.setSecondaryAxis(10000);
  // From 45 to 135 degrees: the start is at 2 cos 45° = √2 and sin 45° = √0.5, and the end mirrors
  // it.
  oval.setStartAngle(kPi / 4);
  oval.setSweepAngle(kPi / 2);
  oval.setAssocId(kOval);
  auto& upright = add<CIsffArc>(*design, 16);  // without a sweep: a full turn
  upright.setPrimaryAxis(10000);
  upright.setSecondaryAxis(10000);
  // Turns the y axis into z, so that the point at 90 degrees is at {0, 0, 1}.
  upright.setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kXAxis));
  upright.setAssocId(kUpright);
  auto& parabola = add<CIsffBSplineCurve>(*design, 27);
  parabola.setOrder(3);
  parabola.setPoleCount(3);
  // The first pole stays at the origin. Halfway, the weights are 1/4, 1/2 and 1/4: x = 0.5 + 0.5 =
  // 1 and y = 2 / 2 = 1.
  parabola.setPole(1, {10000, 20000, 0});
  parabola.setPole(2, {20000, 0, 0});
  parabola.setAssocId(kSpline);
  auto& text = add<CIsffText>(*design, 17);
  text.setOrigin({80000, 90000, 0});
  text.setAssocId(kText);
  open(*design);

  EXPECT_THAT(services.warnings, testing::ElementsAre("4 damaged multilines NOT imported"));
  EXPECT_DOUBLE_EQ(all<OdDgArc>(*model).at(1)->getSweepAngle(), k2Pi);
  const auto found = all<OdDgMultiline>(*model);
  ASSERT_EQ(found.size(), std::size(cases));
  for (size_t i = 0; i < found.size(); ++i) {
    const OdGePoint3d p = found[i]->points()[0].position;
    // The second point is stored relative to the first, so it has to follow wherever the
    // association leads.
    EXPECT_TRUE(found[i]->points()[1].position.isEqualTo(p + OdGeVector3d::kXAxis, 1e-4)) << i;
    EXPECT_TRUE(p.isEqualTo(cases[i].place, 1e-4)) << i << ": " << p.x << ", " << p.y;
  }
}

// Surveyed designs lie there, and nothing in them is parallel to an axis.
TEST_F(V7Associations, CrossFarFromTheOrigin) {
  enum Id : uint32_t {
    kFirst = 1,
    kSecond,
    kCircle,
    kOtherCircle,
    kChord,
    kTangent,
    kTilted,
    kRay
  };
  // Over half of the 32-bit range, where products of coordinates no longer fit a double exactly.
  const OdGePoint3d o(1234567891, -987654321, 7777);
  const auto from = [&o](double x, double y, double z = 0) { return o + OdGeVector3d(x, y, z); };
  line(kFirst, from(-70001, -30007), from(140002, 60014));
  // Both lines, if extended, pass through o, but this one starts beyond it.
  line(kSecond, from(11003, -90001), from(33009, -270003));
  circle(kCircle, o, 50000);
  circle(kOtherCircle, from(70000, 70000), 50000);
  // Runs through the centre in the direction 3 : 4, so it meets the circle at ±(30000, 40000).
  line(kChord, from(-60000, -80000), from(90000, 120000));
  // Its distance from the centre is exactly the radius, and it touches at its own middle, (30000,
  // 40000). Rounding must not turn this into a miss.
  line(kTangent, from(70000, 10000), from(-10000, 70000));
  circle(kTilted, o, 50000).setRotation(OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kXAxis));
  // Twice the tilted circle's point at 90 degrees, (0, 50000 cos 30°, 50000 sin 30°), so the
  // crossing is halfway.
  line(kRay, o, from(0, 86603, 50000));

  multiline(at(8, kFirst, crossing(kSecond, 0)));
  multiline(at(8, kCircle, crossing(kChord, 0)));
  multiline(at(8, kChord, crossing(kCircle, 1)));
  multiline(at(8, kCircle, crossing(kTangent, 0)));
  multiline(at(8, kCircle, crossing(kOtherCircle, 0)));
  multiline(at(8, kCircle, crossing(kOtherCircle, 1)));
  multiline(at(8, kTilted, crossing(kRay, 0)));
  expectStarts({o, from(-30000, -40000), from(30000, 40000), from(30000, 40000), from(30000, 40000),
                from(40000, 30000), from(0, 43301, 25000)});
}

TEST_F(V7Associations, WallsMayHangOnEachOther) {
  // The walls refer to each other, but no point depends on itself: 2 starts where 1 starts, and 1
  // ends where 2 ends. Taking whole elements for the steps would see a circle here.
  multiline({{10000, 0, 0}}, 1).setPoint(1, atVertex(2, 1), AssocPointData::kAssociated);
  multiline(atVertex(1, 0), 2).setPoint(1, {{50000, 0, 0}}, AssocPointData::kAbsolute);
  expectStarts({{10000, 0, 0}, {10000, 0, 0}});
}

// Both ends in the middle of the next: 2 to the 28th ways lead to the line.
TEST_F(V7Associations, AreResolvedOnce) {
  constexpr uint32_t kWalls = 28;
  // The last wall has both ends in the middle of the line, at 20000, so its own middle is there
  // too, and so on back to the first wall.
  for (uint32_t id = 1; id <= kWalls; ++id)
    multiline(at(4, id + 1), id).setPoint(1, at(4, id + 1), AssocPointData::kAssociated);
  line(kWalls + 1, {}, {40000, 0, 0});
  expectStarts(std::vector<OdGePoint3d>(kWalls, {20000, 0, 0}));
}

TEST_F(V7Associations, KnowAnOriginOfEachElement) {
  enum Id : uint32_t { kChain = 1, kDimension, kWall, kCone };
  auto& chain = add<CIsffComplexShape>(*design, 14);
  chain.setAssocId(kChain);
  auto& side = add<CIsffLine>(*chain.getComponents(), 3);
  side.setVertex(0, {10000, 50000, 0});
  side.setVertex(1, {30000, 50000, 0});
  auto& bow = add<CIsffArc>(*chain.getComponents(), 16);
  bow.setOrigin({20000, 50000, 0});
  bow.setPrimaryAxis(10000);
  bow.setSecondaryAxis(10000);
  // Clockwise, so the bow hangs down to y = 40000. The origin expected for the chain is the low
  // corner of its range, {10000, 40000, 0}, which is on neither component.
  bow.setSweepAngle(-kPi);
  auto& dimension = add<CIsffDimension>(*design, 33);
  dimension.setDimensionType(1);
  dimension.setPointCount(2);
  dimension.setPoint(0, {{70000, 80000, 0}}, 0);
  dimension.setAssocId(kDimension);
  auto& cone = add<CIsffCone3D>(*design, 23);
  // The cone has nothing but a range here, and its low corner is the place expected.
  cone.setRange({{1000, 2000, 3000}, {4000, 5000, 6000}});
  cone.setAssocId(kCone);
  multiline({{90000, 0, 0}}, kWall);
  for (uint32_t id : {kChain, kDimension, kWall, kCone}) multiline(at(AssocPointData::kOrigin, id));
  expectStarts(
      {{90000, 0, 0}, {10000, 40000, 0}, {70000, 80000, 0}, {90000, 0, 0}, {1000, 2000, 3000}});
}

}  // namespace
