// Meshes and shells that elements draw.
#include <algorithm>

#include "dgnimport/Symbology.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/geometry/OdGePolygon.h"

namespace TD_DGN_IMPORT {

namespace {

constexpr int kMaxVertices = 32766;  // that a mesh can number

struct Corner {
  int vertex;
  int next;  // the vertex that the edge from here leads to
  bool isEdgeSeen;
};

// The faces of a shell, one after the other, as far as its list really describes them.
class Faces {
 public:
  Faces(int vertices, int listSize, const int* list, const OdGiEdgeData* edges)
      : vertices_(vertices), listSize_(listSize), list_(list), edges_(edges) {}

  // False behind the last. A face with a vertex that isn't there has no loops.
  bool next() {
    corners.clear();
    loopSizes.clear();
    if (at_ >= listSize_) return false;
    const bool hasOutline = readLoop();
    while (at_ < listSize_ && list_[at_] < 0) readLoop();
    if (!hasOutline) loopSizes.clear();
    return true;
  }
  bool isLast() const { return at_ >= listSize_; }
  bool isSimple() const { return loopSizes.size() == 1 && corners.size() <= 4; }

  std::vector<Corner> corners;
  std::vector<int> loopSizes;  // the outline, then the holes

 private:
  bool readLoop() {
    const int64_t size = std::abs(int64_t(list_[at_++]));
    const int* loop = list_ + at_;
    const size_t firstEdge = edge_;
    if (size > listSize_ - at_) {
      at_ = listSize_;
      return false;
    }
    at_ += int(size);
    edge_ += size_t(size);
    if (size < 3 ||
        std::any_of(loop, loop + size, [this](int v) { return v < 0 || v >= vertices_; }))
      return false;
    for (int i = 0; i < size; ++i) {
      const size_t edge = firstEdge + size_t(i);
      const bool isSeen =
          !edges_ || edge >= edges_->visibilities.size() || edges_->visibilities[edge];
      corners.push_back({loop[i], loop[(i + 1) % size], isSeen});
    }
    loopSizes.push_back(int(size));
    return true;
  }

  const int vertices_, listSize_;
  const int* const list_;
  const OdGiEdgeData* const edges_;
  int at_ = 0;
  size_t edge_ = 0;
};

// Three corners each. Only the edges that the face had are seen.
std::vector<Corner> trianglesOf(const Faces& face, const OdGePoint3d* points) {
  OdGePoint3dArray outline;
  for (int i = 0; i < face.loopSizes.front(); ++i)
    outline.append(points[face.corners[size_t(i)].vertex]);
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(computePointsNormal(outline, true));
  OdGePoint2dArray flat;
  OdArray<OdArray<int>> loops;
  for (int size : face.loopSizes) {
    OdArray<int> loop;
    while (loop.size() < size) {
      loop.append(flat.size());
      flat.append((toPlane * points[face.corners[size_t(flat.size())].vertex]).convert2d());
    }
    loops.append(loop);
  }
  const OdArray<int> outer = loops.first();
  loops.removeAt(0);
  OdArray<int> indexes;
  OdGe::triangulate(flat, outer, loops, indexes);

  std::vector<Corner> triangles;
  for (int i = 0; i < indexes.size(); ++i) {
    const Corner& from = face.corners[size_t(indexes[i])];
    const Corner& to = face.corners[size_t(indexes[i % 3 == 2 ? i - 2 : i + 1])];
    const bool isSeen =
        (from.next == to.vertex && from.isEdgeSeen) || (to.next == from.vertex && to.isEdgeSeen);
    triangles.push_back({from.vertex, to.vertex, isSeen});
  }
  return triangles;
}

OdDbEntityPtr singleFace(const std::vector<Corner>& corners, const OdGePoint3d* points) {
  const auto face = odNew<OdDbFace>();
  for (size_t i = 0; i < 4; ++i) {
    const Corner& corner = corners[std::min(i, corners.size() - 1)];
    face->setVertexAt(int(i), points[corner.vertex]);
    face->makeEdgeVisibleAt(int(i), corner.isEdgeSeen);
  }
  return face;
}

bool saysAnything(const OdGiFaceData* faces) {
  return faces && !(faces->colors.empty() && faces->trueColors.empty() && faces->layers.empty() &&
                    faces->visibilities.empty() && faces->materials.empty() &&
                    faces->mappers.empty() && faces->transparencies.empty());
}

}  // namespace

void OdTGDrawObjectForExplode::applyFaceData(const OdGiFaceData& faces, size_t face,
                                             OdDbEntity& record) const {
  if (face < faces.layers.size()) applyLevel(faces.layers[face], record);
  if (face < faces.materials.size()) applyMaterial(faces.materials[face], record);
  if (face < faces.colors.size()) record.setColor(OdCmColor::index(faces.colors[face]));
  if (face < faces.trueColors.size())
    record.setColor(
        entityColorToCmColor(OdCmColor::fromValue(faces.trueColors[face]), context_.dgnDatabase()));
  if (face < faces.transparencies.size()) record.setTransparency(faces.transparencies[face]);
  if (face < faces.visibilities.size() && faces.visibilities[face] != 1) record.setVisible(false);
}

void OdTGDrawObjectForExplode::mesh(int rows, int columns, const OdGePoint3d* points,
                                    const OdGiEdgeData* edges, const OdGiFaceData* faces,
                                    const OdGiVertexData* vertices) {
  if (rows < 2 || columns < 2 || int64_t(rows) * columns > kMaxVertices || saysAnything(faces) ||
      isClipping())
    return OdGiGeometrySimplifier::mesh(rows, columns, points, edges, faces, vertices);
  const auto grid = odNew<OdDbPolygonMesh>();
  applyTraits(*grid);
  grid->mSize = rows;
  grid->nSize = columns;
  for (int i = 0; i < rows * columns; ++i) {
    const auto vertex = odNew<OdDbPolygonMeshVertex>();
    vertex->setPropertiesFrom(grid);
    vertex->setPosition(toWorld() * points[i]);
    grid->appendVertex(vertex);
  }
  add(grid);
}

void OdTGDrawObjectForExplode::shellOut(int count, const OdGePoint3d* points, int faceListSize,
                                        const int* faceList, const OdGiEdgeData* edges,
                                        const OdGiFaceData* faceData, const OdGiVertexData*) {
  OdSmartPtr<OdDbPolyFaceMesh> shell;
  std::vector<OdSmartPtr<OdDbFaceRecord>> records;  // they follow the vertices
  std::vector<int> numbers(size_t(std::max(count, 0))),
      numbered;  // in the mesh that is being filled; 0: not there
  const auto finish = [&] {
    for (const auto& record : std::exchange(records, {})) shell->appendVertex(record);
    for (int vertex : std::exchange(numbered, {})) numbers[size_t(vertex)] = 0;
    if (shell) add(std::exchange(shell, nullptr));
  };
  const auto numberOf = [&](int index) {
    int& number = numbers[size_t(index)];
    if (number) return number;
    const auto vertex = odNew<OdDbPolyFaceMeshVertex>();
    vertex->setPropertiesFrom(shell);
    vertex->setPosition(points[index]);
    shell->appendVertex(vertex);
    numbered.push_back(index);
    return number = int(numbered.size());
  };
  const auto addPiece = [&](size_t face, const Corner* corners, int size) {
    if (int(numbered.size()) + size > kMaxVertices || int(records.size()) == kMaxVertices) finish();
    if (!shell) {
      shell = odNew<OdDbPolyFaceMesh>();
      applyTraits(*shell);
    }
    const auto& record = records.emplace_back(odNew<OdDbFaceRecord>());
    record->setPropertiesFrom(shell);
    if (faceData) applyFaceData(*faceData, face, *record);
    for (int i = 0; i < size; ++i)
      record->setVertexAt(i, numberOf(corners[i].vertex) * (corners[i].isEdgeSeen ? 1 : -1));
  };

  Faces face(count, faceListSize, faceList, edges);
  for (size_t number = 0; face.next(); ++number) {
    if (face.loopSizes.empty()) continue;
    if (!face.isSimple()) {
      const std::vector<Corner> triangles = trianglesOf(face, points);
      for (size_t i = 0; i + 2 < triangles.size(); i += 3) addPiece(number, &triangles[i], 3);
    } else if (number == 0 && face.isLast() && !saysAnything(faceData)) {
      add(singleFace(face.corners, points));
    } else {
      addPiece(number, face.corners.data(), int(face.corners.size()));
    }
  }
  finish();
}

}  // namespace TD_DGN_IMPORT
