// An element record with its linkages, then what it was written back as.
#include "dgn/source/io/OdDgElementList.h"
#include "tests/support/dgn.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  try {
    const OdDgElementPtr e = readElementRecord({data, size}, nullptr);
    for (const OdDgAttributeLinkagePtr& l : e->getAllLinkages()) l->getData();
    OdByteWriter first, second;
    e->writeRecord(first, OdDgFiler::kFile);
    readElementRecord(OdByteReader(first.bytes), nullptr)->writeRecord(second, OdDgFiler::kFile);
    if (first.bytes != second.bytes) __builtin_trap();
  } catch (const OdError&) {
  }
  return 0;
}
