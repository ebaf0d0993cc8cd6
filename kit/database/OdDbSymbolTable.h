// The nine tables of named records: blocks, layers, text styles, line types, views, coordinate
// systems, viewports, applications, dimension styles.
#pragma once

#include <QHash>

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbObject.h"

// The records of anonymous blocks and further sheets ("*U12", "*Paper_Space0") have no number in
// DWG files; it stands in the mark at the block's begin.
OdString odDbUnnumbered(const OdString& name);

// A name that every table takes; empty when nothing is left of it.
OdString odDbValidName(const OdString& name);

// What files call a kind of table and its records.
struct OdDbTableKind {
  const char *table, *record;  // their classes
  const char* dxfName;
  int dwgType;  // the table's number in DWG files; that of its records is the next one
  OdDb::DwgVersion dxfSince;  // the first release whose DXF files have it
};
const OdDbTableKind& odDbTableKind(int kind);  // OdDbFields::Table

class OdDbSymbolTableRecord : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTableRecord, OdDbObject)
  const OdString& getName() const { return name_; }
  void setName(const OdString& name);  // eDuplicateRecordName for one that is taken

 protected:
  // Name and standard flags, which every record begins with. In DXF the flags (70) may hold
  // switches of the record's own class.
  void nameFields(OdDbFields& f, const char* marker,
                  std::initializer_list<OdDbFields::Switch> own = {});

  int flags_ = 0;  // as group 70 has them, without the bits of the record's own class
  OdDbObjectId xrefBlock_;

 private:
  friend class OdDbSymbolTable;
  OdString name_;
};

class OdDbSymbolTable : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTable, OdDbObject)
  OdDbObjectId getAt(const OdString& name) const;  // without regard to case; null when absent
  bool has(const OdString& name) const { return !getAt(name).isNull(); }
  // Raises eDuplicateRecordName, but viewports may share a name; eEmptyRecordName without one.
  OdDbObjectId add(OdDbSymbolTableRecord* record, OdDbHandle handle = 0);

  // The records that are there, in their order. Damaged files hold null entries; they are left out.
  std::vector<OdDbObjectId> records() const;
  template <class Record, class Each>
  void forEach(Each each) const {
    for (OdDbObjectId id : records())
      if (Record* r = id.get<Record>()) each(*r);
  }

  void fields(OdDbFields& f) override;
  void afterLoad() override;

  // For the readers: takes an object that is already in the database.
  void append(OdDbObjectId id) { records_.push_back(id); }
  void indexName(const OdDbSymbolTableRecord& record);

 protected:
  virtual bool namesAreUnique() const { return true; }
  // Numbers "*U", "*D", "*X" and the like.
  virtual OdString completeName(const OdString& name) { return name; }
  // What DWG files list apart: see fields().
  virtual std::vector<const char*> fixedRecords() const { return {}; }
  virtual bool hasMoreReferences() const { return false; }

 private:
  friend class OdDbSymbolTableRecord;
  std::vector<OdDbObjectId> records_;
  QHash<OdString, OdDbObjectId> byName_;
};

// ODDB_TABLE(OdDbLayerTable) is a table without anything of its own.
#define ODDB_TABLE(Class)                \
  class Class : public OdDbSymbolTable { \
    ODDB_DECLARE(Class, OdDbSymbolTable) \
  }
ODDB_TABLE(OdDbLayerTable);
ODDB_TABLE(OdDbTextStyleTable);
ODDB_TABLE(OdDbViewTable);
ODDB_TABLE(OdDbUCSTable);
ODDB_TABLE(OdDbRegAppTable);

class OdDbLinetypeTable : public OdDbSymbolTable {
  ODDB_DECLARE(OdDbLinetypeTable, OdDbSymbolTable)
 protected:
  std::vector<const char*> fixedRecords() const override { return {"ByBlock", "ByLayer"}; }
};

class OdDbDimStyleTable : public OdDbSymbolTable {
  ODDB_DECLARE(OdDbDimStyleTable, OdDbSymbolTable)
 protected:
  bool hasMoreReferences() const override { return true; }
};

class OdDbViewportTable : public OdDbSymbolTable {
  ODDB_DECLARE(OdDbViewportTable, OdDbSymbolTable)
 protected:
  bool namesAreUnique() const override { return false; }
};

class OdDbBlockTable : public OdDbSymbolTable {
  ODDB_DECLARE(OdDbBlockTable, OdDbSymbolTable)
 protected:
  OdString completeName(const OdString& name) override;
  std::vector<const char*> fixedRecords() const override {
    return {"*Model_Space", "*Paper_Space"};
  }

 private:
  int lastNumber_ = 0;
};

using OdDbSymbolTableRecordPtr = OdSmartPtr<OdDbSymbolTableRecord>;
using OdDbSymbolTablePtr = OdSmartPtr<OdDbSymbolTable>;
