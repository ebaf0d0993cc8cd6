// Tables that are no elements: the elements of one class among those that belong to no model, in
// the order of the file.
//
//   const OdDgElementId id = database->getNamedViewTable()->getAt("South");
#pragma once

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

template <class T>
class OdDgNonDBROCollection : public OdRxObject {
 public:
  explicit OdDgNonDBROCollection(OdDgDatabase& database) : database_(database) {}

  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return odNew<OdDgElementIterator>(
        database_.nonModelElements(), nullptr, atBeginning, skipErased,
        [](OdDgElementId id) { return !id.open<T>(kOdDgForRead, true).isNull(); });
  }
  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    database_.forEachNonModelElement<T>(mode, each);
  }
  bool has(OdDgElementId id) const {  // erased ones too
    const std::vector<OdDgElementId>& all = database_.nonModelElements();
    return id.open<T>(kOdDgForRead, true) && std::find(all.begin(), all.end(), id) != all.end();
  }
  // The first of the name; letter case doesn't count.
  OdDgElementId getAt(const OdString& name) const { return findByName(name, Qt::CaseInsensitive); }
  OdDgElementId findByName(const OdString& name, Qt::CaseSensitivity letterCase) const {
    OdDgElementId found;
    forEach(kOdDgForRead, [&](T& element) {
      if (found.isNull() && !element.getName().compare(name, letterCase))
        found = element.elementId();
    });
    return found;
  }
  void add(T* element) {
    database_.addNonModelElement(element);
  }  // eNullObjectPointer for none, 40

 protected:
  OdDgDatabase& database_;
};

#define ODDG_COLLECTION(Class)    \
  ODRX_DECLARE(Class, OdRxObject) \
  using OdDgNonDBROCollection::OdDgNonDBROCollection;
