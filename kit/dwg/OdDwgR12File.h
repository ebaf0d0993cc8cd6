// A DWG file of R11 or R12: its regions, the records of its tables, and its entities one by one.
#pragma once

#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgFile.h"

class OdDwgR12File {
 public:
  // In the order in which the header places them.
  enum Table {
    kBlocks,
    kLayers,
    kTextStyles,
    kLinetypes,
    kViews,
    kUcs,
    kViewports,
    kApplications,
    kDimStyles
  };

  // The bytes must outlive the file.
  OdDwgR12File(const OdByteReader& bytes, OdDwgFaults& faults);

  // Release, places and variables; R11 has fewer of these.
  const OdByteReader& header() const { return header_; }
  // Without their checksums, at their numbers in the table; empty where one is deleted or damaged.
  const std::vector<OdByteReader>& records(Table table) const { return tables_[table]; }

  // An entity's bytes without the checksum.
  struct Entity {
    enum Type : uint8_t {
      kLine = 1,
      kPoint = 2,
      kBlock = 12,
      kBlockEnd = 13,
      kJump = 18,
      kPolyline = 19,
      kVertex = 20,
      kLine3d = 21,
      kFace = 22,
      kDimension = 23,
      kViewport = 24
    };
    uint8_t type;
    OdByteReader data;
  };
  // The drawing's own entities in their order; and those of a block, by its number in the table,
  // from its start to its end. Each entity is handed out once.
  std::vector<Entity> entities() { return chain(entities_.start, false); }
  std::vector<Entity> entitiesOf(size_t block) { return chain(blockPlaces_[block], true); }
  // How many damaged ones were passed over so far.
  int lostEntities() const { return lostEntities_; }

 private:
  struct Region {
    uint64_t start = 0, end = 0;
  };
  struct TablePlace {
    uint16_t size = 0, count = 0;  // of its records
    uint32_t start = 0;
  };
  void readPlaces();
  bool findHeader();
  bool readPlacesAgain();
  // Without the checksum at the end; empty when that is wrong.
  OdByteReader checked(uint64_t place, uint64_t size) const;
  void readTable(Table table);
  void findBlocks();
  const Region* regionAt(uint64_t place) const;
  // Where the entity stands that an address means; 0 when there is none.
  uint64_t placeOf(uint32_t address) const;
  uint64_t sizeAt(uint64_t place) const;
  bool isSound(uint64_t place) const;
  uint64_t behindDamage(uint64_t place) const;
  std::vector<Entity> chain(uint64_t place, bool toBlockEnd);

  OdByteReader bytes_, header_;
  OdDwgPartSums sums_;
  OdDwgFaults& faults_;
  bool hasChecksums_ = true;
  Region entities_, blocks_, extras_;
  TablePlace tablePlaces_[9];
  std::vector<OdByteReader> tables_[9];
  std::vector<uint64_t> blockPlaces_;  // by number; 0: nowhere
  std::vector<bool> handedOut_;        // by place
  int lostEntities_ = 0;
};
