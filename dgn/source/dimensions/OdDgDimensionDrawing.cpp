// Which drawing each kind of dimension has, and the picture that may take its place.
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimDrawing.h"
#include "dgn/source/elements/OdDgDependencyLinkage.h"

bool OdDgDimension::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (drawSuppression_ || drawProxyCell(draw)) return true;
  OdDgDimDrawListener nobody;
  drawTo(draw, nobody);
  return true;
}

OdResult OdDgDimension::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return drawSuppression_ ? eInvalidExtents : OdDgGraphicsElement::getGeomExtentsOwn(extents);
}

void OdDgDimension::drawTo(OdGiWorldDraw& draw, OdDgDimDrawListener& listener) const {
  const OdDgDimDrawing d(*this, draw, listener);
  switch (getDimensionType()) {
    case kRadius:
    case kRadiusExtended:
      return drawRadialDimension(d, true);
    case kDiameter:
    case kDiameterExtended:
      return drawRadialDimension(d, false);
    case kDiameterParallel:
      return drawDiameterParallelDimension(d);
    case kDiameterPerpendicular:
      return drawDiameterPerpendicularDimension(d);
    case kCenter:
      return drawDimensionCenterMark(d);
    case kOrdinate:
      return drawOrdinateDimension(d);
    case kLabelLine:
      return drawLabelLineDimension(d);
    case kNote:
      return drawNoteDimension(d);
    default:
      return isAngular() ? drawAngularDimension(d) : drawLinearDimension(d);
  }
}

// A shared cell that the program which made the dimension has drawn.
bool OdDgDimension::drawProxyCell(OdGiWorldDraw& draw) const {
  const auto option = getOption<OdDgDimOptionProxyCell>();
  if (!isProxyCellValid_ || !option || !database()) return false;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDepLinkageElementId::cast(l);
    if (!link || link->applicationValue != kProxyCellDependency) continue;
    for (size_t i = 0; i < link->getCount(); ++i) {
      const auto definition =
          database()->getElementId(link->getAt(i)).open<OdDgSharedCellDefinition>();
      if (!definition) continue;
      const auto cell = odNew<OdDgSharedCellReference>();
      cell->copySymbologyFrom(*this);
      cell->set3dFlag(get3dFlag());
      cell->setDefinition(*definition);
      const OdGeMatrix3d placement = OdGeMatrix3d::scaling(OdGeScale3d(1 / uorsPerUnit())) *
                                     OdGeMatrix3d::translation(option->origin.asVector()) *
                                     option->rotation;
      cell->setOrigin(placement.origin());
      cell->setTransformation(placement);
      cell->worldDraw(draw);
      return true;
    }
  }
  isProxyCellValid_ = false;
  return false;
}
