/*
 * Splits a filled polygon into a hatch and outline polylines, and keeps such pieces in a drawing's
 * blocks for as long as a guard object lives. The guard's constructor swaps the entity lists of
 * the blocks concerned; its destructor swaps them back, revives the polygons and removes the
 * pieces. The drawing must outlive the guard, which holds a reference to it.
 */
#include "kit/database/OdDbMPolygon.h"

#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbPolyline.h"

ODRX_DEFINE(OdDbMPolygon)

OdResult OdDbMPolygon::explode(std::vector<OdDbEntityPtr>& into) const {
  const OdDbEntityPtr fill = hatch_->clone();
  fill->setPropertiesFrom(this);
  // Copying the polygon's properties replaced the fill's own colour, so it is put back afterwards.
  fill->setColor(hatch_->color());
  into.push_back(fill);
  for (int i = 0; i < hatch_->numLoops(); ++i) {
    const OdDbHatch::Loop& loop = hatch_->getLoopAt(i);
    const auto outline = odNew<OdDbPolyline>();
    outline->setPropertiesFrom(this);
    outline->setNormal(hatch_->normal());
    outline->setElevation(hatch_->elevation());
    outline->setClosed(true);
    for (const OdDbHatch::Vertex& v : loop.vertices)
      outline->addVertexAt(outline->numVerts(), v.point, v.bulge);
    OdGePoint2dArray alongEdges;
    for (const OdDbHatch::Edge& edge : loop.edges) {
      edge.curve()->samplePoints(0, alongEdges);
      alongEdges.removeLast();  // the next edge begins there
    }
    // The last edge lost its end point too, but the closed polyline returns to its first vertex by
    // itself.
    for (const OdGePoint2d& p : alongEdges) outline->addVertexAt(outline->numVerts(), p);
    into.push_back(outline);
  }
  return eOk;
}

OdDbExplodedMPolygons::OdDbExplodedMPolygons(OdDbDatabase& drawing) : drawing_(drawing) {
  if (!drawing.hadAny(OdDbMPolygon::rxClass())) return;
  const OdDbSymbolTable* blocks = drawing.table(OdDbFields::kBlocks);
  if (!blocks) return;
  for (const OdDbObjectId id : blocks->records())
    if (auto* block = id.get<OdDbBlockTableRecord>()) explodeIn(*block);
  if (!polygons_.empty())
    drawing.messages.push_back(QString::number(polygons_.size()) +
                               " MPOLYGON saved as HATCH and LWPOLYLINE");
}

void OdDbExplodedMPolygons::explodeIn(OdDbBlockTableRecord& block) {
  const std::vector<OdDbObjectId>& own = block.listedEntities();
  // A block without polygons keeps its list and needs no entry for the destructor.
  if (std::none_of(own.begin(), own.end(), [](OdDbObjectId id) { return id.get<OdDbMPolygon>(); }))
    return;
  std::vector<OdDbObjectId> saved;
  for (const OdDbObjectId id : own) {
    auto* polygon = id.get<OdDbMPolygon>();
    if (!polygon) {
      saved.push_back(id);
      continue;
    }
    std::vector<OdDbEntityPtr> pieces;
    polygon->explode(pieces);
    for (const OdDbEntityPtr& piece : pieces) {
      pieces_.push_back(drawing_.addObject(piece, block.objectId()));
      saved.push_back(pieces_.back());
    }
    polygon->erase();
    polygons_.emplace_back(polygon);
  }
  // After the swap `saved` holds the block's former list, which the destructor hands back.
  block.swapEntities(saved);
  ownLists_.emplace_back(&block, std::move(saved));
}

OdDbExplodedMPolygons::~OdDbExplodedMPolygons() {
  // The former lists return first, so that these blocks no longer list the pieces when they are
  // removed.
  for (auto& [block, own] : ownLists_) block->swapEntities(own);
  for (const OdDbEntityPtr& polygon : polygons_) polygon->erase(false);
  for (const OdDbObjectId piece : pieces_) drawing_.removeObject(piece);
}
