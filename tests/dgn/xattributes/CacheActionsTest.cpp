// The steps of a recorded drawing, from their bytes.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "dgn/source/xattributes/cache/OdDgAttributeCacheActions.h"
#include "dgn/source/xattributes/cache/OdDgShapeCacheActions.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/dgn.h"

namespace {

// The check gets the base class, so that actions of different classes fit into one list.
struct Case {
  uint16_t type;
  Bytes bytes;
  std::function<bool(const OdDgGeometryCacheAction&)> isUnderstood;
};

// Takes the number from the class itself and wraps the check. The cast is to a reference, so it
// throws std::bad_cast if another class was made for that number, and the test fails. The check is
// captured by value because the wrapper outlives this call.
template <class Action, class Check>
Case action(const Bytes& bytes, Check check) {
  return {Action::kType, bytes, [check](const OdDgGeometryCacheAction& a) {
            return check(dynamic_cast<const Action&>(a));
          }};
}

std::vector<Case> cases() {
  // Three rows of four with the shift at the end of each row, so 7, 8 and 9 are the 4th, 8th and
  // 12th values.
  const Bytes shifted = Bytes().f64({1, 0, 0, 7, 0, 1, 0, 8, 0, 0, 1, 9});
  return {
      action<OdDgPolygon3dGeometryCacheAction>(
          Bytes().u8({1}).u32({2}).f64({1, 2, 3, 4, 5, 6}),
          [](auto& a) { return a.getPoint(1) == OdGePoint3d(4, 5, 6); }),
      action<OdDgPolyline2dGeometryCacheAction>(
          Bytes().f64({9}).u32({1}).f64({1, 2}),
          [](auto& a) { return a.getElevation() == 9 && a.getPoint(0) == OdGePoint2d(1, 2); }),
      action<OdDgPolygon2dGeometryCacheAction>(
          Bytes().u8({1}).f64({9}).u32({1}).f64({1, 2}),
          [](auto& a) { return a.getElevation() == 9 && a.getPoint(0) == OdGePoint2d(1, 2); }),
      action<OdDgArc3dGeometryCacheAction>(Bytes().f64({1, 2, 3, 1, 0, 0, 0, 5, 4, .5, 1.5}),
                                           [](auto& a) {
                                             // The 1, 0, 0, 0 after the first three values is the
                                             // rotation that turns nothing, which equals a default
                                             // one.
                                             return a.getRotation().isEqualTo({}) &&
                                                    a.getSecondaryRadius() == 4 &&
                                                    a.getSweepAngle() == 1.5;
                                           }),
      action<OdDgEllipse3dGeometryCacheAction>(
          Bytes().f64({1, 2, 3, 1, 0, 0, 0, 5, 4}),
          [](auto& a) { return a.getArc().secondaryRadius == 4 && a.getArc().sweepAngle > 6; }),
      action<OdDgCylinderGeometryCacheAction>(
          Bytes().f64({1, 0, 0, 0, 0, 1, 1, 2, 3, 1, 2, 9, 4, 5}).u8({0}),
          [](auto& a) { return a.getTopOrigin().z == 9 && a.getTopRadius() == 5; }),
      action<OdDgExtrusionGeometryCacheAction>(
          Bytes().u32({0}).f64({0, 0, 5, 0, 1, 0, 0}),
          [](auto& a) { return a.getExtrusionVector().z == 5 && a.getOrientation()[1] == 1; }),
      // A quarter turn to the left, then moved.
      action<OdDgExtrusionGeometryCacheAction>(
          Bytes().u32({0}).f64({0, 0, 5, std::sqrt(.5), 0, 0, std::sqrt(.5)}),
          [](auto& a) {
            // The last four values are a quaternion with its real part first: cos 45° = sqrt(.5)
            // there and sin 45° at z make 90° about z. So (1, 0, 0) turns to (0, 1, 0), and the
            // vector (0, 0, 5) lifts it to (0, 1, 5). The next case has a matrix of 12 values in
            // place of these 7.
            return (a.getPlacement() * OdGePoint3d(1, 0, 0)).isEqualTo({0, 1, 5}, 1e-9);
          }),
      action<OdDgExtrusionGeometryCacheAction>(
          Bytes().u32({0}).f64({1, 0, 0, 7, 0, 1, 0, 8, 0, 0, 1, 9}),
          [](auto& a) { return a.getPlacement().origin() == OdGePoint3d(7, 8, 9); }),
      action<OdDgPushTransformGeometryCacheAction>(
          shifted, [](auto& a) { return a.getTransform().origin() == OdGePoint3d(7, 8, 9); }),
      action<OdDgBrepGeometryCacheAction>(Bytes(shifted).u32({0, 2}).u8({5, 6}).f64({0}),
                                          [](auto& a) {
                                            // The 2 counts the bytes of the body, so the eight
                                            // bytes of the closing 0 aren't part of it.
                                            return a.getBodyData() == Bytes().u8({5, 6});
                                          }),
      action<OdDgMeshGeometryCacheAction>(
          Bytes()
              .u32({3, 0, 3})
              .add<int32_t>({1, -2, 1})
              .f64({0})
              .u32({2})
              .f64({1, 2, 3, 4, 5, 6, 0, 0})
              .u32({0}),
          [](auto& a) {
            // The indices count from 1, and a minus hides the edge: 1, -2, 1 gives the points 0,
            // 1, 0 with only the middle edge hidden.
            return a.getFace(0).vertexIndices == std::vector<uint32_t>{0, 1, 0} &&
                   a.getFace(0).edgeVisibility == std::vector<bool>{true, false, true} &&
                   a.getPoint(1).z == 6;
          }),
      action<OdDgBSplineCurve3dGeometryCacheAction>(
          Bytes().u8({0}).u32({3}).u16({1, 1}).u32({2}).u8({0}).u32({2, 0, 0}).f64(
              {0, 0, 0, 1, 2, 3, 0, 0, 1, 1, 1, .5}),
          [](auto& a) {
            // The twelve values are two poles, (0, 0, 0) and (1, 2, 3), then the knots 0, 0, 1, 1,
            // then the weights 1 and .5.
            return a.isRational() && a.getPoles()[1].z == 3 && a.getWeights()[1] == .5;
          }),
      // Two poles by two, with even knots.
      action<OdDgBSplineSurfaceGeometryCacheAction>(
          Bytes()
              .u32({0})
              .u16({0, 1})
              .u32({2})
              .u8({0})
              .u32({2, 0, 0, 2})
              .u8({0})
              .u32({2, 0, 0})
              .f64({0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 6, 0, 0, 1, 1, 0, 0, 1, 1})
              .u32({0}),
          [](auto& a) {
            // Four poles take the first twelve values, so poles[3] is (1, 1, 6). The knots follow,
            // four for each direction: two poles plus order 2.
            const OdDgCachedSplineSurface& s = a.getSurface();
            return s.poles[3].z == 6 && s.v.order == 2 && s.v.knots.length() == 4 && !s.trimmed;
          }),
      // Option 10 comes after 11.
      action<OdDgSetTraitsDataGeometryCacheAction>(
          Bytes().u16({0x0C40}).u32({5}).f64({.5}).u32({7}),
          [](auto& a) {
            // 0x0C40 has the bits 6, 10 and 11. An option without its bit takes no bytes, so 7 is
            // absent and the three values go to 6, 11 and 10.
            return a.getTraitOption6() == 5 && a.getTraitOption11() == .5 &&
                   a.getTraitOption10() == 7 && !a.hasTraitOption7();
          }),
      action<OdDgByLevelDataGeometryCacheAction>(
          Bytes().u32({2, 4}), [](auto& a) { return a.getByLevelFlag2() && !a.getByLevelFlag0(); }),
      action<OdDgTextGeometryCacheAction>(
          Bytes()
              .u8({1})
              .u32({105, 4})
              .f64({1, 2, 3, 0, 0, 0, 1, 4, 5})
              .u32({0, 0, 0, 8})
              .f64({.5})
              .u16({'a', 'b'}),
          [](auto& a) { return a.getText() == "ab" && a.getTextOption3() == .5; })};
}

TEST(CacheActions, AreUnderstoodOrElseKeptAsTheyAre) {
  const DgnModule module;
  for (const Case& c : cases()) {
    SCOPED_TRACE(c.type);
    const OdDgGeometryCacheActionPtr a = createGeometryCacheAction(c.type);
    a->setRawData(c.bytes);
    EXPECT_FALSE(a->isCorrupted());
    EXPECT_TRUE(c.isUnderstood(*a));

    // A third is too short for any of the cases, even for an action with two valid lengths. An
    // extrusion with a matrix has 4 + 96 = 100 bytes and keeps 33; cut to 60 it would be as long
    // as one with a quaternion, 4 + 56.
    const std::vector<uint8_t> cut(c.bytes.begin(), c.bytes.begin() + long(c.bytes.size() / 3));
    // The same object takes the cut bytes, so isCorrupted has to follow the latest bytes and not
    // the first ones.
    a->setRawData(cut);
    EXPECT_TRUE(a->isCorrupted());
    // Bytes that can't be read must stay as they came, or the action couldn't be stored again
    // without loss.
    EXPECT_EQ(a->getRawData(), cut);
  }
}

}  // namespace
