#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgLineStyleDefTableRecord)
ODRX_DEFINE(OdDgLineStyleDefTable)

void OdDgLineStyleDefTableRecord::fields(OdDgFiler& f) {
  uint16_t type = resource_ ? resource_->getResourceType() : 0;
  OdByteWriter own;
  if (!f.reading() && resource_) {
    OdDgFiler writing(own, f.filerKind(), f.database());
    resource_->fields(writing);
  }
  std::vector<OdDgResourceLink*> links;
  if (resource_) links = resource_->links();
  uint64_t size = own.bytes.size(), count = links.size(), handlesSize = count * 8;
  if (std::max(size, handlesSize) > UINT16_MAX) throw OdError(eInvalidInput);
  f.kept(start_);
  f.u16(type);
  f.text(name_, 64);
  f.u16(count);
  f.u16(handlesSize);
  f.u16(size);
  f.kept(behindSizes_);
  f.bytes(own.bytes, size);
  if (f.reading()) {
    resource_ = OdDgLineStyleResource::createLineStyleResource(type);
    OdDgFiler reading(OdByteReader(own.bytes), f.filerKind(), f.database());
    resource_->fields(reading);
    links = resource_->links();
  }
  for (uint64_t i = 0; i < count; ++i) {
    uint64_t unused = 0;
    f.u64(i < links.size() ? links[i]->handle : unused);
  }
  if (!f.reading() || f.left() == sizeof trailer_) f.kept(trailer_);
}

void OdDgLineStyleDefTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (resource_)
    for (OdDgResourceLink* link : resource_->links()) v.element(link->handle);
}

bool OdDgLineStyleDefTable::isAllowedChild(const OdRxClass* type) const {
  return type->isDerivedFrom(OdDgLineStyleDefTableRecord::rxClass()) ||
         type->isDerivedFrom(OdDgCellHeader::rxClass());
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefTable::findLineStyleDefRecordByKind(uint32_t number,
                                                                                   int kind) const {
  static constexpr uint16_t kTypes[] = {0, 1, 1, 2, 4, 3};
  if (kind < 1 || kind > 5) return nullptr;
  for (OdDgElementId id : components()->ids()) {
    const auto record = id.open<OdDgLineStyleDefTableRecord>();
    if (record && record->getResource() &&
        record->getResource()->getResourceType() == kTypes[kind] && !number--)
      return record;
  }
  return nullptr;
}

void OdDgLineStyleDefTable::onLoaded() {
  for (OdDgElementId id : components()->ids())
    if (const auto record = id.open<OdDgLineStyleDefTableRecord>())
      for (OdDgResourceLink* link : record->getResource()->links())
        if (!link->handle && link->kind() > 0)
          if (const auto named = findLineStyleDefRecordByKind(link->id, link->kind()))
            link->handle = named->elementId().getHandle();
}
