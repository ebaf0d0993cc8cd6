#include "dgn/source/elements/OdDgGraphicsElement.h"

#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/OdDgMaterialLinkage.h"
#include "dgn/source/elements/OdDgStringLinkage.h"
#include "dgn/source/linestyles/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

ODRX_DEFINE(OdDgGraphicsElement)

void OdDgGraphicsElement::ownerChanged(OdDgElement& owner) {
  if (!is3dAsOwner_) return;
  if (owner.isKindOf(OdDgModel::desc()))
    set3dFlag(static_cast<OdDgModel&>(owner).is3d());
  else if (owner.isKindOf(desc()))
    set3dFlag(static_cast<OdDgGraphicsElement&>(owner).get3dFlag());
}

void OdDgGraphicsElement::point(OdDgFiler& f, OdGePoint3d& p) const {
  if (is3dForm()) return f.point3d(p);
  OdGePoint2d flat = p.convert2d();
  f.point2d(flat);
  p = OdGePoint3d(flat);
}

// --- symbology

void OdDgGraphicsElement::setColorIndex(uint32_t index) {
  prepareWrite();
  header_.display.color = index;
}

void OdDgGraphicsElement::setLineWeight(uint32_t weight) {
  if (weight > 31 && weight < kDgByCell) throw OdError(eInvalidInput);
  prepareWrite();
  header_.display.lineWeight = weight;
}

OdCmColor OdDgGraphicsElement::getColor() const {
  if (!database() || !isValidColorIndex(database(), getColorIndex())) throw OdError(eNotApplicable);
  return getColorByIndex(database(), getColorIndex());
}

void OdDgGraphicsElement::setColor(const OdCmColor& color) {
  if (!database()) throw OdError(eOwnerNotSet);
  setColorIndex(::getColorIndex(database(), color));
}

OdDgElementId OdDgGraphicsElement::getLevelId() const {
  return database() ? database()->getTable<OdDgLevelTable>()->getAt(getLevelEntryId())
                    : OdDgElementId();
}

void OdDgGraphicsElement::setLevelId(OdDgElementId id) {
  const auto level = id.open<OdDgLevelTableRecord>();
  if (!level && !id.isNull()) throw OdError(eNotThatKindOfClass);
  setLevelEntryId(level ? level->getEntryId() : UINT32_MAX);
}

void OdDgGraphicsElement::setGraphicGroup(uint32_t group) {
  if (group > 0xFFFF) throw OdError(eInvalidInput);
  prepareWrite();
  header_.display.graphicGroup = group;
}

void OdDgGraphicsElement::setElementClass(int elementClass) {
  prepareWrite();
  uint16_t& p = header_.display.properties;
  p = uint16_t((p & ~DisplayBlock::kClassMask) | (elementClass & DisplayBlock::kClassMask));
}

int OdDgGraphicsElement::getDisplayPriority() const {
  const int p = header_.display.displayPriority;
  return p >= -10000000 && p <= 10000000 ? p : 0;
}

void OdDgGraphicsElement::setDisplayPriority(int priority) {
  prepareWrite();
  header_.display.displayPriority = priority;
}

double OdDgGraphicsElement::getThickness() const {
  const auto linkage = findLinkage<OdDgThicknessLinkage>();
  return linkage ? linkage->thickness : 0;
}

void OdDgGraphicsElement::setThickness(double thickness) {
  OdDgThicknessLinkage linkage;
  linkage.thickness = thickness;
  replaceLinkage(std::fabs(thickness) > kGeTol ? &linkage : nullptr);
}

void OdDgGraphicsElement::copySymbologyFrom(const OdDgGraphicsElement& other) {
  if (!database() && other.database()) setDatabase(other.database());
  setLevelEntryId(other.getLevelEntryId());
  setColorIndex(other.getColorIndex());
  setLineWeight(other.getLineWeight());
  setLineStyleEntryId(other.getLineStyleEntryId());
  const auto changes = other.findLinkage<OdDgLineStyleModificationLinkage>();
  if (changes && !changes->has(changes->kMultilineTarget) && getLineStyleEntryId() > 7)
    replaceLinkage(changes.get());
}

void OdDgGraphicsElement::applyDatabaseDefaults(OdDgDatabase* target) {
  prepareWrite();
  if (!database() && !target) throw OdError(eNoDatabase);
  if (target && database() && target != database()) throw OdError(eWrongDatabase);
  if (target) setDatabase(target);
  setLevelEntryId(database()->getDesignFileHeader()->getActiveLevelEntryId());
}

// --- fill and material

bool OdDgGraphicsElement::isClosedElement() const {
  const int type = getElementType();
  return type == 2 || type == 6 || type == 14 || type == 15;
}

OdDgGraphicsElement::FillType OdDgGraphicsElement::getFillType() const {
  if (isClosedElement())
    for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgFillLinkage::kPrimaryId)) {
      if (l->isA() == OdDgGradientFillLinkage::desc()) return kGradientFill;
      if (l->isA() == OdDgFillColorLinkage::desc()) return kColorFill;
    }
  return kNoFill;
}

uint32_t OdDgGraphicsElement::getFillColor() const {
  const auto fill = findLinkage<OdDgFillColorLinkage>();
  return fill && isClosedElement() ? fill->color : 0;
}

OdDgGradientFill OdDgGraphicsElement::getGradientFill() const {
  const auto fill = findLinkage<OdDgGradientFillLinkage>();
  return fill && isClosedElement() ? fill->gradient : OdDgGradientFill();
}

void OdDgGraphicsElement::removeFill() {
  replaceLinkages({OdDgFillColorLinkage::desc(), OdDgGradientFillLinkage::desc()},
                  OdDgFillLinkage::kPrimaryId, nullptr);
}

void OdDgGraphicsElement::setFillColor(uint32_t index) {
  if (!isClosedElement()) return;
  removeFill();
  OdDgFillColorLinkage fill;
  fill.color = index;
  addLinkage(&fill);
}

void OdDgGraphicsElement::setGradientFill(const OdDgGradientFill& gradient) {
  if (!isClosedElement()) return;
  removeFill();
  OdDgGradientFillLinkage fill;
  fill.gradient = gradient;
  addLinkage(&fill);
}

double OdDgGraphicsElement::getTransparency() const {
  const auto linkage = findLinkage<OdDgTransparencyLinkage>();
  return linkage ? linkage->transparency : 0;
}

void OdDgGraphicsElement::setTransparency(double transparency) {
  OdDgTransparencyLinkage linkage;
  linkage.transparency = transparency;
  replaceLinkage(std::fabs(transparency) > kGeTol ? &linkage : nullptr);
  if (components())
    components()->forEach(kOdDgForWrite, [transparency](OdDgElement& e) {
      if (e.isKindOf(desc())) static_cast<OdDgGraphicsElement&>(e).setTransparency(transparency);
    });
}

bool OdDgGraphicsElement::canHaveMaterial() const {
  static constexpr int kTypes[] = {0, 2, 6, 13, 14, 15, 17, 18, 19, 23, 24, 27, 105};
  return std::find(std::begin(kTypes), std::end(kTypes), getElementType()) != std::end(kTypes);
}

OdDgElementId OdDgGraphicsElement::getMaterial() const {
  if (!canHaveMaterial() || !database()) return {};
  const OdDgElementPtr table = database()->openTable(96, 18);
  if (!table || !table->isKindOf(OdDgTable::desc())) return {};
  if (const auto linkage = findLinkage<OdDgInternalMaterialLinkage>()) {
    const OdDgElementId id = database()->getElementId(linkage->materialId);
    if (static_cast<OdDgTable&>(*table).has(id)) return id;
  }
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgMaterialLinkage::kPrimaryId))
    if (l->isA() == OdDgMaterialLinkage::desc()) {
      const OdDgElementId id =
          static_cast<OdDgTable&>(*table).getAt(static_cast<OdDgMaterialLinkage&>(*l).name);
      if (!id.isNull()) return id;
    }
  return {};
}

void OdDgGraphicsElement::setMaterial(OdDgElementId material) {
  if (!canHaveMaterial()) return;
  removeLinkages(OdDgMaterialLinkage::kPrimaryId);
  OdDgInternalMaterialLinkage linkage;
  linkage.materialId = material.getHandle();
  replaceLinkage(material.isNull() ? nullptr : &linkage);
}

// --- drawing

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

  const OdDgModelPtr model = context.instance() ? context.instance()->model.open<OdDgModel>()
                                                : odDgModelOf(*this);
  if (model && !model->getIgnoreLineStyleScaleFlag()) {
    double scale = context.lineStyleScale().value_or(model->getLineStyleScale());
    if (std::fabs(scale) <= kGeTol) scale = database()->getDesignFileHeader()->getLineStyleScale();
    if (std::fabs(scale) > kGeTol) traits.linetypeScale = scale;
  }
  const auto linkage = findLinkage<OdDgLineStyleModificationLinkage>();
  if (linkage && linkage->has(linkage->kScale)) traits.linetypeScale *= linkage->scale;
  traits.lineStyleModifiers = getLineStyleModifiers();
}

uint32_t OdDgGraphicsElement::setAttributes(OdGiSubEntityTraits& subEntityTraits) const {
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

OdResult OdDgGraphicsElement::getGeomExtents(OdGeExtents3d& extents) const {
  OdGiContextForDgDatabase context(database());
  return odgiDrawnExtents(*this, extents, &context);
}

double scaledDrawDeviation(const OdGiCommonDraw& draw, OdGiDeviationType type,
                           const OdGePoint3d& at) {
  return draw.deviation(type, at) /
         std::max(draw.geometry().getModelToWorldTransform().scale(), 1e-100);
}
