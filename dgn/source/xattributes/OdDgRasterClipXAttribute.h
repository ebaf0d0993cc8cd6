// The boundary and the masks that cut a raster. Each is an element of its own, mostly a shape.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

struct RasterClipEntry {
  uint32_t clipId = 0;
  OdDgElementPtr clipElement;  // null for a damaged one, and for the kind 0
  bool isMask = false;
  static constexpr uint32_t kUsualKind = 192;
  uint32_t clipKindWord = kUsualKind;
  uint32_t word = 1;                // carried
  std::vector<uint8_t> unreadData;  // of a damaged one, as packed; written while it has no element
};

class OdDgRasterClipXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgRasterClipXAttribute, OdDgXAttribute, 0x570B0000)
  size_t getClipCount() const { return clips_.size(); }
  // eInvalidIndex for a place that isn't there.
  const RasterClipEntry& getClip(size_t index) const { return clips_[checked(index)]; }
  void setClip(size_t index, const RasterClipEntry& clip) { clips_[checked(index)] = clip; }
  void addClip(RasterClipEntry clip);  // its id is raised above those given so far
  void addClipFrom2dPoints(const OdGePoint2dArray& points, bool isMask);
  void addClipFrom3dPoints(const OdGePoint3dArray& points, bool isMask);
  void removeClip(uint32_t clipId);  // the first clip stays

  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;

 private:
  size_t checked(size_t index) const;
  std::vector<RasterClipEntry> clips_;
  uint32_t nextClipId_ = 0;
};
