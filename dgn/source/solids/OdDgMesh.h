// Meshes of six kinds. Their points lie in components, which a mesh makes and replaces itself. It
// decodes them when it is first asked; a damaged mesh is empty, with a warning. Whatever takes an
// index raises eInvalidInput for one that isn't there.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgMesh : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgMesh, OdDgGraphicsElement)
  OdDgMesh() {
    makeComplex();
    is3dAsOwner_ = true;
  }
  OdDgElementPtr convertTo(bool is3d) const override;
  void onClose() override { storeChanges(); }
  std::optional<OdGePoint3d> referencePoint() const override { return lowestCorner(); }

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override { storeChanges(); }
  void onChildClosed(OdDgElement&) override { forget(); }

  // Between the components and what a kind keeps of them. Loading raises an error for damaged ones.
  virtual void loadFromChildren() const = 0;
  virtual void storeToChildren() = 0;
  virtual void clearArrays() const = 0;
  void load() const;     // unless that is done
  void prepareChange();  // of the loaded arrays; eWrongDatabase for damaged ones
  void replaceArrays();  // that have been given whole
  void storeChanges();
  void forget();  // so that they are loaded anew

  OdDgElementPtr shape(const OdGePoint3dArray& corners) const;

 private:
  mutable std::optional<std::vector<OdDgElementId>> loadedFrom_;
  mutable bool isDamaged_ = false;
  bool isChanged_ = false;
};

// The points of a cloud, of each triangle or quad, or of each row of a grid.
class OdDgMeshOfRows : public OdDgMesh {
  ODRX_DECLARE(OdDgMeshOfRows, OdDgMesh)
  using Rows = std::vector<OdGePoint3dArray>;
  const Rows& getRows() const;
  void setRows(const Rows& rows);  // eInvalidInput for rows that don't fit the kind
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  virtual int pointsPerRow() const { return 0; }  // 0: any number, but the same in all rows
  const OdGePoint3dArray& rowAt(uint32_t index) const;

 private:
  void loadFromChildren() const override;
  void storeToChildren() override;
  void clearArrays() const override { rows_.clear(); }
  mutable Rows rows_;
};

// Shows nothing.
class OdDgMeshPointCloud : public OdDgMeshOfRows {
  ODDG_ELEMENT(OdDgMeshPointCloud, OdDgMeshOfRows, OdDgType::kMesh, OdDgKind::kPointCloud)
  uint32_t getNumberOfPoints() const;
  OdGePoint3d getPoint(uint32_t index) const;
  OdResult explodeOwn(std::vector<OdDgElementPtr>&) const override { return eCannotExplodeEntity; }
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
};

// Each row is a face.
class OdDgMeshList : public OdDgMeshOfRows {
  ODRX_DECLARE(OdDgMeshList, OdDgMeshOfRows)
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};

class OdDgMeshTriangleList : public OdDgMeshList {
  ODDG_ELEMENT(OdDgMeshTriangleList, OdDgMeshList, OdDgType::kMesh, OdDgKind::kTriangleList)
  uint32_t getNumberOfTriangles() const { return uint32_t(getRows().size()); }
  OdGePoint3dArray getTriangle(uint32_t index) const { return rowAt(index); }

 private:
  int pointsPerRow() const override { return 3; }
};

class OdDgMeshQuadList : public OdDgMeshList {
  ODDG_ELEMENT(OdDgMeshQuadList, OdDgMeshList, OdDgType::kMesh, OdDgKind::kQuadList)
  uint32_t getNumberOfQuads() const { return uint32_t(getRows().size()); }
  OdGePoint3dArray getQuad(uint32_t index) const { return rowAt(index); }

 private:
  int pointsPerRow() const override { return 4; }
};

// The corners of a cell lie in two neighbouring rows.
class OdDgMeshGrid : public OdDgMeshOfRows {
  ODRX_DECLARE(OdDgMeshGrid, OdDgMeshOfRows)
  uint32_t getNumberOfRows() const { return uint32_t(getRows().size()); }
  uint32_t getNumberOfColumns() const;
  OdGePoint3d getPoint(uint32_t row, uint32_t column) const;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 private:
  virtual bool halvesCells() const { return false; }
  OdGePoint3dArray pointsByColumns() const;
  std::vector<int> faceList() const;  // over those, as a shell takes it
};

class OdDgMeshTriangleGrid : public OdDgMeshGrid {
  ODDG_ELEMENT(OdDgMeshTriangleGrid, OdDgMeshGrid, OdDgType::kMesh, OdDgKind::kTriangleGrid)
 private:
  bool halvesCells() const override { return true; }
};

class OdDgMeshQuadGrid : public OdDgMeshGrid {
  ODDG_ELEMENT(OdDgMeshQuadGrid, OdDgMeshGrid, OdDgType::kMesh, OdDgKind::kQuadGrid)
};

// Faces of any number of corners over common points.
class OdDgMeshFaceLoops : public OdDgMesh {
  ODDG_ELEMENT(OdDgMeshFaceLoops, OdDgMesh, OdDgType::kMesh, OdDgKind::kFaceLoops)
  struct VertexRecord {
    int pointIndex = 0;
    bool edgeVisible = true;               // the one to the next vertex
    int colorIndex = -1;                   // -1: the element's
    OdGeVector3d doubleColor{-1, -1, -1};  // red, green, blue from 0 to 1; else the element's
    OdGeVector3d normal = OdGeVector3d::kZAxis;
    OdGePoint2d textureParam;
  };
  using Face = std::vector<VertexRecord>;
  struct Faces {
    OdGePoint3dArray points;
    std::vector<Face> loops;
    // What the vertices tell besides. Of the two kinds of colours the first counts.
    bool useColorIndices = false, useDoubleColors = false;
    bool useNormals = false, useTextureParams = false;
  };
  const Faces& getFaces() const;  // those with impossible corners are left out, with a warning
  void setFaces(const Faces& faces);

  uint32_t getNumberOfPoints() const { return uint32_t(getFaces().points.size()); }
  OdGePoint3d getPoint(uint32_t index) const;
  uint32_t addPoint(const OdGePoint3d& point);
  uint32_t getNumberOfFaces() const { return uint32_t(getFaces().loops.size()); }
  Face getFace(uint32_t index) const;
  void setFace(uint32_t index, const Face& face);
  uint32_t addFace(const Face& face);

  // Switching one kind of colours on gives all faces the element's, and switches the other off.
  // Without a database there are no double colours.
  bool getUseColorIndices() const { return getFaces().useColorIndices; }
  void setUseColorIndices(bool on);
  bool getUseDoubleColors() const { return getFaces().useDoubleColors; }
  void setUseDoubleColors(bool on);
  void setUseNormals(bool on);
  bool hasFaceColors() const override { return getUseColorIndices() || getUseDoubleColors(); }

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 private:
  void loadFromChildren() const override;
  void storeToChildren() override;
  void clearArrays() const override { faces_ = {}; }
  OdGiFaceData faceColors(OdGiWorldDraw& draw) const;
  mutable Faces faces_;
};
