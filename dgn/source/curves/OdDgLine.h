// One straight segment.
#pragma once

#include "dgn/source/curves/OdDgStraightCurve.h"

// Both ends live in the element itself, so there is no list that could be empty, and they may
// coincide.
class OdDgLine : public OdDgStraightCurve {
  ODRX_DECLARE(OdDgLine, OdDgCurveElement)
  const OdGePoint3d& getStartPoint() const { return start_; }
  // Returns a reference into the element, valid as long as the element is and showing later
  // changes. The overload that takes a point copies it out instead.
  const OdGePoint3d& getEndPoint() const { return end_; }
  void setStartPoint(const OdGePoint3d& p);
  void setEndPoint(const OdGePoint3d& p);

  OdGePoint3dArray getCurvePoints() const override;
  void reverse() override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) override;
  OdResult getStartPoint(OdGePoint3d& point) const override;
  OdResult getEndPoint(OdGePoint3d& point) const override;
  // The 2D form also tells it of points beside the line.
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  // There is a point in every case, unlike for a multi-vertex element without vertices.
  std::optional<OdGePoint3d> referencePoint() const override { return start_; }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // none for an infinite line

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  // Many planes hold one line, so it names none and leaves the argument alone; worldDrawOwn works
  // out its own direction for the thickness.
  bool getElementNormal(OdGeVector3d& normal) const override { return false; }

 private:
  OdGePoint3d start_, end_;
};

ODDG_2D_AND_3D(OdDgLine, OdDgType::kLine)
