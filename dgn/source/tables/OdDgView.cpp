/*
 * Holds a view's stored state and finds the things it refers to. One routine both reads and writes
 * the fields, and the setters here change them after prepareWrite. The model is kept as an entry
 * number and looked up in the model table at every request; level masks come from the pushed ones
 * or from the view's components. Placing a view, or matching it in another design, goes through a
 * view group, where its index tells it apart.
 */
#include "dgn/source/tables/OdDgView.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"

ODRX_DEFINE(OdDgView)

OdDgView::OdDgView() {
  makeComplex();
  header_.flags |= CDGDispHeader::kBit6 | CDGDispHeader::kControl | CDGDispHeader::kBit11 |
                   CDGDispHeader::kComponent;
  header_.levelEntryId = 1;
}

void OdDgView::fields(OdDgFiler& f) {
  f.u32(word0_);
  f.rotationMatrix3d(rotation_);
  f.point2d(normalizedWindow_.min);
  f.point2d(normalizedWindow_.max);
  f.point3d(origin_);
  f.vector3d(delta_);
  f.point3d(eye_);
  f.real(lensAngle_);
  f.real(focalLength_);
  f.real(length196_);
  // The filed order is left, top, right, bottom, which differs from the order of the members in
  // Window, so the struct can't be filed in one go.
  for (uint16_t* v : {&window_.left, &window_.top, &window_.right, &window_.bottom}) f.u16(*v);
  f.u32(flags1_);
  f.u32(flags2_);
  f.u32(word220_);
  for (uint16_t* v : {&word224_, &viewOn_, &index_, &word230_}) f.u16(*v);
  f.u32(modelNumber_);
  f.u32(backgroundColor_);
  for (uint32_t& word : words240_) f.u32(word);
  // A camera set earlier belongs to the old fields and must not outlive them.
  if (f.reading()) camera_.reset();
}

void OdDgView::setVisibleFlag(bool on) {
  prepareWrite();
  // The open state is kept twice, in this bit and in viewOn_; getVisibleFlag reads the bit alone,
  // so both have to change together.
  flags1_ = on ? flags1_ | 0x80 : flags1_ & ~0x80u;
  viewOn_ = on;
}

void OdDgView::setDisplayMode(int mode) {
  prepareWrite();
  // The mode fills bits 23 to 28, which are cleared first so that old bits don't mix in. Mode 5
  // gives 0x02800000; 64 wraps to 0.
  flags1_ = (flags1_ & ~(63u << 23)) | uint32_t(mode & 63) << 23;
}

OdDgElementId OdDgView::getModelId() const {
  return database() && modelNumber_ != kNoModel ? database()->getModelTable()->getAt(modelNumber_)
                                                : OdDgElementId();
}

OdSmartPtr<OdDgLevelMask> OdDgView::findLevelMask(OdDgElementId attachment) const {
  // The mask pushed last decides alone: the components aren't searched, even if it doesn't open as
  // a level mask.
  if (attachment.isNull() && !pushedMasks_.empty())
    return pushedMasks_.back().open<OdDgLevelMask>();
  for (OdDgElementId id : components()->ids())
    if (const auto mask = id.open<OdDgLevelMask>();
        mask && mask->getReferenceAttachmentId() == attachment)
      return mask;
  return nullptr;
}

bool OdDgView::isLevelVisible(const OdDgLevelTableRecord& level) const {
  const auto mask = findLevelMask();
  return !mask || mask->getLevelIsVisible(level.getEntryId());
}

OdDgElementId OdDgView::dependency(uint16_t applicationValue) const {
  if (!database()) return {};
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto linkage = OdDgDepLinkageElementId::cast(l.get());
    if (!linkage || linkage->getApplicationValue() != applicationValue) continue;
    // Ids that this design doesn't have are passed over, and the search goes on into later
    // linkages with the same value.
    for (uint64_t root : linkage->getElementIds())
      if (const OdDgElementId id = database()->getElementId(root); !id.isNull()) return id;
  }
  return {};
}

void OdDgView::setNormalizedWindowRectangle(const OdGeExtents2d& r) {
  // Written as a negated whole so that NaN is refused too. A window from 0.5 to 0.5 counts as
  // empty. The throw comes before prepareWrite, so a refused window changes nothing.
  if (!(r.min.x >= 0 && r.min.x < r.max.x && r.max.x <= 1 && r.min.y >= 0 && r.min.y < r.max.y &&
        r.max.y <= 1))
    throw OdError(eInvalidInput);
  prepareWrite();
  normalizedWindow_ = r;
}

void OdDgView::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  if (modelNumber_ != kNoModel) v.model(modelNumber_);
}

// A view goes into a group, under its own index.
static OdDgElementPtr groupFor(OdDgDatabase& design, const OdDgElementPtr& owner) {
  return OdDgViewGroup::cast(owner) ? owner : design.getViewGroupIdOfActiveModel().openElement();
}

OdDgElementId OdDgView::findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const {
  if (ownerId().isNull()) return OdDgElement::findSameIn(design, owner);
  OdDgElementId found;
  if (const auto group = OdDgViewGroup::cast(groupFor(design, owner)))
    group->forEachView(kOdDgForRead, [&](OdDgView& view) {
      // With duplicate indexes the first view of the group wins.
      if (found.isNull() && view.getIndex() == index_) found = view.elementId();
    });
  return found;
}

void OdDgView::placeIn(OdDgElement* owner) {
  // An owner that isn't a view group is replaced by the group of the active model. Without an
  // owner, the view is placed with none.
  const OdDgElementPtr group = owner ? groupFor(*database(), owner) : nullptr;
  if (group)
    group->reopenForWrite();
  else if (owner)
    throw OdError(eInvalidOwnerObject);
  OdDgElement::placeIn(group);
}

// Copies that come without their model show the active one, unless nothing lists them.
void OdDgView::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgElement::remapLinkageIds(mapping);
  const auto active = database()->getActiveModelId().open<OdDgModel>();
  // A number that finds a model in this design is kept. The next line comes last because it
  // overrides this one for unnamed views without an owner.
  if (active && getModelId().isNull()) modelNumber_ = active->getEntryId();
  if (!getIsNamedFlag() && ownerId().isNull()) modelNumber_ = 0;
}
