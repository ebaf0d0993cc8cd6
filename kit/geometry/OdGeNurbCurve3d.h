// B-spline curves, rational or not.
#pragma once

#include "kit/geometry/OdGeCurve3d.h"

namespace OdGe {
// How far apart the knots of a curve through points lie.
enum KnotParameterization { kChord = 0, kSqrtChord = 1, kUniform = 2 };
}  // namespace OdGe

class OdGeNurbCurve3d : public OdGeCurve3d {
 public:
  // What a cubic curve through points was made from.
  struct FitData {
    OdGePoint3dArray points;
    OdGeVector3d startTangent, endTangent;  // directions; zero leaves that end free (no curvature)
    // None, or the derivative over the chord length at each point; the ends' directions don't count
    // then.
    OdGeVector3dArray tangents;
    double tolerance = kGeTol;
    OdGe::KnotParameterization knots = OdGe::kChord;
  };

  OdGeNurbCurve3d() = default;
  // The knots are the whole vector: as many as control points + degree + 1; none at all stands for
  // even clamped ones. A periodic curve repeats its first control points at the end. No weights:
  // not rational. Raises eGeneralModelingFailure for a definition that is no curve.
  OdGeNurbCurve3d(int degree, const OdGeKnotVector& knots, const OdGePoint3dArray& controlPoints,
                  const OdGeDoubleArray& weights = {}, bool periodic = false);
  // Points that repeat their predecessor are skipped; fewer than two are no curve either.
  explicit OdGeNurbCurve3d(const FitData& fit);
  explicit OdGeNurbCurve3d(const OdGeEllipArc3d& arc);
  explicit OdGeNurbCurve3d(const OdGeLineSeg3d& line);

  bool isEmpty() const { return controlPoints_.isEmpty(); }
  int degree() const { return degree_; }
  bool isRational() const { return !weights_.isEmpty(); }
  bool isPeriodic() const { return periodic_; }
  const OdGeKnotVector& knots() const { return knots_; }
  const OdGePoint3dArray& controlPoints() const { return controlPoints_; }
  const OdGeDoubleArray& weights() const { return weights_; }
  // Null unless the curve was made from points and has not been trimmed since.
  const FitData* fitData() const { return fit_.get(); }

  // The same curve, beginning at its first control point and ending at its last.
  void clampEnds();
  // The pieces between the parameters, in the order of the curve. Parameters may come unsorted and
  // repeated; those at or beyond the ends split nothing.
  OdArray<OdGeNurbCurve3d> splitAt(const OdGeDoubleArray& params) const;

  OdGe::EntityId type() const override { return OdGe::kNurbCurve3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeNurbCurve3d>(*this);
  }
  OdGeInterval interval() const override;
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  void transformBy(const OdGeMatrix3d& m) override;
  void reverseParam() override;
  void setInterval(const OdGeInterval& interval) override;
  bool isPlanar(OdGePlane& plane, double tol = kGeTol) const override;
  void appendBreaks(OdGeDoubleArray& params) const override;

 private:
  struct Kernel;
  const Kernel& kernel() const;
  OdGeNurbCurve3d part(double from, double to) const;
  void changed();

  int degree_ = 0;
  bool periodic_ = false;
  OdGeKnotVector knots_;
  OdGePoint3dArray controlPoints_;
  OdGeDoubleArray weights_;
  std::shared_ptr<const FitData> fit_;
  mutable std::shared_ptr<const Kernel> kernel_;  // made on first use
};
