// What old releases have no place for: the drawing's unit, how dimensions read, layers that aren't
// plotted, long names, true colours, line weights of entities. Programs put it into extended
// records and data when they save for an older release, whose programs keep those without looking
// at them.
#pragma once

#include "kit/database/OdDb.h"
#include "kit/runtime/OdString.h"

class OdDbDatabase;
class OdDbEntity;
class OdDbObject;
class OdDbSymbolTableRecord;

// Before a file is written.
void odDbStoreLaterVariables(OdDbDatabase& database, OdDb::DwgVersion version);
// The same for an entity that the file gets in place of another one.
void odDbStoreLaterLook(OdDbEntity& entity, OdDb::DwgVersion version);
// The name that a record had before the release asked for another one.
void odDbStoreLaterName(OdDbSymbolTableRecord& record, const OdString& name);
// After one was read; nonsense is ignored.
void odDbTakeLaterVariables(OdDbDatabase& database);
void odDbTakeTrueColor(OdDbObject& object);
