// Host splines as curves of the geometry kit.
#pragma once

#include "host/shapes/RSpline.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

OdGeNurbCurve3d toCurve(const RSpline& spline);  // eGeneralModelingFailure for none
RSpline toSpline(const OdGeNurbCurve3d& curve);
