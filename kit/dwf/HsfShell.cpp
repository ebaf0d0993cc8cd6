// The surfaces of W3D streams. Shells and meshes begin with flags and a level of detail; a shell
// goes on with its points and its face list, a mesh with its rows, columns and points. Attributes
// of the points, faces and edges may follow, each after a byte that names it, and a zero after the
// last.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "kit/dwf/HsfConnectivity.h"
#include "kit/dwf/HsfHandlers.h"
#include "kit/geometry/OdGePolygon.h"

namespace {

enum Flags : uint32_t {
  kPackedPoints = 0x01,
  kStrips = 0x04,
  kHasAttributes = 0x08,
  kFirstPass = 0x10,  // otherwise it refines an earlier one
  kBoundingOnly = 0x20,
  kPackedByConnectivity = 0x40,
  kTwoMoreBytes = 0x80,
  kCollection = 0x100,
  kNull = 0x200,
  kSignedFaces = 0x400,
  kPackedInModelBounding = 0x800
};
enum Attribute : uint8_t {
  kNoMoreAttributes = 0,
  kPackedNormals = 1,
  kTexturePoints = 28,
  kColorsOfAllFaces = 33,
  kColorsOfSomeFaces = 34,
  kVisibilityOfAllEdges = 77
};
constexpr uint8_t kSimplePacking = 1, kConnectivityPacking = 5;
constexpr uint8_t kColorBits = 8;
constexpr uint64_t kWordBits = 32;
constexpr uint64_t kPointSize = 3 * sizeof(float);
constexpr char kPackedShells[] = "shells in a packing that can't be read";
constexpr char kPackedMeshes[] = "meshes in a packing that can't be read";

struct Head {
  uint32_t flags;
  bool isFinest;
};

Head readHead(HsfReader& in) {
  uint32_t flags = in.u8();
  if (flags & kTwoMoreBytes) flags |= uint32_t(in.u16()) << 8;
  if (!(flags & kFirstPass)) in.u32();
  return {flags, in.u8() == 0};
}

// Whether so many samples fill so many bytes, give or take the last word.
bool fill(uint64_t samples, uint64_t bits, uint64_t size) {
  const uint64_t needed = samples * bits;
  return bits >= 1 && bits <= kWordBits && 8 * size >= needed && 8 * size <= needed + kWordBits;
}

// Samples follow each other from the top bit of one 32-bit word down and into the next.
class Samples {
 public:
  Samples(OdByteReader words, unsigned bits) : words_(words), bits_(bits) {}

  double next() {  // from 0 to 1
    if (held_ < bits_) {
      store_ = store_ << kWordBits | (words_.left() >= sizeof(uint32_t) ? words_.u32() : 0);
      held_ += kWordBits;
    }
    held_ -= bits_;
    const uint64_t greatest = (uint64_t(1) << bits_) - 1;
    return double(store_ >> held_ & greatest) / double(greatest);
  }

 private:
  OdByteReader words_;
  const unsigned bits_;
  uint64_t store_ = 0, held_ = 0;
};

// Coordinates as steps across a box. The count is taken from before or from behind the box,
// whichever agrees with the size of the data; false when neither does.
bool readPackedPoints(HsfReader& in, uint32_t flags, OdGePoint3dArray& points) {
  if (in.u8() != kSimplePacking) return false;
  const uint64_t boxSize = flags & kPackedInModelBounding ? 0 : 2 * kPointSize;
  const uint64_t start = in.tell();
  OdByteReader head = in.part(boxSize + sizeof(uint32_t));
  const uint8_t bits = in.u8();
  const uint32_t size = in.u32();
  const bool countLeads = fill(3 * uint64_t(head.u32()), bits, size);
  head.seek(countLeads ? 0 : boxSize);
  const uint64_t count = head.u32();
  if (!fill(3 * count, bits, size)) {
    in.seek(start);
    return false;
  }
  OdGePoint3d box[2] = {in.stream.bounding[0], in.stream.bounding[1]};
  if (boxSize) {
    HsfReader own(head.data() + (countLeads ? sizeof(uint32_t) : 0), boxSize, in.stream);
    for (OdGePoint3d& corner : box) corner = own.point();
  }
  Samples samples(in.part(size), bits);
  const OdGeVector3d extent = box[1] - box[0];
  for (uint64_t i = 0; i < count; ++i) {
    const double x = samples.next(), y = samples.next(), z = samples.next();
    points.append(box[0] + OdGeVector3d(x * extent.x, y * extent.y, z * extent.z));
  }
  return true;
}

// The packing, the size, the bits of an entry, the entries.
bool readFaceList(HsfReader& in, uint32_t flags, std::vector<int32_t>& list) {
  if (in.u8() != kSimplePacking) return false;
  OdByteReader entries = in.part(in.u32());
  if (entries.atEnd()) return true;
  const uint8_t bits = entries.u8();
  if ((bits != 8 && bits != 16 && bits != 32) || entries.left() % (bits / 8)) return false;
  const bool isSigned = flags & kSignedFaces;
  list.reserve(entries.left() / (bits / 8));
  while (!entries.atEnd()) {
    if (bits == 8)
      list.push_back(isSigned ? int32_t(entries.i8()) : int32_t(entries.u8()));
    else if (bits == 16)
      list.push_back(isSigned ? int32_t(entries.i16()) : int32_t(entries.u16()));
    else
      list.push_back(entries.i32());
  }
  return true;
}

// Calls each(corners, their number, whether that was negative) for the entries of a face list.
template <class Each>
void forEachLoop(const std::vector<int32_t>& list, Each each) {
  for (size_t at = 0; at < list.size();) {
    const int64_t count = list[at++];
    const size_t n = size_t(std::abs(count));
    if (n > list.size() - at) return;
    each(list.data() + at, n, count < 0);
    at += n;
  }
}

// In a list of strips a negative number begins a fan.
std::vector<int32_t> trianglesOfStrips(const std::vector<int32_t>& strips) {
  std::vector<int32_t> faces;
  forEachLoop(strips, [&](const int32_t* corners, size_t n, bool isFan) {
    for (size_t i = 2; i < n; ++i) {
      int32_t first = corners[isFan ? 0 : i - 2], second = corners[i - 1];
      if (!isFan && i % 2) std::swap(first, second);
      faces.insert(faces.end(), {3, first, second, corners[i]});
    }
  });
  return faces;
}

// Sorted, each as often as faces have it.
std::vector<HsfEdge> edgesOf(const std::vector<int32_t>& faces) {
  std::vector<HsfEdge> edges;
  forEachLoop(faces, [&](const int32_t* corners, size_t n, bool) {
    for (size_t i = 0; i < n; ++i)
      edges.emplace_back(std::minmax(corners[i], corners[(i + 1) % n]));
  });
  std::sort(edges.begin(), edges.end());
  return edges;
}

// A byte for each edge in their order, 0 for a hidden one. That order is lost in shells that were
// packed by connectivity: they hide what lies between two faces.
bool readHiddenEdges(HsfReader& in, bool isInOrder, TK_Shell& shell) {
  const std::vector<HsfEdge> edges = edgesOf(shell.faces);
  std::vector<HsfEdge> hidden;
  for (auto edge = edges.begin(); edge != edges.end();) {
    const auto next = std::upper_bound(edge, edges.end(), *edge);
    const uint8_t isSeen = in.u8();
    if (isSeen > 1) return false;
    if (isInOrder ? !isSeen : next - edge > 1) hidden.push_back(*edge);
    edge = next;
  }
  shell.hiddenEdges = std::move(hidden);
  shell.statesEdges = true;
  return true;
}

// Hides the edges between two faces of one colour that lie in one plane. Points are compared by
// their places: many shells give each triangle points of its own.
void hideFlatEdges(TK_Shell& shell) {
  constexpr double kFlat = 0.9998477;  // the cosine of a degree
  struct Face {
    OdGeVector3d normal;
    std::optional<HsfColor> color;
  };
  struct Side {
    HsfEdge places, edge;
    uint32_t face;
    bool isTurned;  // the face runs along it from the greater place to the lesser one
  };
  std::vector<Face> faces;
  std::vector<Side> sides;
  const OdGePoint3dArray& points = shell.points;
  const std::vector<size_t> places = OdGe::welded(points);
  const auto isThere = [&](int32_t corner) { return corner >= 0 && corner < points.size(); };
  size_t loopCount = 0;
  forEachLoop(shell.faces, [&](const int32_t* corners, size_t n, bool isHole) {
    const size_t loop = loopCount++;
    if (!std::all_of(corners, corners + n, isThere)) return;
    if (!isHole || faces.empty()) {
      Face& face = faces.emplace_back();
      if (loop < shell.faceColors.size()) face.color = shell.faceColors[loop];
      const auto toCorner = [&](size_t i) { return points[corners[i]] - points[corners[0]]; };
      for (size_t i = 2; i < n; ++i) face.normal += toCorner(i - 1).cross(toCorner(i));
      face.normal.normalizeSafe(1e-30);
    }
    for (size_t i = 0; i < n; ++i) {
      const int32_t from = corners[i], to = corners[i + 1 < n ? i + 1 : 0];
      const int32_t first = int32_t(places[size_t(from)]), last = int32_t(places[size_t(to)]);
      sides.push_back({std::minmax(first, last), std::minmax(from, to), uint32_t(faces.size() - 1),
                       first > last});
    }
  });
  std::sort(sides.begin(), sides.end(),
            [](const Side& a, const Side& b) { return a.places < b.places; });
  const auto isFlat = [&faces](const Side& a, const Side& b) {
    const Face &one = faces[a.face], &other = faces[b.face];
    // Faces that are turned the same way run along their edge in opposite directions.
    const OdGeVector3d normal = a.isTurned == b.isTurned ? -other.normal : other.normal;
    return one.color == other.color && one.normal.dot(normal) > kFlat;
  };
  for (auto side = sides.begin(); side != sides.end();) {
    const auto next =
        std::find_if(side, sides.end(), [&](const Side& s) { return s.places != side->places; });
    if (next - side == 2 && isFlat(side[0], side[1]))
      for (const HsfEdge& edge : {side[0].edge, side[1].edge}) shell.hiddenEdges.push_back(edge);
    side = next;
  }
  std::sort(shell.hiddenEdges.begin(), shell.hiddenEdges.end());
}

// For some faces: how many, and which, in as few bytes as the number of faces needs. Then, as for
// all of them: the bits of a sample, the size, the colours.
bool readFaceColors(HsfReader& in, bool ofAll, TK_Shell& shell) {
  size_t faceCount = 0;
  forEachLoop(shell.faces, [&](const int32_t*, size_t, bool) { ++faceCount; });
  std::vector<uint32_t> which;
  const uint32_t count = ofAll ? 0 : in.u32();
  if (count > faceCount) return false;
  for (uint32_t i = 0; i < count; ++i)
    which.push_back(faceCount <= UINT8_MAX    ? in.u8()
                    : faceCount <= UINT16_MAX ? in.u16()
                                              : in.u32());
  if (in.u8() != kColorBits) return false;
  const uint32_t size = in.u32();
  const size_t colors = size / sizeof(HsfColor);
  if (size % sizeof(HsfColor) || (ofAll ? colors > faceCount : colors != count)) return false;
  shell.faceColors.assign(faceCount, std::nullopt);
  for (size_t i = 0; i < colors; ++i) {
    const HsfColor color{in.u8(), in.u8(), in.u8()};
    const size_t face = ofAll ? i : which[i];
    if (face < faceCount) shell.faceColors[face] = color;
  }
  return true;
}

// Up to three samples for each point, as normals and colours have them.
bool skipSamplesOfPoints(HsfReader& in, uint64_t points) {
  const uint8_t bits = in.u8();
  const uint32_t size = in.u32();
  for (uint64_t each = 1; each <= 3; ++each) {
    if (!fill(each * points, bits, size)) continue;
    in.skip(size);
    return true;
  }
  return false;
}

// False where the attribute has a form that is not known.
bool readAttribute(HsfReader& in, uint8_t attribute, uint32_t flags, TK_Shell& shell) {
  if (attribute == kTexturePoints) {  // so many numbers for each point
    in.skip(uint64_t(in.u8()) * sizeof(float) * uint64_t(shell.points.size()));
    return true;
  }
  in.skip(1);  // its packing
  switch (attribute) {
    case kPackedNormals:
      in.skip(1);
      in.skip(in.u32());
      return true;
    case kColorsOfAllFaces:
    case kColorsOfSomeFaces:
      return readFaceColors(in, attribute == kColorsOfAllFaces, shell);
    case kVisibilityOfAllEdges:
      return readHiddenEdges(in, !(flags & kPackedByConnectivity), shell);
    default:
      return skipSamplesOfPoints(in, uint64_t(shell.points.size()));
  }
}

void readAttributes(HsfReader& in, uint32_t flags, TK_Shell& shell) {
  std::array<bool, 256> met{};
  for (uint8_t attribute = in.u8(); attribute != kNoMoreAttributes; attribute = in.u8()) {
    const uint64_t start = in.tell();
    if (std::exchange(met[attribute], true) || !readAttribute(in, attribute, flags, shell)) {
      in.seek(start);
      in.end = HsfReader::kAfterAZero;
      return;
    }
  }
}

// What follows points and faces. Those that couldn't be read are told as a loss.
void readRest(HsfReader& in, const Head& head, bool isRead, const char* loss, TK_Shell& shell) {
  const bool hasAttributes = head.flags & kHasAttributes;
  if (!isRead) {
    in.end = hasAttributes ? HsfReader::kAfterAZero : HsfReader::kHereOrLater;
    if (head.isFinest) in.leftOut = loss;
  } else if (hasAttributes) {
    readAttributes(in, head.flags, shell);
  }
  if (!isRead || !head.isFinest)
    shell.points.clear();
  else if (!shell.statesEdges)
    hideFlatEdges(shell);
}

bool readPointsAndFaces(HsfReader& in, uint32_t flags, TK_Shell& shell) {
  if (flags & kCollection) return false;
  if (flags & kPackedByConnectivity) {
    if (in.u8() == kConnectivityPacking) return hsfReadSurface(in, shell.points, shell.faces);
    in.skip(in.u32());
    return false;
  }
  if (!(flags & kPackedPoints))
    shell.points = in.points(in.u32());
  else if (!readPackedPoints(in, flags, shell.points))
    return false;
  if (!readFaceList(in, flags, shell.faces)) return false;
  if (flags & kStrips) shell.faces = trianglesOfStrips(shell.faces);
  return true;
}

}  // namespace

void TK_Shell::clear() {
  points.clear();
  faces.clear();
  faceColors.clear();
  hiddenEdges.clear();
  statesEdges = false;
}

void TK_Shell::read(HsfReader& in) {
  clear();
  const Head head = readHead(in);
  if (head.flags & kNull) return;
  if (head.flags & kBoundingOnly) return in.skip(2 * kPointSize);
  readRest(in, head, readPointsAndFaces(in, head.flags, *this), kPackedShells, *this);
}

void TK_Mesh::read(HsfReader& in) {
  clear();
  const Head head = readHead(in);
  const uint64_t rows = in.u32(), columns = in.u32(), size = rows * columns;
  bool isRead = true;
  if (head.flags & kPackedPoints)
    isRead = readPackedPoints(in, head.flags, points) && uint64_t(points.size()) == size;
  else
    points = in.points(in.checkedCount(size, kPointSize));
  for (uint64_t at = 0; isRead && at + columns < size; ++at) {
    if ((at + 1) % columns == 0) continue;
    const int32_t corner = int32_t(at), above = int32_t(at + columns);
    faces.insert(faces.end(), {3, corner, corner + 1, above});
    faces.insert(faces.end(), {3, above, corner + 1, above + 1});
  }
  readRest(in, head, isRead, kPackedMeshes, *this);
}

void TK_Cylinder::read(HsfReader& in) {
  enum { kFirstCap = 1, kSecondCap = 2 };
  constexpr int kSides = 24;
  clear();
  const OdGePoint3d ends[2] = {in.point(), in.point()};
  const double radius = in.f32();
  const uint8_t caps = in.u8();
  const OdGeVector3d axis = ends[1] - ends[0];
  if (axis.isZeroLength() || !std::isfinite(radius)) return;
  const OdGeVector3d u = axis.perpVector().normal() * radius, v = axis.normal().cross(u);
  for (const OdGePoint3d& end : ends)
    for (int i = 0; i < kSides; ++i) {
      const double turn = i * k2Pi / kSides;
      points.append(end + u * std::cos(turn) + v * std::sin(turn));
    }
  for (int i = 0; i < kSides; ++i) {
    const int next = (i + 1) % kSides;
    faces.insert(faces.end(), {4, i, next, kSides + next, kSides + i});
  }
  for (int end : {0, 1}) {
    if (!(caps & (end ? kSecondCap : kFirstCap))) continue;
    faces.push_back(kSides);
    for (int i = 0; i < kSides; ++i) faces.push_back(end ? kSides + i : kSides - 1 - i);
  }
}
