// Values of a design as text.
#pragma once

#include "kit/graphics/OdDbUnitsFormatter.h"

class OdDgUnitsFormatter : public OdDbBaseUnitsFormatter {
 public:
  // Colours have no text here, and every text is the colour by level.
  OdString colorToText(const OdCmColor&) const override { return {}; }
  OdCmColor textToColor(const OdString&) const override { return {}; }
  OdString distanceToText(double distance) const override;  // without zeros at the end
};
