#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"

ODRX_DEFINE(OdGiContextForDgDatabaseToDisplayStyleSupport)
ODRX_DEFINE(OdGiContextForDgDatabaseToPlotStyleSupport)
ODRX_DEFINE(OdGiContextForDgDatabaseToExport)

using Plain = OdGiContextForDgDatabase;
using Styled = OdGiContextForDgDatabaseToDisplayStyleSupport;
using Plotted = OdGiContextForDgDatabaseToPlotStyleSupport;

// --- display styles

void Styled::applyDisplayStyle(const OdDgDisplayStyleTableRecord& style) {
  displayStyle = {};
  if (style.getFillColorOverrideFlag()) displayStyle.color = style.getFillColor();
  if (style.getLineStyleOverrideFlag()) displayStyle.lineStyle = style.getLineStyle();
  if (style.getLineWeightOverrideFlag()) displayStyle.lineWeight = style.getLineWeight();
  if (style.getTransparencyOverrideFlag()) displayStyle.transparency = style.getTransparency();
  if (style.getMaterialOverrideFlag() && !displayStyle.color && dgnDatabase())
    displayStyle.material = dgnDatabase()->getElementId(style.getMaterialId());
}

bool Styled::resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                          bool useLevelSymbology) const {
  if (!displayStyle.color || !dgnDatabase())
    return Plain::resolveColor(color, out, level, useLevelSymbology);
  out = odDgColor(dgnDatabase(), *displayStyle.color);
  return true;
}

bool Styled::resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                               bool applyViewWeightDisplay, bool useLevelSymbology) const {
  if (!displayStyle.lineWeight)
    return Plain::resolveLineWeight(weight, out, level, applyViewWeightDisplay, useLevelSymbology);
  out = *displayStyle.lineWeight;
  return true;
}

bool Styled::resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                              bool useLevelSymbology) const {
  if (!displayStyle.lineStyle) return Plain::resolveLineStyle(style, out, level, useLevelSymbology);
  out = *displayStyle.lineStyle;
  return true;
}

// --- plot styles. What they decide, levels have no say in.

bool Plotted::resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                           bool useLevelSymbology) const {
  if (displayStyle.color) return Styled::resolveColor(color, out, level, useLevelSymbology);
  if (dgnDatabase() && applyPlotStyleColor(out, fixed)) return true;
  return Plain::resolveColor(color, out, level, useLevelSymbology && !fixed.color);
}

static uint32_t ofWeight(const std::optional<OdDgPlotLineWeight>& fixed, uint32_t own) {
  return fixed && !fixed->mode ? fixed->weight : own;
}

bool Plotted::resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                                bool applyViewWeightDisplay, bool useLevelSymbology) const {
  return Plain::resolveLineWeight(
      displayStyle.lineWeight.value_or(ofWeight(fixed.lineWeight, weight)), out, level,
      applyViewWeightDisplay, useLevelSymbology && !fixed.lineWeight && !displayStyle.lineWeight);
}

bool Plotted::resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                               bool useLevelSymbology) const {
  if (fixed.lineStyle) style = fixed.lineStyleEntryId;
  return Plain::resolveLineStyle(displayStyle.lineStyle.value_or(style), out, level,
                                 useLevelSymbology && !fixed.lineStyle && !displayStyle.lineStyle);
}

bool OdGiContextForDgDatabaseToExport::resolveLineWeight(uint32_t weight, uint32_t& out,
                                                         const OdDgLevelTableRecord* level,
                                                         bool applyViewWeightDisplay,
                                                         bool useLevelSymbology) const {
  return Plain::resolveLineWeight(ofWeight(fixed.lineWeight, weight), out, level,
                                  applyViewWeightDisplay, useLevelSymbology && !fixed.lineWeight);
}

void Plotted::setFixedLineStyle(const OdDgPlotLineStyle& style) {
  OdDgPlotSymbology s;
  s.lineStyle = style;
  if (!applyPlotStyleLineStyle(fixed.lineStyleEntryId, s.lineStyle->scale, s, dgnDatabase()))
    return;
  fixed.lineStyle = s.lineStyle;
}

// --- the pen table

bool Plotted::loadPlotStyleTable(const OdString& name) {
  const OdRxModulePtr module = odrxLoadModule("DgPlotStyleServices", true);
  if (module && !name.isEmpty()) {
    const OdSmartPtr<OdDgPsPlotStyleServices> services =
        module;  // eNotThatKindOfClass for anything else
    plotStyleTable = services->loadPlotStyleTable(name);
  }
  return !plotStyleTable.isNull();
}

int Plotted::plotStyleType() const {
  return !plotStyleTable || !isPlotGeneration() ? 0 : plotStyleTable->hasPens() ? 3 : 2;
}

const OdDgPlotStyleEntry* Plotted::entryOf(const OdDgElement& element) const {
  const auto it = entries_.find(element.elementId());
  return it == entries_.end() || it->second.isDefault() ? nullptr : &it->second;
}

static double toMillimetres(double width, bool isInches) { return isInches ? width * 25.4 : width; }

// What a colour decides about.
static OdPsPlotStyleData penOf(const OdPsPlotStyleData& data) {
  OdPsPlotStyleData pen;
  pen.color = data.color;
  pen.colorPolicy = data.colorPolicy;
  pen.lineWeight = data.lineWeight;
  pen.screening = data.screening;
  return pen;
}

static bool isWhite(const OdCmColor& c) { return c.rgbValue() == 0xFFFFFF; }

void Plotted::getPlotStyleData(OdGiId plotStyle, OdPsPlotStyleData& data) {
  if (const OdDgInternalPlotStylePtr style = OdDgElementId::from(plotStyle).openElement()) {
    const OdDgPlotSymbology& s = style->symbology;
    const bool isGrey = s.color && s.color->mode == OdDgPlotColor::kGrey;
    data.set(data.kGrey, isGrey);
    data.set(data.kOwnColor, !isGrey && !isWhite(data.color));
    if (style->lineWidth)
      data.lineWeight = toMillimetres(style->lineWidth->width, style->lineWidth->kind == 1);
    else if (!s.lineWeight)
      data.lineWeight = -1;
    else if (s.lineWeight->mode == 1 || s.lineWeight->mode == 2)
      data.lineWeight = toMillimetres(s.lineWeight->width, s.lineWeight->mode == 2);
    data.screening = s.screening.value_or(100);
    data.fillStyle = s.fillStyle.value_or(73);
    data.lineEndStyle = s.lineEndStyle.value_or(4);
    data.lineJoinStyle = s.lineJoinStyle.value_or(5);
  } else {
    data = ofColor_;
    data.set(data.kOwnColor, !isWhite(data.color) && !(data.colorPolicy & data.kGrey));
  }
  plotted_ = data;
}

void Plotted::getPlotStyleData(uint32_t colorIndex, OdPsPlotStyleData& data) {
  data = plotted_;
  if (!plotStyleTable || data.colorPolicy & data.kGrey) return;
  OdDgPsPen pen;
  if (!plotStyleTable->getPen(colorIndex, pen) || !pen.isUsable) {
    data.color = OdCmColor::rgb(255, 255, 255);
    ofColor_ = OdPsPlotStyleData();
    return;
  }
  // White says that a plot style has no colour.
  data.color = OdCmColor::rgb(255, 255, 255);
  if (pen.color) data.color = isWhite(*pen.color) ? OdCmColor::rgb(254, 254, 254) : *pen.color;
  if (pen.isGrey) {
    data.set(data.kGrey, true);
    data.set(data.kOwnColor, false);
  }
  data.screening = int(pen.screening + 1e-10);
  if (pen.width != 0) data.lineWeight = toMillimetres(pen.width, pen.widthKind == 1);
  ofColor_ = penOf(data);
}

Plotted* plotStyleContextFromTraits(const OdGiSubEntityTraits& traits) {
  OdGiContext* context = traits.context();
  return context && context->isKindOf(Plotted::rxClass()) ? static_cast<Plotted*>(context)
                                                          : nullptr;
}
