// The header variables and the class section of DWG files.
#pragma once

#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFields.h"
#include "kit/dwg/OdDwgFile.h"

// The objects that a drawing is entered by. They stand among the header variables.
struct OdDwgRoots {
  OdDbObjectId tables[OdDbFields::kTableCount];  // by OdDbFields::Table
  OdDbObjectId viewportHeaders, groups, multilineStyles, namedObjects, layouts, plotSettings,
      plotStyles;
  OdDbObjectId materials, colors, visualStyles, paperSpace, modelSpace, byLayer, byBlock,
      continuous;
  OdDbHandle seed = 0;
};

// All variables in the order of the file; what a release doesn't store keeps its value.
void odDwgHeaderFields(OdDwgFields& f, OdDbHeader& h, OdDwgRoots& roots);

// Whole sections, with their frame and checksum.
void odReadDwgHeader(const OdDwgFile& file, OdDbDatabase& db, OdDwgRoots& roots,
                     OdDwgFaults& faults);
std::vector<uint8_t> odWriteDwgHeader(const OdDwgFile& file, OdDbDatabase& db, OdDwgRoots& roots);
void odReadDwgClasses(const OdDwgFile& file, OdDbDatabase& db, OdDwgFaults& faults);
std::vector<uint8_t> odWriteDwgClasses(const OdDwgFile& file, OdDbDatabase& db,
                                       const std::vector<OdDbClassEntry>& classes);
