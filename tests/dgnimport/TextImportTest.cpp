// Texts of designs in drawings.
#include <QDir>
#include <QGuiApplication>

#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdExDgnHostAppServices.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/graphics/OdGiTextStyle.h"
#include "tests/dgn/symbology/FontResources.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

// Puts two TrueType fonts into the design's table before a test runs. Their order counts: Arial
// comes first and gets the number 1024, Times gets 1025, and the tests name the fonts by these
// numbers.
class TextImport : public DgnImport {
 protected:
  TextImport() {
    for (const char* name : {"Arial", "Times"}) {
      const auto font = OdDgFontTableRecord::createObject();
      font->setType(font->kTrueType);
      font->setName(name);
      design->getFontTable(kOdDgForWrite)->add(font);
    }
  }
  // Makes an element that knows its design but isn't in the model yet, so a test can go on
  // changing it before addElement. Letters are half as wide as they are high, which is why a width
  // factor of 0.5 and the code \W0.500000 turn up in the expected results.
  template <class T>
  OdSmartPtr<T> make(double height) {
    const auto e = odNew<T>();
    e->setDatabase(design);
    e->setLevelEntryId(kDgDefaultLevel);
    e->setFontEntryId(1024);
    e->setHeightMultiplier(height);
    e->setLengthMultiplier(height / 2);
    return e;
  }
  OdDgText3dPtr text(const OdString& letters, double height) {
    const auto e = make<OdDgText3d>(height);
    e->setText(letters);
    return e;
  }
};

TEST_F(TextImport, TextsStandWhereTheyStood) {
  const auto style = OdDgTextStyleTableRecord::createObject();
  style->setName("Notes");
  style->setFontEntryId(1025);
  style->setHeight(2000);  // UORs
  style->setUnderline(true);
  design->getTextStyleTable(kOdDgForWrite)->add(style);

  const auto turned = text("{a\\b}", 3);
  turned->setJustification(13);  // right, middle
  turned->setAxes(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  turned->setSlant(kPi / 12);
  turned->setSlantFlag(true);
  turned->setPosition({10, 20, 5});
  model->addElement(turned);
  const auto noted = text("see", 1);
  // The style is underlined and the text doesn't override that, so the letters are expected with
  // the code %%u before them. Font 1025 is the style's own font too, so the text can use "Notes"
  // itself and needs no style for another font.
  noted->setTextStyleId(style->getEntryId());
  noted->setFontEntryId(1025);
  noted->setUnderlineOverride(false);
  model->addElement(noted);
  const auto flat = make<OdDgText2d>(1);
  flat->setText("gnol");
  flat->setBackwardsFlag(true);
  model->addElement(flat);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const auto texts = all<OdDbText>();
  ASSERT_EQ(texts.size(), 3u);
  EXPECT_EQ(texts[0]->textString(), "{a\\b}") << "there are no codes in such texts";
  EXPECT_EQ(texts[0]->horizontalMode(), OdDb::kTextRight);
  EXPECT_EQ(texts[0]->verticalMode(), OdDb::kTextVertMid);
  // A right, middle text is placed by its alignment point, so that is the one to compare with
  // setPosition.
  EXPECT_TRUE(texts[0]->alignmentPoint().isEqualTo({10, 20, 5}, 1e-6));
  EXPECT_NEAR(texts[0]->rotation(), kPi / 2, 1e-9);
  EXPECT_NEAR(texts[0]->height(), 3, 1e-9);
  EXPECT_NEAR(texts[0]->widthFactor(), 0.5, 1e-9);
  EXPECT_NEAR(texts[0]->oblique(), kPi / 12, 1e-9);
  const auto* own = texts[0]->textStyle().get<OdDbTextStyleTableRecord>();
  // This text names no style of the design, so it gets one that is called after its font. A size
  // of 0 leaves the height to the texts that use the style.
  EXPECT_EQ(own->getName(), "Style-Arial");
  EXPECT_EQ(own->font().typeface, "Arial");
  EXPECT_EQ(own->textSize(), 0);

  const auto* notes = texts[1]->textStyle().get<OdDbTextStyleTableRecord>();
  EXPECT_EQ(notes->getName(), "Notes");
  EXPECT_EQ(notes->font().typeface, "Times");
  EXPECT_EQ(texts[1]->textString(), "%%usee");
  EXPECT_TRUE(texts[2]->isMirroredInX());
}

TEST_F(TextImport, BoldAndItalicTextsStaySo) {
  for (const auto& [bold, italic] : {std::pair(false, false), {true, false}, {true, true}}) {
    const auto title = text("TITLE", 2);
    title->setBoldFlag(bold);
    // No angle goes with the flag here, and the slant is expected as the italic face of the font.
    // With an angle of 15 degrees, as in TextsStandWhereTheyStood, it comes out as the obliqueness
    // of the text.
    title->setSlantFlag(italic);
    model->addElement(title);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<std::pair<bool, bool>> looks;
  for (const OdDbText* title : all<OdDbText>()) {
    // The look is kept in the text style, so three looks of one typeface need three styles.
    const auto font = title->textStyle().get<OdDbTextStyleTableRecord>()->font();
    EXPECT_EQ(font.typeface, "Arial");
    looks.emplace_back(font.bold, font.italic);
  }
  EXPECT_THAT(looks, testing::ElementsAre(std::pair(false, false), std::pair(true, false),
                                          std::pair(true, true)));
}

// A resource font that isn't at hand: its texts keep their length, and its own letters are read.
TEST_F(TextImport, TextsInUnknownFontsKeepTheirLengthAndTheirLetters) {
  // Font 3 has its own signs at some codes: U+201A becomes a quarter and the caret a degree sign,
  // while 3/8 and 3/16 are spelled out. After a digit the spelled fraction gets a blank, so 2 and
  // U+2026 give "2 3/8" and not "23/8". The last case puts two of these codes in Arial, where they
  // must stay as they are.
  const struct {
    const char16_t* letters;
    uint32_t font;
    const char* shown;
  } cases[] = {{u"2\u201A\"", 3, "2\u00BC\""},
               {u"\u0081 2\u2026", 3, "\u00BD 2 3/8"},
               {u"\u2030", 3, "3/16"},
               {u"S67^53'W", 3, "S67\u00B053'W"},
               {u"2\u201A^", 1024, "2\u201A^"}};
  for (const auto& c : cases) {
    const auto e = text(OdString::fromUtf16(c.letters), 2);
    e->setFontEntryId(c.font);
    e->setTextWidth(20);
    model->addElement(e);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbText>();
  ASSERT_EQ(texts.size(), std::size(cases));
  for (size_t i = 0; i < texts.size(); ++i) {
    EXPECT_EQ(texts[i]->textString(), cases[i].shown);
    // A single letter isn't stretched, nor is a text in Arial. For these the check turns round:
    // the right edge must lie at least 2 away from 20, so a text stretched by mistake fails too.
    const bool isStretched = cases[i].font == 3 && OdString::fromUtf16(cases[i].letters).size() > 1;
    OdGeExtents3d box;
    texts[i]->getGeomExtents(box);
    EXPECT_EQ(std::fabs(box.max.x - 20) < 2, isStretched) << cases[i].shown << ": " << box.max.x;
  }
}

// In the designs' own fonts, blanks are as wide as letters.
TEST_F(TextImport, BlanksAtTheEndMakeNoLettersWider) {
  // Both come to 2 for each character: 7 letters in 14, and 7 letters with 5 blanks in 24. If the
  // blanks were taken as narrower than that, the letters of the second text would come out wider.
  for (const auto& [letters, width] : {std::pair("WORKMAN", 14), {"WORKMAN     ", 24}}) {
    const auto e = text(letters, 2);
    e->setFontEntryId(3);
    e->setTextWidth(width);
    model->addElement(e);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbText>();
  EXPECT_NEAR(texts.at(0)->widthFactor(), texts.at(1)->widthFactor(), 1e-6);
}

TEST_F(TextImport, SpacedTextsKeepTheirLength) {
  const double plain = OdFont::textExtents("LITTLE LAKE", 2).max.x / 2;  // half as wide as high
  const double last = OdFont::textExtents("E", 2).max.x / 2;
  // Eleven characters have ten gaps. An absolute spacing is added in each gap, so 0.5 makes the
  // text 5 longer; a fixed one is the step from one character to the next, so 3 gives 30 and the
  // width of the last letter. A spacing of 1e9 contradicts the width set with it, and the width is
  // expected to win.
  const struct {
    double spacing, length;
    bool isFixed;
    uint32_t font = 127;
  } cases[] = {{0.5, plain + 10 * 0.5, false},
               {3, 10 * 3 + last, true},
               {1e9, plain, false},
               {1e9, plain, false, 3}};  // in the design's own font
  for (const auto& c : cases) {
    const auto e = text("LITTLE LAKE", 2);
    e->setCharacterSpacing(c.spacing, c.isFixed ? e->kFixedWidth : e->kAbsolute);
    e->setFontEntryId(c.font);
    e->setTextWidth(c.length);
    model->addElement(e);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbText>();
  for (size_t i = 0; i < std::size(cases); ++i) {
    OdGeExtents3d box;
    texts.at(i)->getGeomExtents(box);
    EXPECT_NEAR(box.max.x, cases[i].length, 1e-3) << cases[i].spacing;
  }
}

TEST_F(TextImport, TextsAboveAndBelowTheLineLieWhereTheyAreDrawn) {
  // The extents that the design elements report themselves are the measure, so the test needs no
  // numbers for the size and the shift of such letters.
  std::vector<OdGeExtents3d> drawn;
  for (const bool isAbove : {true, false}) {
    const auto e = text("23", 2);
    e->setSuperscriptFlag(isAbove);
    e->setSubscriptFlag(!isAbove);
    e->setJustification(13);  // right, middle
    model->addElement(e);
    // emplace_back returns the new box, which getGeomExtents then fills, so each box has the index
    // of its text.
    ASSERT_EQ(e->getGeomExtents(drawn.emplace_back()), eOk);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbText>();
  for (size_t i = 0; i < drawn.size(); ++i) {
    OdGeExtents3d box;
    texts.at(i)->getGeomExtents(box);
    EXPECT_TRUE(box.min.isEqualTo(drawn[i].min, 1e-3));
    EXPECT_TRUE(box.max.isEqualTo(drawn[i].max, 1e-3));
  }
}

// Whatever its justification, a text begins where the design has drawn it.
TEST_F(TextImport, EveryJustificationKeepsTheText) {
  // The element is held by the smart pointer that make returns, and that one ends with the calling
  // statement, so the model has to take hold of the element in here.
  const auto add = [this](OdDgText& e, uint32_t code, double width, double height, bool vertical) {
    e.setText("Long");
    e.setJustification(code);
    e.setLengthMultiplier(width);
    e.setHeightMultiplier(height);
    e.setVerticalFlag(vertical);
    // Odd codes are underlined as well, to show that an underline doesn't move the start of the
    // text.
    e.setUnderlineFlag(code % 2);
    e.setOrigin({10, 20, 0});
    e.setAxes(OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kZAxis));
    model->addElement(&e);
  };
  for (uint32_t code = 0; code <= 24; ++code) {
    for (double width : {1.0, -1.0})
      for (double height : {2.0, -2.0}) {
        add(*make<OdDgText3d>(1), code, width, height, false);
        add(*make<OdDgText2d>(1), code, width, height, false);
      }
    add(*make<OdDgText3d>(1), code, 1, 2, true);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbText>();
  // For each of the 25 codes there are two widths by two heights by two element types, and one
  // vertical text, which makes 9.
  ASSERT_EQ(texts.size(), 25u * 9);
  // The texts come in the order of the elements, so the message gives the code and the variant:
  // index 44 is code 4, variant 8, the vertical one.
  for (size_t i = 0; i < texts.size(); ++i)
    EXPECT_TRUE(texts[i]->position().isEqualTo({10, 20, 0}, 1e-6)) << i / 9 << ", " << i % 9;
}

TEST_F(TextImport, NodesBecomeOneTextWithCodes) {
  const auto node = make<OdDgTextNode3d>(2);
  node->setOrigin({1, 2, 3});
  node->setJustification(6);  // centre, top
  const auto plain = text("{1}", 2), large = text("two", 4), red = text("three", 2);
  plain->setEndOfParagraph(true);
  const auto breaks = odNew<OdDgTextWhiteSpaceLinkage>();
  // The end of the paragraph and the line break in the linkage are one and the same break: a
  // single \P is expected, followed by the tab.
  for (auto code : {breaks->kLineBreak, breaks->kTab}) breaks->append(code);
  plain->addLinkage(breaks);
  large->setFontEntryId(1025);
  // Red is 3 in the design's colours and 1 in those of the drawing, hence \C1 below.
  red->setColorIndex(3);
  for (OdDgElement* e : {plain.get(), large.get(), red.get()}) node->add(e);
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const auto lines = all<OdDbMText>();
  ASSERT_EQ(lines.size(), 1u);
  // Arial is the font to begin with, so it isn't named until Times has been in use. Heights are
  // factors of the height before: from 2 to 4 gives 2, back to 2 gives 0.5. The braces are
  // escaped, as bare ones would group codes.
  EXPECT_EQ(lines[0]->contents(),
            "\\W0.500000;\\{1\\}\\P\t\\fTimes|b0|i0|c000|p0;\\H2.000000x;two"
            "\\fArial|b0|i0|c000|p0;\\C1;\\H0.500000x;three");
  EXPECT_EQ(lines[0]->attachment(), OdDbMText::kTopCenter);
  EXPECT_TRUE(lines[0]->location().isEqualTo({1, 2, 3}, 1e-6));
  EXPECT_NEAR(lines[0]->textHeight(), 2, 1e-9);

  importer->properties()->put("ExplodeTextNodes", true);
  // Without a drawing set, the second run starts a new one; otherwise the multiline text of the
  // first run could still be found below.
  importer->properties()->putAt("Database", nullptr);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbText>().size(), 3u);
  EXPECT_TRUE(all<OdDbMText>().empty());
}

TEST_F(TextImport, NodesThatShowNothingAreLeftOut) {
  // Blanks show nothing unless they are underlined. Of the six nodes the two empty ones and the
  // one with plain blanks go, and three remain.
  for (const char* letters : {"", "  ", " a"}) {
    for (const bool underlined : {false, true}) {
      const auto node = make<OdDgTextNode3d>(2);
      const auto line = text(letters, 2);
      line->setUnderlineFlag(underlined);
      node->add(line);
      model->addElement(node);
    }
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<std::string> shown;
  for (const OdDbMText* lines : all<OdDbMText>()) shown.push_back(lines->contents().toStdString());
  EXPECT_THAT(shown,
              testing::ElementsAre("\\L\\W0.500000;  ", "\\W0.500000; a", "\\L\\W0.500000; a"));
}

TEST_F(TextImport, NodesKeepTheirShapeAndTheirLines) {
  const auto node = make<OdDgTextNode3d>(2);
  node->setSlant(kPi / 12);
  node->setSlantFlag(true);
  // The design has wrapped the line before the last word: nothing but its place tells that.
  for (const auto& [letters, origin] :
       {std::pair("one ", OdGePoint3d()), {"two", {4, 0, 0}}, {"three", {0, -3, 0}}}) {
    const auto word = text(letters, 2);
    word->setSlant(kPi / 12);
    word->setSlantFlag(true);
    word->setCharacterSpacing(0.35, word->kAbsolute);
    // Code page 1251 turns into the character set 204 in the font code, as seen after Times.
    word->setCodePage(1251);
    if (origin.y < 0) word->setFontEntryId(1025);
    word->setOrigin(origin);
    node->add(word);
  }
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbMText& lines = *all<OdDbMText>().at(0);
  // "two" stands as high as "one " and stays on its line, while "three" lies 3 lower and gets a
  // \P. The slant of pi / 12 is written as 15 degrees.
  EXPECT_EQ(lines.contents().toStdString(),
            "\\Q15.000000;\\W0.500000;\\T1.500000;one two\\P\\fTimes|b0|i0|c204|p0;three");
  EXPECT_EQ(lines.width(), 0) << "no font makes it wrap";
  const auto& style = *lines.textStyle().get<OdDbTextStyleTableRecord>();
  EXPECT_EQ(style.font().typeface, "Arial");
  // The half width is told by \W in the contents, so the style keeps a scale of 1.
  EXPECT_EQ(style.xScale(), 1);
}

// In the codes of such texts it begins a control character.
TEST_F(TextImport, ACaretTakesNoLineBreakWithIt) {
  const auto node = make<OdDgTextNode3d>(2);
  // The caret is the last letter before the break. Unescaped, it would take the backslash of the
  // \P after it, and "next" would land on the same line.
  const auto first = text("10^", 2);
  first->setEndOfParagraph(true);
  node->add(first);
  node->add(text("next", 2));
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The lines are compared as they are read back, not as codes, so the way of escaping the caret
  // is left open.
  EXPECT_THAT(all<OdDbMText>().at(0)->lines(), testing::ElementsAre("10^", "next"));
}

TEST_F(TextImport, TextsAlongACurveStayThere) {
  const auto node = make<OdDgTextNode3d>(2);
  // A multiline text has a single rotation, so letters turned by 0, 0.1 and 0.2 have to become
  // three texts.
  for (int i : {0, 1, 2}) {
    const auto letter = text("o", 2);
    letter->setAxes(OdGeMatrix3d::rotation(0.1 * i, OdGeVector3d::kZAxis));
    node->add(letter);
  }
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_EQ(all<OdDbText>().size(), 3u);
  EXPECT_NEAR(all<OdDbText>()[2]->rotation(), 0.2, 1e-9);
}

TEST_F(TextImport, LinesAreAsHighAsTheirLettersWhateverTheNodeSays) {
  const auto node = make<OdDgTextNode3d>(600);
  node->setLineSpacingType(node->kSpacingAtLeast);
  node->setLineSpacing(0.9);
  node->add(text("50,000 GAL", 2.5));
  node->add(text("TANK", 3));
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The height is that of the first text, neither the node's 600 nor the 3 of the second text.
  EXPECT_NEAR(all<OdDbMText>().at(0)->textHeight(), 2.5, 1e-9);
}

TEST_F(TextImport, FractionsAreStacked) {
  for (int type : {OdDgText::kSideBySide, OdDgText::kStacked}) {
    const auto node = make<OdDgTextNode3d>(2);
    const struct {
      const char* letters;
      double height;
      int section;
    } parts[] = {{"7'-6", 2, OdDgText::kNoFraction},
                 {"1", 1, OdDgText::kNumerator},
                 {"4", 1, OdDgText::kDenominator},
                 {"\"", 2, OdDgText::kNoFraction}};
    // The type is set on each part, but it is the section that makes a part one half of a
    // fraction. Both halves are joined in one \S, with # for side by side and / for stacked, and a
    // blank keeps the 6 apart from the fraction.
    for (const auto& part : parts) {
      const auto e = text(part.letters, part.height);
      e->setFractionSection(part.section);
      e->setFractionType(type);
      node->add(e);
    }
    model->addElement(node);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbMText>();
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(texts[0]->contents(), "\\W0.500000;7'-6 \\H0.500000x;\\S1#4;\\H2.000000x;\"");
  EXPECT_EQ(texts[1]->contents(), "\\W0.500000;7'-6 \\H0.500000x;\\S1/4;\\H2.000000x;\"");
}

TEST_F(TextImport, LettersStayAboveAndBelowTheLine) {
  const auto node = make<OdDgTextNode3d>(2);
  const auto above = text("2", 2), below = text("0", 2);
  above->setSuperscriptFlag(true);
  below->setSubscriptFlag(true);
  for (const auto& e : {text("m", 2), above, below}) node->add(e.get());
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // A raised letter is the upper half of a stack and a lowered one the lower half, the other half
  // being empty. Joined into one stack, the 2 and the 0 would stand above each other instead of in
  // a row.
  EXPECT_EQ(all<OdDbMText>().at(0)->contents(), "\\W0.500000;m\\S2^;\\S^0;");
}

TEST_F(TextImport, IndentedLinesBeginBesideTheirNode) {
  const auto node = make<OdDgTextNode2d>(2);
  node->setOrigin({10, 20, 0});
  node->setRotation(kPi / 2);
  node->setJustification(0);
  const auto indentation = odNew<OdDgTextIndentationLinkage>();
  indentation->setFirstIndent(4000);  // UORs
  node->addLinkage(indentation);
  for (double x : {12, 15}) {
    const auto line = make<OdDgText2d>(2);
    line->setText("line");
    line->setOrigin({x, 24, 0});
    line->setRotation(kPi / 2);
    node->add(line);
  }
  model->addElement(node);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The node is turned by 90 degrees, so its lines run along y. The indent of 4000 UORs is 4 units
  // and moves the start from 20 to 24, while x stays the node's 10 although the lines have their
  // origins at 12 and 15.
  EXPECT_TRUE(all<OdDbMText>().at(0)->location().isEqualTo({10, 24, 0}, 1e-6));
}

TEST_F(TextImport, MirroredNodesStayMirrored) {
  const auto node = make<OdDgTextNode2d>(2);
  const auto line = make<OdDgText2d>(2);
  line->setText("line");
  node->add(line);
  model->addElement(node);
  OdGeMatrix3d mirror;
  mirror(0, 0) = -1;
  ASSERT_EQ(node->transformBy(mirror), eOk);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // A multiline text can't be mirrored, so the line has to come as a text of its own.
  EXPECT_TRUE(all<OdDbMText>().empty());
  EXPECT_TRUE(all<OdDbText>().at(0)->isMirroredInX());
}

TEST_F(TextImport, LinesOfNodesKeepTheirDistance) {
  enum { kExact = 0, kUnknown = 1 };
  // For a height of 2, a factor of 1 means 10/3. An exact spacing of 3 comes on top of the height,
  // so base lines are 5 apart, which is 1.5. Measured from the line top, 3 is the whole distance,
  // which is 0.9. An "at least" spacing of 1.2 is the factor itself, and 0 gives 0.8 for both
  // types tried.
  const struct {
    int type;
    double spacing, factor;  // of 5/3 of the height, from one base line to the next
  } cases[] = {{kExact, 3, 1.5},
               {kUnknown, 3, 1.5},
               {OdDgTextNode::kSpacingFromLineTop, 3, 0.9},
               {OdDgTextNode::kSpacingAtLeast, 1.2, 1.2},
               {kExact, 0, 0.8},
               {OdDgTextNode::kSpacingAtLeast, 0, 0.8}};
  for (const auto& c : cases) {
    const auto node = make<OdDgTextNode3d>(2);
    node->setLineSpacingType(c.type);
    node->setLineSpacing(c.spacing);
    node->add(text("one", 2).get());
    model->addElement(node);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto texts = all<OdDbMText>();
  ASSERT_EQ(texts.size(), std::size(cases));
  for (size_t i = 0; i < texts.size(); ++i)
    EXPECT_NEAR(texts[i]->lineSpacingFactor(), cases[i].factor, 1e-6) << "type " << cases[i].type;
}

TEST_F(TextImport, AResourceFontIsWrittenIntoTheFolderAloneAndOverNothing) {
  // The two dots and the slash of the first name are each replaced by an underscore, which gives
  // "___Evil.shx" below.
  const Bytes fonts =
      resourceFile(10, {{"../Evil", 3}, {"Mine", 4}}, {{"../Evil", 0}, {"Mine", 1}});
  const QDir target(folder.filePath("fonts"));
  // Creates the target folder itself, which Mine.shx needs before the loop can write it.
  target.mkpath(".");
  for (const auto& [path, bytes] : {std::pair(folder.filePath("fonts.rsc"), fonts),
                                    {target.filePath("Mine.shx"), Bytes().u8({1})}}) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
  }
  for (uint32_t font : {3, 4}) {
    const auto letter = text("A", 1);
    letter->setFontEntryId(font);
    model->addElement(letter);
  }
  importer->properties()->put("MS_SYMBRSRC", OdArray<OdString>{folder.filePath("fonts.rsc")});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbText>().at(0)->textStyle().get<OdDbTextStyleTableRecord>()->fileName(),
            "___Evil.shx");
  // The whole folder is listed, hidden entries too, so a file written under an unexpected name
  // would show up here.
  EXPECT_EQ(target.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name),
            QStringList({"Mine.shx", "___Evil.shx"}));
  // This is still the one byte written above, so the font of the same name hasn't replaced the
  // file.
  EXPECT_EQ(QFileInfo(target.filePath("Mine.shx")).size(), 1);
}

TEST_F(TextImport, TypefacesAreFoundInTheirStyle) {
  // Qt chooses its platform when the application is made, so the variable has to be set before
  // that; "offscreen" needs no display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  // QGuiApplication goes on referring to argc and argv, so they have to live as long as it does.
  int argc = 1;
  char name[] = "test", *argv[] = {name, nullptr};
  const QGuiApplication application(argc, argv);
  const OdStaticRxObject<TD_DGN_IMPORT::OdExDgnHostAppServices> dgnServices(
      static_cast<TD_DGN_IMPORT::DgnImporter&>(*importer));
  OdGiTextStyle font;
  OdString path;
  font.typeface = "DejaVuSans";
  if (!dgnServices.findTrueTypeFileName(font, path)) GTEST_SKIP() << "the font isn't installed";
  font.bold = true;
  EXPECT_TRUE(dgnServices.findTrueTypeFileName(font, path));
  EXPECT_TRUE(path.endsWith("Bold.ttf")) << path.toStdString();
  font.typeface = "No such face";
  EXPECT_FALSE(dgnServices.findTrueTypeFileName(font, path));
  // The path still holds the bold file from the search before, so a search that fails has to empty
  // it.
  EXPECT_TRUE(path.isEmpty());
}

}  // namespace
