// The pictures in the documents that other programs embed.
#include "plugin/entities/RDwgEmbeddedPicture.h"

#include <gtest/gtest.h>

#include "dgn/source/io/storage/OdDgOle2Storage.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/runtime/OdBytes.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

// Builds metafiles and bitmaps byte by byte, stores them in a compound file and checks which
// picture rdwgEmbeddedPicture finds there. bitmap() makes the innermost piece, enhanced() and
// record() put metafile records around it, and pictureOf() writes the result to a named stream and
// hands over the saved bytes. Records hold sizes and offsets worked out from this constant and
// from fixed positions, so a change to one layout must be carried into the others. The last test
// takes sample drawings instead and compares each picture with its frame.
constexpr int kBitmapHeader = 40;

// Two by one pixels, red and blue.
OdByteWriter bitmap(int32_t width = 2) {
  OdByteWriter out;
  out.u32(kBitmapHeader);
  out.i32(width);
  out.i32(1);
  out.u16(1);
  out.u16(24);
  out.zeros(24);
  // Blue comes first in each pixel, so 0, 0, 255 is red. Two pixels take 6 bytes, and the two
  // zeros fill the row to 8, a multiple of four.
  for (const uint8_t c : {0, 0, 255, 255, 0, 0, 0, 0}) out.u8(c);
  return out;
}

void put(OdByteWriter& out, const OdByteWriter& part) {
  out.put(part.bytes.data(), part.bytes.size());
}

OdByteWriter enhanced(const OdByteWriter& picture) {
  constexpr uint32_t kHeaderSize = 88, kPictureAt = 80;
  OdByteWriter out;
  out.u32(1);
  out.u32(kHeaderSize);
  out.zeros(kHeaderSize - 8);
  out.u32(81);
  out.u32(uint32_t(kPictureAt + picture.bytes.size()));
  out.zeros(40);
  for (const size_t n : {size_t(kPictureAt), size_t(kBitmapHeader),
                         size_t(kPictureAt + kBitmapHeader), picture.bytes.size() - kBitmapHeader})
    out.u32(uint32_t(n));
  // So far the record has 8 + 40 + 16 = 64 bytes; 16 more bring the picture to offset 80, as the
  // first number above promises.
  out.zeros(kPictureAt - 64);
  put(out, picture);
  return out;
}

// A record of an old metafile: its head, and the content at its place.
void record(OdByteWriter& out, uint16_t function, size_t contentAt, const OdByteWriter& content,
            const char* mark = "") {
  OdByteWriter r;
  // The length counts words of two bytes: a 48 byte bitmap at 28 gives 38. An odd total would lose
  // a byte, and contentAt must leave room for the 10 bytes of head and the mark, or the count of
  // zeros below wraps around.
  r.u32(uint32_t((contentAt + content.bytes.size()) / 2));
  r.u16(function);
  r.zeros(4);
  r.put(mark, strlen(mark));
  r.zeros(contentAt - r.bytes.size());
  put(r, content);
  put(out, r);
}

OdByteWriter after(size_t zeros, const OdByteWriter& content) {
  OdByteWriter out;
  out.zeros(zeros);
  put(out, content);
  return out;
}

QImage pictureOf(const char* stream, const OdByteWriter& content) {
  const OdDgOle2StoragePtr file = createCompoundFile();
  file->createStream(stream)->write(content.bytes.data(), content.bytes.size());
  OdMemoryStream bytes;
  file->save(bytes);
  OdBinaryData data;
  data.resize(int(bytes.bytes().size()));
  std::copy(bytes.bytes().begin(), bytes.bytes().end(), data.begin());
  return rdwgEmbeddedPicture(data);
}

TEST(EmbeddedPicture, IsFoundInEachKindOfMetafile) {
  OdByteWriter plain, pieces, file;
  plain.u32(0x9AC6CDD7);
  plain.zeros(18 + 18);
  record(plain, 0xF43, 28, bitmap());

  pieces.zeros(40 + 18);
  const OdByteWriter whole = enhanced(bitmap());
  for (size_t at = 0; at < whole.bytes.size(); at += 50) {
    OdByteWriter piece;
    piece.put(whole.bytes.data() + at, std::min<size_t>(50, whole.bytes.size() - at));
    record(pieces, 0x626, 44, piece, "WMFC");
  }
  for (const int word : {3, 0, 0, -1, -1}) pieces.u16(uint16_t(word));  // its end, and more

  file.u32(0);
  file.put("BM", 2);
  file.zeros(12);
  put(file, bitmap());

  const struct {
    const char *what, *stream;
    OdByteWriter content;
  } cases[] = {{"old", "CONTENTS", plain},
               {"enhanced", "CONTENTS", after(4, whole)},
               {"enhanced within an old one", "\x02OlePres000", pieces},
               {"bitmap file", "\x01Ole10Native", file}};
  for (const auto& c : cases) {
    const QImage picture = pictureOf(c.stream, c.content);
    ASSERT_EQ(picture.size(), QSize(2, 1)) << c.what;
    EXPECT_EQ(picture.pixel(0, 0), qRgb(255, 0, 0)) << c.what;
    EXPECT_EQ(picture.pixel(1, 0), qRgb(0, 0, 255)) << c.what;
    OdByteWriter cut = c.content;
    for (; !cut.bytes.empty(); cut.bytes.resize(cut.bytes.size() * 2 / 3))
      pictureOf(c.stream, cut);  // reads nothing beyond its end
  }
  // A row of 2^30 pixels would need 3 * 2^30 bytes, more than a signed 32 bit number holds, while
  // the stream has 8.
  EXPECT_TRUE(pictureOf("CONTENTS", after(4, enhanced(bitmap(1 << 30)))).isNull());
  EXPECT_TRUE(pictureOf("Other", plain).isNull());

  OdByteWriter text = whole;  // with a logo in one corner
  constexpr int kRightAt = 16, kBottomAt = 20, kHeaderSize = 88;
  for (const int at : {kRightAt, kBottomAt}) {
    // The whole now reaches to 500 and the bitmap's record to 50, a tenth each way, so the bitmap
    // doesn't stand for the document.
    text.patch(uint64_t(at), int32_t(500));
    text.patch(uint64_t(kHeaderSize + at), int32_t(50));
  }
  EXPECT_TRUE(pictureOf("CONTENTS", after(4, text)).isNull());
  EXPECT_TRUE(rdwgEmbeddedPicture({}).isNull());
}

TEST(EmbeddedPicture, RealOnesFillTheirFrames) {
  const struct {
    const char* file;
    QSize pixels;
  } cases[] = {{"dwg/r2000-closed-spline.dwg", {700, 463}},
               {"dwg/dimension-factor.dwg", {719, 728}}};
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.file);
    const Imported drawing(path);
    ASSERT_EQ(drawing.all<RImageEntity>().size(), 1) << c.file;
    const RImageData& image = drawing.all<RImageEntity>()[0]->getData();
    EXPECT_EQ(QImage(image.getFileName()).size(), c.pixels);
    EXPECT_EQ(QSize(image.getPixelWidth(), image.getPixelHeight()), c.pixels);
    // Within a pixel the frame has the picture's form.
    EXPECT_NEAR(image.getUVector().getMagnitude() / image.getVVector().getMagnitude(), 1, 0.002);
  }
}

}  // namespace
