#include "plugin/entities/RDwgEmbeddedPicture.h"

#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "kit/runtime/OdLimits.h"

namespace {

// As it lies in memory and in metafiles: a header, the colours, the pixels.
QImage readBitmap(const QByteArray& bytes) {
  OdByteReader in(bytes);
  in.skip(4);
  const int64_t width = in.i32(), height = std::abs(int64_t(in.i32()));
  if (width * height > OdLimits::kEmbeddedPixels) throw OdError(eInvalidInput);
  return QImage::fromData(bytes, "DIB");
}

QByteArray bytesOf(const OdByteReader& part) {
  return {reinterpret_cast<const char*>(part.data()), int(part.size())};
}

// The first bitmap that an enhanced metafile draws.
QImage readEnhancedMetafile(OdByteReader in) {
  constexpr uint32_t kHeader = 1, kStretchBitmap = 81;
  constexpr int kHeadSize = 8, kBitmapPlacesAt = 48;
  while (in.left() >= kHeadSize) {
    const bool isFirst = in.tell() == 0;
    const uint64_t start = in.tell();
    const uint32_t type = in.u32(), size = in.u32();
    if (size < kHeadSize || (isFirst && type != kHeader)) break;
    in.seek(start);
    OdByteReader record = in.part(size);
    if (type != kStretchBitmap) continue;
    record.seek(kBitmapPlacesAt);
    const uint32_t headerAt = record.u32(), headerSize = record.u32(), pixelsAt = record.u32(),
                   pixelsSize = record.u32();
    return readBitmap(bytesOf(record.slice(headerAt, headerSize)) +
                      bytesOf(record.slice(pixelsAt, pixelsSize)));
  }
  return {};
}

// The same of an old metafile. One may carry an enhanced one within, in pieces.
QImage readMetafile(OdByteReader in) {
  constexpr int kHeaderSize = 18, kHeadSize = 6;
  constexpr uint16_t kEnd = 0, kEscape = 0x626, kStretchBitmap = 0xF43;
  constexpr int kBitmapAt = 28, kMarkAt = 10, kPieceAt = 44;
  in.skip(kHeaderSize);
  QByteArray enhanced;
  while (in.left() >= kHeadSize) {
    const uint64_t start = in.tell();
    const uint64_t size = 2 * uint64_t(in.u32());
    const uint16_t function = in.u16();
    if (size < kHeadSize || function == kEnd) break;
    in.seek(start);
    const QByteArray record = bytesOf(in.part(size));
    if (function == kStretchBitmap) return readBitmap(record.mid(kBitmapAt));
    if (function == kEscape && record.mid(kMarkAt, 4) == "WMFC") enhanced += record.mid(kPieceAt);
  }
  return readEnhancedMetafile(OdByteReader(enhanced));
}

QImage readContents(const std::vector<uint8_t>& bytes) {
  constexpr uint32_t kPlaceable = 0x9AC6CDD7;
  constexpr int kPlaceableSize = 22, kEnhancedAt = 4;
  OdByteReader in(bytes);
  const bool isPlaceable = in.u32() == kPlaceable;
  in.seek(isPlaceable ? kPlaceableSize : kEnhancedAt);
  const OdByteReader metafile = in.part(in.left());
  return isPlaceable ? readMetafile(metafile) : readEnhancedMetafile(metafile);
}

}  // namespace

QImage rdwgEmbeddedPicture(const OdBinaryData& compoundDocument) try {
  constexpr int kPresentationHeader = 40;
  const OdDgOle2StoragePtr document =
      openCompoundFile({compoundDocument.begin(), compoundDocument.end()});
  if (!document) return {};
  if (const auto contents = document->openStream("CONTENTS"))
    return readContents(contents->bytes());
  if (const auto shown = document->openStream("\x02OlePres000")) {
    OdByteReader in(shown->bytes());
    in.skip(kPresentationHeader);
    return readMetafile(in.part(in.left()));
  }
  // A bitmap file behind its length.
  if (const auto native = document->openStream("\x01Ole10Native")) {
    constexpr int kLengthSize = 4, kFileHeader = 14;
    const QByteArray bytes = bytesOf(OdByteReader(native->bytes())).mid(kLengthSize);
    if (bytes.startsWith("BM")) return readBitmap(bytes.mid(kFileHeader));
  }
  return {};
} catch (const OdError&) {
  return {};
}
