// Where each object of a drawing stands.
#pragma once

#include "kit/database/OdDbObjectId.h"
#include "kit/dwg/OdDwgBits.h"
#include "kit/dwg/OdDwgFile.h"

struct OdDwgMapEntry {
  OdDbHandle handle;
  uint64_t offset;
};

// What the map holds. In a recovery also what damaged parts seem to hold: look at each record.
std::vector<OdDwgMapEntry> odReadDwgObjectMap(const OdByteReader& section, OdDwgFaults& faults);
// The entries have to stand in order of their handles.
std::vector<uint8_t> odWriteDwgObjectMap(const std::vector<OdDwgMapEntry>& entries);

// An object's record as it stands in the file: its size, its data, a checksum.
struct OdDwgRecord {
  OdByteReader data;
  uint64_t handleBits = 0;  // since 2010: at the end of the data
  OdByteReader summed;      // what the checksum is about
  uint16_t checksum = 0;
  bool isSound() const;
  bool isSound(uint16_t sum) const;  // when it is known
};
OdDwgRecord odReadDwgRecord(const OdByteReader& objects, uint64_t at, OdDb::DwgVersion version);
void odWriteDwgRecord(OdByteWriter& out, const OdByteReader& data, uint64_t handleBits,
                      OdDb::DwgVersion version);

// Looks for records without a map: anything whose checksum fits.
std::vector<OdDwgMapEntry> odFindDwgRecords(const OdByteReader& objects, OdDb::DwgVersion version);
// An object's type and handle, which its data begin with.
struct OdDwgIdentity {
  int type = 0;
  OdDbHandle handle = 0;
  uint64_t handlesAt = 0;  // the bit where references begin; 0: told later in the data (R13, R14)
};
// Leaves the reader behind the handle.
OdDwgIdentity odReadDwgIdentity(OdDwgBitReader& in, const OdDwgRecord& record,
                                OdDb::DwgVersion version);
