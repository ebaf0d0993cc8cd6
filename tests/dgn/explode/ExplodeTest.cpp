// What an element draws, against the elements that it explodes into.
#include <functional>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "tests/support/newDesign.h"

namespace {

using Drawing = std::function<void(OdGiGeometry&, OdGiSubEntityTraits&)>;
using Parts = std::vector<OdDgElementPtr>;

struct Explode : NewDesign {
  uint32_t style = 0;  // of the element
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
    vectorizer.drawing = drawing;
    Parts parts;
    const OdResult result = vectorizer.explode(parts);
    EXPECT_EQ(result, parts.empty() ? eCannotExplodeEntity : eOk);
    return parts;
  }
};

const OdGePoint3d kPoints[] = {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0},
                               {1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {0, 9, .01}};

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
  const std::pair<Drawing, std::vector<int>> cases[] = {
      {[](OdGiGeometry& g, auto&) { g.polyline(1, kPoints); }, {}},
      {[](OdGiGeometry& g, auto&) { g.polyline(2, kPoints); }, {OdDgType::kLine}},
      {[](OdGiGeometry& g, auto&) { g.polyline(3, kPoints); }, {OdDgType::kLineString}},
      {[](OdGiGeometry& g, auto&) { g.polygon(4, kPoints); }, {OdDgType::kShape}},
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
  EXPECT_EQ(seen, 7);
}

TEST_F(Explode, TextsAreTransformedAndTrimmed) {
  for (const bool is3d : {false, true}) {
    const auto made = OdDgText::cast(explode(text("5%% "), is3d).at(0).get());
    EXPECT_EQ(made->getText(), is3d ? "5%%" : "5%%%%");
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

TEST_F(Explode, OnlyCustomLineStylesGetTheScaleThatTheyWereDrawnWith) {
  for (const uint32_t entryId : {3, 8}) {
    style = entryId;
    const Parts parts = explode([](OdGiGeometry& g, OdGiSubEntityTraits& traits) {
      traits.set(&OdGiTraits::linetypeScale, 2 * traits.get().linetypeScale);
      g.polyline(2, kPoints);
    });
    const auto linkage = parts.at(0)->findLinkage<OdDgLineStyleModificationLinkage>();
    EXPECT_EQ(linkage ? linkage->scale : 0, entryId == 8 ? 2 : 0);
  }
}

TEST_F(Explode, ElementsWithinAClipAreCutByIt) {
  const auto line = odNewInForm<OdDgLine>(true);
  line->setEndPoint({10, 0, 0});
  const Parts parts = explode([&](OdGiGeometry& g, auto&) {
    OdGiClipBoundary box;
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
