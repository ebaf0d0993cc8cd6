// Walks through what an element refers to. The same statement serves to list the references and,
// when an element is cloned into another design, to replace them.
#pragma once

#include <cstdint>

class OdDgReferenceVisitor {
 public:
  virtual ~OdDgReferenceVisitor() = default;
  virtual void element(uint64_t& handle) {}
  // Entry ids of table records, and colour indexes.
  virtual void level(uint32_t& entryId) {}
  virtual void lineStyle(uint32_t& entryId) {}
  virtual void textStyle(uint32_t& entryId) {}
  virtual void font(uint32_t& entryId) {}
  virtual void dimStyle(uint32_t& entryId) {}
  virtual void material(uint32_t& entryId) {}
  virtual void model(uint32_t& entryId) {}
  virtual void color(uint32_t& index) {}
};
