// The header of R13 and R14 has no place for the drawing's unit and for some of what decides how a
// dimension reads. Such files carry these as texts in "AcDbVariableDictionary", which programs of
// that time keep without looking at it.
#pragma once

class OdDbDatabase;

void odDbStoreLaterVariables(OdDbDatabase& database);  // before such a file is written
void odDbTakeLaterVariables(OdDbDatabase& database);   // after one was read; nonsense is ignored
