// Pictures and documents that lie in the design itself.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Makes raster pictures and embedded documents in memory or reads them from samples, and holds
// their pixels, colours, ranges and bytes against values worked out by hand. The raster tests
// share two helpers: one makes a header with a single component, the other flattens the picture
// that comes back. The document tests fill and place a frame, then look at its drawn outline and
// at its bytes, also after conversion, copying or a trip through a file.
struct Stored : testing::Test {
  DgnModule module;
};

OdSmartPtr<OdDgRasterHeader> raster(int format, bool inLines, uint16_t width, uint16_t height,
                                    uint16_t pixels, const std::vector<uint8_t>& data) {
  const auto header = OdDgRasterHeader2d::createObject();
  header->setFormat(format);
  header->setHorizontalData(inLines);
  header->setWidth(width);
  header->setHeight(height);
  const auto part = OdDgRasterComponent::createObject();
  part->setNumberOfPixels(pixels);
  part->setData(data.data(), uint32_t(data.size()));
  header->addComponent(part);
  return header;
}

// Goes row by row. A null picture skips the loop and gives an empty list, which is how the cases
// below spell a refusal.
std::vector<int> pixelsOf(const OdGiImageInMemory* picture) {
  std::vector<int> all;
  for (int y = 0; picture && y < picture->pixelHeight(); ++y)
    for (int x = 0; x < picture->pixelWidth(); ++x) all.push_back(picture->pixel(x, y));
  return all;
}

// Format 1 packs these six pixels into one byte; when they don't lie in lines, the two low bits
// fill the last column, so both rows read 0, 0, 1. Format 9 has 16-bit run lengths, low byte
// first, that begin with zeros: 0, 3, 2 is no zeros, three ones, two zeros. A run of 6 in a row of
// 5 is refused. Bytes of format 2 come out one lower, and 0 wraps to 255.
TEST_F(Stored, PixelsAreReadInEachFormatAndRefusedWhereTheyDontFit) {
  const struct {
    OdSmartPtr<OdDgRasterHeader> header;
    std::vector<int> pixels;
  } cases[] = {
      {raster(1, true, 3, 2, 6, {0b100001}), {1, 0, 0, 0, 0, 1}},
      {raster(1, false, 3, 2, 6, {0b000011}), {0, 0, 1, 0, 0, 1}},
      {raster(9, true, 5, 1, 5, {0, 0, 3, 0, 2, 0}), {1, 1, 1, 0, 0}},
      {raster(2, true, 3, 1, 3, {0, 1, 2}), {255, 0, 1}},
      {raster(7, true, 3, 1, 3, {0, 1, 2}), {}},
      {raster(2, true, 0, 1, 3, {0, 1, 2}), {}},
      {raster(2, true, 9000, 9000, 60000, {0, 1, 2}), {}},
      {raster(9, true, 5, 1, 5, {0, 0, 6, 0}), {}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(pixelsOf(c.header->getPicture(false)), c.pixels) << &c - cases;
  EXPECT_EQ(pixelsOf(cases[0].header->getPicture(true)), (std::vector{0, 1, 1, 1, 1, 0}));
}

TEST_F(Stored, APictureHasTheColoursOfItsDesignAsTheyAre) {
  const auto database = odNew<OdDgDatabase>();
  database->initializeNewDatabase(true);
  const auto header = raster(2, true, 3, 1, 3, {0, 1, 2});
  database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(header);
  // Two rounds, because a picture that kept the palette of its first request would still pass one.
  for (uint32_t color : {0x112233u, 0x445566u}) {
    const auto table = database->getColorTable(kOdDgForWrite);
    OdDgPalette palette = table->getPalette();
    palette[5] = color;
    table->setPalette(palette);
    EXPECT_EQ(header->getPicture(false)->palette()[5], color);
  }
}

TEST_F(Stored, ARealPictureLiesInItsRangeAndHasInk) {
  REQUIRE_SAMPLE(path, "dgn/stored-image.dgn");
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->readFile(path);
  const OdDgModelPtr model = database->getActiveModelId().open<OdDgModel>();
  OdSmartPtr<OdDgRasterHeader> header;
  // Searches nested components too. It is a std::function because it hands itself on to forEach;
  // of several headers the last one stays.
  const std::function<void(OdDgElement&)> look = [&](OdDgElement& e) {
    if (const auto found = OdDgRasterHeader::cast(&e)) header = found;
    if (e.components()) e.components()->forEach(kOdDgForRead, look);
  };
  model->forEachElement(kOdDgForRead, look);
  ASSERT_TRUE(header);
  OdGeExtents3d told, box;
  header->getElementRange(told);
  // The record's range is in UORs while getGeomExtents answers in working units, so one is scaled
  // before they are compared.
  told.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(model->convertUORsToWorkingUnits(1))));
  header->getGeomExtents(box);
  EXPECT_LE(box.min.convert2d().distanceTo(told.min.convert2d()), 2 * header->getScale());
  EXPECT_LE(box.max.convert2d().distanceTo(told.max.convert2d()), 2 * header->getScale());
  const std::vector<int> pixels = pixelsOf(header->getPicture(false));
  ASSERT_FALSE(pixels.empty());
  // In a blank picture all pixels would equal the first, and the count would reach the size.
  EXPECT_LT(size_t(std::count(pixels.begin(), pixels.end(), pixels[0])), pixels.size());
}

// The sample's picture isn't at hand.
TEST_F(Stored, TheFrameOfAMissingPictureStaysWhereItIs) {
  REQUIRE_SAMPLE(path, "dgn/multilines.dgn");
  const QTemporaryDir folder;
  const auto rangeOfFrame = [](const OdString& file, const OdString& savedAs) {
    const auto database = odNew<OdDgDatabase>();
    database->readFile(file);
    OdGeExtents3d range;
    database->getActiveModelId().open<OdDgModel>()->forEachElement(
        kOdDgForRead, [&range](OdDgElement& e) {
          if (e.getElementType() == OdDgType::kRasterFrame) e.getElementRange(range);
        });
    if (!savedAs.isEmpty()) database->writeFile(savedAs);
    return range;
  };
  const OdString saved = folder.filePath("saved.dgn");
  // The first call writes the file that the second one reads; declarators of one statement are
  // evaluated from left to right.
  const OdGeExtents3d before = rangeOfFrame(path, saved), after = rangeOfFrame(saved, "");
  EXPECT_GT(before.max.x, before.min.x);
  EXPECT_EQ(after.min, before.min);
  EXPECT_EQ(after.max, before.max);
}

TEST_F(Stored, ADocumentKeepsItsBytesAndItsFrame) {
  const std::vector<uint8_t> bytes(140001, 7);  // more than one component holds
  OdMemoryStream document(bytes);
  const auto frame = odNewInForm<OdDgOle2Frame>(true);
  frame->setOleData(uint32_t(bytes.size()), document);
  frame->setObjectWidth(40);
  frame->setObjectHeight(10);
  frame->setScales(0.5, 1);
  frame->setFrameCorner({1, 2, 3});
  frame->setFrameAngle(kPi / 2);
  frame->setScreenAlignment(frame->kAlignWorld);
  // The width is 40 * 0.5 = 20 and the height 10 * 1 = 10. After a quarter turn the width runs
  // along +y, from y = 2 to 22, and the height along -x, from x = 1 to -9.
  EXPECT_TRUE(isNear(drawn(*frame).at(0).points,
                     {{1, 2, 3}, {1, 22, 3}, {-9, 22, 3}, {-9, 2, 3}, {1, 2, 3}}));
  // A sink that is also an OdOleItemPainter gets the document through ownerDraw, with u and v as
  // whole sides of the frame.
  struct Painter : DrawnList, OdOleItemPainter {
    Points corners;
    std::vector<uint8_t> shown;
    void ownerDraw(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                   const OdOleItemHandler& item) override {
      corners = {origin, origin + u, origin + v};
      shown = item.document;
    }
  } painter;
  OdGiContextForDgDatabase context(nullptr);
  OdGiBaseVectorizer(painter, &context).draw(*frame);
  EXPECT_TRUE(isNear(painter.corners, {{1, 2, 3}, {1, 22, 3}, {-9, 2, 3}}));
  EXPECT_EQ(painter.shown, bytes);

  // The flat frame is an element of its own: its corner loses z, while the source keeps z = 3.
  const OdDgOle2FramePtr flat = frame->convertTo2d();
  EXPECT_EQ(flat->getSpecialSubType(), OdDgKind::kOleFrame2d);
  EXPECT_EQ(flat->getItemHandler()->document, bytes);
  EXPECT_TRUE(flat->getFrameCorner().isEqualTo({1, 2, 0}));
  EXPECT_NEAR(flat->getWidthScale(), 0.5, 1e-12);
  EXPECT_TRUE(frame->getFrameCorner().isEqualTo({1, 2, 3}));
}

TEST_F(Stored, ANewDocumentKeepsItsSizesInAFile) {
  const auto database = odNew<OdDgDatabase>(), back = odNew<OdDgDatabase>();
  database->initializeNewDatabase(true);
  const auto model = database->getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  for (bool is3d : {false, true}) {
    const auto frame = odNewInForm<OdDgOle2Frame>(is3d);
    model->addElement(frame);
    OdMemoryStream document(std::vector<uint8_t>{1, 2, 3});
    frame->setOleData(3, document);
    frame->setObjectWidth(4);
    frame->setScales(2, 3);
  }
  QTemporaryDir folder;
  database->writeFile(folder.filePath("ole.dgn"));
  back->readFile(folder.filePath("ole.dgn"));
  int count = 0;
  back->getActiveModelId().open<OdDgModel>()->forEachElement(kOdDgForRead, [&](OdDgElement& e) {
    // The cast is unchecked and holds because the model has just the two frames; an element of
    // another kind would make it undefined.
    const auto& frame = static_cast<OdDgOle2Frame&>(e);
    EXPECT_NEAR(frame.getObjectWidth(), 4, 1e-4);
    EXPECT_NEAR(frame.getWidthScale(), 2, 1e-4);
    EXPECT_NEAR(frame.getHeightScale(), 3, 1e-4);
    ++count;
  });
  EXPECT_EQ(count, 2);
}

// The row at offset 1 is added before the row at offset 0, so the result shows that offsets decide
// and not the order of components.
TEST_F(Stored, PixelsAreGatheredInTheOrderOfTheirPlaces) {
  const auto header = raster(2, true, 3, 2, 3, {4, 5, 6});
  header->components()->forEachOf<OdDgRasterComponent>(
      kOdDgForWrite, [](OdDgRasterComponent& part) { part.setOffsetY(1); });
  const auto first = OdDgRasterComponent::createObject();
  first->setData("\1\2", 2);
  header->addComponent(first);
  std::vector<uint8_t> all(8, 9);
  uint32_t total = 0;
  // Three pixels a row, padded to 4 bytes, make 2 * 4 = 8. A buffer of 7 is refused, yet total
  // still tells the size that is needed.
  EXPECT_EQ(header->gatherRasterData(all.data(), 7, &total, 4), eOutOfMemory);
  EXPECT_EQ(total, 8u);
  EXPECT_EQ(header->gatherRasterData(all.data(), 8, &total, 4), eOk);
  EXPECT_EQ(all, (std::vector<uint8_t>{1, 2, 0, 0, 4, 5, 6, 0}));
}

TEST_F(Stored, ADocumentIsMovedTurnedAndChanged) {
  OdMemoryStream document(std::vector<uint8_t>{1, 2, 3});
  const auto frame = odNewInForm<OdDgOle2Frame>(true);
  frame->setOleData(3, document);
  frame->setObjectWidth(4);
  frame->setObjectHeight(2);
  frame->setScales(1, 1);
  // This is the middle of the frame: 12 - 4 / 2 and 11 - 2 / 2 put the corner at (10, 10, 0), so
  // the sizes have to be set before. The rotation then goes about that corner, and the height of 2
  // rises along z.
  frame->setOrigin({12, 11, 0});
  frame->setFrameRotation(
      matrixToQuaternion(OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kXAxis)));
  const Points upright = {{10, 10, 0}, {14, 10, 0}, {14, 10, 2}, {10, 10, 2}, {10, 10, 0}};
  EXPECT_TRUE(isNear(drawn(*frame).at(0).points, upright));

  frame->getItemHandlerForWrite()->document = {7, 8};
  // The bytes were replaced through the handler, so the flag tells the frame of it before the copy
  // is made.
  frame->setOleDataChanged(true);
  const auto copy = odNewInForm<OdDgOle2Frame>(true);
  copy->copyFrom(frame);
  EXPECT_EQ(copy->getItemHandler()->document, (std::vector<uint8_t>{7, 8}));
  EXPECT_TRUE(isNear(drawn(*copy).at(0).points, upright));
}

}  // namespace
