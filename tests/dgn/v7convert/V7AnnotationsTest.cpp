// Texts, dimensions, cells and tags of V7 designs.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/v7convert/V7Convert.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Converts V7 texts, dimensions, cells and tags, and checks that their settings survive. Each test
// fills records of a design, opens it, and looks up the converted elements in the model, in the
// order in which their records were added. Lengths of 10000 UORs become 1, so most expected values
// are the stored ones divided by 10000. Some records refer to others by id or by name, at times
// before these are added, and what can't be converted as it is shows up in the warnings.
TEST_P(V7Elements, DimensionsKeepPointsAndSettings) {
  enum : uint32_t { kMillimetres = 2 << 5, kMetric = 1 << 5, kKnownFormat = 1 << 11 };
  const auto flag = OdDgDimBits<OdDgDimFlag>::mask;
  const auto tool = OdDgDimBits<OdDgDimToolSetting>::mask;
  // The same record is added three times, with only its type changed, so that one set of
  // expectations serves both dimensions that are kept.
  for (const int type : {1, 11, 20}) {
    auto& r = add<CIsffDimension>(*design, 33);
    r.setDimensionType(uint8_t(type));
    r.setPointCount(3);
    r.setPoint(0, {{10000, 20000, 0}}, 2 << 6);
    // Offsets are scaled like coordinates: 5000 becomes 0.5.
    r.setPointOffset(0, 5000);
    r.setPoint(1, {{30000, 0, 0}}, 2 | 2 << 6);  // from the first one on
    // The largest signed 32-bit number. Taken for a length it would be 214748.3647, but the offset
    // expected below is 1.5.
    r.setPointOffset(1, 2147483647);
    AssocPointData onLine;
    // Without further settings this leads to the middle of the line: from 60000 to 80000 that is
    // 70000, hence {7, 2, 0}. The line is added only after the dimensions.
    onLine.assocType = 4;
    onLine.assocId = 7;
    r.setPoint(2, onLine, 1 | 1 << 8);  // with the first text
    r.setPointTexts(2, {"=*"});
    // With inches besides, and filled arrows.
    r.setTextFormat(kMillimetres);
    // The 2 << 14 is a field of two bits and not a flag, and is read back as the arrowhead mode 2.
    r.setFlags({kMetric | kKnownFormat | flag(kDimShowSecondaryUnits) | flag(kDimTextHorizontal) |
                    flag(kDimKeepsLine) | 2 << 14,
                tool(kDimStacked) | 1 << 3 | 1 << 6});
    r.setPrimaryAccuracy(130);
    // Becomes the label of the secondary unit, which the conversion has to recognise to find its
    // size.
    r.setDimensionName("in");
    r.setGeometry({0, 0, 0, 0, 0, 20000, 10000, 0, 0});
    r.setTextInfo({3000, 4000, 1, 5, DimensionTextInfo::kHasColor});
    DimensionOptionData options;
    options.flags = 1;
    options.values = {1, 2, 3, 4, 5, 6};
    r.setOptions(options);
  }
  auto& line = add<CIsffLine>(*design, 3);
  line.setVertex(0, {60000, 20000, 0});
  line.setVertex(1, {80000, 20000, 0});
  line.setAssocId(7);
  open(*design);

  const auto found = all<OdDgDimension>(*model);
  ASSERT_EQ(found.size(), 2u);  // no dimension is of type 20
  // The type that doesn't exist costs one warning and leaves the other dimensions alone.
  EXPECT_EQ(services.warnings.size(), 1);
  for (const OdDgDimensionPtr& d : found) {
    EXPECT_EQ(d->is3dElement(), is3d);
    EXPECT_TRUE(d->getPosition(0).isEqualTo({1, 2, 0}));
    // Stored as {30000, 0, 0} from the first point: 1 + 3 = 4, and y stays at 2.
    EXPECT_TRUE(d->getPosition(1).isEqualTo({4, 2, 0}));
    EXPECT_TRUE(d->getPosition(2).isEqualTo({7, 2, 0}));
    EXPECT_NEAR(d->getPoint(0).offset1, 0.5, 1e-9);
    EXPECT_NEAR(d->getPoint(1).offset1, 1.5, 1e-9);
    EXPECT_EQ(d->getPoint(1).getModeCode(), OdDgDimPoint::kCenter);
    EXPECT_EQ(d->getPoint(2).getText(OdDgDimPoint::kPrimary), "=*");
    EXPECT_EQ(d->getToolSetting(kDimStacked), 1u);
    // Both dimensions have the same tool bits, but only type 1 gets a left terminator from them.
    EXPECT_EQ(d->getTool(kDimLeftTerminator), d->getDimensionType() == 1 ? 1u : 0u);
    EXPECT_EQ(d->getFlag(kDimArrowheadMode), 2u);
    EXPECT_EQ(d->getFlag(kDimTextHorizontal), 1u);
    EXPECT_EQ(d->getFlag(kDimKeepsLine), 1u);
    EXPECT_NEAR(d->getGeometry().terminatorWidth, 2, 1e-9);
    EXPECT_NEAR(d->getTextInfo().textHeight, 0.4, 1e-9);
    EXPECT_EQ(d->getTextInfo().color, 5u);
    EXPECT_NEAR(d->getScaleFactor(), 1, 1e-12);
    EXPECT_EQ(d->getTextFormat().secondaryAccuracy, 130u);
    EXPECT_EQ(d->getOption<OdDgDimOptionPrimaryUnits>()->getSubUnit().label, "dm");
    const OdDgModelUnitDescription inch =
        d->getOption<OdDgDimOptionSecondaryUnits>()->getMasterUnit();
    EXPECT_EQ(inch.label, "in");
    // Units are given by how many of them make a metre: 1 / 0.0254, or about 39.37 inches.
    EXPECT_NEAR(inch.numerator, 1 / 0.0254, 1e-9);
    // The option has to be there even though no tolerance is switched on, or the pointer would be
    // null.
    EXPECT_EQ(d->getOption<OdDgDimOptionTolerance>()->getToleranceFlags(), 0u);
  }
}

TEST_P(V7Elements, TextsKeepSizeAndManners) {
  // Shared by the text, the text node and the text inside the node, so the loop below can expect
  // the same of the first two.
  const auto fill = [](CIsffTextBase& r) {
    r.setOrigin({10000, 20000, 30000});
    r.setRotation(OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kZAxis));
    // The multipliers count in 6/1000 of a UOR: 1e6 gives 6000 UORs, or 0.6, and 5e5 gives 3000,
    // or 0.3.
    r.setHeightMultiplier(1e6);
    r.setLengthMultiplier(5e5);
    r.setFontNumber(3);
    r.setJustification(7);
  };
  auto& r = add<CIsffText>(*design, 17);
  fill(r);
  r.setText("Height #1");
  // Its range: 20000 long, on a slope.
  const OdGePoint3d middle = r.getOrigin() + r.getRotation() * OdGeVector3d(10000, 3000, 0);
  // The range is 30000 by 24000, more than the turned box needs, and only its middle matches the
  // box. The width must still come out as 2.
  r.setRange({middle - OdGeVector3d(15000, 12000, 0), middle + OdGeVector3d(15000, 12000, 0)});
  r.setEnterDataFieldCount(1);
  r.setEnterDataField(0, {8, 2, 1});
  // The spacing of 2000 becomes 0.2, and the slant of 30 degrees becomes radians.
  r.setTextAttributes({1 | 4 | 8, 2000, 0, 1000, 30});
  auto& block = add<CIsffTextNode>(*design, 7);
  fill(block);
  block.setLineSpacing(5000);
  block.setNodeNumber(12);
  // Goes into the node and not into the design, so the model's own list of texts still begins with
  // the single text.
  fill(add<CIsffText>(*block.getComponents(), 17));
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto text = all<OdDgText>(*model).at(0);
  const auto node = all<OdDgTextNode>(*model).at(0);
  for (const OdDgTextBase* t :
       {static_cast<OdDgTextBase*>(text.get()), static_cast<OdDgTextBase*>(node.get())}) {
    EXPECT_EQ(t->getOrigin(), at(1, 2, 3));
    EXPECT_NEAR(t->getHeightMultiplier(), 0.6, 1e-9);
    EXPECT_NEAR(t->getLengthMultiplier(), 0.3, 1e-9);
    // The sine of 30 degrees: the sign tells whether the rotation was taken over transposed.
    EXPECT_NEAR(t->getAxes()(1, 0), 0.5, 1e-6);
    EXPECT_EQ(t->getFontEntryId(), 3u);
    EXPECT_EQ(t->getJustification(), 7u);
  }
  EXPECT_EQ(text->getText(), "Height #1");
  EXPECT_NEAR(text->getTextWidth(), 2, 1e-3);
  // Origin plus the turned half box (1, 0.3): 1 + cos 30° - 0.3 sin 30° = 1.71603, and 2 + sin 30°
  // + 0.3 cos 30° = 2.75981.
  EXPECT_TRUE(text->getPosition().isEqualTo(at(1.71603, 2.75981, 3), 1e-3));
  EXPECT_EQ(text->getEnterDataField(0).start, 8);
  int spacing = 0;
  EXPECT_NEAR(text->getCharacterSpacing(&spacing), 0.2, 1e-6);
  EXPECT_EQ(spacing, text->kAbsolute);
  EXPECT_TRUE(text->getUnderlineFlag());
  EXPECT_NEAR(text->getSlant(), kPi / 6, 1e-6);
  EXPECT_EQ(node->getTextNodeNumber(), 12u);
  EXPECT_NEAR(node->getLineSpacing(), 0.5, 1e-9);
  // The node owns its text, which is found by walking the node itself.
  EXPECT_EQ(all<OdDgText>(*node).size(), 1u);
}

TEST_P(V7Elements, CellsAndSharedCells) {
  const OdGeMatrix3d quarter = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
  auto& cell = add<CIsffCellInst>(*design, 2);
  cell.setName("DOOR");
  cell.setOrigin({10000, 20000, 30000});
  const OdGeMatrix3d turned = OdGeMatrix3d::rotation(kPi / 6, OdGeVector3d::kZAxis);
  cell.setTransformation(turned);
  // Only the end is set; the start keeps its default place.
  add<CIsffLine>(*cell.getComponents(), 3).setVertex(1, {10000, 0, 0});
  auto& definition = add<CIsffSharedCellDef>(*design, 34);
  // The instance finds its definition by this name, so both must be spelt alike.
  definition.setName("Window left");
  add<CIsffLine>(*definition.getComponents(), 3).setVertex(1, {10000, 0, 0});
  auto& instance = add<CIsffSharedCellInst>(*design, 35);
  instance.setName("Window left");
  instance.setTransformation(quarter);
  AssocPointData place;
  place.point = {50000, 0, 0};
  // Here the place is a plain point, not an association, so its coordinates are used.
  instance.setOrigin(place, false);
  instance.setColorOverride(true);
  auto& shape = add<CIsffShape>(*design, 6);
  CPatternAttrib pattern;
  pattern.setOptions(0x31);
  pattern.setSpacing1(2000);
  pattern.setScale(1);
  // Names a shared cell that is defined only after the shape, so the link can't be made until all
  // definitions are known.
  pattern.setCellName("WINDOW");
  shape.getAttributes().push_back(std::make_unique<CPatternAttrib>(pattern));
  // The record holds its attributes and the property that announces them separately, so both are
  // set.
  shape.setProperties(CDispHeader::kHasAttributes);
  auto& symbol = add<CIsffSharedCellDef>(*design, 34);
  symbol.setName("WINDOW");
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto door = all<OdDgCellHeader>(*model).at(0);
  EXPECT_EQ(door->getName(), "DOOR");
  EXPECT_EQ(door->getOrigin(), at(1, 2, 3));
  EXPECT_TRUE(door->getTransformation().isEqualTo(turned, 1e-5));
  // Stricter than the comparison above: the axes must be made unit vectors again after reading, as
  // a slightly scaled matrix would pass at 1e-5.
  EXPECT_NEAR(door->getTransformation().axis(0).length(), 1, 1e-12);  // though the file is rougher
  // The cell's rotation and origin are not applied to its components: the line still ends at {1,
  // 0, 0}.
  EXPECT_EQ(all<OdDgLine>(*door).at(0)->getEndPoint(), OdGePoint3d(1, 0, 0));

  const auto window = all<OdDgSharedCellReference>(*model).at(0);
  EXPECT_TRUE(window->getColorOverride());
  // Nothing set this one, so one override mustn't bring the others along.
  EXPECT_FALSE(window->getWeightOverride());
  ASSERT_TRUE(window->findDefinition());
  OdGeExtents3d box;  // of the definition's line, where the instance puts it
  ASSERT_EQ(window->getGeomExtents(box), eOk);
  // The line from 0 to 1 along x is turned by 90 degrees and moved by 5, so it runs from {5, 0, 0}
  // to {5, 1, 0}.
  EXPECT_TRUE(box.min.isEqualTo({5, 0, 0}, 1e-4));
  EXPECT_TRUE(box.max.isEqualTo({5, 1, 0}, 1e-4));

  const auto area = all<OdDgShape>(*model).at(0);
  const auto hatch = area->findLinkage<OdDgSymbolPatternLinkage>();
  ASSERT_TRUE(hatch);
  EXPECT_NEAR(hatch->getSpace1(), 2000, 1e-9);  // linkages stay in UORs
  const auto link = findDependencyLinkage(*area, 10004);
  ASSERT_TRUE(link);
  // The link holds an element id in place of the name, and the name is read back from the element
  // that it leads to.
  EXPECT_EQ(database->getElementId(link->getElementIds().at(0)).openElement()->getStringLinkage(1),
            "WINDOW");
}

TEST_P(V7Elements, TagsFindTheirElements) {
  // Makes a tag set with the given numbers and names. Both sets below are called "Door" but have
  // different ids.
  const auto set = [&](uint32_t id, std::initializer_list<std::pair<int, const char*>> names) {
    auto& r = static_cast<CIsffTagSet&>(*design->Create(66, 24));
    r.setName("Door");
    r.setAssocId(id);
    for (const auto& [number, name] : names) {
      TagDefinition definition;
      definition.setId(uint16_t(number));
      definition.setName(name);
      definition.setLongDefault(1);
      // The count has to grow first, so that the new last index exists.
      r.setDefinitionCount(r.getDefinitionCount() + 1);
      r.setDefinition(r.getDefinitionCount() - 1, definition);
    }
  };
  set(100, {{1, "Width"}, {2, "Width"}, {3, ""}});
  set(101, {{4, "Height"}});
  // Returns the record, so that a caller can replace the value, as the last tag does with a
  // string.
  const auto tag = [&](uint32_t setId, int number, uint32_t host) -> CIsffTag& {
    auto& r = add<CIsffTag>(*design, 37);
    r.setTagSetSignature(setId);
    r.setTagId(uint16_t(number));
    r.setLongValue(42);
    r.setTextHeight(5000);
    r.setTextLength(5000);
    AssocPointData place;
    place.assocType = 7;
    place.assocId = host;
    r.setOriginAssociation(place);
    // With an association this is the distance from the element's origin, not a place: 1000 is
    // read back as an offset of 0.1.
    r.setOrigin({1000, 0, 0});
    return r;
  };
  constexpr uint32_t kText = 7, kMissing = 8;
  tag(100, 2, kText);  // before its element
  // Number 4 is defined only in set 101. It can be found through set 100 because sets of the same
  // name are joined.
  tag(100, 4, kText);
  auto& text = add<CIsffText>(*design, 17);
  text.setOrigin({10000, 20000, 30000});
  text.setAssocId(kText);
  tag(100, 9, kText);  // a definition that there isn't
  tag(100, 1, kMissing);
  tag(100, 1, kText).setStringValue("wide");  // for a whole number
  open(*design);

  EXPECT_EQ(services.warnings.size(), 4) << services.warnings.join("\n").toStdString();
  const auto tags = all<OdDgTagElement>(*model);
  // Five tags were added, so two are dropped. The order of the others is kept, and tags[1] is the
  // one with number 4.
  ASSERT_EQ(tags.size(), 3u);
  EXPECT_EQ(tags[0]->getOrigin(), at(1, 2, 3));
  EXPECT_NEAR(tags[0]->getOffset().x, 0.1, 1e-9);
  EXPECT_NEAR(tags[0]->getHeight(), 0.5, 1e-6);
  EXPECT_EQ(tags[0]->getDisplayText(), "42");
  // The first tag came before its text in the design, so its host can be filled in only once the
  // text has an element.
  EXPECT_EQ(tags[0]->getAssociatedElementId(), all<OdDgText>(*model).at(0)->elementId());
  EXPECT_TRUE(tags[2]->isInvisibleOverridable());
  const auto definitions = tags[1]->getTagDefinitionSet();
  std::vector<std::string> names;
  for (uint32_t i = 0; i < definitions->getDefinitionsCount(); ++i)
    names.push_back(OdDgTagDefinitionPtr(definitions->getDefinition(i))->getName().toStdString());
  // The joined set. The second "Width" and the empty name are given names of their own, so that
  // each definition can be told apart; "Height" comes from the other set.
  EXPECT_THAT(names, ElementsAre("Width", "Width #1 (duplicate name)", "Unnamed #1", "Height"));
  // The number may change when sets are joined, so the definition is looked up by the id that the
  // converted tag holds.
  EXPECT_EQ(definitions->getDefinitionById(tags[1]->getTagDefinitionId())->getName(), "Height");
}

TEST_F(V7Convert, TagsKeepValuesOfEachType) {
  const auto design = newDesign(false);
  auto& set = static_cast<CIsffTagSet&>(*design->Create(66, 24));
  set.setName("Pipe");
  set.setAssocId(100);
  // Makes room for all four definitions before they are set by index.
  set.setDefinitionCount(4);
  TagDefinition definitions[4];
  definitions[0].setStringDefault("steel");
  definitions[1].setShortDefault(-3);
  definitions[2].setDoubleDefault(0.25);
  definitions[3].setBinaryDefault({});
  CIsffTag* tags[4];
  for (uint16_t i = 0; i < 4; ++i) {
    // Ids start at 1 while the indices start at 0, and the tags below use the same ids.
    definitions[i].setId(i + 1);
    definitions[i].setName(OdString::number(i));
    set.setDefinition(i, definitions[i]);
    tags[i] = &add<CIsffTag>(*design, 37);
    tags[i]->setTagSetSignature(100);
    tags[i]->setTagId(i + 1);
  }
  tags[0]->setStringValue("copper");
  // The flag goes with the 30 degrees at the end, which are expected in radians.
  tags[0]->setTextAttributes({DG_TEXT_OPTIONS::kSlanted, 0, 0, 0, 30});
  tags[1]->setShortValue(-7);
  // Visibility is stored the other way round in the converted element, hence the true below for
  // this tag and the false for the first.
  tags[1]->setVisible(false);
  tags[2]->setDoubleValue(1.5);
  tags[3]->setBinaryValue({1, 2});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  const auto found = all<OdDgTagElement>(*model);
  ASSERT_EQ(found.size(), 4u);
  EXPECT_EQ(found[0]->getStringValue(), "copper");
  EXPECT_NEAR(found[0]->getSlant(), kPi / 6, 1e-6);
  EXPECT_FALSE(found[0]->isInvisibleOverridable());
  EXPECT_EQ(found[1]->getShortValue(), -7);
  EXPECT_TRUE(found[1]->isInvisibleOverridable());
  EXPECT_EQ(found[2]->getDoubleValue(), 1.5);
  // Goes from a tag to its definition's default. The defaults differ from the tags' own values, -3
  // against -7 for instance, so a mix-up of the two would show.
  const auto usual = [&](size_t i) {
    return found[i]
        ->getTagDefinitionSet()
        ->getDefinitionById(found[i]->getTagDefinitionId())
        ->defaultValue();
  };
  EXPECT_EQ(usual(0).get<OdString>(), "steel");
  EXPECT_EQ(usual(1).get<int16_t>(), -3);
  EXPECT_EQ(usual(2).get<double>(), 0.25);
}

TEST_F(V7Convert, CellsOfALibraryAreModels) {
  const auto design = newDesign(false);
  // The cell header is the only record in the design, and this makes the design a library of
  // cells.
  auto& cell = static_cast<CIsffCellHeader&>(*design->Create(1, 0));
  cell.setName("DOOR");
  cell.setDescription("OPENS");
  add<CIsffLine>(*cell.getComponents(), 3).setVertex(1, {10000, 0, 0});
  open(*design);
  const auto door = database->getModelTable()->getAt(OdString("DOOR")).open<OdDgModel>();
  ASSERT_TRUE(door);
  // With no other model to show, the cell's model is the one that opens.
  EXPECT_EQ(door->elementId(), model->elementId());  // the active one
  EXPECT_EQ(door->getDescription(), "OPENS");
  EXPECT_EQ(all<OdDgLine>(*door).at(0)->getEndPoint(), OdGePoint3d(1, 0, 0));

  // One element outside the cells is enough. The same design is opened again, and now the ordinary
  // model comes up in place of the cell's.
  add<CIsffLine>(*design, 3);  // so it isn't a library
  open(*design);
  EXPECT_EQ(model->getName(), "Default");
}

TEST_F(V7Convert, TextsAreInTheCodePageOfTheHost) {
  const OdCodePageId cyrillic = odCodePageFromWindows(1251);
  const auto design = newDesign(false);
  add<CIsffText>(*design, 17).setText(QString::fromUtf8("Дом"));
  const OdString path = folder.filePath("design.dgn");
  // Written by hand, unlike in the other tests, as the code page of the text in the file has to be
  // chosen.
  I_dgLibraryImpl::writeToPath(path, *design, cyrillic);
  const OdCodePageId before = odSystemServices()->systemCodePage();
  // The setting belongs to the whole process. It is changed only for the reading, and put back
  // before the check so that later tests don't inherit it.
  odSystemServices()->setSystemCodePage(cyrillic);
  open(path);
  odSystemServices()->setSystemCodePage(before);
  // In Windows-1251 the word is the bytes C4 EE EC. Read as Windows-1252 they would give "Äîì", so
  // the comparison fails if the wrong code page is used.
  EXPECT_EQ(all<OdDgText>(*model).at(0)->getText(), QString::fromUtf8("Дом"));
}

}  // namespace
