// A count, then for each clip a head and the packed records of its element. An entry whose kind is
// 0 has no element and ends behind that word.
#include "dgn/source/xattributes/OdDgRasterClipXAttribute.h"

#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/DgZlib.h"
#include "dgn/source/io/OdDgElementList.h"

ODRX_DEFINE(OdDgRasterClipXAttribute)

namespace {

// An entry of kind 0 has six words, eight bytes and the kind word, 36 bytes. The 16 are the two
// words and eight bytes behind the size, which the size counts as well: 100 packed bytes are
// stored as 116.
constexpr uint64_t kShortestEntry = 36, kCountedOfHead = 16;

// Up to the packed bytes, whose size it answers.
uint64_t headFields(OdDgFiler& f, RasterClipEntry& clip, uint64_t packedSize) {
  constexpr uint32_t kBoundary = 1, kMask = 2;
  uint32_t role = clip.isMask ? kMask : kBoundary;
  uint64_t size = packedSize + kCountedOfHead;
  f.constant<uint32_t>(1);
  f.constant<uint32_t>(1);
  f.u32(clip.word);
  f.constant<uint32_t>(1);
  f.u32(role);
  f.constant<uint32_t>(1);
  f.constant<uint64_t>(0);
  f.u32(clip.clipKindWord);
  // Any role but the boundary reads as a mask, and is written back as kMask.
  clip.isMask = role != kBoundary;
  if (!clip.clipKindWord) return 0;
  f.u32(size);
  f.constant<uint32_t>(0);
  f.constant<uint32_t>(3);
  f.constant<uint64_t>(0);
  // A stored size below 16 gives 0 instead of wrapping round to a huge number.
  return size - std::min(size, kCountedOfHead);
}

// The next element, with the records that it counts as its components. The outermost takes all.
OdDgElementPtr readClipElement(OdByteReader& records, int depth, uint64_t& recordCount) {
  constexpr uint64_t kShortestRecord = 37;
  CDGDispHeader header;
  OdDgFiler start(records);
  header.fields(start);
  const OdDgElementPtr element = readElementRecord(records.part(header.recordSize()), nullptr);
  ++recordCount;
  if (!header.has(header.kComplex)) return element;
  // Caught in unpackElement, so too deep a nesting leaves the whole clip packed.
  if (depth == OdDgLimits::kRasterClipDepth) throw OdError(eInvalidInput);
  // recordCount is shared by all levels and already includes this element. If a nested one is the
  // third record and counts 4, its loop ends after the seventh, and the records of its own nested
  // elements count towards that. The outermost runs on until less than a shortest record is left.
  const uint64_t last = depth ? recordCount + start.in().u32() : UINT64_MAX;
  while (recordCount < last && records.left() >= kShortestRecord)
    element->components()->append(readClipElement(records, depth + 1, recordCount));
  return element;
}

// One that can't be read stays as it is stored.
void unpackElement(OdByteReader packed, RasterClipEntry& clip, uint64_t& allowed) try {
  // Halved before the attempt and set properly once the bytes are there. Of 1000 allowed, a failed
  // unpacking leaves 500 and one that gives 300 bytes leaves 700, even if no element can be read
  // from them.
  const uint64_t limit = std::exchange(allowed, allowed / 2);  // what a failure costs
  const std::vector<uint8_t> bytes = uncompressToString(packed, limit);
  allowed = limit - std::min<uint64_t>(limit, bytes.size());
  OdByteReader records(bytes);
  uint64_t recordCount = 0;
  clip.clipElement = readClipElement(records, 0, recordCount);
} catch (const OdError&) {
  // The assignment of clipElement is the last step above, so it is still null here and writeData
  // falls back on these bytes.
  clip.unreadData.assign(packed.data(), packed.data() + packed.size());
}

// The core knows shapes by their fields: a count, four more bytes, and the points.
template <class Points>
OdDgElementPtr makeShape(int form, const Points& points) {
  // The shape is filled by its own reader from a buffer laid out like its stored fields. The
  // 64-bit count covers the count and the four bytes behind it.
  OdByteWriter fields;
  fields.u64(uint64_t(points.size()));
  for (const auto& point : points) fields.put(&point, sizeof point);
  const OdDgElementPtr shape = ElementClassMap::createElement(OdDgType::kShape, form);
  OdDgFiler f{OdByteReader(fields.bytes)};
  shape->readFieldsOnly(f);
  return shape;
}

}  // namespace

size_t OdDgRasterClipXAttribute::checked(size_t index) const {
  if (index >= clips_.size()) throw OdError(eInvalidIndex);
  return index;
}

void OdDgRasterClipXAttribute::addClip(RasterClipEntry clip) {
  // With 3 as the next id, a clip of id 0 gets 3, and one of id 7 keeps it and makes the next 8.
  clip.clipId = std::max(clip.clipId, nextClipId_);
  nextClipId_ = clip.clipId + 1;
  clips_.push_back(std::move(clip));
}

void OdDgRasterClipXAttribute::addClipFrom2dPoints(const OdGePoint2dArray& points, bool isMask) {
  RasterClipEntry clip;
  clip.clipElement = makeShape(OdDgKind::k2d, points);
  clip.isMask = isMask;
  addClip(clip);
}

void OdDgRasterClipXAttribute::addClipFrom3dPoints(const OdGePoint3dArray& points, bool isMask) {
  RasterClipEntry clip;
  clip.clipElement = makeShape(OdDgKind::k3d, points);
  clip.isMask = isMask;
  addClip(clip);
}

void OdDgRasterClipXAttribute::removeClip(uint32_t clipId) {
  const auto found = std::find_if(clips_.begin(), clips_.end(),
                                  [=](const RasterClipEntry& c) { return c.clipId == clipId; });
  // An unknown id changes nothing; erasing end() would be undefined.
  if (found != clips_.end() && found != clips_.begin()) clips_.erase(found);
}

void OdDgRasterClipXAttribute::readData(OdByteReader payload, OdDgDatabase*) {
  // Ids aren't stored. addClip gives them in file order, going on from nextClipId_, which isn't
  // reset here.
  clips_.clear();
  OdDgFiler f(payload);
  // One allowance for all clips together, which unpackElement draws down.
  uint64_t allowed = OdDgLimits::kUnpackedRasterClips;
  const uint32_t count = f.in().u32();
  for (uint64_t left = f.in().checkedCount(count, kShortestEntry); left; --left) {
    RasterClipEntry clip;
    const OdByteReader packed = f.in().part(headFields(f, clip, 0));
    if (clip.clipKindWord) unpackElement(packed, clip, allowed);
    addClip(std::move(clip));
  }
}

void OdDgRasterClipXAttribute::writeData(OdByteWriter& payload) {
  const uint64_t countAt = payload.tell();
  uint32_t count = 0;
  // Holds the place of the count, which is patched after each clip written, so that skipped ones
  // aren't counted.
  payload.u32(count);
  OdDgFiler f(payload);
  for (RasterClipEntry& clip : clips_) {
    std::vector<uint8_t> packed = clip.unreadData;
    if (clip.clipElement) {
      // The kind 0 would end the entry before the packed bytes, so a clip with an element can't
      // keep it.
      if (!clip.clipKindWord) clip.clipKindWord = clip.kUsualKind;
      const std::vector<uint8_t> records = writeElementWithComponents(*clip.clipElement);
      packed = compressToString(records.data(), records.size());
    }
    // Neither an element nor stored bytes, though the kind calls for them. An entry of kind 0 goes
    // on and is written as a head alone.
    if (packed.empty() && clip.clipKindWord) continue;
    headFields(f, clip, packed.size());
    f.rest(packed);
    payload.patch(countAt, ++count);
  }
}
