#include <algorithm>

#include "kit/dwg/OdDwgR12Groups.h"

// Some things differ without a flag that says so: whether a flat line has heights, how wide the
// numbers of styles are, and where the number of a sheet's viewport stands. But the values fill the
// entity, so that way of reading is the right one that comes out at its end, with numbers that a
// drawing can have.

namespace {

using E = OdDwgR12File::Entity;
using F = OdDwgR12Field;
using Layout = OdDwgR12Entity;
using Field = Layout::Value;

// What stays of a dimension when its measures can't be read: its picture.
const Layout kPicture = {"INSERT", {{0, 2, F::kBlock}}};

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
  if (flags & Layout::kHasParts) out_.number(66, 1);
  if (flags & Layout::kHasColor) out_.number(62, in_.u8());
  const uint8_t more = flags & Layout::kHasMore ? in_.u8() : 0;
  const bool hasViewport = more & Layout::kHasViewport && !is(kNoViewport);
  const bool isEarly = hasViewport && is(kEarlyViewport);
  if (isEarly) in_.skip(2);
  if (more & Layout::kHasExtendedData) extended_ = in_.part(in_.u16());
  if (flags & Layout::kHasLinetype)
    out_.record(6, OdDwgR12File::kLinetypes, is(kByteLinetype) ? in_.u8() : in_.u16());
  // Points in space have heights of their own, and the flag says that they are left out.
  const bool inSpace =
      type_ == E::kLine || type_ == E::kPoint || type_ == E::kLine3d || type_ == E::kFace;
  const bool hasHeight = flags & Layout::kHasHeight;
  isFlat_ = inSpace && hasHeight;
  if ((hasHeight && !inSpace) != is(kOtherHeight)) height_ = out_.real(in_);
  if (flags & Layout::kHasThickness) field({39, F::kReal});
  if (flags & Layout::kHasHandle) out_.handle(5, in_.part(in_.u8()));
  if (hasViewport && !isEarly) in_.skip(2);
  // Viewports are on the sheet, and come first there: what marks them marks the others.
  if (type_ == E::kViewport) out_.sheetFlags |= more & ~Layout::kHasExtendedData;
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
    if (type_ == E::kVertex && !(options_ & Layout::kNoPlace) != is(kOtherPoints))
      out_.field({10, F::kFlat}, in_, height_);
    for (const Field& f : layout_.values) {
      if (f.option) fit = kInPart;  // what all of this kind have is there
      if (!f.option || options_ & f.option) field({f.code, f.kind});
    }
    fit = in_.atEnd() || layout_.values.empty() ? kWhole : kInPart;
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
  if (entity.type >= kDwgR12Entities.size()) return false;
  if (!kDwgR12Entities[entity.type].name) return true;
  const size_t start = out.tell();
  const Layout* layout = &kDwgR12Entities[entity.type];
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
