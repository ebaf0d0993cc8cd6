// The functions behind findV7Converter, one for each class of record.
#pragma once

#include "dgn/source/v7reader/convert/Converters.h"

#define V7_ELEMENT(Record, convert) \
  class Record;                     \
  OdDgElementPtr convert(Dgn7Converter&, const Record&);
#include "dgn/source/v7reader/convert/elements.def"
#undef V7_ELEMENT
