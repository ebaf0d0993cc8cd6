// A resource file with fonts.
#pragma once

#include <cstring>
#include <map>

#include "tests/dgn/elements/Bytes.h"

// Builds the bytes of a font resource file in memory: a header, a table of resource types, a
// directory for each type, and then the data. Offsets are worked out from the sizes of these
// parts, so a change to the layout of one has to be followed in the sums.
struct Listed {
  const char* name;
  uint32_t number;
};

// Of the fonts that `places` names, the one in place k has the one letter 'A' + k: a long stroke.
inline Bytes resourceFile(uint32_t version, const std::vector<Listed>& numbers,
                          const std::vector<Listed>& places) {
  const auto list = [version](const std::vector<Listed>& all) {
    Bytes out = Bytes().u32({0, uint32_t(all.size())});
    for (const Listed& l : all) {
      // The length counts the closing zero. Except in version 1, names are padded to a multiple of
      // four: "Font" takes 4 + 1 + 3 = 8 bytes.
      out.u32({0, 0, l.number, 0, uint32_t(strlen(l.name) + 1)}).text(l.name).zeros(1);
      if (version != 1) out.zeros(3 - strlen(l.name) % 4);
    }
    return out;
  };
  std::map<uint32_t, std::vector<Bytes>> types{{0x66744C42, {list(numbers)}},
                                               {0x66744E4D, {list(places)}}};
  for (uint16_t k = 0; k < places.size(); ++k) {
    types[0x66744844].push_back(Bytes().zeros(50).u16({200, 127, 127, 90, 0, 40}).zeros(34));
    types[0x66744348].push_back(Bytes().u16({uint16_t('A' + k), 100}).zeros(16));
    types[0x6674564F].push_back(Bytes().u32({4, 26}));
    types[0x66745643].push_back(Bytes().zeros(16).add<int16_t>({0, 7, 2, 0, -20, 300, 80}));
  }
  Bytes file = Bytes().zeros(76).u32({88, uint32_t(types.size()), version}), directories, data;
  // There are two name lists and four resources for each place, with 32 bytes of directory apiece.
  // One place gives 88 + 144 = 232 and 232 + 192 = 424.
  const uint32_t first = uint32_t(88 + 24 * types.size()),
                 start = uint32_t(first + 32 * (2 + 4 * places.size()));
  for (const auto& [type, resources] : types) {
    file.u32({0, type, uint32_t(resources.size()), first + uint32_t(directories.size()), 0, 0});
    for (const Bytes& r : resources) {
      directories.u32({0, 0, start + uint32_t(data.size()), uint32_t(r.size())}).zeros(16);
      data.insert(data.end(), r.begin(), r.end());
    }
  }
  for (const Bytes& part : {directories, data}) file.insert(file.end(), part.begin(), part.end());
  return file;
}
