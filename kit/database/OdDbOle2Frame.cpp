/*
 * Turns the one block of bytes that a file holds into the four corners, the draw aspect and the
 * document, and back. When reading, fields() first derives the corners from two points and then
 * calls unpack(), whose header replaces them; when writing, it calls packed() before the first
 * field goes out. Data without a known header are kept whole as the document and written back as
 * they came.
 */
#include "kit/database/OdDbOle2Frame.h"

#include <iterator>

#include "kit/database/OdDbFields.h"
#include "kit/runtime/OdBytes.h"

ODRX_DEFINE(OdDbOle2Frame)

namespace {

// Files hold one block of data: a mark, the four corners, the state of the document's container and
// the length of the document, then the document itself.
constexpr uint16_t kMark = 0x5580;
constexpr uint32_t kItemFormat = 0x100;
// Byte offsets in the header. The corners are twelve doubles of 8 bytes, so they fill bytes 2 to
// 97 and end before the item count.
constexpr int kCornersAt = 2, kItemCountAt = 102, kItemFormatAt = 106, kItemNumberAt = 110,
              kAdviseAspectAt = 114, kDrawAspectAt = 120, kLengthAt = 124, kHeaderSize = 128;

using Rectangle = OdDbOle2Frame::Rectangle;
constexpr OdGePoint3d Rectangle::*kCorners[] = {&Rectangle::upperLeft, &Rectangle::upperRight,
                                                &Rectangle::lowerRight, &Rectangle::lowerLeft};

OdBinaryData bytesBetween(const uint8_t* from, const uint8_t* to) {
  OdBinaryData bytes;
  bytes.reserve(int(to - from));
  std::copy(from, to, std::back_inserter(bytes));
  return bytes;
}

}  // namespace

// A lower edge from (0,0) to (0,5) gives pi/2; height differences along z don't count.
double OdDbOle2Frame::rotation() const {
  const OdGeVector3d edge = position.lowerRight - position.lowerLeft;
  return std::atan2(edge.y, edge.x);
}

OdBinaryData OdDbOle2Frame::packed() const {
  // No header was split off in unpack(), so none may be added here.
  if (isForeign_) return compoundDocument;
  OdByteWriter out;
  if (header_.isEmpty()) {
    out.zeros(kHeaderSize);
    out.patch(0, kMark);
    out.patch(kItemCountAt, uint32_t(1));
    out.patch(kItemFormatAt, kItemFormat);
    out.patch(kItemNumberAt, uint32_t(1));
    out.patch(kAdviseAspectAt, uint32_t(drawAspect));
    out.patch(kLengthAt, uint32_t(compoundDocument.size()));
  } else {
    // Starting from the header as it was read preserves the bytes that have no member; the corners
    // and the draw aspect are then written over it.
    out.put(header_.getPtr(), kHeaderSize);
  }
  uint64_t at = kCornersAt;
  for (const auto corner : kCorners)
    for (double coordinate : {(position.*corner).x, (position.*corner).y, (position.*corner).z}) {
      // The offsets run on without gaps: x, y and z of the first corner at 2, 10 and 18, the
      // second corner from 26.
      out.patch(at, coordinate);
      at += sizeof coordinate;
    }
  out.patch(kDrawAspectAt, uint32_t(drawAspect));
  OdBinaryData data = bytesBetween(out.bytes.data(), out.bytes.data() + out.bytes.size());
  data.append(compoundDocument);
  return data;
}

void OdDbOle2Frame::unpack(const OdBinaryData& data) {
  OdByteReader in(data.getPtr(), uint64_t(data.size()));
  // The size is tested first, so the mark is read only from data that can hold a whole header.
  // Reading it also moves the reader to byte 2, where the corners begin.
  isForeign_ = data.size() < kHeaderSize || in.u16() != kMark;
  compoundDocument = data;
  if (isForeign_) return;
  for (const auto corner : kCorners)
    for (double* coordinate : {&(position.*corner).x, &(position.*corner).y, &(position.*corner).z})
      *coordinate = in.f64();
  in.seek(kDrawAspectAt);
  drawAspect = DrawAspect(in.i32());
  header_ = bytesBetween(data.begin(), data.begin() + kHeaderSize);
  compoundDocument = bytesBetween(data.begin() + kHeaderSize, data.end());
}

void OdDbOle2Frame::fields(OdDbFields& f) {
  f.subclass("AcDbOle2Frame");
  OdBinaryData data = f.reading() ? OdBinaryData() : packed();
  f.int16(70, version_);
  if (f.dxf()) {
    f.text(3, description, "");
    f.point(10, position.upperLeft);
    f.point(11, position.lowerRight);
    f.int16(71, type);
    f.int16(72, mode_);
    f.bytes(90, 310, data);
    OdString end = QStringLiteral("OLE");
    f.text(1, end);
  } else {
    if (f.since(OdDb::kR2000)) f.int16(72, mode_);
    f.bytes(90, 310, data);
    if (f.since(OdDb::kR2000)) f.byte(0, lockAspect_);
  }
  if (!f.reading()) return;
  // Two opposite corners describe an upright rectangle only: (0,10) and (20,0) give (20,10) and
  // (0,0). This must come before unpack(), or it would flatten the turned corners of a header back
  // to an upright rectangle.
  position.upperRight = {position.lowerRight.x, position.upperLeft.y, position.upperLeft.z};
  position.lowerLeft = {position.upperLeft.x, position.lowerRight.y, position.lowerRight.z};
  unpack(data);
}

OdResult OdDbOle2Frame::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (const auto corner : kCorners) e.addPoint(position.*corner);
  return eOk;
}

OdResult OdDbOle2Frame::transformBy(const OdGeMatrix3d& m) {
  // The corners move one by one, so a turned or skewed frame needs no separate angle; rotation()
  // derives it from them.
  for (const auto corner : kCorners) position.*corner = m * (position.*corner);
  return eOk;
}
