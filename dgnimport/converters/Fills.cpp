#include "dgnimport/converters/Fills.h"

#include <cmath>

#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbHatch.h"

namespace TD_DGN_IMPORT {

namespace {

OdSmartPtr<OdDbHatch> appendHatch(const OdDgGraphicsElement& look, const OdDgBoundaryLoopSet& area,
                                  OdDbBlockTableRecord& owner) {
  const auto hatch = odNew<OdDbHatch>();
  hatch->setNormal(area.plane.axis(2));
  hatch->setElevation(area.extents.min.z);
  hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  for (const OdDgBoundaryLoop& loop : area.loops) {
    OdDbHatch::Loop to;
    to.type = OdDbHatch::kPolyline | (loop.isHole ? OdDbHatch::kDefault : OdDbHatch::kOutermost);
    const bool closes = loop.points.first().isEqualTo(loop.points.last());
    for (int i = 0; i < loop.points.size() - closes; ++i)
      to.vertices.push_back({loop.points[i].convert2d(), 0});
    hatch->appendLoop(to);
  }
  owner.appendOdDbEntity(hatch);
  copyEntityProperties(look, *hatch);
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
      lines = pattern.scaledHatchLines(unit);
      break;
    default:
      break;
  }
  for (const OdHatchPatternLine& l : lines)
    if (!(std::isfinite(l.offset.length()) && l.offset.length() > kGeTol)) return {};
  return lines;
}

void importPattern(const OdDgGraphicsElement& element, const OdDgGraphicsElement& holder,
                   const OdDgPatternLinkage& pattern, const OdDgBoundaryLoopSet& area,
                   OdDbBlockTableRecord& owner) {
  const OdDgModelPtr model = odDgModelOf(element);
  const double unit = model ? model->convertUORsToWorkingUnits(1) : 1;
  const std::vector<OdHatchPatternLine> lines = linesOf(pattern, unit);
  if (lines.empty()) return;
  const auto hatch = appendHatch(holder, area, owner);
  const bool isLinear = pattern.getType() == OdDgPatternLinkage::kLinearPattern;
  const OdGePoint3d origin =
      OdGeMatrix3d::worldToPlane(hatch->normal()) * getPatternOrigin(element, pattern, unit);
  hatch->setPattern(OdDbHatch::kUserDefined, "_USER", isLinear ? pattern.angle1.value_or(0) : 0, 1,
                    lines, origin.convert2d());
  if (pattern.lineColor)
    hatch->setColor(dgnColorIndexToCmColor(element.database(), *pattern.lineColor));
  if (pattern.lineWeight) hatch->setLineWeight(dgnWeightToLineWeight(*pattern.lineWeight));
  if (pattern.lineStyle)
    hatch->setLinetype(
        lineStyleToLinetypeId(*owner.database(), element.database(), *pattern.lineStyle));
}

void setGradientFill(const OdDgGradientFill& fill, OdDbHatch& hatch) {
  static constexpr const char* kNames[] = {"LINEAR",   "LINEAR",    "CURVED",
                                           "CYLINDER", "SPHERICAL", "HEMISPHERICAL"};
  OdDbHatch::Gradient& g = hatch.gradient;
  g.on = true;
  g.angle = fill.angle;
  g.name = kNames[fill.mode >= 1 && fill.mode <= 5 ? fill.mode : 0];
  if (fill.invert) g.name.prepend("INV");
  const auto color = [](uint32_t c) {
    return OdCmColor::rgb(int(c & 255), int(c >> 8 & 255), int(c >> 16 & 255));
  };
  // Drawings know no colours between the two ends.
  g.colors = {{0, color(fill.keys().front().color)}, {1, color(fill.keys().back().color)}};
}

}  // namespace

void importFill(const OdDgGraphicsElement& element, OdDbBlockTableRecord& owner) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  if (context.convertingCellComponents) return;
  const OdDgView* view = context.activeView;
  OdDgBoundaryLoopSet area;
  area.collectLoops(element, 0);
  if (area.loops.empty()) return;
  const OdGeVector3d normal = computePointsNormal(area.loops[0].points, false);
  area.projectToPlane(OdGeMatrix3d::planeToWorld(normal));

  // Of a cell that is one area, the outline tells where the cell doesn't.
  OdDgGraphicsElementPtr filled = &element;
  while (filled->getFillType() == element.kNoFill && filled->getElementType() == OdDgType::kCell &&
         !filled->components()->ids().empty()) {
    const auto outline = filled->components()->ids()[0].open<OdDgGraphicsElement>();
    if (!outline) break;
    filled = outline;
  }
  const int fill = filled->getFillType();
  if (fill == element.kColorFill && (!view || view->getShowFillsFlag()))
    appendHatch(element, area, owner)
        ->setColor(dgnColorIndexToCmColor(element.database(), filled->getClosedFillColorIndex()));
  if (view && !view->getShowPatternsFlag()) return;
  if (fill == element.kGradientFill)
    setGradientFill(filled->getGradientFill(), *appendHatch(element, area, owner));
  if (const auto [holder, pattern] = findPattern(element); pattern)
    importPattern(element, *holder, *pattern, area, owner);
}

bool hasSymbolsToDraw(const OdDgGraphicsElement& element) {
  if (OdDgnImportContext::current().convertingCellComponents) return false;
  const auto pattern = findPattern(element).second;
  return pattern && pattern->getType() == OdDgPatternLinkage::kSymbolPattern;
}

}  // namespace TD_DGN_IMPORT
