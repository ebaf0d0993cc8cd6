// Named sets of elements.
#pragma once

#include <array>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgAccessors.h"

// A member: an element of the design, or one that a path of attachments leads to.
struct OdDgNamedGroupItem {
  std::vector<uint64_t> path;  // the element's handle is the last
  uint32_t value = 0;
};

class OdDgNamedGroupComponent : public OdDgElement {
  ODDG_ELEMENT(OdDgNamedGroupComponent, OdDgElement, OdDgType::kNamedGroupComponent, 0)
};

class OdDgNamedGroupHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgNamedGroupHeader, OdDgElement, OdDgType::kNamedGroupHeader, 0)
  OdDgNamedGroupHeader() { makeComplex(); }
  OdString getName() const { return getStringLinkage(43); }
  void setName(const OdString& name) { setStringLinkage(43, name); }
  OdString getDescription() const { return getStringLinkage(44); }
  void setDescription(const OdString& text) { setStringLinkage(44, text); }

  ODDG_FLAG(AllowDuplicates, flags_, 0x1)
  ODDG_FLAG(AllowNestedPaths, flags_, 0x4)
  ODDG_FLAG(GroupFlagBit1, flags_, 0x2)
  ODDG_FLAG(GroupFlagBit3, flags_, 0x8)
  ODDG_FLAG(GroupFlagBit4, flags_, 0x10)
  ODDG_FLAG(GroupFlagBit5, flags_, 0x20)
  int getOption(int number) const { return int(options_ >> 2 * number & 3); }  // 0 to 2
  void setOption(int number, int value);
  bool getSwitch1() const { return switches_[0]; }
  bool getSwitch2() const { return switches_[1]; }
  void setSwitch1(bool on) { prepareWrite(), switches_[0] = on; }
  void setSwitch2(bool on) { prepareWrite(), switches_[1] = on; }

  std::vector<OdDgNamedGroupItem> getMembers() const;
  // These answer false for a member that isn't there, and for one that the group doesn't allow.
  bool addMember(const OdDgNamedGroupItem& item);
  bool setMember(size_t index, const OdDgNamedGroupItem& item);
  bool removeMember(size_t index);

  // Of the members that are elements of the design.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // eOk without any too

 protected:
  void fields(OdDgFiler& f) override;

 private:
  bool allows(const OdDgNamedGroupItem& item, size_t place) const;
  void storeMembers(const std::vector<OdDgNamedGroupItem>& members);
  std::vector<OdDgElementPtr> drawnMembers() const;

  uint32_t flags_ = 0, options_ = 0;
  uint16_t switches_[2] = {};
  std::array<uint32_t, 37> reserved_{};
  mutable bool busy_ = false;  // a group may hold itself
};
