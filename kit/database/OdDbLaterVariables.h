// The header of R13 and R14 has no place for the drawing's unit and for some of what decides how a
// dimension reads. Such files carry these as texts in "AcDbVariableDictionary", which programs of
// that time keep without looking at it.
#pragma once

#include "kit/database/OdDb.h"

class OdDbDatabase;

// Before such a file is written.
void odDbStoreLaterVariables(OdDbDatabase& database, OdDb::DwgVersion version);
// After one was read; nonsense is ignored.
void odDbTakeLaterVariables(OdDbDatabase& database);
