// What every element can do: be taken apart, moved to a level, measured as a view shows it.
#include <gtest/gtest.h>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/text/OdDgText.h"
#include "tests/support/dgn.h"
#include "tests/support/dgn_line.h"

namespace {

struct Elements : testing::Test {
  DgnModule module;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  OdDgModelPtr model;
  void SetUp() override {
    database->initializeNewDatabase(true);
    // Held open for write for the whole test, so elements can be added at any time.
    model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  template <class T>
  OdSmartPtr<T> add(const OdSmartPtr<T>& e) {
    model->addElement(e.get());
    return e;
  }
};

TEST_F(Elements, ExplodeIntoAModelOrACell) {
  const auto string = add(OdDgLineString3d::createObject());
  string->setVertices({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  std::vector<OdDgElementId> ids;
  EXPECT_EQ(string->explodeToOwner(model, &ids), eOk);
  // Three vertices make two segments, each of which becomes an element of the model.
  ASSERT_EQ(ids.size(), 2u);
  EXPECT_EQ(ids[1].openElement()->ownerId(), model->elementId());
  const auto cell = add(OdDgCellHeader3d::createObject());
  EXPECT_EQ(string->explodeToOwner(cell), eOk);
  EXPECT_EQ(cell->components()->countComponents(), 2u);
  // A level table can't own graphics, and a null owner is told apart from a wrong one by its
  // status.
  EXPECT_EQ(string->explodeToOwner(database->getLevelTable()), eWrongObjectType);
  EXPECT_EQ(string->explodeToOwner(nullptr), eInvalidInput);
  // A line has no parts, but something that it draws.
  const OdDgElementPtr whole = line({}, {1, 0, 0});
  EXPECT_EQ(whole->explodeToOwner(model), eCannotExplodeEntity);
  // Takes what the element draws instead of its parts, so it works where explodeToOwner has just
  // refused.
  EXPECT_EQ(whole->explodeGeometryToOwner(model, &ids), eOk);
  EXPECT_TRUE(ids.back().open<OdDgLine>());
}

TEST_F(Elements, AreMeasuredAsAViewShowsThem) {
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("hidden");
  database->getLevelTable(kOdDgForWrite)->add(level);
  const auto view = OdDgView::createObject();
  // A quarter turn about the x axis makes the view look along the y axis, which matters for the
  // text below.
  view->setRotation(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kXAxis));  // from the front
  database->addNonModelElement(view);

  const auto cell = add(OdDgCellHeader3d::createObject());
  cell->add(line({0, 0, 0}, {1, 0, 0}));
  cell->add(line({0, 0, 0}, {0, 5, 0}));
  const auto inView = [&](const OdDgElementPtr& e) {
    OdGeExtents3d box;
    EXPECT_EQ(e->getGeomExtentsInPlane(view->elementId(), box), eOk);
    return box.max - box.min;
  };
  // The box is given in world axes: 1 along x from the first line, 5 along y from the second.
  EXPECT_EQ(inView(cell), OdGeVector3d(1, 5, 0));
  const auto second = cell->components()->ids()[1].open<OdDgLine>(kOdDgForWrite);
  second->setLevelId(level->elementId());
  level->setIsFrozenFlag(true);
  // The frozen level takes the second line out, and with it the extent along y.
  EXPECT_EQ(inView(cell), OdGeVector3d(1, 0, 0));
  OdGeExtents3d box;
  // Without a view the frozen level doesn't count, so y still reaches 5.
  EXPECT_EQ(cell->getGeomExtents(box), eOk);
  EXPECT_EQ(box.max.y, 5);
  EXPECT_EQ(second->getGeomExtentsInPlane(view->elementId(), box), eInvalidExtents);
  // The level of a whole is that of its parts.
  cell->setLevelEntryId(kDgDefaultLevel);
  // Changing the level of the cell moved the second line off the frozen level, so both lines are
  // measured again.
  EXPECT_EQ(inView(cell), OdGeVector3d(1, 5, 0));

  // A text that faces its viewers stands upright in this one.
  const auto text = add(OdDgText3d::createObject());
  text->setText("WWW");
  text->setHeightMultiplier(1);
  text->setLengthMultiplier(1);
  // The text lies in the xy plane at first and has no height along z. Once it faces the viewer,
  // its height turns from y to z.
  EXPECT_LT(inView(text).z, 0.01);
  text->setFacesViewer(true);
  EXPECT_LT(inView(text).y, 0.01);
  EXPECT_GT(inView(text).z, 0.5);
  EXPECT_TRUE(text->isVisible(view));
  view->setHideTextFlag(true);
  EXPECT_FALSE(text->isVisible(view));
  EXPECT_EQ(text->getGeomExtentsInPlane(view->elementId(), box), eInvalidExtents);
}

TEST_F(Elements, NameRecordsOfTablesByTheirNumbers) {
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("new");
  level->setIsUsedFlag(false);
  database->getLevelTable(kOdDgForWrite)->add(level);
  const auto e = OdDgGraphicsElementPtr(add(line({}, {1, 0, 0})));
  e->setLevelId(level->elementId());
  EXPECT_EQ(e->getLevelId(), level->elementId());
  // Putting an element on the level marks the level as used, although the flag was cleared above.
  EXPECT_TRUE(level->getIsUsedFlag());
  // No level has this number; the call fails and the old level stays.
  EXPECT_THROW(e->setLevelByEntryId(4711), OdError);
  EXPECT_EQ(e->getLevelId(), level->elementId());
  EXPECT_THROW(e->setLineStyleId(level->elementId()), OdError);

  const auto style = OdDgDisplayStyleTableRecord::createObject();
  style->setName("wireframe");
  style->setEntryId(3);
  database->addNonModelElement(style);
  // Read back after the addition, so the test doesn't depend on the requested number being kept.
  const uint32_t number = style->getEntryId();
  e->setTransparency(0.5);
  e->setDisplayStyleNumber(number);
  // Setting the same number again must not add a second linkage: one for transparency and one for
  // the style make 2.
  e->setDisplayStyleNumber(number);
  EXPECT_EQ(e->getDisplayStyleNumber(), number);
  EXPECT_EQ(e->getAllLinkages().size(), 2u);
  e->setDisplayStyleNumber(number + 1);
  // A number that no style has reads as 0.
  EXPECT_EQ(e->getDisplayStyleNumber(), 0u);
  e->setDisplayStyleNumber(0);
  // Zero removes the linkage of the style and leaves the one for transparency.
  EXPECT_EQ(e->getAllLinkages().size(), 1u);
  EXPECT_EQ(e->getTransparency(), 0.5);
}

TEST_F(Elements, TakeTheFormOfTheirOwnerOnlyWhenTheyHaveNoneYet) {
  // A newly created element has no form yet and takes that of the 3D model.
  EXPECT_TRUE(add(OdDgComplexString::createObject())->is3dElement());
  const auto flat = OdDgComplexString::createObject();
  // Writing and reading back settles the form as flat, so the same model no longer changes it.
  // Setting the form explicitly has the same effect.
  const OdSmartPtr<OdDgComplexString> read =
      readElementRecord(OdByteReader(writeElementWithComponents(*flat)), database);
  EXPECT_FALSE(add(read)->is3dElement());
  flat->set3dElement(false);
  EXPECT_FALSE(add(flat)->is3dElement());
}

// --- a graphics system that notes what it is told

struct Shown : OdGsModel, OdGsNode {
  OdGiPath path;
  bool isOn = false, isGone = false;
  void highlight(const OdGiPath& p, bool on) override { path = p, isOn = on; }
  // One object serves as both node and model. The interface wants a mutable model from a const
  // method, hence the cast.
  OdGsModel& model() const override { return const_cast<Shown&>(*this); }
  void drawableGoes() override { isGone = true; }
};

TEST_F(Elements, AreHighlightedWhereAGraphicsSystemShowsThem) {
  // Lives on the stack, while the database belongs to the fixture and would outlive it. Element,
  // model and database are therefore released below, before this object goes.
  OdStaticRxObject<Shown> shown;
  OdDgElementPtr e = line({}, {1, 0, 0});
  const OdDgElementId id = model->addElement(e);
  e->highlight(true);
  EXPECT_FALSE(shown.isOn);
  e->setGsNode(&shown);
  e->highlight(true);
  EXPECT_TRUE(shown.isOn);
  // The path leads from the model down to the element.
  ASSERT_EQ(shown.path.size(), 2u);
  EXPECT_EQ(shown.path[0].id, OdGiId(model->elementId()));
  EXPECT_EQ(shown.path[1].id, OdGiId(id));
  e = nullptr;
  model = nullptr;
  database = nullptr;
  EXPECT_TRUE(shown.isGone);
}

}  // namespace
