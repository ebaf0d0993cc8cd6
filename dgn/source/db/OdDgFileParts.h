// What a V8 file has beside its elements, kept from loading to saving.
#pragma once

#include <map>

#include "dgn/source/io/OdDgBlock.h"
#include "dgn/source/io/OdDgFileHeaderRecord.h"

struct OdDgFileParts {
  OdDgFileParts() {
    modelFragment[0] = 0x10;
    modelFragment[1] = 1;
  }
  OdDgFileHeaderRecord header;
  std::vector<uint8_t> settings = std::vector<uint8_t>(208, 0xFF);
  std::vector<uint8_t> modelFragment = std::vector<uint8_t>(276);
  std::map<OdString, std::vector<uint8_t>> propertySets;  // the two summaries, as they were read
  // What other programs have put there and want back: in the file, and in the models by their
  // numbers.
  OdDgFilePtr rest;
  std::map<uint32_t, OdDgBlockPtr> restOfModels;
};
