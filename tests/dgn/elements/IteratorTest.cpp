/*
 * Walks the elements of a model and of two design-wide collections, and checks which ids come out
 * and in what order. A fresh database is made for each test, and its active model is opened for
 * writing because the tests add lines and erase one. The last test reads a linkage and an
 * XAttribute of a line twice, expecting the same object both times and another one after the
 * stored data has changed.
 */
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgNonModelElementCollection.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/xattributes/OdDgAnnotationCellXAttribute.h"
#include "tests/support/dgn.h"

namespace {

using Ids = std::vector<OdDgElementId>;

// The flags steer only the steps. Where the walk begins was settled when the iterator was made, so
// a backward walk needs false in both places. The iterator passed in is used up.
Ids walk(const OdDgElementIteratorPtr& it, bool forward = true, bool skipErased = true) {
  Ids ids;
  for (; !it->done(); it->step(forward, skipErased)) ids.push_back(it->item());
  return ids;
}

struct Iterators : testing::Test {
  // Members are destroyed in reverse order, so the module outlives the database and the model.
  DgnModule module;
  OdDgDatabasePtr design = [] {
    const auto made = OdDgDatabase::createObject();
    made->initializeNewDatabase(false);
    return made;
  }();
  OdDgModelPtr model = design->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  OdDgElementId addLine() { return model->addElement(OdDgLine2d::createObject()); }
};

TEST_F(Iterators, WalkBothWaysOverErasedIdsAndSeeLaterOnes) {
  EXPECT_TRUE(model->createGraphicElementsIterator(false)->done());
  const Ids ids{addLine(), addLine(), addLine()};
  ids[0].openElement(kOdDgForWrite)->erase();
  EXPECT_EQ(walk(model->createGraphicElementsIterator(true, false), true, false), ids);
  EXPECT_EQ(walk(model->createGraphicElementsIterator(false), false), (Ids{ids[2], ids[1]}));

  const OdDgElementIteratorPtr it = model->createGraphicElementsIterator();
  ASSERT_TRUE(it->seek(ids[2]));
  const OdDgElementId later = addLine();
  // Walking a clone leaves the iterator itself on ids[2].
  EXPECT_EQ(walk(it->clone()), (Ids{ids[2], later}));
  EXPECT_EQ(it->item(), ids[2]);
  // The model's own id isn't among its graphic elements; a failed seek leaves no current item.
  EXPECT_FALSE(it->seek(model->elementId()));
  EXPECT_TRUE(it->item().isNull());
}

TEST_F(Iterators, CollectionsListOnlyTheirOwn) {
  const auto data = OdDgApplicationData::createObject();
  design->getNonModelElementCollection()->add(data);
  EXPECT_EQ(walk(design->getNonModelElementCollection()->createIterator()), Ids{data->elementId()});
  EXPECT_EQ(walk(design->getViewGroupTable()->createIterator()),
            Ids{design->getActiveViewGroupId()});
}

using DecodedOnce = Iterators;

TEST_F(DecodedOnce, LinkagesAndXAttributesAreSharedUntilTheyChange) {
  const auto line = addLine().open<OdDgLine>(kOdDgForWrite);
  line->setThickness(2);
  OdDgAnnotationCellXAttribute scale;
  line->addXAttribute(&scale);
  const auto thickness = line->peekLinkage<OdDgThicknessLinkage>();
  const auto peeked = line->peekXAttribute<OdDgAnnotationCellXAttribute>();
  EXPECT_EQ(line->peekLinkage<OdDgThicknessLinkage>().get(), thickness.get());
  EXPECT_EQ(line->peekXAttribute<OdDgAnnotationCellXAttribute>().get(), peeked.get());

  OdDgThicknessLinkage thicker;
  thicker.setThickness(3);
  line->editLinkages().replace(0, thicker.getData());
  scale.setAnnotationScale(5);
  line->replaceXAttribute(&scale);
  EXPECT_EQ(line->peekLinkage<OdDgThicknessLinkage>()->getThickness(), 3);
  EXPECT_EQ(line->peekXAttribute<OdDgAnnotationCellXAttribute>()->getAnnotationScale(), 5);
  // The change led to a new object, so the one fetched earlier still says 2.
  EXPECT_EQ(thickness->getThickness(), 2);
}

}  // namespace
