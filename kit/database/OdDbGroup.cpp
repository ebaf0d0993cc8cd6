/*
 * Lists the entities of a group and stores them as hard pointers; append() also makes the group a
 * persistent reactor of the entity.
 */
#include "kit/database/OdDbGroup.h"

#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbGroup)

void OdDbGroup::append(OdDbObjectId entity) {
  entities_.push_back(entity);
  entity.safeOpenObject()->addPersistentReactor(objectId());
}

void OdDbGroup::fields(OdDbFields& f) {
  f.subclass("AcDbGroup");
  f.text(300, description_);
  f.int16(70, anonymous_);
  f.int16(71, selectable_);
  f.refs(0, 340, entities_, OdDbFields::kHardPointer);
}
