/*
 * Works out twist, eye coordinates and the copying of one view to another from a few basic
 * questions, and answers those questions for the views of devices. Copying reads through the
 * protocol object of the source and writes through this one, so the two views may be of different
 * kinds. The device's protocol object holds no data: what it reads and writes lies in the settings
 * of the view it is given.
 */
#include "kit/graphics/OdAbstractViewPE.h"

#include "kit/graphics/OdGsDevice.h"

ODRX_DEFINE(OdAbstractViewPE)

double OdAbstractViewPE::viewTwist(const View& view) const {
  const OdGeVector3d z = direction(view);
  // The angle about z from the view's own X axis to the one the normal rule gives. Looking down Z
  // with Y up both are X and the twist is 0; with X up the view's axis is -Y and the twist pi / 2.
  return upVector(view).cross(z).angleTo(z.perpVector(), z);
}

OdGeMatrix3d OdAbstractViewPE::eyeToWorld(const View& view) const {
  // An up vector along the direction leaves no X axis, and normal raises eInvalidInput. Y is
  // rebuilt from z and x, so the up vector need not be perpendicular to the direction.
  const OdGeVector3d z = direction(view).normal(), x = upVector(view).cross(z).normal();
  return OdGeMatrix3d::coordSystem(target(view), x, z.cross(x), z);
}

void OdAbstractViewPE::setView(View& view, const View& source) const {
  // The source may be of another kind, so its own protocol object has to read it. Without one the
  // error comes before the view has been changed.
  const OdSmartPtr<OdAbstractViewPE> from = cast(&source);
  if (!from) throw OdError_NotThatKindOfClass(source.isA(), rxClass());
  // No offset is passed, so it is zero: the source's target is taken over as it stands.
  setView(view, from->target(source), from->direction(source), from->upVector(source),
          from->fieldWidth(source), from->fieldHeight(source), from->isPerspective(source));
  if (from->hasViewportCorners(source))
    setViewportCorners(view, from->lowerLeftCorner(source), from->upperRightCorner(source));
  setLensLength(view, from->lensLength(source));
  setFrontClipped(view, from->isFrontClipped(source));
  setBackClipped(view, from->isBackClipped(source));
  setFrontClipDistance(view, from->frontClipDistance(source));
  setBackClipDistance(view, from->backClipDistance(source));
  setRenderMode(view, from->renderMode(source));
  // Asked of the receiving side, which may turn an id from another drawing into null; the default
  // passes it on.
  setDisplayStyle(view, sameDatabaseId(view, from->displayStyle(source)));
}

namespace {

struct GsViewPE : OdAbstractViewPE {
  // Getters and setters share this access, so it yields writable settings even for a const view.
  // The view has to be one of a device.
  static OdGsView::Settings& of(const View& view) {
    return OdGsViewPtr(OdRxObjectPtr(&view))->settings;
  }

  OdGePoint2d lowerLeftCorner(const View& view) const override { return of(view).lowerLeft; }
  OdGePoint2d upperRightCorner(const View& view) const override { return of(view).upperRight; }
  void setViewportCorners(View& view, const OdGePoint2d& lowerLeft,
                          const OdGePoint2d& upperRight) const override {
    of(view).lowerLeft = lowerLeft;
    of(view).upperRight = upperRight;
  }
  bool hasViewportCorners(const View&) const override { return true; }

  OdGePoint3d target(const View& view) const override { return of(view).camera.target; }
  OdGeVector3d direction(const View& view) const override {
    // Not a unit vector: its length is the distance from target to eye, which setView needs to put
    // the eye back.
    return of(view).camera.position - target(view);
  }
  OdGeVector3d upVector(const View& view) const override { return of(view).camera.upVector; }
  double fieldWidth(const View& view) const override { return of(view).camera.fieldWidth; }
  double fieldHeight(const View& view) const override { return of(view).camera.fieldHeight; }
  bool isPerspective(const View& view) const override { return of(view).camera.isPerspective; }
  void setView(View& view, const OdGePoint3d& target, const OdGeVector3d& direction,
               const OdGeVector3d& up, double width, double height, bool isPerspective,
               const OdGeVector2d& offset) const override {
    // The offset shifts target and eye together, x to the right and y upwards. With direction (0,
    // 0, 10), Y up and offset (3, 2), a target at the origin moves to (3, 2, 0) and the eye to (3,
    // 2, 10). Both vectors are normalized even for a zero offset, so an unusable up vector raises
    // eInvalidInput before the camera changes.
    const OdGePoint3d center =
        target + up.cross(direction).normal() * offset.x + up.normal() * offset.y;
    of(view).camera = {center + direction, center, up, width, height, isPerspective};
  }

  double lensLength(const View& view) const override { return of(view).lensLength; }
  void setLensLength(View& view, double value) const override { of(view).lensLength = value; }
  bool isFrontClipped(const View& view) const override { return of(view).isFrontClipped; }
  void setFrontClipped(View& view, bool value) const override { of(view).isFrontClipped = value; }
  bool isBackClipped(const View& view) const override { return of(view).isBackClipped; }
  void setBackClipped(View& view, bool value) const override { of(view).isBackClipped = value; }
  double frontClipDistance(const View& view) const override { return of(view).frontClip; }
  void setFrontClipDistance(View& view, double value) const override { of(view).frontClip = value; }
  double backClipDistance(const View& view) const override { return of(view).backClip; }
  void setBackClipDistance(View& view, double value) const override { of(view).backClip = value; }
  int renderMode(const View& view) const override { return of(view).renderMode; }
  void setRenderMode(View& view, int value) const override {
    // The number is not checked against the modes that exist.
    of(view).renderMode = OdGsView::RenderMode(value);
  }
  OdGiId displayStyle(const View& view) const override { return of(view).visualStyle; }
  void setDisplayStyle(View& view, OdGiId value) const override { of(view).visualStyle = value; }
};

}  // namespace

void odAttachGsViewPE() {
  // Static, because the class is given its address: one object serves the views of devices and has
  // to outlive this call.
  static OdStaticRxObject<GsViewPE> extension;
  OdGsView::rxClass()->addX(OdAbstractViewPE::rxClass(), &extension);
}
