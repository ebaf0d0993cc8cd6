// Designs that the tests write themselves, and a real one, become drawings.
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbRecords.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DGN_IMPORT;
using testing::ElementsAre;
using testing::IsEmpty;

// One line takes its symbology from its level and must arrive as ByLayer, the other has values of
// its own. Together they tell an inherited value from one that was merely copied onto the line.
TEST_F(DgnImport, LinesKeepPlaceLevelAndSymbology) {
  // A bar can't stay in the name of a layer, so the import puts an underscore in its place and the
  // layer is looked up as Walls_new.
  const auto walls = addLevel("Walls|new");
  walls->setElementColorIndex(3);
  walls->setElementLineWeight(5);
  walls->setElementLineStyleEntryId(2);
  walls->setDescription("What stands");
  const auto byLevel = addLine({1, 2, 3}, {11, 2, 3});
  byLevel->setLevelId(walls->elementId());
  byLevel->setColorIndex(kDgByLevel);
  byLevel->setLineWeight(kDgByLevel);
  byLevel->setLineStyleEntryId(kDgLineStyleByLevel);
  const auto own = addLine({0, 0, 0}, {0, 5, 0});
  own->setColorIndex(4);
  own->setLineWeight(9);
  own->setLineStyleEntryId(6);
  own->setThickness(2);
  own->setTransparency(0.5);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());

  // The entities come in the order in which the design got them, so lines[0] is the one by level
  // and lines[1] the one with its own values.
  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0]->startPoint().isEqualTo({1, 2, 3}));
  EXPECT_TRUE(lines[0]->endPoint().isEqualTo({11, 2, 3}));
  EXPECT_EQ(lines[0]->layer(), "Walls_new");
  EXPECT_TRUE(lines[0]->color().isByLayer());
  EXPECT_EQ(lines[0]->lineWeight(), OdDb::kLnWtByLayer);
  EXPECT_EQ(lines[0]->linetype(), "ByLayer");
  // What the level held must now be on the layer: color 3 is red, weight 5 is 70 hundredths of a
  // millimetre, and line style 2 is the linetype DGN2.
  const auto& layer = *lines[0]->layerId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(layer.color().rgbValue(), 0xFF0000u);
  EXPECT_EQ(layer.lineWeight(), 70);
  EXPECT_EQ(layer.linetypeObjectId().get<OdDbLinetypeTableRecord>()->getName(), "DGN2");
  EXPECT_EQ(layer.description(), "What stands");

  // addLine() puts a line on the default level, which becomes layer 0.
  EXPECT_EQ(lines[1]->layer(), "0");
  // Here the numbers go to the line itself: color 4 is yellow, weight 9 is 1.20 mm, style 6 is
  // DGN6.
  EXPECT_EQ(lines[1]->color().rgbValue(), 0xFFFF00u);
  EXPECT_EQ(lines[1]->lineWeight(), 120);
  EXPECT_EQ(lines[1]->linetype(), "DGN6");
  EXPECT_DOUBLE_EQ(lines[1]->thickness(), 2);
  // The low byte is the opacity: half of 255 is 127.5, cut to 127 or 0x7F.
  EXPECT_EQ(lines[1]->transparency(), 0x0200007Fu);
  // INSUNITS 4 stands for millimetres, the master unit that the fixture gives to the model.
  EXPECT_EQ(drawing->header().INSUNITS, 4);
  EXPECT_EQ(drawing->header().MEASUREMENT, OdDbDatabase::kMetric);
}

TEST_F(DgnImport, OpensARealSheet) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());
  EXPECT_EQ(drawing->header().INSUNITS, 4);
  // A drawing has layer 0 in any case, so a count of one means that no level of the sheet added
  // another.
  EXPECT_EQ(drawing->table(OdDbFields::kLayers)->records().size(), 1u);
  // The record named *Active holds the view with which the drawing opens.
  const auto* view =
      drawing->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbViewportTableRecord>();
  // The whole sheet of 841 by 594 mm, seen from above.
  EXPECT_TRUE(view->viewDirection.isEqualTo(OdGeVector3d::kZAxis));
  EXPECT_NEAR(view->viewTwist, 0, 1e-9);
  // The view must be wider than the sheet to show it whole. Its middle is checked roughly, since a
  // view may have more room on one side: x may lie between 320.5 and 520.5.
  EXPECT_GT(view->width, 841);
  EXPECT_NEAR(view->centerPoint.x, 841 / 2.0, 100);
  EXPECT_NEAR(view->centerPoint.y, 594 / 2.0, 100);
  EXPECT_EQ(importer->properties()->get<int8_t>("ImportViewIndex"), 1);
}

// Whoever shows it from above instead turns to the target, and the middle of the view's depth may
// be far from everything. That depth ends only where the view clips.
TEST_F(DgnImport, AViewFromTheFrontOpensAtWhatItShows) {
  addLine({1020, 500, 20}, {1030, 510, 30});  // beside its middle
  const struct {
    // Half the depth of the view's box, which reaches from -depth to depth around y = 0 of the
    // design.
    double depth;
    // Without clipping at the back, what lies behind the box still shows, so the box must not
    // limit the target.
    bool clipsBack;
    // Where the target must lie. The line has its middle at y = 505, behind a box of depth 100. If
    // that box clips, the target stops at its back, y = 100.
    double y;
  } cases[] = {{5000, false, 505}, {100, false, 505}, {100, true, 100}};
  for (const auto& c : cases) {
    // The views of the group are all set alike, so the result doesn't depend on which of them the
    // import opens.
    design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
        kOdDgForWrite, [&c](OdDgView& view) {
          // This turn makes the height z the view's upward axis and -y its depth. The line, at y
          // 500 to 510, thus lies at -500 to -510 in the box that is set next.
          view.setRotation(OdGeMatrix3d::rotation(-kPi / 2, OdGeVector3d::kXAxis));
          view.setExtents({{900, -100, -c.depth}, {1100, 100, c.depth}});
          view.setUseBackClippingFlag(c.clipsBack);
        });
    // The run before left its drawing in this option, and a drawing that is given there is added
    // to. Null makes the import begin a new one.
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    const auto* view =
        drawing->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbViewportTableRecord>();
    // The direction goes from the target to the eye, so a view from the front has -y.
    EXPECT_TRUE(view->viewDirection.isEqualTo({0, -1, 0}, 1e-9));
    // The tolerance admits any place along the line, whose y goes from 500 to 510, but not the
    // middle of the box at 0.
    EXPECT_NEAR(view->target.y, c.y, 6);
  }
}

// One named view shows the active model, the other a model that stays behind because the drawing
// holds a single one. A view of something that didn't arrive would show nothing, so it must be
// missing.
TEST_F(DgnImport, NamedViewsShowWhatTheDrawingHolds) {
  // The active model needs content, or the import would take the model Detail in its place.
  addLine({}, {1, 0, 0});
  const auto detail = OdDgModel::createObject();
  detail->setName("Detail");
  design->getModelTable()->add(detail, true);
  addLine({}, {1, 0, 0}, detail);
  for (const OdDgModelPtr& seen : {model, detail}) {
    const auto view = OdDgView::createObject();
    // Linkage 1 carries the name under which the view is looked up in the drawing below.
    view->setStringLinkage(1, seen == model ? "Plan" : "Detail");
    view->setIsNamedFlag(true);
    view->setModelNumber(seen->getEntryId());
    OdDgNamedViewTable(*design).add(view);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbSymbolTable& views = *drawing->table(OdDbFields::kViews);
  EXPECT_FALSE(views.has("Detail"));
  const auto* plan = views.getAt("Plan").get<OdDbViewTableRecord>();
  ASSERT_TRUE(plan);
  // The view shows a design model and no sheet, so it belongs to model space.
  EXPECT_FALSE(plan->isPaperspaceView);
}

// A run changes state outside the importer: the mark that an import is under way, a switch of the
// host services and the extension on the element classes. After a file that can't be opened, each
// of them must be as it is at rest, or later work in the process would meet the leftovers.
TEST_F(DgnImport, FailuresLeaveNothingBehind) {
  EXPECT_EQ(import(folder.filePath("missing.dgn")), OdImporter::kUnknownError);
  // import() fetches the drawing from the options after a failure too, so this shows that no
  // half-filled one was left there.
  EXPECT_TRUE(drawing.isNull());
  EXPECT_FALSE(OdDgnImportContext::isImporting());
  EXPECT_TRUE(services.recomputeDimBlocksRequired);
  // The extension must be off the class again, not merely unused.
  EXPECT_EQ(OdDgLine3d::rxClass()->getX(OdDgnImportPE::rxClass()), nullptr);

  // The design that import() writes is good, so the missing services alone make this run fail.
  importer->properties()->putAt("Services", nullptr);
  EXPECT_EQ(import(), OdImporter::kUnknownError);
}

TEST_F(DgnImport, OptionsHaveTheirNamesAndKinds) {
  const OdRxDictionaryPtr options = importer->properties();
  // The ids count from 0, so the last of 25 options has 24.
  EXPECT_EQ(options->numEntries(), 25u);
  EXPECT_EQ(options->idAt("EraseUnusedResources"), 24u);
  EXPECT_EQ(options->get<int8_t>("XRefImportMode"), 2);
  // A bool is accepted for the small integer and stored as 1, but an int8_t isn't accepted for
  // ExplodeTextNodes below.
  options->put("XRefImportMode", true);
  EXPECT_EQ(options->get<int8_t>("XRefImportMode"), 1);
  EXPECT_THROW(options->put("ExplodeTextNodes", int8_t(1)), OdError_InvalidVariantType);
  // The set of options is fixed: values may change, but an entry can't be taken out.
  EXPECT_THROW(options->remove("DgnPath"), OdError);
  EXPECT_TRUE(options->has("DgnPath"));

  const OdSmartPtr<OdDgnImportLineWeightsMap> weights = options->getAt("LineWeightsMap");
  // Either argument can be refused, with the same code: 7 is no line weight that a drawing knows,
  // while 13 is one, but the weights of a design end at 31.
  EXPECT_EQ(weights->setLineWeightAt(3, 7), eInvalidIndex);
  EXPECT_EQ(weights->setLineWeightAt(32, 13), eInvalidIndex);
  EXPECT_EQ(weights->setLineWeightAt(9, 50), eOk);
  // Without the map weight 9 would become 120, as in the first test, so 50 shows that the entry
  // was used.
  addLine({}, {1, 0, 0})->setLineWeight(9);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbLine>()[0]->lineWeight(), 50);
}

// Two sheets of the same name become two layouts, while the design model goes to model space. The
// end of each sheet's line, 1 or 2, tells whether a layout got the content of its own sheet.
TEST_F(DgnImport, SheetsBecomeLayoutsAndOriginsMeet) {
  // The global origin of the model becomes the origin of the drawing, so the line that starts at x
  // = 101 starts at 1.
  model->setGlobalOrigin({100, 0, 0});
  addLine({101, 1, 0}, {102, 1, 0});
  for (double x : {1, 2}) {
    const auto sheet = OdDgSheetModel::createObject();
    // The slash is replaced and the second name made different by a suffix, which gives Plan_1 and
    // Plan_1_1.
    sheet->setName("Plan/1");
    design->getModelTable()->add(sheet, true);
    // The sheet is in centimetres and the model in millimetres, so a mix-up of the two shows as a
    // factor of ten.
    sheet->setMasterUnit(initUnitDefinition(OdDgUnitCode::kCentimeters));
    sheet->setSheetWidth(41.5);
    sheet->setSheetHeight(29.7);
    sheet->setSheetOrigin({5, 6});
    sheet->setAnnotationScale(2);
    addLine({}, {x, 0, 0}, sheet);
    const auto view = OdDgView::createObject();
    view->setStringLinkage(1, x == 1 ? "First" : "Second");
    view->setIsNamedFlag(true);
    view->setModelNumber(sheet->getEntryId());
    OdDgNamedViewTable(*design).add(view);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());
  EXPECT_TRUE(all<OdDbLine>()[0]->startPoint().isEqualTo({1, 1, 0}));
  const OdDbDictionary& layouts = *drawing->dictionaryNamed("ACAD_LAYOUT");
  double x = 1;
  for (const char* name : {"Plan_1", "Plan_1_1"}) {
    const auto* layout = layouts.getAt(name).get<OdDbLayout>();
    ASSERT_TRUE(layout) << name;
    // The sheet is 415 by 297 mm, which is no standard paper. It gets A3, and the scale below
    // takes up the difference.
    EXPECT_EQ(layout->paperWidth, 420);
    EXPECT_EQ(layout->paperSizeName, "ISO_A3_(420.00_x_297.00_MM)");
    EXPECT_TRUE(layout->limMin.isEqualTo({5, 6}));
    // The limits are in units of the sheet, with its size multiplied by the annotation scale: 41.5
    // * 2 = 83 and 29.7 * 2 = 59.4, counted from the sheet's origin.
    EXPECT_TRUE(layout->limMax.isEqualTo({5 + 83, 6 + 59.4}));
    // 420 mm of paper carry 83 units, about 5.06 mm for each.
    EXPECT_DOUBLE_EQ(layout->scaleNumerator / layout->scaleDenominator, 420 / 83.0);
    // The corner of the sheet at x = 5 must meet the corner of the paper, so the plot moves back
    // by 5 units at that scale, about 25.3 mm.
    EXPECT_NEAR(layout->plotOrigin.x, -5 * 420 / 83.0, 1e-9);
    const auto lines = all<OdDbLine>(layout->getBlockTableRecordId());
    ASSERT_EQ(lines.size(), 1u);
    // The expected end goes up with each layout: 1 in the first, 2 in the second.
    EXPECT_NEAR(lines[0]->endPoint().x, x++, 1e-9);
  }
  // A view of a sheet belongs to paper space and must name the layout of its own sheet, here the
  // second one.
  const auto* view = drawing->table(OdDbFields::kViews)->getAt("Second").get<OdDbViewTableRecord>();
  EXPECT_TRUE(view->isPaperspaceView);
  EXPECT_EQ(view->layout, layouts.getAt("Plan_1_1"));
}

// The sheet is 420 wide and turned by 90 degrees, so it takes 297 across. Paper and limits must
// both follow the turn, or the scale would not stay 1.
TEST_F(DgnImport, ATurnedSheetHasItsPaperOnItsSide) {
  const auto sheet = OdDgSheetModel::createObject();
  sheet->setName("Plan");
  design->getModelTable()->add(sheet, true);
  sheet->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  sheet->setSheetWidth(420);
  sheet->setSheetHeight(297);
  sheet->setSheetRotation(kPi / 2);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto* layout = drawing->dictionaryNamed("ACAD_LAYOUT")->getAt("Plan").get<OdDbLayout>();
  EXPECT_EQ(layout->paperWidth, 297);
  EXPECT_NEAR(layout->limMax.x - layout->limMin.x, 297, 1e-9);
  EXPECT_NEAR(layout->scaleNumerator / layout->scaleDenominator, 1, 1e-9);
}

TEST_F(DgnImport, ModelsThatDoNotArriveAreTold) {
  // Of these, Cellar and Roof are losses to report. Empty has nothing to lose, Helper is hidden,
  // and Shown is attached to the model that arrives.
  for (const char* name : {"Cellar", "Empty", "Roof", "Shown", "Helper"}) {
    const auto other = OdDgModel::createObject();
    other->setName(name);
    other->setHiddenFlag(other->getName() == "Helper");
    design->getModelTable()->add(other, true);
    if (other->getName() != "Empty") addLine({}, {1, 0, 0}, other);
  }
  // The attachment also gives the active model some content. Were that model empty, Cellar would
  // be taken instead and drop out of the message.
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  attachment->setModelName("Shown");
  model->addElement(attachment);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(
      messages(),
      ElementsAre(
          "design models \"Cellar\", \"Roof\" NOT imported: a drawing holds only one model"));
}

// The active model holds nothing, so the first other model with content, Cellar, takes its place.
// Empty comes before it and must be passed over, and Roof remains as the one loss.
TEST_F(DgnImport, AnEmptyActiveModelGivesWayToOneThatHoldsTheDesign) {
  for (const char* name : {"Empty", "Cellar", "Roof"}) {
    const auto other = OdDgModel::createObject();
    other->setName(name);
    design->getModelTable()->add(other, true);
    // The active model is in millimetres, so metres in the drawing prove that the units come from
    // the chosen model.
    other->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMeters));
    if (other->getName() != "Empty") addLine({}, {1, 0, 0}, other);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbLine>().size(), 1u);
  EXPECT_EQ(drawing->header().INSUNITS, 6) << "metres, as the model";
  EXPECT_THAT(messages(),
              ElementsAre("design model \"Roof\" NOT imported: a drawing holds only one model"));
}

TEST_F(DgnImport, ARealDesignTellsItsLossesInWords) {
  REQUIRE_SAMPLE(path, "dgn/station/PointCloud.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  // The list is compared as a whole, so a second message of any kind fails the test too.
  EXPECT_THAT(messages(),
              ElementsAre("1 object of another program has no picture and is NOT imported"));
}

// The import adds to a drawing that has content, a layer and units. It may move, erase or change
// what it brought, but not what was there.
TEST_F(DgnImport, AGivenDrawingKeepsWhatItHas) {
  drawing = OdDbDatabase::create();
  const auto old = odNew<OdDbLine>();
  old->setEndPoint({7, 0, 0});
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(old);
  // Nothing lies on this layer, yet it was there before the import, so erasing unused resources
  // must spare it.
  const OdDbObjectId walls = drawing->recordNamed(OdDbFields::kLayers, "Walls");
  // The drawing is in feet and the design in millimetres. The drawing keeps its unit, and the
  // lengths arrive as they are: 101 - 100 = 1.
  drawing->set(&OdDbHeader::INSUNITS, 2);
  // This level has the name of a layer that exists, Unused has no element, and Used has one. That
  // covers the cases in which a layer is met, erased or kept.
  addLevel("Walls");
  addLevel("Unused");
  addLine({100, 0, 0}, {101, 0, 0})->setLevelId(addLevel("Used")->elementId());
  model->setGlobalOrigin({100, 0, 0});
  importer->properties()->putAt("Database", drawing);
  importer->properties()->put("EraseUnusedResources", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);

  EXPECT_EQ(old->endPoint(), OdGePoint3d(7, 0, 0)) << "only what is new moves to the origin";
  const auto lines = all<OdDbLine>();
  // The old line comes first, the imported one after it.
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_NEAR(lines[1]->endPoint().x, 1, 1e-9);
  EXPECT_EQ(lines[1]->layer(), "Used");
  EXPECT_FALSE(walls.isErased());
  EXPECT_EQ(drawing->header().INSUNITS, 2);
  EXPECT_TRUE(drawing->table(OdDbFields::kLayers)->has("0"));
  EXPECT_FALSE(drawing->table(OdDbFields::kLayers)->has("Unused"));
}

// The end x of each line is its number, by which the checks below recognize it. Elements that the
// view hides still arrive but are marked as invisible, unless their layer already does the hiding.
TEST_F(DgnImport, TheGoverningViewHides) {
  const auto hidden = addLevel("Hidden"), mixed = addLevel("Mixed"), frozen = addLevel("Frozen");
  frozen->setIsFrozenFlag(true);
  OdDgViewPtr view;
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [&](OdDgView& v) {
      // View 2 alone is changed, so the results can't come from another view of the group.
      if (v.getIndex() == 2) view = &v;
    });
  });
  view->setShowConstructionsFlag(false);
  view->components()->forEach(kOdDgForWrite, [&](OdDgElement& mask) {
    for (const auto& level : {hidden, mixed})
      static_cast<OdDgLevelMask&>(mask).setLevelIsVisible(level->getEntryId(), false);
  });
  // The view was opened for writing, so it is let go before the design is written.
  view = nullptr;
  addLine({}, {1, 0, 0});
  addLine({}, {2, 0, 0})->setLevelId(hidden->elementId());
  addLine({}, {3, 0, 0})->setLevelId(frozen->elementId());
  addLine({}, {4, 0, 0})->setElementClass(OdDgGraphicsElement::kConstruction);
  addLine({}, {5, 0, 0})->setInvisibleOverridable(true);
  // Nothing in this test switches this class off, but the line must not show either.
  addLine({}, {6, 0, 0})->setElementClass(OdDgGraphicsElement::kLinearPatterned);
  addLine({}, {7, 0, 0})->setLevelId(mixed->elementId());
  const auto invisible = addLine({}, {8, 0, 0});
  invisible->setLevelId(mixed->elementId());
  invisible->setInvisibleOverridable(true);

  importer->properties()->put("ImportViewIndex", int8_t(2));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> seen;
  for (const OdDbLine* line : all<OdDbLine>())
    if (line->isVisible()) seen.push_back(std::round(line->endPoint().x));
  EXPECT_THAT(seen, ElementsAre(1, 2, 3)) << "layers hide what is frozen or hidden as a whole";
  const auto isOff = [this](const char* layer) {
    return drawing->recordNamed(OdDbFields::kLayers, layer).get<OdDbLayerTableRecord>()->isOff();
  };
  EXPECT_TRUE(isOff("Hidden"));
  EXPECT_FALSE(isOff("Mixed"));
  // Hiding drops nothing: the eight lines are in the drawing.
  EXPECT_EQ(all<OdDbLine>().size(), 8u);

  // A new importer has no drawing from the first run and none of its options, so the services must
  // be given again.
  importer = createDgnImporter();
  importer->properties()->putAt("Services", &services);
  importer->properties()->put("ImportViewIndex", int8_t(2));
  importer->properties()->put("DontImportInvisibleElements", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbLine>().size(), 1u);
}

TEST_F(DgnImport, TheViewsThatWereOpenLastGovern) {
  // A second group of views exists beside the active one and hides constructions. The header of
  // the design names the group that governs, and the loop points it at each in turn.
  const auto last = design->getViewGroupTable()->createViewGroupForModel(*model);
  last->forEachView(kOdDgForWrite, [](OdDgView& view) { view.setShowConstructionsFlag(false); });
  addLine({}, {1, 0, 0})->setElementClass(OdDgGraphicsElement::kConstruction);
  const std::pair<OdDgElementId, bool> cases[] = {{last->elementId(), false},
                                                  {design->getActiveViewGroupId(), true}};
  for (const auto& [group, isSeen] : cases) {
    design->openDesignFileHeader(kOdDgForWrite)->setActiveViewGroupHandle(group.getHandle());
    importer->properties()->putAt("Database", nullptr);
    // With -1 the caller names no view, so the choice stays with the design.
    importer->properties()->put("ImportViewIndex", int8_t(-1));
    ASSERT_EQ(import(), OdImporter::kSuccess);
    // The construction line arrives under both groups; what differs is whether it shows.
    ASSERT_EQ(all<OdDbLine>().size(), 1u);
    EXPECT_EQ(all<OdDbLine>()[0]->isVisible(), isSeen);
  }
}

// createMLineStyle() makes a new style at each call, while findMLineStyle() looks for one that was
// made and fits. A caller that wants to share styles has to search first.
TEST_F(DgnImport, EqualMultilinesShareAStyle) {
  drawing = OdDbDatabase::create();
  DgnImporter running;
  // findMLineStyle() gets no drawing, so it relies on the import under way for the styles made so
  // far. The test opens that scope itself.
  const OdDgnImportContext::Scope scope(&running);
  OdDgnMLineStyleDescription wall;
  wall.name = "Dashed Double";
  wall.lines = {{0, 3, 0}, {1, 4, 2}};
  wall.justification = wall.kCentered;
  const OdDbObjectId id = createMLineStyle(wall, *drawing, design);
  const auto& style = *id.get<OdDbMlineStyle>();
  EXPECT_EQ(style.name, "DashedDouble");
  // Centred lines are counted from their middle: 0 and 1 become -0.5 and 0.5. The greater offset
  // comes first, so the first line of the description, which is red, is the second element.
  EXPECT_EQ(style.elements[0].offset, 0.5);
  EXPECT_EQ(style.elements[1].offset, -0.5);
  EXPECT_EQ(style.elements[1].color.rgbValue(), 0xFF0000u);
  // The name is taken by now, so the second style gets a made-up one.
  EXPECT_EQ(createMLineStyle(wall, *drawing, design).get<OdDbMlineStyle>()->name, "MLStyle_1");

  EXPECT_EQ(findMLineStyle(wall), id);
  OdDgnMLineStyleDescription other = wall;
  // Lines at 2 and 3 are as far apart as at 0 and 1, but in a centred description the shift counts
  // and no style fits. To one side it doesn't, and the first style is found.
  other.lines[0].offset = 2;
  other.lines[1].offset = 3;
  EXPECT_TRUE(findMLineStyle(other).isNull());
  other.justification = other.kToOneSide;
  EXPECT_EQ(findMLineStyle(other), id) << "only the distance counts";
  // The offsets still fit, so the color alone rules the style out.
  other.lines[1].colorIndex = 5;
  EXPECT_TRUE(findMLineStyle(other).isNull());
}

}  // namespace
