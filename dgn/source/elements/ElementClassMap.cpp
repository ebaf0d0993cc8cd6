/*
 * Keeps one table for the whole process, from element type and subtype to class, and creates
 * elements out of it.
 */
#include "dgn/source/elements/ElementClassMap.h"

#include <unordered_map>

#include "dgn/source/elements/OdDgElement.h"

// Made on first use and never destroyed, so it can be used from the constructors and destructors
// of static objects.
static std::unordered_map<uint32_t, OdRxClass*>& elementClasses() {
  static auto* map = new std::unordered_map<uint32_t, OdRxClass*>;
  return *map;
}

void ElementClassMap::setClass(int type, int subType, OdRxClass* elementClass) {
  // Type 2 with subtype 1 gives the key 0x20001; a subtype of -1 is kept as 0xFF.
  elementClasses()[uint32_t(type) << 16 | uint32_t(subType & 0xFF)] = elementClass;
}

OdDgElementPtr ElementClassMap::createElement(int type, int subType) {
  const auto it = elementClasses().find(uint32_t(type) << 16 | uint32_t(subType & 0xFF));
  return it == elementClasses().end() || !it->second ? nullptr
                                                     : OdDgElementPtr(it->second->create());
}

void ElementClassMap::removeClass(int type, int subType) { setClass(type, subType, nullptr); }

void ElementClassMap::clear() { elementClasses().clear(); }
