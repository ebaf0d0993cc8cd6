/*
 * Keeps meshes as decoded arrays over child components and moves data between the two. Reading
 * goes through load(), which decodes when the list of components differs from the one noted in
 * loadedFrom_. Edits set isChanged_, which makes the arrays the valid copy until storeChanges()
 * writes them back and forget() drops them. The row-based kinds share one array of rows, and the
 * lists and grids below them turn it into shapes or drawn faces.
 */
#include "dgn/source/solids/OdDgMesh.h"

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/OdDgMeshStorage.h"
#include "dgn/source/solids/SolidDrawing.h"

ODRX_DEFINE(OdDgMesh)
ODRX_DEFINE(OdDgMeshOfRows)
ODRX_DEFINE(OdDgMeshPointCloud)
ODRX_DEFINE(OdDgMeshList)
ODRX_DEFINE(OdDgMeshTriangleList)
ODRX_DEFINE(OdDgMeshQuadList)
ODRX_DEFINE(OdDgMeshGrid)
ODRX_DEFINE(OdDgMeshTriangleGrid)
ODRX_DEFINE(OdDgMeshQuadGrid)

void OdDgMesh::fields(OdDgFiler& f) {
  int32_t kind = getElementSubType();
  f.i32(kind);
  if (!f.reading()) return;
  // Must come before forget(), which does nothing while changes are pending.
  isChanged_ = false;
  forget();
}

// --- the decoded arrays

void OdDgMesh::load() const {
  // Pending changes are newer than the components, so decoding now would lose them. After forget()
  // the optional is empty and equals no list, not even an empty one.
  if (isChanged_ || loadedFrom_ == components()->ids()) return;
  // Noted before decoding, so that a damaged mesh isn't decoded and warned about again until its
  // components change or forget() runs.
  loadedFrom_ = components()->ids();
  isDamaged_ = false;
  clearArrays();
  try {
    if (!loadedFrom_->empty()) loadFromChildren();
  } catch (const OdError&) {
    isDamaged_ = true;
    clearArrays();
    warnOfDamage(*this, "A mesh is damaged and left out: its points or faces can't be read");
  }
}

void OdDgMesh::prepareChange() {
  prepareWrite();
  // Loading has to happen before isChanged_ is set, since load() returns at once after that. The
  // damage check then keeps the emptied arrays from replacing the components.
  load();
  if (isDamaged_) throw OdError(eWrongDatabase);
  isChanged_ = true;
}

void OdDgMesh::replaceArrays() {
  // Nothing is loaded first, so even a damaged mesh can be given new arrays.
  isChanged_ = true;
  storeChanges();
}

void OdDgMesh::storeChanges() {
  if (!isChanged_) return;
  OdDgMeshStorage::eraseArrays(*this);
  storeToChildren();
  // Cleared only after the writing: if a component closes meanwhile, onChildClosed() calls
  // forget(), which spares the arrays as long as this is set. The forget() below needs it cleared.
  isChanged_ = false;
  forget();
}

void OdDgMesh::forget() {
  if (isChanged_) return;
  loadedFrom_.reset();
  clearArrays();
}

// The components move next.
OdResult OdDgMesh::transformByOwn(const OdGeMatrix3d&) {
  // Pending changes have to reach the components to be moved with them. The decoded arrays are
  // dropped even if nothing was pending, as they hold the old positions.
  storeChanges();
  forget();
  return eOk;
}

OdDgElementPtr OdDgMesh::convertTo(bool is3d) const {
  if (is3dElement() == is3d) return this;
  const OdRxObjectPtr copy = clone();
  auto& other = static_cast<OdDgMesh&>(*copy);
  other.set3dElement(is3d);
  // Going to 2D flattens the copy along Z; going to 3D leaves its points as they are.
  if (!is3d) other.transformBy(OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis));
  return &other;
}

OdDgElementPtr OdDgMesh::shape(const OdGePoint3dArray& corners) const {
  const auto e = OdDgShape3d::createObject();
  e->setVertices(corners);
  if (!corners.isEmpty() && !corners.last().isEqualTo(corners.first()))
    e->addVertex(corners.first());
  e->copySymbologyFrom(*this);
  e->setElementClass(getElementClass());
  return e.get();
}

// --- points in rows

void OdDgMeshOfRows::loadFromChildren() const {
  int length = 0;
  const OdGePoint3dArray points = OdDgMeshStorage::readPoints(*this, &length);
  if (points.size() < length || (pointsPerRow() && length != pointsPerRow()))
    throw OdError(eWrongDatabase);
  // An incomplete row at the end is dropped: 10 points in rows of 4 give two rows, and the last
  // two points are left out.
  for (int first = 0; points.size() - first >= length; first += length) {
    OdGePoint3dArray& row = rows_.emplace_back(length);
    std::copy_n(points.begin() + first, length, row.begin());
  }
}

void OdDgMeshOfRows::storeToChildren() {
  if (rows_.empty()) return;
  OdGePoint3dArray points;
  for (const OdGePoint3dArray& row : rows_) points.append(row);
  OdDgMeshStorage::writePoints(*this, points, rows_[0].size(),
                               pointsPerRow() ? OdDgMeshStorage::kFaces : OdDgMeshStorage::kNone);
}

const OdDgMeshOfRows::Rows& OdDgMeshOfRows::getRows() const {
  load();
  return rows_;
}

void OdDgMeshOfRows::setRows(const Rows& rows) {
  // Checked before anything is touched, so a refusal leaves the mesh as it was. Empty rows are
  // refused because later code takes the first point of a row; an empty list of rows is accepted
  // and empties the mesh.
  for (const OdGePoint3dArray& row : rows)
    if (row.isEmpty() || row.size() != (pointsPerRow() ? pointsPerRow() : rows[0].size()))
      throw OdError(eInvalidInput);
  prepareWrite();
  rows_ = rows;
  replaceArrays();
}

const OdGePoint3dArray& OdDgMeshOfRows::rowAt(uint32_t index) const {
  // getRows() loads, so rows_ is current in the next line.
  if (index >= getRows().size()) throw OdError(eInvalidInput);
  return rows_[index];
}

OdResult OdDgMeshOfRows::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3dArray& row : getRows())
    for (const OdGePoint3d& p : row) extents.addPoint(p);
  return eOk;
}

// --- clouds

uint32_t OdDgMeshPointCloud::getNumberOfPoints() const {
  return getRows().empty() ? 0 : uint32_t(getRows().size()) * uint32_t(rowAt(0).size());
}

OdGePoint3d OdDgMeshPointCloud::getPoint(uint32_t index) const {
  // For an empty cloud rowAt(0) raises the error before the division. With rows of 4, index 6 is
  // point 2 of row 1.
  const auto length = uint32_t(rowAt(0).size());
  return rowAt(index / length)[int(index % length)];
}

OdResult OdDgMeshPointCloud::getGeomExtentsInPlaneOwn(OdDgElementId view,
                                                      OdGeExtents3d& extents) const {
  extents = {};
  return view.isNull() ? getGeomExtentsOwn(extents) : eOk;
}

// --- lists

OdResult OdDgMeshList::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  for (const OdGePoint3dArray& corners : getRows()) into.push_back(shape(corners));
  return eOk;
}

bool OdDgMeshList::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits(), true);
  const OdGiSavedTraits saved(draw.subEntityTraits());
  fillWhereShaded(draw);
  for (const OdGePoint3dArray& corners : getRows()) {
    // The ring is closed on a copy, since the rows hold each corner once.
    OdGePoint3dArray closed = corners;
    closed.append(corners.first());
    draw.geometry().polygon(closed.size(), closed.getPtr());
  }
  return true;
}

// --- grids

uint32_t OdDgMeshGrid::getNumberOfColumns() const {
  return getRows().empty() ? 0 : uint32_t(rowAt(0).size());
}

OdGePoint3d OdDgMeshGrid::getPoint(uint32_t row, uint32_t column) const {
  if (column >= getNumberOfColumns()) throw OdError(eInvalidInput);
  return rowAt(row)[int(column)];
}

OdGePoint3dArray OdDgMeshGrid::pointsByColumns() const {
  OdGePoint3dArray points;
  // Puts the point of a row and column at column * rows + row, the numbering that faceList() and
  // the mesh call rely on.
  for (int column = 0; column < int(getNumberOfColumns()); ++column)
    for (const OdGePoint3dArray& row : getRows()) points.append(row[column]);
  return points;
}

std::vector<int> OdDgMeshGrid::faceList() const {
  const int rows = int(getNumberOfRows()), columns = int(getNumberOfColumns());
  std::vector<int> faces;
  for (int column = 0; column + 1 < columns; ++column)
    for (int row = 0; row + 1 < rows; ++row) {
      // With 2 rows and 3 columns the first cell has here = 0 and beside = 2. It gives the quad 0,
      // 2, 3, 1, or the triangles 0, 2, 3 and 0, 3, 1.
      const int here = column * rows + row, beside = here + rows;
      if (halvesCells())
        faces.insert(faces.end(), {3, here, beside, beside + 1, 3, here, beside + 1, here + 1});
      else
        faces.insert(faces.end(), {4, here, beside, beside + 1, here + 1});
    }
  return faces;
}

OdResult OdDgMeshGrid::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  if (getRows().empty()) return eCannotExplodeEntity;
  const OdGePoint3dArray points = pointsByColumns();
  const std::vector<int> faces = faceList();
  // Each face is a count followed by that many indices, so the step is one more than the count.
  for (auto at = faces.begin(); at != faces.end(); at += 1 + *at) {
    OdGePoint3dArray corners;
    for (int i = 1; i <= *at; ++i) corners.append(points[at[i]]);
    into.push_back(shape(corners));
  }
  return eOk;
}

bool OdDgMeshGrid::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (getRows().empty()) return true;
  const OdDgContextSymbologyFix fix(draw.subEntityTraits(), true);
  const OdGePoint3dArray points = pointsByColumns();
  // The points run column by column, so the columns are passed as the outer count. Halved cells
  // need explicit faces, and a single row or column has none.
  if (!halvesCells())
    draw.geometry().mesh(int(getNumberOfColumns()), int(getNumberOfRows()), points.getPtr());
  else if (const std::vector<int> faces = faceList(); !faces.empty())
    draw.geometry().shell(points.size(), points.getPtr(), int(faces.size()), faces.data());
  return true;
}
