/*
 * Puts display styles, fixed plot values and pen tables before the normal resolution of colour,
 * weight and line style. Each override either settles the value itself or replaces the element's
 * and hands it to the base context, with the levels' overrides switched off. For a plotter, the
 * two getPlotStyleData methods work as a pair: each leaves its result in a member from which the
 * other starts, so the order of their calls matters.
 */
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"

#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"

ODRX_DEFINE(OdGiContextForDgDatabaseToDisplayStyleSupport)
ODRX_DEFINE(OdGiContextForDgDatabaseToPlotStyleSupport)
ODRX_DEFINE(OdGiContextForDgDatabaseToExport)

using Plain = OdGiContextForDgDatabase;
using Styled = OdGiContextForDgDatabaseToDisplayStyleSupport;
using Plotted = OdGiContextForDgDatabaseToPlotStyleSupport;

// --- display styles

bool Styled::resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                          bool useLevelSymbology) const {
  // Checked before the display style is asked, so that without a database even an overridden
  // colour fails.
  if (!dgnDatabase()) return false;
  return displayStyle_.applyColorOverride(dgnDatabase(), out) ||
         Plain::resolveColor(color, out, level, useLevelSymbology);
}

// A weight from the display style is final: neither the level nor the view's switch for weights is
// consulted.
bool Styled::resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                               bool applyViewWeightDisplay, bool useLevelSymbology) const {
  return displayStyle_.getLineWeightOverride(out) ||
         Plain::resolveLineWeight(weight, out, level, applyViewWeightDisplay, useLevelSymbology);
}

bool Styled::resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                              bool useLevelSymbology) const {
  return displayStyle_.getLineStyleOverride(out) ||
         Plain::resolveLineStyle(style, out, level, useLevelSymbology);
}

// --- plot styles. What they decide, levels have no say in.

bool Plotted::resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                           bool useLevelSymbology) const {
  // The display style goes before the fixed colour. When the fixed colour can't be applied, the
  // element's own is resolved without level overrides, though a colour by level still takes the
  // level's.
  if (!dgnDatabase()) return false;
  if (displayStyle_.applyColorOverride(dgnDatabase(), out)) return true;
  if (!getFixedColorFlag()) return Plain::resolveColor(color, out, level, useLevelSymbology);
  OdDgPlotSymbology fixed;
  fixed.color = getFixedColor();
  return applyPlotStyleColor(out, fixed) || Plain::resolveColor(color, out, level, false);
}

// Only a fixed weight in mode 0 is a design weight that can replace the element's. In other modes
// the element's stays, but callers still treat the weight as decided.
uint32_t Plotted::withFixedWeight(uint32_t own) const {
  return getFixedWeightFlag() && !getFixedWeight().mode ? getFixedWeight().weight : own;
}

bool Plotted::resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                                bool applyViewWeightDisplay, bool useLevelSymbology) const {
  weight = withFixedWeight(weight);
  // The display style must stand on the left of the ||, as the call may also replace weight; the
  // other way round, a fixed weight would keep it from being asked. Both then pass through the
  // base context, so a view without weights still gives 0. A fixed weight of 3 comes out as 56.
  const bool isDecided = displayStyle_.getLineWeightOverride(weight) || getFixedWeightFlag();
  if (!Plain::resolveLineWeight(weight, out, level, applyViewWeightDisplay,
                                useLevelSymbology && !isDecided))
    return false;
  out = uint32_t(dgnWeightToLineWeight(out));
  return true;
}

bool Plotted::resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                               bool useLevelSymbology) const {
  if (getFixedLineStyleFlag()) style = fixed_.lineStyleEntryId;
  // As with weights, the display style is asked after the fixed style is in place and so has the
  // last word.
  const bool isDecided = displayStyle_.getLineStyleOverride(style) || getFixedLineStyleFlag();
  return Plain::resolveLineStyle(style, out, level, useLevelSymbology && !isDecided);
}

bool OdGiContextForDgDatabaseToExport::resolveLineWeight(uint32_t weight, uint32_t& out,
                                                         const OdDgLevelTableRecord* level,
                                                         bool applyViewWeightDisplay,
                                                         bool useLevelSymbology) const {
  // The display style isn't asked here; a fixed weight alone switches off the levels' overrides.
  if (!Plain::resolveLineWeight(withFixedWeight(weight), out, level, applyViewWeightDisplay,
                                useLevelSymbology && !getFixedWeightFlag()))
    return false;
  out = uint32_t(dgnWeightToLineWeight(out));
  return true;
}

void Plotted::setFixedLineStyle(const OdDgPlotLineStyle& style) {
  OdDgPlotSymbology s;
  s.lineStyle = style;
  // The entry id goes straight into fixed_, while style and flag are set only on success, from the
  // copy in s that the call was given.
  if (applyPlotStyleLineStyle(fixed_.lineStyleEntryId, s.lineStyle->scale, s, dgnDatabase()))
    fixed_.lineStyle = {*s.lineStyle, true};
}

// --- the pen table

bool Plotted::loadPlotStyleTable(const OdString& name) {
  const OdRxModulePtr module = odrxLoadModule("DgPlotStyleServices", true);
  if (module && !name.isEmpty()) {
    const OdSmartPtr<OdDgPsPlotStyleServices> services =
        module;  // eNotThatKindOfClass for anything else
    plotStyleTable_ = services->loadPlotStyleTable(name);
  }
  return !plotStyleTable_.isNull();
}

int Plotted::plotStyleType() const {
  // A table counts only while the drawing is made for a plotter.
  return !plotStyleTable_ || !isPlotGeneration() ? 0 : plotStyleTable_->hasPens() ? 3 : 2;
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

// With an internal plot style, the colour already in data is kept and only judged. Without one,
// data is replaced by what the last colour index left in ofColor_.
void Plotted::getPlotStyleData(OdGiId plotStyle, OdPsPlotStyleData& data) {
  if (const OdDgInternalPlotStylePtr style = OdDgElementId::from(plotStyle).openElement()) {
    const OdDgPlotSymbology& s = style->symbology;
    const bool isGrey = s.color && s.color->mode == OdDgPlotColor::kGrey;
    data.set(data.kGrey, isGrey);
    data.set(data.kOwnColor, !isGrey && !isWhite(data.color));
    // A width given outright goes before the weight, and kind 1 means inches: 0.5 becomes 12.7.
    // Without either the weight is -1; a weight in a mode other than 1 or 2 leaves the caller's
    // value.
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
  // The starting point for the next call with a colour index.
  plotted_ = data;
}

void Plotted::getPlotStyleData(uint32_t colorIndex, OdPsPlotStyleData& data) {
  data = plotted_;
  // A grey plot style has already decided, so the pen isn't asked and ofColor_ stays as it was.
  if (!plotStyleTable_ || data.colorPolicy & data.kGrey) return;
  OdDgPsPen pen;
  if (!plotStyleTable_->getPen(colorIndex, pen) || !pen.isUsable) {
    data.color = OdCmColor::rgb(255, 255, 255);
    // Forgets the previous pen, which would otherwise colour the next element without a plot
    // style.
    ofColor_ = OdPsPlotStyleData();
    return;
  }
  // White says that a plot style has no colour.
  data.color = OdCmColor::rgb(255, 255, 255);
  // A pen that is really white is moved to 254, 254, 254, so that isWhite doesn't take it for no
  // colour.
  if (pen.color) data.color = isWhite(*pen.color) ? OdCmColor::rgb(254, 254, 254) : *pen.color;
  if (pen.isGrey) {
    data.set(data.kGrey, true);
    data.set(data.kOwnColor, false);
  }
  // The conversion cuts off decimals; the small addition keeps a 50 stored as a hair less from
  // becoming 49.
  data.screening = int(pen.screening + 1e-10);
  // A pen of width 0 leaves the weight that came from the plot style.
  if (pen.width != 0) data.lineWeight = toMillimetres(pen.width, pen.widthKind == 1);
  ofColor_ = penOf(data);
}

Plotted* plotStyleContextFromTraits(const OdGiSubEntityTraits& traits) {
  OdGiContext* context = traits.context();
  return context && context->isKindOf(Plotted::rxClass()) ? static_cast<Plotted*>(context)
                                                          : nullptr;
}
