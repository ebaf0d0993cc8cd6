/*
 * Gives a hatch the line pattern stored with a DGN area. A branch for each supported pattern type
 * supplies families of parallel lines, which are checked, placed at the pattern's origin and
 * written to the hatch as a user-defined pattern, with UORs brought to working units on the way.
 * Symbols are approximated by dashed lines, and the result is kept in the import context for
 * reuse. Where that fails, the symbols are drawn into a block of their own, which is inserted into
 * the block passed in.
 */
#include "dgnimport/fills/Patterns.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "dgnimport/fills/OdDgnImportSymbolToHatchConverter.h"
#include "kit/database/OdDbBlockReference.h"

namespace TD_DGN_IMPORT {

namespace {

using Lines = std::vector<OdHatchPatternLine>;

double uorScaleOf(const AreaPattern& pattern) {
  const OdDgModelPtr model = odDgModelOf(pattern.area);
  return model ? model->convertUORsToWorkingUnits(1) : 1;
}

// Of the axes that the pattern's own angles count from, in the hatch's plane.
double turnOf(const AreaPattern& pattern, const OdDbHatch& hatch) {
  if (!pattern.linkage.hasRotation()) return 0;
  const OdGeMatrix3d axes = pattern.source.is3dElement()
                                ? quaternionToMatrix3d(pattern.linkage.getRotation())
                                : pattern.linkage.getRotation2d();
  const OdGeVector2d x = (OdGeMatrix3d::worldToPlane(hatch.normal()) * axes.axis(0)).convert2d();
  // An x axis at right angles to the hatch's plane has no direction in it, so nothing is turned.
  return x.isZeroLength() ? 0 : x.angle();
}

// False for lines without a distance between them.
bool setLines(OdDbHatch& hatch, const AreaPattern& pattern, const Lines& lines, double angle = 0,
              double scale = 1) {
  // Zero, infinite and NaN distances all fail here, and one bad family refuses the whole pattern.
  const auto isSound = [](const OdHatchPatternLine& l) { return std::isnormal(l.offset.length()); };
  if (lines.empty() || !std::all_of(lines.begin(), lines.end(), isSound) || !std::isnormal(scale))
    return false;
  const OdGePoint3d origin = getPatternOrigin(pattern.source, pattern.linkage, uorScaleOf(pattern));
  hatch.setPattern(OdDbHatch::kUserDefined, "_USER", angle + turnOf(pattern, hatch), scale, lines,
                   odWorldToPlane(hatch.normal(), origin).convert2d());
  return true;
}

// Sets only what the linkage overrides. The hatch must already be in a drawing, since line styles
// are looked up through its database.
void setPatternLineSymbology(OdDbHatch& hatch, const AreaPattern& pattern) {
  const OdDgPatternLinkage& linkage = pattern.linkage;
  OdDgDatabase* design = pattern.area.database();
  if (const auto color = linkage.findLineColor())
    hatch.setColor(dgnColorIndexToCmColor(design, *color));
  if (const auto weight = linkage.findLineWeight())
    hatch.setLineWeight(dgnWeightToLineWeight(*weight));
  if (const auto style = linkage.findLineStyle())
    hatch.setLinetype(lineStyleToLinetypeId(*hatch.database(), design, *style));
}

OdHatchPatternLine familyOf(const AreaPattern& pattern, double space, double angle) {
  // The offset is at right angles to the lines: a space of 200 UORs at 0.01 and an angle of 90
  // degrees give (-2, 0). The single dash has no gap after it, so the line is continuous; fabs
  // keeps a negative space from making it a gap.
  const double distance = space * uorScaleOf(pattern);
  return {
      angle, {}, {-std::sin(angle) * distance, std::cos(angle) * distance}, {std::fabs(distance)}};
}

bool setLinearPattern(OdDbHatch& hatch, const AreaPattern& pattern) {
  OdHatchPatternLine family = familyOf(pattern, pattern.linkage.getSpace1(), 0);
  family.basePoint = {0, 0.5};
  setPatternLineSymbology(hatch, pattern);
  // The angle turns the pattern as a whole, so the family itself stays at 0. Crossed lines have
  // two directions and carry their angles in the families instead.
  return setLines(hatch, pattern, {family}, pattern.linkage.getAngle1());
}

bool setCrossPattern(OdDbHatch& hatch, const AreaPattern& pattern) {
  const OdDgPatternLinkage& linkage = pattern.linkage;
  setPatternLineSymbology(hatch, pattern);
  return setLines(hatch, pattern,
                  {familyOf(pattern, linkage.getSpace1(), linkage.getAngle1()),
                   familyOf(pattern, linkage.getSpace2(), linkage.getAngle2())});
}

bool setDwgPattern(OdDbHatch& hatch, const AreaPattern& pattern) {
  setPatternLineSymbology(hatch, pattern);
  return setLines(hatch, pattern, pattern.linkage.scaledHatchLines(uorScaleOf(pattern)));
}

// --- symbols

OdDgSharedCellDefinitionPtr symbolOf(const OdDgGraphicsElement& source) {
  constexpr uint16_t kPatternSymbol = 10004;
  const auto link = findDependencyLinkage<OdDgDepLinkageElementId>(source, kPatternSymbol);
  if (!link || !link->getRootCount() || !source.database()) return nullptr;
  return source.database()->getElementId(link->getRoot(0)).open<OdDgSharedCellDefinition>();
}

// Each symbol is converted once, as long as its gaps stay the same.
const SymbolHatchPattern& hatchPatternOf(const OdDgSharedCellDefinition& symbol,
                                         const OdGeVector2d& gaps) {
  constexpr double kSameGap = 1e-6;
  const auto [known, isNew] =
      OdDgnImportContext::current().symbolHatchPatterns.try_emplace(symbol.elementId());
  // One result is kept per symbol, and other gaps overwrite it, even under a reference handed out
  // before. A new entry is converted even if its default gaps happen to match.
  if (isNew || !known->second.gaps.isEqualTo(gaps, kSameGap))
    known->second = OdDgnImportSymbolToHatchConverter::convertSymbol(symbol, gaps);
  return known->second;
}

void createSymbolPatternBlock(const OdDgGraphicsElement& area, OdDbBlockTableRecord& owner) {
  OdDbDatabase& drawing = *owner.database();
  const OdString name = freeName(*drawing.table(OdDbFields::kBlocks), {}, "SymbolPattern_",
                                 OdDgnImportContext::current().nextSymbolPatternNumber);
  auto& block = *drawing.recordNamed(OdDbFields::kBlocks, name).get<OdDbBlockTableRecord>();
  if (!explodeTransformedGeometry(area, block)) return block.erase();

  OdGeExtents3d extents;
  area.getGeomExtents(extents);
  const OdGePoint3d middle = extents.isValidExtents() ? extents.center() : OdGePoint3d();
  // The contents move to the block's origin and the reference puts them back: a middle of (50, 20)
  // shifts them by (-50, -20) and inserts at (50, 20).
  transformNewEntities(block, 0, OdGeMatrix3d::translation(-middle.asVector()));
  const auto reference = odNew<OdDbBlockReference>();
  reference->setBlockTableRecord(block.objectId());
  reference->setPosition(middle);
  owner.appendOdDbEntity(reference);
  copyEntityProperties(area, *reference);
}

bool setSymbolPattern(OdDbHatch& hatch, const AreaPattern& pattern, OdDbBlockTableRecord& block) {
  const OdDgSharedCellDefinitionPtr symbol = symbolOf(pattern.source);
  if (!symbol) return false;
  const OdDgPatternLinkage& linkage = pattern.linkage;
  const double given = std::fabs(linkage.getScale()), scale = std::isnormal(given) ? given : 1;
  const double ofDefinitions = symbol->database()->getSharedCellDefinitionTable()->getScale();
  // The pattern is enlarged by the scale later, so the spaces are divided by it first: with a
  // definition scale of 1, a space of 100 at scale 2 is 50 in the symbol's units.
  const OdGeVector2d gaps =
      OdGeVector2d(linkage.getSpace2(), linkage.getSpace1()) * (ofDefinitions / scale);
  const SymbolHatchPattern& converted = hatchPatternOf(*symbol, gaps);
  // Converted lines are measured in the longer side of a cell. Size brings them to the symbol's
  // units, the other factors to the drawing's: size 10, scale 2, definition scale 1 and 0.01 per
  // UOR make 0.2.
  if (!setLines(hatch, pattern, converted.lines, linkage.getAngle1(),
                scale / ofDefinitions * uorScaleOf(pattern) * converted.size)) {
    createSymbolPatternBlock(pattern.area, block);
    return false;
  }
  // The symbols of point cells look like the area; others have a look of their own.
  if (symbol->getFacesViewer()) return true;
  hatch.setLinetype(OdDbObjectId());
  // Only symbols with one or two colours have a main one: four elements of colour 3 and one of
  // colour 0 give 3. Otherwise the hatch keeps its colour.
  if (converted.color) hatch.setColor(dgnColorIndexToCmColor(symbol->database(), *converted.color));
  return true;
}

}  // namespace

// True only when the hatch itself has received pattern lines. After false, a block with the
// symbols may still have been added.
bool setPattern(OdDbHatch& hatch, const AreaPattern& pattern, OdDbBlockTableRecord& block) {
  switch (pattern.linkage.getType()) {
    case OdDgPatternLinkage::kLinearPattern:
      return setLinearPattern(hatch, pattern);
    case OdDgPatternLinkage::kCrossPattern:
      return setCrossPattern(hatch, pattern);
    case OdDgPatternLinkage::kDWGPattern:
      return setDwgPattern(hatch, pattern);
    case OdDgPatternLinkage::kSymbolPattern:
      return setSymbolPattern(hatch, pattern, block);
    default:
      return false;
  }
}

}  // namespace TD_DGN_IMPORT
