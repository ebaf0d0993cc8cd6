// Meshes and shells that elements draw.
#include <QHash>
#include <algorithm>
#include <unordered_map>

#include "dgn/source/explode/OdDgShellFaces.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

constexpr int kMaxVertices = 32766;  // that a mesh can number

using Faces = OdDgShellFaces;
using Corner = Faces::Corner;

// By their places: many shells give each face vertices of its own.
struct HashOfPoint {
  size_t operator()(const OdGePoint3d& p) const { return qHash(p.x, qHash(p.y, qHash(p.z))); }
};
struct SamePlace {
  bool operator()(const OdGePoint3d& a, const OdGePoint3d& b) const {
    return a.x == b.x && a.y == b.y && a.z == b.z;
  }
};
using VertexNumbers = std::unordered_map<OdGePoint3d, int, HashOfPoint, SamePlace>;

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
  VertexNumbers numbers;                            // in the mesh that is being filled
  int vertices = 0;
  const auto finish = [&] {
    for (const auto& record : std::exchange(records, {})) shell->appendVertex(record);
    numbers = {};
    vertices = 0;
    if (shell) add(std::exchange(shell, nullptr));
  };
  const auto appendVertex = [&](int index) {
    if (!shell) {
      shell = odNew<OdDbPolyFaceMesh>();
      applyTraits(*shell);
    }
    const auto vertex = odNew<OdDbPolyFaceMeshVertex>();
    vertex->setPropertiesFrom(shell);
    vertex->setPosition(points[index]);
    shell->appendVertex(vertex);
    return ++vertices;
  };
  const auto numberOf = [&](int index) {
    int& number = numbers[points[index]];
    return number ? number : number = appendVertex(index);
  };
  const auto addPiece = [&](size_t face, const Corner* corners, int size) {
    if (vertices + size > kMaxVertices || int(records.size()) == kMaxVertices) finish();
    int numbered[4] = {};
    for (int i = 0; i < size; ++i) numbered[i] = numberOf(corners[i].vertex);
    const auto& record = records.emplace_back(odNew<OdDbFaceRecord>());
    record->setPropertiesFrom(shell);
    if (faceData) applyFaceData(*faceData, face, *record);
    for (int i = 0; i < size; ++i)
      record->setVertexAt(i, corners[i].isEdgeSeen ? numbered[i] : -numbered[i]);
  };

  Faces face(count, faceListSize, faceList, edges);
  for (size_t number = 0; face.next(); ++number) {
    if (face.loopSizes.empty()) continue;
    const bool isAlone = number == 0 && face.isLast();
    if (number == 0 && !isAlone && count <= kMaxVertices)
      for (int i = 0; i < count; ++i) numberOf(i);  // in the shell's own order
    if (!face.isSimple()) {
      const std::vector<Corner> triangles = face.triangles(points);
      for (size_t i = 0; i + 2 < triangles.size(); i += 3) addPiece(number, &triangles[i], 3);
    } else if (isAlone && !saysAnything(faceData)) {
      add(singleFace(face.corners, points));
    } else {
      addPiece(number, face.corners.data(), int(face.corners.size()));
    }
  }
  finish();
}

}  // namespace TD_DGN_IMPORT
