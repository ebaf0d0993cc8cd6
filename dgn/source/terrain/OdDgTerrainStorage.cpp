/*
 * Keeps a surface in the XAttributes of an element and reads it back. Arrays are cut into numbered
 * chunks by writeAll and joined again by readAll. Writing has an order: writeTriangles writes the
 * vertex topology and may add voids to the surface, writeFeatures then stores those voids and
 * enters first segments in that topology, and writeSummary counts what the element holds by then.
 * read takes vertices first, then features, the boundary and the triangles, and sets isDamaged
 * where vertex numbers or rings are broken.
 */
#include "dgn/source/terrain/OdDgTerrainStorage.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "dgn/source/elements/OdDgAttachedData.h"
#include "dgn/source/terrain/OdDgTerrainRings.h"
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"

namespace {

using Type = OdDgTerrainFeatureType;
using Coordinates = OdDgTerrainVertexCoordinatesXAttribute;
using Edges = OdDgTerrainEdgesXAttribute;
using Topology = OdDgTerrainVertexTopologyXAttribute;
using Descriptions = OdDgTerrainFeatureDescriptionXAttribute;
using Segments = OdDgTerrainFeatureTopologyXAttribute;
using OwnPoints = OdDgTerrainCorruptedFeatureXAttribute;
using Info = OdDgTerrainInfoXAttribute;

constexpr size_t kPointsPerChunk = 32768, kRecordsPerChunk = 16384;
// Words of the summary.
constexpr int kTriangleCount = 3, kIntegerSetting = 14, kFeaturesAndTriangles = 15;

// --- arrays that are spread over several XAttributes

template <class Chunk>
std::vector<OdSmartPtr<Chunk>> chunksOf(const OdDgAttachedData& element) {
  std::vector<OdSmartPtr<Chunk>> chunks;
  for (const OdDgXAttributePtr& x : element.getXAttributes(Chunk::kHandlerId))
    if (x->isKindOf(Chunk::rxClass())) chunks.push_back(static_cast<Chunk*>(x.get()));
  // Chunks may lie in the element in another order than their numbers, and the arrays are only
  // right when joined by number. Equal numbers keep the order of the element.
  std::stable_sort(chunks.begin(), chunks.end(), [](const auto& a, const auto& b) {
    return a->getXAttributeId() < b->getXAttributeId();
  });
  return chunks;
}

template <class Chunk>
auto readAll(const OdDgAttachedData& element) {
  std::decay_t<decltype(std::declval<Chunk>().entries())> all;
  for (const auto& chunk : chunksOf<Chunk>(element))
    all.insert(all.end(), chunk->entries().begin(), chunk->entries().end());
  return all;
}

template <class Chunk, class Entries>
void addChunk(const Entries& entries, size_t from, size_t to, uint32_t number,
              OdDgAttachedData& element) {
  const auto chunk = Chunk::createObject();
  chunk->setXAttributeId(number);
  std::for_each(entries.begin() + from, entries.begin() + to,
                [&chunk](const auto& entry) { chunk->add(entry); });
  element.addXAttribute(chunk);
}

template <class Chunk, class Entries>
void writeAll(const Entries& entries, size_t perChunk, OdDgAttachedData& element) {
  // Old chunks go first, so a shorter array leaves none behind; an empty one leaves no chunk at
  // all.
  element.removeXAttributes(Chunk::kHandlerId);
  const auto size = size_t(entries.size());
  for (size_t from = 0, number = 0; from < size; ++number) {
    // A perChunk of SIZE_MAX puts everything in one chunk, and taking the smaller count before
    // adding can't overflow. 40000 points at 32768 give chunk 0 with 32768 and chunk 1 with 7232.
    const size_t to = from + std::min(perChunk, size - from);
    addChunk<Chunk>(entries, from, to, uint32_t(number), element);
    from = to;
  }
}

uint32_t countChunks(const OdDgAttachedData& element, uint32_t handlerId) {
  if (!element.xAttributes()) return 0;
  const auto& all = element.xAttributes()->entries();
  return uint32_t(std::count_if(all.begin(), all.end(), [=](const XAttributeSetEntry& e) {
    return e.handlerId == handlerId;
  }));
}

// --- features

// A segment leads from a vertex, which it doesn't tell, to the next one of its feature. Each vertex
// names the first segment that starts there, and that one the next.
struct Segment : TerrainFeatureTopologyRecord {
  uint32_t start = 0;
};

// An open line ends with a segment to -1, a closed one with the segment back to its first vertex:
// 4, 7, 9 gives 4 to 7, 7 to 9 and 9 to -1, while 4, 7, 9, 4 ends with 9 to 4. A single point
// gives one segment, an empty line none.
void appendSegments(const OdDgVertexIndices& line, int32_t feature,
                    std::vector<Segment>& segments) {
  const auto add = [&](uint32_t start, int32_t to) {
    segments.push_back({{0, to, feature, -1, 1}, start});
  };
  for (int i = 1; i < line.size(); ++i) add(line[i - 1], int32_t(line[i]));
  if (line.size() == 1 || (line.size() > 1 && line.first() != line.last())) add(line.last(), -1);
}

std::vector<Segment> segmentsOf(const OdDgTerrainSurface& surface) {
  // Grouped by type, and in the order of the features within a type. The number i counts all
  // features, so it is also the number of the description that writeFeatures makes.
  std::vector<Segment> segments;
  for (Type type : {Type::kContour, Type::kBreakLine, Type::kHole, Type::kVoid, Type::kIsland,
                    Type::kPoints, Type::kUnclassified, Type::kOther})
    for (size_t i = 0; i < surface.features.size(); ++i) {
      const OdDgTerrainFeature& f = surface.features[i];
      if (f.getFeatureType() == type && !f.isCorrupted())
        appendSegments(f.getVertexIndices(), int32_t(i), segments);
    }
  return segments;
}

void writeSegments(const OdDgTerrainSurface& surface, OdDgAttachedData& to) {
  std::vector<Segment> segments = segmentsOf(surface);
  std::unordered_map<uint32_t, int32_t> firstAt;
  // Backwards, so that the segments behind are known and firstAt ends with the lowest segment of
  // each vertex.
  for (auto i = int32_t(segments.size()); i--;) {
    Segment& s = segments[size_t(i)];
    const auto later = firstAt.find(s.start);
    if (later != firstAt.end() && s.feature != segments.back().feature)
      s.nextSegment = later->second;
    firstAt[s.start] = i;
  }
  writeAll<Segments>(segments, SIZE_MAX, to);

  // Counts on across the chunks, which chunksOf gives by number. They must have been written
  // before, as none is added here.
  uint32_t vertex = 0;
  for (const auto& chunk : chunksOf<Topology>(to)) {
    for (uint32_t i = 0; i < chunk->getCount(); ++i) {
      TerrainVertexTopologyRecord record = chunk->getAt(i);
      const auto first = firstAt.find(vertex++);
      record.firstSegment = first == firstAt.end() ? -1 : first->second;
      chunk->setAt(i, record);
    }
    to.replaceXAttribute(chunk);
  }
}

// The vertex that each segment starts at, as far as the vertices tell; else -1.
std::vector<int32_t> startsOf(const std::vector<TerrainFeatureTopologyRecord>& segments,
                              const std::vector<TerrainVertexTopologyRecord>& topology) {
  std::vector<int32_t> starts(segments.size(), -1);
  // A negative number becomes a huge size_t and ends the walk. The test of starts[s] ends it too
  // where lists run together or in a circle, so the first vertex that claims a segment keeps it.
  for (size_t v = 0; v < topology.size(); ++v)
    for (auto s = size_t(topology[v].firstSegment); s < segments.size() && starts[s] < 0;
         s = size_t(segments[s].nextSegment))
      starts[s] = int32_t(v);
  return starts;
}

// From segment to segment; where none is known to start at a vertex, the next in the file does.
std::vector<int32_t> follow(int32_t first, const std::vector<size_t>& own,
                            const std::vector<TerrainFeatureTopologyRecord>& segments,
                            const std::vector<int32_t>& starts) {
  std::set<size_t> left(own.begin(), own.end());
  std::set<std::pair<int32_t, size_t>> byStart;
  for (size_t s : own) byStart.emplace(starts[s], s);
  std::vector<int32_t> line;
  // Ends at a vertex of -1 for an open line, or when the segments are used up. As each round
  // removes one from left, damaged links can't keep it going. Segments 4 to 7, 7 to 9 and 9 to 4
  // give 4, 7, 9, 4.
  for (int32_t vertex = first; !own.empty() && vertex >= 0;) {
    line.push_back(vertex);
    if (left.empty()) break;
    // Finds the lowest unused segment at this vertex. Unknown starts are -1 and can't match, since
    // vertex isn't negative here.
    const auto known = byStart.lower_bound({vertex, 0});
    const size_t s =
        known != byStart.end() && known->first == vertex ? known->second : *left.begin();
    left.erase(s);
    byStart.erase({starts[s], s});
    vertex = segments[s].toVertex;
  }
  return line;
}

void readFeatures(const OdDgAttachedData& from,
                  const std::vector<TerrainVertexTopologyRecord>& topology,
                  OdDgTerrainStorage::Contents& contents) {
  const auto descriptions = readAll<Descriptions>(from);
  const auto segments = readAll<Segments>(from);
  const std::vector<int32_t> starts = startsOf(segments, topology);
  std::vector<std::vector<size_t>> byFeature(descriptions.size());
  for (size_t s = 0; s < segments.size(); ++s)
    if (const auto feature = size_t(segments[s].feature); feature < byFeature.size())
      byFeature[feature].push_back(s);
  std::map<uint32_t, OdGePoint3dArray> ownPoints;
  for (const auto& chunk : chunksOf<OwnPoints>(from)) {
    OdGePoint3dArray points;
    for (const OdGePoint3d& p : chunk->entries()) points.append(p);
    ownPoints.emplace(chunk->getXAttributeId(), points);
  }

  for (size_t i = 0; i < descriptions.size(); ++i) {
    const TerrainFeatureDescriptionRecord& d = descriptions[i];
    OdDgTerrainFeature& feature = contents.surface.features.emplace_back();
    feature.setFeatureType(Type(d.featureType));
    feature.setFeatureId(d.id);
    feature.setCorrupted(d.stateFlag, {});
    // The record is kept whole, as writeFeatures starts from it and so hands back fields that have
    // no place in the feature.
    feature.stored = d;
    if (feature.isCorrupted()) {
      // For these, first is the number of a chunk of points, not a vertex. If that chunk is
      // absent, operator[] gives an empty array.
      feature.setPoints(ownPoints[uint32_t(d.first)]);
      continue;
    }
    OdDgVertexIndices indices;
    for (int32_t v : follow(d.first, byFeature[i], segments, starts)) {
      if (uint32_t(v) < contents.surface.vertexCount())
        indices.append(uint32_t(v));
      else
        contents.isDamaged = true;
    }
    feature.setVertexIndices(indices);
  }
}

// Files describe the boundary as a feature that has no segments.
bool isHull(const OdDgTerrainFeature& f) {
  // The stored record tells it from a new feature of this type that has no vertices yet.
  return f.getFeatureType() == Type::kOther && f.stored && f.getVertexIndices().isEmpty();
}

// --- triangles

OdDgVertexIndices readBoundary(const std::vector<TerrainVertexTopologyRecord>& topology,
                               size_t start, uint32_t vertexCount) {
  const size_t count = std::min<size_t>(topology.size(), vertexCount);
  if (start >= count || topology[start].nextBoundaryVertex < 0)
    for (start = 0; start < count && topology[start].nextBoundaryVertex < 0;) ++start;
  OdDgVertexIndices loop;
  std::vector<bool> isVisited(count);
  // The vertex met twice is added again before returning, so the loop is closed: 3 to 5 to 8 to 3
  // gives 3, 5, 8, 3. A chain that runs out gives no boundary.
  for (size_t v = start; v < count; v = size_t(topology[v].nextBoundaryVertex)) {
    loop.append(uint32_t(v));
    if (isVisited[v]) return loop;
    isVisited[v] = true;
  }
  return {};
}

std::array<uint32_t, 3> sortedVertices(OdDgTerrainTriangle t) {
  std::sort(t.vertices.begin(), t.vertices.end());
  return t.vertices;
}

// A three-sided gap between triangles looks like a triangle in the rings, so reading would fill
// it. A void over the gap, with a hidden triangle in it, keeps it open. For a gap 0, 1, 2 the loop
// is 0, 1, 2, 0.
void addVoidsForGaps(OdDgTerrainSurface& surface,
                     const std::vector<OdDgTerrainTriangle>& enclosed) {
  std::vector<std::array<uint32_t, 3>> own;
  for (const OdDgTerrainTriangle& t : surface.triangles) own.push_back(sortedVertices(t));
  std::sort(own.begin(), own.end());
  for (const OdDgTerrainTriangle& t : enclosed) {
    if (std::binary_search(own.begin(), own.end(), sortedVertices(t))) continue;
    OdDgTerrainFeature& gap = surface.features.emplace_back();
    gap.setFeatureType(Type::kVoid);
    gap.setVertexIndices({t.vertices[0], t.vertices[1], t.vertices[2], t.vertices[0]});
    surface.triangles.push_back({t.vertices, false});
  }
}

}  // namespace

namespace OdDgTerrainStorage {

void writeVertices(const OdDgTerrainSurface& surface, OdDgAttachedData& to) {
  writeAll<Coordinates>(surface.vertices, kPointsPerChunk, to);
  // writeAll leaves nothing for an empty array, but a surface without vertices still gets one
  // empty chunk.
  if (surface.vertices.isEmpty()) to.addXAttribute(Coordinates::createObject());
}

void writeTriangles(OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                    OdDgAttachedData& to) {
  const OdDgTerrainRings rings(surface);
  // Records are reused while the vertex count fits, so that fields not set here survive; otherwise
  // all start afresh.
  auto topology = readAll<Topology>(to);
  if (topology.size() != surface.vertexCount()) topology.assign(surface.vertexCount(), {});
  writeAll<Edges>(rings.edges(topology), kRecordsPerChunk, to);
  // Cleared for all first, or vertices that have left the boundary would still have a successor. A
  // boundary of 3, 5, 8, 3 then links 3 to 5, 5 to 8 and 8 to 3.
  for (TerrainVertexTopologyRecord& vertex : topology) vertex.nextBoundaryVertex = -1;
  for (int i = 1; i < boundary.size(); ++i)
    topology[boundary[i - 1]].nextBoundaryVertex = int32_t(boundary[i]);
  writeAll<Topology>(topology, kRecordsPerChunk, to);
  addVoidsForGaps(surface, rings.triangles(surface));
}

void writeFeatures(OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                   OdDgAttachedData& to) {
  // addChunk doesn't remove old chunks as writeAll does.
  to.removeXAttributes(OwnPoints::kHandlerId);
  std::vector<TerrainFeatureDescriptionRecord> descriptions;
  int32_t pointsNumber = 0;
  for (OdDgTerrainFeature& f : surface.features) {
    OdDgVertexIndices line = f.getVertexIndices();
    const bool isGap = f.getFeatureType() == Type::kHole || f.getFeatureType() == Type::kVoid;
    // Closed loops of negative area are turned round, in the surface too. The tolerance leaves
    // those alone that have next to no area, where the sign means little.
    if (isGap && !line.isEmpty() && line.first() == line.last() &&
        odDgDoubleArea(surface.inPlan(line)) < -kGeTol) {
      std::reverse(line.begin(), line.end());
      f.setVertexIndices(line);
    }
    TerrainFeatureDescriptionRecord& d =
        descriptions.emplace_back(f.stored.value_or(TerrainFeatureDescriptionRecord()));
    d.featureType = int32_t(f.getFeatureType());
    d.id = f.getFeatureId();
    d.stateFlag = f.isCorrupted();
    if (f.isCorrupted()) {
      const OdGePoint3dArray points = f.getPoints();
      d.count = points.size();
      // Counts from 1 and links the description with its chunk, which readFeatures finds by this
      // number.
      d.first = ++pointsNumber;
      addChunk<OwnPoints>(points, 0, size_t(points.size()), uint32_t(d.first), to);
    } else if (isHull(f) && !boundary.isEmpty()) {
      // The feature has no vertices of its own, so count and first come from the argument; first
      // is the lowest vertex rather than where the loop begins.
      d.count = boundary.size();
      d.first = int32_t(*std::min_element(boundary.begin(), boundary.end()));
    } else {
      d.count = line.size();
      d.first = line.isEmpty() ? 0 : int32_t(line.first());
    }
  }
  writeAll<Descriptions>(descriptions, SIZE_MAX, to);
  writeSegments(surface, to);
}

void writeSummary(const OdDgTerrainSurface& surface, const OdDgVertexIndices& boundary,
                  const Settings& settings, OdDgAttachedData& to) {
  // An existing summary is changed and not replaced, so words that aren't set below keep their
  // values.
  OdSmartPtr<Info> info = to.findXAttribute<Info>();
  if (!info) info = Info::createObject();
  const uint32_t vertices = surface.vertexCount(), edges = uint32_t(readAll<Edges>(to).size());
  const auto triangles = uint32_t(surface.triangles.size()),
             features = uint32_t(surface.features.size());
  // Edges, segments and chunks are counted in the element, so those have to be written before.
  // Capacity and increment have lower limits: 250 vertices give 1000 and 250.
  const std::pair<int, uint32_t> words[] = {
      {Info::kVertexCount, vertices},
      {Info::kEdgeCount, edges},
      {kTriangleCount, triangles},
      {Info::kFeatureCount, features},
      {Info::kHalfEdgeCount, 2 * edges},
      {Info::kFeatureTopologyCount, uint32_t(readAll<Segments>(to).size())},
      {Info::kFeatureDescriptionChunks, countChunks(to, Descriptions::kHandlerId)},
      {Info::kVertexTopologyChunks, countChunks(to, Topology::kHandlerId)},
      {Info::kVertexCoordinatesChunks, countChunks(to, Coordinates::kHandlerId)},
      {Info::kEdgeChunks, countChunks(to, Edges::kHandlerId)},
      {Info::kFeatureTopologyChunks, countChunks(to, Segments::kHandlerId)},
      {Info::kBoundaryStart, boundary.isEmpty() ? uint32_t(kTerrainNullPoint) : boundary.first()},
      {kIntegerSetting, uint32_t(settings.integer)},
      {kFeaturesAndTriangles, features + triangles},
      {Info::kVertexCapacity, std::max(1000u, vertices)},
      {Info::kVertexIncrement, std::max(100u, vertices)},
  };
  for (const auto& [number, value] : words) info->setInfoWord(number, value);
  info->setInfoValue(settings.real);
  OdGeExtents3d extents;
  for (const OdGePoint3d& p : surface.vertices) extents.addPoint(p);
  info->setExtents(extents);
  to.removeXAttributes(Info::kHandlerId);
  to.addXAttribute(info);
}

Contents read(const OdDgAttachedData& from) {
  Contents contents;
  OdDgTerrainSurface& surface = contents.surface;
  for (const OdGePoint3d& p : readAll<Coordinates>(from)) surface.vertices.append(p);
  const auto topology = readAll<Topology>(from);
  readFeatures(from, topology, contents);

  const auto info = from.findXAttribute<Info>();
  if (info) contents.settings = {int32_t(info->getInfoWord(kIntegerSetting)), info->getInfoValue()};
  // Without a summary, SIZE_MAX is out of range for any vertex, which makes readBoundary search
  // for a start.
  const size_t start = info ? info->getInfoWord(Info::kBoundaryStart) : SIZE_MAX;
  contents.boundary = readBoundary(topology, start, surface.vertexCount());

  const OdDgTerrainRings rings(readAll<Edges>(from), topology, surface.vertexCount());
  contents.isDamaged |= rings.isDamaged();
  surface.triangles = rings.triangles(surface);
  // Comes after features and triangles, since it sets visible on the triangles from the loops of
  // the features.
  odDgHideTerrainTriangles(surface);
  return contents;
}

}  // namespace OdDgTerrainStorage
