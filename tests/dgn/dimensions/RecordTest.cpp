// Dimensions through files, copies, undo, and transformations.
#include <gtest/gtest.h>

#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/elements/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

constexpr int kTypes[] = {1,  2,  3,  4,  5,  6,  7,  8,  9,  11, 12,
                          13, 14, 15, 16, 17, 18, 19, 50, 51, 52, 53};
constexpr int kOptionTypes[] = {1, 2, 3, 4, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18};

// With something in every field, and every kind of option and linkage.
OdDgDimensionPtr fullDimension(int type) {
  const OdDgDimensionPtr d = ElementClassMap::createElement(33, type);
  for (int i = 0; i < 3; ++i) {
    OdDgDimPoint p;
    p.position = {10.0 * i, 5, 0};
    p.offset1 = 7 + i;
    p.offset2 = 0.5 * i;
    p.setJustification(OdDgDimPoint::Justification(i + 2));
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
  for (double* distance : geometry.distances()) *distance = next += 0.25;
  geometry.hasMinimumLeader = false;
  d->setGeometry(geometry);
  d->setScaleFactor(2.5);
  d->setAltSymbology({3, 4, 5});
  d->setRotation(OdGeMatrix3d::rotation(0.3, OdGeVector3d::kZAxis));
  d->setFlag(kDimTextBox, 1);
  d->setFlag(kDimArrowheadMode, 2);
  d->setExtraFlag(kDimNoteFrame, 5);
  d->setFitMode(5);
  d->setTextLocation(2);
  d->setOrdinateValue(12.5);
  d->setOverallAngle(1);
  d->setToleranceAccuracy(true, 64);
  for (const int optionType : kOptionTypes) {
    const OdDgDimOptionPtr option = OdDgDimOption::createObject(optionType);
    if (const auto tolerance = OdDgDimOptionTolerance::cast(option)) tolerance->upperValue = 0.25;
    if (const auto units = OdDgDimOptionUnits::cast(option)) {
      units->masterUnit = unitDefinition(130);
      units->subUnit = unitDefinition(optionType == 9 ? 140 : 40);
    }
    if (const auto cells = OdDgDimOptionTerminators::cast(option)) {
      cells->setReplacement(kDimStroke, cells->kSymbol);
      cells->setSymbol(kDimStroke, 'x', 3);
    }
    d->setOption(option.get());
  }
  OdDgDimensionTextItemLinkage item;
  item.segmentNumber = 1;
  item.text = "item";
  d->addLinkage(&item);
  return d;
}

struct Dimensions : testing::Test {
  DgnModule module;
};

TEST_F(Dimensions, OfEveryKindComeBackFromAFile) {
  const OdDgDatabasePtr database = odNew<OdDgDatabase>(), other = odNew<OdDgDatabase>();
  OdDgElementListWriter writer;
  std::vector<OdDgDimensionPtr> written;
  for (const int type : kTypes) {
    written.push_back(fullDimension(type));
    database->addElement(written.back().get());
    writer.add(*written.back());
  }
  const OdDgOle2StoragePtr file = createCompoundFile();
  writer.write(*file, "Dgn^G");
  OdDgElementListReader reader(*other, [](const OdString& w) { ADD_FAILURE() << qPrintable(w); });
  const std::vector<OdDgElementPtr> again = reader.read(*file, "Dgn^G");
  ASSERT_EQ(again.size(), written.size());
  for (size_t i = 0; i < again.size(); ++i) {
    SCOPED_TRACE(kTypes[i]);
    ASSERT_EQ(again[i]->isA(), written[i]->isA());
    EXPECT_EQ(recordOf(*again[i]), recordOf(*written[i]));
    const auto d = OdDgDimension::cast(again[i]);
    EXPECT_EQ(d->getDimensionType(), kTypes[i]);
    EXPECT_EQ(d->getPoint(2).texts[1], written[i]->getPoint(2).texts[1]);
    EXPECT_EQ(d->getPoint(2).getText(OdDgDimPoint::kSecondarySecondTolerance), "text");
    EXPECT_EQ(d->getPoint(1).getText(OdDgDimPoint::kSecondary), "*");
    EXPECT_EQ(d->getPoint(1).getJustification(), OdDgDimPoint::kCenterOrEnd);
    EXPECT_EQ(d->getTextFormat().primaryAccuracy, 130u);
    EXPECT_FALSE(d->getGeometry().hasMinimumLeader);
    EXPECT_EQ(d->getGeometry().centerMarkSize, 2.25);
    EXPECT_EQ(d->getTextLocation(), 2);
    EXPECT_EQ(d->getFitMode(), 5);
    EXPECT_EQ(d->getToleranceAccuracy(true), 64u);
    EXPECT_FALSE(d->getToleranceAccuracy(false));
    EXPECT_NEAR(d->getOrdinateValue(), 12.5, 1e-12);
    EXPECT_EQ(d->getOverallAngle(), 1);
    EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->upperValue, 0.25);
    EXPECT_EQ(d->getOption<OdDgDimOptionPrimaryUnits>()->subUnit.label, "\"");
    EXPECT_EQ(d->getOption<OdDgDimOptionSecondaryUnits>()->subUnit.label, "mm");
    EXPECT_EQ(d->getOption<OdDgDimOptionTerminators>()->getSymbolFont(kDimStroke), 3u);
    EXPECT_EQ(d->getTextItems(1).size(), 1u);
  }
}

}  // namespace
