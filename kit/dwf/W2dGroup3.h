// Facsimile pictures in W2D streams.
#pragma once

#include <cstdint>
#include <vector>

// One bit for each pixel, 1 for black, rows filled up to whole bytes. Writers differ in whether the
// packed rows are, too.
std::vector<uint8_t> w2dUnpackGroup3(const std::vector<uint8_t>& data, int columns, int rows);
