// Names in schemas hold ASCII letters, digits and underscores only, and begin with no digit. Any
// other character stands there as "__xHHHH__".
#pragma once

#include "kit/runtime/OdString.h"

OdString makeValidEcName(const OdString& text);
OdString decodeEcName(const OdString& name);
