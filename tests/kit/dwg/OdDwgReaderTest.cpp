/*
 * Round-trip and recovery tests of the DWG reader and writer, run on sample drawings and on
 * databases built in memory. The fixture turns bytes into a database with open and back into bytes
 * with save, and judges the outcome by entity counts, by the raw bits of single objects or by the
 * joined messages. Damage is done to the bytes in memory, between loading or saving and opening.
 * SetUp registers the database and DWG classes before each test; a test that goes through DXF must
 * call dxfInitialize itself before its first DXF file is written.
 */
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <set>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbRecords.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "kit/dwg/OdDwgTypes.h"
#include "kit/dxf/DxfFile.h"
#include "tests/support/samples.h"

namespace {

// The tests compare releases with >=, so the enumeration has to keep them in order of age. R12 is
// not in this list and is written by neverTakesRuinsForAnEmptyDrawing instead.
constexpr OdDb::DwgVersion kReleases[] = {OdDb::kR13,   OdDb::kR14,   OdDb::kR2000, OdDb::kR2004,
                                          OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018};
constexpr const char* kSamples[] = {
    "r2000.dwg", "r2000-text.dwg", "r2004.dwg", "damaged-r2004.dwg",        "r2007.dwg",
    "r2010.dwg", "r2013.dwg",      "r2018.dwg", "dwg/r14-large-handles.dwg"};

class OdDwgReader : public testing::Test {
 protected:
  using Bytes = std::vector<uint8_t>;
  using Counts = std::map<std::string, int>;

  void SetUp() override {
    odDbInitialize();
    odDwgInitialize();
  }
  static Bytes load(const QString& path) { return OdFileBuf(path, QIODevice::ReadOnly).readAll(); }
  // Takes DXF bytes as well as DWG, so readFile has to tell them apart. What it throws passes
  // through to the caller, and the tests of refusals rely on that. The stream is gone on return,
  // so the database can't go back to it.
  static OdDbDatabasePtr open(const Bytes& bytes, bool recover = false) {
    OdMemoryStream file(bytes);
    OdDbDatabasePtr db = odNew<OdDbDatabase>();
    db->readFile(&file, recover);
    return db;
  }
  static Bytes save(OdDbDatabase& db, OdDb::DwgVersion version) {
    OdMemoryStream file;
    db.writeFile(&file, OdDb::kDwg, version, true);
    return file.bytes();
  }
  // How many entities of each class the drawing's blocks hold.
  static Counts entities(const OdDbDatabase& db) {
    // Block records are walked, not references: a block of 3 lines that is inserted twice adds 3
    // to AcDbLine. A class without an entity gets no key, so count() is 0 for it.
    Counts counts;
    db.table(OdDbFields::kBlocks)
        ->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
          block.forEachEntity(
              [&](const OdDbEntity& e) { ++counts[e.isA()->name().toStdString()]; });
        });
    return counts;
  }
  static int total(const OdDbDatabase& db) {
    int n = 0;
    for (const auto& [type, count] : entities(db)) n += count;
    return n;
  }
  // The objects of a file with their data, up to the references where the release tells their
  // place.
  struct Object {
    int type;
    std::vector<bool> data;
    bool operator==(const Object& o) const { return type == o.type && data == o.data; }
  };
  // Decodes a file down to its records without building a database, so that two files can be
  // compared object by object. The result is keyed by handle, because a saving moves records about
  // but keeps their handles.
  static std::map<OdDbHandle, Object> objects(const Bytes& bytes) {
    std::map<OdDbHandle, Object> all;
    OdDwgFaults faults(false);
    const OdDwgFile file = odReadDwgFile(OdByteReader(bytes), faults);
    for (const OdDwgMapEntry& e :
         odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults)) {
      const OdDwgRecord record =
          odReadDwgRecord(file.section(OdDwgSection::kObjects), e.offset, file.release);
      // Reading the identity moves the cursor past it, so the bits collected below start behind
      // the type and the handle.
      OdDwgBitReader bits(record.data);
      const OdDwgIdentity identity = odReadDwgIdentity(bits, record, file.release);
      Object& object = all[e.handle] = {identity.type, {}};
      // A handlesAt of 0 means that the place of the references isn't known. They are then
      // collected with the data, up to the end of the record.
      while (bits.tell() < (identity.handlesAt ? identity.handlesAt : bits.end()))
        object.data.push_back(bits.b());
    }
    return all;
  }
  // Each message ends in a newline, so a test can compare the whole list, order included, with one
  // string. Without messages that string is empty.
  static std::string messages(const OdDbDatabase& db) {
    std::string all;
    for (const OdString& m : db.messages) all += m.toStdString() + '\n';
    return all;
  }
};

}  // namespace

TEST_F(OdDwgReader, opensDrawingsOfEveryRelease) {
  struct {
    const char* name;
    OdDb::DwgVersion version;
    Counts expected;
  } const cases[] = {
      {"r2000.dwg", OdDb::kR2000, {{"AcDbLine", 5394}, {"AcDbEllipse", 1331}, {"AcDbSpline", 271}}},
      {"r2000-text.dwg",
       OdDb::kR2000,
       {{"AcDbText", 1}, {"AcDbMText", 1}, {"AcDbAttributeDefinition", 1}}},
      {"r2004.dwg", OdDb::kR2004, {{"AcDbMText", 7}}},
      {"damaged-r2004.dwg", OdDb::kR2004, {{"AcDbMText", 1}}},
      {"r2007.dwg", OdDb::kR2007, {{"AcDbMText", 7}}},
      {"r2010.dwg", OdDb::kR2010, {{"AcDbMText", 7}}},
      {"r2013.dwg",
       OdDb::kR2013,
       {{"AcDbBlockReference", 126}, {"AcDbHatch", 27}, {"AcDb2dPolyline", 58}}},
      {"r2018.dwg", OdDb::kR2018, {{"AcDbPolyline", 2}, {"AcDbCircle", 1}, {"AcDbArc", 1}}},
      {"dwg/r2007-large.dwg",
       OdDb::kR2007,
       {{"AcDbLine", 5394}, {"AcDbEllipse", 1331}, {"AcDbSpline", 271}}},
      {"dwg/r14-large-handles.dwg", OdDb::kR14, {{"AcDbLine", 1}}},
      // Six of them are of a class that only its own program has.
      {"dwg/star-layer.dwg",
       OdDb::kR2013,
       {{"AcDbBlockReference", 4}, {"AcDbViewRepBlockReference", 6}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    REQUIRE_SAMPLE(path, c.name);
    const OdDbDatabasePtr db = open(load(path));
    EXPECT_EQ(messages(*db), "");
    EXPECT_EQ(db->originalVersion(), c.version);
    // Not const, because operator[] enters a 0 for a class that wasn't found. The mismatch is then
    // reported under the name of the class.
    Counts found = entities(*db);
    for (const auto& [type, count] : c.expected) EXPECT_EQ(found[type], count) << type;
  }
}

// What a drawing written from the reopened one differs in is what the first saving or reading lost.
TEST_F(OdDwgReader, drawingsSurviveEveryRelease) {
  for (const char* name : kSamples) {
    REQUIRE_SAMPLE(path, name);
    const OdDbDatabasePtr original = open(load(path));
    // Counted once, ahead of the loop: the same database is saved for all eight releases, so a
    // saving that altered it would show in the counts of a later one.
    const Counts before = entities(*original);
    for (OdDb::DwgVersion release : kReleases) {
      SCOPED_TRACE(std::string(name) + " as " + odDwgReleaseTag(release));
      const Bytes saved = save(*original, release);
      const OdDbDatabasePtr again = open(saved);
      EXPECT_EQ(messages(*again), "");
      // In kReleases this leaves R13 to the other branch. That release has neither hatches nor
      // AcDbPolyline, so the counts can't be compared, and neither class may turn up.
      if (release >= OdDb::kR14) {
        EXPECT_EQ(entities(*again), before);
      } else {
        for (const char* later : {"AcDbHatch", "AcDbPolyline"})
          EXPECT_EQ(entities(*again).count(later), 0u) << later;
      }
      const Bytes second = save(*again, release);
      // From R2000 on the second file must equal the first byte for byte, container and header
      // included, so there is no need to compare objects.
      if (release >= OdDb::kR2000) {
        EXPECT_TRUE(second == saved);
        continue;
      }
      // These don't hold layouts and the like, which a drawing gets anew when it is opened.
      const auto after = objects(second);
      // Checked one way round: what the first file holds must be in the second with the same type
      // and bits, while further objects there are accepted. Dictionaries pass even if they changed
      // or are gone.
      for (const auto& [handle, object] : objects(saved))
        EXPECT_TRUE(object.type == odDwgFixedNumber("AcDbDictionary") ||
                    (after.count(handle) && after.at(handle) == object))
            << std::hex << handle << " of type " << object.type;
    }
  }
}

TEST_F(OdDwgReader, drawingsSurviveDxf) {
  dxfInitialize();
  for (const char* name : kSamples) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const OdDbDatabasePtr original = open(load(path));
    OdMemoryStream dxf;
    original->writeFile(&dxf, OdDb::kDxf, OdDb::kR2018);
    const OdDbDatabasePtr again = open(dxf.bytes());
    EXPECT_EQ(entities(*again), entities(*original));
    // Angles are degrees there, and lose a last digit now and then.
    const auto before = objects(save(*original, OdDb::kR2018)),
               after = objects(save(*again, OdDb::kR2018));
    // Both databases were saved in the same DWG release, so differences in the bits stem from the
    // DXF in between. Reading that may add objects, but there must not be fewer.
    EXPECT_GE(after.size(), before.size());
    size_t entitiesChanged = 0;
    for (const auto& [handle, object] : before) {
      // Null for a number without a fixed type, so objects of classes that the file lists itself
      // are passed over. What is counted are entities that are gone or have other bits.
      const OdDwgFixedType* type = odDwgFixedType(object.type);
      entitiesChanged +=
          type && type->isEntity && !(after.count(handle) && after.at(handle) == object);
    }
    // At most one in twenty, measured against all objects and not just the entities: 7000 objects
    // allow 350 changed entities.
    EXPECT_LE(entitiesChanged * 20, before.size());
  }
}

// Saved in the release that it comes from, an object keeps every bit that the other program wrote.
TEST_F(OdDwgReader, objectsAreSavedAsTheyWere) {
  // Lists that we write without their null entries, and sheets whose pictures we don't keep.
  const std::set<int> mayDiffer{
      odDwgFixedNumber("AcDbLinetypeTable"), odDwgFixedNumber("AcDbViewTable"),
      odDwgFixedNumber("AcDbDimStyleTable"), odDwgFixedNumber("AcDbLayout")};
  for (const char* name : {"r2000-text.dwg", "r2004.dwg", "damaged-r2004.dwg", "r2007.dwg",
                           "r2010.dwg", "r2018.dwg"}) {
    SCOPED_TRACE(name);
    REQUIRE_SAMPLE(path, name);
    const Bytes original = load(path);
    const OdDbDatabasePtr db = open(original);
    const auto before = objects(original), after = objects(save(*db, db->originalVersion()));
    for (const auto& [handle, object] : before) {
      // Ends the test here, because at() below would throw for a missing handle.
      ASSERT_TRUE(after.count(handle)) << std::hex << handle;
      // Only the bits are compared. The type picks the exceptions and isn't held against the one
      // in the new file.
      EXPECT_TRUE(mayDiffer.count(object.type) || after.at(handle).data == object.data)
          << std::hex << handle << " of type " << object.type;
    }
  }
}

TEST_F(OdDwgReader, recoversWhatIsSound) {
  const auto overwrite = [](size_t at, size_t n) {
    return [=](Bytes& b) { std::fill_n(b.begin() + long(at), n, uint8_t(0xA5)); };
  };
  const auto cut = [](double part) {
    return [=](Bytes& b) { b.resize(size_t(double(b.size()) * part)); };
  };
  // As programs leave them that reckon checksums in a way of their own.
  const auto objectSums = [](Bytes& b) {
    // The offsets of the map are applied to the whole file, which fits R2000, where they count
    // from its start. The checksum follows the bytes that it covers, so summed.size() leads to its
    // first byte, and one flipped bit makes it wrong.
    OdDwgFaults faults(false);
    const OdDwgFile file = odReadDwgFile(OdByteReader(b), faults);
    for (const OdDwgMapEntry& e : odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults))
      b[e.offset + odReadDwgRecord(OdByteReader(b), e.offset, file.release).summed.size()] ^= 1;
  };
  const auto pageSums = [](Bytes& b) {
    // The first word of a page header is masked with a constant and with the header's own place,
    // so a page is recognized just where it belongs. At 0x100 the word is 0x4163043B ^ 0x4164536B
    // ^ 0x100 = 0x00075650. The search goes in steps of 32, the size of the header, and spoils its
    // last word.
    constexpr uint32_t kDataPage = 0x4163043B, kMask = 0x4164536B;
    for (size_t at = 0x100; at + 32 <= b.size(); at += 32)
      if (OdByteReader(b).slice(at, 4).u32() == (kDataPage ^ kMask ^ at)) b[at + 0x1C] ^= 1;
  };
  // The lines, ellipses and splines of r2000.dwg are 5394 + 1331 + 271 = 6996. Wrong checksums
  // alone may cost none of them; where bytes are overwritten, the bound of 6990 leaves room for a
  // few losses.
  struct {
    const char* name;
    const char* damage;
    std::function<void(Bytes&)> apply;
    bool opensPlainly;
    int entities;  // that must be left
  } const cases[] = {
      {"r2000.dwg", "one object", overwrite(0x40000, 16), true, 6990},
      {"r2000.dwg", "file header", overwrite(0x15, 40), false, 6990},
      {"r2000.dwg", "object map", overwrite(0xA0C30, 0x3000), false, 6990},
      {"r2000.dwg", "all checksums of objects", objectSums, true, 6996},
      {"r2000.dwg", "cut short", cut(0.6), false, 3000},
      {"r2007.dwg", "a few bytes, mended by the code", overwrite(0xC400, 40), true, 7},
      {"r2013.dwg", "file header", overwrite(0x80, 60), false, 540},
      {"r2013.dwg", "a page of objects", overwrite(0x10000, 100), false, 100},
      {"r2013.dwg", "all checksums of pages", pageSums, false, 540},
      {"r2013.dwg", "cut short", cut(0.7), false, 100},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.name) + ": " + c.damage);
    REQUIRE_SAMPLE(path, c.name);
    Bytes bytes = load(path);
    c.apply(bytes);
    if (c.opensPlainly) {
      EXPECT_GE(total(*open(bytes)), c.entities);
    } else {
      EXPECT_THROW(open(bytes), OdError);
    }
    // Recovery is also run on files that open plainly, and is held to the same number of entities
    // there.
    const OdDbDatabasePtr db = open(bytes, true);
    EXPECT_GE(total(*db), c.entities);
    EXPECT_TRUE(c.opensPlainly || !db->messages.empty());
    // What was recovered is a whole drawing again.
    EXPECT_GE(total(*open(save(*db, OdDb::kR2018))), c.entities);
  }
}

// What is left of a drawing opens; without anything left there is none.
TEST_F(OdDwgReader, neverTakesRuinsForAnEmptyDrawing) {
  // The drawing is marked twice, by a red layer 0 and by 40 points. A blank drawing handed back in
  // its place would show neither, which tryIt checks.
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const auto layerOf = [](OdDbDatabase& drawing) {
    return drawing.recordNamed(OdDbFields::kLayers, "0").get<OdDbLayerTableRecord>();
  };
  const OdCmColor red = OdCmColor::index(1);
  layerOf(*db)->setColor(red);
  for (int i = 0; i < 40; ++i)
    db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(odNew<OdDbPoint>());
  for (OdDb::DwgVersion release : {OdDb::kR12, OdDb::kR13, OdDb::kR14, OdDb::kR2000, OdDb::kR2004,
                                   OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018}) {
    const Bytes sound = save(*db, release);
    int opened = 0, refused = 0;
    // Damage may end in a drawing or in an OdError. Any other exception goes through and fails the
    // test.
    const auto tryIt = [&](const Bytes& bytes) {
      try {
        const OdDbDatabasePtr left = open(bytes, true);
        EXPECT_TRUE(total(*left) || layerOf(*left)->color() == red);
        ++opened;
      } catch (const OdError&) {
        ++refused;
      }
    };
    // About fifty places with three kinds of damage each, some 150 tries for a release. The file
    // needs at least 50 bytes, or the step would be 0 and the loop would not end.
    const size_t step = sound.size() / 50;
    // Starts behind the six letters of the release tag, which stay whole in all tries.
    for (size_t at = 6; at < sound.size(); at += step) {
      SCOPED_TRACE(testing::Message() << "release " << release << " at " << at);
      tryIt({sound.begin(), sound.begin() + long(at)});
      Bytes bytes = sound;
      std::fill(bytes.begin() + long(at), bytes.end(), uint8_t(0));
      tryIt(bytes);
      bytes = sound;
      // The hole is four steps wide unless the file ends sooner: of 50,000 bytes it takes 4,000,
      // but 994 at the place 49,006.
      std::fill_n(bytes.begin() + long(at), std::min(4 * step, bytes.size() - at), uint8_t(0));
      tryIt(bytes);
    }
    // Both outcomes have to occur, otherwise a reader that refuses everything, or one that accepts
    // everything, would pass.
    EXPECT_GT(opened, 10);
    EXPECT_GT(refused, 10);
  }
}

TEST_F(OdDwgReader, aDrawingWithADamagedStartIsFoundByItsSecondHeader) {
  REQUIRE_SAMPLE(path, "r2000.dwg");
  Bytes bytes = load(path);
  // The zeros cover the list of sections. The release tag in front of it is left, so the reader
  // still knows which layout to expect.
  std::fill_n(bytes.begin() + 0x15, 40, uint8_t(0));
  EXPECT_EQ(messages(*open(bytes, true)), "The table of contents of the file is damaged\n");
}

// With the record of the model or a table gone, what belongs to them is still there.
TEST_F(OdDwgReader, lostOwnersCostOnlyThemselves) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  db->recordNamed(OdDbFields::kLayers, "Walls");
  db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(odNew<OdDbPoint>());
  const Bytes sound = save(*db, OdDb::kR2000);
  OdDwgFaults faults(false);
  const OdDwgFile file = odReadDwgFile(OdByteReader(sound), faults);
  const auto map = odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults);
  for (OdDbObjectId owner : {db->getModelSpaceId(), db->getLayerTableId(), db->getBlockTableId()}) {
    // In R2000 the offsets of the map are places in the file, so one record can be spoiled right
    // in the saved bytes. Map and other records stay as they were, and the drawing must open
    // without recovery.
    Bytes bytes = sound;
    for (const OdDwgMapEntry& entry : map)
      if (entry.handle == owner.handle()) bytes[entry.offset + 10] ^= 0xFF;
    const OdDbDatabasePtr again = open(bytes);
    EXPECT_EQ(again->messages.size(), 1u);
    EXPECT_EQ(total(*again), 1);
    EXPECT_TRUE(again->table(OdDbFields::kLayers)->has("Walls"));
  }
}

TEST_F(OdDwgReader, findsRecordsBehindManyThatSeemLong) {
  const auto record = [](OdDbHandle handle, size_t size) {
    OdDwgBitWriter data;
    data.bs(kDwgFirstClass);
    data.rl(0);
    data.h(0, handle);
    while (data.tell() < size * 8) data.rc(uint8_t(data.tell() / 24));
    OdByteWriter out;
    odWriteDwgRecord(out, data.bytes(), 0, OdDb::kR2004);
    return out.bytes;
  };
  Bytes objects;
  // The first 11 bytes of a record of 30,000 are put down 5,000 times. They make 55,000 bytes and
  // more than 40,000 follow, so each claimed length ends within the data and can't be ruled out by
  // size. Reckoning a checksum over the full length of each would go through some 150 million
  // bytes.
  const Bytes damaged = record(1, 30000);
  for (int i = 0; i < 5000; ++i)
    objects.insert(objects.end(), damaged.begin(), damaged.begin() + 11);
  std::vector<std::pair<OdDbHandle, uint64_t>> expected, found;
  for (const auto& [handle, size] : {std::pair(2, 40000), {3, 20}}) {
    expected.emplace_back(handle, objects.size());
    const Bytes sound = record(OdDbHandle(handle), size_t(size));
    objects.insert(objects.end(), sound.begin(), sound.end());
  }
  for (const OdDwgMapEntry& e : odFindDwgRecords(OdByteReader(objects), OdDb::kR2004))
    found.emplace_back(e.handle, e.offset);
  EXPECT_EQ(found, expected);
}

// Programs append what changes, so files still hold what was deleted or changed since.
TEST_F(OdDwgReader, aRecoveryShowsNothingOld) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const OdDbObjectId model = db->getModelSpaceId();
  // The x coordinate serves as the name of a point in this test, so each point needs one of its
  // own.
  const auto add = [&](double x) {
    const auto point = odNew<OdDbPoint>();
    point->setPosition({x, 0, 0});
    model.get<OdDbBlockTableRecord>()->appendOdDbEntity(point);
    return point;
  };
  const auto moved = add(1), deleted = add(2);
  add(3);
  // This state has points at 1, 2 and 3, the second one at 10, 3 and 4.
  const Bytes first = save(*db, OdDb::kR2018);
  moved->setPosition({10, 0, 0});
  deleted->erase();
  add(4);
  const Bytes second = save(*db, OdDb::kR2018);

  OdDwgFaults faults(false);
  const OdDwgFile before = odReadDwgFile(OdByteReader(first), faults);
  const OdByteReader old = before.section(OdDwgSection::kObjects);
  // Its offsets need no shift, because the old objects come first in the joined section.
  const Bytes oldMap =
      odWriteDwgObjectMap(odReadDwgObjectMap(before.section(OdDwgSection::kHandles), faults));
  const std::string oneLost = "1 object is damaged and was left out\n",
                    someLost = "The list of objects is damaged: some may be missing\n";
  // A case either damages the current record of one object or swaps the map. The old point at 1
  // must not stand in for its damaged successor, and the erased one at 2 must not return with the
  // old map.
  struct {
    const char* damage;
    OdDbObjectId lost;
    const Bytes* map;  // in place of the current one
    std::set<double> points;
    std::string messages;
  } const cases[] = {
      {"none", {}, nullptr, {3, 4, 10}, ""},
      {"a changed point", moved->objectId(), nullptr, {3, 4}, oneLost},
      {"the model's list", model, nullptr, {3, 4, 10}, ""},
      {"an old map", {}, &oldMap, {3, 4, 10}, someLost},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.damage);
    OdDwgFile file = odReadDwgFile(OdByteReader(second), faults);
    const OdByteReader current = file.section(OdDwgSection::kObjects);
    // Joining old and current objects imitates a file that was appended to. They are copied before
    // add puts the new section in place of the one they are read from.
    Bytes objects(old.data(), old.data() + old.size());
    objects.insert(objects.end(), current.data(), current.data() + current.size());
    auto map = odReadDwgObjectMap(file.section(OdDwgSection::kHandles), faults);
    for (OdDwgMapEntry& entry : map) {
      // The current records now stand behind the old ones: with 5,000 old bytes an offset of 120
      // becomes 5,120. The damage comes after the shift, so that it hits the new place.
      entry.offset += old.size();
      if (entry.handle == c.lost.handle()) objects[entry.offset + 10] ^= 0xFF;
    }
    file.add(OdDwgSection::kObjects, objects);
    file.add(OdDwgSection::kHandles, c.map ? *c.map : odWriteDwgObjectMap(map));
    const OdDbDatabasePtr again = open(odWriteDwgFile(file), true);
    std::set<double> points;
    // The cast is unchecked, so the model space must hold points and nothing else.
    again->getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity(
        [&](const OdDbEntity& e) { points.insert(static_cast<const OdDbPoint&>(e).position().x); });
    EXPECT_EQ(points, c.points);
    EXPECT_EQ(messages(*again), c.messages);
  }
}

TEST_F(OdDwgReader, drawingsThatWereCutShortTellWhatIsMissing) {
  const std::string contents = "The table of contents of the file is damaged\n",
                    settings = "The settings of the drawing are damaged\n";
  // These counts are exact, unlike the lower bounds in recoversWhatIsSound, so a recovery that
  // finds more has to change them too. The hole in white-fills.dwg leaves 1294 entities and 214
  // reported losses, together the 1508 of the case without it.
  struct {
    const char* name;
    double part;
    int entities, solids;
    std::string messages;
    size_t hole = 0;
  } const cases[] = {
      // An old copy of its map stands behind the current one.
      {"dwg/fill-without-side.dwg", 0.783, 1023, 0,
       contents + settings + "101 objects are damaged and were left out\n"},
      {"dwg/domes.dwg", 0.99, 2, 2, contents},
      {"dwg/white-fills.dwg", 0.99, 1508, 0, contents + settings},  // it has no title
      // The hole hides where a page belongs.
      {"dwg/white-fills.dwg", 0.99, 1294, 0,
       contents + settings + "214 objects are damaged and were left out\n", 0xD570},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    REQUIRE_SAMPLE(path, c.name);
    Bytes bytes = load(path);
    bytes.resize(size_t(double(bytes.size()) * c.part));
    if (c.hole) std::fill_n(bytes.begin() + c.hole, 4, 0);
    const OdDbDatabasePtr db = open(bytes, true);
    // Counts solids whose body was found as well; an entity that lost its geometry is in the total
    // but not here.
    int solids = 0;
    for (OdDbObjectId id : db->allObjects())
      if (const auto* solid = id.get<OdDb3dSolid>()) solids += !solid->body().isEmpty();
    EXPECT_EQ(total(*db), c.entities);
    EXPECT_EQ(solids, c.solids);
    EXPECT_EQ(messages(*db), c.messages);
  }
}

TEST_F(OdDwgReader, handlesMayReachTheHighestNumber) {
  dxfInitialize();
  const OdDbDatabasePtr db = OdDbDatabase::create();
  auto* model = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  // All bits are set, so one more would wrap round to 0. The point appended below can't simply get
  // the highest handle plus one.
  constexpr OdDbHandle kHighest = ~OdDbHandle(0);
  model->append(db->addObject(odNew<OdDbCircle>(), model->objectId(), kHighest));
  model->appendOdDbEntity(odNew<OdDbPoint>());
  for (OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf})
    for (OdDb::DwgVersion release : {OdDb::kR14, OdDb::kR2018}) {
      OdMemoryStream file;
      db->writeFile(&file, type, release);
      const OdDbDatabasePtr again = open(file.bytes());
      EXPECT_EQ(messages(*again), "");
      EXPECT_EQ(total(*again), 2);
      EXPECT_TRUE(again->getOdDbObjectId(kHighest).get<OdDbCircle>());
    }
}

TEST_F(OdDwgReader, opensTheEarlierFilesOfARelease) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(odNew<OdDbPoint>());
  for (const auto& [tag, release] :
       {std::pair("AC1010", OdDb::kR13), {"AC1011", OdDb::kR13}, {"AC1013", OdDb::kR14}}) {
    // The body is an ordinary file of the expected release; exchanging the first six letters makes
    // it one with the earlier tag.
    Bytes bytes = save(*db, release);
    std::copy_n(tag, 6, bytes.begin());
    const OdDbDatabasePtr again = open(bytes, true);  // the checksum of the start is another one
    EXPECT_EQ(again->originalVersion(), release);
    EXPECT_EQ(total(*again), 1);
  }
}

TEST_F(OdDwgReader, refusesByName) {
  // Recovery is on, so the refusal has to hold even then. A file that opens gives a text without
  // the expected words, and the failure says so.
  const auto refusal = [&](const Bytes& bytes) {
    try {
      open(bytes, true);
    } catch (const OdError& e) {
      return e.description().toStdString();
    }
    return std::string("opened");
  };
  const std::string old = "AC1006 and more";
  EXPECT_THAT(refusal(Bytes(old.begin(), old.end())), testing::HasSubstr("of release R10"));
  const OdDbDatabasePtr db = OdDbDatabase::create();
  Bytes encrypted = save(*db, OdDb::kR2010);
  encrypted[0x18] = 1;
  EXPECT_THAT(refusal(encrypted), testing::HasSubstr("encrypted"));
  for (OdDb::DwgVersion release : {OdDb::kR10, OdDb::kR14Beta})
    EXPECT_THROW(save(*db, release), OdError);
}

TEST_F(OdDwgReader, keepsPropertiesAndPreview) {
  for (OdDb::DwgVersion release :
       {OdDb::kR14, OdDb::kR2000, OdDb::kR2004, OdDb::kR2007, OdDb::kR2018}) {
    SCOPED_TRACE(release);
    const OdDbDatabasePtr db = OdDbDatabase::create();
    db->summaryInfo.title = QString::fromUtf8("Gr\u00fc\u00dfe");
    db->summaryInfo.custom = {{"Project", "12"}, {"Floor", ""}};
    db->thumbnail = OdBinaryData(5000, 3);
    const OdDbDatabasePtr again = open(save(*db, release));
    EXPECT_EQ(again->summaryInfo.title, db->summaryInfo.title);
    EXPECT_EQ(again->summaryInfo.custom, db->summaryInfo.custom);
    EXPECT_EQ(again->thumbnail, db->thumbnail);
    EXPECT_EQ(again->header().MEASUREMENT, 1);
  }
}

TEST_F(OdDwgReader, coloursAndTransparencyOfEntities) {
  // An index and a true colour both occur with and without transparency, since an error in reading
  // the one would shift what is read after it.
  const std::pair<OdCmColor, uint32_t> cases[] = {{OdCmColor(), 0},
                                                  {OdCmColor::index(3), 0},
                                                  {OdCmColor::index(0), 0x02000080},
                                                  {OdCmColor::rgb(1, 2, 3), 0},
                                                  {OdCmColor::rgb(250, 0, 9), 0x0200007F}};
  const OdDbDatabasePtr db = OdDbDatabase::create();
  std::vector<OdDbHandle> handles;
  for (const auto& [color, transparency] : cases) {
    const OdDbEntityPtr entity = odNew<OdDbPoint>();
    entity->setColor(color);
    entity->setTransparency(transparency);
    handles.push_back(
        db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(entity).handle());
  }
  const OdDbDatabasePtr again = open(save(*db, OdDb::kR2018));
  for (size_t i = 0; i < handles.size(); ++i) {
    const auto* entity = again->getOdDbObjectId(handles[i]).get<OdDbEntity>();
    EXPECT_TRUE(entity->color() == cases[i].first) << i;
    EXPECT_EQ(entity->transparency(), cases[i].second) << i;
  }
}

TEST_F(OdDwgReader, extendedDataBringTheirApplication) {
  for (OdDb::DwgVersion release : {OdDb::kR14, OdDb::kR2000, OdDb::kR2018}) {
    SCOPED_TRACE(release);
    const OdDbDatabasePtr db = OdDbDatabase::create();
    const OdDbEntityPtr entity = odNew<OdDbPoint>();
    const OdDbObjectId id =
        db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(entity);
    // The drawing has no record of this application, so it has to be brought along by the saving
    // for xData to find the list by this name.
    const OdResBufPtr chain = OdResBuf::make(1001, "NEVER_REGISTERED");
    chain->setNext(OdResBuf::make(1000, QString::fromUtf8("\u00e4")))
        ->setNext(OdResBuf::make(1003, "0"))
        ->setNext(OdResBuf::make(1005, id))
        ->setNext(OdResBuf::make(1040, 0.1))
        ->setNext(OdResBuf::make(1071, -5));
    entity->setXData(chain);
    const OdDbDatabasePtr again = open(save(*db, release));
    OdResBufPtr item =
        again->getOdDbObjectId(id.handle()).safeOpenObject()->xData("NEVER_REGISTERED");
    std::vector<int> codes;
    for (OdResBufPtr i = item; i; i = i->next()) codes.push_back(i->restype());
    // Ends the test if the chain is shorter, since the lines below follow next() unchecked. Each
    // of them moves item one further, so they must stay in the order of the codes.
    ASSERT_THAT(codes, testing::ElementsAre(1001, 1000, 1003, 1005, 1040, 1071));
    EXPECT_EQ((item = item->next())->getString(), QString(QChar(0xE4)));
    EXPECT_EQ((item = item->next())->getString(), "0");
    EXPECT_EQ((item = item->next())->getHandle(), id.handle());
    EXPECT_EQ((item = item->next())->getDouble(), 0.1);
    EXPECT_EQ((item = item->next())->getInt(), -5);
  }
}

// R13 and R14 keep four of the dimension variables as two, and name the arrow blocks.
TEST_F(OdDwgReader, dimensionVariablesOfOldReleases) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  auto& vars = db->getDimStyleStandardId().get<OdDbDimStyleTableRecord>()->vars;
  // R14 has DIMUNIT for DIMLUNIT and DIMFRAC, and DIMFIT for DIMATFIT and DIMTMOVE, so the values
  // have to be joined on writing and taken apart on reading.
  vars.DIMLUNIT = 5, vars.DIMFRAC = 2, vars.DIMTMOVE = 1;
  vars.DIMBLK = db->recordNamed(OdDbFields::kBlocks, "_Dot");
  // Differs from the 5 of the style, so that a mix-up of header and style is noticed.
  db->rawHeader().DIMLUNIT = 4;
  dxfInitialize();
  for (OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    OdMemoryStream file;
    db->writeFile(&file, type, OdDb::kR14);
    const OdDbDatabasePtr again = open(file.bytes());
    const auto& read = again->getDimStyleStandardId().get<OdDbDimStyleTableRecord>()->vars;
    EXPECT_EQ(read.DIMLUNIT, 5);
    EXPECT_EQ(read.DIMFRAC, 2);
    EXPECT_EQ(read.DIMTMOVE, 1);
    EXPECT_EQ(read.DIMATFIT, 3);
    // Ids belong to their drawing, so this one is compared with what the new table has under the
    // name.
    EXPECT_TRUE(read.DIMBLK && read.DIMBLK == again->table(OdDbFields::kBlocks)->getAt("_Dot"));
    EXPECT_EQ(again->header().DIMLUNIT, 4);
  }
}
