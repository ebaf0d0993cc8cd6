#include "kit/dwf/HsfToolkit.h"

#include <zlib.h>

#include <algorithm>

#include "kit/dwf/DWFStream.h"

namespace {

QByteArray readName(OdByteReader& in) {
  uint32_t n = in.u8();
  if (n == 255) n = in.u32();
  const uint8_t* p = in.take(n);
  return {reinterpret_cast<const char*>(p), int(n)};
}

// Masks grow by a byte, then by two, when the top bit of the part before says so.
uint32_t readMask(OdByteReader& in) {
  uint32_t mask = in.u8();
  if (mask & 0x80) mask |= uint32_t(in.u8()) << 8;
  if (mask & 0x8000) mask |= uint32_t(in.u16()) << 16;
  return mask;
}

OdGePoint3d readPoint(OdByteReader& in) {
  const double x = in.f32(), y = in.f32(), z = in.f32();
  if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(z))
    throw OdError("a point that is nowhere");
  return {x, y, z};
}

OdGePoint3dArray readPoints(OdByteReader& in) {
  const uint32_t n = in.u32();
  in.checkedCount(n, 12);
  OdGePoint3dArray points;
  points.reserve(int(n));
  for (uint32_t i = 0; i < n; ++i) points.append(readPoint(in));
  return points;
}

OdGeDoubleArray readNumbers(OdByteReader& in, uint64_t n) {
  in.checkedCount(n, 4);
  OdGeDoubleArray numbers;
  for (uint64_t i = 0; i < n; ++i) numbers.append(in.f32());
  return numbers;
}

// Opcodes that nothing here looks into, but that have to be read past.
struct Skipped : BBaseOpcodeHandler {
  using Read = void (*)(OdByteReader&);
  explicit Skipped(Read read) : read_(read) {}
  void read(OdByteReader& in) override { read_(in); }
  Read read_;
};

template <int N>
void skipBytes(OdByteReader& in) {
  in.skip(N);
}
void skipName(OdByteReader& in) { readName(in); }
void skipComment(OdByteReader& in) {
  while (in.u8() != '\n') {
  }
}
void skipUserOptions(OdByteReader& in) {
  uint32_t n = in.u16();
  if (n == 65535) n = in.u32();
  in.skip(n);
}
void skipColor(OdByteReader& in) {
  readMask(in);
  const uint32_t channels = readMask(in);
  for (int i = 0; i < 5; ++i)
    if (channels & 1u << i) readName(in);  // colours by name
  for (int i = 5; i < 7; ++i)
    if (channels & 1u << i) in.skip(4);  // gloss, refraction
}
void skipClipRegion(OdByteReader& in) {
  in.skip(1);
  for (uint32_t loops = in.u32(); loops > 0; --loops) in.skip(12 * uint64_t(in.u32()));
}

void skipSurface(OdByteReader& in) {
  const uint8_t options = in.u8(), uDegree = in.u8(), vDegree = in.u8();
  const uint64_t u = in.u32(), v = in.u32();
  if (v) in.checkedCount(u, 12 * v);
  in.skip(12 * u * v);
  if (options & 1) in.skip(4 * u * v);
  if (options & 2) in.skip(4 * (u + uDegree + 1 + v + vDegree + 1));
}
void skipMesh(OdByteReader& in) {
  if (in.u8() & ~0x08) throw OdError("a mesh in a form that can't be read");
  in.skip(1);
  const uint64_t rows = in.u32(), columns = in.u32();
  if (columns) in.checkedCount(rows, 12 * columns);
  in.skip(12 * rows * columns);
}

enum ShellForm : uint8_t {
  kPackedPoints = 0x01,
  kStrips = 0x02,
  kHasOptions = 0x04,
  kPackedFaces = 0x20
};
enum ShellOption : uint8_t { kNoMoreOptions = 0, kFaceColors = 5 };

}  // namespace

void TK_Named::read(OdByteReader& in) { name = readName(in); }

void TK_Matrix::read(OdByteReader& in) {
  for (float& v : matrix) v = in.f32();
}

void TK_Color_RGB::read(OdByteReader& in) {
  mask = readMask(in);
  for (float& v : rgb) v = in.f32();
}

void TK_Visibility::read(OdByteReader& in) {
  mask = readMask(in);
  value = readMask(in);
}

void TK_Text_Font::read(OdByteReader& in) {
  options = in.u16();
  if (options & 0x8000) options |= uint32_t(in.u16()) << 16;
  if (options & Names) names = readName(in);
  if (options & Size) size = in.f32();
  if (options & Rotation) rotation = in.f32();
  if (options & Slant) slant = in.f32();
  if (options & Width_Scale) widthScale = in.f32();
  if (options & Extra_Space) extraSpace = in.f32();
}

void TK_Camera::read(OdByteReader& in) {
  position = readPoint(in);
  target = readPoint(in);
  up = readPoint(in).asVector();
  width = in.f32();
  height = in.f32();
  perspective = in.u8() == 1;
  name = opcode == TKE_View ? readName(in) : QByteArray();
}

void TK_Polypoint::read(OdByteReader& in) { points = readPoints(in); }

void TK_Line::read(OdByteReader& in) {
  for (OdGePoint3d& p : points) p = readPoint(in);
}

void TK_Circle::read(OdByteReader& in) {
  start = readPoint(in);
  middle = readPoint(in);
  end = readPoint(in);
  if (in.u8() & 1) readPoint(in);  // the centre, for collinear points
}

void TK_Ellipse::read(OdByteReader& in) {
  center = readPoint(in);
  major = readPoint(in).asVector();
  minor = readPoint(in).asVector();
  limits[0] = 0;
  limits[1] = 1;
  if (opcode == TKE_Elliptical_Arc)
    for (float& l : limits) l = in.f32();
}

void TK_NURBS_Curve::read(OdByteReader& in) {
  enum { kWeights = 1, kKnots = 2, kStart = 4, kEnd = 8 };
  const uint8_t options = in.u8();
  degree = in.u8();
  points = readPoints(in);
  const uint64_t n = uint64_t(points.size());
  weights = readNumbers(in, options & kWeights ? n : 0);
  knots = readNumbers(in, options & kKnots ? n + uint64_t(degree) + 1 : 0);
  if (options & kStart) in.f32();
  if (options & kEnd) in.f32();
}

void TK_Shell::read(OdByteReader& in) {
  const uint8_t form = in.u8();
  if (form & (kPackedPoints | kStrips | kPackedFaces))
    throw OdError("a shell in a packed form that can't be read");
  in.u8();  // level of detail
  points = readPoints(in);
  const uint64_t length = in.checkedCount(in.u32(), 4);
  faces.resize(length);
  for (int32_t& v : faces) v = in.i32();
  faceColors.clear();
  if (!(form & kHasOptions)) return;
  for (uint8_t option = in.u8(); option != kNoMoreOptions; option = in.u8()) {
    if (option != kFaceColors) throw OdError("a shell with attributes that can't be read");
    faceColors.resize(in.checkedCount(in.u32(), 12));
    for (auto& color : faceColors)
      for (float& v : color) v = in.f32();
  }
}

void TK_Text::read(OdByteReader& in) {
  position = readPoint(in);
  encoding = opcode == TKE_Text_With_Encoding ? in.u8() : 0;
  string = readName(in);
}

struct BStreamFileToolkit::Inflater {
  z_stream z{};
  Inflater() {
    if (inflateInit(&z) != Z_OK) throw OdError(eOutOfMemory);
  }
  ~Inflater() { inflateEnd(&z); }
};

BStreamFileToolkit::BStreamFileToolkit() {
  const auto skip = [this](TK_Opcode opcode, Skipped::Read read) {
    setHandler(opcode, std::make_shared<Skipped>(read));
  };
  skip(TKE_Comment, skipComment);
  skip(TKE_File_Info, skipBytes<4>);
  skip(TKE_Reopen_Segment, skipBytes<4>);
  skip(TKE_Repeat_Object, skipBytes<4 + 1 + 64>);
  skip(TKE_Clip_Rectangle, skipBytes<1 + 16>);
  skip(TKE_Clip_Region, skipClipRegion);
  skip(TKE_Color, skipColor);
  skip(TKE_User_Options, skipUserOptions);
  for (TK_Opcode o :
       {TKE_Face_Pattern, TKE_Window_Pattern, TKE_Text_Alignment, TKE_Window_Frame, TKE_Handedness})
    skip(o, skipBytes<1>);
  skip(TKE_Marker_Symbol, skipName);
  skip(TKE_Stop_Compression, skipBytes<0>);
  skip(TKE_NURBS_Surface, skipSurface);
  skip(TKE_Mesh, skipMesh);
  for (TK_Opcode o : {TKE_Edge_Weight, TKE_Line_Weight, TKE_Marker_Size, TKE_Text_Spacing})
    skip(o, skipBytes<4>);

  setHandler(TKE_Open_Segment, std::make_shared<TK_Open_Segment>());
  setHandler(TKE_Close_Segment, std::make_shared<TK_Close_Segment>());
  for (TK_Opcode o : {TKE_Include_Segment, TKE_Style_Segment})
    setHandler(o, std::make_shared<TK_Referenced_Segment>());
  setHandler(TKE_Modelling_Matrix, std::make_shared<TK_Matrix>());
  setHandler(TKE_Color_RGB, std::make_shared<TK_Color_RGB>());
  setHandler(TKE_Visibility, std::make_shared<TK_Visibility>());
  setHandler(TKE_Text_Font, std::make_shared<TK_Text_Font>());
  for (TK_Opcode o : {TKE_Camera, TKE_View}) setHandler(o, std::make_shared<TK_Camera>());
  for (TK_Opcode o : {TKE_Polygon, TKE_Polyline}) setHandler(o, std::make_shared<TK_Polypoint>());
  setHandler(TKE_Line, std::make_shared<TK_Line>());
  for (TK_Opcode o : {TKE_Circle, TKE_Circular_Arc, TKE_Circular_Chord, TKE_Circular_Wedge})
    setHandler(o, std::make_shared<TK_Circle>());
  for (TK_Opcode o : {TKE_Ellipse, TKE_Elliptical_Arc})
    setHandler(o, std::make_shared<TK_Ellipse>());
  setHandler(TKE_NURBS_Curve, std::make_shared<TK_NURBS_Curve>());
  setHandler(TKE_Shell, std::make_shared<TK_Shell>());
  for (TK_Opcode o : {TKE_Text, TKE_Text_With_Encoding}) setHandler(o, std::make_shared<TK_Text>());
}

BStreamFileToolkit::~BStreamFileToolkit() = default;

void BStreamFileToolkit::setHandler(TK_Opcode opcode, std::shared_ptr<BBaseOpcodeHandler> handler) {
  handlers_[opcode] = std::move(handler);
}

void BStreamFileToolkit::append(const uint8_t* data, size_t size) {
  if (!inflater_) {
    buffer_.insert(buffer_.end(), data, data + size);
    return;
  }
  z_stream& z = inflater_->z;
  z.next_in = const_cast<uint8_t*>(data);
  z.avail_in = uInt(size);
  for (int status = Z_OK; status != Z_STREAM_END;) {
    uint8_t block[1 << 14];
    z.next_out = block;
    z.avail_out = sizeof block;
    status = inflate(&z, Z_NO_FLUSH);
    if (status != Z_OK && status != Z_STREAM_END && status != Z_BUF_ERROR)
      return fail("damaged packed data");
    const size_t n = sizeof block - z.avail_out;
    unpacked_ += n;
    if (unpacked_ > kDwfMaxUnpacked) return fail("unpacks to more than a model holds");
    buffer_.insert(buffer_.end(), block, block + n);
    if (status != Z_STREAM_END && z.avail_out) return;  // all taken in
  }
  const uint8_t* rest = z.next_in;
  size = z.avail_in;
  inflater_.reset();
  append(rest, size);
}

// An opcode whose data are not all there is read again from its start: not before the buffer has
// doubled, or long ones would take time without end.
void BStreamFileToolkit::run() {
  size_t done = 0;
  while (status_ == kMore && done < buffer_.size()) {
    OdByteReader in(buffer_.data() + done, buffer_.size() - done);
    const uint8_t opcode = in.u8();
    if (opcode == TKE_Termination) {
      status_ = kComplete;
      break;
    }
    if (opcode == TKE_Start_Compression) {
      const std::vector<uint8_t> packed(buffer_.begin() + long(done) + 1, buffer_.end());
      buffer_.clear();
      done = 0;
      inflater_ = std::make_unique<Inflater>();
      append(packed.data(), packed.size());
      continue;
    }
    const std::shared_ptr<BBaseOpcodeHandler> handler = handlers_[opcode];
    if (!handler) return fail(odFormat("an opcode that can't be read: %d", opcode));
    handler->opcode = opcode;
    try {
      handler->read(in);
    } catch (const OdError& e) {
      if (e.code() != eEndOfFile) return fail(e.description());
      break;
    }
    done += in.tell();
    handler->execute();
  }
  buffer_.erase(buffer_.begin(), buffer_.begin() + long(done));
  nextTry_ = 2 * buffer_.size();
}

BStreamFileToolkit::Status BStreamFileToolkit::parse(const void* data, size_t size) {
  if (status_ != kMore) return status_;
  append(static_cast<const uint8_t*>(data), size);
  if (buffer_.size() >= nextTry_) run();
  return status_;
}

BStreamFileToolkit::Status BStreamFileToolkit::finish() {
  run();
  if (status_ == kMore) fail("the stream ends before the model does");
  return status_;
}

void BStreamFileToolkit::fail(const OdString& why) {
  status_ = kError;
  error_ = why;
}
