// The module "DA_Dov7EV": reads design files of the older format.
#pragma once

#include "kit/runtime/OdRxModule.h"

class OdDgDatabase;

class OdDgn7IOModule : public OdRxModule {
  ODRX_DECLARE(OdDgn7IOModule, OdRxModule)
  virtual void readDesignFile(OdDgDatabase& database, const OdString& path) {}
};
