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
  using Test = bool (*)(const T&);  // for a table whose members have no class in common
  explicit OdDgNonDBROCollection(OdDgDatabase& database, Test isMember = nullptr)
      : isMember_(isMember), database_(database) {}

  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return odNew<OdDgElementIterator>(
        database_.nonModelElements(), nullptr, atBeginning, skipErased,
        [test = isMember_](OdDgElementId id) { return isOneOf(id, test); });
  }
  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    database_.forEachNonModelElement<T>(mode, [&](T& element) {
      if (!isMember_ || isMember_(element)) each(element);
    });
  }
  bool has(OdDgElementId id) const {  // erased ones too
    const std::vector<OdDgElementId>& all = database_.nonModelElements();
    return isOneOf(id, isMember_) && std::find(all.begin(), all.end(), id) != all.end();
  }
  // The first of the name; letter case doesn't count.
  OdDgElementId getAt(const OdString& name) const { return findByName(name, Qt::CaseInsensitive); }
  OdDgElementId findByName(const OdString& name, Qt::CaseSensitivity letterCase) const {
    OdDgElementId found;
    forEach(kOdDgForRead, [&](T& element) {
      if (found.isNull() && !nameOf(element).compare(name, letterCase)) found = element.elementId();
    });
    return found;
  }
  // Raises eNullObjectPointer, eNotThatKindOfClass and eWrongDatabase.
  void add(T* element) {
    if (element && isMember_ && !isMember_(*element)) throw OdError(eNotThatKindOfClass);
    database_.addNonModelElement(element);
  }

 protected:
  static bool isOneOf(OdDgElementId id, Test isMember) {
    const auto element = id.open<T>(kOdDgForRead, true);
    return element && (!isMember || isMember(*element));
  }
  static OdString nameOf(const T& element) {
    if constexpr (std::is_same_v<T, OdDgElement>)
      return element.getLookupName();
    else
      return element.getName();
  }

  const Test isMember_;
  OdDgDatabase& database_;
};

#define ODDG_COLLECTION(Class)    \
  ODRX_DECLARE(Class, OdRxObject) \
  using OdDgNonDBROCollection::OdDgNonDBROCollection;
