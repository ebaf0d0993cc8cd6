// What an element looks like on paper, as drawings name it: the traits hold its id.
#pragma once

#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgInternalPlotStyle : public OdDgElement {
  ODRX_DECLARE(OdDgInternalPlotStyle, OdDgElement)
  OdDgPlotSymbology symbology;
  std::optional<OdDgPlotLineWidth> lineWidth;  // that the pen table gives to the weight

  // Setting a value switches its flag on. One whose flag is switched off rests until it is on
  // again.
#define ODDG_PLOT_VALUE(Type, Name, member, usual)                   \
  Type get##Name() const { return member.value_or(resting##Name); }  \
  void set##Name(const Type& value) { member = value; }              \
  bool get##Name##Flag() const { return member.has_value(); }        \
  void set##Name##Flag(bool on) {                                    \
    resting##Name = get##Name();                                     \
    member = on ? std::optional<Type>(resting##Name) : std::nullopt; \
  }                                                                  \
  Type resting##Name = usual;
  ODDG_PLOT_VALUE(OdDgPlotColor, Color, symbology.color, OdDgPlotColor())
  ODDG_PLOT_VALUE(OdDgPlotLineWeight, LineWeight, symbology.lineWeight, OdDgPlotLineWeight())
  ODDG_PLOT_VALUE(OdDgPlotLineStyle, LineStyle, symbology.lineStyle, OdDgPlotLineStyle())
  ODDG_PLOT_VALUE(uint8_t, Screening, symbology.screening, uint8_t(100))
  ODDG_PLOT_VALUE(int32_t, FillStyle, symbology.fillStyle, 73)
  ODDG_PLOT_VALUE(int32_t, LineEndStyle, symbology.lineEndStyle, 4)
  ODDG_PLOT_VALUE(int32_t, LineJoinStyle, symbology.lineJoinStyle, 5)
  ODDG_PLOT_VALUE(OdString, TextSubstitute, symbology.textSubstitute, OdString())
  ODDG_PLOT_VALUE(OdDgPlotLineWidth, LineWidth, lineWidth, OdDgPlotLineWidth())
#undef ODDG_PLOT_VALUE

  bool isEmpty() const;
  // Equal ones share an id, so the screening counts as well.
  bool isSamePlotStyle(const OdDgInternalPlotStyle& other) const;
};
using OdDgInternalPlotStylePtr = OdSmartPtr<OdDgInternalPlotStyle>;

// What a plotter is told about an element beside its traits: by the pen table, and by what the
// element is part of. Null when that is nothing.
OdDgElementId findPlotStyleId(const OdGiContextForDgDatabaseToPlotStyleSupport& plot,
                              const OdDgPlotStyleEntry& entry, uint32_t lineWeight);

// The text to be plotted in place of an element's own.
OdString odDgPlottedText(const OdGiSubEntityTraits& traits, const OdString& own);

// While it lives, what an element is made of is drawn as the element's plot style says, whatever
// the parts say themselves:
//
//   bool OdDgAcme::worldDraw(OdGiWorldDraw& draw) const {
//     const OdDgContextSymbologyFix fix(draw.subEntityTraits());
//     …
//
// Does nothing unless the drawing is made for a plotter.
class OdDgContextSymbologyFix {
 public:
  explicit OdDgContextSymbologyFix(const OdGiSubEntityTraits& traits,
                                   bool skipWeightAndLineStyle = false);
  ~OdDgContextSymbologyFix();
  OdDgContextSymbologyFix(const OdDgContextSymbologyFix&) = delete;

 private:
  OdGiContextForDgDatabaseToPlotStyleSupport* context_;  // null: nothing was changed
  OdGiContextForDgDatabaseToPlotStyleSupport::Fixed before_;
};
