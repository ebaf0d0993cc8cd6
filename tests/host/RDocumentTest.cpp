/*
 * Checks how a document stores objects and finds them again: by id, handle, name, block and
 * parent, and also its variables, its bounding box and the custom properties of objects. Each test
 * fills a fresh document and then queries it. Objects go in directly through the storage, or
 * through an operation or transaction where the test is about changes. Queries either give the
 * stored object itself or a copy, and several tests depend on that difference.
 */
#include "host/document/RDocument.h"

#include <gtest/gtest.h>

#include "host/core/RSettings.h"
#include "host/document/RBlock.h"
#include "host/document/RDocumentVariables.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/document/RTransaction.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"

namespace {

// Handle and block are set before the save, so the storage gets a line that is already complete.
// The pointer returned is to the same object that the storage keeps, so a test can go on changing
// it.
QSharedPointer<RLineEntity> addLine(RDocument& document, RObject::Handle handle,
                                    RObject::Id blockId, const RVector& end = {1, 1}) {
  QSharedPointer<RLineEntity> line(new RLineEntity(&document, RLineData(RVector(), end)));
  document.getStorage().setObjectHandle(*line, handle);
  line->setBlockId(blockId);
  document.getStorage().saveObject(line);
  return line;
}

TEST(RDocument, KeepsTheObjectItIsGivenAndFindsItByIdAndHandle) {
  RDocument document;
  // This handle is 4294967280, beyond what a signed 32-bit number holds, so it would come back
  // negative or cut if it passed through one.
  const auto line = addLine(document, 0xfffffff0, document.getModelSpaceBlockId());
  // Compares addresses: the storage must keep the very object it is given and not a copy.
  EXPECT_EQ(document.queryEntityDirect(line->getId()), line.data());
  EXPECT_EQ(document.getStorage().getObjectId(0xfffffff0), line->getId());
  EXPECT_EQ(document.getStorage().getMaxHandle(), 0xfffffff0);
  // A change after the import is a change of the document.
  line->getData().setEndPoint({5, 0});
  // No second save comes between the change and this query. The new end point is seen because both
  // pointers lead to one object.
  const auto& stored = static_cast<RLineEntity&>(*document.queryEntityDirect(line->getId()));
  EXPECT_EQ(stored.getData().getEndPoint(), RVector(5, 0));
  // A handle given later finds the object too, and the old one no more.
  document.getStorage().setObjectHandle(*line, 7);
  document.getStorage().saveObject(line);
  EXPECT_EQ(document.getStorage().getObjectId(7), line->getId());
  EXPECT_EQ(document.getStorage().getObjectId(0xfffffff0), RObject::INVALID_ID);
}

TEST(RDocument, TableObjectOfAKnownNameTakesTheOldOnesPlace) {
  RDocument document;
  const RObject::Id zero = document.getLayerId("0");
  QSharedPointer<RLayer> layer(new RLayer(&document, "0", true));
  // Saving under a known name returns the id of the object that had it, so whatever refers to
  // layer "0" by id now finds the new, frozen one.
  EXPECT_EQ(document.getStorage().saveObject(layer), zero);
  EXPECT_TRUE(document.queryLayerDirect(zero)->isFrozen());

  // The document's own block is spelled "*Model_Space", so this also shows that names are matched
  // without regard to case. Otherwise there would be two blocks afterwards.
  QSharedPointer<RBlock> model(new RBlock(&document, "*MODEL_SPACE", {}));
  document.getStorage().saveObject(model);
  EXPECT_EQ(model->getId(), document.getModelSpaceBlockId());
  EXPECT_EQ(document.queryAllBlocks().size(), 1u);

  // A copy changes nothing until it is handed in; then its old name is free again.
  QSharedPointer<RLayer> copy = document.queryLayer("0");
  copy->setName("Walls");
  EXPECT_EQ(document.getLayerId("walls"), RObject::INVALID_ID);
  RModifyObjectsOperation operation;
  operation.addObject(copy);
  operation.apply(document);
  // The renamed layer keeps its id. Only the way from name to id changes, and "walls" finds it in
  // spite of the capital letter.
  EXPECT_EQ(document.getLayerId("walls"), zero);
  EXPECT_EQ(document.getLayerId("0"), RObject::INVALID_ID);
}

TEST(RDocument, EntitiesFollowTheirBlockAndAttributesTheirReference) {
  RDocument document;
  const RObject::Id model = document.getModelSpaceBlockId();
  const RObject::Id block =
      document.getStorage().saveObject(QSharedPointer<RObject>(new RBlock(&document, "Door", {})));
  const auto first = addLine(document, 1, model), second = addLine(document, 2, block),
             third = addLine(document, 3, model);
  const RStorage::IdList both = {first->getId(), third->getId()};
  EXPECT_EQ(document.queryBlockEntities(model), both);

  first->setBlockId(block);
  document.getStorage().saveObject(first);
  // The line that moved comes after the one that was already there, so the order is that of
  // arrival in the block and not that of the handles 1 and 2.
  const RStorage::IdList moved = {second->getId(), first->getId()};
  EXPECT_EQ(document.queryBlockEntities(block), moved);
  EXPECT_EQ(document.queryBlockEntities(model).size(), 1u);
  // Saving the moved line again must not count it twice: there are still three lines, and blocks
  // are no entities.
  EXPECT_EQ(document.getStorage().countEntities(), 3);

  // The attribute names the third line as its parent. The storage only needs the id for this, so a
  // plain line can play the part of the block reference.
  QSharedPointer<RAttributeEntity> attribute(
      new RAttributeEntity(&document, RAttributeData(RTextBasedData(), third->getId(), "NUMBER")));
  document.getStorage().saveObject(attribute);
  EXPECT_EQ(document.queryChildEntities(third->getId(), RObject::Attribute),
            RStorage::IdList{attribute->getId()});
  // The children are filtered by type, and an attribute isn't found as a text.
  EXPECT_TRUE(document.queryChildEntities(third->getId(), RObject::Text).empty());
}

TEST(RDocument, NewEntitiesTakeTheCurrentLayer) {
  RDocument document;
  const RObject::Id layer =
      document.getStorage().saveObject(QSharedPointer<RObject>(new RLayer(&document, "Walls")));
  // A name that no layer has must not get in the way of the next call, which finds "Walls" despite
  // the spaces around the name and the different case.
  document.setCurrentLayer("no such layer");
  document.setCurrentLayer(" WALLS ");
  QSharedPointer<RLineEntity> line(new RLineEntity(&document, RLineData(RVector(), RVector(1, 0))));
  // The line was given neither layer nor block. Handing it to the transaction fills in the current
  // layer and the model space.
  RTransaction(document).addObject(line);
  EXPECT_EQ(line->getLayerId(), layer);
  EXPECT_EQ(line->getBlockId(), document.getModelSpaceBlockId());
}

TEST(RDocument, VariablesSurviveTheImportOfACopy) {
  RDocument document;
  EXPECT_TRUE(document.isMetric());
  // This is a copy: MEASUREMENT is set to 0 on it, yet the document stays metric until the
  // transaction gets the copy further down.
  const auto variables = document.queryDocumentVariables();
  variables->setKnownVariable(KV::MEASUREMENT, 0);
  variables->setKnownVariable(KV::EXTMAX, RVector(1, 2, 3));
  variables->setKnownVariable(KV::DIMCLRD, QColor(1, 2, 3));
  // Set on the document after the copy was made, so the copy can't know it. The value must still
  // be there once the copy has been handed in.
  document.setVariable("PageSettings/Scale", "1:1");
  // With false as the last argument an existing value stays, so "1:1" is what is read back later.
  document.setVariable("PageSettings/Scale", "1:2", false);
  RTransaction transaction(document);
  document.setDimensionFont("Arial", &transaction);
  EXPECT_TRUE(document.isMetric());
  variables->setDimensionFont("Arial");
  transaction.addObject(variables);
  EXPECT_FALSE(document.isMetric());
  EXPECT_EQ(document.getDimensionFont(), "Arial");
  EXPECT_EQ(document.getVariable("PageSettings/Scale"), "1:1");
  EXPECT_EQ(document.getKnownVariable(KV::EXTMAX).value<RVector>(), RVector(1, 2, 3));
  // The colour was set as a QColor and is read as an RColor, so it has to be converted on the way.
  EXPECT_EQ(document.getKnownVariable(KV::DIMCLRD).value<RColor>(), RColor(1, 2, 3));
  // DIMTXT was never set here, so the second argument is what comes back.
  EXPECT_EQ(document.getKnownVariable(KV::DIMTXT, 2.5), 2.5);
  RSettings::setValue("Grid/Size", 5);
  // The application's settings are asked only when the third argument is true. Without it the
  // document answers for itself alone, with an invalid value for an unknown key.
  EXPECT_FALSE(document.getVariable("Grid/Size").isValid());
  EXPECT_EQ(document.getVariable("Grid/Size", {}, true), 5);
}

TEST(RDocument, BoundingBoxOfBlocksThatContainThemselves) {
  RDocument document;
  const RObject::Id block = document.getStorage().saveObject(
      QSharedPointer<RObject>(new RBlock(&document, "Door", {1, 1})));
  addLine(document, 1, block, {4, 2});
  // The first reference goes into the very block it refers to, the second into model space.
  // Without a stop at the inner one the calculation of the box would never end.
  for (const RObject::Id owner : {block, document.getModelSpaceBlockId()}) {
    RBlockReferenceData data;
    data.setReferencedBlockId(block);
    data.setPosition({10, 0});
    data.setRotation(1.5707963267948966);
    data.setScaleFactors({2, 2, 2});
    QSharedPointer<RBlockReferenceEntity> reference(new RBlockReferenceEntity(&document, data));
    reference->setBlockId(owner);
    document.getStorage().saveObject(reference);
  }
  // Within the block: the line 0,0 to 4,2 and, for the reference to itself, its insertion point.
  const RBox box = document.getBoundingBox();
  EXPECT_TRUE(box.c1.equalsFuzzy({8, -2}));
  EXPECT_TRUE(box.c2.equalsFuzzy({12, 18}));
}

TEST(RDocument, BoundingBoxOfWhatPeopleSee) {
  RDocument document;
  const RObject::Id model = document.getModelSpaceBlockId();
  // The shared pointer takes over the object, so callers can pass the result of new directly and
  // keep only the id.
  const auto save = [&](RObject* object) {
    return document.getStorage().saveObject(QSharedPointer<RObject>(object));
  };
  const RObject::Id door = save(new RBlock(&document, "Door", {}));
  addLine(document, 1, door, {4, 2});
  RBlockReferenceData placed;
  placed.setReferencedBlockId(door);
  placed.setBlockId(model);
  const RObject::Id reference = save(new RBlockReferenceEntity(&document, placed));

  RTextData text;
  text.setBlockId(model);
  text.setPosition({1000, 0});
  text.setAlignmentPoint({1000, 0});
  // None of these shows any ink; the last one has nothing but a line break, a height code and a
  // space. All lie at x = 1000, so any that counted would pull the box far to the right.
  for (const char* blank : {"", " ", "\\P{\\H2x; }"}) {
    text.setText(blank);
    save(new RTextEntity(&document, text));
  }
  text.setText("7");
  RAttributeData attribute(text, reference, "NUMBER");
  // This text has a visible character, so only the flag keeps it out of the box.
  attribute.setInvisible(true);
  save(new RAttributeEntity(&document, attribute));
  RAttributeDefinitionData definition(text, "NUMBER", "");
  // A definition inside a block isn't shown where the block is placed, so the box still ends at
  // the line's (4,2).
  definition.setBlockId(door);
  save(new RAttributeDefinitionEntity(&document, definition));
  EXPECT_TRUE(document.getBoundingBox().c2.equalsFuzzy({4, 2}));

  // Directly in model space the same definition does show, and now the box must reach it.
  definition.setBlockId(model);
  save(new RAttributeDefinitionEntity(&document, definition));
  EXPECT_GE(document.getBoundingBox().c2.x, 1000);
}

TEST(RObject, CustomPropertiesByApplication) {
  RDocument document;
  QSharedPointer<RLayer> layer(new RLayer(&document, "Walls"));
  layer->setCustomProperty("KELMO", "collapsed", "1");
  // Properties are kept apart by application: the same key under another name gives the fallback.
  EXPECT_EQ(layer->getCustomProperty("OTHER", "collapsed", "0"), "0");
  EXPECT_EQ(layer->getCustomProperty("KELMO", "collapsed"), "1");
  layer->removeCustomProperty("KELMO", "collapsed");
  // With its last key gone the application's entry must go too, or the map would still hold an
  // empty one.
  EXPECT_TRUE(layer->getCustomProperties().isEmpty());
}

}  // namespace
