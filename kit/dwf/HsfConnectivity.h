// The surface of a shell that is packed by connectivity: in place of a face list, steps that tell
// how each triangle joins those before it.
#pragma once

#include "kit/dwf/HsfReader.h"

// Reads the packed data and the points behind them. False, with no faces, where the data contradict
// themselves.
bool hsfReadSurface(HsfReader& in, OdGePoint3dArray& points, std::vector<int32_t>& faces);
