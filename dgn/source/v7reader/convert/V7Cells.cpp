#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"

namespace {

OdString nameOf(const CIsffSharedCell& r) { return r.getName() + r.getNameContinuation(); }

// The edges of a solid are its own elements.
void explodeSharedCells(OdDgCellHeader& solid) {
  std::vector<OdDgElementPtr> parts;
  solid.components()->forEach(kOdDgForWrite, [&parts](OdDgElement& e) {
    if (e.isKindOf(OdDgSharedCellReference::rxClass()) && e.explode(parts) == eOk) e.erase();
  });
  for (const OdDgElementPtr& cell : parts)
    cell->components()->forEach(kOdDgForRead, [&solid](OdDgElement& e) {
      solid.add(static_cast<OdDgElement*>(e.clone().get()));
    });
}

}  // namespace

OdDgElementPtr convertV7Cell(Dgn7Converter& c, const CIsffCellInst& r) {
  OdDgCellHeaderPtr cell = c.make<OdDgCellHeader>();
  if (r.hasAttribute(OdDgOleLinkage::kPrimaryId)) cell = c.make<OdDgOle2Frame>();
  // A frame would move a shape along, which it has yet to get.
  cell->OdDgCellHeader::setOrigin(r.getOrigin());
  cell->setTransformation(r.getTransformation(), false);
  cell->setName(r.getName().trimmed());
  if (c.is3d())
    c.later([cell] {
      if (cell->getBRepEntityType() != cell->kNoBRep) explodeSharedCells(*cell);
    });
  return cell;
}

OdDgElementPtr convertV7SharedCellDef(Dgn7Converter& c, const CIsffSharedCellDef& r) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName(nameOf(r));
  definition->setOrigin(r.getOrigin());
  definition->set3dElement(c.is3d());
  return definition;
}

OdDgElementPtr convertV7SharedCellInst(Dgn7Converter& c, const CIsffSharedCellInst& r) {
  const auto cell = OdDgSharedCellReference::createObject();
  cell->setDefinitionName(nameOf(r));
  cell->setOrigin(r.isOriginAssociative() ? resolveV7Point(c, r.getOrigin()) : r.getOrigin().point);
  cell->setTransformation(r.getTransformation());
  cell->setClassMap(r.getClass());
  cell->setLevelOverride(r.getFlag0());
  cell->setOverrideFlagBit1(r.getFlag1());
  cell->setClassOverride(r.getFlag2());
  cell->setColorOverride(r.getColorOverride());
  cell->setWeightOverride(r.getFlag4());
  cell->setStyleOverride(r.getFlag5());
  cell->setOverrideFlagBit6(r.isOriginAssociative());
  return cell;
}

// The cells of a cell library become models, in the units of the design.
OdDgElementPtr convertV7ToModel(Dgn7Converter& c, const CIsffCellHeader& r) {
  const auto main = c.database().getDefaultModelId().open<OdDgModel>();
  const auto model = OdDgModel::createObject();
  model->setName(r.getName().trimmed());
  model->setDescription(r.getDescription().trimmed());
  model->set3dFlag(c.is3d());
  model->setType(2);
  model->setBRepScaleBase(0);
  if (!main) return model;
  model->setStorageUnit(main->getStorageUnit());
  model->setMasterUnit(main->getMasterUnit());
  model->setSubUnit(main->getSubUnit());
  return model;
}
