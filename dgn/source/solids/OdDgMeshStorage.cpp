/*
 * Keeps each array of a mesh as a matrix header whose child pieces hold the values. Readers take
 * the first matrix of a role and join its pieces into one vector, from which lists, tables or
 * points are then built. Writers fill a new header and append it to the mesh without looking for
 * one of the same role, so eraseArrays has to run first where arrays are replaced. changeIntTable
 * alters the values of a matrix that is already there.
 */
#include "dgn/source/solids/OdDgMeshStorage.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgMatrix.h"

namespace OdDgMeshStorage {

namespace {

using HeaderPtr = OdSmartPtr<OdDgMatrixHeader>;

// What the pieces tell of their numbers.
constexpr uint32_t kIndexFormat = 0x1122, kPointFormat = 0x31, kNormalFormat = 0x133,
                   kTextureFormat = 0x21;

// Indexes are in a matrix that nothing points into.
HeaderPtr findMatrix(const OdDgElement& mesh, Role role, bool holdsIndexes) {
  HeaderPtr found;
  mesh.components()->forEachOf<OdDgMatrixHeader>(kOdDgForRead, [&](OdDgMatrixHeader& h) {
    // With holdsIndexes, a matrix of the right role that names a user is passed over, so the
    // search goes on to the next one.
    if (!found && h.getKind() == role && !(holdsIndexes && h.getUsedByKind())) found = &h;
  });
  return found;
}

// A null matrix gives an empty vector, which is how an absent array comes to read as empty.
std::vector<int32_t> integersOf(const OdDgMatrixHeader* matrix) {
  std::vector<int32_t> all;
  if (matrix)
    matrix->components()->forEachOf<OdDgMatrixIntegerData>(
        kOdDgForRead, [&all](OdDgMatrixIntegerData& piece) {
          // Piece borders vanish here, so an index list that append cut between two pieces reads
          // whole again.
          all.insert(all.end(), piece.getValues().begin(), piece.getValues().end());
        });
  return all;
}

std::vector<double> doublesOf(const OdDgMatrixHeader* matrix) {
  return matrix ? matrix->getDoubles() : std::vector<double>();
}

HeaderPtr findTable(const OdDgElement& mesh, Role role, int entrySize) {
  const HeaderPtr matrix = findMatrix(mesh, role, false);
  // Callers divide the values by entrySize, so another shape must not get through. An absent
  // matrix is no error and goes back as null.
  if (matrix && (matrix->getValuesPerEntry() != entrySize || matrix->getEntriesPerRow() < 1))
    throw OdError(eInvalidInput);
  return matrix;
}

HeaderPtr newMatrix(Role role, int entrySize, int rowLength, Role usedBy) {
  const HeaderPtr matrix = OdDgMatrixHeader::createObject();
  matrix->setKind(role);
  matrix->setValuesPerEntry(entrySize);
  matrix->setEntriesPerRow(rowLength);
  matrix->setUsedByKind(usedBy);
  return matrix;
}

template <class Data, class T>
void append(OdDgElement& mesh, const HeaderPtr& matrix, const std::vector<T>& values,
            uint32_t format) {
  // The header is dropped here, so an empty array leaves no matrix in the mesh.
  if (values.empty()) return;
  // No entry is cut in two.
  const size_t entrySize = size_t(matrix->getValuesPerEntry());
  // Rounds down to whole entries: if a piece could hold 100 values, entries of 3 would give 100 /
  // 3 * 3 = 99.
  const size_t most = Data::getMaxValueCount() / entrySize * entrySize;
  for (size_t from = 0; from < values.size(); from += most) {
    // The last piece takes what is left: 240 values at 99 to a piece make 99, 99 and 42.
    const size_t count = std::min(most, values.size() - from);
    const auto piece = odNew<Data>();
    piece->setFormat(format);
    piece->getValuesForWrite().assign(&values[from], &values[from] + count);
    piece->setDeclaredCount(int32_t(count));
    matrix->components()->append(piece);
  }
  mesh.components()->append(matrix);
}

}  // namespace

// A zero ends a list, and so does the end of a row that is longer than 1.
IndexLists readIndexLists(const OdDgElement& mesh, Role role) {
  const HeaderPtr matrix = findMatrix(mesh, role, true);
  const int rowLength = matrix ? matrix->getEntriesPerRow() : 1;
  IndexLists lists;
  // True while the next value other than zero belongs to the last list. With rows of 4, the values
  // 1 2 3 4 5 6 7 0 give {1, 2, 3, 4} and {5, 6, 7}: the first list closes because it is full, the
  // second at the zero.
  bool isOpen = false;
  for (const int32_t value : integersOf(matrix)) {
    // A list starts at a value, not at a zero, so zeros in a row make no empty lists.
    if (value && !isOpen) lists.emplace_back();
    if (value) lists.back().push_back(value);
    isOpen = value && (rowLength <= 1 || lists.back().size() < size_t(rowLength));
  }
  return lists;
}

std::vector<int32_t> readIntTable(const OdDgElement& mesh, Role role) {
  return integersOf(findTable(mesh, role, 1));
}

// Looks the matrix up as readIndexLists does, but keeps zeros, so that each value stays at the
// place of its face. The shape isn't checked.
std::vector<int32_t> readPerFaceValues(const OdDgElement& mesh, Role role) {
  return integersOf(findMatrix(mesh, role, true));
}

std::vector<double> readDoubleTable(const OdDgElement& mesh, Role role, int entrySize) {
  return doublesOf(findTable(mesh, role, entrySize));
}

OdGePoint3dArray readPoints(const OdDgElement& mesh, int* rowLength) {
  const HeaderPtr matrix = findTable(mesh, kPoints, 3);
  if (rowLength) *rowLength = matrix ? matrix->getEntriesPerRow() : 1;
  const std::vector<double> v = doublesOf(matrix);
  OdGePoint3dArray points;
  points.reserve(int(v.size() / 3));
  // Values that don't fill a last point are left out: 7 values give 2 points.
  for (size_t i = 0; i + 2 < v.size(); i += 3) points.append({v[i], v[i + 1], v[i + 2]});
  return points;
}

void eraseArrays(OdDgElement& mesh) {
  // The ids are gathered first because the loop removes components from the list it would
  // otherwise be walking.
  const std::vector<OdDgElementId> all = mesh.components()->ids();
  for (OdDgElementId id : all) {
    const auto matrix = id.open<OdDgMatrixHeader>(kOdDgForWrite);
    // A component that doesn't open as a matrix counts as kNone, which is in neither test below,
    // and stays.
    const int role = matrix ? matrix->getKind() : kNone;
    if ((role >= kFaces && role <= kDoubleColors) ||
        odDgIsOneOf(role, {kColorLists, kColors, kNormalOfFace, kColorOfFace})) {
      mesh.components()->remove(id);
      matrix->erase();
    }
  }
}

// Each list is closed by a zero: {1, 2, 3} and {4, 5, 6} become 1 2 3 0 4 5 6 0. An empty list
// leaves a lone zero and is gone when read back.
void writeIndexLists(OdDgElement& mesh, const IndexLists& lists, Role role) {
  std::vector<int32_t> values;
  for (const std::vector<int32_t>& list : lists) {
    values.insert(values.end(), list.begin(), list.end());
    values.push_back(0);
  }
  // The row length of 1 makes readIndexLists go by the zeros alone, and kNone as user is what lets
  // it find the matrix.
  const HeaderPtr matrix = newMatrix(role, 1, 1, kNone);
  matrix->setField4(-1);
  append<OdDgMatrixIntegerData>(mesh, matrix, values, kIndexFormat);
}

// With a usedBy other than kNone, readIntTable finds the matrix but readPerFaceValues passes it
// over.
void writeIntTable(OdDgElement& mesh, const std::vector<int32_t>& table, Role role, Role usedBy) {
  append<OdDgMatrixIntegerData>(mesh, newMatrix(role, 1, 1, usedBy), table, kIndexFormat);
}

void writeDoubleTable(OdDgElement& mesh, const std::vector<double>& table, Role role, int entrySize,
                      Role usedBy) {
  // Roles other than normals and textures, colours among them, take the format of points.
  uint32_t format = kPointFormat;
  if (role == kNormals) format = kNormalFormat;
  if (role == kTextures) format = kTextureFormat;
  append<OdDgMatrixDoubleData>(mesh, newMatrix(role, entrySize, 1, usedBy), table, format);
}

void writePoints(OdDgElement& mesh, const OdGePoint3dArray& points, int rowLength, Role usedBy) {
  std::vector<double> values;
  for (const OdGePoint3d& p : points) values.insert(values.end(), {p.x, p.y, p.z});
  append<OdDgMatrixDoubleData>(mesh, newMatrix(kPoints, 3, rowLength, usedBy), values,
                               kPointFormat);
}

void changeIntTable(OdDgElement& mesh, Role role, const std::function<void(int32_t&)>& change) {
  const HeaderPtr matrix = findMatrix(mesh, role, false);
  if (!matrix) return;
  matrix->components()->forEachOf<OdDgMatrixIntegerData>(
      kOdDgForRead, [&change](OdDgMatrixIntegerData& piece) {
        // The change is tried on a copy, so a piece whose values come out the same isn't reopened
        // for write. Zeros are handed to the callback too.
        std::vector<int32_t> values = piece.getValues();
        for (int32_t& value : values) change(value);
        if (values == piece.getValues()) return;
        piece.reopenForWrite();
        piece.getValuesForWrite() = values;
      });
}

}  // namespace OdDgMeshStorage
