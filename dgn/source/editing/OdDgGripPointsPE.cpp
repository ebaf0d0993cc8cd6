/*
 * Answers questions about grips and snap points by passing each one along a short chain of
 * objects. An overrule that leaves a question alone hands it to the OdDgGripPointsPE found on the
 * element's class, and that extension has no next one, so its own base methods end the chain.
 * There the result is eNotImplementedYet, a plain yes for snappable content, or a move of the
 * whole element. No state is kept between calls.
 */
#include "dgn/source/editing/OdDgGripPointsPE.h"

ODRX_DEFINE(OdDgGripPointsPE)
ODRX_DEFINE(OdDgOsnapOverrule)
ODRX_DEFINE(OdDgGripOverrule)

static const OdDgGripPointsPE* extensionOf(const OdDgElement& e) {
  // The lookup starts from the element's runtime class, so elements of one class share an
  // extension. Null when getX finds none, which the callers take as the end of the chain.
  return static_cast<const OdDgGripPointsPE*>(e.isA()->getX(OdDgGripPointsPE::rxClass()));
}

const OdDgSnapAnswers* OdDgOsnapOverrule::nextSnaps(const OdDgElement& e) const {
  // A null extension stays null when it is converted to this base, so the test for a next one
  // still works.
  return extensionOf(e);
}

const OdDgGripAnswers* OdDgGripOverrule::nextGrips(const OdDgElement& e) const {
  return extensionOf(e);
}

OdResult OdDgSnapAnswers::getOsnapPoints(const OdDgElement& e, const OdDgSnap& snap,
                                         OdGePoint3dArray& points) const {
  const OdDgSnapAnswers* next = nextSnaps(e);
  return next ? next->getOsnapPoints(e, snap, points) : eNotImplementedYet;
}

bool OdDgSnapAnswers::isContentSnappable(const OdDgElement& e) const {
  const OdDgSnapAnswers* next = nextSnaps(e);
  // Without a next one the answer is true, so content is closed to snapping only where some class
  // says so.
  return !next || next->isContentSnappable(e);
}

OdResult OdDgGripAnswers::getGripData(const OdDgElement& e, const OdDgGripView& view,
                                      std::vector<OdDgGrip>& grips) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->getGripData(e, view, grips) : eNotImplementedYet;
}

OdResult OdDgGripAnswers::getGripPoints(const OdDgElement& e, OdGePoint3dArray& points) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->getGripPoints(e, points) : eNotImplementedYet;
}

OdResult OdDgGripAnswers::getStretchPoints(const OdDgElement& e, OdGePoint3dArray& points) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->getStretchPoints(e, points) : eNotImplementedYet;
}

OdResult OdDgGripAnswers::moveGripDataAt(OdDgElement& e, const std::vector<OdRxObjectPtr>& data,
                                         const OdGeVector3d& offset, int flags) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->moveGripDataAt(e, data, offset, flags) : eNotImplementedYet;
}

// Only the emptiness of the indices counts, not their values: {0, 3} with an offset of (5, 0, 0)
// moves the whole element by 5 once, not twice.
static OdResult moveWhole(OdDgElement& e, const std::vector<int>& indices,
                          const OdGeVector3d& offset) {
  return indices.empty() ? eInvalidInput : e.transformBy(OdGeMatrix3d::translation(offset));
}

OdResult OdDgGripAnswers::moveGripPointsAt(OdDgElement& e, const std::vector<int>& indices,
                                           const OdGeVector3d& offset) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->moveGripPointsAt(e, indices, offset) : moveWhole(e, indices, offset);
}

OdResult OdDgGripAnswers::moveStretchPointsAt(OdDgElement& e, const std::vector<int>& indices,
                                              const OdGeVector3d& offset) const {
  const OdDgGripAnswers* next = nextGrips(e);
  return next ? next->moveStretchPointsAt(e, indices, offset) : moveWhole(e, indices, offset);
}

void OdDgGripAnswers::gripStatus(const OdDgElement& e, int status) const {
  if (const OdDgGripAnswers* next = nextGrips(e)) next->gripStatus(e, status);
}
