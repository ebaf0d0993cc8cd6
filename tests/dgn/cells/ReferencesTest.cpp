// References: what they lead to, and what of it is shown where.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/geometry/OdGePolygon.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Builds small designs, attaches one to another and checks what the drawing yields. A design holds
// one line from the origin whose length tells it apart, so a list of lengths or end points shows
// which designs were drawn, in what order, at what scale and cut where. A design attached by file
// name is written to the temporary folder first, because the attachment is resolved from disk,
// while an empty name leads back to the design itself. A second fixture built on the first adds a
// sheet, a plan and a view for levels, masks, flags and clips, and the last test reads a real
// sample.
struct References : testing::Test {
  DgnModule module;
  QTemporaryDir folder;

  static OdDgModelPtr modelOf(OdDgDatabase& database) {
    return database.getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  OdDgDatabasePtr design(double lineLength) {
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->initializeNewDatabase(true);
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({lineLength, 0, 0});
    modelOf(*database)->addElement(line);
    return database;
  }
  // The attachment is already in the model when it is returned, so it has a handle, and callers go
  // on to change its origin, scale, depth or flags.
  static OdDgReferenceAttachmentHeaderPtr attach(OdDgModel& model, const char* file,
                                                 uint16_t nestDepth) {
    const auto e = OdDgReferenceAttachmentHeader::createObject();
    e->setFileName(file);
    e->setScale(1);
    e->setDisplayFlag(true);
    e->setNestDepth(nestDepth);
    model.addElement(e);
    return e;
  }
  OdString path(const char* name) { return folder.filePath(name); }

  // The lengths of all lines that are drawn.
  static std::vector<double> lengths(OdDgDatabase& database) {
    // Lengths are rounded to a thousandth so that results of transforms can be compared with whole
    // numbers for equality.
    std::vector<double> all;
    for (const Drawn& d : drawn(*modelOf(database), &database))
      all.push_back(std::round(d.points[0].distanceTo(d.points[1]) * 1000) / 1000);
    return all;
  }
};

TEST_F(References, AreMovedWithWhatTheyShow) {
  design(3)->writeFile(path("part.dgn"));
  const OdDgDatabasePtr master = design(1);
  const auto reference = attach(*modelOf(*master), qPrintable(path("part.dgn")), 0);
  // The product turns first and moves second: the end (3, 0, 0) becomes (0, 3, 0) and then (10, 3,
  // 0), while the start just moves to (10, 0, 0).
  reference->transformBy(OdGeMatrix3d::translation({10, 0, 0}) *
                         OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis));
  EXPECT_TRUE(isNear(drawn(*reference, master).at(0).points, {{10, 0, 0}, {10, 3, 0}}));
}

TEST_F(References, EveryFieldComesBack) {
  for (const OdDgElementPtr& e : {OdDgElementPtr(OdDgReferenceAttachmentHeader::createObject()),
                                  OdDgElementPtr(OdDgReferenceOverride::createObject()),
                                  OdDgElementPtr(OdDgReferenceOrder::createObject())}) {
    SCOPED_TRACE(qPrintable(e->isA()->name()));
    std::vector<uint8_t> record = recordOf(*e);
    // The filler starts behind the header, and 4 bytes later if the element can hold components,
    // so that what the reader needs to find its way keeps its real value.
    const size_t from = size_t(e->header().headerEnd()) + (e->components() ? 4 : 0);
    // This many bytes at the end also keep their values: 2 for an attachment, 4 for application
    // data, none otherwise.
    const size_t count = e->getElementType() == OdDgType::kReferenceAttachment ? 2
                         : e->getElementType() == OdDgType::kApplicationData   ? 4
                                                                               : 0;
    // With one value in every byte, a field that is skipped on reading or replaced on writing
    // shows up as a difference. Eight such bytes also form an ordinary finite double, about
    // 0.00048, and not a NaN.
    std::fill(record.begin() + long(from), record.end() - long(count), 0x3F);
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
    ASSERT_EQ(again->isA(), e->isA());
    EXPECT_EQ(recordOf(*again), record);
    // The clone is written with the undo filer, and just the length of its record has to agree.
    EXPECT_EQ(recordOf(static_cast<OdDgElement&>(*OdRxObjectPtr(again->clone())), OdDgFiler::kUndo)
                  .size(),
              record.size());
  }
}

// No other program expects a display block in their records.
TEST_F(References, LeaveTheirLookToTheLevel) {
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  const std::vector<uint8_t> record = recordOf(*attachment);
  const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
  EXPECT_FALSE(again->header().hasDisplay());
  // Without a display block the colour has to come out as by level, both for the new element and
  // for the one read back.
  for (const OdDgElement* e : {static_cast<OdDgElement*>(attachment.get()), again.get()})
    EXPECT_EQ(static_cast<const OdDgGraphicsElement*>(e)->getColorIndex(), kDgByLevel);
}

TEST_F(References, ShowWhatTheyLeadToAsDeepAsTheySay) {
  const OdDgDatabasePtr inner = design(3), middle = design(5), outer = design(7);
  // The name has neither folder nor extension and differs in case from the file it stands for.
  attach(*modelOf(*inner), "OUTER", 9);  // back to where it began
  inner->writeFile(path("inner.dgn"));
  // The folder in this path is not the one the file is in, so the reference is found by its file
  // name alone, whatever its case.
  attach(*modelOf(*middle), "c:\\elsewhere\\Inner.dgn", 9);
  middle->writeFile(path("middle.dgn"));
  outer->writeFile(path("outer.dgn"));

  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  // The design is read from the folder that also holds the other two, as "middle" below names no
  // folder.
  database->readFile(path("outer.dgn"));
  const auto attachment = attach(*modelOf(*database), "middle", 0);
  attachment->setMasterOrigin({100, 0, 0});
  attachment->setScale(2);
  attach(*modelOf(*database), "missing.dgn", 3);
  // At depth 0 only the attached design itself appears: 7 is the line of this design and 10 is 5
  // at scale 2. The missing file adds nothing and stops nothing.
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  EXPECT_TRUE(isNear(drawn(*attachment, database)[0].points, {{100, 0, 0}, {110, 0, 0}}));
  attachment->setNestDepth(1);
  // One level more brings in the inner design, 3 at scale 2. Its own reference back to the outer
  // one stays out although it asks for depth 9: the depth of the outermost attachment sets the
  // limit.
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10, 6}));

  // It may hide a reference within, or show one that is hidden there.
  const OdDgDatabasePtr shown = attachment->getReferencedDatabase();
  // The nested attachment is taken from the loaded copy of the middle design, so the changes below
  // act on what is drawn and not on the file.
  const OdDgElementId nested = modelOf(*shown)->controlElements().back();
  const auto settings = OdDgReferenceOverride::createObject();
  // The path lists handles as they are in the referenced design, here just the one of the nested
  // attachment.
  settings->setAttachmentPath({nested.getHandle()});
  settings->setDisplayed(false);
  attachment->add(settings);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  settings->setDisplayed(true);
  nested.open<OdDgReferenceAttachmentHeader>(kOdDgForWrite)->setDisplayFlag(false);
  // The override wins over the display flag of the nested attachment, which is off by now.
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10, 6}));
  nested.open<OdDgReferenceAttachmentHeader>(kOdDgForWrite)->setHideWhenNestedFlag(true);
  // Hiding when nested is stronger than the override, which still says displayed.
  EXPECT_EQ(lengths(*database), (std::vector<double>{7, 10}));
  attachment->setDisplayFlag(false);
  EXPECT_EQ(lengths(*database), (std::vector<double>{7}));
}

TEST_F(References, AreAsTransparentAsTheySay) {
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  EXPECT_EQ(attachment->getTransparency(), 0);
  for (double t : {0.5, 0.25}) {
    attachment->setTransparency(t);
    EXPECT_EQ(attachment->getTransparency(), t);
    // Setting the value again has to replace the linkage that holds it; a second one would leave
    // two values to choose from.
    EXPECT_EQ(attachment->linkages().all().size(), 1u);
  }
}

TEST_F(References, MakeWhatTheyShowTransparent) {
  const OdDgDatabasePtr database = design(3);
  // The empty name makes the design show itself, so the same line is drawn once directly and once
  // through the attachment.
  attach(*modelOf(*database), "", 9)->setTransparency(0.5);
  const std::vector<Drawn> all = drawn(*modelOf(*database), database);
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all[0].traits.transparency & 255, 255u);
  // The low byte is the opacity: 255 times 0.5 is 127.5, cut to 127. The line of the design itself
  // keeps 255.
  EXPECT_EQ(all[1].traits.transparency & 255, 127u);
  // An attachment that is transparent doesn't make the database report transparency of its own.
  EXPECT_FALSE(database->hasTransparency());
}

TEST_F(References, ADesignShowsItselfOnce) {
  const OdDgDatabasePtr database = design(3);
  attach(*modelOf(*database), "", 9)->setMasterOrigin({0, 5, 0});
  // Depth 9 doesn't multiply the line: the reference within the design is not followed again from
  // inside itself, so there are two lines and not ten.
  EXPECT_EQ(lengths(*database), (std::vector<double>{3, 3}));
}

TEST_F(References, HaveLevelsOfTheirOwn) {
  const OdDgDatabasePtr other = design(3), database = design(7);
  const auto level = OdDgLevelTableRecord::createObject();
  level->setName("Walls");
  other->getLevelTable(kOdDgForWrite)->add(level);
  other->writeFile(path("other.dgn"));
  const auto attachment = attach(*modelOf(*database), qPrintable(path("other.dgn")), 0);
  // Without a file there are no levels to copy, and the table is null.
  EXPECT_FALSE(attach(*modelOf(*database), "missing.dgn", 0)->getLevelTable());
  const OdDgLevelTablePtr levels = attachment->getLevelTable();
  EXPECT_FALSE(levels->getAt(OdString("Walls")).isNull());
  // A second call has to give the same table, or changes made to its levels would be lost. The
  // table of the design itself gains nothing from it.
  EXPECT_EQ(attachment->getLevelTable(), levels);
  EXPECT_TRUE(database->getLevelTable()->getAt(OdString("Walls")).isNull());
}

TEST_F(References, AreClippedByPointsAndElements) {
  const OdDgDatabasePtr database = design(1);
  const OdDgModelPtr model = modelOf(*database);
  const auto attachment = attach(*model, "", 0);
  OdGiClipBoundary boundary;
  EXPECT_FALSE(buildReferenceClip(*attachment, boundary));
  // The point with 1e300 is no corner but separates two outlines: four corners to show, then three
  // to cut out.
  const OdGePoint2d points[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {1e300, 0}, {1, 1}, {2, 1}, {2, 2}};
  attachment->setClipPointsCount(8);
  for (int i = 0; i < 8; ++i) attachment->setClipPoint(i, points[i]);
  attachment->setMasterOrigin({100, 0, 0});
  ASSERT_TRUE(buildReferenceClip(*attachment, boundary));
  // Each outline is closed by repeating its first corner, so 4 becomes 5 and 3 becomes 4. The
  // minus sign marks the one that is cut out.
  EXPECT_EQ(boundary.loops, (std::vector<int>{5, -4}));
  // Stored points move with the attachment: corner (9, 9) lands at (109, 9) with the origin at
  // 100, though the origin was set after the points.
  EXPECT_TRUE(
      (boundary.inverseBlockTransform * OdGePoint3d(boundary.points[2])).isEqualTo({109, 9, 0}));

  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{50, 0, 0}, {60, 0, 0}, {60, 10, 0}, {50, 0, 0}});
  OdDgDepLinkageElementId link;
  // The link holds a handle, so the shape has to be in the model before it can be named.
  link.appendRoot(model->addElement(shape).getHandle());
  attachment->addLinkage(&link);
  ASSERT_TRUE(buildReferenceClip(*attachment, boundary));
  EXPECT_EQ(boundary.loops, (std::vector<int>{4}));  // stored outlines don't count beside it
  // An outline given by an element lies where the element lies; the origin at 100 doesn't shift
  // it.
  EXPECT_TRUE(
      (boundary.inverseBlockTransform * OdGePoint3d(boundary.points[2])).isEqualTo({60, 10, 0}));

  // The largest number of old files means the whole plane there; designs of V8 are that large.
  attachment->removeLinkages(OdDgDependencyLinkage::kPrimaryId);
  const double far = INT32_MAX * model->convertUORsToWorkingUnits(1);
  attachment->setClipPointsCount(4);
  // The indices 0 to 3 run round a square: left, right, right, left and bottom, bottom, top, top.
  for (int i = 0; i < 4; ++i) attachment->setClipPoint(i, {i % 3 ? far : -far, i > 1 ? far : -far});
  EXPECT_TRUE(buildReferenceClip(*attachment, boundary));
}

// A sheet that shows a plan: a line of 3 on the default level, a construction of 5 on "Walls".
struct ShownPlan : References {
  OdDgDatabasePtr sheet = design(7);
  OdDgReferenceAttachmentHeaderPtr attachment;
  OdDgViewPtr view = OdDgView::createObject();
  uint32_t walls = 0;

  ShownPlan() {
    const OdDgDatabasePtr plan = design(3);
    const auto level = OdDgLevelTableRecord::createObject();
    level->setName("Walls");
    plan->getLevelTable(kOdDgForWrite)->add(level);
    // Tests use this id for the level in the plan and also in the copy of its levels that the
    // attachment keeps.
    walls = level->getEntryId();
    const auto wall = OdDgLine3d::createObject();
    wall->setEndPoint({5, 0, 0});
    wall->setElementClass(OdDgGraphicsElement::kConstruction);
    // The wall takes its colour from its level, so a change to the level can be seen on it.
    wall->setColorIndex(kDgByLevel);
    const OdDgElementId id = modelOf(*plan)->addElement(wall);
    wall->setLevelEntryId(walls);
    const auto group = OdDgNamedGroupHeader::createObject();
    group->setName("Shell");
    modelOf(*plan)->addElement(group);
    group->addMember({{id.getHandle()}});
    // The file is written last, since the attachment sees just what is in it by then.
    plan->writeFile(path("plan.dgn"));
    attachment = attach(*modelOf(*sheet), qPrintable(path("plan.dgn")), 1);
    // Drawing and measuring name the view by its id, which it gets by being added.
    sheet->addNonModelElement(view);
  }
  // The holder is the attachment itself or an override for one nested deeper. The view index says
  // which view the mask is for.
  void hideWalls(OdDgElement& holder, uint16_t viewIndex) {
    const auto mask = OdDgLevelMask::createObject();
    mask->setViewIndex(viewIndex);
    mask->setLevelIsVisible(walls, false);
    holder.components()->append(mask);
  }
  void clip(const std::vector<OdGePoint2d>& points) {
    attachment->setRotateClippingFlag(true);
    attachment->setClipPointsCount(int(points.size()));
    for (size_t i = 0; i < points.size(); ++i) attachment->setClipPoint(int(i), points[i]);
  }
  using Ends = std::vector<double>;
  // Unlike the lengths above, this draws through the view, so its masks, flags and clips take
  // effect. A line that is cut ends where the cut is.
  Ends ends(const OdDgElement& e) {  // of the lines that the view shows
    DrawnList list;
    OdGiContextForDgDatabase context(e.database(), view->elementId());
    OdGiBaseVectorizer(list, &context, kOdGiStandardDisplay).draw(e);
    Ends all;
    for (const Drawn& d : list.all) all.push_back(std::round(d.points.back().x * 1000) / 1000);
    return all;
  }
  // An empty id measures without a view.
  double reach(OdDgElementId in) {
    // The box starts as a point at -1, so a result of -1 means that nothing was added to it.
    OdGeExtents3d box({-1, -1, -1}, {-1, -1, -1});
    EXPECT_EQ(attachment->getGeomExtentsInPlane(in, box), eOk);
    return std::round(box.max.x * 1000) / 1000;
  }
};

TEST_F(ShownPlan, TheMaskOfTheViewHidesLevels) {
  hideWalls(*attachment, 3);
  // The view doesn't have index 3 yet, so the mask is not for it.
  EXPECT_EQ(ends(*attachment), (Ends{3, 5}));
  view->setIndex(3);
  EXPECT_EQ(ends(*attachment), (Ends{3}));
  EXPECT_EQ(reach(view->elementId()), 3);
  // Masks belong to views: measured without one, the wall of 5 still counts.
  EXPECT_EQ(reach({}), 5);
  // The mask hangs on the attachment, so the referenced model drawn by itself is unaffected.
  EXPECT_EQ(ends(*attachment->getReferencedModel()), (Ends{3, 5}));
}

TEST_F(ShownPlan, ItsOwnLevelsReplaceThoseOfTheFile) {
  const auto level =
      attachment->getLevelTable()->getRecordIdByEntryId(walls).open<OdDgLevelTableRecord>(
          kOdDgForWrite);
  level->setElementColorIndex(9);
  // The wall is drawn second, after the line of 3, and has the colour that was given to the copied
  // level.
  EXPECT_EQ(drawn(*attachment, sheet).at(1).traits.color.value() & 255, 9u);
  level->setIsFrozenFlag(true);
  EXPECT_EQ(ends(*attachment), (Ends{3}));
}

TEST_F(ShownPlan, AnOuterReferenceGivesTheMask) {
  // The file is written before the outer attachment is added, so the copy on disk holds the plan
  // but no reference to itself.
  sheet->writeFile(path("sheet.dgn"));
  // Saving keeps handles, so the one of the attachment here also finds its twin inside the file.
  const uint64_t inner = attachment->elementId().getHandle();
  const auto outer = attach(*modelOf(*sheet), qPrintable(path("sheet.dgn")), 1);
  EXPECT_EQ(ends(*outer), (Ends{7, 3, 5}));
  const auto settings = OdDgReferenceOverride::createObject();
  settings->setAttachmentPath({inner});
  outer->add(settings);
  hideWalls(*settings, 0);
  // The view was given no index here and the mask for index 0 applies to it. Through the override
  // the mask reaches only the nested plan.
  EXPECT_EQ(ends(*outer), (Ends{7, 3}));
}

TEST_F(ShownPlan, ItsViewFlagsHoldWhileItIsDrawn) {
  ViewFlagSet flags;
  flags.setShowConstructionsFlag(false);
  attachment->setViewFlags(0, flags);
  // The flags are stored for the view but ignored until the attachment is told to apply them.
  EXPECT_EQ(ends(*attachment), (Ends{3, 5}));
  attachment->setApplyViewFlagsFlag(true);
  EXPECT_EQ(ends(*attachment), (Ends{3}));
  // The flags of the view are replaced just for the drawing of the attachment and have to be back
  // afterwards.
  EXPECT_TRUE(view->getShowConstructionsFlag());
}

TEST_F(ShownPlan, ANamedGroupIsShownAlone) {
  attachment->setNamedGroupName("Nothing of the kind");
  // A name that no group has limits nothing, so the whole plan is shown.
  EXPECT_EQ(ends(*attachment), (Ends{3, 5}));
  attachment->setNamedGroupName("Shell");
  EXPECT_EQ(ends(*attachment), (Ends{5}));
}

TEST_F(ShownPlan, AReferenceToItsOwnDesignFreezesLevels) {
  const auto own = attach(*modelOf(*sheet), "", 0);
  // Depth 0 keeps the plan, itself a reference within the sheet, out of it.
  EXPECT_EQ(ends(*own), (Ends{7}));
  OdDgDepLinkageElementId frozen;
  frozen.setApplicationKey(10000);
  frozen.setApplicationValue(6);
  // The linkage names the level by its handle. The line of 7 is on the default level, so freezing
  // that leaves nothing.
  frozen.appendRoot(sheet->getLevelTable()->getRecordIdByEntryId(kDgDefaultLevel).getHandle());
  own->addLinkage(&frozen);
  EXPECT_EQ(ends(*own), Ends());
}

TEST_F(ShownPlan, OnlyViewsMeasureItClipped) {
  clip({{-1, -1}, {2, -1}, {2, 1}, {-1, 1}});
  EXPECT_EQ(reach(view->elementId()), 2);
  // Without a view the full extent is measured, past the clip at 2.
  EXPECT_EQ(reach({}), 5);
  attachment->setDisplayFlag(false);
  EXPECT_EQ(reach(view->elementId()), -1);
  // Hidden, it still succeeds but leaves the box as it was.
  EXPECT_EQ(reach({}), -1);
}

TEST_F(ShownPlan, ItsClipMovesAndTurnsWithIt) {
  clip({{-1, -1}, {2, -1}, {2, 1}, {-1, 1}});
  const OdGeMatrix3d turn =
      OdGeMatrix3d::translation({10, 0, 0}) * OdGeMatrix3d::rotation(kPi, OdGeVector3d::kZAxis);
  attachment->transformBy(turn);
  // The turn takes x to 10 - x. Both lines were cut at 2, so both now end at 8.
  EXPECT_EQ(ends(*attachment), (Ends{8, 8}));
  // The clip can have a rotation of its own.
  attachment->setValues(attachment->kClipRotation, {-1, 0, 0, 0, -1, 0, 0, 0, 1});
  attachment->transformBy(turn);
  // A second turn undoes the first, 10 - (10 - 2) = 2, so the cut has to be back at 2 as well.
  EXPECT_EQ(ends(*attachment), (Ends{2, 2}));
}

TEST_F(ShownPlan, MasksAreCutOut) {
  const OdGePoint2d gap(1e300, 0);
  // Starting with the separator leaves no outer outline, just a mask from 4 to 9: the line of 3
  // stays whole and that of 5 ends at 4.
  clip({gap, {4, -1}, {9, -1}, {9, 1}, {4, 1}});
  EXPECT_EQ(ends(*attachment), (Ends{3, 4}));

  OdGiClipBoundary polygon;
  clip({{0, 0}, {9, 0}, {9, 9}, {0, 9}, gap, {1, 1}, {3, 1}, {3, 3}, {1, 3}});
  ASSERT_TRUE(
      OdDgReferenceAttachClipBoundaryPE::cast(attachment)->getClipBoundary(*attachment, polygon));
  // A polygon has no place for a separate hole, so the hole has to be worked into the one loop.
  EXPECT_EQ(polygon.loops.size(), 1u);
  EXPECT_EQ(OdGe::locate({2, 1.5}, polygon.points), OdGe::kOutside);
  EXPECT_EQ(OdGe::locate({7, 5}, polygon.points), OdGe::kInside);
  // The mask crosses the whole square from y = -1 to 10 and leaves x from 0 to 4 and from 5 to 9,
  // with 4.5 in the gap.
  clip({{0, 0}, {9, 0}, {9, 9}, {0, 9}, gap, {4, -1}, {5, -1}, {5, 10}, {4, 10}});
  ASSERT_TRUE(buildReferenceClipPolygon(*attachment, polygon));  // it falls into two
  for (const auto& [x, where] :
       {std::pair(2.0, OdGe::kInside), {4.5, OdGe::kOutside}, {7.0, OdGe::kInside}})
    EXPECT_EQ(OdGe::locate({x, 3}, polygon.points), where) << x;
}

TEST_F(ShownPlan, ItsOutlineMayLieInASharedCell) {
  const auto shape = OdDgShape3d::createObject();
  shape->setVertices({{-9, -1, 0}, {0, -1, 0}, {0, 1, 0}, {-9, 1, 0}, {-9, -1, 0}});
  const auto cell = OdDgSharedCellReference::createObject();
  cell->setOrigin({4, 0, 0});
  OdDgDepLinkagePath way;
  // The path goes from the inside out, first the shape and then the cell that places it. With the
  // cell at 4 the right edge of the shape moves from 0 to 4.
  way.appendRoot({0,
                  {modelOf(*sheet)->addElement(shape).getHandle(),
                   modelOf(*sheet)->addElement(cell).getHandle()}});
  const auto holder = OdDgApplicationData::createObject();
  holder->addLinkage(&way);
  OdDgDepLinkageElementId link;
  // The attachment links to the holder, and the holder carries the path, so the outline is found
  // in two steps.
  link.appendRoot(modelOf(*sheet)->addElement(holder).getHandle());
  attachment->addLinkage(&link);
  EXPECT_EQ(ends(*attachment), (Ends{3, 4}));
}

// The levels of a reference within a reference are found by the path that leads to it.
TEST_F(References, LevelTablesNameAnAttachmentOrItsPath) {
  const OdDgDatabasePtr database = design(1);
  const auto outer = attach(*modelOf(*database), "outer.dgn", 1);
  const auto inner = OdDgReferenceOverride::createObject();
  inner->setAttachmentPath({77});
  outer->components()->append(inner);
  const OdDgElementId main = database->getLevelTable()->elementId();
  // Tables are added in the order of the calls, and where several would fit the first one is
  // taken.
  auto add = [&](uint64_t handle, OdDgValueList<uint64_t> path) {
    const auto table = OdDgLevelTable::createObject();
    table->setReferenceAttachmentHandle(handle);
    const auto linkage = OdDgReferenceAttachPathLinkage::createObject();
    for (uint64_t id : path) linkage->appendPathEntry(id);
    table->addLinkage(linkage.get());
    database->addNonModelElement(table);
    return table->elementId();
  };
  const uint64_t outerHandle = outer->elementId().getHandle();
  // The handle fits no attachment here, so this table can be found only by its path: the outer
  // attachment, then 77.
  const OdDgElementId nested = add(0xABCDEF, {outerHandle, 77});
  const OdDgElementId direct = add(outerHandle, {outerHandle, 77});
  add(outerHandle, {});  // comes too late
  EXPECT_EQ(database->findReferenceLevelTable(inner->elementId())->elementId(), nested);
  EXPECT_EQ(database->findReferenceLevelTable(outer->elementId())->elementId(), direct);
  EXPECT_FALSE(database->findReferenceLevelTable({}));
  // Level tables of references must not take the place of the design's own.
  EXPECT_EQ(database->getLevelTable()->elementId(), main);
}

TEST(RealReferences, ViewsAreDrawnInsideTheBorderOfTheirSheet) {
  REQUIRE_SAMPLE(path, "dgn/detail/sheet.dgn");
  DgnModule module;
  const OdDgDatabasePtr design = OdDgDatabase::createObject();
  design->readFile(path);
  int inside = 0, withoutModel = 0;
  for (auto it = design->getModelTable()->createIterator(); !it->done(); it->step()) {
    // Every model starts with an empty border: the first attachment with extents becomes it, and
    // later ones have to lie strictly within.
    OdGeExtents3d border;  // is attached first
    it->item().open<OdDgModel>()->forEachElement(kOdDgForRead, [&](OdDgElement& e) {
      const auto attachment = OdDgReferenceAttachmentHeader::cast(&e);
      if (!attachment) return;
      EXPECT_TRUE(attachment->getReferencedDatabase());
      OdGeExtents3d box;
      // These attachments find their file, as checked above, but have nothing that could be
      // measured.
      if (odgiDrawnExtents(e, box, nullptr) != eOk)
        ++withoutModel;
      else if (!border.isValidExtents())
        border = box;
      else
        inside += box.min.x > border.min.x && box.min.y > border.min.y &&
                  box.max.x < border.max.x && box.max.y < border.max.y;
    });
  }
  EXPECT_EQ(inside, 4);
  EXPECT_EQ(withoutModel, 3);
}

}  // namespace
