/*
 * Feeds small DXF texts to the importer and checks the curves that reach the host: arcs seen from
 * behind, meshes as polylines, heights that a setting drops, and extended data. Texts with many
 * vertices are put together from group codes in loops. The setting for flat import is global, so
 * the test that changes it removes it at the end.
 */
#include "host/core/RSettings.h"
#include "host/entities/RShapeEntities.h"
#include "tests/plugin/Import.h"

namespace {

TEST(CurveImport, ArcsSeenFromBehindAreMirrored) {
  const auto drawing = Imported::dxf(R"(
      0 SECTION
      2 ENTITIES
      0 ARC
      8 0
      10 10
      20 5
      40 2
      50 0
      51 90
      0 ARC
      8 0
      10 10
      20 5
      40 2
      50 0
      51 90
      210 0
      220 0
      230 -1
      0 ENDSEC)");
  ASSERT_TRUE(drawing->ok);
  const auto arcs = drawing->all<RArcEntity>();
  ASSERT_EQ(arcs.size(), 2);
  const auto middle = [&](int i) { return arcs[i]->getData().getMiddlePoint(); };
  expectPoint(middle(0), 10 + std::sqrt(2.0), 5 + std::sqrt(2.0));
  // With the normal along -z the x axis of the arc's own system points the other way, so the
  // centre arrives at (-10, 5). The middle is at 45 degrees, √2 from the centre along each axis.
  expectPoint(middle(1), -10 - std::sqrt(2.0), 5 + std::sqrt(2.0));
}

TEST(CurveImport, PolygonMeshesArriveAsTheLinesOfTheirGrid) {
  QString groups = "0 SECTION\n2 ENTITIES\n0 POLYLINE\n8 0\n66 1\n70 16\n71 2\n72 3\n";
  // Two rows of three corners: i = 4 lies at (1, 1).
  for (int i = 0; i < 6; ++i)
    groups += QString("0 VERTEX\n8 0\n10 %1\n20 %2\n70 64\n").arg(i % 3).arg(i / 3);
  const auto drawing = Imported::dxf(groups + "0 SEQEND\n0 ENDSEC");
  const auto lines = drawing->all<RPolylineEntity>();
  ASSERT_EQ(lines.size(), 5);
  expectPoint(lines[1]->getData().getEndPoint(), 2, 1);
  expectPoint(lines[3]->getData().getStartPoint(), 1, 0);
}

TEST(CurveImport, FacesOfAMeshArriveInTheirOwnColors) {
  QString groups = "0 SECTION\n2 ENTITIES\n0 POLYLINE\n8 0\n62 5\n66 1\n70 64\n";
  for (int i = 0; i < 5; ++i)
    groups += QString("0 VERTEX\n8 0\n10 %1\n20 %2\n70 192\n").arg(i).arg(i % 2);
  // A red face, one as the mesh, and a green one whose edges are hidden.
  for (const char* face :
       {"62 1\n71 1\n72 2\n73 3", "62 5\n71 2\n72 3\n73 4", "62 3\n71 -3\n72 -4\n73 -5"})
    groups += QString("0 VERTEX\n8 0\n10 0\n20 0\n70 128\n%1\n").arg(face);
  const auto drawing = Imported::dxf(groups + "0 SEQEND\n0 ENDSEC");
  std::vector<QString> colors;
  for (const auto& line : drawing->all<RPolylineEntity>()) {
    EXPECT_EQ(line->getData().countVertices(), 3);
    colors.push_back(line->getColor().name());
  }
  // The third face gives no line at all, because its three edges are hidden.
  EXPECT_EQ(colors, (std::vector<QString>{"#ff0000", "#0000ff"}));
}

TEST(CurveImport, FlatImportDropsHeights) {
  const QString line = R"(
      0 SECTION
      2 ENTITIES
      0 LINE
      8 0
      10 1
      20 2
      30 3
      11 4
      21 5
      31 6
      0 ENDSEC)";
  for (const bool flat : {false, true}) {
    // The heights must survive with the setting off and arrive as 0 with it on.
    RSettings::setValue("DxfDwg/ImportFlat", flat);
    const auto drawing = Imported::dxf(line);
    const auto lines = drawing->all<RLineEntity>();
    ASSERT_EQ(lines.size(), 1);
    expectPoint(lines[0]->getData().getEndPoint(), 4, 5, flat ? 0 : 6);
  }
  RSettings::removeValue("DxfDwg/ImportFlat");
}

TEST(CurveImport, OwnPropertiesBecomeFieldsAgain) {
  const auto drawing = Imported::dxf(R"(
      0 SECTION
      2 ENTITIES
      0 ARC
      8 0
      10 0
      20 0
      40 1
      50 0
      51 90
      1001 KELMO
      1000 reversed:1
      1000 note:a:b
      1001 OTHER
      1070 7
      1000 text
      1010 1
      1020 2
      1030 3
      0 RAY
      8 0
      100 AcDbRay
      10 0
      20 0
      11 0
      21 1
      1001 KELMO
      1000 fixedAngle:true
      0 ENDSEC)");
  const auto arcs = drawing->all<RArcEntity>();
  ASSERT_EQ(arcs.size(), 1);
  EXPECT_TRUE(arcs[0]->getData().isReversed());
  // The arc runs from 0 to 90 degrees; reversed, it starts at its upper end.
  expectPoint(arcs[0]->getData().getStartPoint(), 0, 1);
  // A property that became a field isn't kept a second time. Any other stays, split at its first
  // colon, so the value may hold more of them.
  EXPECT_FALSE(arcs[0]->getCustomProperty("KELMO", "reversed").isValid());
  EXPECT_EQ(arcs[0]->getCustomProperty("KELMO", "note"), QVariant("a:b"));
  // The data of other applications is kept under its running number and group code. The count goes
  // on from the entries of KELMO before it: the 1001 of OTHER is 3, so the 1070 is 4.
  EXPECT_EQ(arcs[0]->getCustomProperty("OTHER", "0004_1070"), QVariant(7));
  EXPECT_EQ(arcs[0]->getCustomProperty("OTHER", "0005_1000"), QVariant("text"));
  EXPECT_EQ(drawing->messages.texts, QStringList("Unsupported XData type NOT imported: 1010"));
  const auto rays = drawing->all<RRayEntity>();
  ASSERT_EQ(rays.size(), 1);
  EXPECT_TRUE(rays[0]->getData().isFixedAngle());
}

}  // namespace
