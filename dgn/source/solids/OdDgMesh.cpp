#include "dgn/source/solids/OdDgMesh.h"

#include <array>
#include <map>

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgMatrix.h"

ODRX_DEFINE(OdDgMesh)
ODRX_DEFINE(OdDgMeshOfRows)
ODRX_DEFINE(OdDgMeshPointCloud)
ODRX_DEFINE(OdDgMeshTriangleList)
ODRX_DEFINE(OdDgMeshQuadList)
ODRX_DEFINE(OdDgMeshTriangleGrid)
ODRX_DEFINE(OdDgMeshQuadGrid)
ODRX_DEFINE(OdDgMeshFaceLoops)

namespace {
enum Kind {
  kFaces = 1,
  kPoints = 2,
  kNormalLists = 3,
  kNormals = 4,
  kTextureLists = 5,
  kTextures = 6,
  kDoubleColorLists = 7,
  kDoubleColors = 8,
  kColorLists = 11,
  kColors = 12,
  kNormalOfFace = 23,
  kColorOfFace = 27
};

OdSmartPtr<OdDgMatrixHeader> matrix(const OdDgMesh& mesh, int kind) {
  OdSmartPtr<OdDgMatrixHeader> found;
  mesh.components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    if (!found && e.isKindOf(OdDgMatrixHeader::rxClass()) &&
        static_cast<OdDgMatrixHeader&>(e).getKind() == kind)
      found = static_cast<OdDgMatrixHeader*>(&e);
  });
  return found;
}

template <class Data, class T>
void append(const OdDgMatrixHeader& from, std::vector<T>& to) {
  from.components()->forEach(kOdDgForRead, [&to](OdDgElement& e) {
    if (!e.isKindOf(Data::rxClass())) return;
    const std::vector<T>& part = static_cast<Data&>(e).getValues();
    to.insert(to.end(), part.begin(), part.end());
  });
}

template <class Data, class T>
void storeIn(OdDgMesh& mesh, const OdSmartPtr<OdDgMatrixHeader>& h, const std::vector<T>& values,
             uint32_t format) {
  if (values.empty()) return;
  // No entry is cut in two.
  const size_t most =
      Data::getMaxValueCount() - Data::getMaxValueCount() % size_t(h->getValuesPerEntry());
  for (size_t i = 0; i < values.size(); i += most) {
    const auto data = odNew<Data>();
    data->setFormat(format);
    data->getValuesForWrite().assign(values.begin() + long(i),
                                     values.begin() + long(std::min(values.size(), i + most)));
    data->setDeclaredCount(int32_t(data->getValues().size()));
    h->components()->append(data);
  }
  mesh.components()->append(h);
}

OdGePoint3dArray toPoints(const std::vector<double>& v) {
  OdGePoint3dArray points;
  for (size_t i = 0; i + 2 < v.size(); i += 3) points.append({v[i], v[i + 1], v[i + 2]});
  return points;
}
}  // namespace

void OdDgMesh::fields(OdDgFiler& f) {
  int32_t kind = getElementSubType();
  f.i32(kind);
}

OdDgElementPtr OdDgMesh::convertTo(bool is3d) const {
  if (is3dElement() == is3d) return this;
  const OdRxObjectPtr copy = clone();
  auto& other = static_cast<OdDgMesh&>(*copy);
  other.set3dElement(is3d);
  if (!is3d) other.transformBy(OdGeMatrix3d::projection({}, OdGeVector3d::kZAxis));
  return &other;
}

std::vector<int32_t> OdDgMesh::integers(int kind) const {
  std::vector<int32_t> values;
  if (const auto h = matrix(*this, kind)) append<OdDgMatrixIntegerData>(*h, values);
  return values;
}

std::vector<double> OdDgMesh::doubles(int kind, int valuesPerEntry, int* entriesPerRow) const {
  std::vector<double> values;
  const auto h = matrix(*this, kind);
  if (!h) return values;
  if (h->getValuesPerEntry() != valuesPerEntry || h->getEntriesPerRow() < 1)
    throw OdError(eInvalidInput);
  if (entriesPerRow) *entriesPerRow = h->getEntriesPerRow();
  append<OdDgMatrixDoubleData>(*h, values);
  return values;
}

void OdDgMesh::store(int kind, const std::vector<int32_t>& values, int usedBy) {
  const auto h = OdDgMatrixHeader::createObject();
  h->setKind(kind);
  h->setField4(usedBy ? 0 : -1);
  h->setField5(usedBy);
  storeIn<OdDgMatrixIntegerData>(*this, h, values, 0x1122);
}

void OdDgMesh::store(int kind, const std::vector<double>& values, int valuesPerEntry,
                     int entriesPerRow, int usedBy) {
  const auto h = OdDgMatrixHeader::createObject();
  h->setKind(kind);
  h->setValuesPerEntry(valuesPerEntry);
  h->setEntriesPerRow(entriesPerRow);
  h->setField5(usedBy);
  const uint32_t format = kind == kNormals ? 0x133 : kind == kTextures ? 0x21 : 0x31;
  storeIn<OdDgMatrixDoubleData>(*this, h, values, format);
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

std::vector<OdGePoint3dArray> OdDgMeshOfRows::getRows() const {
  int perRow = 0;
  std::vector<OdGePoint3dArray> rows;
  try {
    const OdGePoint3dArray points = toPoints(doubles(kPoints, 3, &perRow));
    if (points.isEmpty() || (pointsPerRow() && perRow != pointsPerRow())) return {};
    for (int i = 0; i + perRow <= points.size(); i += perRow) {
      rows.emplace_back();
      for (int k = 0; k < perRow; ++k) rows.back().append(points[i + k]);
    }
  } catch (const OdError&) {
    return {};
  }
  return rows;
}

void OdDgMeshOfRows::setRows(const std::vector<OdGePoint3dArray>& rows) {
  prepareWrite();
  const int perRow = rows.empty() ? 1 : rows[0].size();
  std::vector<double> values;
  for (const OdGePoint3dArray& row : rows) {
    if (row.size() != perRow || !perRow || (pointsPerRow() && perRow != pointsPerRow()))
      throw OdError(eInvalidInput);
    for (const OdGePoint3d& p : row) values.insert(values.end(), {p.x, p.y, p.z});
  }
  components()->eraseAll(OdDgMatrixHeader::rxClass());
  store(kPoints, values, 3, perRow, pointsPerRow() ? 1 : 0);
}

// In grids, the corners of a cell lie in two neighbouring rows.
template <class Each>
static void forEachCell(const OdDgMeshOfRows& mesh, const std::vector<OdGePoint3dArray>& rows,
                        Each each) {
  const int kind = mesh.getElementSubType();
  if (kind == 3 || kind == 4)
    for (const OdGePoint3dArray& row : rows) each(row);
  if (kind != 5 && kind != 6) return;
  for (int c = 0; c + 1 < (rows.empty() ? 0 : rows[0].size()); ++c)
    for (size_t r = 0; r + 1 < rows.size(); ++r) {
      const OdGePoint3d a = rows[r].at(c), b = rows[r].at(c + 1), d = rows[r + 1].at(c + 1),
                        e = rows[r + 1].at(c);
      if (kind == 6) {
        each(OdGePoint3dArray{a, b, d, e});
      } else {
        each(OdGePoint3dArray{a, b, d});
        each(OdGePoint3dArray{a, d, e});
      }
    }
}

OdResult OdDgMeshOfRows::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  if (getElementSubType() == OdDgKind::kPointCloud) return eCannotExplodeEntity;
  forEachCell(*this, getRows(),
              [&](const OdGePoint3dArray& corners) { into.push_back(shape(corners)); });
  return eOk;
}

bool OdDgMeshOfRows::worldDrawOwn(OdGiWorldDraw& draw) const {
  const std::vector<OdGePoint3dArray> rows = getRows();
  if (getElementSubType() == OdDgKind::kQuadGrid && !rows.empty()) {
    OdGePoint3dArray points;
    for (int c = 0; c < rows[0].size(); ++c)
      for (const OdGePoint3dArray& row : rows) points.append(row.at(c));
    draw.geometry().mesh(rows[0].size(), int(rows.size()), points.getPtr());
    return true;
  }
  OdGePoint3dArray points;
  std::vector<int> faces;
  forEachCell(*this, rows, [&](const OdGePoint3dArray& corners) {
    faces.push_back(corners.size());
    for (int i = 0; i < corners.size(); ++i) faces.push_back(points.size() + i);
    points.append(corners);
  });
  if (!faces.empty())
    draw.geometry().shell(points.size(), points.getPtr(), int(faces.size()), faces.data());
  return true;
}

OdResult OdDgMeshOfRows::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3dArray& row : getRows())
    for (const OdGePoint3d& p : row) extents.addPoint(p);
  return eOk;
}

// --- faces over common points

namespace {
using Entry = std::array<double, 3>;

// What vertices share, and for each vertex its place in that, from 1 on.
struct Table {
  std::vector<int32_t> lists;
  std::vector<Entry> entries;

  void add(const Entry& e) {
    const auto [it, isNew] = places_.emplace(e, int32_t(entries.size() + 1));
    if (isNew) entries.push_back(e);
    lists.push_back(it->second);
  }

 private:
  std::map<Entry, int32_t> places_;
};

// Lists of indices from 1 on, each with a zero behind it.
template <class Each>
void forEachIndex(const std::vector<int32_t>& lists, std::vector<std::vector<int32_t>> faces,
                  Each each) {
  size_t face = 0, vertex = 0;
  for (const int32_t v : lists) {
    if (v && face < faces.size() && vertex < faces[face].size()) each(face, vertex, v);
    ++vertex;
    if (!v && vertex > 1) ++face;
    if (!v) vertex = 0;
  }
}
}  // namespace

OdDgMeshFaceLoops::Faces OdDgMeshFaceLoops::getFaces() const {
  Faces f;
  try {
    f.points = toPoints(doubles(kPoints, 3));
    std::vector<std::vector<int32_t>> lists(1);
    for (const int32_t v : integers(kFaces)) {
      if (v)
        lists.back().push_back(v);
      else if (!lists.back().empty())
        lists.emplace_back();
    }
    if (lists.back().empty()) lists.pop_back();
    for (const std::vector<int32_t>& list : lists) {
      f.loops.emplace_back();
      for (const int32_t v : list) {
        FaceVertex vertex;
        vertex.pointIndex = int(std::min<int64_t>(std::abs(int64_t(v)) - 1, INT32_MAX));
        vertex.edgeVisible = v > 0;
        f.loops.back().push_back(vertex);
      }
    }

    // What a vertex has besides, by its own list or, in some files, by one index for each face.
    const auto read = [&](int listKind, int faceKind, const std::vector<double>& table, int size,
                          auto set) {
      if (table.empty()) return false;
      const auto take = [&](FaceVertex& v, int32_t index) {
        const uint64_t at = (uint64_t(std::abs(int64_t(index))) - 1) * uint64_t(size);
        if (at + uint64_t(size) <= table.size()) set(v, &table[size_t(at)], index < 0 ? -1.0 : 1.0);
      };
      const std::vector<int32_t> own = integers(listKind);
      forEachIndex(own, lists, [&](size_t face, size_t vertex, int32_t index) {
        take(f.loops[face][vertex], index);
      });
      if (!own.empty()) return true;
      const std::vector<int32_t> each = faceKind ? integers(faceKind) : std::vector<int32_t>();
      for (size_t i = 0; i < f.loops.size(); ++i)
        for (FaceVertex& v : f.loops[i])
          if (faceKind && i < each.size() && each[i])
            take(v, each[i]);
          else if (!faceKind)
            take(v, v.pointIndex + 1);
      return true;
    };
    const std::vector<int32_t> colors = integers(kColors);
    f.useColorIndices =
        read(kColorLists, kColorOfFace, {colors.begin(), colors.end()}, 1,
             [](FaceVertex& v, const double* c, double) { v.colorIndex = int(*c); });
    f.useDoubleColors = read(kDoubleColorLists, kColorOfFace, doubles(kDoubleColors, 3), 3,
                             [](FaceVertex& v, const double* c, double) {
                               v.doubleColor = {c[0], c[1], c[2]};
                             });
    f.useNormals = read(kNormalLists, kNormalOfFace, doubles(kNormals, 3), 3,
                        [](FaceVertex& v, const double* n, double sign) {
                          v.normal = OdGeVector3d(n[0], n[1], n[2]) * sign;
                        });
    f.useTextureParams = read(kTextureLists, 0, doubles(kTextures, 2), 2,
                              [](FaceVertex& v, const double* p, double) {
                                v.textureParam = {p[0], p[1]};
                              });
  } catch (const OdError&) {
    return {};
  }
  const auto isImpossible = [&f](const std::vector<FaceVertex>& loop) {
    return std::any_of(loop.begin(), loop.end(),
                       [&f](const FaceVertex& v) { return v.pointIndex >= f.points.size(); });
  };
  f.loops.erase(std::remove_if(f.loops.begin(), f.loops.end(), isImpossible), f.loops.end());
  return f;
}

void OdDgMeshFaceLoops::setFaces(const Faces& f) {
  prepareWrite();
  std::vector<int32_t> faces;
  std::vector<double> points;
  Table colors, doubleColors, normals, textures;
  const auto element = double(getColorIndex());
  for (const std::vector<FaceVertex>& loop : f.loops) {
    for (const FaceVertex& v : loop) {
      if (v.pointIndex < 0 || v.pointIndex >= f.points.size()) throw OdError(eInvalidInput);
      faces.push_back(v.edgeVisible ? v.pointIndex + 1 : -v.pointIndex - 1);
      colors.add({v.colorIndex < 0 ? element : double(v.colorIndex)});
      doubleColors.add({v.doubleColor.x, v.doubleColor.y, v.doubleColor.z});
      normals.add({v.normal.x, v.normal.y, v.normal.z});
      textures.add({v.textureParam.x, v.textureParam.y});
    }
    faces.push_back(0);
    for (Table* t : {&colors, &doubleColors, &normals, &textures}) t->lists.push_back(0);
  }
  for (const OdGePoint3d& p : f.points) points.insert(points.end(), {p.x, p.y, p.z});

  components()->eraseAll(OdDgMatrixHeader::rxClass());
  store(kFaces, faces, 0);
  store(kPoints, points, 3, 1, kFaces);
  if (f.useColorIndices) {
    std::vector<int32_t> table;
    for (const Entry& e : colors.entries) table.push_back(int32_t(uint32_t(e[0])));
    store(kColorLists, colors.lists, 0);
    store(kColors, table, kColorLists);
  }
  const auto storeTable = [this](const Table& t, int lists, int kind, size_t size, int usedBy) {
    std::vector<double> values;
    for (const Entry& e : t.entries) values.insert(values.end(), e.begin(), e.begin() + long(size));
    store(lists, t.lists, 0);
    store(kind, values, int(size), 1, usedBy);
  };
  if (f.useDoubleColors)
    storeTable(doubleColors, kDoubleColorLists, kDoubleColors, 3, kDoubleColorLists);
  if (f.useNormals) storeTable(normals, kNormalLists, kNormals, 3, kFaces);
  if (f.useTextureParams) storeTable(textures, kTextureLists, kTextures, 2, kTextureLists);
}

OdResult OdDgMeshFaceLoops::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const Faces f = getFaces();
  for (const std::vector<FaceVertex>& loop : f.loops) {
    OdGePoint3dArray corners;
    for (const FaceVertex& v : loop) corners.append(f.points.at(v.pointIndex));
    if (corners.size() > 2) into.push_back(shape(corners));
  }
  return eOk;
}

bool OdDgMeshFaceLoops::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits(), true);
  const Faces f = getFaces();
  std::vector<int> list;
  OdGiEdgeData edges;
  OdGiFaceData faces;
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const auto level = getLevelId().open<OdDgLevelTableRecord>();
  for (const std::vector<FaceVertex>& loop : f.loops) {
    list.push_back(int(loop.size()));
    for (const FaceVertex& v : loop) {
      list.push_back(v.pointIndex);
      edges.visibilities.push_back(v.edgeVisible);
    }
    OdCmColor color = draw.subEntityTraits().get().color;
    const FaceVertex& first = loop.front();
    const auto byte = [](double c) { return int(std::clamp(c, 0.0, 1.0) * 255); };
    if (f.useColorIndices && first.colorIndex >= 0 && context)
      context->resolveColor(uint32_t(first.colorIndex), color, level.get());
    else if (f.useDoubleColors && first.doubleColor.x >= 0)
      color = OdCmColor::rgb(byte(first.doubleColor.x), byte(first.doubleColor.y),
                             byte(first.doubleColor.z));
    if (f.useColorIndices || f.useDoubleColors) faces.trueColors.push_back(color.value());
  }
  if (!list.empty())
    draw.geometry().shell(f.points.size(), f.points.getPtr(), int(list.size()), list.data(), &edges,
                          &faces);
  return true;
}

OdResult OdDgMeshFaceLoops::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  for (const OdGePoint3d& p : getFaces().points) extents.addPoint(p);
  return eOk;
}

bool OdDgMeshFaceLoops::hasFaceColors() const {
  const Faces faces = getFaces();
  return faces.useColorIndices || faces.useDoubleColors;
}
