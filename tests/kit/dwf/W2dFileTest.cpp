/*
 * Tests the reading of W2D streams, which W2dBuilder writes object by object, in their binary,
 * text and packed forms. Read holds a stream with the WT_File on it: collect registers a class of
 * objects to keep, and run then goes through the stream until it ends or fails. The tests look at
 * the collected objects, at the rendition, which holds the attributes in force, and at the error.
 */
#include <gmock/gmock.h>
#include <zlib.h>

#include <map>

#include "kit/dwf/DWFStream.h"
#include "tests/kit/dwf/W2dBuilder.h"

namespace {

using testing::ElementsAre;

// Everything that a stream holds, by class, and how its reading ended.
struct Read {
  explicit Read(std::vector<uint8_t> bytes) : stream(std::move(bytes)), file(stream) {}
  template <class T>
  std::vector<T>& collect() {
    // Shared by the handler and kept, so the returned reference stays good as long as the Read
    // does. It has to be called before run, or nothing is collected.
    auto all = std::make_shared<std::vector<T>>();
    file.on<T>([=](const T& o) {
      all->push_back(o);
      // With a handler of its own a class still needs this for its attributes to reach the
      // rendition.
      file.applyDefault(o);
    });
    kept.push_back(all);
    return *all;
  }
  Read& run() {
    while (file.processNext()) {
    }
    return *this;
  }
  // Must stay before file, which is built on it.
  DWFBufferInputStream stream;
  WT_File file;
  std::vector<std::shared_ptr<void>> kept;
};

std::string where(const WT_Point_Set& points) {
  std::string s;
  for (const WT_Logical_Point& p : points)
    s += std::to_string(p.x) + "," + std::to_string(p.y) + " ";
  return s;
}

TEST(W2dFile, CoordinatesFollowTheLastPointOfWhateverCameBefore) {
  W2dBuilder w;
  // The point starts at 100,200. The line adds 1,2 and 10,-20 and ends at 111,182; the text adds
  // 5,5, which gives 116,187; the polygon goes on from there to 117,188 and ends at 118,189.
  w << "O" << 100 << 200;
  w << uint8_t(0x0C) << int16_t(1) << int16_t(2) << int16_t(10) << int16_t(-20);
  w << "x" << 5 << 5 << "'it\\'s'";
  w << "F"
    << "p" << uint8_t(3) << 1 << 1 << 1 << 0 << 0 << 1 << "f";
  w << "P 2 7,8 9,10 ";  // absolute, and leaves the point alone
  // Continues from 118,189, the end of the polygon, and not from 9,10.
  w << uint8_t(0x10) << uint8_t(2) << int16_t(1) << int16_t(1) << int16_t(1) << int16_t(1);
  Read r(w.done());
  auto& lines = r.collect<WT_Polyline>();
  auto& fills = r.collect<WT_Polygon>();
  auto& texts = r.collect<WT_Text>();
  r.run();
  EXPECT_EQ(r.file.error(), "");
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(where(lines[0].points), "101,202 111,182 ");
  ASSERT_EQ(texts.size(), 1u);
  EXPECT_EQ(texts[0].string, "it's");
  ASSERT_EQ(fills.size(), 1u);
  EXPECT_EQ(where(fills[0].points), "117,188 118,188 118,189 ");
  EXPECT_EQ(where(lines[1].points), "7,8 9,10 ");
  EXPECT_EQ(where(lines[2].points), "119,190 120,191 ");
}

TEST(W2dFile, AttributesHoldUntilTheyChange) {
  W2dBuilder w;
  w << "(Layer 7 'Power \"A\"')"
    << "c" << uint8_t(40) << uint8_t(0x17) << 12;
  // The 16 bits say which fields of the font follow: three are set for the name, the height and
  // one more. The second font below has just the bit 0x20, for the height, so the name stays
  // Courier.
  w << uint8_t(0x06) << uint16_t(0x0421) << "'Courier'" << 300 << 0x2000u;
  w << "(DashPattern 40 2 5,6)(URL (3 'http://a' 'A'))"
    << "v"
    << "L 0,0 1,1 ";
  w << uint8_t(0xCC) << uint8_t(2) << uint8_t(0x06) << uint16_t(0x20) << 150;
  // Layer 7 comes back by its number alone and has its name from the first time; link 3 is found
  // again in the same way.
  w << "(Layer 8 B)" << uint8_t(0xAC) << uint8_t(7) << "(URL 3)";
  Read r(w.done());
  int drawn = 0;
  // Runs while the line is drawn, so it sees the attributes as they are at that moment, before the
  // changes behind the line.
  r.file.on<WT_Polyline>([&](const WT_Polyline&) {
    ++drawn;
    const WT_Rendition& now = r.file.rendition();
    EXPECT_EQ(now.layer.name, "Power \"A\"");
    EXPECT_TRUE(now.colorSet);
    EXPECT_EQ(now.color.rgba.value(), 0xFF00FF00u);
    EXPECT_EQ(now.lineWeight.weight, 12);
    EXPECT_EQ(now.font.name, "Courier");
    EXPECT_EQ(now.dashPattern.number, 40);
    EXPECT_THAT(now.dashPattern.dashes, ElementsAre(5, 6));
    EXPECT_EQ(now.url.items.at(0).address, "http://a");
    EXPECT_FALSE(now.visibility.on);
  });
  r.run();
  // Without this the checks in the handler could be skipped unnoticed.
  EXPECT_EQ(drawn, 1);
  const WT_Rendition& end = r.file.rendition();
  EXPECT_EQ(end.layer.name, "Power \"A\"");
  EXPECT_EQ(end.linePattern.pattern, 2);
  // Choosing line pattern 2 has put the dash pattern out of force.
  EXPECT_EQ(end.dashPattern.number, -1);
  EXPECT_EQ(end.font.name, "Courier");
  EXPECT_EQ(end.font.height, 150);
  EXPECT_EQ(end.url.items.at(0).friendlyName, "A");
}

TEST(W2dFile, BoundsOfArcsAndTurnedEllipses) {
  WT_Outline_Ellipse quarter;
  quarter.center = {10, 10};
  quarter.major = quarter.minor = 100;
  quarter.start = 0x2000;  // 45 to 135 degrees
  quarter.end = 0x6000;
  WT_Logical_Box box = quarter.bounds();
  // The ends lie 70.7 to either side of the centre, cut to 70: x from 10 - 70 to 10 + 70, and y
  // from 80. The top, 110, is at 90 degrees, between the two ends, so the ends alone would not do.
  EXPECT_THAT((std::array{box.min.x, box.min.y, box.max.x, box.max.y}),
              ElementsAre(-60, 80, 80, 110));
  WT_Filled_Ellipse upright;
  upright.major = 100;
  upright.minor = 50;
  // A quarter turn, as 0x10000 is a full one: the major axis points up, and width and height
  // change places.
  upright.tilt = 0x4000;
  box = upright.bounds();
  EXPECT_THAT((std::array{box.min.x, box.min.y, box.max.x, box.max.y}),
              ElementsAre(-50, -100, 50, 100));
}

TEST(W2dFile, ReadsPackedObjects) {
  const std::string inner = "L 0,0 3,4 (Layer 2 Inside)";
  std::vector<uint8_t> packed(compressBound(inner.size()));
  uLongf size = packed.size();
  compress(packed.data(), &size, reinterpret_cast<const Bytef*>(inner.data()), inner.size());
  W2dBuilder w;
  w << "{" << 0u << uint16_t(0x11);
  w.put(packed.data(), size);
  w << "}"
    << "L 5,5 6,6 ";
  // done leaves the end mark in w.bytes too, and the position of the changed byte below relies on
  // that.
  Read r(w.done());
  auto& lines = r.collect<WT_Polyline>();
  r.run();
  EXPECT_EQ(r.file.error(), "");
  EXPECT_EQ(lines.size(), 2u);
  // The layer was set inside the packed object and holds on behind it.
  EXPECT_EQ(r.file.rendition().layer.name, "Inside");

  // A changed byte is noticed by the checksum: what came before it stays.
  w.bytes[w.bytes.size() - 25 - 12] ^= 1;
  // The last 21 bytes are the brace, the second line and the end mark, and the 4 before them are
  // the checksum. The change is 12 bytes ahead of that, in the packed data.
  Read damaged(w.bytes);
  damaged.run();
  EXPECT_NE(damaged.file.error(), "");
}

TEST(W2dFile, SaysWhereItCannotGoOn) {
  const auto error = [](W2dBuilder w) { return Read(w.bytes).run().file.error().toStdString(); };
  EXPECT_EQ(error(W2dBuilder() << "L 0,0 1,1 "), "the stream ends before the drawing does");
  EXPECT_EQ(error(W2dBuilder() << uint8_t(0xFE)), "no object begins with 0xFE");
  // Announces far more points than there are bytes; like the oversized block below, it must give
  // an error, whatever its text.
  EXPECT_NE(error(W2dBuilder() << "p" << uint8_t(0) << uint16_t(65535) << 1), "");
  EXPECT_NE(error(W2dBuilder() << "{" << 0xFFFFFFF0u << uint16_t(6) << "abc"), "");
  EXPECT_EQ(error(W2dBuilder() << std::string(100, '(')), "objects nested too deep");
}

// The codes are those of the facsimile standard: 3 white, 2 black, 5 white; then none white, 10
// black.
TEST(W2dFile, FacsimilePicturesAreUnpacked) {
  const auto pixelsOf = [](std::string_view packed) {
    W2dBuilder w;
    // The size counts everything behind itself: 40 bytes for the fixed fields, the two colours and
    // the closing brace, and then the packed data.
    w << "{" << int32_t(40 + packed.size()) << uint16_t(WT_Raster::Group3X_Mapped) << uint16_t(10)
      << uint16_t(2) << 0 << 0 << 100 << 20 << 7 << uint8_t(2) << 0xFFFFFFFFu << 0xFF000000u
      << int32_t(packed.size()) << packed << "}";
    Read read(w.done());
    auto& images = read.collect<WT_Image>();
    read.run();
    // A picture that can't be unpacked must be reported as a loss instead of vanishing silently.
    EXPECT_EQ(images.empty(), !read.file.losses().empty());
    return images.empty() ? std::vector<uint8_t>() : images[0].data;
  };
  // Ten pixels take two bytes per row, with 1 for black: 00011000 00 is 18 00, and ten ones are FF
  // C0.
  const auto picture = ElementsAre(0x18, 0x00, 0xFF, 0xC0);
  // The length is given because the data contain a zero byte, at which a plain literal would end.
  EXPECT_THAT(pixelsOf({"\x8F\x0D\x42\x00", 4}), picture);  // 1000 11 1100 00110101 0000100
  EXPECT_THAT(pixelsOf({"\x8F\x00\x35\x08", 4}), picture);  // each row fills whole bytes
  // Breaks off within the second row, and then not even the first is given out.
  EXPECT_THAT(pixelsOf({"\x8F\x0D", 2}), testing::IsEmpty());
}

TEST(W2dFile, AColorMapOfTheStreamHoldsForTheIndexesBehindIt) {
  W2dBuilder w;
  // The size 12 covers the opcode, the count, two colours and the brace.
  w << "{" << 12 << uint16_t(1) << uint8_t(2) << 0xFF000000u << 0xFF107F10u << "}"
    << "c" << uint8_t(1);
  Read read(w.done());
  auto& colors = read.collect<WT_Color>();
  read.run();
  ASSERT_EQ(colors.size(), 1u);
  // Index 1 is looked up in the new map, whose second colour has 7F for green.
  EXPECT_EQ(colors[0].rgba.g, 0x7F);
  EXPECT_EQ(read.file.rendition().colorMap.colors.size(), 2u);
}

}  // namespace
