// Notes of designs as multileaders.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/elements/linkages/OdDgNoteLinkage.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/dimensions/NoteContent.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMText.h"
#include "tests/dgnimport/DimensionImport.h"

namespace {

// Notes are built from a dimension for the leader and, where a test needs it, a cell for the text,
// then imported and compared as multileaders. note() and cell() just create elements; a test adds
// them to the model in the order it wants and links them with depend(), in one direction or both.
// That order and those links decide whether text and leader arrive as one entity.
class NoteImport : public DimensionImport {
 protected:
  OdDgDimensionPtr note(const Points& points, const OdString& text = {}) {
    const OdDgDimensionPtr note = dimension(OdDgDimension::kNote, points);
    OdDgDimPoint last = note->getPoint(int(points.size()) - 1);
    // The text belongs to the last point, where the leader ends. A blank stands for a note without
    // text of its own.
    last.setText(last.kPrimary, text.isEmpty() ? " " : text);
    note->setPoint(int(points.size()) - 1, last);
    note->setFlag(kDimTextHorizontal, true);
    note->setFlag(kDimTextInLine, true);
    return note;
  }

  // Its origin is at (20, 10); an elbow of 3 leads to lines of text in a frame.
  OdSmartPtr<OdDgCellHeader> cell(const std::vector<OdString>& lines = {"first", "second"}) {
    const auto cell = odNew<OdDgCellHeader3d>();
    cell->setLevelEntryId(kDgDefaultLevel);
    cell->setOrigin({20, 10, 0});
    cell->addLinkage(odNew<OdDgNoteLinkage>().get());
    const auto node = odNew<OdDgTextNode3d>();
    node->setOrigin({24, 12, 0});
    node->setHeightMultiplier(2);
    node->setLengthMultiplier(2);
    node->setLineSpacing(1);
    double y = 13;
    for (const OdString& line : lines) {
      const auto text = odNew<OdDgText3d>();
      text->setText(line);
      text->setHeightMultiplier(2);
      text->setLengthMultiplier(2);
      // y is lowered before it is used, so two lines stand at 10 and 7.
      text->setOrigin({24, y -= 3, 0});
      node->add(text.get());
    }
    const auto elbow = odNew<OdDgLine3d>();
    elbow->setStartPoint({20, 10, 0});
    elbow->setEndPoint({23, 10, 0});
    const auto frame = odNew<OdDgLineString3d>();
    frame->setVertices({{23, 13, 0}, {40, 13, 0}, {40, 6, 0}, {23, 6, 0}});
    for (OdDgGraphicsElement* part :
         std::initializer_list<OdDgGraphicsElement*>{node.get(), elbow.get(), frame.get()}) {
      part->setLevelEntryId(kDgDefaultLevel);
      cell->add(part);
    }
    return cell;
  }

  static void depend(OdDgElement& element, const OdDgElement& root) {
    // The handle is taken at this moment, so the root has to be in the model first; the tests call
    // this after adding their elements.
    const auto linkage = odNew<OdDgDepLinkageElementId>();
    linkage->appendRoot(root.elementId().getHandle());
    element.addLinkage(linkage.get());
  }
};

TEST_F(NoteImport, ANoteWithItsOwnTextKeepsLineArrowAndPlace) {
  const OdDgDimensionPtr curved = note({{0, 0, 0}, {5, 8, 0}, {20, 10, 0}}, "Weld");
  curved->setInfoFlag(kDimNoteCurvedLeader, true);
  curved->setNoteSetting(kDimDot);
  model->addElement(curved);
  model->addElement(note({{0, 50, 0}, {-20, 60, 0}}, "Left"));
  model->addElement(note({{0, 90, 0}, {20, 99, 0}}));
  // A single point makes no leader, and this note leaves nothing in the drawing: four go in and
  // three arrive.
  model->addElement(note({{7, 7, 0}}, "No leader"));
  EXPECT_EQ(import(), 0);
  EXPECT_TRUE(drawing->messages.empty());
  ASSERT_THAT(kinds(), testing::ElementsAre("MLeader", "MLeader", "MLeader"));

  const auto notes = all<OdDbMLeader>();
  const OdDbMLeader::Leader& leader = notes[0]->leaders.at(0);
  // Of the three points the last becomes the landing and the other two stay in the line.
  EXPECT_EQ(leader.lines.at(0).points.size(), 2);
  expectNear(leader.landing, {20, 10, 0});
  EXPECT_NEAR(leader.doglegLength, 4, 1e-9);
  EXPECT_EQ(notes[0]->leaderType, OdDbMLeader::kSplineLeader);
  EXPECT_EQ(notes[0]->arrow.get<OdDbBlockTableRecord>()->getName(), "_DOT");
  EXPECT_THAT(notes[0]->mText()->lines(), testing::ElementsAre("Weld"));
  expectNear(notes[0]->mText()->location(), {24.5, 11, 0}, 1e-6);  // its upper left corner

  EXPECT_LT(notes[1]->leaders.at(0).doglegDirection.x, -0.99);
  // The first leader is curved and the second straight, but both share one style.
  EXPECT_EQ(notes[1]->style, notes[0]->style);
  EXPECT_FALSE(notes[2]->dogleg);
  EXPECT_EQ(drawing->dictionaryNamed("ACAD_MLEADERSTYLE")->nameAt(notes[2]->style),
            "CustomMLeaderStyle1");
}

// It leads out from the circle and back.
TEST_F(NoteImport, TheNoteOfARadiusHasItsTextAlongTheLeader) {
  const OdDgDimensionPtr radius = note({{0, 0, 0}, {8, -6, 0}, {0, 0, 0}}, "R 5");
  radius->setFlag(kDimTextHorizontal, false);
  radius->setFlag(kDimTextInLine, false);
  radius->setInfoValue(kDimNoteElbowLength, 2);
  radius->setNoteSetting2(0);
  model->addElement(radius);
  EXPECT_EQ(import(), 0);
  ASSERT_THAT(kinds(), testing::ElementsAre("MLeader"));
  const OdDbMLeader& arrived = *all<OdDbMLeader>()[0];
  const OdDbMLeader::Leader& leader = arrived.leaders.at(0);
  EXPECT_EQ(leader.lines.at(0).points.size(), 1);
  expectNear(leader.landing, {8, -6, 0});
  EXPECT_NEAR(leader.doglegLength, 0, 1e-9);
  // (8, -6) divided by its length of 10 gives the direction of the text, and up is the same vector
  // turned by 90 degrees to the left.
  const OdGeVector3d along(0.8, -0.6, 0), up(0.6, 0.8, 0);
  expectNear(OdGePoint3d() + arrived.mText()->direction(), OdGePoint3d() + along, 1e-6);
  const OdGeVector3d corner = arrived.mText()->location().asVector();
  EXPECT_NEAR(corner.dot(along), 0, 0.5);
  // The upper left corner lies more than a text height above the leader, so the letters stand
  // clear of the line.
  EXPECT_GT(corner.dot(up), arrived.mText()->textHeight());
}

TEST_F(NoteImport, LeadersArriveBesideALineOnlyWhereThereAreSeveral) {
  enum { kMiddleOfTopLine = 1, kMiddleOfText = 2 };
  // The path in the second cell holds "\P" twice, which is the code for a new paragraph in
  // multiline text. Read as such, it would count as several lines and get the attachment of the
  // first cell.
  for (const std::vector<OdString>& lines :
       {std::vector<OdString>{"A", "B"}, {"C:\\Plans\\Paris"}}) {
    const auto text = cell(lines);
    const OdDgDimensionPtr leader = note({{0, 0, 0}, {20, 10, 0}});
    const auto settings = odNew<OdDgDimensionInfoLinkage>();
    settings->setChoice(settings->kNoteLeftAttachment, kMiddleOfTopLine);
    leader->addLinkage(settings.get());
    model->addElement(text);
    model->addElement(leader);
    depend(*leader, *text);
    depend(*text, *leader);
  }
  EXPECT_EQ(import(), 0);
  const auto notes = all<OdDbMLeader>();
  ASSERT_EQ(notes.size(), 2u);
  EXPECT_EQ(notes[0]->content.leftAttachment, kMiddleOfTopLine);
  EXPECT_EQ(notes[1]->content.leftAttachment, kMiddleOfText);
}

TEST_F(NoteImport, ACellWithAFrameCanBeHadAsABlock) {
  const auto text = cell();
  model->addElement(text);
  // This import provides the drawing that takes the block. The block itself is then made by a
  // direct call, with converters and context held until the end of the test.
  EXPECT_EQ(import(), 0);
  const TD_DGN_IMPORT::OdDgnImportPEs converters;
  const TD_DGN_IMPORT::OdDgnImportContext::Scope scope(nullptr);
  const auto content = TD_DGN_IMPORT::createNoteCellBlock(*text, *drawing, false);
  EXPECT_FALSE(content.text);
  EXPECT_TRUE(content.others.empty());
  ASSERT_TRUE(content.block);
  EXPECT_EQ(all<OdDbEntity>(content.block).size(), 2u);  // the elbow is the leader's
  EXPECT_THAT(all<OdDbMText>(content.block).at(0)->lines(),
              testing::ElementsAre("first", "second"));
}

TEST_F(NoteImport, ASingleTextHasTheElbowAndNoLeaderThatIsHidden) {
  const auto text = odNew<OdDgCellHeader3d>();
  text->setLevelEntryId(kDgDefaultLevel);
  text->setOrigin({20, 10, 0});
  text->addLinkage(odNew<OdDgNoteLinkage>().get());
  const auto letters = odNew<OdDgText3d>();
  letters->setText("Weld");
  letters->setHeightMultiplier(2);
  letters->setLengthMultiplier(2);
  letters->setOrigin({24, 9, 0});
  const auto elbow = odNew<OdDgLine3d>();
  elbow->setStartPoint({20, 10, 0});
  elbow->setEndPoint({23, 10, 0});
  const OdDgDimensionPtr leader = note({{0, 0, 0}, {20, 10, 0}}),
                         copy = note({{0, 5, 0}, {20, 10, 0}});
  // The hidden leader is a part of the cell and depends on it like the visible one, but must not
  // add a second leader.
  copy->setInvisible(true);
  for (OdDgGraphicsElement* part :
       std::initializer_list<OdDgGraphicsElement*>{letters.get(), elbow.get(), copy.get()}) {
    part->setLevelEntryId(kDgDefaultLevel);
    text->add(part);
  }
  model->addElement(text);
  model->addElement(leader);
  depend(*leader, *text);
  depend(*text, *leader);
  depend(*copy, *text);
  EXPECT_EQ(import(), 0);
  ASSERT_THAT(kinds(), testing::ElementsAre("MLeader"));
  const OdDbMLeader& arrived = *all<OdDbMLeader>()[0];
  EXPECT_THAT(arrived.mText()->lines(), testing::ElementsAre("Weld"));
  ASSERT_EQ(arrived.leaders.size(), 1u);
  // The length is that of the elbow in the cell, from x = 20 to 23, and not the 4 of a note with
  // its own text.
  EXPECT_NEAR(arrived.leaders[0].doglegLength, 3, 1e-6);
}

class NoteOrder : public NoteImport, public testing::WithParamInterface<int> {};

TEST_P(NoteOrder, TheCellOfANoteArrivesOnceWithIt) {
  // Two bits give four cases: 0 and 2 put the cell last, 1 and 3 put it first, and 2 and 3 also
  // link the cell back to the first note.
  const bool isCellFirst = GetParam() & 1, knowsItsNote = GetParam() & 2;
  const auto text = cell();
  const OdDgDimensionPtr first = note({{0, 0, 0}, {20, 10, 0}}),
                         second = note({{0, 30, 0}, {20, 10, 0}});
  if (isCellFirst) model->addElement(text);
  model->addElement(first);
  model->addElement(second);
  if (!isCellFirst) model->addElement(text);
  depend(*first, *text);
  depend(*second, *text);
  if (knowsItsNote) depend(*text, *first);
  importer->properties()->put("ExplodeTextNodes", true);
  EXPECT_EQ(import(), 0);

  // This is case 1 alone: the cell comes first and has no link to a note, so it arrives as a block
  // of its own, and the notes that follow stay without text.
  if (isCellFirst && !knowsItsNote) {
    EXPECT_THAT(kinds(), testing::ElementsAre("BlockReference", "MLeader", "MLeader"));
    EXPECT_TRUE(all<OdDbMLeader>().at(0)->content.text.isEmpty());
    return;
  }
  // In the other cases both notes become one multileader with two leaders, and the frame of the
  // cell stays beside it as a polyline.
  ASSERT_THAT(kinds(), testing::ElementsAre("MLeader", "Polyline"));
  const OdDbMLeader& arrived = *all<OdDbMLeader>()[0];
  EXPECT_THAT(arrived.mText()->lines(), testing::ElementsAre("first", "second"));
  expectNear(arrived.mText()->location(), {24, 12, 0}, 1e-6);
  ASSERT_EQ(arrived.leaders.size(), 2u);
  EXPECT_NEAR(arrived.leaders[0].doglegLength, 3, 1e-6);
  expectNear(arrived.leaders[1].lines.at(0).points[0], {0, 30, 0});
}
INSTANTIATE_TEST_SUITE_P(All, NoteOrder, testing::Range(0, 4));

}  // namespace
