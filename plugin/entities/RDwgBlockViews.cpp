/*
 * Gives block references that are clipped or tilted a block of their own, filled with copies of
 * what is seen of them. viewsFor decides whether a view is needed, and show splits each placement
 * in two: one share for the host's reference, and a turn that goes into the view. makeView creates
 * the block and fills it through addEntity; references inside come back to show through
 * addReference, so views nest. contentsOf and boxOf measure blocks the same nested way and keep
 * the results. open_ and work_ bound the nesting and the effort, and the importer's current block
 * decides where copies land, so makeView switches it and puts it back.
 */
#include "plugin/entities/RDwgBlockViews.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>
#include <optional>

#include "host/document/RBlock.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMPolygon.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbText.h"
#include "kit/runtime/OdLimits.h"

namespace {

// What they cost, in entities that are only looked at.
constexpr size_t kWorkOfView = 100, kWorkOfCopy = 4;

constexpr double kNegligible = 1e-6;  // of sines

// A host reference can do it: seen from above, the block is only turned, mirrored and stretched.
bool isUpright(const OdGeMatrix3d& m) {
  // Both tests compare with the lengths of the axes, so the scale of a block doesn't matter. A z
  // axis of length 1 that leans sideways by 0.001 is well above 1e-6 and counts as tilted. An axis
  // of zero length passes, as 0 <= 0 holds.
  const OdGeVector2d x = m.axis(0).convert2d(), y = m.axis(1).convert2d();
  return m.axis(2).convert2d().length() <= kNegligible * m.axis(2).length() &&
         std::fabs(x.dot(y)) <= kNegligible * x.length() * y.length();
}

// The share of a placement that is left to the host's reference. The rest is the same for all
// references that see a block from one side.
OdGeMatrix3d uprightShareOf(const OdGeMatrix3d& m) {
  // Nothing is left over to be turned then, and show leaves the turn of the view as it is.
  if (isUpright(m)) return m;
  // The determinant is the factor of the volume, so its cube root is one even scale: 2 by 2 by 2
  // gives 8, and that gives 2. The sign is dropped here, so a mirrored placement keeps its
  // mirroring in the rest.
  const double scale = std::cbrt(std::fabs(m.det()));
  const OdGeVector2d x = m.axis(0).convert2d();
  // An x axis that stands nearly upright has hardly a direction from above. Its angle would be
  // noise, and references that could share a view would get different turns, so the y axis takes
  // over.
  const double angle = (x.length() > 1e-3 * scale ? x : m.axis(1).convert2d()).angle();
  // A flattened placement has a scale of 0. It gets 1 instead, because show has to invert this
  // matrix.
  return OdGeMatrix3d::translation(m.origin().asVector()) *
         OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis) *
         OdGeMatrix3d::scaling(OdGeScale3d(scale > 0 ? scale : 1));
}

RBlockReferenceData referenceTo(RObject::Id block, const OdGeMatrix3d& m,
                                const RDwgImporter& importer) {
  // Reads turn and stretch back from the axes, which works because callers pass matrices whose
  // axes are at right angles from above. Mirroring shows in the sign of the cross product: x = (2,
  // 0) and y = (0, -3) give rotation 0 and factors 2 and -3.
  const OdGeVector2d x = m.axis(0).convert2d(), y = m.axis(1).convert2d();
  RBlockReferenceData data;
  data.setReferencedBlockId(block);
  data.setPosition(importer.toRVector(m.origin()));
  data.setRotation(x.angle());
  data.setScaleFactors(
      importer.toRVector(OdGeScale3d(x.length(), std::copysign(y.length(), x.cross(y)), m(2, 2))));
  return data;
}

// The nine numbers of the turn, row by row, as a key for wholeViews_. Rounding to twelve decimals
// lets turns that differ by calculation noise share one view.
std::array<double, 9> keyOf(const OdGeMatrix3d& turn) {
  std::array<double, 9> key{};
  for (int i = 0; i < 9; ++i) {
    const double rounded = std::round(turn(i / 3, i % 3) * 1e12);
    // NaN has no order and would upset the sorted map, so its place keeps the 0.
    if (!std::isnan(rounded)) key[size_t(i)] = rounded;
  }
  return key;
}

// Outside of a drawing an entity would find no default layer and line type.
void takeLook(OdDbEntity& copy, const OdDbEntity& original) {
  copy.setPropertiesFrom(&original);
  copy.setLayer(original.layerId());
  copy.setLinetype(original.linetypeId());
}

// The properties of an entity without its handle and its extended data, which stay its own.
struct LookOf : OdStaticRxObject<OdDbLine> {
  // Made as a temporary for a single call, so it is gone when that call's statement ends.
  explicit LookOf(const OdDbEntity& original) { takeLook(*this, original); }
};

// No value means that the entity is no mesh and addEntity has to try something else. An empty list
// is an answer: a mesh without lines.
std::optional<RDwgLines> linesOfMesh(const OdDbEntity& entity) {
  if (const auto* mesh = dynamic_cast<const OdDbPolyFaceMesh*>(&entity)) return rdwgLinesOf(*mesh);
  if (const auto* mesh = dynamic_cast<const OdDbPolygonMesh*>(&entity)) return rdwgLinesOf(*mesh);
  return std::nullopt;
}

// Empty for what is no line.
OdGePoint3dArray pointsAlong(const OdDbEntity& entity) {
  // A face gives five points, since the first corner is repeated to close the outline. A curve
  // without a shape gives none, and addEntity goes on to its next case.
  OdGePoint3dArray points;
  if (const auto* face = dynamic_cast<const OdDbFace*>(&entity))
    for (const int corner : {0, 1, 2, 3, 0}) points.append(face->getVertexAt(corner));
  if (const auto* curve = dynamic_cast<const OdDbCurve*>(&entity))
    if (const std::unique_ptr<OdGeCurve3d> shape = curve->getGeCurve())
      shape->samplePoints(0, points);
  return points;
}

// Null for what is no area.
OdSmartPtr<OdDbHatch> areaOf(const OdDbEntity& entity) {
  const auto* solid = dynamic_cast<const OdDbSolid*>(&entity);
  // A hatch is handed back itself, not as a copy, so callers may read it but must not change it.
  if (!solid) return OdDbHatch::cast(&entity);
  // The corners of a solid are stored crosswise. For the square (0,0), (1,0), (0,1), (1,1) the
  // order 0, 1, 3, 2 runs around it, while 0, 1, 2, 3 would give a bow tie. The hatch holds flat
  // points plus one elevation, which is taken from the first corner.
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(solid->normal());
  OdDbHatch::Loop loop;
  loop.type = OdDbHatch::kPolyline;
  for (const int corner : {0, 1, 3, 2})
    loop.vertices.push_back({(toPlane * solid->getPointAt(corner)).convert2d(), 0});
  const auto hatch = odNew<OdDbHatch>();
  hatch->setNormal(solid->normal());
  hatch->setElevation((toPlane * solid->getPointAt(0)).z);
  hatch->appendLoop(std::move(loop));
  return hatch;
}

bool isText(const OdDbEntity& entity) {
  return entity.isKindOf(OdDbText::rxClass()) || entity.isKindOf(OdDbMText::rxClass());
}

}  // namespace

std::vector<RBlockReferenceData> RDwgBlockViews::viewsFor(const OdDbBlockReference& reference) {
  const auto* block = reference.blockTableRecord().get<OdDbBlockTableRecord>();
  if (!block || !reference.isVisible()) return {};
  // In the coordinates of the block that holds the reference, as is the box it is compared with
  // below.
  const RDwgClip clip = RDwgClip().with(reference);
  const bool isTilted = !isUpright(reference.blockTransform());
  // A clip that leaves the whole box inside cuts nothing, and the host's own reference will do.
  // The box is measured for clipped references alone, thanks to the order of the conditions.
  const bool isCut = !clip.isEmpty() && clip.locate(boxOf(reference)) != OdGiClipper::kInside;
  if (!isCut && !isTilted) return {};
  if (!hasRoom()) {
    importer_.noteDropped(isCut ? "clipped block reference arrives whole"
                                : "block reference in a tilted plane arrives lying flat");
    return {};
  }
  // Models of DWF files all stand in such a plane, and are there to be looked at.
  if (isCut || !importer_.isDwf())
    importer_.noteDropped(
        isCut ? "clipped block reference arrives as a copy of what it shows"
              : "block reference in a tilted plane arrives as a copy that is seen from above");
  // A reference with rows and columns has several placements, and the clip may cut each of them
  // differently. It is carried into the block's own coordinates for each, and copies it leaves
  // whole end up with an empty clip and can share a view.
  std::vector<RBlockReferenceData> views;
  for (const OdGeMatrix3d& placement : reference.placements())
    views.push_back(show(*block, placement,
                         isCut ? clip.inside(placement, contentsOf(*block).box) : RDwgClip()));
  return views;
}

// Asked before a view is begun and not while it is filled, so one large block can still go beyond
// the limit. The work is summed up over all references, while the depth shrinks again as views are
// finished.
bool RDwgBlockViews::hasRoom() const {
  return int(open_.size()) < OdLimits::kViewDepth && work_ < OdLimits::kViewWork;
}

// A block that comes around again has nothing in it yet.
const RDwgBlockViews::Contents& RDwgBlockViews::contentsOf(const OdDbBlockTableRecord& block) {
  // The entry is made before anything is measured, which is what ends the recursion for a block
  // that contains itself. Nested calls may add more entries: references into an unordered_map stay
  // valid when it grows.
  const auto [known, isNew] = contents_.try_emplace(&block);
  Contents& stored = known->second;
  if (!isNew) return stored;
  // Counts how deep measuring is nested, for boxOf to stop at the limit, and is set back on
  // leaving by whatever way.
  const QScopedValueRollback deeper(measuredDepth_, measuredDepth_ + 1);
  // Collected aside and moved into the map at the end, so that a block inside itself finds an
  // empty entry and not a half-filled one.
  Contents contents;
  block.forEachEntity([&](const OdDbEntity& entity) {
    const auto definition = OdDbAttributeDefinition::cast(&entity);
    if (!entity.isVisible() || (definition && !definition->isSeenInReferences())) return;
    const OdGeExtents3d box = boxOf(entity);
    // What has no valid box stays in the list, though it adds nothing to the box of the block.
    // RDwgClip later takes it for being inside. The pointers are kept with contents_, so the
    // entities must outlive it.
    contents.entities.emplace_back(&entity, box);
    if (box.isValidExtents()) contents.box.addExt(box);
  });
  return stored = std::move(contents);
}

// The box of a reference comes from the contents of its block, without regard to its clip. An
// invalid box is the answer for entities that can't tell their extents, and for blocks that are
// missing, empty or too deep.
OdGeExtents3d RDwgBlockViews::boxOf(const OdDbEntity& entity) {
  OdGeExtents3d box;
  const auto* reference = dynamic_cast<const OdDbBlockReference*>(&entity);
  if (!reference) return entity.getGeomExtents(box) == eOk ? box : OdGeExtents3d();
  const auto* block = reference->blockTableRecord().get<OdDbBlockTableRecord>();
  const OdGeExtents3d inner =
      block && measuredDepth_ < OdLimits::kViewDepth ? contentsOf(*block).box : OdGeExtents3d();
  if (!inner.isValidExtents()) return box;
  for (const OdGeMatrix3d& placement : reference->placements()) {
    // Each placement starts from the untouched inner box. A turned box is boxed again and may be
    // larger than what it holds: a unit square turned by 45 degrees becomes about 1.41 wide.
    OdGeExtents3d placed = inner;
    placed.transformBy(placement);
    box.addExt(placed);
  }
  return box;
}

RBlockReferenceData RDwgBlockViews::show(const OdDbBlockTableRecord& block,
                                         const OdGeMatrix3d& placement, const RDwgClip& clip) {
  // The view gets what this leaves of the placement, so that both together give the placement
  // again.
  const OdGeMatrix3d upright = uprightShareOf(placement);
  const bool isTilted = !isUpright(placement);
  const bool isWithinItself = std::count(open_.begin(), open_.end(), &block);
  // The host's reference to the block itself is taken when it shows the same, and also as the way
  // out when the block is already being filled or the limits are reached. Only in the second case
  // is something lost and told.
  if ((!isTilted && clip.isEmpty()) || isWithinItself || !hasRoom()) {
    if (isTilted || !clip.isEmpty())
      importer_.noteDropped("block within too many others arrives whole and lying flat");
    // The placement maps coordinates of the block, while a reference says where its base point
    // lands. With a base point of (5, 0) and a shift by (10, 0) the position is (15, 0). Views
    // have their base point at zero and need no such step.
    return referenceTo(importer_.getDocument().getBlockId(importer_.blockName(block)),
                       upright * OdGeMatrix3d::translation(block.origin().asVector()), importer_);
  }
  Look look{{}, clip};
  if (isTilted) {
    // Takes the upright share out of the placement. For a block that stands on its edge at (7, 8,
    // 9), twice its size, a pure turn by 90 degrees is left, which a reference elsewhere at five
    // times the size has too. Rebuilding the matrix from its axes drops any remainder of a shift.
    const OdGeMatrix3d m = upright.inverse() * placement;
    look.turn = OdGeMatrix3d::coordSystem({}, m.axis(0), m.axis(1), m.axis(2));
  }
  // A cut depends on where the reference lies, so clipped views are made anew each time and not
  // looked up.
  if (!clip.isEmpty()) return referenceTo(makeView(block, look), upright, importer_);
  const std::pair key(&block, keyOf(look.turn));
  // The view is complete before its key is stored. A block within itself therefore isn't caught by
  // this map, but by the look into open_ above.
  if (!wholeViews_.count(key)) wholeViews_.emplace(key, makeView(block, look));
  return referenceTo(wholeViews_.at(key), upright, importer_);
}

RObject::Id RDwgBlockViews::makeView(const OdDbBlockTableRecord& block, const Look& look) {
  RDocument& document = importer_.getDocument();
  // Names of anonymous blocks begin with an asterisk, which is dropped before the name is made fit
  // for the host.
  QString stem = importer_.blockName(block).remove('*');
  RDxfServices::fixBlockName(stem);
  QString name;
  // Counts on from the last number used for this stem, and passes over names that are taken: if
  // the drawing has a "door_view_1" of its own, the first view of "door" is "door_view_2".
  do name = stem + "_view_" + QString::number(++lastNumbers_[stem]);
  while (document.getBlockId(name) != RObject::INVALID_ID);
  const auto view = QSharedPointer<RBlock>::create(&document, name, RVector(0, 0));
  importer_.importObjectP(view);
  all_.insert(view->getId());

  // The outer block is remembered here, before the switch below. The guard also works when an
  // error leaves this method; without it, entities that follow would land in the wrong block and
  // open_ would keep a view that is finished.
  const auto back = qScopeGuard([this, outer = importer_.getCurrentBlockId()] {
    importer_.setCurrentBlockId(outer);
    open_.pop_back();
  });
  open_.push_back(&block);
  importer_.setCurrentBlockId(view->getId());
  const Contents& contents = contentsOf(block);
  // All entities count, even those that turn out to lie outside, because each of them has to be
  // looked at.
  work_ += kWorkOfView + contents.entities.size();
  for (const auto& [entity, box] : contents.entities) {
    // Caught for each entity, so that a damaged one costs itself and not the rest of the view.
    try {
      addEntity(*entity, box, look);
    } catch (const OdError&) {
      importer_.noteDropped("%n damaged " + odDbWordsFor(rdwgKindOf(*entity)) + " NOT imported");
    }
  }
  return view->getId();
}

void RDwgBlockViews::addEntity(const OdDbEntity& entity, const OdGeExtents3d& box,
                               const Look& look) {
  // From here on the order of the cases matters. References come before the test for being inside,
  // since they may bring clips and tilts of their own, and so do meshes, which become lines in any
  // case. The clip works in the coordinates of the block, so cutting comes first and turning last.
  const OdGiClipper::Location location = look.clip.locate(box);
  if (location == OdGiClipper::kOutside) return;
  if (const auto* reference = dynamic_cast<const OdDbBlockReference*>(&entity))
    return addReference(*reference, look);
  if (const auto* mesh = dynamic_cast<const OdDbPolyFaceMesh*>(&entity)) {
    const auto colors = rdwgColorsOf(*mesh);
    for (const auto& part : colors) addEntity(*part, box, look);
    if (!colors.empty()) return;
  }
  const bool isInside = location == OdGiClipper::kInside;
  if (std::optional<RDwgLines> lines = linesOfMesh(entity))
    return addLines(entity, isInside ? std::move(*lines) : look.clip.cut(std::move(*lines)),
                    look.turn);
  if (isInside) return addWhole(entity, look.turn);

  if (const OdGePoint3dArray points = pointsAlong(entity); !points.isEmpty()) {
    // The box may cross the clip where the curve itself doesn't, as with an arc beside a slanted
    // edge. If one piece comes back with the same number of points and the same ends, nothing was
    // cut, and the true curve is kept instead of a chain of short lines.
    RDwgLines parts = look.clip.cut({points});
    const bool isUncut = parts.size() == 1 && parts[0].size() == points.size() &&
                         parts[0].first().isEqualTo(points.first()) &&
                         parts[0].last().isEqualTo(points.last());
    return isUncut ? addWhole(entity, look.turn) : addLines(entity, std::move(parts), look.turn);
  }
  if (const OdSmartPtr<OdDbHatch> area = areaOf(entity)) {
    const OdSmartPtr<OdDbHatch> part = look.clip.cut(*area);
    if (!part) return;
    // An area made from a solid is a new hatch with no properties of the entity yet.
    takeLook(*part, entity);
    return addWhole(*part, look.turn);
  }
  if (entity.isKindOf(OdDbRegion::rxClass()) || entity.isKindOf(OdDbMPolygon::rxClass())) {
    // The pieces go through all the cases again, each with its own box, so that some may be
    // dropped, some cut and some kept whole.
    std::vector<OdDbEntityPtr> pieces;
    entity.explode(pieces);
    for (const OdDbEntityPtr& piece : pieces) addEntity(*piece, boxOf(*piece), look);
    return;
  }
  // Texts, dimensions and images can't be cut: their middle decides.
  if (look.clip.shows(box.center())) addWhole(entity, look.turn);
}

void RDwgBlockViews::addReference(const OdDbBlockReference& reference, const Look& look) {
  const auto* block = reference.blockTableRecord().get<OdDbBlockTableRecord>();
  if (!block) return;
  // Clips add up: what the outer view hides stays hidden, whatever the reference's own clip would
  // show.
  const RDwgClip all = look.clip.with(reference);
  const OdGeExtents3d box = contentsOf(*block).box;
  for (const OdGeMatrix3d& placement : reference.placements()) {
    const RDwgClip clip = all.inside(placement, box);
    if (clip.locate(box) == OdGiClipper::kOutside) continue;
    work_ += kWorkOfCopy;
    // The turn is applied to the placement alone, as the clip is already in the coordinates of the
    // inner block. A reference that is upright in its block can become tilted here and get a view,
    // and a tilted one can be turned back upright and need none. By the time the entity is added,
    // show has restored the current block, so it lands in this view.
    rdwgAddEntity<RBlockReferenceEntity>(importer_, LookOf(reference),
                                         show(*block, look.turn * placement, clip));
  }
  // Attributes lie beside the reference, in the coordinates of the outer block. So they get the
  // outer look and not the reference's own clip, and arrive as plain texts.
  for (const OdDbObjectId id : reference.attributes()) {
    const auto* attribute = id.get<OdDbAttribute>();
    if (!attribute || !attribute->isVisible() || attribute->isInvisible()) continue;
    const auto text = odNew<OdDbText>(*attribute);
    takeLook(*text, *attribute);
    addEntity(*text, boxOf(*text), look);
  }
}

void RDwgBlockViews::addLines(const OdDbEntity& source, RDwgLines lines, const OdGeMatrix3d& turn) {
  for (OdGePoint3dArray& line : lines) {
    // The lines were passed by value, so they can be turned in place.
    for (OdGePoint3d& point : line) point = turn * point;
    work_ += size_t(line.size());
  }
  rdwgAddLines(importer_, LookOf(source), lines);
}

void RDwgBlockViews::addWhole(const OdDbEntity& entity, const OdGeMatrix3d& turn) {
  OdDbEntityPtr copy =
      turn.isIdentity() ? OdDbEntityPtr(entity.clone()) : entity.getTransformedCopy(turn);
  // Not every entity can take every turn. Such a one is taken apart first, and its pieces are
  // turned.
  if (!copy) {
    std::vector<OdDbEntityPtr> parts;
    const OdDbEntityPtr whole = entity.clone();
    // The solid is taken apart before it is turned, so the view from above has to be told in its
    // own coordinates. After a turn by 90 degrees about x, above is where its y axis pointed. This
    // is set on the clone and leaves the original alone.
    if (auto* solid = dynamic_cast<OdDb3dSolid*>(whole.get()))
      solid->seenFrom = turn.inverse() * OdGeVector3d::kZAxis;
    if (whole->explode(parts) != eOk) rdwgDrop(importer_, entity);
    for (const OdDbEntityPtr& part : parts)
      if (const OdDbEntityPtr turned = part->getTransformedCopy(turn))
        importer_.importSubEntity(*turned, LookOf(entity));
    return;
  }
  // Letters that are seen from their edge are no more than a stroke.
  const bool hasLetters = isText(*copy) || copy->isKindOf(OdDbDimension::rxClass());
  if (hasLetters && std::fabs(copy->normal().z) < kNegligible) return;
  // Leaning text is pressed flat into the plane. The test for letters on edge has to come first,
  // because those would be pressed into a line.
  if (isText(*copy) && rdwgIsTilted(*copy)) copy->transformBy(OdGeMatrix3d::scaling({1, 1, 0}));
  takeLook(*copy, entity);
  work_ += kWorkOfCopy;
  importer_.importEntity(*copy);
}
