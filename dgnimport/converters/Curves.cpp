// Curves arrive as the entities of the same shape.
#include "dgn/source/curves/OdDgLine.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbCurves.h"

namespace TD_DGN_IMPORT {

namespace {

class OdDgnLineImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgLine&>(element);
    const auto line = odNew<OdDbLine>();
    line->setStartPoint(from.getStartPoint());
    line->setEndPoint(from.getEndPoint());
    line->setThickness(from.getThickness());
    appendImportedEntity(from, line, owner);
  }
};

}  // namespace

void attachDgnCurvesImport(OdDgnImportPEs& all) { all.attach<OdDgLine, OdDgnLineImportPE>(); }

}  // namespace TD_DGN_IMPORT
