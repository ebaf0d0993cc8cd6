// What views and text styles tell a graphics system of themselves, when it hands them these in
// place of the usual traits.
#pragma once

#include <optional>

#include "kit/graphics/OdGiTextStyle.h"
#include "kit/graphics/OdGiTraits.h"

class OdGiViewportTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiViewportTraits, OdGiSubEntityTraits)
  using OdGiSubEntityTraits::OdGiSubEntityTraits;
  std::optional<OdCmColor> ambientLightColor;
  OdGiId background = nullptr;
};

class OdGiTextStyleTraits : public OdGiSubEntityTraits {
  ODRX_DECLARE(OdGiTextStyleTraits, OdGiSubEntityTraits)
  using OdGiSubEntityTraits::OdGiSubEntityTraits;
  OdGiTextStyle textStyle;
};
