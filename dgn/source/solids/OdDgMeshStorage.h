// The arrays of a mesh. Each is a matrix among its components, with a role that tells what it
// holds. An array that isn't there reads as empty; one of the wrong shape raises eInvalidInput.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

namespace OdDgMeshStorage {

enum Role {
  kNone = 0,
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

// Of places in another array, from 1 on and with a sign.
using IndexLists = std::vector<std::vector<int32_t>>;

IndexLists readIndexLists(const OdDgElement& mesh, Role role);
std::vector<int32_t> readIntTable(const OdDgElement& mesh, Role role);
std::vector<int32_t> readPerFaceValues(const OdDgElement& mesh, Role role);
std::vector<double> readDoubleTable(const OdDgElement& mesh, Role role, int entrySize);
OdGePoint3dArray readPoints(const OdDgElement& mesh, int* rowLength = nullptr);

// Erases the arrays of the roles above; others stay. Writing then adds an array, unless it is
// empty.
void eraseArrays(OdDgElement& mesh);
void writeIndexLists(OdDgElement& mesh, const IndexLists& lists, Role role);
void writeIntTable(OdDgElement& mesh, const std::vector<int32_t>& table, Role role, Role usedBy);
void writeDoubleTable(OdDgElement& mesh, const std::vector<double>& table, Role role, int entrySize,
                      Role usedBy);
void writePoints(OdDgElement& mesh, const OdGePoint3dArray& points, int rowLength, Role usedBy);

// In place; the mesh need be open for write only if a value changes.
void changeIntTable(OdDgElement& mesh, Role role, const std::function<void(int32_t&)>& change);

}  // namespace OdDgMeshStorage
