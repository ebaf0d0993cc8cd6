// Line styles and what they are made of.
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "tests/dgn/symbology/LineStyles.h"

#include <QFile>
#include <QTemporaryDir>

#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "kit/graphics/OdDbBasePE.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/dgn/symbology/Symbology.h"
#include "tests/support/samples.h"

namespace {

// Checks line styles from their stored resources to the strokes that are drawn. Most tests build a
// style with LineStyles, get its record by entry number, and look at its plain dashes, its
// components or the traits it fills in; others draw a line with it or read it back from a file.
// Dashes are defined in UORs and come back in working units. The factor uors is taken when the
// fixture is made, so a test that changes the master unit has to ask the model again.
struct LineStylesTest : Symbology {
  const double uors = model->convertWorkingUnitsToUORs(1);
  OdDgLineStyleTableRecordPtr styleOf(OdDgDatabase& design, uint32_t entryId) {
    return design.getLineStyleId(entryId).open<OdDgLineStyleTableRecord>();
  }
};

TEST_F(LineStylesTest, EveryDesignKnowsTheFirstEight) {
  struct Case {
    uint32_t entryId, found;
    size_t dashes;
  };
  // A number that nobody has, such as 123, gives the style 0, while by-level keeps its own number.
  // Neither has dashes.
  for (const Case& c : {Case{0, 0, 0}, Case{1, 1, 2}, Case{4, 4, 4}, Case{6, 6, 6}, Case{123, 0, 0},
                        Case{kDgLineStyleByLevel, kDgLineStyleByLevel, 0}}) {
    const auto style = styleOf(*database, c.entryId);
    ASSERT_TRUE(style) << c.entryId;
    EXPECT_EQ(style->getEntryId(), c.found);
    EXPECT_EQ(style->getPlainDashes().size(), c.dashes);
  }
  // The by-cell value that colours use is no line style and gives a null id. Line styles have
  // their own, kDgLineStyleByCell.
  EXPECT_TRUE(database->getLineStyleId(kDgByCell).isNull());
  // Asking twice must not make a second record for a built-in style.
  EXPECT_EQ(database->getLineStyleId(3), database->getLineStyleId(3));
  LineStyles own(*database);
  // The built-in styles take 0 to 7, so the first one added gets 8.
  EXPECT_EQ(own.addStyle("first", {}), 8u);
}

TEST_F(LineStylesTest, OtherProgramsNumberThemBelowZero) {
  REQUIRE_SAMPLE(path, "dgn/line-styles.dgn");
  const OdDgDatabasePtr design = OdDgDatabase::createObject();
  design->readFile(path);
  int found = 0;
  for (const OdDgElementId& id : design->getLineStyleTable()->components()->ids()) {
    const uint32_t entryId = id.open<OdDgLineStyleTableRecord>()->getEntryId();
    // Entry numbers are kept unsigned, so one below zero shows only after the cast. The count
    // makes sure that the sample has some.
    found += int32_t(entryId) < 0;
    EXPECT_EQ(design->getLineStyleId(entryId), id);
  }
  EXPECT_GT(found, 0);
}

TEST_F(LineStylesTest, SurviveTheFile) {
  const uint32_t fence = LineStyles(*database).addFence(uors);
  QTemporaryDir folder;
  const OdString path = folder.filePath("fence.dgn");
  database->writeFile(path);
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(path);
  const auto style = styleOf(*again, fence);
  EXPECT_EQ(style->getName(), "Fence");
  EXPECT_EQ(style->getPlainDashes(), (std::vector<double>{2, -1, 2, -1}));
  const auto& all = style->getComponents();
  ASSERT_EQ(all.size(), 2u);
  ASSERT_EQ(all[1].strokes.size(), 7u);  // with the places that are on no stroke
  const OdGiDgLinetypeStroke::Symbol& cross = all[1].strokes[2].symbol;
  EXPECT_EQ(cross.strokeMode, 3);
  // addFence() stores 1 / uors because the cross is one UOR wide. Read in working units, that
  // scale is 1.
  EXPECT_NEAR(cross.scale, 1, 1e-9);
  EXPECT_EQ(OdDgElementId::from(cross.id).open<OdDgCellHeader>()->components()->ids().size(), 2u);
}

TEST_F(LineStylesTest, ALineWithSymbolsIsNoDashedLine) {
  LineStyles own(*database);
  // Makes a compound of two components: a line with crosses on a base of 5 and -1, and then the
  // given line code. The name is the number of strokes, so calls with different counts do not
  // share one.
  const auto plainOf = [&](const std::vector<double>& line) {
    const auto symbols = odNew<OdDgLinePointResource>();
    symbols->base = own.define("", lineCode({5 * uors, -uors}), OdDgResourceLink::kLineCode);
    symbols->symbols.resize(1);
    symbols->symbols[0].symbol = own.defineCross(1);
    symbols->symbols[0].placement = 3;
    const auto compound = odNew<OdDgCompoundLineStyleResource>();
    compound->components.resize(2);
    compound->components[0].component = own.define("", symbols, OdDgResourceLink::kLinePoint);
    compound->components[1].component = own.define("", lineCode(line), OdDgResourceLink::kLineCode);
    const OdString name = OdString::number(line.size());
    return styleOf(*database, own.addStyle(name.toUtf8(),
                                           own.define("", compound, OdDgResourceLink::kCompound)))
        ->getPlainDashes();
  };
  EXPECT_TRUE(plainOf({uors}).empty());
  EXPECT_TRUE(plainOf({uors, uors}).empty());
  // The dashes are those of the second component. The base of the crosses, 5 and -1, does not come
  // into it; lines without a gap gave nothing above.
  EXPECT_EQ(plainOf({uors, -uors, uors}), (std::vector<double>{1, -1, 1}));
}

TEST_F(LineStylesTest, DashesAndSymbolsAreDrawn) {
  const uint32_t fence = LineStyles(*database).addFence(uors);
  const auto line = add<OdDgLine3d>(3);
  line->setEndPoint({12, 0, 0});
  line->setLineStyleEntryId(fence);
  const auto strokes = [this](const OdDgElement& e) {
    DrawnList list;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer vectorizer(list, &context);
    vectorizer.strokesOrdinaryLinetypes = true;
    vectorizer.draw(e);
    return list.all;
  };
  const auto expectFence = [&](double size) {
    const std::vector<Drawn> all = strokes(*line);
    // The fence repeats after 2 + 1 + 2 + 1 = 6 units. A line of 12 has room for two rounds, with
    // four dashes and two crosses of two lines each: 8. At double size one round fits, which makes
    // 4. Dashes come first, so the crosses start at half of the list.
    ASSERT_EQ(all.size(), size_t(size == 1 ? 8 : 4));
    const size_t dashes = all.size() / 2;
    EXPECT_TRUE(isNear(all[1].points, {{3 * size, 0, 0}, {5 * size, 0, 0}}));
    // A cross on every second dash, in the line's colour.
    EXPECT_TRUE(
        isNear(all[dashes].points, {{3.5 * size, -size / 2, 0}, {4.5 * size, size / 2, 0}}));
    // The lines of the cross have colour 9 in their cell, but the colour of the styled line
    // replaces it.
    EXPECT_EQ(all[dashes].traits.color, all[0].traits.color);
  };
  expectFence(1);
  model->setLineStyleScale(2);
  expectFence(2);

  // The dots of the styles that every design has are short lines, unless the line has weight 0.
  line->setLineStyleEntryId(1);
  const std::vector<Drawn> dots = strokes(*line);
  ASSERT_GT(dots.size(), 100u);
  EXPECT_NEAR(dots[0].points[0].distanceTo(dots[0].points[1]), 0.01, 1e-9);
  line->setLineWeight(0);
  const Points dot = strokes(*line).at(0).points;
  EXPECT_EQ(dot.front(), dot.back());
}

TEST_F(LineStylesTest, AreasHaveThemOnTheirOutlines) {
  LineStyles own(*database);
  const uint32_t dashed =
      own.addStyle("dashed", own.define("", lineCode({uors, -uors}), OdDgResourceLink::kLineCode));
  const auto shape = addSquare(3);
  const auto chain = add<OdDgComplexShape>(3);
  const auto outline = OdDgLineString3d::createObject();
  outline->setVertices(shape->vertices());
  chain->add(outline);
  for (OdDgGraphicsElement* area : std::initializer_list<OdDgGraphicsElement*>{shape, chain}) {
    area->setLineStyleEntryId(dashed);
    // The outline is 40 long and a dash with its gap takes 2, which makes 20. A side of 10 holds
    // five whole rounds, so no dash runs around a corner.
    EXPECT_EQ(drawn(*area, database).size(), 20u) << area->getElementType();
  }
}

TEST_F(LineStylesTest, FollowAChangeOfTheirUnits) {
  LineStyles own(*database);
  const OdDgElementId id = database->getLineStyleId(
      own.addStyle("dashed", own.define("", lineCode({uors, -uors}), OdDgResourceLink::kLineCode)));
  const auto style = id.open<OdDgLineStyleTableRecord>(kOdDgForWrite);
  const auto firstDash = [&style] {
    OdGiLinetypeTraits traits;
    style->setAttributes(traits);
    return traits.dashes.at(0).length;
  };
  EXPECT_EQ(firstDash(), 1);
  // The stored length stays the same. Read as UORs it was one working unit; with type 0 it is
  // taken as it stands, so the number itself comes out.
  style->setUnitsType(0);
  EXPECT_EQ(firstDash(), uors);
}

// Programs tell by them whether they have the whole style or a plain line type.
TEST_F(LineStylesTest, AnswerWhatTheyAre) {
  const auto flagsOf = [this](uint32_t entryId, OdGiSubEntityTraits&& traits) {
    return database->getLineStyleId(entryId).openElement()->setAttributes(traits);
  };
  EXPECT_EQ(flagsOf(0, OdGiLinetypeTraits()), 0x120000u);
  EXPECT_EQ(flagsOf(3, OdGiLinetypeTraits()), 0x080000u);
  // The same style answers with 0x100000 added when the traits can take a whole style instead of a
  // plain line type.
  EXPECT_EQ(flagsOf(3, OdGiDgLinetypeTraits()), 0x180000u);
  EXPECT_EQ(flagsOf(kDgLineStyleByCell, OdGiLinetypeTraits()), 0x108000u);
  EXPECT_EQ(flagsOf(kDgLineStyleByLevel, OdGiLinetypeTraits()), 0x110000u);
}

TEST_F(LineStylesTest, ResourcesAreAsLongAsFilesHaveThem) {
  const auto point = odNew<OdDgLinePointResource>();
  point->symbols.resize(2);
  const auto compound = odNew<OdDgCompoundLineStyleResource>();
  compound->components.resize(3);
  // A resource is a fixed part plus one entry for each stroke, symbol or component: here 208 + 96
  // = 304.
  EXPECT_EQ(lineCode({1, -1})->getDataSize(), 208u + 2 * 48);
  EXPECT_EQ(point->getDataSize(), 168u + 2 * 88);
  EXPECT_EQ(compound->getDataSize(), 176u + 3 * 56);
  EXPECT_EQ(odNew<OdDgPointSymbolResource>()->getDataSize(), 336u);

  // One of a type that nobody knows is kept.
  const auto known = OdDgLineStyleDefTableRecord::createObject();
  known->setResource(lineCode({1, -1}));
  std::vector<uint8_t> record = recordOf(*known);
  // The byte is changed in the written record, behind the element header. The next check makes
  // sure that it is the type before it is overwritten.
  uint8_t& type = record.at(size_t(known->header().headerEnd()) + 34);
  ASSERT_EQ(type, OdDgLineStyleResource::kLineCode);
  type = 77;
  const OdDgLineStyleDefTableRecordPtr unknown = readElementRecord(OdByteReader(record), database);
  EXPECT_EQ(unknown->getResourceType(), 77);
  // Writing the unknown resource has to give back the very bytes that were read.
  EXPECT_EQ(recordOf(*unknown), record);
}

TEST_F(LineStylesTest, DefinitionsAreFoundAmongTheCellsOfTheirSymbols) {
  const auto table = database->getLineStyleDefTable(kOdDgForWrite);
  table->components()->append(OdDgCellHeader2d::createObject());
  const auto dots = OdDgLineStyleDefTableRecord::createObject();
  dots->setName("Dots");
  table->add(dots);
  EXPECT_EQ(table->getAt("Dots"), dots->elementId());
  // The cell in the table has no name, and an empty name must not find it.
  EXPECT_TRUE(table->getAt("").isNull());
}

TEST_F(LineStylesTest, SymbolsOfResourceFilesBringTheirElements) {
  Bytes elements;
  for (double x : {1, 2}) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({x, 0, 0});
    const std::vector<uint8_t> record = recordOf(*line);
    // The stored form leaves out the first four bytes of a record.
    elements.insert(elements.end(), record.begin() + 4, record.end());
  }
  // The elements follow a fixed part of 324 bytes and their total size in bytes.
  Bytes stored = Bytes().zeros(324).u32({uint32_t(elements.size())});
  stored.insert(stored.end(), elements.begin(), elements.end());
  const auto symbol = odNew<OdDgPointSymbolResource>();
  OdDgFiler in{OdByteReader(stored)};
  symbol->fields(in);

  const OdDgElementId cell = symbol->getSymbolElementId(*database, 5, false);
  const std::vector<Drawn> lines = drawn(*cell.openElement(), database);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[1].points.back(), OdGePoint3d(2, 0, 0));
  // The second call has to find the cell that the first one made, not add the elements again.
  EXPECT_EQ(symbol->getSymbolElementId(*database, 5, false), cell);
}

TEST_F(LineStylesTest, OrdinaryLinetypesHaveTheSymbolsAsShapes) {
  // What files store is in larger ones.
  model->setMasterUnit(initUnitDefinition(OdDgUnitCode::kMillimeters));
  OdGiLinetypeTraits traits;
  // The master unit has just changed, so the fixture's uors no longer fits.
  const uint32_t fence = LineStyles(*database).addFence(model->convertWorkingUnitsToUORs(1));
  styleOf(*database, fence)->setAttributes(traits);
  std::vector<double> lengths;
  for (const OdGiLinetypeDash& dash : traits.dashes) lengths.push_back(dash.length);
  ASSERT_EQ(lengths, (std::vector<double>{2, -1, 1, 1, -1}));  // the cross is in the second dash
  // The dash of 2 is split in its middle, where the cross belongs, and the first half carries the
  // shape.
  const OdGiLinetypeDash& crossed = traits.dashes[2];
  EXPECT_EQ(crossed.flags, crossed.kShape);
  EXPECT_NEAR(crossed.shapeScale, 1, 1e-9);

  DrawnList list;
  OdGePoint2d moved;
  const auto style = OdDgElementId::from(crossed.style).open<OdDgTextStyleTableRecord>();
  ASSERT_EQ(style->getGiTextStyle().font->drawCharacter(crossed.shapeNumber, moved, list), eOk);
  ASSERT_EQ(list.all.size(), 2u);
  // The cross comes as a character of a font. There, its half width of 0.5 is 64, so one unit is
  // 128.
  EXPECT_TRUE(isNear(Points{list.all[0].points.front(), list.all[0].points.back()},
                     {{-64, -64, 0}, {64, 64, 0}}));
}

TEST_F(LineStylesTest, CompoundsThatNameOneAnotherManyTimesComeToAnEnd) {
  LineStyles own(*database);
  OdDgResourceLink inner;
  inner.setTypeTagFromKind(inner.kLinePoint);
  for (int depth = 0; depth < 15; ++depth) {
    const auto compound = odNew<OdDgCompoundLineStyleResource>();
    compound->components.resize(8);
    // Eight parts on each of 15 levels name the level below. Followed one by one, they would be 8
    // to the power of 15 visits, about 35 million million, so the search has to give up and yield
    // nothing.
    for (OdDgCompoundComponentInfo& part : compound->components) part.component = inner;
    inner = own.define("", compound, inner.kCompound);
  }
  EXPECT_TRUE(styleOf(*database, own.addStyle("many", inner))->getComponents().empty());
}

TEST_F(LineStylesTest, SimpleOnesAreLinetypesForOthers) {
  LineStyles own(*database);
  const auto dashesOf = [this](uint32_t entryId) {
    const auto answers = OdDbBaseDatabasePE::cast(database);
    OdDbLinetypeDescription linetype;
    answers->getLinetypeFromLineStyle(database, database->getLineStyleId(entryId), linetype);
    std::vector<double> dashes;
    for (const auto& dash : linetype.dashes) dashes.push_back(dash.length);
    return dashes;
  };
  const auto add = [&](const char* name, OdDgLineStyleResource* resource) {
    return dashesOf(own.addStyle(name, own.define("", resource, OdDgResourceLink::kLineCode)));
  };
  // No dashes means that there is no simple line type to offer: the style is solid, has symbols as
  // the fence does, or has a stroke with a width.
  EXPECT_TRUE(dashesOf(0).empty());
  for (uint32_t style = 1; style < 8; ++style) EXPECT_EQ(dashesOf(style), odDgBuiltInDashes(style));
  EXPECT_TRUE(dashesOf(own.addFence(uors)).empty());
  EXPECT_TRUE(add("one", lineCode({uors})).empty());
  EXPECT_EQ(add("dashes", lineCode({3 * uors, -uors})), (std::vector<double>{3, -1}));
  const auto wide = lineCode({3 * uors, -uors});
  wide->strokes[0].widthMode = 3;
  wide->strokes[0].startWidth = uors;
  EXPECT_TRUE(add("wide", wide).empty());
}

TEST_F(LineStylesTest, DefinitionsAreFoundByTheirNumber) {
  LineStyles own(*database);
  own.define("a", lineCode({5}), OdDgResourceLink::kLineCode);
  own.defineCross(1);
  own.define("b", lineCode({uors, -3 * uors}), OdDgResourceLink::kLineCode);
  const auto compound = odNew<OdDgCompoundLineStyleResource>();
  compound->components.resize(2);
  compound->components[0].component.setTypeTagFromKind(OdDgResourceLink::kLineCode);
  // This component has a type and a number but no handle. Numbers count from 0 among definitions
  // of the same type, so 1 is "b": the symbol defined between the two line codes is not counted.
  compound->components[0].component.id = 1;
  // The compound names itself as its second component. That part is dropped, which leaves one
  // component below.
  compound->components[1].component = own.define("self", compound, OdDgResourceLink::kCompound);
  // Runs after the definitions are in the table, since it looks up handles by their place there.
  own.definitions->resolveResourceReferences();
  EXPECT_NE(compound->components[0].component.handle, 0u);
  const uint32_t style = own.addStyle("self", compound->components[1].component);
  EXPECT_EQ(styleOf(*database, style)->getComponents().size(), 1u);
  EXPECT_EQ(styleOf(*database, style)->getPlainDashes(), (std::vector<double>{1, -3}));
}

TEST_F(LineStylesTest, ComeFromResourceFilesToo) {
  QTemporaryDir folder;
  const OdString path = folder.filePath("lstyle.rsc");
  // The file is closed when the lambda returns, so its bytes are on disk before anything loads it.
  const auto write = [&path](const QByteArray& bytes) {
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
  };
  write(resourceFile(10));
  database->getHostAppServices().setSymbolResourceFiles(QStringList{path});
  database->getHostAppServices().releaseSymbolResources();
  const auto table = database->getLineStyleTable();
  const auto hedge = table->getRscLineStyle("Hedge");
  ASSERT_TRUE(hedge);
  const OdDgElementId id = hedge->elementId();
  // "Hedge" and "Hidden" count; "Lost" does not, since its line code is not in the file.
  EXPECT_EQ(table->getRscLineStyleCount(), 2u);
  EXPECT_EQ(hedge->getEntryId(), 0xFF00u);
  EXPECT_EQ(hedge->getPlainDashes(), (std::vector<double>{4, -2}));
  EXPECT_EQ(hedge->getDescription(), path);
  EXPECT_EQ(database->getLineStyleId(0xFF00), id);
  EXPECT_EQ(table->findByName("HEDGE"), hedge);
  EXPECT_EQ(table->getRscLineStyleAt(0), hedge);
  EXPECT_FALSE(table->findByName("Lost"));
  const auto hidden = OdDgLineStyleTableRecord::createObject();
  hidden->setName("Hidden");
  hidden->setDatabase(database);
  // "Hidden" leads to the built-in style 3: its number in the file is 0x80000003, the top bit and
  // a 3. The record needs its name and database for this, but no place in a table.
  EXPECT_EQ(hidden->getPlainDashes(), odDgBuiltInDashes(3));

  // Damaged files cost what is damaged, other versions everything.
  const QByteArray whole = resourceFile(10);
  // Cuts the file after 0, 7, 14 and more bytes, so that the end falls into the header, the
  // directories and the data in turn. Loading has to come back from each of them.
  for (int size = 0; size < whole.size(); size += 7) {
    write(whole.left(size));
    OdDgLineStyleDefRscMap().loadResourceFile(path);
  }
  write(resourceFile(2));
  OdDgLineStyleDefRscMap other;
  other.loadResourceFile(path);
  EXPECT_EQ(other.getRscLineStyleCount(), 0u);
}

}  // namespace
