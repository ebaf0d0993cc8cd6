// Designs that show other designs.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

struct ReferenceImport : DgnImport {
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
};

TEST_F(ReferenceImport, ShownDesignsAreBlocksOnce) {
  addLine({1, 0, 0}, {2, 0, 0})->setLevelId(addLevel("Walls")->elementId());
  attach("inner.dgn", 9);  // within itself it isn't shown again
  design->writeFile(folder.filePath("inner.dgn"));

  attach("inner.dgn", 1);
  const auto hidden = attach("inner.dgn", 1);
  hidden->setDisplayFlag(false);
  const OdGePoint2d corners[] = {{0, 0}, {9, 0}, {9, 5}, {0, 5}};
  hidden->setClipPointsCount(4);
  for (int i = 0; i < 4; ++i) hidden->setClipPoint(i, corners[i]);
  attach("lost.dgn", 1);
  const auto order = OdDgReferenceOrder::createObject();
  order->setAttachments({hidden->elementId().getHandle(), 0});
  model->addElement(order);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages,
              testing::ElementsAre(
                  "reference to \"lost.dgn\" NOT imported: the file is missing or can't be read"));
  const auto references = all<OdDbBlockReference>();
  ASSERT_EQ(references.size(), 3u);
  EXPECT_EQ(all<OdDbEntity>()[0], references[0]);  // below the line
  EXPECT_FALSE(references[0]->isVisible());
  const OdDbBlockReference& inner = *references[2];
  EXPECT_TRUE(inner.isVisible());
  EXPECT_EQ(inner.blockTableRecord(), references[0]->blockTableRecord());
  const OdDbSpatialFilter* clip =
      OdDbSpatialFilter::of(references[0]->objectId().get<OdDbBlockReference>());
  ASSERT_TRUE(clip);
  EXPECT_TRUE(
      (clip->clipSpaceTransform.inverse() * OdGePoint3d(clip->boundary[2])).isEqualTo({109, 5, 0}));

  const auto lines = all<OdDbLine>(inner.blockTableRecord());
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_TRUE((inner.blockTransform() * lines[0]->endPoint()).isEqualTo({104, 0, 0}));
  EXPECT_EQ(lines[0]->layerId().get<OdDbLayerTableRecord>()->getName(), "Walls_1");
}

}  // namespace
