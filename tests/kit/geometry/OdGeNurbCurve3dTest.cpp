/*
 * Checks spline curves made from control points, from points to pass through, and by splitting.
 * Helpers read the splines of DXF drawings into maps from group code to numbers, so that a curve
 * fitted here can be compared with the knots and control points stored in the same drawing. The
 * other tests work on small curves whose points, derivatives or lengths can be told in advance.
 * The last one feeds in data that must be refused with one particular error code.
 */
#include "kit/geometry/OdGeNurbCurve3d.h"

#include <gmock/gmock.h>

#include <QList>

#include "tests/support/samples.h"

namespace {
// The numbers of the splines in a DXF text, by group code.
std::vector<std::multimap<int, double>> splinesOf(const QString& path) {
  // A DXF text alternates a line with a group code and a line with its value, so the loop takes
  // two lines at a time and drops a last line without a partner.
  const QList<QByteArray> lines = readFile(path).split('\n');
  std::vector<std::multimap<int, double>> splines;
  bool inside = false;
  for (int i = 0; i + 1 < lines.size(); i += 2) {
    const int code = lines[i].toInt();
    const QByteArray value = lines[i + 1].trimmed();
    // Code 0 starts a new entity, which also ends the spline before it. Numbers of other entities
    // are passed over until the next SPLINE.
    if (code == 0) {
      inside = value == "SPLINE";
      if (inside) splines.emplace_back();
    } else if (inside) {
      // Codes repeat, such as 10 for each control point, and a multimap keeps equal keys in the
      // order they were added. Values that are no numbers are stored as 0.
      splines.back().emplace(code, value.toDouble());
    }
  }
  return splines;
}

OdGeDoubleArray numbers(const std::multimap<int, double>& groups, int code) {
  OdGeDoubleArray result;
  for (auto [it, end] = groups.equal_range(code); it != end; ++it) result.append(it->second);
  return result;
}

// DXF keeps y and z of a point under the code of x plus 10 and plus 20: code 11 is read together
// with 21 and 31. The count comes from x, so each point needs its y and z in the file.
OdGePoint3dArray points(const std::multimap<int, double>& groups, int code) {
  const OdGeDoubleArray x = numbers(groups, code), y = numbers(groups, code + 10),
                        z = numbers(groups, code + 20);
  OdGePoint3dArray result;
  for (int i = 0; i < x.size(); ++i) result.append({x[i], y[i], z[i]});
  return result;
}

// Seven control points of degree 3 need 7 + 3 + 1 = 11 knots. The curve runs from 0 to 4, has
// uneven weights and a double knot at 2.5, so splitting meets more than the plain case.
OdGeNurbCurve3d spline() {
  return {3,
          OdGeDoubleArray{0, 0, 0, 0, 1, 2.5, 2.5, 4, 4, 4, 4},
          {{0, 0, 0}, {1, 5, 1}, {4, 5, 2}, {6, -3, 0}, {8, 2, 5}, {14, 0, 2}, {15, 1, 1}},
          {1, 2, 0.5, 1, 3, 1, 1}};
}
}  // namespace

// The drawings hold both the points that a spline was drawn through and the control points that
// their own program made of them.
TEST(OdGeNurbCurve3d, throughPointsAsOtherProgramsDrawIt) {
  // Counts the splines that were really compared. Without the check at the end, drawings from
  // which no spline with points was read would pass unnoticed.
  int compared = 0;
  for (const char* name : {"dxf/ocs2wcs1.dxf", "dxf/spline-weight.dxf"}) {
    REQUIRE_SAMPLE(path, name);
    for (const auto& groups : splinesOf(path)) {
      OdGeNurbCurve3d::FitData fit;
      fit.points = points(groups, 11);
      // Code 11 holds the points to pass through; a spline without them offers nothing to fit.
      if (fit.points.isEmpty()) continue;
      const OdGeNurbCurve3d curve(fit);
      const OdGeDoubleArray knots = numbers(groups, 40);
      // Stops here when the sizes differ, as the loop below indexes both arrays.
      ASSERT_EQ(curve.knots().size(), knots.size());
      for (int i = 0; i < knots.size(); ++i) EXPECT_NEAR(curve.knots()[i], knots[i], 1e-9);
      const OdGePoint3dArray expected = points(groups, 10);
      for (int i = 0; i < expected.size(); ++i)
        EXPECT_TRUE(curve.controlPoints()[i].isEqualTo(expected[i], 1e-9)) << name << ' ' << i;
      ++compared;
    }
  }
  EXPECT_EQ(compared, 9);
}

TEST(OdGeNurbCurve3d, controlPointsBehindTooManyEndKnotsHaveNoSay) {
  // Degree 1 needs two equal knots at each end, but here there are three. The span from 0 to 1
  // therefore uses the two middle points alone, and at 0.5 gives their mean (2, 1, 0).
  const OdGeNurbCurve3d curve(1, OdGeDoubleArray{0, 0, 0, 1, 1, 1},
                              {{9, 9, 9}, {0, 0, 0}, {4, 2, 0}, {7, 7, 7}});
  EXPECT_TRUE(curve.evalPoint(0).isEqualTo({0, 0, 0}));
  EXPECT_TRUE(curve.evalPoint(0.5).isEqualTo({2, 1, 0}));
}

TEST(OdGeNurbCurve3d, passesItsPointsSmoothly) {
  OdGeNurbCurve3d::FitData fit;
  // The second point comes twice on purpose: a chord of length 0 must not upset the knots.
  fit.points = {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {30, 9, 1}, {30.5, 9, 1}, {20, 20, 3}};
  fit.startTangent = {0, 7, 0};
  for (auto knots : {OdGe::kChord, OdGe::kSqrtChord, OdGe::kUniform}) {
    fit.knots = knots;
    const OdGeNurbCurve3d curve(fit);
    for (const OdGePoint3d& p : fit.points) EXPECT_LE(curve.distanceTo(p), 1e-9);
    OdGeVector3d d, before, after;
    curve.evalPoint(0, &d);
    // The direction alone is compared, so the length 7 of the tangent has no say.
    EXPECT_TRUE(d.isCodirectionalTo(fit.startTangent, 1e-9));
    OdGeDoubleArray joints;
    curve.appendBreaks(joints);
    // Five distinct points make four spans, with three joints between them; the repeated point
    // adds none.
    EXPECT_EQ(joints.size(), 3);
    for (double t : joints) {
      // The second derivative just before and just after a joint must agree, with a tolerance that
      // grows with its size.
      curve.evalPoint(t - 1e-9, &d, &before);
      curve.evalPoint(t + 1e-9, &d, &after);
      EXPECT_LE((before - after).length(), 1e-5 * (1 + before.length()));
    }
  }
}

TEST(OdGeNurbCurve3d, takesADerivativeAtEachPoint) {
  OdGeNurbCurve3d::FitData fit;
  fit.points = {{2, 0, 0}, {3, 1, 0}, {4, 2, 0}};
  fit.tangents = {{0.8536, 0.3536, 0}, {0.7071, 0.7071, 0}, {0.8536, 0.3536, 0}};
  const OdGeNurbCurve3d curve(fit);
  for (int i = 0; i < 3; ++i) {
    OdGeVector3d d;
    // Neighbouring points are sqrt(2) apart and the knots follow the chords, so point i is met at
    // parameter i * sqrt(2). The derivative must equal the given tangent in length too, not just
    // in direction.
    EXPECT_TRUE(curve.evalPoint(i * std::sqrt(2), &d).isEqualTo(fit.points[i], 1e-12));
    EXPECT_TRUE(d.isEqualTo(fit.tangents[i], 1e-12));
  }
}

TEST(OdGeNurbCurve3d, splitsInOrderWhateverTheParametersAre) {
  const OdGeNurbCurve3d whole = spline();
  const struct {
    OdGeDoubleArray at;
    // The ends of the expected pieces. Parameters may come unsorted and twice, as 3 does, and
    // those at or beyond the ends of 0 to 4 cut nothing.
    std::vector<double> borders;
  } cases[] = {{{}, {0, 4}}, {{3, 0.5, 3, 2.5}, {0, 0.5, 2.5, 3, 4}}, {{-1, 0, 4, 7}, {0, 4}}};
  for (const auto& c : cases) {
    const OdArray<OdGeNurbCurve3d> pieces = whole.splitAt(c.at);
    ASSERT_EQ(pieces.size(), int(c.borders.size()) - 1);
    double sum = 0;
    for (int i = 0; i < pieces.size(); ++i) {
      EXPECT_NEAR(pieces[i].interval().lower, c.borders[i], 1e-12);
      EXPECT_NEAR(pieces[i].interval().upper, c.borders[i + 1], 1e-12);
      const double mid = (c.borders[i] + c.borders[i + 1]) / 2;
      // Pieces keep the parameters of the whole curve, so both can be evaluated at the same value.
      EXPECT_TRUE(pieces[i].evalPoint(mid).isEqualTo(whole.evalPoint(mid), 1e-9));
      sum += pieces[i].length();
    }
    EXPECT_NEAR(sum, whole.length(), 1e-9);
  }
}

TEST(OdGeNurbCurve3d, refusesWhatIsNoCurve) {
  const OdGePoint3dArray p{{0, 0, 0}, {1, 0, 0}, {2, 1, 0}, {3, 1, 0}};
  // Four points of degree 3 need 8 knots. "knots missing" has 6, while "knots nearly the same" has
  // the right 12 for its 8 points and differs just in spanning no more than 1.5e-9.
  const struct {
    const char* what;
    int degree;
    OdGeDoubleArray knots;
    OdGePoint3dArray points;
    OdGeDoubleArray weights;
  } cases[] = {
      {"too few points", 3, {}, {p[0], p[1], p[2]}, {}},
      {"degree 0", 0, {}, p, {}},
      {"degree beyond reason", 1000, {}, p, {}},
      {"knots missing", 3, {0, 0, 0, 1, 1, 1}, p, {}},
      {"knots falling", 3, {0, 0, 0, 0, 1, 1, 1, 0}, p, {}},
      {"knots all the same", 3, {1, 1, 1, 1, 1, 1, 1, 1}, p, {}},
      {"knots nearly the same",
       3,
       {0, 0, 0, 0, 5e-10, 5e-10, 11e-10, 11e-10, 15e-10, 15e-10, 15e-10, 15e-10},
       {p[0], p[0], p[0], p[1], p[1], p[2], p[2], p[3]},
       {}},
      {"weights missing", 3, {}, p, {1, 1}},
      {"a weight of 0", 3, {}, p, {1, 0, 1, 1}},
      {"not a number", 3, {}, {p[0], p[1], p[2], {NAN, 0, 0}}, {}},
  };
  for (const auto& c : cases) {
    try {
      // Asking for the length as well lets the refusal come from the constructor or from the first
      // use.
      OdGeNurbCurve3d(c.degree, c.knots, c.points, c.weights).length();
      ADD_FAILURE() << c.what;
    } catch (const OdError& e) {
      EXPECT_EQ(e.code(), eGeneralModelingFailure) << c.what;
    }
  }
  // The counterpart that is accepted: without knots given, control points evenly spaced on a line
  // give a straight curve of length 3.
  EXPECT_NEAR(OdGeNurbCurve3d(3, OdGeKnotVector(), {p[0], p[1], {2, 0, 0}, {3, 0, 0}}).length(), 3,
              1e-12);
}
