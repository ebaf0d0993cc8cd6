#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"

// What was read can be written, unless a value doesn't fit its field; and reading that gives the
// same again.
static std::vector<uint8_t> again(const std::vector<uint8_t>& bytes) {
  const auto design = I_dgLibraryImpl::readBytes(OdByteReader(bytes));
  design->findByAssociationId(1);
  return I_dgLibraryImpl::writeBytes(*design);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
  std::vector<uint8_t> written;
  try {
    written = again({data, data + size});
  } catch (const OdError&) {
    return 0;
  }
  if (again(written) != written) __builtin_trap();
  return 0;
}
