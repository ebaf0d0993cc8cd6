/*
 * Reads, writes and transforms pictures that are stored in a design, and joins the bytes of their
 * components into one buffer. Each fields method serves reading and writing alike, so the order of
 * its calls is the layout of the record. getTotalDataSize and gatherRasterData round sizes with
 * the same function, and so agree on the room that is needed.
 */
#include "dgn/source/raster/OdDgRaster.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgRaster)
ODRX_DEFINE(OdDgRasterComponent)
ODDG_DEFINE_2D_AND_3D(OdDgRasterHeader)

void OdDgRaster::setFormat(int format) {
  prepareWrite();
  // Only the low five bits of the format fit: 9 is stored as 0x48, and 33 would come back as 1.
  // The other flags stay.
  flags_ = uint16_t((flags_ & ~kFormatMask) | (unsigned(format) << kFormatShift & kFormatMask));
}

void OdDgRaster::fields(OdDgFiler& f) {
  f.u16(flags_);
  f.u16(carried_);
  f.u8(background_);
  f.u8(foreground_);
}

// --- components

OdResult OdDgRasterComponent::setDataSize(uint32_t size) {
  if (size == 0 || size > UINT16_MAX) return eInvalidInput;
  prepareWrite();
  data_.resize(size);
  return eOk;
}

uint32_t OdDgRasterComponent::getData(void* into, uint32_t capacity) const {
  if (!into) throw OdError(eInvalidInput);
  const uint32_t size = std::min(capacity, getDataSize());
  std::copy_n(data_.begin(), size, static_cast<uint8_t*>(into));
  return size;
}

void OdDgRasterComponent::setData(const void* bytes, uint32_t size) {
  if (!bytes) throw OdError(eInvalidInput);
  prepareWrite();
  const auto first = static_cast<const uint8_t*>(bytes);
  data_.assign(first, first + size);
}

void OdDgRasterComponent::fields(OdDgFiler& f) {
  OdDgRaster::fields(f);
  f.u16(offsetX_);
  f.u16(offsetY_);
  f.u16(pixelCount_);
  // The pixels have no count of their own, so they must come last.
  f.rest(data_);
}

// --- the header

void OdDgRasterHeader::addComponent(OdDgRasterComponent* component) {
  prepareWrite();
  components()->append(component);
}

void OdDgRasterHeader::fields(OdDgFiler& f) {
  OdDgRaster::fields(f);
  f.u16(width_);
  f.u16(height_);
  f.u16(thirdWord_);
  f.real(resolution_);
  f.real(pixelSize_);
  f.point3d(origin_);  // in both forms
  uint64_t count = uint64_t(vertices_.size());
  f.u32(count);
  f.u32(vertexWord_);
  // A damaged count can't ask for more points than the record holds: with 100 bytes left in 2D, at
  // most 6.
  if (f.reading()) count = std::min(count, f.left() / (is3dForm() ? 24 : 16));
  f.list(vertices_, count, 0, [&](OdGePoint3d& p) { point(f, p); });
}

OdResult OdDgRasterHeader::transformByOwn(const OdGeMatrix3d& m) {
  // A pixel has one size for both directions, so uneven scaling by 2 and 3 counts as 2.
  const double factor = std::min(m.axis(0).length(), m.axis(1).length());
  origin_ = m * origin_;
  resolution_ *= factor;
  pixelSize_ *= factor;
  for (OdGePoint3d& p : vertices_) p = inOwnForm(m * p);
  return eOk;
}

static uint32_t aligned(uint32_t size, uint32_t alignment) {
  // 10 bytes at an alignment of 4 take 12. Alignments of 0 and 1 leave the size alone, which also
  // avoids a division by zero.
  return alignment > 1 ? (size + alignment - 1) / alignment * alignment : size;
}

uint32_t OdDgRasterHeader::getTotalDataSize(uint32_t alignment) const {
  uint32_t total = 0;
  components()->forEachOf<OdDgRasterComponent>(kOdDgForRead, [&](OdDgRasterComponent& part) {
    total += aligned(part.getDataSize(), alignment);
  });
  return total;
}

OdResult OdDgRasterHeader::gatherRasterData(void* buffer, uint32_t size, uint32_t* total,
                                            uint32_t alignment) const {
  if (!total) return eInvalidInput;
  *total = getTotalDataSize(alignment);
  // The size is tested before the buffer, so a null buffer of size 0 can be used to ask for a
  // total above 0.
  if (size < *total) return eOutOfMemory;
  if (!buffer) return eInvalidInput;

  // Components with the same place are all kept, as the total has counted each of them.
  std::multimap<uint32_t, OdDgRasterComponentPtr> byPlace;
  components()->forEachOf<OdDgRasterComponent>(kOdDgForRead, [&](OdDgRasterComponent& part) {
    byPlace.emplace(uint32_t(part.getOffsetY()) * width_ + part.getOffsetX(), &part);
  });
  auto at = static_cast<uint8_t*>(buffer);
  // The gaps that alignment leaves between components stay zero.
  std::memset(at, 0, *total);
  for (const auto& [place, part] : byPlace)
    at += aligned(part->getData(at, part->getDataSize()), alignment);
  return eOk;
}
