// What an import does around the single entities: settings, fields, older files of the host,
// failures.
#include <QScopeGuard>
#include <QTextCodec>
#include <utility>

#include "host/core/RSettings.h"
#include "host/document/RDocumentVariables.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbField.h"
#include "kit/database/OdDbText.h"
#include "kit/dxf/DxfFile.h"
#include "plugin/RDwgImporter.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

// The tests build a drawing in memory, save it and import the saved file, so what they check has
// passed through a real format.
class Driver : public testing::Test {
 protected:
  void SetUp() override {
    // The services have to be set up before the first database is created.
    RDwgServices::init();
    drawing_ = OdDbDatabase::create();
  }
  // Replaces the drawing made by SetUp, so whatever a test added before is gone from drawing_.
  void read(const QString& path) {
    drawing_ = odNew<OdDbDatabase>();
    drawing_->readFile(RDwgServices::init()->createFile(path));
  }
  // The name depends on the type alone: a second save of the same type overwrites the first, and a
  // path returned earlier then leads to the new content.
  QString save(OdDb::SaveType type, OdDb::DwgVersion version) {
    const QString path = folder_.filePath(type == OdDb::kDwg ? "drawing.dwg" : "drawing.dxf");
    drawing_->writeFile(odNew<OdWrFileBuf>(path), type, version);
    return path;
  }
  void add(const OdDbEntityPtr& entity) {
    drawing_->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(entity);
  }
  // The text gets no position or layer, since the tests compare nothing but its string.
  void addText(const QString& string) {
    const auto text = odNew<OdDbText>();
    text->setTextString(string);
    add(text);
  }

  OdDbDatabasePtr drawing_;
  // The folder and the files saved in it are removed with the fixture, so paths from save() must
  // not outlive the test.
  QTemporaryDir folder_;
};

// The strings come as the document stores them, with escapes and formatting, in the order in which
// the entities are listed.
QStringList textsOf(const Imported& imported) {
  QStringList texts;
  for (const RTextEntity* text : imported.all<RTextEntity>()) texts << text->getData().getText();
  return texts;
}

// Each DXF file has the word SECTION near its start, and other files may have it there, too.
TEST_F(Driver, ADwgFileMayNameALayerAsDxfFilesBegin) {
  addText("Wall");
  drawing_->recordNamed(OdDbFields::kLayers, "SECTION");
  // These formats store names as plain, uncompressed bytes, so the word really can be found in the
  // file. Taken for DXF, the file would not yield its text.
  for (const OdDb::DwgVersion version : {OdDb::kR12, OdDb::kR14, OdDb::kR2000})
    EXPECT_EQ(textsOf(Imported(save(OdDb::kDwg, version))), QStringList("Wall")) << version;
}

TEST_F(Driver, ADxfFileMayBeginWithManyComments) {
  addText("Wall");
  // The repetitions push the first section more than 4000 bytes into the file: 400 times 13 bytes
  // as text and 400 times 11 in binary. Recognising the format by a short look at the start would
  // fail.
  const QString path = save(OdDb::kDxf, OdDb::kR2010);
  QFile file(path);
  file.open(QIODevice::ReadOnly);
  const QByteArray text = file.readAll();
  file.close();
  OdMemoryStream out;
  dxfWriteBinary(*drawing_, &out, OdDb::kR2010);
  const QByteArray binary(reinterpret_cast<const char*>(out.bytes().data()),
                          int(out.bytes().size()));
  constexpr int kMark = 22;  // "AutoCAD Binary DXF" and what follows
  const QByteArray comments = QByteArray("999\nA remark\n").repeated(400),
                   binaryComments = QByteArray(
                                        "\xE7\x03"
                                        "A remark\0",
                                        11)
                                        .repeated(400);
  // The comments may follow a byte order mark. In the binary form they have to go behind the 22
  // bytes of the mark, which must remain first for the file to be recognised.
  for (const QByteArray& bytes : {comments + text, "\xEF\xBB\xBF" + comments + text,
                                  binary.left(kMark) + binaryComments + binary.mid(kMark)}) {
    file.open(QIODevice::WriteOnly);
    file.write(bytes);
    file.close();
    EXPECT_EQ(textsOf(Imported(path)), QStringList("Wall")) << bytes.left(10).toHex().data();
  }
}

TEST_F(Driver, TheCodePageOfTheSettingsHoldsOverThatOfTheFile) {
  addText("Äîì");  // in 1252 the bytes that are "Дом" in 1251
  // The setting outlives the test, so it is removed however the test ends; otherwise later imports
  // would read their texts in the wrong code page.
  const auto restore = qScopeGuard([] { RSettings::removeValue("DxfDwg/ImportCodePage"); });
  for (const OdDb::SaveType type : {OdDb::kDxf, OdDb::kDwg})
    for (const auto& [codePage, text] : {std::pair(-1, "Äîì"), std::pair(29, "Дом")}) {
      // -1 leaves the choice to the file. The setting must be in place before Imported is
      // constructed, because the import runs there. R2000 is used as it still stores texts in a
      // code page and not in Unicode.
      RSettings::setValue("DxfDwg/ImportCodePage", codePage);
      EXPECT_EQ(textsOf(Imported(save(type, OdDb::kR2000))), QStringList(text));
    }
}

TEST_F(Driver, EveryKnownVariableComesFromTheHeader) {
  // The loop follows the host's own list, so a variable added there without a counterpart in the
  // header fails here by name.
  for (int v = 0; v < KV::KnownVariableCount; ++v) {
    const QString name = RDocumentVariables::getVariableName(KV::KnownVariable(v));
    EXPECT_TRUE(odDbFindHeaderVar(name) || name == "DRAGVS")
        << qPrintable(name);  // a reference, not imported
  }
  // Settings for which the headers of some formats have no place.
  drawing_->set(&OdDbHeader::DRAWORDERCTL, 1);
  drawing_->set(&OdDbHeader::FACETRES, 2.5);
  drawing_->set(&OdDbHeader::ISOLINES, 12);
  drawing_->set(&OdDbHeader::PELLIPSE, true);
  drawing_->set(&OdDbHeader::TEXTQLTY, 70);
  // The values differ from the usual defaults, so one that gets lost on the way cannot pass
  // unnoticed.
  for (const OdDb::SaveType type : {OdDb::kDwg, OdDb::kDxf}) {
    const Imported imported(save(type, OdDb::kR2018));
    QStringList values;
    for (const auto v : {KV::DRAWORDERCTL, KV::FACETRES, KV::ISOLINES, KV::PELLIPSE, KV::TEXTQLTY})
      values << imported.document.getKnownVariable(v).toString();
    EXPECT_EQ(values.join(' '), "1 2.5 12 true 70");
  }
}

TEST_F(Driver, SurveyUnitsBecomeThoseTheHostKnows) {
  // 21 to 24 are the survey versions of foot, inch, yard and mile and become the ordinary units.
  // 20 lies just below them and has to keep its meaning.
  const std::pair<int, KV::Unit> cases[] = {
      {20, KV::Parsec}, {21, KV::Foot}, {22, KV::Inch}, {23, KV::Yard}, {24, KV::Mile}};
  for (const auto& [stored, unit] : cases) {
    drawing_->set(&OdDbHeader::INSUNITS, stored);
    EXPECT_EQ(Imported(save(OdDb::kDwg, OdDb::kR2018)).document.getUnit(), unit) << stored;
  }
}

TEST_F(Driver, FieldsShowThePropertiesOfTheDrawingAndFillEmptyNotes) {
  struct Entity {
    const char *kind, *groups;
  };
  // The groups decide between two behaviours: a text and a filled note have "as saved" to fall
  // back on, while the empty note has nothing to show but its field.
  const Entity text{"TEXT", "40 1\n1 as saved"},
      note{"MULTILEADER", "100 AcDbMLeader\n300 CONTEXT_DATA{\n290 1\n304 as saved\n301 }"},
      emptyNote{"MULTILEADER", "100 AcDbMLeader\n300 CONTEXT_DATA{\n290 1\n304\n301 }"};
  // The title is taken from the drawing and not from the stored "Old", and %tc1 turns it into
  // capitals. If a value cannot be found anew, the saved text stays whole. The empty note uses the
  // stored result instead, preferring the formatted "2,50" to the number 2.5, and shows #### where
  // that result is empty.
  const struct {
    Entity entity;
    const char *code, *stored, *shown;
  } cases[] = {
      {text, "\\AcVar Title", "301 Old", "By New {plan}, 3 m"},
      {text, "\\AcVar Title \\f \"%tc1\"", "301 OLD", "By NEW {PLAN}, 3 m"},
      {text, "\\AcVar Author", "301 Ann", "as saved"},  // the drawing names none
      {text, "\\AcVar Date", "301 May", "as saved"},
      {note, "\\AcObjProp", "301 Ann", "as saved"},
      {emptyNote, "\\AcObjProp", "301 Ann", "By Ann, 3 m"},
      {emptyNote, "\\AcObjProp \\f \"%tc1\"", "7 ACFD_FIELD_VALUE\n90 4\n1 Ann", "By ANN, 3 m"},
      {emptyNote, "\\AcExpr", "7 ACFD_FIELD_VALUE\n90 2\n140 2.5\n302 2,50", "By 2,50, 3 m"},
      {emptyNote, "\\AcObjProp", "301", "By ####, 3 m"},
  };
  for (const auto& c : cases) {
    // The entity leads to its field through two dictionaries, A1 and A2. Field A3 refers to its
    // children by index: 0 is the case's field A4 and 1 is A5, which gives the 3. Its code is
    // split across groups 2 and 3 in the middle of a reference, so the parts must be joined before
    // the references are searched.
    const auto drawing = Imported::dxf(
        QString(
            "0 SECTION\n2 HEADER\n9 $ACADVER\n1 AC1021\n9 $TITLE\n1 New {plan}\n0 ENDSEC\n0 "
            "SECTION\n2 ENTITIES\n"
            "0 %1\n5 A0\n102 {ACAD_XDICTIONARY\n360 A1\n102 }\n8 0\n%2\n0 ENDSEC\n"
            "0 SECTION\n2 OBJECTS\n0 DICTIONARY\n5 C\n100 AcDbDictionary\n"
            "0 DICTIONARY\n5 A1\n100 AcDbDictionary\n3 ACAD_FIELD\n350 A2\n"
            "0 DICTIONARY\n5 A2\n100 AcDbDictionary\n3 TEXT\n350 A3\n"
            "0 FIELD\n5 A3\n100 AcDbField\n1 _text\n2 By %<\\_FldIdx 0>%, %<\\_Fl\n3 dIdx 1>% m\n"
            "90 2\n360 A4\n360 A5\n"
            "0 FIELD\n5 A4\n100 AcDbField\n1 AcVar\n2 %3\n90 0\n%4\n"
            "0 FIELD\n5 A5\n100 AcDbField\n1 AcExpr\n2 \\AcExpr 1+2\n90 0\n301 3\n0 ENDSEC")
            .arg(c.entity.kind, c.entity.groups, c.code, c.stored));
    EXPECT_EQ(textsOf(*drawing), QStringList(c.shown)) << c.entity.groups << c.code << c.stored;
  }
}

TEST_F(Driver, NotesOfARealDrawingShowTheirNumbers) {
  REQUIRE_SAMPLE(path, "dwg/notes-with-fields.dwg");
  QStringList numbers;
  for (const QString& text : textsOf(Imported(path)))
    if (text.contains("Пересеч. ")) numbers << text.section(' ', 2, 2);
  // The numbers stand in the order of the drawing, not sorted, so an exchange between two notes is
  // noticed as well.
  EXPECT_EQ(numbers, QStringList({"7", "8", "10", "9", "12", "11", "13"}));
}

TEST_F(Driver, FieldsOfRealDrawingsFollowAChangedTitle) {
  for (const auto& [name, version] :
       {std::pair("r2004.dwg", OdDb::kR2004), std::pair("r2010.dwg", OdDb::kR2010)}) {
    REQUIRE_SAMPLE(path, name);
    // The texts of the unchanged file are the measure; after the change just the title among them
    // may differ.
    QStringList expected = textsOf(Imported(path));
    read(path);
    int answered = 0;
    for (const OdDbObjectId id : drawing_->allObjects())
      if (const auto* field = id.get<OdDbField>(); field && field->evaluator == "AcVar") {
        // A field counts if its stored text is shown and equals its value. The total of 7 makes
        // sure that the drawing has such fields and that they agreed before the title changes.
        answered += expected.contains(field->cachedText) && field->value.text == field->cachedText;
        EXPECT_EQ(field->data.size(), 1u);
      }
    EXPECT_EQ(answered, 7);
    // The old title is looked up before the next line overwrites it. The expected text has its
    // backslash doubled, as it is an escape character in formatted text. The fields keep their old
    // stored text here, so the new one has to come from the title.
    expected.replace(expected.indexOf(drawing_->summaryInfo.title), "C:\\\\plans");
    drawing_->summaryInfo.title = "C:\\plans";
    EXPECT_EQ(textsOf(Imported(save(OdDb::kDwg, version))), expected);
  }
}

TEST_F(Driver, FilesOfTheHostsOlderLibraryAreCorrected) {
  // One file serves for the four cases; what differs is the version that the detector reports for
  // it.
  OdDbHeader& header = drawing_->rawHeader();
  header.LUPREC = 1;
  header.DIMDEC = 3;
  header.MEASUREMENT = 0;  // though its unit is the millimetre
  header.PLIMMAX = {297, 210};
  addText("Äîì");
  const QString path = save(OdDb::kDxf, OdDb::kR2000);
  // Version 2.2.0 takes its decimals from LUPREC and its orientation from the limits, 297 by 210.
  // The wrong MEASUREMENT is corrected up to 3.11.2 and believed from 3.11.3 on. Zeros stand for a
  // file that is not from this library, so nothing is changed, not even the code page.
  const struct {
    int major, minor, patch;
    const char *release, *orientation, *text;
    int decimals, measurement;
  } cases[] = {{2, 2, 0, "R24", "Landscape", "Дом", 1, 1},
               {3, 11, 2, "R15", "", "Дом", 3, 1},
               {3, 11, 3, "R15", "", "Дом", 3, 0},
               {0, 0, 0, "R15", "", "Äîì", 3, 0}};
  // The detector is shared by later imports and refers to variables of the loop below, so it must
  // be gone when the test ends.
  const auto restore = qScopeGuard([] { RDxfServices::setDetector({}); });
  for (const auto& c : cases) {
    SCOPED_TRACE(RDwgImporter::getCompVersion(c.major, c.minor, c.patch));
    RDxfServices::setDetector([&](const QString&, RDxfServices& found) {
      found.setVersion(c.major, c.minor, c.patch);
      if (c.major) found.setCodec(QTextCodec::codecForName("CP1251"));
    });
    const Imported imported(path);
    const RDocument& d = imported.document;
    EXPECT_EQ(d.getFileVersion().left(3), c.release);
    EXPECT_EQ(d.getVariable("PageSettings/PageOrientation").toString(), c.orientation);
    EXPECT_EQ(textsOf(imported), QStringList(c.text));
    EXPECT_EQ(d.getKnownVariable(KV::DIMDEC).toInt(), c.decimals);
    EXPECT_EQ(d.getKnownVariable(KV::MEASUREMENT).toInt(), c.measurement);
  }
}

TEST_F(Driver, ThePageOfAnOlderFileIsToldInMillimetres) {
  OdDbHeader& header = drawing_->rawHeader();
  header.INSUNITS = KV::Inch;
  // The limits are in the unit of the drawing: 8.5 inches times 25.4 are 215.9 millimetres. The
  // unit also outweighs the MEASUREMENT of 1, so the document is not metric.
  header.PLIMMAX = {8.5, 11};
  header.DIMZIN = 4;
  header.MEASUREMENT = 1;
  const QString path = save(OdDb::kDxf, OdDb::kR2000);
  const auto restore = qScopeGuard([] { RDxfServices::setDetector({}); });
  RDxfServices::setDetector([](const QString&, RDxfServices& found) {
    found.setVersion(2, 2, 0);
    found.setUseDimzin(true);
    found.setUseDimazin(false);
  });
  const Imported imported(path);
  const RDocument& d = imported.document;
  EXPECT_NEAR(d.getVariable("PageSettings/PaperWidth").toDouble(), 215.9, 1e-9);
  EXPECT_FALSE(d.isMetric());
  // DIMZIN keeps the 4 of the file because its flag is on. The flag of DIMAZIN is off, and 3 is
  // expected in its place.
  EXPECT_EQ(d.getKnownVariable(KV::DIMZIN).toInt(), 4);
  EXPECT_EQ(d.getKnownVariable(KV::DIMAZIN).toInt(), 3);
}

TEST_F(Driver, NoExceptionReachesTheHost) {
  struct Failing : RDwgImporter {
    using RDwgImporter::RDwgImporter;
    // The thrown value is an int, so a handler for std::exception alone would let it through.
    void importObjectP(const QSharedPointer<RObject>&) override { throw 42; }
  };
  RDocument document;
  Messages messages;
  const QString path = save(OdDb::kDxf, OdDb::kR2000);
  // The failure has to be told twice, by the result and by a single message. The last check
  // imports the same file normally, which shows that the file was not the cause.
  EXPECT_FALSE(Failing(document, &messages, nullptr).importFile(path, {}));
  EXPECT_EQ(messages.texts.size(), 1);
  EXPECT_TRUE(Imported(path).ok);
}

TEST(DocumentImport, ExtendedRecordsHoldTextsAndLists) {
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 OBJECTS\n0 DICTIONARY\n5 C\n100 AcDbDictionary\n3 Page/Scale\n350 A1\n3 "
      "Ids\n350 A2\n"
      "0 XRECORD\n5 A1\n100 AcDbXrecord\n280 1\n1000 1:50\n"
      "0 XRECORD\n5 A2\n100 AcDbXrecord\n280 1\n1001 KELMO\n160 7\n160 9\n0 ENDSEC");
  // The key in the dictionary becomes the name of the variable, slash included. A lone string
  // arrives as text and the repeated group 160 as a list, without the application name before it.
  EXPECT_EQ(drawing->document.getVariable("Page/Scale"), QVariant("1:50"));
  EXPECT_EQ(drawing->document.getVariable("Ids").toList(), QVariantList({7, 9}));
}

TEST(DocumentImport, LengthsOfArcsArriveAsTheirPictureWithoutDefinitionPoints) {
  // The same dimension also stands inside the block that is its own picture, so following pictures
  // without a limit would never end.
  const QString dimension =
      "0 ARC_DIMENSION\n100 AcDbEntity\n8 Sizes\n100 AcDbDimension\n2 *D1\n100 AcDbArcDimension\n";
  const auto drawing = Imported::dxf(
      "0 SECTION\n2 BLOCKS\n0 BLOCK\n2 *D1\n0 LINE\n8 0\n11 1\n21 1\n0 POINT\n8 DEFPOINTS\n" +
      dimension + "0 ENDBLK\n0 ENDSEC\n0 SECTION\n2 ENTITIES\n" + dimension + "0 ENDSEC");
  // The line is left alone: the point on DEFPOINTS is dropped whatever the case of the layer's
  // name. Being on layer 0 in the block, the line takes the layer of the dimension.
  ASSERT_EQ(drawing->all<REntity>().size(), 1);
  EXPECT_EQ(drawing->document.getLayerName(drawing->all<RLineEntity>().at(0)->getLayerId()),
            "Sizes");
}

TEST(DocumentImport, TheSheetsOwnViewportTakesTheImportedOne) {
  REQUIRE_SAMPLE(path, "r2018.dwg");
  Imported imported(path);
  RDocument& document = imported.document;
  // The viewports are looked up anew at each call, since the second import may replace the
  // objects. They are the document's own entities and not copies, so changes to their data below
  // reach the document.
  const auto viewports = [&] {
    QList<RViewportEntity*> found;
    for (const RObject::Id block : document.queryAllBlocks())
      for (const RObject::Id id : document.queryBlockEntities(block))
        if (auto* viewport = dynamic_cast<RViewportEntity*>(document.queryEntityDirect(id)))
          found << viewport;
    return found;
  };
  ASSERT_EQ(viewports().size(), 1);
  const RObject::Id id = viewports()[0]->getId();
  viewports()[0]->getData().overall = true;
  // The width is spoiled on purpose, so that its return proves that the second import wrote into
  // this viewport.
  const double width = std::exchange(viewports()[0]->getData().width, -1);
  ASSERT_TRUE(RDwgImporter(document, nullptr, nullptr).importFile(path, {}));
  ASSERT_EQ(viewports().size(), 1);
  // The same id and a count of one show that the existing viewport was filled, not joined or
  // replaced by another.
  EXPECT_EQ(viewports()[0]->getId(), id);
  EXPECT_EQ(viewports()[0]->getData().width, width);
}

}  // namespace
