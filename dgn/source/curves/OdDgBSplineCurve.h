// B-spline curves: given by poles, or by points that they go through. What they are made of lies in
// components, which the curve makes and replaces itself.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

class OdGeNurbCurve2d;

class OdDgBSplineCurve : public OdDgCurveElement {
  ODRX_DECLARE(OdDgBSplineCurve, OdDgCurveElement)
  OdDgBSplineCurve() { makeComplex(); }

  bool isCurveDisplayed() const { return flags_ & kCurveDisplay; }
  void setCurveDisplay(bool on) { setDisplay(kCurveDisplay, on); }
  // The poles and the lines between them.
  bool isPolygonDisplayed() const { return flags_ & kPolygonDisplay; }
  void setPolygonDisplay(bool on) { setDisplay(kPolygonDisplay, on); }
  int getOrder() const { return orderOf(flags_); }
  bool isRational() const { return flags_ & kRational; }
  bool isClosed() const override { return flags_ & kClosed; }
  bool isPeriodic() const override;
  bool isFitPointCurve() const { return (flags_ & kKind) == kThroughPoints; }

  OdGePoint3dArray getPoles() const;  // of a curve through points, those that result
  OdGePoint3dArray getFitPoints() const;
  int getNumberOfPoles() const { return getPoles().size(); }
  int getNumberOfFitPoints() const { return getFitPoints().size(); }
  // eDegenerateGeometry when the definition is no curve, eInvalidIndex; the latter also
  // eWrongObjectType for a curve that is given by poles.
  OdResult getPoleAt(int index, OdGePoint3d& pole) const;
  OdResult getFitPointAt(int index, OdGePoint3d& point) const;
  bool getNurbCurve(OdGeNurbCurve3d& curve) const;  // false when the definition is no curve

  // Knots are a whole vector of any range, or the inner ones between 0 and 1; none: even ones. A
  // definition that is no curve is refused with a status, and changes nothing.
  OdResult setNurbsData(int order, bool rational, bool closed, const OdGePoint3dArray& poles,
                        const OdGeKnotVector& knots, const OdGeDoubleArray& weights);
  OdResult setFromNurbCurve(const OdGeNurbCurve3d& curve);
  OdResult setFromNurbCurve2d(const OdGeNurbCurve2d& curve);
  OdResult setClosed(bool closed);

  OdResult getPlane(OdGePlane& plane) const;  // eNotApplicable when it lies in none
  bool getElementNormal(OdGeVector3d& normal) const override;  // that of its poles
  // The points that define it, where it can't be sampled.
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;

  // Appends the pieces between the parameters, as elements.
  OdResult getSplitCurvesAt(const OdGeDoubleArray& params,
                            std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const override;

  bool isClosedElement() const override { return isClosed(); }
  OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) override;
  void reverse() override;  // raises the status of a definition that is no curve
  // Both ask the extension first.
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getArea(double& area) const override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // whatever is displayed
  std::optional<OdGePoint3d> referencePoint() const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;
  void fields(OdDgFiler& f) override;

 private:
  enum Display : uint32_t { kCurveDisplay = 0x20, kPolygonDisplay = 0x40 };
  static constexpr uint32_t kOrder = 0x1F, kRational = 0x80, kClosed = 0x100, kKind = 0x1E0000,
                            kThroughPoints = 0x20000, kKnotsStored = 0x1000000,
                            kFullKnots = 0x8000000;
  static int orderOf(uint32_t flags) { return int(flags & kOrder) + 2; }
  void setDisplay(Display what, bool on);
  OdResult pointAt(const OdGePoint3dArray& points, int index, OdGePoint3d& point) const;
  struct Definition;
  Definition definition() const;
  OdResult setDefinition(const Definition& d);

  uint32_t flags_ = 0x600020;
  // The spline of the last query, and what it was made of.
  mutable OdGeCurve3dPtr asked_;
  mutable std::shared_ptr<const Definition> askedOf_;
};
ODDG_2D_AND_3D(OdDgBSplineCurve, OdDgType::kBSplineCurve)

// Programs that know better attach one to the class of its form.
class OdDgBSplineCurvePE : public OdRxObject {
 public:
  virtual OdResult getParamAtPoint(const OdDgBSplineCurve& curve, const OdGePoint3d& point,
                                   double& param) const = 0;
  virtual OdResult getArea(const OdDgBSplineCurve& curve, double& area) const = 0;
};
class OdDgBSplineCurve2dPE : public OdDgBSplineCurvePE {
  ODRX_DECLARE(OdDgBSplineCurve2dPE, OdRxObject)
};
class OdDgBSplineCurve3dPE : public OdDgBSplineCurvePE {
  ODRX_DECLARE(OdDgBSplineCurve3dPE, OdRxObject)
};
