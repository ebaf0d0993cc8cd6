// Reads DWG files of R11 and R12.
#pragma once

#include "kit/dwg/OdDwgFile.h"

class OdDbDatabase;

void odReadDwgR12(const OdByteReader& bytes, OdDbDatabase& db, OdDwgFaults& faults);
