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

  void add(OdDgElement* component);  // as the last one; an erased one comes back
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }

  // Parameters count the pieces, components and lines between them; within each they grow with the
  // length. Beyond its ends a string goes on as its outer pieces do, but has no derivatives; a
  // shape goes round again. All answer eDegenerateGeometry when a component has no place.
  OdResult getStartParam(double& param) const override;
  OdResult getEndParam(double& param) const override;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const override;
  OdResult getDistAtParam(double param, double& distance) const override;
  OdResult getParamAtDist(double distance, double& param) const override;
  OdResult evaluate(double param, Wanted wanted, Place& place) const override;
  OdResult getStartPoint(OdGePoint3d& point) const override;
  OdResult getEndPoint(OdGePoint3d& point) const override;
  OdResult getArea(double& area) const override;  // eNotImplementedYet when it lies in no plane
  OdResult setFromGeCurve(const OdGeCurve3d& curve, double tolerance = 0) override;
  void reverse() override;
  // Components that run backwards are turned round.
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override {
    return collectComplexStrokes(points, deviation, false);
  }
  bool collectComplexStrokes(OdGePoint3dArray& points, double deviation,
                             bool keepOrientation) const;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  std::optional<OdGePoint3d> referencePoint() const override { return lowestCorner(); }

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;
  void fields(OdDgFiler& f) override { f.u32(word_); }
  bool is3dForm() const override { return is3dElement(); }
  bool getElementNormal(OdGeVector3d& normal) const override;

 private:
  struct Segment {
    std::optional<size_t> component;  // its place among them; none for a line between two
    OdGePoint3d start, end;
    double length = 0;
  };
  using Segments = std::vector<Segment>;
  // An element and its components at all depths, each with its revision.
  using Revisions = std::vector<std::pair<const OdDgElement*, uint32_t>>;

  const Segments& getSegments() const;
  Segments rebuildSegments() const;
  OdSmartPtr<OdDgCurveElement> componentOf(const Segment& segment) const;
  double distanceOf(const Segments& segments, double param) const;
  OdResult paramOf(const Segments& segments, double distance, double& param) const;

  uint32_t word_ = 0;  // means nothing to us
  // The segments of the last query, and what they were made of.
  mutable Segments segments_;
  mutable Revisions segmentsOf_;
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
