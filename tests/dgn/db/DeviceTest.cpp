// A host's device is set up to show and to plot a model.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/detailing/OdDgSectionClip.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"
#include "dgn/source/tables/OdDgDisplayStyleViewPE.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "kit/graphics/OdAbstractViewPE.h"
#include "kit/graphics/OdGiViewTraits.h"
#include "tests/support/RecordingDevice.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

using testing::ElementsAre;

// Connects a recording device to views of a design and checks the cameras, clip regions, palettes
// and drawables that the device receives. The fixture finds a visible view of the new design, and
// show() sets the device up for it; from then on the device follows the elements of the design.
// Plot tests set the device up first, then change the page settings and apply them, mostly at 254
// dots to the inch, which is ten to a millimetre. Points are flattened into lists of numbers so
// that they can be compared with a tolerance.
template <class Points>
std::vector<double> flat(const Points& points) {
  std::vector<double> all;
  for (const OdGePoint2d& p : points) all.insert(all.end(), {p.x, p.y});
  return all;
}

// Compares number by number in order; lists of different lengths do not match.
auto isNear(const std::vector<double>& values, double tolerance = 1e-9) {
  return testing::Pointwise(testing::DoubleNear(tolerance), values);
}

// The members are initialised in the order they are declared in: the search for the view needs the
// context, so the context has to stay above it.
struct Device : NewDesign {
  OdSmartPtr<OdGiContextForDgDatabase> context = odNew<OdGiContextForDgDatabase>(database.get());
  OdSmartPtr<RecordingDevice> host = odNew<RecordingDevice>();
  OdDgElementId model = database->getActiveModelId();
  OdDgElementId view =
      OdDgElementId::from(OdDbBaseDatabasePE::cast(database)->getNextVisibleViewId(*context));

  // The start is left at the origin, so the end point alone gives the extents of the model.
  void addLineTo(const OdGePoint3d& end) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint(end);
    model.open<OdDgModel>(kOdDgForWrite)->addElement(line);
  }
  OdSmartPtr<OdDbBaseDatabasePE> design() const { return OdDbBaseDatabasePE::cast(database); }
  // Gives a reference to the live settings of the first view, so tests can both read and change
  // them. It throws if no view has been set up yet.
  OdGsView::Settings& shown() const { return host->views.at(0)->settings; }
  OdGsDevicePtr show() { return design()->setupActiveLayoutViews(*host, *context); }
  // Ties the view to the element through a dependency linkage and turns clipping on. The element
  // has to join the model first, because the linkage refers to it by the handle that it gets
  // there.
  void clipBy(OdDgElement* element) {
    constexpr uint16_t kClipVolume = 2;
    OdDgDepLinkageElementId link;
    link.setApplicationValue(kClipVolume);
    link.appendRoot(model.open<OdDgModel>(kOdDgForWrite)->addElement(element).getHandle());
    view.open<OdDgView>(kOdDgForWrite)->addLinkage(&link);
    view.open<OdDgView>(kOdDgForWrite)->setUseClipVolumeFlag(true);
  }
};

TEST_F(Device, FollowsTheViewOfTheDesign) {
  const OdGsDeviceForDgModelPtr device = setupModelViews(model, view, *host, *context);
  ASSERT_EQ(host->numViews(), 1);
  EXPECT_THAT(host->views[0]->drawables, testing::ElementsAre(model.openElement().get()));
  // The new size is seen in the camera before update() is called: changes of the view element
  // reach the device at once.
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
  // No view is named here, so the setup has to find one for the plan itself.
  const OdGsDeviceForDgModelPtr device = setupModelViews(plan->elementId(), {}, *host, *context);
  ASSERT_EQ(host->numViews(), 2);
  // The index of the view that is not active: 1 if the active one comes first, otherwise 0. The
  // test does not depend on their order.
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
  // The line spans 39 by 10, so the ratio is 3.9, and so is that of the clip: 1950 by 500 dots.
  EXPECT_NEAR(camera.fieldWidth / camera.fieldHeight, 3.9, 0.01);
  EXPECT_NEAR(clip.left, 75, 1);
  EXPECT_NEAR(clip.right, 2025, 1);
  EXPECT_NEAR(clip.bottom - clip.top, 500, 2);
}

TEST_F(Device, LaysTheViewsOfReferencesByTheirKeysAndThoseOfOneKeyByTheStoredOrder) {
  const auto plan = model.open<OdDgModel>(kOdDgForWrite);
  plan->set3dFlag(false);
  std::map<char, OdDgElementPtr> named{{'m', plan}};
  for (const auto& [name, key] : {std::pair{'a', 1}, {'b', -1}, {'c', 1}}) {
    const auto reference = OdDgReferenceAttachmentHeader::createObject();
    constexpr uint64_t kKeyAt = 28;  // only files tell it
    OdByteWriter fields;
    OdDgFiler out(fields);
    reference->writeFieldsOnly(out);
    // The key is patched into the written fields, which are then read back into the same
    // attachment before it joins the plan.
    fields.patch(kKeyAt, uint32_t(key));
    OdDgFiler in{OdByteReader(fields.bytes)};
    reference->readFieldsOnly(in);
    plan->addElement(reference);
    named[name] = reference;
  }
  // The keys come first: b with -1 lies before the model, a and c with 1 after it. The stored
  // order decides only between a and c, so "camb" puts c before a but cannot move b to the end.
  const std::pair<std::string, std::string> cases[] = {
      {"", "bmac"}, {"camb", "bmca"}, {"abc", "bmac"}};
  for (const auto& [listed, expected] : cases) {
    // Each pass adds one more order to the same plan, and the one added last counts: "abc" undoes
    // what "camb" did.
    const auto order = OdDgReferenceOrder::createObject();
    for (char name : listed)
      order->insertAttachmentAt(name == 'm' ? 0 : named[name]->elementId().getHandle());
    plan->addElement(order);
    // A new device for each pass, or the views of the earlier passes would be counted too.
    host = odNew<RecordingDevice>();
    const OdGsDevicePtr device = design()->setupLayoutViews(*host, *context, model);
    std::string laid;
    // Finds the letter of each view by the element that it draws, in the order in which the views
    // were added.
    for (const auto& own : host->views)
      for (const auto& [name, element] : named)
        if (own->drawables.at(0) == element.get()) laid += name;
    EXPECT_EQ(laid, expected) << listed;
  }
}

// A paper of 200 by 300 with margins of 10, 20, 30 and 40, at ten dots to a millimetre.
TEST_F(Device, TurnsTheMarginsAndTheCornersWithThePlot) {
  // In the first row the margins leave dots 300 to 1600 of the 2000 across. The view is twice as
  // wide as high, so 1300 dots of width need 650 of height, from 200 to 850. In the second row the
  // margins have turned with the plot and leave 100 to 1800, which makes 1700 by 850.
  const struct {
    int rotation, type;
    bool isCentered;
    std::vector<double> clip, corners;
  } cases[] = {
      {0, 1, false, {300, 200, 1600, 850}, {300, 2250, 1600, 2900}},
      {1, 1, false, {100, 1750, 1800, 2600}, {100, 300, 1800, 1150}},
      {2, 1, false, {400, 2150, 1700, 2800}, {1700, 750, 400, 100}},
      {3, 1, false, {200, 400, 1900, 1250}, {1900, 2700, 200, 1850}},
      {0, 1, true, {300, 200, 1600, -175}, {300, 3275, 1600, 3925}},
      {0, 0, false, {300, 1225, 1600, 1875}, {300, 1225, 1600, 1875}},
  };
  addLineTo({40, 20, 0});
  // 60 by 30 has the same ratio as the line of 40 by 20, so the ratio is 2 to 1 whether the view
  // or the extents are plotted.
  view.open<OdDgView>(kOdDgForWrite)->setDelta({60, 30, 1});
  database->setPlotPaperSize(200, 300);
  database->setPlotMargins(10, 20, 30, 40);
  const OdGsDevicePtr device = show();
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // All rows use one device, so nothing that a row sets may carry over into the next.
    database->setPlotIntegerA(c.rotation);
    database->setPlotIntegerC(c.type);
    database->setPlotOptionD(c.isCentered);
    OdGsPixelRect r;
    design()->applyPlotSettings(r, *device, *database, 254);
    EXPECT_THAT((std::vector<double>{1. * r.left, 1. * r.top, 1. * r.right, 1. * r.bottom}),
                isNear(c.clip, 1));
    EXPECT_THAT(flat(std::vector{host->size.min, host->size.max}), isNear(c.corners, 1));
  }
}

TEST_F(Device, PlotsASheetToItsBorder) {
  const auto sheet = OdDgSheetModel::createObject();
  sheet->setName("Sheet");
  sheet->set3dFlag(false);
  database->getModelTable()->add(sheet, true);
  sheet->setSheetOrigin({10, 20});
  sheet->setSheetWidth(8);
  sheet->setSheetHeight(4);
  sheet->setLeftMargin(1);
  sheet->setAnnotationScale(2);
  const OdGsDevicePtr device = design()->setupLayoutView(
      *host, *context, design()->findVisibleViewOfLayout(*database, "Sheet"));
  database->setPlotIntegerC(OdDbPageSetup::kSheet);
  OdGsPixelRect clip;
  design()->applyPlotSettings(clip, *device, *database, 254);
  const OdGsCamera& c = shown().camera;
  // The annotation scale doubles the sheet to 16 by 8 and its left margin to 2. The margin lies
  // outside the width, so the field runs from 8 to 26 in x, 18 wide around 17, and from 20 to 28
  // in y.
  EXPECT_THAT((std::vector{c.target.x, c.target.y, c.fieldWidth, c.fieldHeight}),
              isNear({17, 24, 18, 8}));
}

TEST_F(Device, ZoomsToTheModelAsItsViewSeesIt) {
  // Raises the top of the extents by 2 and notes the margin that was chosen.
  struct Adjuster : OdDbExtentsAdjuster {
    double margin = 0;
    void adjustExtents(OdGePoint3d&, OdGePoint3d& high) override { high.z += 2; }
    void marginChosen(double factor) override { margin = factor; }
  } adjuster;
  const OdGsDevicePtr device = show();
  OdGsCamera& c = shown().camera;
  c = {{0, -5, 0}, {}, OdGeVector3d::kZAxis, 1000, 10, false};  // from the front
  design()->zoomToExtents({{0, 0}, {640, 480}}, *device, *database, nullptr, 0, nullptr);
  EXPECT_EQ(c.fieldWidth, 1000);  // there is nothing yet

  addLineTo({40, 20, 8});
  design()->zoomToExtents({{0, 0}, {640, 480}}, *device, *database, &adjuster,
                          OdDbBaseDatabasePE::kLeaveHalfAUnit, nullptr);
  EXPECT_DOUBLE_EQ(adjuster.margin, 1.0005);
  // From the front, x and z are seen: the line spans 40 by 8, and the adjuster makes the height
  // 10, so the middle is at 20 and 5. The depth stays as it was, and the position moves along with
  // the target.
  EXPECT_TRUE(c.target.isEqualTo({20, 0, 5}));
  EXPECT_TRUE(c.position.isEqualTo({20, -5, 5}));
  // Both sizes are enlarged by the margin, 40 and 10 times 1.0005, and are not widened to the
  // shape of the window.
  EXPECT_THAT((std::vector{c.fieldWidth, c.fieldHeight}), isNear({40.02, 10.005}));
  EXPECT_EQ(host->size.max.x, 640);
}

TEST_F(Device, IsClippedByTheFacesOfASectionThatCrop) {
  const auto section = OdDgSectionClip::createObject();
  section->setWidth(10);
  section->setFrontDepth(-1);
  section->setBackDepth(4);
  section->setTopDepth(6);
  section->setBottomDepth(-2);
  clipBy(section);
  const OdGsDevicePtr device = show();
  device->update();
  // The section is linked and clipping is on, but no face crops yet, so there is no volume.
  EXPECT_FALSE(shown().clipVolume);

  section->setCropRight(true);
  section->setCropFront(true);
  section->setCropTop(true);
  // A change of the section is taken up at the next update.
  device->update();
  ASSERT_TRUE(shown().clipVolume);
  const OdGiClipBoundary& volume = *shown().clipVolume;
  OdGeExtents3d all;
  model.openElement()->getGeomExtents(all);
  // Sides that do not crop are pushed out to twice the diagonal of the model, or to 0 if it has no
  // extents.
  const double far = all.isValidExtents() ? 2 * all.min.distanceTo(all.max) : 0;
  EXPECT_THAT(flat(volume.points), isNear({-far, far, -far, -1, 10, -1, 10, far}));
  // Depths change their sign: top 6 becomes -6 and bottom -2 becomes 2. Only the top crops, so
  // only the back clip is switched on.
  EXPECT_THAT((std::vector{volume.backClip, volume.frontClip}), ElementsAre(-6, 2));
  EXPECT_THAT((std::vector{volume.clippingBack, volume.clippingFront}), ElementsAre(true, false));
}

// The program that has made them has fitted these views to their sections.
TEST_F(Device, IsClippedToWhatRealViewsOfSectionsShow) {
  REQUIRE_SAMPLE(path, "dgn/section-plan.dgn");
  const auto real = odNew<OdDgDatabase>();
  real->readFile(path);
  int count = 0;
  real->getNamedViewTable()->forEach(kOdDgForWrite, [&](OdDgView& named) {
    const auto section = named.getClipElementId().open<OdDgSectionClip>(kOdDgForWrite);
    // Counts only views that have a section and checks the first two, so the count may end up
    // above 2.
    if (!section || ++count > 2) return;
    // All four sides have to crop, or the box would reach out to the far limits instead of the
    // edges of the view.
    for (auto crop : {&OdDgSectionClip::setCropLeft, &OdDgSectionClip::setCropRight,
                      &OdDgSectionClip::setCropFront, &OdDgSectionClip::setCropBack})
      (section.get()->*crop)(true);
    context->setDatabase(real);
    host = odNew<RecordingDevice>();
    design()->setupLayoutView(*host, *context, named.elementId())->update();
    ASSERT_TRUE(shown().clipVolume);
    // Takes points from the space of the clip back to the design and from there into the axes of
    // the view.
    const OdGeMatrix3d toView = named.getRotation() * shown().clipVolume->toClipSpace.inverse();
    OdGeExtents3d box;
    for (const OdGePoint2d& p : shown().clipVolume->points)
      box.addPoint(toView * OdGePoint3d(p.x, p.y, 0));
    // The origin is given in the axes of the design and has to be rotated first; the delta is
    // already along the axes of the view.
    const OdGePoint3d low = named.getRotation() * named.getOrigin(), high = low + named.getDelta();
    EXPECT_THAT((std::vector{box.min.x, box.min.y, box.max.x, box.max.y}),
                isNear({low.x, low.y, high.x, high.y}, 1e-3));
  });
  EXPECT_GE(count, 2);
}

TEST_F(Device, GetsThePaletteWithTheBackgroundLast) {
  OdGiContextForDgDatabaseToExport exporting(database);
  model.open<OdDgModel>(kOdDgForWrite)->setBackgroundColor(0x102030);
  // With a high byte of 0 the colour passed in is not used, and the model's background goes into
  // the last entry. With 1, as below, the colour passed in becomes the background.
  design()->setupPalette(*host, exporting, nullptr, 0x00FFFFFF);
  EXPECT_EQ(host->palette.at(255), 0x102030u);
  EXPECT_EQ(host->palette.at(0), 0xFFFFFFu);
  design()->setupPalette(*host, exporting, nullptr, 0x01FFFFFF);
  EXPECT_EQ(exporting.getPaletteBackground(), 0xFFFFFFu);
  EXPECT_EQ(host->palette.at(0), 0u);  // white on white would be lost
  // A context that is not for export is refused.
  EXPECT_THROW(design()->setupPalette(*host, *context, nullptr, 0), OdError);
}

TEST_F(Device, HandsItsViewBackToTheDesign) {
  const OdGsDevicePtr device = show();
  const OdGsViewPtr turned = host->createView();
  turned->settings.camera = {{3, -5, 2}, {3, 0, 2}, OdGeVector3d::kZAxis, 12, 8, false};
  const OdDgElementPtr element = view.openElement();
  const auto views = OdAbstractViewPE::cast(element);
  views->setView(*element, *turned);
  // The view was opened for reading; setView() must not leave it open for writing.
  EXPECT_FALSE(element->isWriteEnabled());
  const OdGsCamera& c = shown().camera;  // which follows the design
  EXPECT_TRUE((c.position - c.target).normal().isEqualTo({0, -1, 0}));
  // The y of the target is left out, since it is only the depth along the line of sight.
  EXPECT_THAT((std::vector{c.target.x, c.target.z, c.fieldWidth, c.fieldHeight}),
              isNear({3, 2, 12, 8}));
}

TEST_F(Device, HearsOfChangesOfTheDesign) {
  const OdGsDeviceForDgModelPtr device = show();
  addLineTo({1, 1, 0});
  EXPECT_GT(host->invalidations, 0);
  device->onSize({{0, 0}, {100, 100}});
  // The view now covers the left half of the 100 dots, so x = 40 hits it and x = 60 does not.
  shown().upperRight = {0.5, 1};
  EXPECT_TRUE(device->activateViewAtPoint({40, 50}));
  EXPECT_FALSE(device->activateViewAtPoint({60, 50}));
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
  // The style holds colour index 3, which arrives as a resolved colour with red in the low byte.
  EXPECT_EQ(background->getBackgroundColor(), 0x0000FFu);
}

}  // namespace
