/*
 * Builds a proxy graphics stream by hand, plays it with odgiPlayProxyGraphics and compares the
 * calls that come out. Picture frames each call, Draw hands the player a Recorder and a set of
 * traits, and the Recorder turns geometry calls into short strings. Damaged and unknown calls are
 * mixed in to show that the sound ones around them still play.
 */
#include "kit/graphics/OdGiProxyGraphics.h"

#include <gtest/gtest.h>

#include <QStringList>

namespace {

// Writes down what it is sent.
class Recorder : public OdGiGeometry {
 public:
  QStringList calls;
  using OdGiGeometry::circle;
  using OdGiGeometry::pushModelTransform;
  void pushModelTransform(const OdGeMatrix3d& m) override {
    calls << QString("push %1 %2").arg(m.origin().x).arg(m.origin().y);
  }
  void popModelTransform() override { calls << "pop"; }
  void circle(const OdGePoint3d& c, double r, const OdGeVector3d& n) override {
    calls << QString("circle %1 %2 %3").arg(c.x).arg(r).arg(n.z);
  }
  void polyline(int n, const OdGePoint3d* p, const OdGeVector3d*, Marker) override {
    calls << QString("polyline %1 to %2 %3").arg(n).arg(p[n - 1].x).arg(p[n - 1].y);
  }
  void pline(const OdGiPolyline& l, int, int) override {
    QString s = l.closed ? "closed pline" : "pline";
    for (const auto& v : l.vertices)
      s += QString(" %1,%2,%3").arg(v.point.x).arg(v.point.y).arg(v.bulge);
    calls << s;
  }
  void text(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, double height, double,
            double, const OdString& s) override {
    calls << QString("text %1 %2").arg(height).arg(s);
  }
};

class Draw : public OdGiWorldDraw {
 public:
  OdGiSubEntityTraits& subEntityTraits() const override { return *traits; }
  OdGiGeometry& geometry() const override { return *recorder; }
  OdGiContext* context() const override { return nullptr; }
  OdSmartPtr<Recorder> recorder = odNew<Recorder>();
  OdSmartPtr<OdGiSubEntityTraits> traits = odNew<OdGiSubEntityTraits>();
};

// Eight zero bytes stand ahead of the calls. Each call starts with its size, which includes the 8
// bytes of size and kind: a color of 4 bytes gives 12.
struct Picture : OdByteWriter {
  Picture() { zeros(8); }
  void call(uint32_t kind, const OdByteWriter& data) {
    u32(uint32_t(data.bytes.size()) + 8);
    u32(kind);
    put(data.bytes.data(), data.bytes.size());
  }
};

// A count of -1 leaves out the leading number, for calls of a fixed length.
OdByteWriter doubles(std::initializer_list<double> numbers, int count = -1) {
  OdByteWriter w;
  if (count >= 0) w.u32(uint32_t(count));
  for (double d : numbers) w.f64(d);
  return w;
}

TEST(ProxyGraphics, PlaysWhatIsSoundAndBalancesTransforms) {
  Picture p;
  OdByteWriter color;
  color.u32(3);
  p.call(14, color);
  OdByteWriter unfilled;
  unfilled.u32(kOdGiFillNever);
  p.call(20, unfilled);
  // The matrix goes row by row, so the translation 5, 6 sits at the ends of the rows. Nothing in
  // the stream pops it; the final "pop" comes from the player.
  p.call(29, doubles({1, 0, 0, 5, 0, 1, 0, 6, 0, 0, 1, 0, 0, 0, 0, 1}));
  p.call(6, doubles({0, 0, 0, 10, 20, 0}, 2));
  p.call(6, doubles({0, 0, 0}, 500000000));  // claims more points than there are
  p.call(99, doubles({1}));
  p.call(2, doubles({7, 0, 0, 2.5, 0, 0, 1}));
  OdByteWriter text = doubles({0, 0, 0, 0, 0, 1, 1, 0, 0, 3.5, 1, 0});
  // Five characters and the closing zero make 6 bytes; two more zeros fill them up to 8.
  text.put("\xC4pfel", 6);
  text.zeros(2);
  p.call(10, text);
  // Closed (0x200) with bulges (0x10): two points, the second x as a full number, the y unchanged.
  OdByteWriter line;
  QByteArray bits;
  // Writes the lowest n bits of v, highest bit first.
  const auto put = [&bits](uint64_t v, int n) {
    while (n-- > 0) bits += char('0' + (v >> n & 1));
  };
  const auto raw = [&put](double d) {
    uint8_t b[8];
    std::memcpy(b, &d, 8);
    for (uint8_t x : b) put(x, 8);
  };
  // The flags 0x210 as a full 16-bit number, low byte first.
  put(0, 2), put(0x10, 8), put(0x02, 8);
  // Code 1 announces a number of one byte: two points, then two bulges.
  put(1, 2), put(2, 8);
  put(1, 2), put(2, 8);
  raw(1), raw(2);
  put(3, 2), raw(9);
  // Code 0 repeats the y of the point before, 2.
  put(0, 2);
  // Code 1 alone stands for a bulge of 1.0 and code 2 for 0.0, with no bits after them.
  put(1, 2), put(2, 2);
  while (bits.size() % 8) bits += '0';
  line.u32(uint32_t(bits.size() / 8));
  for (int i = 0; i < bits.size(); i += 8) line.u8(uint8_t(bits.mid(i, 8).toInt(nullptr, 2)));
  p.call(33, line);
  // It claims 1000 bytes where 8 are left, which ends the playing; the open transform is still
  // popped.
  p.u32(1000);  // a cut call
  p.u32(2);

  Draw draw;
  odgiPlayProxyGraphics(OdByteReader(p.bytes), draw);
  EXPECT_EQ(draw.recorder->calls,
            (QStringList{"push 5 6", "polyline 2 to 10 20", "circle 7 2.5 1", "text 3.5 Äpfel",
                         "closed pline 1,2,1 9,2,0", "pop"}));
  EXPECT_EQ(draw.traits->get().color.colorIndex(), 3);
  EXPECT_EQ(draw.traits->get().fillType, kOdGiFillNever);
}

}  // namespace
