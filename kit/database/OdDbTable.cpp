/*
 * Holds a grid of row heights, column widths and cells, together with the ranges of merged cells.
 * Cells lie row by row in one list; mergeOfCell_ runs parallel to it and gives each cell's place
 * in merges_, or -1. setSize() starts all of this afresh, and the accessors check their numbers
 * through indexOf().
 */
#include "kit/database/OdDbTable.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdDbTable)

namespace {

constexpr double kUsualRowHeight = 0.36, kUsualColumnWidth = 2.5;

// NaN is refused too. The throw comes before the caller stores anything.
double checkedSize(double size) {
  if (!(size > 0 && std::isfinite(size))) throw OdError(eInvalidInput);
  return size;
}

}  // namespace

bool OdDbTable::GridLine::operator==(const GridLine& o) const {
  return color == o.color && linetype == o.linetype && lineWeight == o.lineWeight &&
         visible == o.visible;
}

void OdDbTable::setSize(int rows, int columns) {
  // In 64 bits, since 65536 by 65536 would overflow an int before the limit is checked.
  const int64_t count = int64_t(rows) * columns;
  if (rows < 1 || columns < 1 || count > OdLimits::kTableCells) throw OdError(eInvalidInput);
  rowHeights_.assign(size_t(rows), kUsualRowHeight);
  columnWidths_.assign(size_t(columns), kUsualColumnWidth);
  cells_.assign(size_t(count), {});
  merges_.clear();
  mergeOfCell_.assign(size_t(count), -1);
}

size_t OdDbTable::indexOf(int row, int column) const {
  if (row < 0 || row >= numRows() || column < 0 || column >= numColumns())
    throw OdError_InvalidIndex();
  return size_t(row) * columnWidths_.size() + size_t(column);
}

double OdDbTable::rowHeight(int row) const {
  // Called for its range check; the result isn't needed.
  indexOf(row, 0);
  return rowHeights_[size_t(row)];
}

void OdDbTable::setRowHeight(int row, double height) {
  indexOf(row, 0);
  rowHeights_[size_t(row)] = checkedSize(height);
}

double OdDbTable::columnWidth(int column) const { return columnWidths_[indexOf(0, column)]; }

void OdDbTable::setColumnWidth(int column, double width) {
  columnWidths_[indexOf(0, column)] = checkedSize(width);
}

bool OdDbTable::mergeCells(const Range& range) {
  if (range.minRow > range.maxRow || range.minColumn > range.maxColumn)
    throw OdError(eInvalidInput);
  std::vector<size_t> inside;
  for (int row = range.minRow; row <= range.maxRow; ++row)
    for (int column = range.minColumn; column <= range.maxColumn; ++column) {
      inside.push_back(indexOf(row, column));
      if (mergeOfCell_[inside.back()] >= 0) return false;
    }
  // A second pass, so that a refusal above leaves the table untouched. The size before push_back
  // is the index that the range gets.
  for (size_t index : inside) mergeOfCell_[index] = int(merges_.size());
  merges_.push_back(range);
  return true;
}

OdDbTable::Range OdDbTable::mergedRange(int row, int column) const {
  const int merge = mergeOfCell_[indexOf(row, column)];
  return merge < 0 ? Range{row, row, column, column} : merges_[size_t(merge)];
}

// The table keeps its own class in DXF files when it holds unknown groups and the target release
// is no older than the original one; otherwise it is saved as a block reference.
const OdRxClass* OdDbTable::saveAs(const OdDbFields& f) const {
  const bool isWhole =
      f.dxf() && !unknownGroups().empty() && f.since(f.database()->originalVersion());
  return isWhole ? rxClass() : OdDbBlockReference::rxClass();
}
