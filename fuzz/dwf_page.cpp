// A page, and behind a zero byte the part beside it.
#include <algorithm>

#include "kit/dwf/XamlFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Each request for a part fails, so the page is read with nothing but the two streams.
  struct NoParts : WT_OpcResourceMaterializer {
    Result getPartInputStream(const OdString&, DWFInputStreamPtr*) override { return kNoSuchPart; }
  } parts;
  const uint8_t* end = data + size;
  const uint8_t* between = std::find(data, end, 0);
  // The zero belongs to neither stream: "AB", 0, "C" gives "AB" and "C". Without a zero the
  // extension is empty.
  DWFBufferInputStream stream({data, between}), extension({between + (between != end), end});
  WT_XAML_Page sheet;
  sheet.paperWidth = sheet.paperHeight = 10;
  sheet.transform = OdGeMatrix2d::scaling(1.0 / 1200);
  sheet.canvas = "main";
  WT_XAML_File file(stream, sheet, parts, &extension);
  while (file.processNext()) {
  }
  return 0;
}
