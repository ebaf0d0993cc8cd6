// References: what they lead to, and what of it is shown where.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

struct References : testing::Test {
  DgnModule module;
  QTemporaryDir folder;

  static OdDgModelPtr modelOf(OdDgDatabase& database) {
    return database.getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  OdDgDatabasePtr design(double lineLength) {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({lineLength, 0, 0});
    modelOf(*database)->addElement(line);
    return database;
  }
  static OdDgReferenceAttachmentHeaderPtr attach(OdDgModel& model, const char* file,
                                                 uint16_t nestDepth) {
    const auto e = OdDgReferenceAttachmentHeader::createObject();
    e->setFileName(file);
    e->setScale(1);
    e->setDisplayFlag(true);
    e->setNestDepth(nestDepth);
    model.addElement(e);
    return e;
  }
  OdString path(const char* name) { return folder.filePath(name); }

  // The lengths of all lines that are drawn.
  static std::vector<double> lengths(OdDgDatabase& database) {
    std::vector<double> all;
    for (const Drawn& d : drawn(*modelOf(database), &database))
      all.push_back(std::round(d.points[0].distanceTo(d.points[1]) * 1000) / 1000);
    return all;
  }
};

TEST_F(References, EveryFieldComesBack) {
  for (const OdDgElementPtr& e : {OdDgElementPtr(OdDgReferenceAttachmentHeader::createObject()),
                                  OdDgElementPtr(OdDgReferenceOverride::createObject()),
                                  OdDgElementPtr(OdDgReferenceOrder::createObject())}) {
    SCOPED_TRACE(qPrintable(e->isA()->name()));
    std::vector<uint8_t> record = recordOf(*e);
    const size_t from = size_t(e->header().headerEnd()) + (e->components() ? 4 : 0);
    const size_t count = e->getElementType() == OdDgType::kReferenceAttachment ? 2
                         : e->getElementType() == OdDgType::kApplicationData   ? 4
                                                                               : 0;
    std::fill(record.begin() + long(from), record.end() - long(count), 0x3F);
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
    ASSERT_EQ(again->isA(), e->isA());
    EXPECT_EQ(recordOf(*again), record);
    EXPECT_EQ(recordOf(static_cast<OdDgElement&>(*OdRxObjectPtr(again->clone())), OdDgFiler::kUndo)
                  .size(),
              record.size());
  }
}

TEST_F(References, ShowWhatTheyLeadToAsDeepAsTheySay) {
  const OdDgDatabasePtr inner = design(3), middle = design(5), outer = design(7);
  attach(*modelOf(*inner), "OUTER", 9);  // back to where it began
  inner->writeFile(path("inner.dgn"));
  attach(*modelOf(*middle), "c:\\elsewhere\\Inner.dgn", 9);
  middle->writeFile(path("middle.dgn"));
  outer->writeFile(path("outer.dgn"));

  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path("outer.dgn"));
  const auto attachment = attach(*modelOf(*database), "middle", 0);
  attachment->setMasterOrigin({100, 0, 0});
  attachment->setScale(2);
  attach(*modelOf(*database), "missing.dgn", 3);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  EXPECT_TRUE(isNear(drawn(*attachment, database)[0].points, {{100, 0, 0}, {110, 0, 0}}));
  attachment->setNestDepth(1);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10, 6}));

  // It may hide a reference within, or show one that is hidden there.
  const OdDgDatabasePtr shown = attachment->getReferencedDatabase();
  const OdDgElementId nested = modelOf(*shown)->controlElements().back();
  const auto settings = OdDgReferenceOverride::createObject();
  settings->setAttachmentPath({nested.getHandle()});
  settings->setDisplayed(false);
  attachment->add(settings);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  settings->setDisplayed(true);
  nested.open<OdDgReferenceAttachmentHeader>(kOdDgForWrite)->setDisplayFlag(false);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10, 6}));
  nested.open<OdDgReferenceAttachmentHeader>(kOdDgForWrite)->setHideWhenNestedFlag(true);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  attachment->setDisplayFlag(false);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7}));
}

TEST_F(References, AreAsTransparentAsTheySay) {
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  EXPECT_EQ(attachment->getTransparency(), 0);
  for (double t : {0.5, 0.25}) {
    attachment->setTransparency(t);
    EXPECT_EQ(attachment->getTransparency(), t);
    EXPECT_EQ(attachment->linkages().all().size(), 1u);
  }
}

TEST_F(References, MakeWhatTheyShowTransparent) {
  const OdDgDatabasePtr database = design(3);
  attach(*modelOf(*database), "", 9)->setTransparency(0.5);
  const std::vector<Drawn> all = drawn(*modelOf(*database), database);
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all[0].traits.transparency & 255, 255u);
  EXPECT_EQ(all[1].traits.transparency & 255, 127u);
  EXPECT_FALSE(database->hasTransparency());
}

TEST_F(References, ADesignShowsItselfOnce) {
  const OdDgDatabasePtr database = design(3);
  attach(*modelOf(*database), "", 9)->setMasterOrigin({0, 5, 0});
  EXPECT_EQ(lengths(*database), (std::vector<double>{3, 3}));
}

TEST_F(References, HaveLevelsOfTheirOwn) {
  const OdDgDatabasePtr other = design(3), database = design(7);
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("Walls");
  other->getLevelTable(kOdDgForWrite)->add(level);
  other->writeFile(path("other.dgn"));
  const auto attachment = attach(*modelOf(*database), qPrintable(path("other.dgn")), 0);
  EXPECT_TRUE(attachment->getLevelTable().isNull());
  const OdDgLevelTablePtr levels = attachment->getLevelTable(kOdDgForWrite);
  EXPECT_FALSE(levels->getAt(OdString("Walls")).isNull());
  EXPECT_EQ(attachment->getLevelTable(), levels);
  EXPECT_TRUE(database->getLevelTable()->getAt(OdString("Walls")).isNull());
}

TEST_F(References, AreClippedByPointsAndElements) {
  const OdDgDatabasePtr database = design(1);
  const OdDgModelPtr model = modelOf(*database);
  const auto attachment = attach(*model, "", 0);
  OdGiClipBoundary boundary;
  EXPECT_FALSE(attachment->getClipBoundary(boundary));
  const OdGePoint2d points[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {1e300, 0}, {1, 1}, {2, 1}, {2, 2}};
  attachment->setClipPointsCount(8);
  for (int i = 0; i < 8; ++i) attachment->setClipPoint(i, points[i]);
  attachment->setMasterOrigin({100, 0, 0});
  ASSERT_TRUE(attachment->getClipBoundary(boundary));
  EXPECT_EQ(boundary.loops, (std::vector<int>{5, -4}));
  EXPECT_TRUE(
      (boundary.inverseBlockTransform * OdGePoint3d(boundary.points[2])).isEqualTo({109, 9, 0}));

  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{50, 0, 0}, {60, 0, 0}, {60, 10, 0}, {50, 0, 0}});
  OdDgDepLinkageElementId link;
  link.add(model->addElement(shape).getHandle());
  attachment->addLinkage(&link);
  ASSERT_TRUE(attachment->getClipBoundary(boundary));
  EXPECT_EQ(boundary.loops, (std::vector<int>{4}));  // stored outlines don't count beside it
  EXPECT_TRUE(
      (boundary.inverseBlockTransform * OdGePoint3d(boundary.points[2])).isEqualTo({60, 10, 0}));

  // The whole plane of an old file is no boundary.
  attachment->removeLinkages(OdDgDependencyLinkage::kPrimaryId);
  const double far = INT32_MAX * model->convertUORsToWorkingUnits(1);
  attachment->setClipPointsCount(4);
  for (int i = 0; i < 4; ++i) attachment->setClipPoint(i, {i % 3 ? far : -far, i > 1 ? far : -far});
  EXPECT_FALSE(attachment->getClipBoundary(boundary));
}

// The levels of a reference within a reference are found by the path that leads to it.
TEST_F(References, LevelTablesNameAnAttachmentOrItsPath) {
  const OdDgDatabasePtr database = design(1);
  const auto outer = attach(*modelOf(*database), "outer.dgn", 1);
  const auto inner = OdDgReferenceOverride::createObject();
  inner->setAttachmentPath({77});
  outer->components()->append(inner);
  const OdDgElementId main = database->getLevelTable()->elementId();
  auto add = [&](uint64_t handle, OdDgValueList<uint64_t> path) {
    const auto table = OdDgLevelTable::createObject();
    table->setReferenceAttachmentHandle(handle);
    const auto linkage = OdDgReferenceAttachPathLinkage::createObject();
    for (uint64_t id : path) linkage->appendPathEntry(id);
    table->addLinkage(linkage.get());
    database->addNonModelElement(table);
    return table->elementId();
  };
  const uint64_t outerHandle = outer->elementId().getHandle();
  const OdDgElementId nested = add(0xABCDEF, {outerHandle, 77});
  const OdDgElementId direct = add(outerHandle, {outerHandle, 77});
  add(outerHandle, {});  // comes too late
  EXPECT_EQ(database->findReferenceLevelTable(inner->elementId())->elementId(), nested);
  EXPECT_EQ(database->findReferenceLevelTable(outer->elementId())->elementId(), direct);
  EXPECT_FALSE(database->findReferenceLevelTable({}));
  EXPECT_EQ(database->getLevelTable()->elementId(), main);
}

}  // namespace
