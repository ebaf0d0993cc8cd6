// Tables of a design and what they hold: levels, fonts, styles. A new kind of table is two classes:
//
//   class OdDgAcmeTableRecord : public OdDgTableRecord {
//     ODDG_ELEMENT(OdDgAcmeTableRecord, OdDgTableRecord, OdDgType::kTableRecord, 77)
//     void fields(OdDgFiler& f) override { f.u32(entryId_); … }
//   };
//   class OdDgAcmeTable : public OdDgTable {
//     ODDG_TABLE(OdDgAcmeTable, OdDgAcmeTableRecord)
//   };
//
// and is reached through database->getTable<OdDgAcmeTable>().
#pragma once

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgElementIndex.h"

class OdDgTableRecord : public OdDgElement {
  ODRX_DECLARE(OdDgTableRecord, OdDgElement)
  OdDgTableRecord() { header_.set(CDGDispHeader::kControl, true); }
  virtual OdString getName() const { return getStringLinkage(1); }
  static constexpr uint32_t kNoEntryId = 0xFFFFFFFF;
  uint32_t getEntryId() const { return entryId_; }  // by which elements refer to the record
  void setName(const OdString& name);
  void setEntryId(uint32_t entryId);  // does nothing for a record that can't have one
  void copyFrom(const OdRxObject* source) override;
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  void takeNumberOf(const OdDgElement& replaced) override;
  void placeIn(OdDgElement* owner) override;

 protected:
  friend class OdDgTable;
  virtual void storeName(const OdString& name) { setStringLinkage(1, name); }
  virtual bool isNumbered() const { return true; }             // others keep kNoEntryId
  bool canUnloadWhenErased() const override { return false; }  // one of its name takes its place
  uint32_t entryId_ = 0;

 private:
  void changeKeys(const std::function<void()>& change);  // the table learns of it
};
using OdDgTableRecordPtr = OdSmartPtr<OdDgTableRecord>;

class OdDgTable : public OdDgElement {
  ODRX_DECLARE(OdDgTable, OdDgElement)
  enum Names {
    kUniqueNames,
    kOptionalNames,  // unique, but any number of records may have none
    kAnyNames        // takes every record as it comes
  };
  explicit OdDgTable(size_t dataSize = 4, Names names = kUniqueNames);
  int getElementType() const override { return OdDgType::kTable; }

  // Null for erased ones unless they are asked for. Names are compared exactly.
  virtual OdDgElementId getRecordIdByEntryId(uint32_t entryId, bool getErased = false) const;
  OdDgElementId getAt(const OdString& name, bool getErased = false) const;
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }
  bool has(OdDgElementId record) const { return components()->containsChild(record); }
  // Gives the record an entry id where it has none or a taken one. One whose name an erased record
  // has takes that one's place. Raises eNullObjectPointer, eNotThatKindOfClass, eEmptyRecordName
  // without a name and eDuplicateRecordName for a taken one.
  virtual void add(OdDgTableRecord* record);

  uint32_t getMaxEntryId(uint32_t except = 0) const;                // 0 in an empty table
  uint32_t getFreeEntryId(uint32_t first, uint32_t notFrom) const;  // the latter when none is free

  bool isAllowedChild(const OdRxClass* type) const override {
    return type->isDerivedFrom(OdDgTableRecord::rxClass());
  }
  virtual void createDefaultRecords() {}  // of a new design
  bool isOneOfItsKind() const override { return true; }

 protected:
  void fields(OdDgFiler& f) override;
  // For a record with a new name.
  virtual void prepareNewRecord(OdDgTableRecord& record);
  void giveLowestFreeEntryId(OdDgTableRecord& record) const;
  // For a record that takes the place of an erased one.
  virtual void prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former);

 private:
  friend class OdDgTableRecord;
  const OdDgElementIndex<uint32_t>::Entries& byEntryId() const;
  const Names namesAre_;
  std::vector<uint8_t> data_;  // means nothing to us
  mutable OdDgElementIndex<OdString> names_;
  mutable OdDgElementIndex<uint32_t> entryIds_;
};

#define ODDG_TABLE(Class, RecordClass)                                                        \
  ODDG_ELEMENT(Class, OdDgTable, OdDgType::kTable, RecordClass::kElementSubType)              \
  using Record = RecordClass;                                                                 \
  bool isAllowedChild(const OdRxClass* type) const override {                                 \
    return type->isDerivedFrom(RecordClass::rxClass());                                       \
  }                                                                                           \
  OdSmartPtr<RecordClass> openRecord(uint32_t entryId) const {                                \
    return getRecordIdByEntryId(entryId).open<RecordClass>();                                 \
  }                                                                                           \
  template <class Each>                                                                       \
  void forEachRecord(OdDgOpenMode mode, Each each) const {                                    \
    components()->forEach(mode, [&](OdDgElement& e) { each(static_cast<RecordClass&>(e)); }); \
  }
