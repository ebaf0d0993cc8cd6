#include <algorithm>

#include "kit/dwg/OdDwgR12Groups.h"

// An entity begins with its type, flags, size, layer and options. The flags say which of the values
// follow that all kinds have in common, the options which of its own.
//
// Some things differ without a flag for them: whether a flat line has heights, how wide the numbers
// of styles are, and where the number of a sheet's viewport stands. But the values fill the entity,
// so that way of reading is the right one that comes out at its end, with numbers that a drawing
// can have.

namespace {

using E = OdDwgR12File::Entity;
using F = OdDwgR12Field;

struct Field {
  uint16_t option;  // the bit that says that the value is there; 0: it always is
  int16_t code;
  F::Kind kind;
};

struct Layout {
  const char* name;  // null: draws nothing
  std::vector<Field> fields;
};

Layout attribute(const char* name, bool hasPrompt) {
  Layout layout{name,
                {{0, 10, F::kFlat},
                 {0, 40, F::kReal},
                 {0, 1, F::kText},
                 {0, 3, F::kText},
                 {0, 2, F::kText},
                 {0, 70, F::kByte},
                 {1, 73, F::kShort},
                 {2, 50, F::kAngle},
                 {4, 41, F::kReal},
                 {8, 51, F::kAngle},
                 {16, 7, F::kTextStyle},
                 {32, 71, F::kByte},
                 {64, 72, F::kByte},
                 {128, 11, F::kFlat},
                 {256, 210, F::kPoint},
                 {512, 74, F::kByte}}};
  if (!hasPrompt) layout.fields.erase(layout.fields.begin() + 3);
  return layout;
}

// By type.
const Layout kLayouts[] = {
    {nullptr, {}},
    {"LINE", {{0, 10, F::kPoint}, {0, 11, F::kPoint}, {1, 210, F::kPoint}}},
    {"POINT", {{0, 10, F::kPoint}, {1, 210, F::kPoint}, {2, 50, F::kAngle}}},
    {"CIRCLE", {{0, 10, F::kFlat}, {0, 40, F::kReal}, {1, 210, F::kPoint}}},
    {"SHAPE",
     {{0, 10, F::kFlat},
      {0, 40, F::kReal},
      {0, 2, F::kByte},
      {1, 50, F::kAngle},
      {2, 7, F::kTextStyle},
      {4, 41, F::kReal},
      {8, 51, F::kAngle},
      {16, 39, F::kReal},
      {32, 210, F::kPoint}}},
    {"REPEAT", {}},
    {"ENDREP", {}},
    {"TEXT",
     {{0, 10, F::kFlat},
      {0, 40, F::kReal},
      {0, 1, F::kText},
      {1, 50, F::kAngle},
      {2, 41, F::kReal},
      {4, 51, F::kAngle},
      {8, 7, F::kTextStyle},
      {16, 71, F::kByte},
      {32, 72, F::kByte},
      {64, 11, F::kFlat},
      {128, 210, F::kPoint},
      {256, 73, F::kByte}}},
    {"ARC",
     {{0, 10, F::kFlat},
      {0, 40, F::kReal},
      {0, 50, F::kAngle},
      {0, 51, F::kAngle},
      {1, 210, F::kPoint}}},
    {"TRACE",
     {{0, 10, F::kFlat},
      {0, 11, F::kFlat},
      {0, 12, F::kFlat},
      {0, 13, F::kFlat},
      {1, 210, F::kPoint}}},
    {nullptr, {}},
    {"SOLID",
     {{0, 10, F::kFlat},
      {0, 11, F::kFlat},
      {0, 12, F::kFlat},
      {0, 13, F::kFlat},
      {1, 210, F::kPoint}}},
    {"BLOCK", {{0, 10, F::kFlat}, {2, 1, F::kText}, {4, 3, F::kText}}},
    {"ENDBLK", {}},
    {"INSERT",
     {{0, 2, F::kBlock},
      {0, 10, F::kFlat},
      {1, 41, F::kReal},
      {2, 42, F::kReal},
      {4, 50, F::kAngle},
      {8, 43, F::kReal},
      {16, 70, F::kShort},
      {32, 71, F::kShort},
      {64, 44, F::kReal},
      {128, 45, F::kReal},
      {256, 210, F::kPoint}}},
    attribute("ATTDEF", true),
    attribute("ATTRIB", false),
    {"SEQEND", {}},
    {nullptr, {}},
    {"POLYLINE",
     {{1, 70, F::kByte},
      {2, 40, F::kReal},
      {4, 41, F::kReal},
      {8, 210, F::kPoint},
      {16, 71, F::kShort},
      {32, 72, F::kShort},
      {64, 73, F::kShort},
      {128, 74, F::kShort},
      {256, 75, F::kShort}}},
    {"VERTEX",
     {{1, 40, F::kReal},
      {2, 41, F::kReal},
      {4, 42, F::kReal},
      {8, 70, F::kByte},
      {16, 50, F::kAngle},
      {32, 71, F::kShort},
      {64, 72, F::kShort},
      {128, 73, F::kShort},
      {256, 74, F::kShort}}},
    {"3DLINE", {{0, 10, F::kPoint}, {0, 11, F::kPoint}}},
    {"3DFACE",
     {{0, 10, F::kPoint},
      {0, 11, F::kPoint},
      {0, 12, F::kPoint},
      {0, 13, F::kPoint},
      {1, 70, F::kShort}}},
    {"DIMENSION",
     {{0, 2, F::kBlock},
      {0, 10, F::kPoint},
      {0, 11, F::kFlat},
      {1, 12, F::kFlat},
      {2, 70, F::kByte},
      {4, 1, F::kText},
      {8, 13, F::kPoint},
      {16, 14, F::kPoint},
      {32, 15, F::kPoint},
      {64, 16, F::kFlat},
      {128, 40, F::kReal},
      {256, 50, F::kAngle},
      {512, 51, F::kAngle},
      {1024, 210, F::kPoint},
      {2048, 52, F::kAngle},
      {4096, 53, F::kAngle},
      {8192, 3, F::kDimStyle}}},
    {"VIEWPORT", {{0, 10, F::kPoint}, {0, 40, F::kReal}, {0, 41, F::kReal}, {0, 68, F::kShort}}}};

// What stays of a dimension when its measures can't be read: its picture.
const Layout kPicture = {"INSERT", {{0, 2, F::kBlock}}};

// What the flags of an entity say.
enum Flag : uint8_t {
  kHasColor = 1,
  kHasLinetype = 2,
  kHasHeight = 4,
  kHasThickness = 8,
  kHasHandle = 32,
  kHasMore = 64  // another byte of flags
};
enum MoreFlag : uint8_t { kHasExtendedData = 2, kHasViewport = 4 };

// A vertex that only joins others has no place.
constexpr uint16_t kNoPlace = 0x4000;

// What an entity doesn't say about its layout. Each is the other way when the bit is set.
enum Way : unsigned {
  kOtherPoints = 1,    // with heights, or without
  kOtherHeight = 2,    // a height for all of its points
  kByteLengths = 4,    // of texts
  kByteStyles = 8,     // numbers of styles
  kByteLinetype = 16,  // its number
  kByteNumbers = 32,   // other ones
  kEarlyViewport = 64,
  kNoViewport = 128,
  kWays = 256,
  kOfEntity = kOtherPoints | kOtherHeight  // the others are the program's
};

// How well a way of reading goes.
enum Fit {
  kWrong,
  kInPart,  // what all entities of the kind have is there; something is left over or lacks
  kOdd,     // everything is there, but with numbers that few drawings have
  kWhole
};

class Reading {
 public:
  Reading(const E& entity, const Layout& layout, unsigned way, OdDwgR12Groups& out)
      : type_(entity.type), layout_(layout), way_(way), in_(entity.data), out_(out) {}
  Fit run();
  const OdByteReader& extendedData() const { return extended_; }
  // The ways that would have made a difference.
  unsigned otherWays() const { return asked_; }

 private:
  bool is(Way way) {
    asked_ |= way;
    return way_ & way;
  }
  void common();
  void field(F f);

  const uint8_t type_;
  const Layout& layout_;
  const unsigned way_;
  OdByteReader in_, extended_;
  OdDwgR12Groups& out_;
  unsigned asked_ = 0;
  uint16_t options_ = 0;
  double height_ = 0;
  bool isFlat_ = false;
};

void Reading::common() {
  in_.skip(1);
  const uint8_t flags = in_.u8();
  in_.skip(2);
  out_.record(8, OdDwgR12File::kLayers, in_.u16());
  options_ = in_.u16();
  if (flags & kHasColor) out_.number(62, in_.u8());
  const uint8_t more = flags & kHasMore ? in_.u8() : 0;
  const bool hasViewport = more & kHasViewport && !is(kNoViewport);
  const bool isEarly = hasViewport && is(kEarlyViewport);
  if (isEarly) in_.skip(2);
  if (more & kHasExtendedData) extended_ = in_.part(in_.u16());
  if (flags & kHasLinetype)
    out_.record(6, OdDwgR12File::kLinetypes, is(kByteLinetype) ? in_.u8() : in_.u16());
  // Points in space have heights of their own, and the flag says that they are left out.
  const bool inSpace =
      type_ == E::kLine || type_ == E::kPoint || type_ == E::kLine3d || type_ == E::kFace;
  const bool hasHeight = flags & kHasHeight;
  isFlat_ = inSpace && hasHeight;
  if ((hasHeight && !inSpace) != is(kOtherHeight)) height_ = out_.real(in_);
  if (flags & kHasThickness) field({39, F::kReal});
  if (flags & kHasHandle) out_.handle(5, in_.part(in_.u8()));
  if (hasViewport && !isEarly) in_.skip(2);
  // Viewports are on the sheet, and come first there: what marks them marks the others.
  if (type_ == E::kViewport) out_.sheetFlags |= more & ~kHasExtendedData;
  if (type_ == E::kViewport || more & out_.sheetFlags) out_.number(67, 1);
}

void Reading::field(F f) {
  switch (f.kind) {
    case F::kPoint:
    case F::kFlat:
      if (f.code < 20)
        f.kind = (f.kind == F::kFlat || isFlat_) != is(kOtherPoints) ? F::kFlat : F::kPoint;
      break;
    case F::kShort:
      if (is(kByteNumbers)) f.kind = F::kByte;
      break;
    case F::kText:
      if (is(kByteLengths)) return out_.wholeText(f.code, in_.part(in_.u8()));
      break;
    case F::kTextStyle:
      if (is(kByteStyles)) return out_.record(f.code, OdDwgR12File::kTextStyles, in_.u8());
      break;
    case F::kDimStyle:
      if (is(kByteStyles)) return out_.record(f.code, OdDwgR12File::kDimStyles, in_.u8());
      break;
    default:
      break;
  }
  out_.field(f, in_, height_);
}

Fit Reading::run() {
  Fit fit = kWrong;
  out_.wereLikely();
  try {
    out_.text(0, layout_.name);
    common();
    if (type_ == E::kPolyline) out_.point(10, 0, 0, height_);
    if (type_ == E::kVertex && !(options_ & kNoPlace) != is(kOtherPoints))
      out_.field({10, F::kFlat}, in_, height_);
    for (const Field& f : layout_.fields) {
      if (f.option) fit = kInPart;  // what all of this kind have is there
      if (!f.option || options_ & f.option) field({f.code, f.kind});
    }
    fit = in_.atEnd() || layout_.fields.empty() ? kWhole : kInPart;
  } catch (const OdError&) {  // the entity ends within a value
  }
  return out_.wereLikely() ? fit : fit == kWhole ? kOdd : kWrong;
}

// Each value begins with its code, from which 1000 are taken. A text follows its length, with as
// many bytes between them.
bool putExtendedData(OdByteReader in, unsigned between, OdDwgR12Groups& out) {
  const size_t start = out.tell();
  try {
    while (!in.atEnd()) {
      const int code = in.u8(), group = 1000 + code;
      if (code == 0) {
        const uint8_t length = in.u8();
        in.skip(between);
        out.field({int16_t(group), F::kFixedText, length}, in);
      } else if (code == 1) {
        out.record(group, OdDwgR12File::kApplications, in.u16());
      } else if (code == 2) {
        out.text(group, in.u8() ? "}" : "{");
      } else if (code == 3) {
        out.record(group, OdDwgR12File::kLayers, in.u16());
      } else if (code == 4) {
        out.bytes(group, in.part(in.u8()));
      } else if (code == 5) {
        out.handle(group, in.part(8));
      } else if (code >= 10 && code <= 13) {
        out.field({int16_t(group), F::kPoint}, in);
      } else if (code >= 40 && code <= 42) {
        out.field({int16_t(group), F::kReal}, in);
      } else if (code == 70) {
        out.field({int16_t(group), F::kShort}, in);
      } else if (code == 71) {
        out.number(group, in.i32());
      } else {
        throw OdError(eDwgObjectImproperlyRead);
      }
    }
    return true;
  } catch (const OdError&) {
    out.takeBack(start);
    return false;
  }
}

}  // namespace

bool odPutDwgR12Entity(const OdDwgR12File::Entity& entity, OdDwgR12Groups& out) {
  if (entity.type >= std::size(kLayouts)) return false;
  if (!kLayouts[entity.type].name) return true;
  const size_t start = out.tell();
  const Layout* layout = &kLayouts[entity.type];
  OdByteReader extended;
  unsigned ways = 0;
  const auto read = [&](unsigned way) {
    out.takeBack(start);
    Reading reading(entity, *layout, way, out);
    const Fit fit = reading.run();
    extended = reading.extendedData();
    ways |= reading.otherWays();
    return fit;
  };
  unsigned bestWay = out.usualWay;
  Fit best = read(bestWay);
  for (unsigned way = 0; way < kWays && best < kWhole; ++way) {
    const Fit fit = way & ~ways ? kWrong : read(way);
    if (fit <= best) continue;
    best = fit;
    bestWay = way;
  }
  ways &= ~kOfEntity;
  if (best == kWhole) out.usualWay = (out.usualWay & ~ways) | (bestWay & ways);
  if (best < kOdd && entity.type == E::kDimension) {
    layout = &kPicture;
    best = read(out.usualWay);
  } else if (best < kWhole) {
    read(bestWay);
  }
  if (best == kWrong) out.takeBack(start);
  for (unsigned between = 0; between < 3 && best > kWrong; ++between)
    if (putExtendedData(extended, between, out)) return best > kInPart;
  return false;
}
