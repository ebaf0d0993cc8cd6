// Tables that are no elements: the elements of one class among those that belong to no model, in
// the order of the file.
//
//   const OdDgNamedViewTable views(*database);
//   const OdDgElementId id = views.getAt("South");
#pragma once

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

template <class T>
class OdDgNonDBROCollection {
 public:
  explicit OdDgNonDBROCollection(OdDgDatabase& database) : database_(database) {}

  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    database_.forEachNonModelElement<T>(mode, each);
  }
  bool has(OdDgElementId id) const {  // erased ones too
    const std::vector<OdDgElementId>& all = database_.nonModelElements();
    return id.open<T>(kOdDgForRead, true) && std::find(all.begin(), all.end(), id) != all.end();
  }
  // The first of the name; letter case doesn't count.
  OdDgElementId getAt(const OdString& name) const {
    OdDgElementId found;
    forEach(kOdDgForRead, [&](T& element) {
      if (found.isNull() && odEqualNoCase(element.getName(), name)) found = element.elementId();
    });
    return found;
  }
  void add(T* element) { database_.addNonModelElement(element); }  // 20 for none, 40

 protected:
  OdDgDatabase& database_;
};
