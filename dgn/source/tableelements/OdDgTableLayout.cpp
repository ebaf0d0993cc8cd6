// Where the rows of a table stand: one placement for drawing, extents and exploding.
#include <numeric>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/tableelements/OdDgTableElement.h"

namespace {

using Rows = std::vector<uint32_t>;
using Table = OdDgTableElement;

double heightOf(const Table& table, const Rows& rows) {
  double height = 0;
  for (uint32_t row : rows) height += table.getRow(row)->getHeight();
  return height;
}

// Without repeated rows, two rows are enough for a break. With them, only the rows that aren't
// repeated can be shared out, and at least two of those must be left: 5 rows with a title, a
// header and a footer, all repeated, leave 2 and may break, while 4 such rows leave 1 and don't.
bool shouldBreak(const Table& table) {
  if (!table.getBreakType() || table.getRowCount() < 2) return false;
  if (!table.getRepeatHeaders() && !table.getRepeatFooters()) return true;
  uint32_t rest = table.getRowCount() - table.getTitleRowCount();
  if (table.getRepeatHeaders()) rest -= table.getHeaderRowCount();
  if (table.getRepeatFooters()) rest -= table.getFooterRowCount();
  return rest > 1;
}

// Tells whether a merged cell of this row reaches into the row below, which then has to stay in
// the same piece. A merge of 3 rows from row 2 on ends before row 5, so rows 2 and 3 give true and
// row 4 gives false.
bool isMergedWithNext(const Table& table, uint32_t row) {
  for (const OdDgTableCellElementPtr& cell : table.cellsOf(OdDgTableStrip::kRows, row)) {
    const OdDgTableElementMerge merge = table.getMerge(cell->getMergeIndex());
    if (cell->isMerged() && row + 1 < merge.firstRow + merge.rowCount) return true;
  }
  return false;
}

struct Piece {
  Rows rows;
  OdGePoint3d corner;  // the upper left one
  double height = 0;
};

std::vector<Piece> placePieces(const Table& table) {
  const OdGeVector3d x = table.getRotation().axis(0), y = table.getRotation().axis(1);
  const double width = table.getWidth(), gap = table.getBreakGap();
  std::vector<Piece> pieces;
  for (Rows& rows : table.breakTable()) {
    const double height = heightOf(table, rows);
    OdGePoint3d corner = pieces.empty() ? table.getOrigin() : pieces.back().corner;
    if (!pieces.empty()) {
      // Steps lead from the corner of the piece before. Going up takes this piece's own height, as
      // its corner is the upper left one; going down takes the height of the piece before. With a
      // width of 10 and a gap of 2, position 0 puts the corners at 0, 12 and 24 along x. A
      // position past the list adds no step.
      const OdGeVector3d steps[] = {x * (gap + width), -x * (gap + width), y * (gap + height),
                                    -y * (gap + pieces.back().height),
                                    x * (2 * table.getDefaultRowHeight() + width)};
      if (table.getBreakPosition() < std::size(steps)) corner += steps[table.getBreakPosition()];
    }
    pieces.push_back({std::move(rows), corner, height});
  }
  return pieces;
}

// Tells of each cell where its upper left corner is, and whether its row is the first of a piece.
template <class Each>
void placeCells(const Table& table, Each each) {
  const OdGeVector3d x = table.getRotation().axis(0), y = table.getRotation().axis(1);
  for (const Piece& piece : placePieces(table)) {
    double down = 0;
    // A reference, since the row's address in the vector tells below whether it is the first; the
    // address of a copy would never match.
    for (const uint32_t& row : piece.rows) {
      double right = 0;
      for (const OdDgTableCellElementPtr& cell : table.cellsOf(OdDgTableStrip::kRows, row)) {
        each(*cell, piece.corner + x * right - y * down, &row == &piece.rows.front());
        right += cell->getWidth();
      }
      down += table.getRow(row)->getHeight();
    }
  }
}

}  // namespace

// Sorts the rows into headers, footers and groups, fills pieces with groups up to the break
// length, and puts the footers on last. With rows of height 1, one repeated header, eight more
// rows and a break length of 5, it gives two pieces, each of the header and four rows.
std::vector<Rows> OdDgTableElement::breakTable() const {
  Rows all(getRowCount());
  std::iota(all.begin(), all.end(), 0);
  if (!shouldBreak(*this)) return {all};

  Rows headers, footers;
  std::vector<Rows> groups;  // that stay together
  bool isGroupOpen = false;
  for (uint32_t row : all) {
    using namespace OdDgTableRegion;
    const uint32_t kind = getRow(row)->getRegionKind();
    if (getRepeatHeaders() && (kind == kTitleRow || kind == kHeaderRow)) {
      headers.push_back(row);
    } else if (getRepeatFooters() && kind == kFooterRow) {
      footers.push_back(row);
    } else {
      // A merge that reaches down keeps the group open, so merges that overlap chain their rows
      // into one group.
      if (!isGroupOpen) groups.emplace_back();
      groups.back().push_back(row);
      isGroupOpen = isMergedWithNext(*this, row);
    }
  }

  const double repeatedHeight = heightOf(*this, headers) + heightOf(*this, footers);
  // Without repeated rows this is 0, and the limit below never stops a break.
  const uint64_t repeatedCells = (headers.size() + footers.size()) * (getColumnCount() + 1);
  std::vector<Rows> pieces = {headers};
  double height = repeatedHeight;
  for (const Rows& group : groups) {
    // The first group never opens a piece, as that would leave one of nothing but repeated rows
    // before it. A group higher than the break length isn't split; it goes in whole.
    const double groupHeight = heightOf(*this, group);
    // Repeating makes no more cells than a table may have.
    if (&group != &groups.front() && getBreakLength() < height + groupHeight &&
        pieces.size() * repeatedCells <= OdDgLimits::kTableCells) {
      pieces.push_back(headers);
      height = repeatedHeight;
    }
    pieces.back().insert(pieces.back().end(), group.begin(), group.end());
    height += groupHeight;
  }
  for (Rows& piece : pieces) piece.insert(piece.end(), footers.begin(), footers.end());
  return pieces;
}

bool OdDgTableElement::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdGeVector3d x = getRotation().axis(0), y = getRotation().axis(1);
  placeCells(*this, [&](const OdDgTableCellElement& cell, const OdGePoint3d& corner, bool isFirst) {
    cell.draw(corner, x, y, draw, isFirst);
  });
  return true;
}

// The parts have the form, 2D or 3D, that the table has.
OdResult OdDgTableElement::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const OdGeVector3d x = getRotation().axis(0), y = getRotation().axis(1);
  std::vector<OdDgElementPtr> parts;
  placeCells(*this, [&](const OdDgTableCellElement& cell, const OdGePoint3d& corner, bool) {
    cell.explode(corner, x, y, parts);
  });
  for (const OdDgElementPtr& part : parts) into.push_back(part->convertTo(is3dElement()));
  return eOk;
}

OdResult OdDgTableElement::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  if (keepsItsRecords()) return eInvalidExtents;
  const OdGeVector3d across = getRotation().axis(0) * getWidth();
  for (const Piece& piece : placePieces(*this))
    for (const OdGePoint3d& left :
         {piece.corner, piece.corner - getRotation().axis(1) * piece.height}) {
      extents.addPoint(left);
      extents.addPoint(left + across);
    }
  return eOk;
}

// A 3D table that has to become 2D turns into a cell with its parts; in the other cases the table
// itself comes back.
OdDgElementPtr OdDgTableElement::convertTo(bool is3d) const {
  if (is3d || !is3dElement()) return this;
  const auto cell = OdDgCellHeader2d::createObject();
  cell->setDatabase(database());
  cell->setColorIndex(getDefaultEdgeColor());
  cell->editHeader().display.lineWeight = getDefaultEdgeWeight();  // whatever the file says
  cell->setLineStyleEntryId(getDefaultEdgeLineStyle());
  cell->setElementClass(getElementClass());
  cell->setLevelEntryId(getLevelEntryId());
  if (OdGeExtents3d box; getGeomExtents(box) == eOk)
    cell->setOrigin({(box.min.x + box.max.x) / 2, (box.min.y + box.max.y) / 2, 0});
  // The parts come in the form of this table, which is 3D here, so they are converted one by one.
  std::vector<OdDgElementPtr> parts;
  explode(parts);
  for (const OdDgElementPtr& part : parts) cell->add(part->convertTo2d());
  return cell;
}
