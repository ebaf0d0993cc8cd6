// The tables of a real design, record by record.
#include <gtest/gtest.h>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgLevelFilterTable.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// GoogleTest builds a new fixture for each test, so the module is up before a test body starts.
// The databases and records are locals of the bodies and are gone before the module goes down;
// keep it that way when adding members here.
struct RealTables : testing::Test {
  DgnModule module;
};

// The records of one chunk, as they lie in the file.
std::vector<OdByteReader> recordsOf(const std::vector<uint8_t>& chunk) {
  std::vector<OdByteReader> records;
  OdByteReader in(chunk);
  // The records begin after the first 16 bytes of a chunk.
  in.seek(16);
  // The 32-bit number at offset 8 of a record counts 16-bit words after its first four bytes, so
  // 100 stands for 4 + 2 * 100 = 204 bytes. It is widened before doubling, since 0x80000000 would
  // otherwise wrap to 0. A rest too short for a header ends the loop.
  while (in.left() >= CDGDispHeader::kSize)
    records.push_back(in.part(4 + 2 * uint64_t(in.slice(in.tell() + 8, 4).u32())));
  return records;
}

// Reads the records of the table block one at a time, writes them again and compares the bytes,
// then checks how many of each type there were.
TEST_F(RealTables, EveryRecordIsWrittenAsItWasRead) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const OdDgBlockPtr list = openDgnFile(path)->getBlock("Dgn^Nm");
  std::map<int, int> types;
  for (size_t i = 0; i < list->numChunks(); ++i) {
    const std::vector<uint8_t> chunk = list->getChunkAt(i)->data();
    // Starts again at 0 with each chunk, so the kind from one table can't reach the records of the
    // next.
    uint32_t tableKind = 0;
    for (const OdByteReader& record : recordsOf(chunk)) {
      CDGDispHeader header;
      OdDgFiler f(record);
      header.fields(f);
      // A record of type 96 sets the kind for itself and for the records after it in the chunk.
      // This has to come before readElementRecord, which is given the kind.
      if (header.type == 96) tableKind = header.levelEntryId;
      const OdDgElementPtr element = readElementRecord(record, database, tableKind);
      // Names the class of the element in any failure below, as the loop runs over many records.
      SCOPED_TRACE(qPrintable(element->isA()->name()));
      OdByteWriter out;
      element->writeToFiler(out, OdDgFiler::kUndo);
      // Components are counted when they are there.
      const uint64_t from = header.headerEnd() + (element->components() ? 4 : 0);
      // Both sides are cut at the same offset, so differences in the header, or in a count of
      // components behind it, don't fail the test.
      const std::vector<uint8_t> before(record.data() + from, record.data() + record.size());
      EXPECT_EQ(std::vector<uint8_t>(out.bytes.begin() + long(from), out.bytes.end()), before);
      ++types[element->getElementType()];
    }
  }
  // These are 34 records in all. Comparing whole maps also fails when a type turns up that isn't
  // listed here.
  const std::map<int, int> expected = {{9, 1},  {66, 1}, {95, 6}, {96, 9},
                                       {97, 1}, {98, 8}, {99, 8}};
  EXPECT_EQ(types, expected);
}

TEST_F(RealTables, TheDimensionStyle) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  OdDgDimStyleTableRecordPtr style;
  // The callback overwrites the pointer on each visit, so the last record visited is the one
  // checked.
  database->getDimStyleTable()->forEachRecord(kOdDgForRead,
                                              [&style](OdDgDimStyleTableRecord& s) { style = &s; });
  // Leaves the test at once when no record was found, before the pointer is used.
  ASSERT_TRUE(style);
  EXPECT_EQ(style->getDescription(), "MetricMM");
  EXPECT_EQ(style->getTextHeight(), 76200);
  EXPECT_EQ(style->getPrimaryAccuracy(), 136);
  EXPECT_EQ(style->getPrimaryMasterUnit().label, "mm");
  EXPECT_EQ(style->getPrimaryMasterUnit().numerator, 1000);
  EXPECT_EQ(style->getNoteElbowLength(), 2);
  EXPECT_EQ(style->getNoteTextMargin(), 0.5);
  EXPECT_EQ(style->getNoteDistance(), 5);
}

// Expected is what the bytes of the record say, read by hand. Its lengths are round in inches.
TEST_F(RealTables, ADimensionStyleOfManySettings) {
  REQUIRE_SAMPLE(path, "dgn/dimensions-and-tags.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  const auto style =
      database->getDimStyleTable()->getAt(OdString("DIM0096")).open<OdDgDimStyleTableRecord>();
  ASSERT_TRUE(style);
  // A text height of 7/64 inch is thus 254 * 7 / 64 = 27.78125 in the record.
  constexpr double kInch = 254;  // UORs
  // Offset, extension, terminator and gap are kept as multiples of the text height. An offset of
  // 1/16 inch reads as (1/16) / (7/64) = 4/7, and has to be multiplied by this before it is
  // compared.
  const double letter = style->getTextHeight();
  const std::pair<double, double> inches[] = {
      {letter, 7 / 64.0},
      {style->getTextWidth(), 7 / 64.0 * 0.75},
      {style->getDimensionLineSpacing(), 3 / 8.0},
      {style->getCenterMarkSize(), 1 / 16.0},
      {style->getExtensionOffset() * letter, 1 / 16.0},
      {style->getExtensionExtend() * letter, 1 / 16.0},
      {style->getTerminatorWidth() * letter, 1 / 16.0},
      {style->getTerminatorHeight() * letter, 1 / 48.0},
      {style->getTextGap() * letter, 1 / 6.0},
  };
  // The division turns UORs into inches, so the tolerance is a millionth of an inch.
  for (const auto& [length, expected] : inches) EXPECT_NEAR(length / kInch, expected, 1e-6);

  constexpr uint32_t kByCell = 0xFFFFFFFE;
  EXPECT_EQ(style->getTextStyleEntryId(), 2u);
  EXPECT_EQ(style->getTextFont(), 516u);
  EXPECT_EQ(style->getTextColor(), 132u);
  EXPECT_TRUE(style->getUseTextColorFlag());
  EXPECT_EQ(style->getDimensionColor(), kByCell);
  EXPECT_EQ(style->getExtensionLineColor(), kByCell);
  // Differs from the two colors above, so a getter that read the place of a neighbor would show.
  EXPECT_EQ(style->getTerminatorLineColor(), 0u);

  EXPECT_EQ(style->getPrimaryAccuracy(), 4);
  EXPECT_EQ(style->getSecondaryAccuracy(), 2);
  EXPECT_EQ(style->getPrimaryFormat(), 7);
  EXPECT_EQ(style->getFractionKind(), 1);
  EXPECT_TRUE(style->getStackedFractionsFlag());
  EXPECT_FALSE(style->getDecimalCommaFlag());
  EXPECT_FALSE(style->getTolerancePresentFlag());
  EXPECT_EQ(style->getPrimaryMasterUnit().label, "'");
  EXPECT_EQ(style->getPrimarySubUnit().label, "\"");
  // Agrees with kInch: 254 units make up the sub unit that is labeled as inches.
  EXPECT_EQ(style->getPrimarySubUnit().denominator, 254);

  EXPECT_EQ(style->getArrowheadKind(), 2);
  EXPECT_TRUE(style->getJoinExtensionLinesFlag());
  EXPECT_TRUE(style->getExtensionLinesOnFlag());
  EXPECT_TRUE(style->getLeaderOnFlag());
  EXPECT_EQ(style->getSymbolName0(), "DIMTICK");
  constexpr int kRadius = 11, kDiameter = 12;  // with "R" and a diameter sign before the value
  EXPECT_EQ(style->getPrefixSymbol(kRadius), 2);
  EXPECT_EQ(style->getPrefixSymbol(kDiameter), 1);
}

TEST_F(RealTables, TheLevelFilter) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  const auto table = database->getLevelFilterTable();
  const auto all = table->getAt(OdString("All Levels")).open<OdDgLevelFilterTableRecord>();
  ASSERT_TRUE(all);
  // Conditions are kept as text, so the expected value is a string and not a number.
  EXPECT_EQ(all->getMemberExpression("level-hidden"), "0");
}

}  // namespace
