// Levels, views and masks: each value through a file, and what they make visible.
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/tables/OdDgViewParameters.h"
#include "tests/support/newDesign.h"

namespace {

struct Views : NewDesign {
  // Name and number are set before the level joins the table. The returned pointer stays in use
  // afterwards, as the tests set and read the same level through it.
  OdDgLevelTableRecordPtr addLevel(OdDgLevelTable& table, const char* name, uint32_t entryId) {
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName(name);
    level->setEntryId(entryId);
    table.add(level);
    return level;
  }
};

// Where a flag lives and how to reach it: word 1 is read by getFlags1 and word 2 by getFlags2, and
// bits count from 0 at the low end. The two member pointers let one loop test the whole table.
struct ViewFlag {
  const char* name;
  int word, bit;
  bool initially;
  void (OdDgView::*set)(bool);
  bool (OdDgView::*get)() const;
};
// Builds an entry from the bare name: HideText becomes the string "HideText" and the pair
// setHideTextFlag and getHideTextFlag.
#define VIEW_FLAG(Name, word, bit, initially) \
  { #Name, word, bit, initially, &OdDgView::set##Name##Flag, &OdDgView::get##Name##Flag }
const ViewFlag kViewFlags[] = {VIEW_FLAG(HideText, 1, 1, false),
                               VIEW_FLAG(ShowLineWeights, 1, 3, true),
                               VIEW_FLAG(ShowPatterns, 1, 4, true),
                               VIEW_FLAG(ShowTextNodes, 1, 5, true),
                               VIEW_FLAG(ShowDataFields, 1, 6, true),
                               VIEW_FLAG(Visible, 1, 7, false),
                               VIEW_FLAG(LevelSymbology, 1, 10, false),
                               VIEW_FLAG(ShowConstructions, 1, 12, true),
                               VIEW_FLAG(ShowDimensions, 1, 13, true),
                               VIEW_FLAG(ShowFills, 1, 16, true),
                               VIEW_FLAG(UseCamera, 1, 22, false),
                               VIEW_FLAG(ShowBackground, 1, 29, false),
                               VIEW_FLAG(ShowShadows, 2, 3, false),
                               VIEW_FLAG(ShowImageMaps, 2, 4, false),
                               VIEW_FLAG(ShowTransparency, 2, 6, false),
                               {"SolidLineStyles", 2, 8, false, &OdDgView::setSolidLineStylesFlag,
                                &OdDgView::getSolidLineStylesFlag},
                               VIEW_FLAG(ShowTags, 2, 12, true),
                               VIEW_FLAG(IsNamed, 2, 15, false),
                               VIEW_FLAG(UseBackgroundColor, 2, 17, false),
                               VIEW_FLAG(UseFrontClipping, 2, 18, false),
                               VIEW_FLAG(UseBackClipping, 2, 19, false),
                               VIEW_FLAG(UseClipVolume, 2, 20, true)};

TEST_F(Views, EachFlagIsItsOwnBit) {
  // The words of an untouched view, against which the changed ones are compared later.
  const uint32_t before[] = {OdDgView::createObject()->getFlags1(),
                             OdDgView::createObject()->getFlags2()};
  for (const ViewFlag& flag : kViewFlags) {
    const auto view = OdDgView::createObject();
    EXPECT_EQ((view->*flag.get)(), flag.initially) << flag.name;
    (view->*flag.set)(!flag.initially);
    // The linkage carries the name by which the table finds the view again after loading, so a
    // view per flag can be told apart.
    view->setStringLinkage(1, flag.name);
    OdDgNamedViewTable(*database).add(view);
  }
  const OdDgDatabasePtr again = throughFile();
  for (const ViewFlag& flag : kViewFlags) {
    SCOPED_TRACE(flag.name);
    const auto view = OdDgNamedViewTable(*again).getAt(flag.name).open<OdDgView>();
    ASSERT_TRUE(view);
    EXPECT_EQ((view->*flag.get)(), !flag.initially);
    // The whole word is compared, so a setter that touches a neighbour fails too. For
    // ShowPatterns, bit 4 of word 1, the first word must differ by 1 << 4 = 16 and the second not
    // at all.
    EXPECT_EQ(view->getFlags1(), before[0] ^ (flag.word == 1 ? 1u << flag.bit : 0));
    EXPECT_EQ(view->getFlags2(), before[1] ^ (flag.word == 2 ? 1u << flag.bit : 0));
  }
}

TEST_F(Views, EveryValueOfALevelComesBack) {
  using Level = OdDgLevelTableRecord;
  // The name has letters beyond ASCII, to see that they survive the file. The 7 is the number by
  // which the level is found again.
  const auto level = addLevel(*database->getLevelTable(kOdDgForWrite), "All \u00e4\u6c34", 7);
  struct Number {
    void (Level::*set)(const uint32_t&);
    uint32_t (Level::*get)() const;
  };
  const Number numbers[] = {
      {&Level::setLevelNumber, &Level::getLevelNumber},
      {&Level::setElementColorIndex, &Level::getElementColorIndex},
      {&Level::setElementLineStyleEntryId, &Level::getElementLineStyleEntryId},
      {&Level::setElementLineWeight, &Level::getElementLineWeight},
      {&Level::setOverrideColorIndex, &Level::getOverrideColorIndex},
      {&Level::setOverrideLineStyleEntryId, &Level::getOverrideLineStyleEntryId},
      {&Level::setOverrideLineWeight, &Level::getOverrideLineWeight}};
  // The values 20 to 26 are all different, so two fields that were swapped on the way would show.
  for (uint32_t i = 0; i < std::size(numbers); ++i) (level->*numbers[i].set)(20 + i);
  struct Flag {
    void (Level::*set)(bool);
    bool (Level::*get)() const;
  };
  const Flag flags[] = {
      {&Level::setUseOverrideColorFlag, &Level::getUseOverrideColorFlag},
      {&Level::setUseOverrideLineStyleFlag, &Level::getUseOverrideLineStyleFlag},
      {&Level::setUseOverrideLineWeightFlag, &Level::getUseOverrideLineWeightFlag},
      {&Level::setIsDisplayedFlag, &Level::getIsDisplayedFlag},
      {&Level::setIsPlotFlag, &Level::getIsPlotFlag},
      {&Level::setIsFrozenFlag, &Level::getIsFrozenFlag},
      {&Level::setLevelFlag3, &Level::getLevelFlag3},
      {&Level::setLevelFlag11, &Level::getLevelFlag11}};
  std::vector<bool> changed;
  for (const Flag& flag : flags) {
    // The opposite of what a new level has: a flag that got lost in the file would come back with
    // its initial value and fail.
    changed.push_back(!(level->*flag.get)());
    (level->*flag.set)(changed.back());
  }
  level->setDescription("what it holds");
  level->setTransparencyFraction(0.25);
  // Beyond the limit: 750 comes back as 500.
  level->setDisplayPriority(750);
  level->setFirstMaterialQualifier("metals");
  level->setFirstMaterialName("Steel");
  // With an empty qualifier the name must still be found as the name, and not be taken for a
  // qualifier.
  level->setSecondMaterialQualifier("");
  level->setSecondMaterialName("Oak");

  const OdDgDatabasePtr design = throughFile();
  const auto again = design->getLevelTable()->openRecord(7);
  ASSERT_TRUE(again);
  for (uint32_t i = 0; i < std::size(numbers); ++i)
    EXPECT_EQ((*again.*numbers[i].get)(), 20 + i) << i;
  for (size_t i = 0; i < std::size(flags); ++i)
    EXPECT_EQ((*again.*flags[i].get)(), changed[i]) << i;
  EXPECT_EQ(again->getName(), "All \u00e4\u6c34");
  EXPECT_EQ(again->getDescription(), "what it holds");
  EXPECT_EQ(again->getTransparencyFraction(), 0.25);
  EXPECT_EQ(again->getDisplayPriority(), 500);
  EXPECT_EQ(again->getFirstMaterialQualifier(), "metals");
  EXPECT_EQ(again->getFirstMaterialName(), "Steel");
  EXPECT_EQ(again->getSecondMaterialName(), "Oak");
}

TEST_F(Views, MasksHideLevelsInAView) {
  const auto table = database->getLevelTable(kOdDgForWrite);
  const auto hidden = addLevel(*table, "Hidden", 5), shown = addLevel(*table, "Shown", 6);
  const auto line = OdDgLine2d::createObject();
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(line);
  // A new design brings this group along. Its components are the views, and the first component of
  // a view is its level mask.
  const auto group = OdDgViewGroupTable(*database).getAt("Default for Model").open<OdDgViewGroup>();
  const auto view = group->components()->ids()[0].open<OdDgView>();
  const auto mask = view->components()->ids()[0].open<OdDgLevelMask>(kOdDgForWrite);
  mask->setLevelIsVisible(5, false);

  for (const auto& [level, isVisible] : {std::pair(hidden, false), std::pair(shown, true)}) {
    // The line is moved from level to level while the mask stays the same, so the level alone
    // decides. After the loop it is left on "Shown", number 6, on which the checks below rely.
    line->elementId().open<OdDgLine2d>(kOdDgForWrite)->setLevelId(level->elementId());
    EXPECT_EQ(line->isVisible(view), isVisible);
  }
  // A reference brings its own mask for as long as it is drawn.
  const auto other = OdDgLevelMask::createObject();
  database->addNonModelElement(other);
  other->setLevelIsVisible(6, false);
  // The pushed mask hides level 6, which the view's own mask shows, so the line vanishes until the
  // pop brings the view's own mask back into force.
  view->pushLevelMask(other->elementId());
  EXPECT_FALSE(line->isVisible(view));
  view->popLevelMask();
  EXPECT_TRUE(line->isVisible(view));
}

// A mask comes to know its levels by their names when the design does.
TEST_F(Views, MasksGoOnHidingWhatTheyHid) {
  const auto table = database->getLevelTable(kOdDgForWrite);
  addLevel(*table, "Hidden", 5);
  addLevel(*table, "Shown", 6);
  const auto mask = OdDgLevelMask::createObject();
  database->addNonModelElement(mask);
  mask->setLevelIsVisible(5, false);
  // Level 5 was hidden while the design had no index of level names. From here on the mask can use
  // one, and its next change moves it over to the new form.
  database->getLevelMaskIndexTable(kOdDgForWrite)->addName("Hidden");
  mask->setLevelIsVisible(6, true);
  // Level 6 was set after the index came up, level 5 before it. The old setting must have been
  // carried over, or "Hidden" would turn visible.
  ASSERT_TRUE(mask->findLinkage<OdDgLevelIndexBitsLinkage>());
  EXPECT_FALSE(mask->getLevelIsVisible(5));
  EXPECT_TRUE(mask->getLevelIsVisible(6));
}

// The levels of a reference are known by their names, whatever their numbers here and there.
TEST_F(Views, MasksOfReferencesSpeakOfTheReferencesLevels) {
  addLevel(*database->getLevelTable(kOdDgForWrite), "Walls", 5);
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  attachment->setFileName("elsewhere.dgn");
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(attachment);
  const auto mask = OdDgLevelMask::createObject();
  // Adding the mask to the attachment ties it to the reference, with no handle set by hand.
  attachment->add(mask);
  EXPECT_EQ(mask->getReferenceAttachmentId(), attachment->elementId());

  const auto levels = attachment->getLevelTable(kOdDgForWrite);
  // Number 5 is "Walls" in the design but "Doors" in the reference, whose own "Walls" has number
  // 9. A mask that went by the design's numbers would mix them up.
  addLevel(*levels, "Doors", 5);
  addLevel(*levels, "Walls", 9);
  mask->setLevelIsVisible(9, false);
  // Asked by number, the mask means the reference's levels: 5 is "Doors" and stays visible, 9 is
  // "Walls" and is hidden.
  EXPECT_TRUE(mask->getLevelIsVisible(5));
  EXPECT_FALSE(mask->getLevelIsVisible(9));
  ASSERT_EQ(mask->getHiddenLevels(*levels).size(), 1u);
  EXPECT_EQ(mask->getHiddenLevels(*levels)[0], levels->getAt(OdString("Walls")));
  // Given the design's own table, the name "Walls" is found there as well, although it has number
  // 5 and not 9.
  EXPECT_EQ(mask->getHiddenLevels(*database->getLevelTable()).size(), 1u);

  const OdDgDatabasePtr again = throughFile();
  // The mask is found by its handle, which stays the same through the file.
  const auto loaded = again->getElementId(mask->elementId().getHandle()).open<OdDgLevelMask>();
  ASSERT_TRUE(loaded);
  EXPECT_FALSE(loaded->getLevelIsVisible(9));
  EXPECT_TRUE(loaded->getLevelIsVisible(5));
  // The reference's "Doors" has the same number and must not have taken the place of the design's
  // own level.
  EXPECT_EQ(again->getLevelTable()->openRecord(5)->getName(), "Walls");

  // A new level that is off is hidden in it, and in no view of the design itself.
  const auto off = OdDgLevelTableRecord::createObject();
  off->setName("Off");
  off->setIsDisplayedFlag(false);
  levels->add(off);
  EXPECT_FALSE(mask->getLevelIsVisible(off->getEntryId()));
}

TEST_F(Views, MasksAreCopiedByTheNamesOfTheirLevels) {
  const OdDgDatabasePtr from = OdDgDatabase::createObject();
  from->initializeNewDatabase(true);
  const auto theirs = OdDgLevelMask::createObject(), ours = OdDgLevelMask::createObject();
  from->addNonModelElement(theirs);
  database->addNonModelElement(ours);
  addLevel(*from->getLevelTable(kOdDgForWrite), "Pipes", 3);
  const auto table = database->getLevelTable(kOdDgForWrite);
  // "Pipes" is 3 there and 8 here, while 3 here is "New". Copying bare numbers would hide "New"
  // and leave "Pipes" visible.
  addLevel(*table, "Pipes", 8);
  addLevel(*table, "New", 3);
  theirs->setLevelIsVisible(3, false);
  ours->copyVisibility(*theirs);
  EXPECT_FALSE(ours->getLevelIsVisible(8));
  EXPECT_TRUE(ours->getLevelIsVisible(3));
}

TEST_F(Views, CamerasAndBoxesExcludeEachOther) {
  const auto view = OdDgView::createObject();
  // Turns the error that a call throws into its code, and a call that throws nothing into eOk, so
  // that each case reads as one comparison.
  const auto codeOf = [](const std::function<void()>& f) {
    try {
      f();
    } catch (const OdError& e) {
      return e.code();
    }
    return eOk;
  };
  EXPECT_EQ(codeOf([&] { view->getCamera(); }), eNotApplicable);
  EXPECT_EQ(codeOf([&] { view->setLensAngle(0); }), eInvalidInput);
  // Scaling y by 0 flattens space, which no rotation does.
  EXPECT_EQ(codeOf([&] { view->setRotation(OdGeMatrix3d::scaling({1, 0, 1})); }), eInvalidInput);
  view->setUseCameraFlag(true);
  // The same question that was right a moment ago is refused once the camera is on, as getCamera
  // was refused before.
  EXPECT_EQ(codeOf([&] { view->getExtents(); }), eNotApplicable);
  OdDgView::Camera camera = view->getCamera();
  std::swap(camera.extents.min, camera.extents.max);
  EXPECT_EQ(codeOf([&] { view->setCamera(camera); }), eInvalidInput);
}

TEST_F(Views, ACameraMovesWithAWindowBesideItsAxis) {
  // In the first two windows the axis of the camera lies outside the window, in the third it lies
  // inside but off the middle.
  for (const auto& [low, high] : {std::pair(1.0, 3.0), {-3.0, -1.0}, {-1.0, 2.0}}) {
    const auto view = OdDgView::createObject();
    view->setUseCameraFlag(true);
    OdDgView::Camera camera = view->getCamera();
    camera.extents = {{low, low}, {high, high}};
    view->setCamera(camera);
    ViewParameters p = getViewParameters(*view);
    // Eye and target move by the same amount, so the direction of sight does not change.
    p.target.x += 5;
    p.position.x += 5;
    applyViewParameters(*view, p);
    EXPECT_TRUE(getViewParameters(*view).position.isEqualTo(p.position, 1e-9));
    const OdGeExtents2d window = view->getCamera().extents;
    // Ratios are compared, so the window may grow or shrink but not slide against the axis: a
    // window from 1 to 3 must keep 1 / 3.
    EXPECT_NEAR(window.min.x / window.max.x, low / high, 1e-9);
    EXPECT_NEAR(window.min.y / window.max.y, low / high, 1e-9);
  }
}

// A flat model of 100 by 100 in a window of 1024 by 768.
TEST_F(Views, FittingLeavesAMargin) {
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  const auto line = OdDgLine3d::createObject();
  line->setEndPoint({100, 100, 0});
  model->addElement(line);
  const auto view = OdDgView::createObject();
  database->addNonModelElement(view);
  // The width is 100 * 1024 / 768 = 133.33 to match the shape of the window, and 2 are added on
  // each axis. The depth is the diagonal of the model, 141.42, plus the same 2.
  view->fitToModelExtents();
  EXPECT_NEAR(view->getDelta().x, 135.33, 0.01);
  EXPECT_NEAR(view->getDelta().y, 102, 0.01);
  EXPECT_NEAR(view->getDelta().z, 143.42, 0.01);
  // The model's middle at 50 less half the width: 50 - 135.33 / 2.
  EXPECT_NEAR(view->getOrigin().x, -17.67, 0.01);

  const OdDgViewGroupPtr group =
      OdDgViewGroupTable(*database).getViewGroupOfModel(model->getEntryId()).open<OdDgViewGroup>();
  ASSERT_TRUE(group);
  model->refreshFirstViewGroup();
  group->forEachView(kOdDgForRead, [](OdDgView& fitted) {
    // Only loose bounds: the views must show the whole line, and yet be far narrower than the 1e7
    // of a new view.
    EXPECT_GT(fitted.getDelta().x, 100);
    EXPECT_LT(fitted.getDelta().x, 300);
  });
}

TEST_F(Views, ANewViewLooksDownFromAbove) {
  const ViewParameters p = getViewParameters(*OdDgView::createObject());
  // The field of 1e7 is centred on its half, 5e6, and the eye stands 1 above the target. The
  // direction leads from the target up to the eye, not the way one looks.
  EXPECT_TRUE(p.position.isEqualTo({5e6, 5e6, -1}));
  EXPECT_TRUE(p.target.isEqualTo({5e6, 5e6, -2}));
  EXPECT_TRUE(p.direction.isEqualTo(OdGeVector3d::kZAxis));
  EXPECT_EQ(p.fieldWidth, 1e7);
  EXPECT_EQ(p.lensLength, 50);
  EXPECT_EQ(p.renderMode, 0);
}

TEST_F(Views, TheEyeOfAViewCanBeMoved) {
  const auto view = OdDgView::createObject();
  ViewParameters p = getViewParameters(*view);
  p.target = {10, 20, 30};
  // The target plus the direction, at a distance of 1.
  p.position = {10, 19, 30};
  p.direction = {0, -1, 0};
  p.upVector = {0, 0, 1};
  p.fieldWidth = 40;
  p.fieldHeight = 30;
  p.frontClipDistance = 0;
  p.backClipDistance = -99;
  // The same values are applied seven times with another mode each time, so what is read
  // afterwards also shows that repeating does not make them drift.
  for (int mode = 0; mode < 7; ++mode) {
    p.renderMode = mode;
    applyViewParameters(*view, p);
    EXPECT_EQ(getViewParameters(*view).renderMode, mode);
  }
  const ViewParameters moved = getViewParameters(*view);
  EXPECT_TRUE(moved.direction.isEqualTo(p.direction));
  EXPECT_TRUE(moved.upVector.isEqualTo(p.upVector));
  EXPECT_NEAR(moved.fieldWidth, 40, 1e-9);
  EXPECT_NEAR(moved.frontClipDistance, 0, 1e-9);
  EXPECT_NEAR(moved.backClipDistance, -99, 1e-9);  // there is a depth, too
  // What the view shows is centred on the target.
  EXPECT_TRUE((view->getRotation() * p.target)
                  .convert2d()
                  .isEqualTo(view->getExtents().center().convert2d(), 1e-9));

  // From here on the view has a camera. Its window is centred on the axis, so the corners are
  // plainly 0 and 1.
  p.isPerspective = true;
  p.lensLength = 35;
  p.fieldWidth = p.fieldHeight = 1;
  applyViewParameters(*view, p);
  const ViewParameters seen = getViewParameters(*view);
  EXPECT_TRUE(view->getUseCameraFlag());
  EXPECT_NEAR(seen.lensLength, 35, 1e-9);
  EXPECT_TRUE(seen.position.isEqualTo(p.position, 1e-9));
  EXPECT_TRUE(seen.lowerLeftCorner.isEqualTo({0, 0}, 1e-9));
  EXPECT_TRUE(seen.upperRightCorner.isEqualTo({1, 1}, 1e-9));

  // With the up vector along the line of sight there is no telling what is right or left. The call
  // must throw before it changes the view, whose old up vector is read again below.
  p.upVector = p.direction;
  EXPECT_THROW(applyViewParameters(*view, p), OdError);
  EXPECT_TRUE(getViewParameters(*view).upVector.isEqualTo(seen.upVector, 1e-9));
}

TEST_F(Views, NewLevelsOfTheDesignLeaveTheMasksOfReferencesAlone) {
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(attachment);
  const auto mask = OdDgLevelMask::createObject();
  mask->setReferenceAttachmentHandle(attachment->elementId().getHandle());
  // The 5 is a level of the reference, which the mask knows by its handle, and not the level 5
  // that the design gets below.
  mask->setLevelIsVisible(5, false);
  const auto group = OdDgViewGroupTable(*database).getAt("Default for Model").open<OdDgViewGroup>();
  // The mask hangs in a view of the design, where the new level might reach it.
  group->components()->ids()[0].openElement(kOdDgForWrite)->components()->append(mask);
  addLevel(*database->getLevelTable(kOdDgForWrite), "Walls", 5);
  EXPECT_FALSE(mask->getLevelIsVisible(5));
}

TEST_F(Views, ACameraThatIsSwitchedOffLeavesItsLens) {
  const auto view = OdDgView::createObject();
  view->setFocalLength(5.8);
  // The camera is off already, so this changes nothing and the angle stays 0. Only a camera that
  // really was on leaves an angle behind, as the lines below show.
  view->setUseCameraFlag(false);
  EXPECT_EQ(view->getLensAngle(), 0);
  view->setUseCameraFlag(true);
  view->setUseCameraFlag(false);
  EXPECT_DOUBLE_EQ(view->getLensAngle(), kPi / 2);
  EXPECT_THROW(view->scale(0), OdError);
}

TEST_F(Views, StayRectangularWhenTheirUpVectorLeans) {
  const auto view = OdDgView::createObject();
  ViewParameters p = getViewParameters(*view);
  p.target = {10, 20, 30};
  p.direction = OdGeVector3d(1, 1, 1).normal();
  p.position = p.target + p.direction;
  // Leans towards the direction and cannot be used as it is. Less its part along (1, 1, 1), which
  // is 1/3 of that, it is (-1, -1, 2) / 3, and made a unit vector it is what comes back.
  p.upVector = OdGeVector3d::kZAxis;
  p.fieldWidth = p.fieldHeight = 10;
  p.frontClipDistance = 0;
  p.backClipDistance = -4;
  applyViewParameters(*view, p);
  const ViewParameters now = getViewParameters(*view);
  EXPECT_TRUE(now.upVector.isEqualTo(OdGeVector3d(-1, -1, 2).normal(), 1e-9));
  EXPECT_TRUE(now.target.isEqualTo(p.target, 1e-9));
}

TEST_F(Views, LevelsTellTheirMaterialsInQuotes) {
  const struct {
    const char *text, *qualifier, *name;
  } cases[] = {{R"("Wood" "Oak")", "Wood", "Oak"}, {R"("" "Oak")", "", "Oak"},
               {R"(Wood"Oak")", "Wood", "Oak"},    {R"("2" pipe" "Steel")", R"(2" pipe)", "Steel"},
               {R"(2" Oak)", "", R"(2" Oak)"},     {"Oak", "", "Oak"}};
  for (const auto& c : cases) {
    const auto level = OdDgLevelTableRecord::createObject();
    // Written past the setters, so that forms they might not produce are read too. A quote within
    // a qualifier belongs to it, as in 2" pipe; a text that does not end in a quoted name is a
    // name as a whole, as in 2" Oak.
    level->setStringLinkage(72, c.text);
    EXPECT_EQ(level->getSecondMaterialQualifier(), c.qualifier) << c.text;
    EXPECT_EQ(level->getSecondMaterialName(), c.name) << c.text;
  }
}

}  // namespace
