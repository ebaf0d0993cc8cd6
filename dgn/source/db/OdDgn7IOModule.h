// The module "DA_Dov7EV": reads design files of the older format.
#pragma once

#include "kit/runtime/OdBytes.h"
#include "kit/runtime/OdRxModule.h"

class OdDgDatabase;
class OdDgElement;

class OdDgn7IOModule : public OdRxModule {
  ODRX_DECLARE(OdDgn7IOModule, OdRxModule)
  // Into an empty database. 5 for a file that is no design.
  virtual void readDesignFile(OdDgDatabase& database, const OdString& path) {}
  // For elements that others keep as bytes: they become components of an element that is in a
  // database.
  virtual void convertV7ElementData(OdDgElement& parent, OdByteReader elements) {}
};
