// Surfaces that run from profile to profile, and solids, which end in flat caps besides.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"

class OdDgSurfaceOrSolid : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgSurfaceOrSolid, OdDgGraphicsElement)
  OdDgSurfaceOrSolid() {
    makeComplex();
    set3dElement(true);
  }
  ODDG_VALUE(uint16_t, Type, type_)  // carried
  // Of a profile; complex ones count with their components.
  int getBoundaryElementCount() const;
  void setBoundaryElementCount(int count) {
    prepareWrite();
    boundaryCount_ = count;
  }
  static int countOf(const OdDgElement& component);  // in that number
  // Profiles and rules; see SurfaceOrSolidGeometry.
  std::vector<OdDgGraphicsElementPtr> graphicComponents() const;

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  OdDgElementPtr convertTo(bool is3d) const override;  // a cell in 2D
  std::optional<OdGePoint3d> referencePoint() const override { return lowestCorner(); }
  // Its curves alone when the components don't fit together.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  virtual bool hasCaps() const { return false; }

  int boundaryCount_ = 0;  // 0: not told
  uint16_t type_ = 0, words_[3] = {};
};

class OdDgSurface : public OdDgSurfaceOrSolid {
  ODDG_ELEMENT(OdDgSurface, OdDgSurfaceOrSolid, OdDgType::kSurface, 0)
};

class OdDgSolid : public OdDgSurfaceOrSolid {
  ODDG_ELEMENT(OdDgSolid, OdDgSurfaceOrSolid, OdDgType::kSolid, 0)
  uint32_t setAttributesOwn(
      OdGiSubEntityTraits& traits) const override;  // colour of its first curve

 private:
  bool hasCaps() const override { return true; }
};
