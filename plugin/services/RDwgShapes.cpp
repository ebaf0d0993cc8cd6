// Between the host's shapes and the curves of drawings.
#include "host/shapes/RArc.h"
#include "host/shapes/REllipse.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RSpline.h"
#include "kit/database/OdDbCurves.h"
#include "plugin/services/RDwgServices.h"

void RDwgServices::initOdLine(OdDbLine& line, const RLine& shape) {
  line.setStartPoint(toOdGePoint3d(shape.getStartPoint()));
  line.setEndPoint(toOdGePoint3d(shape.getEndPoint()));
}

// Drawings only know counter-clockwise arcs.
void RDwgServices::initOdArc(OdDbArc& arc, const RArc& shape) {
  arc.setCenter(toOdGePoint3d(shape.getCenter()));
  arc.setRadius(shape.getRadius());
  arc.setStartAngle(shape.isReversed() ? shape.getEndAngle() : shape.getStartAngle());
  arc.setEndAngle(shape.isReversed() ? shape.getStartAngle() : shape.getEndAngle());
}

void RDwgServices::initOdCircle(OdDbCircle& circle, const RCircle& shape) {
  circle.setCenter(toOdGePoint3d(shape.getCenter()));
  circle.setRadius(shape.getRadius());
}

bool RDwgServices::initSpline(RSpline& spline, int degree, const QList<RVector>& controlPoints,
                              const OdGeDoubleArray& knots) {
  const int count = controlPoints.size();
  if (degree < 1 || count <= degree || knots.size() != count + degree + 1) return false;
  bool wrapped = true;
  for (int i = 0; i < degree && wrapped; ++i)
    wrapped = controlPoints[i].equalsFuzzy(controlPoints[count - degree + i]);
  spline.setDegree(degree);
  if (wrapped) {
    spline.setControlPoints(controlPoints.mid(0, count - degree));
    spline.setPeriodic(true);
  } else {
    spline.setControlPoints(controlPoints);
    spline.setKnotVector(toDoubleList(knots).mid(1, knots.size() - 2));
  }
  return true;
}

OdDbEntityPtr RDwgServices::getOdEntity(const RShape& shape) {
  const auto make = [&](auto entity, auto init, const auto* as) -> OdDbEntityPtr {
    init(*entity, *as);
    return entity;
  };
  if (auto* line = dynamic_cast<const RLine*>(&shape))
    return make(odNew<OdDbLine>(), initOdLine, line);
  if (auto* arc = dynamic_cast<const RArc*>(&shape)) return make(odNew<OdDbArc>(), initOdArc, arc);
  if (auto* circle = dynamic_cast<const RCircle*>(&shape))
    return make(odNew<OdDbCircle>(), initOdCircle, circle);
  return nullptr;
}
