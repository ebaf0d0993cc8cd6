/*
 * Changes a design's view through its ViewParameters. The setters for corners, camera and display
 * style hand an edit to change(), which reads the full set, lets the edit alter it and writes the
 * set back, so values the edit leaves alone go back as they were read. The two clipping flags
 * bypass this and are set on the element itself.
 */
#include "dgn/source/db/gs/OdDgAbstractViewPE.h"

#include "dgn/source/db/OdDgWriteAccess.h"

ODRX_DEFINE(OdDgAbstractViewPE)

void OdDgAbstractViewPE::change(View& view, const std::function<void(ViewParameters&)>& edit) {
  const OdDgViewPtr element = own(view);
  // Has to live until the parameters are applied, since the caller may have opened the view just
  // for read.
  const OdDgWriteAccess access(*element);
  element->prepareWrite();
  ViewParameters p = getViewParameters(*element);
  edit(p);
  applyViewParameters(*element, p);
}

void OdDgAbstractViewPE::setViewportCorners(View& view, const OdGePoint2d& lowerLeft,
                                            const OdGePoint2d& upperRight) const {
  change(view, [&](ViewParameters& p) {
    p.lowerLeftCorner = lowerLeft;
    p.upperRightCorner = upperRight;
  });
}

void OdDgAbstractViewPE::setView(View& view, const OdGePoint3d& target,
                                 const OdGeVector3d& direction, const OdGeVector3d& upVector,
                                 double fieldWidth, double fieldHeight, bool isPerspective,
                                 const OdGeVector2d& viewOffset) const {
  change(view, [&](ViewParameters& p) {
    p.target = target;
    // The eye is put one unit from the target however long the direction is: target (1, 2, 3) with
    // direction (0, 0, 5) gives position (1, 2, 4).
    p.position = target + direction.normal();
    p.direction = direction;
    p.upVector = upVector;
    p.fieldWidth = fieldWidth;
    p.fieldHeight = fieldHeight;
    p.isPerspective = isPerspective;
    p.viewOffset = viewOffset;
  });
}

void OdDgAbstractViewPE::setFrontClipped(View& view, bool on) const {
  const OdDgWriteAccess access(*own(view));
  own(view)->setUseFrontClippingFlag(on);
}

void OdDgAbstractViewPE::setBackClipped(View& view, bool on) const {
  const OdDgWriteAccess access(*own(view));
  own(view)->setUseBackClippingFlag(on);
}

OdGiId OdDgAbstractViewPE::sameDatabaseId(const View& view, OdGiId id) const {
  // A null id ends the test before its database is asked for; an id of another database comes back
  // as null too.
  return id && OdDgElementId::from(id).database() == own(view)->database() ? id : nullptr;
}

OdGiId OdDgAbstractViewPE::displayStyle(const View& view) const {
  return own(view)->getDisplayStyleId();
}

void OdDgAbstractViewPE::setDisplayStyle(View& view, OdGiId id) const {
  set(view, &ViewParameters::displayStyle, OdDgElementId::from(id));
}
