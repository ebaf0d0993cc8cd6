// Meshes and shells that elements draw.
#include <algorithm>
#include <cstring>
#include <numeric>
#include <unordered_map>

#include "dgn/source/explode/OdDgShellFaces.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

// Shells hold the number of their face records to the same limit.
constexpr int kMaxVertices = 32766;  // that a mesh can number

using Faces = OdDgShellFaces;
using Corner = Faces::Corner;

// By their places: many shells give each face vertices of its own.
struct HashOfPoint {
  // Works on the exact bits, so it agrees with SamePlace, which knows no tolerance. Points that
  // differ in the last digit stay separate vertices.
  size_t operator()(const OdGePoint3d& p) const {
    uint64_t hash = 0;
    for (const double d : {p.x + 0.0, p.y + 0.0, p.z + 0.0}) {  // -0 is 0
      uint64_t bits;
      std::memcpy(&bits, &d, sizeof bits);
      hash = (hash ^ bits) * 0x9E3779B97F4A7C15u;
      // Round coordinates end in many zero bits, and multiplying leaves those zero. Folding the
      // upper half down lets the low bits differ too.
      hash ^= hash >> 32;
    }
    return hash;
  }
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
    // A triangle repeats its last corner, giving corners 0, 1, 2, 2. There must be at least one
    // corner.
    const Corner& corner = corners[std::min(i, corners.size() - 1)];
    face->setVertexAt(int(i), points[corner.vertex]);
    face->makeEdgeVisibleAt(int(i), corner.isEdgeSeen);
  }
  return face;
}

// Face data whose lists are all empty count as none, which leaves the simpler entities possible.
bool saysAnything(const OdGiFaceData* faces) {
  return faces && !(faces->colors.empty() && faces->trueColors.empty() && faces->layers.empty() &&
                    faces->visibilities.empty() && faces->materials.empty() &&
                    faces->mappers.empty() && faces->transparencies.empty());
}

}  // namespace

void OdTGDrawObjectForExplode::applyFaceData(const OdGiFaceData& faces, size_t face,
                                             OdDbEntity& record) const {
  // A list may be empty or too short, and the record then keeps what it had. The order matters:
  // true colours override indexed ones, and the visibility comes after applyLevel(), which also
  // settles whether the record is seen.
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
  // The product is taken in 64 bits because large counts would overflow an int. A grid of 200 by
  // 200 has 40000 vertices and so goes to the base class.
  if (rows < 2 || columns < 2 || int64_t(rows) * columns > kMaxVertices || saysAnything(faces) ||
      isClipping())
    return OdGiGeometrySimplifier::mesh(rows, columns, points, edges, faces, vertices);
  const auto grid = odNew<OdDbPolygonMesh>();
  applyTraits(*grid);
  grid->mSize = rows;
  grid->nSize = columns;
  for (int i = 0; i < rows * columns; ++i) grid->points.append(toWorld() * points[i]);
  add(grid);
}

// Gathers the faces into one polyface mesh and starts another whenever the next face might not
// fit. A lone simple face without data becomes an OdDbFace instead.
void OdTGDrawObjectForExplode::shellOut(int count, const OdGePoint3d* points, int faceListSize,
                                        const int* faceList, const OdGiEdgeData* edges,
                                        const OdGiFaceData* faceData, const OdGiVertexData*) {
  OdSmartPtr<OdDbPolyFaceMesh> shell;
  // In the shell that is being filled, by places and by those in the list.
  VertexNumbers numbers;
  std::vector<int> known(size_t(std::max(count, 0)));
  int pieces = 0;  // that its faces are saved in
  // Vertex numbers hold within one shell only, so both tables are emptied with each new one.
  const auto begin = [&] {
    if (shell) add(shell);
    shell = odNew<OdDbPolyFaceMesh>();
    applyTraits(*shell);
    if (!numbers.empty()) std::fill(known.begin(), known.end(), 0);
    numbers.clear();
    pieces = 0;
  };
  const auto numberOf = [&](int index) {
    int& number = known[size_t(index)];
    if (number) return number;
    int& atPlace = numbers[points[index]];
    if (!atPlace) {
      shell->points.append(points[index]);
      // The size after appending is the number, so numbers begin at 1. That leaves 0 for "not yet
      // known" and the sign free for hidden edges.
      atPlace = shell->points.size();
    }
    return number = atPlace;
  };
  std::vector<int> loop;
  const auto addFace = [&](size_t number, const Corner* corner, const std::vector<int>& loopSizes) {
    const int size = std::accumulate(loopSizes.begin(), loopSizes.end(), 0);
    // A face of more than four corners is counted as the triangles it falls into: 6 corners in one
    // loop make 4, and 10 corners in two loops make 10.
    const int cut = size > 4 ? size + 2 * int(loopSizes.size()) - 4 : 1;
    // Counts each corner as a new vertex, the worst case. With no more points than the limit in
    // the whole list, a shell can't overflow.
    const bool isFull = count > kMaxVertices && shell->points.size() + size > kMaxVertices;
    if (isFull || pieces + cut > kMaxVertices) begin();
    pieces += cut;
    if (faceData) {
      const auto look = odNew<OdDbFaceRecord>();
      // What the face data leave open stays as in the shell.
      look->setPropertiesFrom(shell);
      applyFaceData(*faceData, number, *look);
      shell->setFaceLook(*look);
    }
    bool isHole = false;
    for (const int loopSize : loopSizes) {
      loop.clear();
      for (const Corner* end = corner + loopSize; corner != end; ++corner)
        loop.push_back(numberOf(corner->vertex) * (corner->isEdgeSeen ? 1 : -1));
      // The first loop is the outline, and the ones after it are holes.
      shell->appendLoop(loop.data(), loopSize, std::exchange(isHole, true));
    }
  };

  Faces face(count, faceListSize, faceList, edges);
  for (size_t number = 0; face.next(); ++number) {
    // Skipped faces still advance the number, by which the face data are looked up.
    if (face.loopSizes.empty()) continue;
    const bool isAlone = number == 0 && face.isLast();
    if (isAlone && face.isSimple() && !saysAnything(faceData))
      return add(singleFace(face.corners, points));
    if (!shell) {
      begin();
      // Takes in the points that no face uses as well; those at the same place still share a
      // number.
      if (!isAlone && count <= kMaxVertices)
        for (int i = 0; i < count; ++i) numberOf(i);  // in the shell's own order
    }
    if (face.corners.size() <= size_t(kMaxVertices)) {
      addFace(number, face.corners.data(), face.loopSizes);
      continue;
    }
    // Too many corners for a single shell. The triangles keep the face's number and with it its
    // look.
    const std::vector<Corner> triangles = face.triangles(points);
    for (size_t i = 0; i < triangles.size(); i += 3) addFace(number, &triangles[i], {3});
  }
  if (shell) add(shell);
}

}  // namespace TD_DGN_IMPORT
