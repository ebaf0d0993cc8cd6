// What is behind everything in a view: a picture, a colour, or what an environment of the design
// says. No design file keeps it. Colours are 0x00BBGGRR.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgEnvironmentSettings;

class OdDgImageBackground : public OdDgElement {
  ODDG_ELEMENT(OdDgImageBackground, OdDgElement, OdDgType::kCell, OdDgKind::kImageBackground)
  ODDG_VALUE(OdString, FileName, fileName_)
  ODDG_VALUE(bool, ExtraFlag, extraFlag_)  // for views to keep

  // Whether the four that follow count. Switching it off clears them.
  bool getEnvironmentFlag() const { return usesEnvironment_; }
  void setEnvironmentFlag(bool on);
  ODDG_VALUE(OdString, EnvironmentName, environmentName_)
  ODDG_VALUE(uint32_t, BackgroundColor, backgroundColor_)  // without an environment's name
  ODDG_VALUE(uint32_t, GroundColor, groundColor_)
  ODDG_VALUE(bool, GroundPlaneFlag, isGroundPlane_)

  Type drawableTypeOwn() const override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;

 private:
  OdDgEnvironmentSettings environment() const;  // a new one where there is none

  OdString fileName_, environmentName_;
  uint32_t backgroundColor_ = 0, groundColor_ = 0;
  bool usesEnvironment_ = false, isGroundPlane_ = false, extraFlag_ = false;
};
