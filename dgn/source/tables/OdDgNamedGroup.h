// Named sets of elements.
#pragma once

#include <array>
#include <optional>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgAccessors.h"

// A member: an element of the design, or one that a path of attachments leads to.
struct OdDgNamedGroupItem {
  std::vector<uint64_t> path;  // begins with the element's own handle
  uint32_t value = 0;
  bool switchA = true, switchB = true, switchC = true;  // for programs; files don't keep them
  const std::vector<uint64_t>& getPath() const { return path; }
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
  ODDG_BIT(GroupFlagBit1, flags_, 0x2)
  ODDG_BIT(GroupFlagBit3, flags_, 0x8)
  ODDG_BIT(GroupFlagBit4, flags_, 0x10)
  ODDG_BIT(GroupFlagBit5, flags_, 0x20)
  int getOption1() const { return option(0); }
  int getOption2() const { return option(1); }
  int getOption3() const { return option(2); }
  void setOption1(int value) { setOption(0, value); }
  void setOption2(int value) { setOption(1, value); }
  void setOption3(int value) { setOption(2, value); }
  ODDG_VALUE(bool, Switch1, switches_[0])
  ODDG_VALUE(bool, Switch2, switches_[1])

  // In the order in which they were added. A file has those of one length of path together.
  size_t getMemberCount() const { return members().size(); }
  OdDgNamedGroupItem getMember(size_t index) const;  // without a path for one that isn't there
  // These answer false for a member that isn't there, for one without a path, and for one that the
  // group doesn't allow.
  bool addMember(const OdDgNamedGroupItem& item);
  bool setMember(size_t index, const OdDgNamedGroupItem& item);
  bool removeMember(size_t index);

  // Of the members that are elements of the design.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // eOk without any too
  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  using Members = std::vector<OdDgNamedGroupItem>;
  int option(int number) const { return int(options_ >> 2 * number & 3); }
  void setOption(int number, int value);
  Members& members() const;
  Members& changeMembers();
  Members loadMembers() const;
  void memberFields(OdDgFiler& f);
  bool allows(const OdDgNamedGroupItem& item, size_t place) const;
  std::vector<OdDgElementPtr> drawnMembers() const;

  uint32_t flags_ = 0, options_ = 0;
  uint16_t switches_[2] = {};
  std::array<uint32_t, 37> reserved_{};
  mutable std::optional<Members> members_;  // from the first question on
  bool areMembersChanged_ = false;          // the components have others
  mutable bool busy_ = false;               // a group may hold itself
};
