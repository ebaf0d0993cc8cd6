/*
 * Gathers what a display style overrides, so that it can be applied to what elements say. Applying
 * a style first drops all earlier overrides, then takes over those whose flags are set. Colour and
 * material exclude each other, since setting one clears the other.
 */
#include "dgn/source/db/OdDgDisplayStyleContextData.h"

#include <algorithm>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"

bool OdDgDisplayStyleContextData::applyColorOverride(const OdDgDatabase* database,
                                                     OdCmColor& out) const {
  if (color_) out = odDgColor(database, *color_);
  return color_.has_value();
}

void OdDgDisplayStyleContextData::setColorOverride(uint32_t index) {
  color_ = index;
  clearMaterialOverride();
}

void OdDgDisplayStyleContextData::setMaterialOverride(OdDgElementId material) {
  material_ = material;
  clearColorOverride();
}

static uint32_t byAlpha(double transparency) {
  constexpr uint32_t kByAlpha = 2u << 24;
  // Anything from 1 upwards gives 0, and a negative transparency counts as 0. For example, 0.25
  // leaves 0.75 * 255 = 191.25, cut to 191, and the result is 0x020000BF.
  const double opacity = transparency < 1 ? std::min(1 - transparency, 1.0) : 0;
  return kByAlpha | uint32_t(opacity * 255);
}

void OdDgDisplayStyleContextData::applyDisplayStyle(const OdDgDatabase* database,
                                                    OdDgElementId displayStyle) {
  clearOverrides();
  const OdDgDisplayStyleTableRecordPtr style = displayStyle.openElement();
  if (!style) return;
  // With both flags set the colour wins. A material needs the database, which turns its number
  // into an id.
  if (style->getFillColorOverrideFlag())
    setColorOverride(style->getFillColor());
  else if (style->getMaterialOverrideFlag() && database)
    setMaterialOverride(database->getElementId(style->getMaterialId()));
  if (style->getLineStyleOverrideFlag()) setLineStyleOverride(style->getLineStyle());
  if (style->getLineWeightOverrideFlag()) setLineWeightOverride(style->getLineWeight());
  if (style->getTransparencyOverrideFlag())
    setTransparencyOverride(byAlpha(style->getTransparency()));
}
