/*
 * Turns what a pen table and the drawing's fixed settings say about an element into a style
 * element, and applies such a style again while the element's parts are drawn. findPlotStyleId
 * gathers the values and asks the design for the id of a style that has them. That id travels in
 * the traits, where odDgPlottedText and OdDgContextSymbologyFix open it. The latter writes the
 * style into the plot context as fixed values, from which findPlotStyleId fills the gaps of other
 * entries.
 */
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"

#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"

ODRX_DEFINE(OdDgInternalPlotStyle)

bool OdDgInternalPlotStyle::isEmpty() const { return isSamePlotStyle(OdDgInternalPlotStyle()); }

namespace {

// Only the field that the mode selects counts: two greys are the same, whatever index or rgb they
// carry.
bool isSame(const OdDgPlotColor& a, const OdDgPlotColor& b) {
  return a.mode == b.mode && (a.mode != a.kByIndex || a.colorIndex == b.colorIndex) &&
         (a.mode != a.kByRgb || a.rgb == b.rgb);
}
// The weight counts in mode 0 alone, but the width is compared in each mode.
bool isSame(const OdDgPlotLineWeight& a, const OdDgPlotLineWeight& b) {
  return a.mode == b.mode && (a.mode || a.weight == b.weight) &&
         std::fabs(a.width - b.width) <= 0.001;
}
bool isSame(const OdDgPlotLineWidth& a, const OdDgPlotLineWidth& b) {
  return std::fabs(a.width - b.width) <= 0.001;
}
bool isSame(const OdDgPlotLineStyle& a, const OdDgPlotLineStyle& b) {
  return a.name == b.name && std::fabs(a.scale - b.scale) <= 1e-6;
}
// Takes the numbers and strings; for the structs the plain overloads above win.
template <class T>
bool isSame(const T& a, const T& b) {
  return a == b;
}

// A value that is set never equals a missing one, even if it is the usual value.
template <class T>
bool areSame(const std::optional<T>& a, const std::optional<T>& b) {
  return a && b ? isSame(*a, *b) : bool(a) == bool(b);
}

}  // namespace

bool OdDgInternalPlotStyle::isSamePlotStyle(const OdDgInternalPlotStyle& other) const {
  const OdDgPlotSymbology &a = symbology, &b = other.symbology;
  return areSame(a.color, b.color) && areSame(a.lineWeight, b.lineWeight) &&
         areSame(lineWidth, other.lineWidth) && areSame(a.lineStyle, b.lineStyle) &&
         areSame(a.fillStyle, b.fillStyle) && areSame(a.lineEndStyle, b.lineEndStyle) &&
         areSame(a.lineJoinStyle, b.lineJoinStyle) && areSame(a.textSubstitute, b.textSubstitute) &&
         areSame(a.screening, b.screening);
}

OdDgElementId findPlotStyleId(const OdGiContextForDgDatabaseToPlotStyleSupport& plot,
                              const OdDgPlotStyleEntry& entry, uint32_t weight) {
  const auto style = odNew<OdDgInternalPlotStyle>();
  OdDgPlotSymbology& s = style->symbology;
  // Copies the symbology part alone: hiding, priority, fill colour and transparency don't reach
  // the style.
  s = entry;
  // Fixed values fill only the gaps that the entry left, and of the fixed colours just a grey one
  // is taken.
  if (!s.color && plot.getFixedColorFlag() && plot.getFixedColor().mode == OdDgPlotColor::kGrey)
    s.color = plot.getFixedColor();
  if (!s.screening && plot.getFixedScreeningFlag()) s.screening = plot.getFixedScreening();
  if (!s.fillStyle && plot.getFixedFillStyleFlag()) s.fillStyle = plot.getFixedFillStyle();
  const OdDgPlotLineWeight& fixed = plot.getFixedWeight();
  // A fixed weight of mode 1 gives a width of kind 0, other modes but 0 give kind 1. Failing that,
  // the table's width is used unless the entry brings a width itself; a weight that the table
  // lacks leaves lineWidth empty.
  if (!s.lineWeight && plot.getFixedWeightFlag() && fixed.mode)
    style->lineWidth = {fixed.width, fixed.mode != 1};
  else if (plot.getPlotStyleTable() && !(s.lineWeight && s.lineWeight->mode))
    style->lineWidth = plot.getPlotStyleTable()->getWeightWidth(weight, false);
  return style->isEmpty() || !plot.dgnDatabase() ? OdDgElementId()
                                                 : plot.dgnDatabase()->findInternalPlotStyle(style);
}

// A substitute that is set but empty still replaces the text.
OdString odDgPlottedText(const OdGiSubEntityTraits& traits, const OdString& own) {
  const auto style = OdDgElementId::from(traits.get().plotStyle).open<OdDgInternalPlotStyle>();
  return style ? style->symbology.textSubstitute.value_or(own) : own;
}

// --- what is drawn inside

OdDgContextSymbologyFix::OdDgContextSymbologyFix(const OdGiSubEntityTraits& traits,
                                                 bool skipWeightAndLineStyle)
    : context_(plotStyleContextFromTraits(traits)) {
  const OdDgElementPtr style = context_ && context_->isPlotGeneration()
                                   ? OdDgElementId::from(traits.get().plotStyle).openElement()
                                   : nullptr;
  if (!style) {
    context_ = nullptr;
    return;
  }
  // Converted before the first change, so a throw here leaves the context as it was; the
  // destructor wouldn't run then.
  const OdDgInternalPlotStylePtr known = style;  // eNotThatKindOfClass for anything else
  const OdDgPlotSymbology& s = known->symbology;
  // Put back as a whole by the destructor, so nested fixes must end in the reverse order of their
  // start.
  before_ = context_->getFixedOverrides();
  if (s.color) context_->setFixedColor(*s.color);
  if (s.lineWeight && !skipWeightAndLineStyle) context_->setFixedWeight(*s.lineWeight);
  if (s.lineStyle && !skipWeightAndLineStyle) context_->setFixedLineStyle(*s.lineStyle);
  if (s.fillStyle) context_->setFixedFillStyle(*s.fillStyle);
  if (s.screening) context_->setFixedScreening(*s.screening);
}

OdDgContextSymbologyFix::~OdDgContextSymbologyFix() {
  if (context_) context_->setFixedOverrides(before_);
}
