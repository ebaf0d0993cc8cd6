// The DGN module, loaded for as long as this lives.
#pragma once

#include "dgn/source/db/OdDgnModule.h"
#include "kit/graphics/OdGiModule.h"

struct DgnModule {
  DgnModule() {
    odrxAddStaticModules(kOdGiModules);
    odrxAddStaticModules(kOdDgnModules);
    odrxLoadModule("DA_Da");
  }
  ~DgnModule() { odrxUnloadModule("DA_Da"); }
};
