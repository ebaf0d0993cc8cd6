// The section that holds the shapes of solids since 2013, apart from the entities.
#pragma once

#include "kit/dxf/DxfFieldWriter.h"
#include "kit/dxf/DxfGroups.h"

class OdDbModelerGeometry;

// A record of the section (its groups without code 0): gives its data to the solid that it names.
void dxfReadStoreRecord(OdDbDatabase& database, const std::vector<DxfGroup>& groups);

// The whole section, for the solids whose data are binary; nothing when there is none.
void dxfWriteStore(DxfFieldWriter& out, const std::vector<const OdDbModelerGeometry*>& solids);
