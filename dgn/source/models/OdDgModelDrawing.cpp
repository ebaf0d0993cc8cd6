// How a model is drawn: its sun, the frame of a sheet, and its elements in their order.
#include <QScopedValueRollback>
#include <algorithm>
#include <functional>

#include "dgn/source/cells/OrderedReferences.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelSheetDraw.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/runtime/OdEdCommand.h"

namespace {

// One that fails costs only itself.
template <class Open>
void drawOne(OdGiWorldDraw& draw, Open open) {
  try {
    // Opening and drawing both happen inside the try, so an element that can't be opened is passed
    // over like one that fails halfway. A null from open() draws nothing.
    if (const OdDgElementPtr element = open()) draw.geometry().draw(element);
  } catch (const OdError&) {
  }
}

void drawItems(const OdDgDisplayArray& items, OdGiWorldDraw& draw) {
  for (const OdDgDisplayArrayItem& item : items) {
    if (draw.regenAbort()) return;
    drawOne(draw, [&item] { return item.id.openElement(); });
  }
}

// How the drawing has come to this model.
OdDgReferencePath pathOf(const OdGiContextForDgDatabase* context) {
  if (!context) return {};
  return {context->attachments(), ReferenceDisplayContext::viewIndexOf(context->openView()),
          context->part};
}

void drawReferences(const std::vector<OdDgOrderedReference>& references, OdGiWorldDraw& draw,
                    OdGiContextForDgDatabase* context) {
  for (const OdDgOrderedReference& reference : references) {
    if (draw.regenAbort()) return;
    // The reference's part stands in the context just while that reference is drawn; the rollback
    // puts the old value back even when an exception leaves the loop.
    std::optional<QScopedValueRollback<std::optional<int64_t>>> part;
    if (context) part.emplace(context->part, reference.part);
    drawOne(draw, [&reference] { return reference.id.openElement(); });
  }
}

// While it is switched on and stands above the horizon.
OdDgElementPtr sunOf(OdDgDatabase& database) {
  const auto header = database.openDesignFileHeader();
  // The tolerance keeps a sun that stands exactly on the horizon.
  if (!header->getSolarLightFlag() || header->getSolarDirection().z < -kGeTol) return nullptr;
  return database.getDistantLight();
}

}  // namespace

uint32_t OdDgModel::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  return OdDgElement::setAttributesOwn(traits) | kIsContainer;
}

void OdDgModel::drawSheet(OdGiWorldDraw& draw) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  // Attachments in the path mean that the model is being drawn as somebody's reference, and then
  // it shows no frame of its own.
  if (getType() != kSheetModel || !context || context->isPlotGeneration() ||
      !context->attachments().empty())
    return;
  if (!sheetDraw_) {
    const auto made = OdDgModelSheetDraw::createObject();
    made->setModelId(elementId());
    sheetDraw_ = made;
  }
  draw.geometry().draw(sheetDraw_);
}

void OdDgModel::drawElements(OdGiWorldDraw& draw, bool isResortedByPenTable) const {
  const auto* plot =
      isResortedByPenTable ? plotStyleContextFromTraits(draw.subEntityTraits()) : nullptr;
  // Held here: a reference may draw this model again meanwhile.
  std::shared_ptr<const OdDgModelDisplay> display;
  if (!is3d()) {
    // display_ keeps the order of a 2D model outside of plotting; an order made for plot styles
    // serves this one drawing. A 3D model leaves display null and takes the file order below.
    if (!plot) display = display_;
    if (!display) display = std::make_shared<OdDgModelDisplay>(buildDisplayArray(*this, plot));
    if (!plot) display_ = display;
  }
  // A kept display may merely record that file order will do. display_ then holds that answer,
  // while the file order itself is built anew for each drawing.
  if (!display || display->isInFileOrder)
    display = std::make_shared<OdDgModelDisplay>(buildFileOrder(*this));

  OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const OdDgReferencePath path = pathOf(context);
  OdDgOrderedReferences references;
  // References are left out just for the outermost model of a context that gives them views of
  // their own.
  if (!context || !context->referencesHaveOwnViews || !context->attachments().empty())
    references = orderReferences(*this, context ? &path : nullptr, plot);
  const auto drawElementsOfPart = [&](const OdDgDisplayArray& items) {
    // When the model is drawn for a part other than 0, it contributes its references but none of
    // its own elements. No part counts as 0.
    if (!path.part.value_or(0)) drawItems(items, draw);
  };
  drawElementsOfPart(display->below);
  drawReferences(references.before, draw, context);
  // The first flagged item splits the list, and what follows goes above with it whatever its own
  // flag: of A, B, C (flagged) and D, the references among them come between B and C. With no
  // flagged item they come behind D.
  const auto above = std::find_if(display->items.begin(), display->items.end(),
                                  std::mem_fn(&OdDgDisplayArrayItem::isAboveReferences));
  drawElementsOfPart({display->items.begin(), above});
  drawReferences(references.among, draw, context);
  drawElementsOfPart({above, display->items.end()});
  drawReferences(references.after, draw, context);
  drawElementsOfPart(display->above);
}

bool OdDgModel::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgPlotStyleOverrides plotted(*this, draw);
  try {
    // The sun is looked up inside drawOne(), so an error from the header or the light doesn't keep
    // the model from being drawn.
    if (database()) drawOne(draw, [this] { return sunOf(*database()); });
    drawSheet(draw);
    if (const OdDgElementId single = singleElement(); !single.isNull()) {
      drawOne(draw, [single] { return single.openElement(); });
      return true;
    }
    drawElements(draw, plotted.needsResort());
  } catch (const OdEdCancel&) {
    // The user has had enough.
  }
  return false;
}
