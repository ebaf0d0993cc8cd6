/*
 * Finds objects by name without regard to case, and reads and writes dictionaries and records of
 * free data. Entries stand in a vector in the order they came, while a hash leads from the folded
 * name to the place in the vector, so each change has to keep the two in step. The fields methods
 * serve both reading and writing; the dictionary's works on a sorted copy and, after reading,
 * builds the vector and the hash anew through setAt.
 */
#include "kit/database/OdDbDictionary.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbDictionary)
ODRX_DEFINE(OdDbDictionaryWithDefault)
ODRX_DEFINE(OdDbXrecord)

int OdDbDictionary::indexOf(const OdString& name) const {
  return byName_.value(name.toCaseFolded(), -1);
}

OdDbObjectId OdDbDictionary::getAt(const OdString& name) const {
  const int i = indexOf(name);
  // An entry whose object is erased counts as absent here, though indexOf and has() still find it.
  return i < 0 || entries_[size_t(i)].id.isErased() ? OdDbObjectId() : entries_[size_t(i)].id;
}

OdDbObjectId OdDbDictionary::setAt(const OdString& name, const OdDbObjectPtr& object) {
  // The object needs an id before it can be entered. If neither side has a database, this throws
  // before any entry changes.
  if (!object->database()) {
    if (!database()) throw OdError(eNoDatabase);
    database()->addObject(object, objectId());
  }
  setAt(name, object->objectId());
  return object->objectId();
}

void OdDbDictionary::setAt(const OdString& name, OdDbObjectId id) {
  const int i = indexOf(name);
  if (i >= 0) {
    // The entry keeps its place and its first spelling: setting "WALLS" over "Walls" changes only
    // the id.
    entries_[size_t(i)].id = id;
    return;
  }
  // The size before push_back is the place that the new entry will get, so this line has to come
  // first.
  byName_.insert(name.toCaseFolded(), int(entries_.size()));
  entries_.push_back({name, id});
}

OdDbObjectId OdDbDictionary::remove(const OdString& name) {
  const int i = indexOf(name);
  if (i < 0) return {};
  const OdDbObjectId id = entries_[size_t(i)].id;
  entries_.erase(entries_.begin() + i);
  // The entries behind the removed one move up: without A, the list A, B, C has B at 0 and C at 1.
  // All places are therefore entered again.
  byName_.clear();
  for (size_t k = 0; k < entries_.size(); ++k)
    byName_.insert(entries_[k].name.toCaseFolded(), int(k));
  return id;
}

OdString OdDbDictionary::nameAt(OdDbObjectId id) const {
  for (const Entry& e : entries_)
    if (e.id == id) return e.name;
  return {};
}

std::vector<OdDbDictionary::Entry> OdDbDictionary::sorted() const {
  std::vector<Entry> all;
  for (const Entry& e : entries_)
    if (!e.id.isErased()) all.push_back(e);
  std::sort(all.begin(), all.end(),
            [](const Entry& a, const Entry& b) { return odCompareNoCase(a.name, b.name) < 0; });
  return all;
}

void OdDbDictionary::fields(OdDbFields& f) {
  f.subclass("AcDbDictionary");
  std::vector<Entry> all = sorted();
  // Entries whose objects aren't being written are dropped before the count is taken below, so the
  // count matches the list.
  if (!f.reading())
    all.erase(
        std::remove_if(all.begin(), all.end(), [&](const Entry& e) { return !f.holds(e.id); }),
        all.end());
  auto ref = [&](Entry& e) {
    f.ref(hard_ ? 360 : 350, e.id, hard_ ? OdDbFields::kHardOwner : OdDbFields::kSoftOwner);
  };
  if (f.dxf()) {
    if (f.reading() || f.since(OdDb::kR2000)) {
      f.flag(280, hard_, 0);
      f.int16(281, cloning_);
    }
    f.listItems(3, OdDbFields::kAnyCount, all, [&](Entry& e) {
      f.text(3, e.name);
      ref(e);
      // The code may disagree with the flag. If nothing was found under the expected one, say 350,
      // the other, 360, is tried.
      if (f.reading() && e.id.isNull()) f.ref(hard_ ? 350 : 360, e.id, OdDbFields::kSoftOwner);
    });
  } else {
    int64_t n = int64_t(all.size());
    f.int32(0, n);
    if (f.version() == OdDb::kR14) {
      f.constant(0, 0, OdDbFields::kByte);
    }
    if (f.since(OdDb::kR2000)) {
      f.int16(281, cloning_);
      f.byte(280, hard_);
    }
    f.listItems(3, n, all, [&](Entry& e) {
      f.text(3, e.name);
      f.ref(0, e.id, OdDbFields::kSoftOwner);
    });
  }
  if (!f.reading()) return;
  // Going through setAt merges names that differ only in case, and the last id wins. Null ids are
  // dropped.
  entries_.clear();
  byName_.clear();
  for (const Entry& e : all)
    if (!e.id.isNull()) setAt(e.name, e.id);
}

void OdDbDictionaryWithDefault::fields(OdDbFields& f) {
  OdDbDictionary::fields(f);
  f.subclass("AcDbDictionaryWithDefault");
  f.ref(340, default_, OdDbFields::kHardPointer);
}

void OdDbXrecord::fields(OdDbFields& f) {
  f.subclass("AcDbXrecord");
  // R13 and R14 lack the flag. A file that seems older has such records only if it names no
  // release.
  if (f.dxf() && (f.since(OdDb::kR2000) || !f.since(OdDb::kR13))) f.int16(280, cloning_);
  f.values(chain_);
  // Here the flag follows the values, while in DXF it precedes them.
  if (f.dwg() && f.since(OdDb::kR2000)) f.int16(280, cloning_);
}
