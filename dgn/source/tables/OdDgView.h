// A view of a model: from where, how much of it, and what of its elements is shown. Its components
// are level masks.
#pragma once

#include <optional>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/tables/OdDgViewGeometry.h"

class OdDgLevelMask;
class OdDgLevelTableRecord;
class OdDgModel;

class OdDgView : public OdDgElement,
                 public OdDgViewAsPerspectiveCamera,
                 public OdDgViewAsOrthography {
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
  ODDG_FLAG(ShowVisibleEdges, flags2_, 0x2000)
  ODDG_FLAG(ShowHiddenEdges, flags2_, 0x4000)
  ODDG_FLAG_INVERTED(ShowTags, flags2_, 0x1000)
  ODDG_FLAG(UseBackgroundColor, flags2_, 0x20000)
  ODDG_FLAG_INVERTED(UseFrontClipping, flags2_, 0x40000)
  ODDG_FLAG_INVERTED(UseBackClipping, flags2_, 0x80000)
  ODDG_FLAG_INVERTED(UseClipVolume, flags2_, 0x100000)
  // These mean nothing to us.
  ODDG_BIT(Flag1Bit0, flags1_, 1u << 0)
  ODDG_BIT(Flag1Bit2, flags1_, 1u << 2)
  ODDG_BIT(Flag1Bit9, flags1_, 1u << 9)
  ODDG_BIT(Flag1Bit11, flags1_, 1u << 11)
  ODDG_BIT(Flag1Bit14, flags1_, 1u << 14)
  ODDG_BIT(Flag1Bit17, flags1_, 1u << 17)
  ODDG_BIT(Flag1Bit18, flags1_, 1u << 18)
  ODDG_BIT(Flag1Bit19, flags1_, 1u << 19)
  ODDG_BIT(Flag1Bit20, flags1_, 1u << 20)
  ODDG_BIT(Flag1Bit30, flags1_, 1u << 30)
  ODDG_BIT(Flag1Bit31, flags1_, 1u << 31)
  ODDG_BIT(Flag2Bit0, flags2_, 1u << 0)
  ODDG_BIT(Flag2Bit1, flags2_, 1u << 1)
  ODDG_BIT(Flag2Bit5, flags2_, 1u << 5)
  ODDG_BIT(Flag2Bit9, flags2_, 1u << 9)
  ODDG_BIT(Flag2Bit10, flags2_, 1u << 10)
  ODDG_BIT(Flag2Bit11, flags2_, 1u << 11)
  ODDG_BIT(Flag2Bit21, flags2_, 1u << 21)
  ODDG_VALUE(uint32_t, Flags1, flags1_)  // all of them at once
  ODDG_VALUE(uint32_t, Flags2, flags2_)
  ODDG_VALUE(uint32_t, BackgroundColor, backgroundColor_)  // 0x00BBGGRR
  int getDisplayMode() const { return int(flags1_ >> 23 & 63); }
  void setDisplayMode(int mode);
  // The view takes over what the style says of edges, shadows and background. Null, like the id of
  // anything else, takes the style away; eWrongDatabase for one of another design.
  OdDgElementId getDisplayStyleId() const;
  void setDisplayStyle(OdDgElementId style);

  void add(OdDgElement* levelMask) { addChildElement(levelMask); }
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }
  // The view's first for the levels of a reference, or else of its own design, where a pushed one
  // comes before it; may be null.
  OdSmartPtr<OdDgLevelMask> findLevelMask(OdDgElementId attachment = {}) const;
  // A view without a mask shows every level.
  bool isLevelVisible(const OdDgLevelTableRecord& level) const;
  // A reference is drawn with a mask of its own.
  void pushLevelMask(OdDgElementId mask) const { pushedMasks_.push_back(mask); }
  void popLevelMask() const {
    if (!pushedMasks_.empty()) pushedMasks_.pop_back();
  }

  // --- where the view stands. Without a word, it is one without a camera that is meant.
  bool getUseCameraFlag() const { return flags1_ & kUseCamera; }
  void setUseCameraFlag(bool on);
  OdDgViewAsPerspectiveCamera& asCamera() { return *this; }
  const OdDgViewAsPerspectiveCamera& asCamera() const { return *this; }
  OdDgViewAsOrthography& asOrthography() { return *this; }
  const OdDgViewAsOrthography& asOrthography() const { return *this; }
  using OdDgViewAsOrthography::getBackClippingDistance;
  using OdDgViewAsOrthography::getExtents;
  using OdDgViewAsOrthography::getFrontClippingDistance;
  using OdDgViewAsOrthography::setBackClippingDistance;
  using OdDgViewAsOrthography::setExtents;
  using OdDgViewAsOrthography::setFrontClippingDistance;
  using OdDgViewAsOrthography::setRotation;
  void fitToModelExtents();  // with a camera or without; nothing changes where there are none

  // The same as a file has it, with a camera or without. The box lies between its origin, a point
  // of the world, and its size. Nothing is checked, and nothing else follows.
  OdGeMatrix3d getRotation() const { return rotation_; }
  OdGePoint3d getOrigin() const { return origin_; }
  OdGeVector3d getDelta() const { return delta_; }
  void setStoredRotation(const OdGeMatrix3d& rotation) { store(rotation_, rotation); }
  void setOrigin(const OdGePoint3d& origin) { store(origin_, origin); }
  void setDelta(const OdGeVector3d& delta) { store(delta_, delta); }

  struct Window {  // in pixels, which count downwards
    uint16_t left, bottom, right, top;
  };
  ODDG_VALUE(Window, WindowRectangle, window_)
  // In parts of the screen; eInvalidInput for an empty one or one beyond it.
  void setNormalizedWindowRectangle(const OdGeExtents2d& r);

  // The element that clips what the view shows; null for none.
  OdDgElementId getDependencyElementId() const { return dependency(kClipVolume); }
  OdDgElementId getSecondDependencyElementId() const { return dependency(kClipMask); }
  OdDgElementId getClipElementId() const {  // while it is in use
    return getUseClipVolumeFlag() ? getDependencyElementId() : OdDgElementId();
  }

  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  void placeIn(OdDgElement* owner) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;
  void remapXAttributeIds(OdDgIdMapping& mapping) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;

 private:
  friend class OdDgViewAsPerspectiveCamera;
  friend class OdDgViewAsOrthography;
  static constexpr uint32_t kUseCamera = 1 << 22;
  enum Dependency : uint16_t { kClipVolume = 2, kClipMask = 11 };
  template <class T>
  void store(T& member, const T& value) {
    prepareWrite();
    member = value;
    camera_.reset();
  }
  Camera deriveCamera() const;
  void storeCamera(const Camera& camera);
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
  Window window_{0, 768, 1024, 0};
  uint32_t flags1_ = 0x0005B278, flags2_ = 0x000C0000;
  uint32_t modelNumber_ = 0, backgroundColor_ = 0, words240_[7] = {};
  std::optional<Camera> camera_;  // as it was set: the stored form can't hold all of them
  mutable std::vector<OdDgElementId> pushedMasks_;
};
using OdDgViewPtr = OdSmartPtr<OdDgView>;
