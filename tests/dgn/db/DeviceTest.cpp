// A host's device is set up to show and to plot a model.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"
#include "dgn/source/tables/OdDgDisplayStyleViewPE.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/graphics/OdAbstractViewPE.h"
#include "kit/graphics/OdGiViewTraits.h"
#include "tests/support/RecordingDevice.h"
#include "tests/support/newDesign.h"

namespace {

struct Device : NewDesign {
  OdSmartPtr<OdGiContextForDgDatabase> context = odNew<OdGiContextForDgDatabase>(database.get());
  OdSmartPtr<RecordingDevice> host = odNew<RecordingDevice>();
  OdDgElementId model = database->getActiveModelId();
  OdDgElementId view =
      OdDgElementId::from(OdDbBaseDatabasePE::cast(database)->getNextVisibleViewId(*context));

  void addLineTo(const OdGePoint3d& end) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint(end);
    model.open<OdDgModel>(kOdDgForWrite)->addElement(line);
  }
};

TEST_F(Device, FollowsTheViewOfTheDesign) {
  const OdGsDeviceForDgModelPtr device = setupModelViews(model, view, *host, *context);
  ASSERT_EQ(host->numViews(), 1);
  EXPECT_THAT(host->views[0]->drawables, testing::ElementsAre(model.openElement().get()));
  view.open<OdDgView>(kOdDgForWrite)->setDelta({40, 30, 10});
  EXPECT_DOUBLE_EQ(host->views[0]->settings.camera.fieldWidth, 40);
  EXPECT_DOUBLE_EQ(host->views[0]->settings.camera.fieldHeight, 30);
  device->update();
  EXPECT_EQ(host->updates, 1);
}

TEST_F(Device, HasAViewForEachReferenceOfAPlan) {
  const auto plan = OdDgModel::createObject();
  plan->setName("Plan");
  database->getModelTable()->add(plan, true);
  plan->set3dFlag(false);
  const auto reference = OdDgReferenceAttachmentHeader::createObject();
  plan->addElement(reference);
  const OdGsDeviceForDgModelPtr device = setupModelViews(plan->elementId(), {}, *host, *context);
  ASSERT_EQ(host->numViews(), 2);
  const int other = device->getActiveView().get() == host->viewAt(0);
  EXPECT_THAT(host->views[other]->drawables, testing::ElementsAre(reference.get()));
  EXPECT_TRUE(context->referencesHaveOwnViews);
}

TEST_F(Device, FitsTheModelOnThePrintablePaper) {
  addLineTo({39, 10, 0});
  const OdGsDeviceForDgModelPtr device = setupModelViews(model, view, *host, *context);
  database->pageSetup().plotType = OdDbPageSetup::kExtents;
  OdGsPixelRect clip;
  applyPageSetup(clip, *device, *database, 254);  // ten to a millimetre
  const OdGsCamera& camera = host->views[0]->settings.camera;
  EXPECT_NEAR(camera.fieldWidth / camera.fieldHeight, 3.9, 0.01);
  EXPECT_NEAR(clip.left, 75, 1);
  EXPECT_NEAR(clip.right, 2025, 1);
  EXPECT_NEAR(clip.bottom - clip.top, 500, 2);
}

TEST_F(Device, GetsTheStyleAndTheBackgroundOfAView) {
  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setName("Red");
  style->setBackgroundColorOverrideFlag(true);
  style->setBackgroundColor(3);
  database->getDisplayStyleTable(kOdDgForWrite)->add(style);
  const auto shown = view.open<OdDgView>(kOdDgForWrite);
  OdDgDisplayStyleViewPE::cast(shown)->setDisplayStyle(*shown, style->elementId());
  EXPECT_EQ(OdAbstractViewPE::cast(shown)->displayStyle(*shown), OdGiId(style->elementId()));
  OdGiViewportTraits traits;
  shown->setAttributes(traits);
  EXPECT_EQ(traits.get().visualStyle, OdGiId(style->elementId()));
  const auto background = OdDgElementId::from(traits.background).open<OdDgImageBackground>();
  ASSERT_TRUE(background);
  EXPECT_EQ(background->getBackgroundColor(), 0x0000FFu);
}

}  // namespace
