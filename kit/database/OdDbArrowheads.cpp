/*
 * Finds arrowhead blocks by name and draws the standard ones when a drawing lacks them. Asking for
 * an arrowhead may add a block to the drawing; resolving a name from a file only looks.
 */
#include "kit/database/OdDbArrowheads.h"

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbPolyline.h"

OdDbObjectId odDbArrowhead(OdDbDatabase& drawing, const OdString& name) {
  if (name.isEmpty()) return {};
  if (const OdDbObjectId present = drawing.table(OdDbFields::kBlocks)->getAt(name)) return present;
  // Any name gets a record, but only those below get lines: "_NONE" stays empty.
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kBlocks, name);
  auto& block = *id.get<OdDbBlockTableRecord>();
  const auto add = [&](std::initializer_list<OdGePoint2d> points, double bulge = 0,
                       double width = 0) {
    const auto line = odNew<OdDbPolyline>();
    for (const OdGePoint2d& p : points) line->addVertexAt(line->numVerts(), p, bulge);
    // Two points with bulge 1 make two half circles, closed to a full one; straight shapes stay
    // open.
    line->setClosed(bulge != 0);
    line->setConstantWidth(width);
    block.appendOdDbEntity(line);
    line->setLayer(drawing.getLayerZeroId());
    line->setColor(OdCmColor(OdCmColor::kByBlock));
    line->setLineWeight(OdDb::kLnWtByBlock);
    line->setLinetype(drawing.getLinetypeByBlockId());
  };
  constexpr double kHalf = 1.0 / 6;
  if (name == "_OPEN") {
    add({{-1, kHalf}, {0, 0}, {-1, -kHalf}});
    add({{-1, 0}, {0, 0}});
  } else if (name == "_CLOSEDBLANK") {
    add({{-1, kHalf}, {0, 0}, {-1, -kHalf}, {-1, kHalf}});
  } else if (name == "_OBLIQUE") {
    add({{-0.5, -0.5}, {0.5, 0.5}});
  } else if (name == "_ORIGIN") {
    add({{-0.5, 0}, {0.5, 0}}, 1);
    add({{-1, 0}, {-0.5, 0}});
  } else if (name == "_DOT") {
    // A circle of radius 0.25 drawn 0.5 wide covers everything from its centre out to 0.5: a
    // filled disc.
    add({{-0.25, 0}, {0.25, 0}}, 1, 0.5);
    add({{-1, 0}, {-0.5, 0}});
  }
  return id;
}

OdDbObjectId odDbArrowNamed(const OdDbDatabase& drawing, const OdString& name) {
  const OdDbSymbolTable* blocks = drawing.table(OdDbFields::kBlocks);
  if (!blocks || name.isEmpty()) return {};
  // The exact name goes first, so a block called "OPEN" is preferred to "_OPEN".
  return blocks->getAt(blocks->has(name) ? name : '_' + name);
}

void odDbArrowField(OdDbFields& f, int code, OdDbObjectId& block) {
  const auto* record = block.get<OdDbBlockTableRecord>();
  OdString name = record ? record->getName() : OdString();
  f.text(code, name, "");
  // The block must be in its table by now, or the name finds nothing.
  if (f.reading()) block = odDbArrowNamed(*f.database(), name);
}
