#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbRecords.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgValues.h"

OdDwgFieldReader::OdDwgFieldReader(OdDbDatabase* database, OdDb::DwgVersion version)
    : OdDwgFields(true, false, version, database) {}

void OdDwgFieldReader::findStrings(uint64_t end) {
  strings = data;
  strings.setEnd(data.end());
  if (!end) throw OdError(eDwgObjectImproperlyRead);
  strings.seek(--end);
  if (!strings.b()) {
    strings = OdDwgBitReader();
    return;
  }
  // The size stands before that bit, in 16 bits or twice 16, the low half last.
  const auto word = [&] {
    if (end < 16) throw OdError(eDwgObjectImproperlyRead);
    strings.seek(end -= 16);
    return uint64_t(strings.rs());
  };
  uint64_t size = word();
  if (size & 0x8000) size = (size & 0x7FFF) | word() << 15;
  if (size > end) throw OdError(eDwgObjectImproperlyRead);
  strings.seek(end - size);
  strings.setEnd(end);
}

OdDbObjectId OdDwgFieldReader::ref() {
  if (mayLackRefs && handles.left() < 8) {
    --mayLackRefs;
    return {};
  }
  const OdDwgHandle h = handlesInData ? data.h() : handles.h();
  return database_->getOdDbObjectId(h.absolute(self), true);
}

void OdDwgFieldReader::dataRef(OdDbObjectId& id) {
  id = database_->getOdDbObjectId(data.h().absolute(self), true);
}

void OdDwgFieldReader::point(int, OdGePoint3d& p) {
  p.x = data.bd(), p.y = data.bd(), p.z = data.bd();
}
void OdDwgFieldReader::point2d(int, OdGePoint2d& p) { p.x = data.bd(), p.y = data.bd(); }
void OdDwgFieldReader::rawPoint2d(int, OdGePoint2d& p) { p.x = data.rd(), p.y = data.rd(); }

void OdDwgFieldReader::normal(OdGeVector3d& v, int) {
  if (since(OdDb::kR2000) && data.b()) {
    v = OdGeVector3d::kZAxis;
  } else {
    v.x = data.bd(), v.y = data.bd(), v.z = data.bd();
  }
}

void OdDwgFieldReader::text(int, OdString& s) {
  if (since(OdDb::kR2007)) {
    if (!strings.left()) {
      s.clear();
      return;
    }
    const int n = uint16_t(strings.bs());
    if (uint64_t(n) * 16 > strings.left()) throw OdError(eEndOfFile);
    s.resize(n);
    strings.bytes(s.data(), uint64_t(n) * 2);
  } else {
    const int n = uint16_t(data.bs());
    if (uint64_t(n) * 8 > data.left()) throw OdError(eEndOfFile);
    QByteArray narrow(n, 0);
    data.bytes(narrow.data(), uint64_t(n));
    s = odDecode(narrow, database_->codePage());
  }
  // Some programs leave what was in their buffer behind the closing zero.
  if (const int end = s.indexOf(QChar(0)); end >= 0) s.truncate(end);
}

void OdDwgFieldReader::bytes(int, int, OdBinaryData& into) {
  const uint64_t n = uint32_t(data.bl());
  if (n > data.left() / 8) throw OdError(eEndOfFile);
  fixedBytes(int(n), into);
}

void OdDwgFieldReader::fixedBytes(int size, OdBinaryData& into) {
  if (size < 0 || uint64_t(size) > data.left() / 8) throw OdError(eEndOfFile);
  into.resize(size);
  data.bytes(into.asArrayPtr(), uint64_t(size));
}

void OdDwgFieldReader::values(OdResBufPtr& chain) {
  OdBinaryData block;
  bytes(0, 0, block);
  chain =
      odReadDwgValues(OdByteReader(block.getPtr(), uint64_t(block.size())), *database_, version_);
}

void OdDwgFieldReader::color(int, OdCmColor& c) {
  const int index = data.bs();
  if (!since(OdDb::kR2004)) {
    c = OdCmColor::index(index);
    return;
  }
  c = OdCmColor::fromValue(uint32_t(data.bl()));
  const uint8_t names = data.rc();
  OdString name, book;
  if (names & 1) text(0, name);
  if (names & 2) text(0, book);
  if (names & 3) c.setName(book.isEmpty() ? name : book + '$' + name);
}

void OdDwgFieldReader::days(double& days) {
  days = data.bl();
  days += uint32_t(data.bl()) / 86400000.0;
}

bool OdDwgFieldReader::entityColor(OdCmColor& c, uint32_t& transparency) {
  const unsigned packed = uint16_t(data.bs());
  if (!since(OdDb::kR2004)) {
    c = OdCmColor::index(int(packed));
    return false;
  }
  c = OdCmColor::index(packed & 0x1FF);
  const bool rgb = packed & 0x8000, named = packed & 0x4000, transparent = packed & 0x2000;
  // A named colour stands in an object of its own. Others have their method in the top byte, 0xC0
  // or more; that tells them from a transparency, whichever comes first.
  for (int i = (rgb && !named) + transparent; i--;) {
    const uint32_t value = uint32_t(data.bl());
    if (value >> 24 >= OdCmColor::kByLayer) {
      c = OdCmColor::fromValue(value);
    } else if (transparent && !transparency) {
      transparency = value;
    } else {
      c = OdCmColor::fromValue(uint32_t(OdCmColor::kByColor) << 24 | value);
    }
  }
  return named;
}

void OdDwgFieldReader::number(int, Real kind, double& v, const double* usual) {
  switch (kind) {
    case kRawReal:
      v = data.rd();
      break;
    case kThickness:
      v = since(OdDb::kR2000) && data.b() ? 0 : data.bd();
      break;
    case kRealWithDefault:
      v = since(OdDb::kR2000) ? data.dd(*usual) : data.bd();
      break;
    default:
      v = data.bd();
  }
}

void OdDwgFieldReader::wholeNumber(int, Int kind, int64_t& v, const int64_t*) {
  switch (kind) {
    case kBit:
      v = data.b();
      break;
    case kBits2:
      v = data.bb();
      break;
    case kByte:
      v = data.rc();
      break;
    case kBitInt16:
      v = data.bs();
      break;
    case kBitInt32:
      v = data.bl();
      break;
    case kBitInt64:
      v = int64_t(data.bll());
      break;
  }
}

void OdDwgFieldReader::beginList(int, int64_t& n) {
  n = uint32_t(data.bl());
  if (uint64_t(n) > data.left() + handles.left() + strings.left()) throw OdError(eEndOfFile);
}

// An item may take no bits at all, so their number has a bound of its own.
bool OdDwgFieldReader::nextItem(int) {
  if (++items_ > data.end() + handles.end()) throw OdError(eDwgObjectImproperlyRead);
  return true;
}
