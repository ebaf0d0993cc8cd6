// Elements that arrive as what they draw.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

using namespace TD_DGN_IMPORT;
using testing::ElementsAre;
using testing::IsEmpty;

using ExplodedElements = ElementImport;

// A view setting, a line weight and palette colors pass through a whole import: weight 5 arrives
// as 70, and indices 3 and 4 arrive as 1 and 2.
TEST_F(ExplodedElements, FacesKeepTheirWeightAndTheColorsOfThePalette) {
  OdDgMeshFaceLoops::Faces faces;
  faces.points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 1}};
  faces.useColorIndices = true;
  for (int color : {3, 4}) {
    auto& loop = faces.loops.emplace_back();
    // Color 3 gives the corners 0, 1, 2 and color 4 gives 0, 2, 3. The two triangles share the
    // edge from 0 to 2, and each has one color at all its corners.
    for (int point : {0, color - 2, color - 1}) {
      loop.emplace_back().pointIndex = point;
      loop.back().colorIndex = color;
    }
  }
  const auto mesh = add<OdDgMeshFaceLoops>();
  mesh->setFaces(faces);
  mesh->setLineWeight(5);
  // The groups are only read, while their views are opened for writing, since the flag belongs to
  // the view. The drawing's LWDISPLAY is expected to follow it.
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [](OdDgView& v) { v.setShowLineWeightsFlag(false); });
  });
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_FALSE(drawing->header().LWDISPLAY);
  EXPECT_EQ(all<OdDbPolyFaceMesh>().at(0)->lineWeight(), 70);
  std::vector<int> colors;
  all<OdDbPolyFaceMesh>().at(0)->forEachLoop(
      [&](const auto& face) { colors.push_back(face.look.color().colorIndex()); });
  EXPECT_THAT(colors, ElementsAre(1, 2)) << "red and yellow";
}

TEST_F(ExplodedElements, TheShapesOfASolidAreAreas) {
  // An L of 4 by 1 with 1 by 2 on top, so its area is 4 + 2 = 6. The notch at (1, 1) makes it
  // concave, and the last point repeats the first to close the shape.
  const OdGePoint3dArray corners{{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {1, 1, 0},
                                 {1, 3, 0}, {0, 3, 0}, {0, 0, 0}};
  const auto solid = add<OdDgCellHeader3d>();
  solid->setName("Smart Solid");
  // Made with odNew instead of add(), which would put the shape into the model beside the cell.
  // That is why the level has to be set here by hand.
  const auto side = odNew<OdDgShape3d>();
  side->setLevelEntryId(kDgDefaultLevel);
  side->setVertices(corners);
  solid->add(side);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto meshes = all<OdDbPolyFaceMesh>(all<OdDbBlockReference>().at(0)->blockTableRecord());
  ASSERT_EQ(meshes.size(), 1u);
  std::vector<OdDbEntityPtr> faces;
  meshes[0]->explode(faces);
  double area = 0;
  // Half the length of a cross product is the area of a triangle. Lengths have no sign, so
  // triangles that overlap or cover the notch would raise the sum above 6, and a face with a
  // fourth corner of its own would be counted only in part.
  for (const OdSmartPtr<OdDbFace> face : faces)
    area += (face->getVertexAt(1) - face->getVertexAt(0))
                .cross(face->getVertexAt(2) - face->getVertexAt(0))
                .length() /
            2;
  EXPECT_NEAR(area, 6, 1e-6);
}

TEST_F(ExplodedElements, FieldsInTextsHaveNoGreyBoxes) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Title");
  const auto text = odNew<OdDgText3d>();
  text->setHeightMultiplier(1000);
  text->setLengthMultiplier(1000);
  text->setText("Sheet 7");
  // This attribute marks the text as holding a field. The text is otherwise ordinary, so anything
  // drawn besides it would come from the field.
  text->addXAttribute(odNew<OdDgTextFieldXAttribute>().get());
  definition->add(text);
  design->addNonModelElement(definition);
  const auto cell = add<OdDgSharedCellReference>();
  cell->setDefinitionName("Title");
  cell->setColorOverride(true);  // so it is drawn
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // ElementsAre compares the whole list, so a box behind the text would fail the test as a second
  // entity.
  EXPECT_THAT(kinds(all<OdDbBlockReference>().at(0)->blockTableRecord()), ElementsAre("MText"));
}

TEST_F(ExplodedElements, TextNodesHaveNoCrossesAndNumbers) {
  // Text nodes are switched on in the views of the active group, so that the missing cross and
  // number can't be put down to a view that hides them.
  design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
      kOdDgForWrite, [](OdDgView& view) { view.setShowTextNodesFlag(true); });
  const auto definition = odNew<OdDgSharedCellDefinition>();
  definition->setName("Title");
  const auto node = odNew<OdDgTextNode3d>();
  const auto text = odNew<OdDgText3d>();
  // The list needs its type spelled out, because the two pointers have different classes and
  // braces alone give no common base.
  for (OdDgTextBase* part : std::initializer_list<OdDgTextBase*>{node.get(), text.get()}) {
    part->setHeightMultiplier(1000);
    part->setLengthMultiplier(1000);
  }
  text->setText("Sheet 7");
  // The nesting is text in node, node in definition, and only the reference below goes into the
  // model. The one MText expected is therefore the text inside the node.
  node->add(text);
  definition->add(node);
  design->addNonModelElement(definition);
  const auto cell = add<OdDgSharedCellReference>();
  cell->setDefinitionName("Title");
  cell->setColorOverride(true);  // so it is drawn
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(kinds(all<OdDbBlockReference>().at(0)->blockTableRecord()), ElementsAre("MText"));
}

TEST_F(ExplodedElements, AConeIsAGrid) {
  const auto cone = add<OdDgCone>();
  cone->setCenter2({0, 0, 5});
  cone->setRadius1(2);
  cone->setRadius2(1);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  OdGeExtents3d box;
  ASSERT_EQ(all<OdDbPolygonMesh>().at(0)->getGeomExtents(box), eOk);
  // The wider end, radius 2, sets the reach in X and Y, and the second center sets the top at Z 5.
  // The tolerance leaves room for a grid whose flat facets only approximate the round surface.
  EXPECT_TRUE(box.max.isEqualTo({2, 2, 5}, 0.05));
}

TEST_F(ExplodedElements, LinesKeepWhatTheyChangeAboutTheirStyle) {
  const auto line = odNew<OdDgLine3d>();
  line->setEndPoint({1, 0, 0});
  line->setLevelEntryId(kDgDefaultLevel);
  line->setLineStyleEntryId(LineStyles(*design).addFence(1));
  // The change of gap scale sits on the line itself and not in the style. It has to survive
  // although the line is only a part of a cell that gets exploded.
  OdDgLineStyleModificationLinkage gaps;
  gaps.setGapScale(4);
  line->addLinkage(&gaps);
  const auto solid = add<OdDgCellHeader3d>();
  solid->setName("Smart Solid");
  solid->add(line);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The vector is a temporary, but it holds only pointers. The line belongs to the drawing, so the
  // reference stays good after this statement.
  const OdDbLine& drawn = *all<OdDbLine>(all<OdDbBlockReference>().at(0)->blockTableRecord()).at(0);
  EXPECT_EQ(drawn.linetype(), "Fence");
  ASSERT_TRUE(drawn.xData("ACAD_DGNLS"));
  // The scale is read as the last value of the extended data, so the order in which those values
  // are written matters here.
  EXPECT_EQ(drawn.xData("ACAD_DGNLS")->last()->getDouble(), 4);
}

// What an element draws, told by the test.
class Sketch : public OdDgGraphicsElement {
  ODDG_ELEMENT(Sketch, OdDgGraphicsElement, OdDgType::kLine, 77)
  std::function<void(OdGiWorldDraw&)> picture;
  // The test must set picture before the element is drawn, as calling an empty std::function
  // throws.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override {
    picture(draw);
    return true;
  }
};
ODRX_DEFINE(Sketch)

// Elements without a converter of their own.
class DgnExplode : public DgnImport {
 protected:
  // Sketch has to be registered before a test creates one, and the destructor takes it back so
  // that the next test can register it again. The drawing is made here because these tests convert
  // single elements and don't call import().
  DgnExplode() {
    registerDgElement<Sketch>("Sketch");
    drawing = OdDbDatabase::create();
  }
  ~DgnExplode() override { OdRxClass::unregisterClass(Sketch::rxClass()); }
  // The entities that a picture becomes.
  std::vector<const OdDbEntity*> explode(std::function<void(OdGiGeometry&)> picture,
                                         OdGiFillType fill = kOdGiFillNever) {
    const auto sketch = odNew<Sketch>();
    // The lambda refers to the parameters of this call, so the sketch is to be drawn only before
    // the return. A later call imports a new sketch of its own.
    sketch->picture = [&](OdGiWorldDraw& draw) {
      // The fill is set ahead of the picture, so it holds for all that the picture draws unless
      // the picture changes it.
      draw.subEntityTraits().set(&OdGiTraits::fillType, fill);
      picture(draw.geometry());
    };
    model->addElement(sketch);
    auto& space = *drawing->getModelSpaceId().get<OdDbBlockTableRecord>();
    // One test may call this several times. What the previous picture left is erased first, so the
    // result holds this picture alone, and tests read their entities before they call again.
    for (OdDbObjectId id : space.entities()) id.openObject()->erase();
    // Both objects work by their lifetime: the converters and the current context are there for
    // the import below and go when the function returns.
    const OdDgnImportPEs attached;
    const OdDgnImportContext::Scope scope(nullptr);
    OdDgnImportPE::importElement(*sketch, space);
    return all<OdDbEntity>();
  }
  template <class Entity>
  const Entity& only(const std::vector<const OdDbEntity*>& entities) {
    // Throws instead of using ASSERT, which needs a function that returns void. The check of the
    // class also makes the cast below valid.
    if (entities.size() != 1 || !entities[0]->isKindOf(Entity::rxClass()))
      throw std::runtime_error("other entities");
    return static_cast<const Entity&>(*entities[0]);
  }
};

TEST_F(DgnExplode, LinesAndAreas) {
  // Five corners at Z 5, then the first one again. As a polyline of 6 points this becomes a closed
  // one with 5 vertices, the common Z turning into its elevation.
  const OdGePoint3d square[] = {{1, 1, 5}, {4, 1, 5}, {4, 3, 5}, {1, 3, 5}, {0, 2, 5}, {1, 1, 5}};
  const auto& closed = only<OdDbPolyline>(explode([&](OdGiGeometry& g) { g.polyline(6, square); }));
  EXPECT_TRUE(closed.isClosed());
  EXPECT_EQ(closed.numVerts(), 5);
  EXPECT_EQ(closed.elevation(), 5);
  EXPECT_EQ(closed.getPointAt(1), square[1]);

  // The last point leaves the plane of the first three, so a flat polyline can't hold it.
  const OdGePoint3d twisted[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}};
  int vertices = 0;
  only<OdDb3dPolyline>(explode([&](OdGiGeometry& g) {
    g.polyline(4, twisted);
  })).forEachVertex<OdDb3dPolylineVertex>([&](const OdDb3dPolylineVertex&) { ++vertices; });
  EXPECT_EQ(vertices, 4);

  // A polygon closes itself, so the counts leave out the repeated last point: 3 takes the first
  // three corners, 5 takes all the distinct ones.
  const auto fill = [&](int count) {
    return explode([&](OdGiGeometry& g) { g.polygon(count, square); }, kOdGiFillAlways);
  };
  const auto& triangle = only<OdDbSolid>(fill(3));
  EXPECT_EQ(triangle.getPointAt(2), square[2]);
  // A solid has four corners, so a triangle repeats its third as the fourth.
  EXPECT_EQ(triangle.getPointAt(3), square[2]);
  EXPECT_EQ(only<OdDbHatch>(fill(5)).getLoopAt(0).vertices.size(), 5u);
}

TEST_F(DgnExplode, EndlessLinesAndPlainTextsKeepTheirPlace) {
  const auto entities = explode([](OdGiGeometry& g) {
    const OdGiPushedTransform moved(g, OdGeMatrix3d::translation({10, 0, 0}));
    g.xline({1, 1, 0}, {1, 5, 0});
    // The second argument is a point to pass through, not a direction: from (2, 0, 0) to the
    // origin gives (-1, 0, 0), which the translation leaves alone.
    g.ray({2, 0, 0}, {0, 0, 0});
    // The text runs along Y, hence the rotation of a quarter turn. Its place moves from X 3 to 13,
    // and the trailing blanks are dropped.
    g.text({3, 0, 0}, {0, 0, 1}, {0, 1, 0}, 2, 0.5, 0, "Plain  ");
  });
  ASSERT_EQ(entities.size(), 3u);
  EXPECT_EQ(OdDbXline::cast(entities[0])->basePoint(), OdGePoint3d(11, 1, 0));
  EXPECT_EQ(OdDbRay::cast(entities[1])->unitDir(), OdGeVector3d(-1, 0, 0));
  const auto text = OdDbText::cast(entities[2]);
  EXPECT_EQ(text->textString(), "Plain");
  EXPECT_EQ(text->position(), OdGePoint3d(13, 0, 0));
  EXPECT_DOUBLE_EQ(text->rotation(), kPi / 2);
  EXPECT_DOUBLE_EQ(text->widthFactor(), 0.5);
}

TEST_F(DgnExplode, APlotStyleIsTheObjectOfTheSameHandle) {
  // The test needs an object in the new drawing whose handle equals that of the model element.
  // What kind of object it is plays no part, only that the handle leads to it.
  const OdDbObjectId style = drawing->getOdDbObjectId(model->elementId().getHandle());
  ASSERT_TRUE(style.isValid());
  const auto sketch = odNew<Sketch>();
  sketch->picture = [this](OdGiWorldDraw& draw) {
    draw.subEntityTraits().set(&OdGiTraits::plotStyle, OdGiId(model->elementId()));
    draw.geometry().xline({}, {1, 0, 0});
  };
  model->addElement(sketch);
  explodeElement(*sketch, *drawing->getModelSpaceId().get<OdDbBlockTableRecord>());
  EXPECT_EQ(all<OdDbXline>().at(0)->rare().plotStyle, style);
}

TEST_F(ExplodedElements, AFillInASecondColorIsOnePolygonAndIsSavedAsTwoEntities) {
  const auto shape = add<OdDgShape2d>({{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {0, 0, 0}});
  shape->setColorIndex(3);
  shape->setFillColorLinkage(4);
  // The line comes second, so that the order of entities can be checked too: hatch and outline
  // have to take the polygon's place before it.
  addLine({}, {1, 0, 0});
  importer->properties()->put("2dShapeImportMode", int8_t(2));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  odDwgInitialize();
  dxfInitialize();
  // Each pass replaces drawing with the file it read back, and kinds() and all() look at drawing.
  // The imported one is kept so that both formats start from it.
  const OdDbDatabasePtr imported = drawing;
  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    drawing = imported;
    ASSERT_THAT(kinds(), ElementsAre("MPolygon", "Line"));
    OdMemoryStream file;
    drawing->writeFile(&file, type, OdDb::kR2018);
    EXPECT_THAT(messages(), testing::Contains("1 MPOLYGON saved as HATCH and LWPOLYLINE"));
    drawing = odNew<OdDbDatabase>();
    drawing->readFile(&file);
    ASSERT_THAT(kinds(), ElementsAre("Hatch", "Polyline", "Line"));
    // The fill, index 4, ends up on the hatch and the outline, index 3, on the polyline.
    EXPECT_EQ(all<OdDbHatch>()[0]->color().colorIndex(), 2) << "yellow";
    EXPECT_EQ(all<OdDbPolyline>()[0]->color().colorIndex(), 1) << "red";
  }
}

TEST_F(DgnExplode, ASectionShowsAFlatElementWhateverZItsRecordTells) {
  const auto line = odNew<OdDgLine2d>();
  line->setEndPoint({5, 0, 0});
  model->addElement(line);
  // The recorded range puts the line at Z 1e9, although its geometry is flat at 0.
  line->editHeader().display.setRange({{0, 0, 1e9}, {5e4, 0, 1e9}});
  const OdDgnImportPEs attached;
  const OdDgnImportContext::Scope scope(nullptr);
  // Set after the scope is opened, since it changes the current context. The cut spans -1 to 1
  // along Z, which holds the line itself but not its recorded range.
  OdDgnImportContext::current().look.cuts = {{OdGeVector3d::kZAxis, -1, 1}};
  OdDgnImportPE::importElement(*line, *drawing->getModelSpaceId().get<OdDbBlockTableRecord>());
  EXPECT_EQ(all<OdDbLine>().size(), 1u);
}

TEST_F(DgnExplode, ArcsStayArcsUnlessTheyAreTransformed) {
  const auto arc = [](double sweep, OdGiArcType type = kOdGiArcSimple) {
    // Captures by value, because sweep and type are gone by the time the returned function draws.
    return [=](OdGiGeometry& g) {
      g.circularArc({1, 2, 3}, 5, -OdGeVector3d::kZAxis, OdGeVector3d::kYAxis, sweep, type);
    };
  };
  const auto& quarter = only<OdDbArc>(explode(arc(-kPi / 2)));
  // Seen from below, X leads to the left.
  EXPECT_EQ(quarter.normal(), -OdGeVector3d::kZAxis);
  // With the normal down and X to the left, the start vector Y lies at 90 degrees. A sweep of -90
  // ends at 0, and as arcs run counterclockwise, the ends are swapped to 0 and 90.
  EXPECT_NEAR(quarter.startAngle(), 0, 1e-12);
  EXPECT_NEAR(quarter.endAngle(), kPi / 2, 1e-12);
  EXPECT_TRUE(quarter.center().isEqualTo({1, 2, 3}));
  EXPECT_EQ(only<OdDbCircle>(explode(arc(-k2Pi))).radius(), 5);

  // Three points on the unit circle at 90, 180 and 270 degrees. The middle one decides that the
  // arc passes on the left.
  const auto& cap = only<OdDbArc>(explode([](OdGiGeometry& g) {
    g.circularArc({0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, kOdGiArcSimple);
  }));
  EXPECT_NEAR(cap.startAngle(), kPi / 2, 1e-12);
  EXPECT_NEAR(cap.endAngle(), 3 * kPi / 2, 1e-12);

  const auto sector = explode(arc(1, kOdGiArcSector));
  ASSERT_EQ(sector.size(), 2u);
  // The second entity is the area of the sector, bounded by the arc and two radii.
  EXPECT_EQ(static_cast<const OdDbHatch*>(sector[1])->getLoopAt(0).edges.size(), 3u);

  const auto& moved = only<OdDbPolyline>(explode([&](OdGiGeometry& g) {
    const OdGiPushedTransform move(g, OdGeMatrix3d::translation({100, 0, 0}));
    arc(k2Pi)(g);
  }));
  OdGeExtents3d extents;
  moved.getGeomExtents(extents);
  // The center moves from X 1 to 101, and with radius 5 the left end is at 96. The top stays at 2
  // + 5 = 7.
  EXPECT_NEAR(extents.min.x, 96, 0.1);
  EXPECT_NEAR(extents.max.y, 7, 0.1);
}

TEST_F(DgnExplode, ShellsBecomeMeshes) {
  // A cube with a pentagon in place of one of its faces.
  const OdGePoint3d points[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},  {0, 0, 1},
                                {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {0.5, 2, 1}};
  // Each face is a count followed by that many indices: two squares, then the pentagon 4, 5, 6, 8,
  // 7.
  const int faces[] = {4, 0, 1, 2, 3, 4, 0, 1, 5, 4, 5, 4, 5, 6, 8, 7};
  const auto& mesh = only<OdDbPolyFaceMesh>(
      explode([&](OdGiGeometry& g) { g.shell(9, points, std::size(faces), faces); }));
  int pieces = 0, hidden = 0;
  mesh.forEachPiece([&](const OdDbPolyFaceMesh::Piece& corners, const OdDbEntity&) {
    ++pieces;
    // A negative corner means that the edge starting there is invisible. The pentagon is cut into
    // three triangles by two diagonals, and each diagonal is hidden in both triangles beside it.
    for (const int corner : corners) hidden += corner < 0;
  });
  EXPECT_EQ(mesh.points.size(), 9);
  EXPECT_EQ(pieces, 2 + 3);
  EXPECT_EQ(hidden, 4) << "two diagonals, each of two triangles";

  // More vertices than one mesh can number.
  constexpr int kRows = 200;
  std::vector<OdGePoint3d> grid;
  // 200 by 200 gives 40000 vertices, while the corners of a polyface mesh are signed 16-bit
  // numbers that end at 32767.
  for (int i = 0; i < kRows * kRows; ++i) grid.push_back({double(i / kRows), double(i % kRows), 0});
  const OdGiFaceData colored{{1}, {}, {}, {}, {}, {}, {}, {}};
  const auto parts =
      explode([&](OdGiGeometry& g) { g.mesh(kRows, kRows, grid.data(), nullptr, &colored); });
  ASSERT_EQ(parts.size(), 2u);
  int cells = 0;
  for (const OdDbEntity* part : parts)
    static_cast<const OdDbPolyFaceMesh*>(part)->forEachLoop([&](const auto&) { ++cells; });
  // 199 by 199 cells over both parts together, so none is lost or doubled where the grid is
  // divided.
  EXPECT_EQ(cells, (kRows - 1) * (kRows - 1));

  // A list that tells more than there is.
  const int wrong[] = {3, 0, 1, 77, 3, 0, 1, 2, 100, 1};
  EXPECT_EQ(explode([&](OdGiGeometry& g) { g.shell(9, points, std::size(wrong), wrong); }).size(),
            1u);
}

// Finds out too late that it can't go on.
class HalfConverter : public OdDgnImportPE {
  void convertElement(const OdDgElement&, OdDbBlockTableRecord& owner) const override {
    // The line is in the block before the exception, so the import has to remove it again when it
    // falls back to drawing.
    owner.appendOdDbEntity(OdDbLine::createObject());
    throw OdError(eDegenerateGeometry);
  }
};

TEST_F(DgnExplode, WhatAConverterLeavesHalfDoneIsDrawnInstead) {
  OdDgnImportPEs converters;
  converters.attach<Sketch, HalfConverter>();
  const OdGePoint3d corner[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  // The picture gives a polyline, which can't be mistaken for the converter's line. If that line
  // stayed behind, only() would throw because of two entities.
  only<OdDbPolyline>(explode([&](OdGiGeometry& g) { g.polyline(3, corner); }));
}

TEST_F(DgnExplode, TextsHaveTheirFontInThemselves) {
  OdGiTextStyle style;
  style.typeface = "Arial";
  style.bold = true;
  style.textSize = 2;
  style.obliquingAngle = kPi / 6;
  style.underlined = true;
  const auto text = [&](const OdString& string) {
    // The style is held by reference, so the change to backwards further down reaches later calls.
    // The string is copied, as the parameter doesn't outlive the outer call.
    return [&style, string](OdGiGeometry& g) {
      const OdGiPushedTransform twice(g, OdGeMatrix3d::scaling(OdGeScale3d(2)));
      g.text({1, 2, 0}, OdGeVector3d::kZAxis, OdGeVector3d::kYAxis, string, false, &style);
    };
  };
  const auto& lines = only<OdDbMText>(explode(text("{a}  ")));
  // The font, slant and underline stand in the contents as codes, pi / 6 becoming 30 degrees.
  // Braces are escaped since they would otherwise group text, and the trailing blanks are gone.
  EXPECT_EQ(lines.contents(),
            "\\fArial|b1|i0|c0|p0;\\W1.0000000000;\\T1.0000000000;\\Q30.0000000000;\\o\\L\\{a\\}");
  EXPECT_TRUE(lines.location().isEqualTo({2, 4, 0}));
  EXPECT_NEAR(lines.rotation(), kPi / 2, 1e-12);
  // The pushed scale doubles the text size from 2 to 4, just as it moves the place from (1, 2) to
  // (2, 4).
  EXPECT_NEAR(lines.textHeight(), 4, 1e-12);
  EXPECT_THAT(explode(text("   ")), IsEmpty());

  // MText has no mirrored writing, so this text becomes a single-line one, where underlining is
  // written as %%U.
  style.backwards = true;
  const auto& line = only<OdDbText>(explode(text("back")));
  EXPECT_TRUE(line.isMirroredInX());
  EXPECT_EQ(line.textString(), "%%Uback");
}

}  // namespace
