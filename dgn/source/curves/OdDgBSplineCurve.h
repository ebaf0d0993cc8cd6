// B-spline curves: given by poles, or by points that they go through. What they are made of lies in
// components, which the curve makes and replaces itself.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

class OdDgBSplineCurve : public OdDgCurveElement {
  ODRX_DECLARE(OdDgBSplineCurve, OdDgCurveElement)
  OdDgBSplineCurve() { makeComplex(); }

  ODDG_FLAG(CurveDisplay, flags_, 0x20)
  ODDG_FLAG(PolygonDisplay, flags_, 0x40)  // also draws the poles and the lines between them
  int getOrder() const { return int(flags_ & 31) + 2; }
  bool isRational() const { return flags_ & 0x80; }
  bool isClosed() const override { return flags_ & 0x100; }
  bool isPeriodic() const override { return false; }
  bool isFitPointCurve() const { return (flags_ >> 17 & 15) == 1; }

  OdGePoint3dArray getPoles() const;  // of a curve through points, those that result
  OdGePoint3dArray getFitPoints() const;
  bool getNurbCurve(OdGeNurbCurve3d& curve) const;  // false when the definition is no curve

  // Knots are a whole vector of any range, or the inner ones between 0 and 1; none: even ones. A
  // definition that is no curve is refused with a status, and changes nothing.
  OdResult setNurbsData(int order, bool rational, bool closed, const OdGePoint3dArray& poles,
                        const OdGeKnotVector& knots, const OdGeDoubleArray& weights);
  OdResult setNurbCurve(const OdGeNurbCurve3d& curve);
  OdResult setClosed(bool closed);

  // The pieces between the parameters, as elements.
  OdResult getSplitCurves(const OdGeDoubleArray& params,
                          std::vector<OdSmartPtr<OdDgCurveElement>>& pieces) const override;

  bool isClosedElement() const override { return isClosed(); }
  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  void reverse() override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;
  bool paramIsLength() const override { return false; }

 private:
  struct Definition;
  Definition definition() const;
  OdResult setDefinition(const Definition& d);

  uint32_t flags_ = 0x600020;
};
ODDG_2D_AND_3D(OdDgBSplineCurve, OdDgType::kBSplineCurve)
