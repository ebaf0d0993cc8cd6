// An element and the attachments that it is seen through, as a list of handles.
#pragma once

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"

// Places beyond the end hold 0 and can't be changed.
class OdDgElementIdPath : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgElementIdPath, OdDgApplicationData, OdDgType::kApplicationData,
               OdDgKind::kElementIdPath)
  static constexpr uint16_t kSignature = 0x56E6;
  OdDgElementIdPath() { OdDgApplicationData::setSignature(kSignature); }
  int getSpecialSubType() const override { return -1; }
  uint16_t getSignature() const override { return kSignature; }
  void setSignature(uint16_t) override {}

  uint32_t getCount() const { return uint32_t(getPath().size()); }
  uint64_t getHandle(uint32_t index) const { return getPath().getAt(index); }
  void setHandle(uint64_t handle, uint32_t index);
  void addHandle(uint64_t handle);
  void removeHandle(uint32_t index);

 private:
  using Path = OdDgValueList<uint64_t>;
  Path getPath() const;
  void setPath(const Path& path);
};
