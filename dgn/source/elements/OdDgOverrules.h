// Programs may answer for elements: OdRxOverrule::add(OdDgLine::rxClass(), overrule) with an object
// of a class derived from one of these. What it doesn't override the element answers itself. Those
// for grips and snap points are in OdDgGripPointsPE.h.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "kit/runtime/OdRxOverrule.h"

// Holds the default answers that programs can replace, grouped by drawing, life cycle, geometry,
// transformation, highlighting, visibility and listing. The public methods of an element call an
// overrule, and most defaults here lead on to the element's own implementation. A derived overrule
// can call its base method to get that answer and add to it. Calling the public method of the same
// element instead would lead back to the overrule without end.
class OdDgDrawableOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgDrawableOverrule, OdRxOverrule)
  virtual uint32_t setAttributes(const OdDgElement& e, OdGiSubEntityTraits& traits) const {
    return e.setAttributesOwn(traits);
  }
  virtual bool worldDraw(const OdDgElement& e, OdGiWorldDraw& draw) const {
    return e.worldDrawOwn(draw);
  }
  virtual void viewportDraw(const OdDgElement& e, OdGiViewportDraw& draw) const {
    e.viewportDrawOwn(draw);
  }
  virtual uint32_t viewportDrawLogicalFlags(const OdDgElement& e, OdGiViewportDraw& draw) const {
    return e.viewportDrawLogicalFlagsOwn(draw);
  }
  virtual OdGiDrawable::Type drawableType(const OdDgElement& e) const {
    return e.drawableTypeOwn();
  }
};

// Covers opening, erasing, closing and cloning. An override that replaces erase or close without
// calling the base method also leaves out the element's onErase or onClose.
class OdDgElementOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgElementOverrule, OdRxOverrule)
  // Anything but eOk refuses.
  virtual OdResult open(OdDgElement& e, OdDgOpenMode mode) const { return e.openHookOwn(mode); }
  virtual OdResult erase(OdDgElement& e, bool erasing) const { return e.onErase(erasing); }
  virtual void close(OdDgElement& e) const { e.onClose(); }
  // The element isn't const here, unlike in the queries, so cloning may change the source as well
  // as the mapping.
  virtual OdDgElementPtr deepClone(OdDgElement& e, OdDgIdMapping& mapping) const {
    return e.deepCloneOwn(mapping);
  }
  virtual OdDgElementPtr wblockClone(OdDgElement& e, OdDgIdMapping& mapping) const {
    return e.wblockCloneOwn(mapping);
  }
};

// The extents come from the element itself, but intersections go on to an extension attached to
// its class.
class OdDgGeometryOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgGeometryOverrule, OdRxOverrule)
  virtual OdResult getGeomExtents(const OdDgElement& e, OdGeExtents3d& extents) const {
    return e.getGeomExtentsOwn(extents);
  }
  virtual OdResult getGeomExtentsInPlane(const OdDgElement& e, OdDgElementId view,
                                         OdGeExtents3d& extents) const {
    return e.getGeomExtentsInPlaneOwn(view, extents);
  }
  virtual OdResult intersectWith(const OdDgGraphicsElement& e, const OdDgGraphicsElement& other,
                                 int how, OdGePoint3dArray& points, const OdGePlane* plane) const;
};

// Attached to classes whose elements can tell where they meet others.
class OdDgElementIntersectionPE : public OdRxObject {
  ODRX_DECLARE(OdDgElementIntersectionPE, OdRxObject)
  virtual OdResult intersectWith(const OdDgGraphicsElement& e, const OdDgGraphicsElement& other,
                                 int how, OdGePoint3dArray& points, const OdGePlane* plane) const {
    // An attached extension that doesn't override this gives the same result as a class without
    // any.
    return eNotImplementedYet;
  }
};

// transformBy changes the element in place, while getTransformedCopy and explode take it as const
// and give their results through the last argument.
class OdDgTransformOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgTransformOverrule, OdRxOverrule)
  virtual OdResult transformBy(OdDgElement& e, const OdGeMatrix3d& m) const {
    // Goes through transformWithAttachments rather than a plain Own method, so an override that
    // doesn't call the base has to deal with what is attached as well.
    return e.transformWithAttachments(m);
  }
  virtual OdResult getTransformedCopy(const OdDgElement& e, const OdGeMatrix3d& m,
                                      OdDgElementPtr& copy) const {
    return e.getTransformedCopyOwn(m, copy);
  }
  virtual OdResult explode(const OdDgElement& e, std::vector<OdDgElementPtr>& into) const {
    return e.explodeOwn(into);
  }
  virtual bool transformQuery1(const OdDgElement& e) const { return true; }
  virtual bool transformQuery2(const OdDgElement& e) const { return false; }
};

class OdDgHighlightOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgHighlightOverrule, OdRxOverrule)
  virtual void highlight(OdDgElement& e, bool on, const OdGiPath* part) const {
    // The part is a pointer and is handed on unchecked, so the element's own method has to deal
    // with whatever path it gets.
    e.highlightOwn(on, part);
  }
};

class OdDgVisibilityOverrule : public OdRxOverrule {
  // Reads the stored bit through getInvisible, which asks no overrule; isInvisibleOverridable
  // would come back here.
  ODRX_DECLARE(OdDgVisibilityOverrule, OdRxOverrule)
  virtual bool isInvisible(const OdDgGraphicsElement& e) const { return e.getInvisible(); }
  virtual void setInvisible(OdDgGraphicsElement& e, bool on) const {}  // told before it happens
};

class OdDgPropertiesOverrule : public OdRxOverrule {
  ODRX_DECLARE(OdDgPropertiesOverrule, OdRxOverrule)
  virtual void list(const OdDgGraphicsElement& e) const {}  // elements list nothing themselves
};
