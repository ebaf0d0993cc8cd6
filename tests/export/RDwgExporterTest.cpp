// Documents are saved and opened again: what comes back must be what was there.
#include "export/RDwgExporter.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTextCodec>

#include "export/RDwgExporterFactory.h"
#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbViewport.h"
#include "kit/graphics/OdPictureFile.h"
#include "plugin/RDwgImporter.h"
#include "proxies/RDwgSplineProxy.h"
#include "tests/export/Settings.h"
#include "tests/support/samples.h"

namespace {

// The tests pass the filter as the second argument of exportFile. Shorter forms such as "R12 [LT2]
// DXF" or a bare "R14" are used below as well, so a test may state just as much of it as it needs.
constexpr char kDxf2018[] = "R32 [2018] DXF Drawing [Vizive] (*.dxf)";

// Nothing hands this object to an exporter: the fixture only holds it, and messages arrive by way
// of the RMainWindow base. All three handlers append to the same list, so a test sees texts in
// order of arrival but can't tell a warning from an information.
struct Warnings : RMainWindow {
  // The list grows over all saves of one test. Tests that save repeatedly either clear it or look
  // at it before the next save.
  QStringList texts;
  void handleUserMessage(const QString& text, bool) override { texts << text; }
  void handleUserInfo(const QString& text, bool) override { texts << text; }
  void handleUserWarning(const QString& text, bool, bool) override { texts << text; }
};

// GoogleTest builds a new fixture for each test, so document, folder and messages start empty. A
// test fills the document with add and addObject, writes it with save, then looks at the result
// with reopened (through the importer) or savedDrawing (through the kit alone).
class Exporter : public testing::Test {
 protected:
  // Both settings are made through static calls and so reach beyond this fixture. The proxy is
  // taken back in TearDown; the setting for extended data is left switched on.
  void SetUp() override {
    RSettings::setXDataEnabled(true);
    RSpline::setSplineProxy(new RDwgSplineProxy);
  }
  void TearDown() override { RSpline::setSplineProxy(nullptr); }

  // The document goes first into the constructor, so Object needs one that takes a document
  // pointer before the other arguments. The object is stored at once, and tests go on changing it
  // through the returned pointer: the storage must share it, not copy it, or later calls such as
  // setPlottable(false) would not reach the file.
  template <class Object, class... Arguments>
  QSharedPointer<Object> addObject(Arguments... arguments) {
    auto object = QSharedPointer<Object>::create(&document, arguments...);
    document.getStorage().saveObject(object);
    return object;
  }
  // The layout is stored before its block, because the block refers to it by an id that is asked
  // for only after saving. The result is the id of the block, which is what add wants as its
  // second argument.
  RObject::Id addSheet(const QString& blockName, const RLayout& layout) {
    const auto stored = QSharedPointer<RLayout>::create(layout);
    document.getStorage().saveObject(stored);
    const auto block = addObject<RBlock>(blockName, RVector());
    block->setLayoutId(stored->getId());
    return block->getId();
  }
  RDimRotatedData dimensionOf(double length, double factor) {
    RDimRotatedData data(&document);
    data.setExtensionPoint2({length, 0});
    data.setDefinitionPoint({length, 5});
    data.setLinearFactor(factor);
    return data;
  }
  // Reads the file named by path with the kit and without the importer, so that tests see what is
  // stored and not what the importer makes of it. It needs a path set beforehand, usually by save,
  // and reads the file anew on each call.
  OdDbDatabasePtr savedDrawing() {
    OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
    OdFileBuf file(path, QIODevice::ReadOnly);
    drawing->readFile(&file);
    return drawing;
  }

  // Puts an entity on layer "0" with linetype "ByLayer", in the model space unless a block is
  // given. INVALID_ID stands for "no block given", so an entity can't be put into an invalid block
  // this way. Data is taken by value: a test may change its own copy afterwards and add it again
  // without touching the first entity.
  template <class Entity, class Data>
  QSharedPointer<Entity> add(Data data, RObject::Id block = RObject::INVALID_ID) {
    auto entity = QSharedPointer<Entity>::create(&document, std::move(data));
    entity->setLayerId(document.getLayerId("0"));
    entity->setLinetypeId(document.getLinetypeId("ByLayer"));
    entity->setBlockId(block == RObject::INVALID_ID ? document.getModelSpaceBlockId() : block);
    document.getStorage().saveObject(entity);
    return entity;
  }
  // Sets path and error as a side effect; reopened and savedDrawing then read whatever was saved
  // last. The name may contain folders, but save creates none. Each call uses a new exporter, so
  // nothing one exporter remembers can help the next save.
  bool save(const QString& name = "out.dxf", const char* filter = kDxf2018) {
    path = folder.filePath(name);
    RDwgExporter exporter(document, nullptr, nullptr);
    const bool ok = exporter.exportFile(path, filter, false);
    // The message has to be copied here, since the exporter is gone when save returns.
    error = exporter.getErrorMessage();
    return ok;
  }
  // The caller must hold on to the returned document for as long as it uses entities found by all,
  // which are plain pointers into it. Within a single expression the temporary lives long enough.
  QSharedPointer<RDocument> reopened() {
    auto back = QSharedPointer<RDocument>::create();
    RDwgImporter importer(*back, nullptr, nullptr);
    // This has to be EXPECT: the ASSERT macros return without a value, which doesn't compile in a
    // function that returns one. After a failed import the tests therefore go on with whatever the
    // document holds.
    EXPECT_TRUE(importer.importFile(path, QString()));
    return back;
  }
  // Picks the entities of one class from a block and silently skips the others; classes derived
  // from Entity match too. The order is the one queryBlockEntities gives, and many tests rely on
  // it being the order in which entities were added.
  template <class Entity>
  static QList<const Entity*> all(const RDocument& d, const QString& block = "*Model_Space") {
    QList<const Entity*> found;
    for (RObject::Id id : d.queryBlockEntities(d.getBlockId(block)))
      if (auto* e = dynamic_cast<const Entity*>(d.queryEntityDirect(id))) found << e;
    return found;
  }

  // Holds everything that save writes and is deleted together with its contents when the fixture
  // goes.
  QTemporaryDir folder;
  QString path, error;
  RDocument document;
  Warnings warnings;
};

TEST_F(Exporter, FactoryKnowsWhatItCanWrite) {
  RDwgExporterFactory factory;
  const QStringList filters = factory.getFilterStrings();
  ASSERT_EQ(filters.size(), 25);
  EXPECT_EQ(filters.first(), kDxf2018);
  EXPECT_EQ(filters.last(), "R2.5 DWG Drawing [Vizive] (*.dwg)");
  // A suffix that can be written gives 10, whether it stands in the filter or, with an empty
  // filter, in the file name regardless of case. A filter that only carries the name of the
  // exporter gives 1, and the rest gives -1. The filter outweighs the file name: "a.pdf" with
  // "*.DXB" gets 10, while "a.dxf" with "x Vizive" gets only 1.
  const struct {
    const char *name, *filter;
    int priority;
  } cases[] = {{"a.DWG", "", 10},      {"a.dgn", "x VIZIVE", -1}, {"a.pdf", "x Vizive", 1},
               {"a.pdf", "*.DXB", 10}, {"a.pdf", "*.pdf", -1},    {"a.dxf", "x Vizive", 1}};
  for (const auto& c : cases)
    EXPECT_EQ(factory.canExport(c.name, c.filter), c.priority) << c.name << c.filter;
  RDwgExporter exporter(document, nullptr, nullptr);
  // A wrong suffix is kept and the right one appended, so "a.dwg" becomes "a.dwg.dxf" and not
  // "a.dxf".
  EXPECT_EQ(exporter.getCorrectedFileName("a.dwg", "DXF"), "a.dwg.dxf");
  EXPECT_EQ(exporter.getCorrectedFileName("a.dxf", "DXF"), "a.dxf");
}

TEST_F(Exporter, CustomPropertiesComeBackAndDerivedOnesWin) {
  // An arc in DXF runs counterclockwise, so the direction of a reversed one has to be carried
  // separately. Comparing the start point catches a lost flag, because start and end would then
  // change places.
  RArcData arc(RArc({1, 2}, 3, 0, 1, true));
  auto entity = add<RArcEntity>(arc);
  entity->setCustomProperty("KELMO", "room", "kitchen: east");
  // The true state is reversed, so this stored "0" must lose against the value taken from the arc
  // itself.
  entity->setCustomProperty("KELMO", "reversed", "0");  // left from an earlier state of the arc
  // The number behind the underscore is the group code of extended data: 1000 is a string, 1070 an
  // integer, 1040 a real. A value that doesn't fit its code still keeps its place: "no number"
  // under 1070 is expected back as 0.
  entity->setCustomProperty("OTHER", "0001_1000", "text");
  entity->setCustomProperty("OTHER", "0002_1070", 7);
  entity->setCustomProperty("OTHER", "0003_1070", "no number");
  entity->setCustomProperty("OTHER", "0004_1040", 2.5);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto arcs = all<RArcEntity>(*back);
  ASSERT_EQ(arcs.size(), 1);
  EXPECT_TRUE(arcs[0]->getData().isReversed());
  EXPECT_NEAR(arcs[0]->getData().getStartPoint().getDistanceTo(arc.getStartPoint()), 0, 1e-9);
  EXPECT_EQ(arcs[0]->getCustomProperty("KELMO", "room").toString(), "kitchen: east");
  // Their names begin with the place in the drawing, which may move; the order stays.
  EXPECT_EQ(arcs[0]->getCustomProperties().value("OTHER").values(),
            (QList<QVariant>{"text", 7, 0, 2.5}));
}

TEST_F(Exporter, ForeignPropertiesBecomeOnlyItemsThatExtendedDataMayHold) {
  const auto line = add<RLineEntity>(RLineData({1, 2}, {3, 4}));
  // Nine properties go in and five items come out. The value true under 1070 becomes 1, the
  // integer 7 under 1040 becomes 0.0 and the text under 1070 becomes 0. Code 1001 is dropped,
  // since it names an application and would begin a new section. "color", "floor_8" and "room_10"
  // are dropped because they don't end in a code of extended data.
  const std::pair<const char*, QVariant> properties[] = {
      {"0001_1000", "abc"},  {"0002_1070", true},  {"0003_1040", 7},
      {"0004_1070", "text"}, {"0005_1001", "App"}, {"0006_1071", 70000},
      {"color", "red"},      {"floor_8", "upper"}, {"room_10", 2.5}};
  for (const auto& [name, value] : properties) line->setCustomProperty("Other", name, value);
  for (const char* name : {"out.dxf", "out.dwg"}) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(save(name));
    const QSharedPointer<RDocument> back = reopened();
    const QList<const RLineEntity*> lines = all<RLineEntity>(*back);
    ASSERT_EQ(lines.size(), 1);
    const QVariantList items = lines[0]->getCustomProperties().value("Other").values();
    EXPECT_EQ(items, (QVariantList{"abc", 1, 0.0, 0, 70000}));
  }
}

TEST_F(Exporter, RaysAndConstructionLinesKeepTheirFixedAngle) {
  // The direction is given with length 5 and the ray's with length 2; both are expected back with
  // length 1. Only the construction line has the flag, so the test also shows that a ray doesn't
  // pick it up.
  RXLineData fixed(RVector(1, 2), RVector(0, 5));
  fixed.setFixedAngle(true);
  add<RXLineEntity>(fixed);
  add<RRayEntity>(RRayData(RVector(3, 4), RVector(-2, 0)));
  ASSERT_TRUE(save());
  const QSharedPointer<RDocument> back = reopened();
  const RXLineData& line = all<RXLineEntity>(*back).at(0)->getData();
  const RRayData& ray = all<RRayEntity>(*back).at(0)->getData();
  EXPECT_TRUE(line.isFixedAngle());
  EXPECT_FALSE(ray.isFixedAngle());
  EXPECT_TRUE(line.getDirectionVector().equalsFuzzy({0, 1}));
  EXPECT_TRUE(ray.getBasePoint().equalsFuzzy({3, 4}));
  EXPECT_TRUE(ray.getDirectionVector().equalsFuzzy({-1, 0}));
}

TEST_F(Exporter, ADimensionThatCameWithItsPictureIsSavedWithIt) {
  add<RDimRotatedEntity>(dimensionOf(40, 1));
  ASSERT_TRUE(save());
  // With this setting the importer keeps the drawn block of a dimension, whose name
  // getDimBlockName gives further down. The setting belongs to the whole program, so it is
  // switched off again right after the import, before any check could end the test early.
  RSettings::setValue("DxfDwg/ImportRecomputedDimBlocks", true);
  const QSharedPointer<RDocument> back = reopened();
  RSettings::setValue("DxfDwg/ImportRecomputedDimBlocks", false);
  const QString picture = all<RDimRotatedEntity>(*back).at(0)->getData().getDimBlockName();
  const RObject::Id text = all<RTextEntity>(*back, picture).at(0)->getId();
  // The text inside the block is changed in place. If the exporter drew the dimension afresh, the
  // label would be computed again and "touched up" would be missing from the file.
  static_cast<RTextEntity*>(back->queryEntityDirect(text))->getData().setText("touched up");

  // save would write the fixture's own document, so the reopened one gets an exporter of its own.
  // It overwrites the same path.
  ASSERT_TRUE(RDwgExporter(*back, nullptr, nullptr).exportFile(path, kDxf2018, false));
  EXPECT_TRUE(readFile(path).contains("touched up"));
  // One text means that the old block was used instead of a second one being drawn beside it.
  EXPECT_EQ(readFile(path).count("AcDbMText"), 1);
}

TEST_F(Exporter, FilledAreasMayBeTilted) {
  // All four points lie in the plane z = x / 2, so the area is flat but tilted: (10, 0) is at
  // height 5 and (0, 10) at height 0. Filled areas are stored as flat coordinates with a normal,
  // so the points are turned into that plane and back, and the tolerance of 1e-9 leaves room for
  // rounding.
  const QList<RVector> corners{{0, 0, 0}, {10, 0, 5}, {0, 10, 0}, {10, 10, 5}};
  add<RSolidEntity>(RSolidData(corners[0], corners[1], corners[2], corners[3]));
  add<RTraceEntity>(RTraceData(corners[0], corners[1], corners[2], corners[3]));
  for (const char* name : {"out.dxf", "out.dwg"}) {
    ASSERT_TRUE(save(name));
    const auto back = reopened();
    for (const RPolyline& same : {RPolyline(all<RSolidEntity>(*back).at(0)->getData()),
                                  RPolyline(all<RTraceEntity>(*back).at(0)->getData())})
      for (int i = 0; i < corners.size(); ++i)
        EXPECT_LT(same.getVertexAt(i).getDistanceTo(corners[i]), 1e-9) << name << i;
  }
}

// Contours of designs are a little uneven.
TEST_F(Exporter, UnevenPolylinesWithArcsStayUpWhereTheyBegin) {
  // The bulge of 0.5 makes the first segment an arc, and a polyline with arcs has a single height.
  // The second vertex is 0.00001 higher than the first and is expected to come back at the first
  // one's height, 1180.
  RPolyline contour;
  contour.appendVertex({0, 0, 1180}, 0.5);
  contour.appendVertex({10, 0, 1180.00001});
  add<RPolylineEntity>(RPolylineData(contour));
  ASSERT_TRUE(save());
  EXPECT_EQ(all<RPolylineEntity>(*reopened()).at(0)->getData().getVertexAt(1),
            RVector(10, 0, 1180));
}

TEST_F(Exporter, HiddenEntitiesStayHidden) {
  // The entity is already stored; the flag is set on its data in place. Both lines have the same
  // geometry, so only the flag and the order tell them apart after reopening.
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->getData().setHidden(true);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  // Where nothing can be hidden they are better left out.
  ASSERT_TRUE(save("out.dxf", "R12 [LT2] DXF"));
  // Release 12 gets one line of the two, and the user is told about the other. The next save of
  // the same document holds both again, so leaving out an entity must not change the document.
  EXPECT_EQ(all<RLineEntity>(*reopened()).size(), 1);
  EXPECT_EQ(warnings.texts.filter("1 hidden entity NOT saved").size(), 1);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto lines = all<RLineEntity>(*back);
  ASSERT_EQ(lines.size(), 2);
  EXPECT_TRUE(lines[0]->getData().isHidden());
  EXPECT_FALSE(lines[1]->getData().isHidden());
}

TEST_F(Exporter, OneEntityThatCantBeWrittenCostsOnlyItself) {
  // Three entities, of which one arrives. The text fails because of its height of 0, the second
  // line because layer 12345 doesn't exist. Each failure is reported, and save still returns true.
  RTextData flat;
  flat.setText("no height");
  flat.setTextHeight(0);
  const auto text = add<RTextEntity>(flat);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  auto lost = add<RLineEntity>(RLineData({0, 0}, {2, 2}));
  lost->setLayerId(12345);
  ASSERT_TRUE(save());
  // The message gives the handle in hexadecimal, as drawings do.
  EXPECT_TRUE(warnings.texts.contains(
      QString("Exception occurred. Entity NOT saved: %1").arg(text->getHandle(), 0, 16)));
  EXPECT_TRUE(warnings.texts.contains("Entity on NULL layer."));
  const auto back = reopened();
  EXPECT_EQ(back->getStorage().countEntities(), 1);
}

TEST_F(Exporter, NamesThatDrawingsRefuseAreStillFound) {
  // Without its blanks the first name equals the second, so the two linetypes would fall together.
  // The length of the first dash, 2 or 1, shows after reopening which line got which linetype.
  const auto linetype = QSharedPointer<RLinetype>::create(
      &document, RLinetypePattern(true, " WALL ", "two", {2, -1}));
  const auto same =
      QSharedPointer<RLinetype>::create(&document, RLinetypePattern(true, "WALL", "one", {1, -1}));
  document.getStorage().saveObject(linetype);
  document.getStorage().saveObject(same);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLinetypeId(linetype->getId());
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLinetypeId(same->getId());
  // No linetype has this id. The line is still expected in the file, with the linetype ByLayer.
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLinetypeId(777);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto lines = all<RLineEntity>(*back);
  ASSERT_EQ(lines.size(), 3);
  EXPECT_EQ(back->queryLinetypeDirect(lines[0]->getLinetypeId())->getPattern().getDashLengthAt(0),
            2);
  EXPECT_EQ(back->queryLinetypeDirect(lines[1]->getLinetypeId())->getPattern().getDashLengthAt(0),
            1);
  EXPECT_EQ(back->getLinetypeName(lines[2]->getLinetypeId()).toLower(), "bylayer");
}

TEST_F(Exporter, HatchLoopsAndPatternsComeBack) {
  // Scale 2 and angle 0.5 are set beside a pattern whose line has its own angle and dashes. That
  // line must come back as it was defined. Were scale and angle left applied to it, its angle
  // would return as 1.2 instead of 0.7 and its first dash as 6 instead of 3.
  RHatchData data;
  data.setSolid(false);
  data.setPatternName("OWN");
  data.setScale(2);
  data.setAngle(0.5);
  RPattern pattern;
  RPatternLine line;
  line.angle = 0.7;
  line.basePoint = {1, 2};
  line.offset = {0.5, 1.5};
  line.dashes = {3, -1};
  pattern.addPatternLine(line);
  data.setPattern(pattern);
  // newLoop opens the loop that the following addBoundary calls fill, so it has to come before
  // them.
  data.newLoop();
  data.addBoundary(
      QSharedPointer<RPolyline>::create(QList<RVector>{{0, 0}, {10, 0}, {10, 5}}, true));
  data.newLoop();
  // The arc runs clockwise from angle 2 to angle 1, and the line joins its ends to close the loop.
  // Its middle is at angle 1.5. If the direction were lost, the arc would go the long way round
  // with its middle on the opposite side, 2 units away, which the check of the middle point below
  // would notice.
  data.addBoundary(QSharedPointer<RArc>::create(RVector(6, 2), 1, 2, 1, true));
  data.addBoundary(QSharedPointer<RLine>::create(RVector(6, 2) + RVector::createPolar(1, 1),
                                                 RVector(6, 2) + RVector::createPolar(1, 2)));
  add<RHatchEntity>(data);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto hatches = all<RHatchEntity>(*back);
  ASSERT_EQ(hatches.size(), 1);
  const RHatchData& same = hatches[0]->getData();
  ASSERT_EQ(same.getLoopCount(), 2);
  // A closed polyline of three points comes back as its three sides, not as one polyline.
  EXPECT_EQ(same.getLoopBoundary(0).size(), 3);
  EXPECT_NEAR(same.getLoopBoundary(1)[0]->getMiddlePoint().getDistanceTo(
                  data.getLoopBoundary(1)[0]->getMiddlePoint()),
              0, 1e-9);
  ASSERT_EQ(same.getCustomPattern().getPatternLines().size(), 1);
  const RPatternLine& sameLine = same.getCustomPattern().getPatternLines()[0];
  EXPECT_NEAR(sameLine.angle, line.angle, 1e-9);
  EXPECT_NEAR(sameLine.offset.getDistanceTo(line.offset), 0, 1e-9);
  EXPECT_NEAR(sameLine.basePoint.getDistanceTo(line.basePoint), 0, 1e-9);
  EXPECT_NEAR(sameLine.dashes[0], 3, 1e-9);
}

TEST_F(Exporter, DimensionsKeepTheirLabelsOpen) {
  RDimRotatedData data;
  // The points are 10 apart along x but about 10.44 apart in a straight line. A measurement of 10
  // therefore shows that the horizontal distance is stored, and that the factor of 0.5 is kept
  // beside it in DIMLFAC instead of being multiplied in.
  data.setExtensionPoint1({0, 0});
  data.setExtensionPoint2({10, 3});
  data.setDefinitionPoint({10, 5});
  data.setLinearFactor(0.5);
  add<RDimRotatedEntity>(data);
  ASSERT_TRUE(save());
  const OdDbDatabasePtr drawing = savedDrawing();
  OdSmartPtr<OdDbRotatedDimension> dimension;
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity(
      [&](OdDbEntity& e) { dimension = OdDbRotatedDimension::cast(&e); });
  ASSERT_TRUE(dimension);
  // An empty text leaves the label to be computed from the measurement, so it follows when the
  // dimension is changed later.
  EXPECT_EQ(dimension->dimensionText(), "");
  EXPECT_NEAR(dimension->measurement(), 10, 1e-9);
  EXPECT_EQ(dimension->dimVars().DIMLFAC, 0.5);
  EXPECT_EQ(dimension->dimVars().DIMASZ, 2.5);  // of the document's style
  EXPECT_EQ(dimension->dimensionStyle().get<OdDbSymbolTableRecord>()->getName(), "KELMODimStyle");
}

TEST_F(Exporter, HorizontalLabelsStayHorizontal) {
  // The order matters: the variable is never reset, so the case without it must run first, on the
  // default of a new document.
  for (const bool isHorizontal : {false, true}) {
    if (isHorizontal) document.setKnownVariable(KV::DIMTIH, true);
    ASSERT_TRUE(save());
    const OdDbDatabasePtr drawing = savedDrawing();
    const OdDbObjectId style = drawing->table(OdDbFields::kDimStyles)->getAt("KELMODimStyle");
    EXPECT_EQ(style.get<OdDbDimStyleTableRecord>()->vars.DIMTIH, isHorizontal);
  }
}

// Other programs draw strokes of a size twice as long as those of a block.
TEST_F(Exporter, StrokesKeepTheirLength) {
  // A DIMTSZ other than 0 asks for strokes instead of arrow heads. For dimensions that are saved,
  // the size moves to DIMASZ (3), DIMTSZ becomes 0 and the block _OBLIQUE draws the stroke. The
  // importer has to turn this back into DIMTSZ 3.
  document.setKnownVariable(KV::DIMASZ, 2.5);
  document.setKnownVariable(KV::DIMTSZ, 3.0);
  ASSERT_TRUE(save());
  // The document is still empty at this first save, so the block must not appear. It is expected
  // only once a dimension uses it.
  EXPECT_FALSE(savedDrawing()->table(OdDbFields::kBlocks)->has("_OBLIQUE")) << "nothing shows it";
  EXPECT_EQ(reopened()->getKnownVariable(KV::DIMTSZ).toDouble(), 3);
  add<RDimRotatedEntity>(dimensionOf(100, 1));
  ASSERT_TRUE(save());
  const OdDbDatabasePtr drawing = savedDrawing();
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity([](OdDbEntity& e) {
    // The cast to a reference throws when the entity is no dimension; the model space holds
    // nothing else here.
    const OdDbDimVars vars = dynamic_cast<OdDbDimension&>(e).dimVars();
    EXPECT_EQ(vars.DIMBLK.get<OdDbSymbolTableRecord>()->getName(), "_OBLIQUE");
    EXPECT_EQ(vars.DIMTSZ, 0);
    EXPECT_EQ(vars.DIMASZ, 3);
  });
  // The same value as before any dimension existed: neither way of storing strokes may show in the
  // reopened document.
  EXPECT_EQ(reopened()->getKnownVariable(KV::DIMTSZ).toDouble(), 3);
}

TEST_F(Exporter, LeadersKeepTheSizeOfTheirArrow) {
  document.setKnownVariable(KV::DIMASZ, 2.5);
  RLeaderData leader(&document);
  leader.appendVertex({0, 0});
  leader.appendVertex({5, 5});
  // The leader is copied here, so the override set on the next line affects only the second one.
  add<RLeaderEntity>(leader);
  leader.setDimaszOverride(7);
  add<RLeaderEntity>(leader);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto leaders = all<RLeaderEntity>(*back);
  ASSERT_EQ(leaders.size(), 2);
  // The expected value is 0, meaning no override, and not 2.5: the size that comes from the
  // document must not turn into a setting of the leader.
  EXPECT_EQ(leaders[0]->getData().getDimaszOverride(), 0);
  EXPECT_EQ(leaders[1]->getData().getDimaszOverride(), 7);
}

TEST_F(Exporter, LeadersKeepTheirArrowHeads) {
  RLeaderData leader(&document);
  leader.appendVertex({0, 0});
  leader.appendVertex({5, 5});
  // This leader has no arrow block of its own, while $DIMBLK below names one for the whole
  // document. It must still come back with INVALID_ID and not with _ArchTick, or it would no
  // longer follow the document.
  add<RLeaderEntity>(leader);
  leader.setDimLeaderBlockId(addObject<RBlock>("_Dot", RVector())->getId());
  add<RLeaderEntity>(leader);
  addObject<RBlock>("_ArchTick", RVector());
  document.setVariable("$DIMBLK", "_ArchTick");
  // The filter names only the release here, which leaves the file name to tell DXF from DWG.
  for (const auto& [name, release] :
       {std::pair("out.dxf", "R32"), {"out.dwg", "R32"}, {"out.dxf", "R14"}, {"out.dwg", "R14"}}) {
    ASSERT_TRUE(save(name, release));
    const auto back = reopened();
    const auto leaders = all<RLeaderEntity>(*back);
    ASSERT_EQ(leaders.size(), 2);
    EXPECT_EQ(leaders[0]->getData().getDimLeaderBlockId(), RObject::INVALID_ID);
    EXPECT_EQ(back->getBlockName(leaders[1]->getData().getDimLeaderBlockId()), "_Dot");
  }
}

// Other programs show the text of the block.
TEST_F(Exporter, DimensionsAreDrawnAsTheDocumentSays) {
  // The first dimension has the same factor as the document, the second its own factor of 1. With
  // one decimal place, a comma and zeros not suppressed, 100 times 10 reads "1000,0" and 100 times
  // 1 reads "100,0": the factor of the dimension wins over the document's 10.
  document.setKnownVariable(KV::DIMLFAC, 10.0);
  document.setKnownVariable(KV::DIMDEC, 1);
  document.setKnownVariable(KV::DIMZIN, 0);
  document.setKnownVariable(KV::DIMDSEP, int(','));
  add<RDimRotatedEntity>(dimensionOf(100, 10));
  add<RDimRotatedEntity>(dimensionOf(100, 1));
  ASSERT_TRUE(save());
  const OdDbDatabasePtr drawing = savedDrawing();
  QStringList texts;
  // The labels stand in the blocks that draw the dimensions and not in the model space, so all
  // objects of the drawing are searched.
  for (OdDbObjectId id : drawing->allObjects())
    if (const auto* text = id.get<OdDbMText>()) texts << text->contents();
  EXPECT_EQ(texts, (QStringList{"1000,0", "100,0"}));
}

TEST_F(Exporter, TheStyleOfDimensionsAddsNothingToTheirLabels) {
  // These switch on tolerances, limits and alternate units, and suppress one extension line and
  // one dimension line. Each saved dimension must have them all off in the variables that apply to
  // it.
  for (const auto variable : {KV::DIMTOL, KV::DIMLIM, KV::DIMALT, KV::DIMSE1, KV::DIMSD2})
    document.setKnownVariable(variable, true);
  document.setKnownVariable(KV::DIMPOST, " mm");
  document.setKnownVariable(KV::DIMDEC, 0);
  document.setKnownVariable(KV::DIMALTD, 1);
  document.setKnownVariable(KV::DIMALTF, 0.1);
  RDimRotatedData typed = dimensionOf(100, 1);
  // The mark <> is replaced by the measured value. A typed text gets the bare number, "about 100",
  // without the suffix or the alternate value. The computed label has both: "100 mm [10.0]", where
  // 10.0 is 100 times DIMALTF 0.1 with DIMALTD's one decimal.
  typed.setText("about <>");
  add<RDimRotatedEntity>(dimensionOf(100, 1));
  add<RDimRotatedEntity>(typed);
  ASSERT_TRUE(save());
  const OdDbDatabasePtr drawing = savedDrawing();
  QStringList texts;
  for (OdDbObjectId id : drawing->allObjects()) {
    if (const auto* text = id.get<OdDbMText>()) texts << text->contents();
    if (const auto* dimension = id.get<OdDbDimension>()) {
      const OdDbDimVars vars = dimension->dimVars();
      EXPECT_FALSE(vars.DIMTOL || vars.DIMLIM || vars.DIMALT || vars.DIMSE1 || vars.DIMSD2);
    }
  }
  EXPECT_EQ(texts, (QStringList{"100 mm [10.0]", "about 100"}));
}

TEST_F(Exporter, PlotStylesFindTheColorsOfThePalette) {
  const QList<RColor> colors{{255, 0, 0}, {255, 1, 0}, RDwgServices::paperWhite()};
  for (const RColor& c : colors) add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setColor(c);
  ASSERT_TRUE(save());
  // simplified turns each run of blanks and line breaks into one blank, so a group code and its
  // value can be searched as one string. The blanks at both ends keep " 62 1 " from matching 62
  // with 10.
  const QByteArray groups = readFile(path).simplified();
  EXPECT_TRUE(groups.contains(" 62 1 "));
  // This is (255, 1, 0) as one number: 255 * 65536 + 1 * 256 + 0 = 16711936. It is close to red
  // but not in the palette, so it needs its exact value, while pure red is found as index 1.
  EXPECT_TRUE(groups.contains(" 420 16711936 "));
  EXPECT_TRUE(groups.contains(" 62 255 ")) << "white on paper too";
  const auto back = reopened();
  for (int i = 0; i < colors.size(); ++i)
    EXPECT_EQ(all<RLineEntity>(*back).at(i)->getColor(), colors[i]);
}

TEST_F(Exporter, OldReleasesKeepWhatTheyDoNotKnow) {
  const QString name = "Grundriss Erdgeschoß - tragende Wände";
  const auto layer = addObject<RLayer>(name);
  // The older of the releases below have no lineweights, and none of them has true colours. These
  // values must therefore be kept some other way and found again by the importer.
  layer->setLineweight(RLineweight::Weight070);
  layer->setPlottable(false);
  layer->setColor(RColor(1, 2, 3));
  const auto line = add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  line->setColor(RColor(250, 255, 255));
  line->setLineweight(RLineweight::Weight035);
  RTextData text(&document);
  // The two characters \P break the line, which makes this a text of several lines, the kind that
  // has a line spacing.
  text.setText("one\\Ptwo");
  text.setLineSpacingFactor(0.8);
  add<RTextEntity>(text);
  const auto outline = add<RPolylineEntity>(RPolylineData(RPolyline({{0, 0}, {1, 1}, {2, 0}})));
  outline->setColor(RColor(250, 255, 255));
  outline->setLineweight(RLineweight::Weight035);
  document.setKnownVariable(KV::DIMDSEP, int(','));
  for (const char* filter : {"R13 DWG", "R13 DXF", "R14 [LT98/LT97] DWG", "R14 [LT98/LT97] DXF",
                             "R15 [2000/LT2000] DWG", "R15 [2000/LT2000] DXF"}) {
    SCOPED_TRACE(filter);
    // The last three letters of the filter give the suffix, so "R13 DWG" is saved as old.dwg.
    ASSERT_TRUE(save(QString("old.") + QString(filter).right(3).toLower(), filter));
    const auto back = reopened();
    EXPECT_EQ(all<RLineEntity>(*back).at(0)->getColor(), RColor(250, 255, 255));
    EXPECT_EQ(all<RLineEntity>(*back).at(0)->getLineweight(), RLineweight::Weight035);
    EXPECT_EQ(all<RPolylineEntity>(*back).at(0)->getColor(), RColor(250, 255, 255));
    EXPECT_EQ(all<RPolylineEntity>(*back).at(0)->getLineweight(), RLineweight::Weight035);
    EXPECT_EQ(all<RTextEntity>(*back).at(0)->getData().getLineSpacingFactor(), 0.8);
    EXPECT_EQ(back->getKnownVariable(KV::DIMDSEP), QVariant(','));
    const auto kept = back->queryLayer(name);
    ASSERT_TRUE(kept);
    EXPECT_FALSE(kept->isPlottable());
    EXPECT_EQ(kept->getLineweight(), RLineweight::Weight070);
    EXPECT_EQ(kept->getColor(), RColor(1, 2, 3));
  }
}

// Its other colour would be black on paper, where it has to hide what lies behind it.
TEST_F(Exporter, WhiteFillsStayWhite) {
  path = folder.filePath("white.dxf");
  QFile file(path);
  file.open(QIODevice::WriteOnly);
  // The file is written by hand with nothing but entities, so that the colours come in exactly as
  // given and not as the exporter would write them.
  file.write("0\nSECTION\n2\nENTITIES\n");
  // Each of the three colours is given to a line and then to a filled area, which makes six
  // entities. The groups for the third and fourth point mean something only to the filled area.
  for (const char* color : {"62\n7", "62\n255", "62\n7\n420\n16777215"})
    for (const char* kind : {"LINE", "SOLID"})
      file.write(QByteArray("0\n") + kind + "\n8\n0\n" + color +
                 "\n10\n0\n20\n0\n11\n1\n21\n0\n12\n0\n22\n1\n13\n1\n23\n1\n");
  file.write("0\nENDSEC\n0\nEOF\n");
  file.close();
  const auto opened = reopened();
  path = folder.filePath("again.dxf");
  ASSERT_TRUE(RDwgExporter(*opened, nullptr, nullptr).exportFile(path, kDxf2018, false));
  QList<int> colors;
  const OdDbDatabasePtr saved = savedDrawing();
  saved->getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity(
      [&](const OdDbEntity& e) { colors << e.color().colorIndex(); });
  // In the order of writing: index 7 and index 255 stay as they were for both kinds. The last pair
  // has index 7 with the exact white 16777215; there the line is expected with 7, but the filled
  // area with 255.
  EXPECT_EQ(colors, (QList<int>{7, 7, 255, 255, 7, 255}));
}

TEST_F(Exporter, PicturesFromWithinADrawingGoWithTheSavedOne) {
  // This folder lies outside the temporary one, so the picture put there has to be removed by the
  // test itself at the end.
  const QDir pictures(RDwgServices::init()->pictureFolder());
  QImage picture(3, 2, QImage::Format_RGB32);
  picture.fill(Qt::red);
  const OdString kept = odWritePictureFile(picture, pictures.path());
  const QString own = folder.filePath("own.png");
  picture.fill(Qt::blue);
  // plan_Image1.png is the first name the exporter might choose, and it is already taken by a
  // different, blue picture. That file must not be overwritten, so the red one is expected as
  // plan_Image2.png.
  ASSERT_TRUE(picture.save(own) && picture.save(folder.filePath("plan_Image1.png")));
  // The same picture is used twice and must be copied only once: both uses are expected to name
  // the same file. The user's own picture keeps its path.
  for (const QString& name : {kept, own, kept})
    add<RImageEntity>(RImageData(name, {0, 0}, {1, 0}, {0, 1}, 50, 50, 0));
  // The second save finds plan_Image2.png already there. It has to use that name again, or each
  // save would leave one more copy beside the drawing.
  for (int again = 0; again < 2; ++again) {
    ASSERT_TRUE(save("plan.dxf"));
    QStringList names;
    const auto back = reopened();
    for (const RImageEntity* image : all<RImageEntity>(*back))
      names << image->getData().getFileName();
    EXPECT_EQ(names, (QStringList{"plan_Image2.png", own, "plan_Image2.png"}));
  }
  EXPECT_EQ(readFile(folder.filePath("plan_Image2.png")), readFile(kept));
  EXPECT_EQ(readFile(folder.filePath("plan_Image1.png")), readFile(own)) << "somebody else's";
  QFile::remove(kept);
}

TEST_F(Exporter, PicturesBesideTheOpenedDrawingAreFoundFromWhereItIsSaved) {
  for (const char* name : {"old", "new"}) ASSERT_TRUE(QDir(folder.path()).mkdir(name));
  QImage picture(3, 2, QImage::Format_RGB32);
  picture.fill(Qt::red);
  ASSERT_TRUE(picture.save(folder.filePath("old/logo.png")));
  // The document counts as opened from the folder "old". The first path below leads nowhere, but a
  // file of that name, apart from its case, lies beside the opened drawing.
  document.setFileName(folder.filePath("old/plan.dwg"));
  for (const char* name : {"C:\\office\\Logo.png", "missing.png"}) {
    RImageData image(name, {0, 0}, {1, 0}, {0, 1}, 50, 50, 0);
    image.setPixelSize({3, 2});
    add<RImageEntity>(image);
  }
  // Saved into the same folder, the old path is kept as it was. Saved into another folder, the
  // picture would no longer lie beside the drawing, so its path is written relative to the new
  // place. The picture that is found nowhere keeps its name in both cases.
  const std::pair<const char*, const char*> cases[] = {{"old/plan.dxf", "C:\\office\\Logo.png"},
                                                       {"new/plan.dxf", "../old/logo.png"}};
  for (const auto& [name, logo] : cases) {
    ASSERT_TRUE(save(name));
    const auto back = reopened();
    const auto images = all<RImageEntity>(*back);
    ASSERT_EQ(images.size(), 2);
    EXPECT_EQ(images[0]->getData().getFileName(), logo);
    EXPECT_EQ(images[1]->getData().getFileName(), "missing.png");
  }
}

TEST_F(Exporter, EastAsianTextsNameAFontThatHasTheirLetters) {
  // In order: Latin, Korean, simplified Chinese, traditional Chinese and Japanese. Each text uses
  // the same main font, so the letters alone decide which big font its style gets; the Latin one
  // gets none.
  const QStringList texts{"plan", "도면", "图纸", "圖說", "ずめん"};
  for (const QString& contents : texts) {
    RTextData text(&document);
    text.setText(contents);
    text.setFontName("romans.shx");
    add<RTextEntity>(text);
  }
  // Each call saves the document again and collects the big fonts of the styles whose names start
  // with "textstyle", leaving out the other styles in the table.
  const auto bigFonts = [&] {
    EXPECT_TRUE(save());
    QStringList fonts;
    savedDrawing()
        ->table(OdDbFields::kTextStyles)
        ->forEach<OdDbTextStyleTableRecord>([&](const OdDbTextStyleTableRecord& style) {
          if (style.getName().startsWith("textstyle")) fonts << style.bigFontFileName();
        });
    return fonts;
  };
  EXPECT_EQ(bigFonts(),
            (QStringList{"", "whgtxt.shx", "gbcbig.shx", "chineset.shx", "bigfont.shx"}));
  // As the opened drawing had it.
  document.setVariable(RDwgServices::bigFontBeside("romans.shx"), "ghs");
  // This entry belongs to a main font that no text uses, so it must have no effect. The one for
  // romans.shx replaces all four fonts that were chosen by the letters, yet the Latin text still
  // gets none.
  document.setVariable(RDwgServices::bigFontBeside("txt.shx"), "other");
  EXPECT_EQ(bigFonts(), (QStringList{"", "ghs", "ghs", "ghs", "ghs"}));
}

TEST_F(Exporter, OldReleasesHaveTheCodePageOfTheLetters) {
  const struct {
    const char *text, *codePage, *codec;
  } cases[] = {{"Maß Ø5", "ANSI_1252", "windows-1252"}, {"Богомаз", "ANSI_1251", "windows-1251"},
               {"Κάτοψη", "ANSI_1253", "windows-1253"}, {"Żółć", "ANSI_1250", "windows-1250"},
               {"表示ソフト", "ANSI_932", "Shift_JIS"}, {"图纸比例", "ANSI_936", "GBK"}};
  // One entity serves all cases: its text is replaced in place before each pair of saves.
  const auto entity = add<RTextEntity>(RTextData(&document));
  for (const auto& c : cases) {
    entity->getData().setText(c.text);
    for (const char* filter : {"R12 [LT2] DXF", "R15 [2000/LT2000] DXF"}) {
      ASSERT_TRUE(save("out.dxf", filter));
      const QByteArray file = readFile(path);
      EXPECT_TRUE(file.contains(c.codePage)) << c.text;
      // The bytes themselves are compared, as a whole line of the file. A round trip alone would
      // also succeed if exporter and importer shared a wrong encoding.
      QByteArray written = QTextCodec::codecForName(c.codec)->fromUnicode(c.text);
      EXPECT_TRUE(file.contains("\r\n" + written + "\r\n")) << c.text;
      EXPECT_EQ(all<RTextEntity>(*reopened()).at(0)->getData().getText(), c.text);
    }
  }
}

TEST_F(Exporter, ADrawingThatNobodyHasSeenOpensWithAllOfIt) {
  add<RLineEntity>(RLineData({100, 200}, {300, 250}));
  // These extents are useless, with a corner at 1e100, so they must be replaced by those of the
  // line: (100, 200) to (300, 250). The view is centred between them at (200, 225) and is a little
  // wider than the line's 200.
  document.setKnownVariable(KV::EXTMIN, QVariant::fromValue(RVector(7, 7)));
  document.setKnownVariable(KV::EXTMAX, QVariant::fromValue(RVector(1e100, 8)));  // an error's
  ASSERT_TRUE(save());
  const OdDbDatabasePtr saved = savedDrawing();
  EXPECT_EQ(saved->header().EXTMIN, OdGePoint3d(100, 200, 0));
  EXPECT_EQ(saved->header().EXTMAX, OdGePoint3d(300, 250, 0));
  saved->table(OdDbFields::kViewports)
      ->forEach<OdDbViewportTableRecord>([](const OdDbViewportTableRecord& view) {
        EXPECT_EQ(view.centerPoint, OdGePoint2d(200, 225));
        EXPECT_GT(view.width, 200);
        EXPECT_LT(view.width, 250);
      });
}

TEST_F(Exporter, ADrawingReachesAsFarAsWhatWasAddedToIt) {
  // These extents are plausible and so are kept and widened instead of replaced. Joined with the
  // line they run from (0, -7) to (30, 10); the line alone would start at x = 5 and end at y = 5.
  document.setKnownVariable(KV::EXTMIN, QVariant::fromValue(RVector(0, 0)));
  document.setKnownVariable(KV::EXTMAX, QVariant::fromValue(RVector(10, 10)));
  add<RLineEntity>(RLineData({5, 5}, {30, -7}));
  ASSERT_TRUE(save());
  EXPECT_EQ(savedDrawing()->header().EXTMIN, OdGePoint3d(0, -7, 0));
  EXPECT_EQ(savedDrawing()->header().EXTMAX, OdGePoint3d(30, 10, 0));
}

TEST_F(Exporter, SheetsOpenOnWhatIsDrawnOnThem) {
  // The flags of a layout contain a bit for PSLTSCALE, so switching it off here is what makes
  // layoutFlags 0 below.
  document.setKnownVariable(KV::PSLTSCALE, false);
  RLayout layout(&document, "Plan");
  // The line lies far outside these limits. The view of the sheet must follow the line: its centre
  // is (110, 205) and its width 120 - 100 = 20.
  layout.maxLimits = {10, 10};
  add<RLineEntity>(RLineData({100, 200}, {120, 210}), addSheet("*Paper_Space", layout));
  ASSERT_TRUE(save());
  const OdDbDatabasePtr saved = savedDrawing();
  const auto* block = saved->getPaperSpaceId().get<OdDbBlockTableRecord>();
  const auto* plan = block->getLayoutId().get<OdDbLayout>();
  EXPECT_EQ(plan->layoutFlags, 0);
  ASSERT_EQ(plan->viewports().size(), 1u);
  const auto* seen = plan->viewports()[0].get<OdDbViewport>();
  EXPECT_EQ(seen->centerPoint(), OdGePoint3d(110, 205, 0));
  EXPECT_EQ(seen->width(), 20);
}

TEST_F(Exporter, UserHearsWhichSettingIsRefused) {
  // The refused value costs exactly one message, and the settings after it must still be written,
  // as DIMLFAC shows.
  document.setKnownVariable(KV::DIMSCALE, -1.0);
  document.setKnownVariable(KV::DIMLFAC, 3.0);
  ASSERT_TRUE(save());
  ASSERT_EQ(warnings.texts.size(), 1);
  EXPECT_TRUE(warnings.texts[0].startsWith("Error while writing Dimscale: "));
  EXPECT_EQ(savedDrawing()->header().DIMLFAC, 3);
}

TEST_F(Exporter, WhiteCanBeSeenOnPaper) {
  // Pure white is expected without an exact colour in the file and still comes back as (255, 255,
  // 255). The other colour is only nearly white and keeps its exact value: 250 * 65536 + 255 * 256
  // + 255 = 16449535.
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setColor(RColor(255, 255, 255));
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setColor(RColor(250, 255, 255));
  ASSERT_TRUE(save());
  const QByteArray groups = readFile(path).simplified();
  EXPECT_FALSE(groups.contains(" 420 16777215 ")) << "white whatever it is printed on";
  EXPECT_TRUE(groups.contains(" 420 16449535 "));
  EXPECT_EQ(all<RLineEntity>(*reopened()).at(0)->getColor(), RColor(255, 255, 255));
}

TEST_F(Exporter, TextsAroundAPointHaveNoVerticalAlignment) {
  RTextData text(&document);
  text.setText("a");
  text.setSimple(true);
  text.setHAlign(KV::HAlignMid);
  text.setVAlign(KV::VAlignMiddle);
  add<RTextEntity>(text);
  ASSERT_TRUE(save());
  const QByteArray groups = readFile(path).simplified();
  // Group 72 with 4 already means the middle in both directions, and it holds only when group 73
  // is 0 or left out. The vertical alignment is therefore missing from the file, and the importer
  // has to derive it from the 4.
  EXPECT_TRUE(groups.contains(" 72 4 "));
  EXPECT_FALSE(groups.contains(" 100 AcDbText 73 "));
  EXPECT_EQ(all<RTextEntity>(*reopened()).at(0)->getData().getVAlign(), KV::VAlignMiddle);
}

// A typeface beside the file of a font would be looked for among those of the system.
TEST_F(Exporter, TextStylesNameAFontThatCanBeFound) {
  // Three fonts, each as a simple bold text and as a regular text of several lines. A font file
  // stands without a typeface, even when bold. Arial gets the file of its bold or regular face
  // along with its name, and an empty font name becomes txt.
  for (const char* font : {"romans.shx", "Arial", ""})
    for (const bool simple : {true, false}) {
      RTextData text(&document);
      text.setText("a");
      text.setFontName(font);
      text.setSimple(simple);
      text.setBold(simple);
      add<RTextEntity>(text);
    }
  ASSERT_TRUE(save());
  QStringList fonts;
  savedDrawing()
      ->table(OdDbFields::kTextStyles)
      ->forEach<OdDbTextStyleTableRecord>([&](const OdDbTextStyleTableRecord& style) {
        if (style.getName().startsWith("textstyle"))
          fonts << style.fileName() + '/' + style.font().typeface;
      });
  EXPECT_EQ(fonts, (QStringList{"romans.shx/", "romans.shx/", "arialbd.ttf/Arial",
                                "arial.ttf/Arial", "txt/", "txt/"}));
}

TEST_F(Exporter, RefusedAttributeCostsOnlyItself) {
  RBlockReferenceData data(&document);
  data.setReferencedBlockId(addObject<RBlock>("Door", RVector())->getId());
  // The reference has to be stored first, because the attributes refer to it by its id.
  const auto reference = add<RBlockReferenceEntity>(data);
  // The attribute without height is refused with one warning. The other attribute and the
  // reference itself must still arrive.
  for (double height : {0.0, 2.0}) {
    RTextData text;
    text.setTextHeight(height);
    add<RAttributeEntity>(RAttributeData(text, reference->getId(), "TAG"));
  }
  ASSERT_TRUE(save());
  EXPECT_EQ(warnings.texts.size(), 1);
  const auto back = reopened();
  EXPECT_EQ(all<RBlockReferenceEntity>(*back).size(), 1);
  EXPECT_EQ(all<RAttributeEntity>(*back).size(), 1);
}

TEST_F(Exporter, SheetCalledModelIsKeptAndItsViewportsAreShown) {
  // "Model" is the name of the layout that belongs to the model space, so the sheet can't simply
  // keep it in the file.
  RLayout layout(&document, "Model");
  layout.maxLimits = {1e-60, 1e-60};  // from a damaged design
  const RObject::Id sheet = addSheet("*Paper_Space", layout);
  RViewportData viewport(&document);
  viewport.width = viewport.height = 10;
  add<RViewportEntity>(viewport, sheet);
  add<RViewportEntity>(viewport, sheet);
  ASSERT_TRUE(save());
  // In the file itself: the reader numbers those that have no number.
  const QString text = QString::fromUtf8(readFile(path)).simplified();
  // Three numbers for two viewports: 1 is for the one that stands for the sheet itself, the added
  // ones get 2 and 3. The importer gives back only the added two.
  EXPECT_TRUE(text.contains(QRegularExpression(" 69 1 .* 69 2 .* 69 3 ")));
  EXPECT_EQ(all<RViewportEntity>(*reopened(), "*Paper_Space").size(), 2);
}

TEST_F(Exporter, BlocksKeepTheirPropertiesInEveryRelease) {
  const auto door = addObject<RBlock>("Door", RVector());
  door->setHidden(true);
  door->setCustomProperty("KELMO", "maker", "Smith");
  // Code 1003 holds the name of a layer. The first layer exists, the second doesn't. What becomes
  // of the second is left open: the checks below look only at the first and the last item.
  door->setCustomProperty("Other", "0001_1003", "0");
  door->setCustomProperty("Other", "0002_1003", "a layer that is gone");
  door->setCustomProperty("Other", "0003_1040", 2.5);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}), door->getId());
  addObject<RBlock>("Window", RVector());
  for (const char* filter : {"R12 [LT2] DXF", "R11/R12 DWG", "R14 [LT98/LT97] DXF", kDxf2018}) {
    SCOPED_TRACE(filter);
    ASSERT_TRUE(save(QString(filter).contains("DWG") ? "out.dwg" : "out.dxf", filter));
    const auto back = reopened();
    const auto block = back->queryBlock(QString("Door"));
    EXPECT_TRUE(block->isHidden());
    EXPECT_EQ(block->getCustomProperty("KELMO", "maker").toString(), "Smith");
    const QVariantList others = block->getCustomProperties().value("Other").values();
    EXPECT_EQ(others.value(0), "0");
    EXPECT_EQ(others.value(others.size() - 1), 2.5);
    EXPECT_EQ(all<RLineEntity>(*back, "Door").size(), 1);
    EXPECT_FALSE(back->queryBlock(QString("Window"))->isHidden());
  }
}

TEST_F(Exporter, HiddenViewportsStayHiddenInEveryRelease) {
  const RObject::Id sheet = addSheet("*Paper_Space", RLayout(&document, "Plan"));
  RViewportData viewport(&document);
  viewport.width = 30;
  viewport.height = 20;
  viewport.scale = 0.5;
  // The hidden viewport comes first, so it is expected at index 0 in every release.
  for (const bool isHidden : {true, false}) {
    viewport.setHidden(isHidden);
    add<RViewportEntity>(viewport, sheet);
  }
  for (const char* filter :
       {"R12 [LT2] DXF", "R11/R12 DWG", "R13 DXF", "R13 DWG", "R14 [LT98/LT97] DXF",
        "R14 [LT98/LT97] DWG", "R15 [2000/LT2000] DXF", "R15 [2000/LT2000] DWG", kDxf2018}) {
    SCOPED_TRACE(filter);
    ASSERT_TRUE(save(QString(filter).contains("DWG") ? "out.dwg" : "out.dxf", filter));
    const auto back = reopened();
    const auto viewports = all<RViewportEntity>(*back, "*Paper_Space");
    ASSERT_EQ(viewports.size(), 2);
    EXPECT_TRUE(viewports[0]->getData().isHidden());
    EXPECT_FALSE(viewports[1]->getData().isHidden());
    EXPECT_EQ(viewports[0]->getData().width, 30);
    EXPECT_NEAR(viewports[0]->getData().scale, 0.5, 1e-12);
  }
}

TEST_F(Exporter, ChineseTextsAreWholeInTheOldestRelease) {
  RTextData text(&document);
  text.setText("平面图");
  text.setTextHeight(1);
  add<RTextEntity>(text);
  // Only the round trip counts here, not how the letters are written in the file.
  ASSERT_TRUE(save("old.dxf", "R9 DXF"));
  EXPECT_EQ(all<RTextEntity>(*reopened()).at(0)->getData().getText(), "平面图");
}

TEST_F(Exporter, LinesWithoutEndReachPastAnOldDrawing) {
  // This line gives the drawing its size, x from 100 to 130 and y up to 40. The release has
  // neither construction lines nor rays, so both become lines that must reach beyond it. The ray
  // still has to start exactly at its own point, while the other one extends both ways, even past
  // x = 0.
  add<RLineEntity>(RLineData({100, 0}, {130, 40}));
  add<RXLineEntity>(RXLineData({0, 10}, {1, 0}));
  add<RRayEntity>(RRayData({110, 0}, {0, 1}));
  ASSERT_TRUE(save("out.dxf", "R12 [LT2] DXF"));
  const auto back = reopened();
  const auto lines = all<RLineEntity>(*back);
  ASSERT_EQ(lines.size(), 3);
  const RBox endless = lines[1]->getBoundingBox(), ray = lines[2]->getBoundingBox();
  EXPECT_TRUE(endless.c1.x < 0 && endless.c2.x > 130 && endless.getHeight() == 0);
  EXPECT_EQ(ray.c1, RVector(110, 0));
  EXPECT_GT(ray.c2.y, 40);
}

TEST_F(Exporter, UserHearsHowManyEntitiesAreLostAndWhy) {
  const auto block = addObject<RBlock>("Gone", RVector());
  // The block is marked as undone, so the lines put into it have no place in the file. They are
  // counted in one message instead of being reported one by one.
  block->setUndone(true);
  for (double x : {1, 2}) add<RLineEntity>(RLineData({0, 0}, {x, 1}), block->getId());
  // A spline without any points has nothing to be drawn from, so it is refused for its geometry.
  add<RSplineEntity>(RSplineData());
  ASSERT_TRUE(save());
  EXPECT_TRUE(warnings.texts.contains("2 entities NOT saved: their block is missing"));
  EXPECT_TRUE(warnings.texts.contains("1 entity NOT saved: it has no valid geometry"));
}

TEST_F(Exporter, UserHearsWhatTheReleaseCantHold) {
  const QString longNote(400, 'x');
  add<RXLineEntity>(RXLineData({0, 0}, {1, 1}))->setCustomProperty("KELMO", "note", longNote);
  // Two entities have the same property that is too long, but one save is expected to mention
  // "note" only once.
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setCustomProperty("KELMO", "note", longNote);
  ASSERT_TRUE(save("out.dxf", "R12 [LT2] DXF"));
  EXPECT_EQ(warnings.texts.filter("simpler entities: 1 construction line").size(), 1);
  ASSERT_TRUE(save("out.dwg", "R32 [2018] DWG"));
  // Taken before the loop clears the list. By now the document was saved for release 12 and for
  // 2018, and only the first may have complained about the note.
  const int before = warnings.texts.filter("\"note\"").size();
  for (const char* name : {"out.dwg", "out.dxf"}) {
    warnings.texts.clear();
    ASSERT_TRUE(save(name, "R15 [2000/LT2000]"));
    EXPECT_EQ(warnings.texts.filter("\"note\"").size(), 1);
    const QString note =
        all<RXLineEntity>(*reopened()).at(0)->getCustomProperty("KELMO", "note").toString();
    // Of 255 characters 5 are taken, the length of "note" plus one, so 250 of the 400 remain.
    EXPECT_EQ(note.size(), 255 - 5);
  }
  EXPECT_EQ(before, 1) << "of the old file alone";
}

TEST_F(Exporter, NamesAreThoseThatTheReleaseAllows) {
  // Two names of 41 characters differ only in the last one. Cut to the 31 characters of release 12
  // they would be equal, so the second is cut to 29 and gets "_1", which again makes 31.
  const QString longName(40, 'a');
  // With its forbidden characters replaced, the first name would be that of the second layer. The
  // name that was valid from the start keeps its form, and the replaced one moves on to "x_y__1".
  const QStringList names{"x:y?",         "x_y_",         "*6' wall",
                          longName + '1', longName + '2', "*OTHER_PROGRAM1"};
  const RObject::Id linetype =
      addObject<RLinetype>(RLinetypePattern(true, "a<b>/c*", "", {2, -1}))->getId();
  RBlockReferenceData data(&document);
  data.setReferencedBlockId(addObject<RBlock>("round table 48\"", RVector())->getId());
  add<RLineEntity>(RLineData({0, 0}, {1, 1}), data.getReferencedBlockId())->setLinetypeId(linetype);
  addObject<RView>("north: 1", RVector(), 1, 1);
  for (const QString& name : names) {
    const auto reference = add<RBlockReferenceEntity>(data);
    reference->setLayerId(addObject<RLayer>(name)->getId());
    reference->setCustomProperty("other: app", "0001_1070", 1);
  }
  const struct {
    const char *filter, *block;
    QStringList layers;
  } cases[] = {
      {kDxf2018, "round table 48_", {"x_y__1", "x_y_", "_6' wall", names[3], names[4], names[5]}},
      {"R12 [LT2] DXF",
       "round_table_48_",
       {"x_y__1", "x_y_", "_6__wall", longName.left(31), longName.left(29) + "_1",
        "_OTHER_PROGRAM1"}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.filter);
    warnings.texts.clear();
    ASSERT_TRUE(save("out.dxf", c.filter));
    // The name itself ends with a quotation mark, which is why two of them stand before "as".
    EXPECT_EQ(warnings.texts.filter("\"round table 48\"\" as").size(), 1);
    // This needs python3 on the machine that runs the tests; if it can't be started, execute
    // returns a negative number and the check fails.
    EXPECT_EQ(QProcess::execute("python3", {testData("check_dxf.py"), path}), 0);
    const auto back = reopened();
    QStringList layers;
    for (const auto* reference : all<RBlockReferenceEntity>(*back)) {
      layers << back->getLayerName(reference->getLayerId());
      EXPECT_EQ(reference->getData().getReferencedBlockName(), c.block);
    }
    EXPECT_EQ(layers, c.layers);
    const auto lines = all<RLineEntity>(*back, c.block);
    ASSERT_EQ(lines.size(), 1);
    EXPECT_EQ(back->getLinetypeName(lines[0]->getLinetypeId()), "a_b__c_");
  }
}

// Documents that never were a drawing, in every kind of release.
class NewDocument : public Exporter, public testing::WithParamInterface<const char*> {
 protected:
  // The file has no suffix, so the filter of the current parameter alone says what is written.
  // Each call overwrites the same file.
  QSharedPointer<RDocument> savedAndOpened() {
    EXPECT_TRUE(save("out", GetParam())) << error.toStdString();
    return reopened();
  }
};
// Every TEST_P below runs once for each filter in kUsualFilters.
INSTANTIATE_TEST_SUITE_P(Releases, NewDocument, testing::ValuesIn(kUsualFilters));

TEST_P(NewDocument, KeepsItsUnit) {
  // The dimension is there for all three saves: first with the unit of a new document, then with
  // metres and feet set on the same document.
  add<RDimRotatedEntity>(dimensionOf(3.5, 1));
  expectSettingsKept(document, *savedAndOpened());
  for (KV::Unit unit : {KV::Meter, KV::Foot}) {
    document.setUnit(unit);
    expectSettingsKept(document, *savedAndOpened());
  }
}

TEST_P(NewDocument, KeepsItsSettings) {
  // One of the dimensions below has the same factor as the document and the other a different one,
  // so a mix-up between the two would show in the comparison.
  document.setKnownVariable(KV::DIMLFAC, 10.0);
  document.setKnownVariable(KV::DIMADEC, 2);
  add<RDimRotatedEntity>(dimensionOf(100, 10));
  add<RDimRotatedEntity>(dimensionOf(100, 1));
  RDimAngularData angle(&document);
  angle.setExtensionLine1End({10, 0});
  angle.setExtensionLine2End({10, 7});
  angle.setDimArcPosition({5, 1});
  add<RDimAngularEntity>(angle);

  addObject<RLayer>("frozen", true)->setOff(true);
  addObject<RLayer>("locked", false, true)->setSnappable(false);
  addObject<RLayer>("unplotted")->setPlottable(false);
  addObject<RView>("north", RVector(1, 2), 30, 40);

  document.setVariable("PageSettings/Scale", "1:50");
  document.setVariable("PageSettings/PaperWidth", 210.0);
  document.setVariable("UnitSettings/PaperUnit", 4);
  document.setVariable("Grid/DisplayGrid", true);
  document.setVariable("Order", QVariantList{3, 4});

  // Two sheets with different paper, 420 by 297 and 420 by 594, so that settings of one can't pass
  // for those of the other. The empty number gives the block "*Paper_Space", the other
  // "*Paper_Space0".
  for (const QString& number : {QString(), QString("0")}) {
    RLayout layout(&document, "Plan " + number + 'a');
    layout.plotPaperSize = {420, number.isEmpty() ? 297.0 : 594.0};
    layout.paperSizeName = "A3";
    // The four margins all differ, so that sides which change places are noticed.
    layout.leftMargin = 7;
    layout.bottomMargin = 8;
    layout.rightMargin = 9;
    layout.topMargin = 10;
    layout.plotOrigin = {1, 2};
    layout.plotWindowMax = {50, 60};
    layout.plotType = 4;  // the window
    layout.printScaleDenominator = 50;
    layout.setCustomProperty("KELMO", "printer", "hall");
    addSheet("*Paper_Space" + number, layout);
  }
  expectSettingsKept(document, *savedAndOpened());
}

TEST_P(NewDocument, KeepsShapesInDashesAndSmoothRings) {
  RLinetypePattern fence(true, "FENCE", "", {2, -1});
  // Index 1 is the gap of length 1 in the pattern, and the shape is placed there. In the file it
  // is stored as the number 133 together with a style that is marked as a shape file, which the
  // checks at the end look up through the kit.
  fence.setShapeTextStyleAt(1, "ltypeshp.shx");
  fence.setShapeNumberAt(1, 133);
  fence.setShapeTextAt(1, "CIRC1");
  addObject<RLinetype>(fence);
  RSplineData ring;
  ring.setPeriodic(true);
  ring.setFitPoints({{0, 0}, {10, 0}, {12, 9}, {0, 7}});
  add<RSplineEntity>(ring);

  const auto back = savedAndOpened();
  const auto splines = all<RSplineEntity>(*back);
  ASSERT_EQ(splines.size(), 1);
  EXPECT_TRUE(splines[0]->getData().isPeriodic());
  // Four points and not five: the ring closes because it is periodic, so the first point must not
  // come back a second time at the end.
  EXPECT_EQ(splines[0]->getData().getFitPoints().size(), 4);
  EXPECT_NEAR(splines[0]->getData().getLength(), ring.getLength(), 1e-6);
  const OdDbDatabasePtr drawing = savedDrawing();
  const auto* saved =
      drawing->recordNamed(OdDbFields::kLinetypes, "FENCE").get<OdDbLinetypeTableRecord>();
  const auto& dash = saved->dashes().at(1);
  EXPECT_EQ(dash.shapeNumber, 133);
  EXPECT_TRUE(dash.style.get<OdDbTextStyleTableRecord>()->isShapeFile());
}

TEST_F(Exporter, ReplacedFileKeepsItsPermissions) {
  ASSERT_TRUE(save());
  // Qt reports the rights of the owner and those of the current user separately. Both have to be
  // listed, or the exact comparison at the end would fail even if nothing had changed.
  const QFile::Permissions own =
      QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;
  ASSERT_TRUE(QFile::setPermissions(path, own));
  ASSERT_TRUE(save());
  EXPECT_EQ(QFile::permissions(path), own);
}

TEST_F(Exporter, ALinkStaysALink) {
  ASSERT_TRUE(save());
  // The target is remembered before save moves path to the link.
  const QString target = path, link = folder.filePath("link.dxf");
  ASSERT_TRUE(QFile::link(target, link));
  // Added only after the first save, so finding the line shows that the second save went through
  // the link to the target.
  add<RLineEntity>(RLineData({0, 0}, {1, 2}));
  ASSERT_TRUE(save("link.dxf"));
  EXPECT_EQ(QFile::symLinkTarget(link), target);
  EXPECT_EQ(all<RLineEntity>(*reopened()).size(), 1);
}

TEST_F(Exporter, TheOneSheetOfOldReleasesHoldsSomething) {
  // Release 12 has a single paper space. The first sheet is empty and the second has a line, so
  // the second must take that place, and leaving out the empty one is no reason for a warning.
  addSheet("*Paper_Space", RLayout(&document, "Layout1"));
  add<RLineEntity>(RLineData({0, 0}, {1, 2}),
                   addSheet("*Paper_Space0", RLayout(&document, "Plan")));
  ASSERT_TRUE(save("out.dxf", "R12 [LT2] DXF"));
  EXPECT_EQ(all<RLineEntity>(*reopened(), "*Paper_Space").size(), 1);
  EXPECT_TRUE(warnings.texts.isEmpty()) << warnings.texts.join('|').toStdString();
}

TEST_F(Exporter, DrawingsOfR12AreSavedAsTheFilterSays) {
  // The blanks become underscores, but the Cyrillic letters must survive in the names, and the two
  // layers must stay distinct.
  for (const char* name : {"Несущие стены", "Несущие балки"})
    add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLayerId(addObject<RLayer>(name)->getId());
  RTextData text(&document);
  // The two characters \~ are a blank at which no line may break. In the saved file the text is a
  // single one with a plain blank.
  text.setText("two\\~words");
  text.setTextHeight(1);
  text.setXScale(0.5);
  text.setTextWidth(4);  // room enough for half as wide letters
  add<RTextEntity>(text);
  document.setDimensionFont("romans.shx");
  add<RDimRotatedEntity>(dimensionOf(5, 1));
  ASSERT_TRUE(save("old.dwg", "R11/R12 DWG Drawing [Vizive] (*.dwg)"));
  // AC1009 is the mark of releases 11 and 12 at the start of a DWG file.
  EXPECT_TRUE(readFile(path).startsWith("AC1009"));

  const auto back = reopened();
  QStringList layers;
  for (const auto* line : all<RLineEntity>(*back)) layers << back->getLayerName(line->getLayerId());
  EXPECT_EQ(layers, (QStringList{"Несущие_стены", "Несущие_балки"}));
  const auto texts = all<RTextEntity>(*back);
  ASSERT_EQ(texts.size(), 1);
  EXPECT_EQ(texts[0]->getData().getText(), "two words");
  EXPECT_EQ(texts[0]->getData().getXScale(), 0.5);
  EXPECT_EQ(back->getDimensionFont(), "romans.shx");
}

TEST_F(Exporter, FailedSaveLeavesTheOldFileWhole) {
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  const QString old = folder.filePath("out.dwg");
  QFile file(old);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("precious");
  file.close();
  // Nobody writes drawings of that release.
  EXPECT_FALSE(save("out.dwg", "R10 DWG Drawing [Vizive] (*.dwg)"));
  // The message belongs to the save just before; each further save replaces it.
  EXPECT_FALSE(error.isEmpty());
  EXPECT_EQ(readFile(old), "precious");
  EXPECT_FALSE(save("fresh.dwg", "R9 DWG Drawing [Vizive] (*.dwg)"));
  EXPECT_FALSE(save("no/such/folder.dxf"));
  EXPECT_FALSE(error.isEmpty());
  // The listing must show the old file alone: neither a started fresh.dwg nor any temporary file
  // may stay behind after the three failures.
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
            QStringList{"out.dwg"});
}

TEST_F(Exporter, RaysAndConstructionLinesKeepPointAndDirection) {
  // The direction is (4, 6) - (1, 2) = (3, 4) with length 5, so it is written as (0.6, 0.8).
  const RLine along({1, 2}, {4, 6});
  add<RRayEntity>(RRayData(RRay(along)));
  add<RXLineEntity>(RXLineData(RXLine(along)));
  ASSERT_TRUE(save());
  const QByteArray groups = readFile(path).simplified();
  EXPECT_TRUE(groups.contains("AcDbRay 10 1.0 20 2.0 30 0.0 11 0.6 21 0.8"));
  EXPECT_TRUE(groups.contains("AcDbXline 10 1.0 20 2.0 30 0.0 11 0.6 21 0.8"));
  const auto back = reopened();
  ASSERT_EQ(all<RRayEntity>(*back).size(), 1);
  ASSERT_EQ(all<RXLineEntity>(*back).size(), 1);
  // The point (-2, -2) is one step of (3, 4) behind the base point, so it lies on the construction
  // line but not on the ray. For the ray the point (7, 10), two steps ahead, is used instead.
  EXPECT_NEAR(all<RXLineEntity>(*back)[0]->getData().getDistanceTo({-2, -2}), 0, 1e-9);
  EXPECT_NEAR(all<RRayEntity>(*back)[0]->getData().getDistanceTo({7, 10}), 0, 1e-9);
}

}  // namespace
