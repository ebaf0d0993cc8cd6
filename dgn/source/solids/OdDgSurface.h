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
  void setBoundaryElementCount(int count) { prepareWrite(), boundaryCount_ = count; }

  // One profile, with the curves that lead to it. The components' classes tell what they are:
  // profiles have 0 to 2, rules 4 or 6. Where files have other classes, the order of the components
  // tells it. Raises eInvalidInput or eIllegalEntityType for components that are no surface.
  struct BoundaryGroup {
    std::vector<OdDgGraphicsElementPtr> boundaries, rules;
  };
  std::vector<BoundaryGroup> collectBoundaryGroups() const;

  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;
  OdDgElementPtr convertTo(bool is3d) const override;  // a cell in 2D
  // Its curves alone when the components don't fit together.
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  virtual bool hasCaps() const { return false; }
  std::vector<OdDgGraphicsElementPtr> graphicComponents() const;
  std::vector<bool> rules(const std::vector<OdDgGraphicsElementPtr>& parts) const;
  int boundaryCount() const;
  bool drawSections(OdGiWorldDraw& draw) const;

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
