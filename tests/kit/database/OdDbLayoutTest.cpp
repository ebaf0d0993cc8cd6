/*
 * Checks, on freshly created databases, how layouts share out the names of the paper space blocks
 * and how hyperlinks are kept on an entity. Each test calls odDbInitialize before it creates its
 * database, then changes something and looks the objects up again by id, so that every check sees
 * the state after the last call.
 */
#include "kit/database/OdDbLayout.h"

#include <gmock/gmock.h>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHyperlink.h"

namespace {

TEST(Layouts, TheCurrentOneOwnsThePaperSpaceBlock) {
  odDbInitialize();
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const OdDbObjectId first = db->getPaperSpaceId().get<OdDbBlockTableRecord>()->getLayoutId();
  const OdDbObjectId plan = db->createLayout("Plan");
  const auto blockOf = [](OdDbObjectId layout) {
    return layout.get<OdDbLayout>()
        ->getBlockTableRecordId()
        .get<OdDbBlockTableRecord>()
        ->getName()
        .toStdString();
  };
  EXPECT_EQ(blockOf(plan), "*Paper_Space0");
  // Becoming current trades the block names: Plan gets *Paper_Space, and the first layout takes
  // over *Paper_Space0, which Plan had until now.
  db->setCurrentLayout(plan);
  EXPECT_FALSE(db->header().TILEMODE);
  EXPECT_EQ(blockOf(plan), "*Paper_Space");
  EXPECT_EQ(blockOf(first), "*Paper_Space0");
  EXPECT_EQ(db->getPaperSpaceId(), plan.get<OdDbLayout>()->getBlockTableRecordId());
  // Going to model space sets TILEMODE but trades no names, so Plan keeps *Paper_Space.
  db->setCurrentLayout(db->getModelSpaceId().get<OdDbBlockTableRecord>()->getLayoutId());
  EXPECT_TRUE(db->header().TILEMODE);
  EXPECT_EQ(blockOf(plan), "*Paper_Space");

  // Layout names clash regardless of case: "plan" is refused because of "Plan".
  EXPECT_THROW(db->createLayout("plan"), OdError_DuplicateRecordName);
  EXPECT_THROW(db->renameLayout(first, "Plan"), OdError_DuplicateRecordName);
  db->renameLayout(first, "Details");
  EXPECT_EQ(db->dictionaryNamed("ACAD_LAYOUT")->getAt("Details"), first);
  EXPECT_FALSE(db->dictionaryNamed("ACAD_LAYOUT")->has("Layout1"));
}

TEST(Hyperlinks, StayWithTheirEntity) {
  odDbInitialize();
  const OdDbDatabasePtr db = OdDbDatabase::create();
  const OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
  db->getModelSpaceId().get<OdDbBlockTableRecord>()->appendOdDbEntity(line);
  const OdSmartPtr<OdDbEntityHyperlinkPE> links = OdDbEntityHyperlinkPE::cast(line);
  EXPECT_TRUE(links->hyperlinks(line).empty());
  links->setHyperlinks(line, {{"http://a", "A", ""}, {"b.dwg", "", "Plan"}});
  std::string all;
  for (const OdDbHyperlink& h : links->hyperlinks(line))
    all += (h.name + '|' + h.description + '|' + h.subLocation + ';').toStdString();
  EXPECT_EQ(all, "http://a|A|;b.dwg||Plan;");
  // An empty list takes the extended data away altogether.
  links->setHyperlinks(line, {});
  EXPECT_TRUE(line->xData().isNull());
}

}  // namespace
