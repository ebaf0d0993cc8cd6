#pragma once

#include "host/shapes/RPolyline.h"

// The same line without the closed flag: a closed one gets its first vertex once more at the end.
RPolyline opened(const RPolyline& polyline);

// Appends a segment with its widths. Its start has to be the part's end.
void appendSegment(RPolyline& part, const RPolyline& polyline, int segment);

// The change of direction from one segment to the next, -pi to pi.
double turnBetween(const RShape& segment, const RShape& next);
