// Documents are saved and opened again: what comes back must be what was there.
#include "export/RDwgExporter.h"

#include <gtest/gtest.h>

#include <QFileInfo>
#include <QTemporaryDir>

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
#include "plugin/RDwgImporter.h"
#include "tests/support/samples.h"

namespace {

constexpr char kDxf2018[] = "R32 [2018] DXF Drawing [Vizive] (*.dxf)";

struct Warnings : RMainWindow {
  QStringList texts;
  void handleUserMessage(const QString& text, bool) override { texts << text; }
  void handleUserInfo(const QString& text, bool) override { texts << text; }
  void handleUserWarning(const QString& text, bool, bool) override { texts << text; }
};

class Exporter : public testing::Test {
 protected:
  void SetUp() override { RSettings::setXDataEnabled(true); }

  template <class Entity, class Data>
  QSharedPointer<Entity> add(Data data, RObject::Id block = RObject::INVALID_ID) {
    auto entity = QSharedPointer<Entity>::create(&document, std::move(data));
    entity->setLayerId(document.getLayerId("0"));
    entity->setLinetypeId(document.getLinetypeId("ByLayer"));
    entity->setBlockId(block == RObject::INVALID_ID ? document.getModelSpaceBlockId() : block);
    document.getStorage().saveObject(entity);
    return entity;
  }
  bool save(const QString& name = "out.dxf", const char* filter = kDxf2018) {
    path = folder.filePath(name);
    RDwgExporter exporter(document, nullptr, nullptr);
    const bool ok = exporter.exportFile(path, filter, false);
    error = exporter.getErrorMessage();
    return ok;
  }
  QSharedPointer<RDocument> reopened() {
    auto back = QSharedPointer<RDocument>::create();
    RDwgImporter importer(*back, nullptr, nullptr);
    EXPECT_TRUE(importer.importFile(path, QString()));
    return back;
  }
  template <class Entity>
  static QList<const Entity*> all(const RDocument& d, const QString& block = "*Model_Space") {
    QList<const Entity*> found;
    for (RObject::Id id : d.queryBlockEntities(d.getBlockId(block)))
      if (auto* e = dynamic_cast<const Entity*>(d.queryEntityDirect(id))) found << e;
    return found;
  }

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
  const struct {
    const char *name, *filter;
    int priority;
  } cases[] = {{"a.DWG", "", 10},      {"a.dgn", "x VIZIVE", -1}, {"a.pdf", "x Vizive", 1},
               {"a.pdf", "*.DXB", 10}, {"a.pdf", "*.pdf", -1},    {"a.dxf", "x Vizive", 1}};
  for (const auto& c : cases)
    EXPECT_EQ(factory.canExport(c.name, c.filter), c.priority) << c.name << c.filter;
  RDwgExporter exporter(document, nullptr, nullptr);
  EXPECT_EQ(exporter.getCorrectedFileName("a.dwg", "DXF"), "a.dwg.dxf");
  EXPECT_EQ(exporter.getCorrectedFileName("a.dxf", "DXF"), "a.dxf");
}

TEST_F(Exporter, CustomPropertiesComeBackAndDerivedOnesWin) {
  RArcData arc(RArc({1, 2}, 3, 0, 1, true));
  auto entity = add<RArcEntity>(arc);
  entity->setCustomProperty("KELMO", "room", "kitchen: east");
  entity->setCustomProperty("KELMO", "reversed", "0");  // left from an earlier state of the arc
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

TEST_F(Exporter, HiddenEntitiesStayHidden) {
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->getData().setHidden(true);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto lines = all<RLineEntity>(*back);
  ASSERT_EQ(lines.size(), 2);
  EXPECT_TRUE(lines[0]->getData().isHidden());
  EXPECT_FALSE(lines[1]->getData().isHidden());
}

TEST_F(Exporter, OneEntityThatCantBeWrittenCostsOnlyItself) {
  RTextData flat;
  flat.setText("no height");
  flat.setTextHeight(0);
  const auto text = add<RTextEntity>(flat);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  auto lost = add<RLineEntity>(RLineData({0, 0}, {2, 2}));
  lost->setLayerId(12345);
  ASSERT_TRUE(save());
  EXPECT_TRUE(warnings.texts.contains(
      QString("Exception occurred. Entity NOT saved: %1").arg(text->getHandle(), 0, 16)));
  EXPECT_TRUE(warnings.texts.contains("Entity on NULL layer."));
  const auto back = reopened();
  EXPECT_EQ(back->getStorage().countEntities(), 1);
}

TEST_F(Exporter, NamesThatDrawingsRefuseAreStillFound) {
  const auto linetype = QSharedPointer<RLinetype>::create(
      &document, RLinetypePattern(true, " WALL ", "two", {2, -1}));
  const auto same =
      QSharedPointer<RLinetype>::create(&document, RLinetypePattern(true, "WALL", "one", {1, -1}));
  document.getStorage().saveObject(linetype);
  document.getStorage().saveObject(same);
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLinetypeId(linetype->getId());
  add<RLineEntity>(RLineData({0, 0}, {1, 1}))->setLinetypeId(same->getId());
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
  data.newLoop();
  data.addBoundary(
      QSharedPointer<RPolyline>::create(QList<RVector>{{0, 0}, {10, 0}, {10, 5}}, true));
  data.newLoop();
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
  data.setExtensionPoint1({0, 0});
  data.setExtensionPoint2({10, 3});
  data.setDefinitionPoint({10, 5});
  data.setLinearFactor(0.5);
  add<RDimRotatedEntity>(data);
  ASSERT_TRUE(save());
  OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
  OdFileBuf file(path, QIODevice::ReadOnly);
  drawing->readFile(&file);
  OdSmartPtr<OdDbRotatedDimension> dimension;
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity(
      [&](OdDbEntity& e) { dimension = OdDbRotatedDimension::cast(&e); });
  ASSERT_TRUE(dimension);
  EXPECT_EQ(dimension->dimensionText(), "");
  EXPECT_NEAR(dimension->measurement(), 10, 1e-9);
  EXPECT_EQ(dimension->dimVars().DIMLFAC, 0.5);
  EXPECT_EQ(dimension->dimVars().DIMASZ, 2.5);  // of the document's style
  EXPECT_EQ(dimension->dimensionStyle().get<OdDbSymbolTableRecord>()->getName(), "KELMODimStyle");
}

TEST_F(Exporter, LeadersKeepTheSizeOfTheirArrow) {
  document.setKnownVariable(KV::DIMASZ, 2.5);
  RLeaderData leader(&document);
  leader.appendVertex({0, 0});
  leader.appendVertex({5, 5});
  add<RLeaderEntity>(leader);
  leader.setDimaszOverride(7);
  add<RLeaderEntity>(leader);
  ASSERT_TRUE(save());
  const auto back = reopened();
  const auto leaders = all<RLeaderEntity>(*back);
  ASSERT_EQ(leaders.size(), 2);
  EXPECT_EQ(leaders[0]->getData().getDimaszOverride(), 0);
  EXPECT_EQ(leaders[1]->getData().getDimaszOverride(), 7);
}

TEST_F(Exporter, FailedSaveLeavesTheOldFileWhole) {
  add<RLineEntity>(RLineData({0, 0}, {1, 1}));
  const QString old = folder.filePath("out.dwg");
  QFile file(old);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("precious");
  file.close();
  // Nobody writes drawings of that release.
  EXPECT_FALSE(save("out.dwg", "R11/R12 DWG Drawing [Vizive] (*.dwg)"));
  EXPECT_FALSE(error.isEmpty());
  EXPECT_EQ(readFile(old), "precious");
  EXPECT_FALSE(save("fresh.dwg", "R10 DWG Drawing [Vizive] (*.dwg)"));
  EXPECT_FALSE(save("no/such/folder.dxf"));
  EXPECT_FALSE(error.isEmpty());
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"out.dwg"});
}

}  // namespace
