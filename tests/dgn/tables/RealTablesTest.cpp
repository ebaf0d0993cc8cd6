// The tables of a real design, record by record.
#include <gtest/gtest.h>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgLevelFilterTable.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

struct RealTables : testing::Test {
  DgnModule module;
};

// The records of one chunk, as they lie in the file.
std::vector<OdByteReader> recordsOf(const std::vector<uint8_t>& chunk) {
  std::vector<OdByteReader> records;
  OdByteReader in(chunk);
  in.seek(16);
  while (in.left() >= CDGDispHeader::kSize)
    records.push_back(in.part(4 + 2 * uint64_t(in.slice(in.tell() + 8, 4).u32())));
  return records;
}

TEST_F(RealTables, EveryRecordIsWrittenAsItWasRead) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const OdDgBlockPtr list = openDgnFile(path)->getBlock("Dgn^Nm");
  std::map<int, int> types;
  for (size_t i = 0; i < list->numChunks(); ++i) {
    const std::vector<uint8_t> chunk = list->getChunkAt(i)->data();
    uint32_t tableKind = 0;
    for (const OdByteReader& record : recordsOf(chunk)) {
      CDGDispHeader header;
      OdDgFiler f(record);
      header.fields(f);
      if (header.type == 96) tableKind = header.levelEntryId;
      const OdDgElementPtr element = readElementRecord(record, database, tableKind);
      SCOPED_TRACE(qPrintable(element->isA()->name()));
      OdByteWriter out;
      element->writeToFiler(out, OdDgFiler::kUndo);
      // Components are counted when they are there.
      const uint64_t from = header.headerEnd() + (element->components() ? 4 : 0);
      const std::vector<uint8_t> before(record.data() + from, record.data() + record.size());
      EXPECT_EQ(std::vector<uint8_t>(out.bytes.begin() + long(from), out.bytes.end()), before);
      ++types[element->getElementType()];
    }
  }
  const std::map<int, int> expected = {{9, 1},  {66, 1}, {95, 6}, {96, 9},
                                       {97, 1}, {98, 8}, {99, 8}};
  EXPECT_EQ(types, expected);
}

TEST_F(RealTables, TheDimensionStyle) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  OdDgDimStyleTableRecordPtr style;
  database->getDimStyleTable()->forEachRecord(kOdDgForRead,
                                              [&style](OdDgDimStyleTableRecord& s) { style = &s; });
  ASSERT_TRUE(style);
  EXPECT_EQ(style->getDescription(), "MetricMM");
  EXPECT_EQ(style->getTextHeight(), 76200);
  EXPECT_EQ(style->getPrimaryAccuracy(), 136);
  EXPECT_EQ(style->getPrimaryMasterUnit().label, "mm");
  EXPECT_EQ(style->getPrimaryMasterUnit().numerator, 1000);
  EXPECT_EQ(style->getInfoDistanceB(), 2);
  EXPECT_EQ(style->getInfoDistanceC(), 0.5);
  EXPECT_EQ(style->getInfoDistanceD(), 5);
}

TEST_F(RealTables, TheLevelFilter) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  const auto table = database->getLevelFilterTable();
  const auto all = table->getAt(OdString("All Levels")).open<OdDgLevelFilterTableRecord>();
  ASSERT_TRUE(all);
  EXPECT_EQ(all->getMemberExpression("level-hidden"), "0");
}

}  // namespace
