#include <gmock/gmock.h>

#include <map>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFormat.h"
#include "tests/support/samples.h"

namespace {

class OdDwgReader : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    odDwgInitialize();
  }
  static OdDbDatabasePtr open(const QString& path) {
    OdFileBuf file(path, QIODevice::ReadOnly);
    OdDbDatabasePtr db = odNew<OdDbDatabase>();
    db->readFile(&file);
    return db;
  }
  // How many entities of each class the drawing's blocks hold.
  static std::map<OdString, int> entities(const OdDbDatabase& db) {
    std::map<OdString, int> counts;
    db.table(OdDbFields::kBlocks)->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
      block.forEachEntity([&](const OdDbEntity& e) { ++counts[e.isA()->name()]; });
    });
    return counts;
  }
};

}  // namespace

TEST_F(OdDwgReader, opensDrawingsOfEveryRelease) {
  using Counts = std::map<OdString, int>;
  struct {
    const char* name;
    OdDb::DwgVersion version;
    Counts expected;
  } const cases[] = {
      {"r2000.dwg", OdDb::kR2000, {{"AcDbLine", 5394}, {"AcDbEllipse", 1331}, {"AcDbSpline", 271}}},
      {"r2000-text.dwg", OdDb::kR2000, {{"AcDbText", 1}, {"AcDbMText", 1}, {"AcDbAttributeDefinition", 1}}},
      {"r2004.dwg", OdDb::kR2004, {{"AcDbMText", 7}}},
      {"damaged-r2004.dwg", OdDb::kR2004, {{"AcDbMText", 1}}},
      {"r2007.dwg", OdDb::kR2007, {{"AcDbMText", 7}}},
      {"r2010.dwg", OdDb::kR2010, {{"AcDbMText", 7}}},
      {"r2013.dwg", OdDb::kR2013, {{"AcDbBlockReference", 126}, {"AcDbHatch", 27}, {"AcDbAttributeDefinition", 41}}},
      {"r2018.dwg", OdDb::kR2018, {{"AcDbPolyline", 2}, {"AcDbCircle", 1}, {"AcDbArc", 1}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    REQUIRE_SAMPLE(path, c.name);
    const OdDbDatabasePtr db = open(path);
    EXPECT_THAT(db->messages, testing::IsEmpty());
    EXPECT_EQ(db->originalVersion(), c.version);
    const Counts found = entities(*db);
    for (const auto& [type, count] : c.expected) EXPECT_EQ(found.count(type) ? found.at(type) : 0, count) << type.toStdString();
  }
}
