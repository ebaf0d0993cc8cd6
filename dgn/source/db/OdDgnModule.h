// The start of everything that has to do with design files: the module "DA_Da".
#pragma once

#include "kit/runtime/OdRxModule.h"

extern const OdRxStaticModule kOdDgnModules[];
