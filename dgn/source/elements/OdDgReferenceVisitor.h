// Walks through what an element refers to: other elements by their handles, records of tables by
// their entry ids, models by their numbers, colours by their indexes. The same statement serves to
// find what a copy in another design needs, and to make it point there.
#pragma once

#include <cstdint>

class OdDgReferenceVisitor {
 public:
  virtual ~OdDgReferenceVisitor() = default;

  virtual void element(uint64_t& handle) = 0;  // 0 names none
  virtual void model(uint32_t& number) = 0;
  virtual void color(uint32_t& index) = 0;

  void level(uint32_t& entryId) { record(1, entryId); }
  void font(uint32_t& entryId) { record(2, entryId); }
  void textStyle(uint32_t& entryId) { record(3, entryId); }
  void levelFilter(uint32_t& entryId) { record(4, entryId); }
  void dimStyle(uint32_t& entryId) { record(5, entryId); }
  void lineStyle(uint32_t& entryId) { record(7, entryId); }
  void material(uint32_t& entryId) { record(18, entryId); }

 protected:
  // The table is that of element type 96 and this kind.
  virtual void record(int tableKind, uint32_t& entryId) = 0;
};
