/*
 * Checks what a model tells of itself: its view clips, units, sheet and header flags. The clip
 * tests ask again after the elements behind a clip have moved or gone. Other tests write the
 * header chunk and compare bytes at fixed places, or alter the bytes and read them. Where a value
 * has to outlast the session, the design goes through throughFile() and is looked up again in the
 * new database.
 */
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "tests/dgn/models/Models.h"

namespace {

struct ViewClips : FlatModel {
  // The first vertex is repeated to close the shape. Vertex 1, at x + 1, is the one that the tests
  // compare.
  OdDgElementId addTriangle(double x) {
    const auto shape = make<OdDgShape2d>();
    shape->setVertices({{x, 0, 0}, {x + 1, 0, 0}, {x, 1, 0}, {x, 0, 0}});
    return model->addElement(shape);
  }
};

TEST_F(ViewClips, FollowTheirElements) {
  const OdDgElementId volume = addTriangle(0), mask = addTriangle(5);
  // Asks the model anew at each call, so that changes made between calls show.
  const auto clip = [&] { return model->getViewClipBoundary({}, 0, volume, mask); };
  ASSERT_EQ(clip().status, OdDgViewClip::kLoops);
  EXPECT_EQ(clip().boundary[1], OdGePoint3d(1, 0, 0));
  EXPECT_EQ(clip().mask[1], OdGePoint3d(6, 0, 0));

  mask.openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({0, 2, 0}));
  EXPECT_EQ(clip().mask[1], OdGePoint3d(6, 2, 0));
  // Four calls have been made by now, yet the volume has a single reactor: asking again must not
  // add another.
  EXPECT_EQ(volume.openElement()->getReactors().size(), 1u);
  for (OdDgElementId id : {volume, mask}) id.openElement(kOdDgForWrite)->erase();
  // The second round shows that the answer stays the same once the model has found its elements
  // gone.
  for (int time = 0; time < 2; ++time) EXPECT_EQ(clip().status, OdDgViewClip::kNone);
}

TEST_F(ViewClips, AMaskAloneLiesInAVastSquareOfTheView) {
  const OdDgElementId mask = addTriangle(5);
  for (double scale : {1, 10}) {
    const OdDgViewClip clip =
        model->getViewClipBoundary(OdGeMatrix3d::scaling(OdGeScale3d(scale)), 0, {}, mask);
    ASSERT_EQ(clip.boundary.size(), 5);
    // The corner lies 1e6 units of the view beyond the mask's x of 5. At scale 10 that is 100000
    // units of the model, so x is 100005.
    EXPECT_NEAR(clip.boundary[2].x, 5 + 1e6 / scale, 1e-6);
  }
}

TEST_F(FlatModel, DamagedUnitsReadAsThoseOfANewModel) {
  std::vector<uint8_t> chunk = model->writeHeaderChunk();
  // Only these two fields of eight bytes are cleared; the rest of the chunk stays as written, so
  // the defaults below must come from the reading.
  for (long at : {4196, 4324}) std::fill_n(chunk.begin() + at, 8, uint8_t(0));
  const auto read = OdDgModel::createObject();
  read->readHeaderChunk(chunk, nullptr);
  EXPECT_EQ(read->getUnitConversionFactor(kMasterUnits, kUors), 10000);
  EXPECT_EQ(read->getUnitConversionFactor(kMasterUnits, kSubUnits), 1000);
}

TEST_F(FlatModel, ASheetTurnsAboutItsOriginAndComesBackFromAFile) {
  const auto made = OdDgSheetModel::createObject();
  made->setName("Sheet");
  database->getModelTable()->add(made);
  made->setStandardSheetSize(21);
  made->setSheetOrigin({1, 2});
  // The arc cosine of 0 is a quarter turn, which takes a point (w, h) of the sheet to (-h, w) from
  // its origin.
  made->setSheetRotation(std::acos(0.0));
  made->setTopMargin(0.04);
  made->setRightMargin(-1);
  made->setAnnotationScale(10);
  made->setSheetNumber(7);
  made->setShowPrintArea(true);

  const OdDgDatabasePtr again = throughFile();
  // The name is found although its first letter differs in case.
  const auto sheet = again->getModelTable()->getAt(OdString("sheet")).open<OdDgSheetModel>();
  EXPECT_EQ(sheet->getSheetSizeName(), "ISO A4");
  EXPECT_EQ(sheet->getSheetNumber(), 7u);
  EXPECT_TRUE(sheet->hasVisiblePrintArea());
  EXPECT_TRUE(sheet->getSheetBoundary()[0].isEqualTo({1, 2, 0}));
  // The A4 sheet is 0.297 by 0.21, and the top margin makes the height 0.25. Ten times that,
  // turned about (1, 2), gives 1 - 2.5 = -1.5 and 2 + 2.97 = 4.97. The negative right margin adds
  // nothing.
  EXPECT_TRUE(sheet->getSheetBoundary()[2].isEqualTo({-1.5, 4.97, 0}));
  // The print area leaves out the margin: 1 - 2.1 = -1.1.
  EXPECT_TRUE(sheet->getSheetPrintArea()[2].isEqualTo({-1.1, 4.97, 0}));
}

TEST_F(FlatModel, KeepsItsFrameAndBackgroundWhereFilesHaveThem) {
  model->setFrameRotation(OdGeMatrix3d::coordSystem({}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}));
  model->setBackgroundColor(0x030201);
  model->setAssociatedElementId(add());
  const std::vector<uint8_t> chunk = model->writeHeaderChunk();
  const auto at = [&](uint64_t place) { return OdByteReader(chunk).slice(place, 8); };
  // The axes are the columns of the matrix, so its first row is 0, -1, 0 and the second number is
  // -1. Written by columns, it would be 1.
  EXPECT_EQ(at(4388 + 8).f64(), -1);  // row by row
  EXPECT_EQ(at(4548).u32(), 0x030201u);
  EXPECT_EQ(at(4168).u32(), 0x10u);
  EXPECT_EQ(at(4356).u64(), model->getAssociatedElementId().getHandle());
  EXPECT_EQ(model->getFrameRotation().entry[1][0], 1);
}

TEST_F(FlatModel, TheLockIsInTheModelsFlagsAndTheTableIsItsOwner) {
  model->setHeaderFlagBit11(true);
  EXPECT_THROW(add(), OdError);
  // The lock is held in the flags at 4168 as well as in the element's header, and both have to
  // agree after a file is read.
  EXPECT_EQ(model->writeHeaderChunk()[4168] & 4, 4);
  const OdDgDatabasePtr again = throughFile();
  const OdDgElementPtr read = again->getActiveModelId().openElement();
  EXPECT_TRUE(read->getHeaderFlagBit11());
  EXPECT_TRUE(read->ownerId().open<OdDgModelTable>()->has(read->elementId()));
}

}  // namespace
