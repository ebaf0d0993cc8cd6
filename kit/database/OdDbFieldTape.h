// Copies an object by way of its fields, as a DWG file would carry them, and changes every
// reference on the way. The copy holds no id that hasn't been through the translation.
#pragma once

#include <functional>

#include "kit/database/OdDbObjectId.h"

using OdDbIdTranslation = std::function<OdDbObjectId(OdDbObjectId)>;

// `to` is new, and of the class that files get of `from`. What all objects and all entities have is
// not among the fields.
void odDbCopyFields(OdDbObject& from, OdDbObject& to, OdDbDatabase& destination,
                    const OdDbIdTranslation& translate);

// A chain of values of its own, with translated ids.
class OdResBuf;
OdSmartPtr<OdResBuf> odDbTranslated(const OdSmartPtr<OdResBuf>& chain,
                                    const OdDbIdTranslation& translate);
