// Solids and surfaces are drawn. They lie on the level of their first profile, whatever their own
// is.
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"

namespace TD_DGN_IMPORT {

namespace {

uint32_t levelOfProfile(const OdDgSurfaceOrSolid& solid) {
  try {
    for (const BoundaryGroup& group : SurfaceOrSolidGeometry(solid).collectBoundaryGroups())
      if (!group.boundaries.empty()) return group.boundaries.front()->getLevelEntryId();
  } catch (const OdError&) {
    // Components that make no surface are drawn as they are: the first one counts.
    for (OdDgElementId id : solid.components()->ids())
      if (const auto first = id.open<OdDgGraphicsElement>()) return first->getLevelEntryId();
  }
  return solid.getLevelEntryId();
}

class OdDgnSolidImportPE : public OdDgnImportPE {
  bool allowImportElement(const OdDgElement& element) const override {
    const auto& solid = static_cast<const OdDgSurfaceOrSolid&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    if (context.importInvisible) return true;
    if (solid.isInvisibleOverridable()) return false;
    const uint32_t level = levelOfProfile(solid);
    const auto record = solid.database()->getLevelTable()->openRecord(level);
    return (!record || record->isVisible()) && context.isLevelVisible(level);
  }
};

}  // namespace

void attachDgnSolidsImport(OdDgnImportPEs& all) {
  all.attach<OdDgSurfaceOrSolid, OdDgnSolidImportPE>();
}

}  // namespace TD_DGN_IMPORT
