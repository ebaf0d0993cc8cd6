/*
 * Reads and writes the arrays of a terrain's surface with one entryFields overload per entry type,
 * so the order of calls in an overload is the stored layout in both directions. The template's
 * fields treats the bytes as a run of equally long entries and calls the matching overload for
 * each. Small helpers translate between the codes in the file and the values kept in memory. The
 * template's body stands here, so an entry type must be among the instantiations at the end to be
 * usable elsewhere.
 */
#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"

#include <algorithm>
#include <iterator>

ODRX_DEFINE(OdDgTerrainVertexCoordinatesXAttribute)
ODRX_DEFINE(OdDgTerrainCorruptedFeatureXAttribute)
ODRX_DEFINE(OdDgTerrainVertexTopologyXAttribute)
ODRX_DEFINE(OdDgTerrainEdgesXAttribute)
ODRX_DEFINE(OdDgTerrainFeatureDescriptionXAttribute)
ODRX_DEFINE(OdDgTerrainFeatureTopologyXAttribute)

namespace {

// With null 2139999999, a link of -1 is written as 2139999999 and turned back into -1 on reading.
// Other values pass unchanged.
void linkField(OdDgFiler& f, int32_t& link, int32_t null) {
  int32_t stored = link == -1 ? null : link;
  f.i32(stored);
  if (f.reading()) link = stored == null ? -1 : stored;
}

void featureTypeField(OdDgFiler& f, int32_t& type, int32_t& stored) {
  static constexpr int32_t kCodes[] = {0, 1, 21, 2, 20, 14, 10, 23};
  const auto typeOf = [](int32_t code) {
    const int32_t* const found = std::find(std::begin(kCodes), std::end(kCodes), code);
    return found == std::end(kCodes) ? 0 : int32_t(found - kCodes);
  };
  // The stored code gives way only when it no longer yields the type. Code 99 reads as type 0 and
  // is written again as 99; once the type is set to 2, 21 is written. The cast sends negative
  // types to 0 as well.
  if (typeOf(stored) != type) stored = size_t(type) < std::size(kCodes) ? kCodes[type] : 0;
  f.i32(stored);
  if (f.reading()) type = typeOf(stored);
}

void stateField(OdDgFiler& f, bool& hasOwnPoints, int32_t& stored) {
  constexpr int32_t kVertices = 4, kOwnPoints = 5, kSourcePoints = 7;
  const auto meansOwnPoints = [](int32_t state) {
    return state == kOwnPoints || state == kSourcePoints;
  };
  // A state of 7 stays 7 while the entry has its own points and becomes 4 when that is cleared. A
  // new record's 0 becomes 5 or 4.
  if (!stored || meansOwnPoints(stored) != hasOwnPoints)
    stored = hasOwnPoints ? kOwnPoints : kVertices;
  f.i32(stored);
  hasOwnPoints = meansOwnPoints(stored);
}

void entryFields(OdDgFiler& f, OdGePoint3d& point, int32_t) { f.point3d(point); }

void entryFields(OdDgFiler& f, TerrainVertexTopologyRecord& vertex, int32_t) {
  f.reading() ? f.i32(vertex.reserved) : f.constant<int32_t>(0);
  for (int32_t* link :
       {&vertex.nextBoundaryVertex, &vertex.firstHalfEdge, &vertex.link3, &vertex.link4})
    linkField(f, *link, kTerrainNullPoint);
  linkField(f, vertex.firstSegment, kTerrainNullLink);
}

// Half-edges are numbered in pairs: the entry at place 3 holds 6 and 7.
void entryFields(OdDgFiler& f, TerrainEdgeRecord& edge, int32_t place) {
  edge.first.index = 2 * place;
  edge.second.index = 2 * place + 1;
  for (TerrainEdgeRecord::HalfEdge* half : {&edge.first, &edge.second}) {
    f.i32(half->value);
    linkField(f, half->link, kTerrainNullLink);
  }
}

void entryFields(OdDgFiler& f, TerrainFeatureDescriptionRecord& feature, int32_t) {
  stateField(f, feature.stateFlag, feature.storedState);
  linkField(f, feature.link, kTerrainNullPoint);
  featureTypeField(f, feature.featureType, feature.storedType);
  f.i32(feature.count);
  f.kept(feature.userTag);
  f.i32(feature.id);
  f.constant<int32_t>(0);
  f.i32(feature.first);
  f.i32(feature.value4);
}

void entryFields(OdDgFiler& f, TerrainFeatureTopologyRecord& segment, int32_t place) {
  segment.index = place;
  linkField(f, segment.toVertex, kTerrainNullPoint);
  f.i32(segment.feature);
  linkField(f, segment.nextSegment, kTerrainNullLink);
  f.i32(segment.value2);
}

// Writes a default entry to a scratch buffer and counts the bytes, so the size follows the
// overloads by itself. It needs layouts whose length doesn't depend on their values.
template <class Entry>
uint64_t storedSize() {
  OdByteWriter bytes;
  OdDgFiler f(bytes);
  Entry entry;
  entryFields(f, entry, 0);
  return bytes.tell();
}

}  // namespace

// No count is stored; bytes that don't fill an entry are left.
template <class Entry>
void OdDgTerrainArrayXAttribute<Entry>::fields(OdDgFiler& f) {
  const uint64_t size = storedSize<Entry>();
  int32_t place = 0;
  // With 50 bytes left and entries of 24, the division gives 2.
  f.list(entries_, f.left() / size, size, [&](Entry& entry) { entryFields(f, entry, place++); });
}

template class OdDgTerrainArrayXAttribute<OdGePoint3d>;
template class OdDgTerrainArrayXAttribute<TerrainVertexTopologyRecord>;
template class OdDgTerrainArrayXAttribute<TerrainEdgeRecord>;
template class OdDgTerrainArrayXAttribute<TerrainFeatureDescriptionRecord>;
template class OdDgTerrainArrayXAttribute<TerrainFeatureTopologyRecord>;
