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

bool OdDgGraphicsElement::isVisible(const OdDgView* view) const {
  if (isInvisibleOverridable()) return false;
  if (getElementType() == OdDgType::kDimension && view && !view->getShowDimensionsFlag())
    return false;
  if (const auto level = getLevelId().open<OdDgLevelTableRecord>()) {
    const bool always = level->isActive() && database()->getHostAppServices().showActiveLevel;
    if (!always && (!level->isVisible() || (view && !view->isLevelVisible(*level)))) return false;
  }
  const int elementClass = getElementClass();
  return !view || view->getShowConstructionsFlag() ||
         (elementClass != kConstruction && elementClass != kConstructionRule);
}

OdDgLook OdDgGraphicsElement::lookIn(const OdGiContextForDgDatabase* context) const {
  OdDgLook look;
  look.color = getColorIndex();
  look.lineStyle = getLineStyleEntryId();
  look.lineWeight = getLineWeight();
  look.level = getLevelEntryId();
  look.elementClass = getElementClass();
  const OdDgInstanceOverrides* instance = context ? context->instance() : nullptr;
  if (!instance) return look;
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
  return database() ? database()->getLevelTable()->openRecord(lookIn(context).level) : nullptr;
}

bool OdDgGraphicsElement::isDisplayedInView(const OdGiContextForDgDatabase* context) const {
  const int elementClass = lookIn(context).elementClass, type = getElementType();
  if (isInvisibleOverridable() || elementClass == 5 || elementClass == kConstructionRule)
    return false;
  // Marks of elements that have no place.
  for (int i = 0; i < (is3dElement() ? 3 : 2); ++i)
    for (int64_t v : {header_.display.low[i], header_.display.size[i]})
      if (v == INT64_MIN || v == INT64_MAX) return false;
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (!view) return true;
  if (type == OdDgType::kText && view->getHideTextFlag()) return false;
  if (type == OdDgType::kDimension && !view->getShowDimensionsFlag()) return false;
  if (type == OdDgType::kTag && !view->getShowTagsFlag()) return false;
  if (elementClass == kPattern) return view->getShowPatternsFlag();
  if (elementClass != kConstruction || view->getShowConstructionsFlag()) return true;
  return isMereGroup();
}

OdSmartPtr<OdGiDgLineStyleModifiers> OdDgGraphicsElement::getLineStyleModifiers() const {
  const auto linkage = findLinkage<OdDgLineStyleModificationLinkage>();
  if (!linkage) return nullptr;
  const auto modifiers = odNew<OdGiDgLineStyleModifiers>();
  if (linkage->has(linkage->kDashScale)) modifiers->dashScale = linkage->dashScale;
  if (linkage->has(linkage->kGapScale)) modifiers->gapScale = linkage->gapScale;
  modifiers->absoluteWidths = linkage->has(linkage->kAbsoluteWidths);
  const OdDgModelPtr model = odDgModelOf(*this);
  const double unit = modifiers->absoluteWidths && model ? model->convertUORsToWorkingUnits(1) : 1;
  if (linkage->getWidthMode() > 0) modifiers->startWidth = linkage->startWidth * unit;
  if (linkage->getWidthMode() > 1) modifiers->endWidth = linkage->endWidth * unit;
  modifiers->shiftMode = OdGiDgLineStyleModifiers::ShiftMode(linkage->getShiftMode());
  modifiers->shift =
      modifiers->shiftMode == modifiers->kFraction ? linkage->fraction : linkage->shift;
  modifiers->cornerMode = linkage->getCornerMode();
  return modifiers->isEmpty() ? nullptr : modifiers;
}

void OdDgGraphicsElement::setLineStyleTraits(const OdGiContextForDgDatabase& context,
                                             uint32_t style, uint32_t weight,
                                             std::optional<double> givenScale,
                                             OdGiTraits& traits) const {
  if (database())
    traits.linetype =
        weight ? database()->getLineStyleIdForDrawing(style) : database()->getLineStyleId(style);
  traits.linetypeScale = 1;
  traits.lineStyleModifiers = nullptr;
  if (style <= 7) return;

  const OdDgModelPtr model =
      context.instance() ? context.instance()->model.open<OdDgModel>() : odDgModelOf(*this);
  if (model && !model->getIgnoreLineStyleScaleFlag()) {
    double scale = context.lineStyleScale().value_or(model->getLineStyleScale());
    if (std::fabs(scale) <= kGeTol) scale = database()->openDesignFileHeader()->getLineStyleScale();
    if (std::fabs(scale) > kGeTol) traits.linetypeScale = scale;
  }
  // The elements of shared cells are drawn in UORs.
  if (model && context.instance()) traits.linetypeScale *= model->convertWorkingUnitsToUORs(1);
  const auto linkage = findLinkage<OdDgLineStyleModificationLinkage>();
  if (givenScale)
    traits.linetypeScale *= *givenScale;
  else if (linkage && linkage->has(linkage->kScale))
    traits.linetypeScale *= linkage->scale;
  traits.lineStyleModifiers = getLineStyleModifiers();
}

// Opaque for what is no number.
static int alphaOf(double opacity) { return opacity < 1 ? int(std::max(opacity, 0.0) * 255) : 255; }

// That of the first component whose colour is one of the palette.
static OdCmColor colorOfSolidComponents(const OdDgElement& solid, const OdCmColor& usual,
                                        const OdGiContextForDgDatabase& context) {
  std::optional<OdCmColor> found;
  solid.components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    OdCmColor color;
    if (!found && context.resolveColor(e.getColorIndex(), e.openLevelIn(&context), color) &&
        color.method() == OdCmColor::kByDgnIndex)
      found = color;
  });
  return found.value_or(usual);
}

OdDgElementId OdDgGraphicsElement::resolveMaterial(const OdGiContextForDgDatabase* context,
                                                   const OdCmColor& color) const {
  if (!canHaveMaterial()) return {};
  const auto styled = OdGiContextForDgDatabaseToDisplayStyleSupport::cast(context);
  const OdDgElementId given = styled && !styled->displayStyle.material.isNull()
                                  ? styled->displayStyle.material
                                  : getMaterial();
  if (isMaterial(given)) return given;

  // Faces in pure white get the white material, unless they have other colours besides.
  const int type = getElementType();
  if (!context || !database() || type == OdDgType::kCell || type == OdDgType::kText ||
      color.method() != OdCmColor::kByDgnIndex)
    return {};
  if (const auto fill = findLinkage<OdDgFillColorLinkage>(); fill && fill->color) return {};
  const OdCmColor shown = odDgIsOneOf(type, {OdDgType::kSurface, OdDgType::kSolid})
                              ? colorOfSolidComponents(*this, color, *context)
                              : color;
  if (getColorByIndex(database(), shown.value() & 0xFFFF).rgbValue() != 0xFFFFFF) return {};
  if (hasFaceColors()) return {};
  return whiteMaterialOf(*database());
}

uint32_t OdDgGraphicsElement::setAttributesOwn(OdGiSubEntityTraits& subEntityTraits) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  const auto styled = OdGiContextForDgDatabaseToDisplayStyleSupport::cast(context);
  const auto* plot = plotStyleContextFromTraits(subEntityTraits);
  if (plot && !plot->isPlotGeneration) plot = nullptr;
  static const OdDgPlotStyleEntry kNothing;
  const OdDgPlotStyleEntry* given = plot ? plot->entryOf(*this) : nullptr;
  const OdDgPlotStyleEntry& entry = given ? *given : kNothing;

  const OdDgLook look = lookIn(context);
  const OdDgLevelTableRecordPtr level = openLevelIn(context);
  OdGiTraits traits = subEntityTraits.get();
  traits.layer = level ? level->elementId() : OdDgElementId();

  int alpha = alphaOf(1 - getTransparency());
  if (level) alpha = alpha * alphaOf(1 - level->getTransparency()) / 255;
  if (database() && database()->hasTransparency())
    alpha = alpha * int(database()->getTransparency() & 255) / 255;
  if (context) {
    if (!applyPlotStyleColor(traits.color, entry))
      context->resolveColor(look.color, level.get(), traits.color);

    const auto linkage = findLinkage<OdDgFillColorLinkage>();
    OdCmColor fill = traits.color;
    bool isFilled = linkage && context->resolveColor(linkage->color, level.get(), fill);
    isFilled = entry.fillMode ? *entry.fillMode == 1 : isFilled || entry.fillColor;
    if (isFilled) {
      applyPlotStyleColorWithGrey(fill, database(), entry);
      traits.secondaryColor = fill;
      traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
    }

    uint32_t weight = 0, style = 0;
    if (entry.lineWeight && !entry.lineWeight->mode)
      traits.lineWeight = dgnWeightToLineWeight(weight = entry.lineWeight->weight);
    else if (context->resolveLineWeight(look.lineWeight, level.get(), weight))
      traits.lineWeight = dgnWeightToLineWeight(weight);

    std::optional<double> scale;
    if (plot && plot->fixed.lineStyle) scale = plot->fixed.lineStyle->scale;
    double ofEntry = 1;
    const bool isGiven = applyPlotStyleLineStyle(style, ofEntry, entry, database());
    if (isGiven) scale = ofEntry;
    if (isGiven || context->resolveLineStyle(look.lineStyle, level.get(), style))
      setLineStyleTraits(*context, style, weight, scale, traits);

    if (styled && styled->displayStyle.transparency)
      alpha = alphaOf(1 - *styled->displayStyle.transparency);
    if (const OdDgViewPtr view = context->openView(); view && !view->getShowTransparencyFlag())
      alpha = 255;
    if (entry.transparency) alpha = alphaOf(1 - *entry.transparency / 100.0);
    if (plot) traits.plotStyle = findPlotStyleId(*plot, entry, weight);
    if (plot && (entry.fillStyle || plot->fixed.fillStyle)) traits.fillType = kOdGiFillAlways;
  }
  traits.transparency = 2u << 24 | uint32_t(alpha);
  traits.material = resolveMaterial(context, traits.color);
  traits.thickness = getThickness();
  subEntityTraits.setAll(traits);
  return kDrawnHere | (entry.hidden || !isDisplayedInView(context) ? kInvisible : 0);
}

void OdDgGraphicsElement::setPartTraits(const PartLook& look, const OdDgLevelTableRecord* level,
                                        OdGiSubEntityTraits& target) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(target);
  if (!context) return;
  const auto* plot = plotStyleContextFromTraits(target);
  static const OdDgPlotStyleEntry kNothing;
  const OdDgPlotStyleEntry* given = plot ? plot->entryOf(*this) : nullptr;
  const OdDgPlotStyleEntry& entry = given ? *given : kNothing;

  OdGiTraits traits = target.get();
  uint32_t weight = 0, style = 0;
  double scale = 1;
  if (look.color && !applyPlotStyleColor(traits.color, entry))
    context->resolveColor(*look.color, level, traits.color);
  const bool isPlain = entry.lineWeight && !entry.lineWeight->mode;
  if (look.lineWeight && (isPlain || context->resolveLineWeight(*look.lineWeight, level, weight)))
    traits.lineWeight = dgnWeightToLineWeight(isPlain ? entry.lineWeight->weight : weight);
  if (look.lineStyle && database() &&
      (applyPlotStyleLineStyle(style, scale, entry, database()) ||
       context->resolveLineStyle(*look.lineStyle, level, style)))
    traits.linetype = database()->getLineStyleId(style);
  target.setAll(traits);
}

bool OdDgGraphicsElement::queryContextDisplayFlag(const OdGiCommonDraw& draw) {
  const OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (view && view->getShowFillsFlag()) return true;
  const auto* plot = plotStyleContextFromTraits(traits);
  const auto style = plot && plot->isPlotGeneration && draw.regenType() == kOdGiStandardDisplay
                         ? OdDgElementId::from(traits.get().plotStyle).open<OdDgInternalPlotStyle>()
                         : nullptr;
  return style && style->symbology.fillStyle;
}

bool OdDgGraphicsElement::showsFill(const OdGiCommonDraw& draw) {
  if (draw.regenType() == kOdGiHideOrShade || draw.regenType() == kOdGiRender) return true;
  return draw.subEntityTraits().get().drawFlags & OdGiTraits::kFillInSecondaryColor &&
         queryContextDisplayFlag(draw);
}
