// How elements say what they look like, and what becomes of that in a drawing: the levels, cells,
// references and views around them have their say as well.
#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/OdDgMaterialLinkage.h"
#include "dgn/source/linestyles/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"

bool OdDgGraphicsElement::isVisible(const OdDgView* view) const {
  if (getInvisibleFlag()) return false;
  if (const auto level = getLevelId().open<OdDgLevelTableRecord>())
    if (!level->isVisible() || (view && !view->isLevelVisible(*level))) return false;
  return !view || getElementClass() != kConstruction || view->getShowConstructionsFlag();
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
  return database() ? database()->getTable<OdDgLevelTable>()->openRecord(lookIn(context).level)
                    : nullptr;
}

bool OdDgGraphicsElement::isDisplayedInView(const OdGiContextForDgDatabase* context) const {
  const int elementClass = lookIn(context).elementClass, type = getElementType();
  if (getInvisibleFlag() || elementClass == 5 || elementClass == 6) return false;
  // Marks of elements that have no place.
  for (int i = 0; i < (get3dFlag() ? 3 : 2); ++i)
    for (int64_t v : {header_.display.low[i], header_.display.size[i]})
      if (v == INT64_MIN || v == INT64_MAX) return false;
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  if (!view) return true;
  return !(type == 17 && view->getHideTextFlag()) &&
         !(type == 33 && !view->getShowDimensionsFlag()) &&
         !(type == 37 && !view->getShowTagsFlag()) &&
         !(elementClass == kPattern && !view->getShowPatternsFlag()) &&
         !(elementClass == kConstruction && type != 2 && !view->getShowConstructionsFlag());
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
                                             const OdDgLevelTableRecord* level,
                                             OdGiTraits& traits) const {
  uint32_t style = 0;
  if (!context.resolveLineStyle(lookIn(&context).lineStyle, level, style)) return;
  if (database()) traits.linetype = database()->getLineStyleId(style);
  traits.linetypeScale = 1;
  traits.lineStyleModifiers = nullptr;
  if (style <= 7) return;

  const OdDgModelPtr model =
      context.instance() ? context.instance()->model.open<OdDgModel>() : odDgModelOf(*this);
  if (model && !model->getIgnoreLineStyleScaleFlag()) {
    double scale = context.lineStyleScale().value_or(model->getLineStyleScale());
    if (std::fabs(scale) <= kGeTol) scale = database()->getDesignFileHeader()->getLineStyleScale();
    if (std::fabs(scale) > kGeTol) traits.linetypeScale = scale;
  }
  const auto linkage = findLinkage<OdDgLineStyleModificationLinkage>();
  if (linkage && linkage->has(linkage->kScale)) traits.linetypeScale *= linkage->scale;
  traits.lineStyleModifiers = getLineStyleModifiers();
}

uint32_t OdDgGraphicsElement::setAttributesOwn(OdGiSubEntityTraits& subEntityTraits) const {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  const OdDgLook look = lookIn(context);
  const OdDgLevelTableRecordPtr level = openLevelIn(context);
  OdGiTraits traits = subEntityTraits.get();
  traits.layer = level ? level->elementId() : OdDgElementId();

  double opacity = 1 - getTransparency();
  if (level) opacity *= 1 - level->getTransparency();
  if (context) {
    context->resolveColor(look.color, level.get(), traits.color);
    if (const auto fill = findLinkage<OdDgFillColorLinkage>())
      if (context->resolveColor(fill->color, level.get(), traits.secondaryColor))
        traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
    uint32_t weight = 0;
    if (context->resolveLineWeight(look.lineWeight, level.get(), weight))
      traits.lineWeight = dgnWeightToLineWeight(weight);
    setLineStyleTraits(*context, level.get(), traits);
    if (context->overrides.transparency) opacity = 1 - *context->overrides.transparency;
    if (const OdDgViewPtr view = context->openView(); view && !view->getShowTransparencyFlag())
      opacity = 1;
  }
  traits.transparency = 2u << 24 | uint32_t(std::clamp(opacity, 0.0, 1.0) * 255);
  traits.material = context && !context->overrides.material.isNull()
                        ? OdGiId(context->overrides.material)
                        : OdGiId(getMaterial());
  traits.thickness = getThickness();
  subEntityTraits.setAll(traits);
  return kDrawnHere | (isDisplayedInView(context) ? 0 : kInvisible);
}

bool OdDgGraphicsElement::showsFill(const OdGiCommonDraw& draw) {
  if (draw.regenType() == kOdGiHideOrShade || draw.regenType() == kOdGiRender) return true;
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const OdDgViewPtr view = context ? context->openView() : nullptr;
  return view && view->getShowFillsFlag() &&
         draw.subEntityTraits().get().drawFlags & OdGiTraits::kFillInSecondaryColor;
}
