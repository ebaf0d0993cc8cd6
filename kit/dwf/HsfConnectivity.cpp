// A surface consists of patches, one after the other. Each begins with its outline, and gives away
// a triangle with every step. That stands on the outline's current edge, from A to B; the step
// tells its third corner C and, with that, the edge that the next one stands on.
#include "kit/dwf/HsfConnectivity.h"

#include <algorithm>

namespace {

enum Step : uint8_t {
  kNewPoint = 0,  // C joins the outline between A and B; on from C to B
  kBeforeA = 1,   // A leaves the outline; on from C to B
  kLast = 2,      // the outline has no other point and is done
  kBehindB = 3,   // B leaves the outline; on from A to C
  kAcross = 4     // the outline falls in two: first that from B to C, later that from C to A
};
constexpr uint32_t kHeadSize = 6 * sizeof(uint32_t), kFormat = 0x03000002;

[[noreturn]] void contradict() { throw OdError("a surface that contradicts itself"); }

class Patches {
 public:
  explicit Patches(OdByteReader steps) : steps_(steps) { findLengths(); }

  uint64_t pointCount() const { return pointCount_; }
  // Three numbers of points for each triangle. Points are numbered patch by patch: first the
  // outline in its order, then the new ones as they come.
  std::vector<size_t> triangles();

 private:
  struct Corner {
    size_t point, before, behind;
  };
  struct Parts {
    size_t first, later;  // lengths
  };

  void findLengths();
  size_t startPatch();
  size_t insert(size_t before, size_t behind);
  void join(size_t before, size_t behind);
  size_t cornerAcross(size_t a, size_t b);

  OdByteReader steps_;
  std::vector<size_t> patches_;  // the lengths of their outlines, the next one last
  std::vector<Parts> parts_;     // of the outlines that fall in two, the next one last
  std::vector<Corner> corners_;  // of the patch
  uint64_t pointCount_ = 0, nextPoint_ = 0;
};

// Lengths aren't stored, but every outline ends with three points.
void Patches::findLengths() {
  constexpr size_t kLeast = 3;
  std::vector<size_t>& lengths = patches_;
  for (uint64_t i = steps_.size(); i-- > 0;) {
    const uint8_t step = steps_.data()[i];
    if (step == kLast) {
      lengths.push_back(kLeast);
      continue;
    }
    if (lengths.size() < (step == kAcross ? 2 : 1)) contradict();
    const size_t next = lengths.back();
    if (step == kAcross) {
      lengths.pop_back();
      parts_.push_back({next, lengths.back()});
      lengths.back() += next - 1;
    } else if (step == kBeforeA || step == kBehindB) {
      ++lengths.back();
    } else if (step == kNewPoint && next > kLeast) {
      --lengths.back();
      ++pointCount_;
    } else {
      contradict();
    }
  }
  for (size_t length : patches_) pointCount_ += length;
}

// A new point.
size_t Patches::insert(size_t before, size_t behind) {
  const size_t corner = corners_.size();
  corners_.push_back({nextPoint_++, before, behind});
  join(before, corner);
  join(corner, behind);
  return corner;
}

void Patches::join(size_t before, size_t behind) {
  corners_[before].behind = behind;
  corners_[behind].before = before;
}

// The corner that its first edge starts from.
size_t Patches::startPatch() {
  corners_.clear();
  for (size_t i = 0; i < patches_.back(); ++i) insert(i ? i - 1 : 0, 0);
  patches_.pop_back();
  return 0;
}

// Counted along the shorter part, or long outlines would take time without end.
size_t Patches::cornerAcross(size_t a, size_t b) {
  const Parts parts = parts_.back();
  parts_.pop_back();
  const bool isNearB = parts.first < parts.later;
  size_t c = isNearB ? b : a;
  for (size_t n = std::min(parts.first, parts.later); n > 1; --n)
    c = isNearB ? corners_[c].behind : corners_[c].before;
  return c;
}

std::vector<size_t> Patches::triangles() {
  std::vector<size_t> points;
  std::vector<size_t> edges;  // of open outlines, by the corner that each starts from
  while (!steps_.atEnd()) {
    if (edges.empty()) edges.push_back(startPatch());
    const size_t a = edges.back(), b = corners_[a].behind;
    size_t c = corners_[b].behind;
    switch (steps_.u8()) {
      case kNewPoint:
        edges.back() = c = insert(a, b);
        break;
      case kBeforeA:
        edges.back() = c = corners_[a].before;
        join(c, b);
        break;
      case kBehindB:
        join(a, c);
        break;
      case kAcross: {
        c = cornerAcross(a, b);
        const size_t twin = corners_.size();
        corners_.push_back(corners_[c]);
        join(corners_[c].before, twin);
        join(twin, b);
        join(a, c);
        edges.push_back(twin);
        break;
      }
      default:
        edges.pop_back();
    }
    for (size_t corner : {a, b, c}) points.push_back(corners_[corner].point);
  }
  return points;
}

// For each point its place among the stored ones. Holes are filled with points that aren't there,
// and a point that several patches share is stored once.
constexpr int32_t kStored = -1, kHole = -2;
std::vector<int32_t> placesOf(uint64_t pointCount, int storedCount, OdByteReader lists) {
  constexpr uint32_t kHoles = 0x08, kDoubles = 0x10;
  std::vector<int32_t> places(pointCount, kStored);
  const uint32_t contents = lists.u32();
  for (uint32_t list : {kHoles, kDoubles}) {
    if (!(contents & list)) continue;
    uint64_t point = 0;
    for (OdByteReader numbers = lists.part(lists.u32() * sizeof(uint32_t)); !numbers.atEnd();) {
      point += numbers.u32();  // the distance from the one before
      const int32_t place = list == kHoles ? kHole : numbers.i32();
      if (point >= places.size() || place >= storedCount || (list == kDoubles && place < 0))
        contradict();
      places[point] = place;
    }
  }
  int32_t next = 0;
  for (int32_t& place : places)
    if (place == kStored) place = next++;
  if (next != storedCount) contradict();
  return places;
}

}  // namespace

bool hsfReadSurface(HsfReader& in, OdGePoint3dArray& points, std::vector<int32_t>& faces) {
  OdByteReader packed = in.part(in.u32());
  if (packed.left() < kHeadSize || packed.u32() != kFormat) return false;
  const uint32_t stepCount = packed.u32(), listSize = packed.u32();
  packed.skip(sizeof(uint32_t));
  points = in.points(packed.u32());
  packed.seek(kHeadSize);
  try {
    Patches patches(packed.part(stepCount));
    packed.skip(-stepCount % sizeof(uint32_t));
    // No more than are there, or told of in the lists.
    if (patches.pointCount() > uint64_t(points.size()) + listSize / sizeof(uint32_t)) contradict();
    const std::vector<int32_t> places =
        placesOf(patches.pointCount(), points.size(), packed.part(listSize));
    const std::vector<size_t> corners = patches.triangles();
    for (size_t i = 0; i < corners.size(); i += 3) {
      const int32_t face[] = {3, places[corners[i]], places[corners[i + 1]],
                              places[corners[i + 2]]};
      if (std::find(face, face + 4, kHole) == face + 4) faces.insert(faces.end(), face, face + 4);
    }
  } catch (const OdError&) {
    faces.clear();
    return false;
  }
  return true;
}
