// Named references to objects, and records of free data.
#pragma once

#include <QHash>

#include "kit/database/OdDbObject.h"

class OdDbDictionary : public OdDbObject {
  ODDB_DECLARE(OdDbDictionary, OdDbObject)
  struct Entry {
    OdString name;
    OdDbObjectId id;
  };
  enum Cloning : int { kNotApplicable = 0, kIgnore = 1, kReplace = 2 };

  // Names are told apart without regard to case.
  OdDbObjectId getAt(const OdString& name) const;
  bool has(const OdString& name) const { return indexOf(name) >= 0; }
  // Replaces an entry of that name. An object without a database is added to this one's.
  OdDbObjectId setAt(const OdString& name, const OdDbObjectPtr& object);
  void setAt(const OdString& name, OdDbObjectId id);
  OdDbObjectId remove(const OdString& name);
  OdString nameAt(OdDbObjectId id) const;

  const std::vector<Entry>& entries() const { return entries_; }  // in the order they came
  std::vector<Entry> sorted() const;  // by name, erased objects left out

  void fields(OdDbFields& f) override;

 private:
  int indexOf(const OdString& name) const;
  std::vector<Entry> entries_;
  QHash<OdString, int> byName_;  // folded name to place
  int cloning_ = kIgnore;
  bool hard_ = false;
};
using OdDbDictionaryPtr = OdSmartPtr<OdDbDictionary>;

// A dictionary whose look-ups of unknown names answer a default entry (plot style names).
class OdDbDictionaryWithDefault : public OdDbDictionary {
  ODDB_DECLARE(OdDbDictionaryWithDefault, OdDbDictionary)
  void setDefaultId(OdDbObjectId id) { default_ = id; }
  void fields(OdDbFields& f) override;

 private:
  OdDbObjectId default_;
};

class OdDbXrecord : public OdDbObject {
  ODDB_DECLARE(OdDbXrecord, OdDbObject)
  OdResBufPtr rbChain() const { return chain_; }
  void setFromRbChain(const OdResBufPtr& chain) { chain_ = chain; }
  int cloning() const { return cloning_; }

  void fields(OdDbFields& f) override;

 private:
  OdResBufPtr chain_;
  int cloning_ = 1;
};
using OdDbXrecordPtr = OdSmartPtr<OdDbXrecord>;
