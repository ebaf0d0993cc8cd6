// Names that nothing in a table or a dictionary of the drawing has yet.
#pragma once

#include <cstdint>
#include <map>

#include "kit/runtime/OdString.h"

namespace TD_DGN_IMPORT {

// The wanted name where it is one and is free; else the stem with the first number from `next` on
// that makes a free one. `next` moves on, for callers who ask for many names of one stem.
template <class Names>
OdString freeName(const Names& taken, const OdString& wanted, const OdString& stem,
                  uint32_t& next) {
  OdString name = wanted;
  while (name.isEmpty() || taken.has(name)) name = stem + OdString::number(next++);
  return name;
}

template <class Names>
OdString freeName(const Names& taken, const OdString& wanted, const OdString& stem, int first = 1) {
  auto next = uint32_t(first);
  return freeName(taken, wanted, stem, next);
}

// "Walls", "Walls_1", …
template <class Names>
OdString freeName(const Names& taken, const OdString& wanted) {
  return freeName(taken, wanted, wanted + '_');
}

// For names that come by the thousand: each has a counter. "Door", "Door_2", "Door_4", …
template <class Names>
OdString countedName(const Names& taken, const OdString& wanted, const char* stemOfNameless,
                     std::map<OdString, uint32_t>& counters) {
  uint32_t& next = counters.try_emplace(wanted, 1).first->second;
  const OdString name =
      freeName(taken, wanted, wanted.isEmpty() ? OdString(stemOfNameless) : wanted + '_', next);
  ++next;
  return name;
}

}  // namespace TD_DGN_IMPORT
