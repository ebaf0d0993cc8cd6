// The records of tables and of their schema, against bytes that are put together by hand.
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/tableelements/OdDgSchemaDescriptionXAttribute.h"
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"
#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"
#include "tests/dgn/tableelements/TableFixture.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Schema = OdDgTableElementSchema;
// Compares table records with handmade bytes, both as a table writes them and as whole or damaged
// ones are read. record() puts a fixed header before a body, addRecord() hangs bytes on a table
// unparsed, and hasRecord() searches what the table holds. Handmade records take effect with
// buildFromXAttributes(), while a table's own changes become records with writeToXAttributes() or
// on saving, so the order of these calls matters.
constexpr uint32_t kRecords = 0xECDA0000;

// fromHex skips whatever is not a hex digit, so the blanks in the texts below just group the
// values.
Bytes hex(const char* text) {
  const QByteArray bytes = QByteArray::fromHex(text);
  return {bytes.begin(), bytes.end()};
}

// The header takes 21 bytes, and the body's mask follows. Byte 0 is the index of the prototype,
// and bytes 2 to 5 are the handler id with the type in its lowest byte: type 5 gives 05 00 da ec,
// or 0xECDA0005.
Bytes record(uint8_t type, const char* body) {
  Bytes bytes = hex("0100 0000 daec 0100 02000000 05000000 00000005 00");
  bytes[2] = type;
  for (uint8_t byte : hex(body)) bytes.push_back(byte);
  return bytes;
}

OdByteReader at(const Bytes& bytes, uint64_t offset) {
  return OdByteReader(bytes).slice(offset, bytes.size() - offset);
}

struct TableRecords : TableDesign {
  // Index and name go in as a record, and loadXAttributes() then hands the element its own set, so
  // it learns both the way it would on loading.
  OdDgElementId addPrototype(uint32_t index, const OdString& name) {
    const auto description = OdDgTablePrototypeDescriptionSchema::createObject();
    description->setPrototypeIndex(index);
    description->setName(name);
    OdDgTableElementSchemaXAttribute x(description, 0);
    const auto prototype = OdDgTablePrototypeElement::createObject();
    prototype->addXAttribute(&x);
    prototype->loadXAttributes(*prototype->xAttributes());
    database->getPrototypeElementTable()->add(prototype);
    return prototype->elementId();
  }

  static void addRecord(OdDgElement& table, const Bytes& bytes) {
    OdDgProxyXAttribute x(kRecords);
    x.setData(bytes);
    table.addXAttribute(&x);
  }

  static bool hasRecord(const OdDgElement& table, const Bytes& bytes) {
    for (const XAttributeSetEntry& e : table.xAttributes()->entries())
      if (Bytes(e.payload.begin(), e.payload.end()) == bytes) return true;
    return false;
  }

  // What is said meanwhile.
  QStringList warningsOfBuilding(OdDgTableElement& table) {
    const auto listener = odNew<Listener>();
    database->setHostAppServices(listener);
    table.buildFromXAttributes();
    return listener->heard;
  }
};

// A body opens with a mask in which a cleared bit says that a value is given. The merge has f0, so
// four values count: row 0, column 1, one row, two columns.
TEST_F(TableRecords, AreWrittenAsTheSchemaLaysThemOut) {
  const auto table = addTable(2, 3);
  table->addMerge({0, 1, 1, 2});
  table->getCell(1, 0)->setFillColor(9);
  OdDgTableCellSymbology red;
  red.setColorIndex(3);
  table->getCell(1, 2)->setLeftEdgeSymbology(red);
  table->writeToXAttributes();

  EXPECT_TRUE(hasRecord(*table, record(5, "f0ffffff 00000000 01000000 01000000 02000000")));
  EXPECT_TRUE(hasRecord(*table, record(4, "fcffffff 01000000 09000000")));
  EXPECT_TRUE(hasRecord(*table, record(7, "f8ffffff 03000000 01 03000000 ffffff7f ffffffff")));
  // The top of the table in one run, and the right edge of column 1 in row 1.
  EXPECT_TRUE(
      hasRecord(*table, record(3, "f2ffffff 00000000 00000000 00000000 03000000 00000000")));
  // The left edge of cell (1, 2) is kept as the right edge of its neighbour. Here e0 clears five
  // bits; the f2 above clears bits 0, 2 and 3, so its second and fifth values are zeros that say
  // nothing.
  EXPECT_TRUE(
      hasRecord(*table, record(3, "e0ffffff 03000000 01000000 01000000 01000000 03000000")));

  const OdBinaryData first = table->getXAttributes(kRecords).at(0)->getPayload();
  const Bytes whole(first.begin(), first.end());
  // 331 bytes and four more for the key of the texts, which shorter files lack.
  ASSERT_EQ(whole.size(), 335u);
  EXPECT_EQ(at(whole, 37).u32(), 2u);
  EXPECT_EQ(at(whole, 41).u32(), 3u);
  EXPECT_EQ(at(whole, 45).u32(), style);
  EXPECT_NEAR(at(whole, 207).f64(), 0.2 * uors, 1e-6);
  EXPECT_NEAR(at(whole, 271).f64(), uors, 1e-6);
}

TEST_F(TableRecords, ValuesThatAreFlaggedAsAbsentAreNotBelieved) {
  OdByteWriter bytes{record(0, "")};
  bytes.u64(0xFFFFFFF8FE07DF00);  // a break type, but neither length nor gap
  // The filling gives away a value that is believed in spite of its flag: the title row count
  // would be 0x41414141 and not 0.
  bytes.bytes.resize(331, 0x41);  // as files without a key for texts end
  bytes.patch(37, uint32_t(3));
  bytes.patch(165, uint32_t(1));
  bytes.patch(191, 7.0);
  bytes.patch(199, 2.0);
  const OdSmartPtr<OdDgTableDataTableElementSchema> read =
      createTableElementSchema(Schema::kTableData, OdByteReader(bytes.bytes));
  EXPECT_EQ(read->getBreakType(), 1u);
  EXPECT_EQ(read->getBreakLength(), 4);
  EXPECT_EQ(read->getBreakGap(), 3.5);
  EXPECT_EQ(read->getTitleRowCount(), 0u);
  EXPECT_EQ(read->getTextSymbKey(), kOdDgNoTableKey);

  read->setBreakGap(4);  // the usual one of pieces below each other, which these aren't
  // This break type has 3.5 as its default, so the 4 must be written as given; flagged as absent,
  // it would come back as 3.5.
  const Bytes written = read->writeToBinary();
  read->readFromBinary(OdByteReader(written));
  EXPECT_EQ(read->getBreakGap(), 4);
  EXPECT_THROW(read->readFromBinary(OdByteReader(written.data(), 330)), OdError);
}

TEST_F(TableRecords, ATextLiesBetweenItsOffsets) {
  OdDgCellTableElementSchema cell;
  // 21 bytes of header and 64 of fixed values. Offsets count from behind the header, so a text at
  // 85 has offset 64.
  EXPECT_EQ(cell.writeToBinary().size(), 85u);
  cell.setTextBlockList(readXmlPropertyList("<A b='\u00e4'/>"));
  OdByteWriter bytes{cell.writeToBinary()};
  const std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<A b=\"\u00e4\" />\n";
  EXPECT_EQ(std::string(bytes.bytes.begin() + 85, bytes.bytes.end()), text + '\0');
  EXPECT_EQ(at(bytes.bytes, 77).u32(), 64u);
  // The end lies behind the closing zero, at 64 + size + 1, with the size in UTF-8 bytes.
  EXPECT_EQ(at(bytes.bytes, 81).u32(), 65 + text.size());

  // An end before the start at 64 means that there is no text, whereas one beyond the record, as
  // below, is an error.
  bytes.patch(81, uint32_t(3));
  cell.readFromBinary(OdByteReader(bytes.bytes));
  EXPECT_FALSE(cell.hasTextBlock());
  bytes.patch(81, uint32_t(0xFFFFFFF0));
  EXPECT_THROW(cell.readFromBinary(OdByteReader(bytes.bytes)), OdError);
}

TEST_F(TableRecords, TheirClassFollowsFromThePrototype) {
  addPrototype(4, kOdDgTextSnippetSchema);
  addPrototype(5, "Other");
  // Offsets count from the mask: this and three offsets take 0x10 bytes, "ab" with its zero in
  // UTF-16 ends at 0x16 and "xyz" at 0x1e. The type is 0, as for table data, so the prototype's
  // name has to decide on the class.
  const Bytes snippet =
      hex("0400 0000 daec 0100 01000000 00000000 00000005 00 fcffffff"
          "10000000 16000000 1e000000 610062000000 780079007a000000");
  const auto read = [&](Bytes bytes, uint8_t index, OdDgDatabase* in) {
    bytes[0] = index;
    return OdDgTableSchemaReader(in).read(OdByteReader(bytes));
  };
  const OdSmartPtr<OdDgTableSnippedTextSchema> texts = read(snippet, 4, database);
  EXPECT_EQ(texts->getFirstText() + texts->getSecondText(), "abxyz");
  EXPECT_EQ(texts->writeToBinary(), snippet);
  EXPECT_TRUE(OdDgProxyTableElementSchema::cast(read(snippet, 5, database)));

  const Bytes fill = record(4, "fcffffff 01000000 09000000");
  // Without a database, index 7 passes for the table schema and 2 does not. With one, the
  // prototype must exist: there is none under 1, so the record stays a proxy.
  EXPECT_TRUE(OdDgFillTableElementSchema::cast(read(fill, 7, nullptr)));
  EXPECT_TRUE(OdDgProxyTableElementSchema::cast(read(fill, 2, nullptr)));
  EXPECT_TRUE(OdDgProxyTableElementSchema::cast(read(fill, 1, database)));
  // Four bytes are too few for a header, so not even a proxy comes back.
  EXPECT_FALSE(read(hex("01000000"), 1, nullptr));
}

TEST_F(TableRecords, PrototypesAreFoundByExactNameAndByIndex) {
  // Of two equal names the one added first is found. The lower 16 bits of an index count, so
  // 0x10001 is found under 1.
  const OdDgElementId first = addPrototype(0x10001, "Ta"), second = addPrototype(7, "Ta");
  const auto prototypes = database->getPrototypeElementTable();
  prototypes->add(nullptr);
  EXPECT_EQ(prototypes->getAt(OdString("Ta")), first);
  EXPECT_TRUE(prototypes->getAt(OdString("TA")).isNull());
  EXPECT_EQ(prototypes->getAt(uint16_t(1)), first);
  EXPECT_EQ(prototypes->getAt(uint16_t(7)), second);
  EXPECT_TRUE(prototypes->getAt(uint16_t(2)).isNull());
}

TEST_F(TableRecords, ADesignGetsOnePrototypeUnderAFreeIndex) {
  addPrototype(1, "Other");
  addTable(1, 1);
  addTable(0, 0);
  const size_t before = database->nonModelElements().size();
  // Saving twice adds one prototype for both tables, and as index 1 belongs to "Other", it takes
  // 2.
  throughFile();
  const OdDgDatabasePtr again = throughFile();
  EXPECT_EQ(database->nonModelElements().size(), before + 1);
  EXPECT_EQ(tablesOf(*again).size(), 2u);
  EXPECT_EQ(tablesOf(*again).at(0)->getSchemaIndex(), 2);

  const OdDgElementPtr prototype =
      again->getPrototypeElementTable()->getAt(uint16_t(2)).openElement();
  EXPECT_EQ(prototype->getXAttributes(kRecords).size(), 10u);
  const auto descriptions = prototype->getXAttributes(OdDgSchemaDescriptionXAttribute::kHandlerId);
  ASSERT_EQ(descriptions.size(), 82u);
  // 36010000 is 310, and with the 21 bytes of header that is 331, where a record without the key
  // for texts ends. The name runs from 0x2c to 0x44; its first four bytes, "Te", are compared.
  const OdBinaryData last = descriptions.back()->getPayload();  // offset 310, bit 41
  EXPECT_EQ(Bytes(last.begin() + 21, last.begin() + 69),
            hex("00feffff 00000000 01000000 01 0500 00 36010000 04000000 00020000"
                "0000000000000000 2c000000 44000000 54006500"));
}

TEST_F(TableRecords, ACopyOfThePrototypeMakesWayForAnotherSchema) {
  const OdDgElementId table = addTable(2, 1)->elementId();
  // The table stays in the old design, which source keeps alive, while the fixture goes on with a
  // new one.
  const OdDgDatabasePtr source = std::exchange(database, odNew<OdDgDatabase>());
  database->initializeNewDatabase(true);
  addPrototype(1, "Other");
  for (int i = 0; i < 2; ++i) {
    // With a new mapping each time, the second copy cannot learn from it that the prototype has
    // already come along; still, two prototypes are expected and not three.
    OdDgIdMapping mapping;
    source->cloneElementsToOwnerId({table}, database->getActiveModelId(), mapping);
  }
  int prototypes = 0;
  database->getPrototypeElementTable()->forEach(kOdDgForRead, [&](auto&) { ++prototypes; });
  EXPECT_EQ(prototypes, 2);
  EXPECT_EQ(getPrototypeSchemaName(database, 2), kOdDgPrivateTableSchema);
  EXPECT_EQ(tablesOf(*throughFile()).at(1)->getRowCount(), 2u);
}

TEST_F(TableRecords, SixStringsAreReadToTheirEnd) {
  // Offsets count from 8 bytes before the item: 8 + 4 + 6 * 4 is 0x24, where "a" starts. The last
  // four are 0x2a, the end of the bytes, so those strings lack even a closing zero.
  const Bytes bytes =
      hex("00080001 24000000 28000000 2a000000 2a000000 2a000000 2a000000"
          "61000000 0000");
  OdDgCellParamSchemaDescriptionItem item;
  item.readItem(OdByteReader(bytes));
  EXPECT_EQ(item.getFirstString(), "a");
  // Five empty strings of two bytes each, then "xy", whose end no offset tells.
  const Bytes all =
      hex("00080001 24000000 26000000 28000000 2a000000 2c000000 2e000000"
          "0000 0000 0000 0000 0000 78007900 0000");
  item.readItem(OdByteReader(all));
  OdByteWriter out;
  item.writeItem(out);
  EXPECT_EQ(out.bytes, all);
}

TEST_F(TableRecords, ADamagedOneIsToldAndKept) {
  const auto table = addTable(2, 2);
  table->writeToXAttributes();
  // The mask announces three values, but two bytes follow. The foreign record is shorter than a
  // header and must not add a second warning.
  const Bytes cutOff = record(6, "f8ffffff 0100"), foreign = hex("0900 0000 0102");
  addRecord(*table, cutOff);
  addRecord(*table, foreign);
  // Start 1 plus span 0xffffffff wraps to 0 in 32 bits, as do row and row count of the merge that
  // follows, which must not be taken over.
  addRecord(*table, record(3, "e0ffffff 02000000 00000000 01000000 ffffffff 63000000"));
  addRecord(*table, record(5, "f0ffffff 01000000 00000000 ffffffff 01000000"));
  EXPECT_EQ(warningsOfBuilding(*table).filter("is damaged").size(), 1);
  EXPECT_NEAR(table->getHeight(), 8, 1e-9);
  EXPECT_EQ(table->getMergeCount(), 0u);
  table->writeToXAttributes();
  EXPECT_TRUE(hasRecord(*table, cutOff));
  EXPECT_TRUE(hasRecord(*table, foreign));
}

TEST_F(TableRecords, ManyRunsOfEdgesCostLittle) {
  createPrivateTableSchema(*database);
  const auto table = addTable(1, 100);
  table->writeToXAttributes();
  OdDgEdgeRunTableElementSchema run;
  run.setHostType(2);
  run.setSpan(100);
  // 50 runs of 100 edges make 5000 for a table of 100 cells. The build is expected to say once
  // that parts are missing and still to keep its columns.
  for (int i = 0; i < 50; ++i) addRecord(*table, run.writeToBinary());
  EXPECT_EQ(warningsOfBuilding(*table).filter("parts of it are missing").size(), 1);
  EXPECT_EQ(table->getColumnCount(), 100u);
}

TEST_F(TableRecords, ATableOfAbsurdSizeKeepsItsBytes) {
  // In a database a record's class comes from the prototype under its index, so that has to exist
  // before a handmade record can be understood.
  createPrivateTableSchema(*database);
  OdDgTableDataTableElementSchema huge;
  // 65536 * 65536 is 2^32, which is 0 in 32 bits, so a product of that width would pass for an
  // empty table.
  huge.setRowCount(0x10000);
  huge.setColumnCount(0x10000);
  const auto table = addTable(0, 0);
  addRecord(*table, huge.writeToBinary());
  EXPECT_EQ(warningsOfBuilding(*table).filter("too many cells").size(), 1);
  table->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  throughFile();
  EXPECT_TRUE(hasRecord(*table, huge.writeToBinary()));
}

}  // namespace
