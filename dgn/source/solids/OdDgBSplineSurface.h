// B-spline surfaces, trimmed by loops in their parameters. What they are made of lies in
// components, which the surface makes and replaces itself. Parameters run from 0 to 1.
#pragma once

#include "dgn/source/curves/NURBSTools2.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/geometry/OdGeNurbSurface.h"

class OdDgBSplineSurface : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgBSplineSurface, OdDgGraphicsElement, OdDgType::kBSplineSurface, 0)
  OdDgBSplineSurface() {
    makeComplex();
    set3dElement(true);
  }
  ODDG_FLAG(SurfaceDisplay, uFlags_, 0x20)
  ODDG_FLAG(ControlNetDisplay, uFlags_, 0x40)
  ODDG_VALUE(uint32_t, NumberOfURules, uRules_)  // curves that show it where it isn't shaded
  ODDG_VALUE(uint32_t, NumberOfVRules, vRules_)

  int getOrderU() const;
  int getOrderV() const;
  OdResult getPoleAt(int u, int v, OdGePoint3d& pole) const;  // eDegenerateGeometry, eInvalidIndex

  // In the net u runs fastest. Knots as for curves, but their number has to fit; no weights: not
  // rational. An order below 2 keeps the former one. A definition that is
  // no surface is refused with a status, and changes nothing.
  OdResult setNurbsData(const NURBSTools2::Direction& u, const NURBSTools2::Direction& v,
                        const OdGePoint3dArray& poles, const OdGeDoubleArray& weights);
  bool getNurbSurface(OdGeNurbSurface& surface) const;  // false when the definition is none

  // They cut holes, unless they alone enclose the surface.
  OdArray<OdGePoint2dArray> getBoundaries() const;
  int getNumberOfBoundaries() const { return getBoundaries().size(); }
  // Both answer eDegenerateGeometry while there is no surface to trim.
  OdResult getBoundary(int index, OdGePoint2dArray& loop) const;  // or eInvalidIndex
  OdResult addBoundary(const OdGePoint2dArray& loop);  // eInvalidInput for fewer than three points
  ODDG_FLAG(BoundariesEnclose, header_.display.properties, DisplayBlock::kBit15)

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;  // its rules and outlines
  OdDgElementPtr convertTo(bool is3d) const override;                     // a cell in 2D
  std::optional<OdGePoint3d> referencePoint() const override { return lowestCorner(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;  // shown or not

 protected:
  void fields(OdDgFiler& f) override;

 private:
  struct Definition;
  Definition definition() const;
  bool hasPoles() const;

  uint32_t uFlags_ = 0x20, vFlags_ = 0, uKnots_ = 0, uRules_ = 10, vRules_ = 10;
  // The surface that was last asked for, and what it was made of.
  mutable OdGeNurbSurface built_;
  mutable std::shared_ptr<const Definition> builtOf_;
};
