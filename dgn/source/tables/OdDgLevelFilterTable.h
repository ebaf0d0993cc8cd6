// Level filters: named sets of conditions on levels. What can be asked of a level, its name, its
// colour and so on, is told by the members of the table; a filter has a text for some of them.
// Nothing here evaluates these texts.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/linkages/OdDgFilterMemberLinkage.h"
#include "dgn/source/tables/OdDgTable.h"

class OdDgLevelFilterTable;

class OdDgLevelFilterTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLevelFilterTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kLevelFilters)
  OdDgLevelFilterTableRecord() { header_.set(CDGDispHeader::kComponent, true); }
  static constexpr uint32_t kNoFilter = 0xFFFFFFFF;
  ODDG_VALUE(uint32_t, ParentId, parent_)  // another filter of the table
  uint16_t getFilterKind() const { return kind_ ? kind_ : 1; }
  void setFilterKind(uint16_t kind);
  ODDG_BIT(FlagsBit0, flags_, 1)

  // --- the members of its table. Empty or 0 for one that isn't there; setting answers false then.
  int getMemberCount() const;
  OdString getMemberName(int index) const;
  int getMemberType(int index) const;
  // The filter's own condition, else the one that the table has for the member.
  OdString getMemberExpression(int index) const;
  OdString getMemberExpression(const OdString& memberName) const;
  bool setMemberExpression(int index, const OdString& expression);
  bool setMemberExpression(const OdString& memberName, const OdString& expression);
  bool acceptsObject(const OdRxObject*) const { return true; }

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  friend class OdDgLevelFilterTable;
  OdSmartPtr<const OdDgFilterMemberLinkage> member(int index) const;
  int indexOf(const OdString& memberName) const;
  void store(uint32_t memberId, const OdString& expression);
  uint32_t parent_ = kNoFilter;
  uint16_t carried_ = 0, kind_ = 1, flags_ = 0;
};
using OdDgLevelFilterTableRecordPtr = OdSmartPtr<OdDgLevelFilterTableRecord>;

class OdDgLevelFilterTable : public OdDgTable {
  ODDG_TABLE(OdDgLevelFilterTable, OdDgLevelFilterTableRecord)
  OdDgLevelFilterTable();  // with the 39 members that are known
  enum MemberType { kNumber = 2, kSwitch = 3, kLineStyle = 4, kText = 5 };
  struct Member {
    OdString name;
    int type = 0;
  };

  int getFilterMemberCount() const { return int(members().size()); }
  bool getFilterMember(int index, Member& member) const;  // these answer false for none
  bool getFilterMemberType(const OdString& name, int& type) const;
  // Filters keep their conditions when a member gets another name or type.
  bool setFilterMember(int index, const Member& member);
  bool setFilterMemberType(const OdString& name, int type);
  bool addFilterMember(const OdString& name, int type);  // false for a name that is taken
  bool removeFilterMember(const OdString& name);         // with the conditions on it

  ODDG_VALUE(uint32_t, ActiveFilterId, activeFilter_)
  uint32_t getMemberId(const OdString& name) const;  // 0: none

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override;
  void prepareNewRecord(OdDgTableRecord& record) override { giveLowestFreeEntryId(record); }

 private:
  friend class OdDgLevelFilterTableRecord;
  using Linkage = OdSmartPtr<const OdDgFilterMemberLinkage>;
  std::vector<Linkage> members() const;
  void storeMembers(const std::vector<Linkage>& members);
  template <class Change>
  bool changeMember(int index, Change change);
  int indexOf(const OdString& name) const;
  void addMember(const OdString& name, int type);

  uint16_t carried_ = 1;
  uint32_t activeFilter_ = Record::kNoFilter, nextMemberId_ = 1;
};
