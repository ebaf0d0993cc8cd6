/*
 * Finds the loops that clip a model's view, one as boundary and one as mask, and keeps them until
 * something they depend on changes. A reactor on each of the two elements makes the model forget
 * its loops when the element is modified, and the next get() collects them again.
 */
#include "dgn/source/models/OdDgViewClip.h"

#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/models/OdDgModel.h"

ODRX_DEFINE(OdDgModelLinkReactor)

void OdDgModelLinkReactor::elementModified(OdDgElement*) {
  if (const auto model = model_.open<OdDgModel>()) model->viewClip_.forget();
}

OdSmartPtr<OdDgModelLinkReactor> attachModelLinkReactor(OdDgElementId id, OdDgElementId model) {
  const OdDgElementPtr element = id.openElement();
  if (!element) return nullptr;
  // A copy, since removeReactor() changes the element's own list during the loop. Links to other
  // models stay, as one element may clip several.
  const auto reactors = element->getReactors();
  for (const auto& reactor : reactors)
    if (const auto link = OdDgModelLinkReactor::cast(reactor); link && link->getModelId() == model)
      element->removeReactor(link);
  const auto link = odNew<OdDgModelLinkReactor>(model);
  element->addReactor(link);
  return link;
}

// The first one around the element.
static OdGePoint3dArray collectLoop(OdDgElementId id, double tolerance,
                                    OdDgViewClip::Status& status) {
  const OdDgElementPtr element = id.openElement();
  if (element && element->getElementType() == OdDgType::kExtendedGraphics &&
      element->getElementSubType() == OdDgKind::kSectionClip)
    status = OdDgViewClip::kSectionClip;
  const auto graphics = OdDgGraphicsElement::cast(element);
  // The status is shared by both calls in get(): after a volume that is a section clip, the mask
  // isn't collected either.
  if (!graphics || status == OdDgViewClip::kSectionClip) return {};
  OdDgBoundaryLoopSet area;
  try {
    area.collectLoops(*graphics, tolerance);
    status = OdDgViewClip::kLoops;
  } catch (const OdError&) {
    // What it has given so far serves.
  }
  return area.loops.empty() ? OdGePoint3dArray() : area.loops.front().points;
}

// Far beyond all that a view shows.
static OdGePoint3dArray squareAround(const OdGePoint3d& point, const OdGeMatrix3d& toView) {
  constexpr double kHalf = 1e6;
  constexpr double kCorners[][2] = {
      {-kHalf, -kHalf}, {-kHalf, kHalf}, {kHalf, kHalf}, {kHalf, -kHalf}, {-kHalf, -kHalf}};
  const OdGePoint3d center = toView * point;
  const OdGeMatrix3d toModel = toView.inverse();
  OdGePoint3dArray square;
  // The first corner comes again at the end to close the loop. The square lies at z = 0 of the
  // view, whatever the depth of the point.
  for (const auto& corner : kCorners)
    square.append(toModel * OdGePoint3d(center.x + corner[0], center.y + corner[1], 0));
  return square;
}

OdDgViewClip OdDgViewClipCache::get(OdDgElementId model, const OdGeMatrix3d& toView,
                                    double tolerance, OdDgElementId volume, OdDgElementId mask) {
  if (!isKnown_ || volume != volume_ || mask != mask_ ||
      std::fabs(tolerance - tolerance_) > kGeTol) {
    // Clears the status too; a kSectionClip left from before would make collectLoop() return
    // nothing.
    loops_ = {};
    loops_.boundary = collectLoop(volume, tolerance, loops_.status);
    loops_.mask = collectLoop(mask, tolerance, loops_.status);
    attachModelLinkReactor(volume, model);
    attachModelLinkReactor(mask, model);
    isKnown_ = true;
    tolerance_ = tolerance;
    volume_ = volume;
    mask_ = mask;
  }
  // The square depends on toView, which isn't among the values compared above, so it goes into
  // this copy and never into loops_. It gives a mask without a boundary something to be cut out
  // of.
  OdDgViewClip clip = loops_;
  if (clip.boundary.isEmpty() && !clip.mask.isEmpty())
    clip.boundary = squareAround(clip.mask.first(), toView);
  return clip;
}
