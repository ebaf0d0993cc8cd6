// Finds where a W3D stream goes on behind an opcode whose length is not known: at the first place
// from which opcode follows opcode more convincingly than chance would have it.
#pragma once

#include "kit/dwf/HsfHandlers.h"

class HsfSearch {
 public:
  // The data reach to the end of the stream. Nothing when it doesn't go on, or when all searches
  // together have read the stream too many times.
  std::optional<size_t> find(const std::vector<uint8_t>& data, size_t from, HsfReader::End end,
                             const HsfStreamState& stream);

 private:
  bool goesOn(const uint8_t* data, size_t size, HsfStreamState stream);
  int evidenceOf(const HsfReader& record, int opcodeBefore) const;

  const HsfHandlers handlers_ = hsfDefaultHandlers();
  uint64_t effort_ = 0;  // in bytes read
};
