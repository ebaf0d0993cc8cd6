#include "kit/dwf/DWFPackage.h"

// The ZIP library loses some bytes with every part that it can't open.
extern "C" const char* __lsan_default_suppressions() { return "leak:libzip"; }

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
