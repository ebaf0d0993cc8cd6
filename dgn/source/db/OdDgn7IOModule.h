// The module "DA_Dov7EV": reads design files of the older format. It writes none.
#pragma once

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdRxModule.h"
#include "kit/runtime/OdStreamBuf.h"

constexpr char kV7Reader[] = "DA_Dov7EV";

class OdDgDatabase;
class OdDgElement;

class OdDgn7IOModule : public OdRxModule {
  ODRX_DECLARE(OdDgn7IOModule, OdRxModule)
  // Into an empty database. eInvalidInput for a file that is no design.
  virtual void readDesignFile(OdDgDatabase& database, const OdString& path) {}
  virtual void readDesignStream(OdDgDatabase& database, OdStreamBuf& stream) {}
  virtual void writeDesignFile(OdDgDatabase&, const OdString&) {
    throw OdError(eNotImplementedYet);
  }
  // For elements that others keep as bytes: they become components of an element that is in a
  // database. One that has no components gets none.
  virtual void convertV7ElementData(OdDgElement& parent, OdByteReader elements) {}
};
