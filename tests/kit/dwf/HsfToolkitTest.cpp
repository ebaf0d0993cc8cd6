/*
 * Tests the reading of W3D streams that HsfBuilder writes opcode by opcode. Model feeds such a
 * stream to a BStreamFileToolkit in pieces, and its handlers note segments, colours, lines and
 * shells in one line of text, to which the error is added at the end. The tests compare that line,
 * the last shell and the list of what was left out. Most streams put something ordinary behind the
 * difficult part, since a reader that loses its place would miss it.
 */
#include "kit/dwf/HsfToolkit.h"

#include <gmock/gmock.h>

#include <random>

#include "tests/kit/dwf/HsfBuilder.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

const std::vector<OdGePoint3d> kSquare = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
constexpr uint8_t kStrips = 4, kAttributes = 8;

// What a stream holds, with its segments and shells in a line such as "(Root S )".
struct Model {
  // Small pieces make the toolkit stop in the middle of opcodes and go on with the next call. The
  // handlers must be set before the first piece, and finish comes after the last, as only then is
  // it known that nothing more follows.
  explicit Model(const std::vector<uint8_t>& bytes, size_t piece = 100) {
    watch<TK_Open_Segment>(TKE_Open_Segment,
                           [&](auto& s) { outline += '(' + s.name.toStdString() + ' '; });
    watch<TK_Close_Segment>(TKE_Close_Segment, [&](auto&) { outline += ')'; });
    watch<TK_Color_RGB>(TKE_Color_RGB, [&](auto&) { outline += "C "; });
    watch<TK_Line>(TKE_Line, [&](auto&) { outline += "L "; });
    watch<TK_Shell>(TKE_Shell, [&](auto& s) {
      // A shell without points leaves no S and doesn't replace the last one.
      if (s.points.isEmpty()) return;
      outline += "S ";
      shell = s;
    });
    for (size_t at = 0; at < bytes.size(); at += piece)
      toolkit.parse(bytes.data() + at, std::min(piece, bytes.size() - at));
    toolkit.finish();
    outline += toolkit.error().toStdString();
  }
  // Derives from the handler of the opcode, so that its reading stays as it is and only execute is
  // replaced by a call of tell with the object just read.
  template <class Handler>
  void watch(TK_Opcode opcode, std::function<void(const Handler&)> tell) {
    struct Watcher : Handler {
      void execute() override { tell(*this); }
      std::function<void(const Handler&)> tell;
    };
    const auto watcher = std::make_shared<Watcher>();
    watcher->tell = tell;
    toolkit.setHandler(opcode, watcher);
  }

  BStreamFileToolkit toolkit;
  std::string outline;
  TK_Shell shell;  // the last one
};

std::string noise(size_t size) {
  // The fixed seed gives the same bytes on each run, so a failure can be repeated.
  std::mt19937 random(1);
  std::string bytes(size, 0);
  for (char& c : bytes) c = char(random());
  return bytes;
}

TEST(HsfToolkit, ReadsAModelInPieces) {
  // Longer than the 254 bytes that a single length byte can tell: the builder writes 255 and then
  // the length in 32 bits.
  const std::string longName(300, 'x');
  HsfBuilder b;
  b.open("Root").open(longName).shell(kSquare, {3, 0, 1, 2}).close().close();
  for (bool isPacked : {false, true}) {
    // Pieces of one byte split every number of the stream; with 10000 the whole stream comes at
    // once.
    for (size_t piece : {1, 100, 10000}) {
      const Model model(b.stream(isPacked), piece);
      EXPECT_EQ(model.outline, "(Root (" + longName + " S ))");
      EXPECT_EQ(model.shell.points.at(2).y, 1);
      EXPECT_THAT(model.shell.faces, ElementsAre(3, 0, 1, 2));
    }
  }
}

TEST(HsfToolkit, ReadsThePackedFormsOfShells) {
  // The entry 4 begins a strip, 0 1 3 2, whose second triangle is turned to 3 1 2 to keep its
  // direction. The entry -4 begins a fan around its first point: 0 1 2 and 0 2 3.
  const Model strips(
      HsfBuilder().shell(kSquare, {4, 0, 1, 3, 2, -4, 0, 1, 2, 3}, kStrips).stream());
  EXPECT_THAT(strips.shell.faces, ElementsAre(3, 0, 1, 3, 3, 3, 1, 2, 3, 0, 1, 2, 3, 0, 2, 3));

  // Samples of 12 bits: 000 FFF 555, FFF 000 AAA. Then entries of 16 bits.
  HsfBuilder b;
  // The six floats are the corners of the box in which the samples are placed. For the first point
  // 000 gives 10, FFF gives 22, and 555, a third of FFF, gives 30 + 3 / 3 = 31.
  b.op(TKE_Shell).data({0x13, 0, 1}).count(2).floats({10, 20, 30, 11, 22, 33}).data({12}).count(12);
  b.count(0x000FFF55).count(0x5FFF000A).count(0xAA000000);
  // The bytes 40 9C are 40000, which only comes out right if entries of 16 bits are read without a
  // sign.
  b.data({1}).count(7).data({16, 2, 0, 1, 0, 0x40, 0x9C});
  const Model packed(b.stream());
  ASSERT_EQ(packed.outline, "S ");
  EXPECT_LT(packed.shell.points.at(0).distanceTo({10, 22, 31}), 1e-9);
  EXPECT_LT(packed.shell.points.at(1).distanceTo({11, 20, 32}), 1e-9);
  EXPECT_THAT(packed.shell.faces, ElementsAre(2, 1, 40000));

  HsfBuilder coloured;
  // Two triangles, of which only the second has a colour. The first gets an empty entry, so that
  // the colours stay in step with the faces.
  coloured.shell(kSquare, {3, 0, 1, 2, 3, 0, 2, 3}, kAttributes);
  coloured.data({34, 1}).count(1).data({1, 8}).count(3).data({10, 20, 30, 0});
  EXPECT_THAT(Model(coloured.stream()).shell.faceColors,
              ElementsAre(std::nullopt, HsfColor{10, 20, 30}));
}

TEST(HsfToolkit, ReadsShellsThatArePackedByConnectivity) {
  // A hole is closed in the packing by a point that isn't stored, and triangles touching it are
  // dropped: in the third case all four meet in point 4, so none is left. Doubles are points that
  // stand for earlier ones: in the last but one, 3 stands for 2 and 4 for 1, so the second
  // triangle 3 4 5 becomes 2 1 3, its last point moving up.
  constexpr uint32_t kHoles = 0x08, kDoubles = 0x10;
  // Each step builds a triangle on the current edge of an outline. Step 0 takes a new point
  // inside, 1 the outline's point before the edge, 3 the one after it, and 2 closes the last
  // triangle. Step 4 splits the outline, and the part behind the edge is finished first: 4 2 2
  // gives 0 1 3, then 3 1 2, and only then 0 3 4.
  const struct {
    std::vector<uint8_t> steps;
    std::vector<uint32_t> lists;
    size_t points;
    std::vector<std::vector<int>> triangles;
  } cases[] = {
      {{0, 3, 3, 2}, {0x80}, 5, {{0, 1, 4}, {4, 1, 2}, {4, 2, 3}, {4, 3, 0}}},
      {{1, 1, 2}, {0x80}, 5, {{0, 1, 4}, {4, 1, 3}, {3, 1, 2}}},
      {{0, 3, 3, 2}, {kHoles, 1, 4}, 4, {}},
      {{4, 2, 2}, {0}, 5, {{0, 1, 3}, {3, 1, 2}, {0, 3, 4}}},
      {{4, 2, 2}, {kHoles, 1, 4}, 4, {{0, 1, 3}, {3, 1, 2}}},
      {{4, 2, 3, 3, 2}, {0}, 7, {{0, 1, 3}, {3, 1, 2}, {0, 3, 4}, {0, 4, 5}, {0, 5, 6}}},
      {{4, 3, 3, 2, 2}, {0}, 7, {{0, 1, 5}, {5, 1, 2}, {5, 2, 3}, {5, 3, 4}, {0, 5, 6}}},
      {{2, 2}, {kDoubles, 4, 3, 2, 1, 1}, 4, {{0, 1, 2}, {2, 1, 3}}},
      {{2, 2}, {kHoles | kDoubles, 1, 5, 4, 3, 2, 1, 1}, 3, {{0, 1, 2}}},
  };
  for (const auto& c : cases) {
    HsfBuilder b;
    // The zero ends the attributes of the shell. The segment closed behind it must appear in the
    // outline, which shows that the reader stopped at the right byte.
    const Model model(b.surface(c.steps, c.lists, c.points).data({0}).close().stream());
    EXPECT_EQ(model.outline, "S )");
    std::vector<int32_t> faces;
    for (const std::vector<int>& t : c.triangles) faces.insert(faces.end(), {3, t[0], t[1], t[2]});
    EXPECT_EQ(model.shell.faces, faces) << testing::PrintToString(c.steps);
  }

  // The bytes for edges are in an order that nobody knows.
  HsfBuilder b;
  b.surface({3, 2}, {0}, 4).data({77, 1, 1, 0, 1, 1, 1, 0});
  // The triangles are 0 1 2 and 0 2 3, and the edge they share is the hidden one.
  EXPECT_THAT(Model(b.stream()).shell.hiddenEdges, ElementsAre(HsfEdge(0, 2)));
}

TEST(HsfToolkit, LeavesOutShellsThatContradictThemselves) {
  // All cases announce four points. Two closed triangles without doubles, for example, would need
  // six; a lone step 3 never closes its outline; and a list holding just the number 8 announces
  // holes that don't follow.
  const struct {
    std::vector<uint8_t> steps;
    std::vector<uint32_t> lists;
  } cases[] = {{{2, 2}, {0}},
               {{0, 2}, {0}},
               {{3}, {0}},
               {{4, 2}, {0}},
               {{9, 2}, {0}},
               {{2}, {0x08, 1, 3}},
               {{2}, {8}},
               {{2}, {}},
               {{2, 2}, {0x10, 2, 3, 4}},
               {{2, 2}, {0x10, 2, 3, 0xFFFFFFFF}}};
  for (const auto& c : cases) {
    HsfBuilder b;
    b.surface(c.steps, c.lists, 4).data({0});
    // The square behind it has to come out whole, so the bad shell must be read to its end even
    // though it is dropped.
    const Model model(b.open("").shell(kSquare, {3, 0, 1, 2}).close().stream());
    EXPECT_EQ(model.outline, "( S )") << testing::PrintToString(c.steps);
    EXPECT_THAT(model.toolkit.leftOut(),
                ElementsAre(Pair("shells in a packing that can't be read", 1)));
  }
}

TEST(HsfToolkit, GoesOnBehindWhatItDoesNotDraw) {
  const auto with = [](TK_Opcode opcode) { return HsfBuilder().op(opcode); };
  // What stands between the start of segment A and a line. An empty drawn means that nothing of it
  // may show, and without leftOut it must not be reported either.
  const struct {
    const char* what;
    HsfBuilder opcodes;
    const char* drawn;
    const char* leftOut;
  } cases[] = {
      {"material", with(TKE_Color).data({1, 0x69, 0, 1, 2, 3}).name("glass").floats({1, 2}), "",
       nullptr},
      {"weight with a unit", with(TKE_Line_Weight).floats({-2}).data({3}), "", nullptr},
      {"user data", with(TKE_Start_User_Data).count(3).text("))l]"), "", nullptr},
      {"a single line's colour",
       with(TKE_Geometry_Attributes).op(TKE_Color_RGB).data({4, 1, 2, 3, 0}), "", nullptr},
      {"rendering options", with(TKE_Rendering_Options).count(0x41).count(0x41).floats({1, 0.5}),
       "", nullptr},
      {"picture", with(TKE_Image).floats({0, 0, 0}).text(noise(20000)), "", nullptr},
      {"unknown attributes",
       HsfBuilder()
           .shell(kSquare, {3, 0, 1, 2}, kAttributes)
           .data({50})
           .text(noise(5000))
           .data({0}),
       "S ", nullptr},
      {"coarser shell", with(TKE_Shell).data({0x12, 1}).count(1).floats({1, 2, 3}).faceList({1, 0}),
       "", nullptr},
      {"connectivity", with(TKE_Shell).data({0x58, 0, 5}).count(200).text(noise(900)).data({0}), "",
       "shells in a packing that can't be read"},
      {"mesh",
       with(TKE_Mesh).data({0x18, 0}).count(1).count(1).floats({1, 2, 3}).text(noise(40)).data({0}),
       "", nullptr},
      {"endless line", with(TKE_Infinite_Line).floats({0, 0, 0, 0, 0, 1}), "", "endless lines"},
      {"no opcode", HsfBuilder().data({200, 0, 201}), "", "places that can't be read"},
  };
  for (const auto& c : cases) {
    HsfBuilder b;
    // If too few or too many bytes are passed over, the line, the end of A or the square of the
    // next segment is missing from the outline.
    b.open("A").put(c.opcodes.bytes.data(), c.opcodes.bytes.size());
    b.op(TKE_Line).floats({0, 0, 0, 1, 1, 1}).close();
    b.open("").shell(kSquare, {3, 0, 1, 2}).close();
    const Model model(b.stream());
    EXPECT_EQ(model.outline, std::string("(A ") + c.drawn + "L )( S )") << c.what;
    if (c.leftOut)
      EXPECT_THAT(model.toolkit.leftOut(), ElementsAre(Pair(c.leftOut, 1))) << c.what;
    else
      EXPECT_TRUE(model.toolkit.leftOut().empty()) << c.what;
  }
}

TEST(HsfToolkit, SaysWhereItCannotGoOn) {
  std::vector<uint8_t> cut = HsfBuilder().open("A").close().stream(false);
  // Takes away the opcode that ends the stream. Both segments marks are read, and only finish can
  // tell that something is lacking.
  cut.pop_back();
  EXPECT_EQ(Model(cut).outline, "(A )the stream ends before the model does");
  // The test above passes over the same byte 200 with known opcodes behind it; here only the end
  // of the stream follows.
  EXPECT_EQ(Model(HsfBuilder().data({200}).stream(false)).outline,
            "an opcode that can't be read: 200");
  // The count of 4294967295 points has no points behind it, so it must end in an error and not in
  // an attempt to make room for them.
  EXPECT_EQ(Model(HsfBuilder().op(TKE_Polyline).count(0xFFFFFFFF).stream(false)).outline,
            "the stream ends before the model does");
}

}  // namespace
