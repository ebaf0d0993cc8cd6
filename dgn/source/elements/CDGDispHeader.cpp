/*
 * Passes the header that starts an element record, and the display block behind it, through a
 * filer that reads or writes with the same calls. The order of those calls is the layout of the
 * record. Type and flags have to go through before the block, because blockFollows() decides from
 * them whether there is one.
 */
#include "dgn/source/elements/CDGDispHeader.h"

void DisplayBlock::fields(OdDgFiler& f) {
  f.u32(graphicGroup);
  f.i32(displayPriority);
  // A filer that converts between 2D and 3D alters this copy alone; the element's own properties
  // change only on reading.
  uint16_t written = properties;
  if (f.filerKind() == OdDgFiler::k2dTo3d) written |= k3d;
  if (f.filerKind() == OdDgFiler::k3dTo2d) written &= uint16_t(~k3d);
  f.u16(written);
  if (f.reading()) properties = written;
  f.u16(reserved);
  f.u32(lineStyle);
  f.u32(lineWeight);
  f.u32(color);
  for (int64_t& v : low) f.i64(v);
  for (int64_t& v : size) f.i64(v);
}

void DisplayBlock::setRange(const OdGeExtents3d& e) {
  const double from[3] = {std::floor(e.min.x), std::floor(e.min.y), std::floor(e.min.z)};
  const double length[3] = {std::ceil(e.max.x - e.min.x), std::ceil(e.max.y - e.min.y),
                            std::ceil(e.max.z - e.min.z)};
  constexpr double kLimit = 9223372036854775808.0;  // 2^63
  // Written as a negation so that NaN is refused too. All three axes are checked before any is
  // stored, so the old range is replaced whole or kept whole.
  for (int i = 0; i < 3; ++i)
    if (!(std::fabs(from[i]) < kLimit && length[i] >= 0 && length[i] < kLimit)) return;
  for (int i = 0; i < 3; ++i) {
    low[i] = int64_t(from[i]);
    size[i] = int64_t(length[i]);
  }
}

OdGeExtents3d DisplayBlock::range() const {
  const OdGePoint3d from{double(low[0]), double(low[1]), double(low[2])};
  return {from, from + OdGeVector3d{double(size[0]), double(size[1]), double(size[2])}};
}

void CDGDispHeader::createDisplayBlock() {
  flags |= kHasDisplay;
  display = {};
  levelEntryId = kDgDefaultLevel;
}

void CDGDispHeader::fields(OdDgFiler& f) {
  f.u32(reserved);
  f.u16(type);
  f.u16(flags);
  f.u32(wordsToFollow);
  f.u32(attributeOffset);
  f.u32(levelEntryId);
  f.u64(elementId);
  f.real(lastModified);
  // A copy is another element, so it must not keep the id of its source.
  if (f.reading() &&
      (f.filerKind() == OdDgFiler::kCopy || f.filerKind() == OdDgFiler::kWblockClone))
    elementId = 0;
  if (blockFollows()) display.fields(f);
  if (f.reading() && !hasDisplay()) {  // all is by level
    display.graphicGroup = UINT32_MAX;
    display.properties = DisplayBlock::kBit14 | DisplayBlock::k3d;
    display.lineStyle = kDgLineStyleByLevel;
    display.lineWeight = display.color = kDgByLevel;
  }
}
