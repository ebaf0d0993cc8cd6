/*
 * Keeps the size, lock and index of a row or column and hands its size down to its cells. setSize
 * and setLock open a Change on the table first, while applySize does the work without one. A strip
 * without a table still takes a size but has no cells to pass it to.
 */
#include "dgn/source/tableelements/OdDgTableRowElement.h"

#include <algorithm>

#include "dgn/source/tableelements/OdDgTableElement.h"

ODRX_DEFINE(OdDgTableStrip)
ODRX_DEFINE(OdDgTableRowElement)
ODRX_DEFINE(OdDgTableColumnElement)

void OdDgTableStrip::setSize(double size) {
  const OdDgTableElement::Change change(table_);
  applySize(size, true);
}

void OdDgTableStrip::applySize(double size, bool keepContentMinimum) {
  const bool isRow = direction() == kRows;
  const auto cells = table_ ? table_->cellsOf(direction(), index_) : OdDgTableElement::Cells();
  size_ = std::max(size, 0.0);
  // Merged cells are passed over, so they can't force the strip to grow. The largest minimum has
  // to be known before the loop below gives every cell the same size.
  if (keepContentMinimum && table_ && table_->database())
    for (const OdDgTableCellElementPtr& cell : cells)
      if (!cell->isMerged())
        size_ = std::max(size_, isRow ? cell->getMinimumHeight() : cell->getMinimumWidth());
  for (const OdDgTableCellElementPtr& cell : cells)
    isRow ? cell->setHeight(size_) : cell->setWidth(size_);
  isModified_ = true;
}

void OdDgTableStrip::setLock(bool locked) {
  const OdDgTableElement::Change change(table_);
  isLocked_ = locked;
  isModified_ = true;
}

void OdDgTableStrip::scale(double factor) {
  size_ *= factor;
  fixedMinimum_ *= factor;
}

void OdDgTableStrip::fields(OdDgFiler& f) {
  f.u32(regionKind_);
  f.u32(index_);
  f.real(size_);
  f.real(fixedMinimum_);
  f.u8(isLocked_);
  f.u8(isModified_);
}

void OdDgTableStrip::copyFrom(const OdRxObject* source) {
  if (!source || source->isA() != isA()) return;
  OdDgTableElement* const table = table_;
  *this = *static_cast<const OdDgTableStrip*>(source);
  // The assignment also copies the source's table, so the strip's own is put back.
  table_ = table;
}

double OdDgTableRowElement::getWidth() const { return getTable() ? getTable()->getWidth() : 0; }

double OdDgTableColumnElement::getHeight() const {
  return getTable() ? getTable()->getHeight() : 0;
}
