// The elements of one class among those that belong to no model, in the order of the file.
//
//   const OdDgElementId id = database->getNamedViewTable()->getAt("South");
#pragma once

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgCollection.h"

template <class T>
class OdDgNonDBROCollection : public OdDgCollection {
 public:
  using Member = T;
  using Test = bool (*)(const T&);  // for a table whose members have no class in common
  explicit OdDgNonDBROCollection(OdDgDatabase& database, Test isMember = nullptr)
      : OdDgCollection(&database), isMember_(isMember) {}
  explicit OdDgNonDBROCollection(Test isMember = nullptr)  // until it is given a database
      : OdDgCollection(nullptr), isMember_(isMember) {}

  OdDgElementIteratorPtr createIterator(bool atBeginning = true,
                                        bool skipErased = true) const override {
    return odNew<OdDgElementIterator>(
        design().nonModelElements(), nullptr, atBeginning, skipErased,
        [test = isMember_](OdDgElementId id) { return isOneOf(id, test); });
  }
  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    design().template forEachNonModelElement<T>(mode, [&](T& element) {
      if (!isMember_ || isMember_(element)) each(element);
    });
  }
  bool has(OdDgElementId id) const {  // erased ones too
    const std::vector<OdDgElementId>& all = design().nonModelElements();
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
    design().addNonModelElement(element);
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
};

#define ODDG_COLLECTION(Class)                        \
  ODRX_DECLARE(Class, OdDgElement)                    \
  using OdDgNonDBROCollection::OdDgNonDBROCollection; \
  void addChildElement(OdDgElement* child) override { \
    add(OdSmartPtr<Member>(OdDgElementPtr(child)));   \
  }
