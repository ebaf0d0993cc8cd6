// Tells those who asked for it what happens to drawings.
#pragma once

#include "kit/runtime/OdRxObject.h"

class OdDbDatabase;

class OdRxEventReactor : public OdRxObject {
  ODRX_DECLARE(OdRxEventReactor, OdRxObject)
  virtual void beginSave(OdDbDatabase* database, const OdString& fileName) {}
  virtual void databaseToBeDestroyed(OdDbDatabase* database) {}
};

void odrxAddReactor(OdRxEventReactor* reactor);  // a second time: nothing
void odrxRemoveReactor(OdRxEventReactor* reactor);
// Reactors may come and go while they are told.
void odrxFireBeginSave(OdDbDatabase* database, const OdString& fileName);
void odrxFireDatabaseToBeDestroyed(OdDbDatabase* database);
