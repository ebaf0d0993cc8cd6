/*
 * Replays a stored picture as calls to the geometry and traits of an OdGiCommonDraw.
 * odgiPlayProxyGraphics() cuts the bytes into records, and Player::play() decodes one record at a
 * time and draws it at once. Light polylines are packed in bits, so they go through
 * lightPolyline() and its BitReader. Traits and matrices set by one record hold for those after
 * it; matrices still pushed at the end are taken off by the player's destructor. Decoding errors
 * travel as OdError up to the loop, which counts the record as lost and goes on.
 */
#include "kit/graphics/OdGiProxyGraphics.h"

#include "kit/runtime/OdRxSystemServices.h"

namespace {

// These numbers stand in stored pictures, so they can't be changed. play() ignores a number that
// it has no case for.
enum Call : uint32_t {
  kCircle = 2,
  kCircle3Points = 3,
  kArc = 4,
  kArc3Points = 5,
  kPolyline = 6,
  kPolygon = 7,
  kMesh = 8,
  kShell = 9,
  kText = 10,
  kText2 = 11,
  kXline = 12,
  kRay = 13,
  kColor = 14,
  kFill = 20,
  kTrueColor = 22,
  kLineWeight = 23,
  kLinetypeScale = 24,
  kThickness = 25,
  kPushMatrix = 29,
  kPushMatrix2 = 30,
  kPopMatrix = 31,
  kPolylineWithNormal = 32,
  kLwPolyline = 33,
  kUnicodeText = 36,
  kUnicodeText2 = 38,
};

// The numbers of a light polyline are packed as in a drawing file: bits, the highest first.
class BitReader {
 public:
  explicit BitReader(OdByteReader bytes) : bytes_(bytes) {}
  // Takes n bits across byte borders and fetches a byte only when the last one is used up. If the
  // next byte is 0xB4, or 10110100, bits(2) gives 2 and the following bits(2) gives 3.
  int bits(int n) {
    int v = 0;
    for (; n > 0; --n) {
      if (!left_) {
        current_ = bytes_.u8();
        left_ = 8;
      }
      v = v << 1 | (current_ >> --left_ & 1);
    }
    return v;
  }
  uint8_t byte() { return uint8_t(bits(8)); }
  // Two bits tell how the number is stored: in full, as an unsigned byte, or as one of the
  // constants 0 and 256 with no bytes at all.
  int bitShort() {
    switch (bits(2)) {
      case 0:
        return raw<int16_t>();
      case 1:
        return byte();
      case 2:
        return 0;
      default:
        return 256;
    }
  }
  int bitLong() {
    switch (bits(2)) {
      case 0:
        return raw<int32_t>();
      case 1:
        return byte();
      default:
        return 0;
    }
  }
  double bitDouble() {
    switch (bits(2)) {
      case 0:
        return raw<double>();
      case 1:
        return 1;
      default:
        return 0;
    }
  }
  // Only the bytes that differ from another number.
  double doubleLike(double other) {
    uint8_t b[8];
    std::memcpy(b, &other, 8);
    switch (bits(2)) {
      case 0:
        return other;
      case 1:
        // Bytes 4 to 7 stay those of the other number. On a little-endian machine they hold the
        // sign, the exponent and the high digits, which numbers close together often share.
        for (int i : {0, 1, 2, 3}) b[i] = byte();
        break;
      case 2:
        // The two higher bytes come first in the stream; only bytes 6 and 7 are kept.
        for (int i : {4, 5, 0, 1, 2, 3}) b[i] = byte();
        break;
      default:
        return raw<double>();
    }
    std::memcpy(&other, b, 8);
    return other;
  }
  // Puts the value together from bytes that may start at any bit. They are copied in memory order,
  // so the stored order has to be the machine's own.
  template <class T>
  T raw() {
    uint8_t b[sizeof(T)];
    for (uint8_t& x : b) x = byte();
    T v;
    std::memcpy(&v, b, sizeof v);
    return v;
  }
  // Each item takes at least two bits.
  int count(int n) const {
    // Each byte left can hold four items, and the 4 more cover the bits still in current_. With 10
    // bytes left, 44 passes and 45 throws, before a vector is sized by a damaged count.
    if (n < 0 || uint64_t(n) > bytes_.left() * 4 + 4) throw OdError(eEndOfFile);
    return n;
  }

 private:
  OdByteReader bytes_;
  uint8_t current_ = 0;
  int left_ = 0;
};

// The flags tell which fields are there. Absent ones take no bits, so the reads have to keep this
// order. All counts stand before the vertices, and the lists follow in the order of their counts.
OdGiPolyline lightPolyline(OdByteReader bytes, bool& hasPlinegen) {
  BitReader in(bytes);
  OdGiPolyline line;
  const int flags = in.bitShort();
  const double width = flags & 4 ? in.bitDouble() : 0;
  if (flags & 8) line.elevation = in.bitDouble();
  if (flags & 2) line.thickness = in.bitDouble();
  if (flags & 1) {
    const double x = in.bitDouble(), y = in.bitDouble();
    line.normal = {x, y, in.bitDouble()};
  }
  hasPlinegen = flags & 256;
  line.closed = flags & 512;
  line.vertices.resize(size_t(in.count(in.bitLong())));
  const int bulges = flags & 16 ? in.count(in.bitLong()) : 0;
  const int ids = flags & 1024 ? in.count(in.bitLong()) : 0;
  const int widths = flags & 32 ? in.count(in.bitLong()) : 0;
  OdGePoint2d last;
  for (auto& v : line.vertices) {
    const bool first = &v == &line.vertices.front();
    // The first vertex is stored in full, each later one as changes to the bytes of the one
    // before, which `last` keeps.
    const double x = first ? in.raw<double>() : in.doubleLike(last.x);
    const double y = first ? in.raw<double>() : in.doubleLike(last.y);
    v = {last = {x, y}, 0, width, width};
  }
  // Damaged data may have more bulges or widths than vertices. The throw then drops the whole
  // polyline, as nothing of it is drawn yet.
  const auto at = [&](int i) -> OdGiPolyline::Vertex& {
    if (size_t(i) >= line.vertices.size()) throw OdError(eInvalidIndex);
    return line.vertices[size_t(i)];
  };
  for (int i = 0; i < bulges; ++i) at(i).bulge = in.bitDouble();
  // The ids aren't used, but have to be read to get to the widths behind them.
  for (int i = 0; i < ids; ++i) in.bitLong();
  // These replace the constant width that each vertex got above.
  for (int i = 0; i < widths; ++i) {
    at(i).startWidth = in.bitDouble();
    at(i).endWidth = in.bitDouble();
  }
  return line;
}

class Player {
 public:
  Player(OdGiCommonDraw& draw, OdCodePageId codePage)
      : geometry_(draw.geometry()), traits_(draw.subEntityTraits()), codePage_(codePage) {}
  // Takes off the matrices that the picture pushed and didn't pop, or what the caller draws next
  // would be transformed too.
  ~Player() {
    while (pushed_-- > 0) geometry_.popModelTransform();
  }

  void play(uint32_t call, OdByteReader in) {
    switch (call) {
      // Reads stand in statements of their own, since C++ doesn't fix the order in which arguments
      // are evaluated. Only the last one may stand in the call itself.
      case kCircle: {
        const OdGePoint3d center = point(in);
        const double radius = in.f64();
        return geometry_.circle(center, radius, vector(in));
      }
      case kCircle3Points: {
        const OdGePoint3d a = point(in), b = point(in);
        return geometry_.circle(a, b, point(in));
      }
      case kArc: {
        const OdGePoint3d center = point(in);
        const double radius = in.f64();
        const OdGeVector3d normal = vector(in), start = vector(in);
        const double sweep = in.f64();
        return geometry_.circularArc(center, radius, normal, start, sweep, arcType(in));
      }
      case kArc3Points: {
        const OdGePoint3d a = point(in), b = point(in), c = point(in);
        return geometry_.circularArc(a, b, c, arcType(in));
      }
      case kPolyline:
      case kPolygon:
      case kPolylineWithNormal: {
        const std::vector<OdGePoint3d> p = points(in, in.u32());
        if (call == kPolygon) return geometry_.polygon(int(p.size()), p.data());
        if (call == kPolyline) return geometry_.polyline(int(p.size()), p.data());
        const OdGeVector3d normal = vector(in);
        return geometry_.polyline(int(p.size()), p.data(), &normal);
      }
      case kMesh: {
        const uint32_t rows = in.u32(), columns = in.u32();
        // The product is taken in 64 bits: 65536 rows of 65536 columns would give 0 in 32.
        const std::vector<OdGePoint3d> p = points(in, uint64_t(rows) * columns);
        return geometry_.mesh(int(rows), int(columns), p.data());
      }
      case kShell: {
        const std::vector<OdGePoint3d> p = points(in, in.u32());
        std::vector<int> faces(in.checkedCount(in.u32(), 4));
        for (int& f : faces) f = in.i32();
        return geometry_.shell(int(p.size()), p.data(), int(faces.size()), faces.data());
      }
      case kText:
      case kUnicodeText: {
        const OdGePoint3d position = point(in);
        const OdGeVector3d normal = vector(in), direction = vector(in);
        const double height = in.f64(), width = in.f64(), oblique = in.f64();
        return geometry_.text(position, normal, direction, height, width, oblique,
                              text(in, call == kUnicodeText));
      }
      case kText2:
      case kUnicodeText2: {
        const OdGePoint3d position = point(in);
        const OdGeVector3d normal = vector(in), direction = vector(in);
        const OdString s = text(in, call == kUnicodeText2);
        in.skip(8);  // its length; whether codes are drawn as they stand
        const double height = in.f64(), width = in.f64(), oblique = in.f64();
        return geometry_.text(position, normal, direction, height, width, oblique, s);
      }
      case kXline:
      case kRay: {
        const OdGePoint3d a = point(in), b = point(in);
        return call == kRay ? geometry_.ray(a, b) : geometry_.xline(a, b);
      }
      case kColor:
        return traits_.set(&OdGiTraits::color, OdCmColor::index(in.i32()));
      case kTrueColor:
        return traits_.set(&OdGiTraits::color, OdCmColor::fromValue(in.u32()));
      // Any number but that of kOdGiFillAlways counts as never.
      case kFill:
        return traits_.set(&OdGiTraits::fillType,
                           in.u32() == kOdGiFillAlways ? kOdGiFillAlways : kOdGiFillNever);
      case kLineWeight:
        return traits_.set(&OdGiTraits::lineWeight, in.i32());
      case kLinetypeScale:
        return traits_.set(&OdGiTraits::linetypeScale, in.f64());
      case kThickness:
        return traits_.set(&OdGiTraits::thickness, in.f64());
      case kPushMatrix:
      case kPushMatrix2: {
        OdGeMatrix3d m;
        for (auto& row : m.entry)
          for (double& x : row) x = in.f64();
        // Counted only after the whole matrix is read, so a read that throws leaves the count and
        // the stack in step.
        ++pushed_;
        return geometry_.pushModelTransform(m);
      }
      case kPopMatrix:
        // Without this test a surplus pop would take off a matrix of the caller.
        if (pushed_ == 0) return;
        --pushed_;
        return geometry_.popModelTransform();
      case kLwPolyline: {
        const uint32_t size = in.u32();
        bool hasPlinegen = false;
        const OdGiPolyline line = lightPolyline(in.part(size), hasPlinegen);
        // Puts the traits back after this polyline, so that the flag doesn't reach later ones.
        const OdGiSavedTraits saved(traits_);
        if (hasPlinegen)
          traits_.set(&OdGiTraits::drawFlags,
                      traits_.get().drawFlags | OdGiTraits::kOneLinetypeForPolyline);
        return geometry_.pline(line);
      }
    }
  }

 private:
  static OdGePoint3d point(OdByteReader& in) {
    const double x = in.f64(), y = in.f64();
    return {x, y, in.f64()};
  }
  static OdGeVector3d vector(OdByteReader& in) { return point(in).asVector(); }
  static std::vector<OdGePoint3d> points(OdByteReader& in, uint64_t count) {
    std::vector<OdGePoint3d> p(in.checkedCount(count, 24));
    for (OdGePoint3d& x : p) x = point(in);
    return p;
  }
  static OdGiArcType arcType(OdByteReader& in) {
    const uint32_t type = in.u32();
    // Numbers beyond the last known arc type are drawn as simple arcs.
    return type <= kOdGiArcChord ? OdGiArcType(type) : kOdGiArcSimple;
  }
  // Ends with a zero and is filled up to four bytes.
  OdString text(OdByteReader& in, bool wide) const {
    // "AB" and its zero take 3 bytes, so the length is 2 and 1 byte of filling is skipped. A wide
    // "A" takes 4 with its zero, and nothing is skipped. A last text may lack its filling, hence
    // the limit by left().
    const uint64_t start = in.tell();
    while (wide ? in.u16() : in.u8()) {
    }
    const uint64_t length = in.tell() - start - (wide ? 2 : 1);
    const auto* bytes = reinterpret_cast<const char*>(in.data() + start);
    if (const uint64_t over = (in.tell() - start) % 4) in.skip(std::min(4 - over, in.left()));
    return odDecode(bytes, qsizetype(length), wide ? kCodePageUtf16 : codePage_);
  }

  OdGiGeometry& geometry_;
  OdGiSubEntityTraits& traits_;
  OdCodePageId codePage_;
  int pushed_ = 0;
};

}  // namespace

void odgiPlayProxyGraphics(OdByteReader picture, OdGiCommonDraw& draw, OdCodePageId codePage) {
  constexpr uint64_t kHeaderSize = 8;  // of the picture and of each call: its size and a number
  if (picture.left() < kHeaderSize) return;
  picture.skip(kHeaderSize);
  // Made outside the loop, since its count of pushed matrices has to last over all records, lost
  // ones included.
  Player player(draw, codePage);
  int lost = 0;
  while (picture.left() >= kHeaderSize && !draw.regenAbort()) {
    const uint32_t size = picture.u32(), call = picture.u32();
    // The size includes the header: 32 means 24 bytes of arguments. With a wrong size the start of
    // the next record is unknown, so playing ends here.
    if (size < kHeaderSize || size - kHeaderSize > picture.left()) {
      ++lost;
      break;
    }
    try {
      // part() has moved the picture past this record before play() runs, so after an error the
      // loop goes on with the next one.
      player.play(call, picture.part(size - kHeaderSize));
    } catch (const OdError&) {
      ++lost;
    }
  }
  if (lost) odTrace(odFormat("stored graphics: %d damaged calls left out", lost));
}
