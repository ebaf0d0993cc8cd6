/*
 * Builds view groups and finds the one that shows a model. A group keeps no model of its own:
 * setModel writes the number into its views, and getModelNumber reads it back from them, so the
 * searches by model at the end depend on what the views say. New groups are filled in steps, first
 * the views, then their rotations and windows, then the model, because the later steps only go
 * over views that are already there.
 */
#include "dgn/source/tables/OdDgViewGroup.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"

ODRX_DEFINE(OdDgNamedViewTable)
ODRX_DEFINE(OdDgViewGroupTable)
ODRX_DEFINE(OdDgViewGroup)

OdDgViewGroup::OdDgViewGroup() {
  makeComplex();
  header_.flags |= CDGDispHeader::kBit6 | CDGDispHeader::kControl | CDGDispHeader::kBit11;
  header_.levelEntryId = 1;
}

void OdDgViewGroup::fields(OdDgFiler& f) {
  for (uint16_t& word : words0_) f.u16(word);
  f.u32(levelEntryId_);
  f.symbology(symbology_);
  f.u32(word20_);
  for (uint16_t& word : words24_) f.u16(word);
  for (double& v : values36_) f.real(v);
}

void OdDgViewGroup::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  v.level(levelEntryId_);
  v.lineStyle(symbology_.lineStyle);
  v.color(symbology_.color);
}

void OdDgViewGroup::add(OdDgView* view) {
  if (!view) throw OdError(eNullObjectPointer);
  // An index of 0 counts as not given, which does no harm to the first view, as an empty group
  // answers 0 again. Any other index is kept. The view is appended last, so it doesn't count
  // itself, and a refused one never gets into the group.
  if (!view->getIndex()) {
    const uint16_t next = getNextViewIndex();
    if (next > 7) throw OdError(eInvalidInput);
    view->setIndex(next);
  }
  components()->append(view);
}

uint16_t OdDgViewGroup::getNextViewIndex() const {
  uint16_t next = 0;
  forEachView(kOdDgForRead, [&next](OdDgView& v) {
    // One more than the highest index, so gaps stay open: after 0, 1 and 5 comes 6.
    if (v.getIndex() != v.kNoIndex) next = std::max(next, uint16_t(v.getIndex() + 1));
  });
  return next;
}

uint32_t OdDgViewGroup::getModelNumber() const {
  uint32_t number = OdDgView::kNoModel;
  forEachView(kOdDgForRead, [&number](OdDgView& v) {
    // A view without a model leaves the number at kNoModel, so the next one is asked; once a
    // number is found the remaining views change nothing.
    if (number == v.kNoModel && v.getIndex() != v.kNoIndex) number = v.getModelNumber();
  });
  return number;
}

OdDgElementId OdDgViewGroup::getModelId() const {
  const uint32_t number = getModelNumber();
  return database() && number != OdDgView::kNoModel ? database()->getModelTable()->getAt(number)
                                                    : OdDgElementId();
}

void OdDgViewGroup::setModel(const OdDgModel& model) {
  forEachView(kOdDgForWrite, [&model](OdDgView& v) {
    if (v.getIndex() != v.kNoIndex) v.setModelNumber(model.getEntryId());
  });
}

void OdDgViewGroup::fitViewsToModel() {
  forEachView(kOdDgForWrite, [](OdDgView& v) { v.fitToModelExtents(); });
}

void OdDgViewGroup::setupStandardViews(const OdDgView::Window& a, const OdDgView::Window& b) {
  const OdGeVector3d x = OdGeVector3d::kXAxis, y = OdGeVector3d::kYAxis, z = OdGeVector3d::kZAxis;
  auto turn = [](double angle, const OdGeVector3d& axis) {
    return OdGeMatrix3d::rotation(angle, axis);
  };
  const double q = kPi / 4, h = kPi / 2;
  // These lead from world to view coordinates, and in a product the right factor acts first. For
  // the front, the quarter turn about -x brings the world's z onto the view's y.
  const OdGeMatrix3d rotations[8] = {
      {},                         // top
      turn(q, -x) * turn(q, z),   // from the left front corner, above
      turn(h, -x),                // front
      turn(h, -z) * turn(h, -y),  // right
      {},                         // top
      turn(q, -x) * turn(q, -z),  // from the right front corner, above
      turn(h, x) * turn(kPi, y),  // back
      turn(h, z) * turn(h, y)};   // left
  // The two in between mix the corners: the second takes its columns from b and its rows from a.
  const OdDgView::Window windows[4] = {
      a, {b.left, a.bottom, b.right, a.top}, {a.left, b.bottom, a.right, b.top}, b};
  // Counts the views in the order they are visited, whatever their indexes are.
  int i = 0;
  forEachView(kOdDgForWrite, [&](OdDgView& v) {
    if (i < 8) v.setStoredRotation(rotations[i]);
    if (i < 4) {
      // The remainder picks the column and the whole quotient the row: view 2 starts at (0, 0.5),
      // view 3 at (0.5, 0.5).
      const OdGePoint2d corner{0.5 * (i % 2), 0.5 * (i / 2)};
      v.setWindowRectangle(windows[i]);
      v.setNormalizedWindowRectangle({corner, corner + OdGeVector2d{0.5, 0.5}});
    }
    ++i;
  });
}

OdDgViewGroupPtr OdDgViewGroupTable::createViewGroup(const OdString& name, int viewsOn) {
  const OdDgViewGroupPtr group = OdDgViewGroup::createObject();
  group->setName(name);
  add(group);
  for (int i = 0; i < 8; ++i) {
    const OdDgViewPtr view = OdDgView::createObject();
    if (i < viewsOn) view->setVisibleFlag(true);
    group->add(view);
    view->add(OdDgLevelMask::createObject());
  }
  return group;
}

OdDgViewGroupPtr OdDgViewGroupTable::createViewGroupForModel(const OdDgModel& model) {
  // Four open views match the four windows that setupStandardViews lays out.
  const OdDgViewGroupPtr group =
      createViewGroup("Default for " + model.getName(), model.is3d() ? 4 : 1);
  if (model.is3d()) group->setupStandardViews({99, 342, 540, 82}, {563, 643, 1004, 384});
  group->setModel(model);
  return group;
}

OdDgElementId OdDgViewGroupTable::getViewGroupOfModel(uint32_t modelNumber) const {
  OdDgElementId found;
  forEach(kOdDgForRead, [&](OdDgViewGroup& group) {
    // The loop runs on to the end, so the test for null is what keeps the first match.
    if (found.isNull() && group.getModelNumber() == modelNumber) found = group.elementId();
  });
  return found;
}

std::vector<OdDgViewPtr> viewsOfModel(const OdDgModel& model) {
  std::vector<OdDgViewPtr> views;
  const auto take = [&](const OdDgViewGroup& group) {
    if (views.empty() && group.getModelId() == model.elementId())
      group.forEachView(kOdDgForRead, [&views](OdDgView& view) { views.push_back(&view); });
  };
  // The active group goes first and wins if it shows the model. The loop then meets it again, but
  // take does nothing once there are views.
  if (const auto last = model.database()->getActiveViewGroupId().open<OdDgViewGroup>()) take(*last);
  model.database()->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, take);
  return views;
}
