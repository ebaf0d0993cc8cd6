// Character mapping files, which an application may bring along beside the built-in code pages.
#pragma once

#include "kit/runtime/OdError.h"
#include "kit/runtime/OdRxSystemServices.h"

// The layout of these files is published nowhere, so the built-in tables of OdString.h hold
// whatever the file says.
inline OdResult odInitializeCharMapper(const OdString& path) {
  odTrace("The built-in code pages are used in place of " + path);
  return eNotImplementedYet;
}
