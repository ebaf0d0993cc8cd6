/*
 * Stores the parts that make up a raster attachment, each as a component with its own record.
 * Every fields method first runs the one of the base class, which handles the kind and version,
 * and then adds its own values in the order of the record. Setters that change single bits leave
 * the other flags as they are.
 */
#include "dgn/source/raster/OdDgRasterAttachmentComponent.h"

ODRX_DEFINE(OdDgRasterAttachmentComponent)
ODRX_DEFINE(OdDgRasterAttachmentComponentGeo)
ODRX_DEFINE(OdDgRasterAttachmentComponentRender)
ODRX_DEFINE(OdDgRasterAttachmentComponentClip)
ODRX_DEFINE(OdDgRasterAttachmentComponentTransparency)
ODRX_DEFINE(OdDgRasterAttachmentComponentRGBTransparency)
ODRX_DEFINE(OdDgRasterAttachmentComponentData)
#define DEFINE(Name, ...) ODRX_DEFINE(OdDgRasterAttachmentComponent##Name)
EACH_RASTER_DATA(DEFINE)
#undef DEFINE

OdDgRasterAttachmentComponent::OdDgRasterAttachmentComponent(uint16_t kind, uint16_t version)
    : kind_(kind), version_(version) {
  header_.flags |= 0x40;
}

void OdDgRasterAttachmentComponent::fields(OdDgFiler& f) {
  f.u16(kind_);
  f.u16(version_);
  f.u32(reserved_);
}

void OdDgRasterAttachmentComponentGeo::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  f.point3d(origin_);
  f.point2d(extent_);
  f.real(scalarA_);
  f.real(scalarB_);
  f.point2d(pair_);
  f.kept(carried_);
  f.vector3d(u_);
  f.vector3d(v_);
}

OdResult OdDgRasterAttachmentComponentGeo::transformByOwn(const OdGeMatrix3d& m) {
  origin_ = m * origin_;
  // The extent takes the smaller of the two scales, while u_ and v_ below go through the whole
  // matrix, each with its own length.
  const double factor = std::min(m.axis(0).length(), m.axis(1).length());
  extent_ = {extent_.x * factor, extent_.y * factor};
  u_ = m * u_;
  v_ = m * v_;
  return eOk;
}

void OdDgRasterAttachmentComponentRender::setFlag(int number, bool on) {
  prepareWrite();
  // The number must be from 0 to 31, as a shift by more is undefined.
  const uint32_t mask = 1u << number;
  flags_ = on ? flags_ | mask : flags_ & ~mask;
}

void OdDgRasterAttachmentComponentRender::setRenderPlane(int plane) {
  prepareWrite();
  // The plane has bits 14 and 15: plane 2 sets 0x8000. Only its low two bits count, so 5 is stored
  // as 1.
  flags_ = (flags_ & ~(3u << 14)) | uint32_t(plane & 3) << 14;
}

void OdDgRasterAttachmentComponentRender::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  f.u32(flags_);
  f.u8(byteA_);
  f.u8(byteB_);
  // Three of a colour's four bytes are in the record, and the fourth isn't touched by reading.
  for (uint32_t& c : colors_) f.bytes(&c, 3);
  f.u8(byteC_);
  f.u8(byteD_);
  f.i32(displayPriority_);
  for (double& v : scalars_) f.real(v);
}

void OdDgRasterAttachmentComponentClip::setMask(bool on) {
  prepareWrite();
  flags_ = uint16_t(on ? flags_ | 1 : flags_ & ~1);
}

void OdDgRasterAttachmentComponentClip::setPoints(const OdGePoint2dArray& points) {
  // The record counts points in 16 bits, and a larger count would be cut short.
  if (points.size() > 0xFFFF) throw OdError(eInvalidInput);
  prepareWrite();
  points_ = points;
}

void OdDgRasterAttachmentComponentClip::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  uint64_t count = uint64_t(points_.size());
  f.u16(flags_);
  f.u16(count);
  f.u32(reserved_);
  // A point takes 16 bytes, two doubles.
  f.list(points_, count, 16, [&f](OdGePoint2d& p) { f.point2d(p); });
}

static void fraction(OdDgFiler& f, double& value) {
  // The value should lie between 0 and 1. A half is 127.5, is stored as 128 and is read back as
  // about 0.502. Writing leaves the value in memory as it was.
  auto stored = uint8_t(std::lround(value * 255));
  f.u8(stored);
  if (f.reading()) value = stored / 255.0;
}

void OdDgRasterAttachmentComponentTransparency::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  f.u32(carried_);
  // All entries are in the record, whatever count_ says, and it comes after them.
  for (Entry& entry : entries_) {
    f.u8(entry.colorIndex);
    fraction(f, entry.transparency);
  }
  f.u32(count_);
}

void OdDgRasterAttachmentComponentRGBTransparency::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  f.u32(carried_);
  // Here too the number of entries doesn't depend on count_.
  for (Entry& entry : entries_) {
    f.bytes(&entry.firstColor, 3);
    f.bytes(&entry.secondColor, 3);
    fraction(f, entry.transparency);
  }
  f.u32(count_);
}

void OdDgRasterAttachmentComponentData::fields(OdDgFiler& f) {
  OdDgRasterAttachmentComponent::fields(f);
  // Whatever follows the common values belongs to the data, so nothing can be added after it.
  f.rest(data_);
}
