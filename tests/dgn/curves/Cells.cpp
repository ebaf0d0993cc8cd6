/*
 * Adds one sample to the list of kinds: a named, turned cell that holds a line and a second cell
 * built the same way, so that tests also meet components inside components.
 */
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "tests/dgn/curves/EachKind.h"

void addCells(std::vector<Kind>& kinds, bool is3d) {
  const auto cell = [is3d] {
    const OdDgCellHeaderPtr e = odNewInForm<OdDgCellHeader>(is3d);
    const auto line = odNewInForm<OdDgLine>(is3d);
    line->setEndPoint({3, 4, 5});
    e->add(line);
    e->setName("cell");
    e->setOrigin({1, 2, is3d ? 3.0 : 0});
    e->setTransformation(OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis));
    return e;
  };
  const OdDgCellHeaderPtr outer = cell();
  outer->add(cell());
  kinds.push_back({"cell", outer, 4 + (is3d ? 148 : 84)});
}
