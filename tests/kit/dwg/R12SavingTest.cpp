// DWG files of R12 that we write, beside those of other programs.
#include <gmock/gmock.h>

#include <QDir>
#include <QRegularExpression>

#include "kit/dwg/OdDwgR12Reader.h"
#include "kit/dwg/OdDwgR12Writer.h"
#include "tests/kit/dwg/EveryClass.h"

namespace {

using File = OdDwgR12File;
using Bytes = std::vector<uint8_t>;

// Copies, so that the result can be compared and kept without the reader. from must not lie beyond
// the end.
Bytes bytesOf(const OdByteReader& data, uint64_t from = 0) {
  return {data.data() + from, data.data() + data.size()};
}
// The name starts behind the byte of flags and ends at its first zero, so what follows that zero
// has no effect.
std::string nameOf(const OdByteReader& record) {
  return reinterpret_cast<const char*>(record.data()) + 1;
}

class R12Saving : public EveryClass {
 protected:
  // A drawing by another program, and what its groups become when they are saved again.
  struct Pair {
    QByteArray theirs;
    Bytes ours;
  };
  // Goes from the file to DXF groups and back to DWG without a database between them, so a
  // difference comes from the reader or the writer. Both must have nothing to report, but a
  // failure here doesn't end the test that called.
  static Pair savedAgain(const QString& path) {
    Pair pair{readFile(path), {}};
    OdDwgFaults faults(false);
    std::vector<OdString> messages;
    pair.ours = odDwgR12OfDxf(odDxfOfDwgR12(OdByteReader(pair.theirs), faults).bytes(), messages);
    EXPECT_TRUE(faults.texts().empty() && messages.empty());
    return pair;
  }
  // The text starts at the blocks, as settings and tables in front of them may differ. Handles go,
  // the spelling of ByBlock is made one, and the last digits of numbers are cut because they don't
  // survive the conversions.
  std::string asDxf(OdDbDatabase& drawing) {
    OdMemoryStream out;
    drawing.writeFile(&out, OdDb::kDxf, OdDb::kR12);
    QString all = QString::fromLatin1(reinterpret_cast<const char*>(out.bytes().data()),
                                      int(out.bytes().size()));
    // Entities that stand for others get a handle each time.
    all.replace("BYBLOCK", "ByBlock").remove(QRegularExpression("  5\r\n[0-9A-F]+\r\n"));
    return withoutLastDigits(all.mid(all.indexOf("BLOCKS")));
  }
};

}  // namespace

// Compares raw bytes instead of what they mean, so that a field we misunderstand but carry along
// wrongly shows as well.
TEST_F(R12Saving, entitiesAndRecordsAreThoseOfTheProgramThatMadeTheDrawing) {
  REQUIRE_SAMPLE(first, "dwg/r12.dwg");
  const QDir more(QFileInfo(first).dir().filePath("r12"));
  QStringList paths{first};
  for (const QString& name : more.entryList({"*.dwg"})) paths << more.filePath(name);
  for (const QString& path : paths) {
    SCOPED_TRACE(qPrintable(path));
    const Pair pair = savedAgain(path);
    OdDwgFaults faults(false);
    File theirs(OdByteReader(pair.theirs), faults), ours(OdByteReader(pair.ours), faults);
    EXPECT_TRUE(faults.texts().empty());
    for (int table = 0; table < OdDbFields::kTableCount; ++table) {
      // Empty records of theirs are left out, and the order of the others must be kept, since
      // entities refer to them by number.
      std::vector<Bytes> expected, found;
      for (const OdByteReader& r : theirs.records(File::Table(table)))
        if (r.size())
          expected.push_back(bytesOf(r, 1 + kDwgR12NameSize));  // some names have dust behind
      for (const OdByteReader& r : ours.records(File::Table(table)))
        found.push_back(bytesOf(r, 1 + kDwgR12NameSize));
      // The view on the screen has a record only where there are several.
      const bool isDue = table != File::kViewports || !expected.empty();
      // Where a table of viewports is empty in theirs, expected is compared with itself, so a
      // record that we add passes.
      EXPECT_EQ(isDue ? found : expected, expected) << table;
    }
    const std::vector<File::Entity> expected = theirs.entities(), found = ours.entities();
    // The loop uses one index for both lists, so it needs equal lengths.
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < found.size(); ++i) {
      // Deleted layers are gone, so the others have other numbers.
      constexpr uint64_t kLayerAt = 4, kBehindLayer = 6;
      // Follows the number to the record in the file it belongs to. The same layer may be 3 in one
      // file and 2 in the other, but its name is the same.
      const auto layerOf = [&](const File& file, const File::Entity& e) {
        return nameOf(file.records(File::kLayers)[e.data.slice(kLayerAt, 2).u16()]);
      };
      EXPECT_EQ(layerOf(ours, found[i]), layerOf(theirs, expected[i]));
      // Angles are degrees on the way.
      constexpr uint8_t kArc = 8;
      // An arc ends with its two angles. Radians turned into degrees and back may differ in the
      // last bit, so these 16 bytes are left out here and compared as numbers below. For other
      // types exact is the whole size and that loop does nothing.
      const uint64_t exact =
          found[i].data.size() - (found[i].type == kArc ? 2 * sizeof(double) : 0);
      EXPECT_EQ(bytesOf(found[i].data.slice(kBehindLayer, exact - kBehindLayer)),
                bytesOf(expected[i].data.slice(kBehindLayer, exact - kBehindLayer)));
      for (uint64_t at = exact; at < found[i].data.size(); at += sizeof(double))
        EXPECT_DOUBLE_EQ(found[i].data.slice(at, 8).f64(), expected[i].data.slice(at, 8).f64());
    }
  }
}

TEST_F(R12Saving, headerAndFramesAreThoseOfARealFile) {
  REQUIRE_SAMPLE(path, "dwg/r12.dwg");
  const Pair pair = savedAgain(path);
  const OdByteReader theirs(pair.theirs), ours(pair.ours);
  // Where something lies, and what only the program that saved the file can know.
  std::vector<std::pair<int, int>> free = {{0x1C, 0x2C},   {0x158, 0x164}, {0x319, 0x31B},
                                           {0x3DB, 0x3DD}, {0x510, 0x512}, {0x687, 0x69F},
                                           {0x6BD, 0x6BF}};
  for (const OdDwgR12Place& place : kDwgR12Places) {
    // Frees the number of records and their place, but not the size of a record in the first two
    // bytes, which must agree.
    free.push_back({place.at + 2, place.at + 10});
    // Number times size gives the length of the table, so the 16 bytes in front of it and behind
    // it can be found in either file, wherever the table lies.
    const auto frameOf = [&](const OdByteReader& file) {
      const OdByteReader in = file.slice(place.at, 10);
      const uint64_t start = in.slice(6, 4).u32(),
                     size = in.slice(0, 2).u16() * in.slice(2, 2).u16();
      return std::pair(bytesOf(file.slice(start - 16, 16)), bytesOf(file.slice(start + size, 16)));
    };
    EXPECT_EQ(frameOf(ours), frameOf(theirs)) << place.number;
  }
  // Goes 16 bytes beyond the header's 0x6BF, up to 0x6CF, and so includes the sentinel in front of
  // the entities.
  for (int at = 0; at < 0x6CF; ++at) {
    const bool isFree = std::any_of(free.begin(), free.end(),
                                    [at](auto& f) { return at >= f.first && at < f.second; });
    EXPECT_TRUE(isFree || ours.data()[at] == theirs.data()[at]) << std::hex << at;
  }
  // The same places again at the end, which recovery reads.
  Bytes broken = pair.ours;
  // Destroys the places in the header up to 0x53, so the polyline below can be found only through
  // the second copy.
  std::fill_n(broken.begin() + 0x14, 0x40, uint8_t(0xEE));
  OdMemoryStream stream(broken);
  const auto again = odNew<OdDbDatabase>();
  again->readFile(&stream, true);
  EXPECT_THAT(again->messages, testing::ElementsAre("The settings of the drawing are damaged"));
  EXPECT_EQ(all<OdDb2dPolyline>(*again).size(), 1u);
}

// Styles for shape files are saved without a name but still take a number. A text refers to its
// style by number, so leaving them out of the count on one side would give it another style.
TEST_F(R12Saving, recordsWithoutANameCountToo) {
  OdDbSymbolTable& styles = *db->table(OdDbFields::kTextStyles);
  for (const char* file : {"signs.shx", "arrows.shx"}) {
    const auto style = odNew<OdDbTextStyleTableRecord>();
    style->setIsShapeFile(true);
    style->setFileName(file);
    styles.append(db->addObject(style, styles.objectId()));
  }
  const auto text = add<OdDbText>();
  text->setTextStyle(db->recordNamed(OdDbFields::kTextStyles, "Notes"));
  const OdDbDatabasePtr again = reopened(OdDb::kDwg, OdDb::kR12);
  // The handle finds the same text in the new database, and its style must be the one named Notes
  // there.
  EXPECT_EQ(again->getOdDbObjectId(text->handle()).get<OdDbText>()->textStyle(),
            again->table(OdDbFields::kTextStyles)->getAt("Notes"));
}

// The drawing of the fixture is changed where needed, saved, read again and compared as DXF text.
// Both sides are written as R12, so what that form can't express doesn't count as a loss.
TEST_F(R12Saving, everythingThatTheReleaseCanHoldComesBack) {
  const auto* layer =
      db->recordNamed(OdDbFields::kLayers, "A layer with a name of more than 31 letters")
          .get<OdDbLayerTableRecord>();
  add<OdDbPoint>()->setLayer(layer->objectId());
  all<OdDbShape>(*db).front()->name = "130";
  all<OdDbRotatedDimension>(*db).front()->setTextPosition({3, 4, 7});
  const OdDbDatabasePtr again = reopened(OdDb::kDwg, OdDb::kR12);
  EXPECT_TRUE(again->table(OdDbFields::kLayers)->has(layer->getName().left(31)));
  // Just 31 letters of the name came back. The layer gets its whole name again, or the texts would
  // differ wherever the layer is mentioned, as at the point added above.
  again->table(OdDbFields::kLayers)
      ->getAt(layer->getName().left(31))
      .get<OdDbLayerTableRecord>()
      ->setName(layer->getName());
  EXPECT_EQ(asDxf(*again), asDxf(*db));
}
