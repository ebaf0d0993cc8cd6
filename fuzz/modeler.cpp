// The shapes of solids, text and binary, and those in recordings of designs.
#include "dgn/source/xattributes/cache/OdDgBodyEdges.h"
#include "kit/modeler/OdModelerBody.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    const OdModelerBody body(QByteArray(reinterpret_cast<const char*>(data), int(size)));
    body.edges();
  } catch (const OdError&) {
  }
  try {
    int lost = 0;
    OdModelerBody(QByteArray(reinterpret_cast<const char*>(data), int(size))).meshes(lost);
  } catch (const OdError&) {
  }
  edgesOfBody({data, size});
  return 0;
}
