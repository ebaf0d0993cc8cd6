// A window on a sheet through which the model is seen.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbViewSettings.h"

class OdDbViewport : public OdDbEntity, public OdDbViewSettings {
  ODDB_DECLARE(OdDbViewport, OdDbEntity)
  enum Status {
    kPerspective = 1,
    kFrontClip = 2,
    kBackClip = 4,
    kUcsFollow = 8,
    kFrontClipNotAtEye = 0x10,
    kUcsIconVisible = 0x20,
    kUcsIconAtOrigin = 0x40,
    kFastZoom = 0x80,
    kSnap = 0x100,
    kGrid = 0x200,
    kIsometricSnap = 0x400,
    kHidePlot = 0x800,
    kLocked = 0x4000,
    kNonRectClip = 0x10000,
    kOff = 0x20000
  };
  int number() const { return number_; }  // 1 is the sheet itself, 0 not shown
  void setNumber(int n) { number_ = n; }
  const OdGePoint3d& centerPoint() const { return center_; }
  void setCenterPoint(const OdGePoint3d& p) { center_ = p; }
  // On the sheet; both raise eInvalidInput below 1e-50.
  double width() const { return width_; }
  void setWidth(double width);
  double height() const { return height_; }
  void setHeight(double height);
  void setViewHeight(double height) { viewHeight_ = height; }
  double customScale() const { return viewHeight_ != 0 ? height_ / viewHeight_ : 1; }
  void setCustomScale(double scale);  // of the height as it is now; eInvalidInput up to 1e-10
  const OdGePoint2d& viewCenter() const { return viewCenter_; }
  void setViewCenter(const OdGePoint2d& p) { viewCenter_ = p; }
  const OdGePoint3d& viewTarget() const { return target_; }
  void setViewTarget(const OdGePoint3d& p) { target_ = p; }
  const OdGeVector3d& viewDirection() const { return direction_; }
  bool isOn() const { return !(status & kOff); }
  void setOn(bool on) { status = on ? status & ~kOff : status | kOff; }
  OdDbObjectId nonRectClipEntityId() const { return clip_; }
  void setNonRectClipEntityId(OdDbObjectId id);
  // From the model to the sheet.
  OdGeMatrix3d modelToPaper() const;

  int status = kUcsIconVisible | kFastZoom;
  double snapAngle = 0;
  OdGePoint2d snapBase, snapIncrements{0.5, 0.5}, gridIncrements{0.5, 0.5};
  int circleSides = 100, gridMajor = 5, shadePlot = 0;
  std::vector<OdDbObjectId> frozenLayers;
  OdString styleSheet;
  bool ucsPerViewport = true, ucsAtOrigin = false;
  OdDbObjectId shadePlotObject;

  // Before 2004 drawings describe each viewport once more.
  void setEntityHeader(OdDbObjectId id) { entityHeader_ = id; }

  void fields(OdDbFields& f) override;
  void afterLoad() override;
  OdResBufPtr xDataToSave(OdDb::DwgVersion version) const override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;

 private:
  void viewFields(OdDbFields& f);
  // Before 2000 the view was extended data: one list of values in a fixed order.
  template <class Visitor>
  void visitOldView(Visitor&& v);
  void takeOldView();

  OdGePoint3d center_, target_;
  OdGeVector3d direction_{0, 0, 1};
  double width_ = 0, height_ = 0, viewHeight_ = 1, twist_ = 0;
  OdGePoint2d viewCenter_;
  int number_ = 0;
  int order_ = 1;  // in which viewports are redrawn
  OdDbObjectId clip_, entityHeader_;
};
