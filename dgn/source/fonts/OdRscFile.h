// A resource file: programs keep their libraries of line styles and fonts in these. Resources have
// a type, told by four characters, and stand in a row within it.
#pragma once

#include <map>

#include "kit/runtime/OdBytes.h"

// All that isn't there raises eEndOfFile.
class OdRscFile {
 public:
  explicit OdRscFile(OdByteReader bytes);

  uint32_t version() const { return version_; }
  uint32_t count(uint32_t type) const;
  uint32_t id(uint32_t type, uint32_t index) const { return word(type, index, 1); }
  OdByteReader resource(uint32_t type, uint32_t index) const;
  // Up to the end of the file, for resources that tell their size themselves.
  OdByteReader startOf(uint32_t type, uint32_t index) const;

 private:
  uint32_t word(uint32_t type, uint32_t index, int place) const;  // of the directory's entry

  struct Directory {
    uint32_t count, start;
  };
  OdByteReader bytes_;
  uint32_t version_ = 0;
  std::map<uint32_t, Directory> directories_;
};
