// Solids and surfaces are drawn. They lie on the level of their first profile, whatever their own
// is.
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Visibility.h"

namespace TD_DGN_IMPORT {

namespace {

uint32_t levelOfProfile(const OdDgSurfaceOrSolid& solid) {
  if (const OdDgGraphicsElementPtr profile = findFirstBoundary(solid))
    return profile->getLevelEntryId();
  // Components that make no surface are drawn as they are: the first one counts.
  const OdDgGraphicsElementPtr first = findFirstGraphicChild(solid);
  return first ? first->getLevelEntryId() : solid.getLevelEntryId();
}

class OdDgnSolidImportPE : public OdDgnImportPE {
  bool allowImportElement(const OdDgElement& element) const override {
    const auto& solid = static_cast<const OdDgSurfaceOrSolid&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    if (context.importInvisible) return true;
    if (solid.isInvisibleOverridable()) return false;
    return isLevelShown(solid.database(), levelOfProfile(solid));
  }
};

}  // namespace

void attachDgnSolidsImport(OdDgnImportPEs& all) {
  all.attach<OdDgSurfaceOrSolid, OdDgnSolidImportPE>();
}

}  // namespace TD_DGN_IMPORT
