/*
 * Checks that a formatted text falls apart into simple texts, one for each run of a single format,
 * and that every one is drawn where the run stood in the whole. The layouts of the text renderer
 * serve as the reference.
 */
#include "proxies/RDwgTextProxy.h"

#include <gtest/gtest.h>

#include <QGuiApplication>

#include "host/entities/RTextRenderer.h"

namespace {
RTextBasedData text(const QString& contents) {
  RTextBasedData t;
  t.setText(contents);
  t.setTextHeight(5);
  t.setFontName("DejaVu Sans");
  t.setAlignmentPoint({100, 50});
  t.setPosition({100, 50});
  t.setAngle(0.5);
  t.setLayerId(7);
  // This differs from the alignment of the blocks, so the tests can tell a converted text from one
  // left alone.
  t.setVAlign(KV::VAlignBottom);
  return t;
}
}  // namespace

TEST(TextProxy, aRunOfEachFormatStandsWhereItWas) {
  // Fonts need an application.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  int argc = 1;
  char name[] = "test", *argv[] = {name, nullptr};
  const QGuiApplication application(argc, argv);

  // The height is changed outside the braces and so lasts into the second line, while font and
  // colour hold only within them.
  const RTextBasedData source = text("big \\H2.5;small\\P{\\fDejaVu Serif|b1|i0;\\C1;red}");
  const QList<RTextLayout> layouts = RTextRenderer(source).getTextLayouts();
  const QList<RTextBasedData> blocks = RDwgTextProxy().getSimpleTextBlocks(source);
  ASSERT_GE(blocks.size(), 3);
  ASSERT_EQ(blocks.size(), layouts.size());
  for (int i = 0; i < blocks.size(); ++i) {
    const RTextBasedData& block = blocks[i];
    EXPECT_TRUE(block.isSimple());
    EXPECT_EQ(block.getText(), layouts[i].text);
    EXPECT_EQ(block.getLayerId(), 7);
    EXPECT_EQ(block.getVAlign(), KV::VAlignBase);
    RBox drawn;
    for (const RPainterPath& path : block.getPainterPaths())
      if (path.getFeatureSize() > 0) drawn.growToInclude(path.getBoundingBox());
    EXPECT_TRUE(drawn.getCenter().equalsFuzzy(layouts[i].boundingBox.getCenter(), 1e-6)) << i;
  }
  EXPECT_EQ(blocks.first().getTextHeight(), 5);
  EXPECT_EQ(blocks.last().getTextHeight(), 2.5);
  EXPECT_EQ(blocks.last().getFontName(), "DejaVu Serif");
  EXPECT_TRUE(blocks.last().isBold());
  EXPECT_EQ(blocks.last().getColor(), RColor(255, 0, 0));

  // The middle run is a single blank in its own height, with nothing to draw. A block left at the
  // origin would be about 112 away.
  for (const RTextBasedData& block : RDwgTextProxy().getSimpleTextBlocks(text("a{\\H2.5; }b")))
    EXPECT_LT(block.getAlignmentPoint().getDistanceTo(source.getAlignmentPoint()), 20)
        << "blanks too";
}

TEST(TextProxy, aSimpleTextStaysAsItIs) {
  RTextBasedData source = text("one");
  source.setSimple(true);
  // One block comes back with its own alignment, not the base line; an empty text gives none.
  const QList<RTextBasedData> blocks = RDwgTextProxy().getSimpleTextBlocks(source);
  ASSERT_EQ(blocks.size(), 1);
  EXPECT_EQ(blocks[0].getVAlign(), KV::VAlignBottom);
  EXPECT_TRUE(blocks[0].getAlignmentPoint().equalsFuzzy({100, 50}));
  EXPECT_TRUE(RDwgTextProxy().getSimpleTextBlocks(text("")).isEmpty());
}
