// The views of a device that shows a model.
#include <numeric>

#include "dgn/source/cells/OrderedReferences.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdAbstractViewPE.h"

namespace {

// Contexts for plotting tell weights in 1/100 mm, the others in pixels.
void setupWeights(OdGsView::Settings& view, OdGiContextForDgDatabase& context) {
  if (OdGiContextForDgDatabaseToExport::cast(&context)) {
    context.setDefaultSize(1 / 0.0508);
    context.setContextSetting(0, true);
    context.setContextSetting(1, 0);
    context.setContextSetting(2, 3);
  }
  const bool isForPlotting = OdGiContextForDgDatabaseToPlotStyleSupport::cast(&context);
  view.lineWeightRatio = isForPlotting ? 1 / 14.1 : 1;
  // Weights 0 to 31 stand for themselves, as iota fills the table with its own indices. For
  // plotting the table is left empty.
  view.lineWeights.resize(isForPlotting ? 0 : 32);
  std::iota(view.lineWeights.begin(), view.lineWeights.end(), 0);
}

bool isCutBySection(const OdDgView& view) {
  // A clip element that can't be opened counts as no section; type and subtype must both match.
  const OdDgElementPtr clip = view.getClipElementId().openElement();
  return clip && clip->getElementType() == OdDgType::kExtendedGraphics &&
         clip->getElementSubType() == OdDgKind::kSectionClip;
}

OdGsView::RenderMode renderModeOf(const OdDgReferenceAttachmentHeader& reference, int viewIndex,
                                  OdGsView::RenderMode usual) {
  // A scratch view, used just to read the display mode out of the reference's raw flags.
  const auto flags = OdDgView::createObject();
  flags->setFlags1(reference.getViewFlags(viewIndex).flags1);
  switch (flags->getDisplayMode()) {
    case 3:
      return OdGsView::kHiddenLine;
    case 4:
      return OdGsView::kFlatShaded;
    case 6:
    case 7:
      return OdGsView::kGouraudShaded;
    default:
      return usual;
  }
}

void addReferenceViews(OdGsDeviceForDgModel& device, const OdDgModel& model, OdDgView* view,
                       const OdGsView::Settings& main) {
  // Gives a reference a view of its own. One that can't be opened is skipped without an error.
  const auto add = [&](OdDgElementId id, int index) {
    const auto reference = id.open<OdDgReferenceAttachmentHeader>();
    if (!reference) return;
    const OdGsViewPtr own = device.createView();
    device.insertView(index, own);
    // Takes over the main view's settings as they are at this moment, so that view must be fully
    // set up first. The render mode is then the reference's own.
    own->settings = main;
    own->settings.renderMode =
        renderModeOf(*reference, view ? view->getIndex() % 8 : 0, main.renderMode);
    own->add(reference, device.getGsModel());
    if (view) device.addLinkReactor(view, own);
  };
  const OdDgOrderedReferences references = orderReferences(model);
  // The main view is the last one here, and inserting at its index pushes it up. References A and
  // B thus end as A, B, main, in their given order.
  for (const auto& below : references.before) add(below.id, device.numViews() - 1);
  // Appended at the end instead, so these are drawn over the main view.
  for (const auto* side : {&references.among, &references.after})
    for (const auto& above : *side) add(above.id, device.numViews());
}

}  // namespace

OdGsDeviceForDgModelPtr setupModelViews(OdDgElementId modelId, OdDgElementId viewId,
                                        OdGsDevice& device, OdGiContextForDgDatabase& context) {
  const OdDgModelPtr model = modelId.openElementOrThrow();
  const OdDgViewPtr view = viewId.openElement();
  releaseLevelMaskStaticArray();
  // Must come before the helper is made: its constructor takes the database from this context and
  // throws without one.
  device.setUserGiContext(&context);
  const auto helper = odNew<OdGsDeviceForDgModel>(device, modelId);

  const OdGsViewPtr main = device.createView();
  device.addView(main);
  main->add(model, helper->getGsModel());
  main->settings.isPlain2d = model->getType() == OdDgModel::kSheetModel || !model->is3d();
  setupWeights(main->settings, context);
  if (view) {
    OdAbstractViewPE::cast(main)->setView(*main, *view);
    // Ties the device's view to the design's; findLayoutView() looks for this id when a page is
    // set up.
    main->settings.viewportObject = viewId;
    if (const auto mask = view->findLevelMask())
      mask->freezeHiddenLevels(main.get(), *view->database()->getLevelTable());
    helper->addLinkReactor(view, main);
  }
  // A view cut by a section keeps its references in the main view, even in 2D. The context is told
  // so that both sides agree on who draws them.
  context.referencesHaveOwnViews = main->settings.isPlain2d && !(view && isCutBySection(*view));
  if (context.referencesHaveOwnViews) addReferenceViews(*helper, *model, view, main->settings);
  // Comes last because the active view is remembered by its index, which the views inserted below
  // would have shifted.
  helper->setActiveView(main);
  return helper;
}
