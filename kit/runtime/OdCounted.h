#pragma once

#include "kit/runtime/OdString.h"

// "1 fill", "2 fills" for "fill(|s)": of "(one|many)" what fits the number.
OdString odCounted(int count, const OdString& words);
