// What differs between the releases of DXF and between the programs that write it, from groups
// written by hand. Lines are set apart by "|" here.
#include <gmock/gmock.h>

#include <algorithm>
#include <string>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dxf/DxfFile.h"

namespace {

using testing::HasSubstr;

// The groups must be empty or end with a bar, because ENDSEC is joined straight on.
std::string section(const std::string& name, const std::string& groups) {
  return "0|SECTION|2|" + name + '|' + groups + "0|ENDSEC|";
}

class DxfReleases : public testing::Test {
 protected:
  // The variables follow $ACADVER inside the header. A message left by the reader fails the test,
  // and since bars become line ends, no value can contain one.
  void read(const std::string& release, const std::string& sections,
            const std::string& variables = "") {
    odDbInitialize();
    dxfInitialize();
    std::string text =
        section("HEADER", "9|$ACADVER|1|" + release + '|' + variables) + sections + "0|EOF|";
    std::replace(text.begin(), text.end(), '|', '\n');
    db = odNew<OdDbDatabase>();
    dxfRead(*db, text.data(), text.size());
    EXPECT_TRUE(db->messages.empty());
  }
  // Puts the written file back into the notation of the tests. Blanks go from values as well as
  // codes, so an expected string must hold none.
  std::string written(OdDb::DwgVersion release) {
    OdMemoryStream out;
    db->writeFile(&out, OdDb::kDxf, release);
    QByteArray text(reinterpret_cast<const char*>(out.bytes().data()), int(out.bytes().size()));
    return text.replace("\r\n", "|").replace(' ', "").toStdString();
  }
  // A wrong type throws std::bad_cast. The object belongs to the database in db, so fetch it anew
  // after another read().
  template <class T>
  const T& object(OdDbHandle handle) const {
    return dynamic_cast<const T&>(*db->getOdDbObjectId(handle).safeOpenObject());
  }

  OdDbDatabasePtr db;
};

TEST_F(DxfReleases, anAttributeOfSeveralLinesHasAllOfThem) {
  // The embedded object uses codes 10, 20 and 1 again. Its text counts, with \P as a blank and the
  // colour code dropped, but its point (7, 8) must not replace the position (1, 2).
  read("AC1032",
       section("ENTITIES",
               "0|ATTDEF|5|A|100|AcDbText|10|1|20|2|40|3|1|Town hall|"
               "100|AcDbAttributeDefinition|280|0|3||2|TITLE|70|0|280|0|71|4|"
               "101|Embedded Object|10|7|20|8|40|3|41|5|1|Town hall\\P{\\C1;First} floor|"));
  EXPECT_EQ(object<OdDbText>(0xA).textString(), "Town hall First floor");
  EXPECT_EQ(object<OdDbText>(0xA).position(), OdGePoint3d(1, 2, 0));
}

TEST_F(DxfReleases, aHatchNeedNotTellItsHeight) {
  // The height is the 30 before the loops, here 7, or 0 without it. Vertices start with code 10
  // too, so the first one must not pass for the missing elevation point.
  for (const auto& [base, height] : {std::pair("", 0), std::pair("10|0|20|0|30|7|", 7)}) {
    read("AC1015",
         section("ENTITIES", "0|HATCH|5|A|100|AcDbHatch|" + std::string(base) +
                                 "2|SOLID|70|1|91|1|92|2|72|0|73|1|93|3|"
                                 "10|1|20|1|10|5|20|1|10|5|20|4|97|0|75|0|76|1|98|1|10|4|20|2|"));
    const auto& hatch = object<OdDbHatch>(0xA);
    EXPECT_EQ(hatch.elevation(), height);
    // The seed point (4, 2) after 98 has the same codes but is no vertex.
    ASSERT_EQ(hatch.getLoopAt(0).vertices.size(), 3u);
    EXPECT_EQ(hatch.getLoopAt(0).vertices[0].point, OdGePoint2d(1, 1));
  }
}

TEST_F(DxfReleases, aClosedSplineReturnsToItsFirstFitPointOnce) {
  // Three fit points become four by repeating the first. Where the file repeats it already,
  // nothing more may be added.
  for (const std::string again : {"", "11|1|21|1|"}) {
    read("AC1015",
         section("ENTITIES", "0|SPLINE|5|A|70|11|71|3|11|1|21|1|11|5|21|1|11|5|21|4|" + again));
    const OdGePoint3dArray& points = object<OdDbSpline>(0xA).fitData().points;
    ASSERT_EQ(points.size(), 4);
    EXPECT_EQ(points.last(), OdGePoint3d(1, 1, 0));
  }
}

TEST_F(DxfReleases, extendedDataMayStandBeforeTheGeometry) {
  // The coordinates after code 1000 still belong to the line, so extended data must not end its
  // reading.
  read("AC1009", section("ENTITIES", "0|LINE|5|A|1001|SURVEY|1000|fence|10|1|20|2|11|3|21|4|"));
  EXPECT_EQ(object<OdDbLine>(0xA).endPoint(), OdGePoint3d(3, 4, 0));
  EXPECT_EQ(object<OdDbLine>(0xA).xData("SURVEY")->last()->getString(), "fence");
}

TEST_F(DxfReleases, arrowheadsAreNamedWithoutTheirUnderscore) {
  // The handle of a dimension style is under 105, as 5 names its arrow block. Tables precede
  // blocks, so DOT can be matched to _Dot only once the blocks are known.
  read("AC1014",
       section("TABLES", "0|TABLE|2|DIMSTYLE|0|DIMSTYLE|105|A|2|Plan|5|DOT|0|ENDTAB|") +
           section("BLOCKS", "0|BLOCK|2|_Dot|0|ENDBLK|0|BLOCK|2|_ArchTick|0|ENDBLK|"),
       "9|$DIMBLK|1|ARCHTICK|");
  const OdDbSymbolTable& blocks = *db->table(OdDbFields::kBlocks);
  EXPECT_EQ(db->header().DIMBLK, blocks.getAt("_ArchTick"));
  EXPECT_EQ(db->header().DIMLDRBLK, blocks.getAt("_ArchTick")) << "leaders had no other";
  EXPECT_EQ(object<OdDbDimStyleTableRecord>(0xA).vars.DIMBLK, blocks.getAt("_Dot"));
  EXPECT_FALSE(blocks.has("DOT"));
}

TEST_F(DxfReleases, inR14OnlyTheLayoutNamesItsBlock) {
  // Block record B names no layout; the link has to come from the 330 after AcDbLayout in E.
  read("AC1014",
       section("TABLES", "0|TABLE|2|BLOCK_RECORD|0|BLOCK_RECORD|5|B|2|*PAPER_SPACE|0|ENDTAB|") +
           section("OBJECTS",
                   "0|DICTIONARY|5|C|3|ACAD_LAYOUT|350|D|0|DICTIONARY|5|D|3|Plan|350|E|"
                   "0|LAYOUT|5|E|100|AcDbPlotSettings|100|AcDbLayout|1|Plan|330|B|"));
  EXPECT_EQ(object<OdDbBlockTableRecord>(0xB).getLayoutId().handle(), 0xEu);
  EXPECT_EQ(object<OdDbDictionary>(0xD).entries().size(), 2u) << "the model and the plan";
}

TEST_F(DxfReleases, inR14RecordsAndDictionariesHaveNoCloningFlag) {
  read("AC1014",
       section("OBJECTS",
               "0|DICTIONARY|5|C|3|MINE|350|D|0|XRECORD|5|D|100|AcDbXrecord|1|first|280|7|"));
  EXPECT_THAT(written(OdDb::kR14), HasSubstr("|AcDbXrecord|1|first|280|7|0|"));
  EXPECT_THAT(written(OdDb::kR14), testing::Not(HasSubstr("|AcDbDictionary|281|")));
  // The flag, 280 with 1, goes before the data. The 280 with 7 is the record's own and stays in
  // its place.
  EXPECT_THAT(written(OdDb::kR2000), HasSubstr("|AcDbXrecord|280|1|1|first|280|7|0|"));
}

TEST_F(DxfReleases, frozenLayersOfAViewportChangedTheirCodeIn2004) {
  for (const std::string code : {"341", "331"}) {
    // Either code is accepted in the same release. On writing, the release asked for decides, not
    // the code that was read.
    read("AC1015", section("TABLES", "0|TABLE|2|LAYER|0|LAYER|5|B|2|Walls|0|ENDTAB|") +
                       section("ENTITIES", "0|VIEWPORT|5|A|" + code + "|B|"));
    EXPECT_EQ(object<OdDbViewport>(0xA).frozenLayers.size(), 1u);
    EXPECT_THAT(written(OdDb::kR2000), HasSubstr("|341|B|"));
    // The file gives no 90, so the status is a new viewport's with one bit added.
    EXPECT_THAT(written(OdDb::kR2004),
                HasSubstr("|331|B|90|" + std::to_string(0x8000 | OdDbViewport().status)));
  }
}

TEST_F(DxfReleases, eachIsWrittenWithItsOwnGroups) {
  read("AC1021",
       section("TABLES",
               "0|TABLE|2|BLOCK_RECORD|0|BLOCK_RECORD|5|B|2|Door|70|4|280|1|281|0|0|ENDTAB|"));
  // The last 0 starts the next record, which proves that in R2000 nothing follows the name. The
  // clip frame and the elements at 0.5 and -0.5 were not read but come from the database's
  // defaults.
  const std::pair<OdDb::DwgVersion, const char*> cases[] = {
      {OdDb::kR2000, "|AcDbBlockTableRecord|2|Door|0|"},
      {OdDb::kR2007, "|AcDbBlockTableRecord|2|Door|70|4|280|1|281|0|0|"},
      {OdDb::kR2007, "|$XCLIPFRAME|290|1|"},
      {OdDb::kR2010, "|$XCLIPFRAME|280|2|"},
      {OdDb::kR2010, "|49|0.5|62|256|6|ByLayer|49|-0.5|62|256|6|ByLayer|"}};
  for (const auto& [release, groups] : cases)
    EXPECT_TRUE(written(release).find(groups) != std::string::npos) << groups;
}

TEST_F(DxfReleases, dimensionsOverrideOnlyVariablesThatTheReleaseHas) {
  // The sizes and lengths of extension lines, how the text moves, the arrow head of a leader.
  read("AC1021", section("TABLES", "0|TABLE|2|BLOCK_RECORD|0|BLOCK_RECORD|5|B|2|_Dot|0|ENDTAB|") +
                     section("ENTITIES",
                             "0|LEADER|5|A|1001|ACAD|1000|DSTYLE|1002|{|1070|41|1040|3|"
                             "1070|49|1040|5|1070|279|1070|2|1070|341|1005|B|1002|}|"));
  // Each 1070 with a variable's code is followed by its value. R14 loses 49, has 287 with 5 for
  // 279 with 2, and names the arrow block under 5 instead of giving its handle under 341. R2000
  // loses only 49.
  const std::pair<OdDb::DwgVersion, const char*> cases[] = {
      {OdDb::kR14, "|{|1070|41|1040|3.0|1070|287|1070|5|1070|5|1000|_Dot|1002|}|"},
      {OdDb::kR2000, "|{|1070|41|1040|3.0|1070|279|1070|2|1070|341|1005|B|1002|}|"},
      {OdDb::kR2007, "|1070|49|1040|5.0|1070|279|1070|2|1070|341|1005|B|1002|}|"}};
  for (const auto& [release, groups] : cases) EXPECT_THAT(written(release), HasSubstr(groups));

  read("AC1014", section("BLOCKS", "0|BLOCK|2|_Dot|0|ENDBLK|") +
                     section("ENTITIES",
                             "0|LEADER|5|A|1001|ACAD|1000|DSTYLE|1002|{|"
                             "1070|287|1070|5|1070|5|1000|_Dot|1002|}|"));
  // The way back from R14: 287 with 5 gives a DIMTMOVE of 2, and the block under 5 becomes the
  // leader's arrow.
  const OdDbDimVars vars = object<OdDbLeader>(0xA).dimVars();
  EXPECT_EQ(vars.DIMTMOVE, 2);
  EXPECT_EQ(vars.DIMLDRBLK, db->recordNamed(OdDbFields::kBlocks, "_Dot"));
}

}  // namespace
