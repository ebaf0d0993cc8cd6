/*
 * Keeps the frame's own data in one raw record and leaves the picture to the attachment that names
 * the frame. Drawing, extents and the reference point start at getRasterReferenceId, which looks
 * for that attachment in the model and remembers it. Without one, nothing is drawn and there are
 * neither extents nor a reference point.
 */
#include "dgn/source/raster/OdDgRasterFrame.h"

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"

ODRX_DEFINE(OdDgRasterFrame)

OdDgRasterFrame::OdDgRasterFrame() {
  is3dAsOwner_ = true;
  record_.setAll<uint32_t>({{4, 5}, {192, 0x108000}, {196, 1}});
  for (size_t i = 0; i < 4; ++i) record_.set(kMatrix + i * 40, 1.0);
  record_.setAll<double>({{200, 1}, {208, 1}});
  record_.set<uint8_t>(243, 127);
}

void OdDgRasterFrame::setFraction(Place at, double value) {
  // The test is negated so that NaN is refused too.
  if (!(std::fabs(value) <= 1)) throw OdError(eInvalidInput);
  prepareWrite();
  // 0.5 gives 63.5, is stored as 64 and comes back as 64 / 127, about 0.504.
  record_.set(at, int8_t(std::lround(value * 127)));
}

std::optional<OdGePoint3d> OdDgRasterFrame::referencePoint() const {
  const auto image = getRasterReferenceId().open<OdDgRasterAttachmentHeader>();
  if (!image) return std::nullopt;
  OdGePoint3d origin;
  OdGeVector3d u, v;
  image->getOrientation(origin, u, v);
  return origin;
}

void OdDgRasterFrame::scaleOwn(double factor) {
  for (size_t row = 0; row < 4; ++row)
    for (size_t column = 0; column < 3; ++column) {
      // The fourth column is passed over, so the 1 that the constructor puts at offset 136 isn't
      // scaled.
      const size_t at = kMatrix + 8 * (4 * row + column);
      record_.set(at, record_.get<double>(at) * factor);
    }
  for (size_t at : {size_t(kFirstValue), size_t(kFirstValue) + 8})
    record_.set(at, record_.get<double>(at) * factor);
}

OdDgElementId OdDgRasterFrame::getRasterReferenceId() const {
  const auto namesThis = [this](OdDgElementId id) {
    const auto attachment = id.open<OdDgRasterAttachmentHeader>();
    return attachment && attachment->isFrame(*this);
  };
  // The remembered id is tested again because the attachment may name another frame by now. It is
  // cleared before the search, so a stale id is never returned.
  if (namesThis(attachment_)) return attachment_;
  attachment_ = {};
  if (const OdDgModelPtr model = odDgModelOf(*this))
    for (OdDgElementId id : model->controlElements())
      if (namesThis(id)) return attachment_ = id;
  return attachment_;
}

void OdDgRasterFrame::viewportDrawOwn(OdGiViewportDraw& draw) const {
  if (const auto attachment = getRasterReferenceId().open<OdDgRasterAttachmentHeader>())
    attachment->drawImage(draw, getFacesViewer());
}

OdResult OdDgRasterFrame::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return getGeomExtentsInPlaneOwn({}, extents);
}

OdResult OdDgRasterFrame::getGeomExtentsInPlaneOwn(OdDgElementId view,
                                                   OdGeExtents3d& extents) const {
  const auto attachment = getRasterReferenceId().open<OdDgRasterAttachmentHeader>();
  if (!attachment || !attachment->getImage()) return eInvalidExtents;  // the range stays as it is
  extents = attachment->getImageExtents(view, getFacesViewer());
  return eOk;
}
