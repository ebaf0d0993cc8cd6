// Chains of curves. The components follow one another; where they don't meet, a straight line joins
// them.
#pragma once

#include "dgn/source/curves/OdDgCurveElement.h"

class OdDgComplexCurve : public OdDgCurveElement {
  ODRX_DECLARE(OdDgComplexCurve, OdDgCurveElement)
  OdDgComplexCurve() {
    makeComplex();
    is3dAsOwner_ = true;
  }

  // A composite curve with the lines between; null when a component has no place.
  OdGeCurve3dPtr getGeCurve() const override;
  OdResult setFromGeCurve(const OdGeCurve3d& curve) override;
  void reverse() override;
  // Components that run backwards are turned round.
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override {
    return collectStrokes(points, deviation, false);
  }
  bool collectStrokes(OdGePoint3dArray& points, double deviation, bool keepOrientation) const;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  void fields(OdDgFiler& f) override { f.u32(word_); }
  bool is3dForm() const override { return is3dElement(); }
  // Parameters count the pieces; within each they grow with the length.
  bool paramIsLength() const override { return false; }
  double toGeParam(const OdGeCurve3d& curve, double param) const override;
  double fromGeParam(const OdGeCurve3d& curve, double param) const override;

 private:
  uint32_t word_ = 0;  // means nothing to us
};

class OdDgComplexString : public OdDgComplexCurve {
  ODDG_ELEMENT(OdDgComplexString, OdDgComplexCurve, OdDgType::kComplexString, 0)
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};

// An area within a closed chain.
class OdDgComplexShape : public OdDgComplexCurve {
  ODDG_ELEMENT(OdDgComplexShape, OdDgComplexCurve, OdDgType::kComplexShape, 0)
  bool isClosed() const override { return true; }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};
