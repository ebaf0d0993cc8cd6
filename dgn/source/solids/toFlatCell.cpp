/*
 * Packs curves into a new 2D cell with the symbology and class of the solid, whose origin is the
 * middle of the solid's extents where those are valid.
 */
#include "dgn/source/solids/toFlatCell.h"

#include "dgn/source/cells/OdDgCellHeader.h"

OdDgElementPtr toFlatCell(const OdDgGraphicsElement& solid,
                          const std::vector<OdDgElementPtr>& curves) {
  const auto cell = OdDgCellHeader2d::createObject();
  cell->copySymbologyFrom(solid);
  cell->setElementClass(solid.getElementClass());
  OdGeExtents3d box;
  if (solid.getGeomExtents(box) == eOk && box.isValidExtents())
    cell->setOrigin(OdGePoint3d(box.center().convert2d()));
  for (const OdDgElementPtr& curve : curves) cell->add(curve->convertTo2d());
  return cell.get();
}
