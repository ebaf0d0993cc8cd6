// Table elements of designs as tables of drawings.
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbTable.h"
#include "tests/dgnimport/ElementImport.h"

namespace {

// Builds tables in a design, imports them and compares the tables of the drawing with what was set
// or with what the design itself measures. The fixture puts one text style into the design before
// a test body runs, and addTable gives that style to each table, so text sizes are known. Row
// heights and column widths go in as plain numbers and come out unchanged, while the sizes of the
// text style are converted to UORs first. Each test sets everything up, imports once and then
// reads the drawing.
class TableElementImport : public ElementImport {
 protected:
  TableElementImport() {
    style->setName("Lists");
    style->setHeight(model->convertWorkingUnitsToUORs(2));
    style->setWidth(model->convertWorkingUnitsToUORs(2));
    design->getTextStyleTable(kOdDgForWrite)->add(style);
  }
  // Rows of 10, columns of 40.
  OdDgTableElementPtr addTable(uint32_t rows, uint32_t columns) {
    // Rows and columns are added up to the asked counts, so whatever a new table already has is
    // counted in. The sizes come last because they need the rows and columns to exist.
    const auto table = add<OdDgTableElement>();
    table->setTextStyleId(style->getEntryId());
    while (table->getRowCount() < rows) table->insertRow(-1);
    while (table->getColumnCount() < columns) table->insertColumn(-1);
    for (uint32_t i = 0; i < rows; ++i) table->getRow(i)->setHeight(10);
    for (uint32_t i = 0; i < columns; ++i) table->getColumn(i)->setWidth(40);
    return table;
  }
  OdGeExtents3d extentsOf(const OdDbEntity& entity) const {
    OdGeExtents3d box;
    entity.getGeomExtents(box);
    return box;
  }

  // Exists before the constructor body runs, which fills it in and adds it to the design; addTable
  // asks for its entry id later.
  const OdDgTextStyleTableRecordPtr style = odNew<OdDgTextStyleTableRecord>();
};

TEST_F(TableElementImport, CellsKeepTextsFillsEdgesAndMerges) {
  const OdDgTableElementPtr from = addTable(4, 2);
  from->setOrigin({100, 200, 0});
  // The table hangs down from its origin, from (0, -40) to (80, 0). A quarter turn takes (x, y) to
  // (-y, x), so it ends up 40 wide and 80 high: x from 100 to 140, y from 200 to 280.
  from->setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  // The title takes no stripe and the stripes are counted after it, so rows 1 and 3 are the odd
  // ones and row 2 stays plain.
  from->setTitleRowCount(1);
  from->setOddRowFillOn(true);
  from->setOddRowFillColor(1);  // blue
  from->setDefaultEdgeSymbology(3, 0, 0);
  // Starts at row 2, column 0 and takes two rows and two columns, so cell (3, 1) reports row 2 as
  // the first of its range.
  from->addMerge({2, 0, 2, 2});
  from->getCell(0, 0)->setText("Doors");
  from->getCell(0, 0)->setAlignment(7);
  from->getCell(0, 1)->setText("T");
  from->getCell(0, 1)->setOrientation(OdDgTableCellElement::kCounterClockwise);
  from->getCell(1, 0)->setText("V");
  from->getCell(1, 0)->setOrientation(OdDgTableCellElement::kVertical);
  from->getCell(1, 1)->setFillColor(2);  // green
  OdDgTableCellSymbology hidden;
  hidden.setVisible(false);
  from->getCell(1, 1)->setRightEdgeSymbology(hidden);
  EXPECT_EQ(import(), 0);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const OdDbTable& table = *all<OdDbTable>().at(0);
  // The text may begin with formatting codes, so its end is what counts.
  EXPECT_THAT(table.cell(0, 0).text.toStdString(), testing::EndsWith("Doors"));
  EXPECT_NEAR(table.cell(0, 0).textHeight, 2, 1e-9);
  EXPECT_EQ(table.cell(0, 0).alignment, OdDbMText::kMiddleRight);
  EXPECT_EQ(table.cell(0, 1).alignment, OdDbMText::kBottomLeft);  // where the turned text begins
  // In a drawing, vertical writing belongs to the text style and not to the cell, so the cell
  // needs a second style made from the first.
  EXPECT_EQ(table.cell(1, 0).textStyle.get<OdDbTextStyleTableRecord>()->getName(), "Lists_V");
  EXPECT_FALSE(table.cell(0, 0).background);
  EXPECT_EQ(table.cell(1, 0).background, OdCmColor::index(5));
  EXPECT_EQ(table.cell(1, 1).background, OdCmColor::index(3));
  EXPECT_FALSE(table.cell(2, 0).background);
  // The merge has the stripe of its second row.
  const auto fills = all<OdDbSolid>(table.blockTableRecord());
  // Two cells of row 1 and the stripe inside the merge. Row 3 begins 3 * 10 below the top and is 2
  // * 40 wide, hence the corner (80, -30): the block is neither moved nor turned.
  ASSERT_EQ(fills.size(), 3u);
  EXPECT_NEAR(extentsOf(*fills[2]).max.distanceTo({80, -30, 0}), 0, 1e-6);
  EXPECT_EQ(table.cell(1, 1).gridLines[OdDbTable::kLeft].color, OdCmColor::index(1));
  EXPECT_FALSE(table.cell(1, 1).gridLines[OdDbTable::kRight].visible);
  EXPECT_EQ(table.mergedRange(3, 1).minRow, 2);
  EXPECT_EQ(table.mergedRange(0, 1).minColumn, 1);
  EXPECT_LT(extentsOf(table).min.distanceTo({100, 200, 0}), 1e-6);
  EXPECT_LT(extentsOf(table).max.distanceTo({140, 280, 0}), 1e-6);
}

TEST_F(TableElementImport, AViewMayShowThemInTheColourOfTheirLevel) {
  const OdDgLevelTableRecordPtr level = addLevel("Lists");
  level->setOverrideColorIndex(3);
  level->setUseOverrideColorFlag(true);
  const OdDgTableElementPtr from = addTable(1, 1);
  from->setLevelEntryId(level->getEntryId());
  from->getCell(0, 0)->setText("A");
  // All views are switched, so the result doesn't depend on which of them the import follows.
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [](OdDgView& view) { view.setLevelSymbologyFlag(true); });
  });
  EXPECT_EQ(import(), 0);
  const OdDbTable::Cell& cell = all<OdDbTable>().at(0)->cell(0, 0);
  EXPECT_EQ(cell.gridLines[OdDbTable::kTop].color, OdCmColor::index(1));
  EXPECT_EQ(cell.textColor, OdCmColor::index(1));
}

TEST_F(TableElementImport, LinesAndTabStopsKeepTheirDistances) {
  const OdDgTableElementPtr from = addTable(1, 1);
  OdDgCellTableElementSchema record;
  // The tab stop is given in UORs and has to arrive as 18 drawing units in the tab code of the
  // contents.
  record.setTextBlockList(readXmlPropertyList(
      OdString("<TextBlock><Paragraphs><StyleDelta><Set property=\"lineSpacingType\">atleast</Set>"
               "<Set property=\"lineSpacingValue\">1.5</Set></StyleDelta><Paragraph>"
               "<LayoutProperties><TabStops><TabStop value=\"%1\"/></TabStops></LayoutProperties>"
               "<Runs><Run><Content>A</Content></Run><Tab/><Run><Content>B</Content></Run></Runs>"
               "</Paragraph><Paragraph><Runs><Run><Content>C</Content></Run></Runs></Paragraph>"
               "</Paragraphs></TextBlock>")
          .arg(model->convertWorkingUnitsToUORs(18))));
  from->getCell(0, 0)->readCellDataRecord(record, {});
  EXPECT_EQ(import(), 0);
  const auto texts = all<OdDbMText>(all<OdDbTable>().at(0)->blockTableRecord());
  ASSERT_EQ(texts.size(), 1u);
  EXPECT_EQ(texts[0]->lineSpacingFactor(), 1.5);
  EXPECT_THAT(texts[0]->contents().toStdString(), testing::HasSubstr("\\pt 18;A\tB\\PC"));
}

TEST_F(TableElementImport, BrokenTablesStandWhereTheDesignDrawsThem) {
  std::vector<OdGeExtents3d> drawn;
  for (const uint32_t position :
       {OdDgTableBreak::kRight, OdDgTableBreak::kLeft, OdDgTableBreak::kAbove,
        OdDgTableBreak::kBelow, OdDgTableBreak::kManual}) {
    const OdDgTableElementPtr table = addTable(7, 1);
    // The heights add up to 6 * 10 + 14 = 74, more than twice the break length of 35.
    table->getRow(4)->setHeight(14);
    table->setHeaderRowCount(1);
    table->setRepeatHeaders(true);
    table->setBreakType(1);
    table->setBreakPosition(position);
    table->setBreakLength(35);
    table->setBreakGap(7);
    // The design's own layout is the reference, measured before the import. Table i of the drawing
    // is held against entry i, so the import has to keep the order of creation.
    table->getGeomExtents(drawn.emplace_back());
  }
  EXPECT_EQ(import(), 0);
  const auto tables = all<OdDbTable>();
  ASSERT_EQ(tables.size(), drawn.size());
  for (size_t i = 0; i < drawn.size(); ++i) {
    EXPECT_LT(extentsOf(*tables[i]).min.distanceTo(drawn[i].min), 1e-6) << i;
    EXPECT_LT(extentsOf(*tables[i]).max.distanceTo(drawn[i].max), 1e-6) << i;
  }
}

}  // namespace
