// The look of elements in drawings.
#include "dgn/source/linestyles/OdDgLineStyleModificationLinkage.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbRecords.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

struct SymbologyImport : DgnImport {
  const OdDbLinetypeTableRecord& linetypeOf(const OdDbEntity& e) {
    return *e.linetypeId().get<OdDbLinetypeTableRecord>();
  }
};

TEST_F(SymbologyImport, LineStylesArriveWithTheirDashes) {
  const uint32_t fence = LineStyles(*design).addFence(model->convertWorkingUnitsToUORs(1));
  const auto level = addLevel("Garden");
  level->setElementLineStyleEntryId(fence);
  level->setElementColorIndex(3);
  level->setTransparency(0.5);
  const auto own = addLine({0, 0, 0}, {10, 0, 0}), byLevel = addLine({0, 1, 0}, {10, 1, 0});
  own->setLineStyleEntryId(fence);
  own->setLineWeight(3);
  OdDgLineStyleModificationLinkage twice;
  twice.set(twice.kScale);
  twice.scale = 2;
  own->addLinkage(&twice);
  byLevel->setLevelEntryId(level->getEntryId());
  byLevel->setLineStyleEntryId(kDgLineStyleByLevel);
  byLevel->setColorIndex(kDgByLevel);
  byLevel->setTransparency(0.5);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const auto lines = all<OdDbLine>();
  ASSERT_EQ(lines.size(), 2u);
  const OdDbLinetypeTableRecord& linetype = linetypeOf(*lines[0]);
  EXPECT_EQ(linetype.getName(), "Fence");
  EXPECT_NEAR(linetype.patternLength(), 6, 1e-9);
  ASSERT_EQ(linetype.dashes().size(), 4u);
  EXPECT_NEAR(linetype.dashes()[1].length, -1, 1e-9);
  EXPECT_NEAR(lines[0]->linetypeScale(), 2, 1e-9);
  EXPECT_EQ(linetypeOf(*lines[1]).getName(), "ByLayer");
  EXPECT_TRUE(lines[1]->color().isByLayer());
  const auto& layer = *lines[1]->layerId().get<OdDbLayerTableRecord>();
  EXPECT_EQ(layer.linetypeObjectId(), lines[0]->linetypeId());
  EXPECT_EQ(lines[1]->transparency() & 255, 63u);
}

}  // namespace
