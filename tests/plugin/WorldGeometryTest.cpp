// What an entity draws of itself, call by call.
#include <gmock/gmock.h>

#include <functional>

#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/geometry/OdGeNurbCurve3d.h"
#include "plugin/entities/RDwgWorldGeometry.h"
#include "tests/plugin/Import.h"

namespace {

using Draw = std::function<void(OdGiGeometry&)>;

// Adding 0.0 turns a negative zero, which rounding -0.001 gives, into a plain one; otherwise the
// text would read "-0".
QString at(const RVector& p) {
  const auto rounded = [](double v) { return std::round(v * 100) / 100 + 0.0; };
  return QString(" %1,%2").arg(rounded(p.x)).arg(rounded(p.y));
}

// Each entity with its box, or two points where it has none. All is drawn mirrored in the y axis
// and twice as large.
QStringList arrivals(const Draw& draw) {
  RDwgServices::init();
  const OdDbDatabasePtr drawing = OdDbDatabase::create();
  const auto source = odNew<OdDbPoint>();
  // The geometry needs a source entity. Nothing here draws the point itself, so the document gets
  // just what the draw call makes.
  drawing->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(source);
  RDocument document;
  RDwgImporter importer(document, nullptr, nullptr);
  importer.startImport();
  OdStaticRxObject<RDwgWorldGeometry> geometry(importer, *source);
  // (x, y) becomes (-2x, 2y): a circle at (3, 0) with the radius 1 arrives at (-6, 0) with the
  // radius 2. The second push, for a normal along z, moves nothing, but it must add to the first
  // and not replace it.
  geometry.pushModelTransform(OdGeMatrix3d::coordSystem({}, {-2, 0, 0}, {0, 2, 0}, {0, 0, 2}));
  geometry.pushModelTransform(OdGeVector3d::kZAxis);
  draw(geometry);
  importer.endImport();

  QStringList all;
  for (RObject::Id id : document.queryBlockEntities(document.getModelSpaceBlockId())) {
    const REntity& entity = *document.queryEntityDirect(id);
    RBox box = entity.getData().getBoundingBox();
    // An endless line is shown by its base point and the point one unit along it, so the doubled
    // size doesn't show in its direction.
    const auto* line = dynamic_cast<const RXLine*>(&entity.getData());
    const RVector first = line ? line->getBasePoint() : box.c1;
    const RVector second = line ? first + line->getDirectionVector().getUnitVector() : box.c2;
    all << RObject::getTypeName(entity.getType()) + at(first) + at(second);
  }
  return all;
}

TEST(WorldGeometry, EachCallArrivesUnderTheTransform) {
  const OdGePoint3d corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 3, 0}};
  // Each face is a count followed by that many indices into the corners. Index 9 is beyond the
  // four corners; that face has to be dropped without losing the two before it.
  const int faces[] = {3, 0, 1, 2, 4, 0, 1, 2, 3, 3, 0, 1, 9};  // the last one is damaged
  OdGiPolyline bow;
  // Bulge 1 makes a half circle below the x axis. The mirror reverses its turn, so the bulge has
  // to change its sign, or the box would reach up to 2 instead of down to -2.
  bow.vertices = {{{0, 0}, 1}, {{2, 0}}};
  const OdGeNurbCurve3d straight(1, OdGeKnotVector(OdGeDoubleArray{0, 0, 1, 1}),
                                 {{1, 1, 0}, {2, 3, 0}});
  // The expected numbers are those after the transform, except for worldLine, whose points arrive
  // as they were given.
  const std::pair<Draw, QStringList> cases[] = {
      {[](auto& g) {
         g.circle({3, 0, 0}, 1, OdGeVector3d::kZAxis);
       },
       {"Circle -8,-2 -4,2"}},
      {[&](auto& g) {
         g.circle({-1, 0, 0}, OdGePoint3d(0, 1, 0), corners[1]);
       },
       {"Circle -2,-2 2,2"}},
      {[](auto& g) {
         g.circularArc({1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, kOdGiArcSimple);
       },
       {"Arc -2,0 2,2"}},
      {[](auto& g) {
         g.circularArc({1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, kOdGiArcChord);
       },
       {"Hatch -2,0 2,2"}},
      {[&](auto& g) { g.pline(bow, 0, 0); }, {"Polyline -4,-2 0,0"}},
      {[&](auto& g) { g.nurbs(straight); }, {"Spline -4,2 -2,6"}},
      {[&](auto& g) {
         g.shell(4, corners, int(std::size(faces)), faces, nullptr, nullptr, nullptr);
       },
       {"Solid -2,0 0,2", "Solid -2,0 0,6"}},
      {[&](auto& g) { g.xline(corners[1], corners[2]); }, {"XLine -2,0 -2,1"}},
      {[&](auto& g) { g.ray(corners[0], corners[1]); }, {"Ray 0,0 -1,0"}},
      {[&](auto& g) { g.worldLine(corners[0], corners[2]); }, {"Line 0,0 1,1"}},
      {[&](auto& g) {
         g.rowOfDots(2, corners[0], {0, 1, 0});
       },
       {"Polyline 0,0 0,0", "Polyline 0,2 0,2"}},
  };
  // Joined into one text, a missing, surplus or misplaced entity fails just like a wrong number.
  for (const auto& [draw, expected] : cases)
    EXPECT_EQ(arrivals(draw).join('|').toStdString(), expected.join('|').toStdString());
}

}  // namespace
