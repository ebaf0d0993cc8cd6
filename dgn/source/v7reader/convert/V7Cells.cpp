/*
 * Turns V7 cells, shared cell definitions and references to them into database elements, and the
 * cells of a library into models. The functions set up the cell itself and leave its parts to
 * others. The one exception are the solids of 3d designs, whose shared cells are exploded in a
 * step that is handed to the converter's later().
 */
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"

namespace {

// A name may be stored in two pieces. Definitions and references both join them here, so that the
// names match.
OdString nameOf(const CIsffSharedCell& r) { return r.getName() + r.getNameContinuation(); }

// Cells store their matrix with less than six digits, each cut off: one that is not turned has a
// scale of 0.999998. What turns and scales evenly is made to do so exactly.
OdGeMatrix3d withoutRounding(const OdGeMatrix3d& m, bool is3d) {
  constexpr double kDigit = 1e-5;
  // A length of 0.999998 gives a scale of 1. Below 0.001 too few of the stored digits are left to
  // tell rounding from intent, so the matrix stays as it is.
  const double scale = std::round(m.axis(0).length() / kDigit) * kDigit;
  if (scale < 100 * kDigit) return m;
  std::array<OdGeVector3d, 3> axes{m.axis(0), m.axis(1), m.axis(2)};
  // Each axis loses what it has along the ones before it, which are exact by then, and gets the
  // common length. An axis that is off by more than two digits in length or angle means uneven
  // scale or skew, and the stored matrix is returned. In 2d the third axis is left alone.
  for (size_t i = 0; i < (is3d ? 3 : 2); ++i) {
    if (std::fabs(axes[i].length() - scale) > 2 * kDigit) return m;
    for (size_t k = 0; k < i; ++k) {
      const double along = axes[i].dot(axes[k]) / (scale * scale);
      if (std::fabs(along) * scale > 2 * kDigit) return m;
      axes[i] -= axes[k] * along;
    }
    axes[i] = axes[i].normal() * scale;
  }
  return OdGeMatrix3d::coordSystem({}, axes[0], axes[1], axes[2]);
}

// The edges of a solid are its own elements.
void explodeSharedCells(OdDgCellHeader& solid) {
  std::vector<OdDgElementPtr> parts;
  // The parts are collected first and added after the walk, so the list doesn't grow while it is
  // walked. A reference that can't be exploded is not erased.
  solid.components()->forEach(kOdDgForWrite, [&parts](OdDgElement& e) {
    if (e.isKindOf(OdDgSharedCellReference::rxClass()) && e.explode(parts) == eOk) e.erase();
  });
  for (const OdDgElementPtr& cell : parts)
    cell->components()->forEach(kOdDgForRead, [&solid](OdDgElement& e) {
      // The part still belongs to the exploded cell, so the solid gets a copy.
      solid.add(static_cast<OdDgElement*>(e.clone().get()));
    });
}

}  // namespace

OdDgElementPtr convertV7Cell(Dgn7Converter& c, const CIsffCellInst& r) {
  OdDgCellHeaderPtr cell = c.make<OdDgCellHeader>();
  if (r.hasAttribute(OdDgOleLinkage::kPrimaryId)) cell = c.make<OdDgOle2Frame>();
  // A frame would move a shape along, which it has yet to get.
  cell->OdDgCellHeader::setOrigin(r.getOrigin());
  cell->setTransformation(withoutRounding(r.getTransformation(), c.is3d()), false);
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
  // Without a default model there are no units to copy, and the new model keeps those it was
  // created with.
  if (!main) return model;
  model->setStorageUnit(main->getStorageUnit());
  model->setMasterUnit(main->getMasterUnit());
  model->setSubUnit(main->getSubUnit());
  return model;
}
