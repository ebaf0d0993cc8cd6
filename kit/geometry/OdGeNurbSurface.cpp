/*
 * Checks the definition of a B-spline surface, hands it to Open CASCADE and evaluates points,
 * normals and curves of constant u or v from the result. The constructor alone makes the kernel
 * object; nothing changes it afterwards, so copies of a surface share it. Queries reach it through
 * kernel(), which raises for a default-constructed surface, and first move their parameters into
 * the range that the knots give.
 */
#include "kit/geometry/OdGeNurbSurface.h"

#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Standard_Failure.hxx>

#include "kit/geometry/KernelSplines.h"

struct OdGeNurbSurface::Kernel {
  explicit Kernel(const Handle(Geom_BSplineSurface) & s) : surface(s), adaptor(s) {}
  Handle(Geom_BSplineSurface) surface;
  GeomAdaptor_Surface adaptor;
};

OdGeNurbSurface::OdGeNurbSurface(const Direction& u, const Direction& v,
                                 const OdGePoint3dArray& controlPoints,
                                 const OdGeDoubleArray& weights)
    : u_(u), v_(v), controlPoints_(controlPoints), weights_(weights) {
  // The product is taken in 64 bits, since two large counts could overflow an int and match by
  // accident.
  if (u.controlPoints < 2 || v.controlPoints < 2 ||
      qint64(u.controlPoints) * v.controlPoints != controlPoints.size() ||
      (!weights.isEmpty() && weights.size() != controlPoints.size()))
    throw OdError(eGeneralModelingFailure);
  // A row and a column have to be curves.
  for (Direction* d : {&u_, &v_})
    d->knots = OdGeNurbCurve3d(d->degree, d->knots, OdGePoint3dArray(d->controlPoints)).knots();

  // Reads u_ and v_, not the arguments: the curve's constructor has put even clamped knots where
  // the caller gave none.
  const KernelKnots uKnots(u_.knots), vKnots(v_.knots);
  TColgp_Array2OfPnt poles(1, u.controlPoints, 1, v.controlPoints);
  TColStd_Array2OfReal poleWeights(1, u.controlPoints, 1, v.controlPoints);
  for (int i = 0; i < controlPoints.size(); ++i) {
    // With 4 control points along v, point 6 lands in row 2, column 3; the kernel's arrays count
    // from 1.
    const int row = i / v.controlPoints + 1, column = i % v.controlPoints + 1;
    poles(row, column) = toKernel(controlPoints.at(i));
    // Equal weights cancel out, so one kernel constructor serves both kinds of surface.
    poleWeights(row, column) = weights.isEmpty() ? 1 : weights.at(i);
  }
  try {
    kernel_ = std::make_shared<Kernel>(
        new Geom_BSplineSurface(poles, poleWeights, uKnots.values(), vKnots.values(),
                                uKnots.counts(), vKnots.counts(), u.degree, v.degree));
  } catch (const Standard_Failure&) {
    throw OdError(eGeneralModelingFailure);
  }
}

const OdGeNurbSurface::Kernel& OdGeNurbSurface::kernel() const {
  if (!kernel_) throw OdError(eDegenerateGeometry);
  return *kernel_;
}

static OdGeInterval intervalOf(const OdGeNurbSurface::Direction& d) {
  if (d.knots.isEmpty()) return {0, 0};
  // For degree 3 and 5 control points the knots 0 0 0 0 1 2 2 2 2 give knots[3] to knots[5], that
  // is 0 to 2.
  return {d.knots[d.degree], d.knots[d.controlPoints]};
}
OdGeInterval OdGeNurbSurface::uInterval() const { return intervalOf(u_); }
OdGeInterval OdGeNurbSurface::vInterval() const { return intervalOf(v_); }

static double within(const OdGeInterval& range, double t) {
  return std::min(range.upper, std::max(range.lower, t));
}

OdGePoint3d OdGeNurbSurface::evalPoint(double u, double v, OdGeVector3d* normal) const {
  const Kernel& k = kernel();
  u = within(uInterval(), u);
  v = within(vInterval(), v);
  gp_Pnt p;
  if (!normal) {
    k.adaptor.D0(u, v, p);
    return fromKernel(p);
  }
  gp_Vec alongU, alongV;
  k.adaptor.D1(u, v, p, alongU, alongV);
  *normal = fromKernel(alongU).cross(fromKernel(alongV));
  // The derivatives are parallel or vanish where an edge shrinks to a point, for example; the low
  // limit keeps the normals of tiny patches.
  if (!normal->normalizeSafe(1e-100)) *normal = {};
  return fromKernel(p);
}

OdGeNurbCurve3d OdGeNurbSurface::curveAtU(double u) const {
  return fromKernel(
      Handle(Geom_BSplineCurve)::DownCast(kernel().surface->UIso(within(uInterval(), u))));
}

OdGeNurbCurve3d OdGeNurbSurface::curveAtV(double v) const {
  return fromKernel(
      Handle(Geom_BSplineCurve)::DownCast(kernel().surface->VIso(within(vInterval(), v))));
}
