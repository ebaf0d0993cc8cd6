// Finds the elements of a growing list by a key without opening them all: what the list has gained
// since the last question is entered first.
#pragma once

#include <algorithm>
#include <map>
#include <optional>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgElement.h"

template <class Key>
class OdDgElementIndex {
 public:
  using Ids = std::vector<OdDgElementId>;
  using Entries = std::map<Key, Ids>;  // in the order in which they have taken the key

  // Of equal keys the last one counts, or the first one; but never an erased one before another.
  explicit OdDgElementIndex(bool firstCounts = false) : firstCounts_(firstCounts) {}
  OdDgElementId choose(const Ids& ids, bool getErased) const {
    for (size_t i = 0; i < ids.size(); ++i)
      if (const OdDgElementId id = ids[firstCounts_ ? i : ids.size() - 1 - i]; !id.isErased())
        return id;
    return getErased && !ids.empty() ? ids.back() : OdDgElementId();
  }

  // `keyOf` takes an element, and answers none for one that isn't to be found.
  template <class KeyOf>
  const Entries& entries(OdDgDatabase* database, const Ids& list, KeyOf keyOf) {
    const int aborts = database ? database->transactions().abortCount() : 0;
    if (list.size() < seen_ || aborts != aborts_) clear();
    aborts_ = aborts;
    for (; seen_ < list.size(); ++seen_)
      if (const OdDgElementPtr e = list[seen_].openElement(kOdDgForRead, true))
        if (const std::optional<Key> key = keyOf(*e)) entries_[*key].push_back(list[seen_]);
    return entries_;
  }
  template <class KeyOf>
  OdDgElementId find(OdDgDatabase* database, const Ids& list, const Key& key, bool getErased,
                     KeyOf keyOf) {
    const Entries& all = entries(database, list, keyOf);
    const auto it = all.find(key);
    return it == all.end() ? OdDgElementId() : choose(it->second, getErased);
  }

  // After a key has changed. What hasn't been entered yet will be, under its new key.
  void move(OdDgElementId id, const Key& from, const Key& to) {
    const auto it = entries_.find(from);
    if (it == entries_.end() || from == to) return;
    const auto at = std::find(it->second.begin(), it->second.end(), id);
    if (at == it->second.end()) return;
    it->second.erase(at);
    entries_[to].push_back(id);
  }
  void clear() {
    entries_.clear();
    seen_ = 0;
  }

 private:
  const bool firstCounts_;
  Entries entries_;
  size_t seen_ = 0;
  int aborts_ = 0;
};
