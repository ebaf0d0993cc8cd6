/*
 * Translates between the stored form of a mesh with free faces and the vertex records that callers
 * edit. Stored faces are lists of signed numbers counted from 1, and colours, normals and texture
 * parameters lie in tables that further lists point into. Loading spreads the table entries over
 * the vertices, and storing gathers equal ones again. Edits go through prepareChange() and stay in
 * faces_ until the base class stores them, while setFaces() stores at once. Drawing and exploding
 * work from the decoded faces.
 */
#include <array>
#include <map>

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgMeshStorage.h"
#include "dgn/source/solids/SolidDrawing.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgMeshFaceLoops)

using namespace OdDgMeshStorage;

namespace {

using Face = OdDgMeshFaceLoops::Face;
using Vertex = OdDgMeshFaceLoops::VertexRecord;

// Stored numbers count from 1 and may carry a sign: 5 and -5 both give 4. Zero wraps round to the
// largest size_t and so fails the range tests of the callers. The 64-bit step keeps abs() defined
// for the smallest int32_t.
size_t placeOf(int32_t index) { return size_t(std::abs(int64_t(index)) - 1); }

// For each vertex its place in a table: by lists of their own, else by one index for each face.
IndexLists readPlaces(const OdDgElement& mesh, const IndexLists& faces, Role lists, Role perFace) {
  IndexLists places = readIndexLists(mesh, lists);
  if (!places.empty()) return places;
  if (perFace == kNone) return faces;  // the table runs along with the points
  const std::vector<int32_t> each = readPerFaceValues(mesh, perFace);
  // The index of the face is repeated for its vertices: 3 on a face of four corners gives 3, 3, 3,
  // 3. An index of 0 gives an empty list, which leaves the vertices at their defaults.
  for (size_t i = 0; i < std::min(each.size(), faces.size()); ++i)
    places.emplace_back(each[i] ? faces[i].size() : 0, each[i]);
  return places;
}

template <class Each>
void forEachVertex(std::vector<Face>& loops, const IndexLists& places, Each each) {
  // Stops at the shorter side on both levels, so vertices without a place keep the defaults of
  // VertexRecord.
  for (size_t face = 0; face < std::min(loops.size(), places.size()); ++face)
    for (size_t i = 0; i < std::min(loops[face].size(), places[face].size()); ++i)
      each(loops[face][i], places[face][i]);
}

// A colour that the table doesn't have is its first.
bool readColors(const OdDgElement& mesh, const IndexLists& faces, std::vector<Face>& loops) {
  const std::vector<int32_t> table = readIntTable(mesh, kColors);
  if (table.empty()) return false;
  forEachVertex(loops, readPlaces(mesh, faces, kColorLists, kColorOfFace),
                [&table](Vertex& v, int32_t index) {
                  // Entry 0 exists because an empty table has returned above.
                  v.colorIndex = table[placeOf(index) < table.size() ? placeOf(index) : 0];
                });
  return true;
}

bool readDoubleColors(const OdDgElement& mesh, const IndexLists& faces, std::vector<Face>& loops) {
  const std::vector<double> table = readDoubleTable(mesh, kDoubleColors, 3);
  // One whole triple is needed, because entry 0 is the fallback below.
  if (table.size() < 3) return false;
  forEachVertex(loops, readPlaces(mesh, faces, kDoubleColorLists, kColorOfFace),
                [&table](Vertex& v, int32_t index) {
                  // Index 2 starts at 3 and takes the numbers 3, 4 and 5 of the table.
                  const size_t at = placeOf(index) < table.size() / 3 ? 3 * placeOf(index) : 0;
                  v.doubleColor = {table[at], table[at + 1], table[at + 2]};
                });
  return true;
}

bool readNormals(const OdDgElement& mesh, const IndexLists& faces, std::vector<Face>& loops) {
  const std::vector<double> table = readDoubleTable(mesh, kNormals, 3);
  if (table.empty()) return false;
  forEachVertex(loops, readPlaces(mesh, faces, kNormalLists, kNormalOfFace),
                [&table](Vertex& v, int32_t index) {
                  // Unlike a colour, a normal that the table doesn't have leaves the default, the
                  // Z axis.
                  if (placeOf(index) >= table.size() / 3) return;
                  const double* n = &table[3 * placeOf(index)];
                  // A negative index means the opposite of the stored normal.
                  v.normal = OdGeVector3d(n[0], n[1], n[2]) * (index < 0 ? -1 : 1);
                });
  return true;
}

bool readTextures(const OdDgElement& mesh, const IndexLists& faces, std::vector<Face>& loops) {
  const std::vector<double> table = readDoubleTable(mesh, kTextures, 2);
  if (table.empty()) return false;
  // Textures have no index for each face. Without lists of their own they use the face lists,
  // whose sign tells about the edge and is dropped by placeOf().
  forEachVertex(loops, readPlaces(mesh, faces, kTextureLists, kNone),
                [&table](Vertex& v, int32_t index) {
                  if (placeOf(index) >= table.size() / 2) return;
                  v.textureParam = {table[2 * placeOf(index)], table[2 * placeOf(index) + 1]};
                });
  return true;
}

// Writes for each vertex the place of its entry in a table, which has each entry once.
template <class EntryOf>
auto writePlaces(OdDgElement& mesh, const std::vector<Face>& loops, Role role, EntryOf entryOf) {
  using Entry = decltype(entryOf(Vertex()));
  // Maps each distinct entry to its number, counted from 1 in the order of first use.
  std::map<Entry, int32_t> known;
  std::vector<typename Entry::value_type> table;
  IndexLists places;
  for (const Face& loop : loops) {
    places.emplace_back();
    for (const Vertex& v : loop) {
      // An entry already known keeps its number, and the new one offered here is ignored. Entries
      // A, B, A give the places 1, 2, 1 and a table of A and B, laid out flat.
      const auto [it, isNew] = known.emplace(entryOf(v), int32_t(known.size() + 1));
      if (isNew) table.insert(table.end(), it->first.begin(), it->first.end());
      places.back().push_back(it->second);
    }
  }
  writeIndexLists(mesh, places, role);
  return table;
}

std::array<double, 3> entryOf(const OdGeVector3d& v) { return {v.x, v.y, v.z}; }

// A face without vertices passes.
bool fits(const Face& face, const OdGePoint3dArray& points) {
  return std::all_of(face.begin(), face.end(), [&points](const Vertex& v) {
    return v.pointIndex >= 0 && v.pointIndex < points.size();
  });
}

}  // namespace

// --- the components

void OdDgMeshFaceLoops::loadFromChildren() const {
  // Filled in place: load() has cleared it before, and clears it again if an error is raised
  // halfway.
  Faces& f = faces_;
  f.points = readPoints(*this);
  const IndexLists lists = readIndexLists(*this, kFaces);
  if (f.points.isEmpty() && !lists.empty()) throw OdError(eWrongDatabase);
  for (const std::vector<int32_t>& list : lists) {
    Face& face = f.loops.emplace_back(list.size());
    for (size_t i = 0; i < list.size(); ++i) {
      // A stored 0 ends up as an index outside the points, so its face is removed below.
      face[i].pointIndex = int(placeOf(list[i]));
      face[i].edgeVisible = list[i] > 0;
    }
  }
  f.useColorIndices = readColors(*this, lists, f.loops);
  // Double colours are read only if there are no colour indices, so at most one of the two flags
  // is set.
  f.useDoubleColors = !f.useColorIndices && readDoubleColors(*this, lists, f.loops);
  f.useNormals = readNormals(*this, lists, f.loops);
  f.useTextureParams = readTextures(*this, lists, f.loops);

  const auto isImpossible = [&f](const Face& face) { return !fits(face, f.points); };
  // Impossible faces may go only now. The tables are matched to the faces by position, and an
  // earlier removal would give the later faces the values of their neighbours.
  f.loops.erase(std::remove_if(f.loops.begin(), f.loops.end(), isImpossible), f.loops.end());
  if (f.loops.size() < lists.size() || (lists.empty() && !f.points.isEmpty()))
    warnOfDamage(*this, "A mesh is damaged: faces are missing, or have corners that aren't there");
}

void OdDgMeshFaceLoops::storeToChildren() {
  const Faces& f = faces_;
  IndexLists lists;
  for (const Face& loop : f.loops) {
    lists.emplace_back();
    // Counting from 1 lets point 0 carry a sign too. Point 4 is written as 5 if its edge is
    // visible and as -5 if it is hidden.
    for (const Vertex& v : loop)
      lists.back().push_back(v.edgeVisible ? v.pointIndex + 1 : -v.pointIndex - 1);
  }
  writeIndexLists(*this, lists, kFaces);
  writePoints(*this, f.points, 1, kFaces);
  if (f.useColorIndices) {
    const auto color = [this](const Vertex& v) {
      // The table has no entry for "the element's", so the present colour of the element is
      // written. After the next load the vertex has that index as its own.
      return std::array{v.colorIndex < 0 ? int32_t(getColorIndex()) : v.colorIndex};
    };
    writeIntTable(*this, writePlaces(*this, f.loops, kColorLists, color), kColors, kColorLists);
  } else if (f.useDoubleColors) {
    // An unset colour is stored with its -1 values, which faceColors() recognises after loading.
    const auto color = [](const Vertex& v) { return entryOf(v.doubleColor); };
    writeDoubleTable(*this, writePlaces(*this, f.loops, kDoubleColorLists, color), kDoubleColors, 3,
                     kDoubleColorLists);
  }
  if (f.useNormals) {
    const auto normal = [](const Vertex& v) { return entryOf(v.normal); };
    writeDoubleTable(*this, writePlaces(*this, f.loops, kNormalLists, normal), kNormals, 3, kFaces);
  }
  if (f.useTextureParams) {
    const auto uv = [](const Vertex& v) { return std::array{v.textureParam.x, v.textureParam.y}; };
    writeDoubleTable(*this, writePlaces(*this, f.loops, kTextureLists, uv), kTextures, 2,
                     kTextureLists);
  }
}

void OdDgMeshFaceLoops::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgMesh::copySymbologyTo(v);
  // The visitor works on the stored table, so pending changes must be in it first. Afterwards the
  // decoded indices may be out of date, hence the forget() at the end.
  storeChanges();
  changeIntTable(*this, kColors, [&v](int32_t& stored) {
    auto index = uint32_t(stored);
    v.color(index);
    stored = int32_t(index);
  });
  forget();
}

// --- points and faces

const OdDgMeshFaceLoops::Faces& OdDgMeshFaceLoops::getFaces() const {
  load();
  return faces_;
}

void OdDgMeshFaceLoops::setFaces(const Faces& faces) {
  // The faces are checked against the points that come with them, before the mesh is touched.
  for (const Face& face : faces.loops)
    if (!fits(face, faces.points)) throw OdError(eInvalidInput);
  prepareWrite();
  faces_ = faces;
  replaceArrays();
}

OdGePoint3d OdDgMeshFaceLoops::getPoint(uint32_t index) const {
  if (index >= getNumberOfPoints()) throw OdError(eInvalidInput);
  return faces_.points.at(int(index));
}

uint32_t OdDgMeshFaceLoops::addPoint(const OdGePoint3d& point) {
  prepareChange();
  faces_.points.append(point);
  // The pending change keeps load() from decoding again, so this counts the new point.
  return getNumberOfPoints() - 1;
}

Face OdDgMeshFaceLoops::getFace(uint32_t index) const {
  if (index >= getNumberOfFaces()) throw OdError(eInvalidInput);
  return faces_.loops[index];
}

void OdDgMeshFaceLoops::setFace(uint32_t index, const Face& face) {
  // The order matters: getNumberOfFaces() loads the arrays, and only then does faces_.points hold
  // what the corners are checked against.
  if (index >= getNumberOfFaces() || !fits(face, faces_.points)) throw OdError(eInvalidInput);
  prepareChange();
  faces_.loops[index] = face;
}

uint32_t OdDgMeshFaceLoops::addFace(const Face& face) {
  if (!fits(face, getFaces().points)) throw OdError(eInvalidInput);
  prepareChange();
  faces_.loops.push_back(face);
  return getNumberOfFaces() - 1;
}

void OdDgMeshFaceLoops::setUseColorIndices(bool on) {
  prepareChange();
  // Goes on only when the switch turns from off to on. Switching on twice keeps the colours
  // already set, and switching off leaves the double colours alone.
  if (std::exchange(faces_.useColorIndices, on) || !on) return;
  faces_.useDoubleColors = false;
  for (Face& face : faces_.loops)
    for (Vertex& v : face) v.colorIndex = int(getColorIndex());
}

void OdDgMeshFaceLoops::setUseDoubleColors(bool on) {
  prepareChange();
  // The database is tested first, so that without one the flag isn't changed.
  if (!database() || std::exchange(faces_.useDoubleColors, on) || !on) return;
  faces_.useColorIndices = false;
  const OdGiContextForDgDatabase context(database());
  OdCmColor own;
  context.resolveColor(getColorIndex(), own, openLevelIn(&context));
  // A colour that is still an index is looked up in the table of the database, with the index
  // limited to 0 to 255.
  if (own.method() == OdCmColor::kByDgnIndex) own = getColorByIndex(database(), own.value() & 0xFF);
  // Brings the bytes into the range from 0 to 1: 51 becomes 0.2.
  for (Face& face : faces_.loops)
    for (Vertex& v : face) v.doubleColor = OdGeVector3d(own.red(), own.green(), own.blue()) / 255;
}

void OdDgMeshFaceLoops::setUseNormals(bool on) {
  prepareChange();
  // The normals themselves stay as they are, so vertices that were never given one have the Z
  // axis.
  faces_.useNormals = on;
}

// --- drawing

OdResult OdDgMeshFaceLoops::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const Faces& f = getFaces();
  for (const Face& loop : f.loops) {
    OdGePoint3dArray corners;
    for (const Vertex& v : loop) corners.append(f.points.at(v.pointIndex));
    // Fewer than three corners enclose nothing and are passed over.
    if (corners.size() > 2) into.push_back(shape(corners));
  }
  return eOk;
}

// A face has the colour of its first vertex, unless a plot style tells that of the whole mesh.
OdGiFaceData OdDgMeshFaceLoops::faceColors(OdGiWorldDraw& draw) const {
  const OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const auto* plot = plotStyleContextFromTraits(traits);
  const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(*this) : nullptr;
  OdCmColor color;
  // Empty data leaves the shell with the colour of the traits. hasFaceColors() also loads the
  // arrays that are read directly below.
  if (!hasFaceColors() || (entry && applyPlotStyleColor(color, *entry))) return {};

  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const auto level = openLevelIn(context);
  // Cuts off the fraction: 0.5 gives 127.
  const auto byte = [](double c) { return int(std::clamp(c, 0.0, 1.0) * 255); };
  OdGiFaceData data;
  for (const Face& loop : faces_.loops) {
    // worldDrawOwn() leaves out empty faces as well. A colour for one of them would shift those of
    // the faces after it.
    if (loop.empty()) continue;
    // Stays in force if the vertex has no colour of its own, or if an index can't be resolved for
    // want of a context.
    color = traits.get().color;
    const OdGeVector3d& rgb = loop[0].doubleColor;
    if (faces_.useColorIndices && loop[0].colorIndex >= 0 && context)
      context->resolveColor(uint32_t(loop[0].colorIndex), color, level);
    else if (faces_.useDoubleColors && rgb.x >= 0)
      color = OdCmColor::rgb(byte(rgb.x), byte(rgb.y), byte(rgb.z));
    data.trueColors.push_back(color.value());
  }
  return data;
}

bool OdDgMeshFaceLoops::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits(), true);
  setCentredMapper(*this, draw);
  const Faces& f = getFaces();
  std::vector<int> list;
  OdGiEdgeData edges;
  for (const Face& loop : f.loops) {
    // The count opens each face in the list. An empty face adds neither a count nor edges, so
    // list, edges and colours stay in step.
    if (!loop.empty()) list.push_back(int(loop.size()));
    for (const Vertex& v : loop) {
      list.push_back(v.pointIndex);
      edges.visibilities.push_back(v.edgeVisible);
    }
  }
  const OdGiFaceData colors = faceColors(draw);
  if (!list.empty())
    draw.geometry().shell(f.points.size(), f.points.getPtr(), int(list.size()), list.data(), &edges,
                          &colors);
  return true;
}

OdResult OdDgMeshFaceLoops::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = {};
  // Points that no face uses count too.
  for (const OdGePoint3d& p : getFaces().points) extents.addPoint(p);
  return eOk;
}
