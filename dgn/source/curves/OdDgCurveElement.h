// Elements that are one curve. A kind of curve that files have in a 2D and a 3D form is written
// once, with 3D points whose z is 0 in the 2D form:
//
//   class OdDgAcme : public OdDgCurveElement {
//     ODRX_DECLARE(OdDgAcme, OdDgCurveElement)
//     void fields(OdDgFiler& f) override { point(f, center_); }
//     …
//   };
//   class OdDgAcme2d : public OdDgAcme {
//     ODDG_ELEMENT(OdDgAcme2d, OdDgAcme, 77, 0)
//   };
//   class OdDgAcme3d : public OdDgAcme {
//     ODDG_ELEMENT(OdDgAcme3d, OdDgAcme, 77, 1)
//     OdDgAcme3d() { set3dFlag(true); }
//   };
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/geometry/OdGeCurve3d.h"

class OdDgCurveElement : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgCurveElement, OdDgGraphicsElement)

  // Null for a curve without length.
  virtual OdGeCurve3dPtr getGeCurve() const = 0;
  virtual OdResult setFromGeCurve(const OdGeCurve3d& curve) = 0;  // 39 for another kind of curve
  virtual bool isClosed() const { return false; }
  virtual bool isPeriodic() const { return isClosed(); }
  void reverse();
  // For drawing, and for chains of curves. False when there are none.
  virtual bool getStrokePoints(OdGePoint3dArray& points, double deviation) const;

  // Parameters are lengths from the start, or what the curve's own kind counts in. These answer 147
  // for a curve without length, and 5 for points that don't lie on it.
  OdResult getStartParam(double& param) const;
  OdResult getEndParam(double& param) const;
  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  OdResult getDistAtParam(double param, double& distance) const;
  OdResult getParamAtDist(double distance, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& distance) const;
  OdResult getPointAtDist(double distance, OdGePoint3d& point) const;
  OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;
  virtual OdResult getArea(double& area) const;  // 0 for an open curve

 protected:
  virtual bool paramIsLength() const { return true; }
  bool is3dForm() const { return getElementSubType() & 1; }
  void point(OdDgFiler& f, OdGePoint3d& p) const;
  OdGePoint3d transformed(const OdGeMatrix3d& m, const OdGePoint3d& p) const;

 private:
  double toGeParam(const OdGeCurve3d& curve, double param) const;
};

// The element that a curve becomes, always in its 3D form; null for a kind that none fits.
OdSmartPtr<OdDgCurveElement> createFromGeCurve(const OdGeCurve3d& curve);
