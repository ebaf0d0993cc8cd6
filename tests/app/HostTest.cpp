// The plug-in as the application has it: loaded by Qt, and asked through the host's own classes.
#include <gtest/gtest.h>

#include "host/core/RPluginInterface.h"
#include "host/document/RLayer.h"
#include "host/entities/RHatchEntity.h"
#include "host/exchange/RImporter.h"
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RPolyline.h"
#include "host/shapes/RSpline.h"

namespace {

TEST(Host, ShapesGetTheirGeometryFromThePlugInWhileItIsLoaded) {
  RPolyline square;
  for (const RVector& corner : {RVector(0, 0), RVector(4, 0), RVector(4, 4), RVector(0, 4)})
    square.appendVertex(corner);
  // Without the plug-in the host has no way to compute an area and answers 0; the same call gives
  // 16 once it is loaded.
  EXPECT_EQ(square.getArea(1), 0);

  ASSERT_EQ(RPluginLoader::loadPlugin(KELMO_BUILD_DIR "/lib/kelmodrawings.so"), "");
  EXPECT_TRUE(RFileImporterRegistry::getFilterStrings().value(0).contains("*.dgn"));
  EXPECT_EQ(RLayer::getLayerProxy()->getHierarchySeparator(), " ... ");

  EXPECT_NEAR(square.getArea(1), 16, 1e-9);
  // The polyline isn't closed, so it has three sides of length 4: distance 5 lies on the second
  // one, index 1, and splitting at the corners gives three pieces.
  EXPECT_EQ(square.getSegmentAtDistance(5), 1);
  EXPECT_EQ(square.splitAtCorners(0.1).size(), 3);
  EXPECT_TRUE(square.trimEndPoint(6.0));
  EXPECT_NEAR(square.getLength(), 6, 1e-9);

  const REllipse circle({0, 0}, {2, 0}, 1, 0, 2 * RMath::Pi, false);
  EXPECT_NEAR(circle.approximateWithArcs(8).getLength(), 4 * RMath::Pi, 1e-6);
  // An eighth of the circle spans 45 degrees, so the second of its halves has to start at 22.5.
  const RSpline eighth = circle.approximateWithSplines().value(0);
  const QList<RSpline> halves = eighth.split(2);
  ASSERT_EQ(halves.size(), 2);
  EXPECT_NEAR(halves[1].getStartPoint().getAngle(), RMath::Pi / 8, 1e-4);
  EXPECT_NEAR(eighth.getDistanceAtT(eighth.getTAtDistance(1)), 1, 1e-6);
  // The plug-in has to recognise a shape that the host made.
  EXPECT_EQ(eighth.getIntersectionPoints(RLine({0, 0}, {4, 1})).size(), 1);

  RHatchData disc;
  disc.newLoop();
  disc.addBoundary(RCircle({0, 0}, 2).clone());
  EXPECT_NEAR(disc.getBoundaryAsPolylines(0.01).value(0).getArea(1), 4 * RMath::Pi, 1e-3);

  RPluginLoader::unloadPlugins();
  // The spline outlives the plug-in. Asked again, it must give an empty list instead of calling
  // code that is gone, and the importer's filters must have left the registry.
  EXPECT_TRUE(eighth.split(2).isEmpty());
  EXPECT_TRUE(RFileImporterRegistry::getFilterStrings().isEmpty());
}

}  // namespace
