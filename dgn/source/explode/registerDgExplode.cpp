#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"

namespace {

struct ExplodeByDrawing : OdDgExplodeGeometryPE {
  OdResult explode(const OdDgGraphicsElement& element,
                   std::vector<OdDgElementPtr>& into) const override {
    return OdGiDrawDgnElementForExplode(element).explode(into);
  }
};

}  // namespace

void registerDgExplode() {
  OdDgGraphicsElement::rxClass()->addX(OdDgExplodeGeometryPE::rxClass(), odNew<ExplodeByDrawing>());
}
