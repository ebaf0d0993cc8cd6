/*
 * Lets design elements draw themselves into a sink that turns each drawing call into entities.
 * explode() runs the sink for an element or a part of it and then moves the gathered entities into
 * the block. Within it, draw() sets up traits and state for each drawable, nested ones included,
 * and the geometry calls build entities that add() dresses in the traits of that moment. Traits
 * must therefore be right when add() is called, not just when the drawable begins. The count of
 * open model transforms decides what is kept in transformed-only mode and whether arcs can stay
 * arcs.
 */
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"

#include <cmath>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"
#include "dgn/source/tables/OdDgTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/Layers.h"
#include "dgnimport/Materials.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Polylines.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Visibility.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbMPolygon.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"

namespace TD_DGN_IMPORT {

namespace {

// The view whose settings decide what elements show; null when there is none.
OdDgViewPtr chosenView(OdDgDatabase* design) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  // A view set in the context wins over the import option.
  if (context.look.view) return context.look.view;
  const int index = context.options().importViewIndex;
  OdDgViewPtr found;
  if (const auto group = design ? design->getActiveViewGroupId().open<OdDgViewGroup>() : nullptr)
    group->forEachView(kOdDgForRead, [&](OdDgView& view) {
      // An index outside 0 to 7 takes the first view of the active group: -1 gives the first,
      // while 3 gives view 3 or, if the group lacks it, none.
      if (!found && (index < 0 || index > 7 || view.getIndex() == index)) found = &view;
    });
  return found;
}

// Without the marks that views put beside texts while people edit them.
OdDgViewPtr governingView(OdDgDatabase* design) {
  const OdDgViewPtr chosen = chosenView(design);
  if (chosen && !chosen->getShowTextNodesFlag()) return chosen;
  // The flag is changed on a clone, as the chosen view belongs to the design. Without a chosen
  // view a new one is made, so the result is never null.
  const OdDgViewPtr own = chosen ? OdDgViewPtr(chosen->clone()) : OdDgView::createObject();
  own->setShowTextNodesFlag(false);
  return own;
}

// Decides whether a drawable starts a filled region. Shapes follow the import option for 2D or 3D,
// cells go by isJudgedAsWhole(), and solids and surfaces are filled regardless.
bool isDrawnFilled(const OdGiDrawable& drawable) {
  if (!drawable.isKindOf(OdDgGraphicsElement::rxClass())) return false;
  const auto& element = static_cast<const OdDgGraphicsElement&>(drawable);
  if (const auto cell = OdDgCellHeader::cast(&element)) return isJudgedAsWhole(*cell);
  constexpr int kAsDrawn = 2;
  const DgnProperties& options = OdDgnImportContext::current().options();
  if (odDgIsOneOf(element.getElementType(), {OdDgType::kShape, OdDgType::kComplexShape}))
    return (element.is3dElement() ? options.shape3dImportMode : options.shape2dImportMode) ==
           kAsDrawn;
  return odDgIsOneOf(element.getElementType(), {OdDgType::kSolid, OdDgType::kSurface});
}

// Across, as the record tells; what has none is drawn to learn it. 0 for nothing.
double sizeOf(const OdGiDrawable& drawable) {
  OdGeExtents3d box;
  if (drawable.isKindOf(OdDgElement::rxClass()))
    box = storedBoxOf(static_cast<const OdDgElement&>(drawable));
  if (!box.isValidExtents()) drawable.getGeomExtents(box);
  return box.isValidExtents() ? box.min.distanceTo(box.max) : 0;
}

// Null for more than four corners that lie in no plane.
OdDbEntityPtr makeFilledPolygon(const OdGePoint3dArray& corners) {
  if (corners.size() > 4) return createHatchFromPoints(corners);
  const auto solid = odNew<OdDbSolid>();
  // Four corners off a common plane still make a solid, with its normal left as it was.
  if (const auto plane = findPlane(corners)) solid->setNormal(plane->normal);
  // A solid takes its last two points crosswise, so corners 2 and 3 go to places 3 and 2; in plain
  // order the area would be a bow tie. A triangle puts corner 2 in both places.
  constexpr int kPlaces[] = {0, 1, 3, 2};
  for (int i = 0; i < 4; ++i)
    solid->setPointAt(kPlaces[i], corners[std::min(i, corners.size() - 1)]);
  return solid;
}

// Puts what an element draws, or a part of it, into a block.
bool explode(const OdDgElement& element, const OdGiDrawable& part, OdDbBlockTableRecord& owner,
             bool transformedOnly) {
  // The sink needs a graphics element for its model and line style unit, even when only a part is
  // drawn.
  if (!element.isKindOf(OdDgGraphicsElement::rxClass())) return false;
  OdTGDrawObjectForExplode sink(static_cast<const OdDgGraphicsElement&>(element), *owner.database(),
                                transformedOnly);
  const auto draw = [&] { sink.draw(&part); };
  // With an importer at hand the drawing runs under its guard. Entities gathered before a failure
  // that the guard catches are still appended below.
  if (DgnImporter* importer = OdDgnImportContext::current().importer)
    importer->guard("A part of one " + kindOfElement(element), draw);
  else
    draw();
  for (const OdDbEntityPtr& entity : sink.entities) owner.appendOdDbEntity(entity);
  // False tells the caller that nothing was added to the block.
  return !sink.entities.empty();
}

// Presents one segment of a dimension as a drawable of its own, so that it can go through draw()
// like an element. It takes its attributes from the whole dimension, to which it keeps only a
// reference, so the dimension must outlive it.
class DrawnSegment : public OdGiDrawable {
 public:
  DrawnSegment(const OdDgDimension& dimension, int segment)
      : dimension_(dimension), segment_(segment) {}
  uint32_t setAttributes(OdGiSubEntityTraits& traits) const override {
    return dimension_.setAttributes(traits);
  }
  bool worldDraw(OdGiWorldDraw& draw) const override {
    OdDgDimensionExportPE::drawSegment(&dimension_, draw, segment_);
    // True means that nothing depending on a view remains to be drawn.
    return true;
  }

 private:
  const OdDgDimension& dimension_;
  const int segment_;
};

}  // namespace

bool explodeElement(const OdDgElement& element, OdDbBlockTableRecord& owner) {
  return explode(element, element, owner, false);
}

// Keeps only what is drawn inside at least one model transform; add() drops the rest.
bool explodeTransformedGeometry(const OdDgElement& element, OdDbBlockTableRecord& owner) {
  return explode(element, element, owner, true);
}

bool explodeDimensionPart(const OdDgDimension& dimension, int part, OdDbBlockTableRecord& owner) {
  return explode(dimension, OdStaticRxObject<DrawnSegment>(dimension, part), owner, false);
}

OdTGDrawObjectForExplode::OdTGDrawObjectForExplode(const OdDgGraphicsElement& element,
                                                   OdDbDatabase& drawing, bool transformedOnly)
    : OdDgExplodeSink(element.database(), kOdGiStandardDisplay),
      drawing_(drawing),
      model_(odDgModelOf(element)),
      lineStyleUnit_(lineStyleUnitAt(element)),
      transformedOnly_(transformedOnly) {
  OdDgnImportContext& import = OdDgnImportContext::current();
  context_.standInView = governingView(element.database());
  // The setting that hides patterns has no effect in transformed-only mode.
  context_.patternsShown = transformedOnly || !import.hidePatterns;
  context_.weightsShown = true;  // the drawing says whether they are (LWDISPLAY)
  context_.hiddenLevelsDrawn = import.importInvisible;
  // Set up only when the context gives a line style scale. There must be an attachment in the
  // chain then, for the last one is used without a test.
  if (import.look.lineStyleScale)
    reference_.emplace(
        context_, *OdDgnReferenceChain::attachments().back(), element.database(),
        OdGiContextForDgDatabase::Reference::Settings{import.look.ownLevels, context_.standInView,
                                                      *import.look.lineStyleScale});
}

void OdTGDrawObjectForExplode::draw(const OdGiDrawable* drawable) {
  if (!drawable) return;
  // A copy of the outer state, so being filled or invisible passes down to nested drawables. Being
  // a cone doesn't: it is decided anew for each.
  State state = state_;
  state.isCone = drawable->isKindOf(OdDgElement::rxClass()) &&
                 static_cast<const OdDgElement*>(drawable)->getElementType() == OdDgType::kCone;
  // The parts of a solid are drawn as it is, and as finely.
  double lineDeviation = deviation;
  // Only the outermost filled drawable sets the fineness, and its parts inherit it. A size of 10
  // under a scale of 2 allows a deviation of 0.01; a size of 0 keeps the outer value.
  if (!state.isFilled && isDrawnFilled(*drawable)) {
    state.isFilled = true;
    if (const double size = sizeOf(*drawable); size > 0)
      lineDeviation = size * toWorld().scale() / 2000;
  }

  OdGiSubEntityTraits& traits = vectorizer_.subEntityTraits();
  const OdGiSavedTraits outerTraits(traits);
  // Nothing is inherited from the outer drawable's traits. The fill type is set before
  // setAttributes(), so the drawable can still change it.
  OdGiTraits fresh;
  fresh.fillType = state.isFilled ? kOdGiFillAlways : kOdGiFillNever;
  traits.setAll(fresh);
  // Unlike on a screen, what is invisible arrives as well, and stays invisible.
  if (drawable->setAttributes(traits) & OdGiDrawable::kInvisible) state.isVisible = false;
  // From here on the new values hold for whatever is drawn inside, and leaving the function puts
  // the outer ones back.
  const OdDgnTemporary inside(state_, state);
  const OdDgnTemporary fineness(deviation, lineDeviation);
  const OdDgnTemporary type(vectorizer_.type,
                            state.isFilled ? kOdGiHideOrShade : kOdGiStandardDisplay);
  drawWithTraitsSet(*drawable);
}

void OdTGDrawObjectForExplode::add(const OdDbEntityPtr& entity) {
  // In transformed-only mode, whatever is drawn outside a model transform is dropped here.
  if (transformedOnly_ && !transforms_) return;
  applyTraits(*entity);
  entities.push_back(entity);
}

void OdTGDrawObjectForExplode::applyLevel(OdGiId level, OdDbEntity& entity) const {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  OdDgElementId id = OdDgElementId::from(level);
  // A level listed as the record for one of the design's own entries is replaced by that entry's
  // level.
  for (const auto& [entryId, own] : context.look.ownLevels)
    if (own.record == id)
      id = context_.dgnDatabase()->getLevelTable()->openRecord(entryId)->elementId();
  const auto record = id.open<OdDgTableRecord>();
  entity.setLayer(layerOfLevel(id, drawing_));
  // A level without a record counts as visible.
  setSeen(entity, state_.isVisible, !record || context.look.isLevelVisible(record->getEntryId()));
}

void OdTGDrawObjectForExplode::applyMaterial(OdGiId material, OdDbEntity& entity) const {
  if (!material) return;
  // When no material can be had, the entity keeps the one it has.
  if (const OdDbObjectId id = getOrImportMaterial(OdDgElementId::from(material), drawing_))
    entity.editRare().material = id;
}

void OdTGDrawObjectForExplode::applyTraits(OdDbEntity& entity) const {
  const OdGiTraits& t = traits();
  OdDgDatabase* design = context_.dgnDatabase();
  applyLevel(t.layer, entity);
  applyMaterial(t.material, entity);
  if (t.plotStyle)
    entity.editRare().plotStyle =
        drawing_.getOdDbObjectId(OdDgElementId::from(t.plotStyle).getHandle());
  entity.setColor(entityColorToCmColor(t.color, design));
  // Goes by way of the design's weights, so the result is one that such a weight maps to.
  entity.setLineWeight(dgnWeightToLineWeight(lineWeightToDgnWeight(t.lineWeight)));
  // A low byte of 255 leaves the entity without a transparency of its own.
  if ((t.transparency & 255) < 255) entity.setTransparency(t.transparency);

  const auto record = OdDgElementId::from(t.linetype).open<OdDgTableRecord>();
  // Without a record the style is 0.
  const uint32_t style = record ? record->getEntryId() : 0;
  entity.setLinetype(lineStyleToLinetypeId(drawing_, design, style));
  // Lengths are those of the coordinates that the line was drawn in, but for the styles that every
  // design has: theirs are the same everywhere.
  const double scale = odDgIsCustomLineStyle(style)
                           ? t.linetypeScale * toWorld().scale()
                           : OdDgnImportContext::current().look.builtInLineStyleScale();
  entity.setLinetypeScale(scale * lineStyleUnit_);
  if (const auto modifiers = OdGiDgLineStyleModifiers::cast(t.lineStyleModifiers.get()))
    setEntityLineStyleModifiers(entity, modifiers, scale, model_);
}

// --- transforms

void OdTGDrawObjectForExplode::pushModelTransform(const OdGeMatrix3d& m) {
  ++transforms_;
  OdGiGeometrySimplifier::pushModelTransform(m);
}

void OdTGDrawObjectForExplode::popModelTransform() {
  // A pop without its push leaves the count at zero.
  if (transforms_) --transforms_;
  OdGiGeometrySimplifier::popModelTransform();
}

// --- lines and areas

void OdTGDrawObjectForExplode::polyline(int count, const OdGePoint3d* points,
                                        const OdGeVector3d* normal, Marker marker) {
  // The base class ends up in polylineOut(), which is given no normal, so it is kept here
  // meanwhile. A zero vector stands for none.
  const OdDgnTemporary extruded(extrusion_, normal ? toWorld() * *normal : OdGeVector3d());
  OdGiGeometrySimplifier::polyline(count, points, normal, marker);
}

void OdTGDrawObjectForExplode::polylineOut(int count, const OdGePoint3d* points) {
  if (count < 2) return;
  const double thickness = traits().thickness;
  if (count == 2) {
    const auto line = odNew<OdDbLine>();
    line->setStartPoint(points[0]);
    line->setEndPoint(points[1]);
    line->setThickness(thickness);
    // Two points define no plane, so only the normal handed over can say which way the thickness
    // goes.
    if (!extrusion_.isZeroLength()) line->setNormal(extrusion_);
    add(line);
    return;
  }
  const bool isClosed = isSamePoint(points[0], points[count - 1]);
  OdGePoint3dArray vertices;
  // A closed line drops its repeated last point: A, B, C, A become three vertices and the closed
  // flag.
  for (int i = 0; i < count - isClosed; ++i) vertices.append(points[i]);
  if (const std::optional<DgnPlane> plane = findPlane(vertices)) {
    const OdDbPolylinePtr flat = createPolyline(vertices, *plane, thickness);
    flat->setClosed(isClosed);
    add(flat);
    return;
  }
  const auto spatial = odNew<OdDb3dPolyline>();
  // The vertices copy their properties from the polyline below, so it needs its traits before
  // add() sets them.
  applyTraits(*spatial);
  for (const OdGePoint3d& p : vertices) {
    const auto vertex = odNew<OdDb3dPolylineVertex>();
    vertex->setPosition(p);
    vertex->setPropertiesFrom(spatial);
    spatial->appendVertex(vertex);
  }
  spatial->setClosed(isClosed);
  add(spatial);
}

void OdTGDrawObjectForExplode::polygonOut(int count, const OdGePoint3d* points) {
  // The closing point is dropped for the area, which must not repeat a corner, and put back for
  // the outline.
  if (count > 1 && isSamePoint(points[0], points[count - 1])) --count;
  if (count < 2) return;
  std::vector<OdGePoint3d> closed(points, points + count);
  closed.push_back(points[0]);
  const auto outline = [&] { polylineOut(count + 1, closed.data()); };
  // A cone's polygons are filled whatever the fill type says. Fewer than three corners have no
  // area.
  if ((traits().fillType != kOdGiFillAlways && !state_.isCone) || count < 3) return outline();

  OdGePoint3dArray corners;
  for (int i = 0; i < count; ++i) corners.append(points[i]);
  // A fill in another colour than that of the outline leaves the outline to be drawn.
  const bool isTwoColored = traits().drawFlags & OdGiTraits::kFillInSecondaryColor;
  // One entity then shows both colours: the border in that of the traits, the fill in the
  // secondary one.
  if (const OdDbEntityPtr polygon = isTwoColored ? makeSecondaryColorMPolygon(corners) : nullptr)
    return add(polygon);
  const OdDbEntityPtr area = makeFilledPolygon(corners);
  if (area) {
    OdGiSubEntityTraits& t = vectorizer_.subEntityTraits();
    // add() takes the colour from the traits, so the secondary colour is set for the area only.
    // The saved traits return at the end of this block, before the outline is drawn.
    const OdGiSavedTraits saved(t);
    if (isTwoColored) t.set(&OdGiTraits::color, t.get().secondaryColor);
    add(area);
  }
  // Corners that gave no area, such as five off a common plane, still show as an outline.
  if (isTwoColored || !area) outline();
}

OdDbEntityPtr OdTGDrawObjectForExplode::makeSecondaryColorMPolygon(
    const OdGePoint3dArray& corners) const {
  const OdSmartPtr<OdDbHatch> fill = createHatchFromPoints(corners);
  // Without a hatch the caller falls back on a plain area and an outline.
  if (!fill) return nullptr;
  fill->setColor(entityColorToCmColor(traits().secondaryColor, context_.dgnDatabase()));
  const auto polygon = odNew<OdDbMPolygon>();
  polygon->setHatch(*fill);
  return polygon;
}

void OdTGDrawObjectForExplode::circularArc(const OdGePoint3d& center, double radius,
                                           const OdGeVector3d& normal,
                                           const OdGeVector3d& startVector, double sweep,
                                           OdGiArcType type) {
  OdGeVector3d n = normal;
  // A transform could turn the arc into part of an ellipse and clipping could cut it, so both go
  // to the base class, as do arcs without a usable normal or start.
  if (transforms_ || isClipping() || !n.normalizeSafe() || startVector.isZeroLength()) {
    OdGiGeometrySimplifier::circularArc(center, radius, normal, startVector, sweep, type);
    return;
  }
  const bool isFull = std::fabs(std::fabs(sweep) - k2Pi) <= kGeTol;
  const OdSmartPtr<OdDbCircle> curve =
      isFull ? odNew<OdDbCircle>() : OdSmartPtr<OdDbCircle>(odNew<OdDbArc>());
  curve->setNormal(n);
  curve->setCenter(center);
  curve->setRadius(radius);
  curve->setThickness(traits().thickness);
  const double start = n.perpVector().angleTo(startVector, n);
  // Angles are stored in rising order. A start of 1 with a sweep of -0.5 becomes 0.5 to 1.
  const double from = std::min(start, start + sweep), to = std::max(start, start + sweep);
  if (!isFull) {
    static_cast<OdDbArc&>(*curve).setStartAngle(from);
    static_cast<OdDbArc&>(*curve).setEndAngle(to);
  }
  add(curve);
  if (isFull || type == kOdGiArcSimple) return;

  // The loop of a hatch is flat, in the plane of its normal; the height above the origin goes into
  // the elevation.
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(n);
  const OdGePoint3d middle = toPlane * center;
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kOutermost;
  OdDbHatch::Edge arc;
  arc.type = arc.kCircArc;
  arc.start = middle.convert2d();
  arc.radius = radius;
  arc.startAngle = from;
  arc.endAngle = to;
  loop.edges.push_back(arc);
  const auto addLine = [&loop](const OdGePoint2d& a, const OdGePoint2d& b) {
    OdDbHatch::Edge line;
    line.start = a;
    line.end = b;
    loop.edges.push_back(line);
  };
  const auto onArc = [&](double angle) {
    return arc.start + OdGeVector2d(std::cos(angle), std::sin(angle)) * radius;
  };
  // The edges must follow one another and close. A sector runs along the arc, in to the centre and
  // back out to its start; a chord goes straight back.
  if (type == kOdGiArcSector) {
    addLine(onArc(to), arc.start);
    addLine(arc.start, onArc(from));
  } else {
    addLine(onArc(to), onArc(from));
  }
  const auto hatch = odNew<OdDbHatch>();
  hatch->setNormal(n);
  hatch->setElevation(middle.z);
  hatch->setPattern(OdDbHatch::kPreDefined, "SOLID");
  hatch->appendLoop(loop);
  add(hatch);
}

void OdTGDrawObjectForExplode::circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc,
                                           const OdGePoint3d& end, OdGiArcType type) {
  OdGeCircArc3d arc;
  // Three points on a line define no circle.
  if (!arc.set(start, onArc, end))
    return OdGiGeometrySimplifier::circularArc(start, onArc, end, type);
  // The other overload does the work, including its checks for transforms and clipping.
  circularArc(arc.center(), arc.radius(), arc.normal(), start - arc.center(),
              arc.endAng() - arc.startAng(), type);
}

void OdTGDrawObjectForExplode::xline(const OdGePoint3d& p1, const OdGePoint3d& p2) {
  const auto line = odNew<OdDbXline>();
  line->setBasePoint(toWorld() * p1);
  // Both points are transformed before subtracting, so the direction is turned with the transform
  // but not shifted by it.
  line->setUnitDir(toWorld() * p2 - toWorld() * p1);
  add(line);
}

void OdTGDrawObjectForExplode::ray(const OdGePoint3d& base, const OdGePoint3d& through) {
  const auto line = odNew<OdDbRay>();
  line->setBasePoint(toWorld() * base);
  // The direction leads from the base towards the second point, so the order of the two matters
  // here.
  line->setUnitDir(toWorld() * through - toWorld() * base);
  add(line);
}

}  // namespace TD_DGN_IMPORT
