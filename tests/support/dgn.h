// The DGN module, loaded for as long as this lives.
#pragma once

#include "dgn/source/db/OdDgnModule.h"
#include "kit/graphics/OdGiModule.h"
#include "kit/runtime/OdRxSystemServices.h"

struct DgnModule {
  DgnModule() {
    odInitialize();
    odrxAddStaticModules(kOdGiModules);
    odrxAddStaticModules(kOdDgnModules);
    odrxLoadModule("DA_Da");
  }
  ~DgnModule() { odUninitialize(); }
};
