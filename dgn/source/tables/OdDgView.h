// A view of a model: from where, how much of it, and what of its elements is shown. Its components
// are level masks.
#pragma once

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgAccessors.h"

class OdDgLevelTableRecord;
class OdDgModel;

class OdDgView : public OdDgElement {
  ODDG_ELEMENT(OdDgView, OdDgElement, OdDgType::kView, 0)
  OdDgView();

  static constexpr uint16_t kNoIndex = 0xFFFF;
  static constexpr uint32_t kNoModel = 0xFFFFFFFF;

  OdString getName() const { return getStringLinkage(1); }
  ODDG_VALUE(uint16_t, Index, index_)  // 0 to 7 in a view group
  ODDG_VALUE(uint32_t, ModelNumber, modelNumber_)
  OdDgElementId getModelId() const;
  ODDG_FLAG(IsNamed, flags2_, 0x8000)  // not part of a view group

  bool getVisibleFlag() const { return flags1_ & 0x80; }  // the view is open
  void setVisibleFlag(bool on);

  // --- what is shown, and how
  ODDG_FLAG(HideText, flags1_, 0x2)
  ODDG_FLAG(ShowLineWeights, flags1_, 0x8)
  ODDG_FLAG(ShowPatterns, flags1_, 0x10)
  ODDG_FLAG(ShowTextNodes, flags1_, 0x20)
  ODDG_FLAG(ShowDataFields, flags1_, 0x40)
  ODDG_FLAG(LevelSymbology, flags1_, 0x400)
  ODDG_FLAG(ShowConstructions, flags1_, 0x1000)
  ODDG_FLAG(ShowDimensions, flags1_, 0x2000)
  ODDG_FLAG(ShowFills, flags1_, 0x10000)
  ODDG_FLAG(ShowBackground, flags1_, 0x20000000)
  ODDG_FLAG(ShowShadows, flags2_, 0x8)
  ODDG_FLAG(ShowImageMaps, flags2_, 0x10)
  ODDG_FLAG(ShowTransparency, flags2_, 0x40)
  ODDG_FLAG(SolidLineStyles, flags2_, 0x100)  // beyond the built-in ones
  ODDG_FLAG_INVERTED(ShowTags, flags2_, 0x1000)
  ODDG_FLAG(UseBackgroundColor, flags2_, 0x20000)
  ODDG_FLAG_INVERTED(UseFrontClipping, flags2_, 0x40000)
  ODDG_FLAG_INVERTED(UseBackClipping, flags2_, 0x80000)
  ODDG_FLAG_INVERTED(UseClipVolume, flags2_, 0x100000)
  // All of them, with those that are only carried, and each by its number.
  ODDG_VALUE(uint32_t, Flags1, flags1_)
  ODDG_VALUE(uint32_t, Flags2, flags2_)
  bool getFlag1Bit(int bit) const { return flags1_ >> bit & 1; }
  bool getFlag2Bit(int bit) const { return flags2_ >> bit & 1; }
  void setFlag1Bit(int bit, bool on) { setFlags1((flags1_ & ~(1u << bit)) | uint32_t(on) << bit); }
  void setFlag2Bit(int bit, bool on) { setFlags2((flags2_ & ~(1u << bit)) | uint32_t(on) << bit); }
  ODDG_VALUE(uint32_t, BackgroundColor, backgroundColor_)  // 0x00BBGGRR
  int getDisplayMode() const { return int(flags1_ >> 23 & 63); }
  void setDisplayMode(int mode);
  // By its entry id. The view takes over what the style says of edges, shadows and background.
  static constexpr uint32_t kNoDisplayStyle = 0xFFFFFFFF;
  uint32_t getDisplayStyleNumber() const;
  void setDisplayStyle(uint32_t entryId);

  // By the pushed mask or the view's first one. A view without masks shows every level.
  bool isLevelVisible(const OdDgLevelTableRecord& level) const;
  // A reference is drawn with a mask of its own.
  void pushLevelMask(OdDgElementId mask) const { pushedMasks_.push_back(mask); }
  void popLevelMask() const {
    if (!pushedMasks_.empty()) pushedMasks_.pop_back();
  }

  // --- where the view stands. View coordinates are world coordinates turned by the rotation; the
  // box lies between its origin and its size.
  ODDG_VALUE(OdGeMatrix3d, Rotation, rotation_)
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  ODDG_VALUE(OdGeVector3d, Delta, delta_)
  ODDG_VALUE(OdGePoint3d, CameraPosition, eye_)
  double getLensAngle() const { return lensAngle_; }
  void setLensAngle(double angle);  // eInvalidInput for none
  ODDG_VALUE(double, FocalLength, focalLength_)
  bool getUseCameraFlag() const { return getFlag1Bit(kCameraBit); }
  void setUseCameraFlag(bool on);

  // Without a camera, else eNotApplicable: a box in view coordinates, and the same view of the
  // world from another side.
  OdGeExtents3d getExtents() const;
  void setExtents(const OdGeExtents3d& box);
  void turnTo(
      const OdGeMatrix3d& rotation);  // about the world's origin; eInvalidInput for skewed axes
  double getBackClippingDistance() const;  // from the camera position
  double getFrontClippingDistance() const;
  void setBackClippingDistance(double distance);
  void setFrontClippingDistance(double distance);

  // What a camera sees, derived from the box and the eye, and stored back into them. eNotApplicable
  // for a view without one, eInvalidInput for skewed axes or extents that are upside down.
  struct Camera {
    OdGePoint3d position;
    OdGeMatrix3d rotation;
    double focalLength = 1, lensAngle = 0;
    OdGeExtents2d extents;
    double frontClip = 0, backClip = 1;
  };
  Camera getCamera() const;
  void setCamera(const Camera& camera);
  void fitToModelExtents();  // with a camera or without; nothing changes where there are none

  struct Window {
    uint16_t left, top, right, bottom;
  };
  ODDG_VALUE(Window, WindowRectangle, window_)
  // In parts of the screen; eInvalidInput for an empty one or one beyond it.
  const OdGeExtents2d& getNormalizedWindowRectangle() const { return normalizedWindow_; }
  void setNormalizedWindowRectangle(const OdGeExtents2d& r);

  // The element that clips what the view shows; null for none.
  OdDgElementId getDependencyElementId() const { return dependency(2); }
  OdDgElementId getSecondDependencyElementId() const { return dependency(11); }
  OdDgElementId getClipElementId() const {  // while it is in use
    return getUseClipVolumeFlag() ? getDependencyElementId() : OdDgElementId();
  }

  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override { return kIsContainer; }
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;
  void remapXAttributeIds(OdDgIdMapping& mapping) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;

 private:
  static constexpr int kCameraBit = 22;
  OdDgElementId dependency(uint16_t applicationValue) const;
  void checkCamera(bool wanted) const;
  OdGeExtents3d box() const;
  void setBox(const OdGeExtents3d& box);
  // Of the box's back and front from the eye.
  double back() const { return (rotation_ * eye_).z - box().min.z; }
  double front() const { return (rotation_ * eye_).z - box().max.z; }

  uint32_t word0_ = 0, word220_ = 0;
  uint16_t word224_ = 0, viewOn_ = 0, index_ = 0, word230_ = 0;
  OdGeMatrix3d rotation_;
  OdGeExtents2d normalizedWindow_{{0, 0}, {1, 1}};
  OdGePoint3d origin_, eye_;
  OdGeVector3d delta_{10000000, 10000000, 0};
  double lensAngle_ = 0, focalLength_ = 1, length196_ = 100000;
  Window window_{0, 0, 1024, 768};
  uint32_t flags1_ = 0x0005B278, flags2_ = 0x000C0000;
  uint32_t modelNumber_ = 0, backgroundColor_ = 0, words240_[7] = {};
  mutable std::vector<OdDgElementId> pushedMasks_;
};
using OdDgViewPtr = OdSmartPtr<OdDgView>;
