// What a table looks like: backgrounds, grid lines and texts, piece by piece.
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbTable.h"

namespace {

using Rows = std::vector<int>;

Rows rowsBetween(int first, int end) {
  Rows rows;
  for (int row = first; row < end; ++row) rows.push_back(row);
  return rows;
}

double heightOf(const OdDbTable& table, const Rows& rows) {
  double height = 0;
  for (int row : rows) height += table.rowHeight(row);
  return height;
}

// A row and those that merges tie to it, up to a limit.
Rows groupAt(const OdDbTable& table, int first, int limit) {
  // The end of the loop moves while it runs, so ties are followed from row to row. With rows 2 to
  // 3 merged in one column and 3 to 5 in another, row 2 sets last to 3, row 3 sets it to 5, and
  // the group is 2 to 5.
  int last = first;
  for (int row = first; row <= last; ++row)
    for (int column = 0; column < table.numColumns(); ++column)
      last = std::max(last, table.mergedRange(row, column).maxRow);
  // Rows from the limit on are left out, since piecesOf adds the bottom rows itself. It calls with
  // first below the limit, so the group has at least one row and its back() may be taken.
  return rowsBetween(first, std::min(last + 1, limit));
}

// Hands out the rows group by group and opens a new piece when the next group doesn't fit. A group
// taller than breaks.height still gets a piece, alone between the repeated rows.
std::vector<Rows> piecesOf(const OdDbTable& table) {
  const OdDbTable::Breaks& breaks = table.breaks;
  const int count = table.numRows();
  // Clamped, so that counts beyond the table name no missing rows. If top and bottom rows leave
  // nothing between them, the table stays in one piece.
  const int first = std::clamp(breaks.topRows, 0, count),
            end = count - std::clamp(breaks.bottomRows, 0, count);
  if (!breaks.enabled || first >= end) return {rowsBetween(0, count)};

  const Rows top = rowsBetween(0, first), bottom = rowsBetween(end, count);
  const double repeated = heightOf(table, top) + heightOf(table, bottom);
  std::vector<Rows> pieces;
  // The bottom rows count from the start, though they are appended last. With a limit of 10, a top
  // and a bottom row of 1 each and others of 3, a piece reaches 2 + 3 + 3 = 8; one more row would
  // make 11 and opens the next piece.
  double height = 0;
  for (int row = first; row < end;) {
    const Rows group = groupAt(table, row, end);
    const double more = heightOf(table, group);
    if (pieces.empty() || height + more > breaks.height) {
      pieces.push_back(top);
      height = repeated;
    }
    pieces.back().insert(pieces.back().end(), group.begin(), group.end());
    height += more;
    row = group.back() + 1;
  }
  for (Rows& piece : pieces) piece.insert(piece.end(), bottom.begin(), bottom.end());
  return pieces;
}

// From the upper left corner of one piece to that of the next.
OdGeVector2d stepBetween(const OdDbTable& table, const Rows& one, const Rows& next) {
  const OdDbTable::Breaks& breaks = table.breaks;
  // Y grows upwards and the corners are upper ones: a step down has to clear the piece just drawn,
  // a step up the one that comes next, and their heights may differ.
  if (breaks.flow == breaks.kDown) return {0, -heightOf(table, one) - breaks.spacing};
  if (breaks.flow == breaks.kUp) return {0, heightOf(table, next) + breaks.spacing};
  double step = breaks.spacing;
  for (int column = 0; column < table.numColumns(); ++column) step += table.columnWidth(column);
  return {breaks.flow == breaks.kToLeft ? -step : step, 0};
}

class PiecePainter {
 public:
  // Keeps a reference to the rows, which must outlive the painter. x_ and y_ begin with the corner
  // and hold one value more than there are columns or rows, so that cell i lies between i and i +
  // 1: widths of 2 and 3 from 0 give 0, 2, 5.
  PiecePainter(const OdDbTable& table, const Rows& rows, const OdGePoint2d& corner,
               OdDbBlockTableRecord& block)
      : table_(table), rows_(rows), block_(block), x_{corner.x}, y_{corner.y} {
    for (int column = 0; column < table.numColumns(); ++column)
      x_.push_back(x_.back() + table.columnWidth(column));
    for (int row : rows) y_.push_back(y_.back() - table.rowHeight(row));
  }

  // The order is that of the entities in the block: backgrounds come first so that they don't
  // cover lines and texts.
  void draw() {
    drawBackgrounds();
    drawGrid();
    forEachCell([this](const OdDbTable::Cell& cell, const Box& box) { drawText(cell, box); });
  }

 private:
  struct Box {
    double left, right, top, bottom;
  };
  // A cell by its place in the piece.
  struct Place {
    int row, column;
  };

  int numRows() const { return int(rows_.size()); }
  // lineBetween and the loops over merged cells also ask for places one step outside the piece;
  // this check keeps them from reaching for a cell there.
  bool has(const Place& p) const {
    return p.row >= 0 && p.row < numRows() && p.column >= 0 && p.column < table_.numColumns();
  }
  const OdDbTable::Cell& cellAt(const Place& p) const {
    return table_.cell(rows_[size_t(p.row)], p.column);
  }
  // Two cells belong together if their ranges start at the same cell. The ranges are in rows of
  // the table, so places must go through rows_ first: neighbours in a piece, such as a repeated
  // top row and row 7, needn't be neighbours in the table.
  bool areMerged(const Place& a, const Place& b) const {
    if (!has(a) || !has(b)) return false;
    const OdDbTable::Range one = table_.mergedRange(rows_[size_t(a.row)], a.column);
    const OdDbTable::Range other = table_.mergedRange(rows_[size_t(b.row)], b.column);
    return one.minRow == other.minRow && one.minColumn == other.minColumn;
  }

  // Merged cells once, with the room of them all.
  template <class Each>
  void forEachCell(Each each) const {
    for (int row = 0; row < numRows(); ++row)
      for (int column = 0; column < table_.numColumns(); ++column) {
        const OdDbTable::Range range = table_.mergedRange(rows_[size_t(row)], column);
        // Only the first cell of a range goes on; the others are covered by its box.
        if (range.minRow != rows_[size_t(row)] || range.minColumn != column) continue;
        // The rows are counted within the piece and not taken from range.maxRow, which is a row of
        // the table. Columns need no such count, as every piece has them all.
        int end = row + 1;
        while (areMerged({row, column}, {end, column})) ++end;
        each(cellAt({row, column}), Box{x_[size_t(column)], x_[size_t(range.maxColumn) + 1],
                                        y_[size_t(row)], y_[size_t(end)]});
      }
  }

  // Whatever the cell leaves open is by block, so it follows the settings of the table as a
  // reference. The layer is the table's own.
  void append(const OdDbEntityPtr& entity, const OdCmColor& color,
              int lineWeight = OdDb::kLnWtByBlock, OdDbObjectId linetype = {}) {
    entity->setLayer(table_.layerId());
    entity->setColor(color);
    entity->setLineWeight(lineWeight);
    entity->setLinetype(linetype ? linetype : block_.database()->getLinetypeByBlockId());
    block_.appendOdDbEntity(entity);
  }

  void drawBackgrounds() {
    for (int row = 0; row < numRows(); ++row)
      for (int column = 0, end = 0; column < table_.numColumns(); column = end) {
        // Merged cells are joined along the row only, so a range of three rows gets three areas,
        // each with the color of its first cell in that row.
        for (end = column + 1; areMerged({row, column}, {row, end});) ++end;
        const std::optional<OdCmColor>& color = cellAt({row, column}).background;
        if (!color) continue;
        const double left = x_[size_t(column)], right = x_[size_t(end)];
        const double top = y_[size_t(row)], bottom = y_[size_t(row) + 1];
        const auto area = odNew<OdDbSolid>();
        area->setPointAt(0, {left, top, 0});
        area->setPointAt(1, {right, top, 0});
        // A solid takes its corners crosswise, the third below the first; going round the
        // rectangle would give a bow tie.
        area->setPointAt(2, {left, bottom, 0});
        area->setPointAt(3, {right, bottom, 0});
        append(area, *color);
      }
  }

  // The line between two neighbours, of which one may lie outside; null where none is seen.
  const OdDbTable::GridLine* lineBetween(const Place& before, const Place& after) const {
    // Each line has two cells that may describe it. The one below or to the right is asked first,
    // the other if that one is outside or hides its side, so a line vanishes only when neither
    // shows it.
    if (areMerged(before, after)) return nullptr;
    const bool isLevel = before.column == after.column;
    for (const auto& [place, side] :
         {std::pair(after, isLevel ? OdDbTable::kTop : OdDbTable::kLeft),
          std::pair(before, isLevel ? OdDbTable::kBottom : OdDbTable::kRight)})
      if (has(place) && cellAt(place).gridLines[side].visible)
        return &cellAt(place).gridLines[side];
    return nullptr;
  }

  // Along one line of the grid; parts that look alike become one line.
  template <class LineAt, class PointAt>
  void drawRuns(int count, LineAt lineAt, PointAt pointAt) {
    // With looks A, A, B and null, the lines run from 0 to 2 and from 2 to 3, and the last part
    // stays open. pointAt is asked for up to count, which is the far edge of the grid.
    for (int first = 0, end = 0; first < count; first = end) {
      const OdDbTable::GridLine* look = lineAt(first);
      end = first + 1;
      if (!look) continue;
      while (end < count && lineAt(end) && *lineAt(end) == *look) ++end;
      const auto line = odNew<OdDbLine>();
      line->setStartPoint(pointAt(size_t(first)));
      line->setEndPoint(pointAt(size_t(end)));
      append(line, look->color, look->lineWeight, look->linetype);
    }
  }

  void drawGrid() {
    // One line more than there are rows: the first and the last have a cell on one side only.
    for (int row = 0; row <= numRows(); ++row)
      drawRuns(
          table_.numColumns(),
          [&](int column) {
            return lineBetween({row - 1, column}, {row, column});
          },
          [&](size_t column) { return OdGePoint3d(x_[column], y_[size_t(row)], 0); });
    for (int column = 0; column <= table_.numColumns(); ++column)
      drawRuns(
          numRows(),
          [&](int row) {
            return lineBetween({row, column - 1}, {row, column});
          },
          [&](size_t row) { return OdGePoint3d(x_[size_t(column)], y_[row], 0); });
  }

  void drawText(const OdDbTable::Cell& cell, const Box& box) {
    // Written this way round, the test also turns away a height that is not a number.
    if (cell.text.isEmpty() || !(cell.textHeight > 0)) return;
    const double left = box.left + cell.margins[OdDbTable::kLeft],
                 right = box.right - cell.margins[OdDbTable::kRight];
    const double top = box.top - cell.margins[OdDbTable::kTop],
                 bottom = box.bottom + cell.margins[OdDbTable::kBottom];
    // The alignment tells a side of the cell: -1, 0 or 1 in either direction. A turned text hangs
    // there by another of its own sides.
    const OdGeVector2d side((cell.alignment - 1) % 3 - 1, 1 - (cell.alignment - 1) / 3);
    // The directions of the text's own base line and, by perpVector, of its upright, against which
    // the chosen side of the cell is measured.
    const OdGeVector2d along(std::cos(cell.rotation), std::sin(cell.rotation));
    const auto ownSide = [&](const OdGeVector2d& axis) {
      return std::clamp(int(std::lround(side.dot(axis))), -1, 1);
    };

    const auto text = odNew<OdDbMText>();
    text->setContents(cell.text);
    text->setTextStyle(cell.textStyle ? cell.textStyle : table_.textStyle);
    text->setTextHeight(cell.textHeight);
    text->setRotation(cell.rotation);
    text->setLineSpacingStyle(cell.lineSpacingStyle);
    text->setLineSpacingFactor(cell.lineSpacingFactor);
    // Side -1, 0 or 1 picks the left edge, the middle or the right edge within the margins, and
    // likewise from bottom to top.
    text->setLocation({(left + right + side.x * (right - left)) / 2,
                       (top + bottom + side.y * (top - bottom)) / 2, 0});
    // Attachment points count from 1 to 9 in rows of three from the top left. A text turned by 90
    // degrees at the middle right has side (1, 0), which is 0 along it and -1 along its upright: 5
    // + 0 + 3 = 8, bottom center, so its foot rests on the right edge.
    text->setAttachment(OdDbMText::AttachmentPoint(OdDbMText::kMiddleCenter + ownSide(along) -
                                                   3 * ownSide(along.perpVector())));
    append(text, cell.textColor);
  }

  const OdDbTable& table_;
  const Rows& rows_;
  OdDbBlockTableRecord& block_;
  std::vector<double> x_, y_;  // of the lines of the grid
};

}  // namespace

// Each call draws afresh, and the block shown before is not touched here. A table without cells
// yields one piece without rows, and so an empty block.
void OdDbTable::recomputeTableBlock() {
  if (!database()) throw OdError(eNoDatabase);
  auto& block = *database()->recordNamed(OdDbFields::kBlocks, "*U").get<OdDbBlockTableRecord>();
  block.setBlockFlags(OdDbBlockTableRecord::kAnonymous);
  setBlockTableRecord(block.objectId());
  const std::vector<Rows> pieces = piecesOf(*this);
  OdGePoint2d corner;
  for (size_t i = 0; i < pieces.size(); ++i) {
    // The corner adds up from piece to piece, as the heights of pieces can differ.
    if (i > 0) corner = corner + stepBetween(*this, pieces[i - 1], pieces[i]);
    PiecePainter(*this, pieces[i], corner, block).draw();
  }
}
