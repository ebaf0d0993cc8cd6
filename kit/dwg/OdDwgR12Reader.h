// Reads DWG files of R11 and R12.
#pragma once

#include "kit/dwg/OdDwgR12Groups.h"

class OdDbDatabase;

// What such a file holds, as the bytes of a binary DXF file.
OdDwgR12Groups odDxfOfDwgR12(const OdByteReader& bytes, OdDwgFaults& faults);

void odReadDwgR12(const OdByteReader& bytes, OdDbDatabase& db, OdDwgFaults& faults);
