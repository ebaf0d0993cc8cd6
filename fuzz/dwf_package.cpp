#include "kit/dwf/DWFPackage.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    DWFPackageReader reader({data, data + size}, "x");
    for (DWFSection& section : reader.manifestSections()) {
      try {
        section.readDescriptor(reader);
      } catch (const OdError&) {
      }
      for (const DWFResource& r : section.resources) {
        try {
          reader.open(r.href);
        } catch (const OdError&) {
        }
      }
    }
  } catch (const OdError&) {
  }
  return 0;
}
