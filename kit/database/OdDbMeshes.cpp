/*
 * Keeps meshes as plain arrays of points and, for meshes of faces, lists of corner numbers, while
 * files hold them as vertex objects. After loading, the vertex objects are handed to takeVertex
 * and then removed; an OdDbMeshVertices makes them anew for the meshes of a drawing and removes
 * them when it is destroyed. Bounds, transforms and explode work on the arrays alone. Corner
 * numbers count from 1, a negative one hides the edge that starts there, and 0 stands for no
 * corner.
 */
#include "kit/database/OdDbMeshes.h"

#include <cstdlib>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSolid.h"
#include "kit/geometry/OdGePolygon.h"

ODRX_DEFINE(OdDbPolygonMeshVertex)
ODRX_DEFINE(OdDbPolyFaceMeshVertex)
ODRX_DEFINE(OdDbFaceRecord)
ODRX_DEFINE(OdDbVertexMesh)
ODRX_DEFINE(OdDbPolygonMesh)
ODRX_DEFINE(OdDbPolyFaceMesh)

static int checkedCorner(int corner) {
  if (corner < 0 || corner > 3) throw OdError_InvalidIndex();
  return corner;
}
int OdDbFaceRecord::getVertexAt(int corner) const { return vertices_[checkedCorner(corner)]; }
void OdDbFaceRecord::setVertexAt(int corner, int vertex) {
  // The numbers are stored as int16, with the sign used for hidden edges, so 32767 is the limit
  // either way.
  if (std::abs(vertex) > 32767) throw OdError(eOutOfRange);
  vertices_[checkedCorner(corner)] = vertex;
}

void OdDbFaceRecord::fields(OdDbFields& f) {
  if (f.dxf()) {
    f.subclass("AcDbFaceRecord");
    f.point(10, position_);
    f.int16(70, flags_);
  }
  for (int i = 0; i < 4; ++i) f.int16(71 + i, vertices_[i]);
}

// --- the objects of a file

void OdDbVertexMesh::afterLoad() {
  // The positions and looks must be copied out before the objects that hold them are removed.
  vertices_.forEach<OdDbVertex>([this](const OdDbVertex& vertex) { takeVertex(vertex); });
  removeVertices();
}

void OdDbVertexMesh::removeVertices() {
  // The list is emptied before anything is removed, so a second call finds nothing to do. Vertices
  // that belong to another owner stay in the drawing.
  for (const OdDbObjectId id : std::exchange(vertices_.ids, {}))
    if (const auto* vertex = id.get<OdDbVertex>(); vertex && vertex->ownerId() == objectId())
      database()->removeObject(id);
  const OdDbObjectId end = std::exchange(vertices_.end, {});
  if (end.get<OdDbSequenceEnd>()) database()->removeObject(end);
}

void OdDbVertexMesh::addVertex(const OdSmartPtr<OdDbVertex>& vertex, const OdDbEntity& look,
                               const OdGePoint3d& position) {
  vertex->setPropertiesFrom(&look);
  vertex->setPosition(position);
  // The mesh must be in a database by now. It becomes the owner, which is what removeVertices
  // checks later.
  vertices_.ids.push_back(database()->addObject(vertex, objectId()));
}

OdDbMeshVertices::OdDbMeshVertices(OdDbDatabase& drawing) {
  if (!drawing.hadAny(OdDbVertexMesh::rxClass())) return;
  for (const OdDbObjectId id : drawing.allObjects())
    if (auto* mesh = id.get<OdDbVertexMesh>()) {
      mesh->makeVertices();
      meshes_.emplace_back(mesh);
    }
}

OdDbMeshVertices::~OdDbMeshVertices() {
  for (const auto& mesh : meshes_) mesh->removeVertices();
}

// --- both kinds

OdResult OdDbVertexMesh::getGeomExtents(OdGeExtents3d& e) const {
  // Without points the extents stay invalid and the result is eInvalidExtents. The frame of a
  // spline mesh isn't counted.
  e = {};
  for (const OdGePoint3d& p : points) e.addPoint(p);
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbVertexMesh::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : points) p = m * p;
  return eOk;
}

static void addFace(const OdDbEntity& look, const OdGePoint3dArray& points,
                    const std::array<int, 4>& corners, std::vector<OdDbEntityPtr>& into) {
  OdSmartPtr<OdDbFace> face = odNew<OdDbFace>();
  face->setPropertiesFrom(&look);
  for (int i = 0; i < 4; ++i) {
    // A face needs four points, so a triangle repeats its third: {5, 6, 7, 0} gets points 5, 6, 7
    // and 7. The numbers must lie within the points, as nothing is checked here.
    const int corner = corners[size_t(i)] ? corners[size_t(i)] : corners[2];
    face->setVertexAt(i, points[std::abs(corner) - 1]);
    face->makeEdgeVisibleAt(i, corners[size_t(i)] >= 0);
  }
  into.push_back(face);
}

// --- grids

std::pair<int, int> OdDbPolygonMesh::gridSize() const {
  const std::pair<int, int> size =
      isSplineFit() ? std::pair(mDensity, nDensity) : std::pair(mSize, nSize);
  // A size that doesn't fit the number of points counts as no grid: 4 by 3 needs 12 points, and
  // with 11 the result is 0 by 0. The product is taken in 64 bits so that it can't overflow.
  const bool isGrid = size.first > 0 && int64_t(size.first) * size.second == points.size();
  return isGrid ? size : std::pair(0, 0);
}

void OdDbPolygonMesh::takeVertex(const OdDbVertex& vertex) {
  (vertex.isControlPoint() ? frame : points).append(vertex.position());
}

// The flags given here let takeVertex sort the vertices into frame and points again.
void OdDbPolygonMesh::makeVertices() {
  for (const OdGePoint3d& p : frame)
    addVertex(odNew<OdDbPolygonMeshVertex>(OdDbVertex::kSplineControl), *this, p);
  for (const OdGePoint3d& p : points)
    addVertex(odNew<OdDbPolygonMeshVertex>(isSplineFit() ? OdDbVertex::kSplineFit : 0), *this, p);
}

void OdDbPolygonMesh::fields(OdDbFields& f) {
  if (f.dxf()) {
    odDbPolylineFields(f, "AcDbPolygonMesh", flags_);
  } else {
    // DWG has the smooth type right behind the flags, DXF at the end.
    f.int16(70, flags_);
    f.int16(75, smoothType_);
  }
  f.int16(71, mSize);
  f.int16(72, nSize);
  f.int16(73, mDensity);
  f.int16(74, nDensity);
  if (f.dxf())
    f.int16(75, smoothType_, 0);
  else
    vertices_.referenceFields(f, false);
}

OdResult OdDbPolygonMesh::transformBy(const OdGeMatrix3d& m) {
  // The control points have to move too, or they would no longer match the surface.
  for (OdGePoint3d& p : frame) p = m * p;
  return OdDbVertexMesh::transformBy(m);
}

OdResult OdDbPolygonMesh::explode(std::vector<OdDbEntityPtr>& into) const {
  const auto [m, n] = gridSize();
  if (m < 2 || n < 2) return eCannotExplodeEntity;
  // A closed direction has one more row of faces, from the last points back to the first. An open
  // grid of 4 by 3 gives 3 * 2 = 6 faces, one closed both ways 12. With only the first direction
  // closed, i = 3 and j = 0 give the corners 10, 11, 2, 1.
  for (int i = 0; i < m - !isClosed(); ++i)
    for (int j = 0; j < n - !isNClosed(); ++j) {
      const int here = i * n + 1, beside = (i + 1) % m * n + 1, j2 = (j + 1) % n;
      addFace(*this, points, {here + j, here + j2, beside + j2, beside + j}, into);
    }
  return eOk;
}

// --- faces

void OdDbPolyFaceMesh::appendLoop(const int* corners, int count, bool isHole) {
  // A loop is stored as its size and then its corners, up to the first 0: {5, 6, 7, 0} becomes 3,
  // 5, 6, 7. A hole has its size negated, here -3.
  const int* const end = std::find(corners, corners + count, 0);
  const int size = int(end - corners);
  loops_.push_back(isHole ? -size : size);
  loops_.insert(loops_.end(), corners, end);
}

static bool lookAlike(const OdDbEntity& a, const OdDbEntity& b) {
  return a.color() == b.color() && a.isVisible() == b.isVisible() && a.layerId() == b.layerId() &&
         a.transparency() == b.transparency() && a.rare().material == b.rare().material;
}

// Looks are kept as runs: an entry holds from its place in loops_ up to the next entry, and one
// without properties means the look of the mesh itself. Call this before appendLoop, since the
// current end of loops_ marks where the run starts.
void OdDbPolyFaceMesh::setFaceLook(const OdDbEntity& look) {
  const bool isOwn = !lookAlike(look, *this);
  const OdDbEntity* last = looks_.empty() ? nullptr : looks_.back().properties.get();
  // Nothing is added while the run goes on, nor for faces like the mesh before any other look has
  // occurred.
  if (isOwn ? last && lookAlike(look, *last) : !last) return;
  looks_.push_back({loops_.size(), nullptr});
  if (!isOwn) return;
  looks_.back().properties = odNew<OdDbFaceRecord>();
  looks_.back().properties->setPropertiesFrom(&look);
}

std::vector<OdDbPolyFaceMesh::Piece> OdDbPolyFaceMesh::cut(const std::vector<Loop>& face) const {
  const bool isWhole = face.size() == 1 && face[0].size <= 4;
  // A face of up to four corners is passed on unchanged, even if it names points that aren't
  // there; explode checks for that. Cutting reads the points, so then the corners must exist.
  const int last = isWhole ? kMaxPoints : std::min(points.size(), kMaxPoints);
  for (const Loop& loop : face)
    for (int i = 0; i < loop.size; ++i)
      if (std::abs(loop.corners[i]) > last) return {};  // damaged
  if (isWhole) {
    Piece whole{};
    std::copy_n(face[0].corners, face[0].size, whole.begin());
    return {whole};
  }
  std::vector<int> corners, sizes;
  OdGePoint3dArray places;
  for (const Loop& loop : face) {
    sizes.push_back(loop.size);
    corners.insert(corners.end(), loop.corners, loop.corners + loop.size);
  }
  for (const int corner : corners) places.append(points[std::abs(corner) - 1]);
  const std::vector<OdGe::CutCorner> triangles = OdGe::triangulate(places, sizes);
  std::vector<Piece> pieces(triangles.size() / 3);
  for (size_t i = 0; i < triangles.size(); ++i) {
    const auto [corner, edge] = triangles[i];
    // An edge from the outline keeps its visibility, while an edge made by the cutting is hidden.
    // A pentagon cut into three triangles has 9 edges, of which 5 can be seen and 4 are cuts. The
    // fourth corner of each piece stays 0.
    const bool isSeen = edge >= 0 && corners[size_t(edge)] > 0;
    pieces[i / 3][i % 3] = std::abs(corners[size_t(corner)]) * (isSeen ? 1 : -1);
  }
  return pieces;
}

void OdDbPolyFaceMesh::forEachPiece(
    const std::function<void(const Piece&, const OdDbEntity& look)>& each) const {
  std::vector<Loop> face;
  const auto finish = [&] {
    if (!face.empty())
      for (const Piece& piece : cut(face)) each(piece, face[0].look);
    face.clear();
  };
  forEachLoop([&](const Loop& loop) {
    // A loop that is no hole ends the face before it; holes join the face they follow. The last
    // face has no successor, hence the extra call at the end.
    if (!loop.isHole) finish();
    face.push_back(loop);
  });
  finish();
}

void OdDbPolyFaceMesh::takeVertex(const OdDbVertex& vertex) {
  const auto* face = dynamic_cast<const OdDbFaceRecord*>(&vertex);
  if (!face) {
    points.append(vertex.position());
    return;
  }
  Piece corners;
  for (int i = 0; i < 4; ++i) corners[size_t(i)] = face->getVertexAt(i);
  setFaceLook(*face);
  appendLoop(corners.data(), 4);
}

void OdDbPolyFaceMesh::makeVertices() {
  for (const OdGePoint3d& p : points) addVertex(odNew<OdDbPolyFaceMeshVertex>(), *this, p);
  forEachPiece([this](const Piece& corners, const OdDbEntity& look) {
    const auto face = odNew<OdDbFaceRecord>();
    for (int i = 0; i < 4; ++i) face->setVertexAt(i, corners[size_t(i)]);
    addVertex(face, look);
  });
}

void OdDbPolyFaceMesh::fields(OdDbFields& f) {
  // The faces are what remains of the vertex objects after the points: 14 ids and 8 points make 6.
  // This needs makeVertices to have run before saving. Counts that are read are dropped, as the
  // vertices themselves tell.
  int vertices = points.size(), faces = int(vertices_.ids.size()) - vertices;
  if (f.dxf()) odDbPolylineFields(f, "AcDbPolyFaceMesh", flags_);
  f.int16(71, vertices);
  f.int16(72, faces);
  if (f.dwg()) vertices_.referenceFields(f, false);
}

OdResult OdDbPolyFaceMesh::explode(std::vector<OdDbEntityPtr>& into) const {
  forEachPiece([&](const Piece& corners, const OdDbEntity& look) {
    const bool isThere = std::all_of(corners.begin(), corners.end(), [this](int corner) {
      return std::abs(corner) <= points.size();
    });
    // Pieces are filled from the front, so a third corner of 0 means fewer than three corners and
    // no face. Such pieces, and those with missing points, are passed over without an error.
    if (corners[2] && isThere) addFace(look, points, corners, into);
  });
  return eOk;
}
