// A drawing with an entity of every kind, whose fields must be equal after every way through a
// file.
#include <gtest/gtest.h>

#include <map>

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
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbUnderlay.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFieldWriter.h"
#include "kit/dxf/DxfFile.h"

namespace {

class EveryClass : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    odDwgInitialize();
    dxfInitialize();
    db = OdDbDatabase::create();
    space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
    fill();
  }

  template <class T>
  OdSmartPtr<T> add(OdDbBlockTableRecord* block = nullptr) {
    OdSmartPtr<T> entity = odNew<T>();
    (block ? block : space)->appendOdDbEntity(entity);
    return entity;
  }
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
      v->setPosition(
          {1.5 * i, double(i * i), std::is_same_v<Vertex, OdDb2dVertex> ? 0.0 : i / 2.0});
      polyline->appendVertex(v);
    }
    return polyline;
  }
  void fill();
  void fillDimensions();

  // Angles become directions and back on the way.
  static std::string withoutLastDigits(const QString& groups) {
    QString rounded;
    for (const QString& line : groups.split("\r\n")) {
      bool isNumber = false;
      const double value = line.toDouble(&isNumber);
      const bool isReal = isNumber && line.contains('.');
      rounded += (isReal ? QString::number(value, 'g', 12) : line) + '\n';
    }
    return rounded.toStdString();
  }
  // What an object's fields hold, as the newest release writes them.
  static std::map<OdDbHandle, std::string> contentOf(OdDbDatabase& db) {
    std::map<OdDbHandle, std::string> content;
    for (OdDbObjectId id : db.allObjects()) {
      OdDbObject& o = *id.stub()->object;
      if (!o.isKindOf(OdDbEntity::rxClass()) || o.isErased()) continue;
      OdMemoryStream stream;
      DxfFieldWriter out(&db, &stream, OdDb::kR2018);
      auto& e = static_cast<OdDbEntity&>(o);
      out.put(0, o.isA()->name().toStdString());
      OdCmColor color = e.color();
      out.color(62, color);
      out.putText(8, e.layer());
      o.fields(out);
      out.flush();
      content[o.handle()] =
          withoutLastDigits(QString::fromUtf8(reinterpret_cast<const char*>(stream.bytes().data()),
                                              static_cast<int>(stream.bytes().size())));
    }
    return content;
  }
  void expectSame(OdDb::SaveType type, OdDb::DwgVersion version) {
    SCOPED_TRACE(testing::Message() << (type == OdDb::kDwg ? "DWG " : "DXF ") << version);
    OdMemoryStream file;
    db->writeFile(&file, type, version);
    const std::map<OdDbHandle, std::string> before = contentOf(*db);
    OdDbDatabasePtr again = odNew<OdDbDatabase>();
    again->readFile(&file);
    std::map<OdDbHandle, std::string> after = contentOf(*again);
    for (const auto& [handle, text] : before) EXPECT_EQ(text, after[handle]) << std::hex << handle;
  }

  OdDbDatabasePtr db;
  OdDbBlockTableRecord* space = nullptr;
};

void EveryClass::fill() {
  auto line = add<OdDbLine>();
  line->setStartPoint({1, 2, 3});
  line->setEndPoint({1, 5, 1e-7});
  line->setThickness(2);
  line->setColor(OdCmColor::index(30));
  add<OdDbRay>()->setUnitDir({0.6, 0.8, 0});
  add<OdDbXline>()->setBasePoint({4, 5, 6});
  add<OdDbPoint>()->setPosition({7, 8, 9});
  auto arc = add<OdDbArc>();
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
  for (double k : {0, 0, 0, 0, 1, 1, 1, 1}) data.knots.append(k);
  nurbs->setNurbsData(data);

  auto solid = add<OdDbSolid>();
  auto face = add<OdDbFace>();
  for (int i = 0; i < 4; ++i) {
    solid->setPointAt(i, {double(i), double(i % 2), 0});
    face->setVertexAt(i, {double(i), double(i % 2), double(i * i)});
  }
  face->makeEdgeVisibleAt(2, false);

  auto light = add<OdDbPolyline>();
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
  family.dashes = {1, -0.5};
  hatch->setPattern(OdDbHatch::kUserDefined, "OWN", 0, 1, {family});
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kExternal | OdDbHatch::kPolyline;
  loop.vertices = {{{0, 0}, 0}, {{4, 0}, 1}, {{4, 4}, 0}};
  hatch->appendLoop(loop);

  auto* sheet = db->getPaperSpaceId().get<OdDbBlockTableRecord>();
  add<OdDbViewport>(sheet)->setNumber(1);
  auto viewport = add<OdDbViewport>(sheet);
  viewport->setNumber(2);
  viewport->setCenterPoint({100, 50, 0});
  viewport->setWidth(80);
  viewport->setHeight(60);
  viewport->setCustomScale(0.5);
  viewport->setViewCenter({7, 8});

  OdSmartPtr<OdDbRasterImageDef> picture = odNew<OdDbRasterImageDef>();
  picture->setSourceFileName("plan.png");
  picture->setSize({640, 480});
  OdDbRasterImageDef::createImageDictionary(db).get<OdDbDictionary>()->setAt("plan", picture);
  auto image = add<OdDbRasterImage>();
  image->setImageDefId(picture->objectId());
  image->setOrientation({1, 1, 0}, {64, 0, 0}, {0, 48, 0});
  image->setFade(25);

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
  underlay->setTransform(OdGeMatrix3d::rotation(0.5, {0, 0, 1}, {3, 4, 0}) *
                         OdGeMatrix3d::scaling({2, 2, 2}));
  underlay->clipBoundary = {{0, 0}, {8, 6}};
  const auto system = odNew<OdDbUCSTableRecord>();
  system->setName("Roof");
  system->origin = {1, 2, 3};
  db->table(OdDbFields::kUcs)->add(system);
  auto document = add<OdDbOle2Frame>();
  document->position = {{-3, 4, 0}, {1, 7, 0}, {4, 3, 0}, {0, 0, 0}};
  document->drawAspect = OdDbOle2Frame::kIcon;
  document->compoundDocument = {0xD0, 0xCF, 0x11, 0xE0};
  fillDimensions();
}

void EveryClass::fillDimensions() {
  setLinear(*add<OdDbAlignedDimension>());
  auto rotated = add<OdDbRotatedDimension>();
  setLinear(*rotated);
  rotated->setRotation(0.5);
  rotated->setDimVar(&OdDbDimVars::DIMASZ, 3.5);
  auto radial = add<OdDbRadialDimension>();
  radial->setCenter({1, 1, 0});
  radial->setChordPoint({4, 5, 0});
  auto diametric = add<OdDbDiametricDimension>();
  diametric->setChordPoint({4, 5, 0});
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
  auto leader = add<OdDbLeader>();
  leader->appendVertex({0, 0, 0});
  leader->appendVertex({4, 4, 0});
  auto tolerance = add<OdDbFcf>();
  tolerance->setText("{\\Fgdt;j}%%v0.1");
  tolerance->setLocation({6, 6, 0});
}

TEST_F(EveryClass, FieldsAreEqualAfterEveryRelease) {
  for (OdDb::DwgVersion v :
       {OdDb::kR2000, OdDb::kR2004, OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018}) {
    expectSame(OdDb::kDwg, v);
    expectSame(OdDb::kDxf, v);
  }
}

// So the entities of a tilted or exploded block get to their places.
TEST_F(EveryClass, EntitiesAndTheirPiecesFollowAMatrix) {
  const OdGeMatrix3d m = OdGeMatrix3d::translation({100, -50, 7}) *
                         OdGeMatrix3d::rotation(kPi, OdGeVector3d::kZAxis) *
                         OdGeMatrix3d::scaling({2, 2, 2});
  const auto boxOf = [](const OdDbEntity& entity, bool inPieces) {
    std::vector<OdDbEntityPtr> pieces;
    if (!inPieces || entity.explode(pieces) != eOk) pieces = {entity.clone()};
    OdGeExtents3d box, one;
    for (const OdDbEntityPtr& piece : pieces)
      if (piece->getGeomExtents(one) == eOk) box.addExt(one);
    return box;
  };
  space->forEachEntity([&](const OdDbEntity& entity) {
    SCOPED_TRACE(entity.isA()->name().toStdString());
    const OdDbEntityPtr moved = entity.getTransformedCopy(m);
    ASSERT_TRUE(moved);
    // Arrows and texts of these have the size that their style says.
    const bool isStyled =
        entity.isKindOf(OdDbLeader::rxClass()) || entity.isKindOf(OdDbFcf::rxClass());
    for (const bool inPieces : {false, !isStyled}) {
      const OdGeExtents3d before = boxOf(entity, inPieces), after = boxOf(*moved, inPieces);
      ASSERT_EQ(after.isValidExtents(), before.isValidExtents());
      if (!before.isValidExtents()) continue;
      OdGeExtents3d expected;
      expected.addPoint(m * before.min);
      expected.addPoint(m * before.max);
      EXPECT_LT(after.min.distanceTo(expected.min), 1e-6) << inPieces;
      EXPECT_LT(after.max.distanceTo(expected.max), 1e-6) << inPieces;
    }
  });
}

// Text longer than a block of a DWG file and a line of a DXF file; since 2013 binary data, which
// DXF files keep in a section of their own.
TEST_F(EveryClass, SolidsKeepTheirBodies) {
  const QByteArray text = "400 0 1 0\nbody " + QByteArray(5000, 'x') + " #\n";
  const QByteArray binary = "ASM BinaryFile" + QByteArray(300, '\xC1');
  const struct {
    QByteArray body;
    OdDb::SaveType type;
    OdDb::DwgVersion version;
  } cases[] = {{text, OdDb::kDwg, OdDb::kR2000},
               {text, OdDb::kDxf, OdDb::kR2010},
               {binary, OdDb::kDxf, OdDb::kR2018}};
  const auto solid = add<OdDb3dSolid>();
  for (const auto& c : cases) {
    solid->setBody(c.body);
    OdMemoryStream file;
    db->writeFile(&file, c.type, c.version);
    const auto again = odNew<OdDbDatabase>();
    again->readFile(&file);
    const auto* back = again->getOdDbObjectId(solid->handle()).get<OdDb3dSolid>();
    ASSERT_TRUE(back);
    EXPECT_EQ(back->body(), c.body) << c.version;
  }
}

}  // namespace
