// A view as graphics systems see it: an eye that looks at a target, through a field of some size.
#pragma once

#include "dgn/source/tables/OdDgView.h"

struct ViewParameters {
  OdGePoint3d target, position;
  OdGeVector3d direction = OdGeVector3d::kZAxis;  // from the target towards the eye
  OdGeVector3d upVector = OdGeVector3d::kYAxis;
  OdGeVector2d viewOffset;  // moves the field when it is applied; a view has none
  double fieldWidth = 1, fieldHeight = 1;
  double viewTwist = 0;  // follows from the others

  bool isPerspective = false;
  // Of a camera's view: its lens in mm, and the part of the window that it fills.
  double lensLength = 50;
  OdGePoint2d lowerLeftCorner, upperRightCorner{1, 1};

  double frontClipDistance = 0, backClipDistance = 0;  // from one unit before the eye, negative
  int renderMode = 0;                                  // 0 to 6
  OdDgElementId displayStyle;
};

ViewParameters getViewParameters(const OdDgView& view);
// Changes what differs. An up vector that leans towards the eye is set upright. eInvalidInput, and
// no change, for directions that span no view or a lens without length.
void applyViewParameters(OdDgView& view, const ViewParameters& wanted);

// The box around what the view shows of its model, from the eye. False when that is nothing.
bool getViewExtents(const OdDgView& view, OdGeExtents3d& extents);
