/*
 * Stores the head of a terrain's surface and its small companions: a text, a transformation and
 * the reference to another element. Each fields routine serves reading and writing, so the order
 * of its calls is the file layout. The head mixes numbered words, copies of some of them and fixed
 * values, and carries the bytes at its end uninterpreted.
 */
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"

#include "dgn/source/xattributes/OdDgTerrainMeshXAttributes.h"

ODRX_DEFINE(OdDgTerrainInfoXAttribute)
ODRX_DEFINE(OdDgTerrainStringXAttribute)
ODRX_DEFINE(OdDgTerrainTransformationXAttribute)
ODRX_DEFINE(OdDgTerrainDisplayStyleXAttribute)
ODRX_DEFINE(OdDgTerrainControlReferenceXAttribute)

size_t OdDgTerrainInfoXAttribute::placeOf(int number) {
  // Words count from 1 and the array from 0, so word 26 lies at place 25, while 0 and 27 throw.
  if (number < 1 || number > kVertexIncrement) throw OdError(eInvalidIndex);
  return size_t(number - 1);
}

void OdDgTerrainInfoXAttribute::fields(OdDgFiler& f) {
  constexpr uint32_t kSignature = 0x4544544D;  // "MTDE"
  constexpr uint32_t kFeaturesPerChunk = 2048, kEntriesPerChunk = 32768;
  const auto words = [&](std::initializer_list<int> numbers) {
    for (int number : numbers) f.u32(words_[placeOf(number)]);
  };
  const auto constants = [&](std::initializer_list<uint32_t> values) {
    for (uint32_t value : values) f.constant(value);
  };
  // Repeats a word that has already passed through words, so the copies written can't differ from
  // the word itself. Keep each call behind the one that handles its word.
  const auto again = [&](int number, int times = 1) {
    while (times--) f.constant(getInfoWord(number));
  };
  constants({kSignature, 100});
  words({kEdgeCount, 3, kFeatureCount});
  again(kFeatureCount);
  constants({1000, 1000});
  words({kVertexCount});
  again(kVertexCount);
  words({kVertexCapacity, kVertexIncrement});
  again(kVertexCount, 3);
  words({kHalfEdgeCount});
  again(kHalfEdgeCount);
  words({kFeatureTopologyCount});
  again(kFeatureTopologyCount);
  constants({10000, 10000});
  words({kFeatureDescriptionChunks});
  constants({kFeaturesPerChunk});
  for (int chunks :
       {kVertexTopologyChunks, kVertexCoordinatesChunks, kEdgeChunks, kFeatureTopologyChunks}) {
    words({chunks});
    constants({kEntriesPerChunk});
  }
  words({12, kBoundaryStart});
  again(kHalfEdgeCount);
  constants({kTerrainNullLink, kTerrainNullLink});
  f.kept(state_);
  constants({kTerrainNullLink, kTerrainNullPoint});
  words({14, 15});
  f.constant(kTerrainNullTag);
  f.constant(kTerrainNullTag);
  constants({0});
  words({16, 17});
  constants({0});
  words({20, 21, 22, 23});
  constants({0});
  words({24});
  f.real(value_);
  f.point3d(extents_.min);
  f.point3d(extents_.max);
  // The size follows from the corners: (1, 2, 3) and (4, 6, 8) give (3, 4, 5). Invalid extents
  // have no sensible difference, so a default vector stands in.
  f.constant(extents_.isValidExtents() ? extents_.max - extents_.min : OdGeVector3d());
  words({18, 19});
  f.rest(tail_);
  // Whatever corners an invalid box was read with, it ends up as the default one.
  if (!extents_.isValidExtents()) extents_ = {};
}

void OdDgTerrainStringXAttribute::fields(OdDgFiler& f) {
  // A character takes two bytes, so 7 bytes make 3 characters and the last byte is left.
  if (f.reading()) string_.resize(int(f.left() / 2));
  f.bytes(string_.data(), uint64_t(string_.size()) * 2);
}

void OdDgTerrainTransformationXAttribute::fields(OdDgFiler& f) {
  f.constant<uint16_t>(1);
  f.transformRows(transformation_);
}

void OdDgTerrainControlReferenceXAttribute::fields(OdDgFiler& f) {
  f.constant<uint16_t>(1);
  f.constant(kElementIdTag);
  f.u32(control_);
}
