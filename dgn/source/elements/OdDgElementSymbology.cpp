// How elements say what they look like, and what becomes of that in a drawing: the levels, cells,
// references and views around them have their say as well.
#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgMaterialLookup.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

// The text flag says what to hide, the other two what to show, hence the one negation.
static bool showsType(const OdDgView& view, int type) {
  switch (type) {
    case OdDgType::kText:
      return !view.getHideTextFlag();
    case OdDgType::kDimension:
      return view.getShowDimensionsFlag();
    case OdDgType::kTag:
      return view.getShowTagsFlag();
    default:
      return true;
  }
}

// Judges by the element's own level and class, without the overrides of an instance that
// isDisplayedInView() takes into account. Without a view, only the element and its level decide.
bool OdDgGraphicsElement::isVisible(const OdDgView* view) const {
  if (isInvisibleOverridable() || !hasSize()) return false;
  if (view && !showsType(*view, getElementType())) return false;
  if (const auto level = getLevelId().open<OdDgLevelTableRecord>()) {
    // If the host's flag is set, an element on the active level passes whatever the level or the
    // view says about that level.
    const bool always = database()->getHostAppServices().getVisibilityFlag() && level->isActive();
    if (!always && (!level->isVisible() || (view && !view->isLevelVisible(*level)))) return false;
  }
  const int elementClass = getElementClass();
  return !view || view->getShowConstructionsFlag() ||
         (elementClass != kConstruction && elementClass != kConstructionRule);
}

// Starts from the element's own values and lets the instance replace them one by one. Without a
// context or an instance they are answered unchanged.
OdDgLook OdDgGraphicsElement::lookIn(const OdGiContextForDgDatabase* context) const {
  OdDgLook look;
  look.color = getColorIndex();
  look.lineStyle = getLineStyleEntryId();
  look.lineWeight = getLineWeight();
  look.level = getLevelEntryId();
  look.elementClass = getElementClass();
  const OdDgInstanceOverrides* instance = context ? context->instance() : nullptr;
  if (!instance) return look;
  // The order matters: the instance's default level stands in only for the default one, and an
  // explicit level then beats both. With a default of 5, an element on kDgDefaultLevel gets 5, but
  // 9 if the instance also sets level 9.
  if (look.level == kDgDefaultLevel) look.level = instance->defaultLevel;
  look.level = instance->level.value_or(look.level);
  look.color = instance->color.value_or(look.color);
  look.lineStyle = instance->lineStyle.value_or(look.lineStyle);
  look.lineWeight = instance->lineWeight.value_or(look.lineWeight);
  look.elementClass = instance->elementClass.value_or(look.elementClass);
  return look;
}

OdDgLevelTableRecordPtr OdDgGraphicsElement::openLevelIn(
    const OdGiContextForDgDatabase* context) const {
  const uint32_t level = lookIn(context).level;
  // A level that the context knows comes before the database's own table, and there is no second
  // try in the table if its record doesn't open.
  if (const OdDgShownLevel* shown = context ? context->findShownLevel(level) : nullptr)
    return shown->record.open<OdDgLevelTableRecord>();
  return database() ? database()->getLevelTable()->openRecord(level) : nullptr;
}

bool OdDgGraphicsElement::isDisplayedInView(const OdGiContextForDgDatabase* context) const {
  const int elementClass = lookIn(context).elementClass, type = getElementType();
  if (isInvisibleOverridable() || elementClass == kLinearPatterned ||
      elementClass == kConstructionRule)
    return false;
  // Marks of elements that have no place.
  for (int i = 0; i < (is3dElement() ? 3 : 2); ++i)
    for (int64_t v : {header_.display.low[i], header_.display.size[i]})
      if (v == INT64_MIN || v == INT64_MAX) return false;
  // What cells hold lies on levels of its own.
  const bool isCell = odDgIsOneOf(
      type, {OdDgType::kCell, OdDgType::kSharedCellDefinition, OdDgType::kSharedCellReference});
  if (context && !isCell && context->hidesLevel(lookIn(context).level)) return false;
  // Without a view the checks above have the last word; with one, the context can't be null any
  // more, which the lines below rely on.
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (!view) return true;
  if (!showsType(*view, type)) return false;
  if (elementClass == kPattern) return context->showsPatterns();
  if (elementClass != kConstruction || view->getShowConstructionsFlag()) return true;
  // Construction elements that the view hides pass only if they are mere groups.
  return isMereGroup();
}

OdSmartPtr<const OdDgLineStyleModificationLinkage> OdDgGraphicsElement::getLineStyleModification()
    const {
  // A linkage with a multiline target counts as none, so neither its scale nor its modifiers reach
  // the drawing of the element.
  const auto linkage = peekLinkage<OdDgLineStyleModificationLinkage>();
  return linkage && linkage->hasMultilineTarget() ? nullptr : linkage;
}

OdSmartPtr<OdGiDgLineStyleModifiers> OdDgGraphicsElement::getLineStyleModifiers() const {
  const auto linkage = getLineStyleModification();
  if (!linkage) return nullptr;
  const auto modifiers = odNew<OdGiDgLineStyleModifiers>();
  if (linkage->hasDashScale()) modifiers->dashScale = linkage->getDashScale();
  if (linkage->hasGapScale()) modifiers->gapScale = linkage->getGapScale();
  modifiers->absoluteWidths = linkage->getAbsoluteWidths();
  const OdDgModelPtr model = odDgModelOf(*this);
  // Absolute widths are converted from UORs to working units: if 1 UOR is 0.001 units, a width of
  // 500 becomes 0.5. Relative widths, or those of an element without a model, are taken as they
  // are.
  const double unit = modifiers->absoluteWidths && model ? model->convertUORsToWorkingUnits(1) : 1;
  // A width mode of 1 sets the start width alone, a higher one both.
  if (linkage->getWidthMode() > 0) modifiers->startWidth = linkage->getStartWidth() * unit;
  if (linkage->getWidthMode() > 1) modifiers->endWidth = linkage->getEndWidth() * unit;
  modifiers->shiftMode = OdGiDgLineStyleModifiers::ShiftMode(linkage->getShiftMode());
  modifiers->shift =
      modifiers->shiftMode == modifiers->kFraction ? linkage->getFraction() : linkage->getShift();
  modifiers->cornerMode = linkage->getCornerMode();
  // Null stands for "nothing to modify", so callers never get an empty object.
  return modifiers->isEmpty() ? nullptr : modifiers;
}

// Sets linetype, scale and modifiers together, resetting the last two first, so nothing is left
// over from what was drawn before. A given scale takes the place of the linkage's scale, but not
// of its modifiers.
void OdDgGraphicsElement::setLineStyleTraits(const OdGiContextForDgDatabase& context,
                                             uint32_t style, uint32_t weight,
                                             std::optional<double> givenScale,
                                             OdGiTraits& traits) const {
  if (database())
    traits.linetype =
        weight ? database()->getLineStyleIdForDrawing(style) : database()->getLineStyleId(style);
  traits.linetypeScale = 1;
  traits.lineStyleModifiers = nullptr;
  // Styles 0 to 7 end here with a scale of 1, even if a scale was given.
  if (style <= 7) return;

  const OdDgModelPtr model =
      context.instance() ? context.instance()->model.open<OdDgModel>() : odDgModelOf(*this);
  if (!model || !model->getIgnoreLineStyleScaleFlag()) {
    // The context's scale comes first, then the model's, then 1. One that is practically zero
    // gives way to the design file's, and if that is zero too, the 1 from above stays. With a
    // model scale of 2 and a linkage scale of 3 the result is 6; with a given scale of 5 it is 10.
    double scale = context.lineStyleScale().value_or(model ? model->getLineStyleScale() : 1);
    if (std::fabs(scale) <= kGeTol) scale = database()->openDesignFileHeader()->getLineStyleScale();
    if (std::fabs(scale) > kGeTol) traits.linetypeScale = scale;
  }
  // The elements of shared cells are drawn in UORs.
  if (model && context.instance()) traits.linetypeScale *= model->convertWorkingUnitsToUORs(1);
  const auto linkage = getLineStyleModification();
  if (givenScale)
    traits.linetypeScale *= *givenScale;
  else if (linkage)
    traits.linetypeScale *= linkage->getScale();
  traits.lineStyleModifiers = getLineStyleModifiers();
}

// Opaque for what is no number.
static int alphaOf(double opacity) { return opacity < 1 ? int(std::max(opacity, 0.0) * 255) : 255; }

// The colour of the first component that has one of the palette.
static OdCmColor colorOfSolidComponents(const OdDgElement& solid, const OdCmColor& usual,
                                        const OdGiContextForDgDatabase& context) {
  // The walk goes on through the remaining components after a hit, so the test of found is what
  // keeps the first colour.
  std::optional<OdCmColor> found;
  solid.components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    OdCmColor color;
    if (!found && context.resolveColor(e.getColorIndex(), color, e.openLevelIn(&context)) &&
        color.method() == OdCmColor::kByDgnIndex)
      found = color;
  });
  return found.value_or(usual);
}

// A material from the display style wins over the element's own, unless it is null. Only if
// neither yields a real material is the white one considered.
OdDgElementId OdDgGraphicsElement::resolveMaterial(const OdGiContextForDgDatabase* context,
                                                   const OdCmColor& color) const {
  if (!canHaveMaterial()) return {};
  const auto styled = OdGiContextForDgDatabaseToDisplayStyleSupport::cast(context);
  OdDgElementId given;
  if (!styled || !styled->getMaterialOverride(given) || given.isNull()) given = getMaterial();
  if (isMaterial(given)) return given;

  // Faces in pure white get the white material, unless they have other colours besides.
  const int type = getElementType();
  // An empty id means that no material applies. The white one is considered only while drawing
  // with a context, for an element in a database and with a palette colour.
  if (!context || !database() || type == OdDgType::kCell || type == OdDgType::kText ||
      color.method() != OdCmColor::kByDgnIndex)
    return {};
  if (const auto fill = peekLinkage<OdDgFillColorLinkage>(); fill && fill->getColor()) return {};
  const OdCmColor shown = odDgIsOneOf(type, {OdDgType::kSurface, OdDgType::kSolid})
                              ? colorOfSolidComponents(*this, color, *context)
                              : color;
  // The low 16 bits are the palette index. The test is on the colour found there, so any index
  // that shows pure white counts.
  if (getColorByIndex(database(), shown.value() & 0xFFFF).rgbValue() != 0xFFFFFF) return {};
  if (hasFaceColors()) return {};
  return whiteMaterialOf(*database());
}

namespace {

const OdDgPlotStyleEntry& entryOf(const OdDgElement& element,
                                  const OdGiContextForDgDatabaseToPlotStyleSupport* plot) {
  // Lets callers hold a reference in every case. An entry without any settings leaves each trait
  // to the context.
  static const OdDgPlotStyleEntry kNothing;
  const OdDgPlotStyleEntry* given = plot ? plot->entryOf(element) : nullptr;
  return given ? *given : kNothing;
}

// Each trait by what the pen table says, or else by what the drawing makes of the element's own.
struct Resolver {
  const OdGiContextForDgDatabase& context;
  const OdDgPlotStyleEntry& entry;
  const OdDgLevelTableRecord* level;
  OdDgDatabase* database;
  // Refers to the caller's working copy, so nothing is seen by the drawing until the caller passes
  // it to setAll().
  OdGiTraits& traits;

  void setColor(uint32_t color) const {
    if (!applyPlotStyleColor(traits.color, entry)) context.resolveColor(color, traits.color, level);
  }

  // After the colour.
  void setFill(const OdDgFillColorLinkage* own) const {
    // Starts from the line colour, which is why setColor() must have run.
    OdCmColor fill = traits.color;
    const bool hasOwn = own && context.resolveColor(own->getColor(), fill, level);
    // If the pen table gives a fill mode, it alone decides, and only 1 goes on. Without one, there
    // must be a fill colour from the element or from the table.
    if (entry.fillMode ? *entry.fillMode != 1 : !hasOwn && !entry.fillColor) return;
    applyPlotStyleColorWithGrey(fill, database, entry);
    traits.secondaryColor = fill;
    traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
  }

  // Answers the weight of designs that it has come to.
  uint32_t setLineWeight(uint32_t own) const {
    const bool isGiven = entry.lineWeight && !entry.lineWeight->mode;
    uint32_t weight = isGiven ? entry.lineWeight->weight : 0;
    // If neither the table nor the context has a weight, the trait keeps its former value.
    if (isGiven || context.resolveLineWeight(own, weight, level))
      traits.lineWeight = dgnWeightToLineWeight(weight);
    // Converted there and back, so that the answer matches the weight as drawn.
    // setLineStyleTraits() picks its lookup by whether this is zero.
    return lineWeightToDgnWeight(dgnWeightToLineWeight(weight));
  }

  // The scale changes only for a style that the pen table gives.
  std::optional<uint32_t> findLineStyle(uint32_t own, std::optional<double>& scale) const {
    uint32_t style = 0;
    if (double given = 1; applyPlotStyleLineStyle(style, given, entry, database))
      scale = given;
    else if (!context.resolveLineStyle(own, style, level))
      return {};
    return style;
  }
};

// The first source that speaks decides: the pen table, the view's flag, the display style. Only
// after these are the transparencies of element, level and database multiplied. A table value of
// 50 gives 127, even in a view that shows no transparency.
int alphaIn(const OdDgGraphicsElement& element, const OdDgLevelTableRecord* level,
            const OdGiContextForDgDatabase* context, const OdDgPlotStyleEntry& entry) {
  if (entry.transparency) return alphaOf(1 - *entry.transparency / 100.0);
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (view && !view->getShowTransparencyFlag()) return 255;
  const auto styled = OdGiContextForDgDatabaseToDisplayStyleSupport::cast(context);
  if (uint32_t given = 0; styled && styled->getTransparencyOverride(given)) return int(given & 255);

  int alpha = alphaOf(1 - element.getTransparency());
  // An element and a level that are both half transparent give 127 * 127 / 255 = 63.
  if (level) alpha = alpha * alphaOf(1 - level->getTransparencyFraction()) / 255;
  const OdDgDatabase* database = element.database();
  if (database && database->hasTransparency())
    alpha = alpha * int(database->getTransparency() & 255) / 255;
  return alpha;
}

}  // namespace

// Works on a copy of the traits and sets them all at once at the end. Without a context, colour,
// fill, weight and line style stay as they were, while layer, transparency, material and thickness
// are still set.
uint32_t OdDgGraphicsElement::setAttributesOwn(OdGiSubEntityTraits& subEntityTraits) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  const auto* plot = plotStyleContextFromTraits(subEntityTraits);
  // Pen tables count only while plotting.
  if (plot && !plot->isPlotGeneration()) plot = nullptr;
  const OdDgPlotStyleEntry& entry = entryOf(*this, plot);
  const OdDgLevelTableRecordPtr level = openLevelIn(context);

  OdGiTraits traits = subEntityTraits.get();
  traits.layer = level ? level->elementId() : OdDgElementId();
  if (context) {
    const OdDgLook look = lookIn(context);
    const Resolver resolver{*context, entry, level, database(), traits};
    resolver.setColor(look.color);
    resolver.setFill(peekLinkage<OdDgFillColorLinkage>());
    const uint32_t weight = resolver.setLineWeight(look.lineWeight);
    std::optional<double> scale;
    if (plot && plot->getFixedLineStyleFlag()) scale = plot->getFixedLineStyle().scale;
    if (const auto style = resolver.findLineStyle(look.lineStyle, scale)) {
      setLineStyleTraits(*context, *style, weight, scale, traits);
      // The level's own scale is added only where the style really came from the level. A scale
      // from the pen table or the plot rules it out.
      if (look.lineStyle == kDgLineStyleByLevel && level && !scale &&
          *style == level->getElementLineStyleEntryId() && odDgIsCustomLineStyle(*style))
        traits.linetypeScale *= level->getElementLineStyleScale();
    }
    if (plot) traits.plotStyle = findPlotStyleId(*plot, entry, weight);
    if (plot && (entry.fillStyle || plot->getFixedFillStyleFlag()))
      traits.fillType = kOdGiFillAlways;
  }
  constexpr uint32_t kByAlpha = 2u << 24;
  // The upper byte says how to read the value, the lowest holds the alpha: 127 gives 0x0200007F.
  traits.transparency = kByAlpha | uint32_t(alphaIn(*this, level, context, entry));
  // Must follow the colour, since the white material depends on the resolved one.
  traits.material = resolveMaterial(context, traits.color);
  traits.thickness = getThickness();
  subEntityTraits.setAll(traits);
  return kDrawnHere | (entry.hidden || !isDisplayedInView(context) ? kInvisible : 0);
}

// Changes only what the part's look specifies; the rest stays as the target has it, usually from
// setAttributesOwn().
void OdDgGraphicsElement::setPartTraits(const PartLook& look, const OdDgLevelTableRecord* level,
                                        OdGiSubEntityTraits& target) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(target);
  if (!context) return;
  OdGiTraits traits = target.get();
  const Resolver resolver{*context, entryOf(*this, plotStyleContextFromTraits(target)), level,
                          database(), traits};
  if (look.color) resolver.setColor(*look.color);
  // Zero if the part names no weight, and then the style is looked up as for weight zero.
  const uint32_t weight = look.lineWeight ? resolver.setLineWeight(*look.lineWeight) : 0;
  if (std::optional<double> scale = look.lineStyleScale; look.lineStyle && database())
    if (const auto style = resolver.findLineStyle(*look.lineStyle, scale)) {
      if (look.lineStyleScale)
        setLineStyleTraits(*context, *style, weight, scale, traits);
      else
        traits.linetype = database()->getLineStyleId(*style);
    }
  target.setAll(traits);
}

bool OdDgGraphicsElement::queryContextDisplayFlag(const OdGiCommonDraw& draw) {
  const OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (view && view->getShowFillsFlag()) return true;
  const auto* plot = plotStyleContextFromTraits(traits);
  // Reads back the plot style that setAttributesOwn() has put into the traits, so those must be
  // set before this is asked.
  const auto style = plot && plot->isPlotGeneration() && draw.regenType() == kOdGiStandardDisplay
                         ? OdDgElementId::from(traits.get().plotStyle).open<OdDgInternalPlotStyle>()
                         : nullptr;
  return style && style->symbology.fillStyle;
}

bool OdDgGraphicsElement::showsFill(const OdGiCommonDraw& draw) {
  if (draw.regenType() == kOdGiHideOrShade || draw.regenType() == kOdGiRender) return true;
  // The flag is the one that setFill() raises. Outside shading and rendering, a fill needs both
  // that and the consent of the view or the plot style.
  return draw.subEntityTraits().get().drawFlags & OdGiTraits::kFillInSecondaryColor &&
         queryContextDisplayFlag(draw);
}
