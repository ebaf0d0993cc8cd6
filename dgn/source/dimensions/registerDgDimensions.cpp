#include "dgn/source/cells/OdDgTagTargetPE.h"
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"

namespace {

struct TagTargetPE : OdDgTagTargetPE {
  std::optional<OdGePoint3d> getReferencePoint(const OdDgElement& target) const override {
    const auto& dimension = static_cast<const OdDgDimension&>(target);
    if (!dimension.getPointsCount()) return {};
    return dimension.getPosition(0);
  }
};

}  // namespace

void registerDgDimensions() {
  registerDgDimOptions();
  registerDgAbstractElement<OdDgDimension>("OdDgDimension");
#define KIND(Name, number) registerDgElement<OdDgDim##Name>("OdDgDim" #Name);
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
  OdRxClass::registerClass<OdDgTagTargetPE>("OdDgTagTargetPE");
  OdDgDimension::rxClass()->addX(OdDgTagTargetPE::rxClass(), odNew<TagTargetPE>());
  OdRxClass::registerClass<OdDgDimensionExportPE>("OdDgDimensionExportPE");
  OdDgDimension::rxClass()->addX(OdDgDimensionExportPE::rxClass(), odNew<OdDgDimensionExportPE>());
}
