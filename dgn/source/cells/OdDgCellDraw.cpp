// The drawing of cells: element by element, or as one area with holes.
#include "dgn/source/cells/OdDgCellDisplayOrder.h"
#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgCurveElement.h"
#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/db/OdDgMaterialLookup.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/linkages/OdDgBoundaryClipLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgCellBoundaryClipPE)

namespace {

// The first element that is no cell.
OdDgGraphicsElementPtr findFirstGraphicsElement(const OdDgElement& cell) {
  for (OdDgElementId id : cell.components()->ids()) {
    OdDgGraphicsElementPtr e = id.open<OdDgGraphicsElement>();
    // Depth first: a cell gives way to what is found in it. One that yields nothing leaves `e`
    // null, and the search goes on with its next sibling.
    if (e && e->getElementType() == OdDgType::kCell && e->components())
      e = findFirstGraphicsElement(*e);
    if (e) return e;
  }
  return nullptr;
}

bool hasPattern(const OdDgElement& e) {
  return !e.peekLinkages(OdDgPatternLinkage::kPrimaryId).empty();
}

// The pattern of a cell looks like the first of its elements.
void drawPattern(const OdDgCellHeader& cell, const OdDgGraphicsElement& area, OdGiWorldDraw& draw) {
  // The look comes from `cell`, the pattern from `area`. Both are the same for a closed cell,
  // while drawElements passes a hidden component as the area. The saved traits keep that look from
  // reaching what is drawn next.
  const OdGiSavedTraits saved(draw.subEntityTraits());
  if (const OdDgGraphicsElementPtr first = findFirstGraphicsElement(cell))
    first->setAttributes(draw.subEntityTraits());
  drawElementPatterns(area, draw);
}

void drawElements(const OdDgCellHeader& cell, OdGiWorldDraw& draw) {
  // Elements that are seen draw the cell's pattern themselves.
  const bool fillsHidden = cellHasAreaPattern(cell) && !cell.isClosedElement();
  cell.components()->forEach(kOdDgForRead, [&](OdDgElement& e) {
    // forEach can't be left from within, so after an abort the other elements are still visited,
    // but not drawn.
    if (draw.regenAbort()) return;
    draw.geometry().draw(&e);
    const auto part = fillsHidden ? OdDgGraphicsElement::cast(&e) : nullptr;
    if (part && part->isInvisibleOverridable() && part->isClosedElement())
      drawPattern(cell, *part, draw);
  });
}

struct Loop {
  OdSmartPtr<OdDgCurveElement> element;
  OdGePoint3dArray points;
};

// None unless all elements are curves in parallel planes.
std::vector<Loop> loopsOf(const OdDgCellHeader& cell, double deviation) {
  constexpr double kSteepest = 0.01;
  std::vector<Loop> loops;
  OdGeVector3d normal;
  for (OdDgElementId id : cell.components()->ids()) {
    // Erased elements are passed over, while any other that isn't a curve of three points or more
    // refuses the whole cell. Callers take the empty result as "no region".
    if (id.isErased()) continue;
    Loop loop{id.open<OdDgCurveElement>(), {}};
    if (!loop.element || !loop.element->getStrokePoints(loop.points, deviation) ||
        loop.points.size() < 3)
      return {};
    const OdGeVector3d own = computePointsNormal(loop.points, true);
    // The first loop gives the normal that the later ones are held against. Only directions are
    // compared, so loops at different heights pass.
    if (loops.empty()) normal = own;
    if (!own.isParallelTo(normal, kSteepest)) return {};
    loops.push_back(loop);
  }
  return loops;
}

// The first loop is the outline, the others are holes in it.
void drawShell(const std::vector<Loop>& loops, bool hasEdges, OdGiGeometry& geometry) {
  OdGePoint3dArray points;
  std::vector<int> face;
  for (const Loop& loop : loops) {
    // A face list gives the count of a loop, negative for a hole, and then its indices. An outline
    // of 5 points with a hole of 4 becomes 5, 0 1 2 3 4, -4, 5 6 7 8. The points are appended
    // after the indices, as the size before that is the loop's first index.
    face.push_back(face.empty() ? loop.points.size() : -loop.points.size());
    for (int i = 0; i < loop.points.size(); ++i) face.push_back(points.size() + i);
    points.append(loop.points);
  }
  OdGiEdgeData unseen;
  // A closed loop has as many edges as points, so the number of points is also that of the edges
  // to hide.
  unseen.visibilities.assign(size_t(points.size()), 0);
  geometry.shell(points.size(), points.getPtr(), int(face.size()), face.data(),
                 hasEdges ? nullptr : &unseen);
}

void drawOutlines(const std::vector<Loop>& loops, OdGiWorldDraw& draw) {
  const OdGiSavedTraits saved(draw.subEntityTraits());
  for (const Loop& loop : loops) {
    loop.element->setAttributes(draw.subEntityTraits());
    draw.geometry().polyline(loop.points.size(), loop.points.getPtr());
  }
}

// The edges of a shell are all seen, are straight, and have no patterns within.
bool losesNothingAsShell(const OdDgCellHeader& cell, const OdGiWorldDraw& draw) {
  // Under any other regen type this starts false, and no element is asked for its patterns or
  // visibility.
  bool isPlain = draw.regenType() == kOdGiStandardDisplay;
  cell.components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    isPlain = isPlain && !hasPattern(e) &&
              e.isDisplayedInView(dgContextFromTraits(draw.subEntityTraits()));
  });
  return isPlain;
}

}  // namespace

bool getLinkedClipBoundary(const OdDgElement& element, double unit, const OdGeMatrix3d& placement,
                           OdGiClipBoundary& boundary) {
  const auto linkage = element.peekLinkage<OdDgBoundaryClipLinkage>();
  if (!linkage) return false;
  // Cleared only once a linkage is found: without one the caller's boundary stays as it was.
  boundary = {};
  for (const OdGePoint2d& p : linkage->points()) {
    // The linkage's own rotation and origin come first, then the unit, then the placement. With a
    // unit of 0.001, an origin of (500, 0), no rotation and a placement that moves by (10, 0), the
    // point (1000, 0) becomes (1500, 0), (1.5, 0) and at last (11.5, 0).
    const OdGePoint3d own =
        linkage->getRotation() * OdGePoint3d(p) + linkage->getOrigin().asVector();
    boundary.points.append((placement * OdGePoint3d(own.x * unit, own.y * unit, 0)).convert2d());
  }
  return true;
}

bool OdDgCellHeader::getClipBoundary(OdGiClipBoundary& boundary) const {
  // The linkage tells its lengths in UORs. Without a model there is nothing to convert by, and
  // they are taken as they are. The origin is multiplied on because transformation_ doesn't hold
  // it.
  const OdDgModelPtr model = odDgModelOf(*this);
  return getLinkedClipBoundary(*this, model ? model->convertUORsToWorkingUnits(1) : 1,
                               OdGeMatrix3d::translation(origin_.asVector()) * transformation_,
                               boundary);
}

bool OdDgCellBoundaryClipPE::getClipBoundary(const OdDgElement& element,
                                             OdGiClipBoundary& boundary) const {
  if (const auto cell = OdDgCellHeader::cast(&element)) return cell->getClipBoundary(boundary);
  const auto shared = OdDgSharedCellReference::cast(&element);
  return shared && shared->getClipBoundary(boundary);
}

// A 3D cell that is one thing looks like the first of its elements.
uint32_t OdDgCellHeader::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  constexpr uint32_t kIs3dCell = 0x40, kWhite = 0xFFFFFF;
  const uint32_t flags = OdDgGraphicsElement::setAttributesOwn(traits);
  if (!is3dElement()) return flags;
  const bool isSolid = getBRepEntityType() != kNoBRep;
  const bool isOneThing =
      isSolid || getElementSubType() == OdDgKind::kOleFrame3d || hasClosedGeometry();
  // For a cell that isn't one thing this stays null, and so does the level: the function then
  // returns below with the cell's own attributes.
  const OdDgGraphicsElementPtr first = isOneThing ? findFirstGraphicsElement(*this) : nullptr;
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const OdDgLevelTableRecordPtr level = first ? first->openLevelIn(context) : nullptr;
  if (level) traits.set(&OdGiTraits::layer, OdGiId(level->elementId()));
  if (!level || !context) return flags | kIs3dCell;

  const OdDgLook look = first->lookIn(context);
  setPartTraits({look.color, {}, look.lineWeight}, level, traits);
  if (isSolid) traits.set(&OdGiTraits::linetype, OdGiId());
  // Read back after setPartTraits, as the color set there decides. A palette color that is pure
  // white gets the white material, unless a material is set already. The mask keeps the index
  // within 0 to 255.
  const OdCmColor color = traits.get().color;
  if (database() && !traits.get().material && color.method() == OdCmColor::kByDgnIndex &&
      getColorPalette(database())[color.value() & 255] == kWhite)
    traits.set(&OdGiTraits::material, OdGiId(whiteMaterialOf(*database())));
  return flags | kIs3dCell;
}

// Tries three ways in turn: a gradient, one region, and element by element. The first that
// succeeds keeps the others from drawing the area again.
bool OdDgCellHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  OdGiClipBoundary boundary;
  // Pushed before anything is drawn, so that it cuts the gradient, the region and the patterns
  // alike. `boundary` is declared first because the clip is handed its address and must be gone
  // before it.
  const OdGiPushedClip clip(draw.geometry(), getClipBoundary(boundary) ? &boundary : nullptr);
  // A lone element draws its gradient itself.
  const bool isRegion = hasClosedGeometry();
  const bool mayShade = isRegion || !peekLinkages(OdDgFillLinkage::kPrimaryId).empty();
  if (bool isOutlined = false; mayShade && drawGradientFill(draw, isOutlined)) {
    // loopsOf gives nothing for elements that aren't all curves in parallel planes; the gradient
    // then stays without outlines.
    if (isOutlined && draw.regenType() == kOdGiStandardDisplay)
      drawOutlines(loopsOf(*this, scaledDrawDeviation(draw, kOdGiCurveDeviation, origin_)), draw);
  } else if (!isRegion || !drawAsRegion(draw)) {
    drawElements(*this, draw);
  }
  // Comes last, over whatever was drawn above. Patterns that fill the area of a cell that isn't
  // closed are left to drawElements.
  if (hasPattern(*this) && isClosedElement()) drawPattern(*this, *this, draw);
  return true;
}

// False means that nothing was drawn and that the caller must draw the elements. Each refusal
// therefore stands before the first call that draws, and the traits are restored either way.
bool OdDgCellHeader::drawAsRegion(OdGiWorldDraw& draw) const {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiSavedTraits saved(traits);
  const OdDgGraphicsElementPtr first = findFirstGraphicsElement(*this);
  if (!first) return false;
  first->setAttributes(traits);
  const bool isFilled = showsFill(draw), showsFills = queryContextDisplayFlag(draw);
  const bool isPatterned = !isFilled && showsFills && hasPattern(*this);
  // A filled region goes on. An unfilled one must lose nothing as a shell and, where fills are
  // displayed, must have a pattern too.
  if (!isFilled && (!losesNothingAsShell(*this, draw) || (showsFills && !isPatterned)))
    return false;
  const std::vector<Loop> loops =
      loopsOf(*this, scaledDrawDeviation(draw, kOdGiCurveDeviation, origin_));
  if (loops.empty()) return false;

  if (OdGeExtents3d box; !isPatterned && traits.get().material && getGeomExtents(box) == eOk) {
    OdDgMaterialMapperInput frame;
    frame.origin = frame.basePoint = box.center();
    setElementMapper(*this, draw, frame);
  }
  // Kept in a variable, as it is needed after the color has changed. The shell then has the fill
  // color, in which its edges would be drawn too, so they are hidden and the outlines follow in
  // the look of their own elements.
  const bool hasFillColor = traits.get().drawFlags & OdGiTraits::kFillInSecondaryColor;
  if (hasFillColor) traits.set(&OdGiTraits::color, traits.get().secondaryColor);
  traits.set(&OdGiTraits::fillType, isFilled || isPatterned ? kOdGiFillAlways : kOdGiFillNever);
  drawShell(loops, !hasFillColor, draw.geometry());
  if (hasFillColor || isPatterned) drawOutlines(loops, draw);
  return true;
}
