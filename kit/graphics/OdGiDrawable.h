// Objects that draw themselves, and what they draw into.
#pragma once

#include "kit/graphics/OdGiGeometry.h"
#include "kit/graphics/OdGiTraits.h"

class OdGiDrawable;
using OdGiDrawablePtr = OdSmartPtr<OdGiDrawable>;

enum OdGiRegenType {
  kOdGiStandardDisplay = 2,
  kOdGiHideOrShade = 3,
  kOdGiRender = 4,
  kOdGiForExplode = 5,
  kOdGiForExtents = 7
};
enum OdGiDeviationType {
  kOdGiCircleDeviation = 0,
  kOdGiCurveDeviation = 1,
  kOdGiSurfaceDeviation = 4
};

// The drawing that is being drawn.
class OdGiContext : public OdRxObject {
  ODRX_DECLARE(OdGiContext, OdRxObject)
  virtual OdRxObject* database() const { return nullptr; }
  virtual OdGiDrawablePtr openDrawable(OdGiId id) { return nullptr; }
  // The dashes of a lightweight polyline get the selection markers of its segments, from 1.
  virtual bool marksSegments() const { return false; }
};

class OdGiCommonDraw : public OdRxObject {
  ODRX_DECLARE(OdGiCommonDraw, OdRxObject)
  virtual OdGiRegenType regenType() const { return kOdGiStandardDisplay; }
  virtual bool regenAbort() const { return false; }
  virtual bool isDragging() const { return false; }
  virtual OdGiSubEntityTraits& subEntityTraits() const = 0;
  virtual OdGiGeometry& geometry() const = 0;
  // How far lines may lie from the curve that they stand for, in world units; 0 leaves it to the
  // curve.
  virtual double deviation(OdGiDeviationType type, const OdGePoint3d& at) const { return 0; }
  virtual int numberOfIsolines() const { return 1; }
  virtual OdGiContext* context() const = 0;
};

class OdGiWorldDraw : public OdGiCommonDraw {
  ODRX_DECLARE(OdGiWorldDraw, OdGiCommonDraw)
};

// Adds the view. Without one it answers like a view from the top.
class OdGiViewportDraw : public OdGiCommonDraw {
  ODRX_DECLARE(OdGiViewportDraw, OdGiCommonDraw)
  virtual OdGeMatrix3d getEyeToWorldTransform() const { return {}; }
  virtual OdGeVector3d viewDirection() const { return OdGeVector3d::kZAxis; }
  virtual double pixelsPerUnit(const OdGePoint3d& at) const { return 1; }
  virtual OdGeExtents2d deviceRectangle() const { return {}; }
};

class OdGiDrawable : public OdRxObject {
  ODRX_DECLARE(OdGiDrawable, OdRxObject)
  enum AttributeFlag {
    kNone = 0,
    kDrawnHere = 1,
    kIsContainer = 2,
    kInvisible = 0x10,
    kDependsOnRegenType = 0x40  // shaded, it draws something else
  };
  enum Type {
    kGeometry = 0,
    kDistantLight,
    kPointLight,
    kSpotLight,
    kAmbientLight,
    kSolidBackground,
    kGradientBackground,
    kImageBackground,
    kGroundPlane,
    kViewport,
    kWebLight,
    kSkyBackground
  };

  virtual uint32_t setAttributes(OdGiSubEntityTraits& traits) const { return kNone; }
  virtual bool worldDraw(OdGiWorldDraw& draw) const {
    return true;
  }  // false: it looks different in each view
  virtual void viewportDraw(OdGiViewportDraw& draw) const {}
  virtual uint32_t viewportDrawLogicalFlags(OdGiViewportDraw& draw) const { return 0; }
  virtual OdResult getGeomExtents(OdGeExtents3d& extents) const { return eInvalidExtents; }
  virtual Type drawableType() const { return kGeometry; }
  virtual OdGiId drawableId() const { return nullptr; }  // null: not in a drawing
  bool isPersistent() const { return drawableId(); }
};

// The drawing loop, the same for every target: attributes on fresh traits, then the geometry; the
// view's part only where there is a view and the object asks for it. The traits are as before
// afterwards.
void odgiDraw(const OdGiDrawable& drawable, OdGiWorldDraw& draw, OdGiViewportDraw* view = nullptr,
              const OdGiTraits& freshTraits = {});
