// What an element looks like on paper, as drawings name it: the traits hold its id.
#pragma once

#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgInternalPlotStyle : public OdDgElement {
  ODRX_DECLARE(OdDgInternalPlotStyle, OdDgElement)
  OdDgPlotSymbology symbology;
  std::optional<OdDgPlotLineWidth> lineWidth;  // that the pen table gives to the weight
  bool isEmpty() const;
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
