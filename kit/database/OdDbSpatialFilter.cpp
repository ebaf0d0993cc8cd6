#include "kit/database/OdDbSpatialFilter.h"

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbSpatialFilter)

namespace {
template <class T>
T* entryOf(OdDbObjectId dictionary, const char* name, bool create) {
  OdDbDictionary* d = dictionary.get<OdDbDictionary>();
  if (!d) return nullptr;
  if (T* present = d->getAt(name).get<T>()) return present;
  return create ? d->setAt(name, odNew<T>()).template get<T>() : nullptr;
}

OdDbSpatialFilter* filterIn(OdDbObjectId extension, bool create) {
  OdDbDictionary* filters = entryOf<OdDbDictionary>(extension, "ACAD_FILTER", create);
  return filters ? entryOf<OdDbSpatialFilter>(filters->objectId(), "SPATIAL", create) : nullptr;
}
}  // namespace

OdDbSpatialFilter* OdDbSpatialFilter::of(OdDbObject* reference, bool create) {
  return filterIn(
      create ? reference->createExtensionDictionary() : reference->extensionDictionary(), create);
}

const OdDbSpatialFilter* OdDbSpatialFilter::of(const OdDbObject& reference) {
  return filterIn(reference.extensionDictionary(), false);
}

void OdDbSpatialFilter::fields(OdDbFields& f) {
  f.subclass("AcDbFilter");
  f.subclass("AcDbSpatialFilter");
  int64_t n = boundary.size();
  f.int16(70, n);
  f.listItems(10, n, boundary, [&](OdGePoint2d& p) { f.rawPoint2d(10, p); });
  f.vector(210, normal);
  f.point(11, origin);
  f.int16(71, enabled);
  f.int16(72, clipsFront);
  if (clipsFront) f.real(40, frontDistance);
  f.int16(73, clipsBack);
  if (clipsBack) f.real(41, backDistance);
  for (OdGeMatrix3d* m : {&inverseBlockTransform, &clipSpaceTransform})
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 4; ++column) f.real(40, (*m)(row, column));
}
