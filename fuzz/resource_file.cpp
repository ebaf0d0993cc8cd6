// Damaged and hostile resource files: their fonts are read.
#include "dgn/source/fonts/OdRscFont.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (const OdRscFontRecord& font : readRscFontResources({data, size}))
    writeRscFontAsShx(font, {});  // makes all of it, and then finds no file
  return 0;
}
