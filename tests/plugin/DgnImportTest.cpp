// A design file, written by the test, in the host document.
#include <QFileInfo>
#include <QScopeGuard>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "plugin/services/RDwgServices.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

// V7 designs don't name it.
TEST(DgnImport, TheCodePageOfOlderDesignsIsThatOfTheSettings) {
  RDwgServices::init();
  QTemporaryDir folder;
  // As Latin-1 these three characters are the bytes C4 EE EC, which read as Äîì or Дом depending
  // on the page.
  const QString path = folder.filePath("old.dgn"), name = "Äîì";  // the bytes of "Дом" in 1251
  CIsffDesign design;
  design.Create(9, 8);
  // Create returns a general record. The cast to a reference throws if the type and level asked
  // for give another class, so the test can't go on with a wrong one.
  auto& levels = dynamic_cast<CIsffNamedLevel&>(*design.Create(66, 6));
  levels.setLevelCount(1);
  levels.setLevelNumber(0, 5);
  levels.setLevelName(0, name);
  auto& text = dynamic_cast<CIsffText&>(*design.Create(17, 0));
  text.setValid(true);
  // The same number as the named level above, which is how the text's layer gets its name.
  text.setLevel(5);
  text.setLengthMultiplier(1000);
  text.setHeightMultiplier(1000);
  text.setText(name);
  I_dgLibraryImpl::writeToPath(path, design);

  // A failed ASSERT leaves the test early, and the setting must not reach the tests that follow
  // even then.
  const auto restore = qScopeGuard([] { RSettings::removeValue("DxfDwg/ImportCodePage"); });
  for (const auto& [codePage, expected] :
       {std::pair(-1, "Äîì"), std::pair(29, "Дом"), std::pair(-1, "Äîì")}) {
    RSettings::setValue("DxfDwg/ImportCodePage", codePage);
    const Imported imported(path);
    const auto texts = imported.all<RTextEntity>();
    ASSERT_EQ(texts.size(), 1);
    EXPECT_EQ(texts[0]->getData().getText(), expected);
    // Level names go through the same conversion as texts.
    EXPECT_EQ(imported.document.getLayerName(texts[0]->getLayerId()), expected);
  }
}

TEST(DgnImport, ADesignArrivesInTheHost) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("house.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    // Elements go into the active model, which the import shows as the model space.
    const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    model->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMeters));
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName("Walls");
    level->setElementColorIndex(3);
    design->getLevelTable(kOdDgForWrite)->add(level);
    const auto line = OdDgLine2d::createObject();
    line->setStartPoint({1, 2, 0});
    line->setEndPoint({4, 6, 0});
    // The line refers to its level by id, so the level is set up and put into the table first.
    line->setLevelId(level->elementId());
    line->setColorIndex(4);
    line->setLineWeight(5);
    line->setLineStyleEntryId(3);
    model->addElement(line);
    design->writeFile(path);
  }
  const Imported imported(path);
  ASSERT_TRUE(imported.ok);
  // A plain design must arrive without any complaint.
  EXPECT_TRUE(imported.messages.texts.isEmpty());
  EXPECT_EQ(imported.document.getUnit(), KV::Meter);
  const QList<const RLineEntity*> lines = imported.all<RLineEntity>();
  ASSERT_EQ(lines.size(), 1);
  const RLineEntity& line = *lines[0];
  expectPoint(line.getData().getStartPoint(), 1, 2);
  expectPoint(line.getData().getEndPoint(), 4, 6);
  EXPECT_EQ(imported.document.getLayerName(line.getLayerId()), "Walls");
  EXPECT_EQ(line.getColor(), RColor(255, 255, 0));
  EXPECT_EQ(line.getLineweight(), RLineweight::Weight070);
  // Style numbers of the design become linetypes called DGN and the number.
  EXPECT_EQ(imported.document.getLinetypeName(line.getLinetypeId()), "DGN3");
  EXPECT_EQ(imported.document.queryLayer("Walls")->getColor(), RColor(255, 0, 0));
}

// Maps may be seen by degrees on earth, though what they refer to arrives in metres.
TEST(DgnImport, ADesignOpensOnItsLastViewIfThatShowsAnything) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("map.dgn");
  // The line spans 0 to 100 both ways. The view from 95 to 115 overlaps that box, though the
  // diagonal itself passes above it, and is taken over. The view from 200 to 220 shows nothing, so
  // no width is stored.
  for (const double left : {95, 200}) {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto line = OdDgLine2d::createObject();
    line->setEndPoint({100, 100, 0});
    design->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
    // All views of the group get the same extents, so it doesn't matter which of them the import
    // takes.
    design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
        kOdDgForWrite, [left](OdDgView& view) {
          view.setExtents({{left, 0, 0}, {left + 20, 20, 0}});
        });
    design->writeFile(path);
    // The file is written again in each round under the same path, before this import reads it.
    const Imported imported(path);
    EXPECT_EQ(imported.document.getVariable("ViewportWidth").toDouble(), left < 100 ? 20 : 0);
  }
}

TEST(DgnImport, DimensionsStayDimensions) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("plan.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    // Sets a dimension up completely before it joins the model: owner, level, points, text size
    // and format. The last argument switches it to feet and inches.
    const auto add = [&](const OdDgDimensionPtr& dimension, std::vector<OdGePoint3d> points,
                         bool isInFeet = false) {
      dimension->setDatabase(design);
      dimension->setLevelEntryId(kDgDefaultLevel);
      for (const OdGePoint3d& p : points) {
        OdDgDimPoint point;
        point.position = p;
        // The distance of the dimension line from the measured points, seen below as the y of the
        // definition point.
        point.offset1 = 5;
        point.setModeCode(OdDgDimPoint::kCenter);
        dimension->addPoint(point);
      }
      // This is a copy, so the new size counts only once it is set back.
      OdDgDimTextInfo text = dimension->getTextInfo();
      text.textWidth = text.textHeight = 2;
      dimension->setTextInfo(text);
      OdDgDimTextFormat format;
      format.primaryAccuracy = 129;
      constexpr int kFeetDashInches = 7;
      if (isInFeet) {
        format.flags.set(format.kPrimaryFormat, kFeetDashInches);
        // The option carries the units the label is written in. The length itself stays in the
        // units of the model.
        const auto units = odNew<OdDgDimOptionPrimaryUnits>();
        units->setMasterUnit(initUnitDefinition(OdDgUnitCode::kFeet));
        units->setSubUnit(initUnitDefinition(OdDgUnitCode::kInches));
        dimension->setOption(units.get());
      }
      dimension->setTextFormat(format);
      model->addElement(dimension);
    };
    // The first two measure lengths and become dimensions of the host. The third measures an arc.
    add(odNew<OdDgDimSizeArrow>(), {{0, 0, 0}, {40.5, 0, 0}});
    add(odNew<OdDgDimSizeArrow>(), {{0, 0, 0}, {3.81, 0, 0}}, true);
    add(odNew<OdDgDimArcSize>(), {{0, 0, 0}, {30, 0, 0}, {0, 30, 0}});
    design->writeFile(path);
  }
  const Imported imported(path);
  ASSERT_TRUE(imported.ok);
  EXPECT_TRUE(imported.messages.texts.isEmpty()) << qPrintable(imported.messages.texts.join('|'));
  const QList<const RDimRotatedEntity*> dimensions = imported.all<RDimRotatedEntity>();
  ASSERT_EQ(dimensions.size(), 2);
  // 3.81 m divided by 0.3048 is 12.5 feet, hence 12 feet and 6 inches. It shows that the label is
  // converted from metres and not just reformatted.
  EXPECT_EQ(dimensions[1]->getData().getMeasurement(), "12'-6\"");
  const RDimRotatedData& data = dimensions[0]->getData();
  expectPoint(data.getExtensionPoint2(), 40.5, 0);
  expectPoint(data.getDefinitionPoint(), 40.5, 5);
  EXPECT_EQ(data.getMeasurement(), "40.5");
  // The host multiplies the text height of the document by the scale of the dimension. The product
  // has to be the height of 2 that the design asked for.
  EXPECT_EQ(imported.document.getKnownVariable(KV::DIMTXT).toDouble() * data.getDimScale(), 2);
  // The host has no lengths of arcs, but shows what there was to see.
  EXPECT_FALSE(imported.all<RArcEntity>().isEmpty());
}

TEST(DgnImport, MultilinesArriveAsTheirLinesAndWhatIsHiddenHasNoExtents) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("wall.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    const auto wall = OdDgMultiline::createObject();
    wall->setLevelEntryId(kDgDefaultLevel);
    for (double offset : {0, 3}) {
      OdDgMultilineProfile profile;
      profile.offset = offset;
      profile.symbology.setUseStyle(offset > 0);
      profile.symbology.style = 7;
      wall->addProfile(profile);
    }
    for (double x : {0, 40}) {
      OdDgMultilinePoint point;
      point.position = {x, 0, 0};
      wall->addPoint(point);
    }
    OdDgFillColorLinkage fill;
    // The fill belongs to the whole wall, so it arrives as one area between the lines, in colour
    // 4.
    fill.setColor(4);
    wall->addLinkage(&fill);
    model->addElement(wall);
    // Adds a line that would stretch the drawing to a million units if its extents counted.
    const auto addHidden = [](auto& to) {
      const auto hidden = OdDgLine2d::createObject();
      hidden->setEndPoint({1e6, 1e6, 0});
      hidden->setInvisible(true);
      to.addElement(hidden);
    };
    addHidden(*model);
    const auto other = OdDgModel::createObject();
    other->setName("Hidden");
    // The second model holds nothing but a hidden line. Attached 5000 units to the left, it would
    // widen the drawing if it were taken into account.
    design->getModelTable()->add(other, true);
    addHidden(*other);
    const auto attachment = OdDgReferenceAttachmentHeader::createObject();
    attachment->setModelName("Hidden");
    attachment->setDisplayFlag(true);
    attachment->setMasterOrigin({-5000, 0, 0});
    model->addElement(attachment);
    design->writeFile(path);
  }
  const Imported imported(path);
  EXPECT_TRUE(imported.messages.texts.isEmpty()) << qPrintable(imported.messages.texts.join('|'));
  const QList<const RLineEntity*> lines = imported.all<RLineEntity>();
  // The lines of the two profiles and the hidden one of the active model. That of the attached
  // model lies in a block of its own.
  ASSERT_EQ(lines.size(), 3);
  EXPECT_TRUE(lines[2]->getData().isHidden());
  const QList<const RSolidEntity*> areas = imported.all<RSolidEntity>();
  ASSERT_EQ(areas.size(), 1);
  EXPECT_EQ(areas[0]->getColor(), RColor(255, 255, 0));
  for (const RLineEntity* line : {lines[0], lines[1]})
    EXPECT_EQ(imported.document.getLinetypeName(line->getLinetypeId()),
              line->getData().getStartPoint().y > 0 ? "DGN7" : "Continuous");
  const RBox box = imported.document.getBoundingBox();
  // Just the wall: 40 long and 3 wide, untouched by both hidden lines and by the place of the
  // attachment.
  EXPECT_NEAR(box.getWidth(), 40, 1e-6);
  EXPECT_NEAR(box.getHeight(), 3, 1e-6);
}

// What is cut arrives as a copy, and nobody misses the whole.
TEST(DgnImport, AModelStaysWhereAReferenceShowsItWhole) {
  RDwgServices::init();
  // In the first round both references cut the plan; in the second one of them shows all of it.
  for (const bool isShownWhole : {false, true}) {
    QTemporaryDir folder;
    const QString path = folder.filePath("sheet.dgn");
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto pump = OdDgSharedCellDefinition::createObject();
    pump->setName("Pump");
    // Nothing refers to this cell. It must stay anyway, since the clean-up is meant for blocks
    // that the import made and then didn't need.
    design->addNonModelElement(pump);
    const auto addModel = [&](const char* name) {
      const auto added = OdDgModel::createObject();
      added->setName(name);
      design->getModelTable()->add(added, true);
      const auto line = OdDgLine2d::createObject();
      // The line runs from 0 to 9, so a clip that ends at 5 cuts it and one that ends at 99
      // doesn't.
      line->setEndPoint({9, 9, 0});
      added->addElement(line);
      return added;
    };
    const auto attach = [](const char* shown, OdDgModel& to, double end) {
      const auto attachment = OdDgReferenceAttachmentHeader::createObject();
      attachment->setModelName(shown);
      attachment->setDisplayFlag(true);
      // Lets the reference show what the attached model itself refers to. Without this the pipes
      // within the plan would have no part in the sheet.
      attachment->setNestDepth(1);
      const OdGePoint2d corners[] = {{-1, -1}, {end, -1}, {end, end}, {-1, end}};
      attachment->setClipPointsCount(4);
      for (int i = 0; i < 4; ++i) attachment->setClipPoint(i, corners[i]);
      to.addElement(attachment);
    };
    addModel("Pipes");
    // The plan cuts the pipes at 7, so the pipes are needed as a view for the whole plan and once
    // more for the plan that is cut.
    attach("Pipes", *addModel("Plan"), 7);
    const auto sheet = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    // The two ends are 5 and 4, or 5 and 99. The cut at 5 comes first in both rounds, so
    // Plan_view_1 is there either way.
    for (const double end : {5, isShownWhole ? 99 : 4}) attach("Plan", *sheet, end);
    design->writeFile(path);

    const Imported imported(path);
    const auto isThere = [&](const char* block) {
      const QSharedPointer<RBlock> found = imported.document.queryBlock(block);
      // A removed block may still be found in the document, marked as undone, so being found isn't
      // enough.
      return found && !found->isUndone();
    };
    EXPECT_EQ(isThere("Plan"), isShownWhole);
    EXPECT_TRUE(isThere("Plan_view_1"));
    // This view was made for the whole plan, so it goes and stays together with it. The next one
    // belongs to the cut plan, which is there in both rounds.
    EXPECT_EQ(isThere("Pipes_view_1"), isShownWhole) << "made for the whole plan";
    EXPECT_TRUE(isThere("Pipes_view_2"));
    EXPECT_TRUE(isThere("Pump")) << "a definition of the design's own";
    for (const RLineEntity* e : imported.all<RLineEntity>("Plan"))
      EXPECT_EQ(e->isUndone(), !isShownWhole);
  }
}

TEST(DgnImport, NotesAndEmbeddedDocumentsStayVisible) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("notes.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    const auto note = odNew<OdDgDimNote>();
    note->setDatabase(design);
    // Three points make the leader, and each carries the text. Below, the text must arrive once
    // and not three times.
    for (const OdGePoint3d& p : {OdGePoint3d(0, 0, 0), {5, 8, 0}, {20, 10, 0}}) {
      OdDgDimPoint point;
      point.position = p;
      point.setText(point.kPrimary, "Weld");
      note->addPoint(point);
    }
    OdDgDimTextInfo text = note->getTextInfo();
    text.textWidth = text.textHeight = 2;
    note->setTextInfo(text);
    OdDgDimGeometry geometry;
    geometry.terminatorWidth = 3;
    note->setGeometry(geometry);
    // The curved leader is what makes many vertices out of the three points.
    note->setInfoFlag(kDimNoteCurvedLeader, true);
    note->setExtraFlag(kDimNoteFrame, 3);
    model->addElement(note);
    const auto frame = odNew<OdDgOle2Frame2d>();
    model->addElement(frame);
    // The frame is already in the model. The pointer still refers to the same element, so the
    // sizes set now are written with it.
    frame->setObjectWidth(4);
    frame->setScales(2, 2);
    design->writeFile(path);
  }
  const Imported imported(path);
  ASSERT_TRUE(imported.ok);
  const QList<const RLeaderEntity*> leaders = imported.all<RLeaderEntity>();
  ASSERT_EQ(leaders.size(), 1);
  // Three points alone would give three vertices; more than ten mean that the curve was followed.
  EXPECT_GT(leaders[0]->getData().countVertices(), 10);
  // The arrow takes its size from the width of the terminator, not from the style.
  EXPECT_NEAR(leaders[0]->getData().getDimaszOverride(), 3, 1e-9);
  ASSERT_EQ(imported.all<RTextEntity>().size(), 1);
  // One polyline is the box around the note, the other stands for the embedded document, which
  // can't be shown itself.
  ASSERT_EQ(imported.all<RPolylineEntity>().size(), 2);
  const RPolylineData& frame = imported.all<RPolylineEntity>()[0]->getData();
  const RVector topLeft = imported.all<RTextEntity>()[0]->getData().getAlignmentPoint();
  // Corner 3 of the box is the upper left one, where the text is anchored. Corner 0 lies the text
  // height of 2 away from it, so the box fits the text closely.
  EXPECT_TRUE(frame.getVertexAt(3).equalsFuzzy(topLeft, 1e-6));
  EXPECT_NEAR(frame.getVertexAt(0).getDistanceTo(topLeft), 2, 1e-6);
  EXPECT_TRUE(imported.messages.texts.join('|').contains("embedded document NOT imported"));
}

// How many entities of each type a block shows, those of the blocks within included.
void count(const RDocument& document, RObject::Id block, QMap<int, int>& counts) {
  for (const RObject::Id id : document.queryBlockEntities(block)) {
    const REntity* entity = document.queryEntityDirect(id);
    // A reference counts as an entity itself before its block is gone through, and a block used
    // twice counts twice. The walk ends only if no block contains itself.
    ++counts[entity->getType()];
    if (const auto* reference = dynamic_cast<const RBlockReferenceEntity*>(entity))
      count(document, reference->getData().getReferencedBlockId(), counts);
  }
}

// The parameter is the name of a sample drawing.
class AttachedDrawing : public testing::TestWithParam<const char*> {};

TEST_P(AttachedDrawing, ShowsWhatItShowsWhenItIsOpenedItself) {
  REQUIRE_SAMPLE(drawing, GetParam());
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("site.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    model->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMeters));
    const auto attachment = OdDgReferenceAttachmentHeader::createObject();
    attachment->setFileName(QFileInfo(drawing).absoluteFilePath());
    // Scale and origin are neither 1 nor 0, so that a place or size that gets lost on the way
    // would show.
    attachment->setScale(2);
    attachment->setMasterOrigin({1000, 0, 0});
    attachment->setDisplayFlag(true);
    model->addElement(attachment);
    design->writeFile(path);
  }
  // The same drawing is imported on its own and through the design. The first gives the expected
  // result for the second.
  const Imported alone(drawing), attached(path);
  ASSERT_TRUE(attached.ok);
  EXPECT_FALSE(attached.messages.texts.join('|').contains("can't be read"));
  const auto references = attached.all<RBlockReferenceEntity>();
  ASSERT_EQ(references.size(), 1);
  QMap<int, int> expected, shown;
  count(alone.document, alone.document.getModelSpaceBlockId(), expected);
  count(attached.document, references[0]->getData().getReferencedBlockId(), shown);
  EXPECT_FALSE(shown.isEmpty());
  // Compares types with their numbers, down through all nested blocks, so that nothing may be
  // missing, doubled or replaced by another kind of entity.
  EXPECT_EQ(shown.toStdMap(), expected.toStdMap());

  // Gives the upper right corner around the lines that lie directly in the block; lines in nested
  // blocks don't count.
  const auto ends = [](const RDocument& document, RObject::Id block) {
    RBox box;
    for (const RObject::Id id : document.queryBlockEntities(block))
      if (const auto* line = dynamic_cast<const RLineEntity*>(document.queryEntityDirect(id)))
        box.growToInclude(line->getBoundingBox());
    return box.c2;
  };
  const RBlockReferenceData& data = references[0]->getData();
  // The corners must agree without the factor of 2: scale and shift belong to the reference, while
  // the entities in the block keep their own coordinates.
  EXPECT_TRUE(ends(attached.document, data.getReferencedBlockId())
                  .equalsFuzzy(ends(alone.document, alone.document.getModelSpaceBlockId())));
  const RVector base = attached.document.queryBlock(data.getReferencedBlockId())->getOrigin();
  // The host puts the block's origin at the position, so the origin times the scale has to come
  // off again. With an origin at 10 and a scale of 2 the position would be 1020, and 1020 - 10 * 2
  // gives the 1000 that was set.
  EXPECT_NEAR(data.getPosition().x - base.x * data.getScaleFactors().x, 1000, 1e-6);
}

INSTANTIATE_TEST_SUITE_P(Samples, AttachedDrawing,
                         testing::Values("r2000.dwg", "r2013.dwg", "r12-text.dxf",
                                         "dwg/multileaders.dwg", "dwg/r2004-hatches.dwg",
                                         "dwg/r2010-pair.dxf", "dwg/r2018-dynamic-blocks.dwg"));

TEST(DgnImport, TheAreasOfAShapeThatIsDrawnKeepBothColors) {
  RDwgServices::init();
  QTemporaryDir folder;
  const QString path = folder.filePath("bent.dgn");
  {
    const OdDgDatabasePtr design = OdDgDatabase::createObject();
    design->initializeNewDatabase(false);
    const auto shape = OdDgShape2d::createObject();
    // The last point repeats the first, which closes the triangle.
    shape->setVertices({{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 0, 0}});
    shape->setFillColorLinkage(4);
    const auto definition = OdDgSharedCellDefinition::createObject();
    definition->setName("Flag");
    definition->add(shape);
    design->addNonModelElement(definition);
    const auto cell = OdDgSharedCellReference::createObject();
    cell->setDefinitionName("Flag");
    // The reference overrides colours with 3, while the shape in the definition is filled with 4.
    // The outline has to follow the reference and the area must keep its own.
    cell->setColorOverride(true);
    cell->setColorIndex(3);
    design->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(cell);
    design->writeFile(path);
  }
  const Imported imported(path);
  const QString block = imported.document.getBlockName(
      imported.all<RBlockReferenceEntity>().at(0)->getData().getReferencedBlockId());
  const QList<const REntity*> pieces = imported.all<REntity>(block);
  // The area comes before the outline, so that the outline is drawn on top of it.
  ASSERT_EQ(pieces.size(), 2);
  EXPECT_EQ(pieces[0]->getColor(), RColor(255, 255, 0));
  EXPECT_EQ(pieces[1]->getColor(), RColor(255, 0, 0));
}

TEST(DgnImport, RealDimensionsShowTheNumbersAndUnitsOfTheirDesign) {
  const struct {
    const char *sample, *block, *label;
  } cases[] = {{"dgn/dimensions-and-tags.dgn", "*Model_Space", "4'-6\""},
               {"dgn/dimensions-and-tags.dgn", "grid", "33'-0\""},  // a shared cell
               {"dgn/section-plan.dgn", "*Model_Space", "14000mm"}};
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.sample);
    const Imported imported(path);
    QStringList labels;
    // A block holds more dimensions than the one looked for, so the labels are collected first,
    // and a failure prints them all.
    for (const RDimRotatedEntity* d : imported.all<RDimRotatedEntity>(c.block))
      labels << d->getData().getMeasurement();
    EXPECT_TRUE(labels.contains(c.label)) << qPrintable(labels.join(' '));
  }
}

TEST(DgnImport, TheTextsOfARealTableHaveTheirOwnColour) {
  REQUIRE_SAMPLE(path, "dgn/table-2.7.dgn");
  const Imported imported(path);
  // The table arrives as a block, so its texts are looked up there and not in the model space.
  const QString block =
      imported.all<RBlockReferenceEntity>().at(0)->getData().getReferencedBlockName();
  const QList<const RTextEntity*> texts = imported.all<RTextEntity>(block);
  ASSERT_EQ(texts.size(), 22);
  EXPECT_EQ(texts[0]->getData().getText(), "Level Name");
  EXPECT_EQ(texts[0]->getColor(), RColor(0, 0, 0));
}

}  // namespace
