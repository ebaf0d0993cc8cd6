// What entities do with their data: refusals, transformations, taking apart, dimension variables.
#include <gtest/gtest.h>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionText.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbViewport.h"
#include "kit/graphics/OdFont.h"

namespace {

class Entities : public testing::Test {
 protected:
  void SetUp() override {
    odDbInitialize();
    db = OdDbDatabase::create();
    space = db->getModelSpaceId().get<OdDbBlockTableRecord>();
  }
  // Puts the entity in model space while it is still empty. The tests fill it afterwards, when it
  // can already reach the drawing's styles and blocks.
  template <class T>
  OdSmartPtr<T> add() {
    OdSmartPtr<T> e = odNew<T>();
    space->appendOdDbEntity(e);
    return e;
  }
  OdDbDatabasePtr db;
  OdDbBlockTableRecord* space = nullptr;
};

// The other test file has a function of the same name; the unnamed namespaces keep the two apart.
// Exceptions other than OdError pass through and fail the test.
template <class Call>
int codeOf(Call call) {
  try {
    call();
  } catch (const OdError& e) {
    return e.code();
  }
  return eOk;
}

bool near(const OdGePoint3d& a, const OdGePoint3d& b) { return a.isEqualTo(b, 1e-9); }

TEST_F(Entities, RefuseWhatTheyCantHold) {
  EXPECT_EQ(codeOf([] { odNew<OdDbText>()->setHeight(0); }), eInvalidInput);
  EXPECT_EQ(codeOf([] { odNew<OdDbMText>()->setLineSpacingFactor(4.1); }), eInvalidInput);
  EXPECT_EQ(codeOf([] { odNew<OdDbViewport>()->setWidth(0); }), eInvalidInput);
  EXPECT_EQ(codeOf([] { odNew<OdDbViewport>()->setCustomScale(1e-10); }), eInvalidInput);
  // A new hatch has no loops, so even index 0 is out of range.
  EXPECT_EQ(codeOf([] { odNew<OdDbHatch>()->getLoopAt(0); }), eInvalidIndex);
  EXPECT_EQ(codeOf([] { odNew<OdDbSpline>()->setNurbsData({}); }), eInvalidInput);
}

TEST_F(Entities, DimensionVariablesOverrideTheStyle) {
  auto* style = db->getDimStyleStandardId().get<OdDbDimStyleTableRecord>();
  // Set in the style and not in the dimension, so the 7 read below proves that variables without
  // an override come from the style.
  style->vars.DIMTXT = 7;
  auto d = add<OdDbAlignedDimension>();
  // Foreign data under the same application name, "ACAD". It must survive both the setting and the
  // clearing of overrides.
  OdResBufPtr other = OdResBuf::make(1001, "ACAD");
  other->setNext(OdResBuf::make(1000, "something else"));
  d->setXData(other);
  d->setDimVar(&OdDbDimVars::DIMSCALE, 2.0);
  // Setting a variable again must replace the first override, so 3 is read and not 2.
  d->setDimVar(&OdDbDimVars::DIMSCALE, 3.0);
  d->setDimVar(&OdDbDimVars::DIMCLRT, OdCmColor::index(3));
  EXPECT_EQ(d->dimVars().DIMSCALE, 3);
  EXPECT_EQ(d->dimVars().DIMCLRT.colorIndex(), 3);
  EXPECT_EQ(d->dimVars().DIMTXT, 7);
  EXPECT_EQ(codeOf([&] { d->setDimVar(&OdDbDimVars::DIMASZ, -1.0); }), eOutOfRange);
  d->clearDimVars();
  EXPECT_EQ(d->dimVars().DIMSCALE, 1);
  EXPECT_EQ(d->xData("ACAD")->next()->getString(), "something else");
}

TEST_F(Entities, CircleBecomesEllipseUnderUnequalScales) {
  OdSmartPtr<OdDbCircle> circle = odNew<OdDbCircle>();
  circle->setCenter({1, 1, 0});
  circle->setRadius(2);
  const OdGeMatrix3d stretch = OdGeMatrix3d::scaling({1, 3, 1});
  // A circle can't hold the result of unequal scales, so transformBy() refuses, and
  // getTransformedCopy() returns an entity of another class instead.
  EXPECT_EQ(circle->transformBy(stretch), eNotApplicable);
  const OdSmartPtr<OdDbEllipse> ellipse = OdDbEllipse::cast(circle->getTransformedCopy(stretch));
  ASSERT_TRUE(ellipse);
  EXPECT_TRUE(near(ellipse->center(), {1, 3, 0}));
  // The radius of 2 grows to 6 along y and stays 2 along x. The longer one is the major axis,
  // which gives a ratio of 2 / 6.
  EXPECT_NEAR(ellipse->majorAxis().length(), 6, 1e-9);
  EXPECT_NEAR(ellipse->radiusRatio(), 1 / 3.0, 1e-9);
}

TEST_F(Entities, MirroredTextStaysWhereItIs) {
  OdSmartPtr<OdDbText> text = odNew<OdDbText>();
  text->setTextString("abc");
  text->setHeight(2);
  text->setPosition({5, 1, 0});
  OdGeExtents3d before, after;
  text->getGeomExtents(before);
  ASSERT_EQ(text->transformBy(OdGeMatrix3d::mirroring({}, OdGeVector3d::kXAxis)), eOk);
  text->getGeomExtents(after);
  // Mirroring swaps the sides of the box: what was its left edge at x is now its right edge at -x.
  // The height must stay 2 and not take the sign of the mirroring.
  EXPECT_NEAR(after.max.x, -before.min.x, 1e-9);
  EXPECT_NEAR(after.min.y, before.min.y, 1e-9);
  EXPECT_NEAR(text->height(), 2, 1e-9);
}

TEST_F(Entities, BlockReferenceShowsItsBlockInPlace) {
  const OdDbObjectId blockId = db->recordNamed(OdDbFields::kBlocks, "Door");
  auto* block = blockId.get<OdDbBlockTableRecord>();
  // The origin is the point of the block that lands on the insertion position, so the line from x
  // = 1 to 2 counts as one from 0 to 1.
  block->setOrigin({1, 0, 0});
  OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
  line->setStartPoint({1, 0, 0});
  line->setEndPoint({2, 0, 0});
  // A part coloured by block takes the colour of the reference when it is taken apart, here 4.
  line->setColor(OdCmColor(OdCmColor::kByBlock));
  block->appendOdDbEntity(line);

  auto insert = add<OdDbMInsertBlock>();
  insert->setBlockTableRecord(blockId);
  insert->setPosition({10, 10, 0});
  insert->setRotation(kPi / 2);
  insert->setScaleFactors({2, 1, 1});
  insert->setColumns(2);
  insert->setColumnSpacing(5);
  insert->setColor(OdCmColor::index(4));
  std::vector<OdDbEntityPtr> parts;
  ASSERT_EQ(insert->explode(parts), eOk);
  ASSERT_EQ(parts.size(), 2u);
  const OdSmartPtr<OdDbLine> first = OdDbLine::cast(parts[0]), second = OdDbLine::cast(parts[1]);
  // The line from 0 to 1 is scaled to 0 to 2 and turned upright, so it runs from (10, 10) to (10,
  // 12). The second column lies 5 further along the turned x axis, at y = 15: the spacing turns
  // with the reference but is not scaled by its factor of 2, which would give 20.
  EXPECT_TRUE(near(first->startPoint(), {10, 10, 0}));
  EXPECT_TRUE(near(first->endPoint(), {10, 12, 0}));
  EXPECT_TRUE(near(second->startPoint(), {10, 15, 0}));
  EXPECT_EQ(first->color().colorIndex(), 4);

  // Moved as a whole, also by a matrix that mirrors.
  const OdGeMatrix3d m = OdGeMatrix3d::mirroring({}, OdGeVector3d::kYAxis);
  // The mirroring negates y, so the ends at y = 12 and 15 must come out at -12 and -15, still with
  // the right column first.
  ASSERT_EQ(insert->transformBy(m), eOk);
  parts.clear();
  insert->explode(parts);
  EXPECT_TRUE(near(OdDbLine::cast(parts[0])->endPoint(), {10, -12, 0}));
  EXPECT_TRUE(near(OdDbLine::cast(parts[1])->startPoint(), {10, -15, 0}));
}

TEST_F(Entities, TheBlockOfAMultileaderMovesWithIt) {
  const OdDbObjectId blockId = db->recordNamed(OdDbFields::kBlocks, "Balloon");
  blockId.get<OdDbBlockTableRecord>()->setOrigin({1, 0, 0});
  // A point in the block's own coordinates. Where it is shown after the transformation must be
  // where the matrix takes the place it was shown at before, whatever way location, rotation and
  // scale are stored.
  const OdGePoint3d shown{3, 1, 0};
  for (const OdGeMatrix3d& m :
       {OdGeMatrix3d::rotation(1, OdGeVector3d::kZAxis),
        OdGeMatrix3d::rotation(1, OdGeVector3d(1, 2, 3).normal()),
        OdGeMatrix3d::mirroring({}, OdGeVector3d::kYAxis), OdGeMatrix3d::scaling(OdGeScale3d(3))}) {
    // A new leader for each matrix, so that the transformations don't add up and a failure belongs
    // to one of them.
    auto leader = add<OdDbMLeader>();
    leader->content.hasBlock = true;
    leader->content.block = blockId;
    leader->content.location = {10, 20, 0};
    leader->content.rotation = 0.5;
    leader->content.blockScale = OdGeScale3d(2);
    const OdGePoint3d before = leader->blockReference()->blockTransform() * shown;
    ASSERT_EQ(leader->transformBy(m), eOk);
    EXPECT_TRUE(near(leader->blockReference()->blockTransform() * shown, m * before));
  }
}

TEST_F(Entities, ArraysAreTakenApartUpToALimitWhichIsTold) {
  const OdDbObjectId blockId = db->recordNamed(OdDbFields::kBlocks, "Seat");
  OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
  blockId.get<OdDbBlockTableRecord>()->appendOdDbEntity(point);
  auto seats = add<OdDbMInsertBlock>();
  seats->setBlockTableRecord(blockId);
  seats->setRows(100);
  // 100 rows by 100 columns are 10000 parts, just within the limit and without a message. With 101
  // columns there would be 10100, so the parts stop at 10000 and a message is left in the drawing.
  for (int columns : {100, 101}) {
    seats->setColumns(columns);
    // Taking the array apart a second time must give the same parts but no second message.
    for (int round = 0; round < 2; ++round) {
      std::vector<OdDbEntityPtr> parts;
      ASSERT_EQ(seats->explode(parts), eOk);
      EXPECT_EQ(parts.size(), 10000u);
    }
    EXPECT_EQ(db->messages.size(), columns == 100 ? 0u : 1u);
  }
}

TEST_F(Entities, BlocksThatHoldThemselvesHaveABox) {
  // Each block holds the next one ten times, the last one the first: 10^30 references in all.
  std::vector<OdDbBlockTableRecord*> blocks;
  // recordNamed() makes the block if the name is new, so the names "0" to "29" give thirty empty
  // blocks.
  for (int i = 0; i < 30; ++i)
    blocks.push_back(
        db->recordNamed(OdDbFields::kBlocks, QString::number(i)).get<OdDbBlockTableRecord>());
  for (int i = 0; i < 30; ++i) {
    OdSmartPtr<OdDbPoint> point = odNew<OdDbPoint>();
    blocks[size_t(i)]->appendOdDbEntity(point);
    for (int n = 0; n < 10; ++n) {
      OdSmartPtr<OdDbBlockReference> next = odNew<OdDbBlockReference>();
      // The remainder closes the ring: block 29 refers to block 0.
      next->setBlockTableRecord(blocks[size_t(i + 1) % 30]->objectId());
      next->setPosition({1, 0, 0});
      blocks[size_t(i)]->appendOdDbEntity(next);
    }
  }
  OdGeExtents3d e;
  ASSERT_EQ(blocks[0]->getGeomExtents(e), eOk);
  // Each reference moves its block by 1. The point of block 29 thus appears at x = 29 and that of
  // block 0 again at 30, where the box ends; following the ring further would have no end. Walking
  // the references one by one would not finish either.
  EXPECT_NEAR(e.max.x, 30, 1e-9);  // once around
}

TEST_F(Entities, CopiesOfOldPolylinesHaveTheirOwnVertices) {
  auto line = add<OdDb2dPolyline>();
  for (double x : {0.0, 1.0, 2.0}) {
    OdSmartPtr<OdDb2dVertex> v = odNew<OdDb2dVertex>();
    v->setPosition({x, 0, 0});
    line->appendVertex(v);
  }
  // The vertices are objects of their own. The copy needs its own set, which must move with it
  // even before it belongs to a drawing; if the two shared vertices, the original would move as
  // well.
  const OdSmartPtr<OdDb2dPolyline> copy = line->clone();
  ASSERT_EQ(copy->transformBy(OdGeMatrix3d::translation({0, 5, 0})), eOk);
  space->appendOdDbEntity(copy);
  std::vector<OdGePoint3d> points;
  line->forEachVertex<OdDb2dVertex>([&](auto& v) { points.push_back(line->vertexPosition(v)); });
  EXPECT_TRUE(near(points.at(2), {2, 0, 0}));
  points.clear();
  copy->forEachVertex<OdDb2dVertex>([&](auto& v) {
    // Once the copy is in the drawing, its vertices must name it as their owner and not the
    // polyline they were copied from.
    EXPECT_EQ(v.ownerId(), copy->objectId());
    points.push_back(copy->vertexPosition(v));
  });
  EXPECT_TRUE(near(points.at(2), {2, 5, 0}));
}

TEST_F(Entities, HatchPatternKeepsItsLinesWhenTurned) {
  OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
  OdDbHatch::Loop square;
  square.type = OdDbHatch::kPolyline;
  square.vertices = {{{0, 0}}, {{10, 0}}, {{10, 10}}, {{0, 10}}};
  hatch->appendLoop(square);
  const OdHatchPatternLine line{0, {0, 1}, {0, 2}, {3, -1}};
  // Angle, scale and origin are given apart from the lines. patternLines() must take them out
  // again and return the line as it was defined: angle 0 and a dash of 3, not 6.
  hatch->setPattern(OdDbHatch::kUserDefined, "MINE", kPi / 2, 2, {line}, {1, 0});
  const std::vector<OdHatchPatternLine> back = hatch->patternLines();
  ASSERT_EQ(back.size(), 1u);
  EXPECT_TRUE(back[0].basePoint.isEqualTo(line.basePoint));
  EXPECT_TRUE(back[0].offset.isEqualTo(line.offset));
  EXPECT_NEAR(back[0].angle, 0, 1e-12);
  EXPECT_NEAR(back[0].dashes[0], 3, 1e-12);

  // Upright lines at x = 1 - 2 + 4n, each of dashes of 6 and gaps of 2.
  std::vector<OdDbEntityPtr> parts;
  ASSERT_EQ(hatch->explode(parts), eOk);
  OdGeExtents3d e, one;
  for (const OdDbEntityPtr& part : parts) {
    part->getGeomExtents(one);
    e.addExt(one);
    EXPECT_NEAR(one.min.x, one.max.x, 1e-9);
  }
  EXPECT_NEAR(e.min.x, 3, 1e-9);
  EXPECT_NEAR(e.max.x, 7, 1e-9);
  // With a period of 8, dashes cover y from 0 to 6 and from 8 on, the latter cut off at 10. That
  // makes two parts on each of the two lines.
  EXPECT_EQ(parts.size(), 4u);
}

TEST_F(Entities, HatchPatternsThatBeginFarAwayOrShowNothingComeToAnEnd) {
  // Doubles near 1e20 are thousands apart, so a dash pattern of length 1 is lost there. Near 1e16
  // they are 2 apart, so a loop that adds 1 from there never arrives. The third pattern puts
  // 100000 lines across a height of 10, but they consist of gaps only.
  const OdHatchPatternLine lines[] = {
      {0, {1e20, 0}, {0, 2}, {-1, 0}}, {0, {0, -1e16}, {0, 1}, {}}, {0, {}, {0, 1e-4}, {-1e-4}}};
  for (const OdHatchPatternLine& line : lines) {
    OdSmartPtr<OdDbHatch> hatch = odNew<OdDbHatch>();
    OdDbHatch::Loop triangle;
    triangle.type = OdDbHatch::kPolyline;
    triangle.vertices = {{{0, 0}}, {{10, 0}}, {{10, 10}}};
    hatch->appendLoop(triangle);
    hatch->setPattern(OdDbHatch::kUserDefined, "MINE", 0, 1, {line}, {});
    std::vector<OdDbEntityPtr> parts;
    // The result code doesn't matter here, only that the call returns and gives no parts.
    hatch->explode(parts);
    EXPECT_TRUE(parts.empty());
  }
}

TEST_F(Entities, TextOfSeveralLinesComesApart) {
  OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setContents(
      "{\\fArial|b1;Wide} {\\H2x;\\C1;\\Lone}\\P\\S1/2; \\{two\\}\\~%%d\\P\\pqr;\\W0.5;end");
  text->setTextHeight(3);
  text->setWidth(50);
  text->setLocation({0, 100, 0});
  text->setAttachment(OdDbMText::kTopLeft);
  std::vector<OdDbEntityPtr> parts;
  ASSERT_EQ(text->explode(parts), eOk);
  const struct {
    const char* text;
    double height, y;
    // The first line hangs from the top at 100 by its tallest letters, 6, which gives 94. The next
    // ones follow 5 lower, 5/3 of the text height of 3. Height, colour and underline end with
    // their braces, so the second line is back to 3 and no colour. Single-line text has no
    // underline property, hence the %%u.
    OdCmColor color;
  } cases[] = {{"Wide ", 3, 94, {}},
               {"%%uone", 6, 94, OdCmColor::index(1)},
               {"1/2 {two} %%d", 3, 89, {}},
               {"end", 3, 84, {}}};
  ASSERT_EQ(parts.size(), std::size(cases));
  for (size_t i = 0; i < parts.size(); ++i) {
    const OdDbText& part = *OdDbText::cast(parts[i]);
    EXPECT_EQ(part.textString(), cases[i].text);
    EXPECT_EQ(part.height(), cases[i].height);
    EXPECT_NEAR(part.position().y, cases[i].y, 1e-9);
    EXPECT_EQ(part.color(), cases[i].color);
  }
  // The second piece must begin after "Wide " and not at the start of the line.
  EXPECT_GT(OdDbText::cast(parts[1])->position().x, 3);
  const OdDbText& end = *OdDbText::cast(parts[3]);
  EXPECT_EQ(end.widthFactor(), 0.5);
  EXPECT_EQ(end.horizontalMode(), OdDb::kTextRight);
  // The last paragraph is aligned to the right, so its point is at the left edge plus the width, 0
  // + 50.
  EXPECT_TRUE(end.alignmentPoint().isEqualTo({50, 84, 0}, 1e-9));
}

// So far from the start of the line a real design has what follows, in text heights.
TEST_F(Entities, TabsLeadToTheNextStop) {
  // Stops are 4 text heights apart, as the row of three tabs alone shows: 3 * 4 = 12. The first
  // text ends between 16 and 20, so its two tabs lead to 20 and 24.
  const std::pair<const char*, double> cases[] = {{"STRUCTURAL CONCRETE\t\t", 24},
                                                  {"CONCRETE FILL\t\t\t\t", 24},
                                                  {"FROM SURFACE IN CONTACT WITH SOIL\t\t\t\t", 40},
                                                  {"\t\t\t", 12}};
  for (const auto& [text, length] : cases)
    EXPECT_NEAR(OdFont::textExtents(text, 6).max.x, 6 * length, 1e-9) << text;
}

TEST_F(Entities, FeetAndInchesReadAsTheVariablesWant) {
  enum { kEngineering = 3, kArchitectural = 4 };
  // In feet and inches, zeros = 0 drops both zero feet and zero inches, 1 keeps both, and 3 drops
  // the feet but keeps the inches. For fractions, decimals is a power of two: 3 means eighths, so
  // 54.0625, halfway between 54 and 54 1/8, becomes 4'-6 1/8". 251.99 rounds to 252, which is
  // 21'-0".
  const struct {
    int format, decimals, zeros;
    double inches;
    const char* text;
  } cases[] = {{kArchitectural, 3, 3, 251.99, "21'-0\""},
               {kArchitectural, 3, 0, 252, "21'"},
               {kArchitectural, 3, 3, 4.5, "4 1/2\""},
               {kArchitectural, 1, 1, 6, "0'-6\""},
               // Of whole inches, halves go to the even one; of fractions, up.
               {kArchitectural, 0, 1, 54.5, "4'-6\""},
               {kArchitectural, 0, 1, 55.5, "4'-8\""},
               {kArchitectural, 0, 1, 54.50000001, "4'-7\""},
               {kArchitectural, 3, 1, 54.0625, "4'-6 1/8\""},
               {kEngineering, 2, 3, 154.25, "12'-10.25\""}};
  for (const auto& c : cases) {
    OdDbDimVars vars = db->header();
    vars.DIMLUNIT = c.format;
    vars.DIMFRAC = 2;
    vars.DIMDEC = c.decimals;
    vars.DIMZIN = c.zeros;
    EXPECT_EQ(odDbFormatLength(c.inches, vars), c.text);
  }
}

TEST_F(Entities, DimensionsAreDrawn) {
  auto d = add<OdDbRotatedDimension>();
  d->setXLine1Point({0, 0, 0});
  d->setXLine2Point({10, 4, 0});
  d->setDimLinePoint({10, 8, 0});
  // The dimension measures along x, so the points are 10 apart in spite of their different
  // heights. The factor of 2 and one decimal make that "20.0".
  d->setDimVar(&OdDbDimVars::DIMLFAC, 2.0);
  d->setDimVar(&OdDbDimVars::DIMDEC, 1);
  d->recomputeDimBlock();
  const auto* block = d->dimBlockId().get<OdDbBlockTableRecord>();
  ASSERT_TRUE(block);
  EXPECT_TRUE(block->getName().startsWith("*D"));
  OdString text;
  OdGeExtents3d lines;
  int arrows = 0;
  block->forEachEntity([&](const OdDbEntity& e) {
    if (auto t = OdDbMText::cast(&e)) text = t->contents();
    if (auto l = OdDbLine::cast(&e)) lines.addPoint(l->startPoint()), lines.addPoint(l->endPoint());
    arrows += e.isA()->dxfName == "SOLID";
  });
  EXPECT_EQ(text, "20.0");
  EXPECT_EQ(arrows, 2);
  EXPECT_NEAR(lines.min.x, 0, 1e-9);
  EXPECT_NEAR(lines.max.x, 10, 1e-9);
  // The extension lines go past the dimension line at y = 8 by DIMEXE.
  EXPECT_NEAR(lines.max.y, 8 + d->dimVars().DIMEXE, 1e-9);

  // The picture goes wherever the dimension does.
  const OdGeMatrix3d tilt = OdGeMatrix3d::translation({5, 6, 7}) *
                            OdGeMatrix3d::rotation(kPi / 2, {1, 0, 0}) *
                            OdGeMatrix3d::rotation(kPi / 2, {0, 0, 1});
  OdGeExtents3d expected, found;
  d->getGeomExtents(expected);
  // Quarter turns take a box along the axes to another such box, so the transformed box is exact.
  // With other angles it would be larger than the box of the turned dimension.
  expected.transformBy(tilt);
  d->transformBy(tilt);
  for (const auto change : {&OdDbDimension::settleBlock, &OdDbDimension::recomputeDimBlock}) {
    EXPECT_EQ(d->getGeomExtents(found), eOk);
    EXPECT_LT(found.min.distanceTo(expected.min) + found.max.distanceTo(expected.max), 1e-6);
    (*d.*change)();
  }

  auto angle = add<OdDb2LineAngularDimension>();
  angle->setXLine1Start({0, 0, 0});
  angle->setXLine1End({10, 0, 0});
  angle->setXLine2Start({0, 0, 0});
  angle->setXLine2End({10, 10, 0});
  angle->setArcPoint({-5, 1, 0});  // on the far side of both lines
  // The lines point to 0 and 45 degrees, and backwards to 180 and 225. The arc point lies at about
  // 169 degrees, in the sector from 45 to 180, so 135 degrees are measured and not the 45 between
  // the lines as drawn.
  EXPECT_NEAR(angle->measurement(), 3 * kPi / 4, 1e-9);
}

TEST_F(Entities, DimensionsShowFlippedArrowsAndFrames) {
  auto d = add<OdDbRotatedDimension>();
  d->setXLine2Point({10, 0, 0});
  d->setDimLinePoint({0, 3, 0});
  const auto drawn = [&] {
    std::pair<int, double> lines;  // how many, and how far they reach to the left
    // The picture is built anew before it is read, because the settings changed between the calls
    // only show in a new block.
    d->recomputeDimBlock();
    d->dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& e) {
      if (auto l = OdDbLine::cast(&e))
        lines = {lines.first + 1, std::min({lines.second, l->startPoint().x, l->endPoint().x})};
    });
    return lines;
  };
  const auto [usual, left] = drawn();
  EXPECT_NEAR(left, 0, 1e-9);
  d->setArrowFlipped(false, true);
  const double arrow = d->dimVars().DIMASZ;
  // The flipped arrow lies outside the extension line at x = 0 and brings one more line, which
  // reaches two arrow lengths to the left.
  EXPECT_EQ(drawn().first, usual + 1);
  EXPECT_NEAR(drawn().second, -2 * arrow, 1e-9);
  d->setDimVar(&OdDbDimVars::DIMGAP, -0.1);
  // A negative gap stands for a frame around the text: its four lines come on top of the one of
  // the flipped arrow.
  EXPECT_EQ(drawn().first, usual + 5);
}

// As other programs label the same lengths.
TEST_F(Entities, LabelsOfDimensionsNameFeetInchesAndASecondUnit) {
  const struct {
    double length;
    int zeros;
    const char* text;
  } cases[] = {{108, 1, "9'-0\""},          {4, 1, "0'-4\""},         {10, 0, "10\""},
               {144.625, 1, "12'-0 5/8\""}, {47.999999, 1, "4'-0\""}, {47.999999, 0, "4'"}};
  OdDbDimVars vars;
  vars.DIMLUNIT = 4;
  vars.DIMFRAC = 2;
  for (const auto& c : cases) {
    vars.DIMZIN = c.zeros;
    EXPECT_EQ(odDbFormatLength(c.length, vars), c.text);
  }
  // Resetting also takes back DIMFRAC, so the last format of this part shows its fraction stacked,
  // with \S, and not as plain 5/8.
  vars = OdDbDimVars();
  vars.DIMDEC = 2;
  EXPECT_EQ(odDbFormatLength(0.125, vars), "0.13");  // halves go up
  EXPECT_EQ(odDbFormatLength(1.005, vars), "1.01");  // though the nearest number is below
  // 4e-10 below the half still counts as a half and goes up; 2e-8 below it, in the next line, does
  // not.
  EXPECT_EQ(odDbFormatLength(58.1249999996, vars), "58.13");
  EXPECT_EQ(odDbFormatLength(58.12499998, vars), "58.12");
  vars.DIMAUNIT = 1;
  vars.DIMADEC = 2;
  // 29.9999 degrees are 29 degrees and 59.994 minutes. The minutes round to 60 and must carry into
  // the degrees.
  EXPECT_EQ(odDbFormatAngle(29.9999 * kPi / 180, vars), "30%%d0'");
  vars.DIMLUNIT = 4;
  vars.DIMDEC = 4;
  vars.DIMTFAC = 0.71;
  // The fraction is written at DIMTFAC times the text height, and the zero inches stay in front of
  // it.
  EXPECT_EQ(odDbFormatLength(144.625, vars), "12'-0{\\H0.71x;\\S5/8;}\"");

  auto d = add<OdDbRotatedDimension>();
  d->setXLine2Point({108, 0, 0});
  // So near the measured points that the extension lines have hardly any room, which the count of
  // lines at the end depends on.
  d->setDimLinePoint({0, 0.05, 0});
  d->setDimVar(&OdDbDimVars::DIMDEC, 0);
  d->setDimVar(&OdDbDimVars::DIMALT, true);
  d->setDimVar(&OdDbDimVars::DIMALTD, 0);
  const auto drawn = [&] {
    QStringList texts;
    d->recomputeDimBlock();
    d->dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& e) {
      // Notes on which side of the dimension line, at y = 0.05, a text stands.
      if (auto* t = dynamic_cast<const OdDbMText*>(&e))
        texts << t->contents() + (t->location().y > 0.05 ? " above" : " below");
    });
    return texts;
  };
  // Starts from the variables in force, so that writing the whole set back keeps the overrides
  // made above.
  vars = d->dimVars();
  vars.DIMTAD = 1;
  d->setDimVars(vars);
  // The second unit is 108 * 25.4 = 2743.2, shown without decimals in brackets.
  EXPECT_EQ(drawn(), QStringList{"108 [2743] above"});
  vars.DIMPOST = "\\X";  // what follows stands below the line
  d->setDimVars(vars);
  EXPECT_EQ(drawn(), (QStringList{"108 above", "[2743] below"}));
  // The extension lines of a close dimension begin beyond it.
  int lines = 0;
  d->dimBlockId().get<OdDbBlockTableRecord>()->forEachEntity(
      [&](const OdDbEntity& e) { lines += e.isA()->dxfName == "LINE"; });
  // Two extension lines and one unbroken dimension line.
  EXPECT_EQ(lines, 3);
}

}  // namespace
