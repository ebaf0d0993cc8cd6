// What elements look like when they are drawn: by themselves, by level, by cell, by view, and as a
// display style or a pen table wants it.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "tests/dgn/symbology/Symbology.h"

namespace {

using Plotted = OdGiContextForDgDatabaseToPlotStyleSupport;

// Draws elements through a context and compares the resulting traits with what the element, its
// level, its cell, the view, a display style or a pen table asks for. Most tests add elements to
// the model of the fixture, set up the view or a table, make a context for that view and read the
// traits of the pieces drawn. Where no geometry matters, traitsOf lets a callback set the traits
// directly. Colours are compared by palette index, and indexOf gives 0xFFFF for a colour that
// isn't held as one.
uint32_t indexOf(const OdCmColor& color) {
  return color.method() == OdCmColor::kByDgnIndex ? color.value() & 0xFFFF : 0xFFFF;
}

OdGiTraits traitsOf(OdGiContext& context, const std::function<void(OdGiSubEntityTraits&)>& set) {
  DrawnList list;
  OdGiBaseVectorizer vectorizer(list, &context);
  set(vectorizer.subEntityTraits());
  return vectorizer.subEntityTraits().get();
}

TEST_F(Symbology, ComesFromElementLevelCellAndView) {
  const auto own = add<OdDgLine3d>(9, 7), byLevel = add<OdDgLine3d>(kDgByLevel, kDgByLevel),
             byCell = OdDgLine3d::createObject();
  byLevel->setLineStyleEntryId(kDgLineStyleByLevel);
  byCell->setColorIndex(kDgByCell);
  byCell->setLineWeight(kDgByCell);
  const auto definition = OdDgSharedCellDefinition::createObject();
  database->addNonModelElement(definition);
  definition->setName("valve");
  // The line has no colour or weight of its own, so it takes 11 and 5 from the reference that is
  // drawn, not from the definition.
  definition->add(byCell);
  const auto cell = add<OdDgSharedCellReference>(11, 5);
  cell->setDefinitionName("valve");
  own->setTransparency(0.5);

  struct Case {
    const char* what;
    OdDgElementPtr element;
    bool levelSymbology;
    uint32_t color;
    int weight, alpha;
  };
  for (const Case& c :
       {Case{"own", own, false, 9, 112, 63}, Case{"by level", byLevel, false, 4, 48, 128},
        Case{"by cell", cell, false, 11, 84, 128}, Case{"level override", own, true, 6, 112, 63}}) {
    SCOPED_TRACE(c.what);
    view->setLevelSymbologyFlag(c.levelSymbology);
    OdGiContextForDgDatabase context(database, view->elementId());
    const std::vector<Drawn> all = draw(*c.element, context);
    ASSERT_EQ(all.size(), 1u);
    const OdGiTraits& t = all[0].traits;
    EXPECT_EQ(indexOf(t.color), c.color);
    EXPECT_EQ(t.lineWeight, c.weight);
    // The lowest byte is the alpha; the bits above it are not compared here.
    EXPECT_EQ(t.transparency & 255, unsigned(c.alpha));
  }
}

TEST_F(Symbology, DisplayStylesReplaceIt) {
  const auto line = add<OdDgLine3d>(9, 7);
  OdGiContextForDgDatabaseToDisplayStyleSupport context(database, view->elementId());
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setFillColorOverrideFlag(true);
  style->setFillColor(2);
  style->setLineWeightOverrideFlag(true);
  style->setLineWeight(1);
  style->setTransparencyOverrideFlag(true);
  style->setTransparency(0.8);
  style->setName("Faint");
  // The style needs an element id before it can be applied, so it goes into the database first.
  ASSERT_FALSE(database->addElement(style).isNull());
  context.applyDisplayStyle(style->elementId());
  const OdGiTraits t = draw(*line, context)[0].traits;
  EXPECT_EQ(indexOf(t.color), 2u);
  EXPECT_EQ(t.lineWeight, 35);
  // The style's transparency replaces that of the level: a fifth of 255 is about 51, whereas
  // combined with the level's 128 it would be near 25.
  EXPECT_EQ(t.transparency & 255, 50u);

  constexpr uint64_t kHandle = 0x100000001;  // of a material, which counts without a colour only
  const auto material = OdDgMaterialTableRecord::createObject();
  // The material is stored under a handle chosen here, so that the style can refer to it by
  // number; the context turns that number into the element id checked below.
  database->addElement(material, {}, kHandle);
  style->setFillColorOverrideFlag(false);
  style->setMaterialOverrideFlag(true);
  style->setMaterialId(kHandle);
  context.applyDisplayStyle(style->elementId());
  EXPECT_EQ(draw(*addSquare(9), context)[0].traits.material, OdGiId(material->elementId()));
}

// Walls are plotted red and 0.5 mm wide, in all that they are made of; of the rest only what the
// table doesn't hide.
TEST_F(Symbology, PenTablesDecideWhatIsPlotted) {
  const auto wall = add<OdDgCellHeader3d>(0);
  const auto inside = OdDgLine3d::createObject();
  inside->setEndPoint({1, 0, 0});
  inside->setColorIndex(12);
  wall->add(inside);
  const auto area = addSquare(3);
  add<OdDgLine3d>(5)->setEndPoint({2, 0, 0});
  add<OdDgLine3d>(6)->setEndPoint({3, 0, 0});

  const auto table = odNew<OdDgPsPlotStyle>();
  std::vector<OdDgPsPlotStyleSection> sections;
  // The reference is good only until the next call, as a growing vector may move its sections.
  // That is why each one is filled in within a block of its own.
  const auto section = [&sections]() -> OdDgPsPlotStyleSection& {
    sections.emplace_back().criteria.inactive = false;
    return sections.back();
  };
  {
    OdDgPsPlotStyleSection& s = section();
    s.criteria.elementTypes = {2};
    // The table keeps red in the lowest byte, the drawn colour in the highest: 0x0000FF comes out
    // as 0xFF0000.
    s.entry.color = OdDgPlotColor{OdDgPlotColor::kByRgb, 0, 0x0000FF};
    s.entry.lineWeight = OdDgPlotLineWeight{0, 3, 0};
  }
  {
    OdDgPsPlotStyleSection& s = section();
    s.criteria.elementTypes = {6};
    // The pattern fits "Pipes", the level that the fixture puts its elements on.
    s.criteria.levelNamePattern = "Pi.*s";
    s.entry.fillMode = 1;
    s.entry.fillColor = OdDgPlotColor{OdDgPlotColor::kGrey, 0, 0};
    s.entry.transparency = 40;
  }
  section().criteria.colors = {5};
  sections.back().entry.hidden = true;
  section();  // asks for nothing, so nothing fits
  for (const OdDgPsPlotStyleSection& s : sections) table->appendSection(s);

  Plotted context(database, view->elementId());
  context.setPlotStyleTable(table);
  // The table is set but plotting isn't on yet, so nothing is hidden: the line in the wall, the
  // square and two lines.
  EXPECT_EQ(draw(*model, context).size(), 4u);
  context.setPlotGeneration(true);
  EXPECT_EQ(context.plotStyleType(), 2);
  const std::vector<Drawn> all = draw(*model, context);
  // The line of colour 5 is gone, and the rest keep the order in which they were added.
  ASSERT_EQ(all.size(), 3u);
  // The section names the cell, yet its settings reach the line inside, whose own colour was 12.
  EXPECT_EQ(all[0].traits.color.rgbValue(), 0xFF0000u);
  EXPECT_EQ(all[0].traits.lineWeight, 56);
  EXPECT_TRUE(all[1].traits.drawFlags & OdGiTraits::kFillInSecondaryColor);
  const OdCmColor grey = all[1].traits.secondaryColor;
  // The section gives no shade, so the grey is the brightness of the element's own colour.
  EXPECT_EQ(grey.red(), 76);  // of the palette's red
  EXPECT_EQ(grey.red(), grey.blue());
  // 40 is a percentage: 0.6 * 255 = 153, again in place of the level's transparency.
  EXPECT_EQ(all[1].traits.transparency & 255, 153u);
  // No section fits this line, so it keeps its own colour.
  EXPECT_EQ(indexOf(all[2].traits.color), 6u);
  EXPECT_FALSE(context.getFixedColorFlag());

  // What is equal has one name.
  const OdGiId style = draw(*model, context)[1].traits.plotStyle;
  EXPECT_EQ(style, all[1].traits.plotStyle);
}

TEST_F(Symbology, PlotStylesThatLookTheSameAreOne) {
  // Each call builds the same style anew and applies one change, so a different id can only come
  // from that change.
  const auto find = [this](const std::function<void(OdDgInternalPlotStyle&)>& change) {
    const auto style = odNew<OdDgInternalPlotStyle>();
    style->symbology.lineWeight = OdDgPlotLineWeight{1, 3, 0.5};
    style->symbology.lineStyle = OdDgPlotLineStyle{"Fence", 1, 0};
    change(*style);
    return database->findInternalPlotStyle(style);
  };
  const OdDgElementId first = find([](OdDgInternalPlotStyle&) {});
  // Widths that differ by less than a thousandth count as equal, and so do line styles that differ
  // in their flags alone. The case of a name does matter.
  EXPECT_EQ(find([](auto& s) { s.symbology.lineWeight->width = 0.5004; }), first);
  EXPECT_EQ(find([](auto& s) { s.symbology.lineStyle->flags = 1; }), first);
  EXPECT_NE(find([](auto& s) { s.symbology.lineStyle->name = "fence"; }), first);
  EXPECT_NE(find([](auto& s) { s.symbology.screening = 30; }), first);
  // A default colour is not the same as no colour at all.
  EXPECT_NE(find([](auto& s) { s.symbology.color = OdDgPlotColor(); }), first);
}

TEST_F(Symbology, LevelPatternsStandForNames) {
  struct Case {
    const char *pattern, *name;
    bool fits;
  };
  // A ".*" stands for at least one character, so "A.*B" fits "AxB" but not "AB". A pattern without
  // it only has to match the beginning, which is why "ROAD" fits "ROADS".
  for (const Case& c :
       {Case{"ROAD.*", "ROADS", true}, Case{"ROAD.*", "ROAD", false},
        Case{".*ROAD", "MAINROAD", true}, Case{".*ROAD", "ROAD", false}, Case{"A.*B", "AxB", true},
        Case{"A.*B", "AB", false}, Case{"ROAD", "ROAD", true}, Case{"ROAD", "ROADS", true},
        Case{".*", "any", true}, Case{"A.*x.*B", "AyxyB", true}, Case{"A.*x.*B", "AyyyB", false}})
    EXPECT_EQ(matchLevelPattern(c.pattern, c.name), c.fits) << c.pattern << " " << c.name;
}

TEST_F(Symbology, WhiteFacesHaveTheWhiteMaterial) {
  const auto filled = addSquare(0);
  // The outline is white but the fill is red, and the fill decides.
  filled->setFillColorLinkage(3);
  const auto solid = add<OdDgSolid>(3);
  // The solid itself is red; it gets the white material because of the profile it is made of.
  solid->components()->append(OdDgShape3d::createObject());
  struct Case {
    const char* what;
    OdDgElementPtr element;
    bool isWhite;
  };
  for (const Case& c : {Case{"white", addSquare(0), true}, Case{"red", addSquare(3), false},
                        Case{"filled red", filled, false}, Case{"line", add<OdDgLine3d>(0), false},
                        Case{"solid of white profiles", solid, true}}) {
    OdGiContextForDgDatabase context(database, view->elementId());
    // Only the attributes are set, nothing is drawn. Where the face isn't white, the material must
    // be the null id.
    EXPECT_EQ(traitsOf(context, [&](auto& t) { c.element->setAttributes(t); }).material,
              OdGiId(c.isWhite ? database->getWhiteMaterial()->elementId() : OdDgElementId()))
        << c.what;
  }
}

TEST_F(Symbology, LevelsTellWhatTheirElementsLookLikeInAView) {
  // One context serves both rounds, so the change of the view's flag has to take effect without a
  // new one.
  OdGiContextForDgDatabase context(database, view->elementId());
  for (const bool overridden : {false, true}) {
    view->setLevelSymbologyFlag(overridden);
    const OdGiTraits t = traitsOf(context, [&](auto& into) { level->setLevelSymbology(into); });
    EXPECT_EQ(indexOf(t.color), overridden ? 6u : 4u);
    EXPECT_EQ(t.lineWeight, 48);
    EXPECT_EQ(t.linetype, OdGiId(database->getLineStyleId(3)));
  }
}

TEST_F(Symbology, ALevelWhoseTransparencyIsNoNumberIsOpaque) {
  // Comparisons with NAN are false, so a plain check of the range would not catch it. The result
  // must be a full alpha of 255.
  level->setTransparencyFraction(NAN);
  OdGiContextForDgDatabase context(database, view->elementId());
  EXPECT_EQ(draw(*add<OdDgLine3d>(1), context)[0].traits.transparency, 0x020000FFu);
}

TEST_F(Symbology, AWidthThatASectionGivesWinsOverThatOfTheWeight) {
  add<OdDgLine3d>(5, 1);
  const auto table = odNew<OdDgPsPlotStyle>();
  // Weight 1 has a width of 0.25 in the table, and the line drawn has that weight, so both widths
  // apply to it.
  table->setWeightWidth({0.25, 0}, 1);
  OdDgPsPlotStyleSection s;
  s.criteria.inactive = false;
  s.criteria.colors = {5};
  s.entry.lineWeight = OdDgPlotLineWeight{1, 0, 2.0};
  table->appendSection(s);
  Plotted context(database, view->elementId());
  context.setPlotStyleTable(table);
  context.setPlotGeneration(true);
  OdPsPlotStyleData data;
  // The traits carry only the id of the plot style; the context fills in the data behind it.
  context.getPlotStyleData(draw(*model, context)[0].traits.plotStyle, data);
  EXPECT_EQ(data.lineWeight, 2.0);
}

TEST_F(Symbology, TextNodesShowTheirCrossAndFaceTheViewer) {
  const auto node = add<OdDgTextNode3d>(3);
  node->setLengthMultiplier(2);
  node->setHeightMultiplier(4);
  node->setOrigin({10, 20, 30});
  node->setTextNodeNumber(7);
  node->setFacesViewer(true);
  OdGeExtents3d box;
  view->setShowTextNodesFlag(true);
  view->setRotation(OdGeMatrix3d::rotation(-kPi / 2, OdGeVector3d::kXAxis));  // from the front
  ASSERT_EQ(node->getGeomExtentsInPlane(view->elementId(), box), eOk);
  // The node lies in the XY plane by itself. Turned to a viewer in front, it extends along X and Z
  // and has no depth in Y.
  EXPECT_TRUE((box.max - box.min).isEqualTo({4, 0, 8}));

  OdGiContextForDgDatabase context(database, view->elementId());
  const std::vector<Drawn> all = draw(*node, context);
  ASSERT_EQ(all.size(), 3u);
  // A length of 2 puts the arms 1 to either side of the origin at x = 10. The other two pieces are
  // the second line of the cross and the number.
  EXPECT_TRUE(isNear(all[0].points, {{9, 20, 30}, {11, 20, 30}}));
  EXPECT_EQ(all[2].text, "7");
  node->setUpsideDownFlag(true);
  const Drawn number = draw(*node, context).at(2);
  EXPECT_TRUE(isNear(number.points, {{10, 20, 30}, {11, 20, 30}})) << "mirrored, not turned";
  view->setShowTextNodesFlag(false);
  // The flag of the view is off now, and the same context no longer draws any part of the node.
  EXPECT_TRUE(draw(*node, context).empty());
}

}  // namespace
