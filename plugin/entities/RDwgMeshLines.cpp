/*
 * Turns meshes into polylines for the host. The edges of a polyface mesh are gathered once each
 * and walked in closed rounds, one for each connected part, so that few polylines show all of
 * them; a polygon mesh gives a line for each row and column of its grid. A mesh whose faces have
 * looks of their own can first be split into one mesh per colour, each of which can be drawn like
 * a whole one. The lines then become host entities with the properties of their source.
 */
#include "plugin/entities/RDwgMeshLines.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <unordered_map>

#include "host/entities/RShapeEntities.h"
#include "kit/geometry/OdGePolygon.h"

namespace {

using Edge = std::pair<size_t, size_t>;

// Each once.
std::vector<Edge> edgesOf(const OdDbPolyFaceMesh& mesh) {
  // Points at the same place share one number, so faces that repeat their points still count as
  // connected.
  const std::vector<size_t> vertexAt = OdGe::welded(mesh.points);
  std::vector<Edge> seen, hidden;
  mesh.forEachLoop([&](const OdDbPolyFaceMesh::Loop& loop) {
    for (int i = 0; i < loop.size; ++i) {
      const size_t from = size_t(std::abs(loop.corners[i]));
      const size_t to = size_t(std::abs(loop.corners[(i + 1) % loop.size]));
      // Leaves out corners beyond the points, and edges whose two ends are the same place.
      if (std::max(from, to) > vertexAt.size() || vertexAt[from - 1] == vertexAt[to - 1]) continue;
      // Corners count from 1, and a negative one hides the edge that starts there: 1, 2, -3, 4
      // shows 1-2, 2-3 and 4-1 but not 3-4.
      const bool isSeen = loop.look.isVisible() && loop.corners[i] > 0;
      (isSeen ? seen : hidden).push_back(std::minmax(vertexAt[from - 1], vertexAt[to - 1]));
    }
  });
  // Hidden edges are used only if the mesh shows none at all.
  std::vector<Edge>& edges = seen.empty() ? hidden : seen;
  // Each pair has its smaller number first, so an edge shared by two faces gives equal pairs.
  // Sorting brings them together, as std::unique drops only neighbours.
  std::sort(edges.begin(), edges.end());
  edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
  // `edges` is a reference, so without the move the vector would be copied.
  return std::move(edges);
}

// Finds rounds over the edges, with Hierholzer's algorithm. Walking uses up the ways, so an object
// serves for one pass over the start vertices.
class EdgeWalk {
 public:
  EdgeWalk(size_t vertices, const std::vector<Edge>& edges)
      : ways_(vertices), isReached_(vertices) {
    std::vector<size_t> count(vertices, 1);  // and one to make it even
    for (const Edge& edge : edges) {
      ++count[edge.first];
      ++count[edge.second];
    }
    for (size_t i = 0; i < vertices; ++i)
      if (count[i] > 1) ways_[i].reserve(count[i]);
    for (const Edge& edge : edges) join(edge.first, edge.second);
  }

  // From a vertex along every edge that it leads to, and back. Empty when those have been walked.
  std::vector<size_t> roundFrom(size_t start) {
    // makeEven marks every vertex that it can reach, so a later start in the same connected part
    // ends here, as does a vertex without edges.
    if (isReached_[start] || ways_[start].empty()) return {};
    makeEven(start);
    std::vector<size_t> round, open{start};
    while (!open.empty()) {
      std::vector<Way>& ways = ways_[open.back()];
      // A vertex joins the round only when no way is left from it; this is how side trips end up
      // in the right place. The edges 0-1 and 1-2, doubled by makeEven, give 0, 1, 2, 1, 0.
      if (ways.empty()) {
        round.push_back(open.back());
        open.pop_back();
        continue;
      }
      const Way way = ways.back();
      ways.pop_back();
      // Each edge is listed at both of its ends; the second time it turns up it is only removed.
      if (!isWalked_[way.edge]) open.push_back(way.to);
      isWalked_[way.edge] = true;
    }
    return round;
  }

 private:
  struct Way {
    size_t to, edge;
  };

  void join(size_t a, size_t b) {
    // Both entries take the index that the new edge is about to get, so isWalked_ may grow only
    // after them.
    ways_[a].push_back({b, isWalked_.size()});
    ways_[b].push_back({a, isWalked_.size()});
    isWalked_.push_back(false);
  }

  // There is such a round where an even number of edges meets at every vertex. From the leaves of a
  // tree inwards, a vertex with an odd number gets the edge that it was reached by once more.
  void makeEven(size_t start) {
    std::vector<Edge> tree{{start, start}};
    isReached_[start] = true;
    for (size_t i = 0; i < tree.size(); ++i) {
      // A copy, since the tree may move in memory while it grows below.
      const size_t from = tree[i].second;
      for (const Way& way : ways_[from]) {
        if (!isReached_[way.to]) tree.emplace_back(from, way.to);
        isReached_[way.to] = true;
      }
    }
    // Backwards, children come before their parents, so a vertex has got all extra edges from
    // below when its own number is tested. The root needs no test: the sum over all vertices is
    // even, so once the others are even it is too.
    for (size_t i = tree.size() - 1; i > 0; --i)
      if (ways_[tree[i].second].size() % 2) join(tree[i].first, tree[i].second);
  }

  std::vector<std::vector<Way>> ways_;  // by vertex
  std::vector<bool> isReached_;         // by vertex
  std::vector<bool> isWalked_;          // by edge
};

}  // namespace

RDwgLines rdwgLinesOf(const OdDbPolyFaceMesh& mesh) {
  const size_t count = size_t(mesh.points.size());
  EdgeWalk walk(count, edgesOf(mesh));
  RDwgLines lines;
  for (size_t start = 0; start < count; ++start) {
    const std::vector<size_t> round = walk.roundFrom(start);
    if (!round.empty()) lines.emplace_back().reserve(int(round.size()));
    for (const size_t vertex : round) lines.back().append(mesh.points[int(vertex)]);
  }
  // Without a single usable edge the points themselves make one line.
  if (lines.empty()) lines.push_back(mesh.points);
  return lines;
}

std::vector<OdSmartPtr<OdDbPolyFaceMesh>> rdwgColorsOf(const OdDbPolyFaceMesh& mesh) {
  struct Part {
    OdSmartPtr<OdDbPolyFaceMesh> mesh = odNew<OdDbPolyFaceMesh>();
    std::unordered_map<int, int> numbers;  // of its points, by those in the whole mesh
    bool isSeen = false;
  };
  if (!mesh.hasFaceLooks()) return {};
  std::map<uint32_t, Part> parts;
  mesh.forEachLoop([&](const OdDbPolyFaceMesh::Loop& loop) {
    Part& part = parts[loop.look.color().value()];
    std::vector<int> corners;
    for (int i = 0; i < loop.size; ++i) {
      const int corner = std::abs(loop.corners[i]);
      // Gives up this loop only; the others still arrive.
      if (corner > mesh.points.size()) return;
      // Points are numbered from 1 again in each part, and a known corner keeps its number: 7, 9,
      // 7 become 1, 2, 1.
      const auto [number, isNew] = part.numbers.emplace(corner, part.mesh->points.size() + 1);
      if (isNew) part.mesh->points.append(mesh.points[corner - 1]);
      const bool isSeen = loop.look.isVisible() && loop.corners[i] > 0;
      part.isSeen |= isSeen;
      // The sign also takes over the visibility of the face, because the look isn't passed on to
      // the new mesh.
      corners.push_back(isSeen ? number->second : -number->second);
    }
    part.mesh->appendLoop(corners.data(), loop.size, loop.isHole);
  });
  std::vector<OdSmartPtr<OdDbPolyFaceMesh>> seen;
  for (const auto& [color, part] : parts) {
    // rdwgLinesOf would fall back to the hidden edges of such a part and draw them.
    if (!part.isSeen) continue;
    part.mesh->setPropertiesFrom(&mesh);
    part.mesh->setLayer(mesh.layerId());
    part.mesh->setLinetype(mesh.linetypeId());
    part.mesh->setColor(OdCmColor::fromValue(color));
    seen.push_back(part.mesh);
  }
  return seen;
}

RDwgLines rdwgLinesOf(const OdDbPolygonMesh& mesh) {
  const auto [m, n] = mesh.gridSize();
  if (m < 1) throw OdError(eDegenerateGeometry);
  RDwgLines lines;
  const auto addLine = [&](int first, int step, int count, bool isClosed) {
    if (count < 2) return;
    OdGePoint3dArray& line = lines.emplace_back();
    // Steps through the grid, and back to the first point if closed. In a grid of 3 by 4, column 1
    // takes the points 1, 5, 9 and, when closed, 1 again.
    for (int i = 0; i < count + isClosed; ++i) line.append(mesh.points[first + i % count * step]);
  };
  for (int i = 0; i < m; ++i) addLine(i * n, 1, n, mesh.isNClosed());
  for (int j = 0; j < n; ++j) addLine(j, n, m, mesh.isClosed());
  return lines;
}

void rdwgAddLines(RDwgImporter& importer, const OdDbEntity& source, const RDwgLines& lines) {
  for (const OdGePoint3dArray& line : lines) {
    // The closing segment comes from the flag, so the repeated last point is left out: 0, 1, 0
    // becomes a closed polyline with two vertices.
    const bool isClosed = line.size() > 2 && line.first() == line.last();
    RPolylineData data;
    data.setClosed(isClosed);
    data.reserve(line.size());
    for (int i = 0; i < line.size() - isClosed; ++i) data.appendVertex(importer.toRVector(line[i]));
    rdwgAddEntity<RPolylineEntity>(importer, source, std::move(data));
  }
}
