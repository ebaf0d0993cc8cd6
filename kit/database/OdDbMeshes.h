// Meshes. They hold their points as such: the objects that a file has for them exist only while it
// is read or written.
#pragma once

#include <array>
#include <functional>

#include "kit/database/OdDb2dPolyline.h"

class OdDbPolygonMeshVertex : public OdDbVertex {
  ODDB_DECLARE(OdDbPolygonMeshVertex, OdDbVertex)
  explicit OdDbPolygonMeshVertex(int flags = 0) : OdDbVertex(kMesh | flags) {}
  void fields(OdDbFields& f) override { vertexFields(f, "AcDbPolygonMeshVertex"); }
};
class OdDbPolyFaceMeshVertex : public OdDbVertex {
  ODDB_DECLARE(OdDbPolyFaceMeshVertex, OdDbVertex)
  OdDbPolyFaceMeshVertex() : OdDbVertex(kMesh | kPolyFace) {}
  void fields(OdDbFields& f) override { vertexFields(f, "AcDbPolyFaceMeshVertex"); }
};

// One face of a polyface mesh: up to four vertices, counted from 1; a negative number hides the
// edge that begins there, 0 is none.
class OdDbFaceRecord : public OdDbVertex {
  ODDB_DECLARE(OdDbFaceRecord, OdDbVertex)
  OdDbFaceRecord() : OdDbVertex(kPolyFace) {}
  int getVertexAt(int corner) const;
  void setVertexAt(int corner, int vertex);
  void fields(OdDbFields& f) override;

 private:
  int vertices_[4] = {};
};

// What both kinds share.
class OdDbVertexMesh : public OdDbEntity {
  ODRX_DECLARE(OdDbVertexMesh, OdDbEntity)
  OdGePoint3dArray points;

  OdDbSubObjects* subObjects() override { return &vertices_; }
  void afterLoad() override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 protected:
  friend class OdDbMeshVertices;
  explicit OdDbVertexMesh(int flags) : flags_(flags) {}
  // From an object of a file, and back.
  virtual void takeVertex(const OdDbVertex& vertex) = 0;
  virtual void makeVertices() = 0;
  void addVertex(const OdSmartPtr<OdDbVertex>& vertex, const OdDbEntity& look,
                 const OdGePoint3d& position = {});
  void removeVertices();

  int flags_;  // of OdDbVertexSequence
  OdDbSubObjects vertices_;
};

// While it lives, the meshes of a drawing have the objects that a file needs.
class OdDbMeshVertices {
 public:
  explicit OdDbMeshVertices(OdDbDatabase& drawing);
  ~OdDbMeshVertices();
  OdDbMeshVertices(const OdDbMeshVertices&) = delete;

 private:
  std::vector<OdSmartPtr<OdDbVertexMesh>> meshes_;
};

// M by N points.
class OdDbPolygonMesh : public OdDbVertexMesh {
  ODDB_DECLARE(OdDbPolygonMesh, OdDbVertexMesh)
  OdDbPolygonMesh() : OdDbVertexMesh(OdDbVertexSequence::kMesh) {}
  int mSize = 0, nSize = 0;
  // A smoothed surface has M by N points for its frame, and as many of its own as these tell.
  int mDensity = 0, nDensity = 0;
  OdGePoint3dArray frame;

  bool isClosed() const { return flags_ & OdDbVertexSequence::kClosed; }
  bool isNClosed() const { return flags_ & OdDbVertexSequence::kMeshClosedInN; }
  bool isSplineFit() const { return flags_ & OdDbVertexSequence::kSplineFit; }
  // Rows and columns of the grid that the points make; none when they don't.
  std::pair<int, int> gridSize() const;

  void fields(OdDbFields& f) override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  void takeVertex(const OdDbVertex& vertex) override;
  void makeVertices() override;
  int smoothType_ = 0;
};

// Faces that join points. One may have any number of corners and holes; files get it in pieces of
// up to four corners.
class OdDbPolyFaceMesh : public OdDbVertexMesh {
  ODDB_DECLARE(OdDbPolyFaceMesh, OdDbVertexMesh)
  OdDbPolyFaceMesh() : OdDbVertexMesh(OdDbVertexSequence::kPolyFace) {}
  // A file can number so many points, and as many faces.
  static constexpr int kMaxPoints = 32767;

  // A face, or a hole in the last one. Corners are numbers of points, counted from 1; a negative
  // one hides the edge that begins there. They end before the first 0.
  void appendLoop(const int* corners, int count, bool isHole = false);
  // Of the faces that are appended from now on: they have the properties of the mesh otherwise.
  void setFaceLook(const OdDbEntity& look);
  bool hasFaceLooks() const { return !looks_.empty(); }

  struct Loop {
    const int* corners;
    int size;
    bool isHole;
    const OdDbEntity& look;
  };
  template <class Each>
  void forEachLoop(Each each) const;
  // Up to four corners, then zeros.
  using Piece = std::array<int, 4>;
  void forEachPiece(const std::function<void(const Piece&, const OdDbEntity& look)>& each) const;

  void fields(OdDbFields& f) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  std::vector<Piece> cut(const std::vector<Loop>& face) const;
  void takeVertex(const OdDbVertex& vertex) override;
  void makeVertices() override;

  std::vector<int> loops_;  // for each its size, negative for a hole, then its corners
  struct Look {
    size_t from;               // in loops_
    OdDbEntityPtr properties;  // null: the mesh's
  };
  std::vector<Look> looks_;
};

template <class Each>
void OdDbPolyFaceMesh::forEachLoop(Each each) const {
  const OdDbEntity* look = this;
  auto next = looks_.begin();
  for (size_t at = 0; at < loops_.size();) {
    for (; next != looks_.end() && next->from <= at; ++next)
      look = next->properties ? next->properties.get() : this;
    const int size = std::abs(loops_[at]);
    each(Loop{&loops_[at + 1], size, loops_[at] < 0, *look});
    at += size_t(size) + 1;
  }
}
