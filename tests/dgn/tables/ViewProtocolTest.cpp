// A view of a design as graphics systems ask and tell it, and the devices that follow it.
#include <gmock/gmock.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdAbstractViewPE.h"
#include "tests/support/RecordingDevice.h"
#include "tests/support/newDesign.h"

namespace {

using testing::IsSupersetOf;

// The members build on each other in the order of their declaration: the context needs the
// database, the view is looked up through the context, and the protocol is asked of the view.
// Reordering them would use one before it exists.
struct ViewProtocol : NewDesign {
  OdSmartPtr<OdGiContextForDgDatabase> context = odNew<OdGiContextForDgDatabase>(database.get());
  OdSmartPtr<RecordingDevice> host = odNew<RecordingDevice>();
  OdDgElementId model = database->getActiveModelId();
  OdDgViewPtr view =
      OdDgElementId::from(OdDbBaseDatabasePE::cast(database)->getNextVisibleViewId(*context))
          .open<OdDgView>();
  OdSmartPtr<OdAbstractViewPE> protocol = OdAbstractViewPE::cast(view);

  void add(OdDgElement* element) { model.open<OdDgModel>(kOdDgForWrite)->addElement(element); }
  void addLineTo(const OdGePoint3d& end) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint(end);
    add(line);
  }
  // The element has to be added first, because the linkage names it by its handle. The role goes
  // along as the linkage's application value and tells a volume from a mask.
  void clipBy(OdDgElement* element, uint16_t role) {
    add(element);
    OdDgDepLinkageElementId linkage;
    linkage.setApplicationValue(role);
    linkage.appendRoot(element->elementId().getHandle());
    // The fixture opens the view for reading, and a linkage is a change to it.
    view->reopenForWrite();
    view->addLinkage(&linkage);
  }
  static OdDgElementPtr square(double low, double high) {
    const auto shape = OdDgShape3d::createObject();
    // The first corner is repeated at the end to close the shape.
    shape->setVertices(
        {{low, low, 0}, {high, low, 0}, {high, high, 0}, {low, high, 0}, {low, low, 0}});
    return shape;
  }
  OdGsDeviceForDgModelPtr show() {
    context->setView(view->elementId());
    return setupModelViews(model, view->elementId(), *host, *context);
  }
  static constexpr uint16_t kVolume = 2, kMask = 11;
};

TEST_F(ViewProtocol, ABoxHasNoLensAndNoCorners) {
  // The setters of the protocol have to cope with a view that is open for reading, and must leave
  // it so, as the check after them tells.
  view->downgradeToRead();
  // The direction counts without its length of 5. Target and offset put the centre at (11, 22), so
  // a field of 40 by 30 reaches from -9 to 31 and from 7 to 37.
  protocol->setView(*view, {10, 20, 0}, {0, 0, 5}, {0, 1, 0}, 40, 30, false, {1, 2});
  protocol->setLensLength(*view, 35);
  protocol->setViewportCorners(*view, {0.25, 0}, {1, 1});
  protocol->setFrontClipped(*view, true);
  // Setting a distance does not switch clipping on: the front is clipped because of its flag, the
  // back stays unclipped. Both distances count from the target at height 0.
  protocol->setBackClipDistance(*view, -9);
  protocol->setFrontClipDistance(*view, -1);
  protocol->setRenderMode(*view, 5);
  EXPECT_FALSE(view->isWriteEnabled());

  const OdGeExtents3d box = view->getExtents();  // moved by the offset, 2 to 10 below the eye
  EXPECT_TRUE(box.min.isEqualTo({-9, 7, -9}, 1e-9));
  EXPECT_TRUE(box.max.isEqualTo({31, 37, -1}, 1e-9));
  EXPECT_TRUE(protocol->target(*view).isEqualTo({11, 22, 0}, 1e-9));
  EXPECT_EQ(protocol->lensLength(*view), 50);
  EXPECT_FALSE(protocol->hasViewportCorners(*view));
  EXPECT_EQ(protocol->lowerLeftCorner(*view), OdGePoint2d());
  EXPECT_TRUE(view->getUseFrontClippingFlag() && !protocol->isBackClipped(*view));
  EXPECT_TRUE(view->getDisplayMode() == 5 && view->getShowVisibleEdgesFlag());
}

TEST_F(ViewProtocol, ACameraKeepsItsPictureWhenOnlyItsClippingChanges) {
  view->reopenForWrite();
  view->setUseCameraFlag(true);
  OdDgView::Camera camera;
  camera.focalLength = 10;
  camera.lensAngle = 1;
  camera.extents = {{-6, -4}, {2, 4}};
  camera.backClip = 100;
  view->setCamera(camera);
  EXPECT_NEAR(protocol->lensLength(*view), 30, 1e-9);  // 10 to 6, as 30 mm are to 18
  // The picture is centred on the axis and told in widths of the window: it runs from -6 to 6, the
  // window from -6 to 2, and 12 / 8 is 1.5.
  EXPECT_TRUE(protocol->upperRightCorner(*view).isEqualTo({1.5, 1}, 1e-9));

  protocol->setFrontClipDistance(*view, -4);
  protocol->setBackClipped(*view, true);
  // A camera counts from the eye, which stands 1 before the target: 4 behind the target is 5 from
  // the eye.
  EXPECT_EQ(view->getCamera().frontClip, 5);
  EXPECT_EQ(view->getCamera().focalLength, 10);
  EXPECT_EQ(view->getCamera().extents.min, camera.extents.min);

  protocol->setLensLength(*view, 60);
  EXPECT_NEAR(protocol->lensLength(*view), 60, 1e-9);
  EXPECT_TRUE(protocol->upperRightCorner(*view).isEqualTo({1.5, 1}, 1e-9));
}

TEST_F(ViewProtocol, TellsWhatIsSeenFromTheEye) {
  OdGeExtents3d box;
  // An empty model has no extents to tell.
  EXPECT_FALSE(protocol->viewExtents(*view, box));
  addLineTo({4, 6, 8});
  protocol->setFrontClipDistance(*view, 0);
  protocol->setBackClipDistance(*view, -4);
  protocol->setView(*view, {1, 0, 2}, {0, -1, 0}, {0, 0, 1}, 10, 10, false);  // from the front
  ASSERT_TRUE(protocol->viewExtents(*view, box));
  // Measured from the target, with x to the right, z up and depth along -y. The line ends at (4,
  // 6, 8), which becomes 3 right, 6 up and 6 deep; the back distance of 4 cuts nothing off.
  EXPECT_TRUE(box.min.isEqualTo({-1, -2, -6}, 1e-9));
  EXPECT_TRUE(box.max.isEqualTo({3, 6, 0}, 1e-9));

  const auto other = odNew<OdDgDatabase>();
  other->initializeNewDatabase(true);
  EXPECT_EQ(protocol->sameDatabaseId(*view, model), OdGiId(model));
  EXPECT_FALSE(protocol->sameDatabaseId(*view, other->getActiveModelId()));
  EXPECT_THROW(protocol->target(*model.openElement()), OdError);
}

TEST_F(ViewProtocol, ADeviceClipsAtWholePixelsAroundWhatIsShown) {
  clipBy(square(-20.7, 20.7), kVolume);
  clipBy(square(-10.2, 10.2), kMask);
  const OdGsDeviceForDgModelPtr device = show();
  device->update();
  // A reference into the host's view, so it shows the outcome of the second update as well.
  const auto& region = host->views[0]->settings.clipRegion;
  ASSERT_EQ(region.size(), 2u);
  // The volume is rounded outwards, 20.7 to 21, and the mask inwards, 10.2 to 10, so that neither
  // takes away a pixel that is partly shown.
  EXPECT_THAT(region[0], IsSupersetOf({OdGePoint2d(-21, -21), OdGePoint2d(21, 21)}));
  EXPECT_THAT(region[1], IsSupersetOf({OdGePoint2d(-10, -10), OdGePoint2d(10, 10)}));

  // This one flag drops the mask together with the volume.
  view->setUseClipVolumeFlag(false);
  device->update();
  EXPECT_TRUE(region.empty());
}

TEST_F(ViewProtocol, FurtherViewsOfADeviceFollowTheFirstInAllButTheirRenderMode) {
  protocol->setView(*view, {}, {0, 0, 1}, {0, 1, 0}, 72, 36, false);
  const OdGsDeviceForDgModelPtr device = show();
  const OdGsViewPtr second = device->createView();
  // Set before the view joins the device, to show that following the first view leaves it alone.
  second->settings.renderMode = OdGsView::kHiddenLine;
  device->addView(second);
  device->update();
  EXPECT_EQ(second->settings.camera.fieldWidth, 72);
  EXPECT_EQ(second->settings.renderMode, OdGsView::kHiddenLine);
  EXPECT_NEAR(second->settings.linetypeScale, 10, 1e-9);

  device->onSize({{0, 0}, {200, 100}});
  // The second view now begins at pixel 100 of 200, so x = 150 lies in it and x = 50 does not.
  second->settings.lowerLeft = {0.5, 0};
  EXPECT_TRUE(device->activateViewAtPoint({150, 50}));
  EXPECT_EQ(device->getActiveView(), second);
  EXPECT_TRUE(device->activateViewAtPoint({50, 50}));
  EXPECT_EQ(device->getActiveView().get(), host->viewAt(0));
  EXPECT_FALSE(device->activateViewAtPoint({250, 50}));
  // A view that was created but not added to the device cannot become the active one.
  EXPECT_THROW(device->setActiveView(device->createView()), OdError);

  const int before = host->invalidations;
  // No update is asked for here: the device hears of the new element by itself and invalidates its
  // host.
  addLineTo({1, 1, 0});
  EXPECT_GT(host->invalidations, before);
}

}  // namespace
