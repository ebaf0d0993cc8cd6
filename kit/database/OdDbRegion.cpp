// Regions that are made here have no modeler data: they keep the curve around them.
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/geometry/OdGePlane.h"
#include "kit/modeler/OdModelerBody.h"

namespace {

// False for curves that are open, bent out of any plane, or without an area.
bool findPlaneInside(const OdGeCurve3d& curve, OdGePlane& plane) {
  // Judges the curve by points sampled along it. The tolerance grows with the largest coordinate
  // but never falls below that for 1, so a curve out at 5000 is allowed 5000 times kGeTol, where
  // rounding is coarser too.
  OdGePoint3dArray points;
  curve.samplePoints(0, points);
  double size = 1;
  for (const OdGePoint3d& p : points)
    size = std::max({size, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
  return curve.isClosed(kGeTol * size) && plane.fit(points, kGeTol * size) == OdGePlane::kFitted;
}

}  // namespace

// All or nothing: the regions gather in a list of their own and are handed over only when each
// curve has passed. One null, open or unsuitable curve leaves the caller's list as it was; no
// curves at all give eOk.
OdResult OdDbRegion::createFromCurves(const std::vector<const OdDbCurve*>& curves,
                                      std::vector<OdSmartPtr<OdDbRegion>>& regions) {
  std::vector<OdSmartPtr<OdDbRegion>> made;
  try {
    for (const OdDbCurve* curve : curves) {
      const std::unique_ptr<OdGeCurve3d> shape =
          curve && !curve->subObjects() ? curve->getGeCurve() : nullptr;
      OdGePlane plane;
      if (!shape || !findPlaneInside(*shape, plane)) return eInvalidInput;
      made.push_back(odNew<OdDbRegion>());
      made.back()->setPropertiesFrom(curve);
      made.back()->outline_ = curve->clone();
    }
  } catch (const OdError& e) {
    return e.code();
  }
  regions.insert(regions.end(), made.begin(), made.end());
  return eOk;
}

OdGeVector3d OdDbRegion::normal() const {
  return outline_ ? outline_->normal() : OdGeVector3d::kZAxis;
}

// A region with an outline goes into the file as its curve, so the class named here must match
// what fields() writes.
const OdRxClass* OdDbRegion::saveAs(const OdDbFields& f) const {
  return outline_ ? outline_->saveAs(f) : isA();
}

void OdDbRegion::fields(OdDbFields& f) {
  if (outline_)
    outline_->fields(f);
  else
    bodyFields(f);
}

OdResult OdDbRegion::getGeomExtents(OdGeExtents3d& e) const {
  return outline_ ? outline_->getGeomExtents(e) : OdDbModelerGeometry::getGeomExtents(e);
}

OdResult OdDbRegion::transformBy(const OdGeMatrix3d& m) {
  if (!outline_) return eNotApplicable;
  // Works on a copy, so a transformation that fails leaves the outline untouched.
  const OdDbEntityPtr moved = outline_->getTransformedCopy(m);
  if (!moved) return eDegenerateGeometry;
  outline_ = moved;
  return eOk;
}

OdResult OdDbRegion::explode(std::vector<OdDbEntityPtr>& into) const {
  // Collected apart, so that an error halfway adds nothing to the caller's list.
  std::vector<OdDbEntityPtr> curves;
  try {
    if (outline_)
      curves.push_back(outline_->clone());
    else
      for (const OdGeCurve3dPtr& edge : OdModelerBody(body()).edges())
        curves.push_back(odDbCurveOf(*edge));
  } catch (const OdError&) {
    return eCannotExplodeEntity;
  }
  for (const OdDbEntityPtr& curve : curves) {
    // Edges without a matching curve are passed over rather than failing the whole.
    if (!curve) continue;
    curve->setPropertiesFrom(this);
    into.push_back(curve);
  }
  return eOk;
}
