/*
 * Sends DXF as text and binary, and DXB, through reader and writer and looks at the entities,
 * layers and messages that come out. Many tests spell a damaged or unusual file as one string,
 * which readLines() breaks into lines for dxfRead(), and modelSpace() lists what was found in
 * order. Others build a drawing, write it and read it back, or hand the files to a script. A loss
 * that the reader can live with is told in the messages of the database, whereas a file without
 * anything usable throws OdError.
 */
#include "kit/dxf/DxfFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbViewport.h"
#include "kit/runtime/OdBytes.h"
#include "tests/support/samples.h"

namespace {

class DxfFile : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    dxfInitialize();
  }
  static OdDbDatabasePtr read(const QByteArray& text) {
    // The database is made bare and not with create(), since reading has to supply what the file
    // lacks.
    OdDbDatabasePtr db = odNew<OdDbDatabase>();
    dxfRead(*db, text.constData(), size_t(text.size()));
    return db;
  }
  // Lines are set apart by "|" here.
  static OdDbDatabasePtr readLines(QByteArray text) { return read(text.replace('|', '\n')); }
  static QByteArray write(OdDbDatabase& db, OdDb::DwgVersion version) {
    OdMemoryStream out;
    db.writeFile(&out, OdDb::kDxf, version);
    return QByteArray(reinterpret_cast<const char*>(out.bytes().data()), int(out.bytes().size()));
  }
  static std::vector<OdDbEntity*> modelSpace(const OdDbDatabase& db) {
    // The pointers belong to the database, which must be kept in a variable while they are used.
    std::vector<OdDbEntity*> all;
    db.getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity(
        [&](OdDbEntity& e) { all.push_back(&e); });
    return all;
  }
};

TEST_F(DxfFile, OldFileWithoutTablesGetsItsLayers) {
  // Without tables the layers come from the entities. "Walls" and "WALLS" are one layer, and the
  // first spelling stays. The number -4e1 is -40, a missing z is 0, and a file that names no
  // release counts as R12.
  const auto db = read(
      "  0\nSECTION\n  2\nENTITIES\n  0\nLINE\n  8\nWalls\n 10\n1\n 20\n2\n 11\n3.5\n 21\n-4e1\n"
      "  0\nCIRCLE\n  8\nWALLS\n 62\n3\n 10\n1\n 20\n1\n 40\n5\n  0\nENDSEC\n  0\nEOF\n");
  const auto all = modelSpace(*db);
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all[0]->layer(), "Walls");
  EXPECT_EQ(all[1]->layerId(), all[0]->layerId());
  EXPECT_EQ(OdDbLine::cast(all[0])->endPoint(), OdGePoint3d(3.5, -40, 0));
  EXPECT_EQ(all[1]->color().colorIndex(), 3);
  EXPECT_EQ(db->originalVersion(), OdDb::kR12);
}

TEST_F(DxfFile, DamagedObjectCostsOnlyItself) {
  // The unknown object between the two lines makes the one message; both lines have to be there.
  const auto db = read(
      "0\nSECTION\n2\nENTITIES\n0\nLINE\n5\nA\n10\n1\n0\nNOSUCHTHING\n5\nB\n0\nLINE\n5\nA\n10\n2\n0"
      "\nENDSEC\n0\nEOF\n");
  EXPECT_EQ(modelSpace(*db).size(), 2u);
  EXPECT_EQ(db->messages.size(), 1u);  // a second handle A is no loss
}

TEST_F(DxfFile, ObjectsWithoutHandleAreFoundByOneOfTheirOwn) {
  // The first line has no handle and the second brings its own. The values try both ends: a low
  // number that the reader might already have given away, and one that leaves a single number
  // above it in 64 bits.
  for (const char* taken : {"2", "FFFFFFFFFFFFFFFE"}) {
    const auto db = readLines(QByteArray("0|SECTION|2|ENTITIES|0|LINE|10|1|0|LINE|5|") + taken +
                              "|10|2|0|ENDSEC|0|EOF|");
    EXPECT_EQ(modelSpace(*db).size(), 2u);
    // Each handle has to lead back to its own object, which fails as soon as two objects share
    // one.
    for (const OdDbObjectId id : db->allObjects())
      EXPECT_EQ(db->getOdDbObjectId(id.handle()), id) << taken;
  }
}

TEST_F(DxfFile, GoesOnBehindLinesThatAreNoGroups) {
  const auto db = read(
      "0\nSECTION\n2\nENTITIES\n0\nLINE\n10\n1\n2x\n2\n11\n3\n0\n5\n0\nLINE\n10\n7\n0\nENDSEC\n0\nE"
      "OF\n");
  const auto all = modelSpace(*db);
  ASSERT_EQ(all.size(), 1u);
  EXPECT_EQ(OdDbLine::cast(all[0])->startPoint().x, 7);
  EXPECT_EQ(db->messages,
            std::vector<OdString>{"1 object is damaged and was left out; it stands at line 5"});
  // Here no section ever begins, so there is nothing to go on with.
  EXPECT_THROW(read("0\nhello\nworld\n"), OdError);
}

// A zero in place of the number would move or shrink the entity.
TEST_F(DxfFile, AnUnreadableNumberCostsItsEntity) {
  // Each question mark is replaced by the same number, so one file has the damage in a setting, a
  // layer, a block, a circle, a polyline and extended data at once.
  const QByteArray text =
      "0|SECTION|2|HEADER|9|$LTSCALE|40|?|0|ENDSEC|"
      "0|SECTION|2|TABLES|0|TABLE|2|LAYER|0|LAYER|2|Walls|62|?|0|ENDTAB|0|ENDSEC|"
      "0|SECTION|2|BLOCKS|0|BLOCK|2|B|10|?|0|LINE|11|1|0|ENDBLK|0|ENDSEC|0|SECTION|2|ENTITIES|"
      "0|CIRCLE|10|1|20|2|40|?|0|LWPOLYLINE|90|2|10|1|20|1|10|?|20|1|"
      "0|LINE|10|1|1001|A|1070|?|0|ENDSEC|0|EOF|";
  // With an unreadable number only the LINE stays in the model space, as circle and polyline would
  // get a wrong shape. Readable ones keep all three: a decimal comma, a D for the exponent and a
  // unit behind the number are accepted.
  for (const auto& [number, entities] : {std::pair("abc", 1),
                                         {"1x5", 1},
                                         {"-", 1},
                                         {"7", 3},
                                         {"7.0", 3},
                                         {" +7e0 ", 3},
                                         {"7,0D0", 3},
                                         {"7 mm", 3},
                                         {"", 3},
                                         {"1.#QNAN", 3}}) {
    SCOPED_TRACE(number);
    const auto db = readLines(QByteArray(text).replace("?", number));
    EXPECT_EQ(modelSpace(*db).size(), size_t(entities));
    // Layer and block don't depend on the damaged number for their place, so they have to stay in
    // both cases.
    EXPECT_TRUE(db->table(OdDbFields::kLayers)->has("Walls"));
    const auto* block = db->table(OdDbFields::kBlocks)->getAt("B").get<OdDbBlockTableRecord>();
    EXPECT_EQ(block->entities().size(), 1u);
    if (entities == 3)
      EXPECT_EQ(db->messages, std::vector<OdString>());
    else
      EXPECT_THAT(db->messages,
                  testing::UnorderedElementsAre(
                      "1 setting of the drawing is damaged", "1 object has damaged properties",
                      "2 objects lack some settings",
                      "2 objects are damaged and were left out; the first stands at line 51"));
  }
}

TEST_F(DxfFile, TakesTheSameCircleAsOtherProgramsWriteIt) {
  const QByteArray entities = "0|SECTION|2|ENTITIES|", end = "0|ENDSEC|0|EOF|";
  // Colour 255 is pure blue as a 24-bit number. The normal points down, so the centre is given in
  // a coordinate system of its own.
  const QByteArray look = "8|A|420|255|", shape = "10|1|20|2|30|3|40|0.5|210|0|220|0|230|-1|";
  const QByteArray circle = "0|CIRCLE|" + look + shape, plain = entities + circle + end;
  // Each case changes one thing about the same circle, and what is read must not differ. The index
  // 5 behind the true colour, for one, must not replace it, and a group 38 has to serve as z.
  const std::pair<const char*, QByteArray> cases[] = {
      {"no sections", plain},
      {"layer behind the marks",
       entities + "0|CIRCLE|100|AcDbEntity|100|AcDbCircle|" + look + shape + end},
      {"index behind the colour", entities + circle + "62|5|" + end},
      {"normal in the base class", entities + "0|CIRCLE|100|AcDbEntity|" + look +
                                       "230|-1|100|AcDbCircle|10|1|20|2|30|3|40|0.5|" + end},
      {"z apart", QByteArray(plain).replace("30|3|40|0.5", "40|0.5|30|3")},
      {"elevation", QByteArray(plain).replace("30|3|", "38|3|")},
      {"decimal comma", QByteArray(plain).replace("0.5", "0,5")},
      {"blanks", QByteArray(plain).replace("CIRCLE|", "CIRCLE  || |")},
      {"double lines", QByteArray(plain).replace("|", "||")},
      {"carriage returns", QByteArray(plain).replace('|', '\r')},
      {"block without end", "0|SECTION|2|BLOCKS|0|BLOCK|2|B|0|ENDSEC|" + plain},
      {"table and section without end", "0|SECTION|2|TABLES|0|TABLE|2|LAYER|" + plain},
      {"seed too low", "0|SECTION|2|HEADER|9|$HANDSEED|5|1|0|ENDSEC|" + entities + "0|CIRCLE|5|2|" +
                           look + shape + end},
  };
  for (auto [name, text] : cases) {
    SCOPED_TRACE(name);
    const auto db = readLines(text);
    // These are habits of other programs and no damage, so the user isn't to be bothered with a
    // message.
    EXPECT_TRUE(db->messages.empty());
    const auto all = modelSpace(*db);
    ASSERT_EQ(all.size(), 1u);
    const auto& found = dynamic_cast<const OdDbCircle&>(*all[0]);
    EXPECT_EQ(found.layer(), "A");
    EXPECT_EQ(found.color(), OdCmColor::rgb(0, 0, 255));
    // With the normal (0, 0, -1) the x axis of the circle's system points to -x and y stays, so
    // (1, 2, 3) becomes (-1, 2, -3).
    EXPECT_EQ(found.center(), OdGePoint3d(-1, 2, -3));
    EXPECT_EQ(found.radius(), 0.5);
  }
}

template <class T>
std::function<bool(const OdDbEntity&)> as(bool (*isRight)(const T&)) {
  // An entity of another class gives false instead of a failed cast. The caller has to name T,
  // since it can't be deduced from a lambda.
  return [isRight](const OdDbEntity& e) {
    const auto* t = dynamic_cast<const T*>(&e);
    return t && isRight(*t);
  };
}

TEST_F(DxfFile, MendsWhatOtherProgramsWrite) {
  // Three corners only, which the hatch below has to find without being told their number.
  const QByteArray square = "10|0|20|0|10|5|20|0|10|5|20|5|";
  // Four control points, from which missing knots can be reckoned. Degree 3 needs 4 + 3 + 1 = 8
  // knots. Degree 2 needs 7, so 0 0 3 4 4 lacks one at each end and becomes 0 0 0 3 4 4 4, with
  // the 3 at index 3.
  const QByteArray controls = "10|0|20|0|10|1|20|1|10|2|20|0|10|3|20|1|";
  // Each entity is written without its leading 0, which the loop below adds. Some cases fall back
  // to a default, such as a scale of 0 that becomes 1 or colour 300 that becomes "by layer".
  // Others move to the nearest value that makes sense, such as weight 33 to 35 or an end angle of
  // 6.2832 to a full turn.
  const struct {
    const char* name;
    QByteArray entity;
    std::function<bool(const OdDbEntity&)> isRight;
  } cases[] = {
      {"numbers", "LINE|10|1D3|20|nan|30|1.#QNAN|11|inf|21|+.5", as<OdDbLine>([](auto& l) {
         // D is taken as an exponent, so 1D3 is 1000. What isn't finite becomes 0 here and doesn't
         // cost the line.
         return l.startPoint() == OdGePoint3d(1000, 0, 0) && l.endPoint() == OdGePoint3d(0, .5, 0);
       })},
      {"an ellipse's turn is rounded up", "ELLIPSE|11|2|21|0|40|.5|41|0|42|6.2832",
       as<OdDbEllipse>([](auto& e) { return e.endAngle() == k2Pi; })},
      {"a text has no second point", "TEXT|10|1|20|2|40|1|1|a|72|1",
       as<OdDbText>([](auto& t) { return t.alignmentPoint() == OdGePoint3d(1, 2, 0); })},
      {"a text has no height", "TEXT|40|0|1|a",
       as<OdDbText>([](auto& t) { return t.height() > 0; })},
      {"the last part of a text comes first", "MTEXT|1|one |3|two",
       as<OdDbMText>([](auto& t) { return t.contents() == "one two"; })},
      {"a spline has no knots", "SPLINE|71|3|" + controls,
       as<OdDbSpline>([](auto& s) { return s.curve().knots().size() == 8; })},
      {"the outer knots are left out", "SPLINE|71|2|40|0|40|0|40|3|40|4|40|4|" + controls,
       as<OdDbSpline>([](auto& s) { return s.curve().knots().at(3) == 3; })},
      {"a degree is too high", "SPLINE|71|3|10|0|20|0|10|1|20|1",
       as<OdDbSpline>([](auto& s) { return s.curve().degree() == 1; })},
      {"the fit points lie elsewhere", "SPLINE|71|3|11|0|21|9|11|3|21|9|" + controls,
       as<OdDbSpline>([](auto& s) { return !s.hasFitData(); })},
      {"a hatch has no counts",
       "HATCH|2|SOLID|70|1|92|3|72|0|73|1|" + square + "75|0|98|1|10|9|20|9",
       as<OdDbHatch>([](auto& h) {
         // Neither the number of loops nor that of the vertices is given, so both follow from the
         // groups that are there. The point behind group 98 is a seed and must not become a fourth
         // vertex.
         return h.numLoops() == 1 && h.getLoopAt(0).vertices.size() == 3 &&
                h.seedPoints.size() == 1;
       })},
      {"an edge of a hatch lacks the outer knots",
       "HATCH|2|SOLID|70|1|91|1|92|1|93|1|72|4|94|2|73|0|74|0|95|5|96|4|40|0|40|0|40|3|40|4|40|4|" +
           controls + "75|0",
       as<OdDbHatch>([](auto& h) { return h.getLoopAt(0).edges[0].knots.size() == 7; })},
      {"the ends of an elliptical edge are no angles",
       "HATCH|2|SOLID|70|1|91|1|92|1|93|2|72|3|10|0|20|0|11|4|21|0|40|.5|50|45|51|135|73|1|"
       "72|1|10|-2.828427|20|1.414214|11|2.828427|21|1.414214|75|0",
       as<OdDbHatch>([](auto& h) {
         // The half axes are 4 and 2, so 45 taken as a parameter gives (4 cos 45°, 2 sin 45°) =
         // (2.828, 1.414). Taken as an angle it would give a point with equal x and y, which
         // misses the end of the line that closes the loop.
         return h.getLoopAt(0).edges[0].curve()->startPoint().isEqualTo({2.828427, 1.414214}, 1e-5);
       })},
      {"a viewport is newer than the file says", "VIEWPORT|68|2|69|2|40|6|41|4|12|50|22|60|45|40",
       as<OdDbViewport>([](auto& v) { return v.viewCenter() == OdGePoint2d(50, 60); })},
      {"a reference has no size", "INSERT|2|B|41|0|42|2|43|0",
       as<OdDbBlockReference>([](auto& r) { return r.scaleFactors() == OdGeScale3d(1, 2, 1); })},
      {"colour and line type stand behind the mark of the class",
       "LINE|8|Pipes|100|AcDbLine|62|3|6|HIDDEN|10|1", as<OdDbLine>([](auto& l) {
         // Colour and line type belong before the mark of the class, but must be heeded behind it
         // too.
         return l.layer() == "Pipes" && l.color().colorIndex() == 3 && l.linetype() == "HIDDEN";
       })},
      {"colour and weight that don't exist", "LINE|62|300|370|33",
       as<OdDbLine>([](auto& l) { return l.color().isByLayer() && l.lineWeight() == 35; })},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto db = readLines("0|SECTION|2|ENTITIES|0|" + c.entity + "|0|ENDSEC|0|EOF|");
    const auto all = modelSpace(*db);
    // The index below needs an entity, so the case ends here if the reader dropped it.
    ASSERT_EQ(all.size(), 1u);
    EXPECT_TRUE(c.isRight(*all[0]));
  }
}

// Whatever the release says, and however the code page is called.
TEST_F(DxfFile, TextsAreReadInTheCodePageThatTheyAreWrittenIn) {
  // The bytes count for more than what the header says. Under ANSI_1252, C3 BC is valid UTF-8 and
  // read as "ü", while a lone FC can't be UTF-8 and is looked up in the page, even in AC1024. C7
  // BD could be either, and there the named page decides.
  const struct {
    const char *release, *page, *bytes, *text;
  } cases[] = {
      {"AC1015", "ANSI_1252", "T\xFCr", "Tür"},     {"AC1015", "ANSI_1252", "T\xC3\xBCr", "Tür"},
      {"AC1009", "cp850", "T\x81r", "Tür"},         {"AC1015", "windows-1251", "\xC4\xE2", "Дв"},
      {"AC1015", "ANSI_936", "\xC7\xBD", "墙"},  // might be a character of UTF-8
      {"AC1015", "ANSI_936", "\xE5\xA2\x99", "墙"}, {"AC1009", "", "T\x81r", "Tür"},
      {"AC1009", "ascii", "T\xFCr", "Tür"},         {"AC1009", "", "\xCF\xEB\xE0\xED", "План"},
      {"AC1009", "", "\x95 Joe\x92s", "• Joe’s"},   {"AC1009", "", "\x9D 20", "Ø 20"},
      {"AC1024", "ANSI_1252", "T\xC3\xBCr", "Tür"}, {"AC1024", "ANSI_1252", "T\xFCr", "Tür"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    // The text under test is the name of a layer, as any entity can carry one and the reader has
    // to create it from the bytes.
    const auto db = readLines(
        QByteArray("0|SECTION|2|HEADER|9|$ACADVER|1|") + c.release + "|9|$DWGCODEPAGE|3|" + c.page +
        "|0|ENDSEC|0|SECTION|2|ENTITIES|0|LINE|8|" + c.bytes + "|0|ENDSEC|0|EOF|");
    EXPECT_EQ(modelSpace(*db).at(0)->layer(), QString::fromUtf8(c.text));
  }
}

// An empty drawing is sound; one of which only the frame is left isn't.
TEST_F(DxfFile, RuinsAreNoEmptyDrawing) {
  // The start is sound and leaves the section of entities open, so each ending decides alone
  // whether this is a drawing.
  const QByteArray start = "0|SECTION|2|HEADER|9|$LTSCALE|40|2|0|ENDSEC|0|SECTION|2|ENTITIES|";
  EXPECT_TRUE(readLines(start + "0|ENDSEC|0|EOF|")->messages.empty());
  // In these endings the file stops early, or the only entity is cut, unreadable or in a section
  // whose name is misspelt. If that gave an empty drawing, the user could take it for the real one
  // and save over the file.
  for (const char* end : {"", "0|LINE|10|1", "0|LINE|10|x|0|ENDSEC|0|EOF|", "0|75|0|ENDSEC|0|EOF|",
                          "0|ENDSEC|0|SECTION|2|ENTITEIS|0|LINE|10|1|0|ENDSEC|0|EOF|"})
    EXPECT_THROW(readLines(start + end), OdError) << end;
}

TEST_F(DxfFile, WhatAnOverwrittenPlaceHidesIsTold) {
  const QByteArray layers = "0|SECTION|2|TABLES|0|TABLE|2|LAYER|0|LAYER|2|Walls|",
                   endOfTables = "0|ENDTAB|0|ENDSEC|", blocks = "0|SECTION|2|BLOCKS|",
                   door = "0|BLOCK|2|Door|0|LINE|11|1|0|ENDBLK|",
                   entities = "0|ENDSEC|0|SECTION|2|ENTITIES|",
                   lines = "0|LINE|11|1|0|LINE|11|2|0|ENDSEC|0|EOF|";
  // A table of an unknown kind that is opened and closed properly is no damage, and neither is a
  // zero byte behind the end of the file.
  const QByteArray ownTable = "0|ENDTAB|0|TABLE|2|OURS|0|OURS|2|A|";
  EXPECT_TRUE(readLines(layers + ownTable + endOfTables + blocks + door + entities + lines + '\0')
                  ->messages.empty());
  // The length has to be given, as a literal would end at the first zero.
  const QByteArray zeros(9, '\0');
  // In each of these files a mark that opens a table or section is gone or spoilt, so that sound
  // records stand where they don't belong. In the last one the zeros also swallow a line break,
  // and the value of group 11 runs on into the next object.
  for (const QByteArray& file :
       {layers + endOfTables + blocks + door + lines,  // entities among the blocks
        layers + door + entities + lines,              // blocks in the table, or behind it
        layers + "0|ENDTAB|" + door + entities + lines,
        layers + lines,  // or entities
        QByteArray(layers).replace("2|LAYER", "2|?") + endOfTables + blocks + door + entities +
            lines,
        "0|SECTION|2|CLASSES|" + door + entities + lines,
        layers + endOfTables + blocks + door + entities + "0|LINE|11|" + zeros + "0|LINE|11|2|" +
            lines})
    EXPECT_THAT(readLines(file)->messages,
                testing::Contains("A part of the file can't be understood and was left out"));
}

TEST_F(DxfFile, ListedClassesMayHaveAnyName) {
  // The list of classes declares a name with a blank and a digit in it before an entity uses it.
  // The entity has to be kept although the reader has no class for it.
  const auto db = readLines(
      "0|SECTION|2|CLASSES|0|CLASS|1|_2D PIPE|2|Pipe|0|ENDSEC|"
      "0|SECTION|2|ENTITIES|0|_2D PIPE|100|AcDbEntity|100|Pipe|0|ENDSEC|0|EOF|");
  EXPECT_EQ(modelSpace(*db).size(), 1u);
}

TEST_F(DxfFile, HalfAnObjectAtACutEndIsLeftOut) {
  // The first line is complete because another group 0 follows it in every ending.
  const QByteArray whole = "0|SECTION|2|ENTITIES|0|LINE|10|1|11|2|";
  // Nothing shows that the last object is whole: the 2 at the end might have been the start of 25.
  // So it is left out even if all its groups can be read.
  for (const char* end : {"0|LINE|10|1|11|2", "0|LINE|10|1|11|", "0|LIN"})
    EXPECT_EQ(modelSpace(*readLines(whole + end)).size(), 1u) << end;
  // An end mark without a line break behind it must not cost the line in front of it.
  for (const char* end : {"0|ENDSEC|0|EOF", "0|EOF"})
    EXPECT_EQ(modelSpace(*readLines(whole + end)).size(), 1u) << end;
}

TEST_F(DxfFile, TheFirstBlockOfANameThatHoldsSomethingCounts) {
  const QByteArray begin = "0|BLOCK|2|B|", end = "0|ENDBLK|", line = "0|LINE|11|1|";
  // The three blocks hold nothing, one line and two lines. The empty one gives way to the second,
  // and the third comes too late.
  const auto db = readLines("0|SECTION|2|BLOCKS|" + begin + end + begin + line + end + begin +
                            line + line + end + "0|ENDSEC|0|EOF|");
  const OdDbObjectId block = db->table(OdDbFields::kBlocks)->getAt("B");
  EXPECT_EQ(block.get<OdDbBlockTableRecord>()->entities().size(), 1u);
  // Only the third block is a loss worth telling; giving up the empty one isn't.
  EXPECT_EQ(db->messages.size(), 1u);
}

TEST_F(DxfFile, PartsThatAreEasilyLost) {
  // Each part breaks a habit that a reader might rely on: two styles share one name, a vertex
  // lacks its flags, a polyline claims to have no vertices, and a letter of two bytes is split
  // between two groups.
  const auto db = readLines(QByteArray(
      "0|SECTION|2|HEADER|9|$ACADVER|1|AC1032|0|ENDSEC|0|SECTION|2|TABLES|0|TABLE|2|STYLE|"
      "0|STYLE|5|A|2||70|1|3|a.shx|0|STYLE|5|B|2||70|1|3|b.shx|0|ENDTAB|0|ENDSEC|"
      "0|SECTION|2|ENTITIES|0|POLYLINE|70|8|0|VERTEX|10|1|20|2|30|3|0|SEQEND|"
      "0|LWPOLYLINE|90|0|10|0|20|0|10|1|20|1|"
      "0|MTEXT|100|AcDbMText|10|5|20|5|3|T\xC3|1|\xBCr|101|Embedded Object|11|5|21|5|"
      "0|ENDSEC|0|EOF|"));
  // The style is looked up by handle, as its name can't tell it from the first one.
  EXPECT_TRUE(db->getOdDbObjectId(0xB).get<OdDbTextStyleTableRecord>()) << "the second shape file";
  const auto all = modelSpace(*db);
  ASSERT_EQ(all.size(), 3u);
  // The vertex doesn't say what it is, so its class has to follow from the flag 8 of the polyline
  // around it.
  EXPECT_TRUE(all[0]->subObjects()->ids.at(0).get<OdDb3dPolylineVertex>())
      << "a vertex without flags";
  EXPECT_EQ(OdDbPolyline::cast(all[1])->numVerts(), 2);
  // C3 ends one group and BC starts the next. Only if the pieces are joined before decoding do
  // they make an "ü".
  EXPECT_EQ(OdDbMText::cast(all[2])->contents(), QString::fromUtf8("Tür"));
  // The groups behind "Embedded Object" belong to something else. Taken as the direction of this
  // text, 5 and 5 would turn it by 45 degrees.
  EXPECT_EQ(OdDbMText::cast(all[2])->rotation(), 0);
}

TEST_F(DxfFile, DrawingComesBackTheSame) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  auto* space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  OdSmartPtr<OdDbLayerTableRecord> layer = OdDbLayerTableRecord::createObject();
  layer->setName(QString::fromUtf8("Türen"));
  layer->setColor(OdCmColor::rgb(10, 20, 30));
  layer->setIsOff(true);
  layer->setIsLocked(true);
  db->table(OdDbFields::kLayers)->add(layer);

  OdSmartPtr<OdDbPolyline> line = OdDbPolyline::createObject();
  line->addVertexAt(0, {0, 0}, 0.5);
  // A third has no end in decimals and 1e-7 is tiny, so getting the same point back shows that
  // numbers are written with enough digits.
  line->addVertexAt(1, {1 / 3.0, 1e-7}, 0, 0.1, 0.2);
  line->addVertexAt(2, {1e10, -1});
  line->setClosed(true);
  line->setElevation(7);
  line->setNormal({0, 0, -1});
  line->setLayer(layer->objectId());
  OdResBufPtr data = OdResBuf::make(1001, "KELMO");
  // The caret introduces control characters in DXF strings, so the text has to be escaped on
  // writing and restored on reading.
  data->setNext(OdResBuf::make(1010, OdGePoint3d(1, 2, 3)))->setNext(OdResBuf::make(1000, "a:b^c"));
  line->setXData(data);
  space->appendOdDbEntity(line);

  const QByteArray first = write(*db, OdDb::kR2007);
  const OdDbDatabasePtr back = read(first);
  EXPECT_TRUE(back->messages.empty());
  // Writing what was read must give the same bytes, which covers every field that gets into the
  // file. EXPECT_TRUE keeps a failure from printing both files in full.
  EXPECT_TRUE(write(*back, OdDb::kR2007) == first);

  const auto all = modelSpace(*back);
  ASSERT_EQ(all.size(), 1u);
  const OdSmartPtr<OdDbPolyline> same = OdDbPolyline::cast(all[0]);
  EXPECT_EQ(same->handle(), line->handle());
  ASSERT_EQ(same->numVerts(), 3);
  EXPECT_EQ(same->getPointAt(1), line->getPointAt(1));
  double start, end;
  // The widths come back through the arguments; the end width is the one looked at, as it is
  // easily mixed up with the start.
  same->getWidthsAt(1, start, end);
  EXPECT_EQ(end, 0.2);
  EXPECT_EQ(same->getBulgeAt(0), 0.5);
  EXPECT_EQ(same->getBulgeAt(1), 0);
  EXPECT_EQ(same->xData("KELMO")->last()->getString(), "a:b^c");
  const auto* sameLayer = same->layerId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(sameLayer->getName(), layer->getName());
  EXPECT_EQ(sameLayer->color(), layer->color());
  EXPECT_TRUE(sameLayer->isOff() && sameLayer->isLocked() && !sameLayer->isFrozen());
}

// Other programs refuse an ellipse whose first axis is the shorter one.
TEST_F(DxfFile, AnEllipseIsSavedWithItsLongerAxisFirst) {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const auto ellipse = odNew<OdDbEllipse>();
  // The ratio of 3 makes the second axis three times as long as the first one, (1, 0, 0). On
  // saving, the axes have to change places and the angles have to shift by a quarter turn along
  // with them.
  ellipse->set({5, 5, 0}, {0, 0, 1}, {1, 0, 0}, 3, 0, kPi / 2);
  db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(ellipse);
  const OdSmartPtr<OdDbEllipse> back =
      OdDbEllipse::cast(modelSpace(*read(write(*db, OdDb::kR2007))).at(0));
  EXPECT_NEAR(back->majorAxis().length(), 3, 1e-9);
  const auto curve = back->getGeCurve();
  // The curve itself must stay: it starts at 5 + 1 on the first axis, (6, 5), and ends a quarter
  // turn later at 5 + 3 on the second, (5, 8).
  EXPECT_TRUE(curve->startPoint().isEqualTo({6, 5, 0}, 1e-9));
  EXPECT_TRUE(curve->endPoint().isEqualTo({5, 8, 0}, 1e-9));
}

// Lines, an arc, a polyline with a width, a spline and a text of two lines.
OdDbDatabasePtr smallDrawing() {
  const OdDbDatabasePtr db = OdDbDatabase::create();
  auto* space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
  line->setEndPoint({1, 2, 3});
  line->setColor(OdCmColor::index(5));
  OdSmartPtr<OdDbArc> arc = odNew<OdDbArc>();
  arc->setRadius(2);
  arc->setEndAngle(1);
  OdSmartPtr<OdDbPolyline> polyline = odNew<OdDbPolyline>();
  polyline->addVertexAt(0, {0, 0}, 0.5, 0.1, 0.2);
  polyline->addVertexAt(1, {4, 0});
  OdSmartPtr<OdDbSpline> spline = odNew<OdDbSpline>();
  OdDbSpline::FitData fit;
  // The spline has only points to go through, so its control points have to be worked out before a
  // release or format without fit points can take it.
  fit.points = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}};
  spline->setFitData(fit);
  OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setContents("one\\Ptwo");
  // The order matters to the tests, which find the line at index 0 and the arc at index 1.
  for (const OdDbEntityPtr& e : std::vector<OdDbEntityPtr>{line, arc, polyline, spline, text})
    space->appendOdDbEntity(e);
  return db;
}

TEST_F(DxfFile, BinaryFileHoldsTheSame) {
  const OdDbDatabasePtr db = smallDrawing();
  // The text has to be written before the binary file, or the two would carry different dates and
  // the comparison below would fail.
  const auto text = write(*db, OdDb::kR2010);  // which also dates the drawing
  OdMemoryStream out;
  dxfWriteBinary(*db, &out, OdDb::kR2010);
  const OdDbDatabasePtr back = odNew<OdDbDatabase>();
  // Nothing tells the reader that the file is binary; it has to see that from the first bytes.
  back->readFile(&out);
  EXPECT_TRUE(back->messages.empty());
  EXPECT_TRUE(write(*back, OdDb::kR2010) == text);

  const QByteArray bytes(reinterpret_cast<const char*>(out.bytes().data()),
                         int(out.bytes().size()));
  // The cut falls into the middle of the spline's class mark. Line, arc and polyline stand
  // complete before it and must survive, and the loss must be told once.
  const OdDbDatabasePtr cut = read(bytes.left(bytes.indexOf("AcDbSpline") + 3));
  EXPECT_GE(modelSpace(*cut).size(), 3u);
  EXPECT_EQ(cut->messages.size(), 1u);
}

TEST_F(DxfFile, OldReleaseGetsWhatItKnows) {
  const OdDbDatabasePtr db = smallDrawing();
  const size_t objects = db->allObjects().size();
  const OdDbDatabasePtr back = read(write(*db, OdDb::kR12));
  std::vector<OdString> names;
  for (OdDbEntity* e : modelSpace(*back)) names.push_back(e->isA()->dxfName);
  // R12 knows neither the light polyline nor the spline, so both come back as POLYLINE. The text
  // of two lines becomes two TEXT entities.
  EXPECT_EQ(names, (std::vector<OdString>{"LINE", "ARC", "POLYLINE", "POLYLINE", "TEXT", "TEXT"}));
  // The polyline isn't mentioned, since only spline and text lose something on the way.
  EXPECT_EQ(db->messages, std::vector<OdString>{"Saved as simpler entities: 1 spline, 1 text"});
  // The simpler entities are made inside of the database for the time of writing. Some new objects
  // may stay, but the count must not grow with each save.
  EXPECT_LE(db->allObjects().size(), objects + 10);  // the stand-ins are gone again
}

TEST_F(DxfFile, DxbHoldsFlatGeometry) {
  const OdDbDatabasePtr db = smallDrawing();
  OdMemoryStream out;
  db->writeFile(&out, OdDb::kDxb, OdDb::kNewest);
  const OdDbDatabasePtr back = odNew<OdDbDatabase>();
  back->readFile(&out);
  EXPECT_TRUE(back->messages.empty()) << back->messages[0].toStdString();
  const auto all = modelSpace(*back);
  ASSERT_GT(all.size(), 3u);
  // The entities keep their order in DXB, so the indices are those of smallDrawing().
  EXPECT_EQ(OdDbLine::cast(all[0])->endPoint(), OdGePoint3d(1, 2, 3));
  EXPECT_EQ(all[0]->color().colorIndex(), 5);
  EXPECT_NEAR(OdDbArc::cast(all[1])->endAngle(), 1, 1e-12);
  EXPECT_EQ(db->messages.size(), 2u);  // the text is lost, the spline replaced
}

// Numbers are whole multiples of the scale until a file says otherwise.
TEST_F(DxfFile, DxbOfWholeNumbers) {
  OdByteWriter out;
  // The 19 bytes are 15 of text, the line break, the end mark and a zero that belongs to the
  // signature. The length is given because of that zero.
  out.put("AutoCAD DXB 1.0\r\n\x1a\0", 19);
  const auto numbers = [&](std::initializer_list<int> all) {
    for (int n : all) out.i16(int16_t(n));
  };
  // From here on whole numbers count by halves, which all sizes below rely on.
  out.u8(128), out.f64(0.5);
  // The length of 2 takes the closing zero along, by which the reader finds the end of the name.
  out.u8(129), out.put("A", 2);
  out.u8(136), numbers({3});
  // With the scale of 0.5, 2, 4 and 6 become the centre (1, 2) and the radius 3. Angles aren't
  // scaled but are millionths of a degree, so 180,000,000 is pi.
  out.u8(8), numbers({2, 4, 6}), out.i32(90'000'000), out.i32(180'000'000);
  // Four corners with three numbers each; the third one, (2, 2, 2), ends up at (1, 1, 1).
  out.u8(22), numbers({0, 0, 2, 2, 0, 2, 2, 2, 2, 0, 2, 2});
  out.u8(19), numbers({1});
  // The 1 closes the polyline. The bulge follows the vertex it belongs to, and 65536 stands for 1,
  // which is a half circle.
  out.u8(20), numbers({0, 0}), out.u8(133), out.i32(65536);
  out.u8(20), numbers({2, 0});
  out.u8(17), out.u8(0);
  OdMemoryStream file(out.bytes);
  const OdDbDatabasePtr db = odNew<OdDbDatabase>();
  db->readFile(&file);
  EXPECT_TRUE(db->messages.empty());
  EXPECT_EQ(db->header().INSUNITS, 0);
  const auto all = modelSpace(*db);
  // Arc, face and polyline; the vertices and the end mark must not count as entities of their own.
  ASSERT_EQ(all.size(), 3u);
  const auto& arc = dynamic_cast<const OdDbArc&>(*all[0]);
  EXPECT_EQ(arc.layer(), "A");
  EXPECT_EQ(arc.color().colorIndex(), 3);
  EXPECT_EQ(arc.center(), OdGePoint3d(1, 2, 0));
  EXPECT_EQ(arc.radius(), 3);
  EXPECT_EQ(arc.endAngle(), kPi);
  EXPECT_EQ(dynamic_cast<const OdDbFace&>(*all[1]).getVertexAt(2), OdGePoint3d(1, 1, 1));
  const auto line = dynamic_cast<const OdDb2dPolyline&>(*all[2]).toPolyline();
  EXPECT_TRUE(line->isClosed());
  EXPECT_EQ(line->getBulgeAt(0), 1);
}

// A script that knows nothing but the reference of the format looks at what is written.
TEST_F(DxfFile, WrittenFilesKeepToTheReference) {
  // The files live in this folder until the test ends, so the script has to be done before that.
  // It gets all of them in one call.
  QTemporaryDir folder;
  QStringList arguments{testData("check_dxf.py")};
  for (OdDb::DwgVersion version : {OdDb::kR9, OdDb::kR10, OdDb::kR12, OdDb::kR13, OdDb::kR14,
                                   OdDb::kR2000, OdDb::kR2007, OdDb::kR2018}) {
    // The file is closed at the end of each round, so that the script finds it complete.
    QFile file(folder.filePath(QString::number(version) + ".dxf"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // A polyline without vertices has an end mark, a reference whose attribute is gone has none.
    const OdDbDatabasePtr db = smallDrawing();
    auto* space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
    space->appendOdDbEntity(odNew<OdDb2dPolyline>());
    const OdSmartPtr<OdDbBlockReference> reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(db->recordNamed(OdDbFields::kBlocks, "B"));
    space->appendOdDbEntity(reference);
    // The attribute is erased after it was appended, so the reference still knows of it while
    // there is nothing left to write.
    reference->appendAttribute(odNew<OdDbAttribute>()).safeOpenObject()->erase();
    // Each letter takes seven bytes before 2007.
    const OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
    // Sixty times five letters of seven bytes are 2100 bytes, far more than one group of a long
    // text may hold. So the text must be split, and not within a letter.
    text->setContents(QString::fromUtf8("Стена\\P").repeated(60));
    space->appendOdDbEntity(text);
    // What belongs to an entity that the release doesn't know has no owner there.
    const OdSmartPtr<OdDbMline> line = odNew<OdDbMline>();
    space->appendOdDbEntity(line);
    // In a release without this entity the dictionary must be left out along with it, or it would
    // name an owner that isn't in the file.
    line->createExtensionDictionary();
    space->appendOdDbEntity(odNew<OdDbAlignedDimension>());
    file.write(write(*db, version));
    arguments << file.fileName();
  }
  QProcess script;
  // Errors of the interpreter itself go to the other channel; merged, they show up in the message
  // of the last check.
  script.setProcessChannelMode(QProcess::MergedChannels);
  script.start("python3", arguments);
  // Other than a missing sample, a missing interpreter makes the test fail.
  ASSERT_TRUE(script.waitForStarted()) << "no python3";
  ASSERT_TRUE(script.waitForFinished(60000));
  EXPECT_EQ(script.exitCode(), 0) << script.readAll().toStdString();
}

}  // namespace
