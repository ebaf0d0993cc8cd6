#include "kit/database/OdDbBlockTableRecord.h"

#include "kit/database/OdDbDatabase.h"

ODRX_DEFINE(OdDbBlockBegin)
ODRX_DEFINE(OdDbBlockEnd)
ODRX_DEFINE(OdDbBlockTableRecord)

void OdDbBlockBegin::fields(OdDbFields& f) {
  if (f.dxf()) return;  // DXF files write the whole block record there
  OdString name;
  if (const auto* block = ownerId().get<OdDbBlockTableRecord>()) name = block->getName();
  f.text(2, name);
}

OdDbObjectId OdDbBlockTableRecord::appendOdDbEntity(const OdDbEntityPtr& entity, OdDbHandle handle) {
  if (!database()) throw OdError(eNoDatabase);
  const OdDbObjectId id = database()->addObject(entity, objectId(), handle);
  entities_.push_back(id);
  return id;
}

std::vector<OdDbObjectId> OdDbBlockTableRecord::entities() const {
  std::vector<OdDbObjectId> there;
  there.reserve(entities_.size());
  for (OdDbObjectId id : entities_)
    if (id.isValid() && !id.isErased()) there.push_back(id);
  return there;
}

OdResult OdDbBlockTableRecord::getGeomExtents(OdGeExtents3d& extents) const {
  extents = {};
  forEachEntity([&](const OdDbEntity& e) {
    OdGeExtents3d own;
    if (e.getGeomExtents(own) == eOk) extents.addExt(own);
  });
  return extents.isValidExtents() ? eOk : eInvalidExtents;
}
