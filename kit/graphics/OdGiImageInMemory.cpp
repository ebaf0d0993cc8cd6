/*
 * Stores pixels in memory, packed to one bit each when the palette has two colours and to a byte
 * otherwise.
 */
#include "kit/graphics/OdGiImageInMemory.h"

ODRX_DEFINE(OdGiImageInMemory)

OdGiImageInMemory::OdGiImageInMemory(int width, int height, std::vector<uint32_t> colors)
    : OdGiRasterImage({}, width, height) {
  // Set first, since isBitonal() reads it below.
  palette_ = std::move(colors);
  // The place just below the last row is the number of pixels. In two colours, 10 pixels round up
  // to 2 bytes.
  const size_t count = placeOf(0, height);
  pixels_.resize(isBitonal() ? (count + 7) / 8 : count);
}

uint8_t OdGiImageInMemory::pixel(int x, int y) const {
  const size_t at = placeOf(x, y);
  return isBitonal() ? pixels_[at / 8] >> at % 8 & 1 : pixels_[at];
}

void OdGiImageInMemory::setPixel(int x, int y, uint8_t value) {
  const size_t at = placeOf(x, y);
  if (!isBitonal()) {
    pixels_[at] = value;
    return;
  }
  // Place 10 is bit 2 of byte 1.
  const int mask = 1 << at % 8;
  pixels_[at / 8] = uint8_t(value ? pixels_[at / 8] | mask : pixels_[at / 8] & ~mask);
}
