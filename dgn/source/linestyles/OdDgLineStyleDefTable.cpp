/*
 * Stores line style resources as table records and connects them with each other. A resource
 * refers to another by handle, or just by a number among the records of that type. The table turns
 * such numbers into handles once it is loaded, and a record does so for its own links before they
 * go to a visitor.
 */
#include "dgn/source/linestyles/OdDgLineStyleDefTable.h"

#include <map>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgLineStyleDefTableRecord)
ODRX_DEFINE(OdDgLineStyleDefTable)

void OdDgLineStyleDefTableRecord::fields(OdDgFiler& f) {
  uint16_t type = resource_ ? resource_->getResourceType() : 0;
  // The resource is written to a buffer first, because its size stands ahead of it in the record.
  OdByteWriter own;
  if (!f.reading() && resource_) {
    OdDgFiler writing(own, f.filerKind(), f.database());
    resource_->fields(writing);
  }
  std::vector<OdDgResourceLink*> links;
  if (resource_) links = resource_->links();
  uint64_t size = own.bytes.size(), count = links.size(), handlesSize = count * 8;
  // Both sizes are stored in 16 bits. Handles take 8 bytes each, so 8191 links are the limit.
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
    // A type that createLineStyleResource doesn't know still gets a resource, so the record has
    // one after reading.
    if (!resource_) resource_ = OdDgLineStyleResource::createUnknownLineStyleResource(type);
    OdDgFiler reading(OdByteReader(own.bytes), f.filerKind(), f.database());
    resource_->fields(reading);
    // The earlier pointers belong to the resource that was just replaced.
    links = resource_->links();
  }
  // The count comes from the file when reading and can exceed the links of the resource. The
  // surplus handles are read all the same, or the trailer would begin at the wrong place.
  for (uint64_t i = 0; i < count; ++i) {
    uint64_t unused = 0;
    f.u64(i < links.size() ? links[i]->handle : unused);
  }
  // When reading, the trailer is taken only if exactly its size is left; writing always puts it
  // out.
  if (!f.reading() || f.left() == sizeof trailer_) f.kept(trailer_);
}

void OdDgLineStyleDefTableRecord::setResourceType(uint16_t type) {
  // With the same type the resource stays, contents included.
  if (type != getResourceType()) setResource(OdDgLineStyleResource::createLineStyleResource(type));
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefTableRecord::createLineStyleDefRecord(
    uint16_t type) {
  const OdDgLineStyleDefTableRecordPtr record = createObject();
  record->setResourceType(type);
  return record;
}

void OdDgLineStyleDefTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (!resource_) return;
  const auto table = OdDgLineStyleDefTable::cast(ownerId().openElement());
  for (OdDgResourceLink* link : resource_->links()) {
    // The numbers change when definitions go, or are copied.
    if (table && !link->handle && link->kind() > 0)
      if (const auto named = table->findLineStyleDefRecordByKind(link->id, link->kind()))
        link->handle = named->elementId().getHandle();
    v.element(link->handle);
  }
}

bool OdDgLineStyleDefTable::isAllowedChild(const OdRxClass* type) const {
  return type->isDerivedFrom(OdDgLineStyleDefTableRecord::rxClass()) ||
         type->isDerivedFrom(OdDgCellHeader::rxClass());
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefTable::findLineStyleDefRecordByKind(uint32_t number,
                                                                                   int kind) const {
  const uint16_t type = OdDgLineStyleResource::resourceTypeOfKind(kind);
  for (OdDgElementId id : components()->ids()) {
    const auto record = id.open<OdDgLineStyleDefTableRecord>();
    // The count goes down only at records of the wanted type, as && stops before it otherwise:
    // number 2 passes two of them and returns the third. A type of 0 matches nothing.
    if (type && record && record->getResourceType() == type && !number--) return record;
  }
  return nullptr;
}

// Works in two passes, since a resource can refer to a definition that comes later in the table.
// The first notes the handles by type, in table order, and the links still open; the second uses
// each link's number as a position among them. That is the same numbering as in
// findLineStyleDefRecordByKind.
void OdDgLineStyleDefTable::resolveResourceReferences() {
  std::map<uint16_t, std::vector<uint64_t>> handles;  // by type
  std::vector<OdDgResourceLink*> open;
  for (OdDgElementId id : components()->ids()) {
    const auto record = id.open<OdDgLineStyleDefTableRecord>();
    if (!record || !record->getResource()) continue;
    handles[record->getResourceType()].push_back(id.getHandle());
    for (OdDgResourceLink* link : record->getResource()->links())
      if (!link->handle && link->kind() > 0) open.push_back(link);
  }
  for (OdDgResourceLink* link : open) {
    const auto& ofType = handles[OdDgLineStyleResource::resourceTypeOfKind(link->kind())];
    // A number beyond the last definition of its type leaves the link without a handle.
    if (link->id < ofType.size()) link->handle = ofType[link->id];
  }
}
