// Walks through what an element refers to: other elements by their handles, records of tables by
// their entry ids, models by their numbers, colours by their indexes. The same statement serves to
// find what a copy in another design needs, and to make it point there.
#pragma once

#include "dgn/source/OdDgElementTypes.h"

#include <cstdint>

class OdDgReferenceVisitor {
 public:
  virtual ~OdDgReferenceVisitor() = default;

  virtual void element(uint64_t& handle) = 0;  // 0 names none
  virtual void model(uint32_t& number) = 0;
  virtual void color(uint32_t& index) = 0;

  void level(uint32_t& entryId) { record(OdDgKind::kLevels, entryId); }
  void font(uint32_t& entryId) { record(OdDgKind::kFonts, entryId); }
  void textStyle(uint32_t& entryId) { record(OdDgKind::kTextStyles, entryId); }
  void levelFilter(uint32_t& entryId) { record(OdDgKind::kLevelFilters, entryId); }
  void dimStyle(uint32_t& entryId) { record(OdDgKind::kDimStyles, entryId); }
  void lineStyle(uint32_t& entryId) { record(OdDgKind::kLineStyles, entryId); }
  virtual void displayStyle(uint32_t& entryId) {}

 protected:
  virtual void record(int tableKind, uint32_t& entryId) = 0;
};
