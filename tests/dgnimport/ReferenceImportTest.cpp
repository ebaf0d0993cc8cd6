// Designs that show other designs.
#include <gmock/gmock.h>
#include <QFile>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgText.h"
#include "dgnimport/converters/Clips.h"
#include "dgnimport/references/DesignReferences.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbUnderlay.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/geometry/OdGePolygon.h"
#include "tests/dgn/terrain/Terrains.h"
#include "tests/dgnimport/DgnImported.h"
#include "tests/support/samples.h"

namespace {

// Tests build designs from the inside out: they add elements, save them with finishDesign(), and
// attach that file in the next design. attach() places everything at x 100 and twice as large, so
// an end at x arrives at 100 + 2x, and through two references at 300 + 4x. seenThrough() gives
// these numbers back, which tells both what is shown and by which way.
struct ReferenceImport : DgnImport {
  // The attachment is already in the model when it is returned, and the tests change it
  // afterwards. An empty file name means the design itself, and a nest depth of 0 shows no
  // references within the attached design.
  OdDgReferenceAttachmentHeaderPtr attach(const char* file, uint16_t nestDepth) {
    const auto e = OdDgReferenceAttachmentHeader::createObject();
    e->setFileName(file);
    e->setScale(2);
    e->setMasterOrigin({100, 0, 0});
    e->setDisplayFlag(true);
    e->setNestDepth(nestDepth);
    e->setLevelEntryId(kDgDefaultLevel);
    model->addElement(e);
    return e;
  }
  // What has been made so far becomes a file, and a new design begins.
  void finishDesign(const char* file) {
    design->writeFile(folder.filePath(file));
    // From here on design and model are new objects. Handles and entry ids that a later design
    // needs have to be read before this call.
    beginDesign();
  }
  // Lines on the levels "Walls" and "Pipes", which end at 1 and 2.
  void addWallAndPipe() {
    addLine({}, {1, 0, 0})->setLevelId(addLevel("Walls")->elementId());
    addLine({}, {2, 0, 0})->setLevelId(addLevel("Pipes")->elementId());
  }
  // For the first view, in the settings of a reference.
  void hideLevel(OdDgElement& settings, uint32_t entryId) {
    const auto mask = OdDgLevelMask::createObject();
    // The settings are opened through their element id, so they must have been added to a model or
    // to an attachment before.
    settings.elementId().openElement(kOdDgForWrite)->components()->append(mask);
    mask->setLevelIsVisible(entryId, false);
    // This holds for the whole import, not just for these settings: what the other views show no
    // longer counts.
    importer->properties()->put("ImportViewIndex", int8_t(0));
  }
  // The x of the ends of the lines that a block reference shows.
  std::vector<double> seenEnds(const OdDbBlockReference& reference,
                               const OdGeMatrix3d& outer = {}) {
    std::vector<double> ends;
    // A hidden reference hides all that lies within it, so the references inside are not asked.
    if (!reference.isVisible()) return ends;
    // The transform of the outer reference is applied last. For an end at 1 within two references,
    // the inner one gives 102 and the outer one 100 + 2 * 102 = 304.
    const OdGeMatrix3d m = outer * reference.blockTransform();
    // Rounded to three decimals, so that the tests can compare the ends exactly. The lines of a
    // block come before those of the references in it.
    for (const OdDbLine* line : all<OdDbLine>(reference.blockTableRecord()))
      if (line->isVisible()) ends.push_back(std::round((m * line->endPoint()).x * 1000) / 1000);
    for (const OdDbBlockReference* inner : all<OdDbBlockReference>(reference.blockTableRecord()))
      for (double end : seenEnds(*inner, m)) ends.push_back(end);
    return ends;
  }
  // The index counts the block references of model space in their drawing order, from 0; at()
  // throws if there are fewer.
  std::vector<double> seenThrough(size_t reference) {
    return seenEnds(*all<OdDbBlockReference>().at(reference));
  }
  // Counts lines where they are stored, not how often they are shown. A model that was converted
  // twice gives twice the number, though seenThrough() would look the same.
  int linesInAllBlocks() {
    size_t lines = 0;
    for (OdDbObjectId block : drawing->table(OdDbFields::kBlocks)->records())
      lines += all<OdDbLine>(block).size();
    return int(lines);
  }
};

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(ReferenceImport, WhatLiesWithinTooManyReferencesIsTold) {
  addLine({}, {1, 0, 0});
  // Each round saves the design and starts one that shows it, so 17.dgn is shown by the imported
  // design and 0.dgn lies within 17 other references. The one to 1.dgn, within 16, is the first
  // that is too deep, and nothing beyond it is visited, hence a single message.
  for (int i = 0; i < 18; ++i) {
    const QByteArray file = QByteArray::number(i) + ".dgn";
    finishDesign(file);
    attach(file, 99);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, ElementsAre("reference within 16 others NOT imported"));
}

// Such a design has stored no range of its own.
TEST_F(ReferenceImport, AViewFromTheFrontOpensAtWhatReferencesShow) {
  // Attached before later.dgn is written, so nothing about the extent of that file can be known
  // here.
  attach("later.dgn", 1);
  model->setGlobalOrigin({0, 30, 0});
  design->getActiveViewGroupId().open<OdDgViewGroup>()->forEachView(
      kOdDgForWrite, [](OdDgView& view) {
        view.setRotation(OdGeMatrix3d::rotation(-kPi / 2, OdGeVector3d::kXAxis));
        view.setExtents({{0, -100, -100}, {200, 100, 100}});
      });
  finishDesign("front.dgn");
  addLine({0, 500, 0}, {10, 510, 0});
  finishDesign("later.dgn");
  ASSERT_EQ(import(folder.filePath("front.dgn")), OdImporter::kSuccess);
  const auto* view =
      drawing->table(OdDbFields::kViewports)->getAt("*Active").get<OdDbViewportTableRecord>();
  // The middle of the line is at y 505, which the reference doubles to 1010, and the global origin
  // takes off 30. The result, 980, is far outside the depth of -100 to 100 that the view itself
  // has stored.
  EXPECT_NEAR(view->target.y, 2 * 505 - 30, 1e-6);
}

TEST_F(ReferenceImport, ShownDesignsAreBlocksOnce) {
  addLine({1, 0, 0}, {2, 0, 0})->setLevelId(addLevel("Walls")->elementId());
  attach("inner.dgn", 9);  // it shows itself once, and no more
  // Written without beginning a new design: the line, the level and the reference to inner.dgn
  // stay here too, and the following attachments are added to them.
  design->writeFile(folder.filePath("inner.dgn"));

  attach("inner.dgn", 1);
  const auto hidden = attach("inner.dgn", 1);
  hidden->setDisplayFlag(false);
  const OdGePoint2d corners[] = {{0, 0}, {9, 0}, {9, 5}, {0, 5}};
  hidden->setClipPointsCount(4);
  for (int i = 0; i < 4; ++i) hidden->setClipPoint(i, corners[i]);
  attach("lost.dgn", 1);
  attach("unseen.dgn", 1)->setDisplayFlag(false);  // nobody misses it
  const auto perspective = attach("inner.dgn", 1);
  perspective->setUseCameraFlag(true);
  perspective->setLogicalName("Street");
  const auto order = OdDgReferenceOrder::createObject();
  // The handle 0 stands for the model's own elements. The hidden reference is listed before it and
  // therefore lies below the line.
  order->setAttachments({hidden->elementId().getHandle(), 0});
  model->addElement(order);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages,
              ElementsAre("1 referenced file is missing or can't be read: \"lost.dgn\"",
                          "1 reference in perspective is NOT imported: \"Street\""));
  const auto references = all<OdDbBlockReference>();
  ASSERT_EQ(references.size(), 3u);
  EXPECT_EQ(all<OdDbEntity>()[0], references[0]);  // below the line
  EXPECT_FALSE(references[0]->isVisible());
  const OdDbBlockReference& inner = *references[2];
  EXPECT_TRUE(inner.isVisible());
  // Both references have the same nest depth and so share one block, although one of them is
  // hidden and clipped.
  EXPECT_EQ(inner.blockTableRecord(), references[0]->blockTableRecord());
  const OdDbSpatialFilter* clip =
      OdDbSpatialFilter::of(references[0]->objectId().get<OdDbBlockReference>());
  ASSERT_TRUE(clip);
  // The corner {9, 5} arrives at {109, 5}: clip points are moved with the origin of the reference
  // but not enlarged by its scale, unlike the elements it shows.
  EXPECT_TRUE(
      (clip->clipSpaceTransform.inverse() * OdGePoint3d(clip->boundary[2])).isEqualTo({109, 5, 0}));

  const auto lines = all<OdDbLine>(inner.blockTableRecord());
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_TRUE((inner.blockTransform() * lines[0]->endPoint()).isEqualTo({104, 0, 0}));
  // The design and the file it shows both have a level "Walls". The design's own keeps the name,
  // and the one of the file gets a number.
  EXPECT_EQ(lines[0]->layerId().get<OdDbLayerTableRecord>()->getName(), "Walls_1");
}

TEST_F(ReferenceImport, AModelIsConvertedOnceHoweverManyWaysLeadToIt) {
  addWallAndPipe();
  const uint32_t unused = addLevel("Unused")->getEntryId();
  finishDesign("plan.dgn");
  attach("plan.dgn", 0);
  finishDesign("left.dgn");
  attach("plan.dgn", 0);
  finishDesign("right.dgn");
  // Four ways lead to plan.dgn, with different depths left over. The last one also hides a level
  // that has no elements, which changes nothing and must not cause a copy.
  attach("left.dgn", 1);
  attach("right.dgn", 5);
  attach("left.dgn", 0);
  hideLevel(*attach("plan.dgn", 3), unused);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(304, 308));
  EXPECT_THAT(seenThrough(1), ElementsAre(304, 308));
  EXPECT_THAT(seenThrough(2), IsEmpty()) << "it shows no references within";
  EXPECT_THAT(seenThrough(3), ElementsAre(102, 104));
  // The two lines of plan.dgn are stored once for all the ways.
  EXPECT_EQ(linesInAllBlocks(), 2);
}

TEST_F(ReferenceImport, TheOutermostReferenceDecidesAboutLevelsWithin) {
  addWallAndPipe();
  const uint32_t pipes =
      design->getLevelTable()->getAt("Pipes").open<OdDgLevelTableRecord>()->getEntryId();
  const auto cell = OdDgCellHeader3d::createObject();
  const auto part = OdDgLine3d::createObject();
  part->setEndPoint({3, 0, 0});
  part->setLevelEntryId(kDgDefaultLevel);
  cell->add(part);
  model->addElement(cell);
  finishDesign("plan.dgn");
  // The handle is kept for the path of the settings below, which point to this attachment from
  // outside middle.dgn.
  const uint64_t inner = attach("plan.dgn", 0)->elementId().getHandle();
  finishDesign("middle.dgn");
  // Each call attaches middle.dgn once more and gives that attachment settings for the reference
  // within it. The settings are added before they are returned, as hideLevel() needs their element
  // id.
  const auto settingsWithin = [&] {
    const auto settings = OdDgReferenceOverride::createObject();
    settings->setAttachmentPath({inner});
    attach("middle.dgn", 1)->add(settings);
    return settings;
  };
  attach("middle.dgn", 1);
  hideLevel(*settingsWithin(), pipes);
  settingsWithin()->setDisplayed(false);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(304, 308, 312));
  EXPECT_THAT(seenThrough(1), ElementsAre(304, 312));
  EXPECT_THAT(seenThrough(2), IsEmpty());
  // plan.dgn is converted once as it is and once with "Pipes" hidden, two lines each time. The
  // hidden line stays in its block as an invisible one. The line of the cell lies in a block of
  // its own, which both versions use.
  EXPECT_EQ(linesInAllBlocks(), 2 + 2 + 1) << "the cell looks the same in both";
}

TEST_F(ReferenceImport, TheViewDecidesFirstAboutTheLevelsOfItsReferences) {
  addWallAndPipe();
  const auto entryIdOf = [table = design->getLevelTable()](const char* name) {
    return table->getAt(name).open<OdDgLevelTableRecord>()->getEntryId();
  };
  const uint32_t walls = entryIdOf("Walls"), pipes = entryIdOf("Pipes");
  finishDesign("plan.dgn");
  const auto byView = attach("plan.dgn", 0);
  // Both attachments hide "Walls" by their own masks. Only the first also has masks in the views,
  // so the two differ in nothing but that.
  hideLevel(*byView, walls);
  hideLevel(*attach("plan.dgn", 0), walls);
  const auto views = design->getActiveViewGroupId().open<OdDgViewGroup>();
  views->forEachView(kOdDgForWrite, [&](OdDgView& view) {
    const auto mask = OdDgLevelMask::createObject();
    mask->setReferenceAttachmentHandle(byView->elementId().getHandle());
    view.add(mask);
    // The first view, which is the imported one, hides "Pipes"; the others hide "Walls". Reading
    // the wrong view would therefore show 104 instead of 102.
    mask->setLevelIsVisible(view.getIndex() ? walls : pipes, false);
  });
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The mask in the view takes the place of the reference's own instead of adding to it: with both
  // in force, neither line would be seen.
  EXPECT_THAT(seenThrough(0), ElementsAre(102));
  EXPECT_THAT(seenThrough(1), ElementsAre(104));
}

TEST_F(ReferenceImport, WhatAReferencedDesignHidesStaysBehind) {
  addLine({}, {1, 0, 0});
  finishDesign("plan.dgn");
  attach("plan.dgn", 0)->setDisplayFlag(false);
  finishDesign("middle.dgn");
  attach("middle.dgn", 1);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_EQ(all<OdDbBlockReference>().size(), 1u);
  // The hidden reference inside does not become an invisible one; plan.dgn is not converted at
  // all.
  EXPECT_EQ(linesInAllBlocks(), 0);
}

TEST_F(ReferenceImport, AReferenceIsHiddenWithItsLevel) {
  addLine({}, {1, 0, 0});
  finishDesign("plan.dgn");
  const auto plans = addLevel("Plans");
  design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    group.forEachView(kOdDgForWrite, [&](OdDgView& view) {
      // The cast relies on the views of this design having nothing but level masks as components.
      view.components()->forEach(kOdDgForWrite, [&](OdDgElement& mask) {
        static_cast<OdDgLevelMask&>(mask).setLevelIsVisible(plans->getEntryId(), false);
      });
    });
  });
  attach("plan.dgn", 1);
  attach("plan.dgn", 1)->setLevelId(plans->elementId());
  const auto free = attach("plan.dgn", 1);
  free->setLevelId(plans->elementId());
  free->setIgnoreLevelFlag(true);  // its level doesn't count
  // This level is switched off in the level table, not by a mask in a view. Either way hides the
  // reference.
  const auto off = addLevel("Off");
  off->setIsDisplayedFlag(false);
  attach("plan.dgn", 1)->setLevelId(off->elementId());
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(102));
  EXPECT_THAT(seenThrough(1), IsEmpty());
  EXPECT_THAT(seenThrough(2), ElementsAre(102));
  // As its own level doesn't count, the reference must not lie on that layer either, or it would
  // vanish with it.
  EXPECT_EQ(all<OdDbBlockReference>()[2]->layerId(), drawing->getLayerZeroId());
  EXPECT_THAT(seenThrough(3), IsEmpty());
}

// The labels of a map lie above all streets, and its ground below them, wherever they are attached.
TEST_F(ReferenceImport, DisplayPrioritiesAddUpAlongTheWay) {
  const auto attachModel = [](OdDgModel& to, const char* shown, int priority) {
    const auto e = OdDgReferenceAttachmentHeader::createObject();
    e->setModelName(shown);
    e->setDisplayFlag(true);
    e->setNestDepth(9);
    e->setLevelEntryId(kDgDefaultLevel);
    // The key holds the priority, which may be negative to lie below the model's own elements.
    e->setAttachmentKey(priority);
    to.addElement(e);
  };
  const auto addModel = [this](const char* name, double end) {
    const auto added = OdDgModel::createObject();
    added->setName(name);
    // With equal units nothing is scaled between the models, so the ends arrive as they are given
    // here.
    added->setMasterUnit(model->getMasterUnit());
    design->getModelTable()->add(added, true);
    addLine({}, {end, 0, 0}, added.get());
    return added;
  };
  addModel("Labels", 5);
  addModel("Ground", 1);
  // The priorities along a way are added: "Labels" in "Streets" in "Map" lie at 0 + 10 + 30 = 40,
  // and "Ground" at 0 + 10 - 50 = -40. Through "Streets" directly they lie at 50 and -30.
  const auto streets = addModel("Streets", 2), map = addModel("Map", 3);
  attachModel(*streets, "Labels", 30);
  attachModel(*streets, "Ground", -50);
  attachModel(*map, "Streets", 10);
  attachModel(*model, "Map", 0);
  attachModel(*model, "Streets", 20);
  addLine({}, {4, 0, 0});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<double> ends;
  // The entities come from the lowest to the highest. One that is not a reference can only be the
  // line of the model itself, which ends at 4.
  for (const OdDbEntity* e : all<OdDbEntity>()) {
    if (const auto* reference = dynamic_cast<const OdDbBlockReference*>(e))
      for (double end : seenEnds(*reference)) ends.push_back(end);
    else
      ends.push_back(4);
  }
  //                          -40 -30 0        10 20 40 50
  EXPECT_THAT(ends, ElementsAre(1, 1, 4, 3, 2, 2, 5, 5));
}

// The preview of this one shows the names of the parks on their green.
TEST_F(ReferenceImport, NamesLieOnTheAreasThatAMapRefersTo) {
  REQUIRE_SAMPLE(path, "dgn/city/BSI200-D02-Land Acquisition.dgn");
  ASSERT_EQ(import(path), OdImporter::kSuccess);
  const auto entities = all<OdDbEntity>();
  // The first entity is the lowest one, so the areas of the reference lie below the names that the
  // design has itself.
  EXPECT_TRUE(entities.front()->isKindOf(OdDbBlockReference::rxClass()));
  EXPECT_GT(entities.size(), 300u);
}

TEST_F(ReferenceImport, AModelThatShowsItselfDoesSoThroughAReferenceToo) {
  addLine({}, {1, 0, 0});
  attach("", 9);
  finishDesign("plan.dgn");
  attach("plan.dgn", 9);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The line ends at 102 in plan.dgn and at 304 where that design shows itself. There it ends,
  // though the nest depth of 9 would allow more.
  EXPECT_THAT(seenThrough(0), ElementsAre(102, 304));
}

// Composites of a plant show all its designs, and are shown by them.
TEST_F(ReferenceImport, WhatADesignShowsOfItselfArrivesWhereItIsNotAlready) {
  addLine({}, {2, 0, 0});
  const auto back = attach("design.dgn", 9);  // the inverse of how the design shows this one
  // The design shows the composite at 100 + 2x, and this puts the design at -50 + x/2 within it.
  // Together that is 100 + 2 * (-50 + x/2) = x, the place where the design already is.
  back->setScale(0.5);
  back->setMasterOrigin({-50, 0, 0});
  // This one puts the design elsewhere: its line, which ends at 1, arrives at 100 + 2 * 102 = 304.
  attach("design.dgn", 9);
  finishDesign("composite.dgn");
  addLine({}, {1, 0, 0});
  attach("composite.dgn", 9);
  const auto itself = attach("", 9);
  itself->setScale(1);
  // Without scale or offset the design would lie exactly on itself, so no block reference is made
  // of this attachment.
  itself->setMasterOrigin({});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  ASSERT_EQ(all<OdDbBlockReference>().size(), 1u);
  EXPECT_THAT(seenThrough(0), ElementsAre(104, 304));
}

TEST_F(ReferenceImport, LevelsThatAReferenceHidesAreHiddenInSharedCellsToo) {
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Pump");
  const uint32_t pipes = addLevel("Pipes")->getEntryId();
  // The line on the default level ends at 1 and the one on "Pipes" at 2, so the ends tell which
  // level is seen.
  for (const uint32_t level : {uint32_t(kDgDefaultLevel), pipes}) {
    const auto line = OdDgLine3d::createObject();
    line->setEndPoint({level == pipes ? 2.0 : 1.0, 0, 0});
    line->setLevelEntryId(level);
    definition->add(line);
  }
  design->addNonModelElement(definition);
  for (int twice = 0; twice < 2; ++twice) {
    const auto pump = OdDgSharedCellReference::createObject();
    pump->setDefinitionName("Pump");
    pump->setLevelEntryId(kDgDefaultLevel);
    model->addElement(pump);
  }
  finishDesign("plan.dgn");
  attach("plan.dgn", 0);
  hideLevel(*attach("plan.dgn", 0), pipes);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(102, 104, 102, 104));
  EXPECT_THAT(seenThrough(1), ElementsAre(102, 102));
  // The cell is placed twice in each of two versions of the design, but stored once for each
  // version: 2 + 2 lines, not 8.
  EXPECT_EQ(linesInAllBlocks(), 4);
}

// What a reference leaves out of its view: by the flag, the element that obeys it.
TEST_F(ReferenceImport, SharedCellsAndModelsLeaveOutWhatTheReferenceSwitchesOff) {
  // The same three parts go into the shared cell and directly into the model. The caller passes
  // how they are added, as the two take elements by different calls.
  const auto addParts = [this](auto add) {
    const auto text = OdDgText3d::createObject();
    text->setText("Seen");
    const auto construction = OdDgLine3d::createObject();
    construction->setEndPoint({1, 0, 0});
    construction->setElementClass(OdDgGraphicsElement::kConstruction);
    const auto filled = OdDgShape3d::createObject();
    filled->setVertices({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}});
    OdDgFillColorLinkage fill;
    filled->addLinkage(&fill);
    for (const OdDgGraphicsElementPtr& e :
         {OdDgGraphicsElementPtr(text), OdDgGraphicsElementPtr(construction),
          OdDgGraphicsElementPtr(filled)}) {
      e->setLevelEntryId(kDgDefaultLevel);
      add(e);
    }
  };
  const auto definition = OdDgSharedCellDefinition::createObject();
  definition->setName("Pump");
  addParts([&](const OdDgGraphicsElementPtr& e) { definition->add(e); });
  design->addNonModelElement(definition);
  addParts([this](const OdDgGraphicsElementPtr& e) { model->addElement(e); });
  const auto pump = OdDgSharedCellReference::createObject();
  pump->setDefinitionName("Pump");
  pump->setLevelEntryId(kDgDefaultLevel);
  model->addElement(pump);
  finishDesign("plan.dgn");

  void (ViewFlagSet::*const switches[])(bool) = {&ViewFlagSet::setShowConstructionsFlag,
                                                 &ViewFlagSet::setShowFillsFlag,
                                                 &ViewFlagSet::setHideTextFlag};
  for (const auto flag : switches) {
    const auto attachment = attach("plan.dgn", 0);
    attachment->setApplyViewFlagsFlag(true);
    ViewFlagSet flags;
    // Fills are switched on first, so that only the second reference loses its hatch. The flag for
    // text works the other way round: it is set to hide text, while the others are cleared to hide
    // their elements.
    flags.setShowFillsFlag(true);
    (flags.*flag)(flag == &ViewFlagSet::setHideTextFlag);
    for (int view = 0; view < 8; ++view) attachment->setViewFlags(view, flags);
  }
  importer->properties()->put("ImportViewIndex", int8_t(0));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  // The kinds are asked for in a fixed order, so the result doesn't depend on the order of the
  // entities. Adding 4 skips "AcDb", which leaves "Hatch", "Line" or "Text".
  const auto seen = [this](OdDbObjectId block) {
    std::string kinds;
    for (const char* kind : {"AcDbHatch", "AcDbLine", "AcDbText"})
      for (const OdDbEntity* e : all<OdDbEntity>(block))
        if (e->isVisible() && e->isA()->name() == kind) kinds += kind + 4;
    return kinds;
  };
  const char* const expected[] = {"HatchText", "LineText", "HatchLine"};
  for (size_t i = 0; i < std::size(expected); ++i) {
    const OdDbObjectId plan = all<OdDbBlockReference>().at(i)->blockTableRecord();
    EXPECT_EQ(seen(plan), expected[i]);
    // The block of the shared cell inside has to lack the same kind as the design around it.
    EXPECT_EQ(seen(all<OdDbBlockReference>(plan).at(0)->blockTableRecord()), expected[i]);
  }
}

TEST_F(ReferenceImport, AReferenceShowsLevelsAsItsOwnTableHasThem) {
  constexpr uint32_t kRed = 3, kYellow = 4;
  const auto level = addLevel("Walls");
  level->setElementColorIndex(kRed);
  level->setIsDisplayedFlag(false);
  const auto cone = OdDgCone::createObject();  // it is drawn
  cone->setCenter2({0, 0, 5});
  cone->setRadius1(2);
  model->addElement(cone);
  for (const OdDgGraphicsElementPtr& e :
       {OdDgGraphicsElementPtr(addLine({}, {1, 0, 0})), OdDgGraphicsElementPtr(cone)}) {
    e->setLevelId(level->elementId());
    e->setColorIndex(kDgByLevel);
  }
  finishDesign("plan.dgn");
  design->writeFile(folder.filePath("design.dgn"));  // so that the other is found beside it
  attach("plan.dgn", 0);
  // Both attachments change their tables in the same way, so they can share one block, but not
  // with the first attachment, which has the level as the file has it: red and switched off.
  for (int twice = 0; twice < 2; ++twice) {
    const OdDgLevelTablePtr table =
        attach(qPrintable(folder.filePath("plan.dgn")), 0)->getLevelTable(kOdDgForWrite);
    const auto own = table->getAt("Walls").open<OdDgLevelTableRecord>(kOdDgForWrite);
    own->setElementColorIndex(kYellow);
    own->setIsDisplayedFlag(true);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto references = all<OdDbBlockReference>();
  EXPECT_EQ(references.at(1)->blockTableRecord(), references.at(2)->blockTableRecord());
  // Pairs of a reference and the color index expected in the drawing: 1 is red, 2 is yellow.
  for (const auto& [reference, color] : {std::pair(0, 1), std::pair(1, 2)}) {
    const auto entities = all<OdDbEntity>(references.at(reference)->blockTableRecord());
    ASSERT_GE(entities.size(), 2u);
    for (const OdDbEntity* e : entities) {
      const auto* layer = e->layerId().get<OdDbLayerTableRecord>();
      // An entity may take its color from the layer or have the level's color itself, so the check
      // accepts both ways.
      EXPECT_EQ((e->color().isByLayer() ? layer->color() : e->color()).colorIndex(), color);
      EXPECT_EQ(layer->isOff(), reference == 0);
    }
  }
}

// The file may have been replaced since by one that numbers its levels otherwise.
TEST_F(ReferenceImport, AReferenceKnowsLevelsByTheirNames) {
  const auto walls = addLevel("Walls");
  walls->setElementColorIndex(3);
  const auto wall = addLine({}, {1, 0, 0});
  wall->setLevelId(walls->elementId());
  wall->setColorIndex(kDgByLevel);
  finishDesign("plan.dgn");
  design->writeFile(folder.filePath("design.dgn"));  // so that the other is found beside it
  const OdDgLevelTablePtr table =
      attach(qPrintable(folder.filePath("plan.dgn")), 0)->getLevelTable(kOdDgForWrite);
  const auto old = table->getAt("Walls").open<OdDgLevelTableRecord>(kOdDgForWrite);
  // The entry keeps its number and loses its name. "Walls" is then unknown to the reference and
  // stays red as in the file; the index 2 would mean that levels were matched by number.
  old->setName("Pipes");
  old->setElementColorIndex(4);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto lines = all<OdDbLine>(all<OdDbBlockReference>().at(0)->blockTableRecord());
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_EQ(lines[0]->layerId().get<OdDbLayerTableRecord>()->color().colorIndex(), 1);
}

TEST_F(ReferenceImport, ThePartsOfATerrainHaveTheLevelsOfItsReference) {
  const auto level = addLevel("Edge");
  level->setElementColorIndex(3);
  level->setIsDisplayedFlag(false);
  const auto terrain = addTerrain(*model, 1, [](double x, double) { return x; });
  terrain->setLevelEntryId(kDgDefaultLevel);
  // With the triangles off and the boundary on, the terrain arrives as a single entity. Its level
  // is that of the boundary option, not the terrain's own.
  terrain->getOptions<OdDgTerrainOptionsTriangles>().setOnFlag(false);
  terrain->getOptions<OdDgTerrainOptionsSourceBoundary>().setOnFlag(true);
  terrain->getOptions<OdDgTerrainOptionsSourceBoundary>().setLevelEntryId(level->getEntryId());
  finishDesign("plan.dgn");
  design->writeFile(folder.filePath("design.dgn"));  // so that the other is found beside it
  attach("plan.dgn", 0);
  const auto table =
      attach(qPrintable(folder.filePath("plan.dgn")), 0)->getLevelTable(kOdDgForWrite);
  const auto own = table->getAt("Edge").open<OdDgLevelTableRecord>(kOdDgForWrite);
  own->setElementColorIndex(4);
  own->setIsDisplayedFlag(true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto references = all<OdDbBlockReference>();
  for (const auto& [reference, color] : {std::pair(0, 1), std::pair(1, 2)}) {
    const auto entities = all<OdDbEntity>(references.at(reference)->blockTableRecord());
    ASSERT_EQ(entities.size(), 1u);
    const auto* layer = entities[0]->layerId().get<OdDbLayerTableRecord>();
    EXPECT_EQ(layer->color().colorIndex(), color);
    EXPECT_EQ(layer->isOff(), reference == 0);
  }
}

TEST_F(ReferenceImport, ReferencesThatDoubleAtEveryStepEnd) {
  constexpr int kModels = 17;
  for (int i = 0; i < kModels; ++i) {
    // Each model shows the next one twice, so the number of ways doubles: 2 to the model "1", 4 to
    // "2" and 65536 to "16". The import must give up with a message and still succeed.
    for (int twice = 0; twice < 2; ++twice) attach("", 99)->setModelName(odFormat("%d", i + 1));
    model->setName(odFormat("%d", i));
    model = OdDgModel::createObject();
    model->setName("next");
    design->getModelTable()->add(model, true);
  }
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), testing::Contains(testing::HasSubstr("again and again")));
}

TEST_F(ReferenceImport, GroupColorsAndDashesAreTheAttachments) {
  const auto level = addLevel("Red");
  level->setElementColorIndex(3);
  const auto member = addLine({}, {1, 0, 0});
  member->setLevelId(level->elementId());
  member->setColorIndex(kDgByLevel);
  member->setLineStyleEntryId(2);
  addLine({}, {2, 0, 0});
  const auto group = OdDgNamedGroupHeader::createObject();
  group->setName("First");
  model->addElement(group);
  group->addMember({{member->elementId().getHandle()}, 0});
  model->setLineStyleScale(3);
  // The ends expected below are 102 and 104 all the same: the global origin of a shown design
  // doesn't move it.
  model->setGlobalOrigin({50, 0, 0});
  finishDesign("plan.dgn");

  model->setLineStyleScale(5);
  attach("plan.dgn", 0)->setNamedGroupName("First");
  attach("plan.dgn", 0)->setNamedGroupName("No such group");
  OdDgDoubleArrayLinkage dimmed;
  dimmed.setArrayType(OdDgReferenceAttachmentHeader::kColorAdjustment);
  for (double percent : {50, 20}) dimmed.append(percent);
  attach("plan.dgn", 0)->addLinkage(&dimmed);
  attach("plan.dgn", 0)->setRefLineStyleScaleFlag(true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(102));
  // A group that doesn't exist is ignored, and the whole model is shown.
  EXPECT_THAT(seenThrough(1), ElementsAre(102, 104));
  const auto lineOf = [this](size_t reference, size_t line) {
    return all<OdDbLine>(all<OdDbBlockReference>().at(reference)->blockTableRecord()).at(line);
  };
  EXPECT_TRUE(lineOf(1, 0)->color().isByLayer());
  // Red, FF0000, turns into 7F1919: its largest part falls by 50 percent from 255 to 127, and the
  // others rise to 20 percent of that, 25.
  EXPECT_EQ(lineOf(2, 0)->color().rgbValue(), 0x7F1919u);
  EXPECT_DOUBLE_EQ(lineOf(1, 1)->linetypeScale(), 5);
  // Without the flag the dashes have the scale 5 of the attaching model. With it they have the 3
  // of the shown model, divided by the scale 2 of the reference, which enlarges the block again.
  EXPECT_DOUBLE_EQ(lineOf(3, 1)->linetypeScale(), 3 / 2.0);
  // The styles that every design has look the same at any scale.
  EXPECT_DOUBLE_EQ(lineOf(1, 0)->linetypeScale(), 1 / 2.0);
  EXPECT_DOUBLE_EQ(lineOf(3, 0)->linetypeScale(), 1 / 2.0);
}

TEST_F(ReferenceImport, SheetsShowDashesAsTheirOwnViewsDo) {
  addLine({}, {1, 0, 0})->setLineStyleEntryId(2);
  finishDesign("plan.dgn");
  addLine({}, {1, 0, 0});
  const auto sheet = OdDgSheetModel::createObject();
  sheet->setName("Sheet");
  sheet->setMasterUnit(model->getMasterUnit());
  design->getModelTable()->add(sheet, true);
  const auto setWidth = [](OdDgElementId views, double width) {
    views.open<OdDgViewGroup>()->forEachView(kOdDgForWrite, [width](OdDgView& view) {
      view.setDelta({width, 1, 1});
      view.setWindowRectangle({0, 0, 1000, 9});
    });
  };
  setWidth(design->getActiveViewGroupId(), 5000);
  // The windows are equally large, so the sheet's views show 16 times as much in the same space,
  // and dashes of the same size on the screen must be 16 times as long there.
  setWidth(design->getViewGroupTable()->getViewGroupOfModel(sheet->getEntryId()), 5000 * 16);
  // attach() adds to the current model, which has to be the sheet from here on.
  model = sheet;
  addLine({}, {1, 0, 0}, sheet)->setLineStyleEntryId(2);
  attach("plan.dgn", 0)->setScale(4);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbObjectId layout = drawing->dictionaryNamed("ACAD_LAYOUT")->getAt("Sheet");
  const OdDbObjectId block = layout.get<OdDbLayout>()->getBlockTableRecordId();
  EXPECT_DOUBLE_EQ(all<OdDbLine>(block).at(0)->linetypeScale(), 16);
  const OdDbBlockReference& shown = *all<OdDbBlockReference>(block).at(0);
  // The reference enlarges its block by 4, so the scale within is 16 / 4 = 4, and the dashes look
  // like those beside them.
  EXPECT_DOUBLE_EQ(all<OdDbLine>(shown.blockTableRecord()).at(0)->linetypeScale(), 16 / 4);
}

TEST_F(ReferenceImport, AClipHoldsHoweverFarFromTheOriginItLies) {
  finishDesign("plan.dgn");
  // The clip is a square from once to twice the largest coordinate that a 32-bit integer can hold,
  // so its corners lie at or beyond that limit.
  const double largestOfV7 = model->convertUORsToWorkingUnits(INT32_MAX);
  const auto clipped = attach("plan.dgn", 0);
  const OdGePoint2d points[] = {{1, 1}, {2, 1}, {2, 2}, {1, 2}};
  clipped->setClipPointsCount(4);
  for (int i = 0; i < 4; ++i)
    clipped->setClipPoint(i, {points[i].x * largestOfV7, points[i].y * largestOfV7});
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_TRUE(OdDbSpatialFilter::of(*all<OdDbBlockReference>().at(0)));
}

// The outline is one end; the ends are front and back.
TEST_F(ReferenceImport, AnExtrudedSolidClipsAllAround) {
  finishDesign("plan.dgn");
  const auto solid = OdDgSolid::createObject();
  for (const double z : {7, 2}) {
    const auto end = OdDgShape3d::createObject();
    end->setVertices({{0, 0, z}, {4, 0, z}, {4, 3, z}, {0, 0, z}});
    solid->components()->append(end);
  }
  // The solid must be in the model before the link is made, as the link refers to it by its
  // handle.
  model->addElement(solid);
  OdDgDepLinkageElementId link;
  link.appendRoot(solid->elementId().getHandle());
  attach("plan.dgn", 0)->addLinkage(&link);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbSpatialFilter* clip = OdDbSpatialFilter::of(*all<OdDbBlockReference>().at(0));
  ASSERT_TRUE(clip);
  EXPECT_TRUE(clip->clipsFront && clip->clipsBack);
  // The distances are measured from the origin of the clip space, so its height is added to
  // compare them with the ends at 7 and 2. The scale of the reference doesn't apply to them.
  const double origin = (clip->clipSpaceTransform.inverse() * OdGePoint3d()).z;
  EXPECT_NEAR(origin + clip->frontDistance, 7, 1e-9);
  EXPECT_NEAR(origin + clip->backDistance, 2, 1e-9);
}

TEST_F(ReferenceImport, ASectionShowsWhatItsDepthReaches) {
  // The x of each end is z + 10, so it tells which line was kept. Doubled by the reference, the
  // heights are -18, -2, 4 and 18, of which -2 and 4 lie within the depth of 5: ends 9 and 12,
  // seen at 118 and 124.
  for (const double z : {-9, -1, 2, 9}) addLine({0, 0, z}, {z + 10, 0, z});
  addLine({0, 0, -20}, {20, 0, 0});  // cut through, and shown whole
  finishDesign("plan.dgn");
  const auto section = attach("plan.dgn", 0);
  section->setClipPointsCount(4);
  const OdGePoint2d corners[] = {{-99, -99}, {99, -99}, {99, 99}, {-99, 99}};
  for (int i = 0; i < 4; ++i) section->setClipPoint(i, corners[i]);
  section->setClipDepth1(-5);  // twice the depth in the design
  section->setClipDepth2(5);
  const auto settings = odNew<OdDgProxyXAttribute>(0x586C0000);
  std::vector<uint8_t> data(64);
  for (const auto& [at, flags] : {std::pair(4, 1), {12, 0}, {20, 1}, {28, 6}}) data[at] = flags;
  settings->setData(data);
  section->addXAttribute(settings);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(seenThrough(0), ElementsAre(118, 124, 140));
}

TEST_F(ReferenceImport, AMaskIsAHoleInTheClip) {
  finishDesign("plan.dgn");
  const auto masked = attach("plan.dgn", 0);
  // A point with such coordinates is no corner: it parts the outline before it from the hole after
  // it.
  const double next = 2 * masked->kSeparator;
  const OdGePoint2d points[] = {{0, 0}, {9, 0}, {9, 9}, {0, 9}, {next, next},
                                {3, 3}, {6, 3}, {6, 6}, {3, 6}};
  masked->setClipPointsCount(std::size(points));
  for (int i = 0; i < int(std::size(points)); ++i) masked->setClipPoint(i, points[i]);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbSpatialFilter* clip = OdDbSpatialFilter::of(*all<OdDbBlockReference>().at(0));
  ASSERT_TRUE(clip);
  const auto place = [clip](const OdGePoint3d& p) {
    return OdGe::locate((clip->clipSpaceTransform * p).convert2d(), clip->boundary);
  };
  // Relative to the reference at 100 these points are {1, 2}, between outline and hole, and {4,
  // 5}, within the hole from 3 to 6. The filter has a single boundary, which must leave the hole
  // out.
  EXPECT_EQ(place({101, 2, 0}), OdGe::kInside);
  EXPECT_EQ(place({104, 5, 0}), OdGe::kOutside);
}

TEST_F(ReferenceImport, DesignsBecomeDrawingsBesideThem) {
  odDwgInitialize();
  model->setGlobalOrigin({50, 0, 0});
  addLine({}, {1, 0, 0});
  finishDesign("plan.dgn");
  addLine({}, {7, 0, 0});
  // Both files would become plan.dwg. The first one gets the name, and the second arrives as an
  // ordinary block, whose line ends at 100 + 2 * 7 = 114.
  finishDesign("plan.d01");
  for (const char* file : {"plan.dgn", "plan.d01", "plan.dgn"}) attach(file, 0);
  importer->properties()->put("XRefImportMode", int8_t(1));
  // The second round finds the drawing that the first one has written to the folder and must give
  // the same result from it.
  for (const char* round : {"the drawing is made", "it is there already"}) {
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_THAT(messages(), IsEmpty()) << round;
    const auto blockOf = [this](size_t i) {
      return all<OdDbBlockReference>().at(i)->blockTableRecord().get<OdDbBlockTableRecord>();
    };
    EXPECT_TRUE(blockOf(0)->pathName().endsWith("/plan.dwg")) << round;
    EXPECT_EQ(blockOf(0), blockOf(2));
    EXPECT_THAT(seenThrough(0), ElementsAre(102)) << round;
    EXPECT_FALSE(blockOf(1)->isFromExternalReference()) << "the name is taken";
    EXPECT_THAT(seenThrough(1), ElementsAre(114));
  }
}

TEST_F(ReferenceImport, DrawingsThatAreThereAlreadyShowTheirReferencesToo) {
  odDwgInitialize();
  addLine({}, {1, 0, 0});
  finishDesign("inner.dgn");
  attach("inner.dgn", 0);
  finishDesign("outer.dgn");
  attach("outer.dgn", 1);
  importer->properties()->put("XRefImportMode", int8_t(1));
  for (const char* round : {"the drawings are made", "they are there already"}) {
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_THAT(messages(), IsEmpty()) << round;
    // The end at 304 has passed through both references, so outer.dwg must have kept its own
    // reference to the inner drawing.
    EXPECT_THAT(seenThrough(0), ElementsAre(304)) << round;
  }
}

TEST_F(ReferenceImport, UnderlaysShareTheirDefinition) {
  finishDesign("plan.dgn");
  attach("plan.dgn", 0);
  attach("plan.dgn", 0);
  importer->properties()->put("XRefImportMode", int8_t(3));
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const auto underlays = all<OdDbDgnReference>();
  ASSERT_EQ(underlays.size(), 2u);
  EXPECT_EQ(underlays[0]->definitionId(), underlays[1]->definitionId());
  EXPECT_EQ(underlays[0]->definitionId().get<OdDbDgnDefinition>()->itemName, "Model");
  // An underlay has the same placement as a block reference would: 1 arrives at 100 + 2 * 1.
  EXPECT_TRUE((underlays[0]->transform() * OdGePoint3d(1, 0, 0)).isEqualTo({102, 0, 0}));
}

TEST_F(ReferenceImport, AViewportIsClippedByItsCurve) {
  drawing = OdDbDatabase::create();
  auto& space = *drawing->getModelSpaceId().get<OdDbBlockTableRecord>();
  const auto viewport = odNew<OdDbViewport>();
  viewport->status |= OdDbViewport::kNonRectClip;
  // The viewport knows its curve by an object id, so the curve has to be in the drawing first.
  viewport->setNonRectClipEntityId(
      space.appendOdDbEntity(odDbCurveOf(OdGeCircArc3d({7, 0, 0}, {0, 0, 1}, {1, 0, 0}, 3))));
  const auto reference = odNew<OdDbBlockReference>();
  space.appendOdDbEntity(reference);
  TD_DGN_IMPORT::setViewportClipFilter(*viewport, *reference);
  const OdGePoint2dArray& boundary = OdDbSpatialFilter::of(*reference)->boundary;
  // The boundary can only have straight sides, so the circle becomes a polygon whose corners all
  // lie on it, 3 away from its center.
  EXPECT_GT(boundary.size(), 20);
  for (const OdGePoint2d& p : boundary) EXPECT_NEAR(p.distanceTo({7, 0}), 3, 1e-9);
}

TEST_F(ReferenceImport, AttachedDrawingsArriveWithTheirModelOrASheet) {
  odDwgInitialize();
  const OdDbDatabasePtr plan = OdDbDatabase::create();
  const auto addLineTo = [](OdDbObjectId block, double x) {
    const auto line = odNew<OdDbLine>();
    line->setEndPoint({x, 0, 0});
    block.get<OdDbBlockTableRecord>()->appendOdDbEntity(line);
  };
  addLineTo(plan->getModelSpaceId(), 3);
  const OdDbObjectId paper = plan->createLayout("Sheet").get<OdDbLayout>()->getBlockTableRecordId();
  addLineTo(paper, 1);
  // The first viewport of a sheet stands for the sheet itself and shows no model, so only the one
  // at x 10 arrives.
  for (double x : {0, 10}) {
    const auto viewport = odNew<OdDbViewport>();
    viewport->setCenterPoint({x, 0, 0});
    viewport->setWidth(4);
    viewport->setHeight(2);
    viewport->setViewHeight(6);
    paper.get<OdDbBlockTableRecord>()->appendOdDbEntity(viewport);
  }
  TD_DGN_IMPORT::saveDatabaseAsDwg(*plan, folder.filePath("plan.dwg"));
  QFile damaged(folder.filePath("damaged.DXF"));
  damaged.open(QIODevice::WriteOnly);
  damaged.close();

  // The folder of this path need not exist here: the file is found by its name beside the design.
  // An empty or unknown sheet name leads to the model, so the first two share a block.
  for (const char* name : {"", "No such sheet", "Sheet"})
    attach("C:\\work\\plan.dwg", 0)->setModelName(name);
  attach("damaged.DXF", 0);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(messages(), ElementsAre(testing::HasSubstr("\"damaged.DXF\" shows can't be read")));
  const auto references = all<OdDbBlockReference>();
  ASSERT_EQ(references.size(), 4u);
  EXPECT_EQ(references[0]->blockTableRecord(), references[1]->blockTableRecord());
  // Metres, twice as large, in a design of millimetres.
  EXPECT_THAT(seenThrough(0), ElementsAre(6100));
  // The line of the sheet gives 100 + 2 * 1000 = 2100. The viewport is 2 high and shows a height
  // of 6, so the model's line ends at 10 + 3 / 3 = 11 on the sheet, and at 100 + 2 * 11000 = 22100
  // here.
  EXPECT_THAT(seenThrough(2), ElementsAre(2100, 22100));
  const auto viewports = all<OdDbBlockReference>(references[2]->blockTableRecord());
  ASSERT_EQ(viewports.size(), 1u);
  const OdDbSpatialFilter* clip = OdDbSpatialFilter::of(*viewports[0]);
  ASSERT_TRUE(clip);
  // Half the width and half the height from the center of the viewport: 10 + 2 and 0 + 1.
  EXPECT_TRUE(clip->boundary.at(2).isEqualTo({12, 1}));
  // The drawing that can't be read still gets its reference, to a block that names an external
  // file.
  EXPECT_TRUE(
      references[3]->blockTableRecord().get<OdDbBlockTableRecord>()->isFromExternalReference());
}

}  // namespace
