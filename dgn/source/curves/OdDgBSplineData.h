// What B-spline curves and surfaces keep in components: poles, knots, weights, and the loops that
// trim a surface. They are no graphics of their own.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

// getPoleAt, setPoleAt (both raise eInvalidIndex), getNumberOfPoles and setNumberOfPoles.
#define ODDG_BSPLINE_LIST(Type, One, Many, member, fresh)         \
  Type get##One##At(int index) const { return member.at(index); } \
  void set##One##At(int index, const Type& value) {               \
    prepareWrite();                                               \
    member[index] = value;                                        \
  }                                                               \
  int getNumberOf##Many() const { return member.size(); }         \
  void setNumberOf##Many(int count) {                             \
    prepareWrite();                                               \
    member.resize(std::max(count, 0), fresh);                     \
  }

class OdDgBSplinePoles : public OdDgElement {
  ODRX_DECLARE(OdDgBSplinePoles, OdDgElement)
  OdDgBSplinePoles() { header_.createDisplayBlock(); }
  ODDG_VALUE(OdGePoint3dArray, Poles, poles_)
  ODDG_BSPLINE_LIST(OdGePoint3d, Pole, Poles, poles_, {})

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;

 private:
  uint32_t word_ = 0;  // means nothing to us
  OdGePoint3dArray poles_;
};
class OdDgBSplinePoles2d : public OdDgBSplinePoles {
  ODDG_ELEMENT(OdDgBSplinePoles2d, OdDgBSplinePoles, OdDgType::kBSplinePoles, OdDgKind::k2d)
};
class OdDgBSplinePoles3d : public OdDgBSplinePoles {
  ODDG_ELEMENT(OdDgBSplinePoles3d, OdDgBSplinePoles, OdDgType::kBSplinePoles, OdDgKind::k3d)
  OdDgBSplinePoles3d() { header_.display.properties |= DisplayBlock::k3d; }
};

class OdDgBSplineKnots : public OdDgElement {
  ODDG_ELEMENT(OdDgBSplineKnots, OdDgElement, OdDgType::kBSplineKnots, 0)
  ODDG_VALUE(OdGeDoubleArray, Knots, knots_)
  ODDG_BSPLINE_LIST(double, Knot, Knots, knots_, 0)
  // Even ones; those of the ends count for open B-splines only. eInvalidInput for too few poles.
  void setUniformKnots(bool closed, bool withEnds, int poleCount, int order);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdGeDoubleArray knots_;
};

class OdDgBSplineWeights : public OdDgElement {
  ODDG_ELEMENT(OdDgBSplineWeights, OdDgElement, OdDgType::kBSplineWeights, 0)
  ODDG_VALUE(OdGeDoubleArray, Weights, weights_)
  ODDG_BSPLINE_LIST(double, Weight, Weights, weights_, 1)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdGeDoubleArray weights_;
};

// A loop, or a part of one, in the parameters of its surface.
class OdDgBSplineBoundary : public OdDgElement {
  ODDG_ELEMENT(OdDgBSplineBoundary, OdDgElement, OdDgType::kBSplineBoundary, 0)
  static constexpr int kMaxVertices = 151;
  ODDG_VALUE(uint32_t, BoundaryNumber, number_)  // the same for all parts of a loop
  ODDG_VALUE(OdGePoint2dArray, Vertices, vertices_)
  ODDG_BSPLINE_LIST(OdGePoint2d, Vertex, Vertices, vertices_, {})

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t number_ = 0;
  OdGePoint2dArray vertices_;
};
#undef ODDG_BSPLINE_LIST
