// What an element draws, against the elements that it explodes into.
#include <functional>

#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/explode/OdGiDrawDgnTextForExplodeGeometry.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "tests/support/newDesign.h"

namespace {

using Drawing = std::function<void(OdGiGeometry&, OdGiSubEntityTraits&)>;
using Parts = std::vector<OdDgElementPtr>;

struct Explode : NewDesign {
  uint32_t style = 0;  // of the element
  // Runs a drawing through the exploder and returns the elements it makes. The line made here is
  // not drawn itself; it lends its database, its line style and its form, flat or in space. The
  // result has to match the parts: none means eCannotExplodeEntity.
  Parts explode(const Drawing& drawing, bool is3d = true) {
    struct Vectorizer : OdGiDrawDgnElementForExplodeGeometry {
      using OdGiDrawDgnElementForExplodeGeometry::OdGiDrawDgnElementForExplodeGeometry;
      void drawSource(OdGiWorldDraw& d) override { drawing(d.geometry(), d.subEntityTraits()); }
      Drawing drawing;
    };
    const auto source = odNewInForm<OdDgLine>(is3d);
    source->setDatabase(database);
    source->setLineStyleEntryId(style);
    Vectorizer vectorizer(*source);
    // The inherited constructors know nothing of the drawing, so it must be set before explode
    // calls drawSource; an empty std::function would throw.
    vectorizer.drawing = drawing;
    Parts parts;
    const OdResult result = vectorizer.explode(parts);
    EXPECT_EQ(result, parts.empty() ? eCannotExplodeEntity : eOk);
    return parts;
  }
};

// Points 0 to 3 are a square with side 9, and 4 to 6 a triangle inside it. Point 7 is point 3
// lifted by 0.01, enough to warp a face.
const OdGePoint3d kPoints[] = {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0},
                               {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {0, 9, .01}};

// The list holds faces as a count followed by that many indices; a negative count makes a hole in
// the face before it. Eight points are declared, so index 8 is the first out of range.
Drawing shell(const std::vector<int>& list) {
  return [list](OdGiGeometry& g, auto&) { g.shell(8, kPoints, int(list.size()), list.data()); };
}

Drawing text(const char* letters) {
  return [letters](OdGiGeometry& g, auto&) {
    OdGiTextStyle style;
    style.textSize = 2;
    g.pushModelTransform(OdGeMatrix3d::scaling({10, 10, 10}));
    g.text({1, 0, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kXAxis, letters, true, &style);
    g.popModelTransform();
  };
}

TEST_F(Explode, EachPrimitiveHasItsElement) {
  // Pairs a drawing with the types it must give. An empty list stands for drawings that give
  // nothing, such as a single point, an index out of range, a count of 900 with three indices
  // behind it, or blanks.
  const std::pair<Drawing, std::vector<int>> cases[] = {
      {[](OdGiGeometry& g, auto&) { g.polyline(1, kPoints); }, {}},
      {[](OdGiGeometry& g, auto&) { g.polyline(2, kPoints); }, {OdDgType::kLine}},
      {[](OdGiGeometry& g, auto&) { g.polyline(3, kPoints); }, {OdDgType::kLineString}},
      {[](OdGiGeometry& g, auto&) { g.polygon(4, kPoints); }, {OdDgType::kShape}},
      {shell({3, 0, 1, 0}), {OdDgType::kShape}},  // there and back
      {[](OdGiGeometry& g, auto&) { g.circularArc(kPoints[0], kPoints[1], kPoints[2]); },
       {OdDgType::kArc}},
      {[](OdGiGeometry& g, auto&) { g.mesh(2, 4, kPoints); }, {OdDgType::kMesh}},
      {shell({4, 0, 1, 2, 3}), {OdDgType::kShape}},
      {shell({4, 0, 1, 2, 7}), {OdDgType::kMesh}},  // warped
      {shell({3, 0, 1, 2, 3, 0, 2, 3}), {OdDgType::kMesh}},
      {shell({3, 0, 1, 8}), {}},
      {shell({900, 0, 1, 2}), {}},
      {text("  "), {}},
      {[](OdGiGeometry& g, auto&) {
         // The line is complete before the error, but it must not reach the caller.
         g.polyline(2, kPoints);
         throw OdError(eInvalidInput);
       },
       {}}};
  for (const auto& c : cases) {
    std::vector<int> types;
    for (const OdDgElementPtr& part : explode(c.first)) types.push_back(part->getElementType());
    EXPECT_EQ(types, c.second) << &c - cases;
  }
}

TEST_F(Explode, AFaceWithAHoleShowsOnlyItsOwnEdges) {
  const Parts parts = explode(shell({4, 0, 1, 2, 3, -3, 4, 5, 6}));
  ASSERT_EQ(parts.size(), 1u);
  int seen = 0;
  for (const auto& loop : OdDgMeshFaceLoops::cast(parts[0].get())->getFaces().loops)
    for (const auto& corner : loop) seen += corner.edgeVisible;
  // Four edges of the square and three of the triangle. Edges that only join the hole to the outer
  // loop must not be marked visible.
  EXPECT_EQ(seen, 7);
}

TEST_F(Explode, TextsAreTransformedAndTrimmed) {
  for (const bool is3d : {false, true}) {
    const auto made = OdDgText::cast(explode(text("5%% "), is3d).at(0).get());
    // The blank at the end goes in both forms. A flat text has each percent sign doubled, while in
    // space they stay as they are.
    EXPECT_EQ(made->getText(), is3d ? "5%%" : "5%%%%");
    // Size 2 and x = 1 are drawn under a scale of 10, hence 20 and 10.
    EXPECT_NEAR(made->getHeightMultiplier(), 20, 1e-9);
    EXPECT_NEAR(made->getOrigin().x, 10, 1e-9);
  }
}

TEST_F(Explode, LinesInSpaceKeepTheirThickness) {
  const Parts parts = explode([](OdGiGeometry& g, OdGiSubEntityTraits& traits) {
    traits.set(&OdGiTraits::thickness, 5.0);
    g.polyline(2, kPoints);
  });
  EXPECT_EQ(OdDgGraphicsElement::cast(parts.at(0).get())->getThickness(), 5);
}

TEST_F(Explode, AShapeHasTheLookThatItWasDrawnWith) {
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("Roof");
  database->getLevelTable(kOdDgForWrite)->add(level);
  const auto material = OdDgMaterialTableRecord::createObject();
  material->setName("Slate");
  database->getMaterialTable(kOdDgForWrite)->add(material);
  const Parts parts = explode([&](OdGiGeometry& g, OdGiSubEntityTraits& traits) {
    traits.set(&OdGiTraits::layer, level->elementId());
    traits.set(&OdGiTraits::material, material->elementId());
    traits.set(&OdGiTraits::color, OdCmColor::rgb(255, 0, 0));
    traits.set(&OdGiTraits::secondaryColor, OdCmColor::rgb(0, 0, 255));
    // With this flag the fill takes the secondary colour, so blue ends up in the fill index and
    // red in the colour index.
    traits.set(&OdGiTraits::drawFlags, OdGiTraits::kFillInSecondaryColor);
    g.polygon(4, kPoints);
  });
  const OdDgGraphicsElementPtr shape = parts.at(0);
  shape->setDatabase(database);
  EXPECT_EQ(shape->getLevelEntryId(), level->getEntryId());
  EXPECT_EQ(shape->getMaterial(), material->elementId());
  EXPECT_EQ(shape->getColorIndex(), 3u);  // of the usual palette
  EXPECT_EQ(shape->getClosedFillColorIndex(), 1u);
}

TEST_F(Explode, AMeshKeepsTheColoursOfItsVertices) {
  const Parts parts = explode([](OdGiGeometry& g, auto&) {
    const int faces[] = {3, 0, 1, 2, 3, 0, 2, 3};
    OdGiVertexData data;
    data.trueColors = {0xFF0000, 0x00FF00, 0x0000FF, 0};
    g.shell(4, kPoints, 8, faces, nullptr, nullptr, &data);
  });
  const auto loops = OdDgMeshFaceLoops::cast(parts.at(0).get())->getFaces().loops;
  EXPECT_EQ(loops.at(0).at(0).doubleColor, OdGeVector3d(1, 0, 0));
  // The second face is 0, 2, 3, so its corner 1 is vertex 2 with 0x0000FF. Colours go by vertex,
  // not by position in the face, and each byte is scaled to the range 0 to 1.
  EXPECT_EQ(loops.at(1).at(1).doubleColor, OdGeVector3d(0, 0, 1));
}

// Shows itself only to a view, and can't be moved as a whole.
class Awkward : public OdDgGraphicsElement {
  ODDG_ELEMENT(Awkward, OdDgGraphicsElement, OdDgType::kLine, 77)
  bool worldDrawOwn(OdGiWorldDraw&) const override { return false; }
  // Gets its turn because worldDrawOwn returns false, which says that the drawing depends on the
  // view.
  void viewportDrawOwn(OdGiViewportDraw& draw) const override {
    draw.geometry().polyline(2, kPoints);
  }
  // The refusal is the point of the class: a pushed transform can't be applied to the element
  // itself, so the element has to be exploded and its pieces transformed.
  OdResult transformByOwn(const OdGeMatrix3d&) override { return eNotApplicable; }
  OdResult explodeOwn(Parts& into) const override { return explodeGeometry(into); }
};
ODRX_DEFINE(Awkward)

TEST_F(Explode, AnElementThatCannotBeTransformedArrivesInPieces) {
  registerDgElement<Awkward>("Awkward");
  const Parts parts = explode([](OdGiGeometry& g, auto&) {
    const OdGiPushedTransform twice(g, OdGeMatrix3d::scaling(OdGeScale3d(2)));
    g.draw(odNew<Awkward>().get());
  });
  // Comes before the assertion, since a failing ASSERT leaves the function and the class would
  // stay registered for later tests.
  OdRxClass::unregisterClass(Awkward::rxClass());
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_NEAR(OdDgLine::cast(parts[0].get())->getEndPoint().x, 18, 1e-9);
}

TEST_F(Explode, ADefinitionGivesItsElements) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Mark");
  database->addNonModelElement(definition);
  definition->add(odNewInForm<OdDgLine>(true));
  // The definition itself is drawn, without a reference to it, and its one line comes out in its
  // place.
  const Parts parts = explode([&](OdGiGeometry& g, auto&) { g.draw(definition.get()); });
  ASSERT_EQ(parts.size(), 1u);
  EXPECT_EQ(parts[0]->getElementType(), OdDgType::kLine);
}

TEST_F(Explode, ASolidWithoutAReadableBodyIsNotReplacedByItsEdges) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setDatabase(database);
  const auto edge = odNewInForm<OdDgLine>(true);
  edge->setEndPoint({1, 0, 0});
  cell->add(edge);
  Parts parts;
  const auto exploder = OdDgExplodeGeometryPE::cast(cell.get());
  EXPECT_EQ(exploder->explode(*cell, parts), eOk);
  // These four bytes are no readable body. With nothing but an edge in the cell, exploding now
  // fails and leaves parts with the one line from the call before.
  OdDgBRepEntityPE::cast(cell.get())->setBRepData(*cell, {1, 2, 3, 4});
  EXPECT_EQ(exploder->explode(*cell, parts), eCannotExplodeEntity);
  EXPECT_EQ(parts.size(), 1u);

  const auto face = odNewInForm<OdDgShape>(true);
  face->setVertices({kPoints[0], kPoints[1], kPoints[2], kPoints[0]});
  cell->add(face);
  // A face among the components is enough for the cell to explode again in spite of the body.
  EXPECT_EQ(exploder->explode(*cell, parts), eOk);
}

TEST_F(Explode, ALetterWithAHoleIsAFilledCell) {
  const auto letter = odNewInForm<OdDgText>(true);
  letter->setDatabase(database);
  letter->setColorIndex(5);
  struct Vectorizer : OdGiDrawDgnTextForExplodeGeometry {
    using OdGiDrawDgnTextForExplodeGeometry::OdGiDrawDgnTextForExplodeGeometry;
    void drawSource(OdGiWorldDraw& d) override {
      ::shell({4, 0, 1, 2, 3, -3, 4, 5, 6})(d.geometry(), d.subEntityTraits());
    }
  };
  Parts parts;
  ASSERT_EQ(Vectorizer(*letter).explode(parts), eOk);
  const OdDgGraphicsElementPtr cell = parts.at(0);
  // The drawing sets no colour, so the fill comes from the text's own 5.
  EXPECT_EQ(cell->getClosedFillColorIndex(), 5u);
  ASSERT_EQ(cell->components()->ids().size(), 2u);
  const auto hole = cell->components()->ids()[1].open<OdDgShape>();
  EXPECT_TRUE(hole->getIsHole());
  EXPECT_FALSE(hole->hasFill());
}

TEST_F(Explode, OnlyCustomLineStylesGetTheScaleThatTheyWereDrawnWith) {
  for (const uint32_t entryId : {3, 8}) {
    style = entryId;
    const Parts parts = explode([](OdGiGeometry& g, OdGiSubEntityTraits& traits) {
      // Doubles the scale that the element starts with. The linkage then holds 2 for style 8,
      // while style 3 gets no linkage, which the check counts as 0.
      traits.set(&OdGiTraits::linetypeScale, 2 * traits.get().linetypeScale);
      g.polyline(2, kPoints);
    });
    const auto linkage = parts.at(0)->findLinkage<OdDgLineStyleModificationLinkage>();
    EXPECT_EQ(linkage ? linkage->getScale() : 0, entryId == 8 ? 2 : 0);
  }
}

TEST_F(Explode, ElementsWithinAClipAreCutByIt) {
  const auto line = odNewInForm<OdDgLine>(true);
  line->setEndPoint({10, 0, 0});
  const Parts parts = explode([&](OdGiGeometry& g, auto&) {
    OdGiClipBoundary box;
    // The two points are opposite corners of a rectangle, with x from -1 to 4. The line from 0 to
    // 10 is cut at 4 inside the clip; the second draw follows the pop and stays whole.
    box.points = {{-1, -1}, {4, 1}};
    g.pushClipBoundary(box);
    g.draw(line.get());
    g.popClipBoundary();
    g.draw(line.get());
  });
  ASSERT_EQ(parts.size(), 2u);
  EXPECT_NEAR(OdDgLine::cast(parts[0].get())->getEndPoint().x, 4, 1e-9);
  EXPECT_NEAR(OdDgLine::cast(parts[1].get())->getEndPoint().x, 10, 1e-9);
}

}  // namespace
