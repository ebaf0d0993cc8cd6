// Cells as shared cells: copies of them, and those that are too long for one element.
#pragma once

#include <set>

#include "dgn/source/v7reader/records/CIsffCellInst.h"

// The names of all cells of a design.
class CellNameSet {
 public:
  explicit CellNameSet(const CIsffRecordsList& design) { add(design); }
  // A free name of six characters: the beginning of the base name with a number. Raises
  // eInvalidInput when all are taken.
  OdString makeUniqueName(const OdString& base);

 private:
  void add(const CIsffRecordsList& list);
  std::set<OdString> names_;
};

// The name of a cell, a library's cell or a shared cell definition, without blanks at its end; else
// empty.
OdString isffCellName(const CRecHeader& cell);
// Gives a definition the range, levels and classes of its components, and of the cell that it
// copies.
void setExtentOfComponents(CIsffSharedCellDef& definition, CRecHeader* cell = nullptr);

// While a design is written, puts the components of cells that are too long into shared cells. The
// design is as it was when this goes.
class IsffCellSplitter {
 public:
  static constexpr uint64_t kMaxLength = 98304;

  explicit IsffCellSplitter(CIsffRecordsList& design) : design_(design) {}
  ~IsffCellSplitter();
  // False when the record isn't a long cell: then it is still to be written.
  bool splitLargeCell(CIsffOutStream& s, CRecHeader& record);
  // Behind all elements of the design.
  void writeDefinitions(CIsffOutStream& s);

 private:
  struct Split {
    CIsffRecordsList* cell;
    std::vector<std::unique_ptr<CIsffSharedCellDef>> definitions;
  };
  CIsffRecordsList& design_;
  std::unique_ptr<CellNameSet> names_;
  std::vector<Split> splits_;
};
