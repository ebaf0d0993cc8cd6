// The records of a design, or the components of a complex record, in file order.
#pragma once

#include <unordered_map>

#include "dgn/source/v7reader/records/CRecHeader.h"

class CIsffColorMap;
class CIsffLevelSymbology;
class CIsffMicroStationTCB;
class CIsffSettings;
class CIsffSharedCellDef;

class CIsffRecordsList {
 public:
  int getCount() const { return int(records_.size()); }
  CRecHeader* getRecord(int i) const;  // null outside the list
  auto begin() const { return records_.begin(); }
  auto end() const { return records_.end(); }

  CRecHeader* append(std::unique_ptr<CRecHeader> record);
  std::vector<std::unique_ptr<CRecHeader>> take();  // all of them, which leaves the list empty
  // An empty record for an element type and, for types 5, 9 and 66, a level. Most other types fix
  // their level themselves.
  CRecHeader* Create(int type, int level);
  // A shared cell definition with a copy of the components of a cell, a cell library's cell or
  // another definition; null for other records.
  CIsffSharedCellDef* createSharedCellDef(CRecHeader& cell);

  CIsffSettings* getDesignHeader() const;  // null unless the design begins with it
  CIsffColorMap* getColorMapInterface() const;
  CIsffMicroStationTCB* getMicroStationTCB() const;
  CIsffLevelSymbology* getLevelSymbology();  // made when there is none

  // The first record of the type and, unless it is 0, the level; with its components, if recursive.
  CRecHeader* findRecord(int type, int level, bool recursive = false, int from = 0) const;
  // The first displayable record with this association id, components included. The first call
  // lists the ids of the whole design; appending to this list renews it.
  CRecHeader* findByAssociationId(uint32_t id) const;

 private:
  template <class Record>
  Record* last(bool (*fits)(const Record&)) const;
  void listAssociations(std::unordered_map<uint32_t, CRecHeader*>& into) const;

  std::vector<std::unique_ptr<CRecHeader>> records_;
  mutable std::unordered_map<uint32_t, CRecHeader*> byAssociation_;
};
