#include "dgnimport/converters/Fills.h"

#include <cmath>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/linestyles/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"

namespace TD_DGN_IMPORT {

namespace {

OdSmartPtr<OdDbHatch> appendHatch(const OdDgGraphicsElement& element,
                                  const OdGePoint3dArray& outline, OdDbBlockTableRecord& owner) {
  const auto hatch = createSolidHatch(outline);
  if (!hatch) return nullptr;
  owner.appendOdDbEntity(hatch);
  copyEntityProperties(element, *hatch);
  return hatch;
}

// The lines in drawing units; none for a pattern that isn't made of lines, or of lines without
// distance.
std::vector<OdHatchPatternLine> linesOf(const OdDgPatternLinkage& pattern, double unit) {
  const auto family = [unit](std::optional<double> space, double angle, const OdGePoint2d& base) {
    const double distance = space.value_or(0) * unit;
    return OdHatchPatternLine{angle, base, {0, distance}, {distance}};
  };
  std::vector<OdHatchPatternLine> lines;
  switch (pattern.getType()) {
    case OdDgPatternLinkage::kLinearPattern:
      lines = {family(pattern.space1, 0, {0, 0.5})};
      break;
    case OdDgPatternLinkage::kCrossPattern:
      for (const auto& [space, angle] :
           {std::pair(pattern.space1, pattern.angle1), std::pair(pattern.space2, pattern.angle2)}) {
        lines.push_back(family(space, angle.value_or(0), {}));
        lines.back().offset = {-std::sin(lines.back().angle) * lines.back().offset.y,
                               std::cos(lines.back().angle) * lines.back().offset.y};
      }
      break;
    case OdDgPatternLinkage::kDWGPattern:
      if (pattern.hatchLines) lines = *pattern.hatchLines;
      for (OdHatchPatternLine& l : lines) {
        l.basePoint = OdGePoint2d() + l.basePoint.asVector() * unit;
        l.offset = l.offset * unit;
        for (double& dash : l.dashes) dash *= unit;
      }
      break;
    default:
      break;
  }
  for (const OdHatchPatternLine& l : lines)
    if (!(std::isfinite(l.offset.length()) && l.offset.length() > kGeTol)) return {};
  return lines;
}

OdGePoint3d patternOrigin(const OdDgGraphicsElement& element, const OdDgPatternLinkage& pattern,
                          const OdGePoint3dArray& outline, double unit) {
  if (pattern.getType() == OdDgPatternLinkage::kDWGPattern) return {};
  OdGePoint3d origin = outline.first();
  if (element.isKindOf(OdDgEllipse::desc()))
    origin = static_cast<const OdDgEllipse&>(element).getOrigin();
  return pattern.offset ? origin + pattern.offset->asVector() * unit : origin;
}

void importPattern(const OdDgGraphicsElement& element, const OdDgPatternLinkage& pattern,
                   const OdGePoint3dArray& outline, OdDbBlockTableRecord& owner) {
  const OdDgModelPtr model = odDgModelOf(element);
  const double unit = model ? model->convertUORsToWorkingUnits(1) : 1;
  const std::vector<OdHatchPatternLine> lines = linesOf(pattern, unit);
  const auto hatch = lines.empty() ? nullptr : appendHatch(element, outline, owner);
  if (!hatch) return;
  const bool isLinear = pattern.getType() == OdDgPatternLinkage::kLinearPattern;
  const OdGePoint3d origin =
      OdGeMatrix3d::worldToPlane(hatch->normal()) * patternOrigin(element, pattern, outline, unit);
  hatch->setPattern(OdDbHatch::kUserDefined, "_USER", isLinear ? pattern.angle1.value_or(0) : 0, 1,
                    lines, origin.convert2d());
  if (pattern.lineColor)
    hatch->setColor(dgnColorIndexToCmColor(element.database(), *pattern.lineColor));
  if (pattern.lineWeight) hatch->setLineWeight(dgnWeightToLineWeight(*pattern.lineWeight));
  if (pattern.lineStyle)
    hatch->setLinetype(
        lineStyleToLinetypeId(*owner.database(), element.database(), *pattern.lineStyle));
}

}  // namespace

void importFill(const OdDgGraphicsElement& element, const OdGePoint3dArray& outline,
                OdDbBlockTableRecord& owner) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  const OdDgView* view = context.activeView;
  if (context.convertingCellComponents || (view && !view->getShowPatternsFlag())) return;
  if (element.getFillType() == element.kColorFill)
    if (const auto hatch = appendHatch(element, outline, owner))
      hatch->setColor(dgnColorIndexToCmColor(element.database(), element.getFillColor()));
  if (const auto pattern = element.findLinkage<OdDgPatternLinkage>())
    importPattern(element, *pattern, outline, owner);
}

bool hasFillToDraw(const OdDgGraphicsElement& element) {
  if (OdDgnImportContext::current().convertingCellComponents) return false;
  const auto pattern = element.findLinkage<OdDgPatternLinkage>();
  return element.getFillType() == element.kGradientFill ||
         (pattern && pattern->getType() == OdDgPatternLinkage::kSymbolPattern);
}

}  // namespace TD_DGN_IMPORT
