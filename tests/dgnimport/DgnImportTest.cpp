// Designs that the tests write themselves, and a real one, become drawings.
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbText.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

using namespace TD_DGN_IMPORT;
using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(DgnImport, LinesKeepPlaceLevelAndSymbology) {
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

  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_TRUE(lines[0]->startPoint().isEqualTo({1, 2, 3}));
  EXPECT_TRUE(lines[0]->endPoint().isEqualTo({11, 2, 3}));
  EXPECT_EQ(lines[0]->layer(), "Walls_new");
  EXPECT_TRUE(lines[0]->color().isByLayer());
  EXPECT_EQ(lines[0]->lineWeight(), OdDb::kLnWtByLayer);
  EXPECT_EQ(lines[0]->linetype(), "ByLayer");
  const auto& layer = *lines[0]->layerId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(layer.color().rgbValue(), 0xFF0000u);
  EXPECT_EQ(layer.lineWeight(), 70);
  EXPECT_EQ(layer.linetypeObjectId().get<OdDbLinetypeTableRecord>()->getName(), "DGN2");
  EXPECT_EQ(layer.description(), "What stands");

  EXPECT_EQ(lines[1]->layer(), "0");
  EXPECT_EQ(lines[1]->color().rgbValue(), 0xFFFF00u);
  EXPECT_EQ(lines[1]->lineWeight(), 120);
  EXPECT_EQ(lines[1]->linetype(), "DGN6");
  EXPECT_DOUBLE_EQ(lines[1]->thickness(), 2);
  EXPECT_EQ(lines[1]->transparency(), 0x0200007Fu);
  EXPECT_EQ(drawing->header().INSUNITS, 4);
  EXPECT_EQ(drawing->header().MEASUREMENT, OdDbDatabase::kMetric);
}

TEST_F(DgnImport, OpensARealSheet) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());
  EXPECT_EQ(drawing->header().INSUNITS, 4);
  EXPECT_EQ(drawing->table(OdDbFields::kLayers)->records().size(), 1u);
  const auto* view =
      drawing->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbViewportTableRecord>();
  // The whole sheet of 841 by 594 mm, seen from above.
  EXPECT_TRUE(view->viewDirection.isEqualTo(OdGeVector3d::kZAxis));
  EXPECT_NEAR(view->viewTwist, 0, 1e-9);
  EXPECT_GT(view->width, 841);
  EXPECT_NEAR(view->centerPoint.x, 841 / 2.0, 100);
  EXPECT_NEAR(view->centerPoint.y, 594 / 2.0, 100);
  EXPECT_EQ(importer->properties()->get<int8_t>("ImportViewIndex"), 1);
}

TEST_F(DgnImport, FailuresLeaveNothingBehind) {
  EXPECT_EQ(import(folder.filePath("missing.dgn")), OdImporter::kUnknownError);
  EXPECT_TRUE(drawing.isNull());
  EXPECT_FALSE(OdDgnImportContext::isImporting());
  EXPECT_TRUE(services.recomputeDimBlocksRequired);
  EXPECT_EQ(OdDgLine3d::rxClass()->getX(OdDgnImportPE::rxClass()), nullptr);

  importer->properties()->putAt("Services", nullptr);
  EXPECT_EQ(import(), OdImporter::kUnknownError);
}

TEST_F(DgnImport, OptionsHaveTheirNamesAndKinds) {
  const OdRxDictionaryPtr options = importer->properties();
  EXPECT_EQ(options->numEntries(), 25u);
  EXPECT_EQ(options->idAt("EraseUnusedResources"), 24u);
  EXPECT_EQ(options->get<int8_t>("XRefImportMode"), 2);
  options->put("XRefImportMode", true);
  EXPECT_EQ(options->get<int8_t>("XRefImportMode"), 1);
  EXPECT_THROW(options->put("ExplodeTextNodes", int8_t(1)), OdError_InvalidVariantType);

  const OdSmartPtr<OdDgnImportLineWeightsMap> weights = options->getAt("LineWeightsMap");
  EXPECT_EQ(weights->setLineWeightAt(3, 7), eInvalidIndex);
  EXPECT_EQ(weights->setLineWeightAt(32, 13), eInvalidIndex);
  EXPECT_EQ(weights->setLineWeightAt(9, 50), eOk);
  addLine({}, {1, 0, 0})->setLineWeight(9);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbLine>()[0]->lineWeight(), 50);
}

TEST_F(DgnImport, SheetsBecomeLayoutsAndOriginsMeet) {
  model->setGlobalOrigin({100, 0, 0});
  addLine({101, 1, 0}, {102, 1, 0});
  for (double x : {1, 2}) {
    const auto sheet = OdDgSheetModel::createObject();
    sheet->setName("Plan/1");
    design->getModelTable()->add(sheet, true);
    sheet->setMasterUnit(initUnitDefinition(30));
    sheet->setSheetWidth(42);
    sheet->setSheetHeight(29.7);
    addLine({}, {x, 0, 0}, sheet);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, IsEmpty());
  EXPECT_TRUE(all<OdDbLine>()[0]->startPoint().isEqualTo({1, 1, 0}));
  const OdDbDictionary& layouts = *drawing->dictionaryNamed("ACAD_LAYOUT");
  double x = 1;
  for (const char* name : {"Plan_1", "Plan_1_1"}) {
    const auto* layout = layouts.getAt(name).get<OdDbLayout>();
    ASSERT_TRUE(layout) << name;
    EXPECT_NEAR(layout->paperWidth, 420, 1e-6);
    const auto lines = all<OdDbLine>(layout->getBlockTableRecordId());
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_NEAR(lines[0]->endPoint().x, x++, 1e-9);
  }
}

TEST_F(DgnImport, AGivenDrawingKeepsWhatItHas) {
  drawing = OdDbDatabase::create();
  const auto old = odNew<OdDbLine>();
  old->setEndPoint({7, 0, 0});
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(old);
  const OdDbObjectId walls = drawing->recordNamed(OdDbFields::kLayers, "Walls");
  addLevel("Walls");
  addLevel("Unused");
  addLine({100, 0, 0}, {101, 0, 0})->setLevelId(addLevel("Used")->elementId());
  model->setGlobalOrigin({100, 0, 0});
  importer->properties()->putAt("Database", drawing);
  importer->properties()->put("EraseUnusedResources", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);

  EXPECT_EQ(old->endPoint(), OdGePoint3d(7, 0, 0)) << "only what is new moves to the origin";
  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_NEAR(lines[1]->endPoint().x, 1, 1e-9);
  EXPECT_EQ(lines[1]->layer(), "Used");
  EXPECT_FALSE(walls.isErased());
  EXPECT_TRUE(drawing->table(OdDbFields::kLayers)->has("0"));
  EXPECT_FALSE(drawing->table(OdDbFields::kLayers)->has("Unused"));
}

TEST_F(DgnImport, TheGoverningViewHides) {
  const auto hidden = addLevel("Hidden"), frozen = addLevel("Frozen");
  frozen->setIsFrozenFlag(true);
  OdDgViewPtr view;
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [&](OdDgView& v) {
      if (v.getIndex() == 2) view = &v;
    });
  });
  view->setShowConstructionsFlag(false);
  view->components()->forEach(kOdDgForWrite, [&](OdDgElement& mask) {
    static_cast<OdDgLevelMask&>(mask).setLevelIsVisible(hidden->getEntryId(), false);
  });
  view = nullptr;
  addLine({}, {1, 0, 0});
  addLine({}, {2, 0, 0})->setLevelId(hidden->elementId());
  addLine({}, {3, 0, 0})->setLevelId(frozen->elementId());
  addLine({}, {4, 0, 0})->setElementClass(OdDgGraphicsElement::kConstruction);
  addLine({}, {5, 0, 0})->setInvisibleOverridable(true);

  importer->properties()->put("ImportViewIndex", int8_t(2));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> seen;
  for (const OdDbLine* line : all<OdDbLine>())
    if (line->isVisible()) seen.push_back(std::round(line->endPoint().x));
  EXPECT_THAT(seen, ElementsAre(1, 3)) << "the layer hides what is frozen";
  EXPECT_EQ(all<OdDbLine>().size(), 5u);

  importer = createDgnImporter();
  importer->properties()->putAt("Services", &services);
  importer->properties()->put("ImportViewIndex", int8_t(2));
  importer->properties()->put("DontImportInvisibleElements", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbLine>().size(), 1u);
}

TEST_F(DgnImport, EqualMultilinesShareAStyle) {
  drawing = OdDbDatabase::create();
  DgnImporter running;
  const OdDgnImportContext::Scope scope(&running);
  OdDgnMLineStyleDescription wall;
  wall.name = "Dashed Double";
  wall.lines = {{0, 3, 0}, {1, 4, 2}};
  wall.justification = wall.kCentered;
  const OdDbObjectId id = createMLineStyle(wall, *drawing, design);
  const auto& style = *id.get<OdDbMlineStyle>();
  EXPECT_EQ(style.name, "DashedDouble");
  EXPECT_EQ(style.elements[0].offset, 0.5);
  EXPECT_EQ(style.elements[1].offset, -0.5);
  EXPECT_EQ(style.elements[1].color.rgbValue(), 0xFF0000u);
  EXPECT_EQ(createMLineStyle(wall, *drawing, design).get<OdDbMlineStyle>()->name, "MLStyle_1");

  EXPECT_EQ(findMLineStyle(wall), id);
  OdDgnMLineStyleDescription other = wall;
  other.lines[0].offset = 2;
  other.lines[1].offset = 3;
  EXPECT_TRUE(findMLineStyle(other).isNull());
  other.justification = other.kToOneSide;
  EXPECT_EQ(findMLineStyle(other), id) << "only the distance counts";
  other.lines[1].colorIndex = 5;
  EXPECT_TRUE(findMLineStyle(other).isNull());
}

// What an element draws, told by the test.
class Sketch : public OdDgGraphicsElement {
  ODDG_ELEMENT(Sketch, OdDgGraphicsElement, OdDgType::kLine, 77)
  std::function<void(OdGiWorldDraw&)> picture;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override {
    picture(draw);
    return true;
  }
};
ODRX_DEFINE(Sketch)

// Elements without a converter of their own.
class DgnExplode : public DgnImport {
 protected:
  DgnExplode() {
    registerDgElement<Sketch>("Sketch");
    drawing = OdDbDatabase::create();
  }
  ~DgnExplode() override { OdRxClass::unregisterClass(Sketch::rxClass()); }
  // The entities that a picture becomes.
  std::vector<const OdDbEntity*> explode(std::function<void(OdGiGeometry&)> picture,
                                         OdGiFillType fill = kOdGiFillNever) {
    const auto sketch = odNew<Sketch>();
    sketch->picture = [&](OdGiWorldDraw& draw) {
      draw.subEntityTraits().set(&OdGiTraits::fillType, fill);
      picture(draw.geometry());
    };
    model->addElement(sketch);
    auto& space = *drawing->getModelSpaceId().get<OdDbBlockTableRecord>();
    for (OdDbObjectId id : space.entities()) id.openObject()->erase();
    const OdDgnImportPEs attached;
    const OdDgnImportContext::Scope scope(nullptr);
    OdDgnImportPE::importElement(*sketch, space);
    return all<OdDbEntity>();
  }
  template <class Entity>
  const Entity& only(const std::vector<const OdDbEntity*>& entities) {
    if (entities.size() != 1 || !entities[0]->isKindOf(Entity::rxClass()))
      throw std::runtime_error("other entities");
    return static_cast<const Entity&>(*entities[0]);
  }
};

TEST_F(DgnExplode, LinesAndAreas) {
  const OdGePoint3d square[] = {{1, 1, 5}, {4, 1, 5}, {4, 3, 5}, {1, 3, 5}, {0, 2, 5}, {1, 1, 5}};
  const auto& closed = only<OdDbPolyline>(explode([&](OdGiGeometry& g) { g.polyline(6, square); }));
  EXPECT_TRUE(closed.isClosed());
  EXPECT_EQ(closed.numVerts(), 5);
  EXPECT_EQ(closed.elevation(), 5);
  EXPECT_EQ(closed.getPointAt(1), square[1]);

  const OdGePoint3d twisted[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}};
  int vertices = 0;
  only<OdDb3dPolyline>(explode([&](OdGiGeometry& g) {
    g.polyline(4, twisted);
  })).forEachVertex<OdDb3dPolylineVertex>([&](const OdDb3dPolylineVertex&) { ++vertices; });
  EXPECT_EQ(vertices, 4);

  const auto fill = [&](int count) {
    return explode([&](OdGiGeometry& g) { g.polygon(count, square); }, kOdGiFillAlways);
  };
  const auto& triangle = only<OdDbSolid>(fill(3));
  EXPECT_EQ(triangle.getPointAt(2), square[2]);
  EXPECT_EQ(triangle.getPointAt(3), square[2]);
  EXPECT_EQ(only<OdDbHatch>(fill(5)).getLoopAt(0).vertices.size(), 5u);
}

TEST_F(DgnExplode, ArcsStayArcsUnlessTheyAreTransformed) {
  const auto arc = [](double sweep, OdGiArcType type = kOdGiArcSimple) {
    return [=](OdGiGeometry& g) {
      g.circularArc({1, 2, 3}, 5, -OdGeVector3d::kZAxis, OdGeVector3d::kYAxis, sweep, type);
    };
  };
  const auto& quarter = only<OdDbArc>(explode(arc(-kPi / 2)));
  // Seen from below, X leads to the left.
  EXPECT_EQ(quarter.normal(), -OdGeVector3d::kZAxis);
  EXPECT_NEAR(quarter.startAngle(), 0, 1e-12);
  EXPECT_NEAR(quarter.endAngle(), kPi / 2, 1e-12);
  EXPECT_TRUE(quarter.center().isEqualTo({1, 2, 3}));
  EXPECT_EQ(only<OdDbCircle>(explode(arc(-k2Pi))).radius(), 5);

  const auto sector = explode(arc(1, kOdGiArcSector));
  ASSERT_EQ(sector.size(), 2u);
  EXPECT_EQ(static_cast<const OdDbHatch*>(sector[1])->getLoopAt(0).edges.size(), 3u);

  const auto& moved = only<OdDbPolyline>(explode([&](OdGiGeometry& g) {
    const OdGiPushedTransform move(g, OdGeMatrix3d::translation({100, 0, 0}));
    arc(k2Pi)(g);
  }));
  OdGeExtents3d extents;
  moved.getGeomExtents(extents);
  EXPECT_NEAR(extents.min.x, 96, 0.1);
  EXPECT_NEAR(extents.max.y, 7, 0.1);
}

TEST_F(DgnExplode, ShellsBecomeMeshes) {
  // A cube with a pentagon in place of one of its faces.
  const OdGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},  {0, 0, 1},
                                {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {0.5, 2, 1}};
  const int faces[] = {4, 0, 1, 2, 3, 4, 0, 1, 5, 4, 5, 4, 5, 6, 8, 7};
  const auto& mesh = only<OdDbPolyFaceMesh>(
      explode([&](OdGiGeometry& g) { g.shell(9, points, std::size(faces), faces); }));
  int vertices = 0, records = 0, hidden = 0;
  mesh.forEachVertex<OdDbPolyFaceMeshVertex>([&](const auto&) { ++vertices; });
  mesh.forEachVertex<OdDbFaceRecord>([&](const OdDbFaceRecord& face) {
    ++records;
    for (int i = 0; i < 4; ++i) hidden += face.getVertexAt(i) < 0;
  });
  EXPECT_EQ(vertices, 9);
  EXPECT_EQ(records, 2 + 3);
  EXPECT_EQ(hidden, 4) << "two diagonals, each of two triangles";

  // More vertices than one mesh can number.
  constexpr int kRows = 200;
  std::vector<OdGePoint3d> grid;
  for (int i = 0; i < kRows * kRows; ++i) grid.push_back({double(i / kRows), double(i % kRows), 0});
  const OdGiFaceData colored{{1}, {}, {}, {}, {}, {}, {}, {}};
  const auto parts =
      explode([&](OdGiGeometry& g) { g.mesh(kRows, kRows, grid.data(), nullptr, &colored); });
  ASSERT_EQ(parts.size(), 2u);
  int pieces = 0;
  for (const OdDbEntity* part : parts)
    static_cast<const OdDbPolyFaceMesh*>(part)->forEachVertex<OdDbFaceRecord>(
        [&](const auto&) { ++pieces; });
  EXPECT_EQ(pieces, (kRows - 1) * (kRows - 1));

  // A list that tells more than there is.
  const int wrong[] = {3, 0, 1, 77, 3, 0, 1, 2, 100, 1};
  EXPECT_EQ(explode([&](OdGiGeometry& g) { g.shell(9, points, std::size(wrong), wrong); }).size(),
            1u);
}

TEST_F(DgnExplode, TextsHaveTheirFontInThemselves) {
  OdGiTextStyle style;
  style.typeface = "Arial";
  style.bold = true;
  style.textSize = 2;
  style.obliquingAngle = kPi / 6;
  style.underlined = true;
  const auto text = [&](const OdString& string) {
    return [&style, string](OdGiGeometry& g) {
      const OdGiPushedTransform twice(g, OdGeMatrix3d::scaling(OdGeScale3d(2)));
      g.text({1, 2, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kYAxis, string, false, &style);
    };
  };
  const auto& lines = only<OdDbMText>(explode(text("{a}  ")));
  EXPECT_EQ(lines.contents(),
            "\\fArial|b1|i0|c0|p0;\\W1.0000000000;\\T1.0000000000;\\Q30.0000000000;\\o\\L\\{a\\}");
  EXPECT_TRUE(lines.location().isEqualTo({2, 4, 0}));
  EXPECT_NEAR(lines.rotation(), kPi / 2, 1e-12);
  EXPECT_NEAR(lines.textHeight(), 4, 1e-12);
  EXPECT_THAT(explode(text("   ")), IsEmpty());

  style.backwards = true;
  const auto& line = only<OdDbText>(explode(text("back")));
  EXPECT_TRUE(line.isMirroredInX());
  EXPECT_EQ(line.textString(), "%%Uback");
}

}  // namespace
