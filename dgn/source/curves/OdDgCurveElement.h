// Elements that are one curve. A kind of curve that files have in a 2D and a 3D form is written
// once, with 3D points whose z is 0 in the 2D form:
//
//   class OdDgAcme : public OdDgCurveElement {
//     ODRX_DECLARE(OdDgAcme, OdDgCurveElement)
//     void fields(OdDgFiler& f) override { point(f, center_); }
//     …
//   };
//   ODDG_2D_AND_3D(OdDgAcme, 77)         // OdDgAcme2d and OdDgAcme3d, element type 77
//   ODDG_DEFINE_2D_AND_3D(OdDgAcme)      // in the source
//   ODDG_REGISTER_2D_AND_3D(OdDgAcme);   // in the family's registration function
#pragma once

#include <functional>

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/geometry/OdGeCurve3d.h"

class OdDgCurveElement : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgCurveElement, OdDgGraphicsElement)

  // Null for a curve without length.
  virtual OdGeCurve3dPtr getGeCurve() const = 0;
  virtual OdResult setFromGeCurve(const OdGeCurve3d& curve) = 0;  // 39 for another kind of curve
  virtual bool isClosed() const { return false; }
  virtual bool isPeriodic() const { return isClosed(); }
  virtual void reverse();
  // Both also of a curve without length, as long as it has a place.
  virtual OdResult getStartPoint(OdGePoint3d& point) const;
  virtual OdResult getEndPoint(OdGePoint3d& point) const;
  // For drawing, and for chains of curves: appends. False when there are none.
  virtual bool getStrokePoints(OdGePoint3dArray& points, double deviation) const;

  // Parameters are lengths from the start, or what the curve's own kind counts in. These answer 147
  // for a curve without length, and 5 for points that don't lie on it.
  OdResult getStartParam(double& param) const;
  OdResult getEndParam(double& param) const;
  OdResult getPointAtParam(double param, OdGePoint3d& point) const;
  OdResult getParamAtPoint(const OdGePoint3d& point, double& param) const;
  OdResult getDistAtParam(double param, double& distance) const;
  OdResult getParamAtDist(double distance, double& param) const;
  OdResult getDistAtPoint(const OdGePoint3d& point, double& distance) const;
  OdResult getPointAtDist(double distance, OdGePoint3d& point) const;
  OdResult getFirstDeriv(double param, OdGeVector3d& derivative) const;
  OdResult getSecondDeriv(double param, OdGeVector3d& derivative) const;
  virtual OdResult getArea(double& area) const;  // 0 for an open curve

 protected:
  virtual bool paramIsLength() const { return true; }
  virtual double toGeParam(const OdGeCurve3d& curve, double param) const;
  virtual double fromGeParam(const OdGeCurve3d& curve, double param) const;

  virtual bool is3dForm() const { return getElementSubType() & 1; }
  void point(OdDgFiler& f, OdGePoint3d& p) const;
  OdGePoint3d inOwnForm(const OdGePoint3d& p) const {
    return is3dForm() ? p : OdGePoint3d(p.convert2d());
  }
  bool getElementNormal(OdGeVector3d& normal) const override;

  // Draws an outline as an area, filled where the drawing shows fills.
  void drawArea(OdGiWorldDraw& draw, const std::function<void()>& outline) const;
  static void drawFace(OdGiGeometry& out, const OdGePoint3dArray& outline);
};

// The element that a curve becomes, always in its 3D form; null for a kind that none fits.
OdSmartPtr<OdDgCurveElement> createFromGeCurve(const OdGeCurve3d& curve);

// A new element in the form that is wanted: odNewInForm<OdDgLine>(is3d).
template <class T>
OdSmartPtr<T> odNewInForm(bool is3d);

#define ODDG_2D_AND_3D(Class, Type)                                                       \
  class Class##2d : public Class{ODDG_ELEMENT(Class##2d, Class, Type, 0)};                \
  class Class##3d                                                                         \
      : public Class{ODDG_ELEMENT(Class##3d, Class, Type, 1) Class##3d(){set3dFlag(true); \
  }                                                                                       \
  }                                                                                       \
  ;                                                                                       \
  using Class##2dPtr = OdSmartPtr<Class##2d>;                                             \
  using Class##3dPtr = OdSmartPtr<Class##3d>;                                             \
  template <>                                                                             \
  inline OdSmartPtr<Class> odNewInForm<Class>(bool is3d) {                                \
    if (is3d) return odNew<Class##3d>();                                                  \
    return odNew<Class##2d>();                                                            \
  }
#define ODDG_DEFINE_2D_AND_3D(Class) \
  ODRX_DEFINE(Class) ODRX_DEFINE(Class##2d) ODRX_DEFINE(Class##3d)
#define ODDG_REGISTER_2D_AND_3D(Class)       \
  OdRxClass::add<Class>(#Class);             \
  registerDgElement<Class##2d>(#Class "2d"); \
  registerDgElement<Class##3d>(#Class "3d")
