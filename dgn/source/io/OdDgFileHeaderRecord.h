// The record with which a V8 file begins. What has no name here is carried.
#pragma once

#include "dgn/source/io/OdDgRawRecord.h"

class OdDgFileHeaderRecord {
 public:
  static constexpr uint64_t kShortSize = 824;  // in early files

  OdDgFileHeaderRecord() {
    record_.setAll<uint16_t>({{0, 1}, {2, 4}});
    record_.setAll<uint32_t>({{296, 8}, {300, 5}, {304, 2}, {808, 2}});
    setLastModelNumber(UINT32_MAX);
    setNextTextNodeNumber(1);
  }
  const std::vector<uint8_t>& bytes() const { return record_.bytes; }
  void read(const std::vector<uint8_t>& stored) {  // at least a short one
    const size_t size = stored.size() < bytes().size() ? kShortSize : bytes().size();
    std::memcpy(record_.bytes.data(), stored.data(), size);
  }

#define ODDG_FILE_VALUE(Type, Name, at)                    \
  Type get##Name() const { return record_.get<Type>(at); } \
  void set##Name(Type value) { record_.set(at, value); }
  ODDG_FILE_VALUE(uint32_t, LastModelNumber, 308)
  ODDG_FILE_VALUE(uint32_t, DefaultModelNumber, 312)
  ODDG_FILE_VALUE(uint64_t, HighestHandle, 316)
  ODDG_FILE_VALUE(double, SaveTime, 324)  // milliseconds since 1970
  ODDG_FILE_VALUE(uint32_t, NextTextNodeNumber, 336)
#undef ODDG_FILE_VALUE

 private:
  OdDgRawRecord record_{1596};
};
