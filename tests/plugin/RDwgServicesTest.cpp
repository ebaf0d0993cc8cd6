/*
 * Checks how values pass between the drawing kit and the host: release names, coded texts, splines
 * and whole shapes, and also which files the importer factory claims. The tests feed literal input
 * to RDwgServices and compare the result with literals or, for curves, with what the kit's own
 * geometry gives for the same data.
 */
#include "plugin/services/RDwgServices.h"

#include <gtest/gtest.h>

#include <QTextCodec>

#include "host/core/RPluginInterface.h"
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"
#include "kit/database/OdDbCurves.h"
#include "kit/geometry/OdGeNurbCurve3d.h"
#include "plugin/RDwgImporterFactory.h"

namespace {

TEST(Services, ReleasesAndFilters) {
  const struct {
    const char* filter;
    int version;
  } cases[] = {{"R32 [2018] DXF ", 33},
               {"R14 [LT98/LT97] DWG Beta ", 20},
               {"R14 [LT98/LT97] DWG ", 21},
               {"R11/R12 DWG ", 16},
               {"R2.5 DWG ", 9},
               {"no release", 29}};
  // A filter that names no release falls back to 29, and the Beta label must not be taken for the
  // plain one that it begins with.
  for (const auto& c : cases) EXPECT_EQ(RDwgServices::toOdVersion(c.filter), c.version) << c.filter;
  EXPECT_EQ(RDwgServices::toFilterString(29, "dwg"), "R24 (2010) DWG Drawing (Vizive) (*.dwg)");
  for (int v = 0; v < 40; ++v) {
    const QString label = RDwgServices::toVersionString(v);
    if (label.isEmpty()) continue;
    // Numbers without a label are left out. Labels are compared rather than numbers, so two
    // versions may share one label.
    EXPECT_EQ(RDwgServices::toVersionString(RDwgServices::toOdVersion(label)), label);
  }
  EXPECT_EQ(RDwgServices::toVersionString(12), "");
}

TEST(Services, TextsThroughACodec) {
  // Both spellings of the Unicode escape are read, but one with three digits stays as it stands,
  // and so does a multibyte escape when no codec is given.
  EXPECT_EQ(RDwgServices::toQString("caf\\U+00E9 \\u+00e9 \\U+00E \\M+193FA"),
            "café é \\U+00E \\M+193FA");
  // What was read byte by byte under another code page.
  QTextCodec* japanese = RDwgServices::toQTextCodec(38);
  ASSERT_TRUE(japanese);
  // The bytes 93 FA were first read as two characters of code page 1252, so the text has to go
  // back to bytes before the codec can make one sign of them. The backslash turns into a yen sign
  // on the same way.
  EXPECT_EQ(RDwgServices::toQString(odDecode(QByteArray("\x93\xFA C:\\"), kCodePage1252), japanese),
            "日 C:¥");
  QTextCodec* chinese = RDwgServices::toQTextCodec(39);
  EXPECT_EQ(RDwgServices::toQString("\\M+5D6D0!", chinese), "中!");
  EXPECT_FALSE(RDwgServices::toQTextCodec(kCodePage1252));
}

TEST(Services, SplinesLoseTheirOuterKnots) {
  RSpline spline;
  const QList<RVector> points{{0, 0}, {1, 1}, {2, 0}, {3, 1}};
  // Four points of degree 3 have 4 + 3 + 1 = 8 knots in the kit, while the host's spline does
  // without the first and the last and keeps 6.
  ASSERT_TRUE(RDwgServices::initSpline(spline, 3, points, {0, 0, 0, 0, 1, 1, 1, 1}));
  EXPECT_EQ(spline.getKnotVector(), (QList<double>{0, 0, 0, 1, 1, 1}));
  EXPECT_FALSE(spline.isPeriodic());

  const QList<RVector> ring{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}, {1, 0}, {1, 1}};
  // The last three points repeat the first three and the 11 knots are evenly spaced, so the host
  // gets a periodic spline of the 4 distinct points and needs no knots.
  ASSERT_TRUE(RDwgServices::initSpline(spline, 3, ring, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}));
  EXPECT_TRUE(spline.isPeriodic());
  EXPECT_EQ(spline.countControlPoints(), 4);
  EXPECT_TRUE(spline.getKnotVector().isEmpty());

  // Uneven knots give the ring another shape.
  RSpline uneven;
  const OdGeDoubleArray knots{0, 1, 2, 3, 4, 4, 7, 8, 9, 10, 10};
  ASSERT_TRUE(RDwgServices::initSpline(uneven, 3, ring, knots));
  const OdGeNurbCurve3d curve(3, knots, RDwgServices::toOdGePoint3dArray(ring));
  // The curve runs from knots[3] to knots[7], that is from 3 to 8. Both splines are asked at the
  // same parameters, so the host's must keep the file's knot values; 4 is a double knot.
  for (double t : {3.0, 3.5, 4.0, 6.3, 7.0}) {
    const OdGePoint3d p = curve.evalPoint(t);
    EXPECT_TRUE(uneven.getPointAt(t).equalsFuzzy(RVector(p.x, p.y)));
  }

  // Here the knots fit the points, 3 + 3 + 1 = 7, but degree 3 needs at least four points. In the
  // next call there are points enough, but 2 knots instead of 8.
  EXPECT_FALSE(RDwgServices::initSpline(spline, 3, points.mid(0, 3), {0, 0, 0, 1, 1, 1, 1}));
  EXPECT_FALSE(RDwgServices::initSpline(spline, 3, points, {0, 1}));
}

TEST(Services, AShapeBecomesAnEntityOfItsCourse) {
  RDwgServices::init();
  const QSharedPointer<RShape> shapes[] = {RLine(1, 2, 5, -1).clone(),
                                           RArc({1, 1}, 2, 0.4, 4, true).clone(),
                                           REllipse({1, 2}, {2, 1}, 0.4, 0.5, 4, true).clone(),
                                           RSpline({{0, 0}, {1, 3}, {4, 2}, {5, -1}}, 3).clone()};
  for (const auto& shape : shapes) {
    const OdSmartPtr<OdDbCurve> entity = RDwgServices::getOdEntity(*shape);
    const auto curve = entity->getGeCurve();
    // The middle point tells the direction: an arc taken the other way round would have the same
    // ends but miss it.
    EXPECT_LT(curve->distanceTo(RDwgServices::toOdGePoint3d(shape->getMiddlePoint())), 1e-6);
    EXPECT_NEAR(curve->length(), shape->getLength(), 1e-4);
  }
  EXPECT_FALSE(RDwgServices::getOdEntity(RPolyline()));
}

TEST(ImporterFactory, Priorities) {
  RDwgImporterFactory factory;
  // The file's extension, in either case, outweighs a matching filter. It must match as a whole
  // and follow a dot, or the answer is -1.
  EXPECT_EQ(factory.canImport("a.DWG", ""), 10);
  EXPECT_EQ(factory.canImport("a.txt", "Drawing [VIZIVE] (*.txt)"), 1);
  EXPECT_EQ(factory.canImport("a.dwfx", ""), -1);
  EXPECT_EQ(factory.canImport("dwg", ""), -1);
}

}  // namespace
