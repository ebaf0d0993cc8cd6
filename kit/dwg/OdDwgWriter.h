#pragma once

#include "kit/database/OdDb.h"

class OdDbDatabase;
class OdStreamBuf;

// Writes the drawing as DWG. Objects that the release can't hold are left out, with a message in
// the database. Raises eNotSupportedInApi for a release that can't be written.
void odWriteDwg(OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version,
                bool withThumbnail);
