/*
 * Carries the data of proxies through a DXF file and plays an entity's stored picture. Objects and
 * entities pass through the same OdDbForeignData::fields(), differing in the type number and
 * subclass marker, and do nothing when hasFields() says no. The original class is written as a
 * number, its place in the database's class list plus 500, and looked up there again when reading.
 */
#include "kit/database/OdDbProxy.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/graphics/OdGiProxyGraphics.h"

ODRX_DEFINE(OdDbProxyObject)
ODRX_DEFINE(OdDbProxyEntity)
ODRX_DEFINE(OdDbArcAlignedText)

void OdDbProxyObject::fields(OdDbFields& f) {
  if (!data_.hasFields(f)) return;
  f.subclass("AcDbProxyObject");
  data_.fields(f, 499);
}

void OdDbProxyEntity::fields(OdDbFields& f) {
  if (!data_.hasFields(f)) return;
  f.subclass("AcDbProxyEntity");
  if (f.reading()) pictureField(f);  // some files have it here
  data_.fields(f, 498);
}

void OdDbForeignData::fields(OdDbFields& f, int type) {
  const std::vector<OdDbClassEntry>& classes = f.database()->classes;
  int original = 0, format = version, isDxf = 0;
  // The third class in the list becomes 502; a name that isn't listed leaves 0.
  for (size_t i = 0; i < classes.size(); ++i)
    if (classes[i].cppName == className) original = 500 + int(i);
  f.int32(90, type);
  f.int32(91, original);
  if (f.since(OdDb::kR2000)) {
    f.int32(95, format);
    f.int16(70, isDxf);
  }
  OdBinaryData bytes;
  for (uint8_t b : data) bytes.append(b);
  const int sizeCode = f.since(OdDb::kR2010) ? 161 : 93;
  f.int32(sizeCode, bits);
  f.bytes(0, 310, bytes);
  struct Kind {
    int code;
    uint8_t kind;
  };
  for (const Kind& k : {Kind{330, OdDbFields::kSoftPointer}, Kind{340, OdDbFields::kHardPointer},
                        Kind{350, OdDbFields::kSoftOwner}, Kind{360, OdDbFields::kHardOwner}}) {
    std::vector<OdDbObjectId> ids;
    // Each kind has a list of its own. When writing, the matching references are picked out in
    // their order; when reading, ids starts empty and what arrives is appended with its kind.
    for (const Reference& r : references)
      if (!f.reading() && r.kind == k.kind) ids.push_back(r.id);
    f.listItems(k.code, OdDbFields::kAnyCount, ids,
                [&](OdDbObjectId& id) { f.ref(k.code, id, OdDbFields::Ref(k.kind)); });
    for (OdDbObjectId id : ids)
      if (f.reading()) references.push_back({k.kind, id});
  }
  int end = 0;
  f.int32(94, end);
  if (!f.reading()) return;
  // Only the low 16 bits are the release: 0x10017 gives 0x17.
  version = OdDb::DwgVersion(format & 0xFFFF);
  data.assign(bytes.begin(), bytes.end());
  // The count may not exceed what the bytes hold: 10 bytes limit a count of 100 to 80.
  bits = std::min<uint64_t>(bits, data.size() * 8);
  // The lower bound is tested first, as a negative difference would turn into a huge index. With
  // an unlisted number the names stay as they were.
  if (original >= 500 && size_t(original - 500) < classes.size()) {
    className = classes[size_t(original - 500)].cppName;
    dxfName = classes[size_t(original - 500)].dxfName;
  }
}

bool OdDbProxyEntity::worldDraw(OdGiWorldDraw* draw) const {
  const OdBinaryData& picture = rare().proxyGraphics;
  const OdCodePageId codePage = database() ? database()->codePage() : kCodePage1252;
  odgiPlayProxyGraphics(OdByteReader(picture.getPtr(), uint64_t(picture.size())), *draw, codePage);
  return true;
}
