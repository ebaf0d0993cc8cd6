// The work on polylines that the host leaves to the plug-in.
#pragma once

#include "host/shapes/RPolyline.h"

class RDwgPolylineProxy : public RPolylineProxy {
 public:
  KV::Ending getTrimEnd(const RPolyline& polyline, const RVector& trimPoint,
                        const RVector& clickPoint) override;

  // Trims cut the clicked segment, or extend the first or last one, and drop what lies beyond.
  // Widths stay what they were at each place. A closed polyline opens at its first vertex. False:
  // nothing changed.
  bool trimStartPoint(RPolyline& polyline, double distance) override;
  bool trimStartPoint(RPolyline& polyline, const RVector& trimPoint, const RVector& clickPoint,
                      bool extend) override;
  bool trimEndPoint(RPolyline& polyline, double distance) override;
  bool trimEndPoint(RPolyline& polyline, const RVector& trimPoint, const RVector& clickPoint,
                    bool extend) override;
  // Only for a polyline that ends where it starts.
  bool relocateStartPoint(RPolyline& polyline, double distance) override;
  bool relocateStartPoint(RPolyline& polyline, const RVector& point) override;

  // The first segment for what lies before the start, the last one beyond the end; -1 without any.
  int getSegmentAtDistance(const RPolyline& polyline, double distance) override;

  // The contours that the polyline covers with its widths, one for each part of it; a part without
  // widths comes as it is.
  QList<RPolyline> getOutline(const RPolyline& polyline) override;

  // Where the direction changes by an angle within these limits.
  QList<RVector> getCornerPoints(const RPolyline& polyline, double minAngle,
                                 double maxAngle) override;
  // As if closed, never negative. Arcs count as chords of the segment length.
  double getArea(const RPolyline& polyline, double segmentLength) override;
  RVector getPointInside(const RPolyline& polyline) override;
  QList<RPolyline> splitAtCorners(const RPolyline& polyline, double tolerance) override;
};
