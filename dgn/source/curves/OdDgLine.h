// One straight segment.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"

class OdDgLine : public OdDgCurveElement {
  ODRX_DECLARE(OdDgLine, OdDgCurveElement)
  ODDG_VALUE(OdGePoint3d, StartPoint, start_)
  ODDG_VALUE(OdGePoint3d, EndPoint, end_)

  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  bool worldDraw(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;  // none for an infinite line

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;

 private:
  OdGePoint3d start_, end_;
};

class OdDgLine2d : public OdDgLine {
  ODDG_ELEMENT(OdDgLine2d, OdDgLine, 3, 0)
};
class OdDgLine3d : public OdDgLine {
  ODDG_ELEMENT(OdDgLine3d, OdDgLine, 3, 1)
  OdDgLine3d() { set3dFlag(true); }
};
using OdDgLine2dPtr = OdSmartPtr<OdDgLine2d>;
using OdDgLine3dPtr = OdSmartPtr<OdDgLine3d>;
