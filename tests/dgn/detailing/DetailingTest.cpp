// Symbols that lay themselves out, and section clips.
#include <stdexcept>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/detailing/OdDgDetailingSymbolKinds.h"
#include "dgn/source/detailing/OdDgSectionClip.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

// Lays out titles, markers and section clips in a new design and checks the shapes they get, in
// memory, after a trip through a file and in sample designs. The fixture builds text nodes, places
// symbols at (10, 20, 0) and collects their parts by type, so that two layouts can be compared. A
// change can leave a symbol dirty until it is laid out again, by rebuildGeometry or when its
// extents are read, and several tests depend on when that happens.
struct Detailing : NewDesign {
  // Text and node both get multipliers of 2. This is the text height behind the expected sizes
  // below: a bubble with a size factor of 3 has a radius of 3 * 2 = 6.
  static OdSmartPtr<OdDgTextNode> node(const char* letters, bool is3d) {
    const auto text = odNewInForm<OdDgText>(is3d);
    text->setHeightMultiplier(2);
    text->setLengthMultiplier(2);
    text->setText(letters);
    const auto made = odNewInForm<OdDgTextNode>(is3d);
    made->setHeightMultiplier(2);
    made->setLengthMultiplier(2);
    made->add(text);
    return made;
  }
  template <class T>
  OdSmartPtr<T> add() {
    // The symbol joins the model before it has any texts, so a test has to call initialize before
    // it looks for the laid out parts.
    const OdSmartPtr<T> made = T::createObject();
    database->getDefaultModelId().template open<OdDgModel>(kOdDgForWrite)->addElement(made);
    made->setOrigin({10, 20, 0});
    return made;
  }
  // Of each component that is not a text, by type and then in order.
  static std::multimap<int, OdGeExtents3d> shapesOf(const OdDgElement& cell) {
    // A cell can have several parts of one type. Equal keys of a multimap stay in the order of
    // insertion, which lets expectSameShapes walk two cells in step.
    std::multimap<int, OdGeExtents3d> all;
    cell.components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
      OdGeExtents3d extents;
      e.getGeomExtents(extents);
      if (e.getElementType() != OdDgType::kTextNode) all.emplace(e.getElementType(), extents);
    });
    return all;
  }
  template <class T>
  static OdSmartPtr<T> partOf(const OdDgElement& owner, int type) {
    // Takes the first part of the type in component order. Without one it throws, which fails the
    // test at once instead of handing back a null pointer.
    for (OdDgElementId id : owner.components()->ids())
      if (id.openElement()->getElementType() == type) return id.open<T>();
    throw std::runtime_error("no such part");
  }
  // From the origin that add() gives.
  static Points verticesOf(const OdDgElement& owner, int type) {
    Points points;
    // The offset is fixed, so the points are relative to the symbol only while it stands where
    // add() has put it.
    for (const OdGePoint3d& p : partOf<OdDgMultiVertex>(owner, type)->vertices())
      points.push_back(p - OdGeVector3d(10, 20, 0));
    return points;
  }
  static void expectSameShapes(const std::multimap<int, OdGeExtents3d>& a,
                               const std::multimap<int, OdGeExtents3d>& b, double tolerance) {
    // Unequal sizes must end the comparison here, since the loop tests only i and would run j past
    // its end. The assertion leaves just this helper; the calling test goes on.
    ASSERT_EQ(a.size(), b.size());
    for (auto i = a.begin(), j = b.begin(); i != a.end(); ++i, ++j) {
      EXPECT_EQ(i->first, j->first);
      EXPECT_LT(i->second.min.distanceTo(j->second.min), tolerance) << i->first;
      EXPECT_LT(i->second.max.distanceTo(j->second.max), tolerance) << i->first;
    }
  }
};

TEST_F(Detailing, ANewSymbolOfEachKindSurvivesAFile) {
  const auto title = add<OdDgTitleText3d>();
  title->initialize(node("Plan", true), node("1:50", true));
  const auto section = add<OdDgSectionMarker3d>();
  section->initialize(node("Cut", true), node("1:5", true), node("A", true), node("7", true), 3);
  const auto arrow = add<OdDgArrowMarker3d>();
  arrow->initialize(node("A", true), node("7", true), 3, true);
  arrow->addLeaderPoint({60, 20, 0});
  const auto detail = add<OdDgDetailMarker3d>();
  // The last two numbers are the size factor and the detail radius, which is read back as 12
  // below.
  detail->initialize(node("B", true), node("8", true), 3, 12);
  detail->setBubbleCenter({70, 50, 0});

  const OdDgDatabasePtr again = throughFile();
  // Element ids belong to one database, so a symbol is found in the reread design by its handle.
  const auto twin = [&](const OdDgElement& e) {
    return again->getElementId(e.elementId().getHandle());
  };
  for (const OdDgElement* symbol :
       std::initializer_list<OdDgElement*>{title.get(), section.get(), arrow.get(), detail.get()}) {
    SCOPED_TRACE(qPrintable(symbol->isA()->name()));
    const auto read = twin(*symbol).open<OdDgDetailingSymbolCellHeader3d>();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->isA(), symbol->isA());
    EXPECT_TRUE(read->getDetailingSymbol().getLowerTextNode());
    // Two empty collections would compare as equal, so a symbol that lost its parts has to be
    // caught before the comparison.
    EXPECT_FALSE(shapesOf(*read).empty());
    expectSameShapes(shapesOf(*read), shapesOf(*symbol), 1e-6);
  }
  EXPECT_EQ(twin(*section).open<OdDgSectionMarker3d>()->getSizeFactor(), 3);
  EXPECT_TRUE(twin(*arrow).open<OdDgArrowMarker3d>()->isFlipped());
  const auto read = twin(*detail).open<OdDgDetailMarker3d>();
  EXPECT_NEAR(read->getDetailRadius(), 12, 1e-9);
  EXPECT_LT(read->getBubbleCenter().distanceTo({70, 50, 0}), 1e-6);
}

// Its letters are as wide as our fonts have them, within a unit.
TEST_F(Detailing, ARealMarkerKeepsItsFormWhenItIsLaidOutAnew) {
  REQUIRE_SAMPLE(path, "dgn/detail/sheet.dgn");
  const auto real = odNew<OdDgDatabase>();
  real->readFile(path);
  for (const uint64_t handle : {0x30AA, 0x31D1}) {
    const OdDgElementPtr marker = real->getElementId(handle).openElement(kOdDgForWrite);
    auto* symbol = dynamic_cast<OdDgBubbleMarker*>(marker.get());
    ASSERT_TRUE(symbol);
    const auto before = shapesOf(*marker);
    // The marker gets the factor it already has in effect, so the new layout should match the old
    // one but for the width of letters, hence the tolerance of a whole unit.
    symbol->setSizeFactor(2.5);  // 0 stands for it
    expectSameShapes(before, shapesOf(*marker), 1);
  }
}

// One title of the sample has a plain text where its twin has a text node.
TEST_F(Detailing, ARealTitleKeepsAPlainTextWhenItIsChanged) {
  REQUIRE_SAMPLE(path, "dgn/titles.dgn");
  const auto real = odNew<OdDgDatabase>();
  real->readFile(path);
  std::vector<OdGeVector3d> sizes;
  for (const uint64_t handle : {2124, 2128}) {
    const auto title = real->getElementId(handle).open<OdDgTitleText2d>(kOdDgForWrite);
    // Null nodes leave the present texts in place, so this lays the title out anew without giving
    // it other content.
    title->initialize(nullptr, nullptr);
    ASSERT_TRUE(title->getUpperTextNode());
    const auto line = partOf<OdDgLine>(*title, OdDgType::kLine);
    // A title without a lower text still has its line element, shrunk to a point.
    EXPECT_TRUE(line->getStartPoint().isEqualTo(line->getEndPoint()));
    OdGeExtents3d extents;
    title->getGeomExtents(extents);
    sizes.push_back(extents.max - extents.min);
  }
  // The line has no height by now, so a height above 15 can come only from the text, which must
  // therefore still be there. The twins must also agree in size, whichever form their text has.
  EXPECT_GT(sizes[0].y, 15);
  EXPECT_LT((sizes[1] - sizes[0]).length(), 1e-3);
}

// Other programs lay theirs out a little differently.
TEST_F(Detailing, ARealSymbolKeepsItsLayoutWhenItsLookPlaceOrSizeChanges) {
  const OdGeMatrix3d twice = OdGeMatrix3d::scaling(OdGeScale3d(2));
  const OdGeVector3d way(30, 40, 0);
  const struct {
    const char* name;
    std::vector<uint64_t> handles;
  } samples[] = {{"dgn/titles.dgn", {2124, 2128}}, {"dgn/detail/sheet.dgn", {0x30AA, 0x31D1}}};
  for (const auto& sample : samples) {
    REQUIRE_SAMPLE(path, sample.name);
    const auto real = odNew<OdDgDatabase>();
    real->readFile(path);
    for (const uint64_t handle : sample.handles) {
      const auto symbol = real->getElementId(handle).open<OdDgCellHeader>(kOdDgForWrite);
      OdGeExtents3d before, after;
      symbol->getGeomExtents(before);
      // None of these three changes may cause a new layout with our fonts. That could shift parts
      // by up to a unit, as the marker test above allows, while the tolerance here is 1e-6.
      symbol->setColorIndex(4);
      symbol->transformBy(OdGeMatrix3d::translation(way));
      symbol->transformBy(twice);
      symbol->getGeomExtents(after);
      // The move came before the scaling, so a corner at (1, 2) ends at 2 * (31, 42) = (62, 84).
      EXPECT_LT(after.min.distanceTo(twice * (before.min + way)), 1e-6) << handle;
      EXPECT_LT(after.max.distanceTo(twice * (before.max + way)), 1e-6) << handle;
    }
  }
}

TEST_F(Detailing, ATitleOfOneTextHasNoLineUnderIt) {
  const auto title = add<OdDgTitleText3d>();
  title->initialize(node("Plan", true), nullptr);
  // The second call replaces the first text, so the line has to follow the text that is there now.
  title->initialize(node("Section", true), nullptr);
  const OdGeExtents3d line = shapesOf(*title).find(OdDgType::kLine)->second;
  EXPECT_TRUE(line.min.isEqualTo(line.max));
  EXPECT_NEAR(line.min.x, title->getUpperTextNode()->getOrigin().x, 1e-9);
}

TEST_F(Detailing, TextsOfMirroredSymbolsCanStillBeRead) {
  for (const bool is3d : {false, true})
    for (const OdGeScale3d& mirror : {OdGeScale3d(-2, 2, 2), OdGeScale3d(2, -2, 2)}) {
      const OdDgElementPtr cell =
          is3d ? OdDgElementPtr(add<OdDgTitleText3d>()) : OdDgElementPtr(add<OdDgTitleText2d>());
      auto& title = dynamic_cast<OdDgTitleText&>(*cell);
      title.initialize(node("Plan", is3d), node("1:50", is3d));
      cell->transformBy(OdGeMatrix3d::scaling(mirror));
      const OdGeMatrix3d axes = title.getUpperTextNode()->getAxes();
      // Gives 1 when x is mirrored and -1 when y is. In the first case the letters stay upright,
      // in the second they are turned by half a circle; in neither are they reversed. The axes
      // keep unit length, so the factor of 2 must not show up in them.
      const double up = mirror.sy / 2;  // to where the symbol has its upper text
      EXPECT_TRUE(axes.axis(0).isEqualTo({up, 0, 0})) << is3d << up;
      EXPECT_TRUE(axes.axis(1).isEqualTo({0, up, 0})) << is3d << up;
    }
}

TEST_F(Detailing, WhatWasLaidOutInATransactionIsTakenBackWithIt) {
  const auto title = add<OdDgTitleText3d>();
  title->initialize(node("Plan", true), node("1:50", true));
  // Other programs lay their symbols out with other fonts.
  partOf<OdDgLine>(*title, OdDgType::kLine)
      ->elementId()
      .open<OdDgLine>(kOdDgForWrite)
      ->setEndPoint({77, 20, 0});
  // The moved end of the line goes through the file, so the reread title has a layout that our own
  // fonts would not give.
  const OdDgDatabasePtr again = throughFile();
  const OdDgElementId id = again->getElementId(title->elementId().getHandle());
  const auto read = id.open<OdDgTitleText3d>(kOdDgForWrite);
  const auto before = shapesOf(*read);
  OdGeExtents3d shown;
  again->startTransaction();
  read->transformBy(OdGeMatrix3d::scaling({2, 1, 1}));
  // Reading the extents makes the layout that the transformation left due, so both fall inside the
  // transaction.
  read->getGeomExtents(shown);
  again->abortTransaction();
  // A layout wrongly left due after the abort would run here and replace the line that ends at 77,
  // which the comparison would then show.
  read->getGeomExtents(shown);
  expectSameShapes(shapesOf(*read), before, 1e-9);

  // What was due before it still is.
  id.open<OdDgTitleText3d>(kOdDgForWrite)->transformBy(OdGeMatrix3d::scaling({2, 1, 1}));
  // This time the transformation stays outside and only the layout is made inside. The abort takes
  // the layout back but not its cause, so the title has to be dirty again.
  again->startTransaction();
  read->getGeomExtents(shown);
  again->abortTransaction();
  EXPECT_TRUE(read->isDirty());
}

TEST_F(Detailing, AFlatMarkerLooksLikeOneInSpace) {
  const auto flat = OdDgArrowMarker2d::createObject();
  const auto spatial = OdDgArrowMarker3d::createObject();
  // Neither marker is added to a model, and both get the same origin, texts and leader, so any
  // difference comes from the flat or spatial form itself.
  const auto shape = [](auto& marker, bool is3d) {
    marker.setOrigin({10, 20, 0});
    marker.initialize(node("A", is3d), node("7", is3d), 3, true);
    marker.addLeaderPoint({60, -5, 0});
    marker.rebuildGeometry();
    return shapesOf(marker);
  };
  const auto shapes = shape(*flat, false);
  // Texts are not counted; with the two text nodes an arrow marker explodes into seven parts, as a
  // later test expects.
  EXPECT_EQ(shapes.size(), 5u);
  expectSameShapes(shapes, shape(*spatial, true), 1e-6);
}

TEST_F(Detailing, AMarkerThatIsMovedStillPointsAtTheSamePlace) {
  const auto arrow = add<OdDgArrowMarker3d>();
  arrow->initialize(node("A", true), node("7", true), 3, false);
  arrow->addLeaderPoint({60, 20, 0});
  // The leader point is held in the coordinates of the design, not relative to the marker, so
  // moving the origin must leave it at (60, 20, 0).
  arrow->setOrigin({0, 0, 0});
  arrow->rebuildGeometry();
  EXPECT_TRUE(arrow->getLeaderPoint(arrow->getLeaderPointCount() - 1).isEqualTo({60, 20, 0}));
  // The bubble has three text heights around the origin.
  const OdGeExtents3d bubble = shapesOf(*arrow).find(OdDgType::kArc)->second;
  EXPECT_LT(bubble.min.distanceTo({-6, -6, 0}), 1e-6);
  EXPECT_LT(bubble.max.distanceTo({6, 6, 0}), 1e-6);
}

TEST_F(Detailing, ArrowheadsStandOnTheLeaderAndCanBeFlipped) {
  const auto arrow = add<OdDgArrowMarker3d>();
  arrow->initialize(node("A", true), node("7", true), 5, false);  // a radius of 10
  // The outline is a line string nested in the complex shape, so it takes two steps to reach.
  // Looking it up on each call shows the layout after the latest change.
  const auto outline = [&] {
    return verticesOf(*partOf<OdDgElement>(*arrow, OdDgType::kComplexShape), OdDgType::kLineString);
  };
  EXPECT_TRUE(
      isNear(outline(), {{-10, 0, 0}, {-14.3, 0, 0}, {0, 14.3, 0}, {14.3, 0, 0}, {10, 0, 0}}));
  // The outline is closed by repeating its first point at the end.
  EXPECT_TRUE(isNear(verticesOf(*arrow, OdDgType::kShape),
                     {{20, 0, 0}, {22, 0, 0}, {21, 4, 0}, {20, 0, 0}}));
  EXPECT_FALSE(partOf<OdDgShape>(*arrow, OdDgType::kShape)->hasFill());
  arrow->setFlipped(true);
  // Vertex 2 is the tip, which changes to the other side of the bubble.
  EXPECT_TRUE(outline().at(2).isEqualTo({0, -14.3, 0}));
}

TEST_F(Detailing, ALeaderEndsOnBothCircles) {
  const auto detail = add<OdDgDetailMarker3d>();
  detail->initialize(node("B", true), node("8", true), 1, 3);
  detail->setBubbleCenter({40, 20, 0});
  detail->setDetailRadius(10);
  // The size factor of 5 with letters 2 high gives a bubble radius of 10. Its centre is 30 from
  // the origin, so the straight leader runs from the detail circle at 10 to the bubble at 30 - 10
  // = 20.
  detail->setSizeFactor(5);
  const auto leader = [&] { return verticesOf(*detail, OdDgType::kLineString); };
  const Points straight{{10, 0, 0}, {20, 0, 0}};
  EXPECT_TRUE(isNear(leader(), straight));
  detail->addLeaderPoint({});
  // Relative to the origin the point is (20, 20), and its height of 9 is dropped to keep the
  // leader flat.
  detail->setLeaderPoint(0, {30, 40, 9});
  // Each end lies on the line from a centre to the nearest bend. From the bubble at (30, 0)
  // towards (20, 20) the direction is (-10, 20) / 22.3607; ten units along it give (25.5279,
  // 8.9443).
  EXPECT_TRUE(isNear(leader(), {{7.0711, 7.0711, 0}, {20, 20, 0}, {25.5279, 8.9443, 0}}, 1e-4));
  detail->removeLeaderPoint(0);
  EXPECT_TRUE(isNear(leader(), straight));

  // It grows about its origin.
  const OdGeMatrix3d twice = OdGeMatrix3d::scaling(OdGeScale3d(2), {10, 20, 0});
  ASSERT_EQ(detail->transformWithAttachments(twice), eOk);
  detail->rebuildGeometry();
  EXPECT_NEAR(detail->getDetailRadius(), 20, 1e-9);
  // Both radii are now 20 and the centres 60 apart, which leaves the leader from 20 to 40.
  EXPECT_TRUE(isNear(leader(), {{20, 0, 0}, {40, 0, 0}}, 1e-6));
  // Half the scale shrinks distances and radii alike about the origin, which undoes the doubling.
  // A scale of zero could not be undone and is refused.
  detail->setAnnotationScale(0.5);
  EXPECT_TRUE(isNear(leader(), straight, 1e-6));
  EXPECT_THROW(detail->setAnnotationScale(0), OdError);
}

TEST_F(Detailing, PartsTakeTheLookOfTheirSymbolAndTextsKeepTheirColour) {
  const auto arrow = add<OdDgArrowMarker3d>();
  arrow->initialize(node("A", true), node("7", true), 3, false);
  arrow->setColorIndex(4);
  arrow->setLineWeight(2);
  arrow->setElementClass(2);
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(arrow->explode(parts), eOk);
  // Five shapes and two text nodes.
  ASSERT_EQ(parts.size(), 5u + 2);
  for (const OdDgGraphicsElementPtr part : parts) {
    SCOPED_TRACE(part->getElementType());
    const bool isText = part->getElementType() == OdDgType::kTextNode;
    // Shapes must take both colour and weight from the symbol, while a text node must not match in
    // both.
    EXPECT_EQ(part->getColorIndex() == 4 && part->getLineWeight() == 2, !isText);
    // The fill colour follows the symbol just on the parts that are closed; the element class
    // below goes to texts as well.
    EXPECT_EQ(part->getClosedFillColorIndex() == 4, part->isClosedType());
    EXPECT_EQ(part->getElementClass(), 2);
  }
}

TEST_F(Detailing, TheBubbleFollowsANewTextAndATextStyle) {
  const auto section = add<OdDgSectionMarker3d>();
  section->initialize(node("Cut", true), node("1:5", true), node("A", true), node("7", true), 3);
  // Null leaves a text as it is, so only the "A" in the bubble is replaced.
  section->initialize(nullptr, nullptr, node("B", true), nullptr, 3);
  // Two shapes and four text nodes: the replaced node must be gone, not kept beside the new one.
  EXPECT_EQ(section->components()->ids().size(), 2u + 4);
  const auto textOf = [](const OdDgElementPtr& node) {
    return partOf<OdDgText>(*node, OdDgType::kText)->getText();
  };
  EXPECT_EQ(textOf(section->getBubbleUpperTextNode()), "B");
  EXPECT_EQ(textOf(section->getBubbleLowerTextNode()), "7");

  const auto style = OdDgTextStyleTableRecord::createObject();
  style->setName("Large");
  // The style takes its height in UORs, so 5 working units are converted first.
  const double uors = database->getDefaultModelId().open<OdDgModel>()->convertWorkingUnitsToUORs(5);
  style->setHeight(uors);
  style->setWidth(uors);
  // The style has to be in the table before its element id is handed to the section.
  database->getTextStyleTable(kOdDgForWrite)->add(style);
  section->applyTextStyle(style->elementId());
  const OdGeExtents3d bubble = shapesOf(*section).find(OdDgType::kArc)->second;
  // The diameter is twice the size factor of 3 times the new text height of 5, so 30.
  EXPECT_NEAR(bubble.max.y - bubble.min.y, 2 * 3 * 5, 1e-6);
}

TEST_F(Detailing, LinksAndTheAnnotationScaleSurviveAFile) {
  const auto title = add<OdDgTitleText3d>();
  title->initialize(node("Plan", true), node("1:50", true));
  for (const char* name : {"Old", "Sheet"}) {
    const auto link = std::make_shared<OdDgFileLinkNode>();
    link->setName(name);
    title->addLinkNode(link);
  }
  // Removing the first link moves "Sheet" to index 0, where it is looked for after the file is
  // read.
  title->removeLinkNode(0);
  title->setUseAnnotationScale(true);
  title->setAnnotationScale(50);
  const OdDgDatabasePtr again = throughFile();
  const auto read = again->getElementId(title->elementId().getHandle()).open<OdDgTitleText3d>();
  ASSERT_EQ(read->getLinkNodeCount(), 1u);
  EXPECT_EQ(read->getLinkNode(0)->getName(), "Sheet");
  EXPECT_TRUE(read->getUseAnnotationScale());
  EXPECT_EQ(read->getAnnotationScale(), 50);
  // The multiplier of 2 that node() gives is enlarged by the annotation scale: 2 * 50 = 100.
  EXPECT_NEAR(read->getUpperTextNode()->getHeightMultiplier(), 100, 1e-6);
}

TEST_F(Detailing, TheCornersOfASectionClipFollowATransformation) {
  const auto clip = add<OdDgSectionClip>();
  clip->setWidth(8);
  clip->setBackDepth(3);
  clip->setFrontDepth(1);
  clip->setTopDepth(5);
  // The right factor acts first, so the scaling runs along the sides of the unturned clip and it
  // stays a box. Turning first and then scaling unevenly would skew it. The axis (0, 0.6, 0.8) has
  // unit length.
  const OdGeMatrix3d m =
      OdGeMatrix3d::rotation(1, {0, 0.6, 0.8}) * OdGeMatrix3d::scaling({2, 3, 4});
  const OdGePoint3dArray before = clip->getVolumeCorners();
  ASSERT_EQ(clip->transformBy(m), eOk);
  for (int i = 0; i < 8; ++i)
    EXPECT_TRUE(clip->getVolumeCorners()[i].isEqualTo(m * before[i], 1e-9));
}

TEST_F(Detailing, AChangedTextMakesItsSymbolLayOutAgain) {
  const auto title = add<OdDgTitleText3d>();
  title->initialize(node("Plan", true), node("1:50", true));
  // Brings the layout up to date, so that a dirty title further down can only come from the
  // changed text.
  title->rebuildGeometry();
  const double end = shapesOf(*title).find(OdDgType::kLine)->second.max.x;
  const auto enlarge = [&] {
    title->getUpperTextNode(kOdDgForWrite)->transformBy(OdGeMatrix3d::scaling({3, 3, 3}));
  };
  // The same change is made twice. Inside the aborted transaction the title's need for a new
  // layout must go away with the change; outside it must remain.
  database->startTransaction();
  enlarge();
  database->abortTransaction();
  EXPECT_FALSE(title->isDirty());
  enlarge();
  EXPECT_TRUE(title->isDirty());
  title->rebuildGeometry();
  // The wider upper text has to push the end of the line further out.
  EXPECT_GT(shapesOf(*title).find(OdDgType::kLine)->second.max.x, end);

  const OdDgElementPtr copy = title->clone();  // whose texts are new, not changed
  database->getDefaultModelId().open<OdDgModel>(kOdDgForWrite)->addElement(copy);
  EXPECT_FALSE(static_cast<OdDgTitleText3d&>(*copy).isDirty());
}

// The program that has made them shows them from the line to the face that is farther away.
TEST_F(Detailing, ARealSectionClipHoldsWhatItsViewShows) {
  REQUIRE_SAMPLE(path, "dgn/section-plan.dgn");
  const auto real = odNew<OdDgDatabase>();
  real->readFile(path);
  int count = 0;
  real->getNamedViewTable()->forEach(kOdDgForRead, [&](OdDgView& view) {
    const auto clip = view.getClipElementId().open<OdDgSectionClip>();
    // Leaves just this call, so views without a section clip are passed over. The count at the end
    // keeps the test from succeeding without a clip to compare.
    if (!clip) return;
    ++count;
    OdGeExtents3d volume, shown;
    // Turned into the axes of the view, the corners can be compared with its origin and delta as
    // plain extents.
    for (const OdGePoint3d& corner : clip->getVolumeCorners())
      volume.addPoint(view.getRotation() * corner);
    const OdGePoint3d low = view.getRotation() * view.getOrigin();
    shown.addPoint(low);
    shown.addPoint(low + view.getDelta());
    EXPECT_GT(shown.max.z - shown.min.z, 1);
    // The view's box is joined with the volume, so the checks below ask whether the volume holds
    // it, not whether both are equal. A view from 0 to 5 in a volume from 0 to 8 passes; one that
    // reaches 9 does not.
    shown.addExt(volume);
    EXPECT_LT(shown.min.distanceTo(volume.min), 2e-3) << qPrintable(view.getName());
    EXPECT_LT(shown.max.distanceTo(volume.max), 2e-3) << qPrintable(view.getName());
  });
  EXPECT_EQ(count, 3);
}

TEST_F(Detailing, ASectionClipSurvivesAFile) {
  const auto clip = add<OdDgSectionClip>();
  clip->setName("Cut");
  clip->setWidth(8);
  clip->setBackDepth(3);
  clip->setFrontDepth(1);
  clip->setTopDepth(5);
  // One crop flag is set and another left alone, to show that they are stored apart.
  clip->setCropBack(true);
  const OdDgDatabasePtr again = throughFile();
  const auto read = again->getElementId(clip->elementId().getHandle()).open<OdDgSectionClip>();
  ASSERT_TRUE(read);
  EXPECT_EQ(read->getName(), "Cut");
  EXPECT_TRUE(read->getCropBack());
  EXPECT_FALSE(read->getCropLeft());
  for (int i = 0; i < 8; ++i)
    EXPECT_LT(read->getVolumeCorners()[i].distanceTo(clip->getVolumeCorners()[i]), 1e-6);
  OdGeExtents3d extents;
  read->getGeomExtents(extents);
  // The clip was not turned, so its width lies along x.
  EXPECT_NEAR(extents.max.x - extents.min.x, 8, 1e-6);
}

}  // namespace
