// Which levels a view shows, of the design itself or of one reference.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"
#include "dgn/source/tables/OdDgLevelTable.h"

class OdGsView;

// The numbers by which level masks know levels of the same name in whatever table.
class OdDgLevelMaskIndexTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLevelMaskIndexTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kLevelMaskIndexes)
  OdDgLevelMaskIndexTableRecord() { header_.set(CDGDispHeader::kComponent, true); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried_[3] = {};
};

class OdDgLevelMaskIndexTable : public OdDgTable {
  ODDG_TABLE(OdDgLevelMaskIndexTable, OdDgLevelMaskIndexTableRecord)
  uint32_t getIndexByName(const OdString& name) const;  // 0: none
  bool getNameByIndex(uint32_t index, OdString& name) const;
  // The highest number that was ever given.
  ODDG_VALUE(uint32_t, MaxEntryId, maxEntryId_)
  // Records may come with their numbers; eDuplicateIndex for one that another record has.
  void addRecord(OdDgTableRecord* record);
  // The number of a name, a new one where it has none; 0 without a name.
  uint32_t addName(const OdString& name);

 protected:
  void fields(OdDgFiler& f) override;
  void prepareNewRecord(OdDgTableRecord& record) override;
  void prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord&) override {
    prepareNewRecord(record);
  }

 private:
  uint32_t carried_[2] = {};
  uint32_t maxEntryId_ = 0;
};

class OdDgLevelMask : public OdDgElement {
  ODDG_ELEMENT(OdDgLevelMask, OdDgElement, OdDgType::kLevelMask, 0)
  OdDgLevelMask();

  uint16_t getViewIndex() const { return viewIndex_; }
  void setViewIndex(uint16_t index);               // 0 to 7, else eInvalidInput
  OdDgElementId getReferenceAttachmentId() const;  // null for the design's own levels
  ODDG_VALUE(uint64_t, ReferenceAttachmentHandle, referenceAttachment_)

  OdDgLevelTablePtr levelTable() const;  // that the mask speaks of; null when it isn't kept here
  bool getLevelIsVisible(uint32_t entryId) const;
  void setLevelIsVisible(uint32_t entryId, bool visible);

  // By a level's name where the mask knows it, else by its entry id.
  bool isLevelVisibleByEntryAndName(uint32_t entryId, const OdString& name) const;
  // The levels of a table that the mask hides.
  std::vector<OdDgElementId> getHiddenLevels(const OdDgLevelTable& table) const;
  // Freezes them in a view, or without one the levels themselves, and registers them. Those that
  // weren't registered yet are added to the list, which may be null.
  void freezeHiddenLevels(OdGsView* view, const OdDgLevelTable& table,
                          std::vector<OdDgElementId>* frozen = nullptr) const;
  // What a mask of another design says, told by the names of the levels. Others are visible.
  void copyVisibility(const OdDgLevelMask& source);

  // All that the mask says, up to the highest index. With names, true and the name; without them
  // the index is an entry id.
  uint32_t getMaxLevelIndex() const;
  bool getLevelVisibilityByIndex(uint32_t index, OdString& name,
                                 OdDgLevelIndexBitsLinkage::State& state) const;

  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;  // in another design

 protected:
  void fields(OdDgFiler& f) override;

 private:
  using Bits = OdSmartPtr<OdDgLevelIndexBitsLinkage>;
  bool isBitSet(uint32_t entryId) const;
  using Changes = std::vector<std::pair<uint32_t, bool>>;  // entry ids, and that they are visible
  void apply(const Changes& changes);
  void applyByName(const Changes& changes);
  void setBit(uint32_t entryId, bool visible);
  Bits buildLevelIndexBits(OdDgLevelMaskIndexTable& names) const;

  uint16_t leadingWord_ = 0, viewIndex_ = 0;
  uint32_t leadingValue_ = 0, levelCount_ = kDgDefaultLevel;
  uint64_t referenceAttachment_ = 0;
  std::vector<uint16_t> levelBits_ = std::vector<uint16_t>(4, 0xFFFF);
};

// The levels that masks have frozen, of all designs. Those of a design go with it.
bool isInLevelMaskStaticArray(OdDgElementId level);
void addToLevelMaskStaticArray(OdDgElementId level, bool unique = true);
void removeFromLevelMaskStaticArray(OdDgElementId level);  // once
void releaseLevelMaskStaticArray(const OdDgDatabase* onlyOf = nullptr);
