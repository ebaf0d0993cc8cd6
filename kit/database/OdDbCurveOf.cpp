/*
 * Makes a new drawing entity from a geometric curve, without putting it into a database. Circular
 * and elliptical arcs share one path, which first makes the radii positive and the major one the
 * longer, then chooses between ellipse, circle and arc. The result is null for other kinds of
 * curve and for axes that can't be made perpendicular, so callers must test it.
 */
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbSpline.h"

OdDbEntityPtr odDbCurveOf(const OdGeCurve3d& curve) {
  switch (curve.type()) {
    case OdGe::kLineSeg3d: {
      OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
      line->setStartPoint(curve.startPoint());
      line->setEndPoint(curve.endPoint());
      return line;
    }
    case OdGe::kCircArc3d:
    case OdGe::kEllipArc3d: {
      OdGeEllipArc3d arc = static_cast<const OdGeEllipArc3d&>(curve);
      if (!arc.orthogonalizeAxes()) return nullptr;
      const double a = arc.majorRadius(), b = arc.minorRadius();
      // A negative radius means the same as a positive one along the opposite axis: -5 and 3
      // become 5 and 3 with the major axis turned round. Turning just one axis also flips the
      // normal.
      if (a < 0 || b < 0) {
        arc = OdGeEllipArc3d(arc.center(), a < 0 ? -arc.majorAxis() : arc.majorAxis(),
                             b < 0 ? -arc.minorAxis() : arc.minorAxis(), std::fabs(a), std::fabs(b),
                             arc.startAng(), arc.endAng());
        if ((a < 0) != (b < 0)) arc.reverseParam();  // about the same normal as before
      }
      // The longer axis is the major one in files.
      if (std::fabs(b) > std::fabs(a))
        arc = OdGeEllipArc3d(arc.center(), arc.minorAxis(), -arc.majorAxis(), arc.minorRadius(),
                             arc.majorRadius(), arc.startAng() - kPi / 2, arc.endAng() - kPi / 2);
      const OdGeVector3d major = arc.majorAxis() * arc.majorRadius();
      // The tolerance grows with the radius, so large and small arcs are judged alike.
      if (!arc.isCircular(1e-9 * std::fabs(arc.majorRadius()))) {
        OdSmartPtr<OdDbEllipse> ellipse = odNew<OdDbEllipse>();
        // Radii of 2 and 5 have been swapped by now, giving a major vector of length 5 and a ratio
        // of 0.4.
        ellipse->set(arc.center(), arc.normal(), major,
                     std::fabs(arc.minorRadius() / arc.majorRadius()), arc.startAng(),
                     arc.endAng());
        return ellipse;
      }
      OdSmartPtr<OdDbCircle> circle =
          arc.isFull() ? odNew<OdDbCircle>() : OdSmartPtr<OdDbCircle>(odNew<OdDbArc>());
      circle->setNormal(arc.normal());
      circle->setCenter(arc.center());
      circle->setRadius(std::fabs(arc.majorRadius()));
      if (auto* part = dynamic_cast<OdDbArc*>(circle.get())) {
        // Arc angles count from the normal's perpVector, not from the curve's own major axis, so
        // they are measured anew from the end points.
        const OdGeVector3d n = circle->normal(), x = n.perpVector();
        part->setStartAngle(x.angleTo(arc.startPoint() - arc.center(), n));
        part->setEndAngle(x.angleTo(arc.endPoint() - arc.center(), n));
      }
      return circle;
    }
    case OdGe::kNurbCurve3d: {
      OdSmartPtr<OdDbSpline> spline = odNew<OdDbSpline>();
      spline->setCurve(static_cast<const OdGeNurbCurve3d&>(curve));
      return spline;
    }
    case OdGe::kPolyline3d: {
      OdSmartPtr<OdDb3dPolyline> line = odNew<OdDb3dPolyline>();
      for (const OdGePoint3d& p : static_cast<const OdGePolyline3d&>(curve).points()) {
        OdSmartPtr<OdDb3dPolylineVertex> vertex = odNew<OdDb3dPolylineVertex>();
        vertex->setPosition(p);
        line->appendVertex(vertex);
      }
      return line;
    }
    default:
      return nullptr;
  }
}
