/*
 * Adds to the records of a table what their property lists can't express: values that follow from
 * other values, and marks for those that are unset. Where a record overrides them, beforeWriting()
 * settles the marks and afterReading() puts usable values in place of what was unset. The two have
 * to agree, since a value left out by the first is worked out again by the second.
 */
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"

#include <algorithm>

#include "dgn/source/tableelements/OdDgTableValues.h"

ODRX_DEFINE(OdDgTableDataTableElementSchema)
ODRX_DEFINE(OdDgCellTableElementSchema)
ODRX_DEFINE(OdDgRowTableElementSchema)
ODRX_DEFINE(OdDgColumnTableElementSchema)
ODRX_DEFINE(OdDgMergeDataTableElementSchema)
ODRX_DEFINE(OdDgFillTableElementSchema)
ODRX_DEFINE(OdDgSymbologyTableElementSchema)
ODRX_DEFINE(OdDgEdgeRunTableElementSchema)

// --- the table

OdDgTableDataTableElementSchema::OdDgTableDataTableElementSchema()
    : OdDgTablePropertySchema(definition()) {
  setOddFillSet(false);
  setEvenFillSet(false);
}

OdGeMatrix3d OdDgTableDataTableElementSchema::getRotation() const {
  return OdGeMatrix3d::coordSystem({}, getRotationXColumn().asVector(),
                                   getRotationYColumn().asVector(),
                                   getRotationZColumn().asVector());
}

void OdDgTableDataTableElementSchema::setRotation(const OdGeMatrix3d& rotation) {
  // Counts on the three columns standing next to each other, in the order x, y, z, in the list of
  // properties.
  for (int i = 0; i < 3; ++i) setValue(kRotationXColumn + i, OdGePoint3d() + rotation.axis(i));
}

double OdDgTableDataTableElementSchema::usualBreakLength() const {
  // Rounds up: 7 rows of height 2 give 4 * 2 = 8.
  return std::ceil(getRowCount() / 2.0) * getDefaultRowHeight();
}

double OdDgTableDataTableElementSchema::usualBreakGap() const {
  const uint32_t position = getBreakPosition();
  return position == OdDgTableBreak::kAbove || position == OdDgTableBreak::kBelow
             ? getDefaultRowHeight() * 2
             : getDefaultColumnWidth() / 2;
}

void OdDgTableDataTableElementSchema::beforeWriting() {
  // First marks all as set, then unsets what has its usual value; the other way round, the loop
  // would undo the marks. The annotation scale, which stands before the row count, and the two
  // fills are left out, because their marks are choices made through setters.
  for (int property = kRowCount; property <= kTextSymbKey; ++property)
    if (property != kOddFillSymbKey && property != kEvenFillSymbKey) setUnset(property, false);
  unsetWhenUsual({kTitleRowCount,        kHeaderRowCount,      kFooterRowCount,
                  kHeaderColumnCount,    kFooterColumnCount,   kBreakType,
                  kBreakPosition,        kRepeatHeaders,       kRepeatFooters,
                  kDefaultCellAlignment, kTitleRowTextStyle,   kHeaderRowTextStyle,
                  kFooterRowTextStyle,   kHeaderColTextStyle,  kFooterColTextStyle,
                  kDataSourceProviderId, kBodyTextHeight,      kTitleRowTextHeight,
                  kHeaderRowTextHeight,  kFooterRowTextHeight, kHeaderColTextHeight,
                  kFooterColTextHeight,  kTextSymbKey});
  setUnset(kBreakLength, std::fabs(getBreakLength() - usualBreakLength()) <= kGeTol);
  setUnset(kBreakGap, std::fabs(getBreakGap() - usualBreakGap()) <= kGeTol);
}

void OdDgTableDataTableElementSchema::afterReading() {
  // Needs the row count and the default sizes, so it has to wait until the whole record is read.
  if (isUnset(kBreakLength)) setBreakLength(usualBreakLength());
  if (isUnset(kBreakGap)) setBreakGap(usualBreakGap());
  if (!isOddFillSet()) setOddFillSymbKey(0);
  if (!isEvenFillSet()) setEvenFillSymbKey(0);
}

// --- cells

OdDgCellTableElementSchema::OdDgCellTableElementSchema() : OdDgTablePropertySchema(definition()) {
  lastHeaderByte_ = 1;
  // Only the row and the column of a new cell count as set.
  for (int property = kFillKey; property <= kTextBlock; ++property) setUnset(property, true);
}

void OdDgCellTableElementSchema::setMargin(int side, double margin, bool isDefault) {
  // For a default margin just the mark changes, and the number given is ignored.
  setUnset(kMarginTop + side, isDefault);
  if (!isDefault) setValue(kMarginTop + side, margin);
}

OdDgXmlPropertyList OdDgCellTableElementSchema::getTextBlockList() const {
  return readXmlPropertyList(OdString::fromUtf8(getTextBlock()), false);
}

void OdDgCellTableElementSchema::setTextBlockList(const OdDgXmlPropertyList& block) {
  static const QByteArray kDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
  setHasTextBlock(!block.getName().isEmpty());
  setTextBlock(
      block.items.empty()
          ? QByteArray()
          : QByteArray(kDeclaration + writeXmlPropertyList(block).trimmed().toUtf8() + '\n'));
}

void OdDgCellTableElementSchema::afterReading() {
  // An empty text counts as none, even if the record marks it as set.
  if (getTextBlock().isEmpty()) setHasTextBlock(false);
}

// --- edges

void OdDgEdgeRunTableElementSchema::readFromBinary(OdByteReader record) {
  try {
    OdDgTablePropertySchema::readFromBinary(record);
  } catch (const OdError&) {
    // A record without a whole header is still an error. For a later failure all properties go
    // back to their usual values, also those already read, so that no run is made of half a
    // record.
    if (record.size() < kHeaderSize) throw;
    for (int property = kHostType; property <= kSymbKey; ++property) {
      setValue(property, definition().properties[size_t(property)].usual);
      setUnset(property, false);
    }
  }
}
