// Packages that were cut off have lost the directory at their end.
#pragma once

#include <cstdint>
#include <vector>

// The file with a new directory of the parts that are found in it, the last one as far as it goes;
// empty when there are none.
std::vector<uint8_t> dwfWithNewDirectory(std::vector<uint8_t> file);
