// Texts and text nodes: their records, what they draw, and how nodes set their lines.
#include <gtest/gtest.h>

#include <QFile>
#include <QGuiApplication>
#include <QTemporaryDir>

#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "kit/graphics/OdTypefaceFont.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Tests texts, text nodes and text styles in a new database to which two TrueType fonts are added.
// Most tests build a text with text(), change it, and look at its measures, at what drawn()
// collects, or at the bytes of recordOf() after readElementRecord() has read them back. The
// parameter chooses between the 2d and the 3d form, and only the TEST_P cases have it, so
// GetParam() must not be called in a TEST_F. Expected widths are worked out from letter widths in
// ems divided by 0.718, which gives them as multiples of the text height.
struct Texts : testing::TestWithParam<bool> {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  Texts() {
    database->initializeNewDatabase(true);
    for (const char* name : {"Arial", "Times"}) {
      const OdDgFontTableRecordPtr font = OdDgFontTableRecord::createObject();
      font->setType(font->kTrueType);
      font->setName(name);
      database->getFontTable(kOdDgForWrite)->add(font);
    }
  }

  OdDgTextPtr text(const OdString& letters, double size = 1, bool is3d = false) {
    const OdDgTextPtr e = odNewInForm<OdDgText>(is3d);
    e->setDatabase(database);
    e->setFontEntryId(1024);
    e->setText(letters);
    e->setLengthMultiplier(size);
    e->setHeightMultiplier(size);
    return e;
  }
};
INSTANTIATE_TEST_SUITE_P(, Texts, testing::Bool(),
                         [](const auto& info) { return info.param ? "3d" : "2d"; });

TEST_P(Texts, SpacingCountsInEveryDirectionAndSize) {
  // Letters are 2 high, so the five stacked letters take 10 and the four gaps the rest. An
  // absolute 0.5 is the gap itself, which gives 12. A fixed width of 3 is the step from letter to
  // letter and leaves a gap of 1, which gives 14. A factor of 2 makes the step 4 and the gap 2,
  // which gives 18.
  for (const auto& [type, value] : {std::pair(OdDgText::kAbsolute, 0.5),
                                    {OdDgText::kFixedWidth, 3.0},
                                    {OdDgText::kFactor, 2.0}}) {
    const OdDgTextPtr e = text("HELLO", 2, GetParam());
    e->setCharacterSpacing(value, type);
    const double gap = type == e->kAbsolute ? value : type == e->kFactor ? 2 : value - 2;
    EXPECT_NEAR(e->measureVerticalText().height, 5 * 2 + 4 * gap, 1e-9) << type;
    const double plain = e->measureText().advance;
    e->setSuperscriptFlag(true);
    // A superscript shrinks its gaps together with its letters, so 0.3 holds for the whole advance
    // under each kind of spacing.
    EXPECT_NEAR(e->measureText().advance, 0.3 * plain, 1e-9) << type;
  }
}

TEST_F(Texts, ASpacingMarkedAsAbsoluteMayBeOfAnotherKindAsWell) {
  // The width of one "n" at height 2, about 1.549. The last case shows that a factor is limited:
  // 100 counts as 4.
  const double n = 2 * 0.556 / 0.718;
  const struct {
    int type;
    double value, step;  // from one letter to the next
  } cases[] = {{OdDgText::kAbsolute, 1.5, n + 1.5},
               {OdDgText::kFixedWidth, 1.5, 1.5},
               {OdDgText::kFactor, 1.5, n * 1.5},
               {OdDgText::kFactor, 100, n * 4}};
  for (const auto& c : cases) {
    const OdDgTextPtr e = text("nn", 2);
    e->setCharacterSpacing(c.value, c.type);
    // Set after the spacing, this flag must not turn a fixed width or a factor into an absolute
    // distance.
    e->setAbsoluteSpacingFlag(true);
    // The advance of three letters less that of two is exactly one step, whatever is added at the
    // ends of a text.
    const double two = e->measureText().advance;
    e->setText("nnn");
    EXPECT_NEAR(e->measureText().advance - two, c.step, 1e-9) << c.type;
  }
}

TEST_F(Texts, CodesOfABigFontAreLettersWhereItIsInstalled) {
  const auto shapeFont = [this](const char* name) {
    const OdDgFontTableRecordPtr font = OdDgFontTableRecord::createObject();
    font->setType(font->kShape);
    font->setName(name);
    database->getFontTable(kOdDgForWrite)->add(font);
    return font->getNumber();
  };
  const uint32_t font = shapeFont("txt");
  const OdDgTextStyleTableRecordPtr style = OdDgTextStyleTableRecord::createObject();
  style->setName("Kanji");
  style->setFontEntryId(font);
  style->setBigFontEntryId(shapeFont("extfont2"));
  database->getTextStyleTable(kOdDgForWrite)->add(style);

  // Two codes of Shift JIS, and a letter that would be a code as well.
  const OdString codes = OdString("A") + QChar(0x93FA) + QChar(0x967B) + "鏡";
  const OdDgTextPtr e = text(codes);
  e->setFontEntryId(font);
  e->setTextStyleId(style->getEntryId());
  const Bytes record = recordOf(*e);
  const auto read = [this](const Bytes& bytes) {
    return OdDgTextPtr(readElementRecord(OdByteReader(bytes), database));
  };
  // While the big font is not found, the codes come back just as they were written.
  EXPECT_EQ(read(record)->getText(), codes);

  QTemporaryDir fonts;
  QFile file(fonts.filePath("extfont2.shx"));
  file.open(QIODevice::WriteOnly);
  file.write("AutoCAD-86 bigfont 1.0\r\n\x1A");
  file.write(
      QByteArray::fromHex("0800 0400 0200 8100 9F00 E000 FC00"  // four entries, two ranges
                          "0000 0500 4D000000 FA93 0300 52000000"
                          "7B96 0300 55000000 BE8B 0300 58000000"));
  // Closed before anything is read, so that the bytes have left the buffer of the file when the
  // font is looked for.
  file.close();
  qputenv("VUR_DG", fonts.path().toLocal8Bit());
  // The same bytes as before now give other letters, because VUR_DG names a folder that holds
  // extfont2.shx. The last letter stays as it is, although its number could be taken for a code.
  const OdDgTextPtr letters = read(record);
  EXPECT_EQ(letters->getText(), "A日本鏡");
  letters->setText(codes);  // these are letters too
  // Letters whose numbers look like codes have to survive writing and reading while the font is
  // installed, which is where they could be mistaken for codes.
  EXPECT_EQ(read(recordOf(*letters))->getText(), codes);
  // The environment belongs to the whole process, so a variable left set would reach the tests
  // that run later.
  qunsetenv("VUR_DG");
}

TEST_F(Texts, InstalledTypefacesGiveTheOutlines) {
  // The platform is chosen when the application is constructed, so this has to come first; without
  // it the test would need a display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  int argc = 1;
  // QGuiApplication keeps references to argc and argv, so they are locals that outlive it. The
  // list ends with a null pointer, as that of main does.
  char name[] = "test", *argv[] = {name, nullptr};
  const QGuiApplication application(argc, argv);
  OdGiTextStyle style;
  style.typeface = "Arial";
  if (!odLoadTypeface(style)) GTEST_SKIP() << "no font is installed";

  const OdDgTextPtr e = text("HH", 2);
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(e->explode(parts), eOk);
  OdGeExtents3d all;
  for (const OdDgElementPtr& part : parts)
    if (OdGeExtents3d box; part->getGeomExtents(box) == eOk) all.addExt(box);
  EXPECT_NEAR(all.min.y, 0, 0.05);
  EXPECT_NEAR(all.max.y, 2, 0.05);
  // The advance includes the blank beside the last letter, which has no outline, so the tolerance
  // is wider here than for the height.
  EXPECT_NEAR(all.max.x, e->measureText().advance, 0.4);
}

TEST_P(Texts, AreReadInTheCodePageOfTheirFontAndStaySo) {
  const OdDgFontTableRecordPtr font = OdDgFontTableRecord::createObject();
  font->setType(font->kShape);
  font->setName("extfont2");
  database->getFontTable(kOdDgForWrite)->add(font);
  const OdDgTextPtr western = text(QString::fromLatin1("\xE0\xFA"), 1, GetParam());
  // The record is written with one font, and then the number of another is put over it. The bytes
  // of the letters stay as they were, so what they mean is decided by the font that the reader
  // finds.
  Bytes record = recordOf(*western);
  OdByteWriter number;
  number.u32(font->getNumber());
  // The font number is the first field behind the header, four bytes long.
  std::copy(number.bytes.begin(), number.bytes.end(),
            record.begin() + western->header().headerEnd());
  const OdDgTextPtr read = readElementRecord(OdByteReader(record), database);
  // The code page is changed after reading, and the text must stay what the page of its font, 932,
  // made of it: the two bytes are one letter.
  read->setCodePage(1251);
  EXPECT_EQ(read->getText(), odDecode(QByteArray("\xE0\xFA"), odCodePageFromWindows(932)));
  EXPECT_EQ(read->getText().size(), 1);
}

TEST_F(Texts, AByteIsALetterInUnicodeToo) {
  const OdDgTextPtr e = text(QString::fromLatin1("1\xE9"));
  e->setCodePage(1252);
  Bytes record = recordOf(*e);
  // The code page as it lies in the record, low byte first. 1252 is 0x04E4 and 1200 is 0x04B0, so
  // replacing the low byte is enough to turn one into the other.
  const uint8_t western[] = {1252 & 0xFF, 1252 >> 8, 0, 0};
  const auto at = std::search(record.begin(), record.end(), std::begin(western), std::end(western));
  ASSERT_NE(at, record.end());
  *at = 1200 & 0xFF;
  // Although the record now names the page of UTF-16, its letters are still single bytes and have
  // to be read as such.
  EXPECT_EQ(OdDgTextPtr(readElementRecord(OdByteReader(record), database))->getText(),
            e->getText());
}

TEST_P(Texts, ExplodeIntoTheirLetters) {
  const OdDgTextPtr e = text("LH", 2, GetParam());
  e->setOrigin({10, 20, 0});
  std::vector<OdDgElementPtr> parts;
  ASSERT_EQ(e->explode(parts), eOk);
  OdGeExtents3d all;
  // The parts are outlines and no longer texts. With the origin at y = 20 and a height of 2 they
  // must fill 20 to 22.
  for (const OdDgElementPtr& part : parts) {
    OdGeExtents3d box;
    EXPECT_FALSE(OdDgText::cast(part));
    EXPECT_EQ(part->getGeomExtents(box), eOk);
    all.addExt(box);
  }
  EXPECT_NEAR(all.min.y, 20, 0.05);
  EXPECT_NEAR(all.max.y, 22, 0.05);
  EXPECT_LE(all.max.x, 10 + e->measureText().width);
}

TEST_P(Texts, NodesKeepTheirColourAndHandOnTheirDefaults) {
  const auto node = odNewInForm<OdDgTextNode>(GetParam());
  node->setColorFlag(true);
  node->setColorIndex(7);
  EXPECT_EQ(node->getColorIndex(), 7u);
  const OdDgTextPtr line = odNewInForm<OdDgText>(GetParam());
  line->setLevelEntryId(5);
  // Added before the defaults are applied, since the node hands its level on to the texts that it
  // has at that moment. The 5 set on the line must give way.
  node->add(line);
  node->applyDatabaseDefaults(database);
  EXPECT_EQ(line->getLevelEntryId(), node->getLevelEntryId());
}

// Gives the fields values that wordsOf reads back and kEverything lists, so the three have to be
// changed together. The z of the origin is set but not read back, as one list serves both the 2d
// and the 3d form.
void setEverything(OdDgTextBase& e) {
  e.setFontEntryId(1025);
  e.setJustification(13);
  e.setLengthMultiplier(2);
  e.setHeightMultiplier(3);
  e.setOrigin({4, 5, 6});
  e.setAxes(OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis));
  e.setCharacterSpacing(0.25, e.kFixedWidth);
  e.setSlant(0.3);
  e.setOffset({0.5, 0.75});
  e.setCodePage(1251);
  e.setBigFont(1024);
  e.setBackground({1, 2, 3}, 4, {0.1, 0.2});
  e.setUnderlineOffset(0.3);
  e.setUnderlineStyle({2, 3, 4});
  e.setOverlineOffset(0.4);
  e.setOverlineStyle({3, 4, 5});
  e.setExtLength(7);
  e.setLineSpacingType(3);
  e.setBoldFlag(true);
  e.setBackwardsFlag(true);
  e.setColorFlag(true);
}

// What a record holds, in words, so that a field that neither writing nor reading knows is missed.
QStringList wordsOf(const OdDgTextBase& e) {
  int spacing = 0;
  // Structures are sampled by one member each, and the rotation by one entry of its matrix, the
  // sine of the angle.
  const double numbers[] = {double(e.getFontEntryId()),
                            double(e.getJustification()),
                            e.getLengthMultiplier(),
                            e.getHeightMultiplier(),
                            e.getOrigin().x,
                            e.getOrigin().y,
                            e.getAxes()(1, 0),
                            e.getCharacterSpacing(&spacing),
                            double(spacing),
                            e.getSlant(),
                            e.getOffset().x,
                            e.getOffset().y,
                            double(e.getCodePage()),
                            double(e.getBigFont()),
                            double(e.getBackgroundBorder().color),
                            double(e.getBackgroundFillColor()),
                            e.getBackgroundPadding().y,
                            e.getUnderlineOffset(),
                            double(e.getUnderlineStyle().lineStyle),
                            e.getOverlineOffset(),
                            double(e.getOverlineStyle().lineWeight),
                            e.getExtLength(),
                            double(e.getLineSpacingType()),
                            double(e.getBoldFlag() && e.getBackwardsFlag()),
                            double(e.getBackwardsOverride())};
  QStringList words;
  // Twelve digits are enough to tell the values apart and leave out the rounding that scaling and
  // storing bring in.
  for (double n : numbers) words << OdString::number(n, 'g', 12);
  return words;
}
// In the order of the numbers in wordsOf: 0.479425538604 is the sine of 0.5, the 2 behind 0.25 is
// the kind of spacing, and the 3 behind 1024 is the border colour, the last member of {1, 2, 3}.
// The final 1 is an override that setEverything does not set itself; it has to follow from the
// flags.
const QStringList kEverything = {"1025", "13", "2",   "3",   "4",    "5",    "0.479425538604",
                                 "0.25", "2",  "0.3", "0.5", "0.75", "1251", "1024",
                                 "3",    "4",  "0.2", "0.3", "2",    "0.4",  "4",
                                 "7",    "3",  "1",   "1"};

TEST_P(Texts, SurviveRecordsFormsFilesUndoAndCopies) {
  const OdDgTextPtr single = text("Größe ±", 1, GetParam());
  setEverything(*single);
  // Set after the multipliers, and as numbers whose product, 132, is what check expects.
  single->setTextWidth(11);
  single->setTextHeight(12);
  single->addEnterDataField({2, 3, 4});
  single->setEndOfParagraph(true);
  const OdSmartPtr<OdDgTextNode> node = odNewInForm<OdDgTextNode>(GetParam());
  node->setDatabase(database);
  setEverything(*node);
  node->setTextNodeNumber(17);
  node->setMaxLength(80);
  node->setLineSpacing(1.5);
  // The node gets a copy, so that the original stays free to be added to the model by itself
  // further down.
  node->add(OdDgElementPtr(single->clone()));
  node->add(text("second", 1, GetParam()));

  // Serves texts and nodes alike: the fields they share are compared first, then those of the
  // class that the element turns out to be. The sum for a node is 17 + 80 + 1.5.
  const auto check = [&](const OdDgElement& e) {
    SCOPED_TRACE(qPrintable(e.isA()->name()));
    const auto& letters = static_cast<const OdDgTextBase&>(e);
    EXPECT_EQ(wordsOf(letters), kEverything);
    if (e.isKindOf(OdDgText::rxClass())) {
      const auto& t = static_cast<const OdDgText&>(e);
      EXPECT_EQ(t.getText(), "Größe ±");
      EXPECT_EQ(t.getTextWidth() * t.getTextHeight(), 132);
      EXPECT_TRUE(t.isEndOfParagraph());
      ASSERT_EQ(t.getEnterDataFieldCount(), 1);
      EXPECT_EQ(t.getEnterDataField(0).justification, 4);
    } else {
      const auto& n = static_cast<const OdDgTextNode&>(e);
      EXPECT_EQ(n.getTextNodeNumber() + n.getMaxLength() + n.getLineSpacing(), 98.5);
      ASSERT_EQ(n.components()->ids().size(), 2u);
      EXPECT_EQ(n.components()->ids()[1].open<OdDgText>()->getText(), "second");
    }
  };
  check(*single);
  // The temporary pointer lives until the end of the full expression, so the copy exists for as
  // long as check looks at it.
  check(static_cast<OdDgElement&>(*OdRxObjectPtr(node->clone())));
  for (OdDgElement* e : {static_cast<OdDgElement*>(single), static_cast<OdDgElement*>(node)}) {
    const Bytes record = recordOf(*e);
    const int fields = int(e->header().fieldsEnd() - e->header().headerEnd());
    // The fixed fields of the 3d form are 32 bytes longer than those of the 2d form, for texts
    // (118 and 86) and for nodes (96 and 64).
    EXPECT_EQ(fields, e == node ? (GetParam() ? 96 : 64) : (GetParam() ? 118 : 86));
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), database);
    EXPECT_EQ(again->isA(), e->isA());
    // A node is compared by its class alone here, because check would also ask for its two texts,
    // and the record is that of the node by itself.
    if (e == single) check(*again);
    const OdDgElementPtr other = e->convertTo(!GetParam());
    EXPECT_NE(other->isA(), e->isA());
    check(*other);
  }

  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  // Added before the transaction starts, so that aborting it takes back the changes and not the
  // elements.
  const OdDgElementId ids[] = {model->addElement(single), model->addElement(node)};
  database->startTransaction();
  for (OdDgElementId id : ids) {
    const OdDgElementPtr e = id.openElement(kOdDgForWrite);
    e->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(3)));
    static_cast<OdDgTextBase&>(*e).setBoldFlag(false);
  }
  // A text inside a node is changed through its own id, so undoing has to reach the components as
  // well as the elements of the model.
  node->components()->ids()[1].open<OdDgText>(kOdDgForWrite)->setText("changed");
  database->abortTransaction();
  for (OdDgElementId id : ids) check(*id.openElement());

  QTemporaryDir folder;
  database->writeFile(folder.filePath("texts.dgn"));
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(folder.filePath("texts.dgn"));
  const auto model2 = again->getActiveModelId().open<OdDgModel>();
  // The texts of the node are not counted as elements of the model: one text and one node make
  // two.
  ASSERT_EQ(model2->graphicElements().size(), 2u);
  for (OdDgElementId id : model2->graphicElements()) check(*id.openElement());
}

TEST_F(Texts, LettersAreStoredAsTheirFontWants) {
  // The font and the letters decide the form together. Font 1024 puts a mark of two bytes before
  // two-byte letters, and 1, 0 after that mark where single bytes will do. Font 1 has bare bytes,
  // or another mark before two-byte letters. The last two cases would be misread in the usual
  // form: the letters FF FE look like a mark, and a first letter of 1 looks like the sign for
  // single bytes. Both are therefore stored in two bytes behind the other mark.
  const struct {
    uint32_t font;
    OdString text;
    Bytes stored;
  } cases[] = {
      {1024, "AB", {0xFF, 0xFE, 1, 0, 'A', 'B'}},
      {1024, "", {0xFF, 0xFE, 1, 0}},
      {1024, OdString::fromUtf8("\u0416"), {0xFF, 0xFE, 0x16, 4}},
      {1, OdString::fromUtf8("\u00E9"), {0xE9}},
      {1, OdString::fromUtf8("A\u0416"), {0xFF, 0xFD, 'A', 0, 0x16, 4}},
      {1,
       OdString::fromUtf8("\u00FF\u00FE"
                          "A"),
       {0xFF, 0xFD, 0xFF, 0, 0xFE, 0, 'A', 0}},
      {1024, OdString(QChar(1)) + OdString::fromUtf8("\u0416"), {0xFF, 0xFD, 1, 0, 0x16, 4}},
  };
  for (const auto& c : cases) {
    const OdDgTextPtr e = text(c.text);
    e->setFontEntryId(c.font);
    const Bytes record = recordOf(*e);
    // In the 2d form that text() makes by default, the letters begin 66 bytes behind the header.
    const size_t at = size_t(e->header().headerEnd()) + 66;
    EXPECT_EQ(Bytes(record.begin() + long(at), record.begin() + long(at + c.stored.size())),
              c.stored);
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), database);
    EXPECT_EQ(static_cast<OdDgText&>(*again).getText(), c.text);
  }

  // The same letters in the other alphabet, and one that is too long for any record.
  const OdDgTextPtr e = text(OdString::fromUtf8("\u00C6"));
  // This page has no such letter; in it the byte C6 is the Cyrillic U+0416. The letter must
  // therefore be stored by its Unicode number to come back unchanged.
  e->setCodePage(1251);
  EXPECT_EQ(recordOf(*e)[e->header().headerEnd() + 66 + 1], 0xFE);
  EXPECT_EQ(
      static_cast<OdDgText&>(*readElementRecord(OdByteReader(recordOf(*e)), database)).getText(),
      e->getText());
  // A text that is too long is cut and not refused: of 70000 letters 32766 come back.
  e->setText(OdString(70000, QChar('x')));
  EXPECT_EQ(static_cast<OdDgText&>(*readElementRecord(OdByteReader(recordOf(*e)), database))
                .getText()
                .size(),
            32766);
}

TEST_F(Texts, AreDrawnWithTheirLinesAndBoxes) {
  const OdDgTextPtr e = text("AB", 2);  // 1334 thousandths of an em wide
  const double width = 2 * 1.334 / 0.718;
  e->setOrigin({10, 20, 0});
  e->setUnderlineOffset(0.5);
  e->setOverlineOffset(0.25);
  e->setBackground({0, 1, 2}, 5, {1, 0.5});
  std::vector<Drawn> all = drawn(*e, database);
  // In the order of drawing: the box, the underline, the overline and the letters, so that the box
  // does not cover the rest. The padding of 1 and 0.5 widens the box to x = 9 and y = 19.5 to
  // 22.5; the lines lie 0.5 below the origin and 0.25 above the height of 2.
  ASSERT_EQ(all.size(), 4u);
  EXPECT_TRUE(isNear(
      all[0].points,
      {{9, 19.5, 0}, {11 + width, 19.5, 0}, {11 + width, 22.5, 0}, {9, 22.5, 0}, {9, 19.5, 0}}));
  EXPECT_EQ(all[0].traits.color.value() & 255, 2u);
  EXPECT_EQ(all[0].traits.secondaryColor.value() & 255, 5u);
  EXPECT_TRUE(isNear(all[1].points, {{10, 19.5, 0}, {10 + width, 19.5, 0}}));
  EXPECT_TRUE(isNear(all[2].points, {{10, 22.25, 0}, {10 + width, 22.25, 0}}));
  // The second point gives the direction, one unit along the text.
  EXPECT_TRUE(isNear(all[3].points, {{10, 20, 0}, {11, 20, 0}}));
  EXPECT_EQ(all[3].text, "AB");
  EXPECT_EQ(all[3].style.typeface, "Arial");
  EXPECT_EQ(all[3].style.textSize, 2);

  // Mirrored at the Y axis it keeps its direction, and its lines go the other way.
  e->transformBy(OdGeMatrix3d::mirroring({10, 0, 0}, OdGeVector3d::kXAxis));
  all = drawn(*e, database);
  EXPECT_NEAR(OdDgText2dPtr(e)->getRotation(), 0, 1e-12);
  EXPECT_TRUE(e->getBackwardsFlag());
  EXPECT_TRUE(isNear(all[1].points, {{10, 19.5, 0}, {10 - width, 19.5, 0}}));
  EXPECT_TRUE(all[3].style.backwards);
  OdGeExtents3d box;
  EXPECT_EQ(e->getGeomExtents(box), eOk);
  // The text now runs to the left of x = 10, so on the right just the padding of 1 is left.
  EXPECT_TRUE(box.max.isEqualTo({11, 22.5, 0}));

  e->setSuperscriptFlag(true);
  all = drawn(*e, database);
  // The letters shrink to 0.3 of their height, 0.6, and their baseline rises by 1.5 from y = 20.
  EXPECT_TRUE(isNear(all.back().points, {{10, 21.5, 0}, {11, 21.5, 0}}));
  EXPECT_DOUBLE_EQ(all.back().style.textSize, 0.6);

  // Texts that face the viewer are drawn as well.
  e->setFacesViewer(true);
  EXPECT_EQ(drawn(*e, database).size(), 4u);
  e->setHeightMultiplier(0);
  // Without a height nothing is drawn, not even the box and the lines.
  EXPECT_TRUE(drawn(*e, database).empty());
}

TEST_P(Texts, ArePlacedByTheirJustification) {
  constexpr double kDepth = -0.207 / 0.718;  // of a typeface
  const struct {
    int code;
    double x, y;  // of the point that it names, in widths and heights
  } cases[] = {{0, 0, 1},         {4, 0, 0.5},     {2, 0, 0},    {6, 0.5, 1}, {7, 0.5, 0.5},
               {8, 0.5, 0},       {12, 1, 1},      {10, 1, 0.5}, {14, 1, 0},  {16, 0, kDepth},
               {20, 0.5, kDepth}, {24, 1, kDepth}, {15, 0, 0}};
  // Turned by a quarter, the width of 8 runs along Y and the height of 2 along negative X. For
  // code 6, half the width and the whole height, a position of (1, 1) gives the origin (1 + 2, 1 -
  // 4).
  const OdDgTextPtr e = text("ab", 2, GetParam());
  e->setTextWidth(8);
  e->setAxes(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  for (const auto& c : cases) {
    e->setJustification(uint32_t(c.code));
    e->setPosition({1, 1, 0});
    EXPECT_TRUE(e->getOrigin().isEqualTo({1 + 2 * c.y, 1 - 8 * c.x, 0})) << c.code;
    EXPECT_TRUE(e->getPosition().isEqualTo({1, 1, 0}));
  }
  e->setJustification(16);
  e->setFontEntryId(1);  // of resource fonts nothing is known
  // Below a baseline a resource font is taken to reach 0.3 of the height, not the 0.207 / 0.718 of
  // a typeface. Downwards is positive X here because of the rotation.
  EXPECT_TRUE(e->getPosition().isEqualTo(e->getOrigin() + OdGeVector3d(2 * 0.3, 0, 0)));

  // A column hangs from its position, whatever the side.
  e->setVerticalFlag(true);
  for (const uint32_t code : {0, 6, 12}) {
    e->setJustification(code);
    EXPECT_TRUE(e->getPosition().isEqualTo(e->getOrigin())) << code;
  }
}

TEST_F(Texts, LaidFlatTheyStandWhereTheyStood) {
  const OdDgTextPtr e = text("ab", 2, true);
  e->transformBy(OdGeMatrix3d::rotation(kPi, OdGeVector3d::kXAxis));  // seen from below
  const OdDgElementPtr flat = e->convertTo2d();
  // Turned over about X, the text covers y from 0 down to -2, so laid flat its origin has to move
  // to the lower edge to keep it in that place.
  EXPECT_TRUE(static_cast<OdDgText&>(*flat).getOrigin().isEqualTo({0, -2, 0}));
  e->setAxes(OdGeMatrix3d::rotation(kPi / 3, OdGeVector3d::kXAxis));
  // Tilted by 60 degrees, a height of 2 appears as 2 * cos 60 = 1 from above. The conversion works
  // on a copy, so the original keeps its 2.
  EXPECT_NEAR(static_cast<OdDgText&>(*e->convertTo2d()).getHeightMultiplier(), 1, 1e-12);
  EXPECT_NEAR(e->getHeightMultiplier(), 2, 1e-12);
}

// --- text nodes

using Code = OdDgTextWhiteSpaceLinkage::Code;

TEST_F(Texts, NodesSetTheirLines) {
  // One text of a node, with the white space that follows it and the origin that the layout must
  // give it.
  struct Text {
    const char* letters;
    std::vector<Code> after;
    double x, y;  // where it comes to lie
  };
  const auto kTab = Code::kTab;
  const auto kLine = Code::kLineBreak;
  const auto kParagraph = Code::kParagraph;
  // Letters "n" are as wide as a quarter of the tab distance: 0.556 / 0.718 of their height.
  const double n = 0.556 / 0.718, descent = 0.207 / 0.718;
  // With a spacing of 0 the next line is the descent and the height of 1 lower, so it lies at -2 -
  // descent. Any other spacing is added to the height: 1.5 makes 2.5, and two breaks lead from -1
  // to -6. Type 2 counts from baseline to baseline, so 5 also leads to -6. Type 3 keeps at least 4
  // / 3, which gives -2 - 1 / 3.
  const struct {
    const char* name;
    std::vector<Text> texts;
    int justification = 0, spacingType = 0;
    // At a width of 3, "nnn" and "nn" do not share a line, as five letters take about 3.87. A
    // length of 5 likewise parts three letters from three.
    double spacing = 0, maxWidth = 0;
    int maxLength = 0;
    OdGePoint2d size;
    // The first indent counts after a paragraph, the second where a line was wrapped. With a stop
    // at 6, two tabs lead to 6 and then to 8, the next multiple of the plain tab distance of 4.
    std::vector<double> indents = {};  // first, second, tab stops
  } cases[] = {
      {"one", {{"n", {}, 0, -1}}, 0, 0, 0, 0, 0, {n, 1}},
      {"one from below", {{"n", {}, 0, 0}}, 2, 0, 0, 0, 0, {n, 1}},
      {"on one line", {{"n", {}, 0, -1}, {"nn", {}, n, -1}}, 0, 0, 0, 0, 0, {3 * n, 1}},
      {"line break",
       {{"n", {kLine}, 0, -1}, {"n", {}, 0, -2 - descent}},
       0,
       0,
       0,
       0,
       0,
       {n, 2 + descent}},
      {"two breaks",
       {{"n", {kLine, kParagraph}, 0, -1}, {"n", {}, 0, -6}},
       0,
       0,
       1.5,
       0,
       0,
       {n, 6}},
      {"from line top", {{"n", {kLine}, 0, -1}, {"n", {}, 0, -6}}, 0, 2, 5, 0, 0, {n, 6}},
      {"at least",
       {{"n", {kLine}, 0, -1}, {"n", {}, 0, -2 - 1 / 3.0}},
       0,
       3,
       0,
       0,
       0,
       {n, 7 / 3.0}},
      {"too wide", {{"nnn", {}, 0, -1}, {"nn", {}, 0, -3}}, 0, 0, 1, 3, 0, {3 * n, 3}},
      {"too long", {{"nnn", {}, 0, -1}, {"nnn", {}, 0, -3}}, 0, 0, 1, 0, 5, {3 * n, 3}},
      {"tab", {{"n", {kTab}, 0, -1}, {"n", {}, 4, -1}}, 0, 0, 0, 0, 0, {4 + n, 1}},
      {"tab stops",
       {{"n", {kTab, kTab}, 0, -1}, {"n", {}, 8, -1}},
       0,
       0,
       0,
       0,
       0,
       {8 + n, 1},
       {0, 0, 6}},
      {"centred", {{"nn", {kLine}, -n, 0.5}, {"n", {}, -n / 2, -1.5}}, 7, 0, 1, 0, 0, {2 * n, 3}},
      {"right", {{"nn", {kLine}, -2 * n, 2}, {"n", {}, -n, 0}}, 14, 0, 1, 0, 0, {2 * n, 3}},
      {"hanging indent",
       {{"nn", {kParagraph}, 0, -1}, {"nn", {}, 0, -3}, {"nn", {}, 0.5, -5}},
       0,
       0,
       1,
       3,
       0,
       {0.5 + 2 * n, 5},
       {0, 0.5}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto node = OdDgTextNode2d::createObject();
    node->setDatabase(database);
    node->setLengthMultiplier(1);
    node->setHeightMultiplier(1);
    node->setLineSpacingType(c.spacingType);
    node->setLineSpacing(c.spacing);
    node->setMaxLength(uint16_t(c.maxLength));
    // Cases without indents get no linkage at all, so they also cover a node that has none.
    if (!c.indents.empty()) {
      OdDgTextIndentationLinkage indents;
      indents.setFirstIndent(c.indents[0]);
      indents.setSecondIndent(c.indents[1]);
      for (size_t i = 2; i < c.indents.size(); ++i) indents.appendTabStop(c.indents[i]);
      node->addLinkage(&indents);
    }
    // Kept beside the node, because the layout moves the texts themselves and their origins are
    // read afterwards.
    std::vector<OdDgTextPtr> texts;
    for (const Text& t : c.texts) {
      texts.push_back(text(t.letters));
      OdDgTextWhiteSpaceLinkage after;
      for (auto code : t.after) after.append(code);
      // A text that nothing follows gets no linkage, so the next one continues on its line.
      if (!t.after.empty()) texts.back()->addLinkage(&after);
      node->add(texts.back());
    }
    const OdDgTextNode::Block block = node->layoutLines(c.justification, c.maxWidth);
    EXPECT_NEAR(block.width, c.size.x, 1e-9);
    EXPECT_NEAR(block.height, c.size.y, 1e-9);
    for (size_t i = 0; i < texts.size(); ++i) {
      EXPECT_NEAR(texts[i]->getOrigin().x, c.texts[i].x, 1e-9) << i;
      EXPECT_NEAR(texts[i]->getOrigin().y, c.texts[i].y, 1e-9) << i;
    }
    if (texts.size() == 1) {
      EXPECT_NEAR(node->getChildTextExtents().width, n, 1e-9);
    }
  }
}

TEST_F(Texts, NodesStackFractionsAndColumns) {
  const auto node = OdDgTextNode3d::createObject();
  node->setDatabase(database);
  node->setLengthMultiplier(1);
  node->setHeightMultiplier(1);
  const OdDgTextPtr above = text("n", 1, true), below = text("nnn", 1, true),
                    next = text("n", 1, true);
  above->setFractionSection(OdDgText::kNumerator);
  below->setFractionSection(OdDgText::kDenominator);
  for (const OdDgTextPtr& t : {above, below, next}) node->add(t);
  const double n = 0.556 / 0.718;
  // A third of the height separates the parts, so the upper baseline is at 1 + 1 / 3. The
  // numerator is centred over the wider denominator: (3n - n) / 2 = n.
  EXPECT_NEAR(node->layoutLines(2).height, 1 + 4 / 3.0, 1e-9);
  EXPECT_TRUE(above->getOrigin().isEqualTo({n, 4 / 3.0, 0}, 1e-9));
  EXPECT_TRUE(below->getOrigin().isEqualTo({0, 0, 0}, 1e-9));

  // Three pieces of one column: one letter, then three, then one.
  const OdDgTextNode::Block column = node->layoutVerticalLines(0);
  EXPECT_NEAR(column.width, n, 1e-9);
  EXPECT_NEAR(column.height, 5, 1e-9);
  EXPECT_TRUE(below->getOrigin().isEqualTo({0, -1, 0}, 1e-9));
  EXPECT_TRUE(next->getOrigin().isEqualTo({0, -4, 0}, 1e-9));
  node->setLineSpacing(2);
  // With at most 3 in height, one letter and three no longer fit into one column, so each piece
  // gets its own: three widths and two gaps of 2. Aligned at the bottom, the middle column starts
  // at 3 and the last at 1.
  EXPECT_NEAR(node->layoutVerticalLines(2, 3).width, 2 * n + 2 + (n + 2), 1e-9);
  EXPECT_TRUE(below->getOrigin().isEqualTo({n + 2, 3, 0}, 1e-9));
  EXPECT_TRUE(next->getOrigin().isEqualTo({2 * n + 4, 1, 0}, 1e-9));
}

TEST_F(Texts, NodesAreDrawnAsTheirTexts) {
  const auto node = OdDgTextNode2d::createObject();
  node->setDatabase(database);
  node->add(text("a"));
  node->add(text("b"));
  // The node draws nothing of its own, and exploding it gives its texts and not their outlines.
  EXPECT_EQ(drawn(*node, database).size(), 2u);
  std::vector<OdDgElementPtr> parts;
  EXPECT_EQ(node->explode(parts), eOk);
  EXPECT_EQ(parts.size(), 2u);
}

// --- text styles

TEST_F(Texts, StylesTakeFromTheirParents) {
  const auto add = [this](const char* name, uint32_t parent) {
    const OdDgTextStyleTableRecordPtr style = OdDgTextStyleTableRecord::createObject();
    style->setName(name);
    style->setFontEntryId(1024);
    style->setParentTextStyleEntryId(parent);
    database->getTextStyleTable(kOdDgForWrite)->add(style);
    return style;
  };
  // Parents are named by entry number, so the order counts: the first style is 1 and the second 2.
  // Declarators are initialized from left to right, so each parent exists before its child is
  // added.
  const auto oldest = add("oldest", 0), middle = add("middle", 1), youngest = add("youngest", 2);
  oldest->setWidth(3000);
  oldest->setHeight(4000);
  middle->setHeight(5000);
  youngest->setSlant(0.25);
  oldest->setUnderline(true);
  EXPECT_EQ(youngest->getWidth(), 3000);
  // The nearest ancestor with a value wins: 5000 of the middle style hides the 4000 of the oldest,
  // while the width comes from two levels up.
  EXPECT_EQ(youngest->getHeight(), 5000);
  EXPECT_EQ(youngest->getSettings().height, 5000);
  // getUnderline() tells what the style sets itself, getSettings() what results together with its
  // parents.
  EXPECT_FALSE(youngest->getUnderline());
  EXPECT_TRUE(youngest->getSettings().textFlags & TextStyleData::kUnderline);
  EXPECT_TRUE(youngest->getItalic());
  // A loop of parents would leave the search for a value without an end, so it is refused, as is a
  // parent that does not exist.
  EXPECT_THROW(oldest->setParentTextStyleEntryId(3), OdError);  // its own grandchild
  EXPECT_THROW(add("orphan", 99), OdError);

  const Bytes record = recordOf(*youngest);
  EXPECT_EQ(record.size() % 8, 0u);
  const OdDgElementPtr again = readElementRecord(OdByteReader(record), database);
  EXPECT_EQ(static_cast<OdDgTextStyleTableRecord&>(*again).getName(), "youngest");
  // The height is not the style's own, so it shows that the tie to the parent survives the record.
  EXPECT_EQ(static_cast<OdDgTextStyleTableRecord&>(*again).getSettings().height, 5000);

  const OdGiTextStyle style = youngest->getGiTextStyle();
  EXPECT_EQ(style.typeface, "Arial");
  EXPECT_EQ(style.textSize, 5000);
  // The width as a share of the height: 3000 / 5000.
  EXPECT_DOUBLE_EQ(style.widthFactor, 0.6);
  EXPECT_EQ(style.obliquingAngle, 0.25);

  // Texts measure them in the units of their model.
  const OdDgTextPtr e = text("ab");
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  const double unit = model->convertUORsToWorkingUnits(1);
  // Added before the style is applied, as the model supplies the unit in which the height of the
  // style is converted.
  model->addElement(e);
  ASSERT_TRUE(e->applyTextStyle(youngest->elementId()));
  EXPECT_NEAR(e->getHeightMultiplier(), 5000 * unit, 1e-9);
  EXPECT_TRUE(e->getUnderlineFlag() && e->getSlantFlag());
  // What the text takes from its style is no override, even though text() had set a font; the
  // height is nevertheless marked as one.
  EXPECT_FALSE(e->getUnderlineOverride() || e->getFontOverride() || e->getSlantOverride());
  EXPECT_TRUE(e->getHeightMultiplierOverride());
  // Applying converts the height for the text and must leave the style itself in its own units.
  EXPECT_EQ(youngest->getHeight(), 5000);
  EXPECT_TRUE(e->applyTextStyle({}));  // the settings for new texts
  EXPECT_FALSE(e->getUnderlineFlag());
}

}  // namespace
