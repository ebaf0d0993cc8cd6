// The drawing of references, and their extents.
#include <QScopeGuard>
#include <QScopedValueRollback>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/cells/ReferenceDisplayContext.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

namespace {

using Attachments = ReferenceDisplayContext::Attachments;

// The axes of the view, in the model that is being drawn.
OdGeMatrix3d eyeToModel(const OdDgView& view, const OdGiWorldDraw& draw) {
  // Without an inverse, the world's axes stand in. They are normalized below because the scales of
  // the references around would otherwise stretch the clip plane.
  OdGeMatrix3d toModel;
  if (!draw.geometry().getModelToWorldTransform().inverse(toModel)) toModel = {};
  const OdGeMatrix3d axes = toModel * view.getRotation().inverse();
  return OdGeMatrix3d::coordSystem({}, axes.axis(0).normal(), axes.axis(1).normal(),
                                   axes.axis(2).normal());
}

// All of the model, whatever is clipped or switched off. References that show one another use up
// the budget.
OdGeExtents3d wholeExtents(const OdDgReferenceAttachmentHeader& attachment, Attachments outer,
                           int& budget) {
  // `outer` is a copy, so each branch keeps its own path, while `budget` is shared by the whole
  // walk. With 3 left, three more displayed references are measured and the next gives an empty
  // box.
  const ReferenceDisplayContext shown(attachment, outer, ReferenceDisplayContext::kNoView);
  OdGeExtents3d all;
  if (!shown.isDisplayed() || --budget < 0 || !shown.isReached()) return all;
  outer.push_back(&attachment);
  const auto add = [&](const OdDgElement& e) {
    OdGeExtents3d own;
    // References within are followed from here, because getGeomExtentsOwn() would start with a new
    // budget and an empty path, and a cycle would never end.
    if (const auto inner = OdDgReferenceAttachmentHeader::cast(&e))
      own = wholeExtents(*inner, outer, budget);
    else if (e.getGeomExtents(own) != eOk)
      return;
    if (own.isValidExtents()) all.addExt(own);
  };
  if (const OdDgElementPtr group = shown.namedGroup().openElement())
    add(*group);
  else
    shown.model()->forEachElement(kOdDgForRead, [&](OdDgElement& e) {
      // Attachments pass whatever their header says, as isDisplayed() judges them in the
      // recursion.
      if (e.header().hasDisplay() || e.getElementType() == OdDgType::kReferenceAttachment) add(e);
    });
  if (all.isValidExtents()) all.transformBy(attachment.getPlacement());
  return all;
}

}  // namespace

uint32_t OdDgReferenceAttachmentHeader::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  // With its level ignored, the reference gets a null layer and no level can hide it; its plot
  // style still can.
  const OdDgLevelTableRecordPtr level = getIgnoreLevelFlag() ? nullptr : openLevelIn(context);
  traits.set(&OdGiTraits::layer, OdGiId(level ? level->elementId() : OdDgElementId()));
  const auto* plot = plotStyleContextFromTraits(traits);
  const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(*this) : nullptr;
  if (entry) traits.set(&OdGiTraits::plotStyle, OdGiId(findPlotStyleId(*plot, *entry, 0)));
  const bool isMasked = level && context && context->hidesLevel(getLevelEntryId());
  return kDrawnHere | (isMasked || (entry && entry->hidden) ? kInvisible : 0);
}

bool OdDgReferenceAttachmentHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGiContextForDgDatabase* given = dgContextFromTraits(draw.subEntityTraits());
  // Another kind of drawing knows neither levels nor views, but has to keep track of the nesting.
  thread_local OdGiContextForDgDatabase ofOtherDrawings;
  // Kept per thread, since nested calls have to find the same context as the outer ones.
  OdGiContextForDgDatabase& context = given ? *given : ofOtherDrawings;
  const OdDgViewPtr view = context.openView();
  const ReferenceDisplayContext shown(*this, context.attachments(),
                                      ReferenceDisplayContext::viewIndexOf(view));
  // The model is used below without a test, so isReached() must have answered true. A reference
  // that is skipped counts as drawn.
  if (!shown.isDisplayed() || !shown.isWithinNestDepth() || !context.mayDrawNested(true) ||
      !shown.isReached())
    return true;

  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  const OdGeMatrix3d placement = getPlacement();
  OdDgReferenceClipOptions options;
  options.deviation = scaledDrawDeviation(draw, kOdGiCurveDeviation, masterOrigin_);
  // Has to run before the placement is pushed: the transform that eyeToModel() reads still belongs
  // to the attachment's own model, in which the outline is built.
  if (view && !getRotateClippingFlag()) options.viewRotation = eyeToModel(*view, draw);
  OdGiClipBoundary boundary;
  const bool isClipped = buildReferenceClip(*this, boundary, options, placement);
  const OdGiPushedTransform placed(draw.geometry(), placement);
  const OdGiPushedClip clip(draw.geometry(), isClipped ? &boundary : nullptr);

  QScopedValueRollback part(context.part);
  // Within the reference the part counts from the attachment's key: 500 with a key of 200 becomes
  // 300. The old value returns with the end of the scope.
  if (context.part) *context.part -= getAttachmentKey();
  const OdDgModelPtr model = shown.model();
  OdDgDatabase& design = *model->database();
  const OdGiContextForDgDatabase::Reference reference(
      context, *this, &design,
      {shown.levels(), view ? shown.applyViewFlags(*view) : nullptr, shown.lineStyleScale()});
  // Other references may show the same design, or it may be this one, so its transparency is
  // changed for this drawing alone. `was` is read before the new value is set, and it comes back
  // even after an exception.
  const auto asBefore =
      qScopeGuard([&design, was = design.getTransparency()] { design.setTransparency(was); });
  design.setTransparency(getTransparencyWord());
  const OdDgElementPtr group = shown.namedGroup().openElement();
  draw.geometry().draw(group ? group.get() : model.get());
  return true;
}

OdResult OdDgReferenceAttachmentHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  int budget = OdDgLimits::kNestedReferences;
  // A model that can't be reached gives an invalid box together with eOk, so callers have to test
  // the box.
  if (getDisplayFlag()) extents = wholeExtents(*this, {}, budget);
  return eOk;
}

OdResult OdDgReferenceAttachmentHeader::getGeomExtentsInPlaneOwn(OdDgElementId viewId,
                                                                 OdGeExtents3d& extents) const {
  const OdDgViewPtr view = viewId.open<OdDgView>();
  if (!getDisplayFlag() || (getLevelEntryId() && !getIgnoreLevelFlag() && !isVisible(view)))
    return eOk;
  if (!view) return getGeomExtents(extents);
  OdGiContextForDgDatabase context(database(), viewId);
  const OdResult status = odgiDrawnExtents(*this, extents, &context, view->getRotation().inverse());
  // As in the clip's own reading of the points, a separator in front means masks alone. Without a
  // stored outline the status of the drawing is dropped and eOk returned.
  const bool hasOutline = !clipPoints_.empty() && clipPoints_.front().x <= kSeparator;
  return hasOutline && getReferencedModel() ? status : eOk;
}
