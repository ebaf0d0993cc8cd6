// Meshes of six kinds. Their points lie in components, which a mesh makes and replaces itself.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgMesh : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgMesh, OdDgGraphicsElement)
  OdDgMesh() {
    makeComplex();
    is3dAsOwner_ = true;
  }
  OdDgElementPtr convertTo(bool is3d) const override;

 protected:
  void fields(OdDgFiler& f) override;

  // The arrays that components hold, by what they are. Reading raises eInvalidInput for damaged
  // ones.
  std::vector<int32_t> integers(int kind) const;
  std::vector<double> doubles(int kind, int valuesPerEntry, int* entriesPerRow = nullptr) const;
  void store(int kind, const std::vector<int32_t>& values, int usedBy);
  void store(int kind, const std::vector<double>& values, int valuesPerEntry, int entriesPerRow,
             int usedBy);
  OdDgElementPtr shape(const OdGePoint3dArray& corners) const;
};

// The points of a cloud, of each triangle or quad, or of each row of a grid.
class OdDgMeshOfRows : public OdDgMesh {
  ODRX_DECLARE(OdDgMeshOfRows, OdDgMesh)
  std::vector<OdGePoint3dArray> getRows() const;  // none when they are damaged
  void setRows(
      const std::vector<OdGePoint3dArray>& rows);  // eInvalidInput for rows that don't fit the kind
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  virtual int pointsPerRow() const { return 0; }  // 0: any number, but the same in all rows
};

class OdDgMeshPointCloud : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshPointCloud, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kPointCloud)
};
class OdDgMeshTriangleList : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshTriangleList, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kTriangleList)
 private:
  int pointsPerRow() const override { return 3; }
};
class OdDgMeshQuadList : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshQuadList, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kQuadList)
 private:
  int pointsPerRow() const override { return 4; }
};
class OdDgMeshTriangleGrid : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshTriangleGrid, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kTriangleGrid)
};
class OdDgMeshQuadGrid : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshQuadGrid, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kQuadGrid)
};

// Faces of any number of corners over common points.
class OdDgMeshFaceLoops : public OdDgMesh {
  ODDG_ELEMENT(OdDgMeshFaceLoops, OdDgMesh, OdDgType::kMesh, OdDgKind::kFaceLoops)
  struct FaceVertex {
    int pointIndex = 0;
    bool edgeVisible = true;               // the one to the next vertex
    int colorIndex = -1;                   // -1: the element's
    OdGeVector3d doubleColor{-1, -1, -1};  // red, green, blue from 0 to 1; else the element's
    OdGeVector3d normal = OdGeVector3d::kZAxis;
    OdGePoint2d textureParam;
  };
  struct Faces {
    OdGePoint3dArray points;
    std::vector<std::vector<FaceVertex>> loops;
    // What the vertices tell besides.
    bool useColorIndices = false, useDoubleColors = false, useNormals = false,
         useTextureParams = false;
  };
  Faces getFaces() const;  // none when they are damaged; those with impossible corners are left out
  void setFaces(const Faces& faces);
  bool hasFaceColors() const override;

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
};
