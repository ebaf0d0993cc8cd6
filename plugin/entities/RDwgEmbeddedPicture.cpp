/*
 * Gets a bitmap out of an OLE2 compound file by trying three streams in turn; the first that gives
 * a picture ends the search. The metafile readers don't draw anything: they step from record to
 * record and return the first stretched bitmap that covers nearly the whole extent. An old
 * metafile also gathers the pieces of an enhanced one on the way, and these are read only if none
 * of its own bitmaps fits. An OdError within one stream costs only that stream, so the next one
 * still gets its turn.
 */
#include "plugin/entities/RDwgEmbeddedPicture.h"

#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "kit/runtime/OdLimits.h"

namespace {

// As it lies in memory and in metafiles: a header, the colours, the pixels.
QImage readBitmap(const QByteArray& bytes) {
  OdByteReader in(bytes);
  in.skip(4);
  // The height may be negative, for rows that run from the top down. It is widened before std::abs
  // because the lowest 32-bit value has no positive counterpart in 32 bits. The size is checked
  // before Qt decodes the pixels.
  const int64_t width = in.i32(), height = std::abs(int64_t(in.i32()));
  if (width * height > OdLimits::kEmbeddedPixels) throw OdError(eInvalidInput);
  return QImage::fromData(bytes, "DIB");
}

QByteArray bytesOf(const OdByteReader& part) {
  return {reinterpret_cast<const char*>(part.data()), int(part.size())};
}

// How wide and high a metafile, or what one of its records draws, is. Some programs don't tell.
struct Extent {
  double x = 0, y = 0;
  // A logo within a text isn't the picture of the whole.
  bool covers(const Extent& whole) const {
    constexpr double kMost = 0.9;
    // With a whole of 1000 by 500, a record of 950 by 480 covers it and one of 300 by 480 doesn't.
    // A size of zero or less counts as unknown and passes, so a record without a size is accepted.
    return (x <= 0 || x >= kMost * whole.x) && (y <= 0 || y >= kMost * whole.y);
  }
};

// The bitmap that an enhanced metafile consists of.
QImage readEnhancedMetafile(OdByteReader in) {
  constexpr uint32_t kHeader = 1, kStretchBitmap = 81;
  constexpr int kHeadSize = 8, kBitmapPlacesAt = 48;
  Extent whole;
  while (in.left() >= kHeadSize) {
    const bool isFirst = in.tell() == 0;
    const uint64_t start = in.tell();
    const uint32_t type = in.u32(), size = in.u32();
    // The size includes the eight bytes of type and size, so a smaller one can't be a record.
    // Without a header at the very start this is no enhanced metafile, and the result is null.
    if (size < kHeadSize || (isFirst && type != kHeader)) break;
    // Back to the start of the record, since the offsets within it count from its type field.
    in.seek(start);
    OdByteReader record = in.part(size);
    if (type != kHeader && type != kStretchBitmap) continue;
    record.seek(kHeadSize);
    const double left = record.i32(), top = record.i32(), right = record.i32(),
                 bottom = record.i32();
    const Extent extent{right - left, bottom - top};
    if (type == kHeader) whole = extent;
    if (type == kHeader || !extent.covers(whole)) continue;
    record.seek(kBitmapPlacesAt);
    const uint32_t headerAt = record.u32(), headerSize = record.u32(), pixelsAt = record.u32(),
                   pixelsSize = record.u32();
    // The header with its colours and the pixels may lie apart in the record; joined, they have
    // the layout that readBitmap expects.
    return readBitmap(bytesOf(record.slice(headerAt, headerSize)) +
                      bytesOf(record.slice(pixelsAt, pixelsSize)));
  }
  return {};
}

// The same of an old metafile. One may carry an enhanced one within, in pieces.
QImage readMetafile(OdByteReader in) {
  constexpr int kHeaderSize = 18, kHeadSize = 6;
  constexpr uint16_t kEnd = 0, kWindowSize = 0x20C, kEscape = 0x626, kStretchBitmap = 0xF43;
  constexpr int kTargetSizeAt = 20, kBitmapAt = 28, kMarkAt = 10, kPieceAt = 44;
  const auto readExtent = [](const QByteArray& record, int at) {
    OdByteReader size(record);
    size.seek(uint64_t(at));
    // The height is stored before the width, so the order of these two reads matters.
    const double y = std::abs(size.i16()), x = std::abs(size.i16());
    return Extent{x, y};
  };
  in.skip(kHeaderSize);
  Extent whole;
  QByteArray enhanced;
  while (in.left() >= kHeadSize) {
    const uint64_t start = in.tell();
    // Old metafiles count in 16-bit words: the smallest record, 3 words, has 6 bytes. Widening
    // before doubling keeps a large count from wrapping round.
    const uint64_t size = 2 * uint64_t(in.u32());
    const uint16_t function = in.u16();
    if (size < kHeadSize || function == kEnd) break;
    in.seek(start);
    const QByteArray record = bytesOf(in.part(size));
    if (function == kWindowSize) whole = readExtent(record, kHeadSize);
    if (function == kStretchBitmap && readExtent(record, kTargetSizeAt).covers(whole))
      return readBitmap(record.mid(kBitmapAt));
    // Pieces are joined in the order of their records. If there are none, the enhanced reader gets
    // no bytes and returns null.
    if (function == kEscape && record.mid(kMarkAt, 4) == "WMFC") enhanced += record.mid(kPieceAt);
  }
  return readEnhancedMetafile(OdByteReader(enhanced));
}

QImage readContents(OdByteReader in) {
  constexpr uint32_t kPlaceable = 0x9AC6CDD7;
  constexpr int kPlaceableSize = 22, kEnhancedAt = 4;
  const bool isPlaceable = in.u32() == kPlaceable;
  in.seek(isPlaceable ? kPlaceableSize : kEnhancedAt);
  // A part counts its positions from zero again, which readEnhancedMetafile needs to recognise the
  // first record.
  const OdByteReader metafile = in.part(in.left());
  return isPlaceable ? readMetafile(metafile) : readEnhancedMetafile(metafile);
}

QImage readPresentation(OdByteReader in) {
  constexpr int kHeaderSize = 40;
  in.skip(kHeaderSize);
  return readMetafile(in.part(in.left()));
}

// A bitmap file behind its length.
QImage readNative(OdByteReader in) {
  constexpr int kLengthSize = 4, kFileHeaderSize = 14;
  in.skip(kLengthSize);
  const QByteArray bytes = bytesOf(in.part(in.left()));
  // readBitmap starts at the bitmap's own header, so the 14 bytes of the file header in front are
  // cut off.
  return bytes.startsWith("BM") ? readBitmap(bytes.mid(kFileHeaderSize)) : QImage();
}

// Null where the document has no such stream, or a damaged one.
QImage readStream(const OdDgOle2Storage& document, const char* name,
                  QImage (*read)(OdByteReader)) try {
  const OdDgOle2StreamPtr stream = document.openStream(name);
  return stream ? read(OdByteReader(stream->bytes())) : QImage();
} catch (const OdError&) {
  return {};
}

}  // namespace

QImage rdwgEmbeddedPicture(const OdBinaryData& compoundDocument) try {
  const OdDgOle2StoragePtr document =
      openCompoundFile({compoundDocument.begin(), compoundDocument.end()});
  if (!document) return {};
  QImage picture = readStream(*document, "CONTENTS", readContents);
  if (picture.isNull()) picture = readStream(*document, "\x02OlePres000", readPresentation);
  if (picture.isNull()) picture = readStream(*document, "\x01Ole10Native", readNative);
  return picture;
} catch (const OdError&) {
  return {};
}
