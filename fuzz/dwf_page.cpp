#include "kit/dwf/XamlFile.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  struct NoParts : WT_OpcResourceMaterializer {
    Result getPartInputStream(const OdString&, DWFInputStreamPtr*) override { return kNoSuchPart; }
  } parts;
  DWFBufferInputStream stream({data, data + size});
  WT_XAML_Page sheet;
  sheet.paperWidth = sheet.paperHeight = 10;
  WT_XAML_File file(stream, sheet, parts);
  while (file.processNext()) {
  }
  return 0;
}
