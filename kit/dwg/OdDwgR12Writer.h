// DWG files of R12. They hold what a DXF file of that release does, record for record.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "kit/database/OdDbFields.h"
#include "kit/dwg/OdDwgR12Layouts.h"
#include "kit/dxf/DxfGroups.h"

class OdDbDatabase;

// Turns the groups of DXF objects into the bytes of records and entities. Those name other records,
// which must have been added in the order of their tables.
class OdDwgR12Values {
 public:
  void addRecord(OdDwgR12File::Table table, std::string_view name);

  // With checksums. An address is that of the entity whose parts end. Raises eIllegalEntityType for
  // an entity of an unknown kind, eKeyNotFound for one that names an unknown record.
  std::vector<uint8_t> record(const OdDwgR12Record& layout,
                              const std::vector<DxfGroup>& groups) const;
  std::vector<uint8_t> entity(std::string_view name, const std::vector<DxfGroup>& groups,
                              uint32_t address = 0) const;
  void field(const OdDwgR12Field& field, const std::vector<DxfGroup>& from, OdByteWriter& to) const;

 private:
  std::vector<uint8_t> extendedData(const std::vector<DxfGroup>& groups) const;
  uint16_t number(OdDwgR12File::Table table, std::string_view name) const;

  struct Record {
    uint16_t number;
    std::string name;  // cut to what fits
  };
  std::map<std::string, Record, std::less<>> records_[OdDbFields::kTableCount];
  uint16_t counts_[OdDbFields::kTableCount] = {};  // viewports, and styles of shapes, share a name
};

// Such a file from the bytes of a binary DXF file. What can't be held is told.
std::vector<uint8_t> odDwgR12OfDxf(const std::vector<uint8_t>& dxf,
                                   std::vector<OdString>& messages);

std::vector<uint8_t> odWriteDwgR12(OdDbDatabase& database);
