// Elements that are one curve. See OdDgTwoForms.h for how to write a new kind.
#pragma once

#include <functional>

#include "dgn/source/elements/OdDgTwoForms.h"
#include "kit/geometry/OdGeCurve3d.h"

class OdDgCurveElement : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgCurveElement, OdDgGraphicsElement)

  // The element that a curve becomes, always in its 3D form: eNotImplementedYet for a kind that
  // none fits. The element is handed out even if it can't take the curve; the second form has null
  // then.
  static OdResult createFromGeCurve(const OdGeCurve3d& curve, OdSmartPtr<OdDgCurveElement>& element,
                                    double tolerance = 0);
  static OdSmartPtr<OdDgCurveElement> createFromGeCurve(const OdGeCurve3d& curve);
  // eDegenerateGeometry without a shape, eNotSupportedInApi with a break in it; the second form has
  // null then. An arc whose axes are equal within the tolerance is a circle.
  OdResult getGeCurve(OdGeCurve3dPtr& curve, double tolerance = kGeTol) const {
    return makeGeCurve(curve, tolerance);
  }
  OdGeCurve3dPtr getGeCurve() const;
  // eWrongObjectType for another kind of curve. Vertices that stand for a curve lie within the
  // tolerance of it; 0 leaves that to the curve.
  virtual OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) = 0;
  virtual bool isClosed() const { return false; }
  virtual bool isPeriodic() const { return isClosed(); }
  virtual void reverse() = 0;
  // Both also of a curve without length, as long as it has a place.
  virtual OdResult getStartPoint(OdGePoint3d& point) const;
  virtual OdResult getEndPoint(OdGePoint3d& point) const;
  // For drawing, and for chains of curves: appends. False when there are none.
  virtual bool getStrokePoints(OdGePoint3dArray& points, double deviation) const;
  OdGePoint3dArray getAreaBoundary(double deviation, OdDgMultilineRange between) const override;

  // Each kind says what its parameters are, and what lies beyond their range. Unless it does, they
  // are those of its curve, and eInvalidInput is the answer beyond them and for points beside the
  // curve; eDegenerateGeometry where there is none.
  virtual OdResult getStartParam(double& param) const;
  virtual OdResult getEndParam(double& param) const;
  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  virtual OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  virtual OdResult getDistAtParam(double param, double& distance) const;
  virtual OdResult getParamAtDist(double distance, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& distance) const;
  OdResult getPointAtDist(double distance, OdGePoint3d& point) const;
  OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getFirstDerivAtPoint(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  OdResult getSecondDerivAtPoint(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  // Of an open curve, that between the curve and the line from its end to its start; eNotApplicable
  // when it lies in no plane.
  virtual OdResult getArea(double& area) const;
  // Of splines; for other curves a program's extension answers, or eNotImplementedYet.
  virtual OdResult getSplitCurvesAt(const OdGeDoubleArray& params,
                                    std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const;
  // Whatever else such an extension can do.
#define ODDG_CURVE_EXTENSION_OP(n) \
  OdResult curveExtensionOp##n(OdRxObject* arguments) { return askExtension(n, arguments); }
  ODDG_CURVE_EXTENSION_OP(1)
  ODDG_CURVE_EXTENSION_OP(2)
  ODDG_CURVE_EXTENSION_OP(3)
  ODDG_CURVE_EXTENSION_OP(4)
  ODDG_CURVE_EXTENSION_OP(5)
  ODDG_CURVE_EXTENSION_OP(6)
  ODDG_CURVE_EXTENSION_OP(7)
  ODDG_CURVE_EXTENSION_OP(8)
  ODDG_CURVE_EXTENSION_OP(9)
  ODDG_CURVE_EXTENSION_OP(10)
#undef ODDG_CURVE_EXTENSION_OP

  // A place on the curve, with its derivatives.
  struct Place {
    OdGePoint3d point;
    OdGeVector3d first, second;
  };
  enum Wanted { kPoint, kFirstDeriv, kSecondDeriv };
  virtual OdResult evaluate(double param, Wanted wanted, Place& place) const;

 protected:
  virtual OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const = 0;
  static Place placeOn(const OdGeCurve3d& curve, double param);
  // Far from the origin, rounding alone is more than the usual tolerance.
  static double toleranceAt(const OdGePoint3d& point, double least = kGeTol);
  static double wrapped(double value, double period);  // into 0 to the period, where it isn't

  // Draws an outline as an area, filled where the drawing shows fills.
  void drawArea(OdGiWorldDraw& draw, const std::function<void()>& outline,
                bool mayFill = true) const;
  void drawFace(OdGiWorldDraw& draw, const OdGePoint3dArray& outline) const;

 private:
  OdResult askExtension(int operation, OdRxObject* arguments);
};

// Programs attach it to classes of curves.
class OdDgCurveElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgCurveElementPE, OdRxObject)
  virtual OdResult getSplitCurvesAt(const OdDgCurveElement& curve, const OdGeDoubleArray& params,
                                    std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const {
    return eNotImplementedYet;
  }
  virtual OdResult curveExtensionOp(OdDgCurveElement& curve, int operation,
                                    OdRxObject* arguments) const {
    return eNotImplementedYet;
  }
};

// A point near a curve, for the deviation there: its first vertex or pole, the centre of an arc.
// False for ellipses, conics, point strings and other elements.
bool getCurveStartPoint(const OdDgElement& element, OdGePoint3d& point);
