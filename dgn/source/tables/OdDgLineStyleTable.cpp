/*
 * Files line style records, measures their dash patterns and finds numbers for new styles.
 */
#include "dgn/source/tables/OdDgLineStyleTable.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgLineStyleTableRecord)
ODRX_DEFINE(OdDgLineStyleTable)

void OdDgLineStyleTableRecord::setUnitsType(int type) {
  prepareWrite();
  // Keeps the other options; a type of 5 is cut to 1.
  options_ = (options_ & ~3u) | uint32_t(type & 3);
}

double OdDgLineStyleTableRecord::getPatternLength() const {
  double length = 0;
  // Gaps count by their size, so dashes of 3, -1 and 0.5 make 4.5.
  for (double dash : dashes_) length += std::fabs(dash);
  return length;
}

void OdDgLineStyleTableRecord::references(OdDgReferenceVisitor& v) {
  OdDgTableRecord::references(v);
  if (getRefersToElementFlag()) v.element(definition_);
}

void OdDgLineStyleTableRecord::fields(OdDgFiler& f) {
  f.kept(start_);
  f.u16(flags_);
  f.kept(behindFlags_);
  f.u32(options_);
  f.kept(behindOptions_);
  f.u64(definition_);
  f.u16(resourceType_);
  f.kept(behindType_);
  f.u32(entryId_);
  f.text(name_, 64);
}

void OdDgLineStyleTable::prepareNewRecord(OdDgTableRecord& record) {
  // The search starts at 8, behind the fixed styles. Getting the limit back means that no number
  // is free.
  const uint32_t entryId = getFreeEntryId(8, kDgLineStyleByCell);
  if (entryId == kDgLineStyleByCell) throw OdError(eOutOfMemory);
  record.setEntryId(entryId);
}
