// Elements taken apart.
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgOverrules.h"
#include "dgn/source/models/OdDgModel.h"

ODRX_DEFINE(OdDgExplodeGeometryPE)

OdResult OdDgElement::handOut(OdResult status, const std::vector<OdDgElementPtr>& parts,
                              std::vector<OdDgElementPtr>& into) const {
  // A non-zero status returns before `into` is touched, so a failed explosion leaves the caller's
  // list as it was, even if some parts had already been made.
  if (status) return status;
  for (const OdDgElementPtr& part : parts) part->setDatabase(database());
  into.insert(into.end(), parts.begin(), parts.end());
  return eOk;
}

OdResult OdDgElement::explode(std::vector<OdDgElementPtr>& into) const {
  std::vector<OdDgElementPtr> parts;
  // The parts come from whatever overrule answers for this element, not from a direct call on its
  // class.
  const auto answers = OdRxOverrule::of<OdDgTransformOverrule>(*this);
  return handOut(answers->explode(*this, parts), parts, into);
}

OdResult OdDgElement::explodeGeometry(std::vector<OdDgElementPtr>& into) const {
  const auto extension = OdDgExplodeGeometryPE::cast(this);
  if (!extension) return eCannotExplodeEntity;
  std::vector<OdDgElementPtr> parts;
  // The cast is unchecked, so the extension may only be attached to classes derived from
  // OdDgGraphicsElement.
  return handOut(extension->explode(static_cast<const OdDgGraphicsElement&>(*this), parts), parts,
                 into);
}

using Exploder = OdResult (OdDgElement::*)(std::vector<OdDgElementPtr>& into) const;

// Both ways of exploding share this, with the member function passed in as `exploder`. The owner
// is checked first, so an unsuitable one costs no explosion.
static OdResult addParts(const OdDgElement& whole, Exploder exploder, OdDgElement* owner,
                         std::vector<OdDgElementId>* ids) {
  if (!owner) return eInvalidInput;
  const bool isModel = owner->isKindOf(OdDgModel::rxClass());
  // The components are tested along with the type, so the append further down has a list to work
  // on.
  const bool isCell =
      owner->components() &&
      odDgIsOneOf(owner->getElementType(), {OdDgType::kCell, OdDgType::kSharedCellDefinition});
  if (!isModel && !isCell) return eWrongObjectType;
  std::vector<OdDgElementPtr> parts;
  // The parts are gathered in a local list first, so a failure here adds nothing to the owner.
  if (const OdResult failed = (whole.*exploder)(parts)) return failed;
  for (const OdDgElementPtr& part : parts) {
    if (isModel)
      static_cast<OdDgModel*>(owner)->addElement(part);
    else
      owner->components()->append(part);
    // Read only once the part has joined its owner, and added after any ids the caller's list
    // already holds.
    if (ids) ids->push_back(part->elementId());
  }
  return eOk;
}

OdResult OdDgElement::explodeToOwner(OdDgElement* owner, std::vector<OdDgElementId>* ids) const {
  return addParts(*this, &OdDgElement::explode, owner, ids);
}

OdResult OdDgElement::explodeGeometryToOwner(OdDgElement* owner,
                                             std::vector<OdDgElementId>* ids) const {
  return addParts(*this, &OdDgElement::explodeGeometry, owner, ids);
}
