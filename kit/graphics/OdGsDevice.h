// Windows and pictures of a host's graphics system, and the views that they are divided into. A
// drawing sets them up; the drawing of them is the host's.
#pragma once

#include <optional>
#include <vector>

#include "kit/graphics/OdGiGeometry.h"
#include "kit/graphics/OdGsModel.h"

// From where a view looks, in the coordinates of the drawing.
struct OdGsCamera {
  OdGePoint3d position{0, 0, 1}, target;
  OdGeVector3d upVector = OdGeVector3d::kYAxis;
  double fieldWidth = 1, fieldHeight = 1;  // at the target
  bool isPerspective = false;
};

class OdGsView : public OdRxObject {
  ODRX_DECLARE(OdGsView, OdRxObject)
  enum RenderMode : int { k2DOptimized, kWireframe, kHiddenLine, kFlatShaded, kGouraudShaded };
  struct Settings {
    OdGsCamera camera;
    double lensLength = 50;
    bool isFrontClipped = false, isBackClipped = false;
    double frontClip = 0, backClip = 0;       // from the target towards the eye
    OdGePoint2d lowerLeft, upperRight{1, 1};  // in parts of the device
    RenderMode renderMode = k2DOptimized;
    OdGiId visualStyle = nullptr;
    OdGiId viewportObject = nullptr;  // the view of the drawing that it shows
    bool isPlain2d = false;           // nothing hides anything
    bool isVisible = true;
    double lineWeightRatio = 0;
    std::vector<int> lineWeights;  // in pixels, by weight
    double linetypeScale = 1, alternateLinetypeScale = 1;
    std::vector<std::vector<OdGePoint2d>> clipRegion;  // loops, in pixels; none: the whole viewport
    std::optional<OdGiClipBoundary> clipVolume;
    std::vector<OdGiId> frozenLayers;
  };
  Settings settings;

  // What it shows, in this order. The model may be null.
  virtual void add(const OdGiDrawable* drawable, OdGsModel* model) = 0;
  virtual OdGeMatrix3d worldToDeviceMatrix() const = 0;
  virtual OdGiContext* userGiContext() const = 0;
};
using OdGsViewPtr = OdSmartPtr<OdGsView>;

class OdGsDevice : public OdRxObject {
  ODRX_DECLARE(OdGsDevice, OdRxObject)
  virtual OdGiContext* userGiContext() const = 0;
  virtual void setUserGiContext(OdGiContext* context) = 0;

  virtual OdGsViewPtr createView() = 0;  // that isn't on the device yet
  virtual void insertView(int index, OdGsView* view) = 0;
  void addView(OdGsView* view) { insertView(numViews(), view); }
  virtual int numViews() const = 0;
  virtual OdGsView* viewAt(int index) const = 0;

  // Null where it keeps nothing of what it has drawn.
  virtual OdSmartPtr<OdGsModel> createModel() { return nullptr; }
  virtual bool isModelCompatible(const OdGsModel& model) const { return true; }

  // Colours are 0x00BBGGRR.
  virtual void setLogicalPalette(const std::vector<uint32_t>& colors) = 0;
  virtual void setBackgroundColor(uint32_t color) = 0;
  virtual void onSize(const OdGeExtents2d& pixels) = 0;
  virtual OdGeExtents2d getSize() const = 0;
  virtual void invalidate() {}
  virtual void update(OdGeExtents2d* redrawn = nullptr) {}
};
using OdGsDevicePtr = OdSmartPtr<OdGsDevice>;
