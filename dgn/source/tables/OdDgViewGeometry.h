// Where a view stands: two sides of OdDgView, for one with a camera and one without. Each raises
// eNotApplicable while the other one holds. View coordinates are world coordinates turned by the
// rotation; one with skewed axes raises eInvalidInput.
#pragma once

#include "kit/geometry/OdGeValues.h"

class OdDgView;

class OdDgViewAsPerspectiveCamera {
 public:
  static constexpr double kHalfFilm = 5.8;  // what the lens angle spans at the focal length
  struct Camera {
    OdGePoint3d position;
    OdGeMatrix3d rotation;
    double focalLength = 1, lensAngle = 0;
    OdGeExtents2d extents;  // eInvalidInput when they are upside down
    double frontClip = 0, backClip = 1;
  };
  Camera getCamera() const;
  void setCamera(const Camera& camera);

#define ODDG_CAMERA_VALUE(Type, Name, member)           \
  Type get##Name() const { return getCamera().member; } \
  void set##Name(const Type& value) { change(&Camera::member, value); }
  ODDG_CAMERA_VALUE(OdGePoint3d, Position, position)
  ODDG_CAMERA_VALUE(OdGeMatrix3d, Rotation, rotation)
  ODDG_CAMERA_VALUE(OdGeExtents2d, Extents, extents)
  ODDG_CAMERA_VALUE(double, FrontClippingDistance, frontClip)
  ODDG_CAMERA_VALUE(double, BackClippingDistance, backClip)
#undef ODDG_CAMERA_VALUE

  // A view has these two without a camera as well.
  double getFocalLength() const;
  void setFocalLength(double length);
  double getLensAngle() const;
  void setLensAngle(double angle);  // eInvalidInput for none

 protected:
  ~OdDgViewAsPerspectiveCamera() = default;

 private:
  template <class T>
  void change(T Camera::*member, const T& value) {
    Camera camera = getCamera();
    camera.*member = value;
    setCamera(camera);
  }
  const OdDgView& view() const;
  OdDgView& view();
};

class OdDgViewAsOrthography {
 public:
  OdGeExtents3d getExtents() const;  // in view coordinates
  void setExtents(const OdGeExtents3d& box);
  OdGeMatrix3d getRotation() const;
  void setRotation(const OdGeMatrix3d& rotation);  // the extents stay as they are
  OdGePoint3d getCameraPosition() const;
  void setCameraPosition(const OdGePoint3d& eye);
  // From the camera position. Neither can be set beyond the other.
  double getFrontClippingDistance() const;
  void setFrontClippingDistance(double distance);
  double getBackClippingDistance() const;
  void setBackClippingDistance(double distance);

 protected:
  ~OdDgViewAsOrthography() = default;

 private:
  const OdDgView& view() const;
  OdDgView& view();
};

// The box around another one that has been transformed.
OdGeExtents3d odDgTransformedBox(const OdGeExtents3d& box, const OdGeMatrix3d& m);
