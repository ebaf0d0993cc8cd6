/*
 * Combines what several sections of a pen table say about one element, and turns the result into
 * colours and line styles to draw with. The apply functions change their arguments and answer true
 * only if the entry has something usable to say, so a caller can pass in the element's own values
 * and keep them otherwise.
 */
#include "dgn/source/db/plotstyles/OdDgPlotStyleEntry.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgTable.h"

// Nothing here clears hidden, so once one source hides the element, later ones can't show it
// again. Values taken earlier stay in the entry.
void OdDgPlotStyleEntry::merge(const OdDgPlotStyleEntry& source) {
  if (source.hidden) {
    hidden = true;
    return;
  }
  const auto take = [](auto& to, const auto& from) {
    if (from) to = from;
  };
  take(displayPriority, source.displayPriority);
  take(fillMode, source.fillMode);
  take(color, source.color);
  take(fillColor, source.fillColor);
  take(screening, source.screening);
  take(transparency, source.transparency);
  take(lineWeight, source.lineWeight);
  take(lineStyle, source.lineStyle);
  take(lineEndStyle, source.lineEndStyle);
  take(lineJoinStyle, source.lineJoinStyle);
  take(namePair, source.namePair);
  // Must follow the lines above, to win over a fill colour or mode from the same source. The mode
  // becomes 0 rather than empty, as an empty one would leave the fill to the element.
  if (source.fillStyle) {  // in place of a solid fill
    fillStyle = source.fillStyle;
    fillColor.reset();
    fillMode = 0;
  }
}

// A value counts by being set, so a priority or fill mode of 0 is a change too.
bool OdDgPlotStyleEntry::isDefault() const {
  return !(hidden || displayPriority || fillMode || color || fillColor || screening ||
           transparency || fillStyle || lineWeight || lineStyle || lineEndStyle || lineJoinStyle ||
           textSubstitute);
}

// Grey is no colour by itself and gives false, like a missing value.
static bool apply(const std::optional<OdDgPlotColor>& by, OdCmColor& color) {
  if (!by || by->mode > OdDgPlotColor::kByRgb) return false;
  if (by->mode == OdDgPlotColor::kByIndex)
    color =
        OdCmColor::fromValue(uint32_t(OdCmColor::kByDgnIndex) << 24 | (by->colorIndex & 0xFFFF));
  else
    color = OdCmColor::bgr(by->rgb);
  return true;
}

bool applyPlotStyleColor(OdCmColor& color, const OdDgPlotSymbology& s) {
  return apply(s.color, color);
}

bool applyPlotStyleColorWithGrey(OdCmColor& color, const OdDgDatabase* database,
                                 const OdDgPlotStyleEntry& entry) {
  // Only a grey fill gets past this line.
  if (!entry.fillColor || apply(entry.fillColor, color)) return bool(entry.fillColor);
  // An index says nothing about brightness, so the colour behind it is needed first.
  if (color.method() == OdCmColor::kByDgnIndex || color.method() == OdCmColor::kByIndex)
    color = getColorByIndex(database, color.value() & 0xFFFF);
  // The factors add up to 100, which keeps the result within 0 to 255: (200, 100, 50) gives 12450
  // / 100 = 124.
  const int grey = (30 * color.red() + 59 * color.green() + 11 * color.blue()) / 100;
  color = OdCmColor::rgb(grey, grey, grey);
  return true;
}

bool applyPlotStyleLineStyle(uint32_t& lineStyleEntryId, double& scale, const OdDgPlotSymbology& s,
                             OdDgDatabase* database) {
  if (!s.lineStyle || s.lineStyle->name.isEmpty() || !database) return false;
  const OdString& name = s.lineStyle->name;
  // A single digit up to 7 is the entry id itself, and the scale is 1 whatever the style says. "3"
  // gives 3 at once, while "8" or "10" is looked up by name.
  if (name.size() == 1 && name[0] >= '0' && name[0] <= '7') {
    lineStyleEntryId = uint32_t(name[0].unicode() - '0');
    scale = 1;
    return true;
  }
  const auto record = database->getLineStyleTable()->findByName(name);
  if (!record) return false;
  lineStyleEntryId = record->getEntryId();
  scale = s.lineStyle->scale;
  return true;
}
