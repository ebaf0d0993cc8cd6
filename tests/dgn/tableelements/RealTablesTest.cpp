// Tables that another program has made, in two versions of their schema.
#include <cstring>

#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"
#include "tests/dgn/tableelements/TableFixture.h"
#include "tests/support/samples.h"

namespace {

// The two texts are those of the cells (0, 0) and (1, 0). Where a cell has several texts, they are
// joined with a bar.
struct Expected {
  uint32_t rows, columns, merges;
  const char *first, *below;  // the texts of two cells
  double textHeight;          // of the second one, in UORs, as style or records tell it
};

// The contents alone, in their order, without handler or number. They are gathered in a list of
// their own, so they can be compared with the records of the table after it has been written
// again.
std::vector<OdBinaryData> recordsOf(const OdDgElement& e) {
  std::vector<OdBinaryData> all;
  for (const XAttributeSetEntry& entry : e.xAttributes()->entries()) all.push_back(entry.payload);
  return all;
}

// The sample is read into design, while database is the design into which its tables are cloned.
struct RealTables : NewDesign {
  OdDgDatabasePtr design = odNew<OdDgDatabase>();

  static void checkContent(const OdDgTableElement& table, const Expected& expected) {
    EXPECT_EQ(table.getRowCount(), expected.rows);
    EXPECT_EQ(table.getColumnCount(), expected.columns);
    EXPECT_EQ(table.getMergeCount(), expected.merges);
    EXPECT_EQ(textOf(table, 0, 0), expected.first);
    EXPECT_EQ(textOf(table, 1, 0), expected.below);

    OdGeExtents3d stored, own;
    ASSERT_EQ(table.getElementRange(stored), eOk);
    ASSERT_EQ(table.getGeomExtents(own), eOk);
    // The length of a UOR in working units. The stored range and the expected height are in UORs
    // and the table's own measures aren't, so these are divided by it.
    const double uor = table.getUnitScale();
    const OdDgTextPtr text = textsOf(table.getCell(1, 0)->getTextElement()).at(0);
    EXPECT_NEAR(text->getHeightMultiplier() / uor, expected.textHeight, 0.01);
    // The table's extents are worked out from its content, so they may be off by up to two UORs
    // from the range that the other program has stored.
    EXPECT_NEAR(own.min.x / uor, stored.min.x, 2);
    EXPECT_NEAR(own.min.y / uor, stored.min.y, 2);
    EXPECT_NEAR(own.max.x / uor, stored.max.x, 2);
    EXPECT_NEAR(own.max.y / uor, stored.max.y, 2);
  }

  // As a save does, without the rest of a large design.
  static void checkIsWrittenAsRead(OdDgTableElement& table) {
    // Records and range are taken before the write, which makes them anew. Comparing them
    // afterwards shows that a table nobody has edited keeps each byte.
    const auto records = recordsOf(table);
    const OdGeExtents3d range = table.header().display.range();
    const OdDgModelPtr model = table.ownerId().open<OdDgModel>(kOdDgForWrite);
    // The table is written while its model counts in UORs. The unit must be set back before
    // anything is compared or edited, as the other checks expect master units.
    model->setWorkingUnit(kUors);
    OdByteWriter out;
    table.writeToFiler(out, OdDgFiler::kFile);
    model->setWorkingUnit(kMasterUnits);
    EXPECT_TRUE(recordsOf(table) == records);
    EXPECT_EQ(table.header().display.range().min, range.min);
    EXPECT_EQ(table.header().display.range().max, range.max);
  }

  // There a UOR has another length, and the schema may have another index and layout.
  void checkEditAndClone(OdDgTableElement& table) {
    // The new row takes index 2 and its second cell gets a text, so a sample needs at least two
    // rows and two columns.
    table.insertRow(2);
    table.getCell(2, 1)->setText("new");
    const std::string picture = pictureOf(table);
    // Writing comes first: building reads the records, and without the write it would bring back
    // the table as it was before the edit.
    table.writeToXAttributes();
    table.buildFromXAttributes();
    EXPECT_EQ(pictureOf(table), picture);
    OdDgIdMapping mapping;
    design->cloneElementsToOwnerId({table.elementId()}, database->getActiveModelId(), mapping);
    const OdDgDatabasePtr again = throughFile();
    // The clones of earlier tables are in the same design, so the newest is the last. Pictures are
    // measured in parts of the table's width, which is why they can be equal in designs of
    // different units.
    EXPECT_EQ(pictureOf(*tablesOf(*again).back()), picture);
  }

  void check(const OdString& path, const std::vector<Expected>& expected) {
    design->readFile(path);
    const auto tables = tablesOf(*design, kOdDgForWrite);
    // Must stop the test here, since the loop takes the expectations by the index of the table.
    ASSERT_EQ(tables.size(), expected.size());
    for (size_t i = 0; i < tables.size(); ++i) {
      SCOPED_TRACE(expected[i].first);
      // The order matters: content and bytes are those of the file just until the last check edits
      // the table.
      checkContent(*tables[i], expected[i]);
      checkIsWrittenAsRead(*tables[i]);
      checkEditAndClone(*tables[i]);
    }
  }
};

TEST_F(RealTables, OfALaterSchemaGoIntoADesignThatHasOurs) {
  REQUIRE_SAMPLE(path, "dgn/table-2.7.dgn");
  // Comes before the clone, so that the table meets a schema that is already in the design.
  createPrivateTableSchema(*database);
  check(path, {{11, 2, 0, "Level Name", "Level 1", 23.54}});
}

TEST_F(RealTables, KeepTheFixedMinimumOfARowWhenTheyAreEdited) {
  REQUIRE_SAMPLE(path, "dgn/table-2.7.dgn");
  design->readFile(path);
  // The minimum lies at 21 + 17 = 38 and takes 8 bytes, so a record that holds it has at least 46.
  const OdDgTableElementPtr table = tablesOf(*design, kOdDgForWrite).at(0);
  // The file has none. In a record of a row it follows null bits, index, lock and height.
  constexpr int kType = 2, kNullBits = 21, kMinimum = kNullBits + 17;
  constexpr double kUors = 123.5;
  constexpr uint8_t kRowClass = 3;  // in this file's schema
  // Reads the third byte without asking for the size. Callers first make sure of a record that is
  // long enough, here by its handler and below by its size.
  const auto isRow = [](const OdBinaryData& record) { return record[kType] == kRowClass; };
  OdDgXAttributeSet patched;
  int rows = 0;
  for (XAttributeSetEntry entry : table->xAttributes()->entries()) {
    if (entry.handlerId == 0xECDA0000 && isRow(entry.payload)) {
      ASSERT_GE(entry.payload.size(), kMinimum + 8);
      // A set bit means that the value is null. Both steps are needed: the number alone would be
      // passed over while its bit is set.
      entry.payload[kNullBits] &= ~8;
      // Copied byte by byte, as a double at offset 38 needn't be aligned.
      std::memcpy(&entry.payload[kMinimum], &kUors, sizeof kUors);
      ++rows;
    }
    // Unchanged entries go in as well, since the new set takes the place of the whole old one.
    patched.addEntry(entry);
  }
  // Without a row to patch, the count below would be 0 from the start and prove nothing.
  ASSERT_GT(rows, 0);
  table->loadXAttributes(patched);
  table->buildFromXAttributes();

  // Only heights are doubled, so 123.5 has to become 247 in each patched row.
  table->scaleTableSizes(1, 2);
  table->writeToXAttributes();
  for (const OdBinaryData& record : recordsOf(*table)) {
    // The size is asked first, as the other two conditions read into the record. Rows whose
    // minimum is still null are passed over, and each of the others counts down, so 0 at the end
    // means that none was lost.
    if (record.size() < kMinimum + 8 || !isRow(record) || record[kNullBits] & 8) continue;
    EXPECT_DOUBLE_EQ(OdByteReader(&record[kMinimum], 8).f64(), 2 * kUors);
    --rows;
  }
  EXPECT_EQ(rows, 0);
}

TEST_F(RealTables, GetNewRowsOfTheStoredHeightWhereThatFitsTheirStyle) {
  // The first file says 11424, for letters of 23.5.
  const std::pair<const char*, double> cases[] = {{"dgn/table-2.7.dgn", 37.11},
                                                  {"dgn/station/ArchitecturalSheets.dgn", 99.42}};
  // The heights are in UORs, hence the division by the unit scale. In the first file the stored
  // 11424 is far too much for its letters, so the new row gets 37.11 instead.
  for (const auto& [file, height] : cases) {
    REQUIRE_SAMPLE(path, file);
    design = odNew<OdDgDatabase>();
    design->readFile(path);
    const OdDgTableElementPtr table = tablesOf(*design, kOdDgForWrite).back();
    table->insertRow(0);
    EXPECT_NEAR(table->getRow(0)->getHeight() / table->getUnitScale(), height, 0.01);
  }
}

TEST_F(RealTables, TellOfSettingsThatTheirSchemaCannotHold) {
  const std::pair<const char*, int> cases[] = {{"dgn/table-2.7.dgn", 0},
                                               {"dgn/station/ArchitecturalSheets.dgn", 1}};
  for (const auto& [file, warnings] : cases) {
    REQUIRE_SAMPLE(path, file);
    design = odNew<OdDgDatabase>();
    design->readFile(path);
    const auto listener = odNew<Listener>();
    design->setHostAppServices(listener);
    const OdDgTableElementPtr table = tablesOf(*design, kOdDgForWrite).at(0);
    // A new row by itself is no loss in either schema, so nothing may be heard yet.
    table->insertRow(-1);
    table->writeToXAttributes();
    EXPECT_EQ(listener->heard.size(), 0);
    table->setTextColor(3, false);
    table->setTextWeight(2, false);
    table->writeToXAttributes();
    // Two settings are lost in the earlier schema, but they make one warning and not two.
    EXPECT_EQ(listener->heard.filter("loses settings").size(), warnings) << file;
    table->buildFromXAttributes();
    // Read back from the records, both settings are there exactly where no warning was given.
    EXPECT_EQ(table->getTextColor() == 3 && table->getTextWeight() == 2, !warnings) << file;
  }
}

TEST_F(RealTables, OfAnEarlierSchemaBringTheirPrototypeAlong) {
  REQUIRE_SAMPLE(path, "dgn/station/ArchitecturalSheets.dgn");
  // Unlike in the first test, the target gets no schema beforehand. The bar in "Sheet |Number"
  // stands between two texts of one cell.
  check(path, {{16, 3, 1, "Floor Report", "Purpose", 5000},
               {16, 3, 1, "Floor Material", "Purpose", 80},
               {20, 3, 1, "Sheet Index", "Sheet |Number", 80}});
}

}  // namespace
