/*
 * Keeps named records in two structures: records_ holds their order, byName_ finds a record by its
 * case-folded name. add() and setName() check a name and then update the index through
 * indexName(). Loading a DWG table takes two steps: fields() fills records_ with references, and
 * afterLoad() sorts out foreign records and indexes the names, which getAt() relies on.
 * nameFields() handles the data that records have in common.
 */
#include "kit/database/OdDbSymbolTable.h"

#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbSymbolTableRecord)
ODRX_DEFINE(OdDbSymbolTable)
ODRX_DEFINE(OdDbLayerTable)
ODRX_DEFINE(OdDbTextStyleTable)
ODRX_DEFINE(OdDbLinetypeTable)
ODRX_DEFINE(OdDbViewTable)
ODRX_DEFINE(OdDbUCSTable)
ODRX_DEFINE(OdDbRegAppTable)
ODRX_DEFINE(OdDbDimStyleTable)
ODRX_DEFINE(OdDbViewportTable)
ODRX_DEFINE(OdDbBlockTable)

const OdDbTableKind& odDbTableKind(int kind) {
  // The position of a row is its kind, so the rows must stay in the order of OdDbFields::Table.
  // LAYER is 0x32, its records are 0x33.
  static constexpr OdDbTableKind kKinds[OdDbFields::kTableCount] = {
      {"AcDbBlockTable", "AcDbBlockTableRecord", "BLOCK_RECORD", 0x30, OdDb::kR13},
      {"AcDbLayerTable", "AcDbLayerTableRecord", "LAYER", 0x32, OdDb::kR9},
      {"AcDbTextStyleTable", "AcDbTextStyleTableRecord", "STYLE", 0x34, OdDb::kR9},
      {"AcDbLinetypeTable", "AcDbLinetypeTableRecord", "LTYPE", 0x38, OdDb::kR9},
      {"AcDbViewTable", "AcDbViewTableRecord", "VIEW", 0x3C, OdDb::kR9},
      {"AcDbUCSTable", "AcDbUCSTableRecord", "UCS", 0x3E, OdDb::kR10},
      {"AcDbViewportTable", "AcDbViewportTableRecord", "VPORT", 0x40, OdDb::kR10},
      {"AcDbRegAppTable", "AcDbRegAppTableRecord", "APPID", 0x42, OdDb::kR12},
      {"AcDbDimStyleTable", "AcDbDimStyleTableRecord", "DIMSTYLE", 0x44, OdDb::kR12}};
  return kKinds[kind];
}

void OdDbSymbolTableRecord::setName(const OdString& name) {
  OdDbSymbolTable* table = ownerId().get<OdDbSymbolTable>();
  if (!table) {
    name_ = name;
    return;
  }
  const OdDbObjectId taken = table->getAt(name);
  if (taken && taken != objectId() && table->namesAreUnique())
    throw OdError_DuplicateRecordName(name);
  // Viewports may share a name, so the entry goes only when it belongs to this record. The new
  // name must be in place before indexName(), which reads it.
  if (table->byName_.value(name_.toCaseFolded()) == objectId())
    table->byName_.remove(name_.toCaseFolded());
  name_ = name;
  table->indexName(*this);
}

OdString odDbValidName(const OdString& name) {
  // Characters are replaced, not dropped: "a/b" becomes "a_b". Nothing but spaces gives an empty
  // name.
  OdString valid = name.trimmed().left(255);
  for (QChar& c : valid)
    if (c.unicode() < ' ' || OdString("|<>/\\*?='\":;,`").contains(c)) c = '_';
  return valid;
}

OdString odDbUnnumbered(const OdString& name) {
  if (!name.startsWith('*')) return name;
  // The star isn't a digit and stops the loop at the latest: "*U12" gives "*U", "*Paper_Space0"
  // gives "*Paper_Space".
  int end = name.size();
  while (name[end - 1].isDigit()) --end;
  return name.left(end);
}

void OdDbSymbolTableRecord::nameFields(OdDbFields& f, const char* marker,
                                       std::initializer_list<OdDbFields::Switch> own) {
  f.subclass("AcDbSymbolTableRecord");
  f.subclass(marker);
  // The number is cut from a copy; the record keeps its full name.
  if (f.dwg() && !f.reading() && isKindOf(OdDbBlockTableRecord::rxClass())) {
    OdString name = odDbUnnumbered(name_);
    f.text(2, name);
  } else {
    f.text(2, name_);
  }
  if (f.dxf()) {
    if (f.reading()) name_ = name_.trimmed();
    // A switch of bit 1 that is on and flags_ 0x40 are written as 0x41; reading 0x41 parts them
    // again, so that flags_ stays free of the switches' bits.
    int flags = flags_;
    for (const OdDbFields::Switch& s : own) flags |= *s.value ? s.bit : 0;
    f.int16(70, flags);
    for (const OdDbFields::Switch& s : own) {
      *s.value = flags & s.bit;
      flags &= ~s.bit;
    }
    flags_ = flags;
    return;
  }
  // 0x40: something refers to the record, 0x10: it depends on an external reference.
  bool referenced = true, dependent = flags_ & 0x10;
  // An index read as 257 sets 0x20 in the flags; 256 doesn't. Since 2007 the index alone tells
  // dependence, and referenced stays true, which sets 0x40.
  int xrefIndex = flags_ & 0x20 ? 257 : 0;
  if (f.since(OdDb::kR2007)) {
    xrefIndex = dependent ? 256 : 0;
    f.int16(0, xrefIndex);
    dependent = xrefIndex != 0;
  } else {
    f.flag(0, referenced);
    f.int16(0, xrefIndex);
    f.flag(0, dependent);
  }
  f.ref(0, xrefBlock_, OdDbFields::kHardPointer);
  if (f.reading())
    flags_ = (referenced ? 0x40 : 0) | (dependent ? 0x10 : 0) | (xrefIndex > 256 ? 0x20 : 0);
}

OdDbObjectId OdDbSymbolTable::getAt(const OdString& name) const {
  const OdDbObjectId id = byName_.value(name.toCaseFolded());
  // The index may still name an erased record; it counts as absent, so that its name can be used
  // again.
  return id.isErased() ? OdDbObjectId() : id;
}

OdDbObjectId OdDbSymbolTable::add(OdDbSymbolTableRecord* record, OdDbHandle handle) {
  // Completed first, so that "*U" is checked under its final name. Both checks come before
  // addObject(), so a refused record isn't added to the database.
  const OdString name = completeName(record->getName());
  if (name.isEmpty()) throw OdError(eEmptyRecordName);
  if (namesAreUnique() && has(name)) throw OdError_DuplicateRecordName(name);
  record->name_ = name;
  const OdDbObjectId id = database()->addObject(record, objectId(), handle);
  records_.push_back(id);
  indexName(*record);
  return id;
}

std::vector<OdDbObjectId> OdDbSymbolTable::records() const {
  std::vector<OdDbObjectId> there;
  there.reserve(records_.size());
  for (OdDbObjectId id : records_)
    if (id.isValid() && !id.isErased()) there.push_back(id);
  return there;
}

void OdDbSymbolTable::indexName(const OdDbSymbolTableRecord& record) {
  const OdString key = record.name_.toCaseFolded();
  const OdDbObjectId present = byName_.value(key);
  // The first living record keeps the name, which decides what getAt() finds among viewports of
  // one name.
  if (!present.isValid() || present.isErased()) byName_.insert(key, record.objectId());
}

void OdDbSymbolTable::fields(OdDbFields& f) {
  // DXF files hold the records themselves in place of references.
  if (f.dxf()) return;
  std::vector<OdDbObjectId> all = records(), fixed;
  if (!f.reading())
    all.erase(std::remove_if(all.begin(), all.end(), [&](OdDbObjectId id) { return !f.holds(id); }),
              all.end());
  // Records that every drawing has stand uncounted behind the others.
  for (const char* name : fixedRecords()) {
    // An absent record leaves a null reference in its place, because the file states no count for
    // these. On reading, the entries are overwritten below.
    fixed.push_back(getAt(name));
    all.erase(std::remove(all.begin(), all.end(), fixed.back()), all.end());
  }
  int64_t n = int64_t(all.size());
  f.int32(70, n);
  int64_t more = 0;
  if (f.since(OdDb::kR2000) && hasMoreReferences()) f.byte(0, more);
  f.listItems(0, n, all, [&](OdDbObjectId& id) { f.ref(0, id, OdDbFields::kSoftOwner); });
  for (OdDbObjectId& id : fixed) f.ref(0, id, OdDbFields::kHardOwner);
  std::vector<OdDbObjectId> unused;
  f.listItems(0, more, unused, [&](OdDbObjectId& id) { f.ref(0, id, OdDbFields::kHardPointer); });
  if (!f.reading()) return;
  records_ = all;
  records_.insert(records_.end(), fixed.begin(), fixed.end());
}

void OdDbSymbolTable::afterLoad() {
  // A damaged table may name records of others.
  const auto isStranger = [this](OdDbObjectId id) {
    const auto* record = id.get<OdDbSymbolTableRecord>();
    if (!record) return false;
    for (int kind = 0; kind < OdDbFields::kTableCount; ++kind)
      if (isA()->name() == QLatin1String(odDbTableKind(kind).table))
        return record->isA()->name() != QLatin1String(odDbTableKind(kind).record);
    return false;
  };
  // Done before indexing, so that a foreign record can't occupy a name.
  records_.erase(std::remove_if(records_.begin(), records_.end(), isStranger), records_.end());
  for (OdDbObjectId id : records_)
    if (auto* record = id.get<OdDbSymbolTableRecord>()) indexName(*record);
}

OdString OdDbBlockTable::completeName(const OdString& name) {
  // "*U" asks for a number; "*U12" and "*Model_Space" are complete.
  if (name.size() != 2 || name[0] != '*') return name;
  OdString numbered;
  // One counter serves all letters: in a new table "*U" gives "*U1", and "*D" after it gives
  // "*D2". Numbers already in use are skipped.
  do numbered = name + QString::number(++lastNumber_);
  while (has(numbered));
  return numbered;
}
