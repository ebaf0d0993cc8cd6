// What is drawn of the solids of real designs, against the ranges that their records tell.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Ranges of B-spline surfaces go around their poles; others are whole units around the shape.
void check(const OdDgElement& e, const OdDgModel& model, int& count) {
  using namespace OdDgType;
  // Other kinds are not measured themselves, but their components are searched for solids.
  if (!odDgIsOneOf(e.getElementType(), {kSurface, kSolid, kCone, kMesh, kBSplineSurface})) {
    if (e.components())
      e.components()->forEach(kOdDgForRead, [&](OdDgElement& part) { check(part, model, count); });
    return;
  }
  SCOPED_TRACE(testing::Message() << "type " << e.getElementType() << ", "
                                  << e.elementId().getHandle());
  OdGeExtents3d told, drawn;
  // Elements without a range in their record, or invisible ones, are left out and not counted.
  if (e.getElementRange(told) != eOk || OdDgGraphicsElement::cast(&e)->getInvisible()) return;
  ++count;
  OdGiContextForDgDatabase context(e.database());
  ASSERT_EQ(odgiDrawnExtents(e, drawn, &context), eOk);
  const double unit = model.convertUORsToWorkingUnits(1);
  told.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(unit)));
  // Two percent of the diagonal plus four UORs: with a diagonal of 100 and a unit of 0.001 that is
  // 2.004.
  const double tolerance = 0.02 * told.min.distanceTo(told.max) + 4 * unit;
  // Poles may lie well outside of their surface. Once the told range is added, a surface drawn
  // smaller passes, and one that sticks out too far still fails.
  if (e.getElementType() == kBSplineSurface) drawn.addExt(told);
  EXPECT_LE(drawn.min.distanceTo(told.min), tolerance);
  EXPECT_LE(drawn.max.distanceTo(told.max), tolerance);
}

TEST(RealSolids, LieWhereTheirRecordsSay) {
  const DgnModule module;
  for (const char* name : {"station/ConnectingTunnels", "solids", "complex-elements", "campus-3d",
                           "meshes", "mesh-kinds", "materials"}) {
    SCOPED_TRACE(name);
    const std::string file = std::string("dgn/") + name + ".dgn";
    REQUIRE_SAMPLE(path, file.c_str());
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->readFile(path);
    int count = 0;
    for (auto it = database->getModelTable()->createIterator(); !it->done(); it->step()) {
      const OdDgModelPtr model = it->item().open<OdDgModel>();
      model->forEachElement(kOdDgForRead, [&](OdDgElement& e) { check(e, *model, count); });
    }
    // A design in which nothing was compared would otherwise pass.
    EXPECT_GT(count, 0);
  }
}

TEST(Solid, MayBeginAtItsTip) {
  const DgnModule module;
  const auto cone = OdDgSolid::createObject();
  // The radius is the height as well, so the first circle is a mere point at the origin and the
  // second has radius 2 at z = 2.
  for (const double radius : {0, 2}) {
    const auto circle = OdDgEllipse3d::createObject();
    circle->setOrigin({0, 0, radius});
    circle->setPrimaryAxis(radius);
    circle->setSecondaryAxis(radius);
    cone->components()->append(circle);
  }
  const auto rule = OdDgLine3d::createObject();
  rule->setEndPoint({2, 0, 2});
  // Sets the rule apart from the circles among the components.
  rule->setElementClass(4);
  cone->components()->append(rule);
  const std::vector<Drawn> all = drawn(*cone);
  ASSERT_EQ(all.size(), 3u);
  ASSERT_EQ(all[1].kind, Drawn::kFace);
  // On this cone the distance from the axis equals the height, at the tip too.
  for (const OdGePoint3d& p : all[1].points) EXPECT_NEAR(std::hypot(p.x, p.y), p.z, 1e-9);
}

}  // namespace
