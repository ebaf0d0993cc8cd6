// A drawing with an entity of every kind.
#pragma once

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbLight.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbShape.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbTable.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbUnderlay.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"

#include "tests/kit/dwg/SavedDrawing.h"

// A new entity class needs an instance here, because a test walks the registered classes and looks
// for one. Give its fields unusual values: a field left at its default can compare equal even when
// a file drops it.
class EveryClass : public SavedDrawing {
 protected:
  // The order matters: the base class comes first because its database is needed, then space, into
  // which fill() adds.
  void SetUp() override {
    SavedDrawing::SetUp();
    space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
    fill();
  }

  template <class T>
  OdSmartPtr<T> add(OdDbBlockTableRecord* block = nullptr) {
    // The entity joins its block before it has any values; callers fill it in through the returned
    // pointer. Without a block it goes to model space.
    OdSmartPtr<T> entity = odNew<T>();
    (block ? block : space)->appendOdDbEntity(entity);
    return entity;
  }
  // The aligned and the rotated dimension measure different lengths from these points: 4.12 along
  // the line between them, 3.99 along the direction of 0.5 radians. In the text, <> stands for
  // that length.
  template <class T>
  void setLinear(T& d) {
    d.setXLine1Point({1, 1, 0});
    d.setXLine2Point({5, 2, 0});
    d.setDimLinePoint({5, 4, 0});
    d.setDimensionText("<> wide");
    d.setTextPosition({3, 4.5, 0});
  }
  template <class Polyline, class Vertex>
  OdSmartPtr<Polyline> addVertices(int count) {
    auto polyline = add<Polyline>();
    for (int i = 0; i < count; ++i) {
      OdSmartPtr<Vertex> v = odNew<Vertex>();
      // Flat polylines have no heights at their vertices, so z stays 0 there: vertex 3 is 4.5,9,0
      // in a 2D polyline and 4.5,9,1.5 in a 3D one.
      v->setPosition(
          {1.5 * i, double(i * i), std::is_same_v<Vertex, OdDb2dVertex> ? 0.0 : i / 2.0});
      polyline->appendVertex(v);
    }
    return polyline;
  }
  void fill();
  void fillDimensions();
  void fillMeshesAndSolids();

  // Angles become directions and back on the way.
  static std::string withoutLastDigits(const QString& groups) {
    QString rounded;
    for (const QString& line : groups.split("\r\n")) {
      bool isNumber = false;
      const double value = line.toDouble(&isNumber);
      // The point is what marks a real. A handle such as 1E5 also parses as a number and would
      // become 100000 without this check.
      const bool isReal = isNumber && line.contains('.');
      rounded += (isReal ? QString::number(value, 'g', 12) : line) + '\n';
    }
    return rounded.toStdString();
  }

  OdDbBlockTableRecord* space = nullptr;
};

// What others point to has to be in the database first, since they take its id: the block before
// its references, the viewport before the view, the definition before the image.
inline void EveryClass::fill() {
  auto line = add<OdDbLine>();
  line->setStartPoint({1, 2, 3});
  // The tiny height is lost by a writer that rounds to a fixed number of decimals, such as six.
  line->setEndPoint({1, 5, 1e-7});
  line->setThickness(2);
  line->setColor(OdCmColor::index(30));
  add<OdDbRay>()->setUnitDir({0.6, 0.8, 0});
  add<OdDbXline>()->setBasePoint({4, 5, 6});
  add<OdDbPoint>()->setPosition({7, 8, 9});
  auto arc = add<OdDbArc>();
  // With this normal the arc's own x axis points to -x, so the centre is -3,4,-5 in its own
  // coordinates. Mixing up the two systems shows here.
  arc->setNormal({0, 0, -1});
  arc->setCenter({3, 4, 5});
  arc->setRadius(2.5);
  arc->setStartAngle(0.5);
  arc->setEndAngle(2.25);
  add<OdDbCircle>()->setRadius(0.125);
  add<OdDbEllipse>()->set({1, 2, 3}, {0, 0, 1}, {3, 4, 0}, 0.5, 0.25, 3);

  auto fit = add<OdDbSpline>();
  OdDbSpline::FitData points;
  points.points = {{0, 0, 0}, {2, 3, 0}, {5, 1, 0}, {7, 7, 0}};
  fit->setFitData(points);
  auto nurbs = add<OdDbSpline>();
  OdDbSpline::NurbsData data;
  data.rational = true;
  data.controlPoints = {{0, 0, 0}, {2, 3, 1}, {5, 1, 0}, {7, 7, 0}};
  data.weights = {1, 2, 0.5, 1};
  // Four control points of degree 3 need 4 + 3 + 1 = 8 knots. Four equal ones at either end make
  // the curve begin and end at its outer control points.
  for (double k : {0, 0, 0, 0, 1, 1, 1, 1}) data.knots.append(k);
  nurbs->setNurbsData(data);

  auto helix = add<OdDbHelix>();
  helix->setNurbsData(data);
  helix->start = {1, 0, 0};

  auto solid = add<OdDbSolid>();
  auto face = add<OdDbFace>();
  for (int i = 0; i < 4; ++i) {
    solid->setPointAt(i, {double(i), double(i % 2), 0});
    face->setVertexAt(i, {double(i), double(i % 2), double(i * i)});
  }
  face->makeEdgeVisibleAt(2, false);

  auto light = add<OdDbPolyline>();
  // The third value is the bulge, the tangent of a quarter of the arc's angle: 0.5 is about 106
  // degrees counterclockwise, the -0.25 further down about 56 degrees clockwise.
  light->addVertexAt(0, {0, 0}, 0.5, 0.25, 0.75);
  light->addVertexAt(1, {4, 1}, 0, 0, 0);
  light->addVertexAt(2, {4, 5}, -0.25, 0, 0);
  light->setElevation(3);
  light->setPlinegen(true);
  addVertices<OdDb2dPolyline, OdDb2dVertex>(4)->setClosed(true);
  addVertices<OdDb3dPolyline, OdDb3dPolylineVertex>(5);

  auto text = add<OdDbText>();
  text->setTextString(QString::fromUtf8("Größe %%c 5"));
  text->setPosition({1, 2, 0});
  text->setHeight(2.5);
  text->setRotation(0.5);
  text->setOblique(0.25);
  auto lines = add<OdDbMText>();
  // These 605 characters are more than a DXF group of 250 can hold, so the text is split and must
  // be joined again.
  lines->setContents(QString("long ").repeated(120) + "\\Pend");
  lines->setLocation({5, 5, 5});
  lines->setTextHeight(3);
  lines->setWidth(40);
  lines->setAttachment(OdDbMText::kMiddleRight);
  lines->setRotation(0.25);

  auto* block = db->recordNamed(OdDbFields::kBlocks, "Door").get<OdDbBlockTableRecord>();
  auto definition = add<OdDbAttributeDefinition>(block);
  definition->setTag("NUMBER");
  definition->setPrompt("Which?");
  definition->setTextString("0");
  auto reference = add<OdDbBlockReference>();
  reference->setBlockTableRecord(block->objectId());
  reference->setPosition({9, 8, 7});
  reference->setScaleFactors({1, -2, 3});
  reference->setRotation(0.75);
  OdSmartPtr<OdDbAttribute> attribute = odNew<OdDbAttribute>();
  attribute->setTag("NUMBER");
  attribute->setTextString("12a");
  reference->appendAttribute(attribute);
  auto array = add<OdDbMInsertBlock>();
  array->setBlockTableRecord(block->objectId());
  array->setColumns(3);
  array->setRows(2);
  array->setColumnSpacing(10);
  array->setRowSpacing(-5);

  auto hatch = add<OdDbHatch>();
  OdHatchPatternLine family;
  family.angle = 0.5;
  family.offset = {0.25, 1};
  // A negative dash is a gap: 1 drawn, 0.5 left out, repeated every 1.5.
  family.dashes = {1, -0.5};
  hatch->setPattern(OdDbHatch::kCustomDefined, "OWN", 0, 1, {family});
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kExternal | OdDbHatch::kPolyline;
  // The bulge of 1 makes the side from 4,0 to 4,4 a half circle of radius 2.
  loop.vertices = {{{0, 0}, 0}, {{4, 0}, 1}, {{4, 4}, 0}};
  hatch->appendLoop(loop);

  auto* sheet = db->getPaperSpaceId().get<OdDbBlockTableRecord>();
  // Number 1 is the sheet itself, so the first real window onto the model is number 2.
  add<OdDbViewport>(sheet)->setNumber(1);
  auto viewport = add<OdDbViewport>(sheet);
  viewport->setNumber(2);
  viewport->setCenterPoint({100, 50, 0});
  viewport->setWidth(80);
  viewport->setHeight(60);
  viewport->setCustomScale(0.5);
  viewport->setViewCenter({7, 8});
  auto view = add<OdDbDrawingView>();
  view->setBlockTableRecord(block->objectId());
  view->setViewport(viewport->objectId());

  OdSmartPtr<OdDbRasterImageDef> picture = odNew<OdDbRasterImageDef>();
  picture->setSourceFileName("plan.png");
  picture->setSize({640, 480});
  OdDbRasterImageDef::createImageDictionary(db).get<OdDbDictionary>()->setAt("plan", picture);
  auto image = add<OdDbRasterImage>();
  image->setImageDefId(picture->objectId());
  image->setOrientation({1, 1, 0}, {64, 0, 0}, {0, 48, 0});
  image->setFade(25);

  auto mask = add<OdDbWipeout>();
  mask->setOrientation({0, 0, 0}, {5, 0, 0}, {0, 5, 0});
  auto table = add<OdDbTable>();
  table->setSize(2, 2);
  table->cell(0, 1).text = "Doors";
  // The table's block is drawn from its cells, so this comes after the text is set.
  table->recomputeTableBlock();
  auto sign = add<OdDbShape>();
  sign->number = 130;
  sign->size = 2;

  auto mline = add<OdDbMline>();
  mline->setStyle(db->header().CMLSTYLE);
  for (const OdGePoint3d& p : {OdGePoint3d(0, 0, 0), OdGePoint3d(5, 0, 0), OdGePoint3d(5, 5, 0)})
    mline->appendSeg(p);

  auto spot = add<OdDbLight>();
  spot->name = "Spot";
  spot->type = OdDbLight::kSpot;
  spot->position = {1, 2, 3};
  spot->hotspot = 0.5;
  spot->lightColor = OdCmColor::index(2);
  spot->attenuation = {OdDbLight::Attenuation::kInverseLinear, true, 0, 25};
  auto underlay = add<OdDbDgnReference>();
  underlay->setDefinitionId(db->dictionaryNamed(OdDbDgnDefinition::kDictionary)
                                ->setAt("site", odNew<OdDbDgnDefinition>()));
  // The right factor acts first: the underlay is doubled about the origin, then turned about 3,4.
  underlay->setTransform(OdGeMatrix3d::rotation(0.5, {0, 0, 1}, {3, 4, 0}) *
                         OdGeMatrix3d::scaling({2, 2, 2}));
  underlay->clipBoundary = {{0, 0}, {8, 6}};
  const auto system = odNew<OdDbUCSTableRecord>();
  system->setName("Roof");
  system->origin = {1, 2, 3};
  db->table(OdDbFields::kUcs)->add(system);
  auto document = add<OdDbOle2Frame>();
  // The corners go around a tilted square with sides of 5, so an upright box can't stand for them.
  document->position = {{-3, 4, 0}, {1, 7, 0}, {4, 3, 0}, {0, 0, 0}};
  document->drawAspect = OdDbOle2Frame::kIcon;
  document->compoundDocument = {0xD0, 0xCF, 0x11, 0xE0};
  fillDimensions();
  fillMeshesAndSolids();
}

inline void EveryClass::fillMeshesAndSolids() {
  auto trace = add<OdDbTrace>();
  for (int i = 0; i < 4; ++i) trace->setPointAt(i, {double(i), double(i % 2), 0});
  const OdGePoint3dArray points{{0, 0, 0}, {1.5, 1, 0.5}, {3, 4, 1}, {4.5, 9, 1.5}};
  auto grid = add<OdDbPolygonMesh>();
  grid->points = points;
  grid->mSize = grid->nSize = 2;
  auto mesh = add<OdDbPolyFaceMesh>();
  mesh->points = points;
  const int corners[] = {1, 2, -3, 4};  // the third edge is hidden
  // Corner numbers start at 1 because a minus sign hides an edge, and 0 couldn't carry one.
  mesh->appendLoop(corners, 4);
  // The base class takes the body, so one loop serves all three types. The body record has only
  // null pointers and therefore no shape.
  for (const auto& solid : {OdSmartPtr<OdDbModelerGeometry>(add<OdDb3dSolid>()),
                            OdSmartPtr<OdDbModelerGeometry>(add<OdDbBody>()),
                            OdSmartPtr<OdDbModelerGeometry>(add<OdDbRegion>())})
    solid->setBody("400 0 1 0\nbody $-1 $-1 $-1 $-1 #\n");
}

inline void EveryClass::fillDimensions() {
  setLinear(*add<OdDbAlignedDimension>());
  auto rotated = add<OdDbRotatedDimension>();
  setLinear(*rotated);
  rotated->setRotation(0.5);
  // This override stays with the one dimension; the arrow size in its style is untouched.
  rotated->setDimVar(&OdDbDimVars::DIMASZ, 3.5);
  auto radial = add<OdDbRadialDimension>();
  radial->setCenter({1, 1, 0});
  radial->setChordPoint({4, 5, 0});
  auto diametric = add<OdDbDiametricDimension>();
  diametric->setChordPoint({4, 5, 0});
  // Together with 4,5 this spans 10 around the centre 1,1, the same circle as that of the radial
  // dimension.
  diametric->setFarChordPoint({-2, -3, 0});
  auto ordinate = add<OdDbOrdinateDimension>();
  ordinate->setDefiningPoint({3, 4, 0});
  ordinate->setLeaderEndPoint({3, 9, 0});
  ordinate->useXAxis();
  auto angular = add<OdDb2LineAngularDimension>();
  angular->setXLine1Start({0, 0, 0});
  angular->setXLine1End({5, 0, 0});
  angular->setXLine2Start({0, 0, 0});
  angular->setXLine2End({0, 5, 0});
  // This point lies between the two lines and so picks which angle at their crossing is measured,
  // here 90 degrees.
  angular->setArcPoint({2, 2, 0});
  auto points = add<OdDb3PointAngularDimension>();
  points->setCenterPoint({0, 0, 0});
  points->setXLine1Point({5, 0, 0});
  points->setXLine2Point({0, 5, 0});
  points->setArcPoint({2, 2, 0});
  auto jogged = add<OdDbRadialDimensionLarge>();
  jogged->setChordPoint({90, 0, 0});
  jogged->overrideCenter = {70, 5, 0};
  jogged->jogPoint = {80, 2, 0};
  jogged->jogAngle = 0.75;
  auto along = add<OdDbArcDimension>();
  along->setCenterPoint({0, 0, 0});
  along->setXLine1Point({5, 0, 0});
  along->setXLine2Point({0, 5, 0});
  // The point lies outside the measured arc, a quarter turn of radius 5 with a length of about
  // 7.85.
  along->setArcPoint({5, 5, 0});
  auto note = add<OdDbMLeader>();
  note->content.hasText = true;
  note->content.text = "Oak";
  note->content.location = {9, 9, 0};
  auto leader = add<OdDbLeader>();
  leader->appendVertex({0, 0, 0});
  leader->appendVertex({4, 4, 0});
  auto tolerance = add<OdDbFcf>();
  // \F changes to a font of symbols for one letter, and %%v begins the next cell of the frame.
  tolerance->setText("{\\Fgdt;j}%%v0.1");
  tolerance->setLocation({6, 6, 0});
}
