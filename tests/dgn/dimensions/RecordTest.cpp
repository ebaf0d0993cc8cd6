// Dimensions through files, copies, undo, and transformations.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgDimStyleTable.h"
#include "dgn/source/tables/OdDgDimStyleViews.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// Takes dimensions through records, copies, conversions and changes of their settings and checks
// what survives. fullDimension fills one with distinct values, which the tests of files, proxy
// cells, damage and scaling share, so a value changed there must be changed in their expectations
// too. Some tests work on the bytes of a record, where sumOf repeats the sum that decides whether
// a proxy cell is shown. The last ones apply styles, whose sizes need a database and its models to
// become working units.
constexpr int kTypes[] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  11, 12,
                          13, 14, 15, 16, 17, 18, 19, 50, 51, 52, 53};
constexpr int kOptionTypes[] = {1, 2, 3, 4, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18};

// With something in every field, and every kind of option and linkage.
OdDgDimensionPtr fullDimension(int type) {
  const OdDgDimensionPtr d = ElementClassMap::createElement(OdDgType::kDimension, type);
  // The points get 0, 3 and 6 texts and the mode codes 2, 3 and 4. The tests rely on this: the
  // second point has no secondary text, the third has its sixth one.
  for (int i = 0; i < 3; ++i) {
    OdDgDimPoint p;
    p.position = {10.0 * i, 5, 0};
    p.offset1 = 7 + i;
    p.offset2 = 0.5 * i;
    p.setModeCode(OdDgDimPoint::Justification(i + 2));
    for (int t = 0; t < i * 3; ++t)
      p.setText(OdDgDimPoint::Text(t), t == 1 ? OdString::fromUtf8("Ø * Āšů") : "text");
    d->addPoint(p);
  }
  OdDgDimTextInfo info;
  info.textWidth = 1.5;
  info.textHeight = 2;
  info.color = 4;
  info.weight = 3;
  info.flags.word = 0x3C3;
  d->setTextInfo(info);
  OdDgDimTextFormat format;
  format.primaryAccuracy = 130;
  format.secondaryAccuracy = 8;
  format.flags.word = 0x80100021;
  d->setTextFormat(format);
  OdDgDimGeometry geometry;
  double next = 0;
  // Adds up from left to right in the list but assigns from the right: the fields get 0.25, 0.5,
  // 0.75 and so on. As no two are equal, exchanged fields would show. The ninth gets 2.25, which
  // the tests expect as the size of the centre mark.
  for (double* distance : geometry.distances()) *distance = next += 0.25;
  geometry.hasMinimumLeader = false;
  d->setGeometry(geometry);
  d->setScaleFactor(2.5);
  d->setAltLineStyle(3);
  d->setAltLineWeight(4);
  d->setAltColor(5);
  d->setRotation(OdGeMatrix3d::rotation(0.3, OdGeVector3d::kZAxis));
  d->setFlag(kDimTextBox, 1);
  d->setFlag(kDimArrowheadMode, 2);
  d->setExtraFlag(kDimNoteFrame, 5);
  d->setFitMode(5);
  d->setTextLocation(2);
  OdDgDimensionExportPE::cast(d)->setOrdinateValue(d, 12.5);
  d->setOverallAngle(1);
  d->setToleranceAccuracy(true, 64);
  for (const int optionType : kOptionTypes) {
    const OdDgDimOptionPtr option = OdDgDimOption::createObject(optionType);
    if (const auto tolerance = OdDgDimOptionTolerance::cast(option)) tolerance->setUpperValue(0.25);
    if (const auto units = OdDgDimOptionUnits::cast(option)) {
      units->setMasterUnit(initUnitDefinition(130));
      // The option of type 9 gets another sub unit than the rest, so primary and secondary units
      // can be told apart after reading.
      units->setSubUnit(initUnitDefinition(optionType == 9 ? 140 : 40));
    }
    if (const auto cells = OdDgDimOptionTerminators::cast(option)) {
      cells->setReplacement(kDimStroke, cells->kSymbol);
      cells->setSymbol(kDimStroke, 'x', 3);
    }
    d->setOption(option.get());
  }
  OdDgDimensionTextItemLinkage item;
  item.setSegmentNumber(1);
  item.setItemText("item");
  d->addLinkage(&item);
  return d;
}

struct Dimensions : testing::Test {
  DgnModule module;
};

TEST_F(Dimensions, OfEveryKindComeBackFromAFile) {
  // Written from one database and read into another, so nothing can be found again through the
  // first.
  const OdDgDatabasePtr database = OdDgDatabase::createObject(),
                        other = OdDgDatabase::createObject();
  std::vector<OdDgDimensionPtr> written;
  std::vector<OdDgElementId> ids;
  for (const int type : kTypes) {
    written.push_back(fullDimension(type));
    ids.push_back(database->addElement(written.back().get()));
  }
  const std::vector<OdDgElementPtr> again = readBack(ids, *other);
  ASSERT_EQ(again.size(), written.size());
  for (size_t i = 0; i < again.size(); ++i) {
    SCOPED_TRACE(kTypes[i]);
    ASSERT_EQ(again[i]->isA(), written[i]->isA());
    // Beyond the values checked below, the record written from the dimension just read must be the
    // same as the first one.
    EXPECT_EQ(recordOf(*again[i]), recordOf(*written[i]));
    const auto d = OdDgDimension::cast(again[i]);
    EXPECT_EQ(d->getDimensionType(), kTypes[i]);
    EXPECT_EQ(d->getPoint(2).texts[1], written[i]->getPoint(2).texts[1]);
    EXPECT_EQ(d->getPoint(2).getText(OdDgDimPoint::kSecondarySecondTolerance), "text");
    // A text that was not given reads as "*". The second point got its first three texts and no
    // secondary one.
    EXPECT_EQ(d->getPoint(1).getText(OdDgDimPoint::kSecondary), "*");
    EXPECT_EQ(d->getPoint(1).getModeCode(), OdDgDimPoint::kCenterOrEnd);
    EXPECT_EQ(d->getTextFormat().primaryAccuracy, 130u);
    EXPECT_FALSE(d->getGeometry().hasMinimumLeader);
    EXPECT_EQ(d->getGeometry().centerMarkSize, 2.25);
    EXPECT_EQ(d->getTextLocation(), 2);
    EXPECT_EQ(d->getFitMode(), 5);
    EXPECT_EQ(d->getToleranceAccuracy(true), 64u);
    EXPECT_FALSE(d->getToleranceAccuracy(false));
    EXPECT_NEAR(OdDgDimensionExportPE::cast(d)->getOrdinateValue(d), 12.5, 1e-12);
    EXPECT_EQ(d->getOverallAngle(), 1);
    EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->getUpperValue(), 0.25);
    EXPECT_EQ(d->getOption<OdDgDimOptionPrimaryUnits>()->getSubUnit().label, "\"");
    EXPECT_EQ(d->getOption<OdDgDimOptionSecondaryUnits>()->getSubUnit().label, "mm");
    EXPECT_EQ(d->getOption<OdDgDimOptionTerminators>()->getSymbolFont(kDimStroke), 3u);
    EXPECT_EQ(d->getTextItems(1).size(), 1u);
  }
}

// The words of a record and its linkages, but for the block and the dependency of the proxy cell.
uint16_t sumOf(const std::vector<uint8_t>& record, size_t& cellWordAt) {
  uint16_t sum = 0;
  const auto add = [&](size_t from, size_t size) {
    // Adds words of two bytes, the low one first: 34 12 counts as 0x1234. The sum wraps at 16
    // bits, and the size must be even, as the byte after i is read too.
    for (size_t i = from; i < from + size; i += 2)
      sum = uint16_t(sum + (record[i] | record[i + 1] << 8));
  };
  const OdByteReader r(record);
  // The number at byte 12 counts words after the first 4 bytes. With 300 there, the fields end at
  // 4 + 600 = 604 and the linkages follow.
  const size_t fieldsEnd = 4 + 2 * size_t(r.slice(12, 4).u32());
  // The points start at 308 and take 48 bytes each, with their count in byte 139. Three of them
  // end at 308 + 144 = 452, where the options begin.
  size_t at = 108 + 200 + 48 * record[139];
  add(108, at - 108);
  // An option starts with its size in words and its kind, a byte each. Kind 18 holds the sum
  // itself, 8 bytes before its end, so it is left out of the sum and the place is handed back to
  // the caller.
  for (int options = record[140]; options; --options) {
    const size_t size = 2 * size_t(record[at]);
    if (record[at + 1] == 18)
      cellWordAt = at + size - 8;
    else
      add(at, size);
    at += size;
  }
  add(at, fieldsEnd - at);
  LinkageMap linkages;
  linkages.loadAttributeArea(r.slice(fieldsEnd, record.size() - fieldsEnd));
  at = fieldsEnd;
  for (const LinkageMap::Linkage& l : linkages.all()) {
    // The two low bits of byte 9 tell the proxy cell's dependency from others. It is skipped in
    // the sum, but its length still counts for the place of the next linkage.
    const bool isCell = l.id == OdDgDependencyLinkage::kPrimaryId && (l.bytes[9] & 3) == 3;
    if (!isCell) add(at, l.bytes.size());
    at += l.bytes.size();
  }
  return sum;
}

TEST_F(Dimensions, ShowTheirProxyCellAsLongAsItIsTrue) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("picture");
  const auto line = odNewInForm<OdDgLine>(false);
  line->setEndPoint({3, 0, 0});
  database->addElement(definition.get());
  definition->add(line.get());

  const OdDgDimensionPtr made = fullDimension(1);
  made->setDatabase(database.get());
  const auto cell = made->getOption<OdDgDimOptionProxyCell>();
  // The option got from the dimension is the one it holds, so the origin set here is the one
  // written to the record.
  cell->setOrigin({4, 5, 0});
  OdDgDepLinkageElementId dependency;
  dependency.setApplicationValue(7);
  dependency.setCopyOption(3);
  dependency.appendRoot(definition->elementId().getHandle());
  made->addLinkage(&dependency);
  const auto read = [&](const std::vector<uint8_t>& record) {
    const OdDgDimensionPtr d = odNew<OdDgDimSizeArrow>();
    d->readFromFiler(OdByteReader(record), OdDgFiler::kFile, database.get());
    d->setDatabase(database.get());
    d->loadXAttributes({});
    return d;
  };
  const auto showsCell = [&](const OdDgDimensionPtr& d) {
    // The cell holds a single line, whereas the dimension itself would draw several things, so one
    // item means that the cell was shown.
    return drawn(*d, database.get()).size() == 1;
  };

  std::vector<uint8_t> record = recordOf(*made);
  EXPECT_FALSE(showsCell(read(record)));
  size_t cellWordAt = 0;
  const uint16_t sum = sumOf(record, cellWordAt);
  // The word in the record didn't match before. With the right sum written over it, the same bytes
  // show the cell, with its line from 0 to 3 moved by the origin to 4 to 7.
  std::memcpy(&record[cellWordAt], &sum, 2);
  const OdDgDimensionPtr d = read(record);
  ASSERT_TRUE(showsCell(d));
  EXPECT_TRUE(isNear(drawn(*d, database.get())[0].points, Points{{4, 5, 0}, {7, 5, 0}}));

  // It goes along with the dimension, into copies and files too, with a sum of its own.
  d->transformBy(OdGeMatrix3d::translation({1, 1, 0}));
  const OdDgDimensionPtr copy = d->clone();
  ASSERT_TRUE(showsCell(copy));
  EXPECT_TRUE(drawn(*copy, database.get())[0].points[0].isEqualTo({5, 6, 0}));
  record = recordOf(*copy);
  uint16_t stored = 0;
  // The move changes the bytes that are summed, so the copy's record must hold a new sum. It is
  // worked out from that record and compared with the word stored there.
  const uint16_t expected = sumOf(record, cellWordAt);
  std::memcpy(&stored, &record[cellWordAt], 2);
  EXPECT_EQ(stored, expected);

  // Setting no option changes nothing and keeps the cell. A new text location or scale factor
  // makes the picture outdated, and a copy made after that doesn't bring it back.
  d->setOption(nullptr);
  EXPECT_TRUE(showsCell(d));
  d->setTextLocation(2);
  EXPECT_FALSE(showsCell(d));
  copy->setScaleFactor(3);
  EXPECT_FALSE(showsCell(copy));
  EXPECT_FALSE(showsCell(copy->clone()));
}

TEST_F(Dimensions, OfADamagedRecordLoseWhatIsDamaged) {
  const OdDgDimensionPtr made = fullDimension(1);
  std::vector<uint8_t> record = recordOf(*made);
  const size_t points = 108 + 200;
  // The first text of the second point lies beyond the record, an option is shorter than its kind.
  record[points + 48 + 41] = 0xF0;
  const size_t options = points + 3 * 48;
  ASSERT_EQ(record[options + 1], 1);
  // The size byte counts words, so twice its value leads to the next option. That one is
  // relabelled as a tolerance, and the real tolerance gets a kind that isn't known.
  const size_t next = options + 2 * size_t(record[options]);
  record[next + 1] = 1;  // what was a view has 40 bytes, a tolerance has 64
  record[options + 1] = 200;
  const OdDgDimensionPtr d = odNew<OdDgDimSizeArrow>();
  d->readFromFiler(OdByteReader(record), OdDgFiler::kFile, nullptr);
  EXPECT_EQ(d->getPoint(1).getText(OdDgDimPoint::kPrimary), "*");
  EXPECT_EQ(d->getPoint(2).getText(OdDgDimPoint::kPrimary), "text");
  EXPECT_FALSE(d->getOption<OdDgDimOptionTolerance>());
  // The sizes of the options before it are unharmed, so the reader still finds its way to this
  // one.
  EXPECT_TRUE(d->getOption<OdDgDimOptionProxyCell>());
  // Blocks that mean nothing to us are kept.
  EXPECT_EQ(recordOf(*d)[140], record[140]);
  // An option of size 0 would lead back to itself, so reading must stop there. What comes later is
  // lost, but the points, which lie before the options, remain.
  record[options] = 0;
  d->readFromFiler(OdByteReader(record), OdDgFiler::kFile, nullptr);  // the options end there
  EXPECT_FALSE(d->getOption<OdDgDimOptionProxyCell>());
  EXPECT_EQ(size_t(d->getPointsCount()), 3u);
}

TEST_F(Dimensions, ChangeTheirSizesAndForm) {
  const OdDgDimensionPtr d = fullDimension(2);
  const OdDgDimensionPtr twice = d->clone();
  twice->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2)));
  // Sizes and offsets double, from 2 to 4, 2.25 to 4.5 and 8 to 16, and so does the tolerance. The
  // scale factor isn't a length and stays 2.5.
  EXPECT_NEAR(twice->getTextInfo().textHeight, 4, 1e-12);
  EXPECT_NEAR(twice->getGeometry().centerMarkSize, 4.5, 1e-12);
  EXPECT_NEAR(twice->getPoint(1).offset1, 16, 1e-12);
  EXPECT_NEAR(twice->getOption<OdDgDimOptionTolerance>()->getUpperValue(), 0.5, 1e-12);
  EXPECT_EQ(twice->getScaleFactor(), 2.5);
  // Turned by a quarter, stretching X stretches what is across.
  d->setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  d->transformBy(OdGeMatrix3d::scaling({3, 1, 1}));
  EXPECT_NEAR(d->getTextInfo().textWidth, 1.5, 1e-9);
  // The text runs along Y after the turn, so its height lies along X and grows from 2 to 6, while
  // its width stays 1.5.
  EXPECT_NEAR(d->getTextInfo().textHeight, 6, 1e-9);

  d->setRotation(OdGeMatrix3d::rotation(0.3, OdGeVector3d::kZAxis));
  OdDgDimPoint p = d->getPoint(1);
  p.position.z = 9;  // files have such flat ones
  d->setPoint(1, p);
  const OdDgElementPtr in3d = d->convertTo3d(), back = in3d->convertTo2d();
  // A flat dimension has no height to carry over, so the 9 is dropped on the way to 3D. The
  // rotation must survive both ways.
  EXPECT_EQ(static_cast<OdDgDimension&>(*in3d).getPoint(1).position.z, 0);
  EXPECT_TRUE(static_cast<OdDgDimension&>(*in3d).getRotation().isEqualTo(d->getRotation()));
  EXPECT_TRUE(static_cast<OdDgDimension&>(*back).getRotation().isEqualTo(d->getRotation()));
  EXPECT_EQ(static_cast<OdDgDimension&>(*back).getPoint(2).texts[1], d->getPoint(2).texts[1]);
}

TEST_F(Dimensions, TakeOnlyValuesThatCanBe) {
  // Two values are set in turn, and the last column is what must be read then. It is the first one
  // if the second was refused, as with a fraction scale of 0, and the second if it was taken, as
  // with an elbow length of -1.
  const struct {
    OdDgDimInfoValue value;
    double first, second, read;
  } values[] = {{kDimFractionScale, 0.5, 0, 0.5}, {kDimFractionScale, 0.5, 1, 1},
                {kDimInfoScale, 2, -1, 2},        {kDimInlineTextLift, 2, 0, 2},
                {kDimNoteScale, 2, 0, 2},         {kDimNoteElbowLength, 2, -1, -1}};
  for (const auto& c : values) {
    const auto d = odNew<OdDgDimNote>();
    d->setInfoValue(c.value, c.first);
    d->setInfoValue(c.value, c.second);
    EXPECT_EQ(d->getInfoValue(c.value), c.read) << c.value;
  }

  using D = OdDgDimension;
  const struct {
    int (D::*get)() const;
    void (D::*set)(int);
    int first, second, read;
  } choices[] = {{&D::getNoteSetting, &D::setNoteSetting, 3, 9, 3},
                 {&D::getLabelLineMode, &D::setLabelLineMode, 3, 8, 3},
                 {&D::getFitMode, &D::setFitMode, 3, -1, 3},
                 {&D::getNoteSetting2, &D::setNoteSetting2, 1, 0, 0},
                 {&D::getNoteSetting2, &D::setNoteSetting2, 0, 2, 0},
                 {&D::getTextLocation, &D::setTextLocation, 2, 0, 0}};
  // Goes by reference, as the message works out the index of a case from its address.
  for (const auto& c : choices) {
    const auto d = odNew<OdDgDimNote>();
    (*d.*c.set)(c.first);
    (*d.*c.set)(c.second);
    // Setting and clearing a neighbouring flag must leave the other bits of the word alone.
    d->setNoteFlag(true);  // in the word that most of them share
    d->setNoteFlag(false);
    EXPECT_EQ((*d.*c.get)(), c.read) << &c - choices;
  }

  const auto full = odNew<OdDgDimSizeArrow>();
  // The record has one byte for the number of points, so 255 is the limit and a further point is
  // ignored.
  full->setPointCount(255);
  full->addPoint({});
  EXPECT_EQ(full->getPointsCount(), 255);
}

TEST_F(Dimensions, KnowOnlyTheToolsOfTheirKind) {
  const OdDgDimensionPtr d = odNew<OdDgDimSingleLocation>();
  const auto all = OdDgDimensionExportPE::cast(d);
  // This kind has no radial mode or ordinate, so both calls have no effect and the values read as
  // 0. The extension reports 3 for the missing radial mode. It can also store a centre mark, which
  // it reads back while the dimension itself denies having one.
  d->setRadialMode(1);
  d->setOrdinateValue(2);
  EXPECT_EQ(d->getFirstTerminator(), uint32_t(kDimOrigin));
  EXPECT_EQ(d->getRadialMode(), 0u);
  EXPECT_EQ(all->getRadialMode(d), 3u);
  EXPECT_EQ(all->getOrdinateValue(d), 0);
  all->setCenterMark(d, true);
  EXPECT_TRUE(all->getCenterMark(d));
  EXPECT_FALSE(d->getCenterMark());
  EXPECT_TRUE(all->getTextFlag(nullptr, 1));
}

TEST_F(Dimensions, GoByTheLastOfTheirOverallLinkages) {
  const auto d = odNew<OdDgDimSizeArrow>(), other = odNew<OdDgDimSizeArrow>();
  d->setOverallAngle(1);
  other->setOverallAngle(2);
  // The dimension now has two such linkages, with 1 and with 2. The one added later is read.
  d->addLinkage(other->findLinkage<OdDgDimensionOverallLinkage>());
  EXPECT_EQ(d->getOverallAngle(), 2);
}

TEST_F(Dimensions, TakeTheSettingsOfAStyleOver) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  const auto style = OdDgDimStyleTableRecord::createObject();
  style->setName("shop");
  // Styles hold their lengths in UORs: 2e10 becomes a height of 2 and a tolerance of 0.5e10
  // becomes 0.5. The extension offset and the tolerance text scale are factors of the height, so
  // 0.25 gives 0.5 and 0.5 gives 1.
  style->setTextHeight(2e10);
  style->setUseTextHeightFlag(true);
  style->setExtensionOffset(0.25);
  style->setPrimaryFormat(9);
  style->setPrimaryAccuracy(8);
  style->setAngleAccuracy(132);
  style->setTextJustification(4);
  style->setTextVerticalPlacement(2);
  style->setFitOption(3);
  style->setRightTerminator(5, kDimDot);
  style->setLowerTolerance(0.5e10);
  style->setToleranceTextScale(0.5);
  style->getSymbolView(1).setKind(1);
  style->getSymbolView(1).setChar('x');
  database->getDimStyleTable(kOdDgForWrite)->add(style.get());

  const auto d = odNew<OdDgDimAngleSize>();
  EXPECT_FALSE(d->applyDimStyle(style->getEntryId()));  // in no design
  for (int i = 0; i < 2; ++i) {
    OdDgDimPoint p;
    // The first point is placed by hand and must keep its mode. The second is centred and takes
    // the justification of the style.
    p.setModeCode(i ? p.kCenter : p.kManual);
    d->addPoint(p);
  }
  const OdDgDimTextFormat format;
  database->addElement(d.get());
  EXPECT_FALSE(d->applyDimStyle(77));
  // Works from here on because the dimension is in a database and the entry exists; each was
  // missing in one of the calls that returned false.
  ASSERT_TRUE(d->applyDimStyle(style->getEntryId()));
  EXPECT_EQ(d->getDimStyleEntryId(), style->getEntryId());
  EXPECT_EQ(d->getTextInfo().textHeight, 2);
  EXPECT_EQ(d->getTextInfo().textWidth, 0.5);  // neither has one
  EXPECT_EQ(d->getGeometry().extensionOffset, 0.5);
  EXPECT_EQ(d->getTextFormat().flags[format.kPrimaryFormat], 1u);
  EXPECT_EQ(d->getTextFormat().primaryAccuracy, 3u);  // decimals of an angle
  EXPECT_EQ(d->getPoint(0).getModeCode(), OdDgDimPoint::kManual);
  EXPECT_EQ(d->getPoint(1).getModeCode(), OdDgDimPoint::kRight);
  EXPECT_EQ(d->getTextLocation(), 2);
  EXPECT_EQ(d->getFitMode(), 3);
  EXPECT_EQ(d->getTool(kDimRightTerminator), uint32_t(kDimDot));
  EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->getLowerValue(), 0.5);
  EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->getTextHeight(), 1);
  EXPECT_EQ(d->getOption<OdDgDimOptionTerminators>()->getSymbolChar(kDimStroke), uint32_t('x'));
  EXPECT_FALSE(d->getOption<OdDgDimOptionPrefixSymbol>());

  // What the style doesn't say stays as it is.
  style->setPrimaryFormat(4);
  style->getSymbolView(1).setKind(0);
  ASSERT_TRUE(d->applyDimStyle(style->getEntryId()));
  EXPECT_EQ(d->getTextFormat().flags[format.kPrimaryFormat], 1u);
  EXPECT_TRUE(d->getOption<OdDgDimOptionTerminators>());

  const auto letters = OdDgTextStyleTableRecord::createObject();
  letters->setName("letters");
  database->getTextStyleTable(kOdDgForWrite)->add(letters.get());
  // The flag in the dimension is the opposite of the style's. Both ways are tried on the same
  // dimension, so it must be cleared as well as set.
  for (const bool isStacked : {true, false}) {
    letters->setStackedFractions(isStacked);
    d->setTextStyleEntryId(letters->getEntryId());
    EXPECT_EQ(d->getFlag(kDimFractionInText), !isStacked);
  }
}

// Styles count in the UORs of the default model.
TEST_F(Dimensions, WithoutAModelHaveTheSizesOfTheActiveOne) {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->initializeNewDatabase(true);
  const auto usual = database->getDefaultModelId().open<OdDgModel>(kOdDgForWrite);
  const auto active = OdDgModel::createObject();
  active->setName("Detail");
  database->getModelTable()->add(active);
  // The units are set before the height is converted, as the conversion uses them. The models
  // differ in the last number alone, so a height read with the units of the wrong one wouldn't
  // come out as 5.
  usual->setStorageUnit({1, 2, 1, 1, 1000});
  active->setStorageUnit({1, 2, 1, 1, 50000});
  const auto style = OdDgDimStyleTableRecord::createObject();
  style->setName("shop");
  style->setUseTextHeightFlag(true);
  style->setTextHeight(usual->convertWorkingUnitsToUORs(5));
  database->getDimStyleTable(kOdDgForWrite)->add(style.get());
  database->setActiveModelId(active->elementId());

  const auto d = odNew<OdDgDimSizeArrow>();
  // The dimension knows the database but belongs to no model, so the active one decides its units,
  // while the style's height is still read in those of the default model.
  d->setDatabase(database.get());
  d->applyDimStyle(*style);
  EXPECT_NEAR(d->getTextInfo().textHeight, 5, 1e-9);
}

}  // namespace
