// V7 designs, a real one and some of our own, become elements, levels and views of a database.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgn/v7convert/V7Convert.h"
#include "tests/support/samples.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Reads the sample twice: converted, and as raw records. The counts pin down the converted model;
// then both sides are walked in step, and every graphic record must agree with its element in
// type, level, colour, weight and range.
TEST_F(V7Convert, DesignsOfOthersArriveWhole) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  open(path);
  EXPECT_FALSE(model->is3d());
  EXPECT_EQ(model->getName(), "Default");
  EXPECT_EQ(model->getMasterUnit().label, "ft");
  EXPECT_EQ(all<OdDgText>(*model).size(), 49u);
  const auto nodes = all<OdDgTextNode>(*model);
  ASSERT_EQ(nodes.size(), 1u);
  EXPECT_EQ(all<OdDgText>(*nodes[0]).size(), 3u);
  const auto cells = all<OdDgCellHeader>(*model);
  ASSERT_EQ(cells.size(), 24u);
  for (const auto& cell : cells) {
    EXPECT_EQ(cell->getName(), "DIVIOF");
    EXPECT_EQ(cell->getTransformation(), OdGeMatrix3d());
    EXPECT_EQ(all<OdDgLine>(*cell).size(), 7u);
  }

  // What the other program noted of its lines and cells: their box in UORs, level, colour, weight.
  const auto design = I_dgLibraryImpl::readFile(path);
  const auto references = all<OdDgReferenceAttachmentHeader>(*model);
  ASSERT_EQ(references.size(), 10u);
  EXPECT_EQ(references[0]->components()->ids().size(), 8u);  // a level mask for each view
  auto elements = all<OdDgGraphicsElement>(*model);
  // The walk below skips records of type 5, so the attachments made from them must go too. Keep
  // both filters alike, or the two sides shift against each other.
  elements.erase(std::remove_if(elements.begin(), elements.end(),
                                [](const auto& e) {
                                  return e->getElementType() == OdDgType::kReferenceAttachment;
                                }),
                 elements.end());
  size_t i = 0;
  for (const auto& record : *design) {
    const auto* const r = dynamic_cast<const CDispHeader*>(record.get());
    if (!r || r->getType() > 17 || r->getType() == 5) continue;
    // at() throws if there are more records than elements; the comparison after the loop finds the
    // opposite.
    const OdDgGraphicsElement& e = *elements.at(i++);
    EXPECT_EQ(e.getElementType(), r->getType());
    // Level 0 of a record has no counterpart and becomes the default level.
    EXPECT_EQ(e.getLevelEntryId(), r->getLevel() ? uint32_t(r->getLevel()) : kDgDefaultLevel);
    // The high byte is the colour, and the five bits above the lowest three are the weight: 0x0A1B
    // gives 10 and 3.
    EXPECT_EQ(e.getColorIndex(), uint32_t(r->getSymbology() >> 8));
    EXPECT_EQ(e.getLineWeight(), uint32_t(r->getSymbology() >> 3 & 31));
    EXPECT_EQ(e.header().display.range().max, r->getRange().max);
    if (r->getType() > 3) continue;  // texts are wider in one font than in another
    OdGeExtents3d box;
    ASSERT_EQ(e.getGeomExtents(box), eOk);
    // This sample has 100 UORs to a unit. The boxes may differ by one UOR, since stored ranges are
    // whole numbers.
    const auto inUors = [](const OdGePoint3d& p) { return OdGePoint2d(p.x * 100, p.y * 100); };
    EXPECT_TRUE(inUors(box.min).isEqualTo(r->getRange().min.convert2d(), 1));
    EXPECT_TRUE(inUors(box.max).isEqualTo(r->getRange().max.convert2d(), 1));
  }
  EXPECT_EQ(i, elements.size());
}

// They are centred, and only their range says how long their own program drew them.
TEST_F(V7Convert, TextsOfOthersLieWhereTheyWereDrawn) {
  for (const char* name : {"dgn/v7-2d.dgn", "dgn/v7-3d.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    open(path);
    // Length of one UOR in working units; the stored ranges are in UORs, the text positions are
    // not.
    const double uor = model->convertUORsToWorkingUnits(1);
    int found = 0;
    for (const auto& text : all<OdDgText>(*model)) {
      // Without height or length a text has no extent to compare, so it is passed over and not
      // counted.
      if (text->getHeightMultiplier() == 0 || text->getLengthMultiplier() == 0) continue;
      const OdGeExtents3d range = text->header().display.range();
      // Half the sum of both corners, scaled: from 1000 to 3000 with a UOR of 0.001 the middle is
      // 4000 * 0.0005 = 2.
      const OdGeVector3d middle = (range.min.asVector() + range.max.asVector()) * (uor / 2);
      EXPECT_TRUE(text->getPosition().isEqualTo(OdGePoint3d() + middle, 2 * uor)) << name << found;
      ++found;
    }
    // Keeps the test from passing when every text was skipped.
    EXPECT_GE(found, 4) << name;
  }
}

// Of all elements of a model, components included.
std::vector<std::vector<uint8_t>> records(const OdDgModel& model) {
  std::vector<std::vector<uint8_t>> all;
  // A std::function, as the lambda calls itself for the components. A parent comes before its
  // children, so equal lists mean equal nesting order as well as equal bytes.
  const std::function<void(OdDgElement&)> add = [&](OdDgElement& e) {
    OdByteWriter record;
    e.writeToFiler(record, OdDgFiler::kCopy);
    all.push_back(record.bytes);
    if (e.components()) e.components()->forEach(kOdDgForRead, add);
  };
  model.forEachElement(kOdDgForRead, add);
  return all;
}

// Writes the converted design out, reads it back into a second database, and compares the two by
// their records and by what they draw. Anything the conversion leaves in memory but that does not
// survive the file shows up here.
TEST_F(V7Convert, DesignsOfOthersAreTheSameAsV8Files) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  open(path);
  const std::vector<Drawn> before = drawn(*model, database);
  database->writeFile(folder.filePath("again.dgn"));
  const OdDgDatabasePtr again = OdDgDatabase::createObject();
  again->readFile(folder.filePath("again.dgn"));
  const std::vector<Drawn> after = drawn(*again->getActiveModelId().open<OdDgModel>(), again);
  EXPECT_EQ(records(*again->getActiveModelId().open<OdDgModel>()), records(*model));
  // Two empty drawings would be equal as well, so a minimum is asked for.
  EXPECT_GT(before.size(), 240u);
  EXPECT_TRUE(isNear(after, before, 1e-6));
  // The shorter length keeps the loop inside both lists when their sizes differ.
  for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    EXPECT_NEAR(after[i].style.textSize, before[i].style.textSize, 1e-9);
    EXPECT_EQ(after[i].style.typeface + after[i].style.fileName,
              before[i].style.typeface + before[i].style.fileName);
  }
}

// One shape carries four attributes and a fill. Three attributes and the fill must arrive, and the
// loss of the fourth must be told once without costing the shape.
TEST_F(V7Convert, AttributeDataGoAlong) {
  const auto design = newDesign(false);
  auto& r = add<CIsffShape>(*design, 6);
  r.setVertexCount(3);
  auto row = std::make_unique<CDMRSAttrib>();
  // The second word holds two things: its high byte 3 is the link type, and its low byte 5 is the
  // top of the row number, 5 << 16 | 1 = 0x050001.
  row->words = {1, 0x0305};
  auto old = std::make_unique<CUnknownAttrib>(uint16_t(21038));
  // The bytes 0 to 11, so that the result shows which were dropped: the first eight go and 8 to 11
  // remain.
  for (uint8_t i = 0; i < 12; ++i) old->data.append(i);
  auto other = std::make_unique<CUnknownAttrib>(uint16_t(45086));
  other->data = {1, 2, 3, 4};
  auto tooLong = std::make_unique<CUnknownAttrib>(uint16_t(0));  // for a row of a database
  tooLong->data.resize(28);
  // Goes in first, so its loss must not take the ones behind it along.
  r.getAttributes().push_back(std::move(tooLong));
  r.getAttributes().push_back(std::move(row));
  r.getAttributes().push_back(std::move(old));
  r.getAttributes().push_back(std::move(other));
  r.setProperties(CDispHeader::kHasAttributes);
  r.setFillColor(7);
  open(*design);

  EXPECT_EQ(services.warnings.size(), 1);
  const auto shape = all<OdDgShape>(*model).at(0);
  EXPECT_EQ(shape->getClosedFillColorIndex(), 7u);
  const auto link = shape->findLinkage<OdDgDMRSLinkage>();
  ASSERT_TRUE(link);
  EXPECT_EQ(link->getRowId(), 0x050001u);
  EXPECT_EQ(link->getLinkType(), 3);
  // Looks at the first linkage with this id. The id must be present, because its position is used
  // as an index unchecked.
  const auto payload = [&shape](uint16_t id) {
    const OdByteReader bytes =
        shape->linkages().all()[shape->linkages().equalRange(id).first].payload();
    return std::vector<int>(bytes.data(), bytes.data() + bytes.size());
  };
  EXPECT_THAT(payload(21038), ElementsAre(8, 9, 10, 11));  // without what only V7 files have
  EXPECT_THAT(payload(45086), ElementsAre(1, 2, 3, 4));
}

// Three lines ask for a style that is named and defined, one that is only named, and one without a
// name. The resource file and the services have to be ready before the design is opened, as styles
// are looked up during conversion.
TEST_F(V7Convert, LineStylesAreFoundByTheirNames) {
  QFile resources(folder.filePath("styles.rsc"));
  ASSERT_TRUE(resources.open(QIODevice::WriteOnly));
  resources.write(resourceFile(10));
  // Closing writes out what is still buffered, so that the reader finds the whole file.
  resources.close();
  services.setSymbolResourceFiles(QStringList{resources.fileName()});

  // Each name has a list of its own, and the linkages turn the highest bit of its number over.
  constexpr uint32_t kHedge = 0x7FFFFFFF, kUndefined = 0x7FFFFFFE, kUnnamed = 0x7FFFFFFD;
  const auto design = newDesign(false);
  // With the top bit turned, 0x7FFFFFFF is ~0u, "Hedge", and 0x7FFFFFFE is ~1u, "Wall", which the
  // resource file does not define. 0x7FFFFFFD becomes ~2u, which neither list names.
  for (const CustLineStyleEntry& entry : {CustLineStyleEntry{~1u, "Wall"}, {~0u, "Hedge"}}) {
    auto& names = static_cast<CIsffCustLineStyleDef&>(*design->Create(66, 23));
    names.setStyleCount(1);
    names.setStyle(0, entry);
  }
  // The modifiers show whether a style's attribute was taken over: where it was, the element has a
  // modification linkage.
  const auto widen = [](CCustStyleAttrib& style, uint32_t number) {
    style.setStyleNumber(number);
    style.setModifiers(1 << 3);
    style.setModifierValue3(5000);
  };
  for (uint32_t number : {kHedge, kUndefined, kUnnamed}) {
    auto style = std::make_unique<CCustStyleAttrib>();
    widen(*style, number);
    auto& line = add<CIsffLine>(*design, 3);
    line.setProperties(line.kHasAttributes);
    line.getAttributes().push_back(std::move(style));
  }
  auto& wall = add<CIsffMultiLine>(*design, 36);
  wall.setPointCount(2);
  wall.setProfileCount(2);
  wall.setFillColor(7);
  // Only the second profile gets the style; the first must keep style 0.
  widen(wall.createLineStyleAttribute(1), kHedge);
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto lines = all<OdDgLine>(*model);
  ASSERT_EQ(lines.size(), 3u);
  // The number in the database is not the one in the design, so it is taken from the first line
  // and followed to the table.
  const uint32_t hedge = lines[0]->getLineStyleEntryId();
  const auto style = database->getLineStyleId(hedge).open<OdDgLineStyleTableRecord>();
  ASSERT_TRUE(style);
  EXPECT_EQ(style->getPlainDashes(), (std::vector<double>{4, -2}));
  // The fallback is the low three bits of the symbology: 0x1B & 7 = 3. A style that is named but
  // undefined keeps its modifiers, while the unnamed one below loses them too.
  EXPECT_EQ(lines[1]->getLineStyleEntryId(), 3u);  // the plain one
  EXPECT_TRUE(lines[1]->peekLinkage<OdDgLineStyleModificationLinkage>());
  EXPECT_EQ(lines[2]->getLineStyleEntryId(), 3u);
  EXPECT_FALSE(lines[2]->peekLinkage<OdDgLineStyleModificationLinkage>());

  const auto multiline = all<OdDgMultiline>(*model).at(0);
  EXPECT_EQ(multiline->profiles()[0].symbology.style, 0u);
  EXPECT_EQ(multiline->profiles()[1].symbology.style, hedge);
  EXPECT_TRUE(multiline->peekLinkage<OdDgLineStyleModificationLinkage>());
  ASSERT_TRUE(multiline->peekLinkage<OdDgFillColorLinkage>());
  EXPECT_EQ(multiline->peekLinkage<OdDgFillColorLinkage>()->getColor(), 7u);
}

TEST_F(V7Convert, NamesOfLineStylesInDesignsOfOthersCostNothing) {
  for (const char* name : {"dgn/v7-2d.dgn", "dgn/v7-3d.dgn"}) {
    REQUIRE_SAMPLE(path, name);
    open(path);
    EXPECT_THAT(services.warnings, IsEmpty()) << name;
    // Without this, dropping all names would also pass as free of warnings.
    EXPECT_FALSE(database->getLineStyleTable()->createIterator()->done()) << name;
  }
}

TEST_F(V7Convert, LevelsViewsAndColours) {
  const auto design = newDesign(true);
  auto& header = *design->getDesignHeader();
  // 12 * 8000 = 96000 UORs make a foot, the measure for the view and the design point below.
  header.setWorkingUnits({"FT", "in", 12, 8000});
  CIsffViewInfo& info = header.getViewInfo(1);
  info.setFlags(0x0088);
  // Bits 0 and 2: levels 1 and 3 are visible, 2 and 4 are not.
  info.setLevelMask(0x5);
  info.setOrigin({96000, 0, 0});
  // Two feet by one. From the origin at x = 1 the view reaches to (1 + 2, 0 + 1) = (3, 1).
  info.setDelta({192000, 96000, 0});
  auto& names = static_cast<CIsffNamedLevel&>(*design->Create(66, 6));
  // Level names must be unique. The second "Walls" becomes "Walls-0", and "Default" on level 3
  // becomes "Default-0" because level 64 bears that name. Levels without a name are called by
  // their number, as "Level 6".
  const std::pair<uint16_t, const char*> named[] = {{5, "Walls"}, {7, "Walls"}, {3, "Default"}};
  names.setLevelCount(3);
  for (int i = 0; i < 3; ++i) {
    names.setLevelNumber(i, named[i].first);
    names.setLevelName(i, named[i].second);
  }
  auto& symbology = *design->getLevelSymbology();
  // Takes the level number itself, unlike the level symbology of an attachment, which counts from
  // zero.
  symbology.setSymbology(3, 0x0A1B);
  symbology.setUseOverrideColor(true);
  auto& colors = static_cast<CIsffColorMap&>(*design->Create(5, 1));
  colors.setValid(true);
  // The first stored colour belongs at 255 and the others move down by one: {1, 2, 3} is read back
  // at 255 as 0x030201, and red at 0 as 0x0000FF.
  const CIsffColorMap::Rgb first[] = {{1, 2, 3}, {255, 0, 0}};
  colors.setColors(0, 2, first);
  open(*design);

  EXPECT_EQ(model->getUorsPerStorageUnit(), 96000);
  EXPECT_EQ(database->openDesignFileHeader()->getDesignPoint2(), OdGePoint3d(96000, 96000, 96000));
  // The quotient is units per metre: one foot is 0.3048 m, so about 3.28 feet.
  EXPECT_NEAR(model->getMasterUnit().numerator / model->getMasterUnit().denominator, 1 / 0.3048,
              1e-9);
  const auto levels = database->getLevelTable();
  const auto name = [&](uint32_t n) { return levels->openRecord(n)->getName().toStdString(); };
  EXPECT_THAT((std::vector{name(3), name(5), name(6), name(7), name(63), name(64)}),
              ElementsAre("Default-0", "Walls", "Level 6", "Walls-0", "Level 63", "Default"));
  EXPECT_EQ(levels->openRecord(3)->getOverrideColorIndex(), 10u);
  EXPECT_TRUE(levels->openRecord(3)->getUseOverrideColorFlag());
  EXPECT_EQ(getColorPalette(database.get())[0], 0x0000FFu);
  EXPECT_EQ(getColorPalette(database.get())[255], 0x030201u);

  // Set from inside the callbacks; stays null if no view group has a view with index 1.
  OdDgViewPtr view;
  database->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForRead, [&](OdDgView& v) {
      if (v.getIndex() == 1) view = &v;
    });
  });
  ASSERT_TRUE(view);
  EXPECT_TRUE(view->getVisibleFlag());
  EXPECT_TRUE(view->getShowLineWeightsFlag());
  EXPECT_FALSE(view->getShowPatternsFlag());
  EXPECT_TRUE(view->getExtents().max.convert2d().isEqualTo({3, 1}, 1e-6));
  for (const auto& [level, visible] : {std::pair(1u, true), {2u, false}, {3u, true}, {4u, false}})
    EXPECT_EQ(view->isLevelVisible(*levels->openRecord(level)), visible) << level;
}

// Three designs of growing damage: an element that cannot be converted costs itself, a file cut
// inside its last line costs that line, and one cut too early is refused as a whole.
TEST_F(V7Convert, WhatIsDamagedCostsOnlyItself) {
  const auto design = newDesign(false);
  add<CIsffBSplineCurve>(*design, 27).setPoleCount(1);  // no curve
  for (int lines = 0; lines < 2; ++lines) add<CIsffLine>(*design, 3);
  open(*design);
  EXPECT_EQ(services.warnings.size(), 1);
  EXPECT_EQ(all<OdDgElement>(*model).size(), 2u);

  // The reader's losses are told as well: the file ends inside the last line.
  ASSERT_TRUE(QFile::resize(folder.filePath("design.dgn"),
                            qint64(I_dgLibraryImpl::countListLength(*design)) - 8));
  // The list still holds the warning of the first opening, and the curve fails again, so the
  // checks look for single texts rather than count.
  open(folder.filePath("design.dgn"));
  EXPECT_THAT(services.warnings, testing::Contains("1 damaged line NOT imported"));
  EXPECT_THAT(services.warnings,
              testing::Contains("The design lacks its end: it may have been cut short"));

  // Of a design that is cut before its first line nothing is left.
  ASSERT_TRUE(QFile::resize(folder.filePath("design.dgn"), 1600));
  EXPECT_THROW(open(folder.filePath("design.dgn")), OdError);
}

// As line styles keep their symbols.
TEST_F(V7Convert, ElementsWithoutADesign) {
  // Of these four records only the line and the multiline may arrive; the other two must be passed
  // over without touching the database.
  CIsffRecordsList records;
  add<CIsffLine>(records, 3).setVertex(1, {10, 20, 0});
  add<CIsffMultiLine>(records, 36).setPointCount(1);
  // What only a design can hold.
  auto order = std::make_unique<CIsffReferenceOrder>(uint16_t(66 << 8 | 25));
  order->appendEntry(1);
  records.append(std::move(order));
  records.Create(1, 0);
  CIsffOutStream bytes;
  writeIsffRecords(bytes, records);

  const OdDgDatabasePtr target = OdDgDatabase::createObject();
  target->initializeNewDatabase(true);
  const auto cell = OdDgCellHeader3d::createObject();
  // The cell joins the database first, so that the converted elements find one to belong to.
  target->addNonModelElement(cell);
  const OdRxModulePtr module = odrxLoadModule("DA_Dov7EV");
  auto& reader = static_cast<OdDgn7IOModule&>(*module);
  reader.convertV7ElementData(*cell, OdByteReader(bytes.bytes.bytes));
  const auto line = all<OdDgLine>(*cell).at(0);
  // Not scaled: without a design there are no working units, and 10 stays 10.
  EXPECT_EQ(line->getEndPoint(), OdGePoint3d(10, 20, 0));
  EXPECT_TRUE(line->is3dElement());
  EXPECT_EQ(all<OdDgElement>(*cell).size(), 2u);
  // The conversion must not make a model of its own or switch to another.
  EXPECT_EQ(target->getActiveModelId(), target->getDefaultModelId());
  reader.convertV7ElementData(*line, OdByteReader(bytes.bytes.bytes));  // has no components
  // Still one: the second call added nothing to the cell either.
  EXPECT_EQ(all<OdDgMultiline>(*cell).size(), 1u);
}

TEST_F(V7Convert, DesignsAreReadFromStreamsToo) {
  const auto design = newDesign(true);
  add<CIsffLine>(*design, 3);
  // Lives on the stack, so it must outlast the reading, and counted references must not delete it.
  OdStaticRxObject<OdMemoryStream> stream(I_dgLibraryImpl::writeBytes(*design));
  database = OdDgDatabase::createObject();
  // Found by this name because the fixture registers the static modules. The pointer has to be
  // kept while the module is used.
  const OdRxModulePtr reader = odrxLoadModule("DA_Dov7EV");
  static_cast<OdDgn7IOModule&>(*reader).readDesignStream(*database, stream);
  EXPECT_EQ(all<OdDgLine>(*database->getActiveModelId().open<OdDgModel>()).size(), 1u);
  // V7 is only read: writing such a file throws.
  EXPECT_THROW(static_cast<OdDgn7IOModule&>(*reader).writeDesignFile(*database, "a.dgn"), OdError);
}

TEST_F(V7Convert, OtherFilesAreRefused) {
  const OdString path = folder.filePath("other.dgn");
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  file.write("no design at all");
  file.close();
  EXPECT_THROW(OdDgDatabase::createObject()->readFile(path), OdError);
  const uint8_t deletedAndCutOff[] = {0, 0x83, 0xFF, 0, 0, 0, 0, 0};
  // A try block instead of EXPECT_THROW, as the code of the error matters too; ADD_FAILURE catches
  // the case that nothing is thrown.
  try {
    I_dgLibraryImpl::readBytes(OdByteReader(deletedAndCutOff, sizeof deletedAndCutOff));
    ADD_FAILURE();
  } catch (const OdError& e) {
    EXPECT_EQ(e.code(), eInvalidInput);
  }
}

}  // namespace

// Serves every V7Elements test linked into the program, those of V7AttachmentsTest.cpp included. A
// second instantiation under the same name elsewhere would clash with it.
INSTANTIATE_TEST_SUITE_P(Designs, V7Elements, testing::Bool(),
                         [](const auto& p) { return std::string(p.param ? "3d" : "2d"); });
