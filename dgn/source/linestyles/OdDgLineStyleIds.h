// The ids of a design's line styles, and of those that it uses without holding them: the styles
// that every design has, those of resource files, and the cells of their symbols.
#pragma once

#include <map>
#include <vector>

#include "dgn/source/elements/OdDgElementId.h"

class OdDgLineStyleIds {
 public:
  explicit OdDgLineStyleIds(OdDgDatabase& database) : database_(database) {}

  // See OdDgDatabase::getLineStyleId.
  OdDgElementId getId(uint32_t entryId);
  OdDgElementId getIdForDrawing(uint32_t entryId);
  OdDgElementId getId(const OdString& name);
  // By the number that resource files of either version give it. Makes the cell, when there is none
  // yet, out of the elements that the files hold as bytes.
  OdDgElementId getSymbolId(uint32_t number, bool isV7, const std::vector<uint8_t>& data);

 private:
  OdDgDatabase& database_;
  std::map<uint32_t, OdDgElementId> outsideOfFile_, withLongDots_;
  std::map<std::pair<bool, uint32_t>, OdDgElementId> symbols_;
};
