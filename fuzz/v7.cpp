#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"

static int warnings;

static std::vector<uint8_t> again(const std::vector<uint8_t>& bytes) {
  warnings = 0;
  const auto design = I_dgLibraryImpl::readBytes(OdByteReader(bytes));
  design->findByAssociationId(1);
  return I_dgLibraryImpl::writeBytes(*design);
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) { ++warnings; });
  std::vector<uint8_t> written;
  try {
    written = again({data, data + size});
  } catch (const OdError&) {
    return 0;  // no design, or a value that doesn't fit its field
  }
  // What was read without loss comes back from its own file as it was.
  if (!warnings && again(written) != written) __builtin_trap();
  return 0;
}
