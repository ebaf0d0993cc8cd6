// What OdDgDatabase::runMaintenancePasses erases. The passes change nothing else, and open no
// transaction of their own. The level and the line style that new elements get always stay.
#pragma once

#include <cstdint>

enum OdDgMaintenanceFlag : uint32_t {
  kEraseEmptyCells = 0x1,
  kEraseEmptyTexts = 0x2,  // and text nodes without any
  kEraseBlankTexts = 0x4,  // of nothing but spaces
  kPurgeSharedCellDefinitions = 0x8,
  kPurgeLineStyles = 0x10,  // and their definitions
  kPurgeTextStyles = 0x20,
  kPurgeLevels = 0x40,           // never the default one
  kPurgeDimensionStyles = 0x80,  // those with a name
  kEraseReferenceLevelTables = 0x100,
  kPurgeMultilineStyles = 0x200,  // likewise
  kPurgeElementTemplates = 0x400,
  kPurgeItemTypeLibraries = 0x800,
  kRemoveUnresolvedReferences = 0x1000,
  kAllMaintenancePasses = 0x1FFF
};
