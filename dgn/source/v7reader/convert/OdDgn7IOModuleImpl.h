// The module "DA_Dov7EV" itself.
#pragma once

#include "kit/runtime/OdRxModule.h"

extern const OdRxStaticModule kOdDgn7Modules[];
