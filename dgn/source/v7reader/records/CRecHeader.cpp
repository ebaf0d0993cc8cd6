/*
 * Drives the reading and writing of a record: its own fields through the virtual layout, then
 * unclaimed bytes, linkages and components. The base classes add the range, the display properties
 * and the linkages, which derived layouts may consult once the parent's layout has run. Bytes that
 * no class interprets are kept and written back in their place.
 */
#include "dgn/source/v7reader/records/CRecHeader.h"

#include "dgn/source/v7reader/isff/IsffRecords.h"

void CRecHeader::read(CIsffInStream& s) {
  layout(s);
  s.rest(rest_);
  readComponents(s);
}

// Linkages follow the body and components follow the finished element. The description is taken
// before the components go through the same stream, and handed back when they are done.
void CRecHeader::write(CIsffOutStream& s) {
  s.beginElement(header_);
  layout(s);
  s.rest(rest_);
  s.endBody();
  writeAttributes(s);
  s.endElement();
  const CIsffOutStream::Description description = s.takeDescription();
  ++s.complexDepth;
  writeComponents(s);
  --s.complexDepth;
  s.endComponents(description);
}

void CRecHeader::readComponents(CIsffInStream& s) {
  if (CIsffRecordsList* components = getComponents())
    readIsffRecords(s, *components, s.components());
}

void CRecHeader::writeComponents(CIsffOutStream& s) {
  if (CIsffRecordsList* components = getComponents()) writeIsffRecords(s, *components);
}

void CElHeader::layout(CIsffStream& s) {
  for (OdGePoint3d* corner : {&range_.min, &range_.max})
    for (double* v : {&corner->x, &corner->y, &corner->z}) s.flippedScaledLong(*v);
}

void CDispHeader::layout(CIsffStream& s) {
  CElHeader::layout(s);
  s.word(graphicGroup_);
  s.attributeIndex();
  s.word(properties_);
  s.word(symbology_);
  // Read in the middle of the layout because later fields may need the vertex linkage. Writing
  // leaves them to writeAttributes, after the body.
  if (s.isReading() && properties_ & kHasAttributes) readAttributes(static_cast<CIsffInStream&>(s));
}

void CDispHeader::readAttributes(CIsffInStream& s) {
  const CIsffInStream::Attributes data(s);
  attributes_.clear();
  while (s.bytesLeft() >= 4) {
    const uint8_t words = s.peekByte(0);
    const bool dmrs = !(s.peekByte(1) & 0x10);
    // A linkage that doesn't fit ends the loop, and its bytes go to attributesRest_. With 3 in the
    // first byte a linkage that isn't DMRS needs 2 * 3 + 2 = 8 bytes.
    if ((dmrs ? 8 : words ? 2 * words + 2 : 10) > int64_t(s.bytesLeft())) break;
    attributes_.push_back(CBaseAttrib::read(s));
  }
  s.rest(attributesRest_);
}

void CDispHeader::writeAttributes(CIsffOutStream& s) {
  // Clearing the flag through setProperties keeps the linkages out of the file, though they stay
  // in memory.
  if (!(properties_ & kHasAttributes)) return;
  for (const auto& a : attributes_) a->write(s);
  s.rest(attributesRest_);
}

uint32_t CDispHeader::getAssocId() const {
  const auto* a = findAttribute<CAssocAttrib>();
  return a ? a->associationId : 0;
}
void CDispHeader::setAssocId(uint32_t id) { ensureAttribute<CAssocAttrib>().associationId = id; }

int CDispHeader::getFillColor() const {
  const auto* a = findAttribute<CFillAttrib>();
  return a ? a->color & 0xFF : -1;
}
void CDispHeader::setFillColor(int color) { ensureAttribute<CFillAttrib>().color = uint8_t(color); }

OdGeVector3dArray CDispHeader::vertexFractions(int n, bool anyCount) const {
  const auto* vertices = findAttribute<CVertexAttrib>();
  return vertices ? vertices->fractions(n, anyCount) : OdGeVector3dArray();
}

void CDispHeader::refined(CIsffStream& s, OdGePoint3dArray& points,
                          void (CIsffStream::*field)(OdGePoint3d&)) {
  // The caller sizes the points before reading, as the linkage is matched by their number.
  const OdGeVector3dArray fractions = vertexFractions(points.size());
  int i = 0;
  for (OdGePoint3d& p : points) {
    const OdGeVector3d fraction = fractions.isEmpty() ? OdGeVector3d() : fractions[i++];
    // A point at 100.25 with a fraction of 0.25 is stored as 100, and reading adds the 0.25 again.
    OdGePoint3d stored = p - fraction;
    (s.*field)(stored);
    if (s.isReading()) p = stored + fraction;
  }
}

void CDispHeader::refined(CIsffStream& s, OdGePoint3d& point,
                          void (CIsffStream::*field)(OdGePoint3d&)) {
  OdGePoint3dArray one{point};
  refined(s, one, field);
  point = one[0];
}
