// The texts, multilines and line styles of real designs.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Checks the handling of texts, nodes, multilines and line styles against sample designs. Each
// test has allOf read a file into design and collect the elements of one class, then lays them out
// again, measures, explodes or draws them and compares the result with what the file held. A
// further call of allOf puts another database into design, so a loop over files finishes with one
// before it reads the next. The module is declared before design and is therefore destroyed after
// it.
struct RealTexts : testing::Test {
  DgnModule module;
  OdDgDatabasePtr design;

  // At any depth.
  template <class T>
  std::vector<OdSmartPtr<T>> allOf(const QString& path) {
    design = OdDgDatabase::createObject();
    design->readFile(path);
    std::vector<OdSmartPtr<T>> found;
    // A lambda cannot name itself, so the recursion goes through a std::function. An element is
    // tested before its components, so a match inside another match is found too, after the outer
    // one.
    const std::function<void(OdDgElement&)> visit = [&](OdDgElement& e) {
      if (const auto wanted = T::cast(&e)) found.push_back(wanted);
      if (e.components()) e.components()->forEach(kOdDgForWrite, visit);
    };
    design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
      for (auto i = model.createGraphicElementsIterator(); !i->done(); i->step())
        visit(*i->item().openElement(kOdDgForWrite));
    });
    return found;
  }
};

TEST_F(RealTexts, NodesAreLaidOutAsTheirFilesHaveThem) {
  for (const char* name : {"dgn/text-nodes.dgn", "dgn/schematic.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    for (const auto& node : allOf<OdDgTextNode>(path)) {
      std::vector<std::pair<OdDgTextPtr, OdGePoint3d>> lines;
      node->components()->forEachOf<OdDgText>(
          kOdDgForRead, [&](OdDgText& text) { lines.emplace_back(&text, text.getOrigin()); });
      node->layoutLines(int(node->getJustification()));
      // A centred line moves by half of what it is narrower in our font.
      const double height = node->getHeightMultiplier();
      const double part = OdDgTextAnchor(int(node->getJustification())).along;
      double narrower = 0;
      for (const auto& [text, before] : lines)
        narrower = std::max(narrower, std::fabs(text->getTextWidth() - text->measureText().width));
      for (const auto& [text, before] : lines) {
        // The inverse axes turn the movement into the node's own directions, so x runs along the
        // lines even if the node is rotated.
        const OdGeVector3d moved = node->getAxes().inverse() * (text->getOrigin() - before);
        EXPECT_NEAR(moved.x, 0, part * narrower + height / 4) << qPrintable(text->getText());
        EXPECT_NEAR(moved.y, 0, height / 50) << qPrintable(text->getText());
      }
    }
  }
}

// The texts of this one have no width but that of their ranges.
TEST_F(RealTexts, RangesTellLengths) {
  REQUIRE_SAMPLE(path, "dgn/font-fractions.dgn");
  int count = 0;
  for (const auto& text : allOf<OdDgText>(path)) {
    OdGeExtents3d range;
    // The extent in X is the length of a text just when it runs along X, so rotated ones are
    // skipped, and so are single letters.
    if (text->getAxes().axis(0).x < 1 || text->getText().size() < 2) continue;
    ASSERT_EQ(text->getElementRange(range), eOk);
    const OdDgModelPtr model = odDgModelOf(*text);
    EXPECT_NEAR(text->getTextWidth(), model->convertUORsToWorkingUnits(range.max.x - range.min.x),
                text->getHeightMultiplier() / 4)
        << qPrintable(text->getText());
    ++count;
  }
  // Without a lower bound the test would pass even if the filter above had skipped every text.
  EXPECT_GT(count, 100);
}

// The parts of a fraction are moved by offsets of their own.
TEST_F(RealTexts, FractionsStayWhenTheyAreLaidOutAgain) {
  REQUIRE_SAMPLE(path, "dgn/dimension-fractions.dgn");
  int count = 0;
  for (const auto& node : allOf<OdDgTextNode>(path)) {
    std::vector<std::pair<OdDgTextPtr, OdGePoint3d>> parts;
    node->components()->forEachOf<OdDgText>(kOdDgForRead, [&](OdDgText& text) {
      if (text.getFractionSection() && text.getOffsetFlag())
        parts.emplace_back(&text, text.getOrigin());
    });
    node->layoutLines(int(node->getJustification()));
    for (const auto& [text, before] : parts) {
      const OdGeVector3d moved = node->getAxes().inverse() * (text->getOrigin() - before);
      // The height alone is compared; a part may move along its line.
      EXPECT_NEAR(moved.y, 0, node->getHeightMultiplier() / 50) << qPrintable(text->getText());
      ++count;
    }
  }
  EXPECT_GT(count, 20);
}

TEST_F(RealTexts, TextsAndMultilinesExplode) {
  for (const char* name : {"dgn/text-nodes.dgn", "dgn/multilines.dgn", "dgn/note.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    for (const auto& e : allOf<OdDgGraphicsElement>(path)) {
      const auto text = OdDgText::cast(e);
      // A text is skipped if it is blank, any other element unless it is a multiline.
      if (text ? text->getText().trimmed().isEmpty() : !OdDgMultiline::cast(e)) continue;
      std::vector<OdDgElementPtr> parts;
      EXPECT_EQ(e->explode(parts), eOk) << name;
    }
  }
}

// Its preview shows three rails, and below them three lines of dashes and diamonds.
TEST_F(RealTexts, LineStylesAreStroked) {
  REQUIRE_SAMPLE(path, "dgn/line-styles.dgn");
  int rails = 0, dashed = 0;
  for (const auto& e : allOf<OdDgCurveElement>(path)) {
    double end = 0, length = 0;
    e->getEndParam(end);
    e->getDistAtParam(end, length);
    // The distance at the end parameter is the whole length. Closed and short curves are left out,
    // and below so are those drawn in fewer than ten pieces.
    if (e->isClosed() || length < 300) continue;
    const std::vector<Drawn> all = drawn(*e, design);
    if (all.size() < 10) continue;
    const auto isArea = [](const Drawn& d) { return d.kind == d.kPolygon; };
    // Dashes and diamonds come out as polygons, so one polygon among the pieces tells a dashed
    // line from a rail.
    ++(std::any_of(all.begin(), all.end(), isArea) ? dashed : rails);
  }
  EXPECT_EQ(rails, 3);
  EXPECT_EQ(dashed, 3);
}

}  // namespace
