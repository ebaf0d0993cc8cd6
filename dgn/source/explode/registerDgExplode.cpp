/*
 * Ties explosion to the element classes. registerDgExplode() gives graphics elements in general an
 * extension that explodes by drawing, and gives 3D cells and texts their own, which take
 * precedence as their classes are more special. Each call makes a new vectorizer for its element,
 * so the extensions themselves hold no state.
 */
#include <algorithm>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/explode/OdGiDrawDgnTextForExplodeGeometry.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace {

template <class Vectorizer>
struct ExplodeByDrawing : OdDgExplodeGeometryPE {
  OdResult explode(const OdDgGraphicsElement& element,
                   std::vector<OdDgElementPtr>& into) const override {
    return Vectorizer(element).explode(into);
  }
};

// The edges that a solid keeps beside its body are no parts of it.
struct ExplodeCell : OdDgExplodeGeometryPE {
  OdResult explode(const OdDgGraphicsElement& element,
                   std::vector<OdDgElementPtr>& into) const override {
    if (!static_cast<const OdDgCellHeader&>(element).getBRepEntityType())
      return OdGiDrawDgnElementForExplodeGeometry(element).explode(into);
    std::vector<OdDgElementPtr> parts;
    // The result needn't be checked: on failure the list stays empty, and an empty list has no
    // face below either.
    OdGiDrawBrepDgnElementForExplodeGeometry(element).explode(parts);
    const auto isFace = [](const OdDgElementPtr& part) {
      return !odDgIsOneOf(part->getElementType(),
                          {OdDgType::kLine, OdDgType::kLineString, OdDgType::kArc,
                           OdDgType::kEllipse, OdDgType::kComplexString, OdDgType::kBSplineCurve});
    };
    // Curves alone mean that no face of the body was drawn. Twelve lines fail, while one shape or
    // mesh among them is enough. into is still untouched at this point.
    if (std::none_of(parts.begin(), parts.end(), isFace)) {
      odTrace("A solid whose body can't be read can't be exploded");
      return eCannotExplodeEntity;
    }
    into.insert(into.end(), parts.begin(), parts.end());
    return eOk;
  }
};

}  // namespace

void registerDgExplode() {
  OdDgGraphicsElement::rxClass()->addX(
      OdDgExplodeGeometryPE::rxClass(),
      odNew<ExplodeByDrawing<OdGiDrawDgnElementForExplodeGeometry>>());
  // Only 3D cells get this extension; 2D ones keep the general one.
  OdDgCellHeader3d::rxClass()->addX(OdDgExplodeGeometryPE::rxClass(), odNew<ExplodeCell>());
  OdDgText::rxClass()->addX(OdDgExplodeGeometryPE::rxClass(),
                            odNew<ExplodeByDrawing<OdGiDrawDgnTextForExplodeGeometry>>());
}
