// Since 2013 the modeler data of solids stand in a section of their own, found by the solid's
// handle.
#pragma once

#include <unordered_map>

#include "kit/database/OdDbObjectId.h"
#include "kit/dwg/OdDwgFile.h"

// What the section holds for each object, without its damaged parts.
std::unordered_map<OdDbHandle, std::vector<uint8_t>> odReadDwgDataStore(const OdDwgFile& file);
