// How a model is drawn: its sun, the frame of a sheet, and its elements in their order.
#include <algorithm>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelSheetDraw.h"
#include "kit/runtime/OdEdCommand.h"

namespace {

// One that fails costs only itself.
template <class Open>
void drawOne(OdGiWorldDraw& draw, Open open) {
  try {
    if (const OdDgElementPtr element = open()) draw.geometry().draw(element);
  } catch (const OdError&) {
  }
}

void drawItems(const OdDgDisplayArray& items, OdGiWorldDraw& draw,
               const std::vector<OdDgElementId>& leftOut) {
  for (const OdDgDisplayArrayItem& item : items) {
    if (draw.regenAbort()) return;
    if (std::find(leftOut.begin(), leftOut.end(), item.id) == leftOut.end())
      drawOne(draw, [&item] { return item.id.openElement(); });
  }
}

// While it is switched on and stands above the horizon.
OdDgElementPtr sunOf(OdDgDatabase& database) {
  const auto header = database.openDesignFileHeader();
  if (!header->getSolarLightFlag() || header->getSolarDirection().z < -kGeTol) return nullptr;
  return database.getDistantLight();
}

// Those through which the drawing has come to this model.
std::vector<OdDgElementId> busyReferences(const OdGiContextForDgDatabase* context) {
  std::vector<OdDgElementId> ids;
  if (context)
    for (const OdDgReferenceAttachmentHeader* attachment : context->attachments())
      ids.push_back(attachment->elementId());
  return ids;
}

}  // namespace

uint32_t OdDgModel::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  return OdDgElement::setAttributesOwn(traits) | kIsContainer;
}

void OdDgModel::drawSheet(OdGiWorldDraw& draw) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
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
  // Held here: a reference may draw this model again meanwhile.
  std::shared_ptr<const OdDgModelDisplay> display;
  if (!is3d() && isResortedByPenTable) {
    display = std::make_shared<OdDgModelDisplay>(
        buildDisplayArray(*this, plotStyleContextFromTraits(draw.subEntityTraits())));
  } else if (!is3d()) {
    if (!display_) display_ = std::make_shared<OdDgModelDisplay>(buildDisplayArray(*this));
    display = display_;
  }
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const bool isInFileOrder = !display || display->isInFileOrder;
  std::vector<OdDgElementId> leftOut;
  if (context && context->referencesHaveOwnViews && context->attachments().empty())
    std::copy_if(controlElements().begin(), controlElements().end(), std::back_inserter(leftOut),
                 [](OdDgElementId id) { return bool(id.open<OdDgReferenceAttachmentHeader>()); });
  else if (!isInFileOrder)
    leftOut = busyReferences(context);
  if (isInFileOrder)
    drawItems(buildFileOrder(*this), draw, leftOut);
  else
    drawItems(display->items, draw, leftOut);
}

bool OdDgModel::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgPlotStyleOverrides plotted(*this, draw);
  try {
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
