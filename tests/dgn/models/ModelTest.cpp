#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "tests/dgn/models/Models.h"

namespace {

struct ViewClips : FlatModel {
  OdDgElementId addTriangle(double x) {
    const auto shape = make<OdDgShape2d>();
    shape->setVertices({{x, 0, 0}, {x + 1, 0, 0}, {x, 1, 0}, {x, 0, 0}});
    return model->addElement(shape);
  }
};

TEST_F(ViewClips, FollowTheirElements) {
  const OdDgElementId volume = addTriangle(0), mask = addTriangle(5);
  const auto clip = [&] { return model->getViewClipBoundary({}, 0, volume, mask); };
  ASSERT_EQ(clip().status, OdDgViewClip::kLoops);
  EXPECT_EQ(clip().boundary[1], OdGePoint3d(1, 0, 0));
  EXPECT_EQ(clip().mask[1], OdGePoint3d(6, 0, 0));

  mask.openElement(kOdDgForWrite)->transformBy(OdGeMatrix3d::translation({0, 2, 0}));
  EXPECT_EQ(clip().mask[1], OdGePoint3d(6, 2, 0));
  EXPECT_EQ(volume.openElement()->getReactors().size(), 1u);
  for (OdDgElementId id : {volume, mask}) id.openElement(kOdDgForWrite)->erase();
  for (int time = 0; time < 2; ++time) EXPECT_EQ(clip().status, OdDgViewClip::kNone);
}

TEST_F(ViewClips, AMaskAloneLiesInAVastSquareOfTheView) {
  const OdDgElementId mask = addTriangle(5);
  for (double scale : {1, 10}) {
    const OdDgViewClip clip =
        model->getViewClipBoundary(OdGeMatrix3d::scaling(OdGeScale3d(scale)), 0, {}, mask);
    ASSERT_EQ(clip.boundary.size(), 5);
    EXPECT_NEAR(clip.boundary[2].x, 5 + 1e6 / scale, 1e-6);
  }
}

TEST_F(FlatModel, DamagedUnitsReadAsThoseOfANewModel) {
  std::vector<uint8_t> chunk = model->writeHeaderChunk();
  for (long at : {4196, 4324}) std::fill_n(chunk.begin() + at, 8, uint8_t(0));
  const auto read = OdDgModel::createObject();
  read->readHeaderChunk(chunk, nullptr);
  EXPECT_EQ(read->getUnitConversionFactor(kMasterUnits, kUors), 10000);
  EXPECT_EQ(read->getUnitConversionFactor(kMasterUnits, kSubUnits), 1000);
}

TEST_F(FlatModel, TheLockIsInTheModelsFlagsAndTheTableIsItsOwner) {
  model->setHeaderFlagBit11(true);
  EXPECT_THROW(add(), OdError);
  EXPECT_EQ(model->writeHeaderChunk()[4168] & 4, 4);
  const OdDgDatabasePtr again = throughFile();
  const OdDgElementPtr read = again->getActiveModelId().openElement();
  EXPECT_TRUE(read->getHeaderFlagBit11());
  EXPECT_TRUE(read->ownerId().open<OdDgModelTable>()->has(read->elementId()));
}

}  // namespace
