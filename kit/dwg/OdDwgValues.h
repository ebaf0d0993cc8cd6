// The free values of extended data and extended records, which stand in whole bytes.
#pragma once

#include "kit/database/OdDb.h"
#include "kit/database/OdResBuf.h"
#include "kit/runtime/OdBytes.h"

// An extended record's values, each led by its group code. A value that can't be read ends the
// chain.
OdResBufPtr odReadDwgValues(OdByteReader in, OdDbDatabase& database, OdDb::DwgVersion version);
std::vector<uint8_t> odWriteDwgValues(const OdResBufPtr& chain, const OdDbDatabase& database,
                                      OdDb::DwgVersion version);

// Extended data of one application, without the item that names it. Layers are named by text here,
// by handle in the file.
OdResBufPtr odReadDwgExtendedData(OdByteReader in, OdDbDatabase& database,
                                  OdDb::DwgVersion version);
std::vector<uint8_t> odWriteDwgExtendedData(const OdResBufPtr& chain, const OdDbDatabase& database,
                                            OdDb::DwgVersion version);
