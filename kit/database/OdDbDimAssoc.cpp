/*
 * Ties a dimension to the entities whose points it measures, and reads and writes that tie. post
 * stores the object in the dimension's extension dictionary, under the key by which of finds it
 * again, and makes it a reactor of the dimension and of the objects on its paths. fields serves
 * DWG and DXF in both directions; it hands points to pointFields, which hands their entities to
 * entityFields.
 */
#include "kit/database/OdDbDimAssoc.h"

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbDimAssoc)

namespace {

constexpr char kKey[] = "ACAD_DIMASSOC";

// The codes of the path, the kind of part, its index, and the handles in an external reference.
void entityFields(OdDbFields& f, const int (&codes)[4], OdDbOsnapPointRef::Entity& entity) {
  f.refs(0, codes[0], entity.path, OdDbFields::kSoftPointer);
  // In DWG an empty path ends the entity: part, index and handles are then neither written nor
  // read.
  if (f.dwg() && entity.path.empty()) return;
  f.int32(codes[1], entity.part);
  f.int32(codes[2], entity.index);
  f.list(0, codes[3], entity.xrefHandles, [&](OdString& handle) { f.text(codes[3], handle); });
}

// Whether the point is measured from another one, which then follows.
bool pointFields(OdDbFields& f, OdDbOsnapPointRef& ref) {
  OdString className = "AcDbOsnapPointRef";
  f.text(1, className);
  f.byte(72, ref.osnap);
  entityFields(f, {331, 73, 91, 301}, ref.main);
  f.real(40, ref.nearParameter);
  f.point(10, ref.point);
  if (ref.osnap == ref.kIntersection || ref.osnap == ref.kApparentIntersection)
    entityFields(f, {332, 74, 92, 302}, ref.intersecting);
  // Stays false when writing, so no saved point announces another one after it.
  bool hasLastPoint = false;
  f.flag(75, hasLastPoint);
  return hasLastPoint;
}

}  // namespace

OdDbDimAssoc* OdDbDimAssoc::of(const OdDbDimension& dimension) {
  const auto* dictionary = dimension.extensionDictionary().get<OdDbDictionary>();
  return dictionary ? dictionary->getAt(kKey).get<OdDbDimAssoc>() : nullptr;
}

OdDbObjectId OdDbDimAssoc::post(OdDbDimension& to) {
  dimension = to.objectId();
  const OdDbObjectId id =
      to.createExtensionDictionary().get<OdDbDictionary>()->setAt(kKey, OdDbObjectPtr(this));
  to.addPersistentReactor(id);
  for (const std::optional<OdDbOsnapPointRef>& ref : pointRefs) {
    if (!ref) continue;
    for (const OdDbOsnapPointRef::Entity* entity : {&ref->main, &ref->intersecting})
      for (OdDbObjectId step : entity->path)
        if (auto* object = step.get<OdDbObject>()) object->addPersistentReactor(id);
  }
  return id;
}

void OdDbDimAssoc::fields(OdDbFields& f) {
  f.subclass("AcDbDimAssoc");
  std::vector<OdDbOsnapPointRef> refs;
  int present = 0;  // a bit for each point
  for (size_t i = 0; i < pointRefs.size(); ++i)
    if (pointRefs[i]) {
      refs.push_back(*pointRefs[i]);
      // Points 0 and 2 give 1 | 4 = 5, from which reading gets the places 0 and 2 back.
      present |= 1 << i;
    }
  f.ref(330, dimension, OdDbFields::kSoftPointer);
  f.int32(90, present);
  f.flag(70, isTransSpatial);
  f.byte(71, rotatedDimType);
  if (!f.reading()) {
    for (OdDbOsnapPointRef& ref : refs) pointFields(f, ref);
    return;
  }

  // Points that others are measured from stand among them, and aren't kept.
  std::vector<int> places;
  for (int i = 0; i < int(pointRefs.size()); ++i)
    if (present >> i & 1) places.push_back(i);
  size_t next = 0;
  bool isLastPoint = false;
  const auto read = [&](OdDbOsnapPointRef& ref) {
    // exchange returns what the previous point said, so the first point is kept, and one that its
    // predecessor announced is read but dropped.
    const bool isKept = !std::exchange(isLastPoint, pointFields(f, ref));
    if (isKept && next < places.size()) pointRefs[size_t(places[next++])] = ref;
  };
  if (f.dxf()) return f.listItems(1, OdDbFields::kAnyCount, refs, read);
  // In DWG the bits of present alone tell how long to read; a point that isn't kept fills no
  // place.
  while (next < places.size()) {
    OdDbOsnapPointRef ref;
    read(ref);
  }
}
