// Arrows, strokes, circles and dots, and what takes their place.
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimDrawing.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "kit/graphics/OdGiTextStyle.h"

// The pair holds the terminator at the start of the segment and the one at its end, with 0 for
// none. Where there is a joint terminator, a segment that isn't the last leaves its end bare,
// because the next one starts with the joint. Three segments with a joint J, a left L, a right R
// and no first one give (L, 0), (J, 0) and (J, R); without a joint each gives (L, R).
std::pair<uint32_t, uint32_t> segmentTerminators(const OdDgDimension& dimension, bool isFirst,
                                                 bool isLast) {
  const uint32_t joint = dimension.getToolSetting(kDimJointTerminator);
  const uint32_t other = isFirst ? dimension.getToolSetting(kDimFirstTerminator) : joint;
  return {other ? other : dimension.getToolSetting(kDimLeftTerminator),
          isLast || !joint ? dimension.getToolSetting(kDimRightTerminator) : 0};
}

// The direction runs from the tip into the body of the terminator, so the back of an arrow lies at
// tip + d * width. The options may put a character or a shared cell in place of the shape, and
// then nothing after that choice runs.
void OdDgDimDrawing::terminator(uint32_t kind, const OdGePoint3d& tip,
                                const OdGeVector3d& direction, const OdGeVector3d& normal) const {
  if (kind < kDimArrow || kind > kDimDot) return;
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiSavedTraits saved(traits);
  uint32_t color = dimension.getColorIndex();
  if (const auto look = dimension.getOption<OdDgDimOptionTerminatorSymbology>()) {
    // A setting that isn't used goes on as nullopt, because its stored number alone couldn't say
    // that it doesn't count.
    const auto given = [](bool isUsed, uint32_t v) {
      return isUsed ? std::optional(v) : std::nullopt;
    };
    if (look->getUseColor()) color = look->getColor();
    resolveTextSymbology(draw, dimension, given(look->getUseColor(), look->getColor()),
                         given(look->getUseWeight(), look->getWeight()),
                         given(look->getUseStyle(), look->getStyle()));
  }
  traits.set(&OdGiTraits::fillType, kOdGiFillNever);

  const auto shape = OdDgDimTerminator(kind);
  const auto replaced = dimension.getOption<OdDgDimOptionTerminators>();
  const auto replacement =
      replaced ? replaced->getReplacement(shape) : OdDgDimOptionTerminators::kNone;
  const OdGeVector3d d = normalizeOrDefault(direction, OdGeVector3d::kXAxis);
  if (replacement == OdDgDimOptionTerminators::kSymbol)
    return terminatorSymbol(*replaced, shape, tip, d, normal);
  if (replacement != OdDgDimOptionTerminators::kNone)
    return terminatorCell(*replaced, shape, color, tip, d, normal);

  const double width = geometry.terminatorWidth, height = geometry.terminatorHeight;
  const OdGeVector3d half =
      normalizeOrDefault(turnedLeft(d, normal), OdGeVector3d::kYAxis) * (height / 2);
  // Mode 0 leaves the back of an arrow open by drawing three of the four points, other modes close
  // it, and 2 also fills arrows and dots. With a width of 4, a height of 2, the tip at (0, 0) and
  // d along X, the back corners are (4, 1) and (4, -1).
  const uint32_t mode = dimension.getFlag(kDimArrowheadMode);
  const bool isFilled = mode == 2 && (shape == kDimArrow || shape == kDimDot);
  if (isFilled) {
    OdGiTraits fill = traits.get();
    fill.fillType = kOdGiFillAlways;
    fill.drawFlags |= fill.kFillInSecondaryColor;
    fill.secondaryColor = fill.color;
    traits.setAll(fill);
  }
  switch (shape) {
    case kDimArrow: {
      const OdGePoint3d back = tip + d * width,
                        points[] = {back + half, tip, back - half, back + half};
      if (isFilled)
        draw.geometry().polygon(4, points);
      else
        draw.geometry().polyline(mode ? 4 : 3, points);
      break;
    }
    case kDimStroke:
      // The tip is the middle of the stroke: with a width and height of 2, d along X and the
      // normal along Z, it runs from (-1, -1) to (1, 1).
      line(tip - d * (width / 2) - half, tip + d * (width / 2) + half);
      break;
    case kDimOrigin:
      draw.geometry().circle(tip, height / 2, normal);
      break;
    default:
      draw.geometry().circle(tip, height / 8, normal);
  }
}

void OdDgDimDrawing::terminatorSymbol(const OdDgDimOptionTerminators& option,
                                      OdDgDimTerminator kind, const OdGePoint3d& tip,
                                      const OdGeVector3d& direction,
                                      const OdGeVector3d& normal) const {
  const double width = geometry.terminatorWidth, height = geometry.terminatorHeight;
  // The height is a divisor below, so it has to be above 0.
  if (!dimension.database() || width <= 0 || height <= 0) return;
  OdGiTextStyle style = dimension.database()->getTextStyleTable()->getGiTextStyle(
      0, option.getSymbolFont(kind), false, false);
  style.textSize = height;
  style.widthFactor = width / height;
  // The middle of the character lies on the tip.
  const OdGePoint3d origin =
      tip + turnedLeft(direction, normal) * (height / 2) + direction * (width / 2);
  // The character runs against the direction, which turns its upward side away from turnedLeft as
  // well. That is why half the height and half the width are added to the tip to reach its lower
  // left corner.
  draw.geometry().text(origin, normal, -direction, QString(QChar(option.getSymbolChar(kind))),
                       false, &style);
}

void OdDgDimDrawing::terminatorCell(const OdDgDimOptionTerminators& option, OdDgDimTerminator kind,
                                    uint32_t color, const OdGePoint3d& tip,
                                    const OdGeVector3d& direction,
                                    const OdGeVector3d& normal) const {
  OdDgDatabase* database = dimension.database();
  if (!database) return;
  const auto definition =
      database->getElementId(option.getCellId(kind)).open<OdDgSharedCellDefinition>();
  OdGeExtents3d box;
  if (!definition || definition->getGeomExtents(box) != eOk) return;
  const double width = geometry.terminatorWidth, height = geometry.terminatorHeight;
  const bool isFitted = option.getReplacement(kind) == option.kCell ||
                        std::fabs(option.getTerminatorScale() - 1) <= kGeTol;
  // A cell that is 8 wide gets 0.5 for a terminator width of 4. A size near 0, such as the depth
  // of a flat cell, can't be divided by and keeps the factor 1.
  const auto fit = [](double wanted, double size) {
    return std::fabs(size) > kGeTol ? wanted / size : 1;
  };
  const OdGeVector3d size =
      (box.max - box.min) / database->getSharedCellDefinitionTable()->getScale();
  OdGeScale3d scale(fit(width, size.x), fit(height, size.y), fit(std::min(width, height), size.z));
  // A scale of its own replaces the fitting along x and y, so the cell keeps its proportions
  // there; the depth is still fitted first and then multiplied by that scale.
  if (!isFitted) {
    const OdDgModelPtr model = odDgModelOf(dimension);
    const double own = model ? model->convertUORsToWorkingUnits(option.getTerminatorScale())
                             : option.getTerminatorScale();
    scale = {own, own, std::fabs(size.z) > kGeTol ? scale.sz * own : 1};
  }
  // A factor of 0, as from a terminator without width, would flatten the cell into a matrix that
  // has no inverse.
  if (scale.sx * scale.sy * scale.sz == 0) return;

  const OdGeVector3d x = -direction;
  const auto cell = OdDgSharedCellReference::createObject();
  cell->copySymbologyFrom(dimension);
  cell->set3dElement(dimension.is3dElement());
  cell->setDefinition(*definition);
  cell->setOrigin(tip);
  cell->setTransformation(OdGeMatrix3d::coordSystem(
      {}, x * scale.sx, turnedLeft(x, normal) * scale.sy, normal * scale.sz));
  // Only a kCell replacement takes the terminator's colour; others stay with the symbology copied
  // from the dimension.
  if (option.getReplacement(kind) == option.kCell) {
    cell->setColorIndex(color);
    cell->setColorOverride(true);
  }
  draw.geometry().draw(cell.get());
}
