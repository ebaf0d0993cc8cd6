/*
 * Reads and changes an attachment through its components, falling back on the header's own fields
 * where a component is missing. geo() and render() then return a temporary component filled from
 * those fields; editGeo() and editRender() append it and open it for writing, so that reading
 * alone adds nothing to the element. Both, like setText(), call displayChanges() first, which also
 * clears the raster flags of the model. The frame is found through dependency linkages and is
 * erased along with the attachment.
 */
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/raster/OdDgRasterFrame.h"

ODRX_DEFINE(OdDgRasterAttachmentHeader)

using Geo = OdDgRasterAttachmentComponentGeo;
using Render = OdDgRasterAttachmentComponentRender;
using Clip = OdDgRasterAttachmentComponentClip;

void OdDgRasterAttachmentHeader::fields(OdDgFiler& f) {
  f.u16(version_);
  f.u16(word_);
  for (uint32_t& v : reserved_) f.u32(v);
  f.i32(scalarA_);
  f.i32(scalarB_);
  for (int32_t& v : pair_) f.i32(v);
  f.point3d(origin_);
  f.point2d(extent_);
  for (double& v : renderScalars_) f.real(v);
  // Version 0 alone has the two fields that follow, so version_ must be handled before them.
  if (version_) return;
  f.u32(renderFlags_);
  f.u32(extra_);
}

// --- components

// The last one of its kind.
template <class T>
OdSmartPtr<T> OdDgRasterAttachmentHeader::find(OdDgOpenMode mode) const {
  OdSmartPtr<T> found;
  components()->forEachOf<T>(mode, [&found](T& component) { found = &component; });
  return found;
}

OdSmartPtr<Geo> OdDgRasterAttachmentHeader::geo() const {
  if (const auto there = find<Geo>(kOdDgForRead)) return there;
  const auto made = odNew<Geo>();
  made->setOrigin(origin_);
  // Zero steps mark the size of a pixel as unknown, and getOrientation() then derives it from the
  // extent. The component's defaults of 0.01 would pass for real sizes.
  made->setU({});
  made->setV({});
  made->setExtent(extent_);
  // The value is taken as unsigned: -1 becomes 4294967295.
  made->setScalarA(uint32_t(scalarA_));
  made->setScalarB(uint32_t(scalarB_));
  made->setPair({double(pair_[0]), double(pair_[1])});
  return made;
}

OdSmartPtr<Render> OdDgRasterAttachmentHeader::render() const {
  if (const auto there = find<Render>(kOdDgForRead)) return there;
  const auto made = odNew<Render>();
  made->setRenderScalar1(renderScalars_[0]);
  made->setRenderScalar2(renderScalars_[1]);
  // Other versions have no flags in the header, so the component's default 0xFF400000 stays; its
  // top eight bits show the image in all eight views.
  if (!version_) made->setFlags(renderFlags_);
  return made;
}

OdSmartPtr<Geo> OdDgRasterAttachmentHeader::editGeo() {
  displayChanges();
  if (!find<Geo>(kOdDgForRead)) components()->append(geo());
  return find<Geo>(kOdDgForWrite);
}

OdSmartPtr<Render> OdDgRasterAttachmentHeader::editRender() {
  displayChanges();
  if (!find<Render>(kOdDgForRead)) components()->append(render());
  return find<Render>(kOdDgForWrite);
}

std::vector<OdSmartPtr<Clip>> OdDgRasterAttachmentHeader::clips(bool masks) const {
  std::vector<OdSmartPtr<Clip>> found;
  components()->forEachOf<Clip>(kOdDgForRead, [&](Clip& clip) {
    // Component order is kept within each group, so indexes count boundaries and masks apart, and
    // back() in getClippedArea() is the last boundary that isn't a mask.
    if (clip.isMask() == masks) found.push_back(&clip);
  });
  return found;
}

template <class Clips>
static bool pointsAt(const Clips& clips, int index, OdGePoint2dArray& points) {
  // The sign is tested before the cast, since -1 as size_t would be a huge number. On false,
  // points is left as it was.
  if (index < 0 || size_t(index) >= clips.size()) return false;
  points = clips[size_t(index)]->getPoints();
  return true;
}

bool OdDgRasterAttachmentHeader::getClipBoundary(int index, OdGePoint2dArray& points) const {
  return pointsAt(clips(false), index, points);
}

bool OdDgRasterAttachmentHeader::getMaskBoundary(int index, OdGePoint2dArray& points) const {
  return pointsAt(clips(true), index, points);
}

// --- changes

void OdDgRasterAttachmentHeader::displayChanges() {
  // Has to come before the change itself. An attachment outside a model has no flags to clear.
  prepareWrite();
  if (const OdDgModelPtr model = odDgModelOf(*this))
    model->elementId().open<OdDgModel>(kOdDgForWrite)->clearRasterFlags();
}

void OdDgRasterAttachmentHeader::setText(Text id, const OdString& text) {
  displayChanges();
  setStringLinkage(id, text);
}

int OdDgRasterAttachmentHeader::getRenderPlane() const {
  // render() would make up a component here, whose default flags 0xFF400000 have bits 14 and 15
  // clear and so give plane 0 instead of 1.
  const auto settings = find<Render>(kOdDgForRead);
  return settings ? settings->getRenderPlane() : 1;
}

// --- placement

OdGiRasterImagePtr OdDgRasterAttachmentHeader::getImage() const {
  return image_.getImage(getFileName(), getAlternateFileName(), database());
}

void OdDgRasterAttachmentHeader::getImageSize(uint32_t& width, uint32_t& height) const {
  const OdGiRasterImagePtr image = getImage();
  if (!image) return;
  width = uint32_t(image->pixelWidth());
  height = uint32_t(image->pixelHeight());
}

void OdDgRasterAttachmentHeader::setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u,
                                                const OdGeVector3d& v) {
  const auto place = editGeo();
  place->setOrigin(origin);
  place->setU(u);
  place->setV(v);
  // The zeros are compared exactly: steps (0.01, 0, 0) and (0, 0.01, 0) are upright, while a
  // mirrored row (-0.01, 0, 0) or the slightest tilt sets the flag.
  const bool isUpright = u.x > 0 && u.y == 0 && u.z == 0 && v.x == 0 && v.y > 0 && v.z == 0;
  setTransformedFlag(!isUpright);
}

void OdDgRasterAttachmentHeader::getOrientation(OdGePoint3d& origin, OdGeVector3d& u,
                                                OdGeVector3d& v) const {
  const auto place = geo();
  origin = place->getOrigin();
  u = place->getU();
  v = place->getV();
  const bool hasU = u.length() > kGeTol, hasV = v.length() > kGeTol;
  if (hasU && hasV) return;
  // A size in pixels that is missing follows from that of the whole.
  double width = 1, height = 1;
  // An extent of 200 by 100 over 1000 by 500 pixels gives 0.2 both ways; without a picture both
  // stay 1.
  if (const OdGiRasterImagePtr image = getImage()) {
    width = place->getExtent().x / image->pixelWidth();
    height = place->getExtent().y / image->pixelHeight();
  }
  const double ratio = width != 0 && height != 0 ? width / height : 1;
  // u must be settled first, as v is derived from it. With v = (0, 0.5, 0) and a pixel 0.2 wide
  // and 0.1 high, ratio is 2, and (0, 1, 0) turned by -90 degrees gives u = (1, 0, 0).
  if (!hasU)
    u = hasV ? (v * ratio).rotateBy(-kPi / 2, OdGeVector3d::kZAxis) : OdGeVector3d(width, 0, 0);
  if (!hasV) v = (u / ratio).rotateBy(kPi / 2, OdGeVector3d::kZAxis);
}

// The components follow.
OdResult OdDgRasterAttachmentHeader::transformByOwn(const OdGeMatrix3d&) {
  // An attachment that has its place only in the header needs a component for the matrix to act
  // on; origin_ itself isn't transformed.
  editGeo();
  return eOk;
}

void OdDgRasterAttachmentHeader::scaleOwn(double factor) {
  // These are the header's own values, which geo() falls back on; the component's aren't touched
  // here.
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
  extent_ = {extent_.x * factor, extent_.y * factor};
}

// --- the frame

bool OdDgRasterAttachmentHeader::isFrame(const OdDgElement& element) const {
  if (!element.isDatabaseResident()) return false;
  // Handles are compared without opening the linked elements, unlike in frameOf().
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId))
    if (const auto link = OdDgDepLinkageElementId::cast(l.get()))
      for (uint64_t handle : link->getElementIds())
        if (handle == element.elementId().getHandle()) return true;
  return false;
}

static OdDgElementId frameOf(OdDgAttributeLinkage& linkage, OdDgDatabase* database) {
  // Linkages of another kind and handles that don't open as a frame are passed over; without a
  // database the result is null.
  const auto link = OdDgDepLinkageElementId::cast(&linkage);
  if (link && database)
    for (uint64_t handle : link->getElementIds())
      if (const auto frame = database->getElementId(handle).open<OdDgRasterFrame>())
        return frame->elementId();
  return {};
}

OdDgElementId OdDgRasterAttachmentHeader::getRasterFrameId() const {
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId))
    if (const OdDgElementId frame = frameOf(*l, database()); !frame.isNull()) return frame;
  return {};
}

void OdDgRasterAttachmentHeader::setRasterFrameId(OdDgElementId frame) {
  constexpr uint16_t kFrameKey = 10011, kFrameValue = 1;
  auto links = getLinkages(OdDgDependencyLinkage::kPrimaryId);
  // Only the first linkage that leads to a frame gives way; those to other elements are written
  // back unchanged. A null id therefore just removes the link.
  const auto former = std::find_if(links.begin(), links.end(), [this](const auto& l) {
    return !frameOf(*l, database()).isNull();
  });
  if (former != links.end()) links.erase(former);
  if (!frame.isNull()) {
    const auto link = odNew<OdDgDepLinkageElementId>();
    link->setApplicationKey(kFrameKey);
    link->setApplicationValue(kFrameValue);
    link->appendRoot(frame.getHandle());
    links.push_back(link);
  }
  setLinkages(OdDgDependencyLinkage::kPrimaryId, links);
}

// Bringing the attachment back leaves the frame erased.
OdResult OdDgRasterAttachmentHeader::onErase(bool erasing) {
  const OdDgElementPtr frame = getRasterFrameId().openElement(kOdDgForWrite);
  // A failure to erase the frame becomes the attachment's own result.
  return erasing && frame ? frame->erase() : eOk;
}
