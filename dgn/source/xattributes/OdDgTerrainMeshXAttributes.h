// The triangulated surface of a terrain: six arrays, each of which may be spread over several
// XAttributes of its kind. Those are joined in the order of their XAttribute ids. Links are places
// in the joined arrays, as the file has them and unchecked; -1 is none.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

// What files hold for -1 in links to vertices and features, and in links to edges and segments.
constexpr int32_t kTerrainNullPoint = 2138888888, kTerrainNullLink = 2139999999;
constexpr int64_t kTerrainNullTag = -9898989898;

struct TerrainVertexTopologyRecord {
  int32_t reserved = 0;  // is written as 0
  int32_t nextBoundaryVertex = -1, firstHalfEdge = -1, link3 = -1, link4 = -1, firstSegment = -1;
};

struct TerrainEdgeRecord {
  struct HalfEdge {
    int32_t index = 0;  // its place within one XAttribute; not written
    int32_t value = 0, link = -1;
  };
  HalfEdge first, second;
};

struct TerrainFeatureDescriptionRecord {
  int32_t featureType = 0;  // 1 to 7; 0 for any other
  int32_t count = 0, id = 0, first = 0, link = -1, value4 = 0;
  bool stateFlag = false;  // it has points of its own
  // As they were read; they are written again as long as they say the same.
  int32_t storedState = 0, storedType = 0;
  int64_t userTag = kTerrainNullTag;  // of the program that made the feature
};

struct TerrainFeatureTopologyRecord {
  int32_t index = 0;  // its place within one XAttribute; not written
  int32_t toVertex = -1, feature = 0, nextSegment = -1, value2 = 0;
};

template <class Entry>
class OdDgTerrainArrayXAttribute : public OdDgXAttribute {
 public:
  const std::vector<Entry>& entries() const { return entries_; }
  uint32_t getCount() const { return uint32_t(entries_.size()); }
  // eInvalidIndex for a place that isn't there.
  const Entry& getAt(uint32_t index) const { return entries_[checked(index)]; }
  void setAt(uint32_t index, const Entry& entry) { entries_[checked(index)] = entry; }
  void removeAt(uint32_t index) { entries_.erase(entries_.begin() + checked(index)); }
  void add(const Entry& entry) { entries_.push_back(entry); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t checked(uint32_t index) const {
    if (index >= entries_.size()) throw OdError(eInvalidIndex);
    return index;
  }
  std::vector<Entry> entries_;
};

class OdDgTerrainVertexCoordinatesXAttribute : public OdDgTerrainArrayXAttribute<OdGePoint3d> {
  ODDG_XATTRIBUTE(OdDgTerrainVertexCoordinatesXAttribute, OdDgXAttribute, 0x58EC012E)
};
class OdDgTerrainCorruptedFeatureXAttribute : public OdDgTerrainArrayXAttribute<OdGePoint3d> {
  ODDG_XATTRIBUTE(OdDgTerrainCorruptedFeatureXAttribute, OdDgXAttribute, 0x58EC0140)
};
class OdDgTerrainVertexTopologyXAttribute
    : public OdDgTerrainArrayXAttribute<TerrainVertexTopologyRecord> {
  ODDG_XATTRIBUTE(OdDgTerrainVertexTopologyXAttribute, OdDgXAttribute, 0x58EC012F)
};
class OdDgTerrainEdgesXAttribute : public OdDgTerrainArrayXAttribute<TerrainEdgeRecord> {
  ODDG_XATTRIBUTE(OdDgTerrainEdgesXAttribute, OdDgXAttribute, 0x58EC0130)
};
class OdDgTerrainFeatureDescriptionXAttribute
    : public OdDgTerrainArrayXAttribute<TerrainFeatureDescriptionRecord> {
  ODDG_XATTRIBUTE(OdDgTerrainFeatureDescriptionXAttribute, OdDgXAttribute, 0x58EC012D)
};
class OdDgTerrainFeatureTopologyXAttribute
    : public OdDgTerrainArrayXAttribute<TerrainFeatureTopologyRecord> {
  ODDG_XATTRIBUTE(OdDgTerrainFeatureTopologyXAttribute, OdDgXAttribute, 0x58EC0131)
};
