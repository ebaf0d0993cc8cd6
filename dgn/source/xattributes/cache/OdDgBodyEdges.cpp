// A body is a heap of nodes, each with its kind, its number and its fields, which name other nodes
// by their numbers. Nodes have no lengths and there are many kinds, so those that make up the edges
// are found by what they look like; then they must name one another:
//
//   edge       id, attributes, tolerance, a side of it, two edges, its curve
//   side       attributes, loop, two sides, its end, the other side, its edge, curve, a side, sense
//   vertex     id, attributes, a side, two vertices, its point
//   point      id, attributes, its vertex, two points, x, y, z
//   a curve    id, attributes, its edge, two curves, owner, sense, and its geometry
//
// Numbers and kinds have 16 bits, ids 32, real numbers 64, and a sense is '+' or '-'.
#include "dgn/source/xattributes/cache/OdDgBodyEdges.h"

#include <cmath>
#include <map>

#include "dgn/source/OdDgLimits.h"

namespace {

enum Kind : uint16_t {
  kEdge = 16,
  kSide = 17,
  kVertex = 18,
  kPoint = 29,
  kLine = 30,
  kCircle = 31,
  kEllipse = 32
};

class Body {
 public:
  explicit Body(OdByteReader bytes) : bytes_(bytes) {
    for (uint64_t at = 0; at + 4 <= bytes_.size(); ++at) {
      const uint16_t kind = u16(at);
      if ((kind < kEdge || kind > kVertex) && (kind < kPoint || kind > kEllipse)) continue;
      std::vector<uint64_t>& places = nodes_[{kind, u16(at + 2)}];
      if (places.size() < OdDgLimits::kBodyNodePlaces) places.push_back(at);
    }
  }

  std::vector<OdGeCurve3dPtr> edges() {
    std::vector<OdGeCurve3dPtr> curves;
    for (const auto& [node, places] : nodes_)
      if (node.first == kEdge)
        for (uint64_t edge : places)
          if (auto curve = curveOf(edge)) {
            curves.push_back(std::move(curve));
            break;
          }
    return curves;
  }

 private:
  uint16_t u16(uint64_t at) const { return at + 2 <= bytes_.size() ? read<uint16_t>(at) : 0; }
  double f64(uint64_t at) const { return at + 8 <= bytes_.size() ? read<double>(at) : NAN; }
  template <class T>
  T read(uint64_t at) const {
    OdByteReader in = bytes_;
    in.seek(at);
    T value;
    std::memcpy(&value, in.take(sizeof value), sizeof value);
    return value;
  }
  OdGePoint3d point(uint64_t at) const { return {f64(at), f64(at + 8), f64(at + 16)}; }
  OdGeVector3d vector(uint64_t at) const { return point(at).asVector(); }
  bool hasSense(uint64_t at) const {
    return at < bytes_.size() && (isForward(at) || read<char>(at) == '-');
  }
  bool isForward(uint64_t at) const { return read<char>(at) == '+'; }

  // The place of a node that names another one in a field; 0 without one.
  uint64_t find(Kind kind, uint16_t number, uint64_t field, uint16_t other,
                uint64_t sense = 0) const {
    const auto known = nodes_.find({kind, number});
    if (known != nodes_.end())
      for (uint64_t at : known->second)
        if (u16(at + field) == other && (!sense || hasSense(at + sense))) return at;
    return 0;
  }

  const OdGePoint3d* pointOf(uint16_t vertex) {
    const auto [known, isNew] = points_.try_emplace(vertex);
    if (isNew)
      if (const auto places = nodes_.find({kVertex, vertex}); places != nodes_.end())
        for (uint64_t at : places->second)
          if (const uint64_t found = find(kPoint, u16(at + 16), 10, vertex))
            known->second = std::make_unique<OdGePoint3d>(point(found + 16));
    return known->second.get();
  }

  OdGeCurve3dPtr curveOf(uint64_t edge) {
    constexpr uint64_t kSideEdge = 16, kSideSense = 22, kCurveEdge = 10, kCurveSense = 18;
    const uint16_t number = u16(edge + 2);
    const uint64_t side = find(kSide, u16(edge + 18), kSideEdge, number, kSideSense);
    const uint64_t other = side ? find(kSide, u16(side + 14), kSideEdge, number, kSideSense) : 0;
    if (!other) return nullptr;
    const uint64_t ahead = isForward(side + kSideSense) ? side : other;
    const OdGePoint3d* start = pointOf(u16((ahead == side ? other : side) + 12));
    const OdGePoint3d* end = pointOf(u16(ahead + 12));

    const uint16_t curve = u16(edge + 24);
    if (find(kLine, curve, kCurveEdge, number, kCurveSense))
      return start && end ? std::make_unique<OdGeLineSeg3d>(*start, *end) : nullptr;
    uint64_t at = find(kCircle, curve, kCurveEdge, number, kCurveSense);
    const bool isCircle = at;
    if (!at) at = find(kEllipse, curve, kCurveEdge, number, kCurveSense);
    if (!at) return nullptr;
    const OdGePoint3d center = point(at + 19);
    OdGeVector3d normal = vector(at + 43);
    const OdGeVector3d x = vector(at + 67);
    const double major = f64(at + 91), minor = isCircle ? major : f64(at + 99);
    if (!isForward(at + kCurveSense)) normal = -normal;
    const OdGeVector3d y = normal.cross(x);
    if (!(major > 0) || !(minor > 0) || !(std::fabs(x.length() - 1) < 1e-6) ||
        !(std::fabs(y.length() - 1) < 1e-6))
      return nullptr;
    const auto angleOf = [&](const OdGePoint3d& p) {
      return std::atan2((p - center).dot(y) / minor, (p - center).dot(x) / major);
    };
    const bool isWhole = !start || !end;
    const double from = isWhole ? 0 : angleOf(*start);
    return std::make_unique<OdGeEllipArc3d>(center, x, y, major, minor, from,
                                            isWhole ? k2Pi : angleOf(*end));
  }

  const OdByteReader bytes_;
  std::map<std::pair<uint16_t, uint16_t>, std::vector<uint64_t>> nodes_;
  std::map<uint16_t, std::unique_ptr<OdGePoint3d>> points_;
};

}  // namespace

std::vector<OdGeCurve3dPtr> edgesOfBody(OdByteReader body) { return Body(body).edges(); }
