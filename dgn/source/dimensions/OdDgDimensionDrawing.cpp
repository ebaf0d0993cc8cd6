// Which drawing each kind of dimension has, and the picture that may take its place.
#include <algorithm>
#include <functional>
#include <utility>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/dimensions/OdDgDimDrawing.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/explode/OdGiDrawDgnElementForExplode.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

// A suppressed dimension counts as drawn, though nothing comes out. Otherwise the proxy cell,
// where there is one, takes the place of the whole drawing, and drawTo() is what remains without
// it.
bool OdDgDimension::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (drawSuppression_) return true;
  // Has to stand before both ways of drawing. As a named local it lasts until the function
  // returns.
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  if (const auto cell = findProxyCell()) return cell->worldDraw(draw);
  OdDgDimDrawListener nobody;
  drawTo(draw, nobody);
  return true;
}

// Nothing is drawn while suppressed, so there are no extents to give either.
OdResult OdDgDimension::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return drawSuppression_ ? eInvalidExtents : OdDgGraphicsElement::getGeomExtentsOwn(extents);
}

// Draws from the dimension's own data and leaves the proxy cell out, which getProxyText() and
// explodeOwn() rely on. The listener goes into the drawing, so that a caller can follow the texts
// and segments as they are made.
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
  // Without a database the flag stays as it is, since nothing has been searched yet.
  if (!isProxyCellValid_ || !option || !database()) return nullptr;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDepLinkageElementId::cast(l);
    if (!link || link->getApplicationValue() != kProxyCellDependency) continue;
    for (size_t i = 0; i < link->getRootCount(); ++i) {
      const auto definition =
          database()->getElementId(link->getRoot(i)).open<OdDgSharedCellDefinition>();
      // A root that can't be opened as a shared cell definition is passed over; the first one that
      // can decides.
      if (!definition) continue;
      const auto cell = OdDgSharedCellReference::createObject();
      cell->copySymbologyFrom(*this);
      cell->set3dElement(is3dElement());
      cell->setDefinition(*definition);
      // The matrix on the right works first: rotate, move to the option's origin, then scale from
      // UORs to model units. With 1000 UORs to the unit, an origin at 5000 ends at 5, and the
      // cell's contents shrink by the same 1/1000.
      const OdGeMatrix3d placement =
          OdGeMatrix3d::scaling(OdGeScale3d(1 / uorsPerModelUnit().value_or(1))) *
          OdGeMatrix3d::translation(option->getOrigin().asVector()) * option->getRotationMatrix();
      cell->setOrigin(placement.origin());
      cell->setTransformation(placement);
      return cell;
    }
  }
  // The search has failed, so later calls return at once, and proxyCellSum() no longer writes a
  // sum for the cell.
  isProxyCellValid_ = false;
  return nullptr;
}

namespace {

// Keeps the strings of a drawing in the order in which they come and lets their places and styles
// go.
struct TextCollector : OdGiGeometrySimplifier {
  std::vector<OdString> texts;
  void textOut(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, const OdString& text,
               bool, const OdGiTextStyle*) override {
    texts.push_back(text);
  }
};

std::vector<OdString> textsOf(OdDgDatabase* database,
                              const std::function<void(OdGiWorldDraw&)>& drawAll) {
  TextCollector collector;
  OdGiContextForDgDatabase context(database);
  OdGiBaseVectorizer draw(collector, &context);
  drawAll(draw);
  return collector.texts;
}

}  // namespace

OdString OdDgDimension::getProxyText() const {
  const auto cell = findProxyCell();
  if (!cell) return {};
  const auto shown = textsOf(database(), [&cell](OdGiWorldDraw& draw) { cell->worldDraw(draw); });
  // This goes through drawTo() because drawing the dimension in the usual way would show the cell
  // again.
  const auto own = textsOf(database(), [this](OdGiWorldDraw& draw) {
    OdDgDimDrawListener nobody;
    drawTo(draw, nobody);
  });
  return shown.size() == 1 && own.size() == 1 && shown != own ? shown[0] : OdString();
}

namespace {

// Several texts that belong together become a text node.
class OdGiDrawDimensionDgnElementForExplode : public OdGiDrawDgnElementForExplodeGeometry,
                                              OdDgDimDrawListener {
 public:
  explicit OdGiDrawDimensionDgnElementForExplode(const OdDgDimension& dimension)
      : OdGiDrawDgnElementForExplodeGeometry(dimension) {}

 private:
  void drawSource(OdGiWorldDraw& draw) override {
    // The cast holds because the constructor takes nothing but dimensions.
    static_cast<const OdDgDimension&>(source_).drawTo(draw, *this);
  }
  // From here until textEnds(), addElement() holds texts back. The origin is kept for the node
  // that may be made of them.
  void textBegins(const OdGePoint3d& origin) override {
    origin_ = origin;
    isGathering_ = true;
  }
  void addElement(const OdDgElementPtr& part) override {
    if (const auto text = OdDgText::cast(part.get()); text && isGathering_)
      texts_.push_back(text);
    else
      OdGiDrawDgnElementForExplodeGeometry::addElement(part);
  }
  void textEnds() override {
    // Has to come before the calls of addElement() below, which would otherwise put the text back
    // into texts_.
    isGathering_ = false;
    // Leaves the list empty for the next text of the same dimension.
    const auto texts = std::exchange(texts_, {});
    if (texts.empty()) return;
    // A single text needs no node and goes on as it is.
    if (texts.size() == 1) return addElement(texts[0]);
    const auto node = odNewInForm<OdDgTextNode>(source_.is3dElement());
    node->copySymbologyFrom(source_);
    node->setOrigin(origin_);
    node->setAxes(texts[0]->getAxes());
    for (const auto& text : texts) node->add(text.get());
    addElement(node);  // its texts keep the look they were drawn with
  }

  OdGePoint3d origin_;
  std::vector<OdSmartPtr<OdDgText>> texts_;
  bool isGathering_ = false;
};

}  // namespace

// With a proxy cell the plain exploder is used, since the other one draws through drawTo() and
// would take the dimension's own lines and texts instead of the cell's.
OdResult OdDgDimension::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  if (drawSuppression_) return eCannotExplodeEntity;
  return findProxyCell() ? OdGiDrawDgnElementForExplodeGeometry(*this).explode(into)
                         : OdGiDrawDimensionDgnElementForExplode(*this).explode(into);
}
