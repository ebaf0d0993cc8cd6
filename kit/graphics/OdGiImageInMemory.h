// A picture that lies in a drawing itself, and in no file. Its pixels are places in its palette.
#pragma once

#include "kit/graphics/OdGiRasterImage.h"

class OdGiImageInMemory : public OdGiRasterImage {
  ODRX_DECLARE(OdGiImageInMemory, OdGiRasterImage)
  // All pixels are 0. With two colours each takes a bit, else a byte.
  OdGiImageInMemory(int width, int height, std::vector<uint32_t> colors);
  // From the upper left corner; the place must lie in the picture.
  uint8_t pixel(int x, int y) const;
  void setPixel(int x, int y, uint8_t value);

 private:
  size_t placeOf(int x, int y) const { return size_t(y) * size_t(pixelWidth()) + size_t(x); }
  bool isBitonal() const { return palette_->size() == 2; }
  std::vector<uint8_t> pixels_;
};
using OdGiImageInMemoryPtr = OdSmartPtr<OdGiImageInMemory>;
