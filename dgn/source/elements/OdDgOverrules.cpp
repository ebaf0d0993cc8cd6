#include "dgn/source/elements/OdDgOverrules.h"

#include "dgn/source/elements/OdDgGripPointsPE.h"

ODRX_DEFINE(OdDgDrawableOverrule)
ODRX_DEFINE(OdDgElementOverrule)
ODRX_DEFINE(OdDgGeometryOverrule)
ODRX_DEFINE(OdDgTransformOverrule)
ODRX_DEFINE(OdDgHighlightOverrule)
ODRX_DEFINE(OdDgVisibilityOverrule)
ODRX_DEFINE(OdDgPropertiesOverrule)
ODRX_DEFINE(OdDgElementIntersectionPE)

OdResult OdDgGeometryOverrule::intersectWith(const OdDgGraphicsElement& e,
                                             const OdDgGraphicsElement& other, int how,
                                             OdGePoint3dArray& points,
                                             const OdGePlane* plane) const {
  const auto extension =
      static_cast<OdDgElementIntersectionPE*>(e.isA()->getX(OdDgElementIntersectionPE::rxClass()));
  return extension ? extension->intersectWith(e, other, how, points, plane) : eNotImplementedYet;
}

template <class Kind>
static OdSmartPtr<Kind> who(const OdDgElement& e) {
  return OdRxOverrule::of<Kind>(e);
}

// --- drawing

uint32_t OdDgElement::setAttributes(OdGiSubEntityTraits& traits) const {
  return who<OdDgDrawableOverrule>(*this)->setAttributes(*this, traits);
}

bool OdDgElement::worldDraw(OdGiWorldDraw& draw) const {
  return who<OdDgDrawableOverrule>(*this)->worldDraw(*this, draw);
}

void OdDgElement::viewportDraw(OdGiViewportDraw& draw) const {
  who<OdDgDrawableOverrule>(*this)->viewportDraw(*this, draw);
}

uint32_t OdDgElement::viewportDrawLogicalFlags(OdGiViewportDraw& draw) const {
  return who<OdDgDrawableOverrule>(*this)->viewportDrawLogicalFlags(*this, draw);
}

OdGiDrawable::Type OdDgElement::drawableType() const {
  return who<OdDgDrawableOverrule>(*this)->drawableType(*this);
}

// --- geometry

OdResult OdDgElement::getGeomExtents(OdGeExtents3d& extents) const {
  return who<OdDgGeometryOverrule>(*this)->getGeomExtents(*this, extents);
}

OdResult OdDgElement::getGeomExtentsInPlane(OdDgElementId view, OdGeExtents3d& extents) const {
  if (view.isNull()) return getGeomExtents(extents);
  return who<OdDgGeometryOverrule>(*this)->getGeomExtentsInPlane(*this, view, extents);
}

OdResult OdDgElement::transformBy(const OdGeMatrix3d& m) {
  return who<OdDgTransformOverrule>(*this)->transformBy(*this, m);
}

OdResult OdDgElement::getTransformedCopy(const OdGeMatrix3d& m, OdDgElementPtr& copy) const {
  return who<OdDgTransformOverrule>(*this)->getTransformedCopy(*this, m, copy);
}

bool OdDgElement::transformQuery1() const {
  return who<OdDgTransformOverrule>(*this)->transformQuery1(*this);
}

bool OdDgElement::transformQuery2() const {
  return who<OdDgTransformOverrule>(*this)->transformQuery2(*this);
}

// --- copies

OdDgElementPtr OdDgElement::deepClone(OdDgIdMapping& mapping) {
  return who<OdDgElementOverrule>(*this)->deepClone(*this, mapping);
}

OdDgElementPtr OdDgElement::wblockClone(OdDgIdMapping& mapping) {
  return who<OdDgElementOverrule>(*this)->wblockClone(*this, mapping);
}

// --- editing

OdResult OdDgElement::getOsnapPoints(const OdDgSnap& snap, OdGePoint3dArray& points) const {
  return who<OdDgOsnapOverrule>(*this)->getOsnapPoints(*this, snap, points);
}

OdResult OdDgElement::getOsnapPointsWithTransform(OdDgSnap snap, const OdGeMatrix3d& insertion,
                                                  OdGePoint3dArray& points) const {
  snap.insertion = insertion;
  return getOsnapPoints(snap, points);
}

bool OdDgElement::isContentSnappable() const {
  return who<OdDgOsnapOverrule>(*this)->isContentSnappable(*this);
}

OdResult OdDgElement::getGripData(const OdDgGripView& view, std::vector<OdDgGrip>& grips) const {
  return who<OdDgGripOverrule>(*this)->getGripData(*this, view, grips);
}

OdResult OdDgElement::getGripPoints(OdGePoint3dArray& points) const {
  return who<OdDgGripOverrule>(*this)->getGripPoints(*this, points);
}

OdResult OdDgElement::getStretchPoints(OdGePoint3dArray& points) const {
  return who<OdDgGripOverrule>(*this)->getStretchPoints(*this, points);
}

OdResult OdDgElement::moveGripDataAt(const std::vector<OdRxObjectPtr>& data,
                                     const OdGeVector3d& offset, int flags) {
  return who<OdDgGripOverrule>(*this)->moveGripDataAt(*this, data, offset, flags);
}

OdResult OdDgElement::moveGripPointsAt(const std::vector<int>& indices,
                                       const OdGeVector3d& offset) {
  return who<OdDgGripOverrule>(*this)->moveGripPointsAt(*this, indices, offset);
}

OdResult OdDgElement::moveStretchPointsAt(const std::vector<int>& indices,
                                          const OdGeVector3d& offset) {
  return who<OdDgGripOverrule>(*this)->moveStretchPointsAt(*this, indices, offset);
}

void OdDgElement::gripStatus(int status) const {
  who<OdDgGripOverrule>(*this)->gripStatus(*this, status);
}

void OdDgElement::highlight(bool on, const OdGiPath* part) {
  who<OdDgHighlightOverrule>(*this)->highlight(*this, on, part);
}

// --- what only graphic elements are asked

bool OdDgGraphicsElement::isInvisibleOverridable() const {
  return who<OdDgVisibilityOverrule>(*this)->isInvisible(*this);
}

void OdDgGraphicsElement::setInvisibleOverridable(bool on) {
  prepareWrite();
  who<OdDgVisibilityOverrule>(*this)->setInvisible(*this, on);
  setInvisible(on);
}

OdResult OdDgGraphicsElement::intersectWith(const OdDgGraphicsElement& other, int how,
                                            OdGePoint3dArray& points,
                                            const OdGePlane* plane) const {
  return who<OdDgGeometryOverrule>(*this)->intersectWith(*this, other, how, points, plane);
}

void OdDgGraphicsElement::list() const { who<OdDgPropertiesOverrule>(*this)->list(*this); }
