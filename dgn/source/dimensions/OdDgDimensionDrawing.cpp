// Which drawing each kind of dimension has, and the picture that may take its place.
#include <algorithm>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/dimensions/OdDgDimDrawing.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/text/OdDgTextNode.h"

bool OdDgDimension::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (drawSuppression_) return true;
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  if (const auto cell = findProxyCell()) return cell->worldDraw(draw);
  OdDgDimDrawListener nobody;
  drawTo(draw, nobody);
  return true;
}

OdResult OdDgDimension::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return drawSuppression_ ? eInvalidExtents : OdDgGraphicsElement::getGeomExtentsOwn(extents);
}

void OdDgDimension::drawTo(OdGiWorldDraw& draw, OdDgDimDrawListener& listener) const {
  if (drawSuppression_) return;
  const OdDgDimDrawing d(*this, draw, listener);
  switch (getDimensionType()) {
    case kRadius:
    case kRadiusExtended:
      return drawRadialDimension(d, true);
    case kDiameter:
    case kDiameterExtended:
      return drawRadialDimension(d, false);
    case kDiameterParallel:
      return drawDiameterParallelDimension(d);
    case kDiameterPerpendicular:
      return drawDiameterPerpendicularDimension(d);
    case kCenter:
      return drawDimensionCenterMark(d);
    case kOrdinate:
      return drawOrdinateDimension(d);
    case kLabelLine:
      return drawLabelLineDimension(d);
    case kNote:
      return drawNoteDimension(d);
    default:
      return isAngular() ? drawAngularDimension(d) : drawLinearDimension(d);
  }
}

// A shared cell that shows what the program has drawn which made the dimension.
OdSmartPtr<OdDgSharedCellReference> OdDgDimension::findProxyCell() const {
  const auto option = getOption<OdDgDimOptionProxyCell>();
  if (!isProxyCellValid_ || !option || !database()) return nullptr;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDepLinkageElementId::cast(l);
    if (!link || link->getApplicationValue() != kProxyCellDependency) continue;
    for (size_t i = 0; i < link->getCount(); ++i) {
      const auto definition =
          database()->getElementId(link->getAt(i)).open<OdDgSharedCellDefinition>();
      if (!definition) continue;
      const auto cell = OdDgSharedCellReference::createObject();
      cell->copySymbologyFrom(*this);
      cell->set3dElement(is3dElement());
      cell->setDefinition(*definition);
      const OdGeMatrix3d placement =
          OdGeMatrix3d::scaling(OdGeScale3d(1 / uorsPerModelUnit().value_or(1))) *
          OdGeMatrix3d::translation(option->origin.asVector()) * option->rotation;
      cell->setOrigin(placement.origin());
      cell->setTransformation(placement);
      return cell;
    }
  }
  isProxyCellValid_ = false;
  return nullptr;
}

namespace {

// Texts that belong together become one text node.
struct DimensionExploder : OdGiDrawDgnElementForExplode, OdDgDimDrawListener {
  explicit DimensionExploder(const OdDgDimension& dimension)
      : OdGiDrawDgnElementForExplode(dimension) {}

  void drawSource(OdGiWorldDraw& draw) override {
    static_cast<const OdDgDimension&>(source_).drawTo(draw, *this);
  }
  void textBegins(const OdGePoint3d& origin) override {
    origin_ = origin;
    before_ = parts_.size();
  }
  void textEnds() override {
    const auto texts = std::stable_partition(
        parts_.begin() + long(before_), parts_.end(),
        [](const OdDgElementPtr& e) { return !e->isKindOf(OdDgText::rxClass()); });
    if (parts_.end() - texts < 2) return;
    const auto node = odNewInForm<OdDgTextNode>(source_.is3dElement());
    node->copySymbologyFrom(source_);
    node->setOrigin(origin_);
    node->setAxes(static_cast<OdDgText&>(**texts).getAxes());
    for (auto text = texts; text != parts_.end(); ++text) node->add(text->get());
    parts_.erase(texts, parts_.end());
    parts_.push_back(node);
  }

 private:
  OdGePoint3d origin_;
  size_t before_ = 0;
};

}  // namespace

OdResult OdDgDimension::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  if (drawSuppression_) return eCannotExplodeEntity;
  try {
    return findProxyCell() ? OdGiDrawDgnElementForExplode(*this).explode(into)
                           : DimensionExploder(*this).explode(into);
  } catch (const OdError&) {
    return eCannotExplodeEntity;
  }
}
