// Drawings by other programs, from the file to the host document.
#include <QMap>

#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

using Counts = QMap<QString, int>;

// Goes through every block, not just the model space, so entities inside block definitions and on
// sheets count too. The map sorts its type names, which gives keys() and values() a fixed order.
Counts count(const RDocument& d) {
  Counts counts;
  for (RObject::Id block : d.queryAllBlocks())
    for (RObject::Id id : d.queryBlockEntities(block))
      ++counts[RObject::getTypeName(d.queryEntityDirect(id)->getType())];
  return counts;
}

TEST(Samples, EveryEntityArrives) {
  // Four releases hold the same small drawing, so they share one expected count.
  const Counts small{{"Text", 7}};
  const struct {
    const char* file;
    Counts counts;
    size_t layers, linetypes, views;
    const char* version;
  } cases[] = {
      {"r2000.dwg", {{"Line", 5394}, {"Ellipse", 1331}, {"Spline", 271}}, 2, 16, 0, "R15 (2000)"},
      {"r2004.dwg", small, 1, 3, 0, "R18 (2004)"},
      {"r2007.dwg", small, 1, 3, 0, "R21 (2007)"},
      {"r2010.dwg", small, 1, 3, 0, "R24 (2010)"},
      {"r2013.dwg",
       {{"Arc", 39},
        {"Attribute", 17},
        {"AttributeDefinition", 41},
        {"BlockReference", 126},
        {"Circle", 11},
        {"Hatch", 27},
        {"Line", 193},
        {"Point", 11},
        {"Polyline", 64},
        {"Spline", 4},
        {"Text", 22},
        {"Viewport", 1}},
       92,
       9,
       3,
       "R27 (2013)"},
      {"r2018.dwg",
       {{"Arc", 1}, {"Circle", 1}, {"Polyline", 2}, {"Viewport", 1}},
       2,
       64,
       0,
       "R32 (2018)"},
      {"r12-text.dxf",
       {{"Circle", 9}, {"Line", 189}, {"Polyline", 654}, {"Solid", 6}, {"Text", 376}},
       7,
       3,
       0,
       "R11/R12"},
      {"dwg/r12.dwg", {{"Polyline", 1}}, 2, 3, 0, "R11/R12"},
      {"v7.dgn", {{"BlockReference", 24}, {"Line", 192}, {"Text", 50}}, 64, 10, 0, "R32 (2018)"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    REQUIRE_SAMPLE(path, c.file);
    const Imported drawing(path);
    EXPECT_TRUE(drawing.ok);
    // Comparing names before numbers lets a failure show whether a kind of entity is missing or
    // just its count is off. Kinds that are not listed fail as well.
    EXPECT_EQ(count(drawing.document).keys(), c.counts.keys());
    EXPECT_EQ(count(drawing.document).values(), c.counts.values());
    EXPECT_EQ(drawing.document.queryAllLayers().size(), c.layers);
    EXPECT_EQ(drawing.document.queryAllLinetypes().size(), c.linetypes);
    EXPECT_EQ(drawing.document.queryAllViews().size(), c.views);
    // The table holds the beginning of the label, as more text may follow the release.
    EXPECT_TRUE(drawing.document.getFileVersion().startsWith(c.version));
  }
}

TEST(Samples, LineTypesOfDesignsKeepTheirDashes) {
  REQUIRE_SAMPLE(path, "dwg/chain-lines.dwg");
  const Imported drawing(path);
  const RDocument& d = drawing.document;
  QMap<QString, int> dashes;
  // What stands before the last '$' in a name is dropped, so the test need not know the prefix
  // that a line type got. For a name without '$' this is the whole name.
  for (const RObject::Id id : d.queryAllLinetypes())
    dashes[d.getLinetypeName(id).section('$', -1)] =
        d.queryLinetypeDirect(id)->getPattern().getNumDashes();
  // A line type that did not arrive gives 0 here and fails too.
  EXPECT_EQ(dashes.value("{ Chain Double-Dash }"), 6);
}

TEST(Samples, OldDrawingsKeepWhatTheirReleaseDidNotKnow) {
  REQUIRE_SAMPLE(path, "dwg/r14-later-settings.dwg");
  const Imported drawing(path);
  const RDocument& d = drawing.document;
  EXPECT_EQ(d.getUnit(), KV::Millimeter);
  EXPECT_EQ(d.getKnownVariable(KV::DIMDSEP), QVariant(','));
  // The check of layer 0 below makes sure that not simply all layers are kept from plotting.
  EXPECT_FALSE(d.queryLayer(QString("DEFPOINTS"))->isPlottable());
  EXPECT_TRUE(d.queryLayer(QString("0"))->isPlottable());
}

TEST(Samples, WhatOnlyItsOwnProgramDrawsIsTold) {
  REQUIRE_SAMPLE(boxes, "dwg/placeholder-boxes.dwg");
  const Imported pipes(boxes);
  // The boxes must not arrive as outlines of their own; they are told of by their number in the
  // message below.
  EXPECT_EQ(pipes.all<RPolylineEntity>().size(), 1) << "the one that is no box";
  EXPECT_TRUE(
      pipes.messages.texts.join('|').contains("13 objects of another program have no picture"));
  REQUIRE_SAMPLE(empty, "dwg/long-solid.dwg");
  EXPECT_TRUE(Imported(empty).messages.texts.join('|').contains("NOT imported: DRAWINGVIEW"));
}

TEST(Samples, OneWrongByteIsToldAsWhatItCosts) {
  const struct {
    const char* sample;
    int at;
    const char* told;
  } cases[] = {
      // the length of an element, and the picture of the whole drawing
      {"dgn/v7-feet-inches.dgn", 78406, "The design is damaged: its last 260 kB can't be read"},
      {"r2010.dwg", 1364, "The preview is damaged"}};
  QTemporaryDir folder;
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.sample);
    QByteArray drawing = readFile(path);
    // The exclusive or with 60 flips four bits, so the byte changes whatever it was. The offsets
    // belong to these very samples: if one is replaced, its offset has to be found anew.
    drawing[c.at] = char(drawing[c.at] ^ 60);
    // The damaged bytes go to a copy in the temporary folder, so the sample itself stays whole for
    // other tests.
    QFile file(folder.filePath(QFileInfo(path).fileName()));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(drawing) == drawing.size());
    file.close();
    // The whole list is compared, so the damage must be told once and nothing else may be said.
    EXPECT_EQ(Imported(file.fileName()).messages.texts, QStringList(c.told));
  }
}

TEST(Samples, PartsBelongTogether) {
  REQUIRE_SAMPLE(path, "r2013.dwg");
  const Imported drawing(path);
  const RDocument& d = drawing.document;
  for (const RAttributeEntity* a : drawing.all<RAttributeEntity>("*Paper_Space")) {
    // The parent's id is looked up in the same document and must lead to a block reference; an
    // attribute whose parent is missing or of another type stops the test here.
    const auto* owner = dynamic_cast<RBlockReferenceEntity*>(d.queryEntityDirect(a->getParentId()));
    ASSERT_TRUE(owner);
    // Each fills a field that its block defines.
    bool isDefined = false;
    for (auto* field :
         drawing.all<RAttributeDefinitionEntity>(owner->getData().getReferencedBlockName()))
      isDefined |= field->getData().getTag() == a->getData().getTag();
    EXPECT_TRUE(isDefined) << qPrintable(a->getData().getTag());
  }
  for (RObject::Id block : d.queryAllBlocks())
    for (const RHatchEntity* h : drawing.all<RHatchEntity>(d.getBlockName(block))) {
      EXPECT_GT(h->getData().getLoopCount(), 0);
      // An outline is closed where its last edge ends at the start of its first. The tolerance of
      // 1e-3 leaves room for small gaps in the file.
      for (const auto& loop : h->getData().getBoundary())
        EXPECT_TRUE(loop.first()->getStartPoint().equalsFuzzy(loop.last()->getEndPoint(), 1e-3));
    }
}

TEST(Samples, TheLeadersOfBalloonsEndAtTheirCircles) {
  REQUIRE_SAMPLE(path, "dwg/multileaders.dwg");
  const Imported drawing(path);
  // This is the radius in the block's own units. A reference scales it, so the leader must end at
  // radius times scale from the position: a radius of 2 at scale 3 would ask for a distance of 6.
  const double radius = drawing.all<RCircleEntity>("_DetailCallout").at(0)->getData().getRadius();
  QMap<RObject::Handle, RVector> ends;
  // A balloon arrives as a leader and a block reference with the same handle, and so the end of
  // the one can be found from the other.
  for (const RLeaderEntity* l : drawing.all<RLeaderEntity>())
    ends[l->getHandle()] = l->getData().getEndPoint();
  int balloons = 0;
  for (const RBlockReferenceEntity* r : drawing.all<RBlockReferenceEntity>()) {
    const RBlockReferenceData& data = r->getData();
    if (data.getReferencedBlockName() != "_DetailCallout") continue;
    ++balloons;
    EXPECT_NEAR(data.getPosition().getDistanceTo(ends.value(r->getHandle())),
                radius * data.getScaleFactors().x, 1e-6);
  }
  // The checks above run once for each balloon found, so with none they would pass unseen; the
  // count prevents that.
  EXPECT_EQ(balloons, 3);
}

TEST(Samples, ViewportsThatShowPlansArrive) {
  const struct {
    const char* file;
    QList<RObject::Handle> viewports;
  } cases[] = {
      {"dwg/r2004-hatches.dwg", {0x1426, 0x142B}},  // the sheet's own lies between them
      {"dwg/long-solid.dwg", {0x5B12, 0x5B74, 0x5C53, 0x5C99}},  // with invisible frames
  };
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.file);
    const Imported drawing(path);
    QList<RObject::Handle> shown;
    for (const RViewportEntity* v : drawing.all<RViewportEntity>("*Paper_Space"))
      if (!v->getData().isHidden()) shown << v->getHandle();
    // Lists are compared, so the order of the viewports matters as well as their handles. Hidden
    // ones are left out before, among them the sheet's own.
    EXPECT_EQ(shown, c.viewports);
  }
}

// Each in the middle of the viewport that the file has for it.
TEST(Samples, DrawnViewsOfSolidsStandOnTheirSheetOnly) {
  struct View {
    RObject::Handle handle;
    double x, y, width, height;  // of the viewport
  };
  const struct {
    const char* file;
    size_t inModel;
    QList<View> views;
  } cases[] = {
      {"dwg/star-layer.dwg",
       0,
       {{0x254, 2.91224, 9.59874, 3.00525, 1.24877},
        {0x27C, 5.76085, 9.60036, 1.69291, 1.25201},
        {0x2B6, 2.91224, 7.62462, 3.00525, 1.69291}}},
      {"dwg/long-solid.dwg",  // from the front, and from above
       2,
       {{0x5B1C, 54.89898, 150.66545, 96.5, 21.5}, {0x5C5C, 54.89898, 45.57636, 96.5, 84.44229}}}};
  for (const auto& c : cases) {
    REQUIRE_SAMPLE(path, c.file);
    const Imported drawing(path);
    // References in the model space are counted apart, so a view that wrongly landed there would
    // raise the number. In the first drawing there must be none.
    EXPECT_EQ(size_t(drawing.all<RBlockReferenceEntity>().size()), c.inModel);
    QHash<RObject::Handle, RBox> boxes;
    for (const RBlockReferenceEntity* r : drawing.all<RBlockReferenceEntity>("*Paper_Space"))
      boxes[r->getHandle()] = r->getBoundingBox();
    for (const View& view : c.views) {
      const RBox box = boxes.value(view.handle);
      // The centre may be off by a hundredth of the viewport's width but by a tenth of its height.
      // For the first view that is 0.03 in x and 0.125 in y.
      EXPECT_NEAR(box.getCenter().x, view.x, 0.01 * view.width);
      EXPECT_NEAR(box.getCenter().y, view.y, 0.1 * view.height);
      // The drawn view has to fill more than 0.6 of the viewport's width yet stay inside it:
      // between 1.80 and 3.01 for the first one. A view that did not arrive has no box in the hash
      // and fails here.
      EXPECT_GT(box.getWidth(), 0.6 * view.width);
      EXPECT_LT(box.getWidth(), view.width);
      EXPECT_LT(box.getHeight(), view.height);
    }
  }
}

TEST(Samples, ModelsOfDwfFilesAreSeenFromAbove) {
  const struct {
    const char* file;
    double width, height;
  } models[] = {{"dwf/plan.dwf", 20406, 17594.9}, {"dwf/lathe.dwf", 4436.85, 1372.67}};
  for (const auto& model : models) {
    REQUIRE_SAMPLE(path, model.file);
    const Imported drawing(path);
    // The message after << is built only if the check fails, so texts[0] is not touched while the
    // list is empty.
    EXPECT_TRUE(drawing.messages.texts.isEmpty()) << drawing.messages.texts[0].toStdString();
    // Width and height are taken in the plane of the document, so a model seen from the side would
    // give other numbers.
    const RBox box = drawing.document.getBoundingBox();
    EXPECT_NEAR(box.getWidth(), model.width, 0.05);
    EXPECT_NEAR(box.getHeight(), model.height, 0.05);
  }
}

TEST(Samples, LongSolidsAndBlocksWithoutNameArrive) {
  REQUIRE_SAMPLE(solid, "dwg/long-solid.dwg");
  // The loop refers to a member of a temporary, which keeps the whole import alive until the loop
  // ends.
  for (const QString& message : Imported(solid).messages.texts)
    EXPECT_FALSE(message.contains("damaged")) << qPrintable(message);
  REQUIRE_SAMPLE(nameless, "dwg/nameless-block.dwg");
  const Imported drawing(nameless);
  // The file has a block without a name, and the host must still get some name for each of its
  // blocks.
  for (RObject::Id block : drawing.document.queryAllBlocks())
    EXPECT_FALSE(drawing.document.getBlockName(block).isEmpty());
}

TEST(Samples, DamagedFilesAreRecoveredAndForeignOnesRefused) {
  REQUIRE_SAMPLE(path, "r2000.dwg");
  const QByteArray bytes = readFile(path);
  QTemporaryDir folder;
  // Writes the bytes under the given name and imports them at once. The name matters, as the
  // message about recovery repeats the full path.
  const auto import = [&](const char* name, const QByteArray& data) {
    QFile file(folder.filePath(name));
    file.open(QIODevice::WriteOnly);
    file.write(data);
    file.close();
    return QSharedPointer<Imported>::create(file.fileName());
  };
  // Damage in the middle costs the objects there, a cut the list of all objects.
  QByteArray overwritten = bytes;
  // Overwrites 2000 bytes from the middle on and leaves the length as it was, so what lies behind
  // them keeps its place.
  std::fill_n(overwritten.begin() + bytes.size() / 2, 2000, char(0xA5));
  const auto holed = import("holed.dwg", overwritten);
  EXPECT_TRUE(holed->ok);
  EXPECT_FALSE(holed->messages.texts.isEmpty());
  // The whole drawing has 5394 lines, so fewer than 400 may be lost to the hole.
  EXPECT_GT(count(holed->document)["Line"], 5000);

  // Drops the last tenth of the file. More than 3000 of the lines must still be found.
  const auto cut = import("cut.dwg", bytes.left(bytes.size() * 9 / 10));
  EXPECT_TRUE(cut->ok);
  // An assertion that ends the test, since the next lines read the first two messages by index.
  ASSERT_GE(cut->messages.texts.size(), 2);
  EXPECT_EQ(cut->messages.texts[0], "Recovering file: " + folder.filePath("cut.dwg") + "...");
  EXPECT_EQ(cut->messages.texts[1], "Recovery complete");
  EXPECT_GT(count(cut->document)["Line"], 3000);

  // Begins with the signature of a PNG image, so the extension alone must not be enough. It has to
  // be refused with a single message.
  const auto foreign = import("foreign.dwg", "\x89PNG\r\n\x1A\n and so on");
  EXPECT_FALSE(foreign->ok);
  EXPECT_EQ(foreign->messages.texts.size(), 1);
  // An empty file and one that does not exist must fail in the ordinary way, with ok left false.
  EXPECT_FALSE(import("empty.dwg", "")->ok);
  EXPECT_FALSE(Imported(folder.filePath("missing.dwg")).ok);
  EXPECT_TRUE(Imported(path).ok);  // nothing is left behind by those before
}

}  // namespace
