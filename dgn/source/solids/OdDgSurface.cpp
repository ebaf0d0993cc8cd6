/*
 * Gives surfaces and solids their filing, explosion, flattening and colour; both are complex
 * elements made of profiles and the rules between them. The number of elements in a profile is
 * filed as one less than it is, and on each request the stored number is checked against the
 * components.
 */
#include "dgn/source/solids/OdDgSurface.h"

#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/toFlatCell.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgSurfaceOrSolid)
ODRX_DEFINE(OdDgSurface)
ODRX_DEFINE(OdDgSolid)

int OdDgSurfaceOrSolid::countOf(const OdDgElement& e) {
  // A complex element adds one for itself: with 3 components it counts as 4. A B-spline curve
  // counts as 1 whatever it holds.
  return 1 + (e.components() && e.getElementType() != OdDgType::kBSplineCurve
                  ? int(e.components()->countComponents())
                  : 0);
}

std::vector<OdDgGraphicsElementPtr> OdDgSurfaceOrSolid::graphicComponents() const {
  std::vector<OdDgGraphicsElementPtr> parts;
  components()->forEach(kOdDgForRead, [&parts](OdDgElement& e) {
    if (e.isKindOf(OdDgGraphicsElement::rxClass()))
      parts.push_back(static_cast<OdDgGraphicsElement*>(&e));
  });
  return parts;
}

// Counts what comes before the first rule, an element of a class other than 0 and 2. A stored
// count that divides this number is kept; otherwise the elements are taken for two equal profiles.
// With 6 leading elements a stored 3 stays, while a stored 4 gives 6 / 2 = 3.
int OdDgSurfaceOrSolid::getBoundaryElementCount() const {
  int leading = 0;
  for (const OdDgGraphicsElementPtr& e : graphicComponents()) {
    if (e->getElementClass() != 0 && e->getElementClass() != 2)
      return boundaryCount_ > 0 && leading % boundaryCount_ == 0 ? boundaryCount_
                                                                 : std::max(1, leading / 2);
    leading += countOf(*e);
  }
  return std::max(1, boundaryCount_);
}

void OdDgSurfaceOrSolid::fields(OdDgFiler& f) {
  int32_t others = f.reading() ? 0 : getBoundaryElementCount() - 1;
  f.i32(others);
  // A negative number, or one that would overflow when 1 is added, becomes 0, which stands for not
  // told.
  if (f.reading()) boundaryCount_ = others >= 0 && others < INT32_MAX ? others + 1 : 0;
  f.u16(type_);
  for (uint16_t& word : words_) f.u16(word);
}

OdResult OdDgSurfaceOrSolid::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  for (const OdDgGraphicsElementPtr& part : graphicComponents()) {
    const OdRxObjectPtr copy = part->clone();
    // The class tells profiles from rules inside the element; a copy that stands alone takes that
    // of the whole instead.
    static_cast<OdDgGraphicsElement&>(*copy).setElementClass(getElementClass());
    into.push_back(static_cast<OdDgElement*>(copy.get()));
  }
  return eOk;
}

OdDgElementPtr OdDgSurfaceOrSolid::convertTo(bool is3d) const {
  return is3d ? OdDgElementPtr(this) : toFlatCell(*this);
}

uint32_t OdDgSolid::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const uint32_t flags = OdDgSurfaceOrSolid::setAttributesOwn(traits) | kDependsOnRegenType;
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const auto* plot = plotStyleContextFromTraits(traits);
  const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(*this) : nullptr;
  OdCmColor color;
  // A colour from the plot style goes before that of the first component.
  if (!context || (entry && applyPlotStyleColor(color, *entry))) return flags;
  const auto first = createChildIterator()->item().open<OdDgGraphicsElement>();
  const auto level = first ? first->getLevelId().open<OdDgLevelTableRecord>() : nullptr;
  // The colour index is resolved against the level of that component, so without a level the
  // traits stay as the base class left them.
  if (level && context->resolveColor(first->getColorIndex(), color, level.get()))
    traits.set(&OdGiTraits::color, color);
  return flags;
}
