// Elements that are one curve. See OdDgTwoForms.h for how to write a new kind.
#pragma once

#include <functional>

#include "dgn/source/elements/OdDgTwoForms.h"
#include "kit/geometry/OdGeCurve3d.h"

class OdDgCurveElement : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgCurveElement, OdDgGraphicsElement)

  // Null for a curve without length.
  virtual OdGeCurve3dPtr getGeCurve() const = 0;
  virtual OdResult setFromGeCurve(
      const OdGeCurve3d& curve) = 0;  // eWrongObjectType for another kind of curve
  virtual bool isClosed() const { return false; }
  virtual bool isPeriodic() const { return isClosed(); }
  virtual void reverse();
  // Both also of a curve without length, as long as it has a place.
  virtual OdResult getStartPoint(OdGePoint3d& point) const;
  virtual OdResult getEndPoint(OdGePoint3d& point) const;
  // For drawing, and for chains of curves: appends. False when there are none.
  virtual bool getStrokePoints(OdGePoint3dArray& points, double deviation) const;
  OdGePoint3dArray getAreaBoundary(double deviation, OdDgMultilineRange between) const override;

  // Parameters are lengths from the start, or what the curve's own kind counts in. These answer
  // eDegenerateGeometry for a curve without length, and eInvalidInput for points that don't lie on
  // it.
  OdResult getStartParam(double& param) const;
  OdResult getEndParam(double& param) const;
  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  virtual OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  OdResult getDistAtParam(double param, double& distance) const;
  OdResult getParamAtDist(double distance, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& distance) const;
  OdResult getPointAtDist(double distance, OdGePoint3d& point) const;
  virtual OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  virtual OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getFirstDerivAtPoint(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  OdResult getSecondDerivAtPoint(const OdGePoint3d& point, OdGeVector3d& derivative) const;
  // Of an open curve, that between the curve and the line from its end to its start; eNotApplicable
  // when it lies in no plane.
  virtual OdResult getArea(double& area) const;
  // Of splines; for other curves a program's extension answers, or 3.
  virtual OdResult getSplitCurves(const OdGeDoubleArray& params,
                                  std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const;
  // Whatever else such an extension can do, by its own numbers.
  OdResult curveExtensionOp(int operation, OdRxObject* arguments);

 protected:
  virtual bool paramIsLength() const { return true; }
  virtual double toGeParam(const OdGeCurve3d& curve, double param) const;
  virtual double fromGeParam(const OdGeCurve3d& curve, double param) const;

  bool getElementNormal(OdGeVector3d& normal) const override;

  OdResult getEndOfRange(double OdGeInterval::*end, double& param) const;

  // Draws an outline as an area, filled where the drawing shows fills.
  void drawArea(OdGiWorldDraw& draw, const std::function<void()>& outline) const;
  static void drawFace(OdGiGeometry& out, const OdGePoint3dArray& outline);
};

// Programs attach it to classes of curves.
class OdDgCurveElementPE : public OdRxObject {
  ODRX_DECLARE(OdDgCurveElementPE, OdRxObject)
  virtual OdResult getSplitCurves(const OdDgCurveElement& curve, const OdGeDoubleArray& params,
                                  std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const {
    return eNotImplementedYet;
  }
  virtual OdResult curveExtensionOp(OdDgCurveElement& curve, int operation,
                                    OdRxObject* arguments) const {
    return eNotImplementedYet;
  }
};

// The element that a curve becomes, always in its 3D form; null for a kind that none fits.
OdSmartPtr<OdDgCurveElement> createFromGeCurve(const OdGeCurve3d& curve);
