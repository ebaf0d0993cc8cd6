// The small sections around a drawing's objects: its properties, its preview, and what the format
// wants to know about the file.
#pragma once

#include "kit/dwg/OdDwgFile.h"

class OdDbDatabase;

// Takes summary information, preview and measurement; damaged ones are noted and left.
void odReadDwgInfo(const OdDwgFile& file, OdDbDatabase& db, OdDwgFaults& faults);
// Before the objects are written: old releases keep the properties among them.
void odPrepareDwgInfo(OdDbDatabase& db, OdDb::DwgVersion version);
// Adds all sections but header variables, classes, objects and their map.
void odWriteDwgInfo(OdDwgFile& file, const OdDbDatabase& db, size_t objects, bool withThumbnail);
