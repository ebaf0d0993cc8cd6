// How plotting changes the look of an element. What has no value stays as the element has it.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElementId.h"
#include "kit/graphics/OdCmColor.h"

struct OdDgPlotColor {
  enum Mode : uint32_t { kByIndex = 0, kByRgb = 1, kGrey = 2 } mode = kByIndex;
  uint32_t colorIndex = 0;
  uint32_t rgb = 0;  // 0x00BBGGRR
};

struct OdDgPlotLineWeight {
  int32_t mode = 0;  // 0: a weight of designs; others: a width, and the element's own weight
  uint32_t weight = 0;
  double width = 0;
};

// As it is on paper.
struct OdDgPlotLineWidth {
  double width = 0;
  int32_t kind = 0;  // 1: inches
};

struct OdDgPlotLineStyle {
  OdString name;  // "0" to "7": one that every design has
  double scale = 1;
  uint8_t flags = 0;
};

// What an element, a drawing and a plot style have in common.
struct OdDgPlotSymbology {
  std::optional<OdDgPlotColor> color;
  std::optional<OdDgPlotLineWeight> lineWeight;
  std::optional<OdDgPlotLineStyle> lineStyle;
  std::optional<uint8_t> screening;  // percent
  std::optional<int32_t> fillStyle, lineEndStyle, lineJoinStyle;
  std::optional<OdString> textSubstitute;
};

// What a pen table makes of one element.
struct OdDgPlotStyleEntry : OdDgPlotSymbology {
  bool hidden = false;
  std::optional<int32_t> displayPriority;
  std::optional<int32_t> fillMode;  // 1: filled; others: not filled
  std::optional<OdDgPlotColor> fillColor;
  std::optional<uint8_t> transparency;  // percent
  std::optional<std::pair<OdString, OdString>> namePair;

  // Takes over what another entry says. One that hides the element says nothing else.
  void merge(const OdDgPlotStyleEntry& source);
  bool isDefault() const;  // that nothing is changed; the names don't count
};

// The colour of an element, and that of its fill. False, and no change, when the element's own one
// holds. A grey fill is as bright as the colour that it replaces.
bool applyPlotStyleColor(OdCmColor& color, const OdDgPlotSymbology& s);
bool applyPlotStyleColorWithGrey(OdCmColor& color, const OdDgDatabase* database,
                                 const OdDgPlotStyleEntry& entry);
// The name may be that of a style which only the resource files know. False, and no change, for one
// that nobody knows.
bool applyPlotStyleLineStyle(uint32_t& lineStyleEntryId, double& scale, const OdDgPlotSymbology& s,
                             OdDgDatabase* database);
