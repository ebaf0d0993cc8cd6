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

using F = OdDwgR12Field;

enum Type : uint8_t {
  kLine = 1,
  kDot = 2,
  kCircle = 3,
  kShape = 4,
  kRepeat = 5,
  kRepeatEnd = 6,
  kText = 7,
  kArc = 8,
  kTrace = 9,
  kLoad = 10,
  kSolid = 11,
  kBlock = 12,
  kBlockEnd = 13,
  kInsert = 14,
  kDefinition = 15,
  kAttribute = 16,
  kSequenceEnd = 17,
  kPolyline = 19,
  kVertex = 20,
  kLine3d = 21,
  kFace = 22,
  kDimension = 23,
  kViewport = 24
};

// By type; null for what draws nothing.
constexpr const char* kNames[] = {
    nullptr, "LINE",     "POINT",  "CIRCLE", "SHAPE",  "REPEAT",    "ENDREP",  "TEXT",   "ARC",
    "TRACE", nullptr,    "SOLID",  "BLOCK",  "ENDBLK", "INSERT",    "ATTDEF",  "ATTRIB", "SEQEND",
    nullptr, "POLYLINE", "VERTEX", "3DLINE", "3DFACE", "DIMENSION", "VIEWPORT"};

constexpr struct Field {
  uint8_t type;
  uint16_t option;  // the bit that says that the value is there; 0: it always is
  F value;
} kFields[] = {{kLine, 0, {10, F::kPoint}},
               {kLine, 0, {11, F::kPoint}},
               {kLine, 1, {210, F::kPoint}},
               {kLine3d, 0, {10, F::kPoint}},
               {kLine3d, 0, {11, F::kPoint}},
               {kDot, 0, {10, F::kPoint}},
               {kDot, 1, {210, F::kPoint}},
               {kDot, 2, {50, F::kAngle}},
               {kCircle, 0, {10, F::kFlat}},
               {kCircle, 0, {40, F::kReal}},
               {kCircle, 1, {210, F::kPoint}},
               {kShape, 0, {10, F::kFlat}},
               {kShape, 0, {40, F::kReal}},
               {kShape, 0, {2, F::kByte}},  // its number: the name stands in the shape file alone
               {kShape, 1, {50, F::kAngle}},
               {kShape, 2, {7, F::kTextStyle}},
               {kShape, 4, {41, F::kReal}},
               {kShape, 8, {51, F::kAngle}},
               {kShape, 16, {39, F::kReal}},
               {kShape, 32, {210, F::kPoint}},
               {kText, 0, {10, F::kFlat}},
               {kText, 0, {40, F::kReal}},
               {kText, 0, {1, F::kText}},
               {kText, 1, {50, F::kAngle}},
               {kText, 2, {41, F::kReal}},
               {kText, 4, {51, F::kAngle}},
               {kText, 8, {7, F::kTextStyle}},
               {kText, 16, {71, F::kByte}},
               {kText, 32, {72, F::kByte}},
               {kText, 64, {11, F::kFlat}},
               {kText, 128, {210, F::kPoint}},
               {kText, 256, {73, F::kByte}},
               {kArc, 0, {10, F::kFlat}},
               {kArc, 0, {40, F::kReal}},
               {kArc, 0, {50, F::kAngle}},
               {kArc, 0, {51, F::kAngle}},
               {kArc, 1, {210, F::kPoint}},
               {kTrace, 0, {10, F::kFlat}},
               {kTrace, 0, {11, F::kFlat}},
               {kTrace, 0, {12, F::kFlat}},
               {kTrace, 0, {13, F::kFlat}},
               {kTrace, 1, {210, F::kPoint}},
               {kSolid, 0, {10, F::kFlat}},
               {kSolid, 0, {11, F::kFlat}},
               {kSolid, 0, {12, F::kFlat}},
               {kSolid, 0, {13, F::kFlat}},
               {kSolid, 1, {210, F::kPoint}},
               {kBlock, 0, {10, F::kFlat}},
               {kBlock, 2, {1, F::kText}},
               {kBlock, 4, {3, F::kText}},
               {kInsert, 0, {2, F::kBlock}},
               {kInsert, 0, {10, F::kFlat}},
               {kInsert, 1, {41, F::kReal}},
               {kInsert, 2, {42, F::kReal}},
               {kInsert, 4, {50, F::kAngle}},
               {kInsert, 8, {43, F::kReal}},
               {kInsert, 16, {70, F::kShort}},
               {kInsert, 32, {71, F::kShort}},
               {kInsert, 64, {44, F::kReal}},
               {kInsert, 128, {45, F::kReal}},
               {kInsert, 256, {210, F::kPoint}},
               {kDefinition, 0, {10, F::kFlat}},
               {kDefinition, 0, {40, F::kReal}},
               {kDefinition, 0, {1, F::kText}},
               {kDefinition, 0, {3, F::kText}},
               {kDefinition, 0, {2, F::kText}},
               {kDefinition, 0, {70, F::kByte}},
               {kDefinition, 1, {73, F::kShort}},
               {kDefinition, 2, {50, F::kAngle}},
               {kDefinition, 4, {41, F::kReal}},
               {kDefinition, 8, {51, F::kAngle}},
               {kDefinition, 16, {7, F::kTextStyle}},
               {kDefinition, 32, {71, F::kByte}},
               {kDefinition, 64, {72, F::kByte}},
               {kDefinition, 128, {11, F::kFlat}},
               {kDefinition, 256, {210, F::kPoint}},
               {kDefinition, 512, {74, F::kByte}},
               {kAttribute, 0, {10, F::kFlat}},
               {kAttribute, 0, {40, F::kReal}},
               {kAttribute, 0, {1, F::kText}},
               {kAttribute, 0, {2, F::kText}},
               {kAttribute, 0, {70, F::kByte}},
               {kAttribute, 1, {73, F::kShort}},
               {kAttribute, 2, {50, F::kAngle}},
               {kAttribute, 4, {41, F::kReal}},
               {kAttribute, 8, {51, F::kAngle}},
               {kAttribute, 16, {7, F::kTextStyle}},
               {kAttribute, 32, {71, F::kByte}},
               {kAttribute, 64, {72, F::kByte}},
               {kAttribute, 128, {11, F::kFlat}},
               {kAttribute, 256, {210, F::kPoint}},
               {kAttribute, 512, {74, F::kByte}},
               {kPolyline, 1, {70, F::kByte}},
               {kPolyline, 2, {40, F::kReal}},
               {kPolyline, 4, {41, F::kReal}},
               {kPolyline, 8, {210, F::kPoint}},
               {kPolyline, 16, {71, F::kShort}},
               {kPolyline, 32, {72, F::kShort}},
               {kPolyline, 64, {73, F::kShort}},
               {kPolyline, 128, {74, F::kShort}},
               {kPolyline, 256, {75, F::kShort}},
               {kVertex, 1, {40, F::kReal}},
               {kVertex, 2, {41, F::kReal}},
               {kVertex, 4, {42, F::kReal}},
               {kVertex, 8, {70, F::kByte}},
               {kVertex, 16, {50, F::kAngle}},
               {kVertex, 32, {71, F::kShort}},
               {kVertex, 64, {72, F::kShort}},
               {kVertex, 128, {73, F::kShort}},
               {kVertex, 256, {74, F::kShort}},
               {kFace, 0, {10, F::kPoint}},
               {kFace, 0, {11, F::kPoint}},
               {kFace, 0, {12, F::kPoint}},
               {kFace, 0, {13, F::kPoint}},
               {kFace, 1, {70, F::kShort}},
               {kDimension, 0, {2, F::kBlock}},
               {kDimension, 0, {10, F::kPoint}},
               {kDimension, 0, {11, F::kFlat}},
               {kDimension, 1, {12, F::kFlat}},
               {kDimension, 2, {70, F::kByte}},
               {kDimension, 4, {1, F::kText}},
               {kDimension, 8, {13, F::kPoint}},
               {kDimension, 16, {14, F::kPoint}},
               {kDimension, 32, {15, F::kPoint}},
               {kDimension, 64, {16, F::kFlat}},
               {kDimension, 128, {40, F::kReal}},
               {kDimension, 256, {50, F::kAngle}},
               {kDimension, 512, {51, F::kAngle}},
               {kDimension, 1024, {210, F::kPoint}},
               {kDimension, 2048, {52, F::kAngle}},
               {kDimension, 4096, {53, F::kAngle}},
               {kDimension, 8192, {3, F::kDimStyle}},
               {kViewport, 0, {10, F::kPoint}},
               {kViewport, 0, {40, F::kReal}},
               {kViewport, 0, {41, F::kReal}},
               {kViewport, 0, {68, F::kShort}}};

// What the flags of an entity say.
enum Flag : uint8_t {
  kHasColor = 1,
  kHasLinetype = 2,
  kHasHeight = 4,
  kHasThickness = 8,
  kHasHandle = 32,
  kHasMore = 64  // another byte of flags
};
enum MoreFlag : uint8_t { kHasExtendedData = 2, kIsOnSheet = 4 };

// A vertex that only joins others has no place.
constexpr uint16_t kNoPlace = 0x4000;

// What an entity doesn't say about its layout: each is the other way when the bit is set.
enum Way : unsigned {
  kOtherPoints = 1,
  kOtherHeight = 2,
  kByteStyles = 4,
  kByteNumbers = 8,
  kByteLinetype = 16,
  kEarlyViewport = 32,
  kWays = 64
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
  Reading(const OdDwgR12File::Entity& entity, unsigned way, OdDwgR12Groups& out)
      : type_(entity.type), way_(way), in_(entity.data), out_(out) {}
  Fit run();
  const OdByteReader& extendedData() const { return extended_; }

 private:
  void common();
  void field(F f);

  const uint8_t type_;
  const unsigned way_;
  OdByteReader in_, extended_;
  OdDwgR12Groups& out_;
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
  const auto skipViewport = [&](bool isHere) {
    if (more & kIsOnSheet && isHere) in_.skip(2);
  };
  skipViewport(way_ & kEarlyViewport);
  if (more & kHasExtendedData) extended_ = in_.part(in_.u16());
  if (flags & kHasLinetype)
    out_.record(6, OdDwgR12File::kLinetypes, way_ & kByteLinetype ? in_.u8() : in_.u16());
  // Points in space have heights of their own, and the flag says that they are left out.
  const bool inSpace = type_ == kLine || type_ == kDot || type_ == kLine3d || type_ == kFace;
  const bool hasHeight = flags & kHasHeight;
  isFlat_ = (inSpace && hasHeight) != bool(way_ & kOtherPoints);
  if ((!inSpace && hasHeight) != bool(way_ & kOtherHeight)) height_ = out_.real(in_);
  if (flags & kHasThickness) field({39, F::kReal});
  if (flags & kHasHandle) out_.handle(5, in_.part(in_.u8()));
  skipViewport(!(way_ & kEarlyViewport));
  if (more & kIsOnSheet) out_.number(67, 1);
}

void Reading::field(F f) {
  if (f.kind == F::kPoint && isFlat_ && f.code < 20) f.kind = F::kFlat;
  if (f.kind == F::kShort && way_ & kByteNumbers) f.kind = F::kByte;
  if (f.kind == F::kTextStyle && way_ & kByteStyles)
    return out_.record(f.code, OdDwgR12File::kTextStyles, in_.u8());
  if (f.kind == F::kDimStyle && way_ & kByteStyles)
    return out_.record(f.code, OdDwgR12File::kDimStyles, in_.u8());
  out_.field(f, in_, height_);
}

Fit Reading::run() {
  Fit fit = kWrong;
  out_.wereLikely();
  try {
    out_.text(0, kNames[type_]);
    common();
    if (type_ == kPolyline) out_.point(10, 0, 0, height_);
    if (type_ == kVertex && !(options_ & kNoPlace) != bool(way_ & kOtherPoints))
      field({10, F::kFlat});
    bool hasFields = false;
    for (const Field& f : kFields) {
      if (f.type != type_) continue;
      hasFields = true;
      if (f.option) fit = kInPart;  // what all of this kind have is there
      if (!f.option || options_ & f.option) field(f.value);
    }
    fit = hasFields && !in_.atEnd() ? kInPart : kWhole;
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
  if (entity.type >= std::size(kNames)) return false;
  if (!kNames[entity.type]) return true;
  const size_t start = out.tell();
  OdByteReader extended;
  const auto read = [&](unsigned way) {
    out.takeBack(start);
    Reading reading(entity, way, out);
    const Fit fit = reading.run();
    extended = reading.extendedData();
    return fit;
  };
  Fit best = kWrong;
  unsigned bestWay = 0;
  for (unsigned way = 0; way < kWays && best < kWhole; ++way)
    if (const Fit fit = read(way); fit > best) {
      best = fit;
      bestWay = way;
    }
  if (best == kWrong) {
    out.takeBack(start);
    return false;
  }
  if (best < kWhole) read(bestWay);
  for (unsigned between = 0; between < 3; ++between)
    if (putExtendedData(extended, between, out)) return best > kInPart;
  return false;
}
