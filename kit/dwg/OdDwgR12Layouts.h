// How files of R11 and R12 lay out their values, and the codes of the DXF groups that these are.
// What reads such files and what writes them both walk these tables.
#pragma once

#include <vector>

#include "kit/dwg/OdDwgR12File.h"
#include "kit/dwg/OdDwgSentinels.h"

// A value as it is stored, and the code of its group.
struct OdDwgR12Field {
  enum Kind : uint8_t {
    kByte,
    kShort,
    kReal,
    kAngle,  // in radians
    kPoint,
    kFlat,       // a point without its height
    kDate,       // days, and thousandths of a second
    kHandle,     // of eight bytes
    kText,       // behind its length
    kFixedText,  // of `size` bytes, up to the first zero
    // Numbers of records.
    kLayer,
    kLinetype,
    kTextStyle,
    kDimStyle,
    kBlock
  };
  int16_t code;
  Kind kind;
  uint8_t size = 0;
};

// Where the header places a table, and what frames its records in the file.
struct OdDwgR12Place {
  uint16_t at;  // size and number of the records, two bytes of no use, and where they begin
  uint16_t number;
  uint16_t recordSize;  // with the checksum
  OdDwgSentinel start;
};
constexpr int kDwgR12ViewportHeaders = 9;  // behind the tables of OdDwgR12File
extern const OdDwgR12Place kDwgR12Places[10];

// An entity begins with its type, flags, size, layer and options. The flags say which of the values
// follow that all kinds have in common, the options which of its own.
struct OdDwgR12Entity {
  enum Flag : uint8_t {
    kHasColor = 1,
    kHasLinetype = 2,
    kHasHeight = 4,  // of all its points; points in space have heights of their own without it
    kHasThickness = 8,
    kHasHandle = 32,
    kHasMore = 64,  // another byte of flags
    kHasParts = 128
  };
  enum MoreFlag : uint8_t { kHasExtendedData = 2, kHasViewport = 4 };
  static constexpr uint16_t kNoPlace = 0x4000;  // an option of vertices that only join others

  struct Value {
    uint16_t option;  // the bit that says that the value is there; 0: it always is
    int16_t code;
    OdDwgR12Field::Kind kind;
  };
  const char* name;  // null: draws nothing
  std::vector<Value> values;
};
extern const std::vector<OdDwgR12Entity> kDwgR12Entities;  // by type

struct OdDwgR12Variable {
  uint16_t at;  // in the header
  const char* name;
  OdDwgR12Field value;
};
extern const std::vector<OdDwgR12Variable> kDwgR12Variables;

// What the header has of the view on the screen, with the codes of a viewport's record.
struct OdDwgR12ViewValue {
  uint16_t at;
  OdDwgR12Field value;
};
extern const std::vector<OdDwgR12ViewValue> kDwgR12View;

// A record begins with its flags, its name and a mark of its use. What follows depends on the
// table.
constexpr uint64_t kDwgR12RecordStart = 35;
constexpr unsigned kDwgR12NameSize = 32;
// The record of a line type says here how many dashes it has, and ends with room for twelve.
constexpr uint64_t kDwgR12DashCountAt = 84;
constexpr unsigned kDwgR12Dashes = 12;
struct OdDwgR12Record {
  OdDwgR12File::Table table;
  const char* name;
  std::vector<OdDwgR12Field> fields;
};
extern const std::vector<OdDwgR12Record> kDwgR12Records;
