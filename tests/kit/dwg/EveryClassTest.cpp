// The fields of all entities must be equal after every way through a file.
#include "tests/kit/dwg/EveryClass.h"

#include <QRegularExpression>
#include <map>

#include "kit/dxf/DxfFieldWriter.h"

namespace {

class SavedFields : public EveryClass {
 protected:
  // What an object's fields hold, as the newest release writes them.
  static std::map<OdDbHandle, std::string> contentOf(OdDbDatabase& db) {
    std::map<OdDbHandle, std::string> content;
    for (OdDbObjectId id : db.allObjects()) {
      OdDbObject& o = *id.stub()->object;
      if (!o.isKindOf(OdDbEntity::rxClass()) || o.isErased()) continue;
      OdMemoryStream stream;
      DxfFieldWriter out(&db, &stream, OdDb::kR2018);
      auto& e = static_cast<OdDbEntity&>(o);
      out.put(0, o.saveAs(out)->name().toStdString());
      OdCmColor color = e.color();
      out.color(62, color);
      out.putText(8, e.layer());
      o.fields(out);
      out.flush();
      // Not every file has styles for its views.
      QString groups = QString::fromUtf8(reinterpret_cast<const char*>(stream.bytes().data()),
                                         static_cast<int>(stream.bytes().size()));
      groups.remove(QRegularExpression("348\r\n[0-9A-F]+\r\n"));
      content[o.handle()] = withoutLastDigits(groups);
    }
    return content;
  }
  void expectSame(OdDb::SaveType type, OdDb::DwgVersion version) {
    SCOPED_TRACE(testing::Message() << (type == OdDb::kDwg ? "DWG " : "DXF ") << version);
    OdMemoryStream file;
    db->writeFile(&file, type, version);
    const std::map<OdDbHandle, std::string> before = contentOf(*db);
    OdDbDatabasePtr again = odNew<OdDbDatabase>();
    again->readFile(&file);
    std::map<OdDbHandle, std::string> after = contentOf(*again);
    for (const auto& [handle, text] : before) EXPECT_EQ(text, after[handle]) << std::hex << handle;
  }
};

TEST_F(SavedFields, areThereOfEveryKindOfEntity) {
  reopened(OdDb::kDwg);  // which makes the marks at the ends of others
  const OdDbMeshVertices ofMeshes(*db);
  for (const OdRxClass* type : OdRxClass::all()) {
    if (!type->isDerivedFrom(OdDbEntity::rxClass()) || type->dxfName.isEmpty()) continue;
    const bool isForeign = static_cast<OdDbEntity&>(*type->create()).foreign();
    bool isThere = isForeign;
    for (OdDbObjectId id : db->allObjects()) isThere = isThere || id.stub()->object->isA() == type;
    EXPECT_TRUE(isThere) << "add an instance of " << qPrintable(type->name()) << " to EveryClass.h";
  }
}

TEST_F(SavedFields, FieldsAreEqualAfterEveryRelease) {
  for (OdDb::DwgVersion v :
       {OdDb::kR2000, OdDb::kR2004, OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018}) {
    expectSame(OdDb::kDwg, v);
    expectSame(OdDb::kDxf, v);
  }
}

// So the entities of a tilted or exploded block get to their places.
TEST_F(SavedFields, EntitiesAndTheirPiecesFollowAMatrix) {
  const OdGeMatrix3d m = OdGeMatrix3d::translation({100, -50, 7}) *
                         OdGeMatrix3d::rotation(kPi, OdGeVector3d::kZAxis) *
                         OdGeMatrix3d::scaling({2, 2, 2});
  const auto boxOf = [](const OdDbEntity& entity, bool inPieces) {
    std::vector<OdDbEntityPtr> pieces;
    if (!inPieces || entity.explode(pieces) != eOk) pieces = {entity.clone()};
    OdGeExtents3d box, one;
    for (const OdDbEntityPtr& piece : pieces)
      if (piece->getGeomExtents(one) == eOk) box.addExt(one);
    return box;
  };
  space->forEachEntity([&](const OdDbEntity& entity) {
    SCOPED_TRACE(entity.isA()->name().toStdString());
    // Bodies and signs of shape files are kept as they are.
    if (entity.isKindOf(OdDbModelerGeometry::rxClass()) || entity.isA() == OdDbShape::rxClass())
      return;
    const OdDbEntityPtr moved = entity.getTransformedCopy(m);
    ASSERT_TRUE(moved);
    // Arrows and texts of these have the size that their style says.
    const bool isStyled =
        entity.isKindOf(OdDbLeader::rxClass()) || entity.isKindOf(OdDbFcf::rxClass());
    for (const bool inPieces : {false, !isStyled}) {
      const OdGeExtents3d before = boxOf(entity, inPieces), after = boxOf(*moved, inPieces);
      ASSERT_EQ(after.isValidExtents(), before.isValidExtents());
      if (!before.isValidExtents()) continue;
      OdGeExtents3d expected;
      expected.addPoint(m * before.min);
      expected.addPoint(m * before.max);
      EXPECT_LT(after.min.distanceTo(expected.min), 1e-6) << inPieces;
      EXPECT_LT(after.max.distanceTo(expected.max), 1e-6) << inPieces;
    }
  });
}

// Text longer than a block of a DWG file and a line of a DXF file; since 2013 binary data, which
// DXF files keep in a section of their own.
TEST_F(SavedFields, SolidsKeepTheirBodies) {
  const QByteArray text = "400 0 1 0\nbody " + QByteArray(5000, 'x') + " #\n";
  const QByteArray binary = "ASM BinaryFile" + QByteArray(300, '\xC1');
  const struct {
    QByteArray body;
    OdDb::SaveType type;
    OdDb::DwgVersion version;
  } cases[] = {{text, OdDb::kDwg, OdDb::kR2000},
               {text, OdDb::kDxf, OdDb::kR2010},
               {binary, OdDb::kDxf, OdDb::kR2018}};
  const auto solid = add<OdDb3dSolid>();
  for (const auto& c : cases) {
    solid->setBody(c.body);
    OdMemoryStream file;
    db->writeFile(&file, c.type, c.version);
    const auto again = odNew<OdDbDatabase>();
    again->readFile(&file);
    const auto* back = again->getOdDbObjectId(solid->handle()).get<OdDb3dSolid>();
    ASSERT_TRUE(back);
    EXPECT_EQ(back->body(), c.body) << c.version;
  }
}

}  // namespace
