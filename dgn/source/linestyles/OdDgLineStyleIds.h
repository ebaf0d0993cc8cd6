// What the line styles of a design use without being in its file. The design keeps them, as its
// table may be missing; the table and the resources make them when they are first asked for.
#pragma once

#include <map>

#include "dgn/source/elements/OdDgElementId.h"

struct OdDgLineStyleIds {
  // By entry id: the styles that every design has and those of resource files; the twins of the
  // dotted ones.
  std::map<uint32_t, OdDgElementId> outsideOfFile, withLongDots;
  // Of resource files, by whether they are V7 and their number.
  std::map<std::pair<bool, uint32_t>, OdDgElementId> symbolCells;
  // The text styles of the symbols in ordinary line types.
  OdDgElementId textStyle, fileShapeStyle, resourceShapeStyle;
};
