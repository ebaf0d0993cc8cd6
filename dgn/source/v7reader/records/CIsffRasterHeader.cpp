/*
 * Reads and writes raster images: a header whose components carry the pixels, and a reference to
 * an attached image, whose components are of the same class as itself. For a reference, the
 * complex bit in the header word decides which of two layouts applies. Each layout serves both
 * directions, and readComponents takes in only records of the fitting type.
 */
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"

#include "dgn/source/v7reader/isff/IsffRecords.h"

void CIsffRasterHeader::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength(4);
  s.word(flagWord_);
  s.byte(foreground_);
  s.byte(background_);
  s.word(width_);
  s.word(height_);
  s.flippedLong(reserved_);
  s.vaxDouble(double1_);
  s.vaxDouble(scale_);
  s.point3d(origin_);
  s.count<uint16_t>(points_, s.pointSize());
  for (OdGePoint3d& p : points_) s.point(p);
}

// A length that says too much takes in no other elements.
void CIsffRasterHeader::readComponents(CIsffInStream& s) {
  readIsffRecords(s, components_, s.components(),
                  [](uint16_t header) { return isffType(header) == OdDgType::kRasterComponent; });
}

// Five bytes become six. The length in pixels is not touched and has to be set separately.
void CIsffRasterData::setData(const OdBinaryData& data) {
  data_ = data;
  if (data_.size() % 2) data_.append(0);
}

void CIsffRasterData::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.word(flagWord_);
  s.byte(foreground_);
  s.byte(background_);
  s.word(offsetX_);
  s.word(offsetY_);
  s.word(dataLength_);
  // The size follows from the format and the length, so both must have been read before.
  s.bytes(data_, dataSize(s.bytesLeft()));
}

uint64_t CIsffRasterData::dataSize(uint64_t bytesLeft) const {
  enum Format { kBits = 1, kBytes = 2, kRunLengths = 9 };
  switch (isffRasterFormat(flagWord_)) {
    case kBits:
      // A bit for each pixel, rounded up to bytes: 9 pixels take (9 + 7) / 8 = 2.
      return std::min<uint64_t>((dataLength_ + 7u) / 8, bytesLeft);
    case kBytes:
      return dataLength_;
    case kRunLengths:
      // The length counts pixels, which doesn't tell how many bytes the runs take, so they get all
      // the rest.
      return bytesLeft;
    default:
      return 0;
  }
}

CIsffRasterReference::CIsffRasterReference(uint16_t header) : CDispHeader(header) {
  if (isComponent()) return;
  // The new record has the complex bit, so its own constructor returns above and the nesting ends
  // there.
  components_.append(std::make_unique<CIsffRasterReference>(
      uint16_t(OdDgType::kRasterAttachment << 8 | getLevel() | kIsffComplex)));
  setProperties(kHasAttributes);
  attributesRest_.resize(144);
}

// Without components the index is -1, for which getRecord gives null. The setters write through
// this reference, so it must name the stored member and not a copy.
const CIsffRasterReference::Component& CIsffRasterReference::component() const {
  const auto* last =
      static_cast<CIsffRasterReference*>(components_.getRecord(components_.getCount() - 1));
  return last ? last->own_ : own_;
}

void CIsffRasterReference::setByte3(uint8_t color) {
  byte3_ = color;
  // The high bit goes with the colour: 5 is stored as 0x80000005.
  setComponentLong1(0x80000000 | color);
}

// An IEEE double as it is; what is no number, or hardly one, counts as 0.
static void ieeeDouble(CIsffStream& s, double& v) {
  s.raw(&v, 8);
  // Zero, infinities, NaN and denormal numbers all fail this test.
  if (!std::isnormal(v)) v = 0;
}

void CIsffRasterReference::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  if (isComponent()) {
    s.byte(own_.kind);
    s.byte(byte1_);
    // The kind, read just before, selects the fields; those of the other kinds are not stored.
    if (own_.kind == 1) {
      s.flippedLong(own_.long1);
      s.flippedLong(own_.long2);
      s.byte(own_.byte);
    } else if (own_.kind == 2 || own_.kind == 3) {
      s.flippedLong(own_.long3);
      s.byte(own_.byte2);
    }
    return;
  }
  s.descriptionLength(4);
  s.byte(own_.kind);
  s.byte(byte1_);
  s.zeroTerminatedString(fileName_, 66);
  s.byte(byte2_);
  s.byte(byte3_);
  s.longInt(reserved_);
  for (double* v : {&origin_.x, &origin_.y, &origin_.z, &extent1_, &extent2_}) s.vaxDouble(*v);
  s.zeroTerminatedString(logicalName_, 24);
  s.zeroTerminatedString(description_, 42);
  s.word(flagWord_);
  s.vaxDouble(reserved2_);
  ieeeDouble(s, value1_);
  ieeeDouble(s, value2_);
}

void CIsffRasterReference::readComponents(CIsffInStream& s) {
  // Drops the component that the constructor made, or it would stand before those that are read.
  components_ = {};
  if (!isComponent())
    readIsffRecords(s, components_, s.components(), [](uint16_t header) {
      return isffType(header) == OdDgType::kRasterAttachment && header & kIsffComplex;
    });
}
