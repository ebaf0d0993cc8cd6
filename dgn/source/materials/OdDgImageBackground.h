// Two things that a view needs and no design file keeps: what is behind everything, and a material
// that is plain white.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

// A picture, or what a rendering environment of the design says, with colours for those that have
// no picture. Colours are 0x00BBGGRR.
class OdDgImageBackground : public OdDgElement {
  ODDG_ELEMENT(OdDgImageBackground, OdDgElement, OdDgType::kCell, OdDgKind::kImageBackground)
  struct Environment {
    OdString name;
    uint32_t backgroundColor = 0, groundColor = 0;
    bool isGroundPlane = false;
  };
  ODDG_VALUE(OdString, FileName, fileName_)
  ODDG_VALUE(std::optional<Environment>, Environment, environment_)

 private:
  OdString fileName_;
  std::optional<Environment> environment_;
};

class OdDgWhiteMaterial : public OdDgElement {
  ODDG_ELEMENT(OdDgWhiteMaterial, OdDgElement, OdDgType::kCell, OdDgKind::kWhiteMaterial)
};
