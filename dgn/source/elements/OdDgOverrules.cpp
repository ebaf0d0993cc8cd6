/*
 * Routes the public queries of elements to the overrule that applies to them. Each call asks
 * OdRxOverrule::of for an object of the fitting overrule class and hands it the element; unless a
 * program has overridden the method, that object generally calls back the element's own version,
 * whose name often ends in Own. Callers should use the public methods, since the own versions pass
 * programs by.
 */
#include "dgn/source/elements/OdDgOverrules.h"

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
  // The extension is looked up from the element's actual class, and its key is the class that the
  // cast names. The other element's class isn't asked.
  const auto extension =
      static_cast<OdDgElementIntersectionPE*>(e.isA()->getX(OdDgElementIntersectionPE::rxClass()));
  return extension ? extension->intersectWith(e, other, how, points, plane) : eNotImplementedYet;
}

// --- drawing

uint32_t OdDgElement::setAttributes(OdGiSubEntityTraits& traits) const {
  return OdRxOverrule::of<OdDgDrawableOverrule>(*this)->setAttributes(*this, traits);
}

bool OdDgElement::worldDraw(OdGiWorldDraw& draw) const {
  return OdRxOverrule::of<OdDgDrawableOverrule>(*this)->worldDraw(*this, draw);
}

void OdDgElement::viewportDraw(OdGiViewportDraw& draw) const {
  OdRxOverrule::of<OdDgDrawableOverrule>(*this)->viewportDraw(*this, draw);
}

uint32_t OdDgElement::viewportDrawLogicalFlags(OdGiViewportDraw& draw) const {
  return OdRxOverrule::of<OdDgDrawableOverrule>(*this)->viewportDrawLogicalFlags(*this, draw);
}

OdGiDrawable::Type OdDgElement::drawableType() const {
  return OdRxOverrule::of<OdDgDrawableOverrule>(*this)->drawableType(*this);
}

// --- geometry

OdResult OdDgElement::getGeomExtents(OdGeExtents3d& extents) const {
  return OdRxOverrule::of<OdDgGeometryOverrule>(*this)->getGeomExtents(*this, extents);
}

OdResult OdDgElement::getGeomExtentsInPlane(OdDgElementId view, OdGeExtents3d& extents) const {
  // Without a view the general query answers, with its own overrule method; an overrule of
  // getGeomExtentsInPlane isn't asked then.
  if (view.isNull()) return getGeomExtents(extents);
  return OdRxOverrule::of<OdDgGeometryOverrule>(*this)->getGeomExtentsInPlane(*this, view, extents);
}

OdResult OdDgElement::transformBy(const OdGeMatrix3d& m) {
  return OdRxOverrule::of<OdDgTransformOverrule>(*this)->transformBy(*this, m);
}

OdResult OdDgElement::getTransformedCopy(const OdGeMatrix3d& m, OdDgElementPtr& copy) const {
  return OdRxOverrule::of<OdDgTransformOverrule>(*this)->getTransformedCopy(*this, m, copy);
}

// --- what only graphic elements are asked

bool OdDgGraphicsElement::isInvisibleOverridable() const {
  // getInvisible reads the stored bit directly, whereas this answer may differ from it.
  return OdRxOverrule::of<OdDgVisibilityOverrule>(*this)->isInvisible(*this);
}

void OdDgGraphicsElement::setInvisibleOverridable(bool on) {
  prepareWrite();
  // The overrule is told while the element still has its former state. The bit is stored
  // afterwards in any case, so an overrule can't prevent the change by doing nothing.
  OdRxOverrule::of<OdDgVisibilityOverrule>(*this)->setInvisible(*this, on);
  setInvisible(on);
}

OdResult OdDgGraphicsElement::intersectWith(const OdDgGraphicsElement& other, int how,
                                            OdGePoint3dArray& points,
                                            const OdGePlane* plane) const {
  // The overrule is chosen by this element, not by the other one, so swapping the two may give
  // another answer.
  return OdRxOverrule::of<OdDgGeometryOverrule>(*this)->intersectWith(*this, other, how, points,
                                                                      plane);
}

void OdDgGraphicsElement::list() const {
  OdRxOverrule::of<OdDgPropertiesOverrule>(*this)->list(*this);
}
