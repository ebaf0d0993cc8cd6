// Turns the values of a drawing into text and back, as people read and type them.
#pragma once

#include "kit/graphics/OdCmColor.h"
#include "kit/runtime/OdRxObject.h"

class OdDbBaseUnitsFormatter : public OdRxObject {
  ODRX_DECLARE(OdDbBaseUnitsFormatter, OdRxObject)
  virtual OdString colorToText(const OdCmColor& color) const;  // both raise eNotImplementedYet
  virtual OdCmColor textToColor(const OdString& text) const;

  // Decimal, with four places.
  virtual OdString distanceToText(double distance) const;
  // A number, a fraction (3/4, 1 1/2), or feet and inches (5'-6 1/2"), which count as 12 and 1.
  // eInvalidInput for other texts.
  virtual double textToDistance(const OdString& text) const;

  // Radians from and to whole degrees, within a full turn.
  virtual OdString angleToText(double angle) const;
  // Degrees (45, 45d30'15"), grads (50g), radians (0.5r) or a bearing (N 45d E); else likewise.
  virtual double textToAngle(const OdString& text) const;
};
