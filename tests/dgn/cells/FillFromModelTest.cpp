// Cells and shared cells that take over what a model shows.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

// A design with a model that shows a bit of everything, its own shared cells and another model
// included, and an empty design with other units.
struct FillFromModel : testing::TestWithParam<bool> {
  // Members are built in this order: the module comes before both databases and outlives them, and
  // `source` must exist before `target` and `shown` use it. With the parameter true, `target` is
  // the same database as `source`, so whatever a test adds to one is in the other as well.
  // GoogleTest builds a new fixture for each test, so tests may change `shown` freely.
  DgnModule module;
  OdDgDatabasePtr source = design(1000), target = GetParam() ? source : design(20000);
  OdDgModelPtr shown = source->getActiveModelId().open<OdDgModel>(kOdDgForWrite);

  static OdDgDatabasePtr design(double uors) {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
    // Only the last value differs between the two designs, and only the active model gets it.
    // Models created later keep their own units, which is why the tests ask each model for its
    // conversion factor.
    model->setStorageUnit({1, 2, 1, 1, uors});
    return database;
  }
  static OdSmartPtr<OdDgLine3d> line(const OdGePoint3d& from, const OdGePoint3d& to) {
    const auto e = OdDgLine3d::createObject();
    e->setStartPoint(from);
    e->setEndPoint(to);
    return e;
  }

  void SetUp() override {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName("Doors");
    source->getLevelTable(kOdDgForWrite)->add(level);
    const double uors = shown->convertWorkingUnitsToUORs(1);

    const auto definition = OdDgSharedCellDefinition::createObject();
    source->addNonModelElement(definition);
    definition->setName("Door");
    // Coordinates inside a definition are in UORs, while elements put straight into a model use
    // working units. The door's scale of 1 / uors turns this length of 2 * uors back into 2.
    const auto leaf = line({0, 0, 0}, {2 * uors, 0, 0});
    // This line has to take its colour from the reference that shows it, colour 3 below, so the
    // tests notice if a fill loses that link.
    leaf->setColorIndex(kDgByCell);
    definition->add(leaf);
    definition->add(line({0, 0, 0}, {0, 2 * uors, 0}));

    const auto other = OdDgModel::createObject();
    other->setName("Site");
    source->getModelTable()->add(other);
    other->addElement(line({1, 1, 0}, {9, 1, 0}));

    const auto cell = OdDgCellHeader3d::createObject();
    cell->add(line({7, 0, 1}, {8, 0, 2}));
    const auto door = OdDgSharedCellReference::createObject();
    door->setDatabase(source);
    door->setDefinitionName("Door");
    door->setOrigin({3, 4, 0});
    door->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(1 / uors)) *
                            OdGeMatrix3d::rotation(1, OdGeVector3d::kZAxis));
    door->setColorIndex(3);
    door->setLevelEntryId(level->getEntryId());
    const auto circle = OdDgEllipse3d::createObject();
    circle->setPrimaryAxis(2);
    circle->setSecondaryAxis(2);
    const auto hidden = line({0, 0, 0}, {100, 0, 0});
    // An invisible element must not be drawn. The count of 6 in the first test has no place for
    // it.
    hidden->setInvisibleOverridable(true);
    // The order matters: one test fetches the door as element 1, and another drops the last drawn
    // item, expecting the circle.
    for (const OdDgElementPtr& e :
         std::vector<OdDgElementPtr>{line({0, 0, 0}, {5, 0, 0}), door, cell, hidden, circle})
      shown->addElement(e);
  }
  // Called only by the tests that want the attachment. It goes to the end of the model, after the
  // circle, and so would upset a test that relies on the circle being last.
  void attachSite() {
    const auto site = OdDgReferenceAttachmentHeader::createObject();
    site->setModelName("Site");
    site->setScale(1);
    site->setMasterOrigin({50, 0, 0});
    site->setDisplayFlag(true);
    shown->addElement(site);
  }
};
INSTANTIATE_TEST_SUITE_P(, FillFromModel, testing::Bool(), [](const auto& info) {
  return info.param ? "OfTheSameDesign" : "OfAnotherDesign";
});

TEST_P(FillFromModel, ASharedCellDrawsTheSame) {
  attachSite();
  // A global origin other than zero has to be taken off when the definition is filled, and the
  // origin of the house puts it back. The point (5, 0, 0) becomes (4, -2, 0) times the UORs per
  // unit, and the house brings it back to (5, 0, 0).
  shown->setGlobalOrigin({1, 2, 0});
  const std::vector<Drawn> expected = drawn(*shown, source);
  // One line, two from the door, one from the cell, the circle and one line from the attached
  // model.
  ASSERT_EQ(expected.size(), 6u);

  const auto definition = OdDgSharedCellDefinition::createObject();
  target->addNonModelElement(definition);
  definition->setName("House");
  // The definition is added and named before the transaction starts, so aborting takes back the
  // fill but leaves the definition itself.
  target->startTransaction();
  ASSERT_TRUE(definition->fillFromModel(*shown));
  const auto model = OdDgModel::createObject();
  model->setName("Town");
  target->getModelTable()->add(model);
  const auto house = OdDgSharedCellReference::createObject();
  house->setDatabase(target);
  house->setDefinitionName("House");
  house->setOrigin({1, 2, 0});
  house->setTransformation(
      OdGeMatrix3d::scaling(OdGeScale3d(1 / shown->convertWorkingUnitsToUORs(1))));
  model->addElement(house);
  const std::vector<Drawn> got = drawn(*model, target);
  EXPECT_TRUE(isNear(got, expected, 1e-9));
  // A difference in size has only been reported by now, not stopped the test, so the loop keeps to
  // the shorter list.
  for (size_t i = 0; i < std::min(got.size(), expected.size()); ++i) {
    // Level ids belong to their own database and can differ between designs, so levels are
    // compared by name.
    const auto levelName = [](const Drawn& d) {
      return OdDgElementId::from(d.traits.layer).open<OdDgLevelTableRecord>()->getName();
    };
    EXPECT_EQ(got[i].traits.color, expected[i].traits.color) << i;
    EXPECT_EQ(levelName(got[i]), levelName(expected[i])) << i;
  }
  target->abortTransaction();
  EXPECT_TRUE(drawn(*definition, target).empty());
}

TEST_P(FillFromModel, ACellPutsItWhereItLies) {
  const auto town = OdDgModel::createObject();
  town->setName("Town");
  target->getModelTable()->add(town);
  const double uors = town->convertWorkingUnitsToUORs(1);
  const auto cell = OdDgCellHeader3d::createObject();
  town->addElement(cell);
  const auto empty = OdDgModel::createObject();
  source->getModelTable()->add(empty);
  // A model with nothing to show makes the fill return false, and the same cell can still be
  // filled afterwards.
  EXPECT_FALSE(cell->fillFromModel(*empty));
  // Origin and rotation are set before filling, so the contents must end up placed by them.
  cell->setOrigin({100, 0, 0});
  cell->setTransformation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis), false);
  ASSERT_TRUE(cell->fillFromModel(*shown));
  // A UOR stays a UOR.
  const OdGeMatrix3d placement =
      OdGeMatrix3d::translation({100, 0, 0}) *
      OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis) *
      OdGeMatrix3d::scaling(OdGeScale3d(shown->convertWorkingUnitsToUORs(1) / uors));
  std::vector<Drawn> expected = drawn(*shown, source), got = drawn(*cell, target);
  ASSERT_EQ(got.size(), expected.size());
  got.pop_back(), expected.pop_back();  // a smaller circle has fewer points
  // If `shown` had 1000 UORs per unit and `town` 2000, the point (5, 0, 0) would shrink to (2.5,
  // 0, 0), turn to (0, 2.5, 0) and land at (100, 2.5, 0).
  for (Drawn& d : expected)
    for (OdGePoint3d& p : d.points) p = placement * p;
  EXPECT_TRUE(isNear(got, expected, 1e-9));
}

// Lying in the model itself, in a cell, in a shared cell and in an attached model.
TEST_P(FillFromModel, HatchesKeepTheirSpacing) {
  const double uors = shown->convertWorkingUnitsToUORs(1);
  // Makes a right triangle with legs of 10 units, hatched parallel to its base. The first line
  // lies half a spacing up, so none falls on the base. `unit` scales the outline only; `spacing`
  // is in UORs either way.
  const auto hatched = [](double unit, double spacing) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices({{0, 0, 0}, {10 * unit, 0, 0}, {0, 10 * unit, 0}, {0, 0, 0}});
    OdDgLinearPatternLinkage hatch;
    hatch.setSpace1(spacing);
    hatch.setOffset({0, spacing / 2, 0});
    shape->addLinkage(&hatch);
    return shape;
  };
  attachSite();
  const auto site = source->getModelTable()->getAt(OdString("Site")).open<OdDgModel>(kOdDgForWrite);
  site->addElement(hatched(1, site->convertWorkingUnitsToUORs(1.3)));
  shown->addElement(hatched(1, 1.7 * uors));
  const auto group = OdDgCellHeader3d::createObject();
  group->add(hatched(1, 2.3 * uors));
  shown->addElement(group);
  const auto door = shown->graphicElements()[1].open<OdDgSharedCellReference>(kOdDgForWrite);
  // The door now draws at double size, so spacing must grow with the outline: 3.1 becomes 6.2
  // across a leg of 20, which still gives 3 lines.
  door->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(2 / uors)));
  const OdDgSharedCellDefinitionPtr parts = door->findDefinition();
  parts->reopenForWrite();
  parts->add(hatched(uors, 3.1 * uors));
  const auto ruled = hatched(uors, 1);
  OdDgDWGPatternLinkage lines;
  lines.setHatchLines({{0, {0, uors / 2}, {0, 2 * uors}, {}}});
  // Clears the linear pattern from `hatched` first, so that only the lines at 0.5, 2.5, 4.5, 6.5
  // and 8.5 units are drawn.
  ruled->setLinkages(lines.kPrimaryId, {});
  ruled->addLinkage(&lines);
  parts->add(ruled);
  const auto region = OdDgCellHeader2d::createObject();  // that has the hatch for its outline
  const auto outline = hatched(1, 2.9 * uors)->convertTo2d();
  // The linkage is copied to the region before it is removed from the outline, as afterwards there
  // would be none to find.
  region->addLinkage(outline->findLinkage<OdDgPatternLinkage>());
  outline->removeLinkages(OdDgPatternLinkage::kPrimaryId);
  region->add(outline);
  shown->addElement(region);
  // Keeps what is drawn with two points, that is plain lines and hatch lines, and drops the
  // outlines and the circle.
  const auto segments = [](std::vector<Drawn> all) {
    const auto isOther = [](const Drawn& d) { return d.points.size() != 2; };
    all.erase(std::remove_if(all.begin(), all.end(), isOther), all.end());
    return all;
  };
  const std::vector<Drawn> expected = segments(drawn(*shown, source));
  // Five plain lines, then the hatches of the site, the model, the group, the two door shapes and
  // the region. A spacing of 1.7 puts lines at 0.85, 2.55 and so on up to 9.35, which makes 6.
  ASSERT_EQ(expected.size(), 5u + 8 + 6 + 4 + 3 + 5 + 3);

  const auto town = OdDgModel::createObject();
  town->setName("Town");
  target->getModelTable()->add(town);
  const auto definition = OdDgSharedCellDefinition::createObject();
  target->addNonModelElement(definition);
  definition->setName("House");
  ASSERT_TRUE(definition->fillFromModel(*shown));
  const auto house = OdDgSharedCellReference::createObject();
  house->setDatabase(target);
  house->setDefinitionName("House");
  house->setTransformation(OdGeMatrix3d::scaling(OdGeScale3d(1 / uors)));
  town->addElement(house);
  EXPECT_TRUE(isNear(segments(drawn(*house, target)), expected, 1e-6));

  const auto cell = OdDgCellHeader3d::createObject();
  town->addElement(cell);
  // Filling keeps UORs, so the contents change size by the ratio of the two models' units. This
  // scale is the inverse, and the result can be compared with `expected` directly.
  cell->setTransformation(
      OdGeMatrix3d::scaling(OdGeScale3d(town->convertWorkingUnitsToUORs(1) / uors)), false);
  ASSERT_TRUE(cell->fillFromModel(*shown));
  EXPECT_TRUE(isNear(segments(drawn(*cell, target)), expected, 1e-6));
}

}  // namespace
