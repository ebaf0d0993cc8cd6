// The settings of a design as a whole, through a file and back.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "tests/support/dgn.h"

namespace {

// Fills the header of a new design, sends it through a file and compares what comes back, and
// checks fields that lie next to each other in memory. The design is declared after the module, so
// it is made later and destroyed earlier. savedAndOpened() gives a second design, independent of
// the first.
struct DesignFileHeader : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  DesignFileHeader() { database->initializeNewDatabase(false); }
  OdDgDatabasePtr savedAndOpened() {
    // The folder is deleted on return, so the design handed back must not need its file any more.
    const QTemporaryDir folder;
    database->writeFile(folder.filePath("a.dgn"));
    const OdDgDatabasePtr again = OdDgDatabase::createObject();
    again->readFile(folder.filePath("a.dgn"));
    return again;
  }
};

TEST_F(DesignFileHeader, EveryFieldSurvivesSaving) {
  const auto header = database->openDesignFileHeader(kOdDgForWrite);
  int next = 1;
// The included list expands to one check and one setter for each field. The default is checked
// just before the field is set, so a setter that spills into a later field is noticed.
#define FIELD(Type, place, value)                               \
  EXPECT_EQ(header->getValueAt##place(), Type(value)) << place; \
  header->setValueAt##place(Type(next++));
#include "dgn/source/db/OdDgDesignFileHeader.def"
#undef FIELD
  header->setLineStyleInfo({5, {1, 2, 3, 4}});
  header->setLineStyleScale(0.5);
  header->setAmbientColor({0.1, 0.2, 0.3, 0.4});
  header->setSolarLatitude({-33, 51, 35});
  header->setSolarDirection({1, 2, 3});
  header->setTextAt1744(u8"Größe");
  header->setBackgroundImageName(u8"Hügel.jpg");

  // The header outlives its design, which is released at the end of this statement.
  const auto saved = savedAndOpened()->openDesignFileHeader();
  // The list has the same order again, so counting from 1 repeats the numbers that were stored.
  next = 1;
#define FIELD(Type, place, value) EXPECT_EQ(saved->getValueAt##place(), Type(next++)) << place;
#include "dgn/source/db/OdDgDesignFileHeader.def"
#undef FIELD
  EXPECT_EQ(saved->getLineStyleInfo().entryId, 5u);
  EXPECT_EQ(saved->getLineStyleInfo().values[3], 4);
  EXPECT_EQ(saved->getLineStyleScale(), 0.5);
  EXPECT_EQ(saved->getAmbientColor().intensity, 0.4);
  EXPECT_EQ(saved->getSolarLatitude().degrees, -33);
  EXPECT_EQ(saved->getSolarLatitude().seconds, 35);
  EXPECT_EQ(saved->getSolarDirection(), OdGePoint3d(1, 2, 3));
  EXPECT_EQ(saved->getTextAt1744(), u8"Größe");
  EXPECT_EQ(saved->getTextAt720(), "");
  EXPECT_EQ(saved->getBackgroundImageName(), u8"Hügel.jpg");
}

TEST_F(DesignFileHeader, TextSettingsOfANewDesign) {
  const TextStyleData text = savedAndOpened()->openDesignFileHeader()->getTextSettings();
  EXPECT_EQ(text.textFlags, TextStyleData::kColorFlag);
  EXPECT_EQ(text.textNodeShort, 255);
  EXPECT_EQ(text.underline.lineWeight, 0u);
}

TEST_F(DesignFileHeader, FieldsThatShareAWordLeaveOneAnotherAlone) {
  const auto header = database->openDesignFileHeader(kOdDgForWrite);
  // Five bits are given but four are kept, so 31 becomes 15 and the neighbouring flags stay as
  // they were.
  header->setSolarMonthIndex(0x1F);
  EXPECT_EQ(header->getSolarMonthIndex(), 15);
  EXPECT_FALSE(header->getSolarPmFlag());
  EXPECT_TRUE(header->getSolarDaylightSavingFlag());
  header->setSolarDaylightSavingFlag(false);
  EXPECT_TRUE(header->getFlagAt5496Bit30());
  EXPECT_EQ(header->getSolarDay(), 1);
  EXPECT_EQ(header->getSolarHour(), 10);

  header->setValueAt9692(20);
  EXPECT_EQ(header->getValueAt9692(), 20);
  // A value out of range is stored as 0; the earlier 20 is not kept.
  header->setValueAt9692(25);
  EXPECT_EQ(header->getValueAt9692(), 0);

  // 600 characters are cut to 512. At two bytes each they end at 720 + 1024 = 1744, where the next
  // text begins and must stay empty.
  header->setTextAt720(OdString(600, 'x'));
  EXPECT_EQ(header->getTextAt720(), OdString(512, 'x'));
  EXPECT_EQ(header->getTextAt1744(), "");
  // A shorter text must leave nothing of the longer one behind it.
  header->setTextAt720("ab");
  EXPECT_EQ(header->getTextAt720(), "ab");
}

}  // namespace
