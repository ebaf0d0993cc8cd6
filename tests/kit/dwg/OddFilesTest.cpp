// What other programs write and we never do, put together by hand from the format's layout.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbSpline.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgCompression.h"
#include "kit/dwg/OdDwgContainer.h"
#include "kit/dwg/OdDwgDataStore.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dwg/OdDwgHeader.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "kit/dwg/OdDwgReedSolomon.h"
#include "kit/dwg/OdDwgSentinels.h"
#include "kit/dwg/OdDwgValues.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Bits = OdDwgBitWriter;
using testing::ElementsAre;

Bytes copyOf(const OdByteReader& part) { return {part.data(), part.data() + part.size()}; }

// The text form of the releases before 2007: a length, then single bytes. No closing zero is
// added, and zeros within the text go out like letters. The length has to fit into a signed 16-bit
// number.
void putText(Bits& bits, const std::string& text) {
  bits.bs(int16_t(text.size()));
  bits.bytes(text.data(), text.size());
}

void putReals(Bits& bits, std::initializer_list<double> values) {
  for (double value : values) bits.bd(value);
}

class OddDwg : public testing::Test {
 protected:
  OddDwg() {
    odDbInitialize();
    odDwgInitialize();
    db = OdDbDatabase::create();
  }
  // Reads the entity's own fields alone, without the common entity data, handle or references of a
  // record. The position afterwards must be exactly where writing ended, so a field that is
  // skipped or read in the wrong width is noticed even if the values look right.
  template <class Entity>
  OdSmartPtr<Entity> read(const Bits& bits, OdDb::DwgVersion release) {
    OdDwgFieldReader fields(db, release);
    fields.data = OdDwgBitReader(OdByteReader(bits.bytes()));
    const auto entity = odNew<Entity>();
    entity->fields(fields);
    EXPECT_EQ(fields.data.tell(), bits.tell());
    return entity;
  }

  OdDbDatabasePtr db;
  OdDwgFaults faults{false};
};

// --- fields

TEST_F(OddDwg, aTextEndsAtItsClosingZero) {
  Bits bits;
  putText(bits, std::string("Wall\0old", 8));
  OdDwgFieldReader fields(db, OdDb::kR2000);
  fields.data = OdDwgBitReader(OdByteReader(bits.bytes()));
  OdString text;
  fields.text(0, text);
  EXPECT_EQ(text, "Wall");
}

TEST_F(OddDwg, extendedRecordsHoldHandlesOfOtherDrawingsAsTexts) {
  // Two items, each a 16-bit code with its value: 5 with a length of 4 and four UTF-16 letters,
  // then 70 with the number 9. Nothing in this drawing has the handle 4763, and still there must
  // be no message.
  const Bytes data = {5, 0, 4, 0, '4', 0, '7', 0, '6', 0, '3', 0, 70, 0, 9, 0};
  const OdResBufPtr first = odReadDwgValues(OdByteReader(data), *db, OdDb::kR2013);
  ASSERT_TRUE(first && first->next());
  EXPECT_EQ(first->getString(), "4763");
  EXPECT_EQ(first->next()->getInt(), 9);
  EXPECT_EQ(db->messages, std::vector<OdString>());
}

TEST_F(OddDwg, aPolylineMayHaveMoreBulgesAndWidthsThanVertices) {
  constexpr int kHasBulgesAndWidths = 16 | 32;
  Bits bits;
  bits.bs(kHasBulgesAndWidths);
  // Two vertices, three bulges and three pairs of widths. The third bulge, 9, and the last pair
  // have to be read to get to the end of the data, but belong to no vertex.
  for (int count : {2, 3, 3}) bits.bl(count);
  for (double coordinate : {0, 0, 4, 0}) bits.rd(coordinate);
  putReals(bits, {0.5, 0, 9});
  putReals(bits, {1, 2, 3, 4, 9, 9});
  const auto line = read<OdDbPolyline>(bits, OdDb::kR14);
  ASSERT_EQ(line->numVerts(), 2);
  EXPECT_EQ(line->getBulgeAt(0), 0.5);
  EXPECT_EQ(line->getBulgeAt(1), 0);
}

TEST_F(OddDwg, aSplineOf2013WithAKnotRuleIsGivenByItsFitPoints) {
  constexpr int kByControlPoints = 1, kUsesKnotRule = 8, kChords = 0, kDegree = 3;
  Bits bits;
  for (int number : {kByControlPoints, kUsesKnotRule, kChords, kDegree}) bits.bl(number);
  putReals(bits, {0, 0, 0, 0, 0, 0, 0});  // tolerance and tangents
  bits.bl(3);
  putReals(bits, {0, 0, 0, 5, 2, 0, 9, 0, 0});
  const OdGeNurbCurve3d curve = read<OdDbSpline>(bits, OdDb::kR2013)->curve();
  EXPECT_TRUE(curve.endPoint().isEqualTo({9, 0, 0}));
  // The middle point tells the two readings apart: a curve with the three points as control points
  // would also end in (9, 0, 0), but pass (5, 2, 0) by.
  EXPECT_TRUE(curve.evalPoint(curve.paramOf({5, 2, 0})).isEqualTo({5, 2, 0}, 1e-6));
}

TEST_F(OddDwg, aClosedSplineOf2013ReturnsToItsFirstFitPoint) {
  // The data hold three fit points and don't repeat the first. Because of the flag 4 the curve has
  // to go on from (9, 0, 0) and end in (1, 1, 0).
  constexpr int kByControlPoints = 1, kClosedByFitPoints = 1 | 4 | 8, kChords = 0, kDegree = 3;
  Bits bits;
  for (int number : {kByControlPoints, kClosedByFitPoints, kChords, kDegree}) bits.bl(number);
  putReals(bits, {0, 0, 0, 0, 0, 0, 0});  // tolerance and tangents
  bits.bl(3);
  putReals(bits, {1, 1, 0, 5, 2, 0, 9, 0, 0});
  EXPECT_TRUE(read<OdDbSpline>(bits, OdDb::kR2013)->curve().endPoint().isEqualTo({1, 1, 0}));
}

// The arc ends in (3, 4) and (-3, 4), seen from its centre or told by its parameters.
TEST_F(OddDwg, anEllipticalEdgeOfAHatchMeetsTheLineBesideIt) {
  constexpr int kLine = 1, kEllipticalArc = 3;
  // The half axes are sqrt(73) and half of that. The parameter atan2(8, 3) has the cosine 3 /
  // sqrt(73) and the sine 8 / sqrt(73), which gives (3, 4). Seen from the centre that point lies
  // at atan2(4, 3); taken for a parameter, this angle would give about (5.13, 3.42), away from the
  // line.
  for (const double start : {std::atan2(4, 3), std::atan2(8, 3)}) {
    Bits bits;
    putReals(bits, {0, 0, 0, 1});
    putText(bits, "SOLID");
    bits.b(true);
    bits.b(false);
    for (const int number : {1, 0, 2}) bits.bl(number);  // of loops, the type, of edges
    bits.rc(kEllipticalArc);
    for (const double coordinate : {0.0, 0.0, std::sqrt(73.0), 0.0}) bits.rd(coordinate);
    putReals(bits, {0.5, start, kPi - start});
    bits.b(true);
    bits.rc(kLine);
    for (const double coordinate : {-3, 4, 3, 4}) bits.rd(coordinate);
    bits.bl(0);                              // sources
    for (int i = 0; i < 2; ++i) bits.bs(0);  // style and kind of pattern
    bits.bl(0);                              // seed points
    const auto hatch = read<OdDbHatch>(bits, OdDb::kR2000);
    EXPECT_TRUE(hatch->getLoopAt(0).edges[0].curve()->startPoint().isEqualTo({3, 4}, 1e-9))
        << start;
  }
}

TEST_F(OddDwg, theMatricesOfAClipComeByRowsOrByColumns) {
  // One transform in two orders: a turn with cosine 0.6 and sine 0.8, then a shift by (7, 8, 9).
  // It takes (1, 0, 0) to (0.6 + 7, 0.8 + 8, 9). By rows the shift ends each row, by columns it is
  // the last three numbers.
  const std::initializer_list<double> byRows{0.6, -0.8, 0, 7, 0.8, 0.6, 0, 8, 0, 0, 1, 9},
      byColumns{0.6, 0.8, 0, -0.8, 0.6, 0, 0, 0, 1, 7, 8, 9};
  for (const auto& matrix : {byRows, byColumns}) {
    Bits bits;
    bits.bs(0);
    putReals(bits, {0, 0, 1, 0, 0, 0});
    for (const int number : {1, 0, 0}) bits.bs(int16_t(number));
    for (int i = 0; i < 2; ++i) putReals(bits, matrix);
    const auto clip = read<OdDbSpatialFilter>(bits, OdDb::kR2004);
    for (const OdGeMatrix3d& m : {clip->inverseBlockTransform, clip->clipSpaceTransform})
      EXPECT_EQ(m * OdGePoint3d(1, 0, 0), OdGePoint3d(7.6, 8.8, 9));
  }
}

TEST_F(OddDwg, theLabelOfAMultileadersBlockBeginsWithItsText) {
  // A field may start at any bit, so the label can't be looked for among bytes; as a row of digits
  // it is found wherever it lies. Stopping at tell() leaves out the filling of the last byte.
  const auto digits = [](const Bits& bits) {
    std::string all;
    for (OdDwgBitReader in{OdByteReader(bits.bytes())}; in.tell() < bits.tell();)
      all += in.b() ? '1' : '0';
    return all;
  };
  const auto leader = odNew<OdDbMLeader>();
  leader->blockLabels = {{{}, 7, 2.5, "A1"}};
  OdDwgFieldWriter fields(db, OdDb::kR2004);
  leader->fields(fields);
  Bits label;
  // Three bytes, as the closing zero is written with the text. The length in front isn't part of
  // the pattern.
  label.bytes("A1", 3);
  label.bs(7);
  label.bd(2.5);
  EXPECT_THAT(digits(fields.data), testing::HasSubstr(digits(label)));
}

// --- objects

// A drawing of 2004 with an entity in its model, whose record a test replaces.
class OddRecords : public OddDwg {
 protected:
  static constexpr int kPoint = 0x1B, kOwnClass = 600, kHardPointer = 5;
  static constexpr OdDbHandle kEntity = 0x1000, kObject = 0x2000;

  // The polyline gives kEntity an owner and an entry in the object map. putRecord later swaps its
  // record, while the model goes on listing the handle.
  OddRecords() {
    auto* model = db->getModelSpaceId().get<OdDbBlockTableRecord>();
    model->append(db->addObject(odNew<OdDbPolyline>(), model->objectId(), kEntity));
    db->writeFile(&saved, OdDb::kDwg, OdDb::kR2004);
    file = odReadDwgFile(OdByteReader(saved.bytes()), faults);
  }

  // Appends a record to the objects and points the map to it; an earlier record of the handle
  // stays in the section, but the map no longer leads there. The handles in references must come
  // in the order in which the reader asks for them.
  void putRecord(int type, OdDbHandle handle, const Bits& data, const Bits& references) {
    Bits record;
    record.bs(int16_t(type));
    // A place in bits, as the type before it takes 10 bits for 0x1B but 18 for 600.
    const uint64_t sizeAt = record.tell();
    record.rl(0);
    record.h(0, handle);
    record.bs(0);  // no extended data
    record.append(data);
    // The size counts bits from the start of the record up to the references, so it is entered
    // after the data and before the references are appended.
    record.patchRl(sizeAt, uint32_t(record.tell()));
    record.append(references);

    OdByteWriter objects;
    objects.bytes = copyOf(file.section(OdDwgSection::kObjects));
    auto map = odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults);
    // Keeps the map in rising order of handles: this is the entry of the handle or the place for a
    // new one.
    auto place = std::find_if(map.begin(), map.end(), [&](auto& e) { return e.handle >= handle; });
    if (place == map.end() || place->handle != handle) place = map.insert(place, {handle, 0});
    place->offset = objects.tell();
    odWriteDwgRecord(objects, record.bytes(), 0, OdDb::kR2004);
    file.add(OdDwgSection::kObjects, objects.bytes);
    file.add(OdDwgSection::kHandles, odWriteDwgObjectMap(map));
  }

  // Some programs list those of entities as ones of objects.
  void listClass(const char* name, bool isEntity = false) {
    OdDbClassEntry entry;
    entry.isEntity = isEntity;
    entry.number = kOwnClass;
    entry.cppName = entry.dxfName = name;
    db->classes.clear();
    odReadDwgClasses(file, *db, faults);
    db->classes.push_back(entry);
    file.add(OdDwgSection::kClasses, odWriteDwgClasses(file, *db, db->classes));
  }

  // What every entity begins with.
  static Bits entityStart(uint16_t color) {
    Bits bits;
    bits.b(false);  // no picture
    bits.append(afterPicture(color));
    return bits;
  }
  static Bits afterPicture(uint16_t color) {
    // In this mode the model space is the owner without being named in the references. With no
    // reactors, no dictionary and line type and plot style by layer, the layer is what remains to
    // be named, after the object of a colour if there is one.
    constexpr int kInModel = 2, kWeightByLayer = 29;
    Bits bits;
    bits.bb(kInModel);
    bits.bl(0);    // reactors
    bits.b(true);  // no dictionary
    bits.bs(int16_t(color));
    bits.bd(1);
    bits.bb(0);  // line type and plot style by layer
    bits.bb(0);
    bits.bs(0);  // visible
    bits.rc(kWeightByLayer);
    return bits;
  }
  static Bits point(uint16_t color) {
    Bits bits = entityStart(color);
    putReals(bits, {1, 2, 3});
    bits.b(true);  // no thickness
    bits.b(true);  // the usual normal
    bits.bd(0);
    return bits;
  }

  // Writes the altered sections as a whole file and reads that anew. The entity belongs to again,
  // so the reference is valid until the next call, which replaces that database.
  const OdDbEntity& opened() {
    OdMemoryStream odd(odWriteDwgFile(file));
    again = odNew<OdDbDatabase>();
    again->readFile(&odd);
    const OdSmartPtr<OdDbEntity> entity = again->getOdDbObjectId(kEntity).safeOpenObject();
    return *entity;
  }

  OdMemoryStream saved;
  OdDwgFile file;
  OdDbDatabasePtr again;
};

TEST_F(OddRecords, aMissingLastReferenceCostsNoEntity) {
  putRecord(kPoint, kEntity, point(1), {});
  EXPECT_EQ(opened().isA()->name(), "AcDbPoint");
  EXPECT_EQ(opened().layer(), "0");
}

TEST_F(OddRecords, areFoundThoughTheHeaderNamesOtherTables) {
  OdDwgRoots wrong;
  // The handles lead to objects that exist but are of the wrong kind, so it isn't enough for the
  // reader to check that there is something behind them.
  for (OdDbObjectId& table : wrong.tables) table = db->getLayerZeroId();
  wrong.modelSpace = wrong.byLayer = wrong.namedObjects = db->getBlockTableId();
  file.add(OdDwgSection::kHeader, odWriteDwgHeader(file, *db, wrong));
  const OdDbEntity& entity = opened();
  EXPECT_EQ(entity.layer(), "0");
  EXPECT_EQ(entity.ownerId(), again->getModelSpaceId());
  EXPECT_EQ(entity.linetype(), "ByLayer");
  EXPECT_EQ(again->getNamedObjectsDictionaryId().handle(),
            db->getNamedObjectsDictionaryId().handle());
}

TEST_F(OddRecords, aColourOfABookComesFromItsObject) {
  constexpr uint16_t kTrueColorOfABook = 0x8000 | 0x4000 | 5;
  listClass("AcDbColor");
  Bits color, owner, references;
  color.bl(0);
  color.b(true);
  color.bs(0);
  color.bl(int32_t(0xC2102030));
  color.rc(3);  // both names follow
  putText(color, "Night");
  putText(color, "Paints");
  owner.h(4, 0);
  putRecord(kOwnClass, kObject, color, owner);
  // References carry no names; the order decides, and the colour comes before the layer.
  references.h(kHardPointer, kObject);
  references.h(kHardPointer, db->getLayerZeroId().handle());
  putRecord(kPoint, kEntity, point(kTrueColorOfABook), references);
  EXPECT_EQ(opened().color().rgbValue(), 0x102030u);
}

TEST_F(OddRecords, aKnownClassIsOneOfEntitiesThoughItIsNotMarkedSo) {
  listClass("AcDbPolyline");
  Bits line = entityStart(1), references;
  line.bs(0);
  line.bl(1);
  line.rd(4);
  line.rd(5);
  references.h(kHardPointer, db->getLayerZeroId().handle());
  putRecord(kOwnClass, kEntity, line, references);
  const auto read = OdDbPolyline::cast(&opened());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->getPointAt(0), OdGePoint3d(4, 5, 0));
}

TEST_F(OddRecords, aProxyOfAKnownClassIsReadAsOne) {
  constexpr int kProxy = 498;
  listClass("AcDbPolyline");
  Bits line = entityStart(1), references;
  // A proxy has three fields in front: the number of its class, the release of the data and a
  // flag. Behind them the polyline's own fields follow as in the test before.
  line.bl(kOwnClass);
  line.bl(OdDb::kR2004);
  line.b(false);
  line.bs(0);
  line.bl(1);
  line.rd(4);
  line.rd(5);
  references.h(kHardPointer, db->getLayerZeroId().handle());
  putRecord(kProxy, kEntity, line, references);
  const auto read = OdDbPolyline::cast(&opened());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->getPointAt(0), OdGePoint3d(4, 5, 0));
}

TEST_F(OddRecords, anUnexpectedEndCostsNoShape) {
  constexpr int kLeader = 0x2D;
  Bits leader = entityStart(1), references;
  leader.b(false);
  leader.bs(0), leader.bs(0);
  leader.bl(2);
  putReals(leader, {1, 2, 3, 4, 5, 6});
  references.h(kHardPointer, db->getLayerZeroId().handle());
  putRecord(kLeader, kEntity, leader, references);
  const auto read = OdDbLeader::cast(&opened());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->vertexAt(1), OdGePoint3d(4, 5, 6));
}

// Imports make areas of this class, but files hold more of them than we know.
TEST_F(OddRecords, anAreaOfAnotherProgramKeepsItsPicture) {
  listClass("AcDbMPolygon", true);
  const std::vector<uint8_t> picture(20, 7);
  Bits area, references;
  area.b(true);
  area.rl(uint32_t(picture.size()));
  area.bytes(picture.data(), picture.size());
  area.append(afterPicture(1));
  area.bl(12345);
  references.h(kHardPointer, db->getLayerZeroId().handle());
  putRecord(kOwnClass, kEntity, area, references);
  const auto* read = dynamic_cast<const OdDbProxyEntity*>(&opened());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->originalClassName(), "AcDbMPolygon");
  EXPECT_EQ(read->rare().proxyGraphics.size(), int(picture.size()));
}

// --- sections

TEST_F(OddDwg, theSizeOfASectionOf2010MayHaveAnUpperHalfOrNone) {
  // The maintenance release tells nothing about it.
  for (const bool hasUpperHalf : {false, true}) {
    // The writer goes by the maintenance release and the reader is told the opposite, so it has to
    // find out from the data whether there is an upper half.
    OdDwgFile written, read;
    written.release = read.release = OdDb::kR2010;
    written.maintenance = hasUpperHalf ? 4 : 0;
    read.maintenance = hasUpperHalf ? 0 : 4;
    OdDbClassEntry entry;
    entry.number = 500;
    entry.cppName = "Door";
    const Bytes section = odWriteDwgClasses(written, *db, {entry});
    // Place 20 is behind the sentinel of 16 bytes and the lower half of 4. An upper half is 0
    // there, otherwise data begin, so this proves that both forms were written.
    ASSERT_EQ(OdByteReader(section).slice(20, 4).u32() == 0, hasUpperHalf);
    read.add(OdDwgSection::kClasses, section);
    db->classes.clear();
    odReadDwgClasses(read, *db, faults);
    EXPECT_EQ(db->classes.at(0).cppName, "Door");
  }
}

TEST_F(OddDwg, theObjectMapAndFullPagesNeedNoEndMark) {
  Bytes map{0, 4, 7, 9};  // its size, then the handle 7 at the place 9
  // Covers the size as well, which counts its own two bytes: 2 + 2 = 4. Like the size, the
  // checksum is stored high byte first.
  const uint16_t check = odDwgCrc16(kDwgCrcSeed, map.data(), map.size());
  map.insert(map.end(), {uint8_t(check >> 8), uint8_t(check)});
  const std::vector<OdDwgMapEntry> entries = odReadDwgObjectMap(OdByteReader(map), faults);
  ASSERT_EQ(entries.size(), 1u);
  EXPECT_EQ(entries[0].offset, 9u);

  // The 1 means 1 + 3 = 4 plain letters. In 0x5C the upper digit gives a length of 5 - 1 = 4, and
  // the next two bits, 3, with the 0 behind it a distance of 3 + 1 = 4. That fills the page, and
  // no end code follows.
  const Bytes packed{1, 'a', 'b', 'c', 'd', 0x5C, 0};  // four letters, and those once more
  Bytes page(8);
  odDwgUnpack18(OdByteReader(packed), page.data(), page.size());
  EXPECT_EQ(std::string(page.begin(), page.end()), "abcdabcd");
}

TEST_F(OddDwg, pagesBeyondTheEndOfTheirSectionAreLeftOver) {
  constexpr size_t kTwoPages = 0x8000, kPageHeader = 20, kFromSizeToName = 32;
  OdDwgFile file;
  file.release = OdDb::kR2004;
  file.add(OdDwgSection::kObjects, Bytes(kTwoPages, 7));
  OdByteWriter bytes;
  bytes.bytes = odWriteDwgFile(file);

  // The list of sections gets another size for it.
  const auto placeOf = [](const Bytes& all, const std::string& part) {
    return size_t(std::search(all.begin(), all.end(), part.begin(), part.end()) - all.begin());
  };
  const size_t at = placeOf(bytes.bytes, std::string("\x3B\x00\x63\x41", 4));
  OdByteReader page(bytes.bytes);
  page.seek(at + 4);
  Bytes list(page.u32());
  const uint32_t packedSize = page.u32();
  odDwgUnpack18(page.slice(at + kPageHeader, packedSize), list.data(), list.size());
  // With 100 bytes the section ends within its first page, and the second lies wholly beyond the
  // end.
  const uint64_t size = 100;
  std::memcpy(&list.at(placeOf(list, OdDwgSection::kObjects) - kFromSizeToName), &size,
              sizeof size);
  const Bytes packed = odDwgPack18(list.data(), list.size());
  std::copy(packed.begin(), packed.end(), &bytes.bytes[at + kPageHeader]);
  bytes.patch(at + 8, uint32_t(packed.size()));
  // The sum is taken over the header with this field at 0 and then carried on over the packed
  // data, so the field is cleared first and filled last.
  bytes.patch(at + 16, uint32_t(0));
  const uint32_t headerSum = odDwgPageSum(0, &bytes.bytes[at], kPageHeader);
  bytes.patch(at + 16, odDwgPageSum(headerSum, packed.data(), packed.size()));

  const OdDwgFile read = odReadDwgFile(OdByteReader(bytes.bytes), faults);
  EXPECT_EQ(copyOf(read.section(OdDwgSection::kObjects)), Bytes(size, 7));
}

Bytes numbers(std::initializer_list<uint64_t> values) {
  OdByteWriter out;
  for (uint64_t value : values) out.u64(value);
  return out.bytes;
}

Bytes operator+(Bytes first, const Bytes& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// A page of 2007 of three interleaved words, with their check bytes.
constexpr uint64_t kPageSize21 = 0x400;
// Fills the data up with zeros to three words, or cuts it to that size, and adds check bytes to
// each. Byte i of word w goes to 3 * i + w, so byte 2 of word 1 is at 7.
Bytes threeWords(Bytes data) {
  const OdDwgReedSolomon& code = OdDwgReedSolomon::system();
  data.resize(3 * code.dataSize());
  Bytes page(kPageSize21);
  for (size_t w = 0; w < 3; ++w) {
    uint8_t word[OdDwgReedSolomon::kWord] = {};
    std::copy_n(&data[w * code.dataSize()], code.dataSize(), word);
    code.encode(word);
    for (size_t i = 0; i < sizeof word; ++i) page[3 * i + w] = word[i];
  }
  return page;
}

TEST_F(OddDwg, aSectionOf2007MayLackPagesAndHaveSomeToSpare) {
  // Of the section's pages of four bytes only the third is stored, and one far behind its end.
  const Bytes stored{1, 2, 3, 4};
  const auto pageAt = [&stored](uint64_t start) {
    return numbers(
        {start, 4, 3, 4, 4, odDwgPageSum21(stored.data(), 4), odDwgCrc64(stored.data(), 4)});
  };
  // The section has 14 bytes in pages that start at 0, 4, 8 and 12. Of these only 8 is listed, so
  // the others come out as zeros; the page at 40 is dropped.
  Bytes sections =
      numbers({14, 4, 0, 0, 4, 0, 1, 2}) + Bytes{'S', 0, 0, 0} + pageAt(8) + pageAt(40);
  // Pages lie one behind the other after the header page, so the third starts at 0x480 + 2 * 0x400
  // = 0xC80. That is where stored lands below: 0x80 + 3 * 0x400.
  Bytes pages = numbers({kPageSize21, 1, kPageSize21, 2, kPageSize21, 3});
  // So many copies of a list take three words.
  const uint64_t pageCopies = 12, sectionCopies = 3;
  const Bytes header =
      numbers({0, 0, 0, UINT32_MAX}) +  // not packed
      numbers({0x70, 0, odDwgCrc64(pages.data(), pages.size()), pageCopies, 0, 0, 0, 0, 1, 0}) +
      numbers({pages.size(), pages.size(), 3, 3, 0x20, 0x40, 0, 0xF800, 4, 1, 2, 0}) +
      numbers({sections.size(), 0, 2, sections.size(), odDwgCrc64(sections.data(), sections.size()),
               sectionCopies, 0, 0x60100});
  const Bytes bytes = Bytes(0x80) + threeWords(header) + threeWords(pages) + threeWords(sections) +
                      stored + Bytes(kPageSize21);

  OdDwgFile file;
  odReadDwgContainer21(OdByteReader(bytes), file, faults);
  EXPECT_THAT(copyOf(file.section("S")), ElementsAre(0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 0, 0));
}

TEST_F(OddDwg, aDamagedRecordOfTheDataStoreCostsOnlyItsSolid) {
  // Stretches of 0x100 bytes for the list of segments, the index and the data. kIndex and kData
  // are the positions of the last two in that list, whose entry 0 is empty.
  constexpr uint32_t kListAt = 0x100, kIndexAt = 0x200, kDataAt = 0x300, kSegmentSize = 0x100;
  constexpr uint32_t kSegmentHeader = 0x30, kIndex = 1, kData = 2, kContentAt = 0x80;
  OdByteWriter store;
  store.zeros(kDataAt + kSegmentSize);
  const auto put = [&store](size_t at, std::initializer_list<uint32_t> values) {
    for (uint32_t value : values) {
      store.patch(at, value);
      at += sizeof value;
    }
  };
  put(0, {0x6472616A});
  put(0x18, {kListAt, 0, 3, 0, kIndex});
  put(kListAt + kSegmentHeader, {0, 0, 0, kIndexAt, 0, kSegmentSize, kDataAt, 0, kSegmentSize});
  // An unused entry, one in a segment that isn't there, and a sound one.
  put(kIndexAt + kSegmentHeader, {3, 0, 0, 0, 0, 9, 0, 0, kData, 0, 0});
  // Given in units of 16 bytes from the start of the segment: 0x80 / 16 = 8.
  put(kDataAt + 0x24, {kContentAt / 16});
  put(kDataAt + kSegmentHeader, {20, 1, 0x2A, 0, 0});
  // A length of 2, then the content; the low byte of 0x0807 comes first, hence 7 and 8.
  put(kDataAt + kContentAt, {2, 0x0807});
  OdDwgFile file;
  file.add(OdDwgSection::kAcDs, store.bytes);

  const auto solids = odReadDwgDataStore(file);
  ASSERT_EQ(solids.size(), 1u);
  EXPECT_THAT(solids.at(0x2A), ElementsAre(7, 8));
}

}  // namespace
