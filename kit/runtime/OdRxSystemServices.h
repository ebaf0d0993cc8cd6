// The surroundings that the platform runs in, and its start.
#pragma once

#include "kit/runtime/OdStreamBuf.h"

class OdRxSystemServices {
 public:
  enum Access : uint32_t { kGenericRead = 0x80000000, kGenericWrite = 0x40000000 };
  enum Share {
    kShareDenyReadWrite = 0x10,
    kShareDenyWrite = 0x20,
    kShareDenyRead = 0x30,
    kShareDenyNo = 0x40
  };
  enum Disposition { kCreateAlways = 2, kOpenExisting = 3 };

  virtual ~OdRxSystemServices() = default;

  // Raises OdError_FileException when the file can't be opened.
  virtual OdStreamBufPtr createFile(const OdString& path, uint32_t access = kGenericRead,
                                    Share share = kShareDenyWrite,
                                    Disposition disposition = kOpenExisting);

  OdCodePageId systemCodePage() const { return codePage_; }
  void setSystemCodePage(OdCodePageId codePage) { codePage_ = codePage; }

 private:
  OdCodePageId codePage_ = kCodePage1252;
};

// Starts the platform; odUninitialize unloads all modules and takes its classes away again. Both
// may be repeated; without a start the second does nothing.
void odInitialize(OdRxSystemServices* services = nullptr);  // null: the stock ones
void odUninitialize();
OdRxSystemServices* odSystemServices();  // null while nothing is started

// The regular file that a path out of a drawing means on this machine: the path may have either
// separator, a drive and other letter case. Looked for as given, then in the folder, where its last
// parts may fit as well. Empty when there is none.
OdString odFindFile(const OdString& path, const OdString& folder = {});

// What the platform has to say. None of the three stops the operation in progress; null restores
// the stock behaviour.
using OdAssertFunction = void (*)(const char* expression, const char* file, int line);
using OdTextFunction = void (*)(const OdString& text);
void odSetAssertFunction(OdAssertFunction f);
void odSetTraceFunction(OdTextFunction f);
void odAssertFailed(const char* expression, const char* file, int line);
void odTrace(const OdString& text);
void printConsoleMessage(const OdString& text);
#define ODA_ASSERT(expression) \
  ((expression) ? void() : odAssertFailed(#expression, __FILE__, __LINE__))
