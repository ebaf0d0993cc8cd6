#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgValues.h"

OdDwgFieldWriter::OdDwgFieldWriter(OdDbDatabase* database, OdDb::DwgVersion version)
    : OdDwgFields(false, false, version, database) {}

void OdDwgFieldWriter::endStrings() {
  const uint64_t size = strings.tell();
  if (size) {
    data.append(strings);
    if (size > 0x7FFF) data.rs(uint16_t(size >> 15));
    data.rs(uint16_t(size > 0x7FFF ? (size & 0x7FFF) | 0x8000 : size));
  }
  data.b(size != 0);
}

void OdDwgFieldWriter::ref(OdDbObjectId id, Ref kind) {
  (handlesInData ? data : handles).h(uint8_t(kind), holds(id) ? id.handle() : 0);
}

void OdDwgFieldWriter::point(int, OdGePoint3d& p) { data.bd(p.x), data.bd(p.y), data.bd(p.z); }
void OdDwgFieldWriter::rawPoint(int, OdGePoint3d& p) { data.rd(p.x), data.rd(p.y), data.rd(p.z); }
void OdDwgFieldWriter::point2d(int, OdGePoint2d& p) { data.bd(p.x), data.bd(p.y); }
void OdDwgFieldWriter::rawPoint2d(int, OdGePoint2d& p) { data.rd(p.x), data.rd(p.y); }

void OdDwgFieldWriter::normal(OdGeVector3d& v, int) {
  if (since(OdDb::kR2000)) {
    const bool usual = v == OdGeVector3d::kZAxis;
    data.b(usual);
    if (usual) return;
  }
  data.bd(v.x), data.bd(v.y), data.bd(v.z);
}

void OdDwgFieldWriter::text(int, OdString& s) {
  if (since(OdDb::kR2007)) {
    const int n = std::min(s.size(), 0xFFFF);
    strings.bs(int16_t(n));
    strings.bytes(s.utf16(), uint64_t(n) * 2);
  } else {
    // Counted with a closing zero; an empty text has none.
    const QByteArray narrow = odEncode(s, database_->codePage()).left(0xFFFE);
    const int n = narrow.isEmpty() ? 0 : narrow.size() + 1;
    data.bs(int16_t(n));
    data.bytes(narrow.constData(), uint64_t(n));
  }
}

void OdDwgFieldWriter::bytes(int, int, OdBinaryData& from) {
  data.bl(from.size());
  fixedBytes(from.size(), from);
}

void OdDwgFieldWriter::fixedBytes(int size, OdBinaryData& from) {
  data.bytes(from.getPtr(), uint64_t(size));
}

void OdDwgFieldWriter::values(OdResBufPtr& chain) {
  const std::vector<uint8_t> block = odWriteDwgValues(chain, *database_, version_);
  data.bl(int32_t(block.size()));
  data.bytes(block.data(), block.size());
}

void OdDwgFieldWriter::color(int, OdCmColor& c) {
  if (!since(OdDb::kR2004)) {
    data.bs(int16_t(c.colorIndex()));
    return;
  }
  data.bs(0);
  data.bl(int32_t(c.value()));
  OdString name = c.name().section('$', -1), book = c.name().section('$', 0, -2);
  data.rc(uint8_t((name.isEmpty() ? 0 : 1) | (book.isEmpty() ? 0 : 2)));
  if (!name.isEmpty()) text(0, name);
  if (!book.isEmpty()) text(0, book);
}

void OdDwgFieldWriter::days(double& days) {
  double whole;
  const double part = std::modf(std::max(0.0, std::min(days, 2147483647.0)), &whole);
  data.bl(int32_t(whole));
  data.bl(int32_t(std::lround(part * 86400000)));
}

bool OdDwgFieldWriter::entityColor(OdCmColor& c, uint32_t& transparency) {
  if (!since(OdDb::kR2004)) {
    data.bs(int16_t(c.colorIndex()));
    return false;
  }
  const bool rgb = c.method() == OdCmColor::kByColor;
  // The nearest index stands beside a true colour: some programs read nothing else.
  data.bs(int16_t(c.colorIndex() | (rgb ? 0x8000 : 0) | (transparency ? 0x2000 : 0)));
  if (rgb) data.bl(int32_t(c.value()));
  if (transparency) data.bl(int32_t(transparency));
  return false;
}

void OdDwgFieldWriter::number(int, Real kind, double& v, const double* usual) {
  switch (kind) {
    case kRawReal:
      data.rd(v);
      break;
    case kThickness:
      if (since(OdDb::kR2000)) {
        data.b(v == 0);
        if (v == 0) break;
      }
      data.bd(v);
      break;
    case kRealWithDefault:
      if (since(OdDb::kR2000)) {
        data.dd(v, *usual);
        break;
      }
      [[fallthrough]];
    default:
      data.bd(v);
  }
}

void OdDwgFieldWriter::wholeNumber(int, Int kind, int64_t& v, const int64_t*) {
  switch (kind) {
    case kBit:
      data.b(v);
      break;
    case kBits2:
      data.bb(unsigned(v));
      break;
    case kByte:
      data.rc(uint8_t(v));
      break;
    case kRawInt16:
      data.rs(uint16_t(v));
      break;
    case kRawInt32:
      data.rl(uint32_t(v));
      break;
    case kBitInt16:
      data.bs(int16_t(v));
      break;
    case kBitInt32:
      data.bl(int32_t(v));
      break;
    case kBitInt64:
      data.bll(uint64_t(v));
      break;
  }
}
