// The lines along the edges of a body that a recording holds.
#pragma once

#include <memory>

#include "kit/geometry/OdGeCurve3d.h"
#include "kit/runtime/OdBytes.h"

// Line segments and arcs, in the body's own units. Edges of other curves are left out.
std::vector<OdGeCurve3dPtr> edgesOfBody(OdByteReader body);
