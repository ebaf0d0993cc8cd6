/*
 * Converts between the triangles of a surface and the rings of neighbours around its vertices, and
 * hides triangles that lie in holes or voids. Both constructors fill neighbours_ and starts_, one
 * from triangles, the other from linked half-edges, and finish with sortRings, without which find
 * and behind can't search. triangles() steps from ring to ring to get the faces back, and edges()
 * numbers half-edges and links them along the rings. Hiding works on the surface alone, once its
 * triangles and features are there.
 */
#include "dgn/source/terrain/OdDgTerrainRings.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <set>
#include <unordered_map>

#include "kit/geometry/OdGePolygon.h"

namespace {

// Two neighbours of a vertex, of which the first comes directly before the second.
struct Wedge {
  uint32_t before, after;
  bool isUsed;
  bool operator<(const Wedge& other) const { return before < other.before; }
};

// Fans that end at a gap first, then those that close.
void appendRing(Wedge* first, Wedge* last, std::vector<uint32_t>& ring) {
  const auto startingAt = [=](uint32_t neighbour) {
    Wedge* const found = std::lower_bound(first, last, Wedge{neighbour, 0, false});
    return found != last && found->before == neighbour ? found : nullptr;
  };
  std::sort(first, last);
  std::vector<uint32_t> reached;
  for (const Wedge* w = first; w != last; ++w) reached.push_back(w->after);
  std::sort(reached.begin(), reached.end());

  // Open fans have to start at their first neighbour, which no wedge leads to. Wedges 5-6 and 6-7
  // give 5, 6, 7; begun at 6 they would give 6, 7, 5. The second pass takes what is left, such as
  // closed fans, which may start anywhere.
  for (bool atGap : {true, false})
    for (Wedge* start = first; start != last; ++start) {
      if (start->isUsed ||
          (atGap && std::binary_search(reached.begin(), reached.end(), start->before)))
        continue;
      for (Wedge* w = start; w && !w->isUsed;) {
        w->isUsed = true;
        ring.push_back(w->before);
        const uint32_t after = w->after;
        w = startingAt(after);
        // The last neighbour before a gap has no wedge of its own and is added here. A closed fan
        // comes back to a used wedge instead, so its first neighbour isn't repeated.
        if (!w) ring.push_back(after);
      }
    }
}

bool isProper(const OdDgTerrainTriangle& t) {
  const auto [a, b, c] = t.vertices;
  return a != b && b != c && c != a;
}

// Seen from above: counter-clockwise above 0, clockwise below 0, upright 0.
int turnOf(const OdDgTerrainTriangle& t, const OdDgTerrainSurface& surface) {
  const OdGePoint3d& a = surface.at(t.vertices[0]);
  const OdGeVector3d along = surface.at(t.vertices[1]) - a, across = surface.at(t.vertices[2]) - a;
  const double left = along.x * across.y, right = along.y * across.x;
  return (left > right) - (left < right);
}

}  // namespace

OdDgTerrainRings::OdDgTerrainRings(const OdDgTerrainSurface& surface) {
  // A copy, since the surface is const. Neighbouring triangles must turn the same way for their
  // wedges to join; upright ones keep their order.
  std::vector<OdDgTerrainTriangle> triangles = surface.triangles;
  for (OdDgTerrainTriangle& t : triangles)
    if (turnOf(t, surface) < 0) std::swap(t.vertices[1], t.vertices[2]);
  const uint32_t vertexCount = surface.vertexCount();
  // Counts become ranges: with 2, 1 and 3 wedges the sums are 0, 2, 3, 6, and ends[v] is where the
  // wedges of v begin. Filling moves it on to where they end, 2, 3, 6, so the range of v then
  // begins at ends[v - 1].
  std::vector<size_t> ends(vertexCount + 1);
  for (const OdDgTerrainTriangle& t : triangles)
    for (uint32_t v : t.vertices) ends[v + 1] += isProper(t);
  std::partial_sum(ends.begin(), ends.end(), ends.begin());
  std::vector<Wedge> wedges(ends.back());
  // A ring begins with the second vertex of the first triangle whose lowest vertex it belongs to.
  std::vector<uint32_t> beginnings(vertexCount, kNowhere);
  for (const OdDgTerrainTriangle& t : triangles)
    for (size_t i = 0; i < 3 && isProper(t); ++i) {
      const uint32_t v = t.vertices[i], b = t.vertices[(i + 1) % 3], c = t.vertices[(i + 2) % 3];
      wedges[ends[v]++] = {c, b, false};
      if (v < b && v < c && beginnings[v] == kNowhere) beginnings[v] = b;
    }

  for (uint32_t v = 0; v < vertexCount; ++v) {
    appendRing(wedges.data() + (v ? ends[v - 1] : 0), wedges.data() + ends[v], neighbours_);
    const auto ring = neighbours_.begin() + starts_.back();
    // A vertex that is never the lowest of a triangle has kNowhere here; find then returns the end
    // and the ring stays as it is.
    std::rotate(ring, std::find(ring, neighbours_.end(), beginnings[v]), neighbours_.end());
    starts_.push_back(Place(neighbours_.size()));
  }
  sortRings();
}

OdDgTerrainRings::OdDgTerrainRings(const std::vector<TerrainEdgeRecord>& edges,
                                   const std::vector<TerrainVertexTopologyRecord>& topology,
                                   uint32_t vertexCount) {
  // Half-edge n is the first or second half of edge n / 2. The marks are shared by all rings, so a
  // half-edge is taken once at most and circular links can't run for ever.
  std::vector<bool> isVisited(2 * edges.size());
  for (uint32_t v = 0; v < vertexCount; ++v) {
    size_t link = v < topology.size() ? size_t(topology[v].firstHalfEdge) : SIZE_MAX;
    // Vertices without neighbours point to half-edge 0, which belongs to the other end of its edge.
    if (link == 0 && !edges.empty() && uint32_t(edges[0].second.value) != v) link = SIZE_MAX;
    while (link < isVisited.size()) {
      const auto& half = link % 2 ? edges[link / 2].second : edges[link / 2].first;
      // The neighbours read so far are kept. A link beyond the last half-edge, as -1 becomes when
      // cast, ends the ring without this mark.
      if (isVisited[link] || uint32_t(half.value) >= vertexCount) {
        isDamaged_ = true;
        break;
      }
      isVisited[link] = true;
      neighbours_.push_back(uint32_t(half.value));
      link = size_t(half.link);
    }
    starts_.push_back(Place(neighbours_.size()));
  }
  sortRings();
}

void OdDgTerrainRings::sortRings() {
  sorted_.resize(neighbours_.size());
  std::iota(sorted_.begin(), sorted_.end(), 0);
  for (uint32_t v = 0; v < ringCount(); ++v)
    std::sort(sorted_.begin() + starts_[v], sorted_.begin() + starts_[v + 1],
              [this](Place a, Place b) { return neighbours_[a] < neighbours_[b]; });
}

OdDgTerrainRings::Place OdDgTerrainRings::find(uint32_t vertex, uint32_t neighbour) const {
  const auto last = sorted_.begin() + starts_[vertex + 1];
  const auto found = std::lower_bound(sorted_.begin() + starts_[vertex], last, neighbour,
                                      [this](Place p, uint32_t n) { return neighbours_[p] < n; });
  return found != last && neighbours_[*found] == neighbour ? *found : kNowhere;
}

// The ring is circular: with places 4 to 6, the one behind 6 is 4. For a triangle (v, b, c) the
// neighbour behind c is b.
OdDgTerrainRings::Place OdDgTerrainRings::behind(uint32_t vertex, uint32_t neighbour) const {
  const Place place = find(vertex, neighbour);
  if (place == kNowhere) return kNowhere;
  return place + 1 < starts_[vertex + 1] ? place + 1 : starts_[vertex];
}

std::vector<OdDgTerrainTriangle> OdDgTerrainRings::triangles(
    const OdDgTerrainSurface& surface) const {
  // A single triangle 0, 1, 2 shows why both are kept: its rings enclose (0, 1, 2) and, from
  // outside, (0, 2, 1), which is clockwise. With one of each, found is returned.
  std::vector<OdDgTerrainTriangle> found, clockwise;
  std::set<std::array<uint32_t, 3>> upright;  // which may have been found from behind already
  std::vector<bool> isUsed(neighbours_.size());
  for (uint32_t a = 0; a < ringCount(); ++a)
    for (Place toB = starts_[a]; toB < starts_[a + 1]; ++toB) {
      if (isUsed[toB]) continue;
      const uint32_t b = neighbours_[toB];
      const Place toC = behind(b, a);
      if (toC == kNowhere) continue;
      const uint32_t c = neighbours_[toC];
      const Place toA = behind(c, b);
      // Three steps have to lead back to a, so faces with more sides drop out. Marking the two
      // other sides keeps b and c from giving the same face again.
      if (toA == kNowhere || neighbours_[toA] != a) continue;
      isUsed[toC] = isUsed[toA] = true;

      const OdDgTerrainTriangle triangle{{a, b, c}, true};
      if (!isProper(triangle)) continue;
      const int turn = turnOf(triangle, surface);
      if (turn || upright.insert({a, std::min(b, c), std::max(b, c)}).second)
        (turn < 0 ? clockwise : found).push_back(triangle);
    }
  // Some programs may store a surface upside down.
  return clockwise.size() > found.size() ? clockwise : found;
}

std::vector<TerrainEdgeRecord> OdDgTerrainRings::edges(
    std::vector<TerrainVertexTopologyRecord>& topology) const {
  std::vector<TerrainEdgeRecord> records;
  std::vector<int32_t> halfEdges(neighbours_.size(), -1);
  for (uint32_t v = 0; v < ringCount(); ++v) {
    for (Place p = starts_[v]; p < starts_[v + 1]; ++p) {
      if (halfEdges[p] >= 0) continue;
      const auto first = int32_t(2 * records.size());
      // The first half holds v and belongs to the ring of the neighbour; the second holds the
      // neighbour and belongs to the ring of v.
      records.push_back({{first, int32_t(v), -1}, {first + 1, int32_t(neighbours_[p]), -1}});
      halfEdges[p] = first + 1;
      const Place back = find(neighbours_[p], v);
      if (back != kNowhere && halfEdges[back] < 0) halfEdges[back] = first;
    }
    topology[v].firstHalfEdge = starts_[v] < starts_[v + 1] ? halfEdges[starts_[v]] : 0;
    // A second pass, because a link needs the number of the next half-edge. The last one keeps -1,
    // which ends the list on reading.
    for (Place p = starts_[v]; p + 1 < starts_[v + 1]; ++p) {
      TerrainEdgeRecord& edge = records[size_t(halfEdges[p] / 2)];
      (halfEdges[p] % 2 ? edge.second : edge.first).link = halfEdges[p + 1];
    }
  }
  return records;
}

// The first loop that has a say decides: the islands, from the last to the first, then the others.
// Outside, the corners of a void have triangles between them as well.
void odDgHideTerrainTriangles(OdDgTerrainSurface& surface) {
  using Type = OdDgTerrainFeatureType;
  // Features are visited in order, so a later island replaces an earlier one and each list in gaps
  // is sorted, which the binary search needs.
  std::unordered_map<uint32_t, size_t> lastIsland;  // both by their vertices
  std::unordered_map<uint32_t, std::vector<size_t>> gaps;
  std::unordered_map<size_t, OdGe::Outline> outlines;
  for (size_t i = 0; i < surface.features.size(); ++i) {
    const Type type = surface.features[i].getFeatureType();
    const OdDgVertexIndices loop = surface.features[i].getVertexIndices();
    const bool isGap = type == Type::kHole || type == Type::kVoid;
    if (type == Type::kIsland || isGap) outlines.emplace(i, surface.inPlan(loop));
    for (uint32_t v : loop) {
      if (type == Type::kIsland) lastIsland[v] = i;
      if (isGap) gaps[v].push_back(i);
    }
  }
  if (lastIsland.empty() && gaps.empty()) return;

  const auto liesOn = [&gaps](uint32_t v, size_t gap) {
    const auto own = gaps.find(v);
    return own != gaps.end() && std::binary_search(own->second.begin(), own->second.end(), gap);
  };
  for (OdDgTerrainTriangle& t : surface.triangles) {
    const uint32_t a = t.vertices[0], b = t.vertices[1], c = t.vertices[2];
    std::optional<size_t> island;
    for (uint32_t v : t.vertices)
      if (const auto own = lastIsland.find(v); own != lastIsland.end())
        island = std::max(island.value_or(0), own->second);
    // One corner is enough to look up, since a gap can hide a triangle only if all three corners
    // lie on it.
    const auto own = gaps.find(a);
    if (!island && own == gaps.end()) continue;
    const OdGePoint2dArray corners = surface.inPlan({a, b, c});
    const OdGePoint2d centre =
        corners[0] + ((corners[1] - corners[0]) + (corners[2] - corners[0])) / 3;
    if (island) {
      // The island decides even for a triangle that touches it with one vertex: if the centre lies
      // outside, the triangle is hidden.
      t.visible =
          odDgDoubleArea(corners) == 0 || outlines.at(*island).locate(centre) == OdGe::kInside;
    } else {
      t.visible = std::none_of(own->second.begin(), own->second.end(), [&](size_t gap) {
        return liesOn(b, gap) && liesOn(c, gap) &&
               outlines.at(gap).locate(centre) != OdGe::kOutside;
      });
    }
  }
}
