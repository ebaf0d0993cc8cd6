// Designs answer as drawings of any format do.
#include <gtest/gtest.h>
#include <QTemporaryDir>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/graphics/OdDbBasePE.h"
#include "tests/support/dgn.h"

namespace {

// Runs the iterator to its end, so it is spent afterwards. The ids keep the order in which the
// iterator gave them, and the tests compare that order too.
std::vector<OdDgElementId> idsOf(const OdRxObjectIteratorPtr& objects) {
  std::vector<OdDgElementId> ids;
  for (; !objects->done(); objects->next())
    ids.push_back(OdDgElementPtr(objects->object())->elementId());
  return ids;
}

// Members are destroyed in reverse order, so the design goes before the module. Keep the module
// declared first.
struct ProtocolExtensions : testing::Test {
  DgnModule module;
  OdDgDatabasePtr design = OdDgDatabase::createObject();
  ProtocolExtensions() { design->initializeNewDatabase(false); }
};

TEST_F(ProtocolExtensions, ModelsAreLayouts) {
  const auto database = OdDbBaseDatabasePE::cast(design);
  ASSERT_TRUE(database);
  const auto plan = OdDgModel::createObject();
  plan->setName("Plan");
  design->getModelTable()->add(plan, true);
  // Read after Plan was added. The list expected below holds both ids, so adding a model must
  // leave the older one active, with Plan behind it.
  const OdDgElementId first = design->getActiveModelId();
  EXPECT_EQ(idsOf(database->newLayoutIterator(*design)),
            (std::vector<OdDgElementId>{first, plan->elementId()}));
  database->setCurrentLayout(*design, "Plan");
  EXPECT_EQ(database->getActiveLayoutId(*design), OdGiId(plan->elementId()));
  // No model is called Section: an unknown name must leave Plan active and not clear the choice.
  database->setCurrentLayout(*design, "Section");
  EXPECT_EQ(database->getActiveLayoutId(*design), OdGiId(plan->elementId()));
  EXPECT_EQ(database->openObject(database->findLayoutNamed(*design, "Plan")), plan);

  OdGiContextForDgDatabase context(design);
  // Without a previous id the walk starts at the first view. It belongs to Plan only because Plan
  // was made the active layout above.
  const OdGiId view = database->getNextVisibleViewId(context);
  EXPECT_EQ(OdDgElementId::from(view).open<OdDgView>()->getModelId(), plan->elementId());
  EXPECT_EQ(database->findVisibleViewOfLayout(*design, "Plan"), view);
  // Each id is handed back to get the one after it, until a null id ends the loop. An iterator
  // that began again at the first view would never leave it.
  OdGiId last = view;
  while (const OdGiId next = database->getNextVisibleViewId(context, last)) last = next;
  EXPECT_FALSE(database->getNextVisibleViewId(context, last));

  const auto layout = OdDbBaseLayoutPE::cast(plan);
  EXPECT_EQ(layout->getLayoutName(*plan), "Plan");
  EXPECT_FALSE(layout->hasValidExtents(*plan));
  const auto line = OdDgLine2d::createObject();
  line->setEndPoint({1, 2, 0});
  plan->addElement(line);
  EXPECT_FALSE(layout->hasValidExtents(*plan));  // they are those of the file
  // The temporary folder lives until the end of this statement, long enough for the write. The
  // file is never read back: saving alone gives the model its valid extents.
  design->writeFile(QTemporaryDir().filePath("plan.dgn"));
  EXPECT_TRUE(layout->hasValidExtents(*plan));
  EXPECT_FALSE(database->getLayoutOf(*line));
  EXPECT_EQ(database->getLayoutOf(*plan), OdGiId(plan->elementId()));
  // The page setup is set on the design and read through the model, so the two must share it.
  design->pageSetup().paperWidth = 420;
  EXPECT_EQ(layout->getPageSetup(*plan).paperWidth, 420);
  EXPECT_THROW((void)layout->getLayoutName(*line), OdError);
}

TEST_F(ProtocolExtensions, DisplayStylesAreVisualStylesAndWhiteIsTheUsualMaterial) {
  const auto database = OdDbBaseDatabasePE::cast(design);
  EXPECT_TRUE(database->newDisplayStyleIterator(*design)->done());
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  EXPECT_TRUE(design->addElement(style).isNull());  // without a name
  style->setName("Clay");
  const OdDgElementId id = design->addElement(style);
  EXPECT_EQ(idsOf(database->newDisplayStyleIterator(*design)), std::vector{id});
  const auto styles = OdDbBaseVisualStylePE::cast(style);
  EXPECT_EQ(styles->getVisualStyleName(*style), "Clay");
  EXPECT_FALSE(styles->isInternal(*style));
  // The design is no display style, and whatever is asked here that is none must count as
  // internal.
  EXPECT_TRUE(styles->isInternal(*design));

  const auto oak = OdDgMaterialTableRecord::createObject();
  oak->setName("Oak");
  const auto materials = OdDbBaseMaterialPE::cast(oak);
  EXPECT_EQ(materials->getMaterialName(*oak), "Oak");
  EXPECT_FALSE(materials->isDefault(*oak));
  EXPECT_TRUE(materials->isDefault(*design->getWhiteMaterial()));
}

TEST_F(ProtocolExtensions, NamedViewsAreListedForTheActiveModelOrOneByOne) {
  const auto database = OdDbBaseDatabasePE::cast(design);
  for (const char* name : {"South", "North"}) {
    const auto view = OdDgView::createObject();
    // The table finds the view by this string, and getNamedViews returns it as the name.
    view->setStringLinkage(1, name);
    view->setOrigin({1, 2, 0});
    view->setDelta({4, 3, 0});
    design->getNamedViewTable()->add(view);
  }
  // The id of a model gives the views of that model, the id of a view gives that view alone.
  EXPECT_EQ(database->getNamedViews(*design, design->getActiveModelId()).size(), 2u);
  const auto one = database->getNamedViews(*design, design->getNamedViewTable()->getAt("North"));
  ASSERT_EQ(one.size(), 1u);
  EXPECT_EQ(one[0].name, "North");
  // The far corner is origin plus delta: 1 + 4 = 5 and 2 + 3 = 5.
  EXPECT_TRUE(one[0].extents.max.isEqualTo({5, 5, 0}));
}

TEST_F(ProtocolExtensions, TextStylesAreThoseOfTheDesignThatIsAsked) {
  const auto record = OdDgTextStyleTableRecord::createObject();
  record->setName("Notes");
  design->getTextStyleTable(kOdDgForWrite)->add(record);
  const auto database = OdDbBaseDatabasePE::cast(design);
  OdGiTextStyle style;
  EXPECT_TRUE(database->getTextStyle(*design, record->elementId(), style));
  // An id of the wrong kind, and below an id from another design, must give false and not throw.
  EXPECT_FALSE(database->getTextStyle(*design, design->getActiveModelId(), style));
  EXPECT_FALSE(database->getTextStyle(*OdDgDatabase::createObject(), record->elementId(), style));
}

TEST_F(ProtocolExtensions, AListenerHearsThatTheDesignGoesUnlessItHasLeft) {
  struct Listener : OdDbDatabaseListener {
    int heard = 0;
    void databaseGoes(OdRxObject&) override { ++heard; }
  } staying, leaving;
  const auto database = OdDbBaseDatabasePE::cast(design);
  database->addReactor(*design, nullptr, &staying);
  // Removal takes what addReactor returned, not the listener itself.
  database->removeReactor(*design, database->addReactor(*design, nullptr, &leaving));
  // Drops the fixture's reference, so the design is destroyed here. Otherwise it would outlive
  // both listeners, whose addresses it was given.
  design = nullptr;
  EXPECT_EQ(staying.heard, 1);
  EXPECT_EQ(leaving.heard, 0);
}

TEST_F(ProtocolExtensions, LevelsAreLayers) {
  const auto ids = idsOf(OdDbBaseDatabasePE::cast(design)->newLevelIterator(*design));
  ASSERT_EQ(ids.size(), 1u);
  const OdDgElementPtr level = ids[0].openElement();
  const auto layer = OdDbBaseLayerPE::cast(level);
  EXPECT_EQ(layer->getLayerName(*level), "Default");
  EXPECT_FALSE(layer->isOff(*level));
  layer->setOff(*level, true);
  layer->setFrozen(*level, true);
  EXPECT_TRUE(layer->isOff(*level));
  // Read from the table and not through the layer, which shows that the extension changed the
  // record itself.
  EXPECT_TRUE(design->getLevelTable()->openRecord(kDgDefaultLevel)->getIsFrozenFlag());
}

}  // namespace
