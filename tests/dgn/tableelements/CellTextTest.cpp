// The text of cells: its XML, and the text nodes that are made of it.
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/tableelements/OdDgTableCellContentParser.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"
#include "tests/dgn/tableelements/TableFixture.h"

namespace {

using Parser = OdDgTableCellContentParser;

// The text goes in as it stands, so a caller escapes it himself, as with "a &amp; b".
OdString run(const char* text) { return OdString("<Run><Content>%1</Content></Run>").arg(text); }
OdString set(const char* property, const char* value) {
  return OdString("<Set property=\"%1\">%2</Set>").arg(property, value);
}
// A delta holds for the runs that follow it in its paragraph until another changes it, so it is
// put before a run and not around it.
OdString delta(const OdString& items) { return "<StyleDelta>" + items + "</StyleDelta>"; }
const OdString kTab = "<Tab />";

struct CellText : TableDesign {
  const OdString use = OdString("<UseStyle id=\"%1\" />").arg(style);

  // In the form in which it is written.
  OdString block(const QStringList& paragraphs) const {
    // Each entry is the markup of one paragraph. An empty one still becomes a paragraph, with the
    // style as its sole content. The tests compare this text letter by letter with what the parser
    // writes, so the order of parts and attributes here must be that of the writer.
    OdString all;
    for (const OdString& runs : paragraphs)
      all += "<Paragraph><Runs>" + use + runs + "</Runs></Paragraph>";
    return "<TextBlock majorVersion=\"1\" minorVersion=\"0\">" + use +
           delta(set("isVertical", "false")) + "<Paragraphs>" + use +
           delta(set("justification", "left,top")) + all + "</Paragraphs></TextBlock>";
  }
  // Errors aren't caught here: markup that the parser refuses throws to the caller.
  static Parser parsed(const OdString& xml) {
    Parser parser;
    parser.readTextBlock(readXmlPropertyList(xml, false));
    return parser;
  }
  static std::string written(const Parser& parser) {
    OdDgXmlPropertyList list;
    parser.writeTextBlock(list);
    return writeXmlPropertyList(list).trimmed().toStdString();
  }
  // The node is added to no model, so it has to be given its database before the text is built.
  // The factor 1 / uors turns the UORs of the XML into working units, so a letter of the fixture's
  // style comes out 1 high.
  OdDgTextNode3dPtr nodeOf(const OdString& xml) const {
    const auto node = OdDgTextNode3d::createObject();
    node->setDatabase(database);
    parsed(xml).buildTextNode(*node, 1 / uors);
    return node;
  }
  // Takes the way of a stored cell, through a record, and not that of the bare parser. The two
  // differ in what they do with an error, as the last test shows.
  OdDgTableCellElementPtr cellWith(OdDgTableElement& table, const OdString& xml) const {
    OdDgCellTableElementSchema record;
    record.setTextBlockList(readXmlPropertyList(xml, false));
    table.getCell(0, 0)->readCellDataRecord(record, {});
    return table.getCell(0, 0);
  }
};

// The string of the linkage has a backslash before each letter. Without them a line end and a tab
// read as "nt". A text without a linkage gives the same empty string as one whose linkage is
// empty.
OdString whiteSpaceOf(const OdDgElement& e) {
  const auto linkage = e.findLinkage<OdDgTextWhiteSpaceLinkage>();
  return linkage ? linkage->getWhiteSpaceString().remove('\\') : OdString();
}

TEST_F(CellText, ComesBackFromItsNodeAsItWas) {
  const OdString fraction =
      "<StackedFraction fractionAlignment=\"top\"><NumeratorContent>1</NumeratorContent>"
      "<DenominatorContent>2</DenominatorContent></StackedFraction>";
  // In turn: an escaped character; empty paragraphs at the start and in the middle; tabs before,
  // after and without text; overrides that are set, removed and set anew between runs; overrides
  // of widths, lines and paddings; a fraction beside a field.
  const QStringList blocks[] = {
      {run("a &amp; b")},
      {"", run("a"), "", run("b")},
      {kTab + run("a") + kTab + kTab, kTab, kTab + run("b")},
      {delta(set("isBold", "true")) + run("a") + delta("<RemoveOverride property=\"isBold\" />") +
       run(" ") +
       delta(set("textHeight", "250.000000") + set("hasColor", "true") + set("color", "3")) +
       run("b")},
      {delta(set("widthFactor", "0.500000") + set("isUnderlined", "true") +
             set("underlineColor", "-1") + set("backgroundBorderPadding", "1.500000, 2.000000")) +
       run("a")},
      {fraction +
       "<EnterDataField justification=\"center\"><Content>x</Content></EnterDataField>"}};
  // Each block goes from XML to a node and back by a second parser, so whatever the node can't
  // hold is lost on the way. Both directions must use the same scale, or sizes such as 250.000000
  // would come back changed.
  for (const QStringList& paragraphs : blocks) {
    const OdString xml = block(paragraphs);
    Parser back;
    back.initFromTextNode(nodeOf(xml), 1 / uors, 0);
    EXPECT_EQ(written(back), xml.toStdString());
  }
}

TEST_F(CellText, WhiteSpaceHangsOnTheTextBeforeIt) {
  const auto node =
      nodeOf(block({"", run("a"), kTab + kTab, run("b") + run(" "), run("c") + kTab}));
  const auto texts = textsOf(node);
  ASSERT_EQ(texts.size(), 3u);
  // The first paragraph is empty and has no text before it, so its end is kept by the node itself.
  EXPECT_EQ(whiteSpaceOf(*node), "n");
  // The end of the paragraph of "a", the two tabs of the next one and the end of that.
  EXPECT_EQ(whiteSpaceOf(*texts[0]), "nttn");
  EXPECT_EQ(whiteSpaceOf(*texts[1]), "");
  // An end with no other white space around it needs no linkage: the flag of the text tells it.
  // The run of one space doesn't count as such, as it is part of the second text.
  EXPECT_TRUE(texts[1]->isEndOfParagraph());
  EXPECT_EQ(whiteSpaceOf(*texts[2]), "t");
  EXPECT_GT(texts[1]->getOrigin().y, texts[2]->getOrigin().y + 1);
}

// Whatever their widths are in the fonts here.
TEST_F(CellText, LinesEndWhereTheDesignHasEndedThem) {
  const OdString raised = delta(set("isSuperScript", "true"));
  // Runs, room, and whether the second text starts a new line. A line may end just at a space:
  // "Sheet m" and its raised "2" stay together even in a room of 5, while "Sheet m " lets the "2"
  // go down.
  const std::tuple<OdString, double, bool> cases[] = {
      {run("Sheet ") + run("Number"), 12, true},
      {run("Sheet ") + run("Number"), 40, false},
      {run("Sheet m") + raised + run("2"), 5, false},
      {run("Sheet m ") + raised + run("2"), 5, true}};
  for (const auto& [runs, room, isWrapped] : cases) {
    Parser parser = parsed(block({runs}));
    // The room is no part of this XML, so it is set between parsing and building, and nodeOf can't
    // be used.
    parser.wordWrapDistance = room;
    const auto node = OdDgTextNode3d::createObject();
    node->setDatabase(database);
    parser.buildTextNode(*node, 1 / uors);
    const auto texts = textsOf(node);
    // Text on the left edge starts at the same x in each line, so equal values mean a new line,
    // whatever the letters measure.
    EXPECT_EQ(texts.at(1)->getOrigin().x == texts.at(0)->getOrigin().x, isWrapped)
        << runs.toStdString() << room;
  }
}

TEST_F(CellText, FractionsAndFields) {
  const auto texts = textsOf(
      nodeOf(block({"<StackedFraction><NumeratorContent>1</NumeratorContent></StackedFraction>"
                    "<EnterDataField><Content>" +
                    OdString(300, 'x') + "</Content></EnterDataField>"})));
  // The numerator, the denominator and the field. The denominator gets a text though the XML names
  // none.
  ASSERT_EQ(texts.size(), 3u);
  EXPECT_NEAR(texts[0]->getHeightMultiplier(), 0.7, 1e-9);
  EXPECT_FALSE(texts[0]->getOverlineFlag());
  // The bar of the fraction is the overline of its lower text, so the upper one must have none.
  EXPECT_TRUE(texts[1]->getOverlineFlag());
  EXPECT_NEAR(texts[1]->getOverlineOffset(), 0.7 / 6, 1e-9);
  // The first character has the number 1, and of the 300 characters the field takes in 255.
  EXPECT_EQ(texts[2]->getEnterDataField(0).start, 1);
  EXPECT_EQ(texts[2]->getEnterDataField(0).length, 255);
}

TEST_F(CellText, TabStopsAreLengthsOfTheTable) {
  // Written with six decimals, as the parser writes lengths, since the XML is compared as text
  // below.
  const OdString stop = OdString::number(7 * uors, 'f', 6);
  const OdString xml =
      block({kTab + run("a")})
          .replace("<Runs>",
                   "<LayoutProperties firstLineIndent=\"0.000000\" hangingIndent=\"0.000000\">"
                   "<TabStops><TabStop value=\"" +
                       stop + "\" /></TabStops></LayoutProperties><Runs>");
  EXPECT_EQ(written(parsed(xml)), xml.toStdString());
  // The stop lies at 7 * uors in the XML and so at 7 in the node, in working units.
  EXPECT_NEAR(textsOf(nodeOf(xml)).at(0)->getOrigin().x, 7, 1e-9);
}

TEST_F(CellText, ValuesAreReadLeniently) {
  using Style = OdDgTableCellContentTextStyleAndOverrides;
  // Property, text as read, text as written again. Case doesn't matter for "true", but "1" isn't
  // true and "Right" isn't "right". A number is read as far as it goes, an empty one is 0, and
  // empty parts of a list are passed over.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"isBold", "TRUE", "true"},
      {"isBold", "1", "false"},
      {"textHeight", "", "0.000000"},
      {"font", " 12x", "12"},
      {"justification", "left,bottom", "left,baseline"},
      {"justification", "Right,top", "left,top"},
      {"lineSpacingType", "automatic", ""},
      {"characterSpacingType", "factor", "factor"},
      {"backgroundBorderPadding", "1.5 , ,2", "1.500000, 2.000000"}};
  for (const auto& [property, text, back] : cases) {
    const Parser parser = parsed(block({delta(set(property, text)) + run("a")}));
    const Style& read = parser.paragraphs.at(0).runs.at(0);
    // A value that can't be read still counts as an override: "automatic" comes back as an empty
    // text, not as the value of the style.
    EXPECT_TRUE(read.isOverridden(Style::findProperty(property))) << property;
    EXPECT_EQ(read.getValueText(Style::findProperty(property)), back) << property;
  }
}

TEST_F(CellText, AFieldSurvivesScalingAndAStrayEndCostsTheRest) {
  const auto table = addTable(1, 1);
  const auto cell = cellWith(
      *table, block({"<BeginField>Area</BeginField>" + run("12") + "<EndField />" + run("m")}));
  // Scaling lies between reading and writing because it has to change the sizes of the content
  // without dropping what is no text, such as the start of the field.
  table->scaleTableSizes(2, 2);
  OdDgCellTableElementSchema record;
  cell->writeCellDataRecord(record, {});
  EXPECT_TRUE(record.getTextBlock().contains("<BeginField>Area</BeginField>"));
  EXPECT_EQ(textOf(*table, 0, 0), "12|m");

  // The second paragraph ends a field that none has begun. The parser throws at that, but the cell
  // takes the error and keeps what was read before it: "a" stays and "b" is lost.
  const OdString stray = block({run("a"), "<EndField />" + run("b")});
  EXPECT_THROW(parsed(stray), OdError);
  cellWith(*table, stray);
  EXPECT_EQ(textOf(*table, 0, 0), "a");
}

}  // namespace
