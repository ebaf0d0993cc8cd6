// What designs say about themselves.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Checks that the two property sets of a design survive a trip through a file and that badly
// formed sets are refused. The fixture tests change values through the accessors, write the design
// into a temporary folder and compare what a second database reads from there. The plain tests
// skip the file: stream() builds the bytes of a set by hand and read() takes them directly. The
// damaged-set test joins both ways by putting such bytes into a saved file.
struct Summary : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
};

// Gives a fresh database on each call, so values compared after saving can come only from the file
// and not from objects still in memory.
OdDgDatabasePtr open(const OdString& path) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  return database;
}

OdString iso(const QDateTime& time) { return time.toString(Qt::ISODateWithMs); }

TEST_F(Summary, OfARealDesignIsReadChangedAndSaved) {
  REQUIRE_SAMPLE(sample, "v8.dgn");
  const OdDgDatabasePtr database = open(sample);
  OdDgSummaryInformation& summary = database->getSummaryInformation();
  EXPECT_EQ(summary.getTitle(), "");
  EXPECT_EQ(summary.getLastSavedBy(), "John.Frampton");
  EXPECT_EQ(summary.getRevisionNumber(), "3");
  EXPECT_EQ(iso(summary.getCreatedTime()), "2001-10-17T16:43:33.000Z");
  EXPECT_EQ(iso(summary.getLastSavedTime()), "2012-02-17T13:31:18.000Z");
  EXPECT_FALSE(summary.getLastPrintedTime().isValid());
  EXPECT_EQ(summary.getTotalEditingTime(), 24000);
  EXPECT_EQ(summary.getSecurity(), 0);
  EXPECT_EQ(database->getDocumentSummaryInformation().getCompany(), "");

  const std::vector<uint8_t> thumbnail = summary.getThumbnailBitmap();
  ASSERT_EQ(thumbnail.size(), 17984u);
  std::vector<uint8_t> alone;
  EXPECT_TRUE(readDgnFileThumbnail(sample, alone));
  EXPECT_EQ(alone, thumbnail);

  const QDateTime printed({2020, 2, 29}, {12, 0, 1}, Qt::UTC);
  // The title mixes ß with Japanese characters, so it comes back whole only if it is stored in
  // some form of Unicode.
  summary.setTitle(u8"Maßstab 1:50, 図面");
  summary.setLastPrintedTime(printed);
  summary.setTotalEditingTime(86401500);
  summary.setSecurity(2);
  // The refusal must not spoil the set: the values assigned before this call are still expected in
  // the saved file.
  EXPECT_THROW(summary.setProperty(12, {}), OdError);
  OdDgDocumentSummaryInformation& document = database->getDocumentSummaryInformation();
  document.setManager("Ann");
  document.setUserProperty("Floors", OdDgPropertyValue(OdDgPropertyValue::kInt32, int64_t(-3)));
  document.setUserProperty(u8"Größe", OdDgPropertyValue(OdDgPropertyValue::kDouble, 2.5));
  document.setUserProperty("Checked", OdDgPropertyValue(OdDgPropertyValue::kBool, int64_t(1)));
  document.setUserProperty("By",
                           OdDgPropertyValue(OdDgPropertyValue::kNarrowString, OdString(u8"Zoë")));
  // A type given by number, with raw bytes as its value, has to come back unchanged like the named
  // types.
  document.setUserProperty("Odd",
                           OdDgPropertyValue(0x1003, std::vector<uint8_t>{1, 0, 0, 0, 7, 0, 0, 0}));
  // std::nullopt removes the property. Five names were set, so four remain to be found after
  // saving.
  document.setUserProperty("Floors", std::nullopt);
  database->writeFile(folder.filePath("saved.dgn"));

  const OdDgDatabasePtr again = open(folder.filePath("saved.dgn"));
  const OdDgSummaryInformation& saved = again->getSummaryInformation();
  EXPECT_EQ(saved.getTitle(), u8"Maßstab 1:50, 図面");
  EXPECT_EQ(saved.getLastSavedBy(), "John.Frampton");
  EXPECT_EQ(saved.getLastPrintedTime(), printed);
  // The file keeps whole seconds only: 86401500 loses its last 500 milliseconds.
  EXPECT_EQ(saved.getTotalEditingTime(), 86401000);
  EXPECT_EQ(saved.getSecurity(), 2);
  EXPECT_EQ(saved.getThumbnailBitmap(), thumbnail);
  const OdDgDocumentSummaryInformation& savedDocument = again->getDocumentSummaryInformation();
  EXPECT_EQ(savedDocument.getManager(), "Ann");
  // Compares by position, so the order of the user properties must survive as well as their names
  // and values.
  const auto &all = document.getUserProperties(), &savedAll = savedDocument.getUserProperties();
  ASSERT_EQ(savedAll.size(), 4u);
  for (size_t i = 0; i < all.size(); ++i) {
    EXPECT_EQ(savedAll[i].name, all[i].name);
    EXPECT_EQ(savedAll[i].value, all[i].value) << i;
  }
}

TEST_F(Summary, ThumbnailsComeAndGo) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(false);
  EXPECT_EQ(database->getSummaryInformation().getRevisionNumber(), "1");
  const OdString path = folder.filePath("new.dgn");
  std::vector<uint8_t> bitmap{1, 2, 3};
  database->writeFile(path);
  // The vector is filled beforehand, so a missing thumbnail has to show in the result of the call.
  EXPECT_FALSE(readDgnFileThumbnail(path, bitmap));

  database->getSummaryInformation().setThumbnailBitmap({1, 2, 3});
  database->writeFile(path);
  EXPECT_TRUE(readDgnFileThumbnail(path, bitmap));
  EXPECT_EQ(bitmap, (std::vector<uint8_t>{1, 2, 3}));

  REQUIRE_SAMPLE(old, "v7.dgn");
  EXPECT_FALSE(readDgnFileThumbnail(old, bitmap));
}

// A set as others write it: one section, each property a number, a type word and what follows.
std::vector<uint8_t> stream(const std::vector<std::pair<uint32_t, std::vector<uint8_t>>>& values) {
  OdByteWriter out;
  // These are twelve words up to the section, hence its offset of 48. The section's own size is
  // written as 0, so sets built here can be read only by code that doesn't rely on it.
  for (uint32_t word : {0xFFFEu, 0u, 0u, 0u, 0u, 0u, 1u, 0xF29F85E0u, 0x10684FF9u, 0x000891ABu,
                        0xD9B3272Bu, 48u, 0u, uint32_t(values.size())})
    out.u32(word);
  // Offsets count from the start of the section: 8 bytes for size and count, then 8 for each
  // entry. With two properties the first value is at 24.
  uint32_t offset = 8 + 8 * uint32_t(values.size());
  for (const auto& [id, bytes] : values) {
    out.u32(id);
    out.u32(offset);
    // Nothing is padded, so an empty value gets the same offset as the one after it.
    offset += uint32_t(bytes.size());
  }
  for (const auto& [id, bytes] : values) out.put(bytes.data(), bytes.size());
  return out.bytes;
}

TEST(PropertySets, ReadTextsOfEveryKind) {
  OdDgSummaryInformation summary;
  // Type 30 counts bytes and is decoded by the code page, so 0xE4 becomes ä and the text stops at
  // its zero, before the x. Type 31 counts UTF-16 units: 0x0442 is the Cyrillic т, and a count of
  // 0 gives an empty text.
  summary.read(OdByteReader(
      stream({{1, {2, 0, 0, 0, 0xE4, 4, 0, 0}},  // code page 1252
              {2, {30, 0, 0, 0, 4, 0, 0, 0, 'a', 0xE4, 0, 'x'}},
              {3, {31, 0, 0, 0, 2, 0, 0, 0, 0x42, 4, 0, 0}},
              {4, {31, 0, 0, 0, 0, 0, 0, 0}},
              {5, {31, 0, 0, 0, 3, 0, 0, 0, 'a', 0, 'b', 0, 'x', 0}}})));  // no zero at its end
  // Three units are counted and the last is taken as the terminator even though it is an x.
  EXPECT_EQ(summary.getKeywords(), "ab");
  EXPECT_EQ(summary.getTitle(), u8"aä");
  EXPECT_EQ(summary.getSubject(), u8"т");
  EXPECT_EQ(summary.getAuthor(), "");
  EXPECT_EQ(summary.getRevisionNumber(), "1");

  // UTF-16 by name, and one that only says so.
  OdDgSummaryInformation wide;
  // 0x04B0 is 1200, the code page number of UTF-16. The title's 6 bytes are two letters and a zero
  // of two bytes each, while the subject has one byte per letter and must still be read as "abc".
  wide.read(OdByteReader(stream({{1, {2, 0, 0, 0, 0xB0, 4, 0, 0}},
                                 {2, {30, 0, 0, 0, 6, 0, 0, 0, 'a', 0, 'b', 0, 0, 0}},
                                 {3, {30, 0, 0, 0, 4, 0, 0, 0, 'a', 'b', 'c', 0}}})));
  EXPECT_EQ(wide.getTitle(), "ab");
  EXPECT_EQ(wide.getSubject(), "abc");

  EXPECT_THROW(wide.read(OdByteReader(stream({{2, {31, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF}}}))),
               OdError);
  // A read that throws leaves the earlier values in place.
  EXPECT_EQ(wide.getTitle(), "ab");
}

TEST(PropertySets, DontGrowBeyondTheirStream) {
  // A thousand properties that all are the last one.
  std::vector<std::pair<uint32_t, std::vector<uint8_t>>> values;
  // Empty values make all thousand entries point at the final one, which holds 0x1000 bytes.
  // Reading each in full would make about 4 MB out of a stream of some 12 KB.
  for (uint32_t id = 100; id < 1100; ++id) values.push_back({id, {}});
  values.back().second = {71, 0, 0, 0, 0, 0x10, 0, 0};
  values.back().second.resize(8 + 0x1000);
  EXPECT_THROW(OdDgSummaryInformation().read(OdByteReader(stream(values))), OdError);
}

TEST_F(Summary, OneDamagedSetLeavesTheOther) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(false);
  database->getDocumentSummaryInformation().setManager("Ann");
  const OdString path = folder.filePath("damaged.dgn");
  database->writeFile(path);
  const OdDgOle2StoragePtr root = openCompoundFile(path);
  // It has the same impossible length that makes read() throw above, but here opening the file has
  // to succeed.
  const std::vector<uint8_t> damaged = stream({{2, {31, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF}}});
  root->openStream(OdDgSummaryInformation::kStreamName)->write(damaged.data(), damaged.size());
  root->save(path);
  EXPECT_EQ(open(path)->getDocumentSummaryInformation().getManager(), "Ann");
}

}  // namespace
