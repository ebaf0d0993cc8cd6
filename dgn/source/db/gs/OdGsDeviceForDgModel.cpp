/*
 * Keeps a host's device in step with a design's model. The constructor finds the database through
 * the device's context, joins or makes the graphics model that devices of this database share, and
 * registers a reactor that passes changes on. Further reactors copy an altered view of the design
 * to its device view. update() brings the views' cameras, clips and linetype scales up to date
 * before the wrapped device draws.
 */
#include "dgn/source/db/gs/OdGsDeviceForDgModel.h"

#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/gs/OdDgDeviceClip.h"
#include "dgn/source/tables/OdDgDisplayStyleViewPE.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdAbstractViewPE.h"

ODRX_DEFINE(OdGsDeviceForDgModel)

namespace {

// setView() would overwrite the render mode, which a reference's view has for itself, so it is
// saved and put back.
void follow(OdGsView& view, const OdRxObject& source) {
  const OdGsView::RenderMode own = view.settings.renderMode;
  OdAbstractViewPE::cast(&view)->setView(view, source);
  view.settings.renderMode = own;
}

// Holds the device's view by a smart pointer, so the view lasts as long as the reactor. When the
// design's view is erased, the device's view keeps its last state.
struct OdDgGsLinkReactor : OdDgElementReactor {
  explicit OdDgGsLinkReactor(OdGsView* linked) : view(linked) {}
  void elementModified(OdDgElement* element) override {
    if (!element->isErased()) follow(*view, *element);
  }
  const OdGsViewPtr view;
};

// A device without a model keeps nothing that could be mended: it draws all anew.
struct Binding : OdDgDatabaseReactor {
  Binding(OdGsDevice& shown, OdGsModel* kept) : device(shown), model(kept) {}
  // The event is a pointer to a method of OdGsModel, which lets the handlers below share the
  // choice between mending the model and redrawing.
  void tell(void (OdGsModel::*event)(const OdGiDrawable&, OdGiId), const OdDgElement& element) {
    if (model)
      (model->*event)(element, element.ownerId());
    else
      device.invalidate();
  }
  void elementAppended(OdDgDatabase*, OdDgElement* e) override { tell(&OdGsModel::onAdded, *e); }
  void elementModified(OdDgDatabase*, OdDgElement* e) override { tell(&OdGsModel::onModified, *e); }
  void elementErased(OdDgDatabase*, OdDgElement* e, bool erased) override {
    tell(erased ? &OdGsModel::onErased : &OdGsModel::onUnerased, *e);
  }
  OdGsDevice& device;
  OdGsModel* const model;
};

}  // namespace

OdGsDeviceForDgModel::OdGsDeviceForDgModel(OdGsDevice& device, OdDgElementId model)
    : device_(&device), model_(model) {
  const auto context = OdGiContextForDgDatabase::cast(device.userGiContext());
  if (!context) throw OdError(eNotThatKindOfClass);
  database_ = context->dgnDatabase();
  if (!database_) throw OdError(eNoDatabase);
  // Has to precede the binding, which is given the model once and doesn't look for it again.
  if (context->useGsModel()) shareGsModel();
  binding_ = odNew<Binding>(device, getGsModel());
  database_->addReactor(binding_);
}

OdGsDeviceForDgModel::~OdGsDeviceForDgModel() {
  // Views that have been erased are opened too, so that their reactors come off as well.
  for (const auto& [id, reactor] : links_)
    if (const OdDgElementPtr view = id.openElement(kOdDgForRead, true))
      view->removeReactor(reactor);
  database_->removeReactor(binding_);
}

void OdGsDeviceForDgModel::shareGsModel() {
  // The database holds the model weakly: it goes when the last device lets go of it, and the next
  // one makes another. If the living model doesn't suit this device, the device works without one
  // and leaves the shared model in place.
  if (const auto shared = database_->sharedGsModel().lock()) {
    if (device_->isModelCompatible(**shared)) gsModel_ = shared;
  } else if (const OdSmartPtr<OdGsModel> made = device_->createModel()) {
    gsModel_ = std::make_shared<OdSmartPtr<OdGsModel>>(made);
    database_->sharedGsModel() = gsModel_;
  }
}

OdGsViewPtr OdGsDeviceForDgModel::getActiveView() const {
  // The index may have outlived its view, in which case the answer is null.
  return activeView_ < numViews() ? viewAt(activeView_) : nullptr;
}

void OdGsDeviceForDgModel::setActiveView(const OdGsView* view) {
  int index = 0;
  while (index < numViews() && viewAt(index) != view) ++index;
  if (index == numViews()) throw OdError(eInvalidInput);
  activeView_ = index;
}

bool OdGsDeviceForDgModel::activateViewAtPoint(const OdGePoint2d& pixel) {
  const OdGeExtents2d all = getSize();
  const OdGeVector2d size = all.max - all.min;
  if (size.x == 0 || size.y == 0) return false;
  // Dividing by a signed size also copes with a device whose Y runs downwards. From (0, 600) to
  // (800, 0), pixel (200, 150) becomes (0.25, 0.75).
  const OdGePoint2d at((pixel.x - all.min.x) / size.x, (pixel.y - all.min.y) / size.y);
  // Searched from the end because later views lie on top. A miss leaves the active view as it was.
  for (int i = numViews() - 1; i >= 0; --i) {
    const OdGsView::Settings& s = viewAt(i)->settings;
    if (!s.isVisible || at.x < s.lowerLeft.x || at.x > s.upperRight.x || at.y < s.lowerLeft.y ||
        at.y > s.upperRight.y)
      continue;
    activeView_ = i;
    return true;
  }
  return false;
}

void OdGsDeviceForDgModel::addLinkReactor(OdDgElement* dgView, OdGsView* gsView) {
  if (!dgView || !gsView) throw OdError(eInvalidInput);
  // The id is kept beside the reactor because the destructor needs it to find the view again.
  links_.emplace_back(dgView->elementId(), odNew<OdDgGsLinkReactor>(gsView));
  dgView->addReactor(links_.back().second);
}

void OdGsDeviceForDgModel::update(OdGeExtents2d* redrawn) {
  if (!numViews()) return device_->update(redrawn);
  const OdGsView& first = *viewAt(0);
  const auto context = OdGiContextForDgDatabase::cast(first.userGiContext());
  const OdDgViewPtr shown = context ? context->openView() : nullptr;
  if (const auto styled = OdGiContextForDgDatabaseToDisplayStyleSupport::cast(context);
      styled && shown)
    styled->applyDisplayStyle(OdDgDisplayStyleViewPE().getDisplayStyle(*shown));
  // Worked out once, from the first view's matrix, and given to all views alike.
  const OdDgDeviceClip clip =
      shown ? getDeviceClip(*shown, first.worldToDeviceMatrix()) : OdDgDeviceClip();
  const double size =
      context ? context->getDefaultSize() : OdGiContextForDgDatabase().getDefaultSize();

  for (int i = 0; i < numViews(); ++i) {
    // The other views take their camera from the first one, so panning or zooming that moves the
    // references with it.
    if (i) follow(*viewAt(i), first);
    OdGsView::Settings& s = viewAt(i)->settings;
    // Field units for the full width of the device, times the default size: size 2, a field of 100
    // and a view half as wide as the device give 400. A view without width keeps its former scale.
    if (const double width = s.upperRight.x - s.lowerLeft.x; width != 0)
      s.linetypeScale = size * s.camera.fieldWidth / width;
    s.alternateLinetypeScale = 1;
    // Assigned even when empty, which removes a clip left from an earlier update.
    s.clipRegion = clip.region;
    s.clipVolume = clip.volume;
  }
  device_->update(redrawn);
}
