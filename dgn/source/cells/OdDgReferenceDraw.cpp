// The drawing of references, and the part of them that is shown.
#include <QScopeGuard>
#include <algorithm>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

using Attachments = std::vector<const OdDgReferenceAttachmentHeader*>;

// Each reference tells how deep those within it may be nested.
bool isDeepEnough(const Attachments& outer) {
  constexpr size_t kMost = 16;
  if (outer.size() >= kMost) return false;
  for (size_t i = 0; i < outer.size(); ++i)
    if (i + outer[i]->getNestDepth() < outer.size()) return false;
  return true;
}

// An outer reference may decide for this one.
bool isShown(const OdDgReferenceAttachmentHeader& own, const Attachments& outer) {
  std::vector<uint64_t> path{own.elementId().getHandle()};
  std::optional<bool> decided;
  for (auto attachment = outer.rbegin(); attachment != outer.rend(); ++attachment) {
    if (const auto settings = findReferenceOverrideByPath(path, **attachment))
      if (const auto displayed = settings->isDisplayed()) decided = displayed;
    path.insert(path.begin(), (*attachment)->elementId().getHandle());
  }
  return decided.value_or(own.getDisplayFlag());
}

}  // namespace

uint32_t OdDgReferenceAttachmentHeader::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  traits.set(&OdGiTraits::layer, getFlag2Bit22Flag() ? OdGiId() : OdGiId(getLevelId()));
  const auto* plot = plotStyleContextFromTraits(traits);
  const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(*this) : nullptr;
  if (entry) traits.set(&OdGiTraits::plotStyle, OdGiId(findPlotStyleId(*plot, *entry, 0)));
  if (entry && entry->hidden) return kDrawnHere | kInvisible;
  return kDrawnHere;
}

double OdDgReferenceAttachmentHeader::lineStyleScale(
    const OdDgModel& owner, const OdDgModel& shown, const OdGiContextForDgDatabase* context) const {
  double inner = shown.getLineStyleScale();
  if (getRefLineStyleScaleFlag()) {
    if (std::fabs(inner) <= kGeTol)
      inner = shown.database()->openDesignFileHeader()->getLineStyleScale();
    return (std::fabs(inner) > kGeTol ? inner : 1) / (std::fabs(scale_) > kGeTol ? scale_ : 1);
  }
  const double outer =
      context && context->lineStyleScale() ? *context->lineStyleScale() : owner.getLineStyleScale();
  const double byMode[] = {outer, 1, inner * outer, inner};
  return byMode[getLineStyleScaleMode()];
}

bool OdDgReferenceAttachmentHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const Attachments outer = context ? context->attachments() : Attachments();
  const OdDgModelPtr owner = odDgModelOf(*this);
  if (!owner || !context || !isShown(*this, outer) || !isDeepEnough(outer) ||
      !context->mayDrawNested(true))
    return true;
  const OdDgModelPtr shown = getReferencedModel();
  // A model that shows itself does so once.
  const bool again = !outer.empty() && odDgModelOf(*outer.back()) == owner;
  if (!shown || (shown == owner && again) || (getHideWhenNestedFlag() && !outer.empty() && !again))
    return true;

  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGiClipBoundary boundary;
  const bool clipped = getClipBoundary(boundary);
  const OdGeMatrix3d placement = getPlacement();
  const OdGiPushedTransform placed(draw.geometry(), placement);
  OdGeMatrix3d toReference;
  if (clipped && placement.inverse(toReference))
    boundary.inverseBlockTransform = toReference * boundary.inverseBlockTransform;
  const OdGiPushedClip clip(draw.geometry(), clipped ? &boundary : nullptr);
  const OdGiContextForDgDatabase::Reference reference(*context, *this, shown->database(),
                                                      lineStyleScale(*owner, *shown, context));
  OdDgDatabase& design = *shown->database();
  const auto asBefore =
      qScopeGuard([&design, was = design.getTransparency()] { design.setTransparency(was); });
  design.setTransparency(2u << 24 | uint32_t(std::clamp(1 - getTransparency(), 0.0, 1.0) * 255));
  draw.geometry().draw(shown.get());
  return true;
}

// --- the part that is shown

void OdDgReferenceAttachmentHeader::setClipPointsCount(int count) {
  prepareWrite();
  if (count < 0 || count > 0xFFFF) throw OdError(eInvalidInput);
  clipPoints_.resize(size_t(count));
}

void OdDgReferenceAttachmentHeader::checkClipIndex(int index) const {
  if (index < 0 || index >= getClipPointsCount()) throw OdError(eInvalidIndex);
}

OdGePoint2d OdDgReferenceAttachmentHeader::getClipPoint(int index) const {
  checkClipIndex(index);
  return clipPoints_[size_t(index)];
}

void OdDgReferenceAttachmentHeader::setClipPoint(int index, const OdGePoint2d& point) {
  prepareWrite();
  checkClipIndex(index);
  clipPoints_[size_t(index)] = point;
}

bool OdDgReferenceAttachmentHeader::getClipBoundary(OdGiClipBoundary& boundary) const {
  constexpr uint32_t kClipRotation = 4;
  OdGeMatrix3d rotation = rotation_;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDoubleArrayLinkage::kPrimaryId)) {
    const auto array = OdDgDoubleArrayLinkage::cast(l.get());
    if (!array || array->arrayType != kClipRotation || array->values.size() != 9) continue;
    for (int i = 0; i < 9; ++i) rotation(i / 3, i % 3) = array->values[size_t(i)];
    break;
  }
  if (rotation.isSingular(kGeTol)) return false;

  OdGePoint2dArray points;
  std::vector<int> loops;
  const auto addLoop = [&](OdGePoint2dArray loop, bool isHole) {
    if (loop.size() < 3) return;
    if ((loop.first() - loop.last()).length() > kGeTol) loop.append(loop.first());
    loops.push_back(isHole ? -loop.size() : loop.size());
    points.append(loop);
  };

  // An element may be the outline; the stored points are holes then.
  const OdGeMatrix3d stored = OdGeMatrix3d::translation(masterOrigin_.asVector()) * rotation;
  OdGeMatrix3d plane = stored;
  OdDgGraphicsElementPtr outline;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDepLinkageElementId::cast(l.get());
    if (link && link->getCount() && database())
      outline = database()->getElementId(link->getAt(0)).open<OdDgGraphicsElement>();
    break;
  }
  OdDgBoundaryLoopSet area;
  try {
    if (outline && outline->isClosedElement()) area.initInOwnPlane(*outline, 0);
  } catch (const OdError&) {
    area.clear();  // it has no inside
  }
  if (!area.loops.empty()) {
    plane = area.plane;
    for (const OdDgBoundaryLoop& loop : area.loops) {
      OdGePoint2dArray flat;
      for (const OdGePoint3d& p : loop.points) flat.append(p.convert2d());
      addLoop(flat, loop.isHole);
    }
  }
  if (loops.empty() || (!clipPoints_.empty() && clipPoints_[0].x > kSeparator)) {
    const OdGeMatrix3d toPlane = plane.inverse() * stored;
    bool isHole = false;
    OdGePoint2dArray loop;
    for (const OdGePoint2d& p : clipPoints_) {
      if (p.x <= kSeparator) {
        loop.append((toPlane * OdGePoint3d(p)).convert2d());
        continue;
      }
      addLoop(loop, isHole);
      loop.clear();
      isHole = true;
    }
    addLoop(loop, isHole);
  }
  // Older files say with the largest of their numbers that nothing is cut away.
  const OdDgModelPtr owner = odDgModelOf(*this);
  const double whole = (owner ? owner->convertUORsToWorkingUnits(1) : 1) * (INT32_MAX - 1.0);
  const bool isWhole = std::all_of(points.begin(), points.end(), [whole](const OdGePoint2d& p) {
    return std::fabs(p.x) >= whole && std::fabs(p.y) >= whole;
  });
  if (points.size() < 4 || isWhole) return false;

  boundary = {};
  boundary.points = points;
  boundary.loops = loops;
  boundary.normal = plane.axis(2);
  boundary.point = plane.origin();
  boundary.inverseBlockTransform = plane;
  boundary.frontClip = clipDepth1_;
  boundary.backClip = clipDepth2_;
  boundary.clippingFront = flags2_ & 0x800;
  boundary.drawBoundary = flags2_ & 0x400;
  return true;
}
