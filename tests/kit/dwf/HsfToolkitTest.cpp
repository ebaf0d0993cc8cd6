#include "kit/dwf/HsfToolkit.h"

#include <gmock/gmock.h>
#include <zlib.h>

#include "tests/kit/dwf/HsfBuilder.h"

namespace {

struct Segments : TK_Open_Segment {
  std::vector<std::string> names;
  void execute() override { names.push_back(name.toStdString()); }
};
struct Shells : TK_Shell {
  int count = 0;
  void execute() override { ++count; }
};

HsfBuilder model() {
  HsfBuilder b;
  b.open("Root").open(std::string(300, 'x'));
  b.shell({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {3, 0, 1, 2});
  b.close().close();
  return b;
}

TEST(HsfToolkit, ReadsAModelInPieces) {
  HsfBuilder plain = model(), packed;
  packed.pack(plain.bytes).u8(0);
  plain.u8(0);
  for (const auto& bytes : {plain.bytes, packed.bytes})
    for (size_t piece : {size_t(1), size_t(100), bytes.size()}) {
      BStreamFileToolkit toolkit;
      const auto segments = std::make_shared<Segments>();
      const auto shells = std::make_shared<Shells>();
      toolkit.setHandler(TKE_Open_Segment, segments);
      toolkit.setHandler(TKE_Shell, shells);
      for (size_t at = 0; at < bytes.size(); at += piece)
        toolkit.parse(bytes.data() + at, std::min(piece, bytes.size() - at));
      EXPECT_EQ(toolkit.finish(), BStreamFileToolkit::kComplete) << toolkit.error().toStdString();
      EXPECT_THAT(segments->names, testing::ElementsAre("Root", std::string(300, 'x')));
      EXPECT_EQ(shells->count, 1);
      EXPECT_EQ(shells->points[2].y, 1);
      EXPECT_THAT(shells->faces, testing::ElementsAre(3, 0, 1, 2));
    }
}

TEST(HsfToolkit, SaysWhereItCannotGoOn) {
  const auto error = [](HsfBuilder b) {
    BStreamFileToolkit toolkit;
    toolkit.parse(b.bytes.data(), b.bytes.size());
    EXPECT_EQ(toolkit.finish(), BStreamFileToolkit::kError);
    return toolkit.error().toStdString();
  };
  EXPECT_EQ(error(model()), "the stream ends before the model does");
  HsfBuilder unknown = model();
  unknown.u8(200);
  EXPECT_EQ(error(unknown), "an opcode that can't be read: 200");
  HsfBuilder huge;
  huge.u8(TKE_Polyline);
  huge.u32(0xFFFFFFFF);
  EXPECT_EQ(error(huge), "the stream ends before the model does");
}

}  // namespace
