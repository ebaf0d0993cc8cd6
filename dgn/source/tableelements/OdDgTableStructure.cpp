// Rows, columns and merges of a table. Whatever is done to rows is done to columns alike: `index`
// is the row or column, `along` the place of a cell in it.
#include <algorithm>

#include "dgn/source/tableelements/OdDgTableElement.h"

namespace {

using Cell = OdDgTableCellElement;
using Merge = OdDgTableElementMerge;
using Direction = OdDgTableStrip::Direction;
// These values also pick the list in strips[direction], so a direction serves both as a flag and
// as an index.
constexpr Direction kRows = OdDgTableStrip::kRows, kColumns = OdDgTableStrip::kColumns;

Direction other(Direction d) { return d == kRows ? kColumns : kRows; }
Cell::Side sideBefore(Direction d) { return d == kRows ? Cell::kTop : Cell::kLeft; }
Cell::Side sideBehind(Direction d) { return d == kRows ? Cell::kBottom : Cell::kRight; }
uint32_t& firstOf(Merge& m, Direction d) { return d == kRows ? m.firstRow : m.firstColumn; }
uint32_t& countOf(Merge& m, Direction d) { return d == kRows ? m.rowCount : m.columnCount; }

// Whether that edge of one of its cells lies between two of them.
bool isInside(const Merge& m, const Cell& cell, Cell::Side side) {
  // The cell has to belong to the merge, since these unsigned differences would wrap for one above
  // or left of it.
  const uint32_t row = cell.getRowIndex() - m.firstRow;
  const uint32_t column = cell.getColumnIndex() - m.firstColumn;
  // Read by inside[side], so the entries must keep the order of the Cell::Side values. In a merge
  // of 2 rows, a cell of the first has row 0: its top is outline, its bottom lies inside.
  const bool inside[] = {row > 0, row + 1 < m.rowCount, column > 0, column + 1 < m.columnCount};
  return inside[side];
}

}  // namespace

// --- looking

OdDgTableRowElementPtr OdDgTableElement::getRow(uint32_t index) const {
  return index < getRowCount() ? strips(kRows)[index] : nullptr;
}

OdDgTableColumnElementPtr OdDgTableElement::getColumn(uint32_t index) const {
  return index < getColumnCount() ? strips(kColumns)[index] : nullptr;
}

OdDgTableCellElementPtr OdDgTableElement::getCell(uint32_t row, uint32_t column) const {
  return cellAt(kRows, row, column);
}

Cell* OdDgTableElement::cellAt(Direction direction, uint32_t index, uint32_t along) const {
  const uint32_t row = direction == kRows ? index : along;
  const uint32_t column = direction == kRows ? along : index;
  const std::vector<Cells>& cells = content().cells;
  // Null outside of the table. Callers count on that when they ask for index - 1 at index 0, which
  // wraps to the largest uint32_t and so finds no cell.
  return row < cells.size() && column < cells[row].size() ? cells[row][column].get() : nullptr;
}

// Collects until cellAt gives null. The index is checked first, as a bad one would otherwise look
// like a strip without cells.
OdDgTableElement::Cells OdDgTableElement::cellsOf(Direction direction, uint32_t index) const {
  if (index >= strips(direction).size()) throw OdError(eInvalidIndex);
  Cells cells;
  while (Cell* cell = cellAt(direction, index, uint32_t(cells.size()))) cells.push_back(cell);
  return cells;
}

double OdDgTableElement::getSizeOf(Direction direction, uint32_t first, uint32_t count) const {
  const Strips& all = strips(direction);
  double size = 0;
  // Comparing i - first with count, instead of i with first + count, keeps a very large count from
  // overflowing; it then means all that follow.
  for (size_t i = first; i < all.size() && i - first < count; ++i) size += all[i]->getSize();
  return size;
}

uint32_t OdDgTableElement::getRegionKind(Direction direction, uint32_t index) const {
  using namespace OdDgTableRegion;
  const OdDgTableSettings& s = settings();
  // The first test keeps all - count from wrapping: with more footers than strips, none is a
  // footer. Of 10 rows with 2 footers, rows 8 and 9 are.
  const auto isAmongLast = [&, all = strips(direction).size()](uint32_t count) {
    return count <= all && index >= all - count;
  };
  if (direction == kColumns)
    return index < s.headerColumns        ? kHeaderColumn
           : isAmongLast(s.footerColumns) ? kFooterColumn
                                          : kBody;
  if (index < s.titleRows) return kTitleRow;
  // The line above has returned for smaller indices, so the difference can't wrap. Where the
  // regions overlap in a short table, title goes before header and header before footer.
  if (index - s.titleRows < s.headerRows) return kHeaderRow;
  return isAmongLast(s.footerRows) ? kFooterRow : kBody;
}

// Goes by the index stored in each strip, so updateIndices has to run first whenever strips have
// moved.
void OdDgTableElement::updateRegionKinds() {
  for (Direction direction : {kRows, kColumns})
    for (const auto& strip : strips(direction))
      strip->setRegionKind(getRegionKind(direction, strip->getIndex()));
  forEachCell([this](Cell& cell) { cell.updateRegionKind(*this); });
}

void OdDgTableElement::updateIndices() {
  for (const Strips& all : content_.strips)
    for (uint32_t i = 0; i < all.size(); ++i) all[i]->setIndex(i);
  for (uint32_t row = 0; row < content_.cells.size(); ++row)
    for (uint32_t column = 0; column < content_.cells[row].size(); ++column) {
      content_.cells[row][column]->setRowIndex(row);
      content_.cells[row][column]->setColumnIndex(column);
    }
}

// --- inserting and removing

OdSmartPtr<OdDgTableStrip> OdDgTableElement::createStrip(Direction direction) {
  const bool isRow = direction == kRows;
  const OdSmartPtr<OdDgTableStrip> strip =
      (isRow ? OdDgTableRowElement::rxClass() : OdDgTableColumnElement::rxClass())->create();
  // The new strip has no cells yet, so there is no content minimum to keep.
  strip->applySize(isRow ? getDefaultRowHeight() : getDefaultColumnWidth(), false);
  strip->setTable(this);
  return strip;
}

void OdDgTableElement::insert(Direction direction, int32_t wanted) {
  Content& c = change();
  Strips& all = c.strips[direction];
  // A negative position becomes a huge unsigned one and is cut to the size, so -1 appends, as does
  // anything beyond the end.
  const auto index = uint32_t(std::min<size_t>(uint32_t(wanted), all.size()));
  all.insert(all.begin() + index, createStrip(direction));
  // A merge at or behind the new strip moves on, one around it grows. With firstRow 2 and rowCount
  // 3, inserting at 2 gives firstRow 3, at 4 gives rowCount 4, and at 5 changes nothing. This has
  // to precede the cells, because joinNewCell looks at the grown merge.
  for (Merge& merge : c.merges) {
    if (firstOf(merge, direction) >= index)
      ++firstOf(merge, direction);
    else if (index - firstOf(merge, direction) < countOf(merge, direction))
      ++countOf(merge, direction);
  }

  const auto count = uint32_t(c.strips[other(direction)].size());
  // A new row starts empty and gets its cells one by one from the left; a new column puts one cell
  // into each existing row.
  if (direction == kRows) c.cells.emplace(c.cells.begin() + index);
  for (uint32_t along = 0; along < count; ++along) {
    const uint32_t row = direction == kRows ? index : along;
    const uint32_t column = direction == kRows ? along : index;
    const OdDgTableCellElementPtr cell = Cell::createObject();
    cell->initialize(row, column, this, 0, 0, true);
    c.cells[row].insert(c.cells[row].begin() + column, cell);
    joinNewCell(direction, index, along);
  }
  // The cells behind the new strip still have their old indices up to here, and the region kinds
  // depend on the new ones.
  updateIndices();
  updateRegionKinds();
}

// It takes the edges of the two cells that it has come between, and their merge.
void OdDgTableElement::joinNewCell(Direction direction, uint32_t index, uint32_t along) {
  Cell& cell = *cellAt(direction, index, along);
  const Cell* before = cellAt(direction, index - 1, along);
  const Cell* behind = cellAt(direction, index + 1, along);
  if (before) cell.storeEdge(sideBefore(direction), before->getEdge(sideBehind(direction)));
  if (behind) cell.storeEdge(sideBehind(direction), behind->getEdge(sideBefore(direction)));
  // The indices are compared only when both cells are merged, since an unmerged cell has merge
  // index 0, just like those of the first merge.
  if (!before || !behind || !before->isMerged() || !behind->isMerged() ||
      before->getMergeIndex() != behind->getMergeIndex())
    return;

  // Never the origin: a cell of the same merge stands before it.
  cell.setMergeState(Cell::kCovered);
  cell.setMergeIndex(before->getMergeIndex());
  // The edges across the direction still look like those of a free cell. For a row put into a
  // merge of two columns, this hides the right edge of the left cell and the left edge of the
  // right one.
  for (Cell::Side side : Cell::kSides) {
    OdDgTableCellSymbology edge = cell.getEdge(side);
    if (isInside(getMerge(cell.getMergeIndex()), cell, side)) edge.setVisible(false);
    cell.storeEdge(side, edge);
  }
}

void OdDgTableElement::remove(Direction direction, uint32_t index) {
  Content& c = change();
  Strips& all = c.strips[direction];
  // The last row or column stays, so a removal never leaves a table without any.
  if (index >= all.size() || all.size() == 1) return;
  // Must come while the strip, the merges and all indices are still as they were, because it looks
  // at both neighbours and at the merges around them.
  closeEdges(direction, index);
  // Whoever still holds one of these cells, or the strip, then finds it without a table.
  for (const OdDgTableCellElementPtr& cell : cellsOf(direction, index)) cell->setTable(nullptr);
  all[index]->setTable(nullptr);
  all.erase(all.begin() + index);
  if (direction == kRows)
    c.cells.erase(c.cells.begin() + index);
  else
    for (Cells& row : c.cells) row.erase(row.begin() + index);

  // The reverse of insert: with firstRow 2 and rowCount 3, removing row 1 gives firstRow 1, while
  // removing row 2 or 4 gives rowCount 2. If the origin's row goes, the next one takes its place
  // at the same index.
  for (Merge& merge : c.merges) {
    if (index < firstOf(merge, direction))
      --firstOf(merge, direction);
    else if (index - firstOf(merge, direction) < countOf(merge, direction))
      --countOf(merge, direction);
  }
  // A merge shrunk to one cell or none is dropped. The product is taken in 64 bits so that large
  // counts can't wrap to a small one.
  const auto isNone = [](const Merge& m) { return uint64_t(m.rowCount) * m.columnCount <= 1; };
  c.merges.erase(std::remove_if(c.merges.begin(), c.merges.end(), isNone), c.merges.end());
  updateIndices();
  // Dropping merges shifts the indices of later ones, so all cells are marked afresh. It needs
  // updateIndices before it, as isInside reads the row and column of each cell.
  rebuildMerges();
  updateRegionKinds();
}

// Before a row or column goes: its neighbours will share one edge, or be at the table's border. An
// edge that has been hidden inside of a merge doesn't stay so.
void OdDgTableElement::closeEdges(Direction direction, uint32_t index) {
  const Cell::Side front = sideBefore(direction), back = sideBehind(direction);
  for (uint32_t along = 0; along < strips(other(direction)).size(); ++along) {
    Cell* before = cellAt(direction, index - 1, along);
    Cell* behind = cellAt(direction, index + 1, along);
    const auto isHidden = [this](const Cell* cell, Cell::Side side) {
      return cell && cell->isMerged() && isInside(getMerge(cell->getMergeIndex()), *cell, side);
    };
    // Both are found before any edge is stored. An edge is hidden here if the neighbour's merge
    // reaches into the strip that goes.
    const bool hiddenBefore = isHidden(before, back), hiddenBehind = isHidden(behind, front);
    if (!before || !behind) {
      if (hiddenBefore) before->storeEdge(back, getDefaultEdge());
      if (hiddenBehind) behind->storeEdge(front, getDefaultEdge());
    } else if (before->isMerged() && !hiddenBehind) {
      before->storeEdge(back, behind->getEdge(front));
    } else {
      behind->storeEdge(front, before->getEdge(back));
    }
  }
}

// --- merges

Merge OdDgTableElement::getMerge(uint32_t index) const {
  // Beyond the end it is a merge of one cell at 0, 0, not an error.
  return index < getMergeCount() ? content().merges[index] : Merge();
}

// As the merge with that index.
bool OdDgTableElement::canMerge(const Merge& m, uint32_t index) const {
  // Summed in 64 bits, so that a huge first row or count can't wrap and pass as being within the
  // table.
  if (!m.rowCount || uint64_t(m.firstRow) + m.rowCount > getRowCount()) return false;
  if (!m.columnCount || uint64_t(m.firstColumn) + m.columnCount > getColumnCount()) return false;
  for (uint32_t row = 0; row < m.rowCount; ++row)
    for (uint32_t column = 0; column < m.columnCount; ++column) {
      const Cell& cell = *content_.cells[m.firstRow + row][m.firstColumn + column];
      // Cells of the merge `index` don't stand in the way, so setMerge may overlap its own old
      // range. appendMerge passes the next free index, which no cell has, and so is refused by any
      // merged cell.
      if (cell.isMerged() && cell.getMergeIndex() != index) return false;
    }
  return true;
}

// Tells the cells, and hides or shows the edges between them. The outline stays as it is.
void OdDgTableElement::markMerge(uint32_t index, bool isMerged) {
  // The setters end the following of defaults, so inner edges keep these values when the table's
  // defaults change later, even after the merge is undone.
  OdDgTableCellSymbology inner;
  inner.setColorIndex(getDefaultEdgeColor());
  inner.setLineStyleId(getDefaultEdgeLineStyle());
  inner.setLineWeight(getDefaultEdgeWeight());
  inner.setVisible(!isMerged);
  // Works on the range that the list holds now. To undo a merge, call this before that entry is
  // changed or erased.
  const Merge& m = content_.merges[index];
  for (uint32_t row = 0; row < m.rowCount; ++row)
    for (uint32_t column = 0; column < m.columnCount; ++column) {
      Cell& cell = *content_.cells[m.firstRow + row][m.firstColumn + column];
      cell.setMergeState(!isMerged       ? Cell::kNotMerged
                         : row || column ? Cell::kCovered
                                         : Cell::kMergeOrigin);
      cell.setMergeIndex(isMerged ? index : 0);
      // Both cells at an inner edge store it. In a merge of 2 x 2 the origin changes its bottom
      // and right, the cell diagonally opposite its top and left.
      for (Cell::Side side : Cell::kSides)
        if (isInside(m, cell, side)) cell.storeEdge(side, inner);
    }
}

void OdDgTableElement::rebuildMerges() {
  forEachCell([](Cell& cell) {
    cell.setMergeState(Cell::kNotMerged);
    cell.setMergeIndex(0);
  });
  for (uint32_t i = 0; i < getMergeCount(); ++i) markMerge(i, true);
}

bool OdDgTableElement::appendMerge(const Merge& merge) {
  const uint32_t index = getMergeCount();
  // Refused merges leave the list and the cells alone. The table isn't opened for writing here;
  // addMerge does that first.
  if (!canMerge(merge, index)) return false;
  content_.merges.push_back(merge);
  markMerge(index, true);
  return true;
}

bool OdDgTableElement::addMerge(const Merge& merge) {
  change();
  return appendMerge(merge);
}

bool OdDgTableElement::setMerge(uint32_t index, const Merge& merge) {
  Content& c = change();
  // Checked before the old merge is undone, so a refusal leaves it as it was.
  if (index >= c.merges.size() || !canMerge(merge, index)) return false;
  markMerge(index, false);
  c.merges[index] = merge;
  markMerge(index, true);
  return true;
}

void OdDgTableElement::removeMergeAt(uint32_t index) {
  Content& c = change();
  if (index >= c.merges.size()) return;
  markMerge(index, false);
  c.merges.erase(c.merges.begin() + index);
  // Later merges have moved down by one: after merge 1 is removed, cells with 2 get 1. Those of
  // the removed one already have 0 from markMerge.
  forEachCell([=](Cell& cell) {
    if (cell.getMergeIndex() > index) cell.setMergeIndex(cell.getMergeIndex() - 1);
  });
}
