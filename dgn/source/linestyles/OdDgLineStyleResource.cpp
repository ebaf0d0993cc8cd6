/*
 * Turns the records of line style resources into objects and back. Each type has one fields method
 * for both directions, so the order of its calls is the layout of the record, and bytes without a
 * meaning here are carried along in the kept members. The tables and factories at the top
 * translate between tags, kinds and resource types.
 */
#include "dgn/source/linestyles/OdDgLineStyleResource.h"

ODRX_DEFINE(OdDgLineStyleResource)
ODRX_DEFINE(OdDgLineCodeResource)
ODRX_DEFINE(OdDgLinePointResource)
ODRX_DEFINE(OdDgCompoundLineStyleResource)
ODRX_DEFINE(OdDgPointSymbolResource)
ODRX_DEFINE(OdDgLineStyleUnknownResource)

// "l8PS", "lsPS", "lsLS", "lsLP", "lsLC"
static constexpr uint32_t kTags[] = {0, 0x6C385053, 0x6C735053, 0x6C734C53, 0x6C734C50, 0x6C734C43};

// Tags 3 and 4 are taken as resource types, whose numbers differ from the kinds: tag 3 gives kind
// 5, a line code, and not kind 3, a compound.
int OdDgResourceLink::lineStyleResourceKindFromTag(uint32_t tag) {
  if (tag == 3) return kLineCode;
  if (tag == 4) return kLinePoint;
  for (int kind = 0; kind < 6; ++kind)
    if (kTags[kind] == tag) return kind;
  return -1;
}

// The cast turns a negative kind into a huge number, so -1 gets UINT32_MAX, which reads back as
// -1.
void OdDgResourceLink::setTypeTagFromKind(int kind) {
  tag = size_t(kind) < std::size(kTags) ? kTags[kind] : UINT32_MAX;
}

// Indexed by kind. Both kinds of point symbol share one type, so the type alone can't tell V7
// symbols.
uint16_t OdDgLineStyleResource::resourceTypeOfKind(int kind) {
  constexpr uint16_t kTypes[] = {0, kPointSymbol, kPointSymbol, kCompound, kLinePoint, kLineCode};
  return size_t(kind) < std::size(kTypes) ? kTypes[kind] : 0;
}

OdDgLineStyleResourcePtr OdDgLineStyleResource::createLineStyleResource(uint16_t type) {
  switch (type) {
    case kPointSymbol:
      return odNew<OdDgPointSymbolResource>();
    case kCompound:
      return odNew<OdDgCompoundLineStyleResource>();
    case kLineCode:
      return odNew<OdDgLineCodeResource>();
    case kLinePoint:
      return odNew<OdDgLinePointResource>();
    default:
      return nullptr;
  }
}

OdDgLineStyleResourcePtr OdDgLineStyleResource::createUnknownLineStyleResource(uint16_t type) {
  return odNew<OdDgLineStyleUnknownResource>(type);
}

// Writes the record into a scratch buffer and measures it, so the size always agrees with fields.
size_t OdDgLineStyleResource::getDataSize() {
  OdByteWriter out;
  OdDgFiler f(out);
  fields(f);
  return out.bytes.size();
}

// The handle isn't part of these records; links() gives access to it.
static void linkFields(OdDgResourceLink& link, OdDgFiler& f) {
  f.u32(link.tag);
  f.u32(link.id);
}

// Text, filled up with zeros.
void OdDgLineStyleResource::descriptionField(OdDgFiler& f) {
  char text[128] = {};
  const QByteArray own = odEncode(description_, kCodePage1252);
  // At most 127 bytes are copied, so a written text always ends with a zero. When reading, f.kept
  // replaces them, and strnlen copes with a text that fills all 128.
  std::memcpy(text, own.constData(), size_t(std::min(own.size(), 127)));
  f.kept(text);
  if (f.reading()) description_ = odDecode(text, int(strnlen(text, 128)), kCodePage1252);
}

void OdDgLineCodeStroke::fields(OdDgFiler& f) {
  f.real(length);
  f.real(startWidth);
  f.real(endWidth);
  f.kept(kept1_);
  f.u8(mode);
  f.u8(widthMode);
  f.u8(capMode);
  f.kept(kept2_);
}

void OdDgLineCodeResource::fields(OdDgFiler& f) {
  // Holds the number to write; when reading, the stored count replaces it before the list is
  // handled.
  uint64_t count = strokes.size();
  descriptionField(f);
  f.kept(kept1_);
  f.real(phase_);
  f.kept(kept2_);
  f.u32(options_);
  f.i32(maxIterations_);
  f.kept(kept3_);
  f.u32(count);
  // A stroke takes 48 bytes: three reals (24), 20 kept, three single bytes and 1 kept. A change to
  // its fields must change this number too.
  f.list(strokes, count, 48, [&f](OdDgLineCodeStroke& s) { s.fields(f); });
}

void OdDgLinePointSymbolInfo::fields(OdDgFiler& f) {
  linkFields(symbol, f);
  f.u16(strokeNumber);
  f.u16(placement);
  f.kept(kept1_);
  f.real(offset.x);
  f.real(offset.y);
  f.kept(kept2_);
  f.real(angle);
  f.kept(kept3_);
}

void OdDgLinePointResource::fields(OdDgFiler& f) {
  uint64_t count = symbols.size();
  descriptionField(f);
  f.kept(kept1_);
  linkFields(base, f);
  f.kept(kept2_);
  f.u32(count);
  f.list(symbols, count, 88, [&f](OdDgLinePointSymbolInfo& s) { s.fields(f); });
}

// The pointers lead into this object and go stale when symbols is resized.
std::vector<OdDgResourceLink*> OdDgLinePointResource::links() {
  std::vector<OdDgResourceLink*> all{&base};
  for (OdDgLinePointSymbolInfo& s : symbols) all.push_back(&s.symbol);
  return all;
}

void OdDgCompoundComponentInfo::fields(OdDgFiler& f) {
  linkFields(component, f);
  f.kept(kept1_);
  f.real(offset);
  f.kept(kept2_);
}

void OdDgCompoundLineStyleResource::fields(OdDgFiler& f) {
  uint64_t count = components.size();
  descriptionField(f);
  f.kept(kept_);
  f.u32(count);
  f.list(components, count, 56, [&f](OdDgCompoundComponentInfo& c) { c.fields(f); });
}

std::vector<OdDgResourceLink*> OdDgCompoundLineStyleResource::links() {
  std::vector<OdDgResourceLink*> all;
  for (OdDgCompoundComponentInfo& c : components) all.push_back(&c.component);
  return all;
}

void OdDgPointSymbolResource::fields(OdDgFiler& f) {
  // The size starts at 0 whatever symbolData_ holds, so writing gives a zero size and eight zero
  // bytes in place of the data.
  uint64_t size = 0, end = 0;
  descriptionField(f);
  f.kept(kept1_);
  f.point3d(range_.min);
  f.point3d(range_.max);
  f.kept(kept2_);
  f.real(scale_);
  f.kept(kept3_);
  f.u32(flags_);
  f.u32(size);
  if (size)
    f.bytes(symbolData_, size);
  else
    f.u64(end);
}
