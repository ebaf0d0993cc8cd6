// One straight segment.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"

class OdDgLine : public OdDgCurveElement {
  ODRX_DECLARE(OdDgLine, OdDgCurveElement)
  const OdGePoint3d& getStartPoint() const { return start_; }
  const OdGePoint3d& getEndPoint() const { return end_; }
  void setStartPoint(const OdGePoint3d& p) { prepareWrite(), start_ = inOwnForm(p); }
  void setEndPoint(const OdGePoint3d& p) { prepareWrite(), end_ = inOwnForm(p); }

  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  OdResult getStartPoint(OdGePoint3d& point) const override { return point = start_, eOk; }
  OdResult getEndPoint(OdGePoint3d& point) const override { return point = end_, eOk; }
  // The 2D form also tells it of points beside the line.
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getFirstDeriv(double, OdGeVector3d& v) const override { return v = end_ - start_, eOk; }
  OdResult getSecondDeriv(double, OdGeVector3d& v) const override { return v = {}, eOk; }
  OdResult getArea(double& area) const override { return area = 0, eOk; }
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // none for an infinite line

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  bool getElementNormal(OdGeVector3d& normal) const override { return false; }

 private:
  OdGePoint3d start_, end_;
};

ODDG_2D_AND_3D(OdDgLine, OdDgType::kLine)
