// Curves made of other curves: several in a row, and one moved sideways.
#pragma once

#include <vector>

#include "kit/geometry/OdGeCurve3d.h"

// The components follow one another; each keeps the length of its interval, and the first begins at
// 0.
class OdGeCompositeCurve3d : public OdGeCurve3d {
 public:
  OdGeCompositeCurve3d() = default;
  // Raises eInvalidInput for a component without end.
  explicit OdGeCompositeCurve3d(std::vector<OdGeCurve3dPtr> components);
  const std::vector<OdGeCurve3dPtr>& components() const { return components_; }
  // Between a parameter of the whole and one of a component. eDegenerateGeometry without any.
  double localParam(double param, int& component) const;
  double globalParam(double localParam, int component) const;

  OdGe::EntityId type() const override { return OdGe::kCompositeCurve3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeCompositeCurve3d>(*this);
  }
  OdGeInterval interval() const override { return {0, starts_.back()}; }
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  void transformBy(const OdGeMatrix3d& m) override;
  void reverseParam() override;
  void setInterval(const OdGeInterval& i) override;
  void appendBreaks(OdGeDoubleArray& params) const override;

 private:
  std::vector<OdGeCurve3dPtr> components_;
  std::vector<double> starts_{0};  // of each component, and the end of the last
};

// A curve at a distance to the left of another one, seen against the normal.
class OdGeOffsetCurve3d : public OdGeCurve3d {
 public:
  OdGeOffsetCurve3d(const OdGeCurve3d& base, const OdGeVector3d& normal, double distance)
      : base_(base.clone()), normal_(normal.normal()), distance_(distance) {}
  const OdGeCurve3d& base() const { return *base_; }
  const OdGeVector3d& normal() const { return normal_; }
  double distance() const { return distance_; }

  OdGe::EntityId type() const override { return OdGe::kOffsetCurve3d; }
  std::unique_ptr<OdGeCurve3d> clone() const override {
    return std::make_unique<OdGeOffsetCurve3d>(*this);
  }
  OdGeInterval interval() const override { return base_->interval(); }
  OdGePoint3d evalPoint(double param, OdGeVector3d* first = nullptr,
                        OdGeVector3d* second = nullptr) const override;
  // Raises eInvalidInput for a transformation that doesn't keep the distance even.
  void transformBy(const OdGeMatrix3d& m) override;
  void reverseParam() override;
  void setInterval(const OdGeInterval& i) override;
  void appendBreaks(OdGeDoubleArray& params) const override { base_->appendBreaks(params); }

 private:
  OdGeCurve3dPtr base_;
  OdGeVector3d normal_;
  double distance_;
};
