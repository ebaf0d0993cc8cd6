/*
 * Feeds the input to one parser in two halves, so that data can break off anywhere.
 */
#include "kit/dwf/HsfToolkit.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  BStreamFileToolkit toolkit;
  toolkit.parse(data, size / 2);
  toolkit.parse(data + size / 2, size - size / 2);
  toolkit.finish();
  return 0;
}
