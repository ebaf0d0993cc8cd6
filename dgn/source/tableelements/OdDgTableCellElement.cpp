/*
 * Keeps the state of one table cell (place, size, edges, margins, fill and text) and carries it to
 * and from the cell's record, a filer and other cells. The text has two forms, an XML block and a
 * text node. Reading fills the block and marks the node as pending; buildTextFromTextBlock has to
 * run before anything is measured, and buildTextBlockFromText before the block is written or
 * searched. Sizes and defaults come from the table, which may be null. The setters mark the cell
 * as modified, and reading its record clears that mark.
 */
#include "dgn/source/tableelements/OdDgTableCellElement.h"

#include <algorithm>

#include "dgn/source/tableelements/OdDgTableCellContentParser.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"

ODRX_DEFINE(OdDgTableCellElement)

using Change = OdDgTableElement::Change;

// --- its place

OdDgElementId OdDgTableCellElement::getTableId() const {
  return table_ ? table_->elementId() : OdDgElementId();
}

OdDgDatabase* OdDgTableCellElement::database() const {
  return table_ ? table_->database() : nullptr;
}

void OdDgTableCellElement::initialize(uint32_t row, uint32_t column, OdDgTableElement* table,
                                      double width, double height, bool applyDefaultEdges) {
  if (!table) return;
  table_ = table;
  row_ = row;
  column_ = column;
  // A width or height of about zero means that the column or row decides.
  width_ = std::fabs(width) > kGeTol ? width : table->getColumn(column)->getWidth();
  height_ = std::fabs(height) > kGeTol ? height : table->getRow(row)->getHeight();
  // Needs row_ and column_, so it comes after them.
  updateRegionKind(*table);
  margins_ = table->getDefaultMargins();
  marginMode_ = kDefaultMargins;
  mergeState_ = kNotMerged;
  orientation_ = kHorizontal;
  mergeIndex_ = alignment_ = fillColor_ = 0;
  isFilled_ = false;
  isModified_ = true;
  // Without the flag the edges stay as they were. The text isn't touched in either case.
  if (applyDefaultEdges) edges_.fill(table->getDefaultEdge());
}

void OdDgTableCellElement::updateRegionKind(const OdDgTableElement& table) {
  // The row decides first, and the column is asked only if the row belongs to the body. Where a
  // special row and a special column cross, the cell has the kind of the row.
  regionKind_ = table.getRegionKind(OdDgTableStrip::kRows, row_);
  if (regionKind_ == OdDgTableRegion::kBody)
    regionKind_ = table.getRegionKind(OdDgTableStrip::kColumns, column_);
}

// --- edges, margins and fill

void OdDgTableCellElement::setEdge(Side side, const OdDgTableCellSymbology& symbology) {
  const Change change(table_);
  // Beyond the first row or column the index wraps, and there is no cell.
  const uint32_t row = row_ + (side == kBottom) - (side == kTop);
  const uint32_t column = column_ + (side == kRight) - (side == kLeft);
  if (const auto neighbour = table_ ? table_->getCell(row, column) : nullptr) {
    // A line inside a merge isn't stored in either cell.
    if (isMerged() && neighbour->isMerged() && neighbour->mergeIndex_ == mergeIndex_) return;
    // Indexed by Side, so it depends on the order top, bottom, left, right. The line is stored on
    // both sides, as either cell may be the one that draws it.
    constexpr Side kFacing[] = {kBottom, kTop, kRight, kLeft};
    neighbour->storeEdge(kFacing[side], symbology);
  }
  storeEdge(side, symbology);
  isModified_ = true;
}

void OdDgTableCellElement::setMarginMode(uint32_t mode) {
  const Change change(table_);
  // Setting the same mode again returns here, so margins that differ from it are kept.
  if (std::exchange(marginMode_, mode) == mode) return;
  isModified_ = true;
  if (!table_) return;
  const Margins usual = table_->getDefaultMargins();
  if (mode == kNoMargins) margins_.fill(0);
  // Left takes the usual top margin and right the usual bottom one. With usual margins of 1 above
  // and below and 3 at the sides, narrow gives 1 all round and wide gives 4.
  if (mode == kNarrowMargins) margins_ = {usual[kTop], usual[kBottom], usual[kTop], usual[kBottom]};
  if (mode == kDefaultMargins) margins_ = usual;
  if (mode == kWideMargins) margins_.fill(usual[kTop] + usual[kLeft]);
  growToContent();
}

void OdDgTableCellElement::setFilled(bool filled) {
  const Change change(table_);
  isFilled_ = filled;
  isModified_ = true;
}

void OdDgTableCellElement::setFillColor(uint32_t color) {
  const Change change(table_);
  fillColor_ = color;
  // Choosing a colour also switches the fill on, while setFilled leaves the colour alone.
  isFilled_ = isModified_ = true;
}

// --- sizes

// Width and height of the text with the margins around it.
OdGeVector2d OdDgTableCellElement::getContentSize() const {
  // Must come first, since it brings textSize_ up to date.
  buildTextFromTextBlock();
  const double along = textSize_.width + margins_[kLeft] + margins_[kRight];
  // The descent counts twice because placedText leaves room for it both at the top and at the
  // bottom. With a text of 20 by 2, margins of 1 and a descent of 0.5 this is 5 and the length 22;
  // turned text swaps the two.
  const double across =
      textSize_.height + margins_[kTop] + margins_[kBottom] + 2 * textSize_.lastDescent;
  const bool isTurned = orientation_ == kClockwise || orientation_ == kCounterClockwise;
  return isTurned ? OdGeVector2d{across, along} : OdGeVector2d{along, across};
}

double OdDgTableCellElement::getMinimumHeight() const {
  // Asked before textNode_ is tested, because getContentSize builds a pending node. Without a node
  // the margins don't count and only the table's minimum is left.
  const double content = getContentSize().y;
  return std::max(table_ ? table_->getMinimumCellSize().y : 0, textNode_ ? content : 0);
}

double OdDgTableCellElement::getMinimumWidth() const {
  const double content = getContentSize().x;
  return std::max(table_ ? table_->getMinimumCellSize().x : 0, textNode_ ? content : 0);
}

void OdDgTableCellElement::growToContent() {
  if (!table_) return;
  const OdGeVector2d content = getContentSize();
  // The whole row or column is resized, not just this cell, and it only ever grows here.
  if (content.y > height_) table_->getRow(row_)->setHeight(content.y);
  if (content.x > width_) table_->getColumn(column_)->setWidth(content.x);
}

void OdDgTableCellElement::scale(double factor) {
  scaleMargins(factor, factor);
  // The measured text size is scaled along with the node, so the two still match without measuring
  // again.
  for (double* length :
       {&width_, &height_, &textSize_.width, &textSize_.height, &textSize_.lastDescent})
    *length *= factor;
  if (textNode_) textNode_->scale(factor);
}

void OdDgTableCellElement::scaleMargins(double x, double y) {
  for (Side side : kSides) margins_[side] *= side == kTop || side == kBottom ? y : x;
}

// --- its record

void OdDgTableCellElement::readCellDataRecord(const OdDgCellTableElementSchema& record,
                                              const FillMap& colorsByKey) {
  if (!table_) return;
  alignment_ = record.getAlign();
  orientation_ = record.getOrient();
  // A default margin isn't read and keeps its present value, so the table's defaults must already
  // be in place, as initialize leaves them.
  for (Side side : kSides)
    if (!record.isMarginDefault(side)) margins_[side] = record.getMargin(side);
  const auto isZero = [](double margin) { return std::fabs(margin) <= kGeTol; };
  const bool isUsualAcross = record.isMarginDefault(kTop) && record.isMarginDefault(kBottom);
  const bool isUsualAlong = record.isMarginDefault(kLeft) && record.isMarginDefault(kRight);
  // The record has no mode, so it is derived from the margins, and the order of the tests matters.
  // Margins of zero win even if they aren't the defaults. An own margin at the top or bottom means
  // wide; if only left or right is its own it is narrow, as that mode keeps the usual top and
  // bottom.
  marginMode_ = std::all_of(margins_.begin(), margins_.end(), isZero) ? kNoMargins
                : !isUsualAcross                                      ? kWideMargins
                : isUsualAlong                                        ? kDefaultMargins
                                                                      : kNarrowMargins;

  const auto fill = colorsByKey.find(record.getFillKey());
  // A key that isn't in the map leaves the cell unfilled, even if the record claims a fill.
  isFilled_ = record.hasFill() && fill != colorsByKey.end();
  if (isFilled_) fillColor_ = fill->second;

  hasText_ = record.hasTextBlock();
  textBlock_ = record.getTextBlockList();
  textNode_ = nullptr;
  textSize_ = {};
  // The node is built only when it is needed.
  isTextPending_ = !textBlock_.items.empty();
  isModified_ = isBlockStale_ = false;
}

bool OdDgTableCellElement::writeCellDataRecord(OdDgCellTableElementSchema& record,
                                               const FillMap& keysByColor) {
  if (!table_) return false;
  record.setRowIndex(row_);
  record.setColIndex(column_);
  bool hasOwnMargins = false;
  for (Side side : kSides) {
    const bool isDefault = std::fabs(margins_[side] - table_->getDefaultMargins()[side]) <= kGeTol;
    record.setMargin(side, margins_[side] / table_->getUnitScale(), isDefault);
    hasOwnMargins |= !isDefault;
  }
  // A colour without a key can't be stored, so the cell is written as unfilled with key 0.
  const auto key = keysByColor.find(fillColor_);
  record.setHasFill(isFilled_ && key != keysByColor.end());
  record.setFillKey(record.hasFill() ? key->second : 0);
  record.setAlign(alignment_);
  record.setOrient(orientation_);

  buildTextBlockFromText();
  record.setTextBlockList(textBlock_);
  record.setHasTextBlock(hasText_ && !textBlock_.items.empty());
  // False means that the record says nothing beyond the defaults: usual margins, no fill, no text,
  // and alignment and orientation both zero.
  return hasOwnMargins || isFilled_ || alignment_ || orientation_ || !textBlock_.items.empty();
}

// --- copies

void OdDgTableCellElement::fields(OdDgFiler& f) {
  // Reading and writing go through the same calls, so their order is the format. The table isn't
  // part of it.
  for (OdDgTableCellSymbology& edge : edges_) edge.fields(f);
  for (double& margin : margins_) f.real(margin);
  for (uint32_t* number : {&marginMode_, &alignment_, &orientation_, &mergeState_, &mergeIndex_,
                           &fillColor_, &regionKind_, &row_, &column_})
    f.u32(*number);
  for (bool* flag : {&isFilled_, &hasText_, &isModified_}) f.u8(*flag);
  f.real(width_);
  f.real(height_);

  // Only the block is filed, so it has to catch up with the node before writing.
  if (!f.reading()) buildTextBlockFromText();
  const bool isEmpty = f.reading() || textBlock_.items.empty();
  OdString xml = isEmpty ? OdString() : writeXmlPropertyList(textBlock_);
  f.terminatedText(xml);
  if (!f.reading()) return;
  textBlock_ = xml.isEmpty() ? OdDgXmlPropertyList() : readXmlPropertyList(xml, false);
  textNode_ = nullptr;
  textSize_ = {};
  isTextPending_ = !xml.isEmpty();
  isBlockStale_ = false;
}

void OdDgTableCellElement::copyFrom(const OdRxObject* source) {
  const auto other = cast(source);
  if (!other) return;
  // The assignment takes over the other cell's table as well, so this cell's own is put back
  // afterwards.
  OdDgTableElement* const table = table_;
  *this = *other;
  table_ = table;
  // Otherwise both cells would share one node, and scaling one would change the other.
  if (textNode_) textNode_ = textNode_->clone();
}

void OdDgTableCellElement::copySymbologyTo(OdDgReferenceVisitor& v) {
  using Visitor = OdDgReferenceVisitor;
  for (OdDgTableCellSymbology& edge : edges_) {
    uint32_t color = edge.getColorIndex(), lineStyle = edge.getLineStyleId();
    // An edge that follows the default has no reference of its own and isn't visited.
    if (!edge.getColorFollowsDefault() && odDgVisit(v, &Visitor::color, color)) {
      edge.setColorIndex(color);
      isModified_ = true;
    }
    if (!edge.getLineStyleFollowsDefault() && odDgVisit(v, &Visitor::lineStyle, lineStyle)) {
      edge.setLineStyleId(lineStyle);
      isModified_ = true;
    }
  }
  if (isFilled_) isModified_ |= odDgVisit(v, &Visitor::color, fillColor_);
  // References are looked for in the block alone, so it must be current. If one changes, the node
  // is marked to be built again from it.
  buildTextBlockFromText();
  if (visitTextBlockReferences(textBlock_, v)) isModified_ = isTextPending_ = true;
}
