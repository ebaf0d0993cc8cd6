// Where users take hold of elements to change them, and what their pointer snaps to. Elements tell
// neither by themselves: a program that edits designs attaches an OdDgGripPointsPE to their
// classes, or registers overrules.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElement.h"
#include "kit/runtime/OdRxOverrule.h"

// What is being pointed at.
struct OdDgSnap {
  int mode = 0;        // the kind of points that is wanted, in the program's own numbers
  int64_t marker = 0;  // of a part of the element
  OdGePoint3d pick, last;
  OdGeMatrix3d toView;
  std::optional<OdGeMatrix3d> insertion;  // of what the element is seen in
};

struct OdDgGripView {
  double unitSize = 1;  // pixels in a unit
  int gripSize = 0;
  OdGeVector3d direction = OdGeVector3d::kZAxis;
  int flags = 0;
};

struct OdDgGrip {
  OdGePoint3d point;
  OdRxObjectPtr data;  // the program's own
};

// Answers that a class leaves alone come from the next one; the last one answers
// eNotImplementedYet, lets all content be snapped to and moves elements as a whole.
class OdDgSnapAnswers {
 public:
  virtual OdResult getOsnapPoints(const OdDgElement& e, const OdDgSnap& snap,
                                  OdGePoint3dArray& points) const;
  virtual bool isContentSnappable(const OdDgElement& e) const;

 protected:
  virtual const OdDgSnapAnswers* nextSnaps(const OdDgElement& e) const { return nullptr; }
};

class OdDgGripAnswers {
 public:
  virtual OdResult getGripData(const OdDgElement& e, const OdDgGripView& view,
                               std::vector<OdDgGrip>& grips) const;
  virtual OdResult getGripPoints(const OdDgElement& e, OdGePoint3dArray& points) const;
  virtual OdResult getStretchPoints(const OdDgElement& e, OdGePoint3dArray& points) const;
  virtual OdResult moveGripDataAt(OdDgElement& e, const std::vector<OdRxObjectPtr>& data,
                                  const OdGeVector3d& offset, int flags) const;
  // By their places among the points above; eInvalidInput for none.
  virtual OdResult moveGripPointsAt(OdDgElement& e, const std::vector<int>& indices,
                                    const OdGeVector3d& offset) const;
  virtual OdResult moveStretchPointsAt(OdDgElement& e, const std::vector<int>& indices,
                                       const OdGeVector3d& offset) const;
  virtual void gripStatus(const OdDgElement& e, int status) const;

 protected:
  virtual const OdDgGripAnswers* nextGrips(const OdDgElement& e) const { return nullptr; }
};

class OdDgGripPointsPE : public OdRxObject, public OdDgSnapAnswers, public OdDgGripAnswers {
  ODRX_DECLARE(OdDgGripPointsPE, OdRxObject)
};

class OdDgOsnapOverrule : public OdRxOverrule, public OdDgSnapAnswers {
  ODRX_DECLARE(OdDgOsnapOverrule, OdRxOverrule)
 protected:
  const OdDgSnapAnswers* nextSnaps(const OdDgElement& e) const override;
};

class OdDgGripOverrule : public OdRxOverrule, public OdDgGripAnswers {
  ODRX_DECLARE(OdDgGripOverrule, OdRxOverrule)
 protected:
  const OdDgGripAnswers* nextGrips(const OdDgElement& e) const override;
};
