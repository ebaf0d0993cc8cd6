// Cylinders and cones with flat ends.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgCone : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgCone, OdDgGraphicsElement, OdDgType::kCone, 0)
  OdDgCone() { set3dElement(true); }
  // Of the circles at the ends. Radii may be negative.
  ODDG_VALUE(OdGePoint3d, Center1, center1_)
  ODDG_VALUE(OdGePoint3d, Center2, center2_)
  ODDG_VALUE(double, Radius1, radius1_)
  ODDG_VALUE(double, Radius2, radius2_)
  ODDG_VALUE(OdGeQuaternion, Rotation, rotation_)  // turns the Z axis into the cone's
  bool isCapped() const { return !(flags_ & kOpen); }
  void setCapped(bool on);
  int getConeType() const { return flags_ & 7; }  // carried
  void setConeType(int type) { prepareWrite(), flags_ = uint16_t((flags_ & ~7) | (type & 7)); }

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;  // circles and four lines
  OdDgElementPtr convertTo(bool is3d) const override;  // a cell in 2D, with two of the lines
  std::optional<OdGePoint3d> referencePoint() const override { return lowestCorner(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  bool getElementNormal(OdGeVector3d& normal) const override { return normal = axis(), true; }

 private:
  static constexpr uint16_t kOpen = 0x8000;
  OdGeVector3d axis() const { return rotateVectorByQuaternion(rotation_, OdGeVector3d::kZAxis); }

  uint16_t flags_ = 0, words_[3] = {};
  OdGeQuaternion rotation_{-1, 0, 0, 0};
  OdGePoint3d center1_, center2_;
  double radius1_ = 0, radius2_ = 0;
};
