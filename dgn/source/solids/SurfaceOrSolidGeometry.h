// The components of a surface or solid, read as profiles and the rules that join them. Their
// classes tell what they are: profiles have 0 to 2, rules 4 or 6. Where files have other classes,
// the order of the components tells it.
#pragma once

#include "dgn/source/solids/OdDgSurface.h"

// One profile, with the curves that lead to it.
struct BoundaryGroup {
  std::vector<OdDgGraphicsElementPtr> boundaries, rules;
};

class SurfaceOrSolidGeometry {
 public:
  SurfaceOrSolidGeometry() = default;
  explicit SurfaceOrSolidGeometry(const OdDgElement& element) { setElement(element); }
  void setElement(const OdDgElement& element);  // eInvalidInput for one of another kind

  // Both raise eInvalidInput or eIllegalEntityType for components that are no surface.
  enum Role { kBoundary = 0, kRule = 4 };
  std::vector<Role> computeChildRoles() const;
  std::vector<BoundaryGroup> collectBoundaryGroups() const;

 private:
  std::vector<OdDgGraphicsElementPtr> parts_;
  int boundaryElementCount_ = 0;
};
