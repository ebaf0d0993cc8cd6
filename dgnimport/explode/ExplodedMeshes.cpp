// Meshes and shells that elements draw.
#include <map>
#include <set>

#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbSolid.h"
#include "kit/geometry/OdGePolygon.h"

namespace TD_DGN_IMPORT {

namespace {

constexpr int kMaxVertices = 32766;  // that a mesh can number

using Edge = std::pair<int, int>;
Edge edgeOf(int a, int b) { return {std::min(a, b), std::max(a, b)}; }

// A face with its holes, by the indexes of its vertices.
struct Face {
  OdArray<int> outline;
  OdArray<OdArray<int>> holes;
  std::set<Edge> edges;  // that are seen

  int size() const {
    int n = outline.size();
    for (const auto& hole : holes) n += hole.size();
    return n;
  }
};

// Those that the list really describes.
std::vector<Face> readFaces(int count, int listSize, const int* list, const OdGiEdgeData* edges) {
  std::vector<Face> faces;
  size_t edge = 0;
  for (int at = 0; at < listSize;) {
    const int size = std::abs(list[at]);
    const bool isHole = list[at++] < 0;
    if (size > listSize - at) break;
    OdArray<int> loop;
    for (int i = 0; i < size; ++i)
      if (list[at + i] >= 0 && list[at + i] < count) loop.append(list[at + i]);
    if (!isHole) faces.emplace_back();
    for (int i = 0; i < size; ++i, ++edge)
      if (!faces.empty() &&
          (!edges || edge >= edges->visibilities.size() || edges->visibilities[edge]))
        faces.back().edges.insert(edgeOf(list[at + i], list[at + (i + 1) % size]));
    at += size;
    if (loop.size() < size || size < 3) loop.clear();
    if (!isHole)
      faces.back().outline = loop;
    else if (!faces.empty() && !loop.isEmpty())
      faces.back().holes.append(loop);
  }
  return faces;
}

// Pieces of three or four corners.
std::vector<OdArray<int>> piecesOf(const Face& face, const OdGePoint3d* points) {
  if (face.outline.size() <= 4 && face.holes.isEmpty()) return {face.outline};
  OdGePoint3dArray outline;
  for (int i : face.outline) outline.append(points[i]);
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(computePointsNormal(outline, true));
  // The face's own vertices, so that the work doesn't grow with the whole shell.
  OdGePoint2dArray flat;
  OdArray<int> own;
  const auto localLoop = [&](const OdArray<int>& loop) {
    OdArray<int> local;
    for (int i : loop) {
      local.append(flat.size());
      flat.append((toPlane * points[i]).convert2d());
      own.append(i);
    }
    return local;
  };
  const OdArray<int> localOutline = localLoop(face.outline);
  OdArray<OdArray<int>> localHoles;
  for (const auto& hole : face.holes) localHoles.append(localLoop(hole));
  OdArray<int> triangles;
  OdGe::triangulate(flat, localOutline, localHoles, triangles);
  std::vector<OdArray<int>> pieces;
  for (int i = 0; i + 2 < triangles.size(); i += 3)
    pieces.push_back({own[triangles[i]], own[triangles[i + 1]], own[triangles[i + 2]]});
  return pieces;
}

void applyFaceData(const OdGiFaceData& faces, size_t face, OdDbEntity& record) {
  if (face < faces.colors.size()) record.setColor(OdCmColor::index(faces.colors[face]));
  if (face < faces.trueColors.size()) record.setColor(OdCmColor::fromValue(faces.trueColors[face]));
  if (face < faces.transparencies.size()) record.setTransparency(faces.transparencies[face]);
  if (face < faces.visibilities.size()) record.setVisible(faces.visibilities[face] == 1);
}

}  // namespace

void OdTGDrawObjectForExplode::shellOut(int count, const OdGePoint3d* points, int faceListSize,
                                        const int* faceList, const OdGiEdgeData* edges,
                                        const OdGiFaceData* faceData, const OdGiVertexData*) {
  const std::vector<Face> faces = readFaces(count, faceListSize, faceList, edges);
  if (faces.size() == 1 && !faceData && faces[0].holes.isEmpty() && faces[0].outline.size() <= 4) {
    const OdArray<int>& corners = faces[0].outline;
    if (corners.isEmpty()) return;
    const auto face = odNew<OdDbFace>();
    for (int i = 0; i < 4; ++i) {
      face->setVertexAt(i, points[corners[std::min(i, corners.size() - 1)]]);
      const Edge edge = edgeOf(corners[i % corners.size()], corners[(i + 1) % corners.size()]);
      face->makeEdgeVisibleAt(i, faces[0].edges.count(edge));
    }
    add(face);
    return;
  }

  OdSmartPtr<OdDbPolyFaceMesh> mesh;
  std::map<int, int> numbers;  // of the vertices in this mesh
  std::vector<OdSmartPtr<OdDbFaceRecord>> records;
  const auto finish = [&] {
    for (const auto& record : records) mesh->appendVertex(record);
    if (!records.empty()) add(mesh);
    records.clear();
    numbers.clear();
    mesh = odNew<OdDbPolyFaceMesh>();
    applyTraits(*mesh);
  };
  finish();
  const auto numberOf = [&](int index) {
    const auto [it, isNew] = numbers.emplace(index, int(numbers.size()) + 1);
    if (isNew) {
      const auto vertex = odNew<OdDbPolyFaceMeshVertex>();
      vertex->setPropertiesFrom(mesh);
      vertex->setPosition(points[index]);
      mesh->appendVertex(vertex);
    }
    return it->second;
  };
  for (size_t f = 0; f < faces.size(); ++f) {
    const Face& face = faces[f];
    if (face.outline.isEmpty() || face.size() > kMaxVertices) continue;
    if (int(numbers.size()) + face.size() > kMaxVertices) finish();
    for (const OdArray<int>& piece : piecesOf(face, points)) {
      const auto record = odNew<OdDbFaceRecord>();
      record->setPropertiesFrom(mesh);
      if (faceData) applyFaceData(*faceData, f, *record);
      for (int i = 0; i < piece.size(); ++i) {
        const bool isSeen = face.edges.count(edgeOf(piece[i], piece[(i + 1) % piece.size()]));
        record->setVertexAt(i, isSeen ? numberOf(piece[i]) : -numberOf(piece[i]));
      }
      records.push_back(record);
    }
  }
  finish();
}

}  // namespace TD_DGN_IMPORT
