// Between our splines and those of the geometry library; for this folder's bodies only.
#pragma once

#include <Geom_BSplineCurve.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <vector>

#include "kit/geometry/OdGeNurbCurve3d.h"

// The library wants each knot once, with its number.
class KernelKnots {
 public:
  explicit KernelKnots(const OdGeKnotVector& knots) {
    for (double k : knots) {
      // A knot is compared with the first value of its run, not with its neighbour, so slow drift
      // can't melt a long row into one. The knots 0 0 0 1 2 2 2 become the values 0 1 2 with the
      // counts 3 1 3.
      if (!values_.empty() && k <= values_.back() + knots.tolerance()) {
        ++counts_.back();
      } else {
        values_.push_back(k);
        counts_.push_back(1);
      }
    }
  }
  // Uses the memory of values_ instead of copying it, so this object has to outlive the array.
  // Needs at least one knot.
  TColStd_Array1OfReal values() const { return {values_[0], 1, int(values_.size())}; }
  TColStd_Array1OfInteger counts() const { return {counts_[0], 1, int(counts_.size())}; }

 private:
  std::vector<double> values_;
  std::vector<int> counts_;
};

inline gp_Pnt toKernel(const OdGePoint3d& p) { return {p.x, p.y, p.z}; }
inline OdGePoint3d fromKernel(const gp_Pnt& p) { return {p.X(), p.Y(), p.Z()}; }
inline OdGeVector3d fromKernel(const gp_Vec& v) { return {v.X(), v.Y(), v.Z()}; }

inline OdGeNurbCurve3d fromKernel(const Handle(Geom_BSplineCurve) & c,
                                  double knotTolerance = 1e-9) {
  OdGePoint3dArray points;
  OdGeDoubleArray weights;
  OdGeKnotVector knots(knotTolerance);
  for (int i = 1; i <= c->NbPoles(); ++i) {
    points.append(fromKernel(c->Pole(i)));
    if (c->IsRational()) weights.append(c->Weight(i));
  }
  // The library counts from 1. Repeating a knot by its multiplicity undoes what KernelKnots does.
  for (int i = 1; i <= c->NbKnots(); ++i)
    for (int k = 0; k < c->Multiplicity(i); ++k) knots.append(c->Knot(i));
  return {c->Degree(), knots, points, weights};
}
