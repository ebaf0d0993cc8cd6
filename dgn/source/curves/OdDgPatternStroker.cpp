/*
 * Fills closed elements and multilines with their patterns: ruled lines, dashed lines or repeated
 * symbols. drawElementPatterns finds who holds the pattern and passes each linkage to
 * strokePatternLinkage, which collects the boundary loops in the pattern's plane and clips the
 * output to them. From there linesOf and LineFamily turn a line pattern into pieces, while
 * drawSymbols tiles a shared cell over the area. Both work from the area's bounding box and leave
 * the exact trimming to the clip. Both also compare an estimate of the work with a limit before
 * drawing and throw when it is exceeded; strokePatternLinkage turns that into a warning.
 */
#include "dgn/source/curves/OdDgPatternStroker.h"

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgDefinitionsScale.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/OdDgBoundaryLoopSet.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"

namespace {

using Lines = std::vector<OdHatchPatternLine>;

constexpr const char* kTooDense = "it is too dense";

// Unit vector for an angle in radians.
OdGeVector2d along(double angle) { return {std::cos(angle), std::sin(angle)}; }

// The neighbours are offset square to the lines, so nothing shifts along them. Without dashes
// LineFamily draws each line in one piece, and the base point is the origin of the pattern's
// plane.
OdHatchPatternLine family(double space, double angle, double unit) {
  return {angle, {}, along(angle).perpVector() * (space * unit), {}};
}

// In the units of the model; none for a pattern that isn't made of lines.
Lines linesOf(const OdDgPatternLinkage& pattern, double unit) {
  Lines lines;
  switch (pattern.getType()) {
    case OdDgPatternLinkage::kCrossPattern:
      // The second family joins when the two directions differ by about 5.7 degrees or more, as
      // asin(0.1) is 5.74 degrees. Angles of 0 and 90 degrees give a sine of 1 and draw both; 0
      // and 180 give 0, the lines would be parallel, and just the first family is drawn.
      if (std::fabs(std::sin(pattern.getAngle1() - pattern.getAngle2())) >= 0.1)
        lines.push_back(family(pattern.getSpace2(), pattern.getAngle2(), unit));
      [[fallthrough]];
    case OdDgPatternLinkage::kLinearPattern:
      lines.push_back(family(pattern.getSpace1(), pattern.getAngle1(), unit));
      // A spacing of exactly zero in either family drops the whole pattern. LineFamily would
      // otherwise replace the missing distance by 1 and draw lines that nobody asked for.
      for (const OdHatchPatternLine& l : lines)
        if (l.offset.isZeroLength(0)) return {};
      return lines;
    case OdDgPatternLinkage::kDWGPattern:
      return pattern.scaledHatchLines(unit);
    default:
      return {};
  }
}

// One family of lines over a box that lies in a plane.
class LineFamily {
 public:
  LineFamily(const OdHatchPatternLine& line, const OdGeExtents3d& box)
      : line_(line), along_(along(line.angle)), up_(along_.perpVector()) {
    // All four corners are needed, because the lines may run at an angle to the box. Measured from
    // the base point along and across the lines, they give the range that has to be covered.
    for (double x : {box.min.x, box.max.x})
      for (double y : {box.min.y, box.max.y}) {
        const OdGeVector2d corner = OdGePoint2d(x, y) - line.basePoint;
        corners_.addPoint({corner.dot(along_), corner.dot(up_)});
      }
    // Neighbours lie one above the other, moved along by the shift.
    const double distance = line.offset.length();
    // Turning both signs together describes the same set of lines, counted the other way. At angle
    // 0 an offset of (3, -2) gives height -2 and shift 3, which become 2 and -3: the line above is
    // moved 3 to the left.
    height_ = line.offset.dot(up_);
    shift_ = line.offset.dot(along_);
    if (height_ < 0) shift_ = -shift_;
    height_ = std::fabs(height_);
    // An offset that runs along the lines leaves no height, and the divisions by it below would
    // fail. Its length serves as the spacing instead, or 1 where that is nothing too.
    if (height_ <= kGeTol) height_ = distance > kGeTol ? distance : 1;
    // A negative dash is a gap: it lengthens the period but isn't drawn. A dash of zero counts as
    // seen and gives a piece whose ends coincide.
    for (double dash : line.dashes) {
      period_ += std::fabs(dash);
      if (dash >= 0) ++seen_;
    }
  }

  // An upper estimate for forEachPiece. With a height of 1 and a range from -0.5 to 2.5 it gives 3
  // + 1 + 1 = 5, while the lines -1 to 2 are drawn. It stays a double so that a huge count can be
  // compared with the limit without overflowing an integer.
  double lines() const {
    return std::ceil(corners_.max.y / height_) - std::floor(corners_.min.y / height_) + 1;
  }
  // The 2 covers the periods cut by either end of the box. A width of 10 and a period of 4 give
  // 4.5 periods a line, and forEachPiece walks at most 4.
  double pieces() const {
    return period_ > kGeTol ? lines() * seen_ * ((corners_.max.x - corners_.min.x) / period_ + 2)
                            : lines();
  }

  // The ends of each piece, in the plane.
  template <class Each>
  void forEachPiece(Each each) const {
    if (period_ > kGeTol && !seen_) return;
    for (double k = std::floor(corners_.min.y / height_); k * height_ <= corners_.max.y; ++k) {
      const OdGePoint2d start = line_.basePoint + up_ * (k * height_);
      if (period_ <= kGeTol) {
        each(start + along_ * corners_.min.x, start + along_ * corners_.max.x);
        continue;
      }
      const double shift = k * shift_;
      // The last start of a period at or before the left edge, in step with this line's shift.
      // With an edge at 10, a shift of 3 and a period of 4, floor(7 / 4) * 4 + 3 = 7.
      double at = std::floor((corners_.min.x - shift) / period_) * period_ + shift;
      // Whole periods are walked, so dashes may reach past the box on both sides; the clip set by
      // strokePatternLinkage cuts them.
      while (at < corners_.max.x)
        for (double dash : line_.dashes) {
          const double end = at + std::fabs(dash);
          if (dash >= 0) each(start + along_ * at, start + along_ * end);
          at = end;
        }
    }
  }

 private:
  // Held by reference: the line must outlive this object.
  const OdHatchPatternLine& line_;
  OdGeVector2d along_, up_;
  OdGeExtents2d corners_;  // of the box, along the lines and across them
  double height_ = 0, shift_ = 0, period_ = 0;
  int seen_ = 0;  // dashes in a period
};

void drawLines(const Lines& lines, const OdDgBoundaryLoopSet& area, OdGiGeometry& out) {
  for (const OdHatchPatternLine& line : lines) {
    const LineFamily family(line, area.extents);
    // Written as a negated "<=" so that a count that is not a number is refused as well. The test
    // has to precede forEachPiece, whose loops have no limit of their own.
    if (!(family.lines() <= OdDgLimits::kPatternLines &&
          family.pieces() <= OdDgLimits::kPatternPieces))
      throw OdError(kTooDense);
    family.forEachPiece([&](const OdGePoint2d& a, const OdGePoint2d& b) {
      const OdGePoint3d points[] = {area.plane * OdGePoint3d(a, area.extents.min.z),
                                    area.plane * OdGePoint3d(b, area.extents.min.z)};
      out.polyline(2, points);
    });
  }
}

// --- symbols

OdDgGraphicsElementPtr symbolOf(const OdDgGraphicsElement& holder) {
  constexpr uint16_t kPatternSymbol = 10004;
  const auto link = findDependencyLinkage<OdDgDepLinkageElementId>(holder, kPatternSymbol);
  if (!link || !link->getRootCount() || !holder.database()) return nullptr;
  // Just the first root is looked at. If it can't be opened or isn't a shared cell definition, the
  // result is null and drawSymbols draws nothing.
  const auto cell = holder.database()->getElementId(link->getRoot(0)).open<OdDgGraphicsElement>();
  return cell && cell->getElementType() == OdDgType::kSharedCellDefinition ? cell : nullptr;
}

OdGeMatrix3d getPatternRotation(const OdDgGraphicsElement& element,
                                const OdDgPatternLinkage& pattern) {
  if (!pattern.hasRotation()) return {};
  if (element.is3dElement()) return quaternionToMatrix3d(pattern.getRotation());
  const OdGeMatrix3d flat = pattern.getRotation2d();
  // A singular matrix would flatten the axes that strokePatternLinkage derives from it, so it
  // counts as no rotation.
  return flat.isSingular(kGeTol) ? OdGeMatrix3d() : flat;
}

// While it lives, what the pen table says about an element holds for all that is drawn, unless
// something else does already.
class FixedPlotStyle {
 public:
  FixedPlotStyle(const OdDgElement& element, const OdGiSubEntityTraits& traits)
      : context_(plotStyleContextFromTraits(traits)) {
    if (!context_) return;
    // Taken before anything is fixed: it decides below which properties are still free, and the
    // destructor puts it back. If the color is already fixed outside, for instance, the entry's
    // color is ignored while its weight may still apply.
    outer_ = context_->getFixedOverrides();
    const OdDgPlotStyleEntry* entry = context_->entryOf(element);
    if (!entry) return;
    applyFixedPlotStyleColor(*entry);
    applyFixedPlotStyleLineStyle(*entry);
    applyFixedPlotStyleWeight(*entry);
  }
  ~FixedPlotStyle() {
    if (context_) context_->setFixedOverrides(outer_);
  }
  // A copy would restore the outer state a second time, at the end of its own life.
  FixedPlotStyle(const FixedPlotStyle&) = delete;

 private:
  void applyFixedPlotStyleColor(const OdDgPlotStyleEntry& entry) {
    if (!outer_.color.isOn && entry.color) context_->setFixedColor(*entry.color);
  }
  void applyFixedPlotStyleLineStyle(const OdDgPlotStyleEntry& entry) {
    if (!outer_.lineStyle.isOn && entry.lineStyle) context_->setFixedLineStyle(*entry.lineStyle);
  }
  void applyFixedPlotStyleWeight(const OdDgPlotStyleEntry& entry) {
    if (!outer_.weight.isOn && entry.lineWeight) context_->setFixedWeight(*entry.lineWeight);
  }

  // Null when the traits have no such context; the object then does nothing.
  OdGiContextForDgDatabaseToPlotStyleSupport* context_;
  OdGiContextForDgDatabaseToPlotStyleSupport::Fixed outer_;
};

void drawSymbols(const OdDgGraphicsElement& e, const OdDgGraphicsElement& holder,
                 const OdDgPatternLinkage& pattern, double unit, const OdDgBoundaryLoopSet& area,
                 OdGiWorldDraw& draw) {
  const OdDgGraphicsElementPtr symbol = symbolOf(holder);
  OdGeExtents3d own;
  if (!symbol || symbol->getGeomExtents(own) != eOk) return;
  // The symbol's size is in the units of its own database, hence the division by that database's
  // definitions scale.
  const double scale = pattern.getScale() / odDgDefinitionsScale(*symbol->database());
  const double angle = pattern.getAngle1();
  const OdGeVector3d size = (own.max - own.min) * scale;
  // The spacings are gaps between neighbouring symbols, not distances between their corners. A
  // symbol 3 wide at scale 2, with a gap of 4 and a unit of 0.1, repeats every (4 + 6) * 0.1 = 1.
  const double width = (pattern.getSpace2() + size.x) * unit,
               height = (pattern.getSpace1() + size.y) * unit;
  // Both are divisors below. The negated test also stops values that are not numbers.
  if (!(width > 0 && height > 0)) return;

  const OdGeVector2d x = along(angle), y = x.perpVector();
  // The area measured in columns and rows of the turned grid, so that whole numbers are the
  // corners of symbols.
  OdGeExtents2d cells;
  for (double cx : {area.extents.min.x, area.extents.max.x})
    for (double cy : {area.extents.min.y, area.extents.max.y}) {
      const OdGeVector2d corner(cx, cy);
      cells.addPoint({corner.dot(x) / width, corner.dot(y) / height});
    }
  // Rounding down includes the symbol that begins outside the area and reaches into it. A range
  // from 1.3 to 3.6 draws columns 1, 2 and 3.
  const double left = std::floor(cells.min.x), bottom = std::floor(cells.min.y);
  if (!((cells.max.x - left + 1) * (cells.max.y - bottom + 1) <= OdDgLimits::kPatternPieces))
    throw OdError(kTooDense);

  // Not checked for null, since drawElementPatterns has returned already when there is no context.
  OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const OdDgLook look = e.lookIn(context);
  OdDgInstanceOverrides overrides;
  if (symbol->getFacesViewer()) {
    overrides.color = pattern.findLineColor();
    overrides.lineStyle = pattern.findLineStyle();
    overrides.lineWeight = pattern.findLineWeight();
  }
  overrides.defaultLevel = look.level;
  if (const OdDgModelPtr model = odDgModelOf(e)) overrides.model = model->elementId();
  // These three are named so that they last until the final symbol is drawn; they are undone in
  // reverse order, on the early return from the loop too.
  const OdGiContextForDgDatabase::Cell cell(*context, look);
  const OdGiContextForDgDatabase::Instance instance(*context, overrides);
  const FixedPlotStyle plotted(e, draw.subEntityTraits());

  // Applied from the bottom up: the symbol's lowest corner goes to zero, then come the angle, the
  // scale and the pattern's rotation. With a lowest corner of (2, 1, 0), an angle of 90 degrees, a
  // factor of 0.2 and no rotation, the point (5, 1, 0) becomes (3, 0, 0), (0, 3, 0) and then (0,
  // 0.6, 0).
  const OdGeMatrix3d toCell = getPatternRotation(e, pattern) *
                              OdGeMatrix3d::scaling(OdGeScale3d(scale * unit)) *
                              OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis) *
                              OdGeMatrix3d::translation(-own.min.asVector());
  for (double column = left; column <= cells.max.x; ++column)
    for (double row = bottom; row <= cells.max.y; ++row) {
      if (draw.regenAbort() || !context->mayDrawNested(false)) return;
      const OdGeVector2d at = x * (column * width) + y * (row * height);
      const OdGePoint3d corner = area.plane * OdGePoint3d(at.x, at.y, area.extents.min.z);
      // The corner is in the model already, so its translation comes last, where toCell can't turn
      // or scale it. The transform is popped after each symbol.
      const OdGiPushedTransform placed(draw.geometry(),
                                       OdGeMatrix3d::translation(corner.asVector()) * toCell);
      symbol->worldDraw(draw);
    }
}

// --- one pattern

// Where its lines begin.
OdGePoint3d getPatternAnchor(const OdDgGraphicsElement& e) {
  if (const auto ellipse = OdDgEllipse::cast(&e)) return ellipse->getOrigin();
  if (const auto shape = OdDgShape::cast(&e))
    return shape->vertices().isEmpty() ? OdGePoint3d() : shape->vertices().first();
  if (odDgIsOneOf(e.getElementType(), {OdDgType::kCell, OdDgType::kComplexShape}))
    return e.lowestCorner().value_or(OdGePoint3d());
  // The corner of the points that define the curve, which may lie off the curve itself. Elements
  // of other types add no points and get the origin.
  OdGeExtents3d box;
  if (const auto spline = OdDgBSplineCurve::cast(&e))
    for (const OdGePoint3d& p :
         spline->isFitPointCurve() ? spline->getFitPoints() : spline->getPoles())
      box.addPoint(p);
  return box.isValidExtents() ? box.min : OdGePoint3d();
}

// The try block spans the whole function, so the clip and the traits are restored before the
// warning is given, and the other elements still get drawn.
void strokePatternLinkage(const OdDgGraphicsElement& e, const OdDgGraphicsElement& holder,
                          const OdDgPatternLinkage& pattern, OdGiWorldDraw& draw) try {
  const int type = e.getElementType();
  const bool isHole = type != OdDgType::kCell && e.getIsHole();
  if (type != OdDgType::kMultiline && (!e.isClosedElement() || isHole)) return;
  const OdDgModelPtr model = odDgModelOf(e);
  const double unit = model ? model->convertUORsToWorkingUnits(1) : 1;
  // Rotation and origin come from the holder, not from the element, so the areas of one cell share
  // a grid and their lines continue from one to the next.
  const OdGeMatrix3d rotation = getPatternRotation(holder, pattern);
  const OdGePoint3d origin = getPatternOrigin(holder, pattern, unit);
  const OdGeVector3d y = (rotation * OdGeVector3d::kYAxis).normal(),
                     z = (rotation * OdGeVector3d::kZAxis).normal();

  OdDgBoundaryLoopSet area;
  area.initInPlane(e, scaledDrawDeviation(draw, kOdGiCurveDeviation, origin), origin, -z, y,
                   {pattern.getMultilineLowLine(), pattern.getMultilineHighLine()});
  if (area.loops.empty()) return;
  // Declared before the clip, which is given its address, and so destroyed after it.
  OdGiClipBoundary boundary;
  area.getClipBoundary(boundary);
  const OdGiPushedClip clip(draw.geometry(), &boundary);
  const OdGiSavedTraits saved(draw.subEntityTraits());
  if (pattern.getType() == OdDgPatternLinkage::kSymbolPattern)
    return drawSymbols(e, holder, pattern, unit, area, draw);
  e.setPartTraits({pattern.findLineColor(), pattern.findLineStyle(), pattern.findLineWeight()},
                  e.openLevelIn(dgContextFromTraits(draw.subEntityTraits())),
                  draw.subEntityTraits());
  drawLines(linesOf(pattern, unit), area, draw.geometry());
} catch (const OdError&) {
  if (e.database())
    e.database()->getHostAppServices().warning("An area is shown without its pattern");
}

}  // namespace

OdGePoint3d getPatternOrigin(const OdDgGraphicsElement& holder, const OdDgPatternLinkage& pattern,
                             double unit) {
  constexpr double kFarthest = 1e12;
  // Such a pattern starts at the origin, whatever its holder or offset.
  if (pattern.getType() == OdDgPatternLinkage::kDWGPattern) return {};
  const OdGePoint3d anchor = getPatternAnchor(holder);
  const OdGeVector3d offset = pattern.findOffset().value_or(OdGePoint3d()).asVector() * unit;
  return (anchor.asVector() - offset).length() <= kFarthest ? anchor + offset : anchor;
}

// A cell that is one area draws its pattern itself.
static OdDgGraphicsElementPtr patternHolder(const OdDgGraphicsElement& e) {
  // An element's own pattern goes before that of its cell.
  if (!e.getLinkages(OdDgPatternLinkage::kPrimaryId).empty()) return &e;
  const auto cell = e.ownerId().open<OdDgGraphicsElement>();
  return cell && cell->getElementType() == OdDgType::kCell && !cell->isClosedElement() &&
                 !cell->getLinkages(OdDgPatternLinkage::kPrimaryId).empty()
             ? cell
             : nullptr;
}

std::pair<OdDgGraphicsElementPtr, OdSmartPtr<OdDgPatternLinkage>> findPattern(
    const OdDgGraphicsElement& e) {
  const OdDgGraphicsElementPtr holder = patternHolder(e);
  if (!holder) return {};
  // Gives a single pattern, even for a multiline that has several.
  return {holder, holder->findLinkage<OdDgPatternLinkage>()};
}

void drawElementPatterns(const OdDgGraphicsElement& e, OdGiWorldDraw& draw) {
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  if (!context) return;
  // Handled before the view is asked whether it shows patterns, so the extents don't depend on
  // that setting. The outlines suffice, as the clip keeps the pattern within them.
  if (draw.regenType() == kOdGiForExtents) {
    // All that is seen of some cells is their pattern.
    OdDgBoundaryLoopSet area;
    if (e.getElementType() == OdDgType::kCell &&
        !e.getLinkages(OdDgPatternLinkage::kPrimaryId).empty())
      area.collectLoops(e, scaledDrawDeviation(draw, kOdGiCurveDeviation, {}));
    for (const OdDgBoundaryLoop& loop : area.loops)
      draw.geometry().polyline(loop.points.size(), loop.points.getPtr());
    return;
  }
  if (!context->showsPatterns()) return;

  const OdDgGraphicsElementPtr holder = patternHolder(e);
  if (!holder) return;
  for (const OdDgAttributeLinkagePtr& linkage :
       holder->getLinkages(OdDgPatternLinkage::kPrimaryId)) {
    if (const auto pattern = OdDgPatternLinkage::cast(linkage.get()))
      strokePatternLinkage(e, *holder, *pattern, draw);
    // A multiline may have a pattern for each pair of its lines; for other elements the first
    // linkage is the end of it.
    if (e.getElementType() != OdDgType::kMultiline) return;
  }
}
