// The tables of a design in the drawing, as a DWG file keeps them.
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgDictionaryTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/dwg/OdDwgFormat.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Fills the tables and the model of a design, imports it and checks the records and entities that
// come out. Tests that call importAndSave see what survives writing to DWG and reading back,
// because it replaces the drawing with the one it has read; tests that call import see the drawing
// as the importer left it. The helpers record, namesOf and all look into the current drawing, so
// they have to be called after the import, and nothing taken from the drawing earlier may be used
// after the replacement.
class TableImport : public DgnImport {
 protected:
  TableImport() { odDwgInitialize(); }
  // Imports, saves as DWG and reads that.
  void importAndSave(const OdString& path = {}) {
    // A failed ASSERT leaves this method but not the test that called it, so the test goes on with
    // the drawing it has.
    ASSERT_EQ(path.isEmpty() ? import() : import(path), OdImporter::kSuccess);
    EXPECT_THAT(drawing->messages, IsEmpty());
    OdMemoryStream file;
    drawing->writeFile(&file, OdDb::kDwg, OdDb::kR2018);
    // A fresh database makes sure that what the tests find, and the messages checked below, come
    // from the file and not from the import.
    drawing = odNew<OdDbDatabase>();
    drawing->readFile(&file);
    EXPECT_THAT(drawing->messages, IsEmpty());
  }
  // Throws where a record is missing, since ASSERT can't be used in a function that returns a
  // value; the test then fails with the name that wasn't found.
  template <class Record>
  const Record& record(OdDbFields::Table table, const char* name) {
    const auto* found = drawing->table(table)->getAt(name).get<Record>();
    if (!found) throw std::runtime_error(name);
    return *found;
  }
  // Keeps the order of the table, which some tests compare too.
  std::vector<std::string> namesOf(OdDbFields::Table table) {
    std::vector<std::string> names;
    drawing->table(table)->forEach<OdDbSymbolTableRecord>(
        [&names](const auto& r) { names.push_back(r.getName().toStdString()); });
    return names;
  }
  // The name goes in as string linkage 1, and the view is tied to the model by its entry id.
  // Callers change the view after it has been added, which works because the import runs later.
  OdDgViewPtr addView(const char* name) {
    const auto view = OdDgView::createObject();
    view->setStringLinkage(1, name);
    view->setIsNamedFlag(true);
    view->setModelNumber(model->getEntryId());
    OdDgNamedViewTable(*design).add(view);
    return view;
  }
};

TEST_F(TableImport, TextStylesKeepFontAndShape) {
  const auto fonts = design->getFontTable(kOdDgForWrite);
  const auto arial = OdDgFontTableRecord::createObject();
  arial->setType(arial->kTrueType);
  arial->setName("Arial");
  fonts->add(arial);
  const auto addStyle = [&](const char* name) {
    const auto style = OdDgTextStyleTableRecord::createObject();
    style->setName(name);
    style->setFontEntryId(arial->getEntryId());
    design->getTextStyleTable(kOdDgForWrite)->add(style);
    return style;
  };
  // A slash can't stand in the name of a DWG record, so it becomes an underscore.
  const auto title = addStyle("Title/large");
  title->setHeight(model->convertWorkingUnitsToUORs(5));
  title->setWidth(model->convertWorkingUnitsToUORs(4));
  title->setSlant(0.25);
  title->setBold(true);
  addStyle("Plain");

  importAndSave();
  const auto& style = record<OdDbTextStyleTableRecord>(OdDbFields::kTextStyles, "Title_large");
  EXPECT_EQ(style.font().typeface, "Arial");
  EXPECT_TRUE(style.font().bold);
  EXPECT_DOUBLE_EQ(style.textSize(), 5);
  // Width over height, 4 / 5; a drawing keeps the height and this factor instead of two sizes.
  EXPECT_DOUBLE_EQ(style.xScale(), 0.8);
  EXPECT_DOUBLE_EQ(style.obliquingAngle(), 0.25);
  EXPECT_EQ(record<OdDbTextStyleTableRecord>(OdDbFields::kTextStyles, "Plain").obliquingAngle(), 0);
}

TEST_F(TableImport, NamedViewsShowTheSamePart) {
  // Drawing coordinates count from this origin, so 100 goes off every x: the plan's centre (130,
  // 35) becomes (30, 35).
  model->setGlobalOrigin({100, 0, 0});
  const auto plan = addView("Plan");
  plan->setExtents({{110, 20, -5}, {150, 50, 5}});
  plan->setUseFrontClippingFlag(true);
  const auto front = addView("Front");
  // Looks along y: the view's depth axis is -y of the design. The depths -7 to -3 have their
  // middle at -5, which is y = 5 and gives the target (0, 5, 0).
  front->setRotation(OdGeMatrix3d::rotation(-kPi / 2, OdGeVector3d::kXAxis));
  front->setExtents({{110, 20, -7}, {150, 50, -3}});
  const auto eye = addView("Eye");
  eye->setUseCameraFlag(true);
  OdDgView::Camera camera;
  camera.position = {100, 0, 50};
  camera.focalLength = 20;
  camera.extents = {{-4, -3}, {4, 3}};
  camera.frontClip = 5;
  camera.backClip = 30;
  eye->setCamera(camera);
  // The first two differ only until their signs become underscores, so both are kept and the
  // second gets a number. The last equals "Plan" apart from case, which symbol names ignore, and
  // is left out.
  for (const char* name : {"North|side", "North/side", "plan"}) addView(name);

  importAndSave();
  const auto view = [this](const char* name) -> const OdDbViewTableRecord& {
    return record<OdDbViewTableRecord>(OdDbFields::kViews, name);
  };
  EXPECT_THAT(namesOf(OdDbFields::kViews),
              ElementsAre("Plan", "Front", "Eye", "North_side", "North_side_1"));
  EXPECT_TRUE(view("Plan").centerPoint.isEqualTo({30, 35}));
  EXPECT_NEAR(view("Plan").width, 40, 1e-9);
  EXPECT_NEAR(view("Plan").height, 30, 1e-9);
  // Bit 2 switches front clipping on, and bit 16 says that the plane lies at its own distance and
  // not at the eye.
  EXPECT_EQ(view("Plan").viewMode, 2 | 16);
  EXPECT_NEAR(view("Plan").frontClipDistance, 5, 1e-9);
  EXPECT_TRUE(view("Plan").viewDirection.isEqualTo(OdGeVector3d::kZAxis));
  EXPECT_TRUE(view("Front").viewDirection.isEqualTo(-OdGeVector3d::kYAxis));
  EXPECT_TRUE(view("Front").target.isEqualTo({0, 5, 0})) << "as deep as what is seen";
  EXPECT_EQ(view("Eye").viewMode & 1, 1);
  // The camera stands at (0, 0, 50) once the origin is taken off, and the target lies one focal
  // length of 20 in front of it. The direction points from the target back to the camera.
  EXPECT_TRUE(view("Eye").target.isEqualTo({0, 0, 30}));
  EXPECT_TRUE(view("Eye").viewDirection.isEqualTo({0, 0, 20}));
  EXPECT_NEAR(view("Eye").lensLength, 80, 1e-9);
  // The design measures clipping from the camera, a drawing from the target: 20 - 5 = 15 in front
  // and 20 - 30 = -10 behind.
  EXPECT_NEAR(view("Eye").frontClipDistance, 15, 1e-9);
  EXPECT_NEAR(view("Eye").backClipDistance, -10, 1e-9);
}

TEST_F(TableImport, ApplicationsGetNames) {
  const auto table = design->getRegAppTable(kOdDgForWrite);
  // The numbers count the unnamed applications and not their places in the table: the third entry
  // becomes RegApp1.
  for (const char* name : {"", "ACAD", "", "Survey"}) {
    const auto application = OdDgRegAppTableRecord::createObject();
    application->setName(name);
    table->add(application);
  }
  importAndSave();
  EXPECT_THAT(namesOf(OdDbFields::kRegApps),
              testing::IsSupersetOf({"ACAD", "RegApp0", "RegApp1", "Survey"}));
}

TEST_F(TableImport, MultilinesKeepTheirLines) {
  using Symbology = OdDgMultilineSymbology;
  const auto add = [this](int justification, double capAngle) {
    const auto line = OdDgMultiline::createObject();
    line->setLevelEntryId(kDgDefaultLevel);
    for (double offset : {-1, 2}) {
      OdDgMultilineProfile p;
      p.offset = offset;
      p.symbology.set(Symbology::kUseColor);
      p.symbology.color = 3;
      line->addProfile(p);
    }
    for (const OdGePoint3d& p : {OdGePoint3d(0, 0, 0), {10, 0, 0}, {10, 10, 0}})
      line->addPoint({p, {}, {}});
    Symbology cap;
    cap.set(Symbology::kCapLine);
    line->setStartCap(cap);
    // Justification 0 also leaves the flag off, so a multiline without any justification is
    // covered too.
    line->setApplyJustificationFlag(justification != 0);
    line->setJustification(uint8_t(justification));
    line->setOriginCapAngle(capAngle);
    model->addElement(line);
    return line;
  };
  // The first and the last are alike and have to share one style; the one with the slanted cap
  // below needs a style of its own.
  for (int justification : {0, 1, 2, 3, 0}) add(justification, 0);
  add(0, kPi / 4);
  OdDgMultilinePoint broken{{20, 0, 0}, {}, {}};
  broken.breaks.push_back({1, 0, 1, 2});
  const auto wall = add(0, 0);
  // The multiline is already in the model with three points; they are swapped for two, the first
  // with a break. A multiline with a gap arrives as separate curves, which is why six and not
  // seven are expected.
  wall->removeAllPoints();
  wall->addPoint(broken);
  wall->addPoint({{30, 0, 0}, {}, {}});

  importAndSave();
  const auto mlines = all<OdDbMline>();
  ASSERT_EQ(mlines.size(), 6u);
  EXPECT_EQ(mlines[0]->style(), mlines[4]->style());
  EXPECT_NE(mlines[0]->style(), mlines[5]->style());
  EXPECT_GT(all<OdDbCurve>().size(), mlines.size()) << "what has a gap is drawn";

  // They cover what the design's own lines cover.
  size_t i = 0;
  // Pairs the elements of the design with the multilines by order. The broken one was added last,
  // so the loop ends before reaching it.
  for (const OdDgElementId id : model->graphicElements()) {
    if (i == mlines.size()) break;
    std::vector<OdDgElementPtr> parts;
    ASSERT_EQ(id.open<OdDgMultiline>()->explode(parts), eOk);
    std::vector<OdDbEntityPtr> lines;
    ASSERT_EQ(mlines[i]->explode(lines), eOk);
    OdGeExtents3d drawn, designed;
    for (const OdDbEntityPtr& e : lines) {
      OdGeExtents3d box;
      e->getGeomExtents(box);
      drawn.addExt(box);
    }
    for (const OdDgElementPtr& e : parts) {
      OdGeExtents3d box;
      e->getGeomExtents(box);
      designed.addExt(box);
    }
    EXPECT_TRUE(drawn.min.isEqualTo(designed.min, 1e-6)) << i;
    EXPECT_TRUE(drawn.max.isEqualTo(designed.max, 1e-6)) << i;
    EXPECT_EQ(lines.size(), 5u) << "two lines in two pieces each, and a cap";
    EXPECT_EQ(lines[0]->color().rgbValue(), 0xFF0000u);
    ++i;
  }
}

TEST_F(TableImport, MultilinesSlantAndCloseOnlyWhereTheDesignDoes) {
  for (const int lines : {1, 2}) {
    const auto wall = OdDgMultiline::createObject();
    wall->setLevelEntryId(kDgDefaultLevel);
    for (int i = 1; i <= lines; ++i) wall->addProfile({double(i), 0, {}});
    for (const double x : {0, 10}) wall->addPoint({{x, 0, 0}, {}, {}});
    // At 45 degrees, a line at offset 1 would begin 1 further along x if the slant were applied.
    // The multiline with a single line has to begin at x = 0 all the same.
    wall->setOriginCapAngle(kPi / 4);
    // The multiline with two lines asks to be closed but has only two points, so the flag must not
    // reach the drawing.
    wall->setClosedFlag(lines == 2);
    model->addElement(wall);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto mlines = all<OdDbMline>();
  ASSERT_EQ(mlines.size(), 2u);
  std::vector<OdDbEntityPtr> single;
  mlines[0]->explode(single);
  ASSERT_EQ(single.size(), 1u);
  EXPECT_TRUE(OdDbLine::cast(single[0].get())->startPoint().isEqualTo({0, 1, 0}, 1e-9));
  EXPECT_FALSE(mlines[1]->isClosed()) << "two points enclose nothing";
}

// Of two symbols for one stroke the later one counts, unless it lies on no stroke.
TEST_F(TableImport, ASymbolOnNoStrokeLeavesThePlaceToOthers) {
  LineStyles own(*design);
  const auto point = odNew<OdDgLinePointResource>();
  point->base = own.define("", lineCode({2, -1, 2, -1}), OdDgResourceLink::kLineCode);
  // The drawing's stroke modes are compared with these same numbers, so the order of the names
  // matters.
  enum { kNone, kAtStart, kAtEnd, kInMiddle };
  // Stroke 0 keeps kInMiddle, as the kNone after it doesn't count. On stroke 1 kAtEnd takes over
  // from kNone, and on stroke 2 the later kAtStart wins over kAtEnd.
  for (const auto& [stroke, mode] :
       {std::pair(0, kInMiddle), {0, kNone}, {1, kNone}, {1, kAtEnd}, {2, kAtEnd}, {2, kAtStart}}) {
    OdDgLinePointSymbolInfo& symbol = point->symbols.emplace_back();
    symbol.symbol = own.defineCross(1);
    symbol.strokeNumber = uint16_t(stroke);
    symbol.placement = uint16_t(mode);
  }
  own.addStyle("Hedge", own.define("Hedge", point, OdDgResourceLink::kLinePoint));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<int> modes;
  for (const OdDbObjectId id : drawing->allObjects())
    if (const auto* component = id.get<OdDbLSPointComponent>())
      for (size_t i = 0; i < component->symbolCount(); ++i)
        modes.push_back(component->symbol(i).strokeMode);
  EXPECT_THAT(modes, ElementsAre(kInMiddle, kAtEnd, kAtStart));
}

TEST_F(TableImport, LinesOfAMultilineKeepTheirOwnDashes) {
  // The fill expected at the end needs views that show fills.
  design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
      kOdDgForWrite, [](OdDgView& view) { view.setShowFillsFlag(true); });
  model->setLineStyleScale(100);
  const auto wall = OdDgMultiline::createObject();
  wall->setLevelEntryId(kDgDefaultLevel);
  for (const uint32_t style : {LineStyles(*design).addFence(1), 2u}) {
    OdDgMultilineProfile line;
    // The count before adding gives the offsets 0 and 1.
    line.offset = double(wall->getProfilesCount());
    line.symbology.set(line.symbology.kUseStyle);
    line.symbology.style = style;
    wall->addProfile(line);
  }
  wall->addPoint({{0, 0, 0}, {}, {}});
  wall->addPoint({{10, 0, 0}, {}, {}});
  OdDgLineStyleModificationLinkage twice;
  twice.setScale(2);
  twice.setHasMultilineTarget(true);
  // Names the first line alone, so its scale becomes 100 * 2 = 200. The second line, with style 2,
  // takes neither this scale nor the model's and stays at 1.
  twice.setMultilineLines({0});
  wall->addLinkage(&twice);
  OdDgFillColorLinkage fill;
  fill.setColor(3);
  wall->addLinkage(&fill);
  model->addElement(wall);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0]->linetypeScale(), 200);
  EXPECT_EQ(lines[1]->linetypeScale(), 1);
  EXPECT_EQ(all<OdDbSolid>().size(), 1u);
  // Two lines and one solid; a third line or a border around the fill would raise the count.
  EXPECT_EQ(all<OdDbEntity>().size(), 3u) << "its area has no outline";
}

TEST_F(TableImport, MaterialsKeepColourAndImage) {
  const auto addMaterial = [this](const char* name) {
    const auto material = OdDgMaterialTableRecord::createObject();
    material->setName(name);
    design->getMaterialTable(kOdDgForWrite)->add(material);
    return material;
  };
  const auto brick = addMaterial("Brick/red");
  // Both names turn into "Brick_red". The first material added keeps it, and this one gets the
  // number.
  addMaterial("Brick|red");
  brick->setPaletteName("Walls");
  brick->setDiffuse({true, 0.75, OdCmColor::rgb(255, 51, 0)});
  OdDgMaterialPattern image;
  image.mapType = image.kPatternMap;
  image.isOn = true;
  image.fileName = "brick.png";
  image.weight = 0.5;
  image.mapping = image.kCylindrical;
  image.scale = {2, 4, 1};
  brick->editParameters().maps.push_back(image);
  brick->editParameters().transmit = 0.25;

  importAndSave();
  const OdDbDictionary& materials = *drawing->dictionaryNamed("ACAD_MATERIAL");
  EXPECT_TRUE(materials.has("Brick_red_1"));
  const auto* material = materials.getAt("Brick_red").get<OdDbMaterial>();
  ASSERT_TRUE(material);
  EXPECT_EQ(material->description, "Material Palette:Walls");
  EXPECT_EQ(material->diffuse.color, OdCmColor::rgb(255, 51, 0));
  EXPECT_DOUBLE_EQ(material->diffuse.factor, 0.75);
  // Opacity is what transmission leaves over: 1 - 0.25.
  EXPECT_DOUBLE_EQ(material->opacity, 0.75);
  const OdDbMaterial::Map& map = material->diffuseMap;
  EXPECT_EQ(map.fileName, "brick.png");
  EXPECT_EQ(map.projection, map.kCylinder);
  EXPECT_EQ(map.blendFactor, 0.5);
  // The scale is the size of one image, and the transform goes the other way, from the surface to
  // the image: (2, 4) is divided by (2, 4) and lands on the corner (1, 1).
  EXPECT_TRUE((map.transform * OdGePoint3d(2, 4, 0)).isEqualTo({1, 1, 0}));
  // No bump map was given, so the colour image must not show up here as well.
  EXPECT_EQ(material->bumpMap.source, map.kScene);
}

TEST_F(TableImport, TheActiveViewHasItsDisplayStyle) {
  const auto smooth = OdDgDisplayStyleTableRecord::createObject();
  smooth->setName("Smooth");
  smooth->setEntryId(4);
  smooth->setDisplayMode(6);
  smooth->setDisplayShadowsFlag(true);
  smooth->setTransparencyOverrideFlag(true);
  smooth->setTransparency(0.25);
  smooth->setVisibleEdgeColorOverrideFlag(true);
  smooth->setVisibleEdgeColor(3);
  design->getTable<OdDgDisplayStyleTable>(kOdDgForWrite)->add(smooth);
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [&](OdDgView& view) {
      // One view alone gets the style, so the check of the active viewport fails if the import
      // takes another view.
      if (view.getIndex() == 2) view.setDisplayStyle(smooth->elementId());
    });
  });
  // Picks the view that becomes the active viewport of the drawing.
  importer->properties()->put("ImportViewIndex", int8_t(2));
  ASSERT_EQ(import(), OdImporter::kSuccess);

  using Style = OdDbVisualStyle;
  const OdDbObjectId id = drawing->dictionaryNamed("ACAD_VISUALSTYLE")->getAt("Smooth");
  const auto* style = id.get<Style>();
  ASSERT_TRUE(style);
  EXPECT_EQ(record<OdDbViewportTableRecord>(OdDbFields::kViewports, "*Active").visualStyle, id);
  EXPECT_EQ(style->type, 10);
  // The opacity is 1 - 0.25. The edge model stays 0 although an edge colour is set: the colour
  // arrives, but it doesn't switch edges on.
  const std::pair<Style::Property, double> kExpected[] = {
      {Style::kFaceLightingModel, 2}, {Style::kFaceLightingQuality, 2},
      {Style::kFaceColorMode, 0},     {Style::kFaceOpacity, 0.75},
      {Style::kDisplayShadowType, 2}, {Style::kDisplaySettings, 2 | 4 | 8},
      {Style::kEdgeModel, 0}};
  for (const auto& [property, value] : kExpected)
    EXPECT_EQ(style->values[property].number, value) << property;
  EXPECT_EQ(style->values[Style::kEdgeColor].color.rgbValue(), 0xFF0000u);
}

TEST_F(TableImport, ARealDesignKeepsItsTables) {
  // Declares path, which the next line uses.
  REQUIRE_SAMPLE(path, "v8.dgn");
  importAndSave(path);
  EXPECT_THAT(namesOf(OdDbFields::kLayers), ElementsAre("0"));
  // Other linetypes may stand beside these, so the list needn't be complete.
  EXPECT_THAT(namesOf(OdDbFields::kLinetypes), testing::IsSupersetOf({"DGN1", "DGN7"}));
  const auto& view = record<OdDbViewportTableRecord>(OdDbFields::kViewports, "*Active");
  EXPECT_GT(view.width, 841) << "the whole sheet";
}

}  // namespace
