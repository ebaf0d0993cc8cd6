// Host splines as curves of the geometry kit.
#pragma once

#include "host/shapes/RSpline.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

OdGeNurbCurve3d toCurve(const RSpline& spline);  // raises 144 for a spline that is none
RSpline toSpline(const OdGeNurbCurve3d& curve);
