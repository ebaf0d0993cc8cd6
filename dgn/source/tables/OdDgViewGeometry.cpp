/*
 * Converts between the stored form of a view, where origin, delta, eye and rotation place it, and
 * the two ways callers see it: a camera with a window, or a box in view coordinates. Both sides
 * reach the stored fields through view(), and checkCamera turns away calls meant for the other
 * side. A camera can be held twice, in camera_ and in the stored fields, so setCamera and scaleOwn
 * keep both in step, while getCamera derives one from the fields when camera_ is empty.
 */
#include "dgn/source/tables/OdDgViewGeometry.h"

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgView.h"

using AsCamera = OdDgViewAsPerspectiveCamera;
using AsBox = OdDgViewAsOrthography;

// Neighbouring axes must span a plane: their cross product vanishes when they are parallel or one
// has no length.
static void checkAxes(const OdGeMatrix3d& m) {
  for (int i = 0; i < 3; ++i)
    if (m.axis(i).cross(m.axis((i + 1) % 3)).length() <= kGeTol) throw OdError(eInvalidInput);
}

// It takes all eight corners, since a turn can make any of them the outermost. Turned by 45
// degrees about z, the corners (0, 0) and (1, 1) alone would give a width of 0, while the other
// two reach from -0.71 to 0.71.
OdGeExtents3d odDgTransformedBox(const OdGeExtents3d& box, const OdGeMatrix3d& m) {
  OdGeExtents3d around;
  for (double x : {box.min.x, box.max.x})
    for (double y : {box.min.y, box.max.y})
      for (double z : {box.min.z, box.max.z}) around.addPoint(m * OdGePoint3d(x, y, z));
  return around;
}

// --- the stored form

void OdDgView::scaleOwn(double factor) {
  if (factor == 0) throw OdError(eInvalidInput);
  origin_ = OdGePoint3d::kOrigin + origin_.asVector() * factor;
  eye_ = OdGePoint3d::kOrigin + eye_.asVector() * factor;
  delta_ = delta_ * factor;
  focalLength_ *= factor;
  length196_ *= factor;
  if (!camera_) return;
  Camera& c = *camera_;
  c.position = eye_;
  for (double* length : {&c.focalLength, &c.frontClip, &c.backClip, &c.extents.min.x,
                         &c.extents.min.y, &c.extents.max.x, &c.extents.max.y})
    *length *= factor;
}

void OdDgView::checkCamera(bool wanted) const {
  if (getUseCameraFlag() != wanted) throw OdError(eNotApplicable);
}

OdGeExtents3d OdDgView::box() const {
  const OdGePoint3d corner = rotation_ * origin_;
  return {corner, corner + delta_};
}

void OdDgView::setBox(const OdGeExtents3d& box) {
  setOrigin(rotation_.transpose() * box.min);
  setDelta(box.max - box.min);
}

// How much longer the way to the middle of a camera's window is than the focal length.
static double slant(const OdDgView::Camera& c) {
  const double x = (c.extents.min.x + c.extents.max.x) / 2,
               y = (c.extents.min.y + c.extents.max.y) / 2;
  // With the window's middle at (3, 0) and a focal length of 4 the way is 5 long, so the result is
  // 1.25.
  return c.focalLength == 0 ? 1 : std::sqrt((x * x + y * y) / (c.focalLength * c.focalLength) + 1);
}

OdDgView::Camera OdDgView::deriveCamera() const {
  Camera c;
  c.position = eye_;
  c.rotation = rotation_;
  c.lensAngle = lensAngle_;
  c.focalLength = focalLength_;
  if (c.focalLength == 0 && lensAngle_ != 0) c.focalLength = kHalfFilm / std::tan(lensAngle_ / 2);
  // The eye looks along negative z, so -v.z is how far ahead the back plane lies: v.z = -10 and
  // delta_.z = 4 give a back clip of 10 and a front clip of 6.
  const OdGeVector3d v = rotation_ * (origin_ - eye_);
  c.extents = {{v.x, v.y}, {v.x + delta_.x, v.y + delta_.y}};
  const double s = slant(c);
  c.backClip = -v.z > 0 ? -v.z : -v.z / s;
  c.frontClip = delta_.z > 0 ? -v.z - delta_.z : delta_.z / s;
  return c;
}

void OdDgView::storeCamera(const Camera& c) {
  const double depth = c.backClip - c.frontClip, s = slant(c);
  // Clips of 6 and 10 are stored as a depth of 4, with the origin 10 ahead of the eye. In the
  // other case delta_.z carries the front distance, lengthened by the slant, instead of a depth.
  const bool ahead = depth > 0 && c.frontClip >= 0;
  focalLength_ = c.focalLength;
  lensAngle_ = c.lensAngle != 0 ? c.lensAngle : 2 * std::atan2(kHalfFilm, c.focalLength);
  eye_ = c.position;
  rotation_ = c.rotation;
  delta_ = {c.extents.max.x - c.extents.min.x, c.extents.max.y - c.extents.min.y,
            ahead ? depth : c.frontClip * s};
  origin_ = eye_ + rotation_.transpose() * OdGeVector3d{c.extents.min.x, c.extents.min.y,
                                                        ahead ? -c.backClip : -c.backClip * s};
}

// Of the focal length and the lens angle, one that is missing follows from the other.
void OdDgView::setUseCameraFlag(bool on) {
  prepareWrite();
  if (on == getUseCameraFlag()) return;
  if (!on) {
    // This must be read before the flag flips: until then getFocalLength answers from the camera,
    // afterwards from the bare field.
    focalLength_ = getFocalLength();
    if (lensAngle_ == 0) lensAngle_ = 2 * std::atan2(kHalfFilm, focalLength_);
  }
  store(flags1_, flags1_ ^ kUseCamera);
}

void OdDgView::fitToModelExtents() {
  const auto model = getModelId().open<OdDgModel>();
  OdGeExtents3d extents;
  if (!model || model->getGeomExtentsInPlane(elementId(), extents) != eOk ||
      !extents.isValidExtents())
    return;
  OdGeExtents3d box = odDgTransformedBox(extents, rotation_);
  const double diagonal = box.min.distanceTo(box.max);
  // Even a flat model gets depth this way: a drawing of 3 by 4 has a diagonal of 5 and reaches
  // from -2.5 to 2.5.
  box.min.z -= diagonal / 2;
  box.max.z += diagonal / 2;
  // As wide or as high as the window asks for, with a margin.
  const double width = window_.right - window_.left, height = window_.bottom - window_.top;
  if (width != 0 && height != 0) {
    const OdGeVector3d d = box.max - box.min;
    OdGeVector3d pad;
    // Only the side that is too short for the window grows. A box of 10 by 10 in a window of 200
    // by 100 gets 5 more on the left and right, which makes it 20 by 10.
    if (d.x / width <= d.y / height)
      pad.x = (width * d.y / height - d.x) / 2;
    else
      pad.y = (d.x * height / width - d.y) / 2;
    const double margin = 0.01 * std::max(d.x, d.y);
    pad = pad + OdGeVector3d{margin, margin, margin};
    box = {box.min - pad, box.max + pad};
  }
  setBox(box);
  length196_ = 0;
}

// --- with a camera

const OdDgView& AsCamera::view() const { return static_cast<const OdDgView&>(*this); }
OdDgView& AsCamera::view() { return static_cast<OdDgView&>(*this); }

AsCamera::Camera AsCamera::getCamera() const {
  view().checkCamera(true);
  return view().camera_ ? *view().camera_ : view().deriveCamera();
}

void AsCamera::setCamera(const Camera& c) {
  view().checkCamera(true);
  checkAxes(c.rotation);
  if (c.extents.min.x > c.extents.max.x || c.extents.min.y > c.extents.max.y)
    throw OdError(eInvalidInput);
  // The checks come before the first write, so a refused camera leaves the view as it was.
  view().prepareWrite();
  view().storeCamera(c);
  view().camera_ = c;
}

double AsCamera::getFocalLength() const {
  return view().getUseCameraFlag() ? getCamera().focalLength : view().focalLength_;
}

void AsCamera::setFocalLength(double length) {
  if (view().getUseCameraFlag()) return change(&Camera::focalLength, length);
  view().store(view().focalLength_, length);
}

double AsCamera::getLensAngle() const {
  return view().getUseCameraFlag() ? getCamera().lensAngle : view().lensAngle_;
}

void AsCamera::setLensAngle(double angle) {
  if (std::fabs(angle) <= kGeTol) throw OdError(eInvalidInput);
  if (view().getUseCameraFlag()) return change(&Camera::lensAngle, angle);
  view().store(view().lensAngle_, angle);
}

// --- without one

const OdDgView& AsBox::view() const {
  // Since the check sits in this accessor, which the other overload also goes through, no member
  // of this side can read or write while the camera is on.
  const auto& whole = static_cast<const OdDgView&>(*this);
  whole.checkCamera(false);
  return whole;
}

OdDgView& AsBox::view() { return const_cast<OdDgView&>(std::as_const(*this).view()); }

OdGeExtents3d AsBox::getExtents() const { return view().box(); }
void AsBox::setExtents(const OdGeExtents3d& box) { view().setBox(box); }
OdGePoint3d AsBox::getCameraPosition() const { return view().eye_; }
void AsBox::setCameraPosition(const OdGePoint3d& eye) { view().store(view().eye_, eye); }
OdGeMatrix3d AsBox::getRotation() const { return view().rotation_; }

void AsBox::setRotation(const OdGeMatrix3d& rotation) {
  // The corner is taken in the old view coordinates and turned back to the world with the new
  // rotation; read any later, it would no longer be the old one.
  const OdGePoint3d corner = getExtents().min;
  checkAxes(rotation);
  view().setStoredRotation(rotation);
  view().setOrigin(rotation.transpose() * corner);
}

double AsBox::getBackClippingDistance() const {
  const double back = view().back(), front = view().front();
  // When both distances are negative the greater one counts as the back: -5 and -2 give a back of
  // -2 and a front of -5.
  return back >= 0 || front >= 0 ? back : std::max(back, front);
}

double AsBox::getFrontClippingDistance() const {
  const double back = view().back(), front = view().front();
  return back >= 0 || front >= 0 ? front : std::min(back, front);
}

void AsBox::setBackClippingDistance(double distance) {
  OdGeExtents3d box = getExtents();
  // The back stops at the front, and the box's lower end moves by the difference: from 10 to 15 it
  // sinks by 5.
  box.min.z -= std::max(distance, view().front()) - view().back();
  setExtents(box);
}

void AsBox::setFrontClippingDistance(double distance) {
  OdGeExtents3d box = getExtents();
  box.max.z -= std::min(distance, view().back()) - view().front();
  setExtents(box);
}
