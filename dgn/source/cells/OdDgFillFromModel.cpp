// What a model shows, copied into a cell or into the definition of a shared cell.
#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/editing/OdDgCloning.h"
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

// Refers to the cell without owning it, so the cell must outlive the call of fill that uses this.
struct Target {
  OdDgGraphicsElement& cell;
  bool is3d;
  double bRepScale;  // of the model that it is in; 0 for none
};

void scaleSolid(OdDgCellHeader& cell, double factor) {
  if (std::fabs(factor - 1) <= kGeTol || !cell.getBRepEntityType()) return;
  auto body = cell.findLinkage<OdDgBrepLinkage>();
  // A cell can count as a solid by its name alone, and then has no linkage yet to carry the
  // factor.
  if (!body) body = OdDgBrepLinkage::createObject();
  // A value near zero means that none is set, so the factor replaces it. Otherwise the two
  // multiply: 2 with a factor of 3 becomes 6.
  body->setValue(std::fabs(body->getValue()) <= kGeTol ? factor : body->getValue() * factor);
  cell.replaceLinkage(body.get());
}

// Puts the elements that a cell has got since it had `first` of them into its form and its place.
void settle(OdDgElement& cell, size_t first, const Target& target, double bRepFactor,
            const OdGeMatrix3d& placement) {
  // Starts at first so that elements which the cell had before the copying are not moved a second
  // time.
  for (size_t i = first; i < cell.components()->ids().size(); ++i) {
    OdDgElementPtr e = cell.components()->ids()[i].openElement(kOdDgForWrite);
    if (!e) continue;
    // Scaled before the conversion, so that the new scale is already in the element when convertTo
    // makes another from it.
    if (const auto solid = OdDgCellHeader3d::cast(e)) scaleSolid(*solid, bRepFactor);
    if (const OdDgElementPtr converted = e->convertTo(target.is3d); converted != e) {
      e->handOverTo(converted);
      // From here on e is the element that replaced the old one, so the placement reaches the one
      // that stays.
      e = converted;
    }
    e->transformBy(placement);
  }
}

// What a shared cell's reference sets for the elements that it shows.
void applyOverrides(const OdDgSharedCellReference& reference, OdDgElement& e) {
  const auto part = OdDgGraphicsElement::cast(&e);
  if (!part) return;
  constexpr uint32_t kLevelByCell = 256;
  const uint32_t level = part->getLevelEntryId();
  // Only parts on the default level or on the by-cell level take the level of the reference. Parts
  // on a level of their own keep it.
  if (level == kDgDefaultLevel || level == kLevelByCell)
    part->setLevelEntryId(reference.getLevelEntryId());
  reference.applyOverridesTo(*part);
}

bool fill(const Target& target, OdDgModel& model, const OdGeMatrix3d& placement,
          bool withReferences) {
  OdDgDatabase &from = *model.database(), &to = *target.cell.database();
  const size_t before = target.cell.components()->ids().size();
  // With a base of 2000 in the source and 1000 in the target the factor is 2. A target without a
  // model has 0 and leaves solids unscaled.
  const double bRepFactor = target.bRepScale ? bRepScaleOf(model) / target.bRepScale : 1;
  const auto newMapping = [&to] {
    const auto mapping = OdDgIdMapping::createObject();
    mapping->setDestDb(&to);
    return mapping;
  };

  const OdDgIdMappingPtr mapping = newMapping();
  OdDgCloning cloning(*mapping, from, &from != &to);
  // Ties the model to the target cell before the first copy is made, so that the cell stands for
  // the model during the cloning.
  mapping->assign({model.elementId(), target.cell.elementId(), false, true});
  // References to shared cells become cells, each with copies of its own.
  struct Instance {
    // Two references may show the same definition, and each needs its own copies of the same
    // parts, which one common mapping could not tell apart.
    OdDgIdMappingPtr mapping;
    OdDgCellHeaderPtr cell;
    OdGeMatrix3d placement;
  };
  std::vector<Instance> instances;
  // A list of its own, so that elements added while copying do not lengthen the loop when the
  // target lies in the same model.
  const std::vector<OdDgElementId> shown = model.graphicElements();
  for (OdDgElementId id : shown) {
    const auto e = id.open<OdDgGraphicsElement>();
    if (!e || e->getElementType() == OdDgType::kRasterFrame || e->isInvisibleOverridable())
      continue;
    const auto reference = OdDgSharedCellReference::cast(e);
    if (!reference) {
      cloning.copy(*e, &target.cell);
      continue;
    }
    const OdDgSharedCellDefinitionPtr definition = reference->findDefinition();
    if (!definition) continue;
    const Instance instance{newMapping(), odNewInForm<OdDgCellHeader>(target.is3d),
                            reference->getPlacement()};
    OdDgCloning parts(*instance.mapping, from, &from != &to);
    definition->forEachElement([&](OdDgElement& part) {
      if (const OdDgElementPtr copy = parts.copy(part, instance.cell))
        applyOverrides(*reference, *copy);
    });
    // An empty mapping means that no part was copied. The instance is dropped before its cell
    // takes the place of the reference.
    if (instance.mapping->newIterator()->done()) continue;
    parts.wantSymbology(*reference);
    instance.cell->setName(definition->getName());
    cloning.replaceCopy(*reference, *instance.cell, &target.cell);
    instances.push_back(instance);
  }
  cloning.copyWanted();
  cloning.finish();
  // The instances are settled before the target, because their placement is in coordinates of the
  // source model, which the outer placement then leaves.
  for (const Instance& i : instances) {
    OdDgCloning parts(*i.mapping, from, &from != &to);
    parts.copyWanted();
    parts.finish();
    settle(*i.cell, 0, target, bRepFactor, i.placement);
  }
  settle(target.cell, before, target, bRepFactor, placement);

  if (withReferences && from.getHostAppServices().getReferenceFlag())
    for (OdDgElementId id : model.controlElements()) {
      const auto attachment = id.open<OdDgReferenceAttachmentHeader>();
      const OdDgModelPtr shownModel = attachment ? attachment->getReferencedModel() : nullptr;
      if (!shownModel) continue;
      const OdDgCellHeaderPtr cell = odNewInForm<OdDgCellHeader>(target.is3d);
      target.cell.components()->append(cell);
      const OdGeMatrix3d inCell = placement * attachment->getPlacement();
      cell->transformBy(
          inCell * OdGeMatrix3d::scaling(OdGeScale3d(shownModel->convertUORsToWorkingUnits(1))));
      // Passing false keeps references of the referenced model out, so two models that show each
      // other cannot recurse without end. A cell that got nothing is erased, and the count below
      // then skips it.
      if (!fill({*cell, target.is3d, target.bRepScale}, *shownModel, inCell, false)) cell->erase();
    }
  bool hasMore = false;
  // Erased elements keep their place in the list, so its length alone would not tell whether
  // anything was added.
  for (size_t i = before; i < target.cell.components()->ids().size(); ++i)
    hasMore |= !target.cell.components()->ids()[i].isErased();
  return hasMore;
}

// From the model's coordinates into UORs, without its global origin.
OdGeMatrix3d toUORs(const OdDgModel& model) {
  // The origin is taken off first, in working units, and then comes the scale. With an origin of
  // 10 and 1000 UORs per unit, a point at 12 lands at 2000.
  return OdGeMatrix3d::scaling(OdGeScale3d(model.convertWorkingUnitsToUORs(1))) *
         OdGeMatrix3d::translation(-model.getGlobalOrigin().asVector());
}

}  // namespace

bool OdDgSharedCellDefinition::fillFromModel(OdDgModel& model) {
  prepareWrite();
  if (!database() || !model.database()) throw OdError(eNotInDatabase);
  const auto active = database()->getActiveModelId().open<OdDgModel>();
  // The definition is filled in 3D form. Solids are scaled for the active model, or left as they
  // are when there is none.
  return fill({*this, true, active ? bRepScaleOf(*active) : 0}, model, toUORs(model), true);
}

bool OdDgCellHeader::fillFromModel(OdDgModel& model) {
  prepareWrite();
  if (!database() || !model.database()) throw OdError(eNotInDatabase);
  const OdDgModelPtr own = odDgModelOf(*this);
  OdGeMatrix3d axes = transformation_;
  // In the 2D form the z axis takes the longer of the x and y lengths, so lengths of 2 and 3 give
  // 3.
  if (!is3dForm()) axes(2, 2) = std::max(axes.axis(0).length(), axes.axis(1).length());
  // Read from right to left: source units to UORs, UORs to units of the own model, then the cell's
  // axes and its origin. A point at 5 with 1000 UORs per unit becomes 5000, and in a model with
  // 10000 per unit 0.5.
  const OdGeMatrix3d placement =
      OdGeMatrix3d::translation(origin_.asVector()) * axes *
      OdGeMatrix3d::scaling(OdGeScale3d(own ? own->convertUORsToWorkingUnits(1) : 1)) *
      toUORs(model);
  return fill({*this, is3dForm(), own ? bRepScaleOf(*own) : 0}, model, placement, true);
}
