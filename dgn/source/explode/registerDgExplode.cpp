#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/explode/OdGiDrawDgnTextForExplodeGeometry.h"
#include "dgn/source/text/OdDgText.h"

namespace {

template <class Vectorizer>
struct ExplodeByDrawing : OdDgExplodeGeometryPE {
  OdResult explode(const OdDgGraphicsElement& element,
                   std::vector<OdDgElementPtr>& into) const override {
    return Vectorizer(element).explode(into);
  }
};

}  // namespace

void registerDgExplode() {
  OdDgGraphicsElement::rxClass()->addX(OdDgExplodeGeometryPE::rxClass(),
                                       odNew<ExplodeByDrawing<OdGiDrawDgnElementForExplode>>());
  OdDgText::rxClass()->addX(OdDgExplodeGeometryPE::rxClass(),
                            odNew<ExplodeByDrawing<OdGiDrawDgnTextForExplodeGeometry>>());
}
