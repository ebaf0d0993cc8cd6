// The start of the graphics library: the modules "TD_Gi.dll" and "TD_DbRoot.dll" register the
// classes that drawings and design files build on.
#pragma once

#include "kit/runtime/OdRxModule.h"

extern const OdRxStaticModule kOdGiModules[];
