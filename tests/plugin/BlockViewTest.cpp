// What the host can't show as it is: clipped and tilted blocks, tilted arcs, meshes.
#include <gmock/gmock.h>

#include <set>

#include "host/document/RBlock.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbText.h"
#include "plugin/services/RDwgServices.h"
#include "tests/plugin/Import.h"

namespace {

using testing::ElementsAre;

// Each test builds a drawing in memory, has open() write it to a temporary file and import that,
// and then looks at the host document. boxes() and blockShownBy() read the imported result, so
// they need open() first.
class BlockView : public testing::Test {
 protected:
  BlockView() {
    RDwgServices::init();
    drawing_ = OdDbDatabase::create();
  }
  OdDbBlockTableRecord& block(const char* name = "*Model_Space") {
    // The tests pass names such as Tree that nothing has added before, so the lookup also has to
    // supply a missing record.
    return *drawing_->recordNamed(OdDbFields::kBlocks, name).get<OdDbBlockTableRecord>();
  }
  void addLine(const char* to, const OdGePoint3d& start, const OdGePoint3d& end) {
    block(to).appendOdDbEntity(odDbCurveOf(OdGeLineSeg3d(start, end)));
  }
  OdDbBlockReference& insert(const char* name, const OdGeMatrix3d& m,
                             const char* into = "*Model_Space") {
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block(name).objectId());
    block(into).appendOdDbEntity(reference);
    // The matrix applies to the block's coordinates as they stand; the block's origin isn't
    // subtracted. The result refers to an object that the drawing keeps after the local pointer is
    // gone.
    reference->setBlockTransform(m);
    return *reference;
  }
  // The corners are those of the block that holds the reference.
  static OdDbSpatialFilter& clip(OdDbBlockReference& reference, const OdGePoint2d& low,
                                 const OdGePoint2d& high) {
    OdDbSpatialFilter& filter = *OdDbSpatialFilter::of(&reference, true);
    filter.boundary = {low, high};
    // Leads from the holder's coordinates back into the block. It is taken from the transform of
    // this moment, so the reference must have its final place before it is clipped.
    filter.inverseBlockTransform = reference.blockTransform().inverse();
    return filter;
  }
  const Imported& open() {
    const QString path = folder_.filePath("drawing.dwg");
    drawing_->writeFile(odNew<OdWrFileBuf>(path), OdDb::kDwg, OdDb::kR2018);
    // Replaces an earlier import, which ends references handed out before.
    return imported_.emplace(path);
  }
  // Left, bottom, right and top of each entity of the model space, as the host shows it.
  std::vector<std::string> boxes() const {
    std::vector<std::string> all;
    // Adding 0.0 turns a negative zero into a plain one, which would otherwise be printed as -0
    // and spoil the comparison.
    const auto rounded = [](double value) { return std::round(value * 100) / 100 + 0.0; };
    for (const REntity* entity : imported_->all<REntity>()) {
      const RBox box = entity->getBoundingBox();
      const RVector low = box.c1, high = box.c2;
      all.push_back(QString::asprintf("%g %g %g %g", rounded(low.x), rounded(low.y),
                                      rounded(high.x), rounded(high.y))
                        .toStdString());
    }
    return all;
  }
  QString blockShownBy(int reference) const {
    const auto& data = imported_->all<RBlockReferenceEntity>().at(reference)->getData();
    return imported_->document.getBlockName(data.getReferencedBlockId());
  }

  // Takes (x, y, z) to (x, z, -y): heights become the y that is seen from above.
  const OdGeMatrix3d fromTheFront_ = OdGeMatrix3d::rotation(-kPi / 2, OdGeVector3d::kXAxis);
  OdDbDatabasePtr drawing_;
  QTemporaryDir folder_;
  std::optional<Imported> imported_;
};

TEST_F(BlockView, AClipCutsWhatIsBeyondItAlsoInBlocksWithin) {
  addLine("Tree", {0, 0, 0}, {2, 0, 0});
  block("Plan").setOrigin({1, 1, 0});
  for (const double x : {1, 9, 20}) insert("Tree", OdGeMatrix3d::translation({x, 3, 0}), "Plan");
  addLine("Plan", {5, 2, 0}, {5, 50, 0});
  // A point of Plan lands at (100 + 2x, 2y), so the clip from (100, 0) to (120, 10) covers 0 to 10
  // by 0 to 5 in Plan. The tree from 1 to 3 stays whole, the one from 9 to 11 is cut at 10, and
  // the one from 20 is gone. The upright line ends at 5 instead of 50.
  const OdGeMatrix3d placement =
      OdGeMatrix3d::translation({100, 0, 0}) * OdGeMatrix3d::scaling(OdGeScale3d(2));
  clip(insert("Plan", placement), {100, 0}, {120, 10});
  clip(insert("Plan", placement), {100, 0}, {120, 10}).enabled = false;
  // This clip reaches beyond all that Plan shows, so like the disabled one it needs no copy.
  clip(insert("Plan", placement), {0, 0}, {999, 999});
  const Imported& imported = open();

  // Left is 100 + 2 * 1 from the first tree, bottom 2 * 2 from the start of the upright line.
  // Right and top are the edges of the clip.
  EXPECT_EQ(boxes().at(0), "102 4 120 10");
  EXPECT_EQ(imported.all<RBlockReferenceEntity>(blockShownBy(0)).size(), 2);
  // Cutting works on copies: Tree keeps its line and Plan its three references and one line.
  EXPECT_EQ(imported.all<RLineEntity>("Tree").size(), 1);
  EXPECT_EQ(imported.all<REntity>("Plan").size(), 4);
  for (const int uncut : {1, 2}) EXPECT_EQ(blockShownBy(uncut), "Plan");
  // One message, although a tree within the cut block was cut as well.
  EXPECT_EQ(imported.messages.texts,
            QStringList("clipped block reference arrives as a copy of what it shows"));
}

TEST_F(BlockView, AreasAndCurvesAreCutAndTextsStayWholeOrGo) {
  const auto area = odNew<OdDbSolid>();
  // A solid's corners go in a zigzag: the third lies above the first, not next to the second.
  const OdGePoint3d corners[] = {{1, 1, 0}, {30, 1, 0}, {1, 2, 0}, {30, 2, 0}};
  for (int i = 0; i < 4; ++i) area->setPointAt(i, corners[i]);
  block("Plan").appendOdDbEntity(area);
  for (const double x : {5, 10})
    block("Plan").appendOdDbEntity(odDbCurveOf(OdGeCircArc3d({x, 5, 0}, {0, 0, 1}, {1, 0, 0}, 2)));
  for (const double x : {8.0, 9.9}) {
    const auto text = odNew<OdDbText>();
    text->setTextString(x < 9 ? "Seen" : "Gone");
    text->setHeight(1);
    text->setPosition({x, 8, 0});
    block("Plan").appendOdDbEntity(text);
  }
  clip(insert("Plan", {}), {0, 0}, {10.5, 10});
  const Imported& imported = open();
  const QString view = blockShownBy(0);
  expectPoint(imported.all<RHatchEntity>(view).at(0)->getBoundingBox().c2, 10.5, 2);
  // The circle around x = 5 ends at 7 and stays a circle. The one around 10 would reach 12, so it
  // is cut at 10.5 and becomes a polyline.
  EXPECT_EQ(imported.all<RCircleEntity>(view).size(), 1);
  EXPECT_NEAR(imported.all<RPolylineEntity>(view).at(0)->getBoundingBox().c2.x, 10.5, 1e-9);
  // Both texts begin inside the clip, but the one at 9.9 runs past 10.5 and is dropped whole.
  ASSERT_EQ(imported.all<RTextEntity>(view).size(), 1);
  EXPECT_EQ(imported.all<RTextEntity>(view)[0]->getData().getText(), "Seen");
}

TEST_F(BlockView, TextsBesideASlantingEdgeGo) {
  for (const double x : {3.0, 8.0}) {
    const auto text = odNew<OdDbText>();
    text->setTextString(x < 5 ? "Seen" : "Gone");
    text->setHeight(0.1);
    text->setPosition({x, x, 0});
    block("Plan").appendOdDbEntity(text);
  }
  // Two points in the boundary mean a rectangle, more a polygon. The slanting edge is x + y = 12:
  // (3, 3) lies inside, while (8, 8) is outside though still within the box around the triangle.
  clip(insert("Plan", {}), {}, {}).boundary = {{0, 0}, {12, 0}, {0, 12}};
  const Imported& imported = open();
  const auto texts = imported.all<RTextEntity>(blockShownBy(0));
  ASSERT_EQ(texts.size(), 1);
  EXPECT_EQ(texts[0]->getData().getText(), "Seen");
}

TEST_F(BlockView, TiltedBlocksAreSeenFromAboveAndShareTheViewOfOneSide) {
  addLine("Wall", {0, 0, 0}, {4, 0, 3});
  insert("Wall", OdGeMatrix3d::translation({0, 7, 1}), "House");
  insert("House", fromTheFront_);
  insert("House", OdGeMatrix3d::translation({50, 0, 0}) *
                      OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis) *
                      OdGeMatrix3d::scaling(OdGeScale3d(2)) * fromTheFront_);
  clip(insert("House", fromTheFront_), {0, 0}, {2, 9});
  // The wall lies 7 below the plane of the clip.
  OdDbSpatialFilter& slice = clip(insert("House", fromTheFront_), {0, 0}, {9, 9});
  // Seen from the front the wall is at z = -7, behind the back plane at -5, so nothing of it is
  // left.
  slice.clipsBack = true;
  slice.backDistance = -5;
  const Imported& imported = open();
  const std::vector<std::string> seen = boxes();
  // In House the wall runs from (0, 7, 1) to (4, 7, 4), which the tilt shows as (0, 1) to (4, 4).
  // The second reference takes that to (50 - 2y, 2x). The third cuts it at x = 2, where y is 1 + 3
  // * 2 / 4 = 2.5. The last reference shows an empty block, so its box isn't compared.
  EXPECT_THAT(std::vector(seen.begin(), seen.end() - 1),
              ElementsAre("0 1 4 4", "42 0 48 8", "0 1 2 2.5"));
  // Shift, scale and turn about z stay in the reference, so both can use one flattened block.
  EXPECT_EQ(blockShownBy(0), blockShownBy(1));
  EXPECT_TRUE(imported.all<REntity>(blockShownBy(3)).isEmpty());
}

TEST_F(BlockView, ATiltedBlockWithinItselfEnds) {
  addLine("Ring", {0, 0, 0}, {1, 1, 1});
  // Every level adds another radian of tilt, so no view can be reused and nothing but a limit on
  // the depth ends the import.
  insert("Ring", OdGeMatrix3d::rotation(1, OdGeVector3d::kXAxis), "Ring");
  EXPECT_TRUE(open().messages.texts.join('|').contains("within too many others"));
}

TEST_F(BlockView, BallsAreRoundFromEverySide) {
  const auto ball = odNew<OdDb3dSolid>();
  ball->setBody(
      "400 1 1 0\nbody $-1 $1 $-1 $-1 #\nlump $-1 $-1 $2 $0 #\nshell $-1 $-1 $-1 $3 $-1 $1 #\n"
      "face $-1 $-1 $-1 $2 $-1 $4 forward single #\n"
      "sphere-surface $-1 0 0 0 2 1 0 0 0 0 1 forward_v I I I I #\n");
  block("Ball").appendOdDbEntity(ball);
  insert("Ball", OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kXAxis));
  open();
  // The ball's single face has no edges, so its outline has to come from the surface with radius
  // 2.
  EXPECT_THAT(boxes(), ElementsAre("-2 -2 2 2"));
}

TEST_F(BlockView, TiltedArcsAreForeshortened) {
  // The slope is a unit normal 60 degrees from the vertical, so a radius of 2 shrinks to 2 * 0.5 =
  // 1 along y. The upright normal is horizontal: that circle is seen edge on.
  const OdGeVector3d slope(0, -std::sqrt(0.75), 0.5), upright = OdGeVector3d(1, 1, 0).normal();
  const OdGeCircArc3d arcs[] = {{{10, 0, 0}, slope, {1, 0, 0}, 2},
                                {{10, 0, 0}, slope, {1, 0, 0}, 2, 0, kPi / 2},
                                {{10, 0, 0}, -slope, {1, 0, 0}, 2, 0, kPi / 2},
                                {{0, 0, 0}, upright, {0, 0, 1}, std::sqrt(2)}};
  for (const OdGeCircArc3d& arc : arcs) block().appendOdDbEntity(odDbCurveOf(arc));
  const Imported& imported = open();
  // The reversed normal of the third arc makes its quarter run towards negative y. The last circle
  // becomes a line from (-1, 1) to (1, -1), with half its length √2.
  EXPECT_THAT(boxes(), ElementsAre("8 -1 12 1", "10 0 12 1", "10 -1 12 0", "-1 -1 1 1"));
  expectPoint(imported.all<RLineEntity>().at(0)->getData().getStartPoint(), -1, 1);
}

// Two squares side by side with vertices of their own and a hidden top edge, and a lone triangle.
TEST(MeshImport, APolyfaceMeshIsALineAlongItsEdges) {
  QString groups = "0 SECTION\n2 ENTITIES\n0 POLYLINE\n8 0\n66 1\n70 64\n";
  const int places[] = {0, 10, 11, 1, 10, 20, 21, 11, 55, 65, 66};  // ten times x, and y
  // Place 21 is x = 2 and y = 1. Flag 192 marks these records as corners and 128 below marks the
  // faces.
  for (const int p : places)
    groups += QString("0 VERTEX\n8 0\n10 %1\n20 %2\n70 192\n").arg(p / 10).arg(p % 10);
  for (const char* face :
       {"71 1\n72 2\n73 3\n74 4", "71 5\n72 6\n73 -7\n74 8", "71 9\n72 10\n73 11", "71 1\n72 99"})
    groups += QString("0 VERTEX\n8 0\n70 128\n%1\n").arg(face);
  const auto drawing = Imported::dxf(groups + "0 SEQEND\n0 ENDSEC");
  const auto lines = drawing->all<RPolylineEntity>();
  // The squares have corners of their own at the same places, yet must join there into one line.
  // The triangle makes the second.
  ASSERT_EQ(lines.size(), 2);
  std::set<std::pair<int, int>> edges;
  for (const RPolylineEntity* line : lines)
    for (const QSharedPointer<RShape>& segment : line->getData().getExploded()) {
      const auto placeOf = [](const RVector& p) { return int(10 * p.x + p.y); };
      // The smaller place goes first, so an edge counts the same in whichever direction it is
      // drawn, and the set keeps it once.
      edges.insert(
          std::minmax({placeOf(segment->getStartPoint()), placeOf(segment->getEndPoint())}));
    }
  const std::set<std::pair<int, int>> expected{{0, 1},   {0, 10},  {1, 11},  {10, 11}, {10, 20},
                                               {20, 21}, {55, 65}, {55, 66}, {65, 66}};
  EXPECT_EQ(edges, expected);
}

}  // namespace
