/*
 * Turns the fill color, gradient and pattern of an area or a cell into hatches beside its outline.
 * What is inside is first collected in a Fill, less what the view hides; importHatches then builds
 * one bare hatch from the boundaries and copies it for each part. Single elements bring their
 * boundary along, while a cell has its components imported as curves for it. During that,
 * convertingCellComponents in the shared import context keeps the components from being filled
 * themselves, so cells don't fill twice.
 */
#include "dgnimport/converters/Fills.h"

#include "dgn/source/cells/OdDgCellDisplayOrder.h"
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgnimport/Layers.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "dgnimport/fills/HatchLoops.h"
#include "dgnimport/fills/Patterns.h"

namespace TD_DGN_IMPORT {

namespace {

using Hatches = std::vector<OdSmartPtr<OdDbHatch>>;

// What is inside of an area.
struct Fill {
  std::optional<uint32_t> color;
  std::optional<OdDgGradientFill> gradient;
  OdSmartPtr<OdDgPatternLinkage> pattern;
  OdDgGraphicsElementPtr patternSource;  // whose properties the pattern's hatch gets

  // Both take only what is still missing.
  void collectColors(const OdDgGraphicsElement& element) {
    // What was found first stays, so the order in which callers pass elements is their order of
    // precedence.
    if (const auto linkage = color ? nullptr : element.findLinkage<OdDgFillColorLinkage>())
      color = linkage->getColor();
    if (const auto linkage = gradient ? nullptr : element.findLinkage<OdDgGradientFillLinkage>())
      gradient = linkage->getGradient();
  }
  void collectPattern(const OdDgGraphicsElement& element) {
    for (const OdDgAttributeLinkagePtr& linkage :
         element.getLinkages(OdDgPatternLinkage::kPrimaryId)) {
      const auto candidate = OdDgPatternLinkage::cast(linkage.get());
      // Proxy patterns are passed over, and of the others the first one counts.
      if (pattern || !candidate || candidate->getType() == OdDgPatternLinkage::kProxyPattern)
        continue;
      pattern = candidate;
      patternSource = &element;
    }
  }
  void keepWhatTheViewShows() {
    const ModelLook& look = OdDgnImportContext::current().look;
    if (!look.shows(kFills)) color.reset();
    // Gradients are shown and hidden together with patterns, not with the fill colors.
    if (!look.shows(kPatterns)) {
      gradient.reset();
      pattern = nullptr;
    }
  }
  bool isEmpty() const { return !color && !gradient && !pattern; }
};

OdDgCellHeaderPtr owningCell(const OdDgGraphicsElement& element) {
  return element.ownerId().open<OdDgCellHeader>();
}

Fill fillOf(const OdDgGraphicsElement& element) {
  Fill fill;
  // Components imported as outlines get an empty fill, and so no hatches.
  if (OdDgnImportContext::current().convertingCellComponents) return fill;
  fill.collectColors(element);
  // The pattern of a cell wins. Where the cell is one area, it is that area which gets it.
  const OdDgCellHeaderPtr cell = owningCell(element);
  // Without a pattern on the cell, the element's own is used. With one, the element gets the
  // cell's pattern, unless the cell has an area pattern: then the element gets none, as it would
  // be patterned twice.
  if (!cell || cell->getLinkages(OdDgPatternLinkage::kPrimaryId).empty())
    fill.collectPattern(element);
  else if (!cellHasAreaPattern(*cell))
    fill.collectPattern(*cell);
  fill.keepWhatTheViewShows();
  return fill;
}

Fill groupFillOf(const OdDgGraphicsElement& cell) {
  Fill fill;
  const auto collect = [&fill](const OdDgGraphicsElement& element) {
    fill.collectColors(element);
    fill.collectPattern(element);
  };
  // The cell itself comes first, then the cell around it, then its visible components in their
  // order. Holes are skipped, for their fill isn't that of the area.
  collect(cell);
  const OdDgCellHeaderPtr owner = owningCell(cell);
  if (owner) fill.collectColors(*owner);
  if (owner && !cellHasAreaPattern(*owner)) fill.collectPattern(*owner);
  cell.components()->forEach(kOdDgForRead, [&](const OdDgElement& component) {
    const auto part = OdDgGraphicsElement::cast(&component);
    const bool isHole = part && part->getIsHole();
    if (part && !isHole && !part->isInvisibleOverridable()) collect(*part);
  });
  fill.keepWhatTheViewShows();
  return fill;
}

void setGradientFill(OdDbHatch& hatch, const OdDgGradientFill& fill) {
  static constexpr const char* kNames[] = {"LINEAR", "CURVED", "CYLINDER", "SPHERICAL",
                                           "HEMISPHERICAL"};
  OdDbHatch::Gradient& gradient = hatch.gradient;
  gradient.on = true;
  gradient.angle = fill.getAngle();
  const int mode = fill.getMode();
  const bool isKnown = mode >= fill.kLinear && mode <= fill.kHemisphere;
  // An unknown mode leaves the name empty. With the invert flag CYLINDER becomes INVCYLINDER.
  gradient.name = isKnown ? kNames[mode - fill.kLinear] : "";
  if (isKnown && fill.getInvert()) gradient.name.prepend("INV");
  // Drawings know no colours between the two ends.
  OdCmColor first = OdCmColor::bgr(fill.keys().front().color),
            last = OdCmColor::bgr(fill.keys().back().color);
  // With fewer than two given keys the other end is a grey made from the tint: 0.5 gives 127 for
  // red, green and blue. With no key at all the first color is the hatch's own, so the element's
  // properties must have been copied to it before.
  gradient.oneColor = fill.givenKeyCount() < 2;
  if (gradient.oneColor) {
    const int grey = int(fill.getTint() * 255);
    gradient.tint = fill.getTint();
    last = OdCmColor::rgb(grey, grey, grey);
    if (fill.givenKeyCount() == 0) first = hatch.color();
  }
  gradient.colors = {{0, first}, {1, last}};
}

OdSmartPtr<OdDbHatch> appendCopy(const OdDbHatch& area, const OdDgGraphicsElement& look,
                                 OdDbBlockTableRecord& block) {
  // Copying leaves the bare area untouched for the next hatch.
  const auto hatch = odNew<OdDbHatch>(area);
  block.appendOdDbEntity(hatch);
  copyEntityProperties(look, *hatch);
  return hatch;
}

// Each hatch is a copy of the area, which has nothing but its loops.
void importFillColor(const OdDgGraphicsElement& element, const Fill& fill, const OdDbHatch& area,
                     OdDbBlockTableRecord& block, Hatches& hatches) {
  if (!fill.color) return;
  hatches.push_back(appendCopy(area, element, block));
  SymbologyRecord own;
  // The fill color goes through shownSymbology in place of the element's own, so that whatever
  // changes the shown color applies to it too.
  own.color = *fill.color;
  hatches.back()->setColor(
      dgnColorIndexToCmColor(element.database(), shownSymbology(element, own).color));
}

void importPatternAndGradient(const OdDgGraphicsElement& element, const Fill& fill,
                              const OdDbHatch& area, OdDbBlockTableRecord& block,
                              Hatches& hatches) {
  if (fill.gradient) {
    hatches.push_back(appendCopy(area, element, block));
    setGradientFill(*hatches.back(), *fill.gradient);
  }
  if (!fill.pattern) return;
  const auto hatch = appendCopy(area, *fill.patternSource, block);
  // The hatch is in the block before its pattern is set. If that fails it is erased, or an
  // unpatterned hatch would stay behind.
  if (setPattern(*hatch, {element, *fill.patternSource, *fill.pattern}, block))
    hatches.push_back(hatch);
  else
    hatch->erase();
}

Hatches importHatches(const OdDgGraphicsElement& element, const Fill& fill,
                      const Boundaries& boundaries, OdDbBlockTableRecord& block) {
  Hatches hatches;
  // Nothing to fill, or boundaries that make no area, end in an empty list. The color is appended
  // before gradient and pattern, which are thus drawn over it.
  const OdSmartPtr<OdDbHatch> area = fill.isEmpty() ? nullptr : createHatchFromCurves(boundaries);
  if (!area) return hatches;
  importFillColor(element, fill, *area, block, hatches);
  importPatternAndGradient(element, fill, *area, block, hatches);
  return hatches;
}

// The curves that outline a cell, without its fills and texts.
Boundaries importCellComponentsAsCurves(const OdDgElement& cell, OdDbBlockTableRecord& into) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const OdDgnTemporary asCurves(context.convertingCellComponents, true);
  const OdDgnTemporary bare(context.hidePatterns, true);  // its lines would be outlines too
  // New entities get handles from here on, which tells them from those that the block held
  // already.
  const OdDbHandle before = into.database()->handseed();
  cell.components()->forEach(
      kOdDgForRead, [&into](OdDgElement& part) { OdDgnImportPE::importElement(part, into); });
  std::vector<OdDbEntityPtr> curves;
  into.forEachEntity([&](OdDbEntity& entity) {
    if (entity.handle() < before) return;
    // Texts and other entities came along with the components; they are erased, as they can't
    // bound a hatch.
    if (entity.isKindOf(OdDbCurve::rxClass()))
      curves.push_back(&entity);
    else
      entity.erase();
  });
  return curves;
}

// The header of a cell mostly lies on no level of its own. Its area is seen as its outline's level
// is.
void putOnLevelOfParts(const OdDgGraphicsElement& cell, OdDbHatch& hatch) {
  const OdDgGraphicsElementPtr part = findFirstGraphicChild(cell);
  const bool hasLevel = !cell.getLevelId().isNull() && cell.getLevelEntryId() != kDgDefaultLevel;
  // The hatch moves only while it is on the layer of the cell's own level. One that got its layer
  // from another pattern source stays where it is.
  if (!part || hasLevel || hatch.layerId() != layerOfLevel(cell.getLevelId(), *hatch.database()))
    return;
  hatch.setLayer(layerOfLevel(part->getLevelId(), *hatch.database()));
  // Its own visibility is kept, while that of the level now comes from the part.
  setSeen(hatch, hatch.isVisible(),
          OdDgnImportContext::current().look.isLevelVisible(part->getLevelEntryId()));
}

}  // namespace

bool hasShownFillColor(const OdDgGraphicsElement& element) {
  return element.findLinkage<OdDgFillColorLinkage>() &&
         OdDgnImportContext::current().look.shows(kFills);
}

OdDbObjectId importElementFill(const OdDgGraphicsElement& element, const OdDbEntityPtr& boundary,
                               OdDbBlockTableRecord& block) {
  // The hatches are appended first so that the outline is drawn over them. They can be tied to it
  // only afterwards, when it has an id.
  const Hatches hatches = importHatches(element, fillOf(element), {boundary}, block);
  const OdDbObjectId id = appendImportedEntity(element, boundary, block);
  for (const OdSmartPtr<OdDbHatch>& hatch : hatches) associateHatch(*hatch, id);
  return id;
}

void importFillOfBentArea(const OdDgGraphicsElement& element, OdDbBlockTableRecord& block) {
  Fill fill;
  // Just the color is taken over, without gradient or pattern. The polyline serves as a boundary
  // and isn't appended itself.
  fill.color = fillOf(element).color;
  if (fill.color)
    importHatches(element, fill, {odDbCurveOf(OdGePolyline3d(element.getAreaBoundary(0, {})))},
                  block);
}

void importGroupFill(const OdDgGraphicsElement& cell, OdDbBlockTableRecord& block,
                     bool componentsImported) {
  Fill fill = groupFillOf(cell);
  // A gradient covers the whole area, so a plain color below it would be lost.
  if (fill.gradient) fill.color.reset();
  // Components that are in the drawing already brought their own colors; what is left to add is
  // the pattern.
  if (componentsImported) {
    fill.color.reset();
    fill.gradient.reset();
    if (!fill.pattern) return;
  }
  const Boundaries curves = importCellComponentsAsCurves(cell, block);
  // Without curves there is no boundary, and the cell is drawn with plain entities.
  if (curves.empty() && !componentsImported) {
    explodeElement(cell, block);
    return;
  }
  for (const OdSmartPtr<OdDbHatch>& hatch : importHatches(cell, fill, curves, block))
    putOnLevelOfParts(cell, *hatch);
  // The curves were made for the hatches. They stay visible only if the components weren't
  // imported separately and a gradient, if there is one, asks for an outline; otherwise they are
  // hidden, not erased.
  const bool isOutlined = !componentsImported && (!fill.gradient || fill.gradient->getAuxFlag());
  for (const OdDbEntityPtr& curve : curves)
    if (!isOutlined) setSeen(*curve, false, true);
  // The curves were appended before the hatches and would be covered by them. They go to the end
  // as one run, from the first to the last.
  if (!curves.empty()) block.moveToEnd(curves.front()->objectId(), curves.back()->objectId());
}

}  // namespace TD_DGN_IMPORT
