// Tables stay tables, cell by cell.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/TextContents.h"
#include "kit/database/OdDbTable.h"

namespace TD_DGN_IMPORT {

namespace {

using Cell = OdDgTableCellElement;

// A design aligns a text as it is read, a drawing by the sides of the cell.
OdDbMText::AttachmentPoint alignmentOf(uint32_t code, uint32_t orientation) {
  // Codes count down the columns: code / 3 is the column from the left, code % 3 the row from the
  // top. Code 5 gives right 0 and up -1, so 5 + 0 + 3 = 8, bottom centre. An unknown code counts
  // as 0, top left.
  if (code > 8) code = 0;
  int right = int(code / 3) - 1, up = 1 - int(code % 3);
  // A turned text carries its sides with it: top left becomes top right when turned clockwise, and
  // bottom left the other way. std::exchange hands out the old value, so neither side is worked
  // out from one already changed.
  if (orientation == Cell::kClockwise) right = std::exchange(up, -right);
  if (orientation == Cell::kCounterClockwise) right = -std::exchange(up, right);
  return OdDbMText::AttachmentPoint(OdDbMText::kMiddleCenter + right - 3 * up);
}

OdDbTable::Breaks::Flow flowOf(uint32_t breakPosition) {
  switch (breakPosition) {
    case OdDgTableBreak::kRight:
    case OdDgTableBreak::kManual:
      return OdDbTable::Breaks::kToRight;
    case OdDgTableBreak::kLeft:
      return OdDbTable::Breaks::kToLeft;
    case OdDgTableBreak::kAbove:
      return OdDbTable::Breaks::kUp;
    default:
      return OdDbTable::Breaks::kDown;
  }
}

// Fills one table that must already belong to a drawing, as the constructor takes the database
// from it. Both tables are held by reference and must outlive the object.
class TableConversion {
 public:
  TableConversion(const OdDgTableElement& from, OdDbTable& to)
      : from_(from), to_(to), drawing_(*to.database()) {}

  void convert() {
    if (const auto style =
            from_.database()->getTextStyleTable()->openRecord(from_.getTextStyleId()))
      to_.textStyle = OdDgnImportContext::current().getImportedObjectId(style->elementId());
    // The size comes first, since the loops below run over the new table's counts and reach its
    // cells by them.
    to_.setSize(int(from_.getRowCount()), int(from_.getColumnCount()));
    for (int row = 0; row < to_.numRows(); ++row)
      for (int column = 0; column < to_.numColumns(); ++column)
        convertCell(*from_.getCell(uint32_t(row), uint32_t(column)), to_.cell(row, column));
    convertSizes();
    convertMerges();
    convertBreaks();
  }

 private:
  OdCmColor colorOf(uint32_t index) const {
    return dgnColorIndexToCmColor(from_.database(), index);
  }

  // The edge comes by value, so the table's defaults are filled into a copy. They go in before
  // shownSymbology, which thus gets a complete look, and its result is what is translated for the
  // drawing.
  OdDbTable::GridLine gridLineOf(OdDgTableCellSymbology edge) const {
    edge.applyDefaults(from_.getDefaultEdgeColor(), from_.getDefaultEdgeLineStyle(),
                       from_.getDefaultEdgeWeight());
    SymbologyRecord look;
    look.color = edge.getColorIndex();
    look.lineStyle = edge.getLineStyleId();
    look.lineWeight = edge.getLineWeight();
    look = shownSymbology(from_, look);
    return {colorOf(look.color), lineStyleToLinetypeId(drawing_, from_.database(), look.lineStyle),
            dgnWeightToLineWeight(look.lineWeight), edge.getVisible()};
  }

  // A cell without text still gets its lines, margins and fill, and returns before alignment and
  // rotation are set.
  void convertCell(const Cell& cell, OdDbTable::Cell& to) {
    // Both from the top, clockwise.
    to.gridLines = {gridLineOf(cell.getEdge(Cell::kTop)), gridLineOf(cell.getEdge(Cell::kRight)),
                    gridLineOf(cell.getEdge(Cell::kBottom)), gridLineOf(cell.getEdge(Cell::kLeft))};
    to.margins = {cell.getTopMargin(), cell.getRightMargin(), cell.getBottomMargin(),
                  cell.getLeftMargin()};
    // A merge is filled as its first cell is, or has the stripes of its rows.
    const OdDgTableElementMerge merge = from_.getMerge(cell.getMergeIndex());
    const Cell& first = cell.isMerged() ? *from_.getCell(merge.firstRow, merge.firstColumn) : cell;
    if (first.isFilled())
      to.background = colorOf(first.getFillColor());
    else if (const auto stripe = from_.getAlternatingFill(cell.getRowIndex()))
      to.background = colorOf(*stripe);

    // Stays for cells without letters; getTableCellText replaces it once it has found a height.
    to.textHeight = from_.getBackupTextHeight();
    to.text = getTableCellText(cell, to);
    if (to.text.isEmpty()) return;
    uint32_t orientation = cell.getOrientation();
    // Settled before the alignment and the rotation, which depend on it: a vertical text with a
    // font of its own is turned clockwise instead.
    if (orientation == Cell::kVertical) {
      // A font that the text names itself has nothing vertical about it.
      if (to.text.contains("\\f", Qt::CaseInsensitive))
        orientation = Cell::kClockwise;
      else if (to_.textStyle)
        to.textStyle = verticalTextStyle();
    }
    to.alignment = alignmentOf(cell.getAlignment(), orientation);
    // Reading downwards is three quarters of a turn, reading upwards one quarter.
    if (orientation == Cell::kClockwise) to.rotation = 1.5 * kPi;
    if (orientation == Cell::kCounterClockwise) to.rotation = 0.5 * kPi;
    // Letters reach below the line that a drawing puts on the margin.
    const bool isTurned = to.rotation != 0;
    // The lines of a turned text run up or down the cell, so the sides above and below its letters
    // are the cell's left and right. Adding the same to both keeps a centred text in the middle.
    to.margins[isTurned ? OdDbTable::kLeft : OdDbTable::kTop] += cell.getTextDescent();
    to.margins[isTurned ? OdDbTable::kRight : OdDbTable::kBottom] += cell.getTextDescent();
  }

  // Gives the cell the height, style and colour from which the codes in the text set out, and the
  // distance of its lines.
  OdString getTableCellText(const Cell& cell, OdDbTable::Cell& to) const {
    const OdDgTextNode3dPtr node = cell.hasText() ? cell.getTextElement() : nullptr;
    if (!node) return {};
    const uint32_t color =
        from_.isTextColorFollowingDefault() ? from_.getDefaultEdgeColor() : from_.getTextColor();
    double height = 0;  // of the first letters: the node's own may be that of the table
    OdCmColor firstColor;
    // Level and colour are set for each text, since the contents are written from this same node
    // afterwards. The cell's own height and colour come from the first text with a height; the
    // return ends the turn of one text, not the loop.
    node->components()->forEachOf<OdDgText>(kOdDgForWrite, [&](OdDgText& text) {
      text.editHeader().levelEntryId = from_.getLevelEntryId();  // a copy: the level isn't in use
      if (!text.getColorFlag()) text.setColorIndex(color);
      if (height > kGeTol) return;
      height = std::fabs(text.getHeightMultiplier());
      firstColor = getTextColor(text);
    });
    // Without letters of any height the cell counts as empty and keeps the backup height. The
    // negated test also turns away a height that is not a number.
    if (!(height > kGeTol)) return {};
    MTextFormatState state;
    to.textHeight = height;
    to.textStyle = getTextNodeTextStyle(*node, height, drawing_, state);
    to.textColor = state.color = firstColor;
    std::tie(to.lineSpacingStyle, to.lineSpacingFactor) = lineSpacingOf(*node, height);
    return textNodeToMTextContents(*node, state, from_.getUnitScale());
  }

  // Derived from the table's style, not from the cell's, so that one serves all vertical cells. It
  // is made when first asked for and kept.
  OdDbObjectId verticalTextStyle() {
    if (verticalStyle_) return verticalStyle_;
    const auto& base = *to_.textStyle.get<OdDbTextStyleTableRecord>();
    OdGiTextStyle style = giTextStyleOf(base);
    // Vertical writing needs a shape font in drawings, so the typeface gives way to a font file.
    style.typeface.clear();
    style.fileName = "txt.shx";
    style.vertical = true;
    verticalStyle_ = drawing_.recordNamed(
        OdDbFields::kTextStyles,
        freeName(*drawing_.table(OdDbFields::kTextStyles), base.getName() + "_V"));
    applyGiTextStyle(style, *verticalStyle_.get<OdDbTextStyleTableRecord>());
    return verticalStyle_;
  }

  void convertSizes() {
    // Falls back in two steps: a row of height 0 takes the default row height, and 1 if that isn't
    // positive either.
    const auto sizeOr = [](double size, double usual) { return size > 0 ? size : usual; };
    for (int row = 0; row < to_.numRows(); ++row)
      to_.setRowHeight(row, sizeOr(from_.getRow(uint32_t(row))->getHeight(),
                                   sizeOr(from_.getDefaultRowHeight(), 1)));
    for (int column = 0; column < to_.numColumns(); ++column)
      to_.setColumnWidth(column, sizeOr(from_.getColumn(uint32_t(column))->getWidth(),
                                        sizeOr(from_.getDefaultColumnWidth(), 1)));
  }

  // A design's table has no merges that leave it or meet one another.
  void convertMerges() {
    for (uint32_t i = 0; i < from_.getMergeCount(); ++i) {
      const OdDgTableElementMerge m = from_.getMerge(i);
      // The range names the last row and column themselves: three rows from row 2 end at 2 + 3 - 1
      // = 4.
      to_.mergeCells({int(m.firstRow), int(m.firstRow + m.rowCount - 1), int(m.firstColumn),
                      int(m.firstColumn + m.columnCount - 1)});
    }
  }

  void convertBreaks() {
    if (!from_.getBreakType()) return;
    // Counts are cut to the rows there are: 5 headers in a table of 3 rows become 3. Titles and
    // headers are added in 64 bits, so that the sum can't wrap round before it is cut.
    const auto rows = [this](uint64_t count) {
      return int(std::min<uint64_t>(count, from_.getRowCount()));
    };
    OdDbTable::Breaks& breaks = to_.breaks;
    breaks.enabled = true;
    breaks.height = from_.getBreakLength();
    const uint32_t position = from_.getBreakPosition();
    const bool isManual = position == OdDgTableBreak::kManual;
    // Manual breaks take their distance from the default row height: 5 gives 10.
    breaks.spacing = isManual ? 2 * from_.getDefaultRowHeight() : from_.getBreakGap();
    breaks.flow = flowOf(position);
    if (from_.getRepeatHeaders())
      breaks.topRows = rows(uint64_t(from_.getTitleRowCount()) + from_.getHeaderRowCount());
    if (from_.getRepeatFooters()) breaks.bottomRows = rows(from_.getFooterRowCount());
  }

  const OdDgTableElement& from_;
  OdDbTable& to_;
  OdDbDatabase& drawing_;
  OdDbObjectId verticalStyle_;
};

class OdDgnTableElementImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgTableElement&>(element);
    // Without rows or columns there is no table. That is told: its records may be unreadable.
    if (!from.getRowCount() || !from.getColumnCount()) throw OdError(eInvalidInput);
    const auto table = odNew<OdDbTable>();
    // Must come before the conversion, which takes the drawing's database from the table.
    appendImportedEntity(from, table, owner);
    TableConversion(from, *table).convert();
    // Waits until cells, sizes, merges and breaks are all in place.
    table->recomputeTableBlock();
    const OdGeMatrix3d axes = from.getRotation();
    // The table is turned about its origin first and then moved. Normalised axes keep a scale in
    // the design's matrix out of the block.
    table->setBlockTransform(OdGeMatrix3d::translation(from.getOrigin().asVector()) *
                             rotationFromAxes(axes.axis(0).normal(), axes.axis(1).normal()));
  }
};

}  // namespace

void attachDgnTableElementsImport(OdDgnImportPEs& all) {
  all.attach<OdDgTableElement, OdDgnTableElementImportPE>();
}

}  // namespace TD_DGN_IMPORT
