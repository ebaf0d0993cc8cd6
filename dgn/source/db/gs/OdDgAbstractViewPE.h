// The views of a design among views of all kinds. All operations raise eNotThatKindOfClass for
// something else; setters work on a view that is open for read as well.
#pragma once

#include "dgn/source/tables/OdDgViewParameters.h"
#include "kit/graphics/OdAbstractViewPE.h"

// Answers questions about a view from a ViewParameters set collected anew for the call, and writes
// by way of change(), which puts a whole edited set back. No state is kept here, so a getter
// called after a setter reads the element again. The clipping flags and the extents are the
// exceptions: they are asked of the element directly.
class OdDgAbstractViewPE : public OdAbstractViewPE {
  ODRX_DECLARE(OdDgAbstractViewPE, OdAbstractViewPE)
  // Only a camera has corners and a lens to set.
  OdGePoint2d lowerLeftCorner(const View& view) const override {
    return parameters(view).lowerLeftCorner;
  }
  OdGePoint2d upperRightCorner(const View& view) const override {
    return parameters(view).upperRightCorner;
  }
  void setViewportCorners(View& view, const OdGePoint2d& lowerLeft,
                          const OdGePoint2d& upperRight) const override;
  bool hasViewportCorners(const View& view) const override { return isPerspective(view); }
  double lensLength(const View& view) const override { return parameters(view).lensLength; }
  void setLensLength(View& view, double value) const override {
    set(view, &ViewParameters::lensLength, value);
  }

  OdGePoint3d target(const View& view) const override { return parameters(view).target; }
  OdGeVector3d direction(const View& view) const override { return parameters(view).direction; }
  OdGeVector3d upVector(const View& view) const override { return parameters(view).upVector; }
  double fieldWidth(const View& view) const override { return parameters(view).fieldWidth; }
  double fieldHeight(const View& view) const override { return parameters(view).fieldHeight; }
  bool isPerspective(const View& view) const override { return parameters(view).isPerspective; }
  double viewTwist(const View& view) const override { return parameters(view).viewTwist; }
  using OdAbstractViewPE::setView;
  // The using-declaration keeps the base's other setView overloads visible, which this override
  // would otherwise hide. The default offset counts for calls made through this class; a call
  // through the base takes its default from there.
  void setView(View& view, const OdGePoint3d& target, const OdGeVector3d& direction,
               const OdGeVector3d& upVector, double fieldWidth, double fieldHeight,
               bool isPerspective, const OdGeVector2d& viewOffset = {}) const override;

  // The flag and the clip distance are stored and set apart: the flag on the element, the distance
  // by way of the parameters.
  bool isFrontClipped(const View& view) const override {
    return own(view)->getUseFrontClippingFlag();
  }
  void setFrontClipped(View& view, bool on) const override;
  bool isBackClipped(const View& view) const override {
    return own(view)->getUseBackClippingFlag();
  }
  void setBackClipped(View& view, bool on) const override;
  double frontClipDistance(const View& view) const override {
    return parameters(view).frontClipDistance;
  }
  void setFrontClipDistance(View& view, double value) const override {
    set(view, &ViewParameters::frontClipDistance, value);
  }
  double backClipDistance(const View& view) const override {
    return parameters(view).backClipDistance;
  }
  void setBackClipDistance(View& view, double value) const override {
    set(view, &ViewParameters::backClipDistance, value);
  }
  int renderMode(const View& view) const override { return parameters(view).renderMode; }
  void setRenderMode(View& view, int value) const override {
    set(view, &ViewParameters::renderMode, value);
  }
  OdGiId displayStyle(const View& view) const override;
  void setDisplayStyle(View& view, OdGiId style) const override;

  bool viewExtents(const View& view, OdGeExtents3d& box) const override {
    return getViewExtents(*own(view), box);
  }
  OdGiId sameDatabaseId(const View& view, OdGiId id) const override;

 private:
  // The conversion to OdDgViewPtr is what turns away an object of another class, so code that
  // needs the element should get it here and not by a cast of its own.
  static OdDgViewPtr own(const View& view) { return OdRxObjectPtr(&view); }
  // Collects the full set even for one value; code that needs several values does better to keep
  // the result.
  static ViewParameters parameters(const View& view) { return getViewParameters(*own(view)); }
  static void change(View& view, const std::function<void(ViewParameters&)>& edit);
  // T is deduced from the member and from the value, and both must agree exactly. That is why
  // setDisplayStyle converts its OdGiId to an OdDgElementId first.
  template <class T>
  static void set(View& view, T ViewParameters::*member, const T& value) {
    // Capturing the value by reference is enough, because change() runs the edit before it
    // returns.
    change(view, [&](ViewParameters& p) { p.*member = value; });
  }
};
