// Cells, shared cells and tags: what they draw, and how they follow what they belong to.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/linkages/OdDgBoundaryClipLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgDgnStoreHeader.h"
#include "dgn/source/tables/OdDgTagDefinitionXml.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/dgn.h"

namespace {

OdSmartPtr<OdDgLine3d> line(const OdGePoint3d& from, const OdGePoint3d& to, uint32_t color = 0) {
  const auto e = OdDgLine3d::createObject();
  e->setStartPoint(from);
  e->setEndPoint(to);
  e->setColorIndex(color);
  return e;
}

// An empty database with its active model open for writing. The module is declared first, so it
// exists before the database is made and is destroyed after it.
struct Cells : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  OdDgModelPtr model;
  Cells() {
    database->initializeNewDatabase(true);
    model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }

  OdDgSharedCellDefinitionPtr define(const char* name) {
    const auto definition = OdDgSharedCellDefinition::createObject();
    database->addNonModelElement(definition);
    definition->setName(name);
    return definition;
  }
  // The reference isn't added to a model, so it is told its database directly; that is where its
  // definition is looked up by name.
  OdDgSharedCellReferencePtr refer(const char* name, const OdGePoint3d& at = {}) {
    const auto reference = OdDgSharedCellReference::createObject();
    reference->setDatabase(database);
    reference->setDefinitionName(name);
    reference->setOrigin(at);
    return reference;
  }
};

TEST_F(Cells, AreMovedWithTheirElements) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->add(line({1, 0, 0}, {2, 0, 0}));
  cell->setOrigin({1, 0, 0});
  // Also demands that the cell draws one thing and no more.
  const auto lies = [&cell](const Points& points) {
    const std::vector<Drawn> all = drawn(*cell);
    return all.size() == 1 && isNear(all[0].points, points);
  };
  // The right-hand matrix acts first: the start 1, 0 is scaled to 2, 0 and then moved to 2, 5; the
  // end 2, 0 gets to 4, 5. The cell's transformation keeps the scaling alone, as the move is in
  // its origin.
  cell->transformBy(OdGeMatrix3d::translation({0, 5, 0}) *
                    OdGeMatrix3d::scaling(OdGeScale3d(2, -2, 2)));
  EXPECT_TRUE(lies({{2, 5, 0}, {4, 5, 0}}));
  EXPECT_TRUE(cell->getOrigin().isEqualTo({2, 5, 0}));
  EXPECT_TRUE(cell->getTransformation().isEqualTo(OdGeMatrix3d::scaling(OdGeScale3d(2, -2, 2))));
  // Without a second argument the parts are turned as well, about the cell's origin: the line of
  // length 2 that ran along x now runs along y.
  cell->setTransformation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  EXPECT_TRUE(lies({{2, 5, 0}, {2, 7, 0}}));
  // With false only the stored matrix is replaced and the parts stay where they are.
  cell->setTransformation(OdGeMatrix3d(), false);
  EXPECT_TRUE(lies({{2, 5, 0}, {2, 7, 0}}));
  // The scale works from the origin, so the length 2 becomes 6 and the end goes from 7 to 11;
  // setting it back to 1 undoes this exactly.
  cell->setAnnotationScale(3);
  EXPECT_TRUE(lies({{2, 5, 0}, {2, 11, 0}}));
  cell->setAnnotationScale(1);
  EXPECT_TRUE(lies({{2, 5, 0}, {2, 7, 0}}));

  // Laid flat, it keeps its rotation and nothing else.
  cell->setTransformation(
      OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis) * OdGeMatrix3d::scaling(OdGeScale3d(2)),
      false);
  const OdDgElementPtr flat = cell->convertTo2d();
  EXPECT_TRUE(static_cast<OdDgCellHeader&>(*flat).getTransformation().isEqualTo(
      OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis)));
}

TEST_F(Cells, WithHolesAreDrawnAsOneArea) {
  const auto cell = OdDgCellHeader2d::createObject();
  // The large square is the area and the small one, marked as a hole, is cut out of it.
  for (double size : {4.0, 1.0}) {
    const auto shape = OdDgShape2d::createObject();
    shape->setVertices({{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}, {0, 0, 0}});
    shape->setFillColorLinkage(3);
    shape->setIsHole(size == 1);
    cell->add(shape);
  }
  EXPECT_TRUE(cell->hasClosedGeometry());
  const std::vector<Drawn> all = drawn(*cell, database, kOdGiRender);
  ASSERT_EQ(all.size(), 3u);  // the area, then both outlines
  EXPECT_EQ(all[0].kind, Drawn::kFace);
  // Five points for each of the two closed outlines, joined in a single face.
  EXPECT_EQ(all[0].points.size(), 10u);
  EXPECT_EQ(all[0].traits.color.value() & 255, 3u);
  const std::vector<Drawn> unfilled = drawn(*cell, database);  // where fills aren't shown
  ASSERT_FALSE(unfilled.empty());
  EXPECT_NE(unfilled[0].traits.fillType, kOdGiFillAlways);
  // Taken apart, the cell gives the two outlines without the common face.
  EXPECT_EQ(drawn(*cell, database, kOdGiForExplode).size(), 2u);
  // A single line among the parts is enough to make the cell an open element.
  cell->add(OdDgLine2d::createObject());
  EXPECT_FALSE(cell->isClosedElement());
}

TEST_F(Cells, LendTheirLookToTheirPartsWhenTakenApart) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setColorIndex(7);
  for (uint32_t color : {kDgByCell, 5u}) cell->add(line({0, 0, 0}, {1, 0, 0}, color));
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(cell->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 2u);
  // The part that had its colour by cell gets the cell's 7, since there is no cell left to ask;
  // the part with a colour of its own keeps 5.
  EXPECT_EQ(OdDgGraphicsElementPtr(parts[0])->getColorIndex(), 7u);
  EXPECT_EQ(OdDgGraphicsElementPtr(parts[1])->getColorIndex(), 5u);
}

TEST_F(Cells, AreReadAsAnnotationsWhileTheyAreMarkedSo) {
  const auto cell = OdDgCellHeader3d::createObject();
  for (const bool on : {true, false}) {
    cell->setAnnotationCell(on);
    EXPECT_EQ(cell->isAnnotationCell(), on);
    // Written and read again, the element gets its class from the mark in the record. Switching
    // the mark off has to bring the plain class back.
    EXPECT_EQ(readElementRecord(OdByteReader(recordOf(*cell)), database)
                  ->isKindOf(OdDgAnnotationCellHeader3d::rxClass()),
              on);
  }
}

TEST_F(Cells, TellWhatTheyAre) {
  // The name decides as a whole: letter case and trailing blanks don't matter, but "SMSLDX" is no
  // match. With an unknown name the linkages decide, and a second one changes the answer from 1 to
  // 3.
  const struct {
    const char* name;
    std::vector<uint16_t> linkages;
    int solid, kind;
  } cases[] = {
      {"", {}, 0, 1},
      {"smart solid", {}, 1, 1},
      {"SMSLD   ", {}, 1, 1},
      {"SMSLDX", {}, 0, 1},
      {"SMSURF", {0x522E}, 2, 1},
      {"any", {0x522E}, 1, 1},
      {"any", {0x522E, 0x5229}, 3, 1},
  };
  for (const auto& c : cases) {
    const auto cell = OdDgCellHeader3d::createObject();
    cell->setName(c.name);
    // The bytes are all zero, as the presence of the linkage is what counts here.
    for (uint16_t id : c.linkages) cell->editLinkages().insert(id, std::vector<uint8_t>(12));
    EXPECT_EQ(cell->getBRepEntityType(), c.solid) << c.name;
    const OdDgElementPtr again = readElementRecord(OdByteReader(recordOf(*cell)), database);
    EXPECT_EQ(again->getElementSubType(), c.kind);
  }
  const auto cell = OdDgCellHeader3d::createObject();
  // The record comes from a plain cell and is changed in one byte, which shows that the reader
  // picks the class by this flag and not by the name.
  std::vector<uint8_t> record = recordOf(*cell);
  record[cell->header().headerEnd() + 4 + 2] = 1;  // the flag of annotation cells
  EXPECT_EQ(readElementRecord(OdByteReader(record), database)->isA(),
            OdDgAnnotationCellHeader3d::rxClass());
}

TEST_F(Cells, OfAnyScaleAreSavedWithARange) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setOrigin({10, 0, 0});
  cell->add(line({10, 0, 0}, {210, 400, 0}));
  // Scaled about the origin of the cell, the way of 200 and 400 to the line's end shrinks to 1 and
  // 2. The range read back is measured from that origin, so it starts at 0 and not at 10.
  cell->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(0.005), {10, 0, 0}));
  const OdDgCellHeaderPtr again = readElementRecord(OdByteReader(recordOf(*cell)), nullptr);
  EXPECT_TRUE(isNear({again->getRangeLow(), again->getRangeHigh()}, {{0, 0, 0}, {1, 2, 0}}));
}

TEST_F(Cells, OfLinesLieInTheirPlane) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->add(line({0, 0, 0}, {1, 0, 0}));
  cell->add(line({1, 0, 0}, {1, 0, 1}));
  OdGeVector3d normal;
  ASSERT_TRUE(cell->getElementNormal(normal));
  // One line runs along x and the other along z, so their plane has y as its normal; either
  // direction of it will do.
  EXPECT_TRUE(normal.isParallelTo(OdGeVector3d::kYAxis));
}

TEST_F(Cells, HatchABoundaryThatIsHidden) {
  const auto shape = OdDgShape2d::createObject();
  shape->setVertices({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {0, 0, 0}});
  shape->setInvisibleOverridable(true);
  const auto cell = OdDgCellHeader2d::createObject();
  cell->setName("ASSOCIATIVE REGION");
  cell->add(shape);
  cell->add(OdDgLine2d::createObject());
  model->addElement(cell);
  // Counted before the pattern is added, so that the boundary's hiding and the extra line don't
  // matter for the comparison.
  const size_t without = drawn(*cell, database).size();
  OdDgLinearPatternLinkage hatch;
  // The linkage holds its spacing in UORs while the square is drawn in working units. At 1.5
  // apart, at least two hatch lines cross a square 4 wide, wherever the first one falls.
  hatch.setSpace1(model->convertWorkingUnitsToUORs(1.5));
  cell->addLinkage(&hatch);
  EXPECT_GE(drawn(*cell, database).size(), without + 2);
}

// A cell in the model with one line of colour 5, and the protocol extension through which its body
// is reached. The extension is cast from the cell, so the cell has to be declared before it.
struct Solids : Cells {
  OdSmartPtr<OdDgCellHeader3d> cell = OdDgCellHeader3d::createObject();
  OdSmartPtr<OdDgBRepEntityPE> solids = OdDgBRepEntityPE::cast(cell);
  Solids() {
    cell->add(line({0, 0, 0}, {1, 0, 0}, 5));
    model->addElement(cell);
  }
};

TEST_F(Solids, HandTheirBodyOut) {
  std::vector<uint8_t> body;
  // Three answers are told apart: a cell that is no solid, a solid whose body can't be found, and
  // one that hands its bytes out.
  EXPECT_EQ(solids->writeBRepData(*cell, body), eNotApplicable);
  solids->setBRepData(*cell, {});
  EXPECT_EQ(solids->writeBRepData(*cell, body), eAmbiguousOutput);
  const uint8_t bytes[] = {1, 2, 3};
  EXPECT_EQ(cell->setSmartSolidData(bytes, 3), eOk);
  // No data with a length above zero is refused, and the body set before survives, as the next
  // lines show.
  EXPECT_EQ(cell->setSmartSolidData(nullptr, 1), eInvalidInput);
  EXPECT_EQ(solids->writeBRepData(*cell, body), eOk);
  EXPECT_EQ(body, (std::vector<uint8_t>{1, 2, 3}));
  EXPECT_EQ(cell->getSpecialContentKind(), cell->kSolidContent);
  // A body can't be laid flat, so the 2D cell no longer counts as a solid.
  EXPECT_EQ(solids->getBRepEntityType(*cell->convertTo2d()), cell->kNoBRep);
}

TEST_F(Solids, FindTheirBodyInAStoreOfItsOwn) {
  // Makes the cell a solid without bytes of its own, so that the body has to come from the store
  // added below.
  solids->setBRepData(*cell, {});
  const std::vector<uint8_t> stored(2000, 7);  // more than one piece
  const auto store = OdDgDgnStoreHeader::createObject();
  store->setData(stored);
  cell->add(store);
  std::vector<uint8_t> body;
  EXPECT_EQ(solids->writeBRepData(*cell, body), eOk);
  EXPECT_EQ(body, stored);
}

TEST_F(Solids, AreSavedWithAHeaderThatFitsTheirPieces) {
  solids->setBRepData(*cell, {1, 2, 3, 4});
  const auto more = OdDgDgnStoreComponent::createObject();
  const uint8_t bytes[] = {16, 0, 0, 0};
  more->setData(bytes, 4);
  cell->add(more);
  // Called for its effect: writing the cell is what brings the headers of the pieces up to date.
  recordOf(*cell);
  // Index 0 is the line of the fixture, so the first piece of the body is at 1.
  const auto first = cell->components()->ids()[1].open<OdDgDgnStoreComponent>();
  EXPECT_EQ(more->getPieceIndex(), 1u);
  EXPECT_EQ(first->getPieceSize(), 1u);
  // Two pieces of four bytes. The checksum takes both as little-endian numbers: 0x04030201 and
  // 0x10 give 0x04030211.
  EXPECT_EQ(first->getTotalSize(), 8u);
  EXPECT_EQ(first->getChecksum(), 0x04030211u);
}

// The definition counts UORs, as the body does: nothing is left for the matrix to scale.
TEST_F(Solids, KeepTheirBodyOnTheirEdgesInASharedCell) {
  solids->setBRepData(*cell, {1});
  // With a factor of 1 a missing conversion would go unnoticed and the test would prove nothing.
  ASSERT_NE(model->convertWorkingUnitsToUORs(1), 1);
  const OdDgSharedCellDefinitionPtr definition = define("Bolt");
  definition->fillFromModel(*model);
  const auto copy = definition->components()->ids().at(0).open<OdDgCellHeader>();
  EXPECT_NEAR(copy->getTransformation().scale(), 1, 1e-9);
}

TEST_F(Solids, LookLikeTheirFirstEdge) {
  solids->setBRepData(*cell, {1});
  OdGiContextForDgDatabase context(database);
  OdGiSubEntityTraits traits(&context);
  cell->setAttributes(traits);
  // The cell was given no colour; 5 is that of its line.
  EXPECT_EQ(traits.get().color.value() & 255, 5u);
}

TEST_F(Cells, SharedOnesAreDrawnByPriority) {
  const OdDgSharedCellDefinitionPtr definition = define("Sign");
  const OdDgSharedCellReferencePtr reference = refer("Sign");
  // Each call adds one more part to the same definition and returns the colours in the order of
  // drawing, so the parts of earlier calls are still there.
  const auto colorsWith = [&](uint32_t color, int priority) {
    const auto part = OdDgLine2d::createObject();
    part->setEndPoint({1, 0, 0});
    part->setColorIndex(color);
    part->setDisplayPriority(priority);
    definition->add(part);
    std::vector<uint32_t> colors;
    for (const Drawn& d : drawn(*reference, database))
      colors.push_back(d.traits.color.value() & 255);
    return colors;
  };
  colorsWith(1, 50);
  // The part with priority -50 was added last but is drawn first; the one with 0 then goes between
  // -50 and 50.
  EXPECT_EQ(colorsWith(2, -50), (std::vector<uint32_t>{2, 1}));
  EXPECT_EQ(colorsWith(3, 0), (std::vector<uint32_t>{2, 3, 1}));
}

TEST_F(Cells, SharedOnesBecomePlainOnes) {
  const auto part = line({0, 0, 0}, {4, 0, 0});
  OdDgLineStyleModificationLinkage wide;
  wide.setStartWidth(1);
  part->addLinkage(&wide);
  define("Sign")->add(part);
  const OdDgSharedCellReferencePtr reference = refer("Sign", {10, 0, 0});
  reference->set3dElement(false);
  reference->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(0.5, 0.5, 1)));
  std::vector<OdDgElementPtr> cells;
  ASSERT_EQ(reference->explode(cells), eOk);
  const OdDgElementPtr copy = cells.at(0)->components()->ids().at(0).openElement();
  // The width is a length too, so it shrinks with the line: 1 at a scale of 0.5.
  EXPECT_DOUBLE_EQ(copy->findLinkage<OdDgLineStyleModificationLinkage>()->getStartWidth(), 0.5);

  const OdDgCellHeaderPtr flat = reference->convertTo2d();
  // The scaled line is shown from 10 to 12, and the flat cell gets the middle of it as origin, not
  // the 10 of the reference.
  EXPECT_TRUE(flat->getOrigin().isEqualTo({11, 0, 0}));
  EXPECT_TRUE(isNear(drawn(*flat, database), drawn(*reference, database)));
}

TEST_F(Cells, SharedOnesLookAsTheirReferenceSays) {
  const OdDgSharedCellDefinitionPtr outer = define("Outer"), inner = define("inner");
  inner->add(line({0, 0, 0}, {1, 0, 0}, 5));
  inner->add(line({0, 0, 0}, {0, 1, 0}, kDgByCell));
  // Found under "inner" although written in capitals: the letter case of names doesn't count.
  outer->add(refer("INNER", {10, 0, 0}));
  outer->add(refer("outer"));  // itself
  const OdDgSharedCellReferencePtr reference = refer("OUTER", {0, 100, 0});
  reference->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(2)));
  reference->setColorIndex(7);

  const auto colors = [&] {
    std::vector<uint32_t> all;
    for (const Drawn& d : drawn(*reference, database)) all.push_back(d.traits.color.value() & 255);
    return all;
  };
  const std::vector<Drawn> all = drawn(*reference, database);
  // The two lines of the inner cell. The reference of the outer cell to itself must add nothing
  // and must not loop.
  ASSERT_EQ(all.size(), 2u);
  // The line starts at 10 in the outer cell; doubled and moved by the reference it runs from 20 to
  // 22 at height 100.
  EXPECT_TRUE(isNear(all[0].points, {{20, 100, 0}, {22, 100, 0}}));
  EXPECT_EQ(colors(), (std::vector<uint32_t>{5, 0}));  // the inner reference has colour 0
  reference->setColorOverride(true);
  EXPECT_EQ(colors(), (std::vector<uint32_t>{7, 7}));
  // The override works while drawing; the definition, which other references share, keeps its
  // colour.
  EXPECT_EQ(inner->components()->ids()[0].open<OdDgLine3d>()->getColorIndex(), 5u);

  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(refer("inner", {1, 0, 0})->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_TRUE(isNear(drawn(*parts[0], database)[0].points, {{1, 0, 0}, {2, 0, 0}}));
  EXPECT_EQ(classMapOf(*reference), 1);

  // A renamed definition is found under its new name only; lengths of definitions stay UORs.
  inner->setName("other");
  EXPECT_TRUE(refer("inner")->findDefinition().isNull());
  const auto id = model->addElement(refer("other", {3, 0, 0}));
  model->setWorkingUnit(kUors);
  const double uors = model->getUnitConversionFactor(kMasterUnits, kUors);
  // After the change of unit, the place 3 and the length 1 both have to grow by the same factor.
  const std::vector<Drawn> scaled = drawn(*id.openElement(), database);
  EXPECT_TRUE(isNear(scaled[0].points, {{3 * uors, 0, 0}, {4 * uors, 0, 0}}, 1e-6));
}

TEST_F(Cells, SharedOnesShowTheDefinitionThatTheyNameNow) {
  const OdDgSharedCellDefinitionPtr door = define("Door"), window = define("Window");
  const OdDgSharedCellReferencePtr reference = refer("Door");
  // Asked once before the name changes, so that an answer remembered from the first lookup would
  // show up below.
  EXPECT_EQ(reference->findDefinition(), door);
  reference->setDefinitionName("Window");
  EXPECT_EQ(reference->findDefinition(), window);
}

TEST_F(Cells, SharedOnesThatFaceTheViewKeepTheirPlaceAndSize) {
  define("Sign")->add(line({0, 0, 0}, {1, 0, 0}));
  const OdDgSharedCellReferencePtr reference = refer("Sign", {5, 6, 0});
  reference->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(2)));
  reference->setFacesViewer(true);
  EXPECT_TRUE(isNear(drawn(*reference, database).at(0).points, {{5, 6, 0}, {7, 6, 0}}));

  // In a view that is turned by a quarter, it is measured where that view shows it.
  OdDgViewPtr view;
  // The views are held by the view groups; the last one visited is used.
  database->getViewGroupTable()->forEach(kOdDgForRead, [&](OdDgElement& group) {
    group.components()->forEach(kOdDgForWrite, [&](OdDgElement& e) { view = OdDgView::cast(&e); });
  });
  view->setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  OdGeExtents3d box;
  ASSERT_EQ(reference->getGeomExtentsInPlane(view->elementId(), box), eOk);
  // Seen in the turned view, the line of length 2 runs down from its origin at 5, 6 to 5, 4. The
  // origin itself stays in place.
  EXPECT_TRUE(box.min.isEqualTo({5, 4, 0}));
  EXPECT_TRUE(box.max.isEqualTo({5, 6, 0}));
}

// Thirty cells, each of which shows the next one twice.
TEST_F(Cells, NestedWithoutEndAreCutShort) {
  for (int i = 0; i < 30; ++i) {
    const OdDgSharedCellDefinitionPtr cell = define(qPrintable(OdString::number(i)));
    for (int twice = 0; twice < 2; ++twice) cell->add(refer(qPrintable(OdString::number(i + 1))));
  }
  define("30")->add(line({0, 0, 0}, {1, 0, 0}));
  const OdDgSharedCellReferencePtr reference = refer("0");
  EXPECT_LT(drawn(*reference, database).size(), 100000u);
  EXPECT_EQ(classMapOf(*reference), 1);
  // One that holds itself can still change its form.
  define("self")->add(refer("self"));
  // Changing the form follows the nested cells as well, so this call has to come back at all.
  EXPECT_EQ(refer("self")->convertTo3d()->getElementType(), 2);
}

TEST_F(Cells, AreClippedByTheirBoundary) {
  const OdDgSharedCellReferencePtr reference = refer("any", {1, 2, 0});
  OdGiClipBoundary boundary;
  // Without a clip linkage there is no boundary to give.
  EXPECT_FALSE(reference->getClipBoundary(boundary));
  OdDgBoundaryClipLinkage clip;
  clip.setOrigin({10, 0, 0});
  for (const OdGePoint2d& p : OdGePoint2dArray{{0, 0}, {4, 0}, {4, 4}}) clip.appendPoint(p);
  reference->addLinkage(&clip);
  ASSERT_TRUE(OdDgCellBoundaryClipPE::cast(reference)->getClipBoundary(*reference, boundary));
  // The corners are counted from the linkage's origin, and the place of the reference is added: 0,
  // 0 becomes 10 + 1 and 0 + 2, and 4, 4 becomes 15, 6.
  EXPECT_EQ(boundary.points, (OdGePoint2dArray{{11, 2}, {15, 2}, {15, 6}}));
}

// --- tags

struct Tags : Cells {
  // A set with one definition for each type of value. They are numbered from 0 in the order of
  // adding, and the tests below pick a type by this number, so the order must stay.
  OdSmartPtr<OdDgTagDefinitionSet> set = OdDgTagDefinitionSet::createObject();
  Tags() {
    set->setName("Doors");
    database->addNonModelElement(set);
    set->addDefinition(OdDgTagValue::kString, "Maker")->defaultValue().set(OdString("Smith"));
    set->addDefinition(OdDgTagValue::kShort, "Width")->defaultValue().set(int16_t(-7));
    set->addDefinition(OdDgTagValue::kLong, "Price")->defaultValue().set(1 << 20);
    set->addDefinition(OdDgTagValue::kDouble, "Weight")->defaultValue().set(2.5);
    set->addDefinition(OdDgTagValue::kBinary, "Photo")
        ->defaultValue()
        .set(OdDgTagValue::Bytes{1, 2, 3});
  }
  OdDgTagElementPtr tag(uint16_t definition) {
    const auto e = OdDgTagElement::createObject();
    e->setDatabase(database);
    e->setTagDefinitionId(set->elementId(), definition);
    // Makes the tag show its value; without the flag it shows the name of its definition.
    e->setForceValueFlag(true);
    e->setHeight(1);
    e->setWidth(1);
    return e;
  }
};

TEST_F(Tags, ValuesOfAllTypesComeBack) {
  // An unknown type and a name that is taken are refused. Names differ by letter case here, so
  // "maker" is new and gets the next number, 5, which makes six definitions in all.
  EXPECT_THROW(set->addDefinition(7, "x"), OdError);
  EXPECT_THROW(set->addDefinition(1, "Maker"), OdError);
  EXPECT_EQ(set->addDefinition(1, "maker")->getId(), 5);
  const OdDgElementPtr again = readElementRecord(OdByteReader(recordOf(*set)), database);
  const auto& copy = static_cast<OdDgTagDefinitionSet&>(*again);
  ASSERT_EQ(copy.getDefinitionsCount(), 6u);
  EXPECT_EQ(recordOf(*again), recordOf(*set));
  EXPECT_EQ(copy.getDefinitionByName("Photo")->defaultValue().get<OdDgTagValue::Bytes>(),
            (OdDgTagValue::Bytes{1, 2, 3}));

  // The last one is binary and has no text to show.
  const char* const texts[] = {"Smith", "-7", "1048576", "2.5", ""};
  for (uint16_t i = 0; i < 5; ++i) {
    const OdDgTagElementPtr e = tag(i);
    // Letters from two scripts show that the text isn't squeezed into a single 8-bit code page.
    if (i == 0) e->setValue(OdString::fromUtf8("Müller \u0416"));
    const OdDgElementPtr read = readElementRecord(OdByteReader(recordOf(*e)), database);
    const auto& other = static_cast<OdDgTagElement&>(*read);
    EXPECT_EQ(other.getDisplayText(), i ? texts[i] : OdString::fromUtf8("Müller \u0416"));
    EXPECT_EQ(other.getTagDefinitionSet(), set);
    EXPECT_TRUE(other.getAssociatedElementId().isNull());
    // The others refuse bytes, as a value must have the type of its definition; number 4 is the
    // binary one.
    if (i != 4) {
      EXPECT_THROW(e->setValue(OdDgTagValue::Bytes()), OdError);
    }
  }
  const OdDgTagElementPtr e = tag(0);
  e->setForceValueFlag(false);
  // Without the flag the name stands in for the value, unless the caller asks for the value
  // explicitly.
  EXPECT_EQ(e->getDisplayText(), "Maker");
  EXPECT_EQ(e->getDisplayText(true), "Smith");

  // What isn't understood is kept.
  std::vector<uint8_t> record = recordOf(*set);
  const size_t type = size_t(set->header().headerEnd()) + 24 + 6 + 2 + 1;
  // A type that the reader doesn't know. The set then shows no definitions, but it has to write
  // the same bytes again, so that saving doesn't destroy them.
  record[type] = 9;
  const OdDgElementPtr raw = readElementRecord(OdByteReader(record), database);
  EXPECT_EQ(static_cast<OdDgTagDefinitionSet&>(*raw).getDefinitionsCount(), 0u);
  EXPECT_EQ(recordOf(*raw), record);
}

TEST_F(Tags, AreDrawnAsText) {
  const OdDgTagElementPtr e = tag(3);
  e->setOrigin({10, 20, 0});
  e->setOffset({1, 1, 0});
  e->setJustification(6);  // centre, top
  // The width of "2.5" at height 1, with two digits and a point: 1.39 / 0.718, about 1.94.
  const double width = (0.556 * 2 + 0.278) / 0.718;
  std::vector<Drawn> all = drawn(*e, database);
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(all[0].text, "2.5");
  // Hung at its top centre, the text starts half its width left of 10, and its base line is one
  // height below 20. The offset has no effect yet.
  EXPECT_TRUE(isNear(all[0].points, {{10 - width / 2, 19, 0}, {11 - width / 2, 19, 0}}));
  e->setUseOffsetFlag(true);
  e->setLineBelowFlag(true);
  e->setLineBelowOffset(0.25);
  all = drawn(*e, database);
  ASSERT_EQ(all.size(), 2u);
  // With the offset the middle moves to 11 and the base line to 20; the line below is 0.25 under
  // that and as wide as the text.
  EXPECT_TRUE(isNear(all[0].points, {{11 - width / 2, 19.75, 0}, {11 + width / 2, 19.75, 0}}));
}

// By the justification codes of texts.
TEST_F(Tags, HangOnTheirPlaceAsTextsDo) {
  const OdDgTagElementPtr e = tag(3);
  e->setJustification(0);
  std::vector<uint8_t> record = recordOf(*e);
  const size_t justification = size_t(e->header().headerEnd()) + 200, hidden = justification + 4;
  const auto read = [&] {
    return OdDgElementPtr(readElementRecord(OdByteReader(record), database));
  };
  const double width = (0.556 * 2 + 0.278) / 0.718;
  // In x, 0 means that the text starts at its place and minus the width that it ends there. In y,
  // -1 puts the place at the top of the letters, -0.5 at half their height, and 0.3 below the base
  // line.
  const struct {
    uint8_t code;
    OdGePoint3d start;
  } cases[] = {{3, {0, -1, 0}},      {4, {0, -0.5, 0}}, {9, {-width, -1, 0}},
               {11, {-width, 0, 0}}, {16, {0, 0.3, 0}}, {24, {-width, 0.3, 0}}};
  for (const auto& c : cases) {
    // The code is put into the record directly and goes through the reader, as it would from a
    // file.
    record[justification] = c.code;
    const auto all = drawn(*read(), database);
    ASSERT_EQ(all.size(), 1u) << int(c.code);
    EXPECT_TRUE(all[0].points[0].isEqualTo(c.start, 1e-9)) << int(c.code);
  }
  record[hidden] = 1;
  EXPECT_TRUE(drawn(*read(), database).empty());
}

TEST_F(Tags, FollowTheirHost) {
  const auto host = line({0, 0, 0}, {5, 0, 0});
  const OdDgTagElementPtr e = tag(1);
  e->setOrigin({1, 1, 0});
  const OdDgElementId hostId = model->addElement(host), id = model->addElement(e);
  // With true the origin jumps to the point of the host, and the offset takes up the difference so
  // that the tag stays where it was shown.
  e->setAssociatedElement(hostId, true);
  EXPECT_EQ(e->getAssociatedElementId(), hostId);
  const auto shownAt = [&] {
    const auto t = id.open<OdDgTagElement>();
    return t->getOrigin() + t->getOffset();
  };
  EXPECT_TRUE(e->getOrigin().isEqualTo({0, 0, 0}));
  EXPECT_TRUE(shownAt().isEqualTo({1, 1, 0}));

  const OdGeMatrix3d move = OdGeMatrix3d::translation({10, 0, 0});
  // When the host moves, the origin follows; when the tag moves alone, just its offset changes.
  // When both move, in either order, the tag must go 10 and not 20.
  const struct {
    std::vector<OdDgElementId> moved;
    OdGePoint3d origin, shown;
  } cases[] = {
      {{hostId}, {10, 0, 0}, {11, 1, 0}},
      {{id}, {0, 0, 0}, {11, 1, 0}},
      {{hostId, id}, {10, 0, 0}, {11, 1, 0}},
      {{id, hostId}, {10, 0, 0}, {11, 1, 0}},
  };
  for (const auto& c : cases) {
    // The inner transaction ends and the outer one is taken back. That has to undo what the tag
    // did on its host's account too, so that the next case starts from 1, 1 again.
    database->startTransaction();
    database->startTransaction();
    for (OdDgElementId moved : c.moved) moved.openElement(kOdDgForWrite)->transformBy(move);
    EXPECT_TRUE(e->getOrigin().isEqualTo(c.origin));
    EXPECT_TRUE(shownAt().isEqualTo(c.shown));
    database->endTransaction();
    database->abortTransaction();
    EXPECT_TRUE(shownAt().isEqualTo({1, 1, 0}));
  }

  // Without a transaction as well: its own move lasts, and it turns with the host.
  for (const OdDgElementId again : {id, hostId}) again.openElement(kOdDgForWrite);
  e->transformBy(move);
  host->transformBy(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  host->downgradeToRead();
  // Its own move brought the tag to 11, 1; the quarter turn of the host about the zero point takes
  // that to -1, 11.
  EXPECT_TRUE(shownAt().isEqualTo({-1, 11, 0}));
  EXPECT_TRUE(e->getAxes().axis(0).isEqualTo(OdGeVector3d::kYAxis));
  e->setAssociatedElement({}, false);
  EXPECT_TRUE(e->getAssociatedElementId().isNull());
}

TEST_F(Tags, TiedBeforeTheyAreAddedFollowAsWell) {
  const auto host = line({0, 0, 0}, {5, 0, 0});
  const OdDgTagElementPtr e = tag(1);
  e->setOrigin({1, 1, 0});
  // The tag isn't in the model yet, so the tie has to be noted in a way that still works once it
  // is added.
  e->setAssociatedElement(model->addElement(host), true);
  EXPECT_TRUE((e->getOrigin() + e->getOffset()).isEqualTo({1, 1, 0}));
  EXPECT_TRUE(e->getOrigin().isEqualTo({0, 0, 0}));
  model->addElement(e);
  host->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
  EXPECT_TRUE(e->getOrigin().isEqualTo({10, 0, 0}));
}

TEST_F(Tags, StayWhenAChangeOfTheirHostIsTakenBackOrItLiesInAnotherModel) {
  const auto other = OdDgModel::createObject();
  other->setName("Other");
  database->getModelTable()->add(other);
  const OdDgTagElementPtr e = tag(1);
  e->setOrigin({1, 1, 0});
  model->addElement(e);
  // Moves and recolours in one go, so the host reports more than one kind of change.
  const auto change = [](OdDgElementId host) {
    const auto line = host.open<OdDgLine3d>(kOdDgForWrite);
    line->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
    line->setColorIndex(3);
  };
  for (const OdDgModelPtr& at : {model, other}) {
    const OdDgElementId host = at->addElement(line({0, 0, 0}, {5, 0, 0}));
    e->reopenForWrite();
    // With false the origin stays at 1, 1 instead of jumping to the host, so a step of the host
    // would show as a difference from there.
    e->setAssociatedElement(host, false);
    database->startTransaction();
    change(host);
    database->abortTransaction();
    EXPECT_TRUE(e->getOrigin().isEqualTo({1, 1, 0}));
    // In the other model even a change that lasts must not move the tag. In its own model it
    // would, so there only the change taken back is tried.
    if (at == other) change(host);
    EXPECT_TRUE(e->getOrigin().isEqualTo({1, 1, 0}));
  }
}

TEST_F(Tags, StayWhenTheirHostsGetTheirIdsBack) {
  const OdGePoint3d places[] = {{1, 1, 0}, {2, 2, 0}};
  std::vector<OdDgElementId> hosts, tags;
  for (const OdGePoint3d& place : places) {
    const OdDgTagElementPtr e = tag(1);
    e->setOrigin(place);
    tags.push_back(model->addElement(e));
    hosts.push_back(model->addElement(line({0, 0, 0}, {5, 0, 0})));
    e->setAssociatedElement(hosts.back(), false);
  }
  database->startTransaction();
  // While the ids are swapped, each tag's host seems to be the other line. Taking that back must
  // not look like a move of the hosts.
  hosts[0].openElement(kOdDgForWrite)->swapIdWith(hosts[1]);
  database->abortTransaction();
  for (size_t i = 0; i < 2; ++i)
    EXPECT_TRUE(tags[i].open<OdDgTagElement>()->getOrigin().isEqualTo(places[i])) << i;
}

// Other programs tie them to the first point of a chain, and we know it by its lowest corner.
TEST_F(Tags, FollowAChainByWhatItMovesWhereverTheyLie) {
  const OdGeVector3d way(3, 4, 0);
  const auto shape = OdDgComplexShape::createObject();
  const OdDgElementId hostId = model->addElement(shape);
  // The first point is 5, 5 but the lowest corner is 5, 1, so the tag doesn't lie on the point by
  // which the chain is known. Following means adding the difference, not jumping to that point.
  const OdGePoint3d corners[] = {{5, 5, 0}, {9, 5, 0}, {5, 1, 0}};
  for (int i = 0; i < 3; ++i) shape->add(line(corners[i], corners[(i + 1) % 3]));
  // Ends the writing of the chain before the tag is tied, so that its building isn't taken for a
  // later move.
  shape->downgradeToRead();
  const OdDgTagElementPtr e = tag(1);
  e->setOrigin(corners[0]);
  model->addElement(e);
  e->setAssociatedElement(hostId, false);
  const auto recolour = [&] {
    hostId.open<OdDgComplexShape>(kOdDgForWrite)->setColorIndex(3);
    return e->getOrigin();
  };
  EXPECT_TRUE(recolour().isEqualTo(corners[0]));
  const auto move = [&] {
    hostId.openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation(way));
    return e->getOrigin();
  };
  EXPECT_TRUE(move().isEqualTo(corners[0] + way));
  // Of the two moves in here the inner one is taken back, and recolouring adds nothing. With the
  // move made before, two steps remain.
  database->startTransaction();
  move();
  database->startTransaction();
  move();
  database->abortTransaction();
  recolour();
  database->endTransaction();
  EXPECT_TRUE(e->getOrigin().isEqualTo(corners[0] + way * 2));
}

TEST_F(Tags, FollowAHostWhoseOwnPointIsSet) {
  const OdDgElementId hostId = model->addElement(line({0, 0, 0}, {5, 0, 0}));
  const OdDgTagElementPtr e = tag(1);
  model->addElement(e);
  e->setAssociatedElement(hostId, true);
  const auto startAt = [&](double x) {
    hostId.open<OdDgLine3d>(kOdDgForWrite)->setStartPoint({x, 0, 0});
  };
  startAt(1);
  EXPECT_TRUE(e->getOrigin().isEqualTo({1, 0, 0}));
  database->startTransaction();
  // The host goes from 1 to 7 and the tag is put to 7 by hand in the same transaction. Following
  // on top of that would take it to 13.
  startAt(7);
  e->elementId().open<OdDgTagElement>(kOdDgForWrite)->setOrigin({7, 0, 0});
  database->endTransaction();
  EXPECT_TRUE(e->getOrigin().isEqualTo({7, 0, 0}));
  startAt(1);
  database->startTransaction();
  startAt(2);
  database->startTransaction();
  startAt(3);
  hostId.openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({9, 0, 0}));
  database->abortTransaction();
  // Taking back the inner transaction drops the 3 and the move by 9, which leaves the 2 of the
  // outer one; taking that back too gives 1.
  EXPECT_TRUE(e->getOrigin().isEqualTo({2, 0, 0}));
  database->abortTransaction();
  EXPECT_TRUE(e->getOrigin().isEqualTo({1, 0, 0}));
}

TEST_F(Tags, StayAtTheirTextWhenItIsRecoloured) {
  const auto text = OdDgText3d::createObject();
  text->setText("Door");
  text->setTextWidth(8);
  text->setJustification(8);  // centre, bottom
  const OdDgElementId textId = model->addElement(text);
  const OdDgTagElementPtr e = tag(1);
  e->setOrigin({4, 0, 0});  // as other programs tie them
  model->addElement(e);
  e->setAssociatedElement(textId, false);
  text->downgradeToRead();
  // Opening the text for writing and closing it again reports a change, though nothing has moved;
  // the tag must not be drawn to another point of the text.
  textId.open<OdDgText3d>(kOdDgForWrite)->setColorIndex(3);
  EXPECT_TRUE(e->getOrigin().isEqualTo({4, 0, 0}));
}

TEST_F(Tags, CopiedWithTheirHostFollowItsCopy) {
  const OdDgTagElementPtr e = tag(1);
  const OdDgElementId hostId = model->addElement(line({0, 0, 0}, {5, 0, 0})),
                      id = model->addElement(e);
  e->setAssociatedElement(hostId, true);
  OdDgIdMapping mapping;
  // The tag is named before its host, so its copy is made while the host has none yet; the tie has
  // to be set to the copy afterwards.
  database->cloneElementsWithinDatabase({id, hostId}, model->elementId(), mapping);
  const auto ids = model->graphicElements();
  ASSERT_EQ(ids.size(), 4u);
  // The copies follow the two originals in the order named above: the tag's copy is at 2, the
  // line's at 3. The original tag must stay at 0.
  ids[3].openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({10, 0, 0}));
  EXPECT_TRUE(ids[2].open<OdDgTagElement>()->getOrigin().isEqualTo({10, 0, 0}));
  EXPECT_TRUE(e->getOrigin().isEqualTo({0, 0, 0}));
}

TEST_F(Tags, MoveOnceWithACellThatHoldsThemAndTheirHost) {
  const OdGeMatrix3d move = OdGeMatrix3d::translation({10, 0, 0});
  // Tries the tag beside its host and in a nested cell that comes before or after the host, since
  // the order in which the parts are moved must not matter.
  for (const bool isFirst : {false, true})
    for (const bool isDeeper : {false, true}) {
      SCOPED_TRACE(testing::Message() << isFirst << isDeeper);
      const OdDgTagElementPtr e = tag(1);
      const auto host = line({0, 0, 0}, {5, 0, 0});
      const auto cell = OdDgCellHeader3d::createObject(), inner = OdDgCellHeader3d::createObject();
      const OdDgElementId cellId = model->addElement(cell);
      if (isFirst) cell->add(inner);
      cell->add(host);
      if (!isFirst) cell->add(inner);
      (isDeeper ? inner : cell)->add(e);
      e->setAssociatedElement(host->elementId(), false);
      OdDgIdMapping mapping;
      database->cloneElementsWithinDatabase({cellId}, model->elementId(), mapping);
      // Two moves by 10 give 20; a tag that also followed its host would get to 40. The copy was
      // made before the moves, so the same holds for it.
      for (const OdDgElementId id : {cellId, mapping.findCopy(cellId)})
        for (int i = 0; i < 2; ++i) id.openElement(kOdDgForWrite)->transformBy(move);
      for (const OdDgElementId id : {e->elementId(), mapping.findCopy(e->elementId())})
        EXPECT_TRUE(id.open<OdDgTagElement>()->getOrigin().isEqualTo({20, 0, 0}));
      // When the cell stays, the tag follows its host all the same.
      host->transformBy(move);
      EXPECT_TRUE(e->getOrigin().isEqualTo({30, 0, 0}));
      // Now the host is the very cell that contains the tag, and one move must still count once.
      e->setAssociatedElement(cellId, false);
      cell->transformBy(move);
      EXPECT_TRUE(e->getOrigin().isEqualTo({40, 0, 0}));
    }
}

TEST_F(Tags, SetsMayHoldXml) {
  // The text is UTF-16 with a closing zero: five units, 10 bytes.
  const Bytes xml = Bytes().u32({1, 30, 22, 0, 10}).u16({'<', 'a', '/', '>', 0});
  Bytes record{recordOf(*OdDgTagDefinitionSet::createObject())};
  // Keeps just the header of an empty set, to which the XML is then attached by hand.
  record.resize(size_t(set->header().headerEnd()));
  record.u32({0, 0x584D4C66, 0, 0, uint32_t(xml.size()), uint32_t(xml.size())});
  record.insert(record.end(), xml.begin(), xml.end());
  // Both length fields count 16-bit units after the first four bytes. Setting a single byte of
  // each is enough while the record stays below 516 bytes.
  record[8] = record[12] = uint8_t((record.size() - 4) / 2);
  const OdSmartPtr<OdDgTagDefinitionSet> read = readElementRecord(OdByteReader(record), database);
  ASSERT_EQ(read->getDefinitionsCount(), 1u);
  EXPECT_EQ(OdDgTagDefinitionXml::cast(read->getDefinition(0))->getXmlString(), "<a/>");
}

TEST_F(Tags, LaidFlatAreAsLargeAsTheyLook) {
  const OdDgTagElementPtr e = tag(1);
  e->set3dElement(true);
  e->transformBy(OdGeMatrix3d::rotation(kPi / 3, OdGeVector3d::kXAxis));
  // Leaning by 60 degrees, a text of height 1 looks half as high from above: the cosine is 0.5.
  EXPECT_NEAR(OdDgTagElementPtr(e->convertTo2d())->getHeight(), 0.5, 1e-9);
}

TEST_F(Tags, SurviveAFileWithTheirHostsAndCells) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setName("Door");
  cell->add(line({0, 0, 0}, {1, 0, 0}));
  const OdDgTagElementPtr e = tag(0);
  const OdDgElementId hostId = model->addElement(cell);
  model->addElement(e);
  e->setAssociatedElement(hostId, false);
  define("Window")->add(line({0, 0, 0}, {1000, 0, 0}));
  // The name differs in letter case from the definition's, which has to be found after reading as
  // well.
  const OdDgSharedCellReferencePtr window = refer("window", {5, 5, 0});
  window->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(0.001)));
  model->addElement(window);

  QTemporaryDir folder;
  database->writeFile(folder.filePath("cells.dgn"));
  // A second database, so that the tie to the host and the link to the definition have to come
  // from the file.
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(folder.filePath("cells.dgn"));
  const auto ids = again->getActiveModelId().open<OdDgModel>()->graphicElements();
  ASSERT_EQ(ids.size(), 3u);
  EXPECT_EQ(ids[0].open<OdDgCellHeader3d>()->getName(), "Door");
  const auto read = ids[1].open<OdDgTagElement>();
  EXPECT_EQ(read->getAssociatedElementId(), ids[0]);
  EXPECT_EQ(read->getDisplayText(), "Smith");
  // The step of the host is measured from the origin as read, so the test doesn't depend on where
  // exactly that is.
  const OdGePoint3d origin = read->getOrigin();
  ids[0].openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({3, 0, 0}));
  EXPECT_TRUE(read->getOrigin().isEqualTo(origin + OdGeVector3d(3, 0, 0)));
  // The line of 1000 at a scale of 0.001 is 1 long and starts at the place of the reference.
  EXPECT_TRUE(isNear(drawn(*ids[2].openElement(), again)[0].points, {{5, 5, 0}, {6, 5, 0}}));
}

}  // namespace
