// What stands before the data of stores, tag definition sets and item type libraries.
#pragma once

#include "dgn/source/io/OdDgFiler.h"

struct OdDgStoreWords {
  enum Kind : uint32_t { kTags = 0x74536574, kStore = 0x64537472, kXml = 0x584D4C66 };
  uint32_t first = 0, kind = kStore, subKind = 0;
  uint32_t checksum = 0, totalSize = 0;  // of all the data
  uint32_t dataSize = 0;                 // of what follows here; components have the rest

  void fields(OdDgFiler& f) {
    for (uint32_t* word : {&first, &kind, &subKind, &checksum, &totalSize, &dataSize}) f.u32(*word);
  }
};
