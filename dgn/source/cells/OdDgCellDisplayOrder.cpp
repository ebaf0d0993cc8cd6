/*
 * Decides which cells the display order must keep whole instead of sorting their components one by
 * one. The answer is a protocol extension, which registerDgCellOrder adds to the class of cells. A
 * pattern over the cell's area is one reason to stay whole, and the drawing of cells asks the same
 * function for it.
 */
#include "dgn/source/cells/OdDgCellDisplayOrder.h"

#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "kit/graphics/OdGiGeometry.h"

bool cellHasAreaPattern(const OdDgCellHeader& cell) {
  // A pattern linkage alone isn't enough: a second linkage, the cell's name or the pattern's type
  // must also tell that it fills an area.
  constexpr uint16_t kRegionLinkage = 0x56D8;
  const auto pattern = cell.peekLinkage<OdDgPatternLinkage>();
  return pattern &&
         (!cell.peekLinkages(kRegionLinkage).empty() || cell.getName() == "ASSOCIATIVE REGION" ||
          pattern->getType() == OdDgPatternLinkage::kDWGPattern);
}

namespace {

struct CellOrder : OdDgDisplayOrderPE {
  bool staysWhole(const OdDgElement& element) const override {
    using namespace OdDgKind;
    // Unchecked, and right only because the extension is added to OdDgCellHeader's class.
    const auto& cell = static_cast<const OdDgCellHeader&>(element);
    // Lights, embedded objects and detailing symbols draw more than their components.
    const bool isPlain =
        odDgIsOneOf(cell.getElementSubType(), {k2d, k3d, kAnnotationCell2d, kAnnotationCell3d}) &&
        odDgIsOneOf(cell.getSpecialSubType(), {-1, kAnnotationCell2d, kAnnotationCell3d});
    OdGiClipBoundary clip;
    return !isPlain || cell.isInvisibleOverridable() || cell.isClosedElement() ||
           cellHasAreaPattern(cell) || cell.getBRepEntityType() != OdDgCellHeader::kNoBRep ||
           cell.getClipBoundary(clip);
  }
};

}  // namespace

void registerDgCellOrder() {
  OdDgCellHeader::rxClass()->addX(OdDgDisplayOrderPE::rxClass(), odNew<CellOrder>());
}
