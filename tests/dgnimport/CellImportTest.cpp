// Cells of designs in drawings.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/detailing/OdDgDetailingSymbolKinds.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/v7reader/convert/OdDgn7IOModuleImpl.h"
#include "dgnimport/Placements.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/database/OdDbText.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

// Puts cells, shared cells and tags into a design, imports it, and checks the blocks, references,
// attributes and texts that come out. The tests compare what is seen rather than how it is stored:
// seenEnds() follows block references down to their lines and returns the line ends in the
// coordinates of model space, so a wrong block origin or transform shows up as a moved point.
// line() and sharedCell() put their elements on the default level; a test that is about levels
// sets its own afterwards. The last test does the same for a whole sample map, by comparing boxes.
class CellImport : public DgnImport {
 protected:
  static OdDgLine3dPtr line(const OdGePoint3d& start, const OdGePoint3d& end) {
    const auto e = OdDgLine3d::createObject();
    e->setStartPoint(start);
    e->setEndPoint(end);
    e->setLevelEntryId(kDgDefaultLevel);
    return e;
  }
  static OdDgSharedCellReferencePtr sharedCell(const char* name) {
    const auto e = OdDgSharedCellReference::createObject();
    e->setDefinitionName(name);
    e->setLevelEntryId(kDgDefaultLevel);
    return e;
  }
  // Where the lines of model space are seen, those in blocks included.
  std::vector<OdGePoint3d> seenEnds(OdDbObjectId block = {}, const OdGeMatrix3d& m = {}) const {
    std::vector<OdGePoint3d> ends;
    for (const OdDbLine* l : all<OdDbLine>(block)) ends.push_back(m * l->endPoint());
    // The outer transform stands on the left, so a point goes through its own block's placement
    // first and then through those around it. Lines of a block come before those of the blocks
    // nested in it, an order the expectations rely on.
    for (const OdDbBlockReference* r : all<OdDbBlockReference>(block))
      for (const OdGePoint3d& p : seenEnds(r->blockTableRecord(), m * r->blockTransform()))
        ends.push_back(p);
    return ends;
  }
};

MATCHER_P(Near, p, "") { return arg.isEqualTo(p, 1e-6); }

TEST_F(CellImport, CellsBecomeBlocksWhereTheyStood) {
  // Ordinary cells carry their own contents, so two of the same name need two blocks, and the
  // second name gets a suffix. A cell without a name gets a generated one.
  for (const char* name : {"Door", "Door", ""}) {
    const auto cell = OdDgCellHeader3d::createObject();
    cell->setName(name);
    cell->setLevelEntryId(kDgDefaultLevel);
    cell->setOrigin({10, 20, 0});
    cell->setTransformation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis) *
                                OdGeMatrix3d::scaling(OdGeScale3d(2)),
                            false);
    // Added after the frame is set, the line keeps its design coordinates; the frame doesn't move
    // it.
    cell->add(line({10, 20, 0}, {10, 22, 0}));
    const auto inner = OdDgCellHeader3d::createObject();
    inner->setName("Handle");
    inner->setLevelEntryId(kDgDefaultLevel);
    inner->add(line({10, 21, 0}, {9, 21, 0}));
    cell->add(inner);
    model->addElement(cell);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());
  const auto references = all<OdDbBlockReference>();
  ASSERT_EQ(references.size(), 3u);
  std::vector<OdString> names;
  for (const OdDbBlockReference* r : references)
    names.push_back(r->blockTableRecord().get<OdDbBlockTableRecord>()->getName());
  EXPECT_THAT(names, testing::ElementsAre("Door", "Door_2", "AnonymusCell1"));
  EXPECT_TRUE(references[0]->position().isEqualTo({10, 20, 0}, 1e-6));
  EXPECT_NEAR(references[0]->rotation(), kPi / 2, 1e-9);
  EXPECT_NEAR(references[0]->scaleFactors().sx, 2, 1e-9);
  // The line runs by {0, 2, 0} from the cell's origin. Turned back by 90 degrees that is {2, 0,
  // 0}, and halved for the scale of 2 it is {1, 0, 0}.
  EXPECT_TRUE(
      all<OdDbLine>(references[0]->blockTableRecord())[0]->endPoint().isEqualTo({1, 0, 0}, 1e-6));
  const OdGePoint3d outer{10, 22, 0}, inner{9, 21, 0};
  EXPECT_THAT(seenEnds(), testing::ElementsAre(Near(outer), Near(inner), Near(outer), Near(inner),
                                               Near(outer), Near(inner)));
}

TEST_F(CellImport, ACellInAWallStandsUprightInAFlatBlock) {
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setTransformation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kXAxis), false);
  cell->add(line({}, {1, 0, 2}));
  model->addElement(cell);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The quarter turn about the x axis isn't in the reference's normal, so the upright shape has to
  // be held by the lines within the block.
  EXPECT_TRUE(all<OdDbBlockReference>().at(0)->normal().isEqualTo(OdGeVector3d::kZAxis));
  EXPECT_THAT(seenEnds(), testing::ElementsAre(Near(OdGePoint3d{1, 0, 2})));
}

TEST_F(CellImport, FramesAreTurnedEitherWayAndNotAtAllWhenTheyStandUpright) {
  const auto frame = OdDgCellHeader3d::createObject();
  frame->setTransformation(OdGeMatrix3d::rotation(-kPi / 6, OdGeVector3d::kZAxis));
  EXPECT_DOUBLE_EQ(TD_DGN_IMPORT::getFrame3dRotation(*frame), -kPi / 6);
  // This turn sends the frame's x axis straight down, to {0, 0, -1}. Seen from above it has no
  // direction left to measure, hence the 0 below.
  frame->setTransformation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kYAxis));
  EXPECT_EQ(TD_DGN_IMPORT::getFrame3dRotation(*frame), 0);
}

TEST_F(CellImport, AMarkerArrivesWithWholeTextsAndFilledArrowheads) {
  const auto node = OdDgTextNode3d::createObject();
  node->setHeightMultiplier(2);
  // The text comes in two pieces within one node and has to arrive as one multiline text with the
  // pieces joined.
  for (const char* letters : {"C0301-", "001"}) {
    const auto text = OdDgText3d::createObject();
    text->setHeightMultiplier(2);
    text->setLengthMultiplier(2);
    text->setText(letters);
    node->add(text);
  }
  const auto marker = OdDgArrowMarker3d::createObject();
  marker->setLevelEntryId(kDgDefaultLevel);
  model->addElement(marker);
  marker->initialize(node, nullptr, 3, false);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbObjectId block = all<OdDbBlockReference>().at(0)->blockTableRecord();
  ASSERT_EQ(all<OdDbMText>(block).size(), 1u);
  EXPECT_TRUE(all<OdDbMText>(block)[0]->contents().contains("C0301-001"));
  EXPECT_EQ(all<OdDbHatch>(block).size(), 1u);  // that of the leader begins as an outline
}

TEST_F(CellImport, SharedCellsAreOneBlock) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Tree");
  definition->add(line({0, 0, 0}, {1000, 0, 0}));  // in UORs
  design->addNonModelElement(definition);
  for (double x : {5, 50}) {
    const auto reference = OdDgSharedCellReference::createObject();
    reference->setDefinitionName("Tree");
    reference->setLevelEntryId(kDgDefaultLevel);
    reference->setOrigin({x, 0, 0});
    reference->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(0.001)));
    model->addElement(reference);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());
  const auto references = all<OdDbBlockReference>();
  ASSERT_EQ(references.size(), 2u);
  EXPECT_EQ(references[0]->blockTableRecord(), references[1]->blockTableRecord());
  // Each end is 1000 * 0.001 = 1 from its reference's origin, which gives 5 + 1 = 6 and 50 + 1 =
  // 51.
  EXPECT_THAT(seenEnds(),
              testing::ElementsAre(Near(OdGePoint3d{6, 0, 0}), Near(OdGePoint3d{51, 0, 0})));
}

TEST_F(CellImport, ASharedCellInAColorOfItsOwnHasABlockOfItsOwn) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Tree");
  definition->add(line({0, 0, 0}, {1000, 0, 0}));
  design->addNonModelElement(definition);
  const auto red = sharedCell("Tree");
  red->setOrigin({5, 0, 0});
  red->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(0.001)));
  red->setColorOverride(true);
  red->setColorIndex(3);
  model->addElement(red);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbBlockReference& reference = *all<OdDbBlockReference>().at(0);
  // The override is applied to the line within the block, so the block can't serve references of
  // other colors. Its geometry is already in place: the reference adds no transform, and the end
  // is still seen at 5 + 1 = 6.
  EXPECT_TRUE(reference.blockTransform().isIdentity());
  EXPECT_EQ(all<OdDbLine>(reference.blockTableRecord()).at(0)->color().rgbValue(), 0xFF0000u);
  EXPECT_THAT(seenEnds(), testing::ElementsAre(Near(OdGePoint3d{6, 0, 0})));
}

TEST_F(CellImport, ASharedCellMayPutItsElementsOnItsOwnLevelInItsOwnWeight) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Tree");
  const auto trunk = line({0, 0, 0}, {1000, 0, 0});
  trunk->setLevelEntryId(addLevel("Wood")->getEntryId());
  definition->add(trunk);
  design->addNonModelElement(definition);
  const auto level = addLevel("Garden");
  // Both references have the level and the weight set, but each overrides with just one of them.
  // The other has to come from the trunk.
  for (const bool isOnLevel : {false, true}) {
    const auto tree = sharedCell("Tree");
    tree->setLevelId(level->elementId());
    tree->setLineWeight(7);
    tree->setLevelOverride(isOnLevel);
    tree->setWeightOverride(!isOnLevel);
    model->addElement(tree);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<std::pair<std::string, int>> looks;
  for (const OdDbBlockReference* tree : all<OdDbBlockReference>())
    for (const OdDbLine* l : all<OdDbLine>(tree->blockTableRecord()))
      looks.emplace_back(l->layer().toStdString(), l->lineWeight());
  // The first tree overrides the weight: the trunk stays on Wood, and weight 7 becomes 100, which
  // is 1 mm. The second overrides the level: the trunk moves to Garden and keeps its weight of 0.
  EXPECT_THAT(looks, testing::ElementsAre(std::pair("Wood", 100), std::pair("Garden", 0)));
}

TEST_F(CellImport, SharedCellsThatHoldOneAnotherEnd) {
  for (const auto& [name, shows] : {std::pair("Hen", "Egg"), std::pair("Egg", "Hen")}) {
    const auto definition = OdDgSharedCellDefinition::createObject();
    definition->setName(name);
    definition->add(line({0, 0, 0}, {1, 0, 0}));
    // The reference sits in an ordinary cell, so the loop has to be noticed through a level of
    // nesting and not just directly below the definition.
    const auto inner = OdDgCellHeader3d::createObject();
    inner->add(sharedCell(shows));
    definition->add(inner);
    design->addNonModelElement(definition);
  }
  model->addElement(sharedCell("Hen"));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_THAT(messages(), testing::ElementsAre("shared cell within itself NOT imported"));
  // One line from Hen and one from Egg; the Hen within the Egg is where it stops.
  EXPECT_EQ(seenEnds().size(), 2u);
}

TEST_F(CellImport, ASolidIsLeftOutWithItsOwnLevel) {
  const auto frozen = addLevel("Frozen");
  frozen->setIsFrozenFlag(true);
  for (const bool isOwnFrozen : {false, true}) {
    const auto cell = OdDgCellHeader3d::createObject();
    cell->setName("Smart Solid");
    const auto part = line({}, {isOwnFrozen ? 2.0 : 1.0, 0, 0});
    cell->add(part);
    model->addElement(cell);
    // One of the two levels is frozen in each pass, first the part's and then the solid's. Only
    // the line ending at x = 1 arrives: the solid's own level decides, and that of its part
    // doesn't count.
    cell->setLevelEntryId(isOwnFrozen ? frozen->getEntryId() : kDgDefaultLevel);
    part->setLevelEntryId(isOwnFrozen ? kDgDefaultLevel : frozen->getEntryId());
  }
  importer->properties()->put("DontImportInvisibleElements", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenEnds(), testing::ElementsAre(Near(OdGePoint3d{1, 0, 0})));
}

TEST_F(CellImport, TagsBelongToTheirCell) {
  const auto set = OdDgTagDefinitionSet::createObject();
  set->setName("Doors");
  const uint16_t width = set->addDefinition(OdDgTagValue::kLong, "Clear width")->getId();
  const uint16_t blank = set->addDefinition(OdDgTagValue::kString, "Maker")->getId();
  design->addNonModelElement(set);
  const auto cell = OdDgCellHeader3d::createObject();
  cell->setName("Door");
  cell->setLevelEntryId(kDgDefaultLevel);
  cell->add(line({0, 0, 0}, {900, 0, 0}));
  model->addElement(cell);
  // The tied width becomes a filled attribute of the door's reference and the tied maker an
  // attribute without a value. The width that isn't tied has no reference to belong to, so it
  // becomes a plain text.
  for (const auto& [isTied, id] : {std::pair(true, width), {false, width}, {true, blank}}) {
    const auto tag = OdDgTagElement::createObject();
    model->addElement(tag);
    tag->setTagDefinitionId(set->elementId(), id);
    if (id == width) tag->setValue(int32_t(900));
    tag->setHeight(50);
    tag->setWidth(50);
    tag->setOrigin({10, 20, 0});
    tag->setLevelEntryId(kDgDefaultLevel);
    if (isTied) tag->setAssociatedElement(cell->elementId(), false);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());
  const auto attributes = all<OdDbBlockReference>()[0]->attributes();
  ASSERT_EQ(attributes.size(), 2u);
  EXPECT_EQ(attributes[1].get<OdDbAttribute>()->tag(), "Maker") << "to be filled in";
  const auto& attribute = *attributes[0].get<OdDbAttribute>();
  // An attribute's tag can't hold spaces, so the one in the definition's name becomes an
  // underscore.
  EXPECT_EQ(attribute.tag(), "Clear_width");
  EXPECT_EQ(attribute.textString(), "900");
  EXPECT_NEAR(attribute.height(), 50, 1e-6);
  ASSERT_EQ(all<OdDbText>().size(), 1u);
  EXPECT_TRUE(all<OdDbText>()[0]->alignmentPoint().isEqualTo({10, 20, 0}, 1e-6));
}

TEST_F(CellImport, TagsAreSeenWhereTheDesignShowsThem) {
  const auto set = OdDgTagDefinitionSet::createObject();
  set->setName("Doors");
  const uint16_t maker = set->addDefinition(OdDgTagValue::kString, "Maker")->getId();
  design->addNonModelElement(set);
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Door");
  design->addNonModelElement(definition);
  const auto add = [&](auto& to, const char* value, bool hidesInCells) {
    const auto tag = OdDgTagElement::createObject();
    to.add(tag);
    tag->setTagDefinitionId(set->elementId(), maker);
    tag->setValue(OdString(value));
    tag->setHeight(5);
    tag->setWidth(5);
    tag->setLevelEntryId(kDgDefaultLevel);
    tag->setHideInSharedCellFlag(hidesInCells);
  };
  add(*definition, "Smith", false);
  add(*definition, "to be filled in", true);
  // Gives the model an add() like that of a cell definition, so the same lambda can fill both.
  struct {
    OdDgModel& model;
    void add(OdDgElement* e) { model.addElement(e); }
  } space{*model};
  add(space, "Smith", true);
  model->addElement(sharedCell("Door"));
  ASSERT_EQ(import(), OdImporter::kSuccess);

  const auto inBlock = all<OdDbText>(all<OdDbBlockReference>().at(0)->blockTableRecord());
  ASSERT_EQ(inBlock.size(), 2u);
  EXPECT_EQ(inBlock[0]->textString(), "Smith");
  EXPECT_TRUE(inBlock[0]->isVisible());
  // The flagged tag isn't dropped from the block; it is there but invisible.
  EXPECT_FALSE(inBlock[1]->isVisible());
  // Outside a cell the flag doesn't hide the tag, but it shows the name of its definition instead
  // of its value, Smith.
  EXPECT_EQ(all<OdDbText>().at(0)->textString(), "Maker") << "what belongs there";
}

TEST_F(CellImport, ATagBelowTheBaseLineStaysThere) {
  const auto tag = OdDgTagElement::createObject();
  tag->setValue(int32_t(9));
  tag->setHeight(5);
  tag->setWidth(5);
  tag->setJustification(8);
  tag->setLevelEntryId(kDgDefaultLevel);
  std::vector<uint8_t> record = recordOf(*tag);
  constexpr uint8_t kCentreBelow = 20;
  // The value goes straight into the stored record, which is then read back as an element, so the
  // import meets it as it would in a file. A record too short for this offset makes at() throw.
  record.at(size_t(tag->header().headerEnd()) + 200) = kCentreBelow;
  model->addElement(readElementRecord(OdByteReader(record), design));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbText& text = *all<OdDbText>().at(0);
  EXPECT_EQ(text.horizontalMode(), OdDb::kTextCenter);
  EXPECT_TRUE(text.alignmentPoint().isEqualTo({0, 1.5, 0}, 1e-6));
}

// What an entity shows, in blocks as well.
OdGeExtents3d seenBox(const OdDbEntity& e) {
  OdGeExtents3d box;
  if (!e.isKindOf(OdDbBlockReference::rxClass())) {
    e.getGeomExtents(box);
    return box;
  }
  const auto& reference = static_cast<const OdDbBlockReference&>(e);
  // The parts are gathered in the block's own coordinates, nested references included, and the sum
  // is moved to the outer ones afterwards.
  reference.blockTableRecord().get<OdDbBlockTableRecord>()->forEachEntity(
      [&box](const OdDbEntity& part) { box.addExt(seenBox(part)); });
  // A block with nothing to measure leaves the box invalid, and there is nothing to transform.
  if (box.isValidExtents()) box.transformBy(reference.blockTransform());
  return box;
}

TEST_F(CellImport, ARealMapLiesWhereItsElementsLie) {
  REQUIRE_SAMPLE(path, "v7.dgn");
  odrxAddStaticModules(kOdDgn7Modules);
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  const OdDgDatabasePtr map = OdDgDatabase::createObject();
  map->readFile(path);
  const auto from = map->getActiveModelId().open<OdDgModel>();
  // The drawing lies without the design's global origin, so it is added back before centers are
  // compared.
  const OdGeVector3d origin = from->getGlobalOrigin().asVector();

  // One entity for each element, in their order. The designs that it refers to aren't there.
  constexpr int kReference = 100;
  const auto entities = all<OdDbEntity>();
  std::vector<OdDgElementPtr> elements;
  const OdDgOrderedElements ordered = orderElements(*from);
  for (const auto* ids : {&ordered.belowReferences, &ordered.aboveReferences})
    for (OdDgElementId id : *ids)
      if (id.openElement()->getElementType() != kReference) elements.push_back(id.openElement());
  // Entities and elements are paired by index below, which only makes sense when there are as many
  // of one as of the other.
  ASSERT_EQ(entities.size(), elements.size());
  std::map<int, int> types;
  for (size_t i = 0; i < elements.size(); ++i) {
    ++types[elements[i]->getElementType()];
    OdGeExtents3d box;
    ASSERT_EQ(elements[i]->getGeomExtents(box), eOk);
    const OdGeExtents3d seen = seenBox(*entities[i]);
    const double size = box.min.distanceTo(box.max);
    // The centers may differ by a fifth of the element's diagonal, as the box of a turned block is
    // a box around a box and texts are measured by different means. The comparison is strict, so
    // an element without any size would fail.
    EXPECT_LT((seen.center() + origin).distanceTo(box.center()), 0.2 * size)
        << entities[i]->isA()->name().toStdString() << " " << i;
  }
  // The counts add up to 98 elements, so a map that was read only in part can't pass.
  EXPECT_EQ(types, (std::map<int, int>{{2, 24}, {3, 24}, {17, 49}, {7, 1}}));
}

}  // namespace
