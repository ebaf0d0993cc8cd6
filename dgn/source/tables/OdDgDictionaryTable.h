// Two tables of names: of elements that programs look for, and of the programs that keep data in
// the design.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/tables/OdDgTable.h"

// Gives an element a name to be looked up by. The constructor's kNoEntryId and isNumbered belong
// together: such a record goes by its name and has no number.
class OdDgDictionaryTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgDictionaryTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kDictionaries)
  OdDgDictionaryTableRecord() { entryId_ = kNoEntryId; }
  ODDG_VALUE(uint64_t, ElementHandle, element_)  // 0: none
  void copySymbologyTo(OdDgReferenceVisitor& v) override {
    OdDgTableRecord::copySymbologyTo(v);
    // Comes on top of the references that the base record reports, so the named element is visited
    // as well.
    v.element(element_);
  }

 protected:
  void fields(OdDgFiler& f) override { f.u64(element_); }
  bool isNumbered() const override { return false; }

 private:
  uint64_t element_ = 0;
};

class OdDgDictionaryTable : public OdDgTable {
  ODDG_TABLE(OdDgDictionaryTable, OdDgDictionaryTableRecord)
  OdDgDictionaryTable() : OdDgTable(12, kAnyNames) {}
};

class OdDgRegAppTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgRegAppTableRecord, OdDgTableRecord, OdDgType::kTableRecord, OdDgKind::kRegApps)
  OdDgRegAppTableRecord() { entryId_ = kNoEntryId; }
  ODDG_VALUE(std::vector<uint8_t>, Data, data_)

 protected:
  // No length is stored with the data: it takes up whatever is left of the record, so a new field
  // would have to be filed before it.
  void fields(OdDgFiler& f) override { f.rest(data_); }
  bool isNumbered() const override { return false; }

 private:
  std::vector<uint8_t> data_;
};

class OdDgRegAppTable : public OdDgTable {
  ODDG_TABLE(OdDgRegAppTable, OdDgRegAppTableRecord)
  OdDgRegAppTable() : OdDgTable(4, kAnyNames) {}
};
