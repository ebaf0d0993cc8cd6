/*
 * Checks what arrives when a region or a solid is imported from a drawing file. The helper
 * template puts one entity with the given body, colour and extended data into the model space of a
 * new database, writes that as DXF and hands the path to the import. Both tests feed it the same
 * half disc and differ in how its border comes out.
 */
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/runtime/OdRxSystemServices.h"
#include "plugin/services/RDwgServices.h"
#include "tests/plugin/Import.h"

namespace {

// A flat piece: a half disc with the corners (0, 0) and (4, 0).
const QByteArray kHalfDisc = R"(400 1 1 0
body $-1 $1 $-1 $-1 #
lump $-1 $-1 $2 $0 #
shell $-1 $-1 $-1 $3 $-1 $1 #
face $-1 $-1 $4 $2 $-1 $5 forward double out #
loop $-1 $-1 $6 $3 #
plane-surface $-1 0 0 0 0 0 1 1 0 0 forward_v I I I I #
coedge $-1 $7 $7 $-1 $8 forward $4 $-1 #
coedge $-1 $6 $6 $-1 $9 forward $4 $-1 #
edge $-1 $10 $11 $6 $12 forward #
edge $-1 $11 $10 $7 $13 forward #
vertex $-1 $8 $14 #
vertex $-1 $9 $15 #
straight-curve $-1 0 0 0 1 0 0 I I #
ellipse-curve $-1 2 0 0 0 0 1 2 0 0 1 I I #
point $-1 0 0 0 #
point $-1 4 0 0 #
)";

// Saved and imported again.
template <class Entity>
QSharedPointer<Imported> import(const QByteArray& body) {
  RDwgServices::init();
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const OdSmartPtr<Entity> entity = Entity::createObject();
  entity->setBody(body);
  entity->setColor(OdCmColor::index(3));
  db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(entity);
  const OdResBufPtr data = OdResBuf::make(1001, "KELMO");
  data->setNext(OdResBuf::make(1000, "note:x"));
  entity->setXData(data);
  // Static in a template: each Entity type has a folder of its own, which stays until the program
  // ends, and its next import writes over the same file.
  static QTemporaryDir folder;
  const QString path = folder.filePath("solid.dxf");
  db->writeFile(odNew<OdWrFileBuf>(path), OdDb::kDxf, OdDb::kR2000);
  return QSharedPointer<Imported>::create(path);
}

TEST(SolidImport, RegionsBecomeTheirBorder) {
  const auto drawing = import <OdDbRegion>(kHalfDisc);
  const auto lines = drawing->all<RLineEntity>();
  const auto arcs = drawing->all<RArcEntity>();
  ASSERT_EQ(lines.size(), 1);
  ASSERT_EQ(arcs.size(), 1);
  // The arc has the centre (2, 0) and the radius 2. Bulging the other way, its middle would be (2,
  // -2).
  expectPoint(arcs[0]->getData().getMiddlePoint(), 2, 2);
  EXPECT_EQ(arcs[0]->getColor(), RColor(0, 255, 0));
}

TEST(SolidImport, SolidsBecomeTheirEdgesOnce) {
  const auto drawing = import <OdDb3dSolid>(kHalfDisc);
  const auto lines = drawing->all<RLineEntity>();
  double length = 0;
  for (const RLineEntity* line : lines) {
    length += line->getData().getLength();
    EXPECT_TRUE(line->getCustomProperties().isEmpty());
  }
  // The straight side is 4 long and the half circle 2 * Pi. Here the arc arrives as lines too, and
  // chords fall a little short, hence the tolerance. An edge taken twice would add 4 or more.
  EXPECT_NEAR(length, 4 + 2 * RMath::Pi, 0.1);

  const auto unreadable = import <OdDb3dSolid>("400 1 1 0\nbody $-1 $-1 $-1 $-1 #\n");
  // A body that can't be read costs a message, not the whole import.
  EXPECT_TRUE(unreadable->ok);
  EXPECT_EQ(unreadable->messages.texts,
            QStringList("1 solid NOT imported: the body can't be read"));
}

}  // namespace
