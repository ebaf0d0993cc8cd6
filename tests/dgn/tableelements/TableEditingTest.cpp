// Tables that are changed, moved, copied and drawn.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/dgn/tableelements/TableFixture.h"

namespace {

using Merge = OdDgTableElementMerge;
using Pieces = std::vector<std::vector<uint32_t>>;
using Tables = TableDesign;

// Counts among the parts into which the table explodes. There each cell has its own edges, so an
// edge between two cells counts twice, unlike in a drawing.
size_t countOf(const OdDgTableElement& table, int type) {
  std::vector<OdDgElementPtr> parts;
  table.explode(parts);
  return size_t(std::count_if(parts.begin(), parts.end(),
                              [=](const auto& e) { return e->getElementType() == type; }));
}

// The first text of the first cell that has any, or null if none has. Each call explodes the table
// anew, so it shows the latest change.
OdDgTextPtr explodedText(const OdDgTableElement& table) {
  std::vector<OdDgElementPtr> parts;
  table.explode(parts);
  for (const OdDgElementPtr& part : parts)
    if (const auto node = OdDgTextNode::cast(part)) return textsOf(node).at(0);
  return nullptr;
}

// A merge is given as row, column, number of rows and number of columns. Each case starts from {1,
// 1, 2, 2} in a table of 4 rows and 3 columns.
TEST_F(Tables, MergesFollowTheRowsAndColumns) {
  struct Case {
    std::function<void(OdDgTableElement&)> edit;
    std::optional<Merge> merge;
  };
  // A row put in at the merge's first row moves it, one put in further inside makes it larger, and
  // one just behind it leaves it alone. Removals shrink it, and when a single cell is left, as
  // after the removal of a column and a row, the merge is gone.
  const Case cases[] = {{[](auto& t) { t.insertRow(1); }, Merge{2, 1, 2, 2}},
                        {[](auto& t) { t.insertRow(2); }, Merge{1, 1, 3, 2}},
                        {[](auto& t) { t.insertRow(3); }, Merge{1, 1, 2, 2}},
                        {[](auto& t) { t.insertColumn(2); }, Merge{1, 1, 2, 3}},
                        {[](auto& t) { t.removeColumn(0); }, Merge{1, 0, 2, 2}},
                        {[](auto& t) { t.removeRow(1); }, Merge{1, 1, 1, 2}},
                        {[](auto& t) { t.removeRow(2); }, Merge{1, 1, 1, 2}},
                        {[](auto& t) { t.removeColumn(2), t.removeRow(1); }, {}},
                        {[](auto& t) {
                           t.setMerge(0, {0, 0, 2, 2});
                         },
                         Merge{0, 0, 2, 2}},
                        {[](auto& t) { t.removeMergeAt(0); }, {}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto table = addTable(4, 3);
    ASSERT_TRUE(table->addMerge({1, 1, 2, 2}));
    c.edit(*table);
    EXPECT_EQ(table->getMergeCount(), c.merge ? 1u : 0u);
    const Merge m = c.merge.value_or(Merge());
    // Asked for a merge that isn't there, the table gives an empty one.
    EXPECT_EQ(table->getMerge(0), m);
    // Each cell has four edges to be seen, but for those inside of the merge.
    const size_t inside = m.rowCount * (m.columnCount - 1) + m.columnCount * (m.rowCount - 1);
    // An edge inside of the merge is missing from both cells beside it, hence the 2. With 5 rows,
    // 3 columns and a merge of 2 by 2, inside is 2 + 2 = 4, and 60 - 8 = 52 lines are left.
    EXPECT_EQ(countOf(*table, OdDgType::kLine),
              4 * table->getRowCount() * table->getColumnCount() - 2 * inside);
  }
}

TEST_F(Tables, RefuseWhatDoesNotFit) {
  const auto table = addTable(2, 2);
  ASSERT_TRUE(table->addMerge({0, 0, 1, 2}));
  // The first overlaps the merge at (0, 1), the second has no rows, and the third ends at 1 +
  // UINT32_MAX, which is 0 in 32 bits and would pass a plain comparison with the number of rows.
  for (const Merge& bad : {Merge{0, 1, 2, 1}, Merge{1, 0, 0, 1}, Merge{1, 1, UINT32_MAX, 1}})
    EXPECT_FALSE(table->addMerge(bad));
  // The area is free, but there is one merge only, so index 1 names none.
  EXPECT_FALSE(table->setMerge(1, {1, 0, 1, 2}));
  EXPECT_FALSE(table->getCell(2, 0));

  // Held on to while its row is removed, to see that a cell outlives its place in the table.
  const OdDgTableCellElementPtr gone = table->getCell(1, 0);
  table->removeRow(1);
  table->removeRow(0);
  // Two rows were to be removed, yet the last one stays: a table keeps at least one row.
  EXPECT_EQ(table->getRowCount(), 1u);
  // A cell without a table can still be changed. The change reaches no table, and the cell names
  // none.
  gone->setMarginMode(gone->kWideMargins);
  EXPECT_TRUE(gone->getTableId().isNull());
  // Open for reading, the table refuses an edit with an error, where a merge that doesn't fit just
  // gives false.
  table->downgradeToRead();
  EXPECT_THROW(table->insertRow(0), OdError);
}

TEST_F(Tables, RegionsAndTheirFills) {
  using namespace OdDgTableRegion;
  const auto table = addTable(6, 2);
  table->setTitleRowCount(1);
  table->setFooterRowCount(1);
  table->setHeaderColumnCount(1);
  // Takes away the footer itself. The last of the five rows left, row 4, is then the footer.
  table->removeRow(5);
  // This cell lies in the title row and in the header column, and the row wins.
  EXPECT_EQ(table->getCell(0, 0)->getRegionKind(), kTitleRow);
  EXPECT_EQ(table->getCell(1, 0)->getRegionKind(), kHeaderColumn);
  EXPECT_EQ(table->getCell(4, 1)->getRegionKind(), kFooterRow);

  table->setOddRowFillOn(true);
  // Stripes are counted within the body, rows 1 to 3, so its first and third row are the odd ones.
  // Each has two cells.
  EXPECT_EQ(countOf(*table, OdDgType::kShape), 4u);  // rows 1 and 3
  table->setEvenRowFillOn(true);
  table->addMerge({1, 0, 2, 2});
  // The merge covers an odd and an even row and shows a stripe for each. With the two cells of row
  // 3 that makes 4.
  EXPECT_EQ(countOf(*table, OdDgType::kShape), 4u);  // two stripes, and row 3
  table->getCell(1, 0)->setFillColor(5);
  // A colour of its own fills the merged cell as one shape in place of the two stripes.
  EXPECT_EQ(countOf(*table, OdDgType::kShape), 3u);
  table->setMerge(0, {0, 0, 2, 1});  // from the title into the body
  table->getCell(1, 0)->setFilled(false);
  // Five body cells lie outside of the merge, and the sixth shape is the stripe of its part in row
  // 1. That the covered cell (1, 0) is set to have no fill changes nothing, since the merge goes
  // by its first cell.
  EXPECT_EQ(countOf(*table, OdDgType::kShape), 6u);
}

TEST_F(Tables, DrawEachLineOnceUnlessAFillCoversIt) {
  struct Counter : OdGiGeometrySimplifier {
    int lines = 0;
    // An edge comes out as a polyline of two points. Anything with more points, such as the
    // outline of a fill, isn't counted.
    void polylineOut(int count, const OdGePoint3d*) override { lines += count == 2; }
  };
  const auto table = addTable(2, 2);
  const auto lines = [&] {
    Counter counter;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer(counter, &context).draw(*table);
    return counter.lines;
  };
  // Three lines across and three down, each in two parts: 12, where the four cells by themselves
  // have 16 edges.
  EXPECT_EQ(lines(), 12);
  table->getCell(1, 1)->setFillColor(2);
  // The filled cell shares two edges with its neighbours. Its fill would hide them if they were
  // drawn before it, so they come twice.
  EXPECT_EQ(lines(), 14);
}

TEST_F(Tables, BreakIntoPieces) {
  const auto table = addTable(6, 1);
  table->setHeaderRowCount(1);
  table->setFooterRowCount(1);
  table->addMerge({2, 0, 2, 1});
  table->setBreakType(1);
  table->setBreakLength(16);
  table->setBreakGap(3);
  // Rows are 4 high, so a length of 16 holds four. Without repeating, the pieces simply follow
  // each other, and the merge of rows 2 and 3 just fits into the first.
  EXPECT_EQ(table->breakTable(), (Pieces{{0, 1, 2, 3}, {4, 5}}));
  // The first piece is 16 high and stays at the origin, the second is 8 high and stands off by the
  // gap of 3. Beside it the width is 20 + 3 + 20 = 43; above it the top is at 3 + 8 = 11; below it
  // the bottom is at -16 - 3 - 8 = -27.
  const std::pair<uint32_t, std::array<double, 4>> boxes[] = {
      {OdDgTableBreak::kRight, {0, -16, 43, 0}},
      {OdDgTableBreak::kLeft, {-23, -16, 20, 0}},
      {OdDgTableBreak::kAbove, {0, -16, 20, 11}},
      {OdDgTableBreak::kBelow, {0, -27, 20, 0}}};
  for (const auto& [position, box] : boxes) {
    table->setBreakPosition(position);
    OdGeExtents3d e;
    table->getGeomExtents(e);
    EXPECT_EQ((std::array{e.min.x, e.min.y, e.max.x, e.max.y}), box);
  }
  table->setRepeatHeaders(true);
  table->setRepeatFooters(true);
  // Header and footer take 8 of the 16 in each piece, which leaves two rows. Row 1 and the merge
  // would need three, and a merge isn't split, so the first piece stays shorter and the merge
  // fills the second.
  EXPECT_EQ(table->breakTable(), (Pieces{{0, 1, 5}, {0, 2, 3, 5}, {0, 4, 5}}));
}

TEST_F(Tables, TextStandsWhereItsAlignmentSays) {
  const auto table = addTable(1, 1);
  const auto cell = table->getCell(0, 0);
  cell->setText("H");
  const OdDgText::Measures m = explodedText(*table)->measureText();
  // The part of a letter's cell that lies below the baseline.
  const double descent = m.cellHeight - m.height;
  // Adds the error in place to the error in direction, so both have to be right. It explodes the
  // table at each call and thus sees the alignment set last.
  const auto isAt = [&](const OdGePoint3d& origin, const OdGeVector3d& along) {
    const OdDgTextPtr text = explodedText(*table);
    return (text->getOrigin() - origin).length() + (text->getAxes().axis(0) - along).length() <
           1e-6;
  };
  // The origin is on the baseline. Down from the top come a margin of 0.2, the descent, which is
  // left free above as well, and the letter's height of 1. The margin at the side is 0.4.
  EXPECT_TRUE(isAt({0.4, -1.2 - descent, 0}, {1, 0, 0}));
  cell->setAlignment(4);
  // The middle of the cell is at (10, -2), and half the height of the letter below it is -2.5.
  EXPECT_TRUE(isAt({10 - m.width / 2, -2.5, 0}, {1, 0, 0}));
  cell->setAlignment(8);
  EXPECT_TRUE(isAt({19.6 - m.width, -3.8 + descent, 0}, {1, 0, 0}));
  cell->setAlignment(0);
  cell->setOrientation(cell->kClockwise);
  // Turned clockwise, the text starts in the upper right corner and runs down, so what was a
  // distance from the top is now one from the right: 20 - 1.2 - descent.
  EXPECT_TRUE(isAt({18.8 - descent, -0.4, 0}, {0, -1, 0}));
  table->transformBy(OdGeMatrix3d::rotation(M_PI / 2, {1, 0, 0}));
  // The turn about X takes Y to Z, and the text has to go with it in place and direction.
  EXPECT_TRUE(isAt({18.8 - descent, 0, -0.4}, {0, 0, -1}));
}

TEST_F(Tables, GrowWithTheirTextAndFollowTheirStyle) {
  const auto table = addTable(2, 2);
  table->addMerge({1, 0, 1, 2});
  table->getCell(1, 0)->setText(OdString(100, 'W'));
  // Text in a cell that is merged across columns widens none of them.
  EXPECT_EQ(table->getWidth(), 40);
  table->getCell(0, 0)->setText(OdString(100, 'W'));
  const double width = table->getColumn(0)->getWidth();
  EXPECT_GT(width, 50);
  // Less than the text needs, so the column keeps its width. The merged cell below it answers with
  // the width of this column and not with that of both.
  table->getColumn(0)->setWidth(1);
  EXPECT_EQ(table->getCell(1, 0)->getWidth(), width);

  table->insertColumn(-1);
  table->setTextStyleId(addStyle("Large", 2));
  // The new column has had no width set, so it follows the larger style. Column 1 was set to 20 by
  // the fixture and keeps that.
  EXPECT_NEAR(table->getColumn(2)->getWidth(), 21.6, 1e-9);
  EXPECT_EQ(table->getColumn(1)->getWidth(), 20);
}

TEST_F(Tables, ScaleWithTheirText) {
  const auto table = addTable(1, 1);
  table->getCell(0, 0)->setText("H");
  // Looks at the table in memory and at the one read back, since the scale must be in both alike.
  // The factors are relative to a table of 20 by 4 with letters of 1.
  const auto expectSize = [&](double x, double y) {
    const OdDgDatabasePtr again = throughFile();
    for (const OdDgTableElementPtr& t : {table, tablesOf(*again).at(0)}) {
      EXPECT_NEAR(t->getWidth(), 20 * x, 1e-6);
      EXPECT_NEAR(t->getHeight(), 4 * y, 1e-6);
      EXPECT_NEAR(explodedText(*t)->getLengthMultiplier(), x, 1e-5);
      EXPECT_NEAR(explodedText(*t)->getHeightMultiplier(), y, 1e-5);
    }
  };
  table->setAnnotationScale(0.1);
  expectSize(0.1, 0.1);
  table->setAnnotationScaleOn(false);
  // Switched off, the scale is kept but has no effect, so the sizes are the plain ones again.
  EXPECT_EQ(table->getAnnotationScale(), 0.1);
  expectSize(1, 1);
  // Turned, its width lies along Y.
  table->transformBy(OdGeMatrix3d::rotation(M_PI / 2, {0, 0, 1}));
  table->transformBy(OdGeMatrix3d::scaling({-3, 2, 1}));
  // The factor along Y is 2 and meets the width, the one along X is 3 and meets the height: 40 by
  // 12. The minus sign must not show up in any size.
  expectSize(2, 3);
  // The turn has taken the table's Y axis to -X, and the mirroring takes it on to +X. The
  // reflection is thus kept in the axes.
  EXPECT_NEAR(table->getRotation().axis(1).x, 1, 1e-9);
}

TEST_F(Tables, WhatIsChangedInOneThatHasBeenReadIsSaved) {
  addTable(2, 1)->getCell(0, 0)->setText("old");
  database = throughFile();
  OdDgTableCellSymbology heavy;
  heavy.setLineWeight(5);
  // Looks up the cell in whatever design database names at the moment. The table is held just
  // during the call, so a setter on the result has to reach the table by itself.
  const auto cell = [&] { return tablesOf(*database).at(0)->getCell(0, 0); };
  cell()->setBottomEdgeSymbology(heavy);  // the table isn't open
  database = throughFile();
  // An edge between two cells belongs to both: the bottom of the upper one is read as the top of
  // the lower one.
  EXPECT_EQ(tablesOf(*database).at(0)->getCell(1, 0)->getTopEdgeSymbology(), heavy);
  cell()->setAlignment(7);
  database = throughFile();
  // The alignment was changed in the cell alone, and the text node that is read back must have
  // followed it.
  EXPECT_EQ(cell()->getTextElement()->getJustification(), 13u);
  cell()->setTextElement(nullptr);
  database = throughFile();
  EXPECT_FALSE(cell()->getTextElement());
}

TEST_F(Tables, AnAbortedChangeIsTakenBack) {
  const auto table = addTable(2, 2);
  // A letter beyond ASCII and a mirrored placement, both of which have to come through the abort
  // and the file.
  table->getCell(0, 0)->setText("\u00c4");
  table->transformBy(OdGeMatrix3d::scaling({-1, 1, 1}));
  const std::string before = pictureOf(*table);
  database->startTransaction();
  table->getCell(0, 0)->setText("other");
  table->removeColumn(1);
  database->abortTransaction();
  // Compared twice, as the table in memory and what is saved of it could be taken back separately.
  EXPECT_EQ(pictureOf(*table), before);
  EXPECT_EQ(pictureOf(*tablesOf(*throughFile()).at(0)), before);
}

TEST_F(Tables, ACopyOntoATableLeavesNothingOfThat) {
  const auto source = addTable(1, 1), target = addTable(3, 3);
  target->getCell(0, 0)->setText("gone");
  // Gives the target records of its own nine cells. Any that outlived the copy would show up when
  // the file is read.
  target->writeToXAttributes();
  target->copyFrom(source);
  // The target was added second, so it is the second table found.
  EXPECT_EQ(pictureOf(*tablesOf(*throughFile()).at(1)), pictureOf(*source));
}

TEST_F(Tables, CopiesOfCellsAndRowsAreOfNoTable) {
  const auto table = addTable(2, 2);
  table->getCell(0, 0)->setText("Door");
  const auto cell = OdDgTableCellElement::createObject();
  const auto row = OdDgTableRowElement::createObject();
  cell->copyFrom(table->getCell(0, 0));
  row->copyFrom(table->getRow(0));
  EXPECT_EQ(row->getHeight(), 4);
  // From here on originals and copies are changed in turn, and neither may show in the other: the
  // copied cell still says "Door", and the table is still 2 * 4 = 8 high.
  table->getCell(0, 0)->setText("Gate");
  row->setHeight(9);
  EXPECT_EQ(textsOf(cell->getTextElement()).at(0)->getText(), "Door");
  EXPECT_FALSE(cell->getTable() || row->getTable());
  EXPECT_EQ(table->getHeight(), 8);
}

TEST_F(Tables, OneInACellIsThereToo) {
  const auto holder = OdDgCellHeader3d::createObject();
  holder->add(OdDgElementPtr(addTable(2, 1)->clone()));
  // The handle is what finds the cell again in the design that is read back, where the pointers of
  // this one are of no use.
  const uint64_t handle = model.open<OdDgModel>(kOdDgForWrite)->addElement(holder).getHandle();
  const OdDgDatabasePtr again = throughFile();
  const OdDgElementPtr read = again->getElementId(handle).openElement(kOdDgForWrite);
  read->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
  // Moving the holder passes through to the table inside of it, which must still open and keep its
  // two rows of 4.
  EXPECT_NEAR(read->components()->ids().at(0).open<OdDgTableElement>()->getHeight(), 8, 1e-9);
}

TEST_F(Tables, InAnotherDesignTheyNameItsStylesAndColours) {
  const auto table = addTable(1, 1);
  const OdCmColor teal = OdCmColor::rgb(1, 130, 131);
  table->setOddRowFillOn(true);
  table->setOddRowFillColor(getColorIndexByRgb(database, teal));
  table->getCell(0, 0)->setText("H");

  // From here on database is the new design, because addStyle and throughFile work on that member.
  // The old one is kept in source, as the table still lives there.
  const OdDgDatabasePtr source = std::exchange(database, odNew<OdDgDatabase>());
  database->initializeNewDatabase(true);
  // Takes up the number of the table's style, and the next line does the like for its colour. A
  // clone that kept the old numbers would then name the wrong entries.
  addStyle("Takes the number", 7);
  getColorIndexByRgb(database, OdCmColor::rgb(9, 8, 7));
  OdDgIdMapping mapping;
  source->cloneElementsToOwnerId({table->elementId()}, database->getActiveModelId(), mapping);
  const OdDgDatabasePtr again = throughFile();
  const auto copy = tablesOf(*again).at(0);
  EXPECT_NE(copy->getTextStyleId(), style);
  EXPECT_EQ(explodedText(*copy)->getTextStyleId(), copy->getTextStyleId());
  // Compared by its RGB value, as the index may well be another in this design.
  EXPECT_EQ(getColorByIndex(again, copy->getOddRowFillColor()).rgbValue(), teal.rgbValue());
}

TEST_F(Tables, BecomeACellIn2d) {
  const auto table = addTable(1, 1);
  table->getCell(0, 0)->setText("H");
  const OdDgCellHeader2dPtr flat = table->convertTo2d();
  // The cell gets its origin in the middle of the table, which is 20 wide and 4 high.
  EXPECT_EQ(flat->getOrigin(), (OdGePoint3d{10, -2, 0}));
  // Four edges and the text, which comes last and so lies over the lines.
  ASSERT_EQ(flat->components()->ids().size(), 5u);
  EXPECT_TRUE(flat->components()->ids().back().open<OdDgTextNode2d>());
}

}  // namespace
