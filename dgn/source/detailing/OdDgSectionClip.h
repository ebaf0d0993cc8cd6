// The box that a section cuts out of a design. It stands on a line from the origin along the X axis
// of its rotation; front and back lie along Y, top and bottom along -Z. It shows its outline in
// plan.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgSectionClip : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgSectionClip, OdDgGraphicsElement, OdDgType::kExtendedGraphics,
               OdDgKind::kSectionClip)
  OdDgSectionClip();

  OdString getName() const { return getStringLinkage(kNameId); }
  void setName(const OdString& name) { setStringLinkage(kNameId, name); }
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  ODDG_VALUE(OdGeMatrix3d, Rotation, rotation_)
  ODDG_VALUE(double, Width, width_)
  ODDG_VALUE(double, BackDepth, backDepth_)
  ODDG_VALUE(double, FrontDepth, frontDepth_)
  ODDG_VALUE(double, TopDepth, topDepth_)
  ODDG_VALUE(double, BottomDepth, bottomDepth_)
  ODDG_BIT(CropLeft, flags_, 0x1)
  ODDG_BIT(CropRight, flags_, 0x2)
  ODDG_BIT(CropTop, flags_, 0x4)
  ODDG_BIT(CropBottom, flags_, 0x8)
  ODDG_BIT(CropBack, flags_, 0x10)
  ODDG_BIT(CropFront, flags_, 0x20)
  ODDG_BIT(Flag6, flags_, 0x40)
  // Along Z. In real designs both depths often have one sign, with the line between the two faces.
  double getBottomPosition() const {
    return topDepth_ * bottomDepth_ > 0 ? bottomDepth_ : -bottomDepth_;
  }
  // The corners of the top, then those of the bottom: each from the front left, along the front.
  OdGePoint3dArray getVolumeCorners() const;

  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override { f.rest(record_); }
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  bool is3dForm() const override { return true; }

 private:
  static constexpr uint32_t kNameId = 50;
  static constexpr int kFlagCount = 7;
  OdGePoint3dArray outline() const;
  void storeData();
  void storeLine();

  OdGePoint3d origin_;
  OdGeMatrix3d rotation_;
  double width_ = 0, backDepth_ = 0, frontDepth_ = 0, topDepth_ = 0, bottomDepth_ = 0;
  uint32_t flags_ = 0;
  std::vector<uint8_t> record_ = std::vector<uint8_t>(8);  // carried
};
