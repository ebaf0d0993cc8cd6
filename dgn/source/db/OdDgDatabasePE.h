// A design among drawings of all formats.
#pragma once

#include "kit/graphics/OdDbBasePE.h"

OdDbBaseDatabasePE& odDgDatabasePE();

// Raises eNotThatKindOfClass for an object of another class.
template <class T>
OdSmartPtr<T> odDgAs(const OdRxObject& object) {
  return OdRxObjectPtr(&object);
}
