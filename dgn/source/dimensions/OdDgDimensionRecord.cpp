// How dimensions are stored, and what a transformation does to them.
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

// Stands in place of a text offset for points without texts. Real offsets must stay below it,
// which is why fields() refuses a text area that long.
constexpr uint32_t kNoTexts = 0xFFFF;

// The texts of points, each up to a zero. Those that don't fit into a byte for each character are
// marked and have two.
OdString readText(OdByteReader& in) {
  // Bytes behind the end read as zero, so the search for the closing zero stops there.
  const auto at = [&in](uint64_t i) { return in.left() > i ? in.data()[in.tell() + i] : 0; };
  // FF FE with something behind it is a mark, and 01 00 after it still means one byte a character.
  // FF FE 01 00 41 00 thus starts at 4, ends at 5, takes six bytes and decodes one. Without the 01
  // 00 the text is wide and is decoded together with its mark.
  const bool marked = at(0) == 0xFF && at(1) == 0xFE && (at(2) || at(3));
  const bool narrow = !marked || (at(2) == 1 && !at(3));
  const uint64_t start = marked && narrow ? 4 : 0, step = narrow ? 1 : 2;
  // A wide text ends at a pair of zeros, since a single zero byte may be half of a character.
  uint64_t end = start;
  while (at(end) || (!narrow && at(end + 1))) end += step;
  const uint8_t* bytes = in.take(end + step);
  return decodeDgnTextBytes(bytes + start, end - start);
}

std::vector<uint8_t> textBytes(const OdString& text) {
  // A text that itself begins with the character FF could be taken for a marked one when read, so
  // the encoder is told of it.
  const bool looksMarked = text.startsWith(QChar(0xFF));
  std::vector<uint8_t> bytes = encodeDgnTextBytes(text, looksMarked);
  const bool wide = bytes.size() > 1 && bytes[0] == 0xFF && bytes[1] == 0xFD;
  // readText() knows a mark by FE in the second byte, where the encoder puts FD.
  if (wide) bytes[1] = 0xFE;
  // The added bytes are zeros and close the text: two for a wide one, one for the others.
  bytes.resize(bytes.size() + (wide ? 2 : 1));
  return bytes;
}

// The nearest rotation in the other form. A mirrored one turns by half a circle.
OdGeMatrix3d rotationFrom2d(const OdGeMatrix3d& m) {
  const double angle = std::atan2(m(1, 0), m(0, 0));
  return OdGeMatrix3d::rotation(m.det() < 0 ? angle + kPi : angle, OdGeVector3d::kZAxis);
}
OdGeMatrix3d rotationFrom3d(const OdGeMatrix3d& m) {
  // An axis that leans away from Z has no flat counterpart, so the result is no rotation at all.
  if (!m.axis(2).isParallelTo(OdGeVector3d::kZAxis)) return {};
  const double angle = std::atan2(m(1, 0), m(0, 0));
  return OdGeMatrix3d::rotation(m(2, 2) < 0 ? angle + kPi : angle, OdGeVector3d::kZAxis);
}

}  // namespace

// Each form takes four reals: a quaternion in 3D, the rows of a 2x2 matrix in 2D. When converting,
// the form is that of the target, so the kind of filer goes before the kind of element.
void OdDgDimension::rotationFields(OdDgFiler& f) {
  const OdDgFiler::Kind kind = f.filerKind();
  const bool to3d = kind == f.k2dTo3d || (kind != f.k3dTo2d && is3dElement());
  if (f.reading()) {
    // A flat matrix is read through the quaternion as well; w, x, y and z are then its elements
    // row by row, and w * z - x * y is its determinant.
    OdGeQuaternion q;
    f.quaternion(q);
    if (to3d) {
      rotation3d_ = q;
    } else if (std::fabs(q.w * q.z - q.x * q.y) > kGeTol) {
      rotation2d_ = {q.w, q.x, q.y, q.z};
    } else {
      // A determinant of zero belongs to no rotation, so the identity takes its place.
      rotation2d_ = {1, 0, 0, 1};
    }
  } else if (to3d) {
    OdGeQuaternion q =
        is3dElement() ? rotation3d_ : matrixToQuaternion(rotationFrom2d(getRotation()));
    f.quaternion(q);
  } else {
    // Going from 3D to 2D keeps the turn about Z, except with alignment 3, where the identity is
    // written.
    const bool flattens = is3dElement() && flags_[kDimAlignment] != 3;
    const OdGeMatrix3d m = flattens        ? rotationFrom3d(getRotation())
                           : is3dElement() ? OdGeMatrix3d()
                                           : getRotation();
    std::array<double, 4> values = {m(0, 0), m(0, 1), m(1, 0), m(1, 1)};
    for (double& v : values) f.real(v);
  }
}

// --- options

void OdDgDimension::optionFields(OdDgFiler& f, uint32_t count) {
  // Writes one option as a block whose first byte is its length in 16-bit words, header included.
  // The length is known only afterwards and is patched in. Five bytes of data make 7 with the
  // header, so the length is 4 and one zero fills up. More than 255 words don't fit into that
  // byte.
  const auto write = [&f](int type, const auto& data) {
    const uint64_t start = f.tell();
    uint8_t size = 0;
    f.u8(size);
    f.u8(type);
    data();
    const uint64_t words = (f.tell() - start + 1) / 2;
    if (words > 255) throw OdError(eInvalidInput);
    f.out().zeros(start + 2 * words - f.tell());
    f.out().patch(start, uint8_t(words));
  };
  if (!f.reading()) {
    // Options go out in this order, whatever the order of the map. A new type has to be added
    // here, since fields() counts it in the record but only types in this list are written.
    for (const int type : {1, 12, 13, 15, 8, 18, 14, 3, 4, 7, 16, 17, 2, 11, 9, 10}) {
      const auto it = options_.find(type);
      if (it != options_.end()) write(type, [&] { it->second->writeData(f); });
    }
    for (ForeignOption& o : foreignOptions_) write(o.type, [&] { f.bytes(o.data, o.data.size()); });
    return;
  }

  options_.clear();
  foreignOptions_.clear();
  for (; count; --count) {
    uint8_t words = 0, type = 0;
    f.u8(words);
    f.u8(type);
    if (!words) break;  // where the next one begins can't be told
    // The length includes the two header bytes. Each option reads from a part of its own, so one
    // that reads too little doesn't shift the next.
    const OdByteReader data = f.in().part(2 * uint64_t(words) - 2);
    const OdDgDimOptionPtr option = OdDgDimOption::createObject(type);
    try {
      if (option) {
        option->readData(OdDgFiler(data, f.filerKind(), f.database()));
        options_[type] = option;
        continue;
      }
    } catch (const OdError&) {
      // Not of the layout that we know.
    }
    // Unknown types, and known ones that fail to read, are kept as bytes and written back behind
    // the others.
    foreignOptions_.push_back({type, {data.data(), data.data() + data.size()}});
  }
}

// --- the picture that another program has stored with the dimension. It counts as long as the
// words of the record, the cell's own option left out, have the sum that stands there.

constexpr size_t kFixedSize = 200, kPointSize = 48;
constexpr size_t kSumInOption = 104;  // with the block's header

// Adds little-endian words and lets the sum wrap at 16 bits. An odd last byte counts as a low one:
// 01 02 03 gives 0x0201 + 0x0003 = 0x0204.
static uint16_t wordSum(const uint8_t* from, const uint8_t* to) {
  uint16_t sum = 0;
  for (int i = 0; from < to; ++from, ++i) sum = uint16_t(sum + (i % 2 ? *from << 8 : *from));
  return sum;
}

// A record holds at most one of them that counts.
static const uint8_t* findCellOption(const uint8_t* record, uint32_t pointCount,
                                     uint32_t optionCount) {
  const uint8_t* found = nullptr;
  // Goes by the stored sizes, so the constants must follow any change to what fields() writes
  // ahead of the options. From there each length byte leads to the next option.
  const uint8_t* option = record + kFixedSize + kPointSize * pointCount;
  for (; optionCount; --optionCount, option += 2 * option[0])
    if (option[1] == OdDgDimOptionProxyCell::kType) found = option;
  return found;
}

// Of the linkages; none without the dependency that leads to the cell.
static std::optional<uint16_t> linkageSum(const LinkageMap& linkages) {
  constexpr uint16_t kRootKind = 0x3C00, kCopyOption = 0x0300;  // in a dependency's third word
  uint16_t sum = 0;
  bool hasCell = false;
  for (const LinkageMap::Linkage& l : linkages.all()) {
    const uint8_t* bytes = l.bytes.data();
    if (OdByteReader in = l.payload();
        l.id == OdDgDependencyLinkage::kPrimaryId && in.left() >= 6) {
      in.u16();  // the application
      const uint16_t value = in.u16(), flags = in.u16();
      const bool leadsToCell = value == OdDgDimension::kProxyCellDependency && !(flags & kRootKind);
      hasCell |= leadsToCell;
      // Such a dependency still proves that there is a cell, but its bytes stay out of the sum.
      if (leadsToCell && (flags & kCopyOption) == kCopyOption) continue;
    }
    sum = uint16_t(sum + wordSum(bytes, bytes + l.bytes.size()));
  }
  return hasCell ? std::optional(sum) : std::nullopt;
}

// Behind all other fields: tells whether the cell counts, or that it does.
void OdDgDimension::proxyCellSum(OdDgFiler& f, uint64_t start, uint32_t optionCount) {
  // When writing, the sum is taken over bytes already put out, so the whole record has to be there
  // first.
  const uint8_t* all = f.reading() ? f.in().data() : f.out().bytes.data();
  const uint8_t* option = findCellOption(all + start, uint32_t(points_.size()), optionCount);
  const std::optional<uint16_t> ofLinkages = linkageSum(linkages());
  if (!option || !ofLinkages) return;
  // Taking the option out again lets the sum lie inside it without changing itself. Options begin
  // at even offsets, so their words line up with those of the record. With 0x1200 for the record,
  // 0x0300 for the linkages and 0x0500 for the option the result is 0x1000.
  const auto sum = uint16_t(wordSum(all + start, all + f.tell()) + *ofLinkages -
                            wordSum(option, option + 2 * option[0]));
  if (!f.reading() && isProxyCellValid_)
    f.out().patch(uint64_t(option - all) + kSumInOption, sum);
  else if (const auto cell = getOption<OdDgDimOptionProxyCell>(); cell && f.reading())
    isProxyCellValid_ = cell->getCellWord() == sum;
}

// --- the record

uint32_t OdDgDimension::Point::pack(std::vector<uint8_t>& area) const {
  // The texts of a point follow one another with a single offset for all. unpack() tells them
  // apart by the point's flags, so both must go through the kinds in the same order.
  const auto start = uint32_t(area.size());
  for (int t = 0; t < kTextCount; ++t) {
    if (!hasText(Text(t))) continue;
    const std::vector<uint8_t> bytes = textBytes(texts[t]);
    area.insert(area.end(), bytes.begin(), bytes.end());
  }
  return area.size() > start ? start : kNoTexts;
}

void OdDgDimension::Point::unpack(OdByteReader area, uint32_t offset) {
  try {
    area.seek(offset);
    for (int t = 0; t < kTextCount; ++t)
      if (hasText(Text(t))) texts[t] = readText(area);
  } catch (const OdError&) {
    // One unreadable text drops all of this point's, even those already read; other points keep
    // theirs.
    for (int t = 0; t < kTextCount; ++t) setText(Text(t), {});
  }
}

// Serves reading and writing alike, so the order of the calls is the layout of the record. Behind
// the fixed part come the points, the options and then the texts.
void OdDgDimension::fields(OdDgFiler& f) {
  const uint64_t start = f.tell();
  auto pointCount = uint32_t(points_.size());
  auto optionCount = uint32_t(options_.size() + foreignOptions_.size());
  std::vector<uint32_t> textOffsets(pointCount);
  std::vector<uint8_t> texts;
  if (!f.reading()) {
    // Texts are packed first because the points, which hold the offsets, are written before them.
    for (size_t i = 0; i < pointCount; ++i) textOffsets[i] = points_[i].pack(texts);
    if (optionCount > 255 || texts.size() >= kNoTexts) throw OdError(eInvalidInput);
  }

  f.u64(dimStyleHandle_);
  f.u32(textStyleEntryId_);
  f.u32(kept12_);
  f.real(scaleFactor_);
  f.u32(drawSuppression_);
  f.u8(recordVersion_);
  f.u8(storedType_);
  f.u8(recordCode_);
  f.u8(pointCount);
  f.u8(optionCount);
  f.u8(kept33_);
  f.u16(extraFlags_.word);
  f.symbology(altSymbology_);
  f.real(textInfo_.textWidth);
  f.real(textInfo_.textHeight);
  f.u32(textInfo_.font);
  f.u32(textInfo_.color);
  f.u32(textInfo_.weight);
  f.u32(textInfo_.flags.word);
  f.u8(textFormat_.secondaryAccuracy);
  f.u8(textFormat_.primaryAccuracy);
  f.u32(textFormat_.flags.word);
  f.u16(kept86_);
  for (double* distance : geometry_.distances()) f.real(*distance);
  f.u32(flags_.word);
  f.u32(tools_.word);
  rotationFields(f);
  // When reading, the number of points is known only now. The iterator must be taken after this,
  // as resizing may move the elements.
  textOffsets.resize(pointCount);
  auto textOffset = textOffsets.begin();
  f.list(points_, pointCount, 40, [&](Point& p) {
    f.point3d(p.position);
    if (f.reading() && f.filerKind() == f.k2dTo3d) p.position.z = 0;  // it meant nothing
    f.real(p.offset1);
    f.real(p.offset2);
    f.u16(*textOffset++);
    f.u16(p.flags.word);
    f.u32(p.kept);
  });
  optionFields(f, optionCount);

  if (f.reading()) {
    // What is left of the record is the text area, and the offsets count from its start.
    const OdByteReader area = f.in().part(f.left());
    for (size_t i = 0; i < pointCount; ++i)
      if (textOffsets[i] != kNoTexts) points_[i].unpack(area, textOffsets[i]);
  } else {
    f.bytes(texts, texts.size());
    // Fills the record up to whole words, the unit of wordSum().
    f.out().zeros((f.tell() - start) % 2);
  }

  // A cell counts after reading only if proxyCellSum() finds its sum right. Between 2D and 3D that
  // check is left out, so the cell doesn't count there.
  if (f.reading()) isProxyCellValid_ = false;
  if (f.filerKind() != f.k2dTo3d && f.filerKind() != f.k3dTo2d) proxyCellSum(f, start, optionCount);
}

// --- transformation

void OdDgDimension::scaleSizes(double x, double y) {
  textInfo_.textWidth *= x;
  textInfo_.textHeight *= y;
  // The numbers below are places in this list, which fields() also stores in its order; changing
  // the order would affect both.
  const auto distances = geometry_.distances();
  for (const size_t i : {3, 4, 5}) *distances[i] *= x;
  for (const size_t i : {0, 1, 2, 6, 7}) *distances[i] *= y;
  geometry_.centerMarkSize *= std::max(x, y);
  for (Point& p : points_) p.offset1 *= y, p.offset2 *= y;
  for (auto& [type, option] : options_) {
    if (OdDgDimOptionAltFormat::cast(option.get()))
      option->scaleDataUniform(x);
    else
      option->scaleData(x, y);
  }
}

void OdDgDimension::scaleOwn(double factor) {
  scaleSizes(factor, factor);
  for (Point& p : points_) p.position = OdGePoint3d() + p.position.asVector() * factor;
}

OdResult OdDgDimension::transformByOwn(const OdGeMatrix3d& m) {
  const OdGeMatrix3d axes = getRotation();
  // Scales are measured along the dimension's own axes. If it is turned by 90 degrees and the
  // matrix doubles X, then x is 1 and y is 2. The third axis matters in 3D alone.
  const double x = (m * axes.axis(0)).length(), y = (m * axes.axis(1)).length(),
               z = (m * axes.axis(2)).length();
  const auto isOne = [](double s) { return std::fabs(s - 1) <= kGeTol; };
  if (!isOne(x) || !isOne(y) || (is3dElement() && !isOne(z))) {
    // The cell's placement isn't scaled along, so its picture would no longer fit.
    isProxyCellValid_ = false;
    // Tolerances of an angle aren't lengths. They are noted before scaleSizes() and put back
    // afterwards.
    const auto tolerance = getOption<OdDgDimOptionTolerance>();
    const double lower = tolerance ? tolerance->getLowerValue() : 0,
                 upper = tolerance ? tolerance->getUpperValue() : 0;
    scaleSizes(x, y);
    if (tolerance && showsAngle()) tolerance->setLowerValue(lower), tolerance->setUpperValue(upper);
  } else if (const auto cell = getOption<OdDgDimOptionProxyCell>()) {
    const double unit = uorsPerModelUnit().value_or(1);
    // The option's origin is in UORs but the matrix works in model units, so it is divided first
    // and multiplied afterwards. With 1000 UORs to the unit and a move by 2, 5000 becomes 5, then
    // 7, then 7000.
    const OdGePoint3d origin = m * (OdGePoint3d() + cell->getOrigin().asVector() / unit);
    cell->setOrigin(OdGePoint3d() + origin.asVector() * unit);
    // Only the axes of the matrix go in here, as its move is already in the origin.
    cell->setRotationMatrix(OdGeMatrix3d::coordSystem({}, m.axis(0), m.axis(1), m.axis(2)) *
                            cell->getRotationMatrix());
  }

  for (size_t i = 0; i < points_.size(); ++i) {
    OdGePoint3d& p = points_[i].position;
    // Relative points are offsets and go through as vectors, so the matrix's move doesn't touch
    // them.
    p = isRelative(int(i)) ? OdGePoint3d() + m * p.asVector() : m * p;
  }
  // Built from the axes as they were before, now transformed; the scale has gone into the sizes
  // already.
  const OdGeMatrix3d turned = rotationFromAxes(m * axes.axis(0), m * axes.axis(1));
  if (is3dElement())
    rotation3d_ = matrixToQuaternion(turned);
  else
    rotation2d_ = {turned(0, 0), turned(0, 1), turned(1, 0), turned(1, 1)};
  // Flat angles always run to the left.
  if (!is3dElement() && isAngular() && m.axis(0).cross(m.axis(1)).z < 0)
    extraFlags_.set(kDimOtherAngle, !extraFlags_[kDimOtherAngle]);
  return eOk;
}

bool OdDgDimension::getElementNormal(OdGeVector3d& normal) const {
  normal = getRotation().axis(2);
  return true;
}

// Reports what the dimension refers to, so a new field with such an id has to be added here. A
// style handle of 0 means none, and the text color counts only with its flag.
void OdDgDimension::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  if (dimStyleHandle_) v.element(dimStyleHandle_);
  v.textStyle(textStyleEntryId_);
  v.font(textInfo_.font);
  v.lineStyle(altSymbology_.lineStyle);
  v.color(altSymbology_.color);
  if (textInfo_.flags[textInfo_.kHasColor]) v.color(textInfo_.color);
  for (auto& [type, option] : options_) option->references(v);
}

// The proxy cell comes along by its link. It is in UORs, and so fits only where they are as long.
void OdDgDimension::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgGraphicsElement::remapLinkageIds(mapping);
  // Compares the copy with the dimension it was made from. If that can't be found, the cell
  // doesn't count either.
  const auto original = mapping.findOriginal(elementId()).open<OdDgDimension>();
  if (!original || original->uorsPerModelUnit() != uorsPerModelUnit()) isProxyCellValid_ = false;
}
