// Rows and columns of cells. What they look like is a block, to which a table is a reference: its
// position is the upper left corner, and its rows run downwards.
//
//   table->setSize(2, 3);
//   table->cell(0, 0).text = "Doors";
//   table->mergeCells({0, 0, 0, 2});
//   block.appendOdDbEntity(table);
//   table->recomputeTableBlock();
#pragma once

#include <array>
#include <optional>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbMText.h"

class OdDbTable : public OdDbBlockReference {
  ODDB_DECLARE(OdDbTable, OdDbBlockReference)
  enum Side { kTop, kRight, kBottom, kLeft };
  struct GridLine {
    OdCmColor color{OdCmColor::kByBlock};
    OdDbObjectId linetype;  // null: by block
    int lineWeight = OdDb::kLnWtByBlock;
    bool visible = true;
    bool operator==(const GridLine& o) const;
  };
  struct Cell {
    OdString text;           // with the codes of a multi-line text
    OdDbObjectId textStyle;  // null: the table's
    OdCmColor textColor{OdCmColor::kByBlock};
    double textHeight = 0.18, rotation = 0;
    OdDbMText::AttachmentPoint alignment = OdDbMText::kTopLeft;
    OdDb::LineSpacingStyle lineSpacingStyle = OdDb::kAtLeast;
    double lineSpacingFactor = 1;
    std::optional<OdCmColor> background;
    std::array<double, 4> margins{};  // both by Side
    std::array<GridLine, 4> gridLines;
  };
  // Cells that are shown as one, with the text of the first, and in each row the background of the
  // first one there. Both ends count.
  struct Range {
    int minRow = 0, maxRow = 0, minColumn = 0, maxColumn = 0;
  };
  // A long table may be shown in pieces; merged rows stay together.
  struct Breaks {
    enum Flow { kToRight = 1, kDown = 2, kToLeft = 4, kUp = 8 };
    bool enabled = false;
    Flow flow = kToRight;
    double height = 0, spacing = 0;   // of a piece at most, and between two
    int topRows = 0, bottomRows = 0;  // that every piece repeats
  };

  // A table that was read from a file has no cells, only its block.
  int numRows() const { return int(rowHeights_.size()); }
  int numColumns() const { return int(columnWidths_.size()); }
  // All cells are empty then. eInvalidInput for none, or for more than a drawing may have.
  void setSize(int rows, int columns);

  // eInvalidIndex for a row or column that isn't there, eInvalidInput for sizes not above 0.
  const Cell& cell(int row, int column) const { return cells_[indexOf(row, column)]; }
  Cell& cell(int row, int column) { return cells_[indexOf(row, column)]; }
  double rowHeight(int row) const;
  void setRowHeight(int row, double height);
  double columnWidth(int column) const;
  void setColumnWidth(int column, double width);

  // False, and nothing changed: one of the cells is merged already.
  bool mergeCells(const Range& range);
  Range mergedRange(int row, int column) const;  // the cell alone where it isn't merged

  OdDbObjectId textStyle;
  Breaks breaks;

  // Draws the cells into a new block, which the table shows from now on. It must be in a database.
  void recomputeTableBlock();

  // A DXF file's table keeps the groups of its cells and goes back with them; everywhere else its
  // block is saved, which looks the same.
  const OdRxClass* saveAs(const OdDbFields& f) const override;

 private:
  size_t indexOf(int row, int column) const;

  std::vector<double> rowHeights_, columnWidths_;
  std::vector<Cell> cells_;  // row by row
  std::vector<Range> merges_;
  std::vector<int> mergeOfCell_;  // a place in merges_, or -1
};
