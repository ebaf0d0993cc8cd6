// Damaged and hostile resource files: their fonts are read.
#include "dgn/source/fonts/OdRscFont.h"
#include "kit/graphics/OdGiGeometry.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (const OdRscFontRecord& record : readRscFontResources({data, size})) {
    OdRscFont font;
    font.initFromRecord(record);
    font.writeRscFontAsShx({});  // makes all of it, and then finds no file
    OdGiGeometry nowhere;
    OdGePoint2d moved;
    font.drawCharacter('A', moved, nowhere);
  }
  return 0;
}
