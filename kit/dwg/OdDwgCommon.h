// What the records of all objects begin with: owner, reactors, extension dictionary, and the
// properties that all entities share.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgHeader.h"

// Before 2004 the entities of a block, and those that belong to another entity, form a chain.
struct OdDwgLinks {
  OdDbObjectId previous, next;
};

void odDwgObjectFields(OdDwgFields& f, OdDbObject& o);
void odDwgEntityFields(OdDwgFields& f, OdDbEntity& e, const OdDwgRoots& roots, OdDwgLinks& links);
