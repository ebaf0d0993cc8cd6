// Finds the elements of a growing list by a key in constant time: what the list has gained since
// the last question is entered first.
#pragma once

#include <map>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgElement.h"

template <class Key>
class OdDgElementIndex {
 public:
  using Entries = std::map<Key, OdDgElementId>;

  // Of equal keys the last one counts. `keyOf` takes an element.
  template <class KeyOf>
  const Entries& entries(OdDgDatabase* database, const std::vector<OdDgElementId>& list,
                         KeyOf keyOf) {
    const int aborts = database ? database->transactions().abortCount() : 0;
    if (list.size() < seen_ || aborts != aborts_) clear();
    aborts_ = aborts;
    for (; seen_ < list.size(); ++seen_)
      if (const OdDgElementPtr e = list[seen_].openElement(kOdDgForRead, true))
        entries_[keyOf(*e)] = list[seen_];
    return entries_;
  }
  template <class KeyOf>
  OdDgElementId find(OdDgDatabase* database, const std::vector<OdDgElementId>& list, const Key& key,
                     bool getErased, KeyOf keyOf) {
    const Entries& all = entries(database, list, keyOf);
    const auto it = all.find(key);
    return it == all.end() || (it->second.isErased() && !getErased) ? OdDgElementId() : it->second;
  }
  void clear() {  // after a key has changed
    entries_.clear();
    seen_ = 0;
  }

 private:
  Entries entries_;
  size_t seen_ = 0;
  int aborts_ = 0;
};
