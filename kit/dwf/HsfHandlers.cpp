/*
 * Turns the bytes of opcodes that build or style the drawing into the fields of their handlers,
 * and builds the table from opcode to handler. Readers take their data in stream order, even what
 * they drop, since the next opcode begins where they stop. Handlers are reused, and where several
 * opcodes of different layout share one, its opcode field has to be set before read. Where a
 * record goes on in an unknown way, in.end asks for a search for the next opcode.
 */
#include "kit/dwf/HsfHandlers.h"

#include <algorithm>

namespace {

constexpr int kVersionWithTextOptions = 1002;
constexpr int kVersionWithCircleFlags = 1215;

OdGeDoubleArray readNumbers(HsfReader& in, uint64_t n) {
  in.checkedCount(n, sizeof(float));
  OdGeDoubleArray numbers;
  for (uint64_t i = 0; i < n; ++i) numbers.append(in.f32());
  return numbers;
}

// A number and a byte that names its unit.
float readMeasure(HsfReader& in) {
  const float value = in.f32();
  in.skip(1);
  return value;
}

// Evenly spaced, for a curve that reaches its first and its last point.
OdGeDoubleArray evenKnots(int points, int degree) {
  OdGeDoubleArray knots;
  // Clamping repeats the end knots degree + 1 times: 5 points of degree 2 give 0 0 0 1 2 3 3 3,
  // which is points + degree + 1 knots.
  for (int i = -degree; i <= points; ++i) knots.append(std::max(0, std::min(i, points - degree)));
  return knots;
}

template <class Handler>
void serve(HsfHandlers& handlers, std::initializer_list<TK_Opcode> opcodes) {
  const auto handler = std::make_shared<Handler>();
  for (TK_Opcode opcode : opcodes) handlers[opcode] = handler;
}

}  // namespace

void TK_Named::read(HsfReader& in) { name = in.name(); }

// The three axes, then the origin.
void TK_Matrix::read(HsfReader& in) {
  const OdGePoint3dArray rows = in.points(4);
  matrix = OdGeMatrix3d::coordSystem(rows[3], rows[0].asVector(), rows[1].asVector(),
                                     rows[2].asVector());
}

void TK_Color_RGB::read(HsfReader& in) {
  mask = in.colorMask();
  for (uint8_t& part : rgb) part = in.u8();
}

// Channels hold the name of a texture or, after an empty name, a colour.
void TK_Color::read(HsfReader& in) {
  enum { kDiffuse = 0x1, kSpecular = 0x2, kMirror = 0x4, kTransmission = 0x8, kEmission = 0x10 };
  enum {
    kGloss = 0x20,
    kRefraction = 0x40,
    kSecondByte = 0x80,
    kEnvironment = 0x100,
    kBump = 0x200
  };
  // The handler is reused: without this, a material with no diffuse colour would keep that of the
  // one before.
  diffuse.reset();
  mask = in.colorMask();
  int channels = in.u8();
  // The top bit of the first byte announces a second: 0x81 and 0x01 give 0x181, a diffuse channel
  // and an environment texture.
  if (channels & kSecondByte) channels |= in.u8() << 8;
  for (int channel : {kDiffuse, kSpecular, kMirror, kTransmission, kEmission}) {
    // The name is read only for a channel that is present, and a texture's name has no colour
    // after it.
    if (!(channels & channel) || !in.name().isEmpty()) continue;
    const HsfColor color{in.u8(), in.u8(), in.u8()};
    if (channel == kDiffuse) diffuse = color;
  }
  for (int number : {kGloss, kRefraction})
    if (channels & number) in.f32();
  for (int texture : {kEnvironment, kBump})
    if (channels & texture) in.name();
}

// The value is as long as the mask.
void TK_Visibility::read(HsfReader& in) {
  constexpr uint32_t kTwoMoreBytes = 0x80, kFourthByte = 0x800000;
  // The mask goes first because its bits set the length of both. On its own turn the tests see the
  // bytes just read: 0x81 brings two more, and bit 0x800000 among those a fourth.
  for (uint32_t* bits : {&mask, &value}) {
    *bits = in.u8();
    if (mask & kTwoMoreBytes) *bits |= uint32_t(in.u16()) << 8;
    if (mask & kFourthByte) *bits |= uint32_t(in.u8()) << 24;
  }
}

// Which options are stated and which of them are on, byte by byte in turns; then the values of
// those.
void TK_Text_Font::read(HsfReader& in) {
  constexpr uint32_t kSizeTolerance = 0x4, kTransforms = 0x8, kSecondByte = 0x80;
  uint32_t mask = in.u8(), value = in.u8();
  if (mask & kSecondByte) {
    mask |= uint32_t(in.u8()) << 8;
    value |= uint32_t(in.u8()) << 8;
  }
  // Only options both stated and on bring a value: mask 0x13 with value 0x11 is followed by names
  // and a rotation, but no size. Fields of other options keep what an earlier record left, so test
  // options before using them.
  options = mask & value;
  if (options & Names) names = in.name();
  if (options & Size) size = readMeasure(in);
  if (options & kSizeTolerance) readMeasure(in);
  if (options & kTransforms) in.skip(1);
  if (options & Rotation) rotation = in.f32();
  if (options & Slant) slant = in.f32();
  if (options & Width_Scale) widthScale = in.f32();
  if (options & Extra_Space) extraSpace = readMeasure(in);
  constexpr uint32_t kKnown = Names | Size | kSizeTolerance | kTransforms | Rotation | Slant |
                              Width_Scale | kSecondByte | Extra_Space | Strikethrough | Underline |
                              Overline;
  // An unknown option may bring data of unknown length, so the next opcode has to be searched for.
  if (mask & ~kKnown) in.end = HsfReader::kHereOrLater;
}

void TK_Camera::read(HsfReader& in) {
  enum { kProjection = 0x3, kPerspective = 1, kObliqueY = 0x4, kObliqueX = 0x8, kNearLimit = 0x10 };
  const uint8_t flags = in.u8();
  perspective = (flags & kProjection) == kPerspective;
  position = in.point();
  target = in.point();
  up = in.point().asVector();
  width = in.f32();
  height = in.f32();
  for (int number : {kObliqueY, kObliqueX, kNearLimit})
    if (flags & number) in.f32();
  // Cleared for a camera, as the handler also serves views and would keep the last view's name.
  name = opcode == TKE_View ? in.name() : QByteArray();
}

void TK_Polypoint::read(HsfReader& in) { points = in.points(in.u32()); }

void TK_Line::read(HsfReader& in) {
  for (OdGePoint3d& p : points) p = in.point();
}

void TK_Circle::read(HsfReader& in) {
  constexpr uint8_t kHasCenter = 1;
  start = in.point();
  middle = in.point();
  end = in.point();
  // Older streams lack the flag byte; the version test must come first, or the byte would be taken
  // from the next opcode.
  if (in.stream.version >= kVersionWithCircleFlags && in.u8() & kHasCenter) in.point();
}

// The axes are given by their ends.
void TK_Ellipse::read(HsfReader& in) {
  center = in.point();
  major = in.point() - center;
  minor = in.point() - center;
  // A whole ellipse resets the limits, which an arc read before by the same handler may have
  // changed.
  limits[0] = opcode == TKE_Elliptical_Arc ? in.f32() : 0;
  limits[1] = opcode == TKE_Elliptical_Arc ? in.f32() : 1;
}

void TK_NURBS_Curve::read(HsfReader& in) {
  enum { kWeights = 1, kKnots = 2, kStart = 4, kEnd = 8 };
  const uint8_t options = in.u8();
  degree = in.u8();
  points = in.points(in.u32());
  const uint64_t n = uint64_t(points.size());
  weights = readNumbers(in, options & kWeights ? n : 0);
  knots = options & kKnots ? readNumbers(in, n + uint64_t(degree) + 1)
                           : evenKnots(points.size(), degree);
  if (options & kStart) in.f32();
  if (options & kEnd) in.f32();
}

void TK_Text::read(HsfReader& in) {
  enum { kLengthOfTwoBytes = 254, kLengthOfFourBytes = 255 };
  const bool isEncoded = opcode == TKE_Text_With_Encoding;
  position = in.point();
  encoding = isEncoded ? in.u8() : 0;
  uint32_t length = in.u8();
  // Up to 253 the byte is the length itself; unlike in HsfReader::name, 254 is a marker too.
  if (length == kLengthOfTwoBytes)
    length = in.u16();
  else if (length == kLengthOfFourBytes)
    length = in.u32();
  string = in.bytes(length);
  // Options announce a region to fit into, and attributes of single characters.
  if (isEncoded && in.stream.version >= kVersionWithTextOptions && in.u8())
    in.end = HsfReader::kHereOrLater;
}

HsfHandlers hsfDefaultHandlers() {
  // The passing handlers come first, and the opcodes below get handlers that keep their data. An
  // opcode in neither table keeps a null pointer, which callers have to test.
  HsfHandlers all = hsfPassingHandlers();
  serve<TK_Open_Segment>(all, {TKE_Open_Segment});
  serve<TK_Close_Segment>(all, {TKE_Close_Segment});
  serve<TK_Reopen_Segment>(all, {TKE_Reopen_Segment});
  serve<TK_Referenced_Segment>(all, {TKE_Include_Segment, TKE_Style_Segment});
  serve<TK_Matrix>(all, {TKE_Modelling_Matrix});
  serve<TK_Color>(all, {TKE_Color});
  serve<TK_Color_RGB>(all, {TKE_Color_RGB});
  serve<TK_Visibility>(all, {TKE_Visibility});
  serve<TK_Text_Font>(all, {TKE_Text_Font});
  serve<TK_Text_Alignment>(all, {TKE_Text_Alignment});
  serve<TK_Camera>(all, {TKE_Camera, TKE_View});
  serve<TK_Polypoint>(all, {TKE_Polygon, TKE_Polyline});
  serve<TK_Line>(all, {TKE_Line});
  serve<TK_Circle>(all, {TKE_Circle, TKE_Circular_Arc, TKE_Circular_Chord, TKE_Circular_Wedge});
  serve<TK_Ellipse>(all, {TKE_Ellipse, TKE_Elliptical_Arc});
  serve<TK_NURBS_Curve>(all, {TKE_NURBS_Curve});
  serve<TK_Shell>(all, {TKE_Shell});
  serve<TK_Mesh>(all, {TKE_Mesh});
  serve<TK_Cylinder>(all, {TKE_Cylinder});
  serve<TK_Marker>(all, {TKE_Marker});
  serve<TK_Text>(all, {TKE_Text, TKE_Text_With_Encoding});
  return all;
}
