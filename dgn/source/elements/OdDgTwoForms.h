// Kinds of elements that files have in a 2D and a 3D form. Such a kind is written once, with 3D
// points whose z is 0 in the 2D form:
//
//   class OdDgAcme : public OdDgGraphicsElement {
//     ODRX_DECLARE(OdDgAcme, OdDgGraphicsElement)
//     void fields(OdDgFiler& f) override { point(f, origin_), orientation_.fields(f, is3dForm()); }
//     …
//   };
//   ODDG_2D_AND_3D(OdDgAcme, 77)         // OdDgAcme2d and 3d; the type stands in odDgFormsOf()
//   ODDG_DEFINE_2D_AND_3D(OdDgAcme)      // in the source
//   ODDG_REGISTER_2D_AND_3D(OdDgAcme);   // in the family's registration function
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

// How an element is turned.
// The 2D form keeps an angle about Z, the 3D form a quaternion; either can be told in the other
// way.
struct OdDgOrientation {
  double angle = 0;
  OdGeQuaternion quaternion;

  double getAngle(bool is3d) const;
  void setAngle(double value, bool is3d);
  OdGeQuaternion getQuaternion(bool is3d) const;
  void setQuaternion(const OdGeQuaternion& value, bool is3d);
  OdGeMatrix3d axes(bool is3d) const;
  void setAxes(const OdGeMatrix3d& axes, bool is3d);
  // Written in the form that the reading element has.
  void fields(OdDgFiler& f, bool is3d);
};

// A new element in the form that is wanted: odNewInForm<OdDgLine>(is3d).
template <class T>
OdSmartPtr<T> odNewInForm(bool is3d);

// clang-format off
#define ODDG_2D_AND_3D(Class, Type) ODDG_2D_AND_3D_WITH(Class, Type, , )
// With members that only one of them has.
#define ODDG_2D_AND_3D_WITH(Class, Type, Of2d, Of3d)       \
  class Class##2d : public Class {                         \
    ODDG_ELEMENT(Class##2d, Class, Type, OdDgKind::k2d)    \
    Class##2d() { header_.display.properties |= kOf2d; }   \
    Of2d                                                   \
  };                                                       \
  class Class##3d : public Class {                         \
    ODDG_ELEMENT(Class##3d, Class, Type, OdDgKind::k3d)    \
    Class##3d() { set3dElement(true); }                    \
    Of3d                                                   \
  };                                                       \
  using Class##2dPtr = OdSmartPtr<Class##2d>;              \
  using Class##3dPtr = OdSmartPtr<Class##3d>;              \
  template <>                                              \
  inline OdSmartPtr<Class> odNewInForm<Class>(bool is3d) { \
    if (is3d) return Class##3d::createObject();            \
    return Class##2d::createObject();                      \
  }
// clang-format on
#define ODDG_DEFINE_2D_AND_3D(Class) \
  ODRX_DEFINE(Class) ODRX_DEFINE(Class##2d) ODRX_DEFINE(Class##3d)
#define ODDG_REGISTER_2D_AND_3D(Class)       \
  OdRxClass::registerClass<Class>(#Class);   \
  registerDgElement<Class##2d>(#Class "2d"); \
  registerDgElement<Class##3d>(#Class "3d")
