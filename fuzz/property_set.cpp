// Damaged and hostile streams in which designs tell about themselves.
#include "dgn/source/db/OdDgSummaryInformation.h"

template <class Set>
static void roundTrip(OdByteReader stream) {
  Set set;
  try {
    set.read(stream);
  } catch (const OdError&) {
    return;
  }
  Set again;
  again.read(OdByteReader(set.write()));
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  roundTrip<OdDgSummaryInformation>({data, size});
  roundTrip<OdDgDocumentSummaryInformation>({data, size});
  return 0;
}
