// Meshes stay meshes where one of a drawing can hold them. Larger ones, and faces of many corners
// or with colours of their own, are drawn, which splits them.
#include <algorithm>

#include "dgn/source/solids/OdDgMesh.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbMeshes.h"

namespace TD_DGN_IMPORT {

namespace {

constexpr int kMaxCount = OdDbPolyFaceMesh::kMaxPoints;  // of faces likewise
using Face = OdDbPolyFaceMesh::Piece;

// Faces hold point numbers that count from 1. A negative number hides the edge that starts at that
// corner, and 0 marks a corner not used, so a triangle ends in 0. Without points nothing is
// created, and beyond the limits the element is drawn instead.
void importPolyFaceMesh(const OdDgMesh& from, const OdGePoint3dArray& points,
                        const std::vector<Face>& faces, OdDbBlockTableRecord& owner) {
  if (points.isEmpty()) return;
  if (points.size() > kMaxCount || faces.size() > size_t(kMaxCount)) {
    explodeElement(from, owner);
    return;
  }
  const auto mesh = odNew<OdDbPolyFaceMesh>();
  appendImportedEntity(from, mesh, owner);
  mesh->points = points;
  for (const Face& face : faces) mesh->appendLoop(face.data(), int(face.size()));
}

class OdDgMeshFaceLoopsImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMeshFaceLoops&>(element);
    const OdDgMeshFaceLoops::Faces& all = from.getFaces();
    const auto isTooLong = [](const auto& loop) { return loop.size() > Face().size(); };
    // A face has a fixed number of corners, so one longer loop sends the whole mesh to be drawn.
    // The same goes for colours of faces.
    if (from.hasFaceColors() || std::any_of(all.loops.begin(), all.loops.end(), isTooLong)) {
      explodeElement(element, owner);
      return;
    }
    std::vector<Face> faces;
    for (const auto& loop : all.loops) {
      // Fewer than three corners enclose nothing. The points stay in the list, so the numbers in
      // other loops still hold.
      if (loop.size() < 3) continue;
      Face& face = faces.emplace_back();
      // Adding 1 also leaves room for the sign, as 0 could not be negative: point 6 with a hidden
      // edge becomes -7. Corners past the end of the loop stay 0.
      for (size_t i = 0; i < loop.size(); ++i)
        face[i] = (loop[i].pointIndex + 1) * (loop[i].edgeVisible ? 1 : -1);
    }
    importPolyFaceMesh(from, all.points, faces, owner);
  }
};

// Of triangles and of quads: each has vertices of its own.
class OdDgMeshListImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMeshOfRows&>(element);
    OdGePoint3dArray points;
    std::vector<Face> faces;
    for (const OdGePoint3dArray& corners : from.getRows()) {
      Face& face = faces.emplace_back();
      for (int i = 0; i < std::min(corners.size(), int(face.size())); ++i) {
        points.append(corners[i]);
        // The size after appending is the number of the new point, counted from 1: a second
        // triangle gets 4, 5 and 6. Corners beyond what a face holds are left out.
        face[size_t(i)] = points.size();
      }
    }
    importPolyFaceMesh(from, points, faces, owner);
  }
};

// The first points of all rows, then the second ones, and so on.
struct Grid {
  // The first row sets the number of columns, and the others must be at least as long. The point
  // of a row and column lies at column * rows + row: with 3 rows, row 2 of column 1 is at 5.
  explicit Grid(const OdDgMeshOfRows& mesh) {
    const std::vector<OdGePoint3dArray>& all = mesh.getRows();
    rows = int(all.size());
    columns = all.empty() ? 0 : all.front().size();
    for (int column = 0; column < columns; ++column)
      for (const OdGePoint3dArray& row : all) points.append(row[column]);
  }
  int rows, columns;
  OdGePoint3dArray points;
};

class OdDgMeshTriangleGridImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMeshOfRows&>(element);
    const Grid grid(from);
    std::vector<Face> faces;
    for (int column = 0; column + 1 < grid.columns; ++column)
      for (int row = 0; row + 1 < grid.rows; ++row) {
        // Each cell is split along the diagonal from here to the far corner. With 3 rows, the
        // first cell has here = 1 and beside = 4, and gives the triangles 1, 4, 5 and 1, 5, 2.
        const int here = column * grid.rows + row + 1, beside = here + grid.rows;
        faces.push_back({here, beside, beside + 1, 0});
        faces.push_back({here, beside + 1, here + 1, 0});
      }
    importPolyFaceMesh(from, grid.points, faces, owner);
  }
};

class OdDgMeshQuadGridImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMeshOfRows&>(element);
    const Grid grid(from);
    // Less than two rows or columns make no cell, and too many points don't fit. Both are drawn.
    if (grid.rows < 2 || grid.columns < 2 || grid.points.size() > kMaxCount) {
      explodeElement(element, owner);
      return;
    }
    const auto mesh = odNew<OdDbPolygonMesh>();
    // M counts columns because the points of one column follow each other, and N runs fastest in a
    // polygon mesh. Exchanging the two would join the wrong points.
    mesh->mSize = grid.columns;
    mesh->nSize = grid.rows;
    appendImportedEntity(from, mesh, owner);
    mesh->points = grid.points;
  }
};

// Having a converter that does nothing keeps point clouds out of the drawing.
class IgnoredElementImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement&, OdDbBlockTableRecord&) const override {}
};

}  // namespace

// Triangle and quad lists share a converter, since it takes the number of corners from the rows.
void attachDgnMeshesImport(OdDgnImportPEs& all) {
  all.attach<OdDgMeshFaceLoops, OdDgMeshFaceLoopsImportPE>();
  all.attach<OdDgMeshPointCloud, IgnoredElementImportPE>();
  all.attach<OdDgMeshTriangleList, OdDgMeshListImportPE>();
  all.attach<OdDgMeshQuadList, OdDgMeshListImportPE>();
  all.attach<OdDgMeshTriangleGrid, OdDgMeshTriangleGridImportPE>();
  all.attach<OdDgMeshQuadGrid, OdDgMeshQuadGridImportPE>();
}

}  // namespace TD_DGN_IMPORT
