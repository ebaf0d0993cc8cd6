// The fonts of resource files: found by number and name, and written as shape fonts.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/fonts/OdRscFont.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/text/OdDgText.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/dgn/symbology/FontResources.h"
#include "tests/support/dgn.h"

namespace {

// Writes resource files into a temporary folder, lets the host services search it, and checks the
// fonts that the table finds, draws and exports. A test calls write first, then asks the table or
// shapesOf, which exports a font and takes the written file apart again. The members depend on
// each other in the order of their declaration: the services create the database, and the database
// gives the table.
struct ResourceFonts : testing::Test {
  DgnModule module;
  QTemporaryDir folder;
  OdSmartPtr<OdDgHostAppServices> services = odNew<OdDgHostAppServices>();
  OdDgDatabasePtr database = services->createDatabase(OdDgHostAppServices::k2dDesign);
  OdSmartPtr<OdDgFontTable> table = database->getFontTable();

  void write(const char* name, const Bytes& bytes) {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
    services->searchFolders = QStringList{folder.path()};
    // The map of fonts is dropped so that the next lookup takes account of the new file. A failed
    // ASSERT above leaves only this function, and the test itself goes on.
    services->releaseRscFontMap();
  }
  // By their numbers; none when the font isn't written.
  std::map<int, std::vector<uint8_t>> shapesOf(const char* font) {
    QFile file(folder.filePath(font));
    const OdSmartPtr<OdDgFontTablePE> extension = table->queryClass(OdDgFontTablePE::rxClass());
    const bool written = extension->exportFont(table, font, file.fileName());
    // The export writes to this path before the file is opened here, so opening must succeed
    // exactly when the export did: a refused font may not leave a file behind.
    EXPECT_EQ(file.open(QIODevice::ReadOnly), written);
    if (!written) return {};
    const QByteArray bytes = file.readAll();
    OdByteReader in(bytes);
    in.skip(25);
    std::map<int, std::vector<uint8_t>> shapes;
    // After the 25 bytes skipped comes a count, then for each shape its number, its length and its
    // bytes. The number has to be read before the length, which is why the two stand in separate
    // statements.
    for (int count = in.u16(); count--;) {
      std::vector<uint8_t>& shape = shapes[in.u16()];
      OdDgFiler(in.part(in.u16())).rest(shape);
    }
    // Only if the count and the lengths agree with the file is nothing left over here.
    EXPECT_TRUE(in.atEnd());
    return shapes;
  }
};

// Signed values let steps to the left or down be written as they are; -127 is stored as the byte
// 129.
Bytes codes(std::initializer_list<int8_t> all) { return Bytes().add(all); }

TEST_F(ResourceFonts, AreReadInTheOrderOfTheirPlaces) {
  for (uint32_t version : {1, 10}) {
    const Bytes file = resourceFile(version, {{"Bold", 3}, {"Thin", 4}, {"Lost", 5}, {"Wide1", 6}},
                                    {{"BOLD", 5}, {"Thin", 9}, {"Wide1", 2}});
    OdString read;
    for (const OdRscFontRecord& f : readRscFontResources(OdByteReader(file)))
      read += f.name + odFormat("=%u%c ", f.fontNumber, f.chars.empty() ? '-' : f.chars[0].code);
    // The fonts keep the order of the first list, while the letters follow the second numbers of
    // the other list: 2 gives A, 5 gives B and 9 gives C. "BOLD" belongs to "Bold" in spite of its
    // case, and "Lost" has no entry there, so it has no characters.
    EXPECT_EQ(read, "Bold=3B Thin=4C Lost=5- Wide1=6A ");
    // A file cut short yields no fonts rather than some of them. Adding 34 on the left avoids a
    // subtraction of unsigned sizes, which could wrap around.
    for (size_t size = 0; size + 34 < file.size(); ++size)
      EXPECT_TRUE(readRscFontResources({file.data(), size}).empty()) << size;
  }
}

TEST_F(ResourceFonts, AreKnownToTheFontTable) {
  EXPECT_FALSE(table->getFontByNumber(3));
  EXPECT_EQ(table->getFontOrDefault(3)->getNumber(), 127u);

  write("ustation.rsc", resourceFile(10, {{"Old", 3}, {"Other", 127}, {"Far", 300}}, {{"Old", 0}}));
  write("mine.rsc", resourceFile(10, {{"New", 3}}, {{"New", 0}}));
  // "none.rsc" doesn't exist and is passed over. "ustation.rsc" isn't listed but is read all the
  // same, since "Other" is found; for number 3 the listed file wins, and "Old" can't be reached
  // even by its name.
  services->setSymbolResourceFiles(QStringList{"none.rsc", "mine.rsc"});
  EXPECT_EQ(table->getFontByNumber(3)->getName(), "New");
  EXPECT_EQ(table->getFontByName("OTHER")->getNumber(), 127u);
  EXPECT_EQ(table->getFontByName("OTHER")->getType(), OdDgFontTableRecord::kResource);
  EXPECT_EQ(table->getFontByNumber(0)->getName(), "CHAR_FAST_FONT");
  for (const char* name : {"Old", "Far", ""}) EXPECT_FALSE(table->getFontByName(name)) << name;
}

TEST_F(ResourceFonts, DrawTheirTexts) {
  struct Lines : OdGiGeometrySimplifier {
    std::vector<Points> all;
    // The points are copied because they are looked at after the drawing is over.
    void polylineOut(int count, const OdGePoint3d* p) override { all.emplace_back(p, p + count); }
  } lines;
  const auto text = OdDgText2d::createObject();
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(text);
  text->setFontEntryId(127);
  text->setOrigin({10, 20, 0});
  text->setHeightMultiplier(127);
  text->setLengthMultiplier(127);
  text->setText("!");
  OdGiContextForDgDatabase context(database);
  OdGiBaseVectorizer(lines, &context).draw(*text);
  ASSERT_EQ(lines.all.size(), 2u);
  EXPECT_NEAR(lines.all[0][0].y, 20, 1e-9);
  EXPECT_NEAR(lines.all[1][1].y, 20 + 126, 1e-9);
}

TEST_F(ResourceFonts, FilledLettersKeepTheirHoles) {
  struct Shell : OdGiGeometry {
    std::vector<int> counts;
    void shell(int, const OdGePoint3d*, int size, const int* list, const OdGiEdgeData*,
               const OdGiFaceData*, const OdGiVertexData*) override {
      // The list holds a count followed by that many indices, so the step is 1 plus the count; a
      // hole has a negative count, hence std::abs.
      for (int i = 0; i < size; i += 1 + std::abs(list[i])) counts.push_back(list[i]);
    }
  } shell;
  OdRscFontRecord record = makeFastFontRecord();
  record.fontFlags = 0x4000;
  record.defaultCharCode = record.chars[0].code;
  // The hole comes first on purpose, ahead of the square around it. The expected counts 5, -4, 4
  // show that it is moved behind its outline, and that the triangle further up stays a face of its
  // own.
  record.chars[0].strokes = {{{4, 4}, {6, 4}, {5, 6}, {4, 4}},
                             {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {0, 0}},
                             {{0, 20}, {9, 20}, {9, 29}, {0, 20}}};
  OdRscFont font;
  font.initFromRecord(record);
  OdGePoint2d moved;
  // The character falls back on defaultCharCode, so the strokes set above are what gets drawn.
  font.drawCharacter(0x4E00, moved, shell);  // which it lacks
  EXPECT_EQ(shell.counts, (std::vector<int>{5, -4, 4}));
  EXPECT_NEAR(moved.x, 126.0 * 126 / 127, 1e-9);
  font.drawCharacter(' ', moved, shell, {true});
  // With the flag set, the advance goes down instead of to the right. It replaces the old value of
  // moved, as x is 0 again, and a space adds no face.
  EXPECT_EQ(moved, OdGePoint2d(0, -126));
  EXPECT_EQ(shell.counts.size(), 3u);

  // The changed record goes into the map of the services under its own name, so that the text
  // below is exploded with these strokes.
  services->createRscFontMap().getRscFontObject(record.name)->initFromRecord(record);
  const auto text = OdDgText2d::createObject();
  text->setDatabase(database);
  text->setText("!");
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(text->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 1u);
  std::vector<bool> holes;
  parts[0]->components()->forEachOf<OdDgGraphicsElement>(kOdDgForRead, [&](OdDgGraphicsElement& e) {
    holes.push_back(e.getIsHole());
    // Outlines are filled and holes are not, so the two answers must differ for each component.
    EXPECT_NE(e.hasFill(), holes.back());
  });
  EXPECT_EQ(holes, (std::vector<bool>{false, true, false}));
}

TEST_F(ResourceFonts, AreWrittenAsShapeFonts) {
  auto shapes = shapesOf("CHAR_FAST_FONT");
  // The size is checked before the lookups below, because operator[] adds an empty entry for a
  // number that is missing.
  EXPECT_EQ(shapes.size(), 92u);
  EXPECT_EQ(shapes.rbegin()->first, 'z');
  EXPECT_EQ(shapes[0], Bytes().text("CHAR_FAST_FONT").u8({0, 127, 0, 2, 0, 0, 0}));
  EXPECT_EQ(shapes['!'], codes({0,  1, 2, 8, 43, 0, 1, 8,  0,    22, 2, 1,    2,    8, 0,
                                21, 1, 8, 0, 83, 2, 8, 83, -126, 14, 8, -126, -127, 0}));
  EXPECT_EQ(shapes[' '], codes({0, 1, 2, 8, 127, 0, 14, 8, -127, -127, 0}));
  EXPECT_EQ(shapes['\n'], codes({0, 1, 2, 8, 0, -127, 0}));

  // The steps of a long move add up to it.
  write("ustation.rsc", resourceFile(10, {{"Long", 3}, {"Lost", 4}}, {{"Long", 0}}));
  shapes = shapesOf("Long");
  EXPECT_EQ(shapes[0], Bytes().text("Long").u8({0, 127, 20, 2, 0, 0, 0}));
  // A step is a signed byte and reaches 127 at most, so a move of 300 across and 100 up is split:
  // 127 + 127 + 46 and 42 + 42 + 16.
  EXPECT_EQ(shapes['A'], codes({0,  1,  2, 8, 0,    -20, 1, 8,   127, 42, 8, 127,  42,   8,
                                46, 16, 2, 8, -127, -50, 8, -73, -30, 14, 8, -100, -127, 0}));
  EXPECT_EQ(shapes[' '], codes({0, 1, 2, 8, 40, 0, 14, 8, -40, -127, 0}));

  // "Lost" is in the file but has no characters, and "Arial" is in none; neither can be exported.
  for (const char* name : {"Lost", "Arial"}) EXPECT_TRUE(shapesOf(name).empty()) << name;
  EXPECT_FALSE(OdDgFontTablePE().exportFont(table, "Long", folder.filePath("no/folder.shx")));
}

}  // namespace
